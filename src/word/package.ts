import { translate } from '../locales'
import {
  type FileRenderHandler,
  findDefinitionById,
  type RenderContext,
  type RendererDefinition,
  type RendererPackage,
} from '../viewer'
import { detectWordInput } from './input-kind'

const ids = ['office-word-openxml', 'office-word-binary', 'open-document']
const definitions = ids.map(findDefinitionById).filter((row): row is RendererDefinition => row !== undefined)
if (definitions.length !== ids.length) {
  throw new Error('@paxel/renderer-word could not locate the shared Word renderer definitions.')
}

const loadDocxView = () => import('./view/docx-view')

const refuse = (type: string, { options }: RenderContext) => {
  throw new Error(translate(options, 'state.unsupported.message', { extension: `.${type}` }))
}

/** Opens a Word document as what its bytes are, whatever its name says. */
export const handleWordInput: FileRenderHandler = async (buffer, target, _type, context) => {
  const kind = detectWordInput(buffer)
  if (kind === 'openxml') return (await loadDocxView()).renderDocxDocument(buffer, target, context)
  return refuse('doc', context)
}

const renderOpenDocument: FileRenderHandler = async (_buffer, _target, type, context) => refuse(type, context)

export const wordRendererPackage: RendererPackage = {
  id: 'paxel-renderer-word',
  label: 'Korvel Paxel Word renderer',
  definitions,
  handlers: [
    { rendererId: 'office-word-openxml', handler: handleWordInput },
    { rendererId: 'office-word-binary', handler: handleWordInput },
    { rendererId: 'open-document', handler: renderOpenDocument },
  ],
  preload: () => void loadDocxView().catch(() => {}),
}
