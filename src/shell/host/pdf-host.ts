import { pdfRendererPackage } from '../../pdf/package'
import type { ViewerHandle } from '../mount'
import { wrapPdfRendererPackage } from './pdf-package'
import { createPdfReadingState, fetchReadingState } from './pdf-reading-state'
import { fetchPdfSearchSession, installPdfSearchHook } from './pdf-search'

interface PdfHostCallbacks {
  /** The document can be read, at the place that the host kept. */
  onReady(): void
  onError(error: unknown): void
}

/** Asks the host app for its part in a PDF: the kept place and the search. */
export const connectPdfHost = async (callbacks: PdfHostCallbacks) => {
  const searchSession = await fetchPdfSearchSession()
  const controller = createPdfReadingState(await fetchReadingState(), callbacks)
  return {
    renderer: wrapPdfRendererPackage(pdfRendererPackage, controller, callbacks.onError),
    initialViewState: controller.initialViewState,
    /** The host shows search controls of its own. */
    hostSearches: searchSession !== undefined,
    onEvent: controller.onEvent,
    /** Begins the talk with the host, which ends with the page. */
    start(viewer: ViewerHandle) {
      controller.setController(viewer)
      const removeSearch =
        searchSession &&
        installPdfSearchHook(searchSession, {
          ...viewer,
          // Before the PDF view stands there is nothing to search, and the answer would be that nothing was found.
          async searchDocument(query) {
            await controller.viewStands()
            return viewer.searchDocument(query)
          },
        })
      const end = () => {
        removeSearch?.()
        controller.close()
      }
      addEventListener('pagehide', end, { once: true })
    },
  }
}
