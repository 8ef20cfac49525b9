/*
 * Takes a document through unloading the previous one, finding its type and renderer, making a
 * surface and opening a session, and keeps the result in `shown`, which the rest of the viewer
 * reads. Each load draws a version from the shared request controller and checks it again between
 * its waits; one that was overtaken or aborted takes back what it made and answers undefined. Page
 * hooks are awaited on the way, so a slow hook delays a load or unload and a throwing one rejects
 * it.
 */
import type {
  DocumentSource,
  ExportAdapter,
  LifecyclePhase,
  LoadRequest,
  RenderSession,
  RenderSurface,
  SourceDescriptor,
  ThumbnailAdapter,
  ViewerEvent,
  ViewerOptions,
} from './contract'
import type { DocumentControls } from './document-controls'
import { buildLifecyclePayload } from './lifecycle'
import { type createRequestController, mergeAbortSignals } from './load-requests'
import { findRendererDefinition } from './renderers/registry'
import type { createRegistryPreparation } from './renderers/registry-preparation'
import { describeSource } from './source/source'
import { isAbortError } from './surface/error-text'
import { renderErrorPanel, renderMissingRendererPanel } from './surface/preview-state'
import { applySurfaceLook, createRenderSurface } from './surface/surface'
import { withinTimeLimit } from './time-limit'

/** What the viewer holds of the document that it shows, loads or failed to show. */
interface Shown {
  source?: SourceDescriptor
  /**
   * Undefined when no renderer definition matches the source.
   */
  rendererId?: string
  surface?: RenderSurface
  /**
   * Set only after the renderer has opened the document and the load is still current, so its
   * presence means that a document is really shown.
   */
  session?: RenderSession
  exportAdapter?: ExportAdapter | null
  thumbnailAdapter?: ThumbnailAdapter | null
}

interface LoaderSettings {
  content: HTMLElement
  getOptions(): ViewerOptions
  emit(event: ViewerEvent): void
  /** Ends every load. */
  signal?: AbortSignal
  requests: ReturnType<typeof createRequestController>
  preparation: ReturnType<typeof createRegistryPreparation>
  getControls(): DocumentControls
  /** What a renderer may ask of the viewer, as long as its document is the current one. */
  createRenderContext(isCurrent: () => boolean): LoadRequest['renderContext']
}

const hookNames = {
  'load-start': 'onLoadStart',
  'load-complete': 'onLoadComplete',
  'unload-start': 'onUnloadStart',
  'unload-complete': 'onUnloadComplete',
} as const

/** Slides keep their own proportions; every other document fills the viewer. */
const ownHeight = ['office-presentation', 'office-presentation-binary']

/** Loads and unloads documents, one at a time: when loads overlap, only the newest shows and reports anything. */
export const createDocumentLoader = (settings: LoaderSettings) => {
  const { content, getOptions, emit, requests, preparation, getControls } = settings
  let shown: Shown = {}
  let unloading: Promise<void> | undefined

  const emitLifecycle = async (
    phase: LifecyclePhase,
    source: SourceDescriptor,
    version: number,
    more: { startedAt?: number; reason?: string } = {},
  ) => {
    const payload = buildLifecyclePayload({ phase, source, version, ...more })
    // The hook runs to its end before the event goes out. If it throws, the event is not sent and
    // the error reaches the load or unload that was reporting.
    await getOptions().hooks?.[hookNames[phase]]?.(payload)
    emit({ type: phase, payload })
  }

  const removeSurface = (surface: RenderSurface) => {
    if (surface.host.parentNode === content) surface.host.remove()
    // An overtaken load also comes here with its own surface, and must not clear the one that a
    // newer load has put in the record.
    if (shown.surface === surface) shown.surface = undefined
  }

  // --- Unloading ---

  /** Takes the document out of the viewer; whatever fails on the way, nothing of it stays. */
  const release = async () => {
    const { session, surface } = shown
    // Cleared before the wait, so nobody finds a session that is being destroyed and a second
    // release does not destroy it again.
    shown.session = undefined
    try {
      await session?.destroy()
    } finally {
      if (surface) removeSurface(surface)
      // Replaced before `detach` runs, so the controls let go with the viewer's element as their
      // root and no longer see the old surface.
      shown = {}
      getControls().detach()
    }
  }

  /** Overlapping requests wait for one another, so that a document is released once. */
  const unloadCurrent = async (reason: string) => {
    // Whoever started the other unload hears of its failure.
    while (unloading) await unloading.catch(() => {})
    // Read only after the waiting, because the other unload has replaced the record. Of two
    // overlapping calls, the second then usually finds nothing and returns without sending events.
    const { source, session, surface } = shown
    if (!source && !session && !surface) return
    // Kept for both unload events, since the version may move on in between. When a load replaces
    // a document, its own new version is already drawn and is the one used here.
    const { version } = requests
    const startedAt = Date.now()
    const letGo = async () => {
      if (source) await emitLifecycle('unload-start', source, version, { reason })
      await release()
    }
    unloading = letGo()
    try {
      await unloading
    } finally {
      // Must be cleared after a failure too, or the calls waiting in the loop above would never
      // leave it.
      unloading = undefined
    }
    // Nobody waits for this any more, so the page may load the next document from here.
    getControls().reportZoom()
    if (source) await emitLifecycle('unload-complete', source, version, { reason, startedAt })
  }

  // --- Loading ---

  const resolveType = async (source: SourceDescriptor, signal: AbortSignal) => {
    const { filename, extension, url, file, buffer } = source
    for (const definition of preparation.registry.list()) {
      const query = { filename, extension, url, file, buffer, mimeType: file?.type, signal }
      // Definitions are asked one after another in the registry's order, and the first answer that
      // is not blank wins: ' docx ' gives 'docx', while '  ' passes the question on. If none
      // answers, the extension from the description stays.
      const type = (await definition.resolveSourceType?.(query))?.trim()
      if (type) return type
    }
    return extension
  }

  const createSurface = (rendererId: string | undefined) => {
    const options = getOptions()
    const surface = createRenderSurface(content, options)
    // Without a renderer the id becomes an empty string, which is not in the list, so the
    // missing-renderer panel also gets the full height.
    if (!ownHeight.includes(rendererId ?? '')) surface.host.style.height = surface.container.style.height = '100%'
    applySurfaceLook(surface, options)
    return surface
  }

  const createLoadRequest = (
    source: SourceDescriptor,
    surface: RenderSurface,
    signal: AbortSignal,
    version: number,
  ): LoadRequest => {
    // Bound to the version of this load, so a renderer that registers an adapter after being
    // overtaken does not put it on the next document.
    const isCurrent = () => requests.isCurrent(version)
    return {
      source,
      surface,
      options: getOptions(),
      signal,
      registerExportAdapter(adapter) {
        if (isCurrent()) shown.exportAdapter = adapter
      },
      registerThumbnailAdapter(adapter) {
        if (isCurrent()) shown.thumbnailAdapter = adapter
      },
      renderContext: settings.createRenderContext(isCurrent),
    }
  }

  /** Answers the shown document; undefined when it was overtaken, aborted or nothing opens it. */
  const load = async (input: DocumentSource, { signal: outside }: { signal?: AbortSignal } = {}) => {
    // Drawn before the first wait, so an older load sees at its next check that it was overtaken.
    const version = requests.createVersion()
    const abort = requests.createAbortController()
    const signal = mergeAbortSignals(abort, [settings.signal, outside])
    // Covers both ways of losing the right to go on: a newer request, or an abort by the viewer's
    // signal, the caller's or this load's own.
    const isStale = () => !requests.isCurrent(version) || signal.aborted
    const giveUp = () => requests.clearAbortController(abort)

    await unloadCurrent('replace')
    await preparation.prepare()
    if (!requests.isCurrent(version)) return undefined

    const described = describeSource(input)
    let source = described
    try {
      source = { ...described, extension: await resolveType(described, signal) }
    } catch (error) {
      giveUp()
      // An error in a load that no longer counts is swallowed; only a current load rejects.
      if (isStale() || isAbortError(error)) return undefined
      throw error
    }
    if (isStale()) return giveUp()

    const definition = findRendererDefinition(preparation.registry, source)
    // Stored before `load-start`, so the hook and the event's listeners already find the new
    // source and renderer through the viewer.
    shown = { source, rendererId: definition?.id }
    const startedAt = Date.now()
    await emitLifecycle('load-start', source, version)
    if (isStale()) return giveUp()

    const surface = createSurface(definition?.id)
    shown.surface = surface
    const controls = getControls()
    // A definition without `load` is treated like none at all. The panel counts as a completed
    // load, but no session is stored and the answer is undefined.
    if (!definition?.load) {
      renderMissingRendererPanel(surface.container, source.extension, getOptions())
      await controls.watermark.show()
      controls.reportZoom()
      await emitLifecycle('load-complete', source, version, { startedAt })
      return undefined
    }

    let session: RenderSession
    try {
      const { load: open } = definition
      session = await withinTimeLimit({
        work: limited => open(createLoadRequest(source, surface, limited, version)),
        // A session handed over here never reaches the code below, so it is destroyed on the spot.
        release: late => late.destroy(),
        signal,
        options: getOptions(),
      })
    } catch (error) {
      if (isStale() || isAbortError(error)) {
        removeSurface(surface)
        return giveUp()
      }
      // Drops adapters that the renderer registered before it failed. Source and surface stay in
      // the record, so the error panel remains until the next unload.
      shown.exportAdapter = shown.thumbnailAdapter = undefined
      renderErrorPanel(surface.container, source.extension, error, getOptions())
      controls.reportZoom()
      throw error
    }
    if (isStale()) {
      try {
        await session.destroy()
      } finally {
        // In `finally`, so the surface goes even when destroying the unwanted session fails; that
        // error still reaches the caller.
        removeSurface(surface)
        giveUp()
      }
      return undefined
    }

    // Stored before `attach`, because the fit controller asks `isShown`, which looks for the
    // session.
    shown.session = session
    await controls.attach(getOptions().initialViewState)
    if (isStale()) {
      // The load that overtook this one may have released the document already.
      if (shown.session === session && shown.surface === surface) await unloadCurrent('replace')
      else removeSurface(surface)
      return giveUp()
    }
    // `attach` looked the providers up before its waits; a second look catches what was registered
    // during them, before the zoom is reported.
    controls.refreshProviders()
    controls.reportZoom()
    await emitLifecycle('load-complete', source, version, { startedAt })
    controls.fit.measureAgain()
    return session
  }

  return {
    // A getter, because `shown` is reassigned. A plain property would keep the first, empty
    // record.
    get shown() {
      return shown
    },
    load,
    unload: unloadCurrent,
    release,
  }
}
