/*
 * Checks the calculations behind playback: how effects are grouped and timed, where shapes and
 * slides start and end, and which slide a link leads to. Plain values go in and the results are
 * compared, so nothing is drawn and no time has to pass.
 */
import { expect, test } from 'vitest'
import { type AnimationEffect, effectKeyframes } from './keyframes'
import { resolveInternalNavigation } from './navigation'
import { compileTimeline } from './timeline'
import { transitionFrames } from './transitions'

const effect = (more: Partial<AnimationEffect>): AnimationEffect => ({
  kind: 'fade',
  phase: 'entrance',
  trigger: 'click',
  targetShapeId: 1,
  delayMs: 0,
  durationMs: 500,
  ...more,
})

test('effects follow each other until the next click', () => {
  // The first effect needs no click, so it forms an automatic step, and its delay of -5 counts as
  // 0. In the second step, 500 + 200 gives a start at 700, which the "withPrevious" effect shares,
  // ending at 1700. In the last, NaN counts as 0 and the duration is capped.
  const steps = compileTimeline([
    effect({ trigger: 'afterPrevious', delayMs: -5 }),
    effect({}),
    effect({ trigger: 'afterPrevious', delayMs: 200 }),
    effect({ trigger: 'withPrevious', durationMs: 1000 }),
    effect({ delayMs: Number.NaN, durationMs: 1e9 }),
  ])
  const times = steps.map(({ effects }) => effects.map(({ startMs, endMs }) => [startMs, endMs]))
  expect(times).toEqual([
    [[0, 500]],
    [
      [0, 500],
      [700, 1200],
      [700, 1700],
    ],
    [[0, 86_399_000]],
  ])
  expect(steps.map(({ automatic, durationMs }) => [automatic, durationMs])).toEqual([
    [true, 500],
    [false, 1700],
    [false, 86_399_000],
  ])
})

test('shapes come from outside the slide, also within scaled and turned groups', () => {
  const firstTransform = (more: Partial<AnimationEffect>, parent?: number[]) =>
    effectKeyframes(effect(more), 960, 540, parent)[0].transform
  expect(firstTransform({ kind: 'fly' })).toBe('translate(-960px,0px)')
  // The group doubles widths, so half of -960 is enough to cross the slide.
  expect(firstTransform({ kind: 'fly', direction: 'left' }, [2, 0, 0, 1])).toBe('translate(-480px,0px)')
  // In this turned group the way down the slide, (0, 540), lies along the group's own x axis.
  expect(firstTransform({ kind: 'fly', direction: 'down' }, [0, 1, -1, 0])).toBe('translate(540px,0px)')
  // A determinant of 0 can't be inverted, so the way stays as it is on the slide.
  expect(firstTransform({ kind: 'fly', direction: 'up' }, [0, 0, 0, 0])).toBe('translate(0px,-540px)')
  expect(firstTransform({ kind: 'zoom', fromScale: 0 })).toBe('scale(0.001)')
  expect(effectKeyframes(effect({ kind: 'fly', phase: 'exit' }), 960, 540)[1]).toMatchObject({ visibility: 'hidden' })
})

// An undefined transform marks the slide that stays in place: the old one when covering, the new
// one when uncovering.
test.each([
  ['push to the right', { type: 20, direction: 2 }, 'translate(-100%,0%)', 'translate(100%,0%)'],
  ['cover upwards', { type: 4, direction: 1 }, 'translate(0%,100%)', undefined],
  ['uncover to the left', { type: 7 }, undefined, 'translate(-100%,0%)'],
])('slides change: %s', (_, transition, arrival, departure) => {
  const { incoming, outgoing } = transitionFrames(transition)!
  expect([incoming[0].transform, outgoing?.[1].transform]).toEqual([arrival, departure])
})

test('a transition lasts ten seconds at most, and one that isn’t known takes no time', () => {
  const durations = [{}, { duration: 750 }, { duration: 20_000 }].map(more => transitionFrames({ type: 6, ...more }))
  expect(durations.map(frames => frames!.durationMs)).toEqual([500, 750, 10_000])
  for (const transition of [undefined, { type: 0 }, { type: 6, direction: 1 }, { type: 10, direction: 4 }]) {
    expect(transitionFrames(transition)).toBeUndefined()
  }
})

// Slides count from 0, so 4 is the last of five. "constructor" does find an inherited function in
// the lookup table, but that is no whole number and is refused. A current slide of 5 is out of
// range, so even "#slidor-first" leads nowhere.
test.each([
  ['#slidor-next', 4, 4],
  ['#slidor-previous', 0, 0],
  ['#slidor-slide=4', 0, 4],
  ['#slidor-slide=5', 0, undefined],
  ['#slidor-slide=04', 0, undefined],
  ['#slidor-back', 0, 3],
  ['#slidor-end', 0, undefined],
  ['constructor', 0, undefined],
  ['#slidor-first', 5, undefined],
])('in a deck of five, %s leads from %i to %s', (href, current, target) => {
  // The 3 is the slide before, which "#slidor-back" returns to.
  expect(resolveInternalNavigation(href, current, 5, 3)).toBe(target)
})
