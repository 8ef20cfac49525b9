// Parts of a long document that are small enough to be worked on in one go.

/** Elements of a piece: the page hardly notices what a thousand of them take. */
const pieceSize = 1000

const countElements = (element: Element) => element.getElementsByTagName('*').length + 1

/** The small parts of an element, as far as it may be taken apart. */
const takeApart = (element: Element, divisible: string): Element[] =>
  countElements(element) > pieceSize && element.matches(divisible)
    ? [...element.children].flatMap(child => takeApart(child, divisible))
    : [element]

/** Neighbours that together are worth a piece of their own. */
const gather = (elements: Element[]) => {
  const pieces: Element[][] = []
  let room = 0
  for (const element of elements) {
    const size = countElements(element)
    if (size > room) {
      pieces.push([])
      room = pieceSize
    }
    pieces[pieces.length - 1].push(element)
    room -= size
  }
  return pieces
}

/**
 * Takes the content of a root out of it, in pieces. `places` has the element that stands in for each one until it comes
 * back. `divisible` selects what may be taken apart from its children.
 */
export const takeOutPieces = (root: Element, divisible: string) => {
  const pieces = gather([...root.children].flatMap(element => takeApart(element, divisible)))
  const places = new Map<Element, Element>()
  for (const element of pieces.flat()) {
    const place = element.ownerDocument.createElement('div')
    places.set(element, place)
    element.replaceWith(place)
  }
  return { pieces, places }
}
