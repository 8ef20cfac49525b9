// Shows a presentation one slide at a time: to look through, or played with its transitions, builds and times.

import { PptError } from '../../codecs/binary/errors'
import type { PptPresentation } from '../model/types'
import { createLineMeasurer } from '../render/measure'
import { renderSlide, type SlideRenderOptions } from '../render/svg'
import { createAssetUrls } from './asset-urls'
import { listenToControls } from './controls'
import { resolveInternalNavigation } from './navigation'
import { type PlayedSlide, playSlide } from './played-slide'
import { type PresentationInput, type ReadingSettings, readPresentation } from './reading'
import { createStage, messages } from './stage'
import type { PlaybackState } from './timeline'

export interface SlideViewerOptions extends ReadingSettings {
  renderOptions?: SlideRenderOptions
  /**
   * Hears of failed loads, whose promise rejects as well, and of errors while a slide plays; a
   * load that was cancelled isn't reported.
   */
  onError?(error: Error): void
  /**
   * Called after each drawing, so also with an unchanged index when fonts arrive or playback is
   * switched.
   */
  onSlideChange?(index: number): void
  onPlaybackChange?(state: PlaybackState): void
}

const longestHistory = 1000

/**
 * Keeps the whole state in this closure. Moving, switching playback and loading change it and then
 * call `draw`, which stops the slide shown before and starts a new one; callbacks from the played
 * slide lead back to `report` and `goOn`.
 */
export const createSlideViewer = (container: Element, options: SlideViewerOptions = {}) => {
  const { renderOptions = {}, onError } = options
  const page = container.ownerDocument
  const stage = createStage(container)
  const urls = createAssetUrls()
  const textMeasurer = renderOptions.textMeasurer ?? createLineMeasurer(page)
  let presentation: PptPresentation | undefined
  let index = 0
  /** Slides that the reader has left, the latest last. */
  let history: number[] = []
  let shown: PlayedSlide | undefined
  let loading: AbortController | undefined
  let isPlayback = false
  let isRunning = false
  let destroyed = false

  const checkAlive = () => {
    if (destroyed) throw new PptError('VIEWER_DESTROYED', 'The viewer has been destroyed')
  }
  const getState = (): PlaybackState => {
    const { effectIndex = 0, effectCount = 0 } = shown?.timelineState ?? {}
    return { enabled: isPlayback, playing: isRunning, effectIndex, effectCount }
  }
  const report = () => options.onPlaybackChange?.(getState())

  // --- Drawing ---

  const stopShown = () => {
    // Cleared before the stop, so that a state read meanwhile no longer counts the effects of the
    // old slide.
    const stopped = shown
    shown = undefined
    stopped?.stop()
  }
  const draw = (withTransition = false) => {
    const slide = presentation?.slides[index]
    if (!presentation) return
    if (!slide) return stage.showMessage(messages.noSlides)
    stopShown()
    // Has to be taken before `showSlide` replaces what is on the stage. Without a running
    // presentation there is no transition and so no outgoing slide.
    const outgoing = (withTransition && isRunning && stage.stage.firstElementChild) || undefined
    // The caller's options may replace the layout and the asset URLs, but the measurer comes last,
    // so that an undefined one among them can't undo the default.
    const { html } = renderSlide(presentation, index, {
      textLayout: textMeasurer ? 'measured' : 'browser',
      assetUrl: urls.urlOf,
      ...renderOptions,
      textMeasurer,
    })
    const element = stage.showSlide(html, `Slide ${index + 1} of ${presentation.slides.length}`)
    shown = playSlide({
      stage,
      slide,
      element,
      outgoing,
      isPlayback,
      // A function, because pausing changes the answer while the slide stays; `isPlayback` can be
      // a plain value, as switching it draws the slide anew.
      isRunning: () => isRunning,
      onChange: report,
      onDue: goOn,
      onError: error => onError?.(error),
    })
    // Started only once `shown` is set, so that reports made while starting count this slide's
    // effects.
    shown.start()
    options.onSlideChange?.(index)
  }

  // --- Moving ---

  const goTo = (next: number, recordHistory = true) => {
    checkAlive()
    const count = presentation?.slides.length
    if (!count) return
    if (!Number.isInteger(next) || next < 0 || next >= count) {
      throw new PptError('SLIDE_INDEX', `Slide index ${next} is outside the presentation`)
    }
    // Going to the current slide draws it afresh, without a transition or an entry in the history.
    const moves = next !== index
    if (moves && recordHistory) history = [...history, index].slice(-longestHistory)
    index = next
    draw(moves)
  }
  // Ignores what `goTo` would throw for: before the first slide, `slides[-1]` is undefined and
  // nothing happens.
  const goToOther = (next: number) => {
    if (next !== index && presentation?.slides[next]) goTo(next)
  }
  /** To the next slide that is shown; after the last the presentation is over. */
  const goOn = () => {
    const { slides } = presentation!
    // In playback, with slide 1 hidden, 0 leads to 2. If no shown slide follows, the answer is -1,
    // for which there is no slide either, and the presentation stops where it is.
    const next = isPlayback ? slides.findIndex(({ hidden }, at) => at > index && !hidden) : index + 1
    if (slides[next]) return goTo(next)
    isRunning = false
    report()
  }
  const advance = () => {
    checkAlive()
    if (!presentation) return
    if (isPlayback) {
      // Set before anything moves, since `draw` makes a transition only while running.
      isRunning = true
      if (shown?.advance()) return report()
    }
    goOn()
  }

  // --- Playing ---

  const setPlaybackEnabled = (enabled: boolean) => {
    checkAlive()
    // Lets `play` call this freely: a slide already in playback keeps its builds instead of being
    // drawn again.
    if (enabled === isPlayback) return
    isPlayback = enabled
    isRunning = false
    draw()
    report()
  }
  const play = () => {
    checkAlive()
    if (!presentation) return
    setPlaybackEnabled(true)
    // Must follow the switch to playback, which sets it to false.
    isRunning = true
    shown?.play()
    report()
  }
  const pause = () => {
    checkAlive()
    isRunning = false
    shown?.pause()
    report()
  }

  // --- Loading ---

  const clear = () => {
    checkAlive()
    // The load still under way rejects with an AbortError.
    loading?.abort()
    loading = undefined
    stopShown()
    presentation = undefined
    index = 0
    history = []
    isPlayback = isRunning = false
    urls.revoke()
    stage.setBusy(false)
    stage.showMessage(messages.start)
    report()
  }
  const load = async (input: PresentationInput) => {
    // Cancels an earlier load and throws if the viewer is destroyed, before anything new begins.
    clear()
    const request = new AbortController()
    loading = request
    stage.setBusy(true)
    stage.showMessage(messages.loading)
    try {
      // Rejects once a newer load or `clear` has aborted it, which keeps the older result from
      // being assigned.
      presentation = await readPresentation(input, options, request.signal)
      stage.setBusy(false)
      draw()
      return presentation
    } catch (reason) {
      const error = reason instanceof Error ? reason : new Error(String(reason))
      // After an abort the stage may already show the message of a newer load, so it is left
      // alone. Errors from drawing end up here too.
      if (!request.signal.aborted) {
        stage.setBusy(false)
        stage.showMessage(error.message)
        onError?.(error)
      }
      throw error
    }
  }

  // --- The reader ---

  const followLink = (href: string) => {
    const count = presentation?.slides.length ?? 0
    const target = resolveInternalNavigation(href, index, count, history[history.length - 1])
    if (target === undefined) return false
    const goesBack = href === '#slidor-back'
    // Going back removes the entry and records none; otherwise two slides would lead back to each
    // other forever.
    if (goesBack) history.pop()
    goTo(target, !goesBack)
    return true
  }
  const stopListening = listenToControls({
    root: stage.root,
    hasPresentation: () => presentation !== undefined,
    isPlayback: () => isPlayback,
    advance,
    previous: () => goToOther(index - 1),
    first: () => goToOther(0),
    // Without a presentation this asks for slide -1, which is ignored.
    last: () => goToOther((presentation?.slides.length ?? 0) - 1),
    stopPlayback: () => setPlaybackEnabled(false),
    followLink,
    playMedia: (id, event) => void shown?.playMedia(id, event),
  })
  const onFonts = () => {
    // Widths measured with a fallback font no longer hold. During playback the slide isn't
    // redrawn, since that would start its builds over.
    textMeasurer?.clear()
    if (!isPlayback) draw()
  }
  page.fonts?.addEventListener('loadingdone', onFonts)
  stage.showMessage(messages.start)

  return {
    /** Shows a file from its first slide on; a later call takes its place. */
    load,
    goTo,
    next: () => goToOther(index + 1),
    previous: () => goToOther(index - 1),
    /** The next build of the slide, or the next slide. */
    advance,
    play,
    pause,
    /** Playing, hidden slides are left out, and the others build up. */
    setPlaybackEnabled,
    clear,
    destroy() {
      if (destroyed) return
      // Has to come before the flag is set, as `clear` throws on a destroyed viewer.
      clear()
      destroyed = true
      stopListening()
      page.fonts?.removeEventListener('loadingdone', onFonts)
      stage.root.remove()
    },
    get value() {
      return presentation
    },
    get slideIndex() {
      return index
    },
    get playbackState() {
      return getState()
    },
  }
}

export type SlideViewer = ReturnType<typeof createSlideViewer>
