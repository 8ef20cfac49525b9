// How groups and shapes turn, mirror and stretch what is in them.

import type { PptShape } from '../model/types'
import { finite, transformNumber } from './safe'

/** The linear part of a transform: x becomes a x + c y, and y becomes b x + d y. */
export type Linear = readonly [a: number, b: number, c: number, d: number]

export const identity: Linear = [1, 0, 0, 1]

/** First what `inner` does, then `outer`. */
export const multiply = ([a, b, c, d]: Linear, inner: Linear): Linear => [
  a * inner[0] + c * inner[1],
  b * inner[0] + d * inner[1],
  a * inner[2] + c * inner[3],
  b * inner[2] + d * inner[3],
]

/** The shape's own turn, after its flips. */
export const shapeLinear = ({ rotation, flipH, flipV }: PptShape): Linear => {
  const angle = (finite(rotation) * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [h, v] = [flipH ? -1 : 1, flipV ? -1 : 1]
  return [cos * h, sin * h, -sin * v, cos * v]
}

const list = (...values: unknown[]) => values.map(transformNumber).join(' ')

/** The `transform` that brings a shape's own frame to its place in its group. */
export const shapeTransform = ({ bounds, rotation, flipH, flipV }: PptShape) => {
  const [x, y] = [finite(bounds.width) / 2, finite(bounds.height) / 2]
  const turn = finite(rotation) ? ` rotate(${list(rotation, x, y)})` : ''
  const flip =
    flipH || flipV
      ? ` translate(${list(x, y)}) scale(${list(flipH ? -1 : 1, flipV ? -1 : 1)}) translate(${list(-x, -y)})`
      : ''
  return `translate(${list(bounds.x, bounds.y)})${turn}${flip}`
}

/** How much wider and higher a shape is on the slide than in its own frame; undefined when it has no area there. */
export const axisScale = (shape: PptShape, parent: Linear) => {
  const [a, b, c, d] = multiply(parent, shapeLinear(shape))
  const x = Math.hypot(a, b)
  const y = Math.hypot(c, d)
  const determinant = (a / x) * (d / y) - (b / x) * (c / y)
  const isUsable = [x, y, 1 / x, 1 / y, determinant].every(Number.isFinite) && determinant !== 0
  return isUsable ? { x, y } : undefined
}
