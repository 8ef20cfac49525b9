// How paragraphs stand on the page: read from paragraph properties, layered from the styles down, and written as CSS.

import type { Color } from './colors'
import type { DocumentContext } from './context'
import { fromTwips, integer, px } from './measures'
import { type Border, borderCss, type Fill, readBorders, readFill } from './shading'
import type { Theme } from './theme'
import { childValue, elementsOf, isOn, type XmlElement } from './xml'

export interface TabStop {
  position: number
  align: string
  leader: string
}

/** Set members only: what a record leaves out comes from the layer below. */
export interface ParagraphFormat {
  style?: string
  align?: string
  /** Sides are those of left-to-right text. A negative first line hangs. */
  indent?: { left?: number; right?: number; firstLine?: number; firstLineChars?: number; leftChars?: number }
  spacing?: { before?: number; after?: number; line?: number; rule?: string; autoBefore?: boolean; autoAfter?: boolean }
  isCompact?: boolean
  borders?: Partial<Record<ParagraphSide, Border>>
  fill?: Fill
  tabs?: TabStop[]
  numbering?: { id?: string; level?: number }
  breaksPage?: boolean
  rightToLeft?: boolean
  ignoresGrid?: boolean
  frame?: Record<string, string>
}

type ParagraphSide = 'top' | 'right' | 'bottom' | 'left' | 'between'
const sides: Record<string, ParagraphSide> = {
  'w:top': 'top',
  'w:right': 'right',
  'w:end': 'right',
  'w:bottom': 'bottom',
  'w:left': 'left',
  'w:start': 'left',
  'w:between': 'between',
}

/**
 * Layering spreads one record over another, and a spread copies undefined too, so a left-out
 * attribute would erase the value below.
 */
const defined = <Value extends object>(value: Value) =>
  Object.fromEntries(Object.entries(value).filter(([, member]) => member !== undefined)) as Value

/**
 * A hanging indent beats w:firstLine and is stored negative. Character counts come in hundredths:
 * 150 becomes 1.5. A hanging count of 0 gives way to w:firstLineChars.
 */
const readIndent = ({ attributes }: XmlElement) => {
  const chars = (name: string) => {
    const value = integer(attributes[name])
    return value === undefined ? undefined : value / 100
  }
  const hanging = fromTwips(attributes['w:hanging'])
  const hangingChars = chars('w:hangingChars')
  return defined({
    left: fromTwips(attributes['w:left'] ?? attributes['w:start']),
    right: fromTwips(attributes['w:right'] ?? attributes['w:end']),
    firstLine: hanging === undefined ? fromTwips(attributes['w:firstLine']) : -hanging,
    firstLineChars: hangingChars ? -hangingChars : chars('w:firstLineChars'),
    leftChars: chars('w:leftChars') ?? chars('w:startChars'),
  })
}

/**
 * A line without a rule counts as auto; with neither given, rule stays out, so a lower layer's
 * rule survives.
 */
const readSpacing = ({ attributes }: XmlElement) =>
  defined({
    before: fromTwips(attributes['w:before']),
    after: fromTwips(attributes['w:after']),
    line: fromTwips(attributes['w:line']),
    rule: attributes['w:lineRule'] ?? (attributes['w:line'] === undefined ? undefined : 'auto'),
    autoBefore: attributes['w:beforeAutospacing'] === undefined ? undefined : isOn(attributes['w:beforeAutospacing']),
    autoAfter: attributes['w:afterAutospacing'] === undefined ? undefined : isOn(attributes['w:afterAutospacing']),
  })

const readTab = ({ attributes }: XmlElement): TabStop => ({
  position: fromTwips(attributes['w:pos']) ?? 0,
  align: attributes['w:val'] ?? 'left',
  leader: attributes['w:leader'] ?? 'none',
})

type Reader = (element: XmlElement, theme: Theme) => ParagraphFormat

/**
 * Records false as well as true, so a paragraph can switch off what its style switches on.
 */
const switched =
  (name: keyof ParagraphFormat): Reader =>
  ({ attributes }) => ({ [name]: isOn(attributes['w:val']) })

/**
 * Shading without a colour gives 'none' instead of nothing, because only a present member covers
 * the fill of a lower layer.
 */
const readers: Record<string, Reader> = {
  'w:pStyle': ({ attributes }) => ({ style: attributes['w:val'] ?? '' }),
  'w:jc': ({ attributes }) => ({ align: attributes['w:val'] ?? 'left' }),
  'w:ind': element => ({ indent: readIndent(element) }),
  'w:spacing': element => ({ spacing: readSpacing(element) }),
  'w:contextualSpacing': switched('isCompact'),
  'w:pBdr': (element, theme) => ({ borders: readBorders(element, sides, theme.color) }),
  'w:shd': (element, theme) => ({ fill: readFill(element, theme.color) ?? 'none' }),
  'w:tabs': element => ({ tabs: elementsOf(element, 'w:tab').map(readTab) }),
  'w:numPr': element => ({
    numbering: defined({ id: childValue(element, 'w:numId'), level: integer(childValue(element, 'w:ilvl')) }),
  }),
  'w:pageBreakBefore': switched('breaksPage'),
  'w:bidi': switched('rightToLeft'),
  'w:snapToGrid': ({ attributes }) => ({ ignoresGrid: !isOn(attributes['w:val']) }),
  'w:framePr': ({ attributes }) => ({ frame: attributes }),
}

export const readParagraphFormat = (properties: XmlElement | undefined, theme: Theme): ParagraphFormat => {
  const format: ParagraphFormat = {}
  for (const child of properties?.children ?? []) {
    // An element without a reader yields undefined, which Object.assign skips. A repeated element
    // replaces the whole member.
    if (typeof child !== 'string') Object.assign(format, readers[child.name]?.(child, theme))
  }
  return format
}

/**
 * Stops closer than 0.5 count as one. With 48 and 96 below, and a clear at 48.2 and a left stop at
 * 120 above, 96 and 120 remain.
 */
const mergeTabs = (below: TabStop[], above: TabStop[]) => {
  const kept = below.filter(tab => !above.some(({ position }) => Math.abs(position - tab.position) < 0.5))
  return [...kept, ...above.filter(({ align }) => align !== 'clear')].sort((one, two) => one.position - two.position)
}

const mergeIndent = (below: NonNullable<ParagraphFormat['indent']>, above: NonNullable<ParagraphFormat['indent']>) => {
  const merged = { ...below, ...above }
  // A length takes the place of an older count of characters.
  if (above.firstLine !== undefined && above.firstLineChars === undefined) delete merged.firstLineChars
  // paragraphCss prefers the count, so a style's leftChars of 2 would otherwise still win over a
  // paragraph's own left of 48.
  if (above.left !== undefined && above.leftChars === undefined) delete merged.leftChars
  return merged
}

/** One format over another. */
export const layerParagraph = (below: ParagraphFormat, above: ParagraphFormat | undefined): ParagraphFormat => {
  // Hands back the lower record itself, not a copy, so treat formats as read-only.
  if (!above) return below
  // Borders, fill and frame are replaced whole; the four members below are joined, so a style's
  // space after outlives a paragraph that sets only the space before.
  const merged = { ...below, ...above }
  if (below.indent && above.indent) merged.indent = mergeIndent(below.indent, above.indent)
  if (below.spacing && above.spacing) merged.spacing = { ...below.spacing, ...above.spacing }
  if (below.numbering && above.numbering) merged.numbering = { ...below.numbering, ...above.numbering }
  if (below.tabs && above.tabs) merged.tabs = mergeTabs(below.tabs, above.tabs)
  return merged
}

const automaticSpace = 18.67

/**
 * The automatic switch beats a stated value, and a negative value counts as 0.
 */
const spaceBefore = ({ spacing }: ParagraphFormat) =>
  spacing?.autoBefore ? automaticSpace : Math.max(0, spacing?.before ?? 0)
const spaceAfter = ({ spacing }: ParagraphFormat) =>
  spacing?.autoAfter ? automaticSpace : Math.max(0, spacing?.after ?? 0)

const sameStyle = (one: ParagraphFormat, two: ParagraphFormat) => (one.style ?? '') === (two.style ?? '')

/** The space between two paragraphs, or after the last one. */
const gapBetween = (above: ParagraphFormat, below: ParagraphFormat | undefined) => {
  if (!below) return spaceAfter(above)
  const isSame = sameStyle(above, below)
  // Each paragraph gives up only its own side: if just the upper one is compact, the lower one's
  // space before stays.
  const after = above.isCompact && isSame ? 0 : spaceAfter(above)
  const before = below.isCompact && isSame ? 0 : spaceBefore(below)
  // Plain spaces add up: 10 after and 20 before give 30. Once either facing side is automatic the
  // larger one counts, so 18.67 and 10 give 18.67, or nothing between items of one list.
  if (!above.spacing?.autoAfter && !below.spacing?.autoBefore) return after + before
  const inOneList = above.numbering?.id && above.numbering.id === below.numbering?.id
  return inOneList ? 0 : Math.max(after, before)
}

const visible = (border: Border | undefined) => (border && border.style !== 'none' ? border : undefined)

/**
 * Neighbours form one box if their borders and both side indents agree. The comparison is by JSON
 * text, so the order of the keys counts too.
 */
const sharesBox = (one: ParagraphFormat, two: ParagraphFormat | undefined) => {
  if (!two?.borders || !one.borders) return false
  const box = ({ borders, indent }: ParagraphFormat) => JSON.stringify([borders, indent?.left ?? 0, indent?.right ?? 0])
  return box(one) === box(two)
}

const boxCss = (
  format: ParagraphFormat,
  before: ParagraphFormat | undefined,
  after: ParagraphFormat | undefined,
  ink: string,
) => {
  const { borders = {} } = format
  const css: string[] = []
  const add = (side: string, border: Border | undefined) => {
    if (border) css.push(`border-${side}:${borderCss(border, ink)};padding-${side}:${px(border.space)};`)
  }
  // Within a shared box the upper paragraph draws the between border as its bottom and the lower
  // one draws no top, so the line appears once.
  add('top', sharesBox(format, before) ? undefined : visible(borders.top))
  add('bottom', visible(sharesBox(format, after) ? borders.between : borders.bottom))
  add('left', visible(borders.left))
  add('right', visible(borders.right))
  return css.join('')
}

/** Line height: a multiple of what the font asks for, or whole lines of the section's grid, or as given. */
const lineHeightCss = (format: ParagraphFormat, size: number, fontHeight: number, grid: number | undefined) => {
  const { line = 16, rule = 'auto' } = format.spacing ?? {}
  if (rule === 'exact' && line > 0) return px(line)
  const natural = size * fontHeight
  // On a grid a line takes whole steps: with a grid of 20, a natural height of 24 takes 40, but
  // 20.8 takes 20, because 1.04 less 0.05 rounds up to 1.
  const pitch = grid && !format.ignoresGrid ? grid : undefined
  // A line that is barely higher than the grid's still fits: fonts differ a little between devices.
  const single = pitch ? Math.max(1, Math.ceil(natural / pitch - 0.05)) * pitch : natural
  // A result without a unit is a factor that CSS applies to each element's own font size, so
  // larger text gets a higher line, while px stays fixed.
  if (rule === 'atLeast') return single >= line ? String(Math.round((single / size) * 1000) / 1000) : px(line)
  // Under auto, 16 means single spacing: a line of 24 on a natural height of 19.2 gives 28.8,
  // written as 1.8 at size 16. The bound of 1 keeps the height above zero.
  const multiple = (single * Math.max(line, 1)) / 16
  return pitch ? px(multiple) : String(Math.round((multiple / size) * 1000) / 1000)
}

/**
 * Left and right become start and end, so they swap sides under direction rtl. The value of
 * distribute carries a second declaration, which works since it is pasted straight after
 * text-align.
 */
const alignments: Record<string, string> = {
  both: 'justify',
  center: 'center',
  distribute: 'justify;text-align-last:justify',
  end: 'end',
  left: 'start',
  right: 'end',
  start: 'start',
  thaiDistribute: 'justify',
  lowKashida: 'justify',
  mediumKashida: 'justify',
  highKashida: 'justify',
}

export interface ParagraphPlace {
  before?: ParagraphFormat | undefined
  after?: ParagraphFormat | undefined
  /** Size of its smallest text, and the line height that its font asks for. */
  size: number
  fontHeight: number
  /** Distance of the section's text lines, where it has a grid. */
  grid?: number | undefined
  /** The rest of a paragraph that a page break has cut. */
  isRest?: boolean
  around?: Color | undefined
}

export const paragraphCss = (format: ParagraphFormat, place: ParagraphPlace, { textColor }: DocumentContext) => {
  const { before, after, size, fontHeight, grid, isRest } = place
  const { indent = {}, rightToLeft, fill } = format
  // A count of characters beats the length, but a count of 0 falls back to it.
  const start = indent.leftChars ? `${indent.leftChars}em` : px(indent.left ?? 0)
  // Text that continues after a page break is not a first line: it gets neither the indent nor
  // space above.
  const first = isRest ? '0' : indent.firstLineChars ? `${indent.firstLineChars}em` : px(indent.firstLine ?? 0)
  const top = isRest ? 0 : before ? gapBetween(before, format) : spaceBefore(format)
  // The margin shorthand sets the sides to 0, so the two inline margins have to follow it.
  return (
    [
      // Neighbours share one gap, written below the upper and above the lower paragraph: margins meet, they don't add up.
      `margin:${px(top)} 0 ${px(gapBetween(format, after))}`,
      `margin-inline-start:${start}`,
      `margin-inline-end:${px(indent.right ?? 0)}`,
      `text-indent:${first}`,
      `text-align:${alignments[format.align ?? 'start'] ?? 'start'}`,
      `line-height:${lineHeightCss(format, size, fontHeight, grid)}`,
      `direction:${rightToLeft ? 'rtl' : 'ltr'};`,
      ...(fill && fill !== 'none' ? [`background:#${fill};`] : []),
    ].join(';') + boxCss(format, before, after, textColor)
  )
}
