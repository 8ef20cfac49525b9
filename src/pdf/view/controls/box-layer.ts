// Marks rectangles on pages, for instance what an embedding page wants to point at.

import type { PdfBox } from '../../../viewer'
import { createElement } from '../elements'
import type { PDFPageProxy } from '../kit/kit'
import { displayedRotation } from '../place/geometry'
import { normalizePdfBox, type PageRect, rotatePageRect } from './box-geometry'

interface BoxLayerSettings {
  document: Document
  wrapper: HTMLElement
  getPageElement(page: number): HTMLElement | undefined
  /** Undefined until a document is there. */
  getPage(page: number): Promise<PDFPageProxy> | undefined
  getPageCount(): number
  getCurrentPage(): number
  getRotation(): number
  /** Brings a page into view. */
  goToPage(page: number, source: BoxSource): void
  /** Before the view scrolls. */
  onMove(): void
  waitForPaint(): Promise<void>
}

type BoxSource = 'api' | 'initial' | 'user' | 'viewer'

/**
 * Accepts one box or a list of them; anything that is not an object is dropped, so undefined or
 * null gives an empty list.
 */
const listBoxes = (input: unknown): PdfBox[] =>
  (Array.isArray(input) ? input : [input]).filter(box => typeof box === 'object' && box !== null)

/**
 * The kit gives the page as two corners in points, [left, bottom, right, top]. [0, 0, 612, 792]
 * becomes a rectangle 612 wide and 792 high, whose y is the bottom edge here, not the top.
 */
const pageBoxOf = (page: PDFPageProxy): PageRect => {
  const [left, bottom, right, top] = page.view as [number, number, number, number]
  return { x: left, y: bottom, width: Math.abs(right - left), height: Math.abs(top - bottom) }
}

const percent = (part: number) => `${part * 100}%`

export const createPdfBoxLayer = (settings: BoxLayerSettings, initial: unknown) => {
  const { document, wrapper, getPageElement, getPage, getPageCount, getCurrentPage, getRotation } = settings
  let boxes = listBoxes(initial)
  // Raised by each render and by destroy. Asynchronous work keeps the number it started with and
  // gives up once the two differ, so a slow page cannot bring back boxes that were replaced.
  let generation = 0

  const byPage = () => {
    const groups = new Map<number, PdfBox[]>()
    for (const box of boxes) {
      // A box without a page, or with page 0, goes to the current one. Others are rounded and held
      // within the document: of 10 pages, 12 becomes 10 and 2.6 becomes 3.
      const page = Math.min(Math.max(Math.round(box.page || getCurrentPage()), 1), getPageCount())
      groups.set(page, [...(groups.get(page) ?? []), box])
    }
    return groups
  }
  const layerOf = (page: number) => getPageElement(page)?.querySelector(`[data-pdf-bbox-page="${page}"]`)
  const removeLayers = () => {
    for (const layer of wrapper.querySelectorAll('.pdf-bbox-layer')) layer.remove()
  }

  const createHighlight = (box: PdfBox, rect: PageRect, id: string) => {
    const highlight = createElement(document, 'div', 'pdf-bbox-highlight', { 'data-pdf-bbox-id': id })
    const { x, y, width, height } = rect
    const style = { left: percent(x), top: percent(y), width: percent(width), height: percent(height) }
    Object.assign(highlight.style, style)
    if (box.color) highlight.style.setProperty('--pdf-bbox-color', box.color)
    const about = box.label ? { role: 'note', 'aria-label': box.label } : { 'aria-hidden': 'true' }
    for (const [name, value] of Object.entries(about)) highlight.setAttribute(name, value)
    return highlight
  }
  const drawPage = async (number: number, ofPage: PdfBox[]) => {
    const current = generation
    const page = await getPage(number)
    const element = getPageElement(number)
    // Checked after the wait, because the boxes may have been replaced or the view destroyed
    // meanwhile.
    if (!page || !element || current !== generation) return
    const layer = createElement(document, 'div', 'pdf-bbox-layer', { 'data-pdf-bbox-page': String(number) })
    ofPage.forEach((box, index) => {
      const rect = normalizePdfBox(box, pageBoxOf(page))
      if (!rect) return
      // Points count on the page as the file has it, the other units on the page as it is seen.
      const turnedByFile = (box.unit ?? 'pdf-point') === 'pdf-point' ? page.rotate : 0
      const shown = rotatePageRect(rect, displayedRotation(turnedByFile, getRotation()))
      // Without an id of its own a box is named by page and place among that page's boxes, such as
      // "3-0" for the first on page 3.
      layer.appendChild(createHighlight(box, shown, box.id ?? `${number}-${index}`))
    })
    // The old layer goes only when the new one is complete, so drawing a page twice never stacks
    // two layers. A layer without any visible box is not attached.
    layerOf(number)?.remove()
    if (layer.childElementCount) element.appendChild(layer)
  }

  // Scrolls until the middle of all marks on the page meets the middle of the wrapper. With marks
  // from 500 to 540 and a wrapper from 0 to 800, the middles are 520 and 400, so it scrolls down
  // by 120.
  const centre = (number: number) => {
    const marks = [...(layerOf(number)?.children ?? [])].map(mark => mark.getBoundingClientRect())
    const element = getPageElement(number)
    if (!marks.length || !element) return
    const area = wrapper.getBoundingClientRect()
    const middle = (low: number[], high: number[]) => (Math.min(...low) + Math.max(...high)) / 2
    settings.onMove()
    const y = middle(
      marks.map(({ top }) => top),
      marks.map(({ bottom }) => bottom),
    )
    wrapper.scrollTop += y - (area.top + area.bottom) / 2
    // A page that fits the width keeps its sideways position.
    if (element.offsetWidth <= wrapper.clientWidth) return
    const x = middle(
      marks.map(({ left }) => left),
      marks.map(({ right }) => right),
    )
    wrapper.scrollLeft += x - (area.left + area.right) / 2
  }

  const render = async ({ focus = false, source = 'viewer' }: { focus?: boolean; source?: BoxSource } = {}) => {
    const current = ++generation
    removeLayers()
    if (!boxes.length || !getPageCount()) return
    const groups = byPage()
    // Focus goes to the lowest page number that has a box, whatever the order in which the boxes
    // were given.
    const first = Math.min(...groups.keys())
    if (focus) {
      settings.goToPage(first, source)
      await settings.waitForPaint()
    }
    for (const [page, ofPage] of groups) {
      if (current !== generation) return
      await drawPage(page, ofPage)
    }
    // Centres twice, each time after a paint: the second pass measures again and corrects what
    // shifted since the first.
    for (let turn = 0; focus && turn < 2; turn++) {
      await settings.waitForPaint()
      if (current === generation) centre(first)
    }
  }

  return {
    hasBoxes: () => boxes.length > 0,
    /** The boxes as they were given, for the view state; null without any. */
    getStateValue() {
      // Copies, so that a caller who sets a field of the state does not change the boxes held
      // here.
      const copies = boxes.map(box => ({ ...box }))
      return copies.length > 1 ? copies : (copies[0] ?? null)
    },
    /** Answers whether anything changed. */
    async set(next: unknown, { focus = true, source = 'api' }: { focus?: boolean; source?: BoxSource } = {}) {
      const wanted = listBoxes(next)
      // Boxes equal in their JSON text are neither drawn nor focused again.
      if (JSON.stringify(wanted) === JSON.stringify(boxes)) return false
      boxes = wanted
      await render({ focus, source })
      return true
    },
    render,
    /** The kit drew this page anew, and took its layers away. */
    async renderPage(page: number) {
      // Grouped anew, so a box without a page counts for the page that is current now.
      const ofPage = byPage().get(page)
      if (ofPage) await drawPage(page, ofPage)
    },
    destroy() {
      // Makes draws still waiting for their page give up, so that none adds a layer after the
      // removal.
      generation++
      boxes = []
      removeLayers()
    },
  }
}
