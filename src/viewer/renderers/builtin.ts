import type { RendererHandlerEntry, ViewerOptions } from '../contract'
import { rendererDefinitions } from './catalogue'
import { createHandlerDispatcher, createRegistryWithLoaders, unsupportedFallbackHandler } from './dispatch'
import type { RendererRegistry } from './registry'

/** The renderers that come with the core. */
export const builtinRendererHandlers: readonly RendererHandlerEntry[] = [
  { rendererId: 'image', handler: async (...picture) => (await import('../image/view')).renderImage(...picture) },
]

const builtinIds = ['image']

/** The catalogue ("all"), the rows with a built-in renderer ("lite") or nothing, ready to load what can be loaded. */
export const createDefaultRendererBundle = ({
  builtinRenderers = 'all',
}: Pick<ViewerOptions, 'builtinRenderers'> = {}) => {
  const definitions =
    builtinRenderers === 'none'
      ? []
      : builtinRenderers === 'lite'
        ? rendererDefinitions.filter(({ id }) => builtinIds.includes(id))
        : rendererDefinitions
  const handlers = builtinRenderers === 'none' ? [] : builtinRendererHandlers
  const { registry, missingRendererIds } = createRegistryWithLoaders({ definitions, handlers })
  const dispatcher = createHandlerDispatcher({
    registry,
    handlers: builtinRendererHandlers,
    fallbackHandler: unsupportedFallbackHandler,
  })
  return { registry, dispatcher, missingRendererIds }
}

let shared: RendererRegistry | undefined

/** The registry of the whole catalogue, shared by every viewer of the page that is given no other. */
export const defaultRendererRegistry = () => (shared ??= createDefaultRendererBundle().registry)
