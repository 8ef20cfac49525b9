import { pptxRendererPackage } from '../../pptx/package'
import { findDefinitionById, type RendererDefinition, type RendererPackage } from '../../viewer'

const ids = ['office-presentation-binary', 'office-presentation']
const definitions = ids.map(findDefinitionById).filter((row): row is RendererDefinition => row !== undefined)
if (definitions.length !== ids.length) {
  throw new Error('@paxel/renderer-presentation could not locate the core presentation renderer definitions.')
}

/** Both generations of presentations. A definition without a handler is known by name and can't be opened. */
export const presentationRendererPackage: RendererPackage = {
  id: 'paxel-renderer-presentation',
  label: 'Korvel Paxel presentation renderer',
  definitions,
  handlers: [...pptxRendererPackage.handlers],
  preload(type) {
    if (pptxRendererPackage.definitions[0].extensions.includes(type)) pptxRendererPackage.preload?.(type)
  },
}
