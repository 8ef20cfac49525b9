import { type FileRenderHandler, findDefinitionById, type RendererPackage } from '../viewer'

const definition = findDefinitionById('office-presentation')
if (!definition) {
  throw new Error('@paxel/renderer-pptx could not locate the core PPTX renderer definition.')
}
export const presentationRendererDefinition = definition

const loadView = () => import('./view/presentation-view')

/** Shows a PowerPoint package as a column of slides. */
export const renderPaxelPresentation: FileRenderHandler = async (buffer, target, _type, context) =>
  (await loadView()).renderPresentation(buffer, target, context)

export default renderPaxelPresentation

export const pptxRendererPackage: RendererPackage = {
  id: 'paxel-renderer-pptx',
  label: 'Korvel Paxel PPTX renderer',
  definitions: [presentationRendererDefinition],
  handlers: [{ rendererId: 'office-presentation', handler: renderPaxelPresentation }],
  preload: () => void loadView().catch(() => {}),
}
