/** What places a canvas on the page and so has to move to the picture that replaces it. */
const layoutProperties =
  'display position top right bottom left box-sizing width height min-width min-height max-width max-height ' +
  'margin-top margin-right margin-bottom margin-left padding-top padding-right padding-bottom padding-left ' +
  'border-top border-right border-bottom border-left border-radius transform transform-origin vertical-align float ' +
  'clear opacity visibility z-index align-self justify-self flex-grow flex-shrink flex-basis order grid-area'

const pictureOf = (canvas: HTMLCanvasElement, copy: HTMLCanvasElement) => {
  const image = copy.ownerDocument.createElement('img')
  image.src = canvas.toDataURL('image/png')
  image.alt = canvas.getAttribute('aria-label') || 'rendered canvas'
  for (const name of ['class', 'id', 'style']) {
    const value = copy.getAttribute(name)
    if (value !== null) image.setAttribute(name, value)
  }
  const computed = canvas.ownerDocument.defaultView?.getComputedStyle(canvas)
  for (const property of layoutProperties.split(' ')) {
    const value = computed?.getPropertyValue(property)
    if (value) image.style.setProperty(property, value, copy.style.getPropertyPriority(property))
  }
  for (const side of ['width', 'height'] as const) {
    if (!image.style[side] || image.style[side] === 'auto') image.style[side] = `${canvas[side]}px`
  }
  return image
}

/** Replaces the canvases of a cloned tree, which are blank, by pictures of the live ones. */
export const snapshotCanvases = (live: ParentNode, clone: ParentNode) => {
  const canvases = live.querySelectorAll('canvas')
  clone.querySelectorAll('canvas').forEach((copy, index) => {
    const canvas = canvases[index]
    if (!canvas) return
    try {
      copy.replaceWith(pictureOf(canvas, copy))
    } catch {
      // A canvas that gives its pixels to nobody stays blank; the others go on.
    }
  })
}
