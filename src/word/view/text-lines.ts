// Finds the lines into which a browser breaks text, and where each of them begins.

/** A place between two characters, told so that it can be found in a copy. */
export interface TextPlace {
  /** The child numbers, of all nodes, that lead from an element down to the text. */
  path: number[]
  offset: number
}

const linesOfBoxes = (boxes: DOMRect[]) => {
  const lines: { top: number; bottom: number }[] = []
  for (const { top, bottom, height } of boxes.filter(box => box.height).sort((one, two) => one.top - two.top)) {
    const last = lines[lines.length - 1]
    // What overlaps by half stands on one line, whatever its size.
    if (last && top < last.bottom - height / 2) last.bottom = Math.max(last.bottom, bottom)
    else lines.push({ top, bottom })
  }
  return lines
}

/** The lines of an element that holds text, in the window's pixels. */
export const findLines = (element: Element) => {
  const range = element.ownerDocument.createRange()
  range.selectNodeContents(element)
  return linesOfBoxes([...range.getClientRects()])
}

const pathTo = (node: Node, root: Node): number[] =>
  node === root ? [] : [...pathTo(node.parentNode!, root), [...node.parentNode!.childNodes].indexOf(node as ChildNode)]

/** Where the text of an element goes on at or below a height, in the window's pixels. */
export const findTextBelow = (element: Element, top: number): TextPlace | undefined => {
  const page = element.ownerDocument
  const range = page.createRange()
  const isBelow = (node: Text, offset: number) => {
    for (let end = offset; end < node.length; end++) {
      range.setStart(node, end)
      range.setEnd(node, end + 1)
      const { height, top: start, bottom } = range.getBoundingClientRect()
      if (height) return (start + bottom) / 2 > top
    }
    return true
  }
  const walker = page.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    range.selectNode(node)
    if (!node.length || range.getBoundingClientRect().bottom <= top + 1) continue
    let [above, below] = [-1, node.length]
    while (below - above > 1) {
      const middle = (above + below) >> 1
      if (isBelow(node, middle)) below = middle
      else above = middle
    }
    if (below < node.length) return { path: pathTo(node, element), offset: below }
  }
  return undefined
}
