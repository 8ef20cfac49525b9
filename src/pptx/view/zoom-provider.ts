/*
 * Translates between a presentation viewer, which counts zoom in percent, and the zoom interface
 * around it, which counts in scales where 1 is the slides' own size. It keeps no zoom of its own:
 * the state is read from the viewer whenever it is asked for. Changes pass through one setter that
 * hands over a percent and reads the state again, and fitting ends in that same setter.
 */
import { computeFitScale, type FitRequest, type FitResult, type ZoomProvider, type ZoomState } from '../../viewer'
import type { PptxViewer } from './pptx-viewer'

const step = 15

/** Offers a presentation's zoom in percent of the slides' own size. */
export const createZoomProvider = (viewer: PptxViewer, subscribe: ZoomProvider['subscribe']): ZoomProvider => {
  const getState = (): ZoomState => {
    const percent = viewer.zoomPercent
    const [least, most] = viewer.zoomLimits
    return {
      scale: percent / 100,
      label: `${percent}%`,
      canZoomIn: percent < most,
      canZoomOut: percent > least,
      canReset: percent !== 100,
      minScale: least / 100,
      maxScale: most / 100,
      followsWidth: viewer.followsWidth,
    }
  }
  const setPercent = (percent: number) => {
    viewer.setZoom(percent)
    return getState()
  }
  const fit = ({ mode, resize, source, viewportWidth, viewportHeight, ...limits }: FitRequest): FitResult => {
    const answer = { mode, resize, source, provider: 'zoom' } as const
    const { target, size, slides } = viewer
    const { minScale, maxScale } = getState()
    // `auto` is fitted like `width`, though the answer still names the mode asked for. Limits in
    // the request win over the viewer's own.
    const scale = computeFitScale({
      mode: mode === 'auto' ? 'width' : mode,
      // Slides leave some room at their sides, and what is around them grows as high as they are.
      viewportWidth: Math.min(viewportWidth, target.clientWidth),
      viewportHeight: Math.min(viewportHeight, slides.scroller?.clientHeight || viewportHeight),
      contentWidth: size.width,
      contentHeight: size.height,
      minScale: limits.minScale ?? minScale,
      maxScale: limits.maxScale ?? maxScale,
    })
    // A scale of 0 counts as unmeasurable too, and the zoom stays as it was.
    if (!scale) return { ...answer, applied: false, reason: 'unmeasurable' }
    // A scale of 0.5 is set as 50 percent. What is reported is read back from the viewer, so it
    // can differ from the computed scale.
    return { ...answer, applied: true, scale: setPercent(scale * 100).scale }
  }
  return {
    getState,
    subscribe,
    fit,
    setZoom: scale => setPercent(scale * 100),
    zoomIn: () => setPercent(viewer.zoomPercent + step),
    zoomOut: () => setPercent(viewer.zoomPercent - step),
    resetZoom: () => setPercent(100),
  }
}
