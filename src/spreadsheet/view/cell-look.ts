// The look of cells as the view draws it, made of the records that the parser sends.
import type { CellCssStyle, CellFormat, RichTextRun, Side } from '../protocol'
import type { Borders } from './cell-borders'
import { horizontalAlign, verticalAlign } from './columns'
import type { GridBorder, GridCellLook } from './grid/config'

export interface GridCellStyle extends GridCellLook {
  textDecoration?: string
  textRotation?: number
  indent?: number
  horizontalAlign?: 'left' | 'center' | 'right'
  verticalAlign?: 'top' | 'middle' | 'bottom'
  wrapText?: boolean
  shrinkToFit?: boolean
  number?: CellFormat['number']
  lead?: number
  richText?: RichTextRun[]
}

const defaultFontFamily = 'Aptos, Calibri, "Segoe UI", "PingFang SC", "Microsoft YaHei", sans-serif'
const defaultFontSize = 11
export const bodyFont = `${defaultFontSize}px ${defaultFontFamily}`
export const headerFont = `bold 12px ${defaultFontFamily}`

const genericFamilies = new Set(
  'caption cursive emoji fangsong fantasy icon math menu message-box monospace sans-serif serif small-caption status-bar system-ui ui-monospace ui-rounded ui-sans-serif ui-serif'.split(
    ' ',
  ),
)

/** A font's name as CSS takes it, with the default fonts behind it for where it is missing. */
const quoteFamily = (name = '') => {
  const family = name.trim()
  if (!family) return defaultFontFamily
  if (family.includes(',') || /^(["']).*\1$/.test(family) || genericFamilies.has(family.toLowerCase())) return family
  return `"${family.replace(/[\\"]/g, '\\$&')}", ${defaultFontFamily}`
}

export const composeFontShorthand = ({ fontFamily, fontSize, fontWeight, fontStyle }: CellCssStyle) => {
  if (!fontFamily && !fontSize && !fontWeight && !fontStyle) return undefined
  const size = Number.parseFloat(fontSize ?? '') || defaultFontSize
  return `${fontStyle ?? 'normal'} ${fontWeight ?? 'normal'} ${size}px ${quoteFamily(fontFamily)}`
}

const channelsOf = (color: string) =>
  [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16)) as [number, number, number]

/** From 0 to 255, as the eye has it. */
const brightnessOf = ([red, green, blue]: [number, number, number]) => (red * 299 + green * 587 + blue * 114) / 1000

/** Whether light text reads better on a colour. */
const isDark = (color: string) => brightnessOf(channelsOf(color)) < 128

/** Files write for white sheets. On a dark one a dark colour becomes lighter, and black and greys are left to the theme. */
const onDarkSheet = (color: string) => {
  if (!isDark(color)) return color
  const channels = channelsOf(color)
  if (Math.max(...channels) - Math.min(...channels) < 48) return undefined
  const brightness = brightnessOf(channels)
  const share = (144 - brightness) / (255 - brightness)
  const lighter = channels.map(channel => Math.round(channel + (255 - channel) * share))
  return `#${lighter.map(channel => channel.toString(16).padStart(2, '0')).join('')}`
}

/** The colour in which a cell's text can be read; undefined for the theme's own. */
export const readableColor = ({ color, backgroundColor }: GridCellStyle, darkMode: boolean) => {
  if (backgroundColor) return color ?? (isDark(backgroundColor) ? '#ffffff' : '#202124')
  return darkMode && color ? onDarkSheet(color) : color
}

/** The lines of a cell without a fill as they can be seen on a dark sheet. */
export const linesOnDarkSheet = (borders: Borders): Borders =>
  Object.fromEntries(
    Object.entries(borders).map(([side, line]) => [
      side,
      line && { ...line, color: onDarkSheet(line.color) ?? '#94a3b8' },
    ]),
  )

const borderOf = (style: CellCssStyle, side: Side): GridBorder | undefined => {
  const width = Number.parseFloat(style[`border${side}Width`] ?? '') || 0
  const line = style[`border${side}Style`] as GridBorder['style'] | undefined
  return width > 0 ? { width, style: line ?? 'solid', color: style[`border${side}Color`] ?? '#000000' } : undefined
}

const createGridCellStyle = ({ style, className, number, lead, richText }: CellFormat): GridCellStyle => {
  const { backgroundColor } = style
  const isOnDark = backgroundColor !== undefined && isDark(backgroundColor)
  const tokens = new Set(className?.split(' '))
  return {
    backgroundColor,
    color: style.color ?? (isOnDark ? '#ffffff' : undefined),
    font: composeFontShorthand(style) ?? (isOnDark ? `bold ${bodyFont}` : undefined),
    textDecoration: style.textDecoration,
    textRotation: style.textRotation,
    indent: style.indent,
    borderTop: borderOf(style, 'Top'),
    borderRight: borderOf(style, 'Right'),
    borderBottom: borderOf(style, 'Bottom'),
    borderLeft: borderOf(style, 'Left'),
    horizontalAlign: horizontalAlign(className),
    verticalAlign: verticalAlign(className),
    wrapText: tokens.has('htWrap'),
    shrinkToFit: tokens.has('htShrink'),
    number,
    lead,
    richText,
  }
}

const known = new WeakMap<CellFormat, GridCellStyle>()

/** Cells of one format share its record, so each is converted once. */
export const toGridCellStyle = (format: CellFormat | undefined): GridCellStyle | undefined => {
  if (!format) return undefined
  const style = known.get(format) ?? createGridCellStyle(format)
  known.set(format, style)
  return style
}
