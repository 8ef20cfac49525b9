import type { FitRequest, FitResult, ZoomProvider, ZoomState } from '../contract'
import { createNotifier } from '../events'
import { computeFitScale } from '../zoom/zoom'

const largest = 5
const step = 0.15
/** Left free around a picture that is fitted into its view. */
const margin = 48

/**
 * Sizes a picture: fitted into its view but never enlarged, times what the reader chose. So the reader's zoom stays what
 * it is to the fit when the view is resized.
 */
export const createImageZoom = (viewer: HTMLElement, picture: HTMLImageElement) => {
  const notifier = createNotifier()
  let base = 1
  let factor = 1
  let scale = 1
  let measuredHeight = 0

  const smallest = () => Math.min(0.1, base)
  const clamp = (wanted: number) => Math.min(Math.max(Math.round(wanted * 1000) / 1000, smallest()), largest)
  const getState = (): ZoomState => ({
    scale,
    label: `${Math.round(scale * 100)}%`,
    canZoomIn: scale < largest,
    canZoomOut: scale > smallest(),
    canReset: Math.abs(factor - 1) > 0.001,
    minScale: smallest(),
    maxScale: largest,
    followsWidth: factor === 1,
  })

  const applySize = () => {
    const { naturalWidth, naturalHeight, style } = picture
    const isKnown = naturalWidth > 0 && naturalHeight > 0
    const height = viewer.clientHeight || measuredHeight
    // A view that isn't shown, as in a closed dialog, has no size to fit into.
    if (isKnown && viewer.clientWidth) {
      base = Math.min(
        1,
        Math.max(viewer.clientWidth - margin, 1) / naturalWidth,
        Math.max(height - margin, 1) / naturalHeight,
      )
    }
    scale = clamp(base * factor)
    const pixels = (length: number) => `${Math.max(1, Math.round(length))}px`
    style.width = isKnown ? pixels(naturalWidth * scale) : 'auto'
    if (isKnown) style.height = pixels(naturalHeight * scale)
    else style.height = measuredHeight > 0 ? pixels(measuredHeight * factor) : `${factor * 100}%`
  }
  const setFactor = (next: number) => {
    factor = next
    applySize()
    notifier.emit()
    return getState()
  }
  const setZoom = (wanted: number) => {
    applySize() // The view may have another size by now.
    return setFactor(clamp(wanted) / Math.max(base, 0.001))
  }

  const fit = (request: FitRequest): Partial<FitResult> => {
    const { mode, resize, source, viewportWidth, viewportHeight, minScale, maxScale } = request
    const { naturalWidth: contentWidth, naturalHeight: contentHeight } = picture
    const answer = { mode, resize, source, provider: 'zoom' } as const
    if (!contentWidth || !contentHeight) return { ...answer, applied: false, reason: 'image-not-ready' }
    const wanted = computeFitScale({
      mode: mode === 'auto' ? 'scale-down' : mode,
      viewportWidth: Math.max(1, viewportWidth || viewer.clientWidth),
      viewportHeight: Math.max(1, viewportHeight || viewer.clientHeight || measuredHeight),
      contentWidth,
      contentHeight,
      minScale: minScale ?? smallest(),
      maxScale: maxScale ?? largest,
    })
    if (!wanted) return { ...answer, applied: false, reason: 'unmeasurable' }
    return { ...answer, applied: true, scale: setZoom(wanted).scale }
  }

  const provider: ZoomProvider = {
    getState,
    subscribe: notifier.subscribe,
    setZoom,
    zoomIn: () => setZoom(scale + step),
    zoomOut: () => setZoom(scale - step),
    resetZoom: () => setFactor(1),
    fit,
  }
  return {
    provider,
    /** Fits the picture to the present size of its view. */
    measure() {
      measuredHeight = viewer.clientHeight
      applySize()
      notifier.emit()
    },
  }
}
