/*
 * Draws page 1 of the open document into a wanted box and encodes it. The load is awaited in
 * `beforeCapture`; `capture` then measures the page, picks a scale and leaves drawing to
 * `withPagePicture`. No document or no picture gives null.
 */
import { encodeCanvas } from '../../codecs/pictures/page-picture'
import type { ThumbnailAdapter } from '../../viewer'
import type { PageFonts } from './fonts/page-fonts'
import { cssPixelsPerPoint, type PDFDocumentProxy } from './kit/kit'
import { type LoadWait, throwIfAborted } from './load-wait'
import { withPagePicture } from './page-picture'
import { displayedRotation } from './place/geometry'
import type { PdfState } from './place/state'

interface CoverSettings {
  document: Document
  state: Readonly<PdfState>
  whenLoaded: LoadWait
  getDocument(): PDFDocumentProxy | undefined
  fonts: PageFonts
}

/** Takes pictures of the first page for embedding pages. */
export const createPdfThumbnailAdapter = (settings: CoverSettings): ThumbnailAdapter => {
  const { document, state, whenLoaded, getDocument, fonts } = settings
  return {
    captureSource: 'rendered',
    beforeCapture: ({ signal }) => whenLoaded(signal),
    async capture({ signal, width = 0, height = 0 }) {
      const pdf = getDocument()
      if (!pdf) return null
      throwIfAborted(signal)
      try {
        const page = await pdf.getPage(1)
        // Measured as turned on screen, because a quarter turn swaps width and height.
        const rotation = displayedRotation(page.rotate, state.rotation)
        const size = page.getViewport({ scale: 1, rotation })
        // The smaller ratio fits the whole page: 600 by 800 into 300 by 300 gives min(0.5, 0.375)
        // = 0.375. A side left at 0 would give 0, hence the floor of 0.1.
        const scale = Math.max(0.1, Math.min(width / size.width, height / size.height)) / cssPixelsPerPoint
        const request = { page, scale, rotation: state.rotation, document, fonts, signal }
        const blob = await withPagePicture(request, encodeCanvas)
        throwIfAborted(signal)
        return blob ?? null
      } catch (error) {
        // After an abort, callers get the abort and not the failure it may have caused.
        throwIfAborted(signal)
        throw error
      }
    },
  }
}
