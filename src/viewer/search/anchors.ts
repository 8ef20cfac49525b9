// The addressable places of a drawn document: its pages, headings, paragraphs, list items and table rows.

import type { DocumentAnchor } from '../contract'
import { createBoxReader } from '../place/element-boxes'
import { findScrollContainer } from '../place/scroll-container'

const anchorSelectors = [
  '[data-viewer-anchor-id]',
  '.pdfViewer .page',
  '.docx-wrapper section',
  'pre code',
  ...'p li tr h1 h2 h3 h4 h5 h6 pre table'.split(' '),
].join()

const excludedSelectors =
  '.viewer-actions, .viewer-watermark, .state-panel, .pdf-toolbar, .pdf-nav-pane, .korvel-search-match'

const pageSelectors = '.pdfViewer .page, [data-page-number], [data-page]'
const lineSelectors = 'p, li, tr, pre, code'
const textLength = 1000
const labelLength = 96
/** Where the reader's eyes are assumed, as a share of the visible height. */
const readingLine = 0.42
const marginAbove = 0.18

const inOneLine = (text: string) => text.replace(/\s\s+|[^\S ]/g, ' ').trim()

/** The text in one line, cut to a length. Reads no more of a long text than it needs. */
const excerptText = (text: string, length: number) => {
  let read = 2 * length
  let line = inOneLine(text.slice(0, read))
  while (line.length <= length && read < text.length) line = inOneLine(text.slice(0, (read *= 4)))
  return line.length > length ? `${line.slice(0, length - 1)}…` : line
}

const pageOf = (element: Element) => {
  const page = element.closest<HTMLElement>('[data-page-number], [data-page]')
  const number = Number.parseInt(page?.dataset.pageNumber ?? page?.dataset.page ?? '', 10)
  return Number.isFinite(number) ? number : undefined
}

/** Where positions in a document are counted from: the top left corner of what scrolls. */
const originOf = (root: Element) => {
  const scroller = findScrollContainer(root) ?? root
  const { left, top } = scroller.getBoundingClientRect()
  return { scroller, left: left - scroller.scrollLeft, top: top - scroller.scrollTop }
}

/** The elements of anchors, which may move after the anchors were collected. */
const elementsOf = new WeakMap<DocumentAnchor, Element>()

interface Found {
  element: HTMLElement
  box: DOMRect
  text: string
}

const hasAncestorIn = (elements: Set<Element>, element: Element, root: Element) => {
  for (let around = element.parentElement; around && around !== root; around = around.parentElement) {
    if (elements.has(around)) return true
  }
  return false
}

/** All places with a box and a text. Only reads, so that the document is laid out once. */
const findPlaces = (root: Element) => {
  const boxOf = createBoxReader(root)
  const found: Found[] = []
  const elements = new Set<Element>()
  for (const element of root.querySelectorAll<HTMLElement>(anchorSelectors)) {
    const isLine = element.matches(lineSelectors)
    if (!isLine && hasAncestorIn(elements, element, root)) continue
    if (element.closest(excludedSelectors)) continue
    const box = boxOf(element)
    if (!box.width && !box.height) continue
    const text = excerptText(element.textContent ?? '', textLength)
    if (!text) continue
    elements.add(element)
    found.push({ element, box, text })
  }
  return found
}

/**
 * Numbers the places of a document and writes their numbers and ids on their elements. A place keeps its id when the
 * document is numbered again; no two new ones get the same.
 */
export const collectAnchors = (root: Element | null | undefined): DocumentAnchor[] => {
  if (!root) return []
  const places = findPlaces(root)
  const origin = originOf(root)
  const anchors = places.map(({ element, box, text }, index): DocumentAnchor => {
    const page = pageOf(element)
    return {
      id: element.dataset.viewerAnchorId ?? '',
      index,
      line: index + 1,
      type: element.matches(pageSelectors) ? 'page' : element.matches(lineSelectors) ? 'line' : 'block',
      label: excerptText(text, labelLength),
      text,
      ...(page !== undefined && { page }),
      top: box.top - origin.top,
      left: box.left - origin.left,
      width: box.width,
      height: box.height,
    }
  })
  const ids = new Set(anchors.map(({ id }) => id))
  for (const [index, { element }] of places.entries()) {
    const anchor = anchors[index]
    if (!anchor.id) {
      anchor.id = `viewer-anchor-${anchor.line}`
      for (let copy = 2; ids.has(anchor.id); copy++) anchor.id = `viewer-anchor-${anchor.line}-${copy}`
      ids.add(anchor.id)
      element.dataset.viewerAnchorId = anchor.id
    }
    elementsOf.set(anchor, element)
    if (element.dataset.viewerLine !== String(anchor.line)) element.dataset.viewerLine = String(anchor.line)
  }
  return anchors
}

/** The last anchor that begins at or above a height. Anchors stand in reading order, so few have to be measured. */
const lastAbove = (anchors: readonly DocumentAnchor[], height: number, originTop: number) => {
  const topOf = (anchor: DocumentAnchor) => {
    const element = elementsOf.get(anchor)
    return element?.isConnected ? element.getBoundingClientRect().top - originTop : anchor.top
  }
  let above = -1
  let below = anchors.length
  while (below - above > 1) {
    const middle = (above + below) >> 1
    if (topOf(anchors[middle]) <= height) above = middle
    else below = middle
  }
  return anchors[above]
}

/** Finds the anchors that hold elements: the marked element around each, else the last one above it. */
export const createAnchorFinder = (anchors: readonly DocumentAnchor[], root: Element) => {
  const byId = new Map(anchors.map(anchor => [anchor.id, anchor]))
  const origin = originOf(root)
  const marked = '[data-viewer-anchor-id]'
  return (element: Element) => {
    for (let holder = element.closest<HTMLElement>(marked); holder; ) {
      const anchor = byId.get(holder.dataset.viewerAnchorId!)
      if (anchor) return anchor
      holder = holder.parentElement?.closest<HTMLElement>(marked) ?? null
    }
    return lastAbove(anchors, element.getBoundingClientRect().top - origin.top + 1, origin.top)
  }
}

/** The place that the reader looks at. */
export const currentAnchor = (
  anchors: readonly DocumentAnchor[],
  root: Element | null | undefined,
): DocumentAnchor | undefined => {
  if (!root || !anchors.length) return undefined
  const { scroller, top } = originOf(root)
  return lastAbove(anchors, scroller.scrollTop + readingLine * scroller.clientHeight, top) ?? anchors[0]
}

const findTarget = (root: Element, target: DocumentAnchor | string | number) => {
  if (typeof target === 'number') return root.querySelector(`[data-viewer-line="${target}"]`)
  const id = typeof target === 'string' ? target : target.id
  return root.querySelector(`[data-viewer-anchor-id="${CSS.escape(id)}"]`)
}

/** Scrolls to an anchor, an id or a line number; false where there is no such place. */
export const scrollToAnchorTarget = (
  root: Element | null | undefined,
  target: DocumentAnchor | string | number | null | undefined,
) => {
  if (!root || target === undefined || target === null || target === '') return false
  const element = findTarget(root, target)
  if (element) {
    element.scrollIntoView({ block: 'center', inline: 'nearest' })
    return true
  }
  if (typeof target !== 'object') return false
  // The element is gone, perhaps with a page that is not drawn now; its place is known.
  const { scroller } = originOf(root)
  scroller.scrollTo({
    top: Math.max(0, target.top - marginAbove * scroller.clientHeight),
    left: Math.min(Math.max(0, target.left), scroller.scrollWidth - scroller.clientWidth),
    behavior: 'smooth',
  })
  return true
}
