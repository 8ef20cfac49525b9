/*
 * Shows the PDF from /document/content with the pdf.js viewer alone. The page and the handlers are
 * set up first and show loads the document last, so no event is missed. The title turns to
 * office-ready with the first text layer, which tells a waiting script that the page is done.
 */
import { GlobalWorkerOptions, getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import kitStyle from 'pdfjs-dist/legacy/web/pdf_viewer.css?inline'
import { EventBus, PDFLinkService, PDFViewer } from 'pdfjs-dist/legacy/web/pdf_viewer.mjs'

const assets = new URL('/office/vendor/pdf/', location.href).href
GlobalWorkerOptions.workerSrc = `${assets}pdf.worker.mjs`

document.head.appendChild(document.createElement('style')).textContent = kitStyle
document.body.innerHTML =
  '<div class="pdf-wrapper" style="position:absolute;top:0;left:0;width:100%;height:100%;overflow:auto"><div class="pdfViewer"></div></div>'
const container = document.body.firstElementChild as HTMLDivElement

const eventBus = new EventBus()
const linkService = new PDFLinkService({ eventBus })
const viewer = new PDFViewer({ container, eventBus, linkService })
// The viewer needs the link service in its constructor, so the link service can get the viewer
// only afterwards.
linkService.setViewer(viewer)
// A scale can only be set once the pages are there.
eventBus.on('pagesinit', () => {
  viewer.currentScaleValue = 'page-width'
})
// Like our page: ready when the first page is drawn and its text can be selected.
eventBus.on('textlayerrendered', () => {
  document.title = 'office-ready'
})

const show = async () => {
  const pdf = await getDocument({
    url: '/document/content',
    cMapUrl: `${assets}cmaps/`,
    standardFontDataUrl: `${assets}standard_fonts/`,
    wasmUrl: `${assets}wasm/`,
  }).promise
  viewer.setDocument(pdf)
  linkService.setDocument(pdf)
}
show()
