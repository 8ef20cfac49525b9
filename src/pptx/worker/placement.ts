// Where elements stand: frames in pixels of the slide, or of the group that encloses them.

import { threeDecimals } from '../../codecs/drawing/shape-geometry'
import { angleToDegrees, emuToPx } from './units'
import { childOf, isTrueFlag, numberOf, type XmlElement } from './xml'

export interface Frame {
  x: number
  y: number
  width: number
  height: number
  /** Degrees. */
  rotation: number
  flipH: boolean
  flipV: boolean
}

/** The frame of a group and how lengths inside it become pixels. */
export interface GroupTransform extends Frame {
  childX: number
  childY: number
  scaleX: number
  scaleY: number
  /** The groups around an element mirror it, all in all; its text must not show that. */
  mirrored: boolean
}

/** A length inside a group, or on the slide without one. */
export const mapExtent = (emu: number, axis: 'x' | 'y', group?: GroupTransform) =>
  group ? emu * (axis === 'x' ? group.scaleX : group.scaleY) : emuToPx(emu)

const mapOffset = (emu: number, axis: 'x' | 'y', group?: GroupTransform) =>
  group
    ? (emu - (axis === 'x' ? group.childX : group.childY)) * (axis === 'x' ? group.scaleX : group.scaleY)
    : emuToPx(emu)

/** Reads an `a:xfrm`-like element; undefined without a usable offset and extent. */
export const readFrame = (transform: XmlElement | undefined, group?: GroupTransform): Frame | undefined => {
  const offset = childOf(transform, 'a:off')
  const extent = childOf(transform, 'a:ext')
  const [x, y, cx, cy] = [numberOf(offset, 'x'), numberOf(offset, 'y'), numberOf(extent, 'cx'), numberOf(extent, 'cy')]
  if (x === undefined || y === undefined || cx === undefined || cy === undefined) return undefined
  const { rot, flipH, flipV } = transform!.attributes
  return {
    x: mapOffset(x, 'x', group),
    y: mapOffset(y, 'y', group),
    width: Math.max(0, mapExtent(cx, 'x', group)),
    height: Math.max(0, mapExtent(cy, 'y', group)),
    rotation: angleToDegrees(rot),
    flipH: isTrueFlag(flipH),
    flipV: isTrueFlag(flipV),
  }
}

export const readGroupTransform = (
  transform: XmlElement | undefined,
  parent?: GroupTransform,
): GroupTransform | undefined => {
  const frame = readFrame(transform, parent)
  if (!frame) return undefined
  const childOffset = childOf(transform, 'a:chOff')
  const [childExtent, extent] = [childOf(transform, 'a:chExt'), childOf(transform, 'a:ext')]
  // A group without a size of its own changes none of what it holds.
  const scale = (axis: 'x' | 'y', size: number, side: 'cx' | 'cy') => {
    const inside = numberOf(childExtent, side) || numberOf(extent, side)
    return size && inside ? size / inside : mapExtent(1, axis, parent)
  }
  return {
    ...frame,
    childX: numberOf(childOffset, 'x') ?? 0,
    childY: numberOf(childOffset, 'y') ?? 0,
    scaleX: scale('x', frame.width, 'cx'),
    scaleY: scale('y', frame.height, 'cy'),
    mirrored: (parent?.mirrored ?? false) !== (frame.flipH !== frame.flipV),
  }
}

/** A length as CSS writes it. */
export const px = (value: number) => `${threeDecimals(value)}px`

export const frameCss = ({ x, y, width, height }: Frame) =>
  `top:${px(y)};left:${px(x)};width:${px(width)};height:${px(height)};`

/** Turns and, where asked for, mirrors a frame around its centre. */
export const transformCss = ({ rotation, flipH, flipV }: Frame, mirrors = true) => {
  const flips = mirrors && (flipH || flipV) ? `scale(${flipH ? -1 : 1},${flipV ? -1 : 1})` : ''
  const parts = [rotation ? `rotate(${threeDecimals(rotation)}deg)` : '', flips].filter(Boolean)
  return parts.length ? `transform:${parts.join(' ')};transform-origin:center;` : ''
}
