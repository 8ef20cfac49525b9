import { holdMiddle } from './held-point'
import { waitForFrame } from './paint'

const restTime = 150

/** How many frames a view may take to scale its pages to a new width. */
const settlingFrames = 3

/**
 * Keeps what the reader sees in sight when the view gets another width, as when a phone is turned: its pages are then
 * scaled anew, and the same position is another place. Tells before it scrolls.
 */
export const keepPlaceOnResize = (host: HTMLElement, getScroller: () => Element, beforeScroll: () => void) => {
  let width = host.clientWidth
  let timer: ReturnType<typeof setTimeout> | undefined
  let keepMiddle: (() => void) | undefined

  const settle = async () => {
    for (let frame = 0; frame < settlingFrames; frame++) {
      await waitForFrame()
      beforeScroll()
      keepMiddle?.()
    }
  }
  const observer = new ResizeObserver(() => {
    if (host.clientWidth === width) return
    width = host.clientWidth
    clearTimeout(timer)
    void settle()
  })
  observer.observe(host)

  return {
    /** The reader's place changed; it is remembered once it rests. */
    moved() {
      clearTimeout(timer)
      timer = setTimeout(() => {
        const scroller = getScroller()
        // The beginning stays the beginning.
        keepMiddle = scroller.scrollTop > 0 ? holdMiddle(host, scroller) : undefined
      }, restTime)
    },
    stop() {
      clearTimeout(timer)
      observer.disconnect()
      keepMiddle = undefined
    },
  }
}
