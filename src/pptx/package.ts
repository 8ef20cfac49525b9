import { beginsWith } from '../codecs/binary/binary'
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
  definitions: [
    {
      ...definition,
      /** Old presentations under a new name go to whoever opens those. So do locked ones, which look the same. */
      resolveSourceType: ({ extension, buffer }) =>
        buffer &&
        definition.extensions.includes(extension) &&
        beginsWith(new Uint8Array(buffer), [0xd0, 0xcf, 0x11, 0xe0])
          ? 'ppt'
          : undefined,
    },
  ],
  handlers: [{ rendererId: 'office-presentation', handler: renderPaxelPresentation }],
  preload: () => void loadView().catch(() => {}),
}
