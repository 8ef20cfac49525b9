// Shadows of letters, shapes and pictures, and fills that lie over others.

import { resolveColor } from '../../codecs/drawing/color'
import { type Fill, findThemeStyle, readFill } from './fill'
import { type Frame, px } from './placement'
import type { Scene } from './scene'
import { angleToDegrees, emuToPx } from './units'
import { childOf, type XmlElement } from './xml'

interface Shadow {
  /** Offsets and blur in pixels. */
  x: number
  y: number
  blur: number
  color: string
  /** It falls to the same side of the slide, however its shape is turned. */
  isFixed: boolean
}

/** The outer shadow of an `a:effectLst`; one without distance and blur is not seen. */
export const readShadow = (effects: XmlElement | undefined, scene: Scene, placeholder?: string): Shadow | undefined => {
  const shadow = childOf(effects, 'a:outerShdw')
  const color = resolveColor(shadow, scene.context.palette, placeholder)
  if (!shadow || !color) return undefined
  const distance = emuToPx(shadow.attributes.dist)
  const blur = emuToPx(shadow.attributes.blurRad)
  if (!distance && !blur) return undefined
  const angle = (angleToDegrees(shadow.attributes.dir) / 180) * Math.PI
  const isFixed = shadow.attributes.rotWithShape === '0'
  return { x: distance * Math.cos(angle), y: distance * Math.sin(angle), blur, color, isFixed }
}

export const shadowCss = ({ x, y, blur, color }: Shadow) => `${px(x)} ${px(y)} ${px(blur)} ${color}`

/** A shadow as it falls in a frame that is turned and mirrored together with it. */
const fallInside = (shadow: Shadow, { rotation, flipH, flipV }: Frame): Shadow => {
  if (!shadow.isFixed) return shadow
  const [cos, sin] = [Math.cos((rotation / 180) * Math.PI), Math.sin((rotation / 180) * Math.PI)]
  const { x, y } = shadow
  return { ...shadow, x: (x * cos + y * sin) * (flipH ? -1 : 1), y: (y * cos - x * sin) * (flipV ? -1 : 1) }
}

/** The shadow that a shape or picture sets itself or takes from the theme, as CSS for what its frame holds. */
export const frameShadowCss = (element: XmlElement, frame: Frame, scene: Scene) => {
  const own = childOf(element, 'p:spPr', 'a:effectLst')
  const { style, color } = findThemeStyle(childOf(element, 'p:style', 'a:effectRef'), 'a:effectStyleLst', scene)
  const shadow = readShadow(own ?? childOf(style, 'a:effectLst'), scene, own ? undefined : color)
  return shadow ? `filter:drop-shadow(${shadowCss(fallInside(shadow, frame))});` : ''
}

const blendModes: Readonly<Record<string, string>> = {
  mult: 'multiply',
  screen: 'screen',
  darken: 'darken',
  lighten: 'lighten',
}

export interface FillOverlay {
  fill: Fill
  /** A CSS blend mode. */
  blend: string
}

/** The second fill that a shape mixes with its own. */
export const readFillOverlay = (shape: XmlElement, scene: Scene): FillOverlay | undefined => {
  const overlay = childOf(shape, 'p:spPr', 'a:effectLst', 'a:fillOverlay')
  const fill = readFill(overlay, scene)
  return fill && { fill, blend: blendModes[overlay?.attributes.blend ?? ''] ?? 'normal' }
}
