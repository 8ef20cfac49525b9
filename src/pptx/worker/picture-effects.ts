// How a picture is recoloured and faded before it is shown.

import { parseColor, resolveColor } from '../../codecs/drawing/color'
import { threeDecimals } from '../../codecs/drawing/shape-geometry'
import type { Scene } from './scene'
import { childOf, elementsOf, toFraction, type XmlElement } from './xml'

export interface PictureEffects {
  /** From 0 to 1. */
  opacity: number
  /** The value of a CSS `filter`; empty for none. */
  filter: string
  /** Markup that the filter refers to. */
  definitions: string
}

/** A filter that turns black into one colour, white into another and greys into what lies between. */
const duotoneFilter = (dark: string, light: string, id: string) => {
  const [from, to] = [parseColor(dark)!, parseColor(light)!]
  const channels = ['R', 'G', 'B'].map((name, index) => {
    const line = `slope='${threeDecimals(to[index] - from[index])}' intercept='${threeDecimals(from[index])}'`
    return `<feFunc${name} type='linear' ${line}/>`
  })
  const gray = '.2126 .7152 .0722 0 0 '
  return `<svg class='pptx-filter' width='0' height='0' aria-hidden='true'><filter id='${id}' color-interpolation-filters='sRGB'><feColorMatrix values='${gray.repeat(3)}0 0 0 1 0'/><feComponentTransfer>${channels.join('')}</feComponentTransfer></filter></svg>`
}

const readDuotone = (blip: XmlElement | undefined, { context }: Scene, placeholder?: string) => {
  const [dark, light] = elementsOf(childOf(blip, 'a:duotone')).map(color =>
    resolveColor({ ...color, children: [color] }, context.palette, placeholder),
  )
  return dark && light ? { dark, light } : undefined
}

/** Brightness moves colours towards white or black; contrast, which comes first, away from grey or towards it. */
const readToneFilters = (blip: XmlElement | undefined) => {
  const tone = childOf(blip, 'a:lum')?.attributes
  const [bright, contrast] = [toFraction(tone?.bright) ?? 0, toFraction(tone?.contrast) ?? 0]
  const remaining = `brightness(${threeDecimals(1 - Math.abs(bright))})`
  return [
    contrast ? `contrast(${threeDecimals(1 + contrast)})` : '',
    bright > 0 ? `invert(1) ${remaining} invert(1)` : bright < 0 ? remaining : '',
  ]
}

/** What an `a:blip` asks for. `placeholder` is the colour that a theme's own styles leave open. */
export const readPictureEffects = (
  blip: XmlElement | undefined,
  scene: Scene,
  placeholder?: string,
): PictureEffects => {
  const opacity = elementsOf(blip, 'a:alphaModFix').reduce(
    (product, { attributes }) => product * (toFraction(attributes.amt) ?? 1),
    1,
  )
  const duotone = readDuotone(blip, scene, placeholder)
  const id = duotone ? `pptx-duotone-${scene.context.deck.nextId()}` : ''
  return {
    opacity: Math.min(1, Math.max(0, opacity)),
    filter: [duotone ? `url(#${id})` : '', childOf(blip, 'a:grayscl') ? 'grayscale(1)' : '', ...readToneFilters(blip)]
      .filter(Boolean)
      .join(' '),
    definitions: duotone ? duotoneFilter(duotone.dark, duotone.light, id) : '',
  }
}

/** Opacity and filter as declarations; the definitions have to stand in the page too. */
export const pictureEffectsCss = ({ opacity, filter }: PictureEffects) =>
  (opacity < 1 ? `opacity:${threeDecimals(opacity)};` : '') + (filter && `filter:${filter};`)
