/*
 * Describes the PDF renderer as a package whose view stays out of the first load: the handler
 * imports it on demand, and preload starts that import and the worker ahead of time.
 */
import { findDefinitionById, type RendererPackage, resolveAssetBase, resolvePdfAssetUrls } from '../viewer'
import { startPdfWorkerEarly } from './worker-start'

const definition = findDefinitionById('pdf')
// Fails at import, since the spread below needs a definition.
if (!definition) throw new Error('@paxel/renderer-pdf could not locate the core PDF renderer definition.')

const loadView = () => import('./view/render-pdf')

export const pdfRendererPackage: RendererPackage = {
  id: 'paxel-renderer-pdf',
  label: 'Korvel Paxel PDF renderer',
  definitions: [{ ...definition, sourceAccess: 'stream-preferred' }],
  handlers: [
    {
      rendererId: 'pdf',
      handler: async (bytes, container, _type, context) =>
        (await loadView()).renderPdfDocument(bytes, container, context),
    },
  ],
  preload(_type, options) {
    loadView().catch(() => {}) // The handler meets the same failure.
    startPdfWorkerEarly(resolvePdfAssetUrls(options?.pdf, resolveAssetBase(document)).workerUrl)
  },
}
