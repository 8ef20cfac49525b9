// How one slide gives way to the next.

import type { PptTransition } from '../model/types'
import { animate, type RunningAnimation } from './animations'

export interface TransitionFrames {
  incoming: Keyframe[]
  outgoing?: Keyframe[]
  durationMs: number
}

/** Numbers of the transitions that are played; a slide with any other changes at once. */
const type = { cover: 4, fade: 6, uncover: 7, wipe: 10, push: 20, smoothFade: 23 }

const longest = 10_000
const usual = 500

/** Directions in which things move: left, up, right, down. */
const movements = [
  [-1, 0],
  [0, -1],
  [1, 0],
  [0, 1],
]
/** What is clipped off the new slide first: left, top, right, bottom. */
const wipes = ['0 0 0 100%', '100% 0 0 0', '0 100% 0 0', '0 0 100% 0']

const moved = (x: number, y: number): Keyframe => ({ transform: `translate(${x * 100}%,${y * 100}%)` })
const inPlace: Keyframe = { transform: 'none' }

export const transitionFrames = (transition?: Partial<PptTransition>): TransitionFrames | undefined => {
  if (!transition) return undefined
  const { direction = 0, duration = usual } = transition
  const durationMs = Number.isFinite(duration) ? Math.min(longest, Math.max(0, duration)) : usual
  if (transition.type === type.fade || transition.type === type.smoothFade) {
    return direction === 0 ? { incoming: [{ opacity: 0 }, { opacity: 1 }], durationMs } : undefined
  }
  const movement = movements[direction]
  if (!movement) return undefined
  const [x, y] = movement
  const arriving = [moved(0 - x, 0 - y), inPlace]
  const leaving = [inPlace, moved(x, y)]
  switch (transition.type) {
    case type.cover:
      return { incoming: arriving, durationMs }
    case type.uncover:
      return { incoming: [{ opacity: 1 }, { opacity: 1 }], outgoing: leaving, durationMs }
    case type.push:
      return { incoming: arriving, outgoing: leaving, durationMs }
    case type.wipe:
      return { incoming: [{ clipPath: `inset(${wipes[direction]})` }, { clipPath: 'inset(0 0 0 0)' }], durationMs }
    default:
      return undefined
  }
}

/** Whether the old slide leaves above the new one. */
export const leavesOnTop = (transition?: Partial<PptTransition>) => transition?.type === type.uncover

/** Called, it brings the transition to its end at once. */
export interface TransitionController {
  (): void
  pause(): void
  play(): void
}

/** Moves two slides; `onDone` is called once, before the answer where there is nothing to move. */
export const runTransition = (
  incoming: Element,
  outgoing: Element | undefined,
  transition: Partial<PptTransition> | undefined,
  onDone: () => void,
): TransitionController => {
  const frames = transitionFrames(transition)
  let animations: RunningAnimation[] = []
  let done = false
  const complete = () => {
    if (done) return
    done = true
    const ended = animations
    animations = []
    for (const animation of ended) animation.cancel()
    onDone()
  }
  const start = (element: Element | undefined, keyframes: Keyframe[] | undefined) => {
    const timing: KeyframeAnimationOptions = { duration: frames?.durationMs, fill: 'both' }
    const animation = element && keyframes && animate(element, keyframes, timing)
    if (animation) animations.push(animation)
    return animation
  }
  if (start(incoming, frames?.incoming)) {
    start(outgoing, frames?.outgoing)
    void Promise.all(animations.map(({ ended }) => ended)).then(complete)
  } else complete()
  return Object.assign(complete, {
    pause() {
      for (const animation of animations) animation.pause()
    },
    play() {
      for (const animation of animations) animation.play()
    },
  })
}
