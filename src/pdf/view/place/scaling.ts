// How large the document is shown: zoom by the reader, and scales that follow the space that there is.

import {
  computeFitScale,
  createNotifier,
  type FitRequest,
  type FitResult,
  type FitSettings,
  type ViewState,
  waitForFrame,
  type ZoomProvider,
  type ZoomState,
} from '../../../viewer'
import { cssPixelsPerPoint, type PDFViewer } from '../kit/kit'
import { clampPdfScale, displayedRotation, isSameScale, maxScale, minScale, zoomStep } from './geometry'
import type { PdfChange, PdfState } from './state'

/** What stays free beside a page that fits: the space around it, and its border. */
const gutter = { sides: 28, both: 18 }
const smallestViewport = 96

/** While fingers zoom, pages are stretched; they are drawn anew when the scale has stood for so long. */
const drawingDelay = 150

/** What `fit` is asked for; everything but the mode may be missing. */
type PdfFitRequest = Partial<FitRequest>

interface ScalingSettings {
  wrapper: HTMLElement
  state: PdfState
  /** Undefined until a document is there. */
  getViewer(): PDFViewer | undefined
  getState(): ViewState
  /** Runs a change of the layout without moving the reader. */
  keepPlace(change: () => void): void
  onChange(): void
  report(change: PdfChange): void
}

export const createPdfScaling = (settings: ScalingSettings) => {
  const { wrapper, state, getViewer, getState, keepPlace, onChange, report } = settings
  const view = wrapper.ownerDocument.defaultView!
  const changes = createNotifier()

  /** Until the reader zooms, the document follows the width. */
  let followsWidth = true
  let activeFit: PdfFitRequest | undefined
  let pendingFit: PdfFitRequest | undefined

  const readyViewer = () => (state.status === 'ready' ? getViewer() : undefined)
  const isSized = () => wrapper.clientWidth > 0 && wrapper.clientHeight > 0

  const getZoomState = (): ZoomState => {
    const isReady = readyViewer() !== undefined
    const { scale } = state
    return {
      scale,
      label: `${Math.round(scale * 100)}%`,
      canZoomIn: isReady && scale < maxScale,
      canZoomOut: isReady && scale > minScale,
      canReset: isReady && !isSameScale(scale, 1),
      minScale,
      maxScale,
      followsWidth,
    }
  }

  const setScale = (wanted: number, change: PdfChange) => {
    const viewer = getViewer()
    if (!viewer) return
    const scale = clampPdfScale(wanted)
    // Until a scale was set, the kit chooses one of its own when a link is followed.
    if (isSameScale(scale, state.scale) && viewer.currentScaleValue) viewer.update()
    else {
      keepPlace(() => {
        state.scale = scale
        if (!viewer.currentScaleValue) viewer.currentScale = scale
        else viewer.updateScale({ scaleFactor: scale / viewer.currentScale, drawingDelay })
      })
    }
    changes.emit()
    onChange()
    report(change)
  }

  /** A fit that was asked for ends when the reader takes over, unless it is to hold always. */
  const dropFits = (source: PdfChange['source']) => {
    if ((source !== 'user' && source !== 'api') || activeFit?.resize === 'always') return
    if (pendingFit?.resize === 'initial') return // It is still to come.
    activeFit = pendingFit = undefined
  }
  const zoomTo = (scale: number, change: PdfChange) => {
    dropFits(change.source)
    followsWidth = false
    if (readyViewer()) setScale(scale, change)
    return getZoomState()
  }

  /** What the document goes on to be fitted to until the reader zooms. */
  const getFit = (): Partial<FitSettings> | undefined => {
    const { mode, resize = 'until-interaction', padding, minScale, maxScale } = activeFit ?? { resize: 'initial' }
    return resize === 'until-interaction' ? { mode, resize, padding, minScale, maxScale } : undefined
  }

  /** The size of the current page at scale 1, as turned. */
  const basePdfPageSize = () => {
    const viewer = getViewer()
    const { pdfPage, viewport } = viewer?.getPageView(state.page - 1) ?? viewer?.getPageView(0) ?? {}
    if (pdfPage) {
      const rotation = displayedRotation(pdfPage.rotate, state.rotation)
      return pdfPage.getViewport({ scale: cssPixelsPerPoint, rotation }) as { width: number; height: number }
    }
    const scale = viewer?.currentScale || 1
    return { width: (viewport?.width ?? 0) / scale, height: (viewport?.height ?? 0) / scale }
  }
  const roomFor = (padding = 0) => ({
    width: Math.max(smallestViewport, wrapper.clientWidth - 2 * padding - gutter.sides - gutter.both),
    height: Math.max(smallestViewport, wrapper.clientHeight - 2 * padding - gutter.both),
  })

  const widthScale = () => {
    const { width } = basePdfPageSize()
    return clampPdfScale(width ? roomFor().width / width : 1)
  }
  const fitPdfWidth = (change: Omit<PdfChange, 'action'>) => {
    followsWidth = true
    if (isSized()) setScale(widthScale(), { ...change, action: 'zoom-reset' })
  }

  const fitPdfPages = async (request: PdfFitRequest): Promise<FitResult> => {
    const { mode = 'auto', resize = 'until-interaction', source = 'api', padding = 0 } = request
    const about = { mode, resize, source, provider: 'view-state' } as const
    activeFit = request
    if (!readyViewer() || !isSized()) {
      pendingFit = request
      return { ...about, applied: false, reason: 'pending' }
    }
    const room = roomFor(Math.max(0, padding))
    const page = basePdfPageSize()
    const scale = computeFitScale({
      mode: mode === 'auto' ? 'width' : mode,
      viewportWidth: room.width,
      viewportHeight: room.height,
      contentWidth: page.width,
      contentHeight: page.height,
      minScale: request.minScale ?? minScale,
      maxScale: request.maxScale ?? maxScale,
    })
    if (scale === undefined) return { ...about, applied: false, reason: 'unmeasurable' }
    followsWidth = mode === 'auto' || mode === 'width'
    setScale(scale, { action: 'fit', source, notify: !isSameScale(scale, state.scale) })
    await waitForFrame(view)
    return { ...about, applied: true, scale: state.scale, state: getState() }
  }

  const zoomProvider: ZoomProvider = {
    getState: getZoomState,
    subscribe: changes.subscribe,
    setZoom: scale => zoomTo(scale, { action: 'zoom-change', source: 'api' }),
    zoomIn: () => zoomTo(state.scale + zoomStep, { action: 'zoom-in', source: 'api' }),
    zoomOut: () => zoomTo(state.scale - zoomStep, { action: 'zoom-out', source: 'api' }),
    resetZoom: () => zoomTo(1, { action: 'zoom-reset', source: 'api' }),
    fit: fitPdfPages,
  }

  return {
    zoomProvider,
    getZoomState,
    zoomTo,
    dropFits,
    getFit,
    fitPdfPages,
    /** The scale button: fits to the width from now on, whatever was asked for before. */
    fitWidthForGood(change: Omit<PdfChange, 'action'>) {
      activeFit = pendingFit = undefined
      fitPdfWidth(change)
    },
    /** Brings back a kept scale. */
    restoreScale(scale: number, change: PdfChange) {
      setScale(scale, change)
      // Whoever left a document as wide as the screen wants it so on another screen too.
      followsWidth = isSameScale(clampPdfScale(scale), widthScale())
    },
    /** Fits again after the space or the pages changed, if the document is to fit at all. */
    refit(source: PdfChange['source']) {
      const viewer = readyViewer()
      if (!viewer || !isSized()) return
      if (activeFit?.resize === 'initial') return viewer.update()
      if (activeFit) void fitPdfPages({ ...activeFit, source })
      else if (followsWidth) fitPdfWidth({ source })
      else viewer.update()
    },
    /** The pages have their first layout. Answers whether a fit was waiting for them. */
    async fitAtFirst() {
      const request = pendingFit
      pendingFit = undefined
      if (request) await fitPdfPages(request)
      else fitPdfWidth({ source: 'viewer', notify: false })
      return request !== undefined
    },
    /** The kit changed the scale by itself. */
    follow(kitScale: number) {
      const scale = clampPdfScale(kitScale)
      if (isSameScale(scale, state.scale)) return
      state.scale = scale
      changes.emit()
      onChange()
      report({ action: 'zoom-change', source: 'viewer' })
    },
    release: changes.clear,
  }
}
