// One slide on the stage with all that moves on it: its transition, its builds, its films and sounds, and its time.

import type { PptSlide } from '../model/types'
import { LocalMediaController } from './media'
import { createPausableTimer } from './pausable-timer'
import type { Stage } from './stage'
import { TimelinePlayer } from './timeline'
import { leavesOnTop, runTransition, type TransitionController } from './transitions'

interface PlayedSlideSettings {
  stage: Stage
  slide: PptSlide
  /** The slide's element, as the stage shows it. */
  element: SVGElement
  /** The slide before it, where that gives way with a transition. */
  outgoing?: Element
  /** Builds and time count only when a presentation is played. */
  isPlayback: boolean
  isRunning(): boolean
  onChange(): void
  /** The slide's time is up. */
  onDue(): void
  onError(error: Error): void
}

/** Sets a slide up; it moves, and tells of it, from `start` to `stop`. */
export const playSlide = (settings: PlayedSlideSettings) => {
  const { stage, slide, element, outgoing, isPlayback, isRunning, onChange } = settings
  const { transition } = slide
  let isShown = false
  const report = () => {
    if (isShown) onChange()
  }
  const media = new LocalMediaController(stage.stage, settings.onError)
  const timeline = isPlayback
    ? new TimelinePlayer(slide.timeline?.effects ?? [], {
        ...slide.size,
        resolveTarget: id => element.querySelector<SVGElement>(`[data-ppt-animation="${id}"]`),
        onState: report,
      })
    : undefined
  const time = createPausableTimer(isPlayback ? transition?.autoAdvanceAfterMs : undefined, settings.onDue)

  let arrival: TransitionController | undefined
  const begin = () => {
    arrival = undefined
    if (isShown && isRunning()) {
      timeline?.startAutomatic()
      time.run()
    }
    report()
  }
  const arrive = (incoming: SVGElement, old: Element) => {
    const removeOld = stage.overlay(old, incoming, leavesOnTop(transition))
    let arrived = false
    const controller = runTransition(incoming, old, transition, () => {
      arrived = true
      removeOld()
      begin()
    })
    if (!arrived) arrival = controller
  }

  return {
    start() {
      isShown = true
      if (outgoing) arrive(element, outgoing)
      else begin()
    },
    get timelineState() {
      return timeline?.state
    },
    /** Brings to its end what runs, or starts what comes next on this slide; false when the slide is over. */
    advance() {
      if (arrival) {
        arrival()
        return true
      }
      // A slide that only its time ends waits for it, if it has any.
      if (!timeline?.advance() && !(transition?.manualAdvance === false && time.isSet)) return false
      time.run()
      return true
    },
    play() {
      if (arrival) return arrival.play()
      timeline?.play()
      time.run()
    },
    pause() {
      time.pause()
      arrival?.pause()
      timeline?.pause()
      media.pause()
    },
    stop() {
      isShown = false
      time.pause()
      arrival?.()
      timeline?.destroy(false)
      media.destroy()
    },
    playMedia: (id: number, event: Event) => media.playFromGesture(id, event),
  }
}

export type PlayedSlide = ReturnType<typeof playSlide>
