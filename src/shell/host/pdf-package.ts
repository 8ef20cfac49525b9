import type { RendererPackage } from '../../viewer'
import { observePdfContentReady } from './pdf-observer'
import type { PdfReadingState } from './pdf-reading-state'

/** The PDF package with every view it draws made known to the page: for the kept place, and to be read only. */
export const wrapPdfRendererPackage = (
  { id, label, definitions, handlers, preload }: RendererPackage,
  controller: PdfReadingState,
  onError: (error: unknown) => void,
): RendererPackage => ({
  id,
  label,
  definitions,
  preload,
  handlers: handlers.map(({ rendererId, handler }) => ({
    rendererId,
    async handler(...request) {
      const view = await handler(...request)
      controller.setRoot(view.$el)
      const stop = observePdfContentReady({
        root: view.$el,
        onReady: controller.contentReady,
        onError,
        pageNumber: controller.pageNumber,
      })
      return {
        ...view,
        unmount() {
          stop()
          controller.detach()
          return view.unmount?.()
        },
      }
    },
  })),
})
