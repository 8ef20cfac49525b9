/*
 * Lets elements offer zoom through one shared registry, and does the sums that go with it.
 * `normalizeZoomState` fills the gaps in what a provider reports, so callers needn't check for
 * them, and `computeFitScale` works out a scale from sizes alone, without touching the page.
 */
import type { FitMode, OperationName, ZoomProvider, ZoomState } from '../contract'
import { createProviderRegistry } from '../providers'

export type ZoomOperation = Extract<OperationName, 'zoom-in' | 'zoom-out' | 'zoom-reset'>

/**
 * The annotation lets bundlers drop the registry where nothing uses it.
 */
export const zoomProviders = /* @__PURE__ */ createProviderRegistry<ZoomProvider>(
  'data-viewer-zoom-provider',
  '__korvelViewerZoomProvider',
)

/** Offers zoom for a document. An element that names itself in `data-viewer-zoom-provider` keeps that name. */
export const registerZoomProvider = (element: Element, provider: ZoomProvider) =>
  zoomProviders.register(element, provider)
export const unregisterZoomProvider = (element: Element | null | undefined) => zoomProviders.unregister(element)
export const findZoomProvider = (root: Element | null | undefined) => zoomProviders.find(root)

/** A whole zoom state of whatever a provider reports. */
export const normalizeZoomState = (state: Partial<ZoomState> | null | undefined | void): ZoomState => {
  const { label, canZoomIn = false, canZoomOut = false, canReset = false, minScale, maxScale } = state || {}
  // A missing, infinite or zero scale becomes 1. Without a label of its own, 1.256 reads as 126%.
  const scale = Number.isFinite(state?.scale) && state!.scale ? state!.scale! : 1
  return {
    scale,
    label: label || `${Math.round(scale * 100)}%`,
    canZoomIn,
    canZoomOut,
    canReset,
    ...(minScale !== undefined && { minScale }),
    ...(maxScale !== undefined && { maxScale }),
  }
}

interface FitSizes {
  mode?: FitMode | string
  viewportWidth: number
  viewportHeight: number
  contentWidth: number
  contentHeight: number
  minScale?: number
  maxScale?: number
}

/** The scale at which content fits a viewport; undefined while either has no size. */
export const computeFitScale = (sizes: FitSizes) => {
  const { mode, viewportWidth, viewportHeight, contentWidth, contentHeight, minScale, maxScale } = sizes
  // Put as a negation so that NaN is turned away too.
  if (!(viewportWidth > 0 && viewportHeight > 0 && contentWidth > 0 && contentHeight > 0)) return undefined
  const x = viewportWidth / contentWidth
  const y = viewportHeight / contentHeight
  const byMode: Record<string, number> = {
    cover: Math.max(x, y),
    width: x,
    height: y,
    actual: 1,
    'scale-down': Math.min(1, x, y),
  }
  // An unknown or missing mode shows the whole content: 1000 × 1200 in 800 × 600 gives 0.8 and
  // 0.5, so 0.5, where `cover` takes 0.8.
  let scale = byMode[mode ?? ''] ?? Math.min(x, y)
  if (!Number.isFinite(scale) || scale <= 0) return undefined
  if (Number.isFinite(minScale)) scale = Math.max(scale, minScale!)
  // Applied last, so the upper limit wins if the two contradict each other.
  if (Number.isFinite(maxScale)) scale = Math.min(scale, maxScale!)
  return scale
}
