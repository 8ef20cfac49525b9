// Colours of a document: what they are, and which text can be read on them.

import { resolveColor } from '../../codecs/drawing/color'
import { lightness, onDarkPage, toRgb } from '../ink'
import { lookup } from '../lookup'
import type { XmlElement } from './xml'

/** Six hexadecimal digits without "#". */
export type Color = string

/** What Word's highlighter pens and the drawing presets that documents use are called. */
const namedColors = lookup<Color>({
  black: '000000',
  blue: '0000FF',
  cyan: '00FFFF',
  darkBlue: '00008B',
  darkCyan: '008B8B',
  darkGray: '808080',
  darkGreen: '006400',
  darkMagenta: '800080',
  darkRed: '8B0000',
  darkYellow: '808000',
  gray: '808080',
  green: '00FF00',
  lightGray: 'C0C0C0',
  magenta: 'FF00FF',
  orange: 'FFA500',
  red: 'FF0000',
  silver: 'C0C0C0',
  white: 'FFFFFF',
  yellow: 'FFFF00',
})

export const namedColor = (name: string | undefined) => (name ? namedColors[name] : undefined)

/** A colour written as hexadecimal digits, with or without "#", or by name; undefined for "auto" and all else. */
export const readColor = (value: string | undefined): Color | undefined => {
  const digits = /^#?([\da-f]{6})\b/i.exec(value ?? '')?.[1]
  const short = /^#([\da-f])([\da-f])([\da-f])\b/i.exec(value ?? '')
  if (short)
    return short
      .slice(1)
      .map(digit => digit + digit)
      .join('')
      .toUpperCase()
  return digits?.toUpperCase() ?? namedColor(/^\w+/.exec(value ?? '')?.[0])
}

const isDark = (color: Color) => lightness(color) < 0.45

/** Black or white, whichever can be read on the colour. */
export const textOn = (background: Color): Color => (isDark(background) ? 'FFFFFF' : '000000')

/** What text and lines without a background of their own stand on. */
export interface PageColors {
  isDark: boolean
  /** Of text that has no colour of its own. */
  textColor: string
}

/** CSS for the colour of text or a line on the page. */
export const inkCss = (color: Color | undefined, { isDark, textColor }: PageColors) =>
  color ? `#${isDark ? onDarkPage(color) : color}` : textColor

/** The same for what a drawing is painted with, already written as CSS. */
export const strokeOnPage = (css: string, { isDark }: PageColors) =>
  isDark ? css.replace(/^#([\da-f]{6})$/i, (_, color) => `#${onDarkPage(color)}`) : css

/** What lines stand on that run around a fill: it keeps its colour in the dark, and they keep theirs. */
export const colorsOn = (fill: Color | undefined, page: PageColors): PageColors =>
  fill && fill !== 'none' && page.isDark ? { isDark: false, textColor: `#${textOn(fill)}` } : page

/** A fill that text has to be read on in the dark, out of the CSS that paints a shape. */
export const fillInDark = (css: string | undefined, { isDark }: PageColors): Color | undefined =>
  isDark ? /#([\da-f]{6})/i.exec(css ?? '')?.[1] : undefined

export interface DrawingColor {
  color: Color
  opacity: number
}

/** Resolves a colour of the theme by its name, such as "accent1". */
export type ThemeColors = (name: string | undefined) => Color | undefined

/** The colour that an element such as `a:solidFill` holds, with its adjustments. */
export const readDrawingColor = (holder: XmlElement | undefined, theme: ThemeColors): DrawingColor | undefined => {
  const [, color, alpha] = /^#(.{6})(.{2})?$/.exec(resolveColor(holder, theme) ?? '') ?? []
  return color === undefined ? undefined : { color, opacity: alpha ? Number.parseInt(alpha, 16) / 255 : 1 }
}

export const cssColor = ({ color, opacity }: DrawingColor) =>
  opacity >= 1 ? `#${color}` : `rgba(${toRgb(color).join(',')},${Math.max(0, opacity)})`
