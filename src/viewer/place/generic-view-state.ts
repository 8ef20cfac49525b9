import type {
  ApplyViewStateOptions,
  FitRequest,
  FitResult,
  ReadingPlace,
  ScrollState,
  ViewState,
  ViewStateChange,
} from '../contract'
import { createEmitter } from '../events'
import { createProviderLookup } from '../provider-lookup'
import { treesAround } from '../surface/composed-tree'
import { waitForFrame } from '../surface/paint'
import { fitByZoom } from '../zoom/fit-by-zoom'
import { findZoomProvider, zoomProviders } from '../zoom/zoom'
import { distanceTo, readPlace, returnToPlace } from './reading-place'
import { createScrollerLookup } from './scroll-container'
import {
  registerViewStateProvider,
  scaleToRestore,
  scrollSnapshot,
  unregisterViewStateProvider,
  viewStateChangeEvent,
} from './view-state'

/** How long after a change of ours scrolling does not count as the reader's. */
const quietPeriod = 180

const positionWithin = (position: number | undefined, share: number | undefined, range: number) => {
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
    return scrollTarget ? (given ?? host) : findScroller()
  }
  const beQuiet = () => {
    quietUntil = Math.max(quietUntil, Date.now() + quietPeriod)
  }
  const getState = (): ViewState => {
    const zoom = zoomLookup.find()?.getState()
    const scroller = getScroller()
    const scroll = { ...scrollSnapshot(scroller), place: readPlace(host, scroller, place) }
    return { renderer, ...(zoom && { scale: zoom.scale, zoom }), scroll }
  }
  const report = (action: string, source: ViewStateChange['source']) => {
    const state = getState()
    if (!destroyed) emitter.emit(viewStateChangeEvent(state, { action, source }))
    return state
  }
  const restoreScroll = ({ top, left, topRatio, leftRatio }: ScrollState = {}) => {
    const target = getScroller()
    const toTop = positionWithin(top, topRatio, Math.max(0, target.scrollHeight - target.clientHeight))
    const toLeft = positionWithin(left, leftRatio, Math.max(0, target.scrollWidth - target.clientWidth))
    beQuiet()
    if (toTop !== undefined) target.scrollTop = toTop
    if (toLeft !== undefined) target.scrollLeft = toLeft
  }

  // --- The reader's place ---

  let place: ReadingPlace | undefined
  let width = host.clientWidth
  /** Scrolling on the way to a place isn't the reader's, however late a busy web view tells of it. */
  let isReturning = false
  let way: ReturnType<typeof returnToPlace> | undefined
  const stopReturning = () => {
    way?.stop()
    isReturning = false
  }
  const goBack = (wanted: ReadingPlace) => {
    stopReturning()
    isReturning = true
    const beforeScroll = () => {
      beQuiet()
      // What was seen on the way is no reading.
      place = wanted
    }
    beforeScroll()
    const onEnd = (isElsewhere: boolean) => {
      way = undefined
      isReturning = false
      if (!isElsewhere) return
      place = readPlace(host, getScroller(), place)
      onScroll()
    }
    way = returnToPlace(wanted, { host, getScroller, beforeScroll, onEnd })
  }
  /** A scale that was restored in a view without a size, as in a closed dialog: views set scales off from a fitted one. */
  let awaitedScale: number | undefined
  const restoreScale = () => {
    const scale = awaitedScale
    if (scale === undefined || !width) return
    awaitedScale = undefined
    // Once the document is fitted.
    requestAnimationFrame(() => void zoomLookup.find()?.setZoom(scale))
  }
  // With another width, as when a phone is turned, pages are scaled anew. The beginning stays the beginning.
  const observer = new ResizeObserver(() => {
    if (host.clientWidth === width) return
    width = host.clientWidth
    restoreScale()
    if (place) goBack(place.top ? place : { ...place, path: [] })
  })
  observer.observe(host)

  /** Where the document was scrolled to keep the place. */
  let kept: { scrollTop: number; scrollLeft: number } | undefined
  /** Brings the place back under the reader's eyes when something above it has changed its height. */
  const keepPlace = () => {
    if (!place?.path.length || !place.top) return
    // On the way there, a scroll from here would be taken for the reader's.
    if (isReturning) return way?.checkAgain()
    const scroller = getScroller()
    const distance = distanceTo(place, host, scroller)
    if (!distance || Math.abs(distance) < 1) return
    scroller.scrollTop += distance
    kept = { scrollTop: scroller.scrollTop, scrollLeft: scroller.scrollLeft }
  }

  const onScroll = () => {
    // Later in this frame pages may be laid out anew, and where the reader went couldn't be told any more.
    if (isReturning) way?.checkNow()
    if (destroyed || isReturning || reportFrame !== undefined) return
    const isQuiet = Date.now() < quietUntil
    reportFrame = requestAnimationFrame(() => {
      reportFrame = undefined
      // While a phone turns, the document may have its new width already and not yet its new place.
      if (host.clientWidth !== width) return
      const { scrollTop, scrollLeft } = getScroller()
      if (isReturning || (scrollTop === kept?.scrollTop && scrollLeft === kept.scrollLeft)) return
      kept = undefined
      place = isQuiet ? readPlace(host, getScroller(), place) : report('scroll', 'user').scroll?.place
    })
  }
  // Scrolling below the host passes it on its way down. What scrolls the document from around it is heard in its tree.
  const outerTrees = treesAround(host)
  const onScrollAround = ({ target }: Event) => {
    if (target === getScroller()) onScroll()
  }

  const provider = {
    getState,
    subscribe: emitter.subscribe,
    async applyState(
      state: ViewState,
      { action = 'restore', source = 'api', notify = true }: ApplyViewStateOptions = {},
    ) {
      beQuiet()
      const zoom = zoomLookup.find()
      const scale = scaleToRestore(state, zoom?.getState())
      if (scale !== undefined) await zoom?.setZoom?.(scale)
      awaitedScale = host.clientWidth ? undefined : scale
      stopReturning()
      isReturning = true
      // Pages may only find their height in the first frame.
      for (let round = 0; round < 2; round++) {
        await waitForFrame()
        // What scrolls around the host may show another document by now.
        if (destroyed) return state
        restoreScroll(state.scroll)
      }
      const { top, place: wanted } = state.scroll ?? {}
      // A document that still grows may not have the place yet.
      if (top && top > 0) goBack(wanted?.top === top ? wanted : { top, path: [] })
      else {
        stopReturning()
        place = readPlace(host, getScroller())
      }
      return notify ? report(action, source) : getState()
    },
    async fit(request: FitRequest): Promise<Partial<FitResult>> {
      const zoom = zoomLookup.find()
      if (zoom?.fit) return zoom.fit(request)
      beQuiet()
      const result = await fitByZoom(request, zoom, host, getScroller())
      return result.applied ? { ...result, state: report('fit', request.source) } : result
    },
  }

  host.dataset.viewerViewStateProvider = 'generic'
  registerViewStateProvider(host, provider)
  host.addEventListener('scroll', onScroll, { capture: true, passive: true })
  for (const tree of outerTrees) tree.addEventListener('scroll', onScrollAround, { capture: true, passive: true })
  zoomLookup.observe()
  const stopZoom = zoomLookup.find()?.subscribe(() => {
    keepPlace()
    report('zoom-change', 'viewer')
  })

  return {
    provider,
    destroy() {
      destroyed = true
      stopZoom?.()
      zoomLookup.stop()
      stopReturning()
      observer.disconnect()
      if (reportFrame !== undefined) cancelAnimationFrame(reportFrame)
      host.removeEventListener('scroll', onScroll, { capture: true })
      for (const tree of outerTrees) tree.removeEventListener('scroll', onScrollAround, { capture: true })
      unregisterViewStateProvider(host)
    },
  }
}
