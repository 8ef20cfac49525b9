// Where a shape comes from, or goes to, when a slide builds up.

import type { PptAnimationEffect } from '../model/types'

/** What the player can play. Files only hold entrances that follow a click or each other. */
export interface AnimationEffect extends Omit<PptAnimationEffect, 'kind' | 'phase' | 'trigger'> {
  /** Anything else but "appear", "fade" and "fly" changes the shape's size. */
  kind: string
  phase: 'entrance' | 'exit' | 'emphasis'
  trigger: 'click' | 'afterPrevious' | 'withPrevious'
}

export interface EffectFrame {
  opacity?: number
  visibility?: 'visible' | 'hidden'
  transform?: string
  offset?: number
}

/** The linear part of a transform: a, b, c and d of "matrix(a b c d 0 0)". */
type LinearPart = readonly number[]

const visible: EffectFrame = { opacity: 1, visibility: 'visible', transform: 'none' }
const hidden: EffectFrame = { opacity: 0, visibility: 'hidden', transform: 'none' }

const directions = { left: [-1, 0], right: [1, 0], up: [0, -1], down: [0, 1] } as const

/** A way across the slide in the coordinates of the group that holds the shape. */
const withinGroup = ([x, y]: [number, number], [a, b, c, d]: LinearPart): [number, number] => {
  const determinant = a * d - b * c
  if (!(Math.abs(determinant) > 1e-9)) return [x, y]
  return [(d * x - c * y) / determinant, (a * y - b * x) / determinant]
}

const pixels = (length: number) => `${Math.abs(length) < 1e-8 ? 0 : Number(length.toFixed(6))}px`

const flyFrames = (
  { phase, direction = 'left' }: AnimationEffect,
  width: number,
  height: number,
  parent: LinearPart,
): EffectFrame[] => {
  const [x, y] = directions[direction] ?? directions.left
  const way = withinGroup([x * width, y * height], parent)
  const away: EffectFrame = { ...hidden, transform: `translate(${way.map(pixels).join(',')})` }
  return phase === 'exit' ? [visible, away] : [away, visible]
}

const scaleFrames = ({ phase, fromScale, toScale }: AnimationEffect): EffectFrame[] => {
  const scale = (value: number) => `scale(${Math.min(16, Math.max(0.001, value))})`
  const from = phase === 'entrance' ? { scale: 0.01, look: hidden } : { scale: 1, look: visible }
  const to = phase === 'exit' ? { scale: 0.01, look: hidden } : { scale: 1, look: visible }
  return [
    { ...from.look, transform: scale(fromScale ?? from.scale) },
    { ...to.look, transform: scale(toScale ?? to.scale) },
  ]
}

/** An effect on a slide of this size; `parent` is how the groups around the shape transform it. */
export const effectKeyframes = (
  effect: AnimationEffect,
  width: number,
  height: number,
  parent: LinearPart = [1, 0, 0, 1],
): EffectFrame[] => {
  const { kind, phase } = effect
  if (kind === 'fly') return flyFrames(effect, width, height, parent)
  if (kind !== 'appear' && kind !== 'fade') return scaleFrames(effect)
  if (phase === 'entrance') return [hidden, visible]
  if (phase === 'exit') return [visible, hidden]
  return kind === 'fade' ? [{ opacity: 1 }, { opacity: 0.35, offset: 0.5 }, { opacity: 1 }] : [visible, visible]
}
