/** Edges in CSS pixels, as the web view reports them. */
export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

const overlap = (a: Box, b: Box): Box => ({
  left: Math.max(a.left, b.left),
  top: Math.max(a.top, b.top),
  right: Math.min(a.right, b.right),
  bottom: Math.min(a.bottom, b.bottom),
})

const union = (a: Box, b: Box): Box => ({
  left: Math.min(a.left, b.left),
  top: Math.min(a.top, b.top),
  right: Math.max(a.right, b.right),
  bottom: Math.max(a.bottom, b.bottom),
})

const everywhere: Box = { left: -Infinity, top: -Infinity, right: Infinity, bottom: Infinity }
const nowhere: Box = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }

const clips = (overflow: string) => overflow === 'hidden' || overflow === 'clip'

/** What of an element's children can show, given what of the element itself can. */
const clipOfChildren = (element: Element, box: Box, clip: Box): Box => {
  const { overflowX, overflowY } = getComputedStyle(element)
  const { left, right } = clips(overflowX) ? overlap(box, clip) : clip
  const { top, bottom } = clips(overflowY) ? overlap(box, clip) : clip
  return { left, top, right, bottom }
}

const canvas = document.createElement('canvas').getContext('2d')

/** The box of a text with the ends of slanted letters, which reach out of it. */
const withInk = (element: Element, box: Box): Box => {
  const { fontStyle, font } = getComputedStyle(element)
  if (fontStyle !== 'italic' || !canvas) return box
  canvas.font = font
  const { width, actualBoundingBoxLeft, actualBoundingBoxRight } = canvas.measureText(element.textContent ?? '')
  return {
    left: box.left - Math.max(0, actualBoundingBoxLeft),
    top: box.top,
    right: box.right + Math.max(0, actualBoundingBoxRight - width),
    bottom: box.bottom,
  }
}

/**
 * The box around everything that a typeset formula paints. Roots, accents and tall brackets reach out of the element's
 * own box, while stretched ones are drawn far longer than the part that shows. Without paint, its edges are infinite.
 */
export const paintedBox = (target: Element): Box => {
  let painted = nowhere
  const add = (box: Box) => {
    if (box.right > box.left && box.bottom > box.top) painted = union(painted, box)
  }
  const visit = (element: Element, clip: Box) => {
    const box = element.getBoundingClientRect()
    if (element instanceof SVGElement) return add(overlap(box, clip))
    if (!element.firstElementChild) return add(overlap(withInk(element, box), clip))
    const inner = clipOfChildren(element, box, clip)
    for (const child of element.children) visit(child, inner)
  }
  add(target.getBoundingClientRect())
  visit(target, everywhere)
  return painted
}
