import { resolveColor } from '../../codecs/drawing/color'
import { findThemeStyle } from './fill'
import { px } from './placement'
import type { Scene } from './scene'
import { angleToDegrees, emuToPx } from './units'
import { childOf, type XmlElement } from './xml'

interface Shadow {
  /** Offsets and blur in pixels. */
  x: number
  y: number
  blur: number
  color: string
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
  return { x: distance * Math.cos(angle), y: distance * Math.sin(angle), blur, color }
}

export const shadowCss = ({ x, y, blur, color }: Shadow) => `${px(x)} ${px(y)} ${px(blur)} ${color}`

/** The shadow that a shape sets itself or takes from the theme. */
export const readShapeShadow = (
  properties: XmlElement | undefined,
  reference: XmlElement | undefined,
  scene: Scene,
) => {
  const own = childOf(properties, 'a:effectLst')
  if (own) return readShadow(own, scene)
  const { style, color } = findThemeStyle(reference, 'a:effectStyleLst', scene)
  return readShadow(childOf(style, 'a:effectLst'), scene, color)
}
