// How many pixels the zoom and the screen call for. Slides are drawn with no more than their own at first, so that they show
// early; those that need more get them once the reader rests.

import { waitForPaint } from '../../viewer'
import type { PptMount } from './page-list'

const patience = 160
const leastScale = 0.75
const mostScale = 1.5

/** Pixels of a picture for each pixel of its slide. */
export const sharpScale = (zoom: number, { devicePixelRatio = 1 }: Window) =>
  Math.min(mostScale, Math.max(leastScale, zoom * Math.min(2, Math.max(1, devicePixelRatio))))

interface SharpeningSettings {
  mount: PptMount
  getZoom(): number
}

export const createSharpening = ({ mount, getZoom }: SharpeningSettings) => {
  const { document: slides, canvases, root } = mount
  const view = root.ownerDocument.defaultView!
  let timer: ReturnType<typeof setTimeout> | undefined
  let latest = 0

  const sharpen = async () => {
    const run = ++latest
    const scale = sharpScale(getZoom(), view)
    const width = Math.ceil(slides.width * scale)
    for (const [index, canvas] of canvases.entries()) {
      if (canvas.dataset.renderState !== 'rendered' || canvas.width === width) continue
      try {
        await slides.renderSlide(index, canvas, { scale, pixelRatio: 1 })
      } catch (error) {
        if (run === latest) console.warn(`PPT slide ${index + 1} render warning:`, error)
      }
      if (run === latest) await waitForPaint(view)
      if (run !== latest) return
    }
  }
  const stop = () => {
    clearTimeout(timer)
    latest++
  }
  return {
    /** To be called when a page was drawn, or all of them were zoomed. */
    schedule() {
      stop()
      timer = setTimeout(sharpen, patience)
    },
    stop,
  }
}
