// A copy of the pages at their own sizes, for export and print.

import {
  applyPrintPageSize,
  measurePrintPage,
  type PageSize,
  printPageCss,
  snapshotCanvases,
  waitForPaint,
} from '../../viewer'

export const pageSelector = '.docx-page-frame, .docx-flow-frame, .docx-canvas-sheet'

const a4: PageSize = { width: 794, height: 1123 }

const pageElements = (root: ParentNode) => [...root.querySelectorAll<HTMLElement>(pageSelector)]
const isFlow = (frame: Element) => frame.classList.contains('docx-flow-frame')
const isSheet = (frame: Element) => frame.classList.contains('docx-canvas-sheet')
const pageIn = (frame: Element | undefined) => frame?.firstElementChild as HTMLElement | null | undefined

const minimumHeight = (page: Element | null | undefined) => {
  const height = page ? Number.parseFloat(getComputedStyle(page).minHeight) : Number.NaN
  return height > 0 ? height : a4.height
}

/** The real size of the page in a frame. */
export const docxPageSize = (frame: HTMLElement | undefined): PageSize => {
  const page = pageIn(frame)
  if (!frame || !page) return a4
  const size = measurePrintPage(page, a4)
  if (!isFlow(frame)) return size
  return { ...size, height: Math.max(page.scrollHeight, page.offsetHeight, minimumHeight(page)) }
}

/** Brings a copied frame to the size of its page. */
export const prepareDocxPrintPage = (frame: HTMLElement, size: PageSize) => {
  const heightMode = isFlow(frame) ? 'min' : 'fixed'
  applyPrintPageSize(frame, size, { heightMode })
  frame.style.margin = '0 auto 18px'
  if (isSheet(frame)) {
    frame.dataset.viewerPrintPageIndex ??= '0'
    frame.classList.remove('docx-canvas-sheet-pending', 'docx-canvas-sheet-virtualized')
    Object.assign(frame.style, { position: 'relative', contain: 'none', boxShadow: 'none' })
    return
  }
  const height = heightMode === 'min' ? '' : `${size.height}px`
  Object.assign(pageIn(frame)?.style ?? {}, {
    position: 'relative',
    top: 'auto',
    left: 'auto',
    width: `${size.width}px`,
    maxWidth: 'none',
    minHeight: height || '0',
    height: height || 'auto',
    margin: '0 auto',
    transform: 'none',
    transformOrigin: 'top left',
    overflow: height ? 'hidden' : 'visible',
    boxShadow: 'none',
  })
}

export const docxPrintStyle = (target: HTMLElement) => {
  const pages = pageElements(target)
  const [first] = pages
  const kind =
    first && isSheet(first) ? 'docx-canvas-sheet' : first && isFlow(first) ? 'docx-flow-frame' : 'docx-page-frame'
  const size = docxPageSize(first)
  const grows = first !== undefined && isFlow(first)
  return printPageCss({
    selector: `.viewer-export-content .${kind}`,
    width: size.width,
    height: grows ? minimumHeight(pageIn(first)) : size.height,
    heightMode: grows ? 'min' : 'fixed',
    ...(!pages.some(isFlow) && { pages: pages.map(docxPageSize) }),
  })
}

type CanvasPages = { __docxCanvasMaterializeAllPages?: (reason: string) => Promise<unknown> }

/** Pages that are drawn only while they are seen have to be drawn before they are copied. */
const drawAllSheets = async (target: HTMLElement) => {
  const view = target.ownerDocument.defaultView as (Window & CanvasPages) | null
  const draw = view?.__docxCanvasMaterializeAllPages
  if (!target.querySelector('.docx-canvas-sheet') || typeof draw !== 'function') return undefined
  await draw('paxel-print-snapshot')
  await waitForPaint(view!)
  return () => view!.dispatchEvent(new Event('afterprint'))
}

/** The styles and pages of a shown document as markup that stands alone. */
export const docxExportHtml = async (target: HTMLElement) => {
  const release = await drawAllSheets(target)
  try {
    const copy = target.cloneNode(true) as HTMLElement
    snapshotCanvases(target, copy)
    const sizes = pageElements(target).map(docxPageSize)
    const container = (copy.querySelector('.docx-wrapper')?.cloneNode(false) ??
      target.ownerDocument.createElement('div')) as HTMLElement
    container.classList.add('docx-print-document')
    Object.assign(container.style, { padding: '0', background: 'transparent' })
    for (const [index, frame] of pageElements(copy).entries()) {
      frame.dataset.viewerPrintPageIndex = String(index)
      prepareDocxPrintPage(frame, sizes[index]!)
      container.append(frame)
    }
    if (!container.childElementCount) return copy.innerHTML
    const styles = [...copy.querySelectorAll('style')].filter(style => !style.textContent!.includes('.docx-fit-viewer'))
    return styles.map(style => style.outerHTML).join('') + container.outerHTML
  } finally {
    release?.()
  }
}
