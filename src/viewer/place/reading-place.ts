// Where the reader is, told by the document's elements. A scroll position means another place as soon as pages are scaled
// anew, laid out when they come near, or still arriving.

import type { ReadingPlace } from '../contract'
import { middleOf } from '../zoom/held-point'

/**
 * Style sheets, whose number may be another when a document is drawn again, and what is as large as all the parts: the lines
 * around a page and the columns of a table.
 */
const holdsNoPart = (element: Element) =>
  ['style', 'colgroup'].includes(element.localName) ||
  (!element.childElementCount && getComputedStyle(element).position === 'absolute')

/** How many such elements stand before a document's parts. */
const countPartless = ({ children }: Element) => {
  let count = 0
  while (children[count] && holdsNoPart(children[count])) count++
  return count
}

/**
 * What stands in the middle of the view, down to a part that fits into it. Asked in every frame of scrolling, it looks
 * around the place before and measures no more.
 */
export const readPlace = (host: Element, scroller: Element, before?: ReadingPlace): ReadingPlace => {
  const { y } = middleOf(scroller)
  const path: ReadingPlace['path'] = []
  let element = host
  let size = Number.POSITIVE_INFINITY
  while (element.childElementCount && size > scroller.clientHeight) {
    const { children } = element
    const boxOf = (index: number) => children[index].getBoundingClientRect()
    const first = Math.min(countPartless(element), children.length - 1)
    let index = Math.min(first + (before?.path[path.length]?.[0] ?? 0), children.length - 1)
    while (index > first && boxOf(index).top > y) index--
    while (index < children.length - 1 && boxOf(index).bottom < y) index++
    const { top, height } = boxOf(index)
    path.push([index - first, (y - top) / (height || 1)])
    element = children[index]
    size = height
  }
  const { scrollTop, scrollLeft, scrollWidth, clientWidth } = scroller
  return { top: scrollTop, path, across: (scrollLeft + clientWidth / 2) / scrollWidth }
}

/** Whether nothing follows an element in the document, so that it may still be growing. */
const isLast = (element: Element, host: Element) => {
  for (let around = element; around !== host; around = around.parentElement!)
    if (around.nextElementSibling) return false
  return true
}

/** How far the place is from the middle of the view; undefined while its part of the document is still to come. */
export const distanceTo = ({ top: position, path }: ReadingPlace, host: Element, scroller: Element) => {
  if (!path.length) {
    const isThere = position <= scroller.scrollHeight - scroller.clientHeight
    return isThere ? position - scroller.scrollTop : undefined
  }
  let element = host
  let above = 0
  let room = { top: Number.NEGATIVE_INFINITY, bottom: Number.POSITIVE_INFINITY }
  for (const [index, share] of path) {
    // A page that was far until now takes up less room than what it holds says. Seen from its edge, it finds its height.
    const isInside = above >= 0 && above <= 1
    if (isInside && getComputedStyle(element).contentVisibility === 'auto') room = element.getBoundingClientRect()
    const child = element.children[countPartless(element) + index]
    if (!child && isLast(element, host)) return undefined
    // The document goes on behind it, so it is only drawn otherwise than before, and stands where it stood.
    if (!child) break
    element = child
    above = share
  }
  const { top, height } = element.getBoundingClientRect()
  return Math.min(Math.max(top + above * height, room.top), room.bottom) - middleOf(scroller).y
}

const moveSideways = ({ across }: ReadingPlace, scroller: Element) => {
  if (across === undefined) return
  const distance = across * scroller.scrollWidth - scroller.clientWidth / 2 - scroller.scrollLeft
  if (Math.abs(distance) >= 1) scroller.scrollLeft += distance
}

const checkEvery = 50
/** Checks in place, or without any news of the document, after which the place counts as reached, or as lost. */
const enoughInPlace = 10
const enoughInVain = 100

interface ReturnSettings {
  host: Element
  getScroller(): Element
  beforeScroll(): void
  /** Told whether the reader went elsewhere. */
  onEnd(isElsewhere: boolean): void
}

const readerInputs = ['pointerdown', 'touchmove', 'wheel', 'keydown']

/**
 * Scrolls to a place and keeps the reader there until the document has settled; waits for it where pages are still
 * arriving. Whoever scrolls elsewhere ends it, and so does the answer.
 */
export const returnToPlace = (place: ReadingPlace, { host, getScroller, beforeScroll, onEnd }: ReturnSettings) => {
  let scroller: HTMLElement | undefined
  let restoreStyle = () => {}
  let timer: ReturnType<typeof setTimeout> | undefined
  let scrollTop = 0
  let height = 0
  let inPlace = 0
  let inVain = 0
  let hasInput = false

  const onInput = () => {
    hasInput = true
  }
  const { ownerDocument: page } = host
  for (const type of readerInputs) page.addEventListener(type, onInput, { capture: true, passive: true })

  /** A document that grows may come to scroll elsewhere. */
  const follow = (next: HTMLElement) => {
    restoreStyle()
    const { overflowAnchor } = next.style
    // Else the web view scrolls too when something above changes its height, and can't be told from the reader.
    next.style.overflowAnchor = 'none'
    restoreStyle = () => {
      next.style.overflowAnchor = overflowAnchor
    }
    scrollTop = next.scrollTop
    scroller = next
  }
  const end = (isElsewhere: boolean) => {
    clearTimeout(timer)
    for (const type of readerInputs) page.removeEventListener(type, onInput, { capture: true })
    restoreStyle()
    onEnd(isElsewhere)
  }
  const check = () => {
    const current = getScroller() as HTMLElement
    if (current !== scroller) follow(current)
    if (!hasInput) moveSideways(place, current)
    const distance = distanceTo(place, host, current)
    const isThere = distance !== undefined && Math.abs(distance) < 1
    // A document that got too short for where the reader was has moved them itself. It may have grown again since.
    const isPushed =
      scrollTop > current.scrollHeight - current.clientHeight ||
      (current.scrollTop < scrollTop && current.scrollHeight !== height && !hasInput)
    if (!isThere && !isPushed && Math.abs(current.scrollTop - scrollTop) >= 1) return end(true)
    if (distance !== undefined && !isThere) {
      beforeScroll()
      current.scrollTop += distance
    }
    inPlace = isThere ? inPlace + 1 : 0
    inVain = current.scrollHeight === height ? inVain + 1 : 0
    scrollTop = current.scrollTop
    height = current.scrollHeight
    if (inPlace >= enoughInPlace || inVain >= enoughInVain) return end(false)
    timer = setTimeout(check, checkEvery)
  }
  const checkNow = () => {
    clearTimeout(timer)
    check()
  }
  check()
  return {
    stop: () => end(false),
    /** For when something scrolled: the next look around may come a moment late. */
    checkNow,
    /** For when the document has changed and has to settle anew. */
    checkAgain() {
      inPlace = inVain = 0
      checkNow()
    },
  }
}
