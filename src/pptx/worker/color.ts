/*
 * Turns DrawingML colour elements into hex strings. `resolveColor` takes the first child of a
 * holder that `baseColor` can read, passes it through `modify` once for each element nested in it,
 * in document order, and rounds only at the end in `toHex`. In between, a colour is four
 * gamma-encoded sRGB channels; steps that work on light or on hue convert and convert back. Theme
 * names go through the palette's map to the scheme, and a colour that can't be told is undefined,
 * not a default.
 */
import { presetColor } from './preset-colors'
import { childOf, elementsOf, toFraction, toNumber, type XmlElement } from './xml'

/** What colour names of a slide mean: the theme's colours, and which of them each role takes. */
export interface Palette {
  scheme: XmlElement | undefined
  /**
   * A name without an entry here is looked up in the scheme as it stands.
   */
  colorMap: Readonly<Record<string, string>>
}

/** Channels from 0 to 1. */
type Color = [red: number, green: number, blue: number, alpha: number]

const clamp = (value: number) => Math.min(1, Math.max(0, value))

const parseHex = (digits: string | undefined): Color | undefined => {
  // Exactly six digits, with or without "#"; eight digits fail, which is why `parseColor` cuts off
  // the alpha first.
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
  // Alpha is left out when it rounds to 255, so 0.5 gives "80" at the end and 0.999 gives nothing.
  return `#${digits.slice(0, 3).join('')}${digits[3] === 'ff' ? '' : digits[3]}`
}

/**
 * The sRGB transfer curve; `fromLinear` is its inverse.
 */
const toLinear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
const fromLinear = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055)

const toHsl = ([red, green, blue]: Color): [number, number, number] => {
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const light = (max + min) / 2
  const range = max - min
  // Greys have no hue, and leaving here keeps the divisions below from dividing by zero.
  if (!range) return [0, 0, light]
  const hue =
    max === red ? (green - blue) / range + 6 : max === green ? (blue - red) / range + 2 : (red - green) / range + 4
  // Hue is a fraction of a turn. The 6 added when red is largest keeps it from going negative:
  // magenta gives (0 - 1) / 1 + 6 = 5, so 5/6.
  return [(hue / 6) % 1, range / (1 - Math.abs(2 * light - 1)), light]
}

const fromHsl = (hue: number, saturation: number, light: number, alpha: number): Color => {
  const reach = clamp(saturation) * Math.min(clamp(light), 1 - clamp(light))
  const channel = (offset: number) => {
    // Wraps any hue into one turn, negative ones too: -0.25 becomes 0.75. Callers may therefore
    // add to a hue freely.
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

/** "a:lumMod" and the like: a channel that is set, multiplied (Mod) or moved (Off). */
const changeChannel = (color: Color, modifier: string, text: string | undefined) => {
  const [, name, way] = /^a:(red|green|blue|alpha|hue|sat|lum)(Mod|Off)?$/.exec(modifier) ?? []
  if (!name) return color
  // A hue that is set or moved is an angle, with 21,600,000 to the full turn, so 5,400,000 is
  // 0.25. `hueMod` is a plain factor like the rest.
  const amount = name === 'hue' && way !== 'Mod' ? (toNumber(text) ?? 0) / 21_600_000 : (toFraction(text) ?? 1)
  const change = (value: number) => (way === 'Mod' ? value * amount : way === 'Off' ? value + amount : amount)
  if (name in channels) {
    const changed: Color = [...color]
    changed[channels[name]] = clamp(change(color[channels[name]]))
    return changed
  }
  return inHsl(color, hsl => {
    // Left unclamped, as `fromHsl` limits saturation and lightness and wraps the hue. The array is
    // fresh from `toHsl`, so changing it in place touches no colour.
    hsl[hslChannels[name]] = change(hsl[hslChannels[name]])
    return hsl
  })
}

const modify = (color: Color, { name, attributes }: XmlElement): Color => {
  // Without a value the amount is 1, which leaves the colour as it is for both tint and shade.
  const amount = toFraction(attributes.val) ?? 1
  switch (name) {
    case 'a:tint':
      // Scales the distance to white in linear light: 1 changes nothing, 0 gives white, and 0.5
      // turns black into about 0.735 per channel.
      return mapColors(color, value => fromLinear(1 - (1 - toLinear(value)) * amount))
    case 'a:shade':
      return mapColors(color, value => fromLinear(toLinear(value) * amount))
    case 'a:inv':
      return mapColors(color, value => 1 - value)
    case 'a:gray': {
      const gray = 0.3 * color[0] + 0.59 * color[1] + 0.11 * color[2]
      return mapColors(color, () => gray)
    }
    case 'a:comp':
      return inHsl(color, ([hue, saturation, light]) => [hue + 0.5, saturation, light])
    case 'a:gamma':
      return mapColors(color, fromLinear)
    case 'a:invGamma':
      return mapColors(color, toLinear)
    default:
      return changeChannel(color, name, attributes.val)
  }
}

const schemeColor = (name: string, { scheme, colorMap }: Palette, placeholder?: string): Color | undefined => {
  // Only a caller that passes a placeholder gets a colour here; its alpha is kept.
  if (name === 'phClr') return placeholder ? parseColor(placeholder) : undefined
  const definition = elementsOf(childOf(scheme, `a:${colorMap[name] ?? name}`))[0]
  // `lastClr` comes first because the `val` of a system colour is a name, not digits.
  return parseHex(definition?.attributes.lastClr ?? definition?.attributes.val)
}

/** The channels of a colour that `resolveColor` gave. */
export const parseColor = (hex: string): Color | undefined => {
  const color = parseHex(hex.slice(0, 7))
  if (color && hex.length === 9) color[3] = Number.parseInt(hex.slice(7), 16) / 255
  return color
}

const baseColor = ({ name, attributes }: XmlElement, palette: Palette, placeholder?: string): Color | undefined => {
  switch (name) {
    case 'a:srgbClr':
      return parseHex(attributes.val)
    case 'a:schemeClr':
      return schemeColor(attributes.val ?? '', palette, placeholder)
    case 'a:sysClr':
      // Without a stored colour, names such as "windowText" count as black and all others as
      // white.
      return parseHex(attributes.lastClr) ?? parseHex(/text/i.test(attributes.val ?? '') ? '000000' : 'ffffff')
    case 'a:prstClr':
      return parseHex(presetColor(attributes.val ?? ''))
    case 'a:scrgbClr': {
      // These channels are given in linear light, so they are encoded to match the other colours.
      const channel = (value: string | undefined) => fromLinear(clamp(toFraction(value) ?? 0))
      return [channel(attributes.r), channel(attributes.g), channel(attributes.b), 1]
    }
    case 'a:hslClr': {
      const hue = (toNumber(attributes.hue) ?? 0) / 21_600_000
      return fromHsl(hue, toFraction(attributes.sat) ?? 0, toFraction(attributes.lum) ?? 0, 1)
    }
    default:
      return undefined
  }
}

/** A colour of the theme by the name of its role, such as "hlink". */
export const resolveSchemeColor = (name: string, palette: Palette) => {
  const color = schemeColor(name, palette)
  return color && toHex(color)
}

/**
 * The colour that an element holds, as "#rrggbb" or, when it lets something through, "#rrggbbaa". `placeholder` is the
 * colour that a theme's own styles leave open. Undefined when the element holds no colour that we can tell.
 */
export const resolveColor = (holder: XmlElement | undefined, palette: Palette, placeholder?: string) => {
  for (const element of elementsOf(holder)) {
    const color = baseColor(element, palette, placeholder)
    // Order matters: a lightness of 0.4 with `lumMod` 0.5 and then `lumOff` 0.5 ends at 0.7, the
    // other way round at 0.45.
    if (color) return toHex(elementsOf(element).reduce(modify, color))
  }
  return undefined
}
