/*
 * Ties three renderer definitions to the code that shows their files. Both Word ids share one
 * handler, which looks at the bytes and picks a view, while OpenDocument files go straight to
 * their own. Views are imported only when needed, and preloading starts the same imports, and a
 * worker, before a file is opened.
 */
import {
  type FileRenderHandler,
  findDefinitionById,
  type RendererDefinition,
  type RendererPackage,
  startWorkerEarly,
} from '../viewer'
import { detectWordInput } from './input-kind'
import { docWorkerUrl } from './view/word-worker'

/**
 * The order counts: `preload` takes the first row for OpenXML and the second for binary documents.
 */
const ids = ['office-word-openxml', 'office-word-binary', 'open-document']
const definitions = ids.map(findDefinitionById).filter((row): row is RendererDefinition => row !== undefined)
// A row left out would shift the ones after it, so a gap stops the module from loading.
if (definitions.length !== ids.length) {
  throw new Error('@paxel/renderer-word could not locate the shared Word renderer definitions.')
}

const loadDocxView = () => import('./view/docx-view')
const loadDocView = () => import('./view/doc-view')

/** Opens a Word document as what its bytes are, whatever its name says. */
export const handleWordInput: FileRenderHandler = async (buffer, target, _type, context) => {
  const kind = detectWordInput(buffer)
  switch (kind) {
    case 'html':
    case 'text':
      return (await import('./view/word-text')).renderWordText(buffer, target, kind, context)
    case 'wordml':
      return (await loadDocxView()).renderWordMlDocument(buffer, target, context)
    case 'openxml':
      return (await loadDocxView()).renderDocxDocument(buffer, target, context)
    // Whatever is not recognised above ends in the binary view, which rejects with a message when
    // it can't read the bytes.
    default:
      return (await loadDocView()).renderDocDocument(buffer, target, context)
  }
}

const renderOpenDocument: FileRenderHandler = async (...document) =>
  (await import('./view/open-document')).renderOpenDocument(...document)

export const wordRendererPackage: RendererPackage = {
  id: 'paxel-renderer-word',
  label: 'Korvel Paxel Word renderer',
  definitions,
  handlers: [
    { rendererId: 'office-word-openxml', handler: handleWordInput },
    { rendererId: 'office-word-binary', handler: handleWordInput },
    { rendererId: 'open-document', handler: renderOpenDocument },
  ],
  preload(type, options) {
    const isBinary = definitions[1].extensions.includes(type)
    if (!isBinary && !definitions[0].extensions.includes(type)) return
    const { worker = true, workerUrl } = options?.docx ?? {}
    // The worker is on by default, but without an address there is nothing to start early.
    if (worker && workerUrl) startWorkerEarly(isBinary ? docWorkerUrl(workerUrl) : workerUrl)
    // What fails here fails again, and is told, when the document is opened.
    const views = isBinary ? [loadDocView] : [loadDocxView, () => import('./view/docx-converter')]
    // The empty catch keeps a failed import from becoming an unhandled rejection.
    for (const load of views) void load().catch(() => {})
  },
}
