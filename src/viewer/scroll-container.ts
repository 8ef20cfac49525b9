import { elementsAround } from './composed-tree'

const marked = '[data-viewer-scroll-container], .pdf-wrapper'
const scrollingOverflow = ['auto', 'scroll', 'overlay']

const scrollRange = (element: Element) => element.scrollHeight - element.clientHeight

export const isScrollableElement = (element: Element) => {
  if (scrollRange(element) <= 2) return false
  const style = element.ownerDocument.defaultView?.getComputedStyle(element)
  return style !== undefined && scrollingOverflow.includes(style.overflowY || style.overflow)
}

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
export const createScrollerLookup = (root: () => Element | null | undefined) => {
  let known: Element | undefined
  let knownRoot: Element | null | undefined
  return () => {
    const at = root()
    if (at !== knownRoot || !known?.isConnected || !isScrollableElement(known)) known = findScrollContainer(at)
    knownRoot = at
    return known
  }
}
