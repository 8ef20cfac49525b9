import { translate } from '../locales'
import type {
  ApplyViewStateOptions,
  DocumentAnchor,
  DocumentSource,
  ExportAdapter,
  FitMode,
  LifecyclePayload,
  LifecyclePhase,
  LoadRequest,
  NestedRenderOptions,
  OperationAvailability,
  OperationName,
  RenderContext,
  RenderSession,
  RenderSurface,
  SourceDescriptor,
  TextChunkOptions,
  ThumbnailAdapter,
  ViewerEvent,
  ViewerOptions,
  ViewState,
  ZoomState,
} from './contract'
import { buildLifecyclePayload, buildOperationContext } from './lifecycle'
import { createRequestController, mergeAbortSignals } from './load-requests'
import {
  availabilityFromDefinition,
  availabilityWithoutRenderer,
  isOperationPermitted,
  mergeZoomAvailability,
  runOperationGuard,
} from './operations'
import { downloadOriginalSource, saveBlobAs } from './output/download'
import { isRestorableViewState } from './place/view-state'
import { createViewStateController } from './place/view-state-controller'
import { findRendererDefinition, type RendererRegistry } from './renderers/registry'
import { createRegistryPreparation } from './renderers/registry-preparation'
import { createDocumentFeatures } from './search/document-features'
import { describeSource, downloadSourceOf } from './source/source'
import { isAbortError } from './surface/error-text'
import { renderErrorPanel, renderMissingRendererPanel } from './surface/preview-state'
import { applySurfaceBackground, createRenderSurface } from './surface/surface'
import { createFitController } from './zoom/fit-controller'
import { createZoomController } from './zoom/zoom-controller'

export interface ViewerSettings {
  options?: ViewerOptions
  /** Used in "extend" mode; packages are installed into this very registry. */
  registry?: RendererRegistry
  onEvent?(event: ViewerEvent): void
  /** Ends every load of this viewer. */
  signal?: AbortSignal
  renderPurpose?: string
}

const hookNames = {
  'load-start': 'onLoadStart',
  'load-complete': 'onLoadComplete',
  'unload-start': 'onUnloadStart',
  'unload-complete': 'onUnloadComplete',
} as const

/** Slides keep their own proportions; every other document fills the viewer. */
const ownHeight = ['office-presentation', 'office-presentation-binary']

/** What the viewer holds of the document that it shows, loads or failed to show. */
interface Shown {
  source?: SourceDescriptor
  rendererId?: string
  surface?: RenderSurface
  session?: RenderSession
  exportAdapter?: ExportAdapter | null
  thumbnailAdapter?: ThumbnailAdapter | null
}

/**
 * Shows one document at a time in an element. Each `load` replaces the document before it; when loads overlap, only the
 * newest shows and reports anything. Every operation of an embedding page goes through the answer.
 */
export const createViewer = (content: HTMLElement, settings: ViewerSettings = {}) => {
  let options: ViewerOptions = settings.options ?? {}
  let shown: Shown = {}
  let unloading: Promise<void> | undefined
  const { renderPurpose = 'preview' } = settings
  const requests = createRequestController()
  const preparation = createRegistryPreparation(
    () => options,
    () => settings.registry,
  )

  const emit = (event: ViewerEvent) => settings.onEvent?.(event)
  const root = () => shown.surface?.container ?? content

  // --- Operations and what is available ---

  const guard = (operation: OperationName) =>
    runOperationGuard({
      context: buildOperationContext(operation, shown.source ?? describeSource({}), requests.version, options),
      options,
      onBefore: payload => emit({ type: 'operation-before', payload }),
      onCancel: payload => emit({ type: 'operation-cancel', payload }),
      onError(error) {
        throw error
      },
    })

  const getRenderer = (extension?: string) => {
    const { registry } = preparation
    if (extension !== undefined) return findRendererDefinition(registry, { extension })
    return shown.rendererId ? registry.getById(shown.rendererId) : findRendererDefinition(registry, shown.source ?? {})
  }
  const getCapabilities = (extension?: string): OperationAvailability => {
    const definition = getRenderer(extension)
    const availability = definition
      ? availabilityFromDefinition(definition, shown.session)
      : availabilityWithoutRenderer(extension ?? shown.source?.extension ?? '')
    // Copies on paper and as HTML are not built yet, whatever a renderer offers for them.
    return mergeZoomAvailability({ ...availability, print: false, exportHtml: false }, zoom.getState())
  }
  const reportZoom = (payload: ZoomState = zoom.getState()) => {
    emit({ type: 'zoom-change', payload })
    emit({ type: 'operation-availability-change', payload: getCapabilities() })
  }
  const refreshProviders = () => {
    zoom.refreshProvider()
    viewState.refreshProvider()
  }

  const zoom = createZoomController({
    root,
    gestures: () => options.zoomGestures,
    beforeZoom: guard,
    onChange: reportZoom,
  })
  const fit = createFitController({
    root,
    getFit: () => options.fit,
    onFit(payload) {
      refreshProviders()
      reportZoom()
      emit({ type: 'fit-change', payload })
    },
  })
  const viewState = createViewStateController({
    root,
    onChange(payload) {
      const byReader = payload.source === 'user' || payload.source === 'api'
      if (byReader && payload.action !== 'fit') fit.markUserInteraction()
      emit({ type: 'view-state-change', payload })
    },
  })
  const features = createDocumentFeatures({
    root,
    searchOptions: () => options.search,
    getAiOptions: () => options.ai,
    onSearchChange: payload => emit({ type: 'search-change', payload }),
    onLocationChange: payload => emit({ type: 'location-change', payload }),
  })
  zoom.observe()
  viewState.observe()
  fit.observe()

  // --- Loading and unloading ---

  const emitLifecycle = async (
    phase: LifecyclePhase,
    source: SourceDescriptor,
    version: number,
    more: { startedAt?: number; reason?: string } = {},
  ) => {
    const payload: LifecyclePayload = buildLifecyclePayload({ phase, source, version, ...more })
    await options.hooks?.[hookNames[phase]]?.(payload)
    emit({ type: phase, payload })
  }

  const removeSurface = (surface: RenderSurface) => {
    if (surface.host.parentNode === content) surface.host.remove()
    if (shown.surface === surface) shown.surface = undefined
  }

  /** Takes the document out of the viewer; whatever fails on the way, nothing of it stays. */
  const release = async () => {
    const { session, surface } = shown
    shown.session = undefined
    try {
      await features.clearDocumentState()
    } finally {
      try {
        await session?.destroy()
      } finally {
        if (surface) removeSurface(surface)
        shown = {}
        zoom.clearProvider()
        viewState.clearProvider()
        fit.resetAutoFit()
      }
    }
  }

  const unloadShown = async (reason: string) => {
    const { source } = shown
    const { version } = requests
    const startedAt = Date.now()
    if (source) await emitLifecycle('unload-start', source, version, { reason })
    await release()
    reportZoom()
    if (source) await emitLifecycle('unload-complete', source, version, { reason, startedAt })
  }

  /** Overlapping requests wait for one another, so that a document is released once. */
  const unloadCurrent = async (reason: string) => {
    // Whoever started the other unload hears of its failure.
    while (unloading) await unloading.catch(() => {})
    if (!shown.source && !shown.session && !shown.surface) return
    unloading = unloadShown(reason)
    try {
      await unloading
    } finally {
      unloading = undefined
    }
  }

  const resolveType = async (source: SourceDescriptor, signal: AbortSignal) => {
    const { filename, extension, url, file, buffer } = source
    for (const definition of preparation.registry.list()) {
      const query = { filename, extension, url, file, buffer, mimeType: file?.type, signal }
      const type = (await definition.resolveSourceType?.(query))?.trim()
      if (type) return type
    }
    return extension
  }

  const createSurface = (rendererId: string | undefined) => {
    const surface = createRenderSurface(content, options)
    if (!ownHeight.includes(rendererId ?? '')) surface.host.style.height = surface.container.style.height = '100%'
    applySurfaceBackground(surface.host, options)
    surface.host.dataset.viewerTheme = options.theme ?? 'system'
    return surface
  }

  const load = async (input: DocumentSource, { signal: outside }: { signal?: AbortSignal } = {}) => {
    const version = requests.createVersion()
    const abort = requests.createAbortController()
    const signal = mergeAbortSignals(abort, [settings.signal, outside])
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
      if (isStale() || isAbortError(error)) return undefined
      throw error
    }
    if (isStale()) return giveUp()

    const definition = findRendererDefinition(preparation.registry, source)
    shown = { source, rendererId: definition?.id }
    const startedAt = Date.now()
    await emitLifecycle('load-start', source, version)
    if (isStale()) return giveUp()

    const surface = createSurface(definition?.id)
    shown.surface = surface
    if (!definition?.load) {
      renderMissingRendererPanel(surface.container, source.extension, options)
      reportZoom()
      await emitLifecycle('load-complete', source, version, { startedAt })
      return undefined
    }

    let session: RenderSession
    try {
      session = await definition.load(createLoadRequest(source, surface, signal, version))
    } catch (error) {
      if (isStale() || isAbortError(error)) {
        removeSurface(surface)
        return giveUp()
      }
      shown.exportAdapter = shown.thumbnailAdapter = undefined
      renderErrorPanel(surface.container, source.extension, error, options)
      reportZoom()
      throw error
    }
    if (isStale()) {
      try {
        await session.destroy()
      } finally {
        removeSurface(surface)
        giveUp()
      }
      return undefined
    }

    shown.session = session
    /** Ends a load that was overtaken after its document stood; the overtaking one may have released it already. */
    const endLate = async () => {
      if (shown.session === session && shown.surface === surface) await unloadCurrent('replace')
      else removeSurface(surface)
      giveUp()
    }
    refreshProviders()
    features.expectDocument()
    await fit.applyInitialFit({ skip: isRestorableViewState(options.initialViewState) })
    if (isStale()) return endLate()
    refreshProviders()
    reportZoom()
    await emitLifecycle('load-complete', source, version, { startedAt })
    return session
  }

  const createLoadRequest = (
    source: SourceDescriptor,
    surface: RenderSurface,
    signal: AbortSignal,
    version: number,
  ): LoadRequest => {
    const whileCurrent =
      <Value>(use: (value: Value) => void) =>
      (value: Value) => {
        if (requests.isCurrent(version)) use(value)
      }
    return {
      source,
      surface,
      options,
      signal,
      registerExportAdapter: whileCurrent(registerExportAdapter),
      registerThumbnailAdapter: whileCurrent(registerThumbnailAdapter),
      renderContext: {
        renderPurpose,
        renderNestedBuffer,
        requestSnapshotDownload: make => downloadSnapshot(make, () => requests.isCurrent(version)),
      },
    }
  }

  // --- What renderers ask for ---

  const registerExportAdapter = (adapter: ExportAdapter | null) => {
    shown.exportAdapter = adapter
  }
  const registerThumbnailAdapter = (adapter: ThumbnailAdapter | null) => {
    shown.thumbnailAdapter = adapter
  }

  const renderNestedBuffer = async (
    buffer: ArrayBuffer,
    extension: string,
    target: HTMLElement,
    nested: NestedRenderOptions = {},
  ): Promise<{ $el: HTMLElement; destroy(): Promise<void> } | undefined> => {
    const viewer = createViewer(target, {
      registry: preparation.registry,
      options: {
        ...(nested.options ?? options),
        autoRenderers: false,
        rendererMode: 'extend',
        renderers: undefined,
        preset: undefined,
        presets: undefined,
      },
      signal: nested.signal,
      renderPurpose: nested.renderPurpose ?? renderPurpose,
    })
    try {
      const filename = nested.filename ?? `attachment.${extension || 'bin'}`
      await viewer.load({ buffer, filename, type: extension }, { signal: nested.signal })
    } catch (error) {
      await viewer.destroy('replace')
      throw error
    }
    if (nested.signal?.aborted) {
      await viewer.destroy('replace')
      return undefined
    }
    return { $el: target, destroy: () => viewer.destroy() }
  }

  const downloadSnapshot = async (
    make: Parameters<RenderContext['requestSnapshotDownload']>[0],
    isCurrent: () => boolean,
  ) => {
    const isAllowed = () =>
      isCurrent() &&
      isOperationPermitted(options.toolbar, 'download') &&
      isOperationPermitted(options.toolbar, 'export-html')
    if (!isAllowed() || !(await guard('download')) || !isAllowed()) return false
    const { watermark } = options
    const before = JSON.stringify(watermark)
    const { blob, filename } = await make(
      watermark && typeof watermark === 'object' ? Object.freeze({ ...watermark }) : watermark,
    )
    if (!isAllowed() || JSON.stringify(options.watermark) !== before) return false
    saveBlobAs(blob, filename)
    return true
  }

  const zoomStep = async (step: () => Promise<ZoomState>) => {
    fit.markUserInteraction()
    const state = await step()
    reportZoom(state)
    return state
  }

  return {
    container: content,
    /** Installs what the options name, so that `getRenderer` can answer before the first load. */
    prepare: () => preparation.prepare(),
    /** Answers the shown document; undefined when it was overtaken, aborted or nothing opens it. */
    load,
    async unload(reason = 'replace') {
      requests.createVersion()
      await unloadCurrent(reason)
    },
    async destroy(reason = 'component-unmount') {
      requests.createVersion()
      try {
        await unloadCurrent(reason)
      } catch (error) {
        // A hook that throws must not keep the document alive.
        await release()
        throw error
      } finally {
        features.destroyDocumentFeatures()
        zoom.destroy()
        viewState.destroy()
        fit.destroy()
      }
    },
    /** Merges into the options. Renderers and their sections count from the next load on. */
    updateOptions(changes: Partial<ViewerOptions>) {
      const refits = 'fit' in changes && changes.fit !== options.fit
      options = { ...options, ...changes }
      if (shown.surface) {
        applySurfaceBackground(shown.surface.host, options)
        shown.surface.host.dataset.viewerTheme = options.theme ?? 'system'
      }
      if (!refits) return
      fit.resetAutoFit()
      fit.scheduleFit('resize')
    },
    getCapabilities,
    getRenderer,
    getSource: () => shown.source,
    registerExportAdapter,
    getExportAdapter: () => shown.exportAdapter,
    registerThumbnailAdapter,
    getThumbnailAdapter: () => shown.thumbnailAdapter,
    async download({ filename }: { filename?: string } = {}) {
      const source = downloadSourceOf(shown.source)
      await downloadOriginalSource({ source, filename, guard: () => guard('download'), options })
    },
    async exportHtml(_request: { download?: boolean; filename?: string; title?: string } = {}): Promise<string> {
      throw new Error(translate(options, 'error.noExportContent'))
    },
    async print(_request: PrintRequest = {}): Promise<void> {
      throw new Error(translate(options, 'error.printUnavailable'))
    },
    async printWithMask(_request: PrintRequest = {}): Promise<void> {
      throw new Error(translate(options, 'error.printUnavailable'))
    },
    zoomIn: () => zoomStep(zoom.zoomIn),
    zoomOut: () => zoomStep(zoom.zoomOut),
    resetZoom: () => zoomStep(zoom.resetZoom),
    async fitToView(mode?: FitMode | ViewerOptions['fit']) {
      const result = await fit.fit(mode)
      refreshProviders()
      reportZoom()
      return result
    },
    getZoomState: zoom.getState,
    getViewState: viewState.getState,
    applyViewState(state: ViewState, apply?: ApplyViewStateOptions) {
      fit.markUserInteraction()
      return viewState.applyState(state, apply)
    },
    search: features.searchDocument,
    clearSearch: features.clearDocumentSearch,
    nextSearchResult: features.nextSearchResult,
    previousSearchResult: features.previousSearchResult,
    getSearchState: features.getSearchState,
    collectDocumentAnchors: () => features.collectDocumentAnchors({ notify: false }),
    getCurrentDocumentAnchor: features.getCurrentDocumentAnchor,
    scrollToDocumentAnchor: (anchor: DocumentAnchor | string | number) => features.scrollToLoadedAnchor(anchor),
    scrollToLine: (line: number) => features.scrollToLine(line),
    getDocumentTextChunks: (chunks?: TextChunkOptions) => features.getDocumentTextChunks(chunks),
  }
}

export interface PrintRequest {
  autoPrint?: boolean
  openWindow?(): Window | null | undefined
  printWindow?: Window
  title?: string
  watermarkInlineStyle?: string
  mask?: unknown
}

export type Viewer = ReturnType<typeof createViewer>
