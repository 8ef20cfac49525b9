/*
 * Measures the content at the present scale, divides by that scale to get its size at 1, lets
 * computeFitScale choose a new scale and sets it. A fit that can't be done is answered with a
 * reason.
 */
import type { FitRequest, FitResult, ZoomProvider } from '../contract'
import { waitForFrame } from '../surface/paint'
import { computeFitScale } from './zoom'

/** Fits a document that can only be zoomed, by the size that it takes at its present scale. */
export const fitByZoom = async (
  { mode, resize, source, ...request }: FitRequest,
  zoom: ZoomProvider | undefined,
  host: Element,
  scroller: Element,
): Promise<Partial<FitResult>> => {
  const answer = { mode, resize, source, provider: 'view-state' } as const
  if (!zoom?.setZoom) return { ...answer, applied: false, reason: 'zoom-provider-unavailable' }
  const state = zoom.getState()
  // A missing, zero or unreadable scale counts as 1, so the divisions below have a usable divisor.
  // Content 1200 wide at 1.5 is 800 at 1, so a view 400 wide gets 0.5 in width mode.
  const current = Number(state.scale) > 0 ? state.scale! : 1
  const box = scroller.getBoundingClientRect()
  const scale = computeFitScale({
    mode,
    viewportWidth: request.viewportWidth || scroller.clientWidth || host.clientWidth,
    viewportHeight: request.viewportHeight || scroller.clientHeight || host.clientHeight,
    contentWidth: Math.max(scroller.scrollWidth, host.scrollWidth, box.width) / current,
    contentHeight: Math.max(scroller.scrollHeight, host.scrollHeight, box.height) / current,
    minScale: request.minScale ?? state.minScale,
    maxScale: request.maxScale ?? state.maxScale,
  })
  // This reason is on the fit controller's list for retries, the one above isn't.
  if (!scale) return { ...answer, applied: false, reason: 'unmeasurable' }
  await zoom.setZoom(scale)
  await waitForFrame()
  return { ...answer, applied: true, scale }
}
