// Colours of drawings (DrawingML): how documents write them, and what their modifiers make of them.

import { childOf, elementsOf, type XmlElement } from '../text/xml'
import { presetColor } from './preset-colors'
import { toFraction, toNumber } from './values'

/** What a document's colour names mean, such as "accent1": six digits, with or without "#". */
export type SchemeColors = (name: string) => string | undefined

/** The prefix of a drawing's namespace, where the reader has one, makes no difference. */
const localName = ({ name }: XmlElement) => name.slice(name.indexOf(':') + 1)

/** Channels from 0 to 1. */
type Color = [red: number, green: number, blue: number, alpha: number]

const clamp = (value: number) => Math.min(1, Math.max(0, value))

const parseHex = (digits: string | undefined): Color | undefined => {
  const [, hex] = /^#?([\da-f]{6})$/i.exec(digits?.trim() ?? '') ?? []
  if (!hex) return undefined
  const value = Number.parseInt(hex, 16)
  return [(value >> 16) / 255, ((value >> 8) & 255) / 255, (value & 255) / 255, 1]
}

const toHex = (color: Color) => {
  const digits = color.map(channel =>
    Math.round(clamp(channel) * 255)
      .toString(16)
      .padStart(2, '0'),
  )
  return `#${digits.slice(0, 3).join('')}${digits[3] === 'ff' ? '' : digits[3]}`
}

const toLinear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
const fromLinear = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055)

const toHsl = ([red, green, blue]: Color): [number, number, number] => {
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const light = (max + min) / 2
  const range = max - min
  if (!range) return [0, 0, light]
  const hue =
    max === red ? (green - blue) / range + 6 : max === green ? (blue - red) / range + 2 : (red - green) / range + 4
  return [(hue / 6) % 1, range / (1 - Math.abs(2 * light - 1)), light]
}

const fromHsl = (hue: number, saturation: number, light: number, alpha: number): Color => {
  const reach = clamp(saturation) * Math.min(clamp(light), 1 - clamp(light))
  const channel = (offset: number) => {
    const at = (offset + (((hue % 1) + 1) % 1) * 12) % 12
    return clamp(light) - reach * Math.max(-1, Math.min(at - 3, 9 - at, 1))
  }
  return [channel(0), channel(8), channel(4), alpha]
}

const mapColors = ([red, green, blue, alpha]: Color, change: (channel: number) => number): Color => [
  change(red),
  change(green),
  change(blue),
  alpha,
]

const inHsl = (color: Color, change: (hsl: [number, number, number]) => [number, number, number]) =>
  fromHsl(...change(toHsl(color)), color[3])

const channels: Readonly<Record<string, number>> = { red: 0, green: 1, blue: 2, alpha: 3 }
const hslChannels: Readonly<Record<string, number>> = { hue: 0, sat: 1, lum: 2 }

/** "lumMod" and the like: a channel that is set, multiplied (Mod) or moved (Off). */
const changeChannel = (color: Color, modifier: string, text: string | undefined) => {
  const [, name, way] = /^(red|green|blue|alpha|hue|sat|lum)(Mod|Off)?$/.exec(modifier) ?? []
  if (!name) return color
  const amount = name === 'hue' && way !== 'Mod' ? (toNumber(text) ?? 0) / 21_600_000 : (toFraction(text) ?? 1)
  const change = (value: number) => (way === 'Mod' ? value * amount : way === 'Off' ? value + amount : amount)
  if (name in channels) {
    const changed: Color = [...color]
    changed[channels[name]] = clamp(change(color[channels[name]]))
    return changed
  }
  return inHsl(color, hsl => {
    hsl[hslChannels[name]] = change(hsl[hslChannels[name]])
    return hsl
  })
}

const modify = (color: Color, element: XmlElement): Color => {
  const { attributes } = element
  const name = localName(element)
  const amount = toFraction(attributes.val) ?? 1
  switch (name) {
    case 'tint':
      return mapColors(color, value => fromLinear(1 - (1 - toLinear(value)) * amount))
    case 'shade':
      return mapColors(color, value => fromLinear(toLinear(value) * amount))
    case 'inv':
      return mapColors(color, value => 1 - value)
    case 'gray': {
      const gray = 0.3 * color[0] + 0.59 * color[1] + 0.11 * color[2]
      return mapColors(color, () => gray)
    }
    case 'comp':
      return inHsl(color, ([hue, saturation, light]) => [hue + 0.5, saturation, light])
    case 'gamma':
      return mapColors(color, fromLinear)
    case 'invGamma':
      return mapColors(color, toLinear)
    default:
      return changeChannel(color, name, attributes.val)
  }
}

/** The colours of a theme's own list, by the names that `colorMap` gives them. */
export const readSchemeColors =
  (scheme: XmlElement | undefined, colorMap: Readonly<Record<string, string>>): SchemeColors =>
  name => {
    const { lastClr, val } = elementsOf(childOf(scheme, `a:${colorMap[name] ?? name}`))[0]?.attributes ?? {}
    return lastClr ?? val
  }

/** The channels of a colour that `resolveColor` gave. */
export const parseColor = (hex: string): Color | undefined => {
  const color = parseHex(hex.slice(0, 7))
  if (color && hex.length === 9) color[3] = Number.parseInt(hex.slice(7), 16) / 255
  return color
}

const baseColor = (element: XmlElement, scheme: SchemeColors, placeholder?: string): Color | undefined => {
  const { attributes } = element
  switch (localName(element)) {
    case 'srgbClr':
      return parseHex(attributes.val)
    case 'schemeClr':
      return attributes.val === 'phClr' && placeholder
        ? parseColor(placeholder)
        : parseHex(scheme(attributes.val ?? ''))
    case 'sysClr':
      return parseHex(attributes.lastClr) ?? parseHex(/text/i.test(attributes.val ?? '') ? '000000' : 'ffffff')
    case 'prstClr':
      return parseHex(presetColor(attributes.val ?? ''))
    case 'scrgbClr': {
      const channel = (value: string | undefined) => fromLinear(clamp(toFraction(value) ?? 0))
      return [channel(attributes.r), channel(attributes.g), channel(attributes.b), 1]
    }
    case 'hslClr': {
      const hue = (toNumber(attributes.hue) ?? 0) / 21_600_000
      return fromHsl(hue, toFraction(attributes.sat) ?? 0, toFraction(attributes.lum) ?? 0, 1)
    }
    default:
      return undefined
  }
}

/** A colour of the scheme by its name, such as "hlink". */
export const resolveSchemeColor = (name: string, scheme: SchemeColors) => {
  const color = parseHex(scheme(name))
  return color && toHex(color)
}

/**
 * The colour that an element holds, as "#rrggbb" or, when it lets something through, "#rrggbbaa". `placeholder` is the
 * colour that a theme's own styles leave open. Undefined when the element holds no colour that we can tell.
 */
export const resolveColor = (holder: XmlElement | undefined, scheme: SchemeColors, placeholder?: string) => {
  for (const element of elementsOf(holder)) {
    const color = baseColor(element, scheme, placeholder)
    if (color) return toHex(elementsOf(element).reduce(modify, color))
  }
  return undefined
}
