import { letsReadersScroll } from '../place/scroll-container'
import { elementsAround } from '../surface/composed-tree'

/** A place on the screen, in client coordinates. */
export interface ScreenPoint {
  x: number
  y: number
}

/** Whether an element stays in place while the document scrolls, as the canvas of a sheet does. */
const isPinned = (element: Element, root: Element) => {
  const chain = elementsAround(element)
  const within = chain.slice(0, Math.max(0, chain.indexOf(root)))
  return within.some(each => ['sticky', 'fixed'].includes(getComputedStyle(each).position))
}

/** The innermost element at a point that scrolls with the document, or the root where that shows something else. */
const elementAt = (root: Element, { x, y }: ScreenPoint) => {
  const topmostIn = (tree: Partial<DocumentOrShadowRoot>) =>
    tree.elementsFromPoint?.(x, y).find(element => !isPinned(element, root))
  let found = topmostIn(root.getRootNode() as Partial<DocumentOrShadowRoot>)
  while (found?.shadowRoot) {
    const inner = topmostIn(found.shadowRoot)
    if (!inner || inner === found) break
    found = inner
  }
  return found && elementsAround(found).includes(root) ? found : root
}

/**
 * Remembers what stands at a point of the screen. The answer scrolls it to a point (the same one by default), however
 * the document was resized since, and answers the outermost scroller that moved.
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
      const { scrollLeft, scrollTop } = element
      if (Math.abs(x) >= 1) element.scrollLeft += x
      if (Math.abs(y) >= 1) element.scrollTop += y
      // What already shows whole can't follow.
      if (element.scrollLeft !== scrollLeft || element.scrollTop !== scrollTop) moved = element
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
