import { scrollTopOf } from './scroll-to-top'
import { repeatFor } from './steady'

const holdTime = 180
const sidewaysHoldTime = 120

/** A place on a page, in pixels at scale 1, so that it stays the same when the page gets its real size or is zoomed. */
interface PageAnchor {
  page: number
  /** From the page's top to that of the visible area; below 0 above the page. */
  down: number
  /** From the page's left to the middle of the visible area. */
  across: number
}

interface HeldPlaceSettings {
  wrapper: HTMLElement
  getPageElement(page: number): HTMLElement | undefined
  getScale(): number
  /** False while pages may still get their real sizes; a place is held at least that long. */
  hasAllSizes(): boolean
  /** Before the view scrolls. */
  onMove(): void
  /** The page may be told from the scroll position again. */
  onRelease(): void
}

/** Keeps the reader at the same spot of a page while pages change their size around it. */
export const createHeldPlace = (settings: HeldPlaceSettings) => {
  const { wrapper, getPageElement, getScale, onMove, onRelease } = settings
  const view = wrapper.ownerDocument.defaultView!
  let held: { getAnchor(): PageAnchor; stop(): void } | undefined
  let stopSideways: (() => void) | undefined

  /** Where the drawn part of a page begins in the scrolled area. */
  const originOf = (page: number) => {
    const element = getPageElement(page)
    const top = scrollTopOf(wrapper, element)
    if (!element || top === undefined) return undefined
    return { element, top: top + element.clientTop, left: element.offsetLeft + element.clientLeft }
  }
  /** The gap above the first page is the same at every scale. */
  const verticalScale = (page: number, down: number) => (page === 1 && down < 0 ? 1 : getScale())
  const take = (page: number): PageAnchor | undefined => {
    const origin = originOf(page)
    if (!origin) return undefined
    const middle = wrapper.scrollLeft + wrapper.clientWidth / 2
    const scale = getScale()
    const down = wrapper.scrollTop - origin.top
    return { page, down: down / verticalScale(page, down), across: (middle - origin.left) / scale }
  }
  /** A place that is being held stays the one to keep: changes that follow one another don't add up their errors. */
  const currentAnchor = (page: number) => (held && !wasMoved() ? held.getAnchor() : take(page))
  /** Positions are whole screen pixels: what was read and computed back would creep away. */
  const scrollUnlessNear = (axis: 'scrollTop' | 'scrollLeft', position: number) => {
    if (Math.abs(wrapper[axis] - position) >= 1) wrapper[axis] = position
  }
  const moveTo = ({ page, down, across }: PageAnchor) => {
    const origin = originOf(page)
    if (!origin) return
    onMove()
    scrollUnlessNear('scrollTop', origin.top + down * verticalScale(page, down))
    scrollUnlessNear('scrollLeft', origin.left + across * getScale() - wrapper.clientWidth / 2)
  }
  let seen = { top: 0, left: 0 }
  /** Whether anybody else scrolled. The wrapper itself does only where it became too short for its position. */
  const wasMoved = () => {
    const { scrollTop, scrollLeft, scrollHeight, scrollWidth, clientHeight, clientWidth } = wrapper
    const isMoved = (now: number, before: number, range: number) => now !== before && now < range - 1
    return (
      isMoved(scrollTop, seen.top, scrollHeight - clientHeight) ||
      isMoved(scrollLeft, seen.left, scrollWidth - clientWidth)
    )
  }
  const hold = (first: PageAnchor | undefined) => {
    held?.stop()
    held = undefined
    wrapper.style.removeProperty('overflow-anchor')
    if (!first) return
    let anchor = first
    const step = () => {
      // Whoever else scrolled knows better: a gesture for instance keeps what is under the fingers.
      if (held && wasMoved()) anchor = take(anchor.page) ?? anchor
      moveTo(anchor)
      seen = { top: wrapper.scrollTop, left: wrapper.scrollLeft }
    }
    const end = () => {
      if (!settings.hasAllSizes()) return hold(anchor)
      hold(undefined)
      onRelease()
    }
    wrapper.style.setProperty('overflow-anchor', 'none')
    const stop = repeatFor(view, holdTime, step, end)
    held = { getAnchor: () => anchor, stop }
  }

  /** What the reader last had in the middle, and where another width of the view has moved it since. */
  let middle: PageAnchor | undefined
  let movedLeft: number | undefined

  return {
    get isHeld() {
      return held !== undefined
    },
    /** Changes the layout, and holds the place that the reader had on a page before. */
    keep(page: number, change: () => void) {
      const anchor = currentAnchor(page)
      change()
      hold(anchor)
    },
    /** The same when pages are turned: what is kept is how far down the reader was. */
    keepTurned(page: number, change: () => void) {
      const anchor = currentAnchor(page)
      const height = getPageElement(page)?.clientHeight
      change()
      const turned = getPageElement(page)
      if (!anchor || !height || !turned) return
      const down = (anchor.down * turned.clientHeight) / height
      hold({ page, down, across: turned.clientWidth / getScale() / 2 })
    },
    /** Holds the place on a page where the reader is now. */
    holdHere: (page: number) => hold(take(page)),
    /** The view scrolled, maybe sideways. */
    followMiddle(page: number) {
      if (wrapper.scrollLeft === movedLeft) return
      movedLeft = undefined
      middle = take(page)
    },
    /** Keeps the middle of the view there when its width changes, as when a phone is turned. */
    keepMiddle() {
      const origin = middle && originOf(middle.page)
      if (!middle || !origin) return
      onMove()
      wrapper.scrollLeft = origin.left + middle.across * getScale() - wrapper.clientWidth / 2
      movedLeft = wrapper.scrollLeft
    },
    /** Lets the view scroll up or down without moving sideways, unless what it is to show lies beside it. */
    holdSideways(left: number, findShown?: () => Element | null) {
      stopSideways?.()
      stopSideways = repeatFor(view, sidewaysHoldTime, () => {
        wrapper.scrollLeft = left
        const shown = findShown?.()?.getBoundingClientRect()
        const frame = wrapper.getBoundingClientRect()
        if (!shown || (shown.left >= frame.left && shown.right <= frame.right)) return
        wrapper.scrollLeft += (shown.left + shown.right - frame.left - frame.right) / 2
      })
    },
    release() {
      hold(undefined)
      stopSideways?.()
    },
  }
}
