// How large the pages show: as wide as the view, until someone zooms them.

import {
  computeFitScale,
  createNotifier,
  type FitRequest,
  type FitResult,
  type ZoomProvider,
  type ZoomState,
} from '../../viewer'

const usualLeast = 0.25
const maxScale = 3
const step = 0.15

interface PageZoomSettings {
  /** Of every page, at 100 %. */
  size: { width: number; height: number }
  pages: HTMLElement[]
  /** The room that the view has for pages, without what it leaves free around them; 0 where it can't be measured. */
  room(): { width: number; height: number }
  onChange(): void
}

/** The smallest of the lengths that are known. */
const shortest = (...lengths: number[]) => {
  const known = lengths.filter(length => length > 0)
  return known.length ? Math.min(...known) : 1
}

export const createPageZoom = ({ size, pages, room, onChange }: PageZoomSettings) => {
  const changes = createNotifier()
  let scale = 1
  let follows = true

  /** Pages never grow beyond their own size by themselves. */
  const fittingScale = () => Math.min(1, (room().width || size.width) / size.width)
  /** Slides that are wider than four screens may get smaller than usual, so that they fit. */
  const minScale = () => Math.min(usualLeast, fittingScale())

  const apply = (next: number) => {
    scale = Math.min(maxScale, Math.max(minScale(), next))
    const [width, height] = [size.width, size.height].map(side => `${Math.max(1, Math.round(side * scale))}px`)
    for (const { style } of pages) Object.assign(style, { width, height })
    onChange()
    changes.emit()
  }
  apply(fittingScale())

  const getState = (): ZoomState => ({
    scale,
    label: `${Math.round(scale * 100)}%`,
    canZoomIn: scale < maxScale,
    canZoomOut: scale > minScale(),
    canReset: Math.abs(scale - 1) > 0.001,
    minScale: minScale(),
    maxScale,
    followsWidth: follows,
  })
  const setZoom = (next: number) => {
    follows = Math.abs(next - fittingScale()) < 0.001
    apply(next)
    return getState()
  }
  const fit = ({ mode, resize, source, ...request }: FitRequest): FitResult => {
    const answer = { mode, resize, source, provider: 'zoom' } as const
    const { width, height } = room()
    const fitting = computeFitScale({
      mode,
      // The view asks for all of its room, and its document may be as high as all pages together.
      viewportWidth: shortest(request.viewportWidth, width),
      viewportHeight: shortest(request.viewportHeight, height),
      contentWidth: size.width,
      contentHeight: size.height,
      minScale: request.minScale ?? minScale(),
      maxScale: request.maxScale ?? maxScale,
    })
    if (!fitting) return { ...answer, applied: false, reason: 'unmeasurable' }
    return { ...answer, applied: true, scale: setZoom(fitting).scale }
  }
  const provider: ZoomProvider = {
    getState,
    subscribe: changes.subscribe,
    setZoom,
    zoomIn: () => setZoom(scale + step),
    zoomOut: () => setZoom(scale - step),
    resetZoom: () => setZoom(1),
    fit,
  }
  return {
    provider,
    /** To be called when the view has another size. */
    followRoom() {
      const fitting = fittingScale()
      if (follows && fitting !== scale) apply(fitting)
    },
    get scale() {
      return scale
    },
  }
}
