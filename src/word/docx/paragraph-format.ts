// How paragraphs stand on the page: read from paragraph properties and layered from the styles down.

import { defined, lookup } from '../lookup'
import { fromTwips, integer } from './measures'
import { type Border, type Fill, readBorders, readFill } from './shading'
import type { Theme } from './theme'
import { childValue, elementsOf, isOn, type XmlElement } from './xml'

export interface TabStop {
  /**
   * Measured from where indents are measured too, not from the indent itself: tabStopsOf subtracts
   * the left indent.
   */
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
  /**
   * With the rule 'auto', `line` is a multiple in which 16 stands for single spacing: a `w:line`
   * of 360 becomes 24, one and a half lines. With other rules it is a length.
   */
  spacing?: { before?: number; after?: number; line?: number; rule?: string; autoBefore?: boolean; autoAfter?: boolean }
  isCompact?: boolean
  borders?: Partial<Record<ParagraphSide, Border>>
  /**
   * 'none' is a value of its own: it covers a fill of the layer below, while a missing member lets
   * that show through.
   */
  fill?: Fill
  tabs?: TabStop[]
  numbering?: { id?: string; level?: number }
  breaksPage?: boolean
  /** Stays on the page of the paragraph after it, as headings do. */
  keepsNext?: boolean
  rightToLeft?: boolean
  ignoresGrid?: boolean
  frame?: Record<string, string>
}

type ParagraphSide = 'top' | 'right' | 'bottom' | 'left' | 'between'
const sides = lookup<ParagraphSide>({
  'w:top': 'top',
  'w:right': 'right',
  'w:end': 'right',
  'w:bottom': 'bottom',
  'w:left': 'left',
  'w:start': 'left',
  'w:between': 'between',
})

const readIndent = ({ attributes }: XmlElement) => {
  // Counts are written in hundredths of a character: 200 gives 2. They become lengths only in the
  // CSS, where the size of the text is known.
  const chars = (name: string) => {
    const value = integer(attributes[name])
    return value === undefined ? undefined : value / 100
  }
  // Hanging wins over a first line indent and is kept as its negative, so one member serves both:
  // 360 twips of hanging become -24.
  const hanging = fromTwips(attributes['w:hanging'])
  const hangingChars = chars('w:hangingChars')
  // Layers are spread over each other, so a member that is present but undefined would wipe out
  // the value below it.
  return defined({
    left: fromTwips(attributes['w:left'] ?? attributes['w:start']),
    right: fromTwips(attributes['w:right'] ?? attributes['w:end']),
    firstLine: hanging === undefined ? fromTwips(attributes['w:firstLine']) : -hanging,
    firstLineChars: hangingChars ? -hangingChars : chars('w:firstLineChars'),
    leftChars: chars('w:leftChars') ?? chars('w:startChars'),
  })
}

/**
 * A line height without a rule sets 'auto' explicitly, or it would be read by an 'exact' inherited
 * from a style. The automatic spaces have three states: absent inherits, on, and off, which
 * cancels what a style switched on.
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
 * An off value is stored as false and not left out, so a paragraph can switch off what its style
 * switches on.
 */
const switched =
  (name: keyof ParagraphFormat): Reader =>
  ({ attributes }) => ({ [name]: isOn(attributes['w:val']) })

/**
 * Each reader returns a record with just its own member. Properties without a reader here are
 * passed over.
 */
const readers = lookup<Reader>({
  'w:pStyle': ({ attributes }) => ({ style: attributes['w:val'] ?? '' }),
  'w:jc': ({ attributes }) => ({ align: attributes['w:val'] ?? 'left' }),
  'w:ind': element => ({ indent: readIndent(element) }),
  'w:spacing': element => ({ spacing: readSpacing(element) }),
  'w:contextualSpacing': switched('isCompact'),
  'w:pBdr': (element, theme) => ({ borders: readBorders(element, sides, theme.color) }),
  'w:shd': (element, theme) => ({ fill: readFill(element, theme) ?? 'none' }),
  'w:tabs': element => ({ tabs: elementsOf(element, 'w:tab').map(readTab) }),
  'w:numPr': element => ({
    numbering: defined({ id: childValue(element, 'w:numId'), level: integer(childValue(element, 'w:ilvl')) }),
  }),
  'w:pageBreakBefore': switched('breaksPage'),
  'w:keepNext': switched('keepsNext'),
  'w:bidi': switched('rightToLeft'),
  'w:snapToGrid': ({ attributes }) => ({ ignoresGrid: !isOn(attributes['w:val']) }),
  'w:framePr': ({ attributes }) => ({ frame: attributes }),
})

export const readParagraphFormat = (properties: XmlElement | undefined, theme: Theme): ParagraphFormat => {
  const format: ParagraphFormat = {}
  for (const child of properties?.children ?? []) {
    // Where a property stands twice, the later one replaces the whole member, without merging.
    // Assigning undefined, for elements without a reader, changes nothing.
    if (typeof child !== 'string') Object.assign(format, readers[child.name]?.(child, theme))
  }
  return format
}

const mergeTabs = (below: TabStop[], above: TabStop[]) => {
  // Positions less than 0.5 apart are one stop, since converted lengths may differ by fractions: a
  // stop at 48.3 replaces one at 48. Stops marked 'clear' must still be in `above` here, as this
  // is where they remove their counterparts.
  const kept = below.filter(tab => !above.some(({ position }) => Math.abs(position - tab.position) < 0.5))
  // One takes away a stop of the layers below, the other draws a line and stops nothing.
  const stops = above.filter(({ align }) => align !== 'clear' && align !== 'bar')
  return [...kept, ...stops].sort((one, two) => one.position - two.position)
}

const mergeIndent = (below: NonNullable<ParagraphFormat['indent']>, above: NonNullable<ParagraphFormat['indent']>) => {
  const merged = { ...below, ...above }
  // A length takes the place of an older count of characters.
  if (above.firstLine !== undefined && above.firstLineChars === undefined) delete merged.firstLineChars
  if (above.left !== undefined && above.leftChars === undefined) delete merged.leftChars
  return merged
}

/** One format over another. */
export const layerParagraph = (below: ParagraphFormat, above: ParagraphFormat | undefined): ParagraphFormat => {
  // This hands back the same object, not a copy, so results must not be changed in place.
  if (!above) return below
  // The spread replaces nested records whole. The lines below merge those in which a layer may set
  // single members, such as only the left indent.
  const merged = { ...below, ...above }
  if (below.indent && above.indent) merged.indent = mergeIndent(below.indent, above.indent)
  if (below.borders && above.borders) merged.borders = { ...below.borders, ...above.borders }
  if (below.spacing && above.spacing) merged.spacing = { ...below.spacing, ...above.spacing }
  if (below.numbering && above.numbering) merged.numbering = { ...below.numbering, ...above.numbering }
  // Runs even with no stops below, because 'clear' and 'bar' entries have to be taken out of the
  // list.
  if (above.tabs) merged.tabs = mergeTabs(below.tabs ?? [], above.tabs)
  return merged
}
