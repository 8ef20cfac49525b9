import {
  type FileRenderHandler,
  findDefinitionById,
  type RendererDefinition,
  type RendererPackage,
  startWorkerEarly,
} from '../viewer'
import { detectWordInput } from './input-kind'

const ids = ['office-word-openxml', 'office-word-binary', 'open-document']
const definitions = ids.map(findDefinitionById).filter((row): row is RendererDefinition => row !== undefined)
if (definitions.length !== ids.length) {
  throw new Error('@paxel/renderer-word could not locate the shared Word renderer definitions.')
}

const loadDocxView = () => import('./view/docx-view')

/** Opens a Word document as what its bytes are, whatever its name says. */
export const handleWordInput: FileRenderHandler = async (buffer, target, _type, context) => {
  const kind = detectWordInput(buffer)
  switch (kind) {
    case 'html':
    case 'text':
      return (await import('./view/word-text')).renderWordText(buffer, target, kind, context)
    case 'wordml': {
      const [{ convertWordMlToDocx }, { renderDocxDocument }] = await Promise.all([
        import('./view/wordml-conversion'),
        loadDocxView(),
      ])
      return renderDocxDocument(convertWordMlToDocx(buffer, target), target, context)
    }
    case 'openxml':
      return (await loadDocxView()).renderDocxDocument(buffer, target, context)
    default:
      return (await import('./view/doc-view')).renderDocDocument(buffer, target, context)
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
    if (!definitions[0]!.extensions.includes(type)) return
    // What fails here fails again, and is told, when the document is opened.
    for (const load of [loadDocxView, () => import('./view/docx-converter')]) void load().catch(() => {})
    const { worker = true, workerUrl } = options?.docx ?? {}
    if (worker && workerUrl) startWorkerEarly(workerUrl)
  },
}
