import type { ZoomProvider, ZoomState } from '../../viewer'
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
    }
  }
  const setPercent = (percent: number) => {
    viewer.setZoom(percent)
    return getState()
  }
  return {
    getState,
    subscribe,
    setZoom: scale => setPercent(scale * 100),
    zoomIn: () => setPercent(viewer.zoomPercent + step),
    zoomOut: () => setPercent(viewer.zoomPercent - step),
    resetZoom: () => setPercent(100),
  }
}
