// How a PDF leaves the viewer: every page drawn anew as a picture, one after the other.

import { encodePagePicture } from '../../codecs/pictures/page-picture'
import { escapeHtml } from '../../codecs/text/escape'
import type { Translator } from '../../locales'
import { cssPx, type ExportAdapter, type ExportContext, printPageCss } from '../../viewer'
import type { PageFonts } from './fonts/page-fonts'
import type { PDFDocumentProxy } from './kit/kit'
import type { LoadWait } from './load-wait'
import { measurePdfPage, withPagePicture } from './page-picture'

const mostPixels = 8_000_000
const smallestScale = 0.75
const largestScale = { export: 1.5, print: 1.75 }

interface ExportSettings {
  /** Holds the pages on screen. */
  pages: HTMLElement
  translate: Translator
  /** Undefined until a document is there, and after it went. */
  getDocument(): PDFDocumentProxy | undefined
  isUnmounted(): boolean
  getRotation(): number
  fonts: PageFonts
  /** The view is offered to readers while its document still loads. */
  whenLoaded: LoadWait
}

/**
 * A page of 600 by 800 could take a scale of about 4.08 by area, so the mode's limit applies: 1.5
 * for export. At 4000 by 4000 the area allows 0.71, which is raised to 0.75: the floor outranks
 * `mostPixels`. The inner maximum keeps an empty page from dividing by zero.
 */
const exportScale = (width: number, height: number, mode: ExportContext['mode']) =>
  Math.max(smallestScale, Math.min(largestScale[mode], Math.sqrt(mostPixels / Math.max(width * height, 1))))

export const createPdfExportAdapter = (settings: ExportSettings): ExportAdapter => {
  const { pages, translate, getDocument, isUnmounted, getRotation, fonts, whenLoaded } = settings

  /** Calls back with every page in turn. */
  const forEachPage = async <Result>(use: (page: number, document: PDFDocumentProxy) => Promise<Result>) => {
    const results: Result[] = []
    // Taken once, so that all pages of a run come from the same document.
    const document = getDocument()
    if (!document && !isUnmounted()) throw new Error(translate('pdf.error.notLoaded'))
    // Without a document, the count of 1 makes an unmounted view enter the loop and fail there
    // with the "unloaded" text, instead of returning an empty result.
    for (let page = 1; page <= (document?.numPages ?? 1); page++) {
      // Asked again before each page, since the view can go away while the last one was awaited.
      if (!document || isUnmounted()) throw new Error(translate('pdf.error.unloaded'))
      // Waiting here keeps the pages in order and one at a time, which `drawPage` needs because
      // its calls share one canvas.
      results.push(await use(page, document))
    }
    return results
  }

  const buildPdfExportHtml = async ({ mode, title, createUrl }: ExportContext) => {
    const canvas = pages.ownerDocument.createElement('canvas')
    const drawPage = async (number: number, document: PDFDocumentProxy) => {
      const page = await document.getPage(number)
      // Read for each page, so a turn during a long export affects the pages still to come.
      const rotation = getRotation()
      const { width, height } = measurePdfPage(page, rotation)
      const scale = exportScale(width, height, mode)
      const request = { page, scale, rotation, document: pages.ownerDocument, fonts, canvas }
      const picture = await withPagePicture(request, canvas => encodePagePicture(canvas, mode))
      if (!picture) throw new Error(translate('pdf.error.canvasUnavailable'))
      const [w, h] = [cssPx(width), cssPx(height)]
      const style = `--viewer-print-page-width:${w};--viewer-print-page-height:${h};width:${w};height:${h}`
      // The title is free text that ends up inside two attributes, so it has to be escaped.
      const label = escapeHtml(translate('pdf.export.pageTitle', { title, page: number }))
      return (
        `<section class="pdf-export-page viewer-print-page" data-viewer-print-page-index="${number - 1}" ` +
        `style="${style}" aria-label="${label}"><img src="${createUrl(picture)}" alt="${label}"></section>`
      )
    }
    try {
      const sections = await forEachPage(drawPage)
      return `<div class="pdf-export-document">${sections.join('')}</div>`
    } finally {
      // Runs after a failure too. A canvas without size gives up its pixel memory, and by now the
      // pictures are encoded.
      canvas.width = canvas.height = 0
    }
  }

  const pdfPrintStyle = async () => {
    const sizes = await forEachPage(async (number, document) => {
      const page = await document.getPage(number)
      const size = measurePdfPage(page, getRotation())
      page.cleanup()
      return size
    })
    // The first page's size is spread in as the general one, next to the list of all sizes. The
    // selector must match the class that `drawPage` gives its sections.
    return printPageCss({ selector: '.viewer-export-content .pdf-export-page', ...sizes[0], pages: sizes })
  }

  return {
    includeDocumentStyles: false,
    beforeSnapshot: () => whenLoaded(),
    getPrintMaskPages: () => [...pages.querySelectorAll('.page')],
    printStyle: pdfPrintStyle,
    toHtml: buildPdfExportHtml,
  }
}
