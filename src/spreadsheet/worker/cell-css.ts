// A cell's style in the few CSS-like properties and class names that the grid draws from.
import type { CellCssStyle, Side } from '../protocol'
import type { CellStyle } from './cell-style'
import { type ColorRef, resolveCellColor } from './colors'
import type { AlignmentRecord, BorderSide, FillRecord } from './styles'

const automaticTextColor = '#202124'
/**
 * Marks the automatic colour. `textColor` looks for it under both `indexed` and `index`, before
 * any palette lookup.
 */
const automaticTextIndex = 32767

/** How much of a cell the foreground of a pattern covers. */
const patternCover: Record<string, number> = {
  gray0625: 0.0625,
  gray125: 0.125,
  lightGray: 0.25,
  lightHorizontal: 0.25,
  lightVertical: 0.25,
  lightDown: 0.25,
  lightUp: 0.25,
  lightGrid: 0.4,
  lightTrellis: 0.4,
  mediumGray: 0.5,
  darkHorizontal: 0.5,
  darkVertical: 0.5,
  darkDown: 0.5,
  darkUp: 0.5,
  darkGrid: 0.5,
  darkTrellis: 0.75,
  darkGray: 0.75,
}

/**
 * Takes colours as "#RRGGBB" and `share` as the part of the front one. Black over white at 0.25
 * gives 191 in each channel, "#bfbfbf".
 */
const mixColors = (front: string, back: string, share: number) => {
  const channels = [1, 3, 5].map(at => {
    const [above, below] = [front, back].map(color => Number.parseInt(color.slice(at, at + 2), 16)) as [number, number]
    return Math.round(above * share + below * (1 - share))
  })
  return `#${channels.map(value => value.toString(16).padStart(2, '0')).join('')}`
}

/** The one colour that comes closest to a fill. */
const fillColor = ({ patternType, fgColor, bgColor, gradient }: FillRecord) => {
  // A gradient goes before any pattern and becomes the even mix of its first and last colours;
  // stops between them are ignored.
  if (gradient?.length) {
    const ends = [gradient[0], gradient[gradient.length - 1]].map(color => resolveCellColor(color) ?? '#ffffff')
    return mixColors(ends[0], ends[1], 0.5)
  }
  if (patternType === 'none') return undefined
  const cover = patternCover[patternType ?? '']
  // Solid fills, and patterns missing from the table, have no cover and take the foreground, or
  // the background if there is none.
  if (!cover) return resolveCellColor(fgColor ?? bgColor)
  // Patterns without colours are black on white: gray125 becomes "#dfdfdf".
  return mixColors(resolveCellColor(fgColor) ?? '#000000', resolveCellColor(bgColor) ?? '#ffffff', cover)
}

/**
 * Double lines need 3px, one for each line and one for the gap. The prefix test also covers kinds
 * such as mediumDashed.
 */
const borderWidth = (style: string) =>
  style === 'hair' ? '0.5px' : /^medium/.test(style) ? '2px' : style === 'thick' || style === 'double' ? '3px' : '1px'

/**
 * Mixed kinds such as dashDot are drawn as dashed; hair, thin, medium and thick are solid.
 */
const borderLine = (style: string) => {
  if (style === 'dotted' || style === 'double') return style
  return /dash/i.test(style) ? 'dashed' : 'solid'
}

const borderToCss = (side: Side, { style, color }: BorderSide = {}): CellCssStyle =>
  style && style !== 'none'
    ? {
        [`border${side}Width`]: borderWidth(style),
        [`border${side}Style`]: borderLine(style),
        [`border${side}Color`]: resolveCellColor(color) ?? '#000000',
      }
    : {}

const textColor = (color: (ColorRef & { index?: number }) | undefined) =>
  color?.indexed === automaticTextIndex || color?.index === automaticTextIndex
    ? automaticTextColor
    : resolveCellColor(color)

/** The drawable properties of a style; nothing when it has none. The style may be a bare fill. */
export const cellStyleToCss = (style: (CellStyle & FillRecord) | undefined): CellCssStyle | undefined => {
  if (!style) return undefined
  const { font = {}, border = {}, alignment: { textRotation, indent } = {} } = style
  // A bare fill has no `fill` of its own, so its fields are read from the style itself.
  const backgroundColor = fillColor(style.fill ?? style)
  const color = textColor(font.color)
  const lines = [font.underline && 'underline', font.strike && 'line-through'].filter(Boolean).join(' ')
  // Empty values are left out rather than set, so a rotation or indent of 0 adds no key and a
  // style without looks ends as undefined. Font sizes go from points to pixels: 12 becomes 16px.
  const css: CellCssStyle = {
    ...(backgroundColor && { backgroundColor }),
    ...(color && { color }),
    ...(font.italic && { fontStyle: 'italic' }),
    ...(font.bold && { fontWeight: 'bold' }),
    ...(font.sz && font.sz > 0 && { fontSize: `${(font.sz * 96) / 72}px` }),
    ...(font.name && { fontFamily: font.name }),
    ...(lines && { textDecoration: lines }),
    ...(textRotation && { textRotation }),
    ...(indent && { indent }),
    ...borderToCss('Top', border.top),
    ...borderToCss('Right', border.right),
    ...borderToCss('Bottom', border.bottom),
    ...borderToCss('Left', border.left),
  }
  return Object.keys(css).length ? css : undefined
}

/**
 * The grid has three horizontal classes, so the spreading kinds are shown centred.
 */
const horizontalClasses: Record<string, string> = {
  left: 'htLeft',
  center: 'htCenter',
  centerContinuous: 'htCenter',
  distributed: 'htCenter',
  justify: 'htCenter',
  right: 'htRight',
}

const verticalClasses: Record<string, string> = {
  top: 'htTop',
  center: 'htMiddle',
  middle: 'htMiddle',
  distributed: 'htMiddle',
  justify: 'htMiddle',
  bottom: 'htBottom',
}

/**
 * Unknown or missing alignments add no class, and a missing record gives an empty string.
 * Right-aligned and wrapped gives "htRight htWrap".
 */
export const alignmentClassName = ({ horizontal = '', vertical = '', wrapText, shrinkToFit }: AlignmentRecord = {}) =>
  [horizontalClasses[horizontal], verticalClasses[vertical], wrapText && 'htWrap', shrinkToFit && 'htShrink']
    .filter(Boolean)
    .join(' ')
