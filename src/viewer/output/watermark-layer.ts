/*
 * Holds one overlay for the content, made on the first refresh that finds a watermark while shown,
 * and reused after that.
 */
import type { ViewerOptions } from '../contract'
import type { WatermarkOverlay } from './watermark-overlay'

/** The watermark over the live view; its code is loaded when there is one. */
export const createWatermarkLayer = (content: HTMLElement, getOptions: () => ViewerOptions) => {
  let overlay: WatermarkOverlay | undefined
  let isShown = false
  const refresh = async () => {
    if (!isShown || !(overlay || getOptions().watermark)) return
    const { createWatermarkOverlay } = await import('./watermark-overlay')
    overlay ??= createWatermarkOverlay(content)
    // remove() may have run during the import, so the flag is asked again before anything is
    // drawn.
    if (isShown) overlay.applyWatermarkOverlay(getOptions().watermark)
  }
  return {
    show() {
      isShown = true
      return refresh()
    },
    refresh,
    remove() {
      isShown = false
      overlay?.removeWatermarkOverlay()
    },
  }
}
