// Builds a slide up: what comes with one click is a step, and its effects follow each other by themselves.

import type { PptAnimationEffect } from '../model/types'
import { animate, type RunningAnimation } from './animations'
import { type AnimationEffect, type EffectFrame, effectKeyframes } from './keyframes'

export interface ScheduledEffect {
  effect: AnimationEffect
  /** Milliseconds from the start of the step. */
  startMs: number
  endMs: number
}

export interface TimelineStep {
  /** It starts without a click. */
  automatic: boolean
  effects: ScheduledEffect[]
  durationMs: number
}

export interface PlaybackState {
  enabled: boolean
  playing: boolean
  /** Effects of finished steps, and all of them. */
  effectIndex: number
  effectCount: number
}

interface TimelineOptions {
  resolveTarget(shapeId: number): SVGElement | HTMLElement | null | undefined
  /** Of the slide. */
  width: number
  height: number
  onState?(state: PlaybackState): void
  /** Nothing is left to build. */
  onDone?(): void
}

/** A second less than a day. */
const longest = 86_399_000
const bounded = (ms: number) => (Number.isFinite(ms) ? Math.min(longest, Math.max(0, ms)) : 0)

const startOf = ({ trigger }: AnimationEffect, previous: ScheduledEffect | undefined) => {
  if (trigger === 'afterPrevious') return previous?.endMs ?? 0
  return trigger === 'withPrevious' ? (previous?.startMs ?? 0) : 0
}

export const compileTimeline = (effects: readonly AnimationEffect[]): TimelineStep[] => {
  const steps: TimelineStep[] = []
  for (const effect of effects) {
    if (effect.trigger === 'click' || !steps.length) {
      steps.push({ automatic: effect.trigger !== 'click', effects: [], durationMs: 0 })
    }
    const step = steps[steps.length - 1]
    const startMs = startOf(effect, step.effects[step.effects.length - 1]) + bounded(effect.delayMs)
    const endMs = startMs + bounded(effect.durationMs)
    step.effects.push({ effect, startMs, endMs })
    step.durationMs = Math.max(step.durationMs, endMs)
  }
  return steps
}

const readParent = (element: Element) => (element.getAttribute('data-ppt-parent') ?? '1 0 0 1').split(/\s+/).map(Number)

const show = (
  { style }: SVGElement | HTMLElement,
  { opacity, visibility = 'visible', transform = '' }: EffectFrame,
) => {
  style.opacity = opacity === undefined ? '' : String(opacity)
  style.visibility = visibility
  style.transform = transform
}

/** Hides what enters later, then runs one step with each `advance`. After `destroy` nothing has any effect. */
export class TimelinePlayer {
  private readonly effects: readonly AnimationEffect[]
  private readonly options: TimelineOptions
  private readonly steps: TimelineStep[]
  private stepIndex = 0
  private effectIndex = 0
  private animations: RunningAnimation[] = []
  /** Tells which run an animation belongs to that ends later. */
  private generation = 0
  private running = false
  private paused = false
  private destroyed = false

  constructor(effects: readonly (AnimationEffect | PptAnimationEffect)[], options: TimelineOptions) {
    this.effects = effects
    this.options = options
    this.steps = compileTimeline(effects)
    this.reset()
  }

  get state(): PlaybackState {
    return {
      enabled: !this.destroyed,
      playing: this.running && !this.paused,
      effectIndex: this.effectIndex,
      effectCount: this.effects.length,
    }
  }

  /** Back to the beginning. */
  reset() {
    if (this.destroyed) return
    this.cancelAnimations()
    this.stepIndex = this.effectIndex = 0
    this.running = this.paused = false
    this.setVisibility(false)
    this.notify()
  }

  /** Goes on where it was paused, or runs the next step. */
  play() {
    if (this.destroyed) return
    if (!this.paused) {
      if (!this.running) this.advance()
      return
    }
    this.paused = false
    for (const animation of this.animations) animation.play()
    this.notify()
  }

  /** Runs the next step if it waits for no click. */
  startAutomatic() {
    if (!this.running && this.steps[this.stepIndex]?.automatic) this.advance()
  }

  pause() {
    if (this.destroyed || !this.running) return
    this.paused = true
    for (const animation of this.animations) animation.pause()
    this.notify()
  }

  /** Runs the next step, or brings the running one to its end; false when there is nothing to do. */
  advance() {
    if (this.destroyed) return false
    if (this.running) {
      for (const animation of this.animations) animation.finish()
      this.paused = false
      return true
    }
    const step = this.steps[this.stepIndex]
    if (!step) return false
    this.stepIndex++
    this.running = true
    this.paused = false
    const run = ++this.generation
    const ends = step.effects.map(scheduled => this.start(scheduled, run))
    this.notify()
    void Promise.all(ends).then(() => {
      if (run === this.generation) this.finishStep(step)
    })
    return true
  }

  /** Shows every shape where it belongs, unless `showFinal` is false. */
  destroy(showFinal = true) {
    if (this.destroyed) return
    this.destroyed = true
    this.cancelAnimations()
    this.running = false
    if (showFinal) {
      this.setVisibility(true)
      for (const { style } of this.targets().values()) style.transformOrigin = style.transformBox = ''
    }
    this.notify()
  }

  private notify() {
    this.options.onState?.(this.state)
  }

  /** The elements of all shapes that have effects, by the first of these. */
  private targets() {
    const targets = new Map<AnimationEffect, SVGElement | HTMLElement>()
    const seen = new Set<number>()
    for (const effect of this.effects) {
      const element = seen.has(effect.targetShapeId) ? undefined : this.options.resolveTarget(effect.targetShapeId)
      seen.add(effect.targetShapeId)
      if (element) targets.set(effect, element)
    }
    return targets
  }

  private setVisibility(final: boolean) {
    for (const [{ phase }, { style }] of this.targets()) {
      const isHidden = !final && phase === 'entrance'
      style.opacity = isHidden ? '0' : ''
      style.visibility = isHidden ? 'hidden' : ''
      style.transform = ''
    }
  }

  /** Starts an effect; the answer resolves when it is over. */
  private async start({ effect, startMs }: ScheduledEffect, run: number) {
    const { resolveTarget, width, height } = this.options
    const element = resolveTarget(effect.targetShapeId)
    if (!element) return
    Object.assign(element.style, { transformBox: 'fill-box', transformOrigin: 'center' })
    const frames = effectKeyframes(effect, width, height, readParent(element))
    const last = frames[frames.length - 1]
    const duration = effect.kind === 'appear' ? 0 : bounded(effect.durationMs)
    const animation = animate(element, frames as Keyframe[], { duration, delay: startMs, fill: 'forwards' })
    if (!animation) return show(element, last)
    this.animations.push(animation)
    if (!(await animation.ended) || run !== this.generation) return
    // From here on the shape's look depends on no animation.
    show(element, last)
    animation.cancel()
  }

  private finishStep({ effects }: TimelineStep) {
    this.animations = []
    this.running = false
    this.effectIndex += effects.length
    this.notify()
    const next = this.steps[this.stepIndex]
    if (next?.automatic) this.advance()
    else if (!next) this.options.onDone?.()
  }

  private cancelAnimations() {
    this.generation++
    for (const animation of this.animations) animation.cancel()
    this.animations = []
  }
}
