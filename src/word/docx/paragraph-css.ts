// A paragraph's format as CSS. It depends on the neighbours: they share the space and the box between them.

import { lookup } from '../lookup'
import { colorsOn, type PageColors } from './colors'
import { px } from './measures'
import type { ParagraphFormat } from './paragraph-format'
import { type Border, borderCss } from './shading'

interface ParagraphPlace {
  before?: ParagraphFormat | undefined
  after?: ParagraphFormat | undefined
  /** Sizes of its smallest and largest text, and the line height that its font asks for. */
  size: number
  largestSize: number
  fontHeight: number
  /** Distance of the section's text lines, where it has a grid. */
  grid?: number | undefined
  /** The rest of a paragraph that a page break has cut. */
  isRest: boolean
  /** Whether the spaces of two neighbours add up, instead of the larger one counting. */
  addsSpaces: boolean
  page: PageColors
}

const automaticSpace = 18.67

const spaceBefore = ({ spacing }: ParagraphFormat) =>
  spacing?.autoBefore ? automaticSpace : Math.max(0, spacing?.before ?? 0)
const spaceAfter = ({ spacing }: ParagraphFormat) =>
  spacing?.autoAfter ? automaticSpace : Math.max(0, spacing?.after ?? 0)

/** The space between two paragraphs. */
const gapBetween = (above: ParagraphFormat, below: ParagraphFormat, addsSpaces: boolean) => {
  const isSameStyle = (above.style ?? '') === (below.style ?? '')
  const after = above.isCompact && isSameStyle ? 0 : spaceAfter(above)
  const before = below.isCompact && isSameStyle ? 0 : spaceBefore(below)
  const isAutomatic = above.spacing?.autoAfter || below.spacing?.autoBefore
  if (addsSpaces && !isAutomatic) return after + before
  const isOneList = above.numbering?.id && above.numbering.id === below.numbering?.id
  return isAutomatic && isOneList ? 0 : Math.max(after, before)
}

const visible = (border: Border | undefined) => (border && border.style !== 'none' ? border : undefined)
const hasFill = ({ fill }: ParagraphFormat) => fill !== undefined && fill !== 'none'

/** Where the box around a paragraph begins: a hanging first line lies within it. */
const boxStart = ({ indent = {} }: ParagraphFormat) => (indent.left ?? 0) + Math.min(0, indent.firstLine ?? 0)

/** Whether one box goes around both paragraphs. */
const sharesBox = (one: ParagraphFormat, two: ParagraphFormat | undefined) => {
  const { top, right, bottom, left } = one.borders ?? {}
  if (!two || !([top, right, bottom, left].some(visible) || hasFill(one))) return false
  const box = (format: ParagraphFormat) =>
    JSON.stringify([format.borders, format.fill, boxStart(format), format.indent?.right ?? 0])
  return box(one) === box(two)
}

/** Line height: a multiple of what the font asks for, or whole lines of the section's grid, or as given. */
const lineHeight = ({ spacing, ignoresGrid }: ParagraphFormat, place: ParagraphPlace) => {
  const { size, largestSize, fontHeight, grid } = place
  const { line = 16, rule = 'auto' } = spacing ?? {}
  if (rule === 'exact' && line > 0) return px(line)
  const pitch = ignoresGrid ? undefined : grid
  const natural = (pitch ? largestSize : size) * fontHeight
  // A line that is barely higher than the grid's still fits: fonts differ a little between devices.
  const single = pitch ? Math.max(1, Math.ceil(natural / pitch - 0.05)) * pitch : natural
  const height = rule === 'atLeast' ? Math.max(single, line) : (single * Math.max(line, 1)) / 16
  // Larger text in the paragraph needs higher lines, unless these are given in lengths.
  return pitch || height === line ? px(height) : `${Math.round((height / size) * 1000) / 1000}`
}

const alignments = lookup<string>({
  both: 'justify',
  center: 'center',
  distribute: 'justify;text-align-last:justify',
  end: 'end',
  highKashida: 'justify',
  lowKashida: 'justify',
  mediumKashida: 'justify',
  right: 'end',
  thaiDistribute: 'justify',
})

/** Margins, borders and padding. Borders stand outside the text's edges, so they take their room from the margins. */
const boxCss = (format: ParagraphFormat, { before, after, isRest, addsSpaces, page }: ParagraphPlace) => {
  const { borders = {}, indent = {} } = format
  const joinsAbove = before !== undefined && sharesBox(format, before)
  const joinsBelow = after !== undefined && sharesBox(format, after)
  const lines = {
    top: joinsAbove ? undefined : visible(borders.top),
    right: visible(borders.right),
    bottom: visible(joinsBelow ? borders.between : borders.bottom),
    left: visible(borders.left),
  }
  const room = (line: Border | undefined) => (line ? line.width + line.space : 0)
  const hasBox = hasFill(format) || Object.values(lines).some(Boolean)
  const hanging = hasBox ? (indent.left ?? 0) - boxStart(format) : 0
  // Automatic space keeps neighbours apart, and nothing else.
  const first = format.spacing?.autoBefore ? 0 : spaceBefore(format)
  const above = isRest ? 0 : before ? gapBetween(before, format, addsSpaces) : first
  const below = after ? gapBetween(format, after, addsSpaces) : spaceAfter(format)
  return [
    // Neighbours share one gap, written below the upper and above the lower one: margins meet, they don't add up.
    `margin:${px(joinsAbove ? 0 : above)} 0 ${px(joinsBelow ? 0 : below)};`,
    `margin-inline-start:${px((indent.left ?? 0) - hanging - room(lines.left))};`,
    `margin-inline-end:${px((indent.right ?? 0) - room(lines.right))};`,
    hasBox
      ? `padding:${px(lines.top?.space ?? 0)} ${px(lines.right?.space ?? 0)} ` +
        `${px((lines.bottom?.space ?? 0) + (joinsBelow ? below : 0))} ${px(hanging + (lines.left?.space ?? 0))};`
      : '',
    ...Object.entries(lines).map(([side, line]) =>
      line ? `border-${side}:${borderCss(line, colorsOn(format.fill, page))};` : '',
    ),
    hasFill(format) ? `background:#${format.fill};` : '',
  ].join('')
}

/** Indents that count characters as lengths. */
const withLengths = (format: ParagraphFormat, size: number): ParagraphFormat => {
  const { leftChars, firstLineChars, ...indent } = format.indent ?? {}
  if (leftChars) indent.left = leftChars * size
  if (firstLineChars) indent.firstLine = firstLineChars * size
  return { ...format, indent }
}

export const paragraphCss = (written: ParagraphFormat, place: ParagraphPlace) => {
  const format = withLengths(written, place.size)
  return [
    `text-indent:${px(place.isRest ? 0 : (format.indent?.firstLine ?? 0))};`,
    `text-align:${alignments[format.align ?? ''] ?? 'start'};`,
    `line-height:${lineHeight(format, place)};`,
    `direction:${format.rightToLeft ? 'rtl' : 'ltr'};`,
    format.keepsNext ? 'break-after:avoid;' : '',
    boxCss(format, place),
  ].join('')
}
