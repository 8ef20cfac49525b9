/*
 * Joins two presentation packages into one, so that a viewer given this package gets the
 * definitions and handlers of both.
 */
import { pptRendererPackage } from '../../ppt/package'
import { pptxRendererPackage } from '../../pptx/package'
import type { RendererPackage } from '../../viewer'

const generations = [pptRendererPackage, pptxRendererPackage]

/** Both generations of presentations. */
export const presentationRendererPackage: RendererPackage = {
  id: 'paxel-renderer-presentation',
  label: 'Korvel Paxel presentation renderer',
  definitions: generations.flatMap(({ definitions }) => definitions),
  handlers: generations.flatMap(({ handlers }) => handlers),
  // The first generation that lists the extension does the preloading; an extension that neither
  // lists loads nothing.
  preload(type, options) {
    const generation = generations.find(({ definitions }) => definitions.some(row => row.extensions.includes(type)))
    generation?.preload?.(type, options)
  },
}
