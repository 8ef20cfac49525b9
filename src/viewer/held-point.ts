import { elementsAround } from './composed-tree'
import { letsReadersScroll } from './scroll-container'

/** A place on the screen, in client coordinates. */
export interface ScreenPoint {
  x: number
  y: number
}

/** The innermost element at a point, or the root where that shows something else. */
const elementAt = (root: Element, { x, y }: ScreenPoint) => {
  let found = (root.getRootNode() as Partial<DocumentOrShadowRoot>).elementFromPoint?.(x, y) ?? undefined
  while (found?.shadowRoot) {
    const inner = found.shadowRoot.elementFromPoint(x, y)
    if (!inner || inner === found) break
    found = inner
  }
  return found && elementsAround(found).includes(root) ? found : root
}

/**
 * Remembers what stands at a point of the screen. The answer scrolls it to a point (the same one by default), however
 * the document was resized since, and answers the outermost scroller that had to move.
 */
export const holdPoint = (root: Element, point: ScreenPoint) => {
  // Zooming may replace the innermost elements, so all around them are remembered too.
  const places = elementsAround(elementAt(root, point)).map(element => {
    const { left, top, width, height } = element.getBoundingClientRect()
    return { element, x: (point.x - left) / (width || 1), y: (point.y - top) / (height || 1) }
  })
  const rootIndex = places.findIndex(({ element }) => element === root)

  return (target = point): Element | undefined => {
    const held = places.find(({ element }) => element.isConnected && element.getClientRects().length > 0)
    if (!held) return undefined
    const distance = () => {
      const { left, top, width, height } = held.element.getBoundingClientRect()
      return { x: left + held.x * width - target.x, y: top + held.y * height - target.y }
    }
    let moved: Element | undefined
    for (const [index, { element }] of places.entries()) {
      if (!element.isConnected || !letsReadersScroll(element)) continue
      const { x, y } = distance()
      if (Math.abs(x) >= 1) element.scrollLeft += x
      if (Math.abs(y) >= 1) element.scrollTop += y
      if (Math.max(Math.abs(x), Math.abs(y)) >= 1) moved = element
      // The first scroller at or around the root moves the document; those beyond it move the embedding page.
      if (index >= rootIndex) break
    }
    return moved
  }
}

export const middleOf = (scroller: Element): ScreenPoint => {
  const { left, top } = scroller.getBoundingClientRect()
  return { x: left + scroller.clientWidth / 2, y: top + scroller.clientHeight / 2 }
}

/** Remembers what stands in the middle of a scroller; the answer brings it back there, also when that was resized. */
export const holdMiddle = (root: Element, scroller: Element) => {
  const bringTo = holdPoint(root, middleOf(scroller))
  return () => bringTo(middleOf(scroller))
}
