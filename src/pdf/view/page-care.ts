// What drawn pages still need: the fonts that the document lacks, or a word on why nothing can be drawn.

import type { Translator } from '../../locales'
import { isSuspiciousText, repairAdvice } from './fonts/identity-fonts'
import type { PageFonts } from './fonts/page-fonts'
import { type PDFDocumentProxy, RenderingStates } from './kit/kit'
import type { KitViewer } from './kit/kit-viewer'
import { findDamagedFonts } from './kit/load-pdf'

/** Of a longer document the kit gets a page only when it comes into view. */
const mostEagerPages = 5000

const mostOrderedTexts = 5000

interface TextOrder {
  /** The texts come one by one after this. */
  setTextMapping(texts: HTMLElement[]): void
  enable(): void
}

interface PageCareSettings {
  kit: KitViewer
  fonts: PageFonts
  translate: Translator
  /** Undefined before a document is there, and after it went. */
  getDocument(): PDFDocumentProxy | undefined
  /** Where the reader begins. */
  getFirstPage(): number
  /** The document lies on this device. */
  readsLocally: boolean
  /** Whether to tell how damaged fonts could be repaired. */
  advisesRepair: boolean
}

export const takeCareOfPages = (settings: PageCareSettings) => {
  const { kit, fonts, translate, getDocument, getFirstPage, readsLocally, advisesRepair } = settings
  const { eventBus, viewer } = kit
  let hasAllSizes = false

  /** Draws a page again when the fonts have come that it lacked. Until then it doesn't count as drawn. */
  const completePage = async (number: number) => {
    const pageView = viewer.getPageView(number - 1)
    if (!pageView?.pdfPage || fonts.isComplete(pageView.pdfPage)) return
    const { classList } = pageView.div as HTMLElement
    classList.add('loadingIcon')
    try {
      if (await fonts.complete(pageView.pdfPage)) pageView.update({})
    } catch (error) {
      if (getDocument()) console.warn('[paxel] Unable to inspect a PDF page for CJK font fallback.', error)
    }
    // A page that is being drawn keeps the mark until the kit takes it away.
    if (pageView.renderingState === RenderingStates.FINISHED) classList.remove('loadingIcon')
    else if (getDocument()) viewer.update()
  }

  /** Gives a page its real size, or says on it why it stays white. */
  const preparePage = async (number: number) => {
    try {
      const page = await getDocument()?.getPage(number)
      const pageView = viewer.getPageView(number - 1)
      if (page && pageView && !pageView.pdfPage) pageView.setPdfPage(page)
    } catch {
      const element: HTMLElement | undefined = viewer.getPageView(number - 1)?.div
      element?.setAttribute('data-pdf-unreadable', translate('pdf.error.pageUnreadable'))
    }
  }
  /** The kit has done so with most pages, unless it was told to read no more of the document than it must. */
  const prepareMissingPages = async () => {
    const { numPages = 0, loadingParams } = getDocument() ?? {}
    const mayRead = readsLocally || !loadingParams?.disableAutoFetch
    for (let number = 1; mayRead && numPages <= mostEagerPages && number <= numPages; number++) {
      if (!viewer.getPageView(number - 1)?.pdfPage) await preparePage(number)
    }
    hasAllSizes = true
  }

  /** The kit marks pages as regions, which need a name. */
  const namePages = () => {
    for (let index = 0; index < viewer.pagesCount; index++) {
      const element: HTMLElement = viewer.getPageView(index).div
      element.setAttribute('aria-label', translate('pdf.nav.pageLabel', { page: index + 1 }))
    }
  }

  const adviseRepair = async ({ source }: { source: { textLayer?: { div: HTMLElement } } }) => {
    eventBus.off('textlayerrendered', adviseRepair)
    const document = getDocument()
    if (!document || !isSuspiciousText(source.textLayer?.div.textContent ?? '')) return
    const families = await findDamagedFonts(document)
    if (families.length) console.warn(`[paxel] ${repairAdvice}`, families)
  }

  /**
   * The kit puts all texts in order to find the ones that belong to a note, and measures each some thirty times for it.
   * Where there are thousands, notes do without.
   */
  const ordered = new WeakSet<TextOrder>()
  eventBus.on('pagerender', ({ source }: { source: { _accessibilityManager?: TextOrder } }) => {
    const order = source._accessibilityManager
    if (!order || ordered.has(order)) return
    ordered.add(order)
    const { setTextMapping, enable } = order
    let texts: HTMLElement[] = []
    order.setTextMapping = given => setTextMapping.call(order, (texts = given))
    order.enable = () => {
      if (texts.length > mostOrderedTexts) setTextMapping.call(order, [])
      enable.call(order)
    }
  })

  eventBus.on('pagesinit', () => {
    namePages()
    void preparePage(getFirstPage())
  })
  eventBus.on('pagesloaded', () => void prepareMissingPages())
  eventBus.on('pagerendered', ({ pageNumber, error }: { pageNumber: number; error?: unknown }) => {
    const element: HTMLElement | undefined = viewer.getPageView(pageNumber - 1)?.div
    if (error) element?.setAttribute('data-pdf-unreadable', translate('pdf.error.pageUnreadable'))
    void completePage(pageNumber)
  })
  eventBus.on('textlayerrendered', ({ pageNumber, error }: { pageNumber: number; error?: unknown }) => {
    const element: HTMLElement | undefined = viewer.getPageView(pageNumber - 1)?.div
    if (error) element?.setAttribute('data-pdf-textless', '')
  })
  if (advisesRepair) eventBus.on('textlayerrendered', adviseRepair)

  return {
    /** Says on a page that there would be more of it, or of the document. */
    markCut(number: number, text: 'pdf.error.pageCut' | 'pdf.error.pagesMissing' = 'pdf.error.pageCut') {
      const element: HTMLElement | undefined = viewer.getPageView(number - 1)?.div
      element?.setAttribute('data-pdf-cut', translate(text))
    },
    /** Whether no page will change its size any more. */
    hasAllSizes: () => hasAllSizes,
  }
}
