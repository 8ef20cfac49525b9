// Where the reader is in the document and how large and turned it is shown: everything that moves pages goes through here.

import {
  type ApplyViewStateOptions,
  computeFitScale,
  createEmitter,
  createNotifier,
  type FitRequest,
  type FitResult,
  type ScrollState,
  scrollSnapshot,
  type ViewState,
  type ViewStateChange,
  viewStateChangeEvent,
  waitForFrame,
  type ZoomState,
} from '../../viewer'
import type { PdfElements } from './elements'
import {
  clampPdfScale,
  displayedRotation,
  isSameScale,
  maxScale,
  minScale,
  normalizePdfRotation,
  zoomStep,
} from './geometry'
import { createHeldPlace } from './held-place'
import { cssPixelsPerPoint, type PDFViewer } from './kit'
import { scrollElementToTop, scrollTopOf } from './scroll-to-top'
import { createScrollWatch } from './scroll-watch'
import type { PdfChange, PdfState } from './state'

/** What stays free beside a page that fits: the space around it, and its border. */
const gutter = { sides: 28, both: 18 }
/**
 * Floor for the width and height that a fit works with, in pixels. In a wrapper 100 pixels wide,
 * 100 - 28 - 18 leaves 54, so 96 is used; a still narrower one would even give a negative scale.
 */
const smallestViewport = 96

/** What `fit` is asked for; everything but the mode may be missing. */
export type PdfFitRequest = Partial<FitRequest>

interface PdfScrollState extends ScrollState {
  /** Where the current page began. Pages above it may have another size when the place is restored. */
  pageTop?: number
}

interface LayoutSettings {
  elements: PdfElements
  state: PdfState
  hasNavigation: boolean
  /** Undefined until a document is there. */
  getViewer(): PDFViewer | undefined
  /** Whether every page has its real size. */
  hasAllSizes(): boolean
  /** Further fields of the view state, of other parts. */
  getExtra(): Record<string, unknown> | undefined
  /**
   * Called at the end of restoring a state, one frame after the scrolling, and not at all when a
   * newer state has come in meanwhile.
   */
  applyExtra(extra: Record<string, unknown>, source: PdfChange['source']): Promise<void>
  /** Something changed that the view's own controls show. */
  onChange(): void
  /** Every page was turned and laid out again. */
  onRotated(): void
}

/**
 * Numbers from a stored state may be missing or of another type. '90' gives 90; undefined and
 * 'abc' give the fallback. Null gives 0 and not the fallback, because Number(null) is 0.
 */
const finite = (value: unknown, fallback: number) =>
  value !== undefined && Number.isFinite(Number(value)) ? Number(value) : fallback

/**
 * Holds the scale, rotation and page in `state` and passes them on to the kit's viewer. What comes
 * too early, before the viewer is ready, is put aside and carried out by `begin`. Public actions
 * end in `report`, while `place` keeps the reader's spot when pages change their size and `watch`
 * tells the reader's scrolling from our own.
 */
export const createPdfLayout = (settings: LayoutSettings) => {
  const { elements, state, hasNavigation, getViewer, onChange } = settings
  const { wrapper } = elements
  const view = wrapper.ownerDocument.defaultView!
  const changes = createEmitter<ViewStateChange>()
  const zoomChanges = createNotifier()

  /** Until the reader zooms, the document follows the width that there is. */
  let fitsWidth = true
  // The last fit that was asked for, kept so that `refit` can repeat it. While it is set, it goes
  // before `fitsWidth`.
  let activeFit: PdfFitRequest | undefined
  // A fit that came before the viewer was ready or the wrapper had a size. It is the same object
  // as `activeFit` then, and `refit` compares the two.
  let pendingFit: PdfFitRequest | undefined
  // A state that came before the viewer was ready. A later one replaces it, and `begin` prefers it
  // to the initial state.
  let pendingState: ViewState | undefined
  // Numbers the rotations, so that of several within one frame only the last is reported.
  let rotations = 0
  // Numbers the calls of `applyPdfState`; an older call sees by it that a newer one has taken
  // over.
  let applies = 0
  // While a state is being applied, page and scale changes that come from the kit still update
  // `state` but are not reported one by one.
  let applying = false
  let refitFrame = 0

  // Stricter than `getViewer`: until the status is 'ready', zoom buttons are off, and fits and
  // states are put aside.
  const readyViewer = () => (state.status === 'ready' ? getViewer() : undefined)
  // Our pages count from 1, the kit's page views from 0.
  const getPageElement = (page: number): HTMLElement | undefined => getViewer()?.getPageView(page - 1)?.div
  const isSized = () => wrapper.clientWidth > 0 && wrapper.clientHeight > 0

  // --- Reporting ---

  const getZoomState = (): ZoomState => {
    const viewer = readyViewer()
    const { scale } = state
    return {
      scale,
      label: `${Math.round(scale * 100)}%`,
      canZoomIn: viewer !== undefined && scale < maxScale,
      canZoomOut: viewer !== undefined && scale > minScale,
      canReset: viewer !== undefined && !isSameScale(scale, 1),
      minScale,
      maxScale,
    }
  }
  const getState = (): ViewState => {
    const extra = settings.getExtra()
    // Measured together with the scroll position, because `applyScroll` needs the distance between
    // the two.
    const pageTop = scrollTopOf(wrapper, getPageElement(state.page))
    const scroll: PdfScrollState = { ...scrollSnapshot(wrapper), pageTop }
    return {
      renderer: 'pdf',
      page: state.page,
      pageCount: state.pageCount,
      scale: state.scale,
      zoom: getZoomState(),
      rotation: state.rotation,
      scroll,
      navigation: { visible: state.navigationVisible, mode: state.navigationMode },
      ...(extra && { extra }),
    }
  }
  // The event carries the whole state as it is now, so callers change `state` first and report
  // last.
  const report = ({ action, source, notify = true }: PdfChange) => {
    if (notify) changes.emit(viewStateChangeEvent(getState(), { action, source }))
  }
  const setPage = (page: number) => {
    if (page === state.page) return false
    state.page = page
    onChange()
    return true
  }
  // The order of the conditions matters: while a place is held the page isn't touched, but while a
  // state is applied it is still taken over, only without an event.
  const followPage = (page: number) => {
    if (!place.isHeld && setPage(page) && !applying) report({ action: 'page-change', source: 'viewer' })
  }

  // --- The reader's place ---

  const watch = createScrollWatch({
    wrapper,
    onTouch() {
      place.release()
      dropFits('user')
    },
    onScroll: source => report({ action: 'scroll', source }),
  })
  const place = createHeldPlace({
    wrapper,
    getPageElement,
    getScale: () => state.scale,
    hasAllSizes: settings.hasAllSizes,
    onMove: watch.quiet,
    onRelease() {
      // The kit's page changes were ignored while the place was held, so the page number is caught
      // up with here.
      const viewer = getViewer()
      if (viewer) followPage(viewer.currentPageNumber)
    },
  })
  /** A fit that was asked for ends when the reader takes over, unless it is to hold always. */
  const dropFits = (source: PdfChange['source']) => {
    // Fits that the view repeats by itself come with the source 'viewer' and must not end the fit
    // they belong to. `fitsWidth` stays as it is: going to a page doesn't stop the document from
    // following the width.
    if ((source !== 'user' && source !== 'api') || activeFit?.resize === 'always') return
    activeFit = pendingFit = undefined
  }

  const goToPdfPage = (page: number, change: PdfChange) => {
    const viewer = getViewer()
    if (!viewer || !state.pageCount) return
    place.release()
    dropFits(change.source)
    watch.quiet()
    // The kit scrolls by itself when its page number is set, which may also move the view
    // sideways.
    const left = wrapper.scrollLeft
    // Page 0 becomes 1, and page 12 of 10 becomes 10. `state.page` is set before the kit's number,
    // so that `followPage` finds nothing new when the kit answers and no second event goes out.
    state.page = Math.min(Math.max(Math.round(page), 1), state.pageCount)
    viewer.currentPageNumber = state.page
    scrollElementToTop(wrapper, getPageElement(state.page))
    wrapper.scrollLeft = left
    place.holdHere(state.page)
    viewer.update()
    onChange()
    report(change)
  }

  // --- Scale ---

  const setScale = (scale: number, change: PdfChange) => {
    const viewer = getViewer()
    if (!viewer) return
    place.keep(state.page, () => {
      watch.quiet()
      // Set before the viewer's scale: `onScaleChanging` then sees the same scale and returns,
      // instead of reporting a change of the kit's own.
      state.scale = clampPdfScale(scale)
      viewer.currentScale = state.scale
    })
    zoomChanges.emit()
    onChange()
    report(change)
  }
  const zoomTo = (scale: number, change: PdfChange) => {
    dropFits(change.source)
    // Also switched off when no viewer is ready; the scale itself stays unchanged then, as the
    // answer shows.
    fitsWidth = false
    if (readyViewer()) setScale(scale, change)
    return getZoomState()
  }

  /** The size of the current page at scale 1, as turned. */
  const basePdfPageSize = () => {
    const viewer = getViewer()
    // Where the current page has no view, the first page stands in for it.
    const pageView = viewer?.getPageView(state.page - 1) ?? viewer?.getPageView(0)
    const { pdfPage, viewport } = pageView ?? {}
    if (pdfPage) {
      // The page's own rotation and the reader's both count, since a quarter turn swaps width and
      // height.
      const rotation = displayedRotation(pdfPage.rotate, state.rotation)
      return pdfPage.getViewport({ scale: cssPixelsPerPoint, rotation }) as { width: number; height: number }
    }
    // Until the page itself is loaded, its size is worked out from the one shown: 900 pixels at
    // scale 1.5 are 600 at scale 1. A scale of 0 or none counts as 1, which avoids a division by
    // zero.
    const scale = viewer?.currentScale || 1
    return { width: (viewport?.width ?? 0) / scale, height: (viewport?.height ?? 0) / scale }
  }

  const widthScale = () => {
    // In a wrapper 846 pixels wide, 846 - 28 - 18 = 800 are available; a page 640 wide then gets
    // 800 / 640 = 1.25, before clamping. A page without a width gets 1.
    const available = Math.max(smallestViewport, wrapper.clientWidth - gutter.sides - gutter.both)
    const { width } = basePdfPageSize()
    return clampPdfScale(width ? available / width : 1)
  }
  const fitPdfWidth = (change: Omit<PdfChange, 'action'>) => {
    if (!getViewer()) return
    // Set even when the wrapper has no size yet, as in a hidden tab: the resize observer then fits
    // as soon as there is one.
    fitsWidth = true
    watch.endTouch()
    if (isSized()) setScale(widthScale(), { ...change, action: 'zoom-reset' })
  }

  const fitPdfPages = async (request: PdfFitRequest): Promise<FitResult> => {
    const { mode = 'auto', resize = 'until-interaction', source = 'api' } = request
    const about = { mode, resize, source, provider: 'view-state' } as const
    activeFit = request
    watch.endTouch()
    const viewer = readyViewer()
    if (!viewer || !isSized()) {
      // `begin` carries it out, or `refit` once the wrapper gets a size.
      pendingFit = request
      return { ...about, applied: false, reason: 'pending' }
    }
    // Padding applies on both sides: 10 takes 20 off the width and the height. A negative one
    // counts as 0.
    const inset = 2 * Math.max(0, finite(request.padding, 0))
    const page = basePdfPageSize()
    const wanted = mode === 'auto' ? 'width' : mode
    const scale = computeFitScale({
      mode: wanted,
      viewportWidth: Math.max(smallestViewport, wrapper.clientWidth - inset - gutter.sides - gutter.both),
      viewportHeight: Math.max(smallestViewport, wrapper.clientHeight - inset - gutter.both),
      contentWidth: page.width,
      contentHeight: page.height,
      minScale: request.minScale ?? minScale,
      maxScale: request.maxScale ?? maxScale,
    })
    if (scale === undefined) return { ...about, applied: false, reason: 'unmeasurable' }
    // Decides what `refit` does after this request has been dropped: go on following the width, or
    // leave the scale alone.
    fitsWidth = wanted === 'width'
    if (!isSameScale(scale, state.scale)) setScale(scale, { action: 'fit', source })
    await waitForFrame(view)
    return { ...about, applied: true, scale: state.scale, state: getState() }
  }

  /** Fits again after the space or the pages changed, if the document is to fit at all. */
  const refit = (source: PdfChange['source']) => {
    if (!readyViewer() || !isSized()) return
    if (activeFit) {
      // An 'initial' fit is done once, so it is repeated only while it is still pending. The copy
      // passed on becomes the new `activeFit` and no longer equals `pendingFit`, which ends the
      // repeating.
      if (activeFit.resize !== 'initial' || activeFit === pendingFit) void fitPdfPages({ ...activeFit, source })
    } else if (fitsWidth) fitPdfWidth({ source })
    else getViewer()?.update()
  }
  const resizeObserver = new ResizeObserver(() => {
    elements.shell.style.setProperty('--viewer-container-height', `${wrapper.clientHeight}px`)
    // Several changes of size before the next frame lead to a single fit.
    view.cancelAnimationFrame(refitFrame)
    refitFrame = view.requestAnimationFrame(() => refit('viewer'))
  })
  resizeObserver.observe(wrapper)

  // --- Rotation ---

  const rotatePdfPages = async (angle: number, change: PdfChange) => {
    dropFits(change.source)
    state.rotation = normalizePdfRotation(angle)
    const viewer = getViewer()
    const rotation = ++rotations
    if (viewer) {
      place.keepTurned(state.page, () => {
        watch.quiet()
        viewer.pagesRotation = state.rotation
      })
      // A turned page has another width, so the scale that fitted before no longer does.
      if (activeFit || fitsWidth) refit(change.source)
    }
    settings.onRotated()
    onChange()
    await waitForFrame(view)
    if (rotation === rotations) report(change)
  }

  // --- Kept place ---

  const applyScroll = (scroll: PdfScrollState | undefined) => {
    if (!scroll) return
    const { scrollHeight, scrollWidth, clientHeight, clientWidth } = wrapper
    // Measured for `state.page`, so the wanted page must be current already. If it began at 2000
    // when saved and begins at 2600 now, a saved top of 2300 becomes 2900.
    const pageTop = scroll.pageTop === undefined ? undefined : scrollTopOf(wrapper, getPageElement(state.page))
    const moved = pageTop === undefined ? 0 : pageTop - scroll.pageTop!
    // The exact position goes before the ratio. With neither, the sum is NaN and the check below
    // leaves that direction alone.
    const top = (scroll.top ?? finite(scroll.topRatio, Number.NaN) * (scrollHeight - clientHeight)) + moved
    const left = scroll.left ?? finite(scroll.leftRatio, Number.NaN) * (scrollWidth - clientWidth)
    place.release()
    if (Number.isFinite(top)) wrapper.scrollTop = top
    if (Number.isFinite(left)) wrapper.scrollLeft = left
    getViewer()?.update()
    place.holdHere(state.page)
  }

  const applyPdfState = async (wanted: ViewState, options: ApplyViewStateOptions = {}): Promise<ViewState> => {
    const viewer = readyViewer()
    if (!viewer) {
      pendingState = wanted
      return getState()
    }
    const { source = 'api', action = 'restore', notify } = options
    // For the single steps, whose own reports then emit nothing; the whole is reported at the end.
    const silent = { action, source, notify: false }
    const current = ++applies
    applying = true
    try {
      dropFits(source)
      watch.quiet()
      const { visible, mode } = wanted.navigation ?? {}
      if (typeof visible === 'boolean' && hasNavigation) state.navigationVisible = visible
      if (mode === 'pages' || mode === 'outline') state.navigationMode = mode
      const rotation = normalizePdfRotation(finite(wanted.rotation, state.rotation))
      // Not awaited, yet the pages are turned when this returns: the function runs without a pause
      // up to its wait for a frame. The scale is read after it, because turning may fit the
      // document again.
      if (rotation !== state.rotation) void rotatePdfPages(rotation, silent)
      const scale = clampPdfScale(finite(wanted.scale ?? wanted.zoom?.scale, state.scale))
      // Until a scale was set, the kit chooses one of its own when a link is followed.
      if (!isSameScale(scale, state.scale) || !viewer.currentScaleValue) {
        setScale(scale, silent)
        // Whoever left a document as wide as the screen wants it so on another screen too.
        fitsWidth = isSameScale(scale, widthScale())
      }
      const page = Math.min(Math.max(Math.round(finite(wanted.page, state.page)), 1), state.pageCount)
      if (page !== state.page) goToPdfPage(page, silent)
      // Comes after rotation, scale and page, as each of them moves the content.
      applyScroll(wanted.scroll)
      onChange()
      await waitForFrame(view)
      // A newer call has begun during the frame; the extra fields and the report are left to it.
      if (current !== applies) return getState()
      if (wanted.extra) await settings.applyExtra(wanted.extra, source)
      // Checked again, since a newer call may also have come while the extra fields were applied.
      if (current === applies) report({ action, source, notify })
      return getState()
    } finally {
      watch.quiet()
      // An older call that ends late must not clear the flag while a newer one is at work.
      if (current === applies) applying = false
    }
  }

  return {
    zoomProvider: {
      getState: getZoomState,
      subscribe: zoomChanges.subscribe,
      setZoom: (scale: number) => zoomTo(scale, { action: 'zoom-change', source: 'api' }),
      zoomIn: () => zoomTo(state.scale + zoomStep, { action: 'zoom-in', source: 'api' }),
      zoomOut: () => zoomTo(state.scale - zoomStep, { action: 'zoom-out', source: 'api' }),
      resetZoom: () => zoomTo(1, { action: 'zoom-reset', source: 'api' }),
      fit: fitPdfPages,
    },
    viewStateProvider: { getState, applyState: applyPdfState, fit: fitPdfPages, subscribe: changes.subscribe },
    getState,
    report,
    zoomTo,
    goToPdfPage,
    rotatePdfPages,
    refit,
    /** The scale button: fits to the width from now on, whatever was asked for before. */
    fitWidthForGood(change: Omit<PdfChange, 'action'>) {
      // Unlike `dropFits`, this also ends a fit that was to hold always.
      activeFit = pendingFit = undefined
      fitPdfWidth(change)
    },
    /** Runs something that scrolls to a place in the document, without moving sideways. */
    async keepSideways<Result>(move: () => Promise<Result> | Result) {
      const left = wrapper.scrollLeft
      place.release()
      const result = await move()
      place.holdSideways(left)
      return result
    },
    /** Before another part scrolls. */
    letGo() {
      place.release()
      watch.quiet()
    },
    /** The page on which the reader will begin. */
    firstPage: (initialState: ViewState | null | undefined) =>
      Math.max(1, Math.round(finite((pendingState ?? initialState)?.page, 1))),
    /** The pages have their first layout: brings the reader where they are to begin. */
    async begin(initialState: ViewState | null | undefined) {
      const viewer = getViewer()
      if (viewer && state.rotation) viewer.pagesRotation = state.rotation
      const first = pendingState ?? initialState
      if (first) {
        // A state without a scale starts at the full width. `applyPdfState` then finds no scale
        // wanted and keeps this one.
        if (!(first.scale ?? first.zoom?.scale)) fitPdfWidth({ source: 'viewer', notify: false })
        await applyPdfState(first, { action: 'restore', source: 'initial' })
      } else if (pendingFit) await fitPdfPages(pendingFit)
      else {
        // Without an event of its own, so that listeners get 'init' first, with the fitted scale
        // in it.
        fitPdfWidth({ source: 'viewer', notify: false })
        report({ action: 'init', source: 'viewer' })
      }
      pendingState = pendingFit = undefined
    },
    /** The kit shows another page. */
    onPageChanging: followPage,
    /** The kit changed the scale by itself, for instance to follow a link. */
    onScaleChanging(kitScale: number) {
      const scale = clampPdfScale(kitScale)
      if (isSameScale(scale, state.scale)) return
      state.scale = scale
      zoomChanges.emit()
      onChange()
      if (!applying) report({ action: 'zoom-change', source: 'viewer' })
    },
    release() {
      resizeObserver.disconnect()
      // A frame requested before the observer was disconnected would still run `refit`.
      view.cancelAnimationFrame(refitFrame)
      place.release()
      watch.release()
      changes.clear()
      zoomChanges.clear()
    },
  }
}

export type PdfLayout = ReturnType<typeof createPdfLayout>
