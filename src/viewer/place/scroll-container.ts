import { elementsAround } from '../surface/composed-tree'

const marked = '[data-viewer-scroll-container], .pdf-wrapper'

/** Whether readers can scroll an element, if there is anything to scroll. */
export const letsReadersScroll = (element: Element) => {
  // What scrolls one way only has "auto" for the other.
  const { overflowY = '' } = element.ownerDocument.defaultView?.getComputedStyle(element) ?? {}
  return ['auto', 'scroll', 'overlay'].includes(overflowY)
}

/** What scrolls an element from around it, whether there is anything to scroll yet or not; undefined for the window. */
export const findScrollerAround = (element: Element): HTMLElement | undefined => {
  const { body, documentElement } = element.ownerDocument
  const around = elementsAround(element).slice(1) as HTMLElement[]
  return around.find(outer => outer !== body && outer !== documentElement && letsReadersScroll(outer))
}

const scrollRange = (element: Element) => element.scrollHeight - element.clientHeight

const isScrollableElement = (element: Element) => scrollRange(element) > 2 && letsReadersScroll(element)

const findFarthestBelow = (root: Element) => {
  let farthest: Element | undefined
  for (const element of root.querySelectorAll('div, section, article, pre')) {
    if (scrollRange(element) > (farthest ? scrollRange(farthest) : 2) && isScrollableElement(element))
      farthest = element
  }
  return farthest
}

/**
 * The element that scrolls a document: the marked one, the root, the marked one around it (the shell scrolls what brings
 * no scroller), the one below it that scrolls farthest, or the nearest around it. Undefined only without a root.
 */
export const findScrollContainer = (root: Element | null | undefined): Element | undefined => {
  if (!root) return undefined
  const preferred = root.querySelector(marked)
  if (preferred && isScrollableElement(preferred)) return preferred
  if (isScrollableElement(root)) return root
  const around = elementsAround(root).slice(1)
  const frame = around.find(element => element.matches(marked))
  if (frame && isScrollableElement(frame)) return frame
  // What scrolls outside the frame moves the embedding page, not the document.
  return findFarthestBelow(root) ?? preferred ?? frame ?? around.find(isScrollableElement) ?? root
}

/**
 * Answers the same as `findScrollContainer` as long as that element scrolls, so that it can be asked in every frame:
 * looking for it measures the whole document.
 */
export const createScrollerLookup = (root: Element) => {
  let known: Element | undefined
  return () => {
    if (!known?.isConnected || !isScrollableElement(known)) known = findScrollContainer(root)!
    return known
  }
}
