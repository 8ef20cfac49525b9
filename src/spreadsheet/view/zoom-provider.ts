/*
 * Lets the generic zoom controls drive a sheet viewer. Each command goes through `setZoom`, which
 * hands the scale to the viewer and reads the state back from it, so callers get the scale the
 * viewer holds rather than the one they asked for. Fitting measures the sheet's content against
 * the viewport and applies the result by the same path.
 */
import {
  computeFitScale,
  type createNotifier,
  type FitRequest,
  type FitResult,
  type ZoomProvider,
  type ZoomState,
} from '../../viewer'
import { contentSize } from './grid-config'
import type { SheetViewer } from './sheet-viewer'
import { maxZoom, minZoom } from './zoom-scale'

const zoomStep = 0.1

const getZoomState = (scale: number): ZoomState => ({
  scale,
  label: `${Math.round(scale * 100)}%`,
  canZoomIn: scale < maxZoom,
  canZoomOut: scale > minZoom,
  canReset: scale !== 1,
  minScale: minZoom,
  maxScale: maxZoom,
})

/** Offers the sheet's zoom to the viewer; `notifier` tells of every change. */
export const createZoomProvider = (viewer: SheetViewer, notifier: ReturnType<typeof createNotifier>) => {
  const getState = () => getZoomState(viewer.zoom)
  const setZoom = (scale: number) => {
    viewer.setZoom(scale)
    return getState()
  }
  // Needs `viewer.state`, which `fit` checks first. A viewport side of 0 falls back to the target
  // element's own size. The mode 'auto' fits the width but stops at a scale of 1 unless the
  // request sets `maxScale`, so narrow sheets are not enlarged.
  const fitScale = ({ mode, viewportWidth, viewportHeight, minScale, maxScale }: FitRequest) => {
    const size = contentSize(viewer.state!)
    return computeFitScale({
      mode: mode === 'auto' ? 'width' : mode,
      viewportWidth: viewportWidth || viewer.target.clientWidth,
      viewportHeight: viewportHeight || viewer.target.clientHeight,
      contentWidth: size.width,
      contentHeight: size.height,
      minScale: minScale ?? minZoom,
      maxScale: maxScale ?? (mode === 'auto' ? 1 : maxZoom),
    })
  }
  const fit = (request: FitRequest): Partial<FitResult> => {
    const { mode, resize, source } = request
    const result = { mode, resize, source, provider: 'zoom' as const }
    if (!viewer.state) return { ...result, applied: false, reason: 'pending' }
    const scale = fitScale(request)
    // A scale of 0 or none leaves the zoom untouched.
    return scale
      ? { ...result, applied: true, scale: setZoom(scale).scale }
      : { ...result, applied: false, reason: 'unmeasurable' }
  }
  return {
    getState,
    subscribe: notifier.subscribe,
    setZoom,
    zoomIn: () => setZoom(viewer.zoom + zoomStep),
    zoomOut: () => setZoom(viewer.zoom - zoomStep),
    resetZoom: () => setZoom(1),
    fit,
  } satisfies ZoomProvider
}
