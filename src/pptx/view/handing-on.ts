// How a presentation leaves the viewer: as a picture of itself, as markup, and on paper.

import { type ExportAdapter, printPageCss, type ThumbnailAdapter, unlessAborted, waitForPaint } from '../../viewer'
import type { PptxViewer } from './pptx-viewer'

const slots = '.korvel-pptx-slide-slot'

/** Copies wait for `whole`, when every slide is there. */
export const createPptxExportAdapter = (viewer: PptxViewer, whole: Promise<void>): ExportAdapter => ({
  // The markup brings the slides' styles along.
  includeDocumentStyles: false,
  async beforeSnapshot() {
    await whole
    await waitForPaint(viewer.target.ownerDocument.defaultView!)
  },
  getPrintMaskPages: () => [...viewer.content.querySelectorAll(slots)],
  printStyle: () =>
    `${printPageCss({ selector: slots, ...viewer.size })}
@media print {
  ${slots} { content-visibility: visible !important; }
  .korvel-pptx-scale-box, .korvel-pptx-content { position: static !important; width: auto !important; height: auto !important; transform: none !important; }
}`,
  async toHtml() {
    await whole
    return viewer.copyMarkup(copy => {
      copy.querySelectorAll<HTMLElement>(slots).forEach((slot, index) => {
        slot.dataset.viewerPrintPageIndex = String(index)
      })
    })
  },
})

/**
 * The picture that is stored in the file, else the first slide as it is drawn. `waitUntilShown` ends with the load, and
 * rejects with what readers are told when it fails.
 */
export const createPptxThumbnailAdapter = (
  target: HTMLElement,
  getViewer: () => PptxViewer | undefined,
  waitUntilShown: () => Promise<unknown>,
): ThumbnailAdapter => ({
  captureSource: 'embedded',
  async beforeCapture({ signal }) {
    await unlessAborted(waitUntilShown(), signal)
  },
  async capture() {
    const url = getViewer()?.thumbnailUrl
    if (!url) return undefined
    // Pages may forbid fetching even what an address carries along.
    const bytes = Uint8Array.from(atob(url.slice(url.indexOf(',') + 1)), character => character.charCodeAt(0))
    return new Blob([bytes], { type: 'image/jpeg' })
  },
  getTarget: () => target,
})
