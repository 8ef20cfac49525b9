// Scales pages of real size to the width of the view, and lets readers zoom them.

import {
  computeFitScale,
  createNotifier,
  type FitRequest,
  type FitResult,
  injectStyleText,
  registerZoomProvider,
  unregisterZoomProvider,
  type ZoomState,
} from '../../viewer'

const smallest = 0.24
const largest = 3
const step = 0.15
const leastRoom = 120

const clamp = (scale: number) => Math.min(largest, Math.max(smallest, scale))

/** A page and the element around it that takes its scaled size. */
export interface FramedPage {
  frame: HTMLElement
  page: HTMLElement
}

interface ScalerSettings {
  /** What the zoom provider calls itself. */
  name: string
  className: string
  css: string
  /** Room that the pages leave at their sides, both together. */
  sideRoom: number
  /** Frames are at least as wide as the view, so that pages stand in its middle. */
  fillsWidth: boolean
  measure(page: HTMLElement): { width: number; height: number }
}

export const attachPageScaler = (target: HTMLElement, settings: ScalerSettings) => {
  const { name, className, css, sideRoom, fillsWidth, measure } = settings
  const view = target.ownerDocument.defaultView!
  const changes = createNotifier()
  let pages: FramedPage[] = []
  let factor = 1
  /** The first page that has a size; the zoom counts from it. */
  let first: HTMLElement | undefined
  let firstWidth = 0
  let shownScale = 1
  let frame = 0

  const room = () => Math.max(target.clientWidth - sideRoom, leastRoom)
  const fitScale = (pageWidth: number, width = room()) =>
    pageWidth ? Math.min(1, Math.max(smallest, width / pageWidth)) : 1

  /** The size of the paper: a page that grows with its text is no taller sheet. */
  const measurePaper = (page: HTMLElement) => {
    const { width, height } = measure(page)
    return { width, height: Math.min(height, Number.parseFloat(view.getComputedStyle(page).minHeight) || height) }
  }

  const layOut = (changed: Iterable<FramedPage> = pages) => {
    const width = room()
    // All sizes are read before any is written: in between, every page would be laid out anew.
    const sizes = [...changed].map(framed => ({ framed, size: measure(framed.page) }))
    for (const { framed, size } of sizes) {
      if (!size.width || !size.height) continue
      const { frame, page } = framed
      const shown = clamp(fitScale(size.width, width) * factor)
      page.style.transform = `translateX(-50%) scale(${shown})`
      frame.style.width = `${Math.ceil(Math.max(size.width * shown, fillsWidth ? width : leastRoom))}px`
      frame.style.maxWidth = 'none'
      frame.style.height = `${Math.ceil(size.height * shown)}px`
      first ??= page
      if (first === page) [firstWidth, shownScale] = [size.width, shown]
    }
    if (first) changes.emit()
  }

  const schedule = () => {
    view.cancelAnimationFrame(frame)
    frame = view.requestAnimationFrame(() => layOut())
  }

  const getState = (): ZoomState => ({
    scale: shownScale,
    label: `${Math.round(shownScale * 100)}%`,
    canZoomIn: shownScale < largest,
    canZoomOut: shownScale > smallest,
    canReset: factor !== 1,
    minScale: smallest,
    maxScale: largest,
    followsWidth: factor === 1,
  })

  const setFactor = (next: number) => {
    if (!Number.isFinite(next) || next <= 0) return getState()
    factor = next
    view.cancelAnimationFrame(frame)
    layOut()
    return getState()
  }

  // The scale counts from the fitted one of now: after a resize, pages are laid out only in the next frame. A view that
  // isn't shown yet, as in a closed dialog, has no room to fit pages into.
  const fittedScale = () => (target.clientWidth ? fitScale(firstWidth) : 1)
  const setZoom = (scale: number) => setFactor(scale > 0 ? clamp(scale) / fittedScale() : Number.NaN)
  const zoomBy = (difference: number) => setFactor((shownScale + difference) / fittedScale())

  const fit = ({ mode, resize, source, ...request }: FitRequest): FitResult => {
    const answer = { mode, resize, source, provider: 'zoom' } as const
    const content = first && measurePaper(first)
    const isVisible = target.clientWidth > 0 && target.clientHeight > 0
    const scale =
      content && isVisible
        ? computeFitScale({
            mode: mode === 'auto' ? 'width' : mode,
            viewportWidth: Math.min(request.viewportWidth, room()),
            viewportHeight: request.viewportHeight ?? target.clientHeight,
            contentWidth: content.width,
            contentHeight: content.height,
            minScale: request.minScale ?? smallest,
            maxScale: request.maxScale ?? largest,
          })
        : undefined
    if (!scale) return { ...answer, applied: false, reason: 'unmeasurable' }
    return { ...answer, applied: true, scale: setZoom(scale).scale }
  }

  target.classList.add(className)
  const style = injectStyleText(target, css)
  if (style.node) target.prepend(style.node)
  target.dataset.viewerZoomProvider = name
  registerZoomProvider(target, {
    getState,
    subscribe: changes.subscribe,
    setZoom,
    zoomIn: () => zoomBy(step),
    zoomOut: () => zoomBy(-step),
    resetZoom: () => setFactor(1),
    fit,
  })

  const observed = new Map<Element, FramedPage>()
  const observer = new ResizeObserver(entries => {
    // Pages find their height when they come near. Scaled before the next frame, they don't push the reader's line away.
    if (entries.some(entry => entry.target === target)) schedule()
    else layOut(entries.flatMap(entry => observed.get(entry.target) ?? []))
  })
  observer.observe(target)

  return {
    /** Scales these pages from now on. */
    setPages(next: FramedPage[]) {
      const kept = new Set<Element>(next.map(({ page }) => page))
      for (const page of observed.keys()) {
        if (kept.has(page)) continue
        observer.unobserve(page)
        observed.delete(page)
      }
      for (const framed of next) {
        if (!observed.has(framed.page)) observer.observe(framed.page) // Which also lays it out.
        observed.set(framed.page, framed)
      }
      pages = next
      if (first && kept.has(first)) return
      // A kept zoom may be restored right after the document opened, and counts from the fitted one.
      first = undefined
      layOut()
    },
    detach() {
      view.cancelAnimationFrame(frame)
      observer.disconnect()
      changes.clear()
      unregisterZoomProvider(target)
      style.remove()
      target.classList.remove(className)
    },
  }
}
