/*
 * Connects file types to the handlers that draw them and wraps those handlers as loadable
 * renderers. `createRegistryWithLoaders` gives definitions a `load` made by `wrapRenderHandler`;
 * that calls `dispatchRender`, which finds the handler by extension and may pass the document on
 * once if the content turns out to be another format. The wrapper then sees to the view state and
 * returns a session whose `destroy` undoes both. A dispatcher's tables are filled when it is
 * created, so handlers have to be known by then.
 */
import type {
  FileRenderHandler,
  LoadRequest,
  RenderContext,
  RenderedView,
  RendererDefinition,
  RendererHandlerEntry,
  RenderSession,
} from '../contract'
import { createGenericViewStateProvider } from '../place/generic-view-state'
import { findViewStateProvider } from '../place/view-state'
import { normalizeExtension } from '../source/source'
import { buildUnsupportedState } from '../surface/preview-state'
import { findDefinitionById, rendererDefinitions } from './catalogue'
import { createRendererRegistry, type RendererRegistry } from './registry'

interface DispatcherSettings {
  registry?: RendererRegistry
  handlers?: readonly RendererHandlerEntry[]
  fallbackHandler?: FileRenderHandler
  /**
   * The pseudo extension under which the fallback handler is stored.
   */
  fallbackKey?: string
}

/** Finds the handler of a type, or the fallback. */
export const createHandlerDispatcher = ({
  registry = createRendererRegistry(rendererDefinitions),
  handlers = [],
  fallbackHandler,
  fallbackKey = 'error',
}: DispatcherSettings) => {
  // If a renderer id occurs twice, the later handler wins.
  const handlersByRendererId = new Map(handlers.map(({ rendererId, handler }) => [rendererId, handler]))
  const handlersByExtension = new Map<string, FileRenderHandler>()
  const missingRendererIds: string[] = []
  // Lookups normalize the type but this loop stores extensions as listed, so the registry has to
  // list them in normalized form. Where two definitions with handlers share an extension, the
  // later one gets it.
  for (const { id, extensions } of registry.list()) {
    const handler = handlersByRendererId.get(id)
    if (!handler) missingRendererIds.push(id)
    else for (const extension of extensions) handlersByExtension.set(extension, handler)
  }
  const fallback = normalizeExtension(fallbackKey)
  // Runs after the loop, so the fallback also replaces a handler that a definition registered
  // under the same key.
  if (fallbackHandler && fallback) handlersByExtension.set(fallback, fallbackHandler)
  const get = (type: string) => handlersByExtension.get(normalizeExtension(type))
  return {
    handlersByRendererId,
    handlersByExtension,
    missingRendererIds,
    get,
    // Unlike `get` and `has`, this counts the fallback as an answer.
    resolve: (type: string) => get(type) ?? get(fallback),
    has: (type: string) => get(type) !== undefined,
    listExtensions: () => [...handlersByExtension.keys()].sort(),
  }
}

type HandlerDispatcher = ReturnType<typeof createHandlerDispatcher>

interface Dispatch {
  dispatcher: HandlerDispatcher
  buffer: ArrayBuffer
  target: HTMLElement
  type?: string
  context: RenderContext
  throwOnMissingHandler?: boolean
}

/**
 * Calls the handler of a type. A handler that finds another format inside fails with an error that carries
 * `actualRendererId`; the document then goes to that renderer, once.
 */
export const dispatchRender = async (dispatch: Dispatch): Promise<RenderedView | undefined> => {
  const { dispatcher, buffer, target, context, throwOnMissingHandler } = dispatch
  const type = normalizeExtension(dispatch.type ?? '')
  // With a fallback in the dispatcher an unknown type still gets a handler, so
  // `throwOnMissingHandler` matters only without one.
  const handler = dispatcher.resolve(type)
  if (!handler) {
    if (throwOnMissingHandler) throw new Error(`No paxel renderer is registered for "${type}".`)
    return undefined
  }
  try {
    // The `await` is needed: a promise returned without it would reject outside this `try`, and
    // the redirect would never happen.
    return await handler(buffer, target, type, context)
  } catch (error) {
    // Copes with anything thrown, even null; an error without the field gives an empty id.
    const detectedRendererId = String((error as { actualRendererId?: unknown } | null)?.actualRendererId ?? '').trim()
    const actual = dispatcher.handlersByRendererId.get(detectedRendererId)
    // The original error goes on when the id is unknown here or leads back to the handler that has
    // just failed.
    if (!actual || actual === handler) throw error
    // A `.docx` that holds a workbook goes on as `xlsx`, the first extension of that definition.
    // Without a definition or extension the declared type is kept.
    const routedExtension = findDefinitionById(detectedRendererId)?.extensions[0] ?? type
    context.options.onDiagnostic?.({
      code: 'renderer-content-signature-redirect',
      level: 'warning',
      message: `File extension .${type} contains the ${detectedRendererId} container and was routed as .${routedExtension}.`,
      detail: { declaredExtension: type, detectedRendererId, routedExtension },
    })
    // Stands outside the `try`, so a second failure reaches the caller and two handlers can't send
    // a document back and forth.
    return actual(buffer, target, routedExtension, context)
  }
}

/**
 * The caller's `renderContext` is spread last and can replace any field set above it.
 */
const createRenderContext = ({ source, surface, options, signal, ...request }: LoadRequest): RenderContext => ({
  filename: source.filename,
  url: source.url,
  streamUrl: source.url,
  sourceFile: source.file,
  signal,
  options,
  surface,
  registerExportAdapter: request.registerExportAdapter,
  registerThumbnailAdapter: request.registerThumbnailAdapter,
  ...request.renderContext,
})

/**
 * Calls just one method, in this order of preference, so a view that offers several isn't torn
 * down twice.
 */
const releaseView = async (view: RenderedView) => {
  if (view.unmount) await view.unmount()
  else if (view.$destroy) await view.$destroy()
  else await view.destroy?.()
}

interface HandlerWrapping {
  handler: FileRenderHandler
  rendererId?: string
  /** The handler reads URLs and files itself and may get no bytes. */
  allowUrlSource?: boolean
  getTarget?(request: LoadRequest): HTMLElement
  createContext?(request: LoadRequest): RenderContext
  destroy?(view: RenderedView, request: LoadRequest): Promise<void> | void
}

/** Makes a handler into the `load` of a definition: every view gets a kept place, and the initial one is restored. */
export const wrapRenderHandler =
  ({
    handler,
    rendererId,
    allowUrlSource = false,
    getTarget = request => request.surface.container,
    createContext = createRenderContext,
    destroy = releaseView,
  }: HandlerWrapping) =>
  async (request: LoadRequest): Promise<RenderSession> => {
    const { source, options } = request
    // Missing bytes are accepted only if the handler allows it and there is a URL or file to read
    // instead. An empty buffer object still counts as a source.
    if (!source.buffer && !(allowUrlSource && (source.url || source.file))) {
      throw new Error('FileRenderHandler renderer requires an ArrayBuffer source.')
    }
    const target = getTarget(request)
    // A handler that reads the source itself gets a buffer of zero bytes here. If it throws, there
    // is no view yet and nothing to release.
    const view = await handler(source.buffer ?? new ArrayBuffer(0), target, source.extension, createContext(request))
    // This only keeps an early failure from being reported as an unhandled rejection; whoever
    // awaits `opened` later still sees it.
    view.opened?.catch(() => {}) // It may fail long before anybody asks for it.
    let generic: ReturnType<typeof createGenericViewStateProvider> | undefined
    // The state provider goes before the view it watches, and `finally` releases the view even if
    // that first step throws.
    const release = async () => {
      try {
        generic?.destroy()
      } finally {
        await destroy(view, request)
      }
    }
    try {
      // Asked only after the handler has run, so that a provider of its own takes precedence over
      // the generic one.
      if (!findViewStateProvider(target)) {
        generic = createGenericViewStateProvider({ host: target, renderer: rendererId || source.extension })
      }
      if (options.initialViewState) {
        const apply = { action: 'restore', source: 'initial' } as const
        // Looked up again because the provider may have been created just above. One without
        // `applyState` is passed over.
        await findViewStateProvider(target)?.applyState?.(options.initialViewState, apply)
      }
    } catch (error) {
      // The caller gets no session after a failure and could not remove the view itself, so it is
      // released here before the error goes on.
      await release()
      throw error
    }
    return { rendered: view, destroy: release }
  }

interface LoaderSettings extends Pick<HandlerWrapping, 'getTarget' | 'createContext' | 'destroy'> {
  definitions?: readonly RendererDefinition[]
  handlers: readonly RendererHandlerEntry[]
}

/** A registry whose definitions can load where a handler is given for them; the others are known by name only. */
export const createRegistryWithLoaders = ({
  definitions = rendererDefinitions,
  handlers,
  ...wrapping
}: LoaderSettings) => {
  const registry = createRendererRegistry(definitions)
  const dispatcher = createHandlerDispatcher({ registry, handlers })
  // One handler serves all definitions: the extension of the source picks the renderer, not the
  // definition whose `load` was called. A redirect can thus reach any handler given here. The `!`
  // holds for missing handlers because those throw instead of giving undefined.
  const handler: FileRenderHandler = async (buffer, target, type, context) =>
    (await dispatchRender({ dispatcher, buffer, target, type, context, throwOnMissingHandler: true }))!
  const loadable = registry.list().map(definition => {
    // Definitions without a handler stay as they are and are reported in `missingRendererIds`.
    if (!dispatcher.handlersByRendererId.has(definition.id)) return definition
    // `allowUrlSource` isn't among the settings passed on, so these loaders always need bytes.
    return { ...definition, load: wrapRenderHandler({ ...wrapping, handler, rendererId: definition.id }) }
  })
  return {
    registry: createRendererRegistry(loadable),
    dispatcher,
    missingRendererIds: dispatcher.missingRendererIds,
  }
}

/** Shows in plain words that nothing opens the type. */
export const unsupportedFallbackHandler: FileRenderHandler = async (_bytes, target, type, { options }) => {
  const { message, description } = buildUnsupportedState(type, undefined, options)
  // Elements are made by the target's own document, which need not be the global one.
  const page = target.ownerDocument
  const block = page.createElement('div')
  block.style.cssText = 'margin-top:80px;text-align:center'
  for (const text of [message, description]) {
    // Set as plain text, so markup in a message is shown and not interpreted; an empty text gets
    // no paragraph.
    if (text) block.appendChild(page.createElement('p')).textContent = text
  }
  // Also clears whatever the target held before. Unmounting does nothing, so the message stays
  // until something else replaces it.
  target.replaceChildren(block)
  return { $el: target, unmount() {} }
}
