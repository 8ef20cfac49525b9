import { scrollTopOf } from './scroll-to-top'
import { repeatFor } from './steady'

const holdTime = 180
const sidewaysHoldTime = 120

interface PageAnchor {
  page: number
  /** Where the top of the visible area lies, as a part of the page's height; below 0 above the page. */
  inPageRatio: number
  /** The same for the middle of the visible area and the page's width. */
  acrossRatio: number
}

interface HeldPlaceSettings {
  wrapper: HTMLElement
  getPageElement(page: number): HTMLElement | undefined
  /** Before the view scrolls. */
  onMove(): void
  /** The page may be told from the scroll position again. */
  onRelease(): void
}

/** Keeps the reader at the same spot of a page while pages change their size around it. */
export const createHeldPlace = ({ wrapper, getPageElement, onMove, onRelease }: HeldPlaceSettings) => {
  const view = wrapper.ownerDocument.defaultView!
  let held: { anchor: PageAnchor; stop(): void } | undefined
  let stopSideways: (() => void) | undefined

  const take = (page: number): PageAnchor | undefined => {
    const element = getPageElement(page)
    const top = scrollTopOf(wrapper, element)
    if (!element || top === undefined) return undefined
    const { scrollLeft, scrollTop, clientWidth } = wrapper
    return {
      page,
      inPageRatio: (scrollTop - top) / element.offsetHeight,
      acrossRatio: (scrollLeft + clientWidth / 2 - element.offsetLeft) / element.offsetWidth,
    }
  }
  const moveTo = ({ page, inPageRatio, acrossRatio }: PageAnchor) => {
    const element = getPageElement(page)
    const top = scrollTopOf(wrapper, element)
    if (!element || top === undefined) return
    onMove()
    wrapper.scrollTop = top + inPageRatio * element.offsetHeight
    wrapper.scrollLeft = element.offsetLeft + acrossRatio * element.offsetWidth - wrapper.clientWidth / 2
  }
  const hold = (anchor: PageAnchor | undefined) => {
    held?.stop()
    held = undefined
    if (!anchor) return
    const stop = repeatFor(
      view,
      holdTime,
      () => moveTo(anchor),
      () => {
        held = undefined
        onRelease()
      },
    )
    held = { anchor, stop }
  }

  return {
    get isHeld() {
      return held !== undefined
    },
    /** Changes the layout, and holds the place that the reader had on a page before. */
    keep(page: number, change: () => void) {
      const anchor = held?.anchor ?? take(page)
      change()
      hold(anchor)
    },
    /** Holds the place on a page where the reader is now. */
    holdHere: (page: number) => hold(take(page)),
    /** Lets the view scroll up or down without moving sideways. */
    holdSideways(left: number) {
      stopSideways?.()
      stopSideways = repeatFor(view, sidewaysHoldTime, () => {
        wrapper.scrollLeft = left
      })
    },
    release() {
      hold(undefined)
      stopSideways?.()
    },
  }
}
