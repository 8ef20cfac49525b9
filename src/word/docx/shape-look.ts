// How DrawingML says that shapes look: fill, line, outline, and how they are turned.

import { cssColor, readDrawingColor } from './colors'
import { fromEmu, integer } from './measures'
import type { ShapeLook } from './shape'
import type { Story } from './story'
import { childOf, elementsOf, type XmlElement } from './xml'

export const readTurn = (transform: XmlElement | undefined) => {
  const { rot, flipH, flipV } = transform?.attributes ?? {}
  // DrawingML counts angles in 60,000ths of a degree, so 5,400,000 is a quarter turn clockwise.
  return {
    rotation: (integer(rot) ?? 0) / 60_000,
    flipsX: /^(?:1|true)$/.test(flipH ?? ''),
    flipsY: /^(?:1|true)$/.test(flipV ?? ''),
  }
}

const fillNames = ['a:noFill', 'a:solidFill', 'a:gradFill', 'a:pattFill', 'a:blipFill']

/**
 * Gives a CSS colour or gradient, or undefined for no fill. A fill among the shape's own
 * properties, even `a:noFill`, keeps the style from being asked.
 */
export const readFill = (properties: XmlElement | undefined, style: XmlElement | undefined, { context }: Story) => {
  const { color } = context.theme
  const fill = elementsOf(properties).find(({ name }) => fillNames.includes(name))
  if (!fill) {
    const reference = childOf(style, 'wps:style', 'a:fillRef') ?? childOf(style, 'dsp:style', 'a:fillRef')
    // Index 0 in a style's reference means no fill, even if a colour is given with it.
    const given = reference && reference.attributes.idx !== '0' && readDrawingColor(reference, color)
    return given ? cssColor(given) : undefined
  }
  if (fill.name === 'a:solidFill') {
    const solid = readDrawingColor(fill, color)
    return solid && cssColor(solid)
  }
  // A pattern is reduced to its background colour.
  if (fill.name === 'a:pattFill') {
    const back = readDrawingColor(childOf(fill, 'a:bgClr'), color)
    return back && cssColor(back)
  }
  // `a:noFill` and `a:blipFill` get here as well; they have no stops and so end up as undefined.
  // Positions are in thousandths of a percent: 50000 becomes 50.
  const stops = elementsOf(childOf(fill, 'a:gsLst'), 'a:gs').flatMap(stop => {
    const value = readDrawingColor(stop, color)
    return value ? [{ at: (integer(stop.attributes.pos) ?? 0) / 1000, css: cssColor(value) }] : []
  })
  if (stops.length < 2) return stops[0]?.css
  // An angle of 0 runs from left to right in DrawingML but upwards in CSS, hence the 90 degrees:
  // 5,400,000 gives 180deg, from top to bottom.
  const angle = (integer(childOf(fill, 'a:lin')?.attributes.ang) ?? 0) / 60_000 + 90
  // CSS doesn't reorder stops but moves a late one up to the position before it, so they are
  // sorted first.
  const ordered = stops.sort((one, two) => one.at - two.at).map(({ at, css }) => `${css} ${at}%`)
  return `linear-gradient(${angle}deg,${ordered.join(',')})`
}

export const readLine = (
  properties: XmlElement | undefined,
  style: XmlElement | undefined,
  { context }: Story,
): ShapeLook['line'] => {
  const line = childOf(properties, 'a:ln')
  const reference = childOf(style, 'wps:style', 'a:lnRef') ?? childOf(style, 'dsp:style', 'a:lnRef')
  // Has to come before the style is used, or a line that was taken away would return in the
  // style's colour.
  if (childOf(line, 'a:noFill')) return undefined
  const own = readDrawingColor(childOf(line, 'a:solidFill'), context.theme.color)
  const given = reference && reference.attributes.idx !== '0' && readDrawingColor(reference, context.theme.color)
  const color = own ?? given
  // Without a colour there is no line, even if a width is given.
  if (!color) return undefined
  const dash = childOf(line, 'a:prstDash')?.attributes.val
  const width = fromEmu(line?.attributes.w) ?? 1
  // Any dash name with "dot" in it, mixed ones like "dashDot" included, becomes the short pattern,
  // and the rest become the long one.
  return { color: cssColor(color), width, ...(dash && dash !== 'solid' && { dash: /dot/i.test(dash) ? '2 3' : '6 4' }) }
}
