/*
 * Gives a host element a view state made of its scroll position and the state of the zoom provider
 * found for it. Scrolling by the reader is reported at most once per animation frame, while
 * scrolling soon after a change made here stays unreported. Applying a state sets the zoom first
 * and the scroll position afterwards, since the scroll range depends on the scale. Creating the
 * provider registers it and its listeners at once, so the owner has to call `destroy`.
 */
import { treesAround } from './composed-tree'
import type { ApplyViewStateOptions, FitRequest, FitResult, ScrollState, ViewState, ViewStateChange } from './contract'
import { createEmitter } from './events'
import { waitUntilWhole } from './growing'
import { waitForFrame } from './paint'
import { createProviderLookup } from './provider-lookup'
import { keepPlaceOnResize } from './resize-place'
import { createScrollerLookup } from './scroll-container'
import {
  registerViewStateProvider,
  scrollSnapshot,
  unregisterViewStateProvider,
  viewStateChangeEvent,
} from './view-state'
import { computeFitScale, findZoomProvider, zoomProviders } from './zoom'

/** How long after a change of ours scrolling does not count as the reader's. */
const quietPeriod = 180

/**
 * A finite position wins over a share, and both are held within the range. With a range of 1200,
 * position 1500 gives 1200, and share 0.25 without a position gives 300. With neither, the answer
 * is undefined and that axis stays where it is.
 */
const place = (position: number | undefined, share: number | undefined, range: number) => {
  const wanted = Number.isFinite(position) ? position! : Number.isFinite(share) ? share! * range : undefined
  return wanted === undefined ? undefined : Math.min(Math.max(wanted, 0), range)
}

interface GenericProviderSettings {
  host: HTMLElement
  renderer: string
  scrollTarget?: Element | (() => Element | null | undefined)
}

/** Keeps scroll position and zoom for a document whose renderer keeps no place of its own. */
export const createGenericViewStateProvider = ({ host, renderer, scrollTarget }: GenericProviderSettings) => {
  const emitter = createEmitter<ViewStateChange>()
  let destroyed = false
  let quietUntil = 0
  let reportFrame: number | undefined
  const findScroller = createScrollerLookup(host)
  const zoomLookup = createProviderLookup({ registry: zoomProviders, find: findZoomProvider, root: () => host })

  const getScroller = () => {
    const given = typeof scrollTarget === 'function' ? scrollTarget() : scrollTarget
    // A given target that answers nothing yet falls back to the host; the search for a scroller is
    // used only when no target was given.
    return scrollTarget ? (given ?? host) : findScroller()
  }
  const beQuiet = () => {
    // Only ever moves the end later, so overlapping changes extend the quiet time. A call at 1000
    // ms keeps quiet until 1180.
    quietUntil = Math.max(quietUntil, Date.now() + quietPeriod)
  }
  const getState = (): ViewState => {
    const zoom = zoomLookup.find()?.getState()
    return { renderer, ...(zoom && { scale: zoom.scale, zoom }), scroll: scrollSnapshot(getScroller()) }
  }
  const report = (action: string, source: ViewStateChange['source']) => {
    const state = getState()
    // After `destroy` nothing is sent, but a call still under way gets its state.
    if (!destroyed) emitter.emit(viewStateChangeEvent(state, { action, source }))
    return state
  }
  const restoreScroll = ({ top, left, topRatio, leftRatio }: ScrollState = {}) => {
    const target = getScroller()
    // The range is the content beyond the visible part: 3000 high in a view of 800 leaves 2200, so
    // a ratio of 0.5 scrolls to 1100. Content that fits gives 0.
    const toTop = place(top, topRatio, Math.max(0, target.scrollHeight - target.clientHeight))
    const toLeft = place(left, leftRatio, Math.max(0, target.scrollWidth - target.clientWidth))
    // Comes before the assignments, because the browser sends their scroll events later and these
    // must fall into the quiet time.
    beQuiet()
    if (toTop !== undefined) target.scrollTop = toTop
    if (toLeft !== undefined) target.scrollLeft = toLeft
  }

  const resizePlace = keepPlaceOnResize(host, getScroller, beQuiet)
  const onScroll = () => {
    // Told of every scroll, including those made here, so the place kept for resizing follows even
    // when nothing is reported.
    resizePlace.moved()
    if (destroyed || reportFrame !== undefined || Date.now() < quietUntil) return
    reportFrame = requestAnimationFrame(() => {
      reportFrame = undefined
      report('scroll', 'user')
    })
  }
  // Scrolling below the host passes it on its way down. What scrolls the document from around it is heard in its tree.
  const outerTrees = treesAround(host)
  const onScrollAround = ({ target }: Event) => {
    // These trees also hear other scrolling elements, so only the document's own scroller counts.
    if (target === getScroller()) onScroll()
  }

  const provider = {
    getState,
    subscribe: emitter.subscribe,
    async applyState(
      state: ViewState,
      { action = 'restore', source = 'api', notify = true }: ApplyViewStateOptions = {},
    ) {
      // Covers the zoom change; `restoreScroll` renews the quiet time in each round, as the waits
      // in between may outlast it.
      beQuiet()
      const scale = Number(state.scale ?? state.zoom?.scale)
      if (Number.isFinite(scale)) await zoomLookup.find()?.setZoom?.(scale)
      // A document that still grows has no late places yet.
      await waitUntilWhole(host)
      // Pages may only find their height in the first frame.
      for (let round = 0; round < 2; round++) {
        await waitForFrame()
        restoreScroll(state.scroll)
      }
      return notify ? report(action, source) : getState()
    },
    async fit(request: FitRequest): Promise<Partial<FitResult>> {
      const { mode, resize, source } = request
      const zoom = zoomLookup.find()
      // A zoom provider that can fit by itself takes over the whole request; the measuring below
      // is for those that can only set a scale.
      if (zoom?.fit) return zoom.fit(request)
      const refuse = (reason: string) => ({
        applied: false,
        mode,
        resize,
        source,
        reason,
        provider: 'view-state' as const,
      })
      if (!zoom?.setZoom) return refuse('zoom-provider-unavailable')
      const state = zoom.getState()
      // Content is measured at its present scale and divided by it to get the natural size: 1200
      // wide at 1.5 is 800. An unknown or non-positive scale counts as 1, which also avoids
      // dividing by zero.
      const current = Number(state.scale) > 0 ? state.scale! : 1
      const target = getScroller()
      const box = target.getBoundingClientRect()
      const scale = computeFitScale({
        mode,
        viewportWidth: request.viewportWidth || target.clientWidth || host.clientWidth,
        viewportHeight: request.viewportHeight || target.clientHeight || host.clientHeight,
        contentWidth: Math.max(target.scrollWidth, host.scrollWidth, box.width) / current,
        contentHeight: Math.max(target.scrollHeight, host.scrollHeight, box.height) / current,
        minScale: request.minScale ?? state.minScale,
        maxScale: request.maxScale ?? state.maxScale,
      })
      if (!scale) return refuse('unmeasurable')
      beQuiet()
      await zoom.setZoom(scale)
      await waitForFrame()
      // The action 'fit' matters to listeners: the document controls do not take such a change for
      // the reader's own, even when the source is 'user' or 'api'.
      return { applied: true, mode, resize, source, scale, provider: 'view-state', state: report('fit', source) }
    },
  }

  host.dataset.viewerViewStateProvider = 'generic'
  registerViewStateProvider(host, provider)
  // Scroll events of inner elements do not bubble, so the host hears them only in the capture
  // phase.
  host.addEventListener('scroll', onScroll, { capture: true, passive: true })
  for (const tree of outerTrees) tree.addEventListener('scroll', onScrollAround, { capture: true, passive: true })
  zoomLookup.observe()
  const stopZoom = zoomLookup.find()?.subscribe(() => {
    resizePlace.moved()
    // Reported as the viewer's change, so the document controls do not mark a user interaction for
    // it.
    report('zoom-change', 'viewer')
  })

  return {
    provider,
    destroy() {
      // Set first, so that nothing is reported while the parts below are being stopped.
      destroyed = true
      stopZoom?.()
      zoomLookup.stop()
      resizePlace.stop()
      if (reportFrame !== undefined) cancelAnimationFrame(reportFrame)
      host.removeEventListener('scroll', onScroll, { capture: true })
      // Removal has to name the same `capture` value as the registration, or the listener would
      // stay.
      for (const tree of outerTrees) tree.removeEventListener('scroll', onScrollAround, { capture: true })
      unregisterViewStateProvider(host)
    },
  }
}
