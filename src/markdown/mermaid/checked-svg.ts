/** An SVG that may be shown, and the size of its view box. */
interface CheckedSvg {
  root: SVGSVGElement
  width: number
  height: number
}

const longestSvg = 2_000_000
const largestSide = 4096

/** What runs, moves, links or brings other content. A `meta` could carry the page away to another address. */
const bannedElements = 'script, foreignObject, image, iframe, object, embed, a, animate, set, animateTransform, meta'

const bannedAttribute = /^on|href$|^nonce$/i

/** A reference to something outside the SVG: its target begins with anything but "#". */
const externalUrl = /url\(\s*(?:["']\s*[^#\s]|[^"'#\s])/i

const reachesOutside = (style: string) => /@import/i.test(style) || externalUrl.test(style)

const parse = (input: unknown) => {
  if (typeof input !== 'string' || input.length > longestSvg) throw new Error('Invalid SVG.')
  const parsed = new DOMParser().parseFromString(input, 'image/svg+xml')
  const root = parsed.documentElement
  if (!(root instanceof SVGSVGElement) || parsed.querySelector('parsererror')) throw new Error('Invalid SVG.')
  return root
}

const viewBoxSize = (root: SVGSVGElement) => {
  const [, , width, height] = (root.getAttribute('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  const isSide = (length: number) => length > 0 && length <= largestSide
  if (!isSide(width) || !isSide(height)) throw new Error('Invalid dimensions.')
  return { width, height }
}

/**
 * Parses an SVG, takes out what could act or reach out of it, and makes it fill its container. Throws where the text is
 * no SVG, refers to anything outside it, or has no size that can be shown.
 */
export const checkedSvg = (input: unknown): CheckedSvg => {
  const root = parse(input)
  for (const element of root.querySelectorAll(bannedElements)) element.remove()
  let hasExternalResource = false
  for (const element of [root, ...root.querySelectorAll('*')]) {
    for (const name of element.getAttributeNames()) {
      if (bannedAttribute.test(name)) element.removeAttribute(name)
      else if (externalUrl.test(element.getAttribute(name) ?? '')) hasExternalResource = true
    }
  }
  for (const style of root.querySelectorAll('style')) {
    if (reachesOutside(style.textContent ?? '')) throw new Error('External SVG style.')
  }
  if (hasExternalResource) throw new Error('External SVG resource.')
  const { width, height } = viewBoxSize(root)
  root.setAttribute('width', String(width))
  root.setAttribute('height', String(height))
  root.setAttribute('preserveAspectRatio', 'xMidYMid meet')
  Object.assign(root.style, { width: '100%', height: '100%', maxWidth: 'none', maxHeight: 'none' })
  return { root, width, height }
}
