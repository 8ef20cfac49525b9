// The watermark over the live view: one layer that covers all that the viewer scrolls.

import type { ViewerOptions } from '../contract'
import { watermarkOverlayStyle } from './watermark'
import { carryWatermarkImage } from './watermark-image'

type Watermark = ViewerOptions['watermark']

export const createWatermarkOverlay = (container: HTMLElement) => {
  const view = container.ownerDocument.defaultView!
  let layer: HTMLElement | undefined
  // True only while the container's inline position is ours, so that removal clears no one else's.
  let setsPosition = false
  let frame = 0
  let current: Watermark

  const size = () => {
    if (layer?.parentNode !== container) return
    // The layer must not add to what it measures.
    layer.style.display = 'none'
    // Whichever is larger, so that a short document is still covered to the view's edge.
    const width = Math.max(container.scrollWidth, container.clientWidth)
    const height = Math.max(container.scrollHeight, container.clientHeight)
    Object.assign(layer.style, { display: '', width: `${width}px`, height: `${height}px` })
  }
  const schedule = () => {
    view.cancelAnimationFrame(frame)
    frame = view.requestAnimationFrame(size)
  }
  const sizes = new ResizeObserver(schedule)
  const changes = new MutationObserver(records => {
    // Sizing writes the layer's own style inside the observed tree; counting those records would
    // schedule a new sizing in every frame.
    if (records.some(({ target }) => !layer?.contains(target))) schedule()
  })

  const stop = () => {
    view.cancelAnimationFrame(frame)
    sizes.disconnect()
    changes.disconnect()
  }

  const removeLayer = () => {
    stop()
    layer?.remove()
    layer = undefined
    if (setsPosition) container.style.position = ''
    setsPosition = false
  }

  const draw = (style: string) => {
    if (!style) return removeLayer()
    if (!layer) {
      layer = container.ownerDocument.createElement('div')
      layer.className = 'viewer-watermark'
      layer.setAttribute('aria-hidden', 'true')
    }
    layer.style.cssText = style
    // The layer is placed absolutely, so a static container would leave it to be laid out against
    // some ancestor.
    if (!container.style.position && view.getComputedStyle(container).position === 'static') {
      container.style.position = 'relative'
      setsPosition = true
    }
    if (layer.parentNode !== container) container.append(layer)
    // Setting cssText above dropped the measured width and height, so each draw observes afresh
    // and sizes again.
    stop()
    sizes.observe(container)
    changes.observe(container, { attributes: true, childList: true, subtree: true })
    schedule()
  }

  return {
    /** Shows a watermark in place of the one before; an empty one removes it. */
    applyWatermarkOverlay(watermark: Watermark) {
      current = watermark
      draw(watermarkOverlayStyle(watermark))
      // The watermark is drawn at once, and again when its picture has been loaded. The same
      // object comes back when there was nothing to carry or loading failed, and an answer for a
      // watermark replaced meanwhile is dropped.
      void carryWatermarkImage(watermark, container.ownerDocument).then(carried => {
        if (current === watermark && carried !== watermark) draw(watermarkOverlayStyle(carried))
      })
    },
    removeWatermarkOverlay() {
      current = undefined
      removeLayer()
    },
  }
}

export type WatermarkOverlay = ReturnType<typeof createWatermarkOverlay>
