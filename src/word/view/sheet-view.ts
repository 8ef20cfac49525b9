// Shows markup as white A4 sheets that scale to the view.

import { printPageCss, type RenderContext, type RenderedView, sanitizeDocPageHtml } from '../../viewer'
import { attachPageScaler } from './page-scaler'
import { sheetZoomStyle, stageStyle } from './sheet-style'
import { buildSheets, markPageBreaks } from './sheets'

const a4 = { width: 794, height: 1123 }

/** Markup of a document and the styles that belong to it. */
export interface WordHtml {
  html: string
  css: string
}

const attachScaler = (target: HTMLElement) => {
  const pages = [...target.querySelectorAll<HTMLElement>('.zelvo-page')].map(frame => ({
    frame,
    page: frame.firstElementChild as HTMLElement,
  }))
  return attachPageScaler(target, {
    name: 'doc',
    className: 'zelvo-zoom-viewer',
    css: sheetZoomStyle,
    sideRoom: 48,
    fillsWidth: false,
    pages,
    measure: page => ({
      width: page.offsetWidth || a4.width,
      height: Math.max(page.scrollHeight, page.offsetHeight, a4.height),
    }),
  })
}

/** The sheets at their real size, with the styles that they need. */
const exportSheets = (target: HTMLElement) => {
  const stage = target.querySelector('.zelvo-stage')!.cloneNode(true) as HTMLElement
  for (const [index, sheet] of [...stage.querySelectorAll<HTMLElement>('.zelvo-page')].entries()) {
    sheet.dataset.viewerPrintPageIndex = String(index)
    sheet.style.cssText = `width:${a4.width}px;max-width:none;min-height:${a4.height}px`
    const root = sheet.firstElementChild as HTMLElement
    root.style.cssText = `width:${a4.width}px;min-height:${a4.height}px`
  }
  return target.querySelector('style[data-zelvo]')!.outerHTML + stage.outerHTML
}

/** Cleans a document's markup, lays it on sheets and offers their zoom, export and print. */
export const mountWordDocument = (
  { html, css }: WordHtml,
  target: HTMLElement,
  context: RenderContext,
): RenderedView => {
  const page = target.ownerDocument
  if (!page.defaultView) throw new Error('The DOC target must belong to a browser document')
  const style = page.createElement('style')
  style.dataset.zelvo = ''
  style.textContent = `${stageStyle}\n${css}`
  target.replaceChildren(style, buildSheets(sanitizeDocPageHtml(markPageBreaks(html), page.defaultView)))
  const scaler = attachScaler(target)
  const sheets = () => [...target.querySelectorAll('.zelvo-page')]
  context.registerExportAdapter({
    includeDocumentStyles: false,
    getPrintMaskPages: sheets,
    printStyle: () => printPageCss({ selector: '.viewer-export-content .zelvo-page', ...a4, heightMode: 'min' }),
    toHtml: () => exportSheets(target),
  })
  context.registerThumbnailAdapter({ getTarget: () => sheets()[0] ?? target })
  return {
    $el: target,
    unmount() {
      context.registerExportAdapter(null)
      context.registerThumbnailAdapter(null)
      scaler.detach()
      target.replaceChildren()
    },
  }
}
