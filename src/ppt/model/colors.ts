// Colours as shapes store them: their own, a place in the slide's colour scheme, or one that the system lends (MS-ODRAW).

import type { PropertyValues } from '../../codecs/office-art/properties'
import { colorRefToCss } from '../../codecs/pictures/metafiles/vector-svg'

const SCHEME_COLOR = 0x08
const SYSTEM_COLOR = 0x10

/** System colours that mean the same everywhere: the window's, and that of its text. */
const systemColors = new Map([
  [5, '#ffffff'],
  [8, '#000000'],
])

/** The colour that a stored value means, and its place in the colour scheme; `fallback` where nothing tells the colour. */
export const colorOf = (value: number, colors: readonly number[], fallback = '#000000') => {
  const kind = value >>> 24
  const index = value & 255
  if (kind & SCHEME_COLOR) {
    return { color: index in colors ? colorRefToCss(colors[index]) : fallback, colorIndex: index }
  }
  return { color: kind & SYSTEM_COLOR ? (systemColors.get(index) ?? fallback) : colorRefToCss(value) }
}

/** Red, green and blue of "#rrggbb". */
export const channelsOf = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

export const propertyColor = (
  values: PropertyValues,
  id: number,
  colors: readonly number[],
  initial: number,
  fallback: string,
) => colorOf(values.get(id) ?? initial, colors, fallback)

const FILL_COLOR = 0xf0
const DARKER = 1
const LIGHTER = 2

/** The second colour of a fill, which may be a shade of the first. */
export const backColor = (values: PropertyValues, colors: readonly number[], fore: string) => {
  const value = values.get(387) ?? 0xffffff
  const [index, change, amount, kind] = [0, 8, 16, 24].map(shift => (value >>> shift) & 255)
  const isShade = kind & SYSTEM_COLOR && !(kind & SCHEME_COLOR) && index === FILL_COLOR
  if (!isShade || (change !== DARKER && change !== LIGHTER)) return colorOf(value, colors, '#ffffff')
  const [red, green, blue] = channelsOf(fore).map(channel =>
    Math.round(change === DARKER ? (channel * amount) / 255 : 255 - ((255 - channel) * amount) / 255),
  )
  return { color: colorRefToCss(red | (green << 8) | (blue << 16)) }
}
