// Colours of a workbook: direct, from the theme with a tint, or from the old palette.
import type { SchemeColors } from '../../codecs/drawing/color'
import { elementsOf, numberAttribute, type XmlElement } from './xml'

/** A colour as a style refers to it, resolved as far as that can be done. */
export interface ColorRef {
  auto?: boolean
  /** Six hexadecimal digits. */
  rgb?: string
  indexed?: number
  theme?: number
  tint?: number
  /** The theme's colour without the tint. */
  raw_rgb?: string
}

const basicColors = ['000000', 'FFFFFF', 'FF0000', '00FF00', '0000FF', 'FFFF00', 'FF00FF', '00FFFF']

/** The default indexed colours of ECMA-376, then the system's text and background colour. */
export const INDEXED_PALETTE: readonly string[] = [
  ...basicColors,
  ...basicColors,
  ...'800000 008000 000080 808000 800080 008080 C0C0C0 808080 9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF'.split(
    ' ',
  ),
  ...'000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF 00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99'.split(
    ' ',
  ),
  ...'3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696 003366 339966 003300 333300 993300 993366 333399 333333'.split(
    ' ',
  ),
  '000000',
  'FFFFFF',
]

/** The range of hue, lightness and saturation in the standard's tint rule. */
const hlsMax = 240

const toHls = (red: number, green: number, blue: number) => {
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const range = max - min
  const lightness = (max + min) / 2
  if (!range) return [0, lightness, 0] as const
  const sector =
    max === red ? (green - blue) / range : max === green ? 2 + (blue - red) / range : 4 + (red - green) / range
  return [(sector / 6 + 1) % 1, lightness, range / (lightness <= 0.5 ? max + min : 2 - max - min)] as const
}

const channelOf = (hue: number, lightness: number, saturation: number, offset: number) => {
  const position = (offset + hue * 12) % 12
  const reach = saturation * Math.min(lightness, 1 - lightness)
  return lightness - reach * Math.max(-1, Math.min(position - 3, 9 - position, 1))
}

/** Darkens (tint below 0) or lightens a colour by the rule of ECMA-376; answers six digits. */
export const applyTint = (color: string, tint: number) => {
  const digits = color.slice(-6)
  const [red, green, blue] = [0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16) / 255)
  const [hue, lightness, saturation] = toHls(red!, green!, blue!).map(value => Math.round(value * hlsMax))
  const tinted = tint <= 0 ? lightness! * (1 + tint) : lightness! * (1 - tint) + hlsMax * tint
  const l = Math.min(Math.max(Math.round(tinted) / hlsMax, 0), 1)
  return [0, 8, 4]
    .map(offset => Math.round(channelOf(hue! / hlsMax, l, saturation! / hlsMax, offset) * 255))
    .map(value => value.toString(16).padStart(2, '0').toUpperCase())
    .join('')
}

/** What colours are looked up in. */
export interface ColorTables {
  /** The theme's scheme in the order in which styles count it: light 1, dark 1, light 2, dark 2, accents, links. */
  theme: readonly string[]
  palette: readonly string[]
}

/** The colour that an element's attributes name. The theme wins over the index, the index over the direct colour. */
export const readColor = (element: XmlElement | undefined, { theme, palette }: ColorTables): ColorRef => {
  const color: ColorRef = {}
  if (!element) return color
  const auto = element.attributes.auto
  if (auto !== undefined) color.auto = auto === '1' || auto === 'true'
  const rgb = element.attributes.rgb
  if (rgb && /^#?(?:[\da-f]{2})?[\da-f]{6}$/i.test(rgb)) color.rgb = rgb.slice(-6).toUpperCase()
  const indexed = numberAttribute(element, 'indexed')
  if (indexed !== undefined) {
    color.indexed = indexed
    color.rgb = palette[indexed === 81 ? 1 : indexed] ?? palette[1]
  }
  const tint = numberAttribute(element, 'tint')
  if (tint !== undefined) color.tint = tint
  const themeIndex = numberAttribute(element, 'theme')
  return themeIndex === undefined ? color : { ...color, ...themeColor(themeIndex, tint, theme) }
}

export const themeColor = (index: number, tint: number | undefined, theme: readonly string[]): ColorRef => {
  const base = theme[index]
  const color: ColorRef = { theme: index, ...(tint !== undefined && { tint }) }
  return base ? { ...color, raw_rgb: base, rgb: tint ? applyTint(base, tint) : base } : color
}

/** "#" and six digits, or nothing when the record names no colour. */
export const resolveCellColor = (color: ColorRef & { index?: number } = {}) => {
  const direct = color.rgb || (color.raw_rgb && applyTint(color.raw_rgb, color.tint ?? 0))
  const digits = typeof direct === 'string' ? direct : INDEXED_PALETTE[color.indexed ?? color.index ?? -1]
  return digits && /^#?[\da-f]{6,8}$/i.test(digits) ? `#${digits.slice(-6)}` : undefined
}

const schemeOrder = 'lt1 dk1 lt2 dk2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink'.split(' ')

/** What a workbook without a theme of its own means by theme colours. */
const defaultTheme = 'FFFFFF 000000 E7E6E6 44546A 4472C4 ED7D31 A5A5A5 FFC000 5B9BD5 70AD47 0563C1 954F72'.split(' ')

/** The colours of a theme's scheme in the order of `ColorTables`. */
export const readThemeColors = (scheme: XmlElement | undefined): string[] => {
  const colors = new Map(elementsOf(scheme).map(slot => [slot.name, elementsOf(slot)[0]?.attributes]))
  return schemeOrder.map((name, index) => {
    const color = colors.get(name)
    const digits = [color?.lastClr, color?.val].find(value => /^[\da-f]{6}$/i.test(value ?? ''))
    return digits ?? defaultTheme[index]
  })
}

const textAndBackground: Readonly<Record<string, string>> = { tx1: 'dk1', tx2: 'dk2', bg1: 'lt1', bg2: 'lt2' }

/** The colours of a theme by the names that drawings give them. */
export const namedThemeColors =
  (theme: readonly string[]): SchemeColors =>
  name =>
    theme[schemeOrder.indexOf(textAndBackground[name] ?? name)]

/** The six accents of a theme that isn't the usual one. */
export const ownAccents = (theme: readonly string[]) => {
  const [first, end] = [schemeOrder.indexOf('accent1'), schemeOrder.indexOf('hlink')]
  const accents = theme.slice(first, end).map(digits => `#${digits.toLowerCase()}`)
  const isUsual = accents.every((color, index) => color === `#${defaultTheme[first + index].toLowerCase()}`)
  return isUsual ? undefined : accents
}
