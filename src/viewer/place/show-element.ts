import { elementsAround } from '../surface/composed-tree'
import { findScrollContainer, letsReadersScroll } from './scroll-container'

/** How far something has to move to lie within a frame. */
const distanceInto = (start: number, size: number, frame: number) =>
  start < 0 ? start : Math.max(0, Math.min(start, start + size - frame))

/**
 * Scrolls a document at once so that an element stands in the middle of its height. Sideways, and in scrollers within
 * the document, it moves only as far as the element needs to be seen. Answers what scrolls the document.
 */
export const showElement = (root: Element, element: Element) => {
  const scroller = findScrollContainer(root)
  for (const around of elementsAround(element).slice(1)) {
    const isDocument = around === scroller
    if (!isDocument && !letsReadersScroll(around)) continue
    const frame = around.getBoundingClientRect()
    const { left, top, width, height } = element.getBoundingClientRect()
    const x = left - frame.left - around.clientLeft
    const y = top - frame.top - around.clientTop
    around.scrollLeft += distanceInto(x, width, around.clientWidth)
    around.scrollTop += isDocument
      ? y + (height - around.clientHeight) / 2
      : distanceInto(y, height, around.clientHeight)
    if (isDocument) break
  }
  // The viewer itself may stand outside what the embedding page shows.
  const { top, bottom } = element.getBoundingClientRect()
  if (bottom < 0 || top > innerHeight) element.scrollIntoView({ block: 'center' })
  return scroller
}
