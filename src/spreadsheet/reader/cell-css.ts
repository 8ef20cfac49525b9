// The look of a cell in the style declarations of a page.
import type { CellStyle } from '../worker/cell-style'
import { resolveCellColor } from '../worker/colors'
import type { BorderSide } from '../worker/styles'
import { quoteFamily } from '../worker/text-width'
import { maxFontSize } from './rich-text-html'

const borderLines: Record<string, string> = {
  hair: '1px dotted',
  dotted: '1px dotted',
  dashed: '1px dashed',
  dashDot: '1px dashed',
  dashDotDot: '1px dashed',
  medium: '2px solid',
  mediumDashed: '2px dashed',
  mediumDashDot: '2px solid',
  mediumDashDotDot: '2px solid',
  thick: '3px solid',
  double: '1px double',
}

/**
 * These names pass into `text-align` unchanged. Any other value, the empty default included,
 * writes no declaration and leaves the page's own alignment.
 */
const horizontalPlaces = ['left', 'right', 'center', 'justify', 'fill', 'distributed']
const verticalPlaces = new Map([
  ['top', 'top'],
  ['bottom', 'bottom'],
  ['baseline', 'baseline'],
  ['center', 'middle'],
  ['middle', 'middle'],
])

/** Files count up to 90 degrees upwards and from 91 on downwards; pages count downwards. */
const toClockwise = (rotation: number) => (rotation === 255 ? 90 : rotation > 90 ? rotation - 90 : -rotation)

/**
 * Gives a falsy value for a side that is missing, has no style or says `none`, and `cellToCss`
 * filters that out. A style outside the table above is drawn as `1px solid`, and a colour that
 * can't be resolved turns black.
 */
const borderToCss = (side: string, { style, color }: BorderSide = {}) =>
  style &&
  style !== 'none' &&
  `border-${side}:${borderLines[style] ?? '1px solid'} ${resolveCellColor(color) ?? '#000000'}`

/** The declarations of a style, joined by semicolons. */
export const cellToCss = ({ font = {}, fill, border = {}, alignment = {} }: CellStyle) => {
  // Both decorations go into one declaration, because a second `text-decoration` would override
  // the first.
  const lines = [font.underline && 'underline', font.strike && 'line-through'].filter(line => line).join(' ')
  const color = resolveCellColor(font.color)
  // A fill without a pattern type still counts as filled, since the empty string isn't in the
  // list.
  const isFilled = fill && !['none', 'gray125'].includes(fill.patternType ?? '')
  const background = isFilled && (resolveCellColor(fill.fgColor) ?? resolveCellColor(fill.bgColor))
  const { horizontal = '', vertical = '', textRotation } = alignment
  // Entries are either declarations or falsy values that the filter drops, so a font size or
  // rotation of 0 writes nothing. A rotation of 45 becomes -45deg, 135 becomes 45deg and 255
  // becomes 90deg.
  return [
    font.name && `font-family:${quoteFamily(font.name)}`,
    font.sz && `font-size:${Math.min(font.sz, maxFontSize)}pt`,
    font.bold && 'font-weight:bold',
    font.italic && 'font-style:italic',
    lines && `text-decoration:${lines}`,
    color && `color:${color}`,
    background && `background-color:${background}`,
    horizontalPlaces.includes(horizontal) && `text-align:${horizontal}`,
    verticalPlaces.has(vertical) && `vertical-align:${verticalPlaces.get(vertical)}`,
    textRotation && `transform:rotate(${toClockwise(textRotation)}deg);transform-origin:center`,
    borderToCss('left', border.left),
    borderToCss('right', border.right),
    borderToCss('top', border.top),
    borderToCss('bottom', border.bottom),
  ]
    .filter(declaration => declaration)
    .join(';')
}
