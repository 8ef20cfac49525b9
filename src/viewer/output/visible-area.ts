import { elementsAround } from '../surface/composed-tree'

/** How much of an element is seen, in square pixels: the part that nothing around it scrolls away or cuts off. */
export const visibleArea = (element: Element) => {
  const { innerWidth, innerHeight } = element.ownerDocument.defaultView!
  let { left, top, right, bottom } = element.getBoundingClientRect()
  const cutTo = (box: Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>) => {
    left = Math.max(left, box.left)
    top = Math.max(top, box.top)
    right = Math.min(right, box.right)
    bottom = Math.min(bottom, box.bottom)
  }
  cutTo({ left: 0, top: 0, right: innerWidth, bottom: innerHeight })
  for (const around of elementsAround(element).slice(1)) {
    // Most pages are far away, and styles take long to ask for.
    if (right <= left || bottom <= top) return 0
    if (getComputedStyle(around).overflow !== 'visible') cutTo(around.getBoundingClientRect())
  }
  return Math.max(0, right - left) * Math.max(0, bottom - top)
}
