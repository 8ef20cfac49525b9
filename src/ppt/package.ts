/*
 * Connects the presentation view to the viewer. When the module loads, it looks up the definition
 * in the viewer's list, and the package object joins that to a handler which hands the bytes to
 * the view. The view's code arrives by dynamic import, on the first render or on preload,
 * whichever comes first.
 */
import { beginsWith } from '../codecs/binary/binary'
import {
  type FileRenderHandler,
  findDefinitionById,
  type RendererPackage,
  resolveAssetBase,
  resolvePptWorkerUrl,
  startWorkerEarly,
} from '../viewer'

const definition = findDefinitionById('office-presentation-binary')
if (!definition) {
  throw new Error('@paxel/renderer-ppt could not locate the core PPT renderer definition.')
}
export const binaryPresentationRendererDefinition = definition

/**
 * The module loader keeps a module once it has loaded, so a render after preload reuses it and
 * importing this package alone doesn't load the view.
 */
const loadView = () => import('./view/presentation-view')

/** Shows a PowerPoint 97–2003 file as a column of slides. */
export const renderPaxelBinaryPresentation: FileRenderHandler = async (bytes, target, _type, context) =>
  (await loadView()).renderBinaryPresentation(bytes, target, context)

export default renderPaxelBinaryPresentation

export const pptRendererPackage: RendererPackage = {
  id: 'paxel-renderer-ppt',
  label: 'Korvel Paxel PPT renderer',
  definitions: [
    {
      ...definition,
      /** Newer presentations under an old name go to whoever opens those. */
      resolveSourceType: ({ extension, buffer }) =>
        buffer && definition.extensions.includes(extension) && beginsWith(new Uint8Array(buffer), [0x50, 0x4b])
          ? 'pptx'
          : undefined,
    },
  ],
  handlers: [{ rendererId: 'office-presentation-binary', handler: renderPaxelBinaryPresentation }],
  preload(_type, options) {
    loadView().catch(() => {}) // The handler meets the same failure.
    startWorkerEarly(resolvePptWorkerUrl(options?.presentation, resolveAssetBase(document)), { type: 'module' })
  },
}
