// Where the reader is in the document: everything that moves or turns pages goes through here.

import {
  type ApplyViewStateOptions,
  createEmitter,
  normalizeFitSettings,
  type ScrollState,
  scaleToRestore,
  scrollSnapshot,
  type ViewState,
  type ViewStateChange,
  viewStateChangeEvent,
  waitForFrame,
} from '../../../viewer'
import type { PdfElements } from '../elements'
import type { PDFViewer } from '../kit/kit'
import { normalizePdfRotation } from './geometry'
import { createHeldPlace } from './held-place'
import { createPdfScaling } from './scaling'
import { scrollElementToTop, scrollTopOf } from './scroll-to-top'
import { createScrollWatch } from './scroll-watch'
import type { PdfChange, PdfState } from './state'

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
  applyExtra(extra: Record<string, unknown>, source: PdfChange['source']): Promise<void>
  /** Something changed that the view's own controls show. */
  onChange(): void
  /** Every page was turned and laid out again. */
  onRotated(): void
}

/**
 * A numeric string counts as its number, and null as 0; only undefined and what gives no finite
 * number take the fallback.
 */
const finite = (value: unknown, fallback: number) =>
  value !== undefined && Number.isFinite(Number(value)) ? Number(value) : fallback

export const createPdfLayout = (settings: LayoutSettings) => {
  const { elements, state, hasNavigation, getViewer, onChange } = settings
  const { wrapper } = elements
  const view = wrapper.ownerDocument.defaultView!
  const changes = createEmitter<ViewStateChange>()

  // Holds a state that was asked for before the document was ready. A later one replaces it, and
  // begin prefers it to the initial state.
  let pendingState: ViewState | undefined
  // The two counters tell a call that waited whether a newer one has started since; only the
  // newest reports. While applying is true, the single steps of a restore stay unreported.
  let rotations = 0
  let applies = 0
  let applying = false
  let refitFrame = 0

  const getPageElement = (page: number): HTMLElement | undefined => getViewer()?.getPageView(page - 1)?.div

  // --- Reporting ---

  const getState = (): ViewState => {
    const extra = settings.getExtra()
    const fit = scaling.getFit()
    const pageTop = scrollTopOf(wrapper, getPageElement(state.page))
    const scroll: PdfScrollState = { ...scrollSnapshot(wrapper), pageTop }
    return {
      renderer: 'pdf',
      page: state.page,
      pageCount: state.pageCount,
      scale: state.scale,
      zoom: scaling.getZoomState(),
      rotation: state.rotation,
      scroll,
      navigation: { visible: state.navigationVisible, mode: state.navigationMode },
      ...(fit && { fit }),
      ...(extra && { extra }),
    }
  }
  const report = ({ action, source, notify = true }: PdfChange) => {
    if (notify) changes.emit(viewStateChangeEvent(getState(), { action, source }))
  }
  const setPage = (page: number) => {
    if (page === state.page) return false
    state.page = page
    onChange()
    return true
  }
  // While a place is held, the kit's page number is ignored, because pages changing their size may
  // shift it for a moment. During a restore the page is still taken over, only not reported:
  // setPage has to run before applying is looked at.
  const followPage = (page: number) => {
    if (!place.isHeld && setPage(page) && !applying) report({ action: 'page-change', source: 'viewer' })
  }

  // --- The reader's place ---

  const watch = createScrollWatch({
    wrapper,
    // Holding sets the scroll position again and again, which would work against the reader's own
    // movement, so it ends here together with the fits.
    onTouch() {
      place.release()
      scaling.dropFits('user')
    },
    onScroll: source => report({ action: 'scroll', source }),
  })
  const place = createHeldPlace({
    wrapper,
    getPageElement,
    getScale: () => state.scale,
    hasAllSizes: settings.hasAllSizes,
    onMove: watch.quiet,
    // Page changes that were ignored during the hold are caught up with here. By now isHeld is
    // false, so followPage lets them through. A hold ended by place.release doesn't come this way.
    onRelease() {
      const viewer = getViewer()
      if (viewer) followPage(viewer.currentPageNumber)
    },
  })
  const scaling = createPdfScaling({
    wrapper,
    state,
    getViewer,
    getState,
    keepPlace(change) {
      watch.quiet()
      place.keep(state.page, change)
    },
    onChange,
    // A restore sends one report of its own at the end, so zooming on the way there adds none.
    report: change => applying || report(change),
  })

  const goToPdfPage = (page: number, change: PdfChange) => {
    const viewer = getViewer()
    if (!viewer || !state.pageCount) return
    place.release()
    scaling.dropFits(change.source)
    watch.quiet()
    const left = wrapper.scrollLeft
    // Page 0 becomes 1, and page 99 of 12 becomes 12. The state gets its page before the kit does:
    // when the kit then announces the same page, setPage finds no difference and nothing is
    // reported twice.
    state.page = Math.min(Math.max(Math.round(page), 1), state.pageCount)
    viewer.currentPageNumber = state.page
    scrollElementToTop(wrapper, getPageElement(state.page))
    // Going to a page is a move up or down only, so the sideways position from before is put back.
    // The hold starts after that, because it takes the place as it finds it.
    wrapper.scrollLeft = left
    place.holdHere(state.page)
    viewer.update()
    onChange()
    report(change)
  }

  let width = wrapper.clientWidth
  const onScroll = () => {
    // While a phone turns, the view may have its new width already and not yet its new place.
    if (wrapper.clientWidth === width) place.followMiddle(state.page)
  }
  wrapper.addEventListener('scroll', onScroll, { passive: true })
  const resizeObserver = new ResizeObserver(() => {
    // The old width has to be compared before it is replaced on the next line. Until then onScroll
    // ignores scrolling, so the remembered middle is still the one from before the change.
    if (wrapper.clientWidth !== width) place.keepMiddle()
    width = wrapper.clientWidth
    elements.shell.style.setProperty('--viewer-container-height', `${wrapper.clientHeight}px`)
    view.cancelAnimationFrame(refitFrame)
    // Several changes of size within one frame lead to a single refit, as each cancels the one
    // requested before.
    refitFrame = view.requestAnimationFrame(() => scaling.refit('viewer'))
  })
  resizeObserver.observe(wrapper)

  // --- Rotation ---

  const rotatePdfPages = async (angle: number, change: PdfChange) => {
    scaling.dropFits(change.source)
    state.rotation = normalizePdfRotation(angle)
    const viewer = getViewer()
    const rotation = ++rotations
    // Without a viewer the angle is only kept in the state, and begin hands it to the kit later.
    if (viewer) {
      place.keepTurned(state.page, () => {
        watch.quiet()
        viewer.pagesRotation = state.rotation
      })
      scaling.refit(change.source)
    }
    settings.onRotated()
    onChange()
    await waitForFrame(view)
    // Of two quick turns only the second reports: the first finds a higher counter after its
    // frame.
    if (rotation === rotations) report(change)
  }

  // --- Kept place ---

  /** The scale is the one at which the position was taken. */
  const applyScroll = (scroll: PdfScrollState | undefined, scale: number) => {
    if (!scroll) return
    const { scrollHeight, scrollWidth, clientHeight, clientWidth } = wrapper
    // Without a position and without a ratio this is NaN, which leaves the axis where it is
    // further down.
    const keptTop = scroll.top ?? finite(scroll.topRatio, Number.NaN) * (scrollHeight - clientHeight)
    const pageTop = scroll.pageTop === undefined ? undefined : scrollTopOf(wrapper, getPageElement(state.page))
    // Counts from the top of the page, as pages above may have changed. Kept at 1500 with the page
    // at 1000 and scale 1, now at scale 2 with the page at 2100: 2100 + 500 * 2 / 1 = 3100.
    // Without a kept page top the plain position is used.
    const top = pageTop === undefined ? keptTop : pageTop + ((keptTop - scroll.pageTop!) * state.scale) / scale
    const left = scroll.left ?? finite(scroll.leftRatio, Number.NaN) * (scrollWidth - clientWidth)
    place.release()
    if (Number.isFinite(top)) wrapper.scrollTop = top
    if (Number.isFinite(left)) wrapper.scrollLeft = left
    getViewer()?.update()
    place.holdHere(state.page)
  }

  const applyPdfState = async (wanted: ViewState, options: ApplyViewStateOptions = {}): Promise<ViewState> => {
    const { source = 'api', action = 'restore', notify } = options
    scaling.dropFits(source)
    if (state.status !== 'ready' || !getViewer()) {
      // Nothing is moved yet, and the caller gets the present state back, not the wanted one.
      pendingState = wanted
      return getState()
    }
    const silent = { action, source, notify: false }
    const current = ++applies
    applying = true
    try {
      watch.quiet()
      const { visible, mode } = wanted.navigation ?? {}
      if (typeof visible === 'boolean' && hasNavigation) state.navigationVisible = visible
      if (mode === 'pages' || mode === 'outline') state.navigationMode = mode
      // The order matters: turning and scaling change where pages lie, so page and scroll position
      // come after them. The turn isn't awaited, but it changes the layout before its first wait,
      // so the steps below already see it.
      const rotation = normalizePdfRotation(finite(wanted.rotation, state.rotation))
      if (rotation !== state.rotation) void rotatePdfPages(rotation, silent)
      const scale = scaleToRestore(wanted, scaling.getZoomState())
      // A fit is taken up only if both scales agree, which they also do when both are missing.
      // Otherwise the plain scale counts.
      const fit = wanted.scale === wanted.zoom?.scale ? normalizeFitSettings(wanted.fit) : undefined
      // The view may have another size by now.
      if (fit) void scaling.fitPdfPages({ ...fit, source })
      else if (scale !== undefined) scaling.restoreScale(scale, silent)
      const page = Math.min(Math.max(Math.round(finite(wanted.page, state.page)), 1), state.pageCount)
      if (page !== state.page) goToPdfPage(page, silent)
      // Where no usable scale was kept, the present one stands in, and the distance on the page is
      // applied unchanged.
      applyScroll(wanted.scroll, Number(wanted.scale) || state.scale)
      onChange()
      await waitForFrame(view)
      // A newer restore has begun during the frame, so this one leaves further fields and the
      // report to it.
      if (current !== applies) return getState()
      if (wanted.extra) await settings.applyExtra(wanted.extra, source)
      if (current === applies) report({ action, source, notify })
      return getState()
    } finally {
      watch.quiet()
      // An older call that ends late must not clear the mark while a newer one is still at work.
      if (current === applies) applying = false
    }
  }

  return {
    scaling,
    viewStateProvider: {
      getState,
      applyState: applyPdfState,
      fit: scaling.fitPdfPages,
      subscribe: changes.subscribe,
    },
    report,
    goToPdfPage,
    rotatePdfPages,
    /** Runs something that scrolls to a place in the document, without moving sideways. */
    async keepSideways(move: () => Promise<void>) {
      const left = wrapper.scrollLeft
      place.release()
      await move()
      place.holdSideways(left)
    },
    /** The same for a move that may turn out to be none. Sideways it only goes to what lies beside the view. */
    watchSideways(move: () => void, findShown?: () => Element | null) {
      const { scrollLeft, scrollTop } = wrapper
      move()
      // Where nothing moved, a place that is being held stays held.
      if (wrapper.scrollLeft === scrollLeft && wrapper.scrollTop === scrollTop) return
      place.release()
      place.holdSideways(scrollLeft, findShown)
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
      // A first fit is tried only when the state to begin with brings no scale above 0 of its own.
      const isScaled = first && Number(scaleToRestore(first, scaling.getZoomState())) > 0
      const wasFitted = !isScaled && (await scaling.fitAtFirst())
      // This moves nothing unless the status is ready, so begin has to be called after that.
      if (first) await applyPdfState(first, { action: 'restore', source: 'initial' })
      else if (!wasFitted) report({ action: 'init', source: 'viewer' })
      pendingState = undefined
    },
    /** The kit shows another page. */
    onPageChanging: followPage,
    release() {
      // The observer goes first, so that it can't request another frame after the last one is
      // cancelled.
      resizeObserver.disconnect()
      wrapper.removeEventListener('scroll', onScroll)
      view.cancelAnimationFrame(refitFrame)
      place.release()
      watch.release()
      changes.clear()
      scaling.release()
    },
  }
}

export type PdfLayout = ReturnType<typeof createPdfLayout>
