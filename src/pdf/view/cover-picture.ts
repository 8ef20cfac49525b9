import type { Translator } from '../../locales'
import type { ThumbnailAdapter } from '../../viewer'
import type { PageFonts } from './fonts/page-fonts'
import { cssPixelsPerPoint, type PDFDocumentProxy } from './kit/kit'
import { withPagePicture } from './page-picture'
import { displayedRotation } from './place/geometry'
import type { PdfState } from './place/state'

const pollInterval = 16

interface CoverSettings {
  document: Document
  state: Readonly<PdfState>
  translate: Translator
  isUnmounted(): boolean
  getDocument(): PDFDocumentProxy | undefined
  fonts: PageFonts
}

const throwIfAborted = (signal: AbortSignal | undefined) => {
  if (signal?.aborted) throw signal.reason ?? new DOMException('Aborted', 'AbortError')
}

/** Takes pictures of the first page for embedding pages. */
export const createPdfThumbnailAdapter = (settings: CoverSettings): ThumbnailAdapter => {
  const { document, state, translate, isUnmounted, getDocument, fonts } = settings
  return {
    captureSource: 'rendered',
    async beforeCapture({ signal }) {
      while (state.status === 'loading' && !isUnmounted()) {
        throwIfAborted(signal)
        await new Promise(resolve => setTimeout(resolve, pollInterval))
      }
      if (state.status === 'error') throw new Error(state.errorText || translate('pdf.error.loadFailed'))
    },
    async capture({ signal, width = 0, height = 0 }) {
      const pdf = getDocument()
      if (!pdf) return null
      throwIfAborted(signal)
      try {
        const page = await pdf.getPage(1)
        const rotation = displayedRotation(page.rotate, state.rotation)
        const size = page.getViewport({ scale: 1, rotation })
        const scale = Math.max(0.1, Math.min(width / size.width, height / size.height)) / cssPixelsPerPoint
        const request = { page, scale, rotation: state.rotation, document, fonts, signal }
        const blob = await withPagePicture(
          request,
          canvas => new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/png')),
        )
        throwIfAborted(signal)
        return blob ?? null
      } catch (error) {
        throwIfAborted(signal)
        throw error
      }
    },
  }
}
