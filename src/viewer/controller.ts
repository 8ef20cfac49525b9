/*
 * Builds a viewer for one element out of a loader, a set of document controls and a shared request
 * controller, and answers the object that a page works with. The loader owns the record of the
 * current document; the code here reads it afresh through `loader.shown` at each use, because
 * loading and releasing replace that object. Loader and controls need one another, so each reaches
 * the other through functions that run later. Options sit in one variable that `updateOptions`
 * replaces, and loader and controls read it through `getOptions`.
 */
import type {
  ApplyViewStateOptions,
  DocumentAnchor,
  ExportAdapter,
  FitMode,
  OperationAvailability,
  OperationName,
  TextChunkOptions,
  ThumbnailAdapter,
  ViewerEvent,
  ViewerOptions,
  ViewState,
  ZoomState,
} from './contract'
import { createDocumentControls } from './document-controls'
import { createDocumentLoader } from './document-loader'
import { buildOperationContext } from './lifecycle'
import { createRequestController } from './load-requests'
import {
  availabilityFromDefinition,
  availabilityWithoutRenderer,
  mergeZoomAvailability,
  runOperationGuard,
} from './operations'
import { downloadOriginalSource } from './output/download'
import { createRendererServices } from './renderer-services'
import { findRendererDefinition, type RendererRegistry } from './renderers/registry'
import { createRegistryPreparation } from './renderers/registry-preparation'
import { describeSource, downloadSourceOf } from './source/source'
import { applySurfaceLook } from './surface/surface'

interface ViewerSettings {
  options?: ViewerOptions
  /** Used in "extend" mode; packages are installed into this very registry. */
  registry?: RendererRegistry
  onEvent?(event: ViewerEvent): void
  /** Ends every load of this viewer. */
  signal?: AbortSignal
  renderPurpose?: string
}

/**
 * Shows one document at a time in an element. Each `load` replaces the document before it; when loads overlap, only the
 * newest shows and reports anything. Every operation of an embedding page goes through the answer.
 */
export const createViewer = (content: HTMLElement, settings: ViewerSettings = {}) => {
  let options: ViewerOptions = settings.options ?? {}
  const getOptions = () => options
  const { renderPurpose = 'preview', signal } = settings
  const emit = (event: ViewerEvent) => settings.onEvent?.(event)
  const requests = createRequestController()
  const preparation = createRegistryPreparation(getOptions, () => settings.registry)

  // Builds the context at the moment of the operation, so it carries the present source, version
  // and options. With no document there is still a context, made from the description of an empty
  // source.
  const guard = (operation: OperationName) =>
    runOperationGuard({
      context: buildOperationContext(operation, loader.shown.source ?? describeSource({}), requests.version, options),
      options,
      onBefore: payload => emit({ type: 'operation-before', payload }),
      onCancel: payload => emit({ type: 'operation-cancel', payload }),
      // Passes a failure on to whoever started the operation instead of turning it into an event.
      onError(error) {
        throw error
      },
    })

  const loader = createDocumentLoader({
    content,
    getOptions,
    emit,
    signal,
    requests,
    preparation,
    // `controls` is declared further down, so it may only be read inside a function that runs
    // later. Naming it directly here would throw a ReferenceError while the viewer is being made.
    getControls: () => controls,
    createRenderContext: createRendererServices({
      createViewer,
      getOptions,
      getRegistry: () => preparation.registry,
      renderPurpose,
      guard,
    }),
  })

  // A given extension wins over the shown document: asking for 'pdf' answers for PDF even while
  // something else is open. Without one, the renderer id noted by the load decides, and only when
  // there is none does the source get matched again.
  const getRenderer = (extension?: string) => {
    const { registry } = preparation
    const { rendererId, source } = loader.shown
    if (extension !== undefined) return findRendererDefinition(registry, { extension })
    return rendererId ? registry.getById(rendererId) : findRendererDefinition(registry, source ?? {})
  }
  const getCapabilities = (extension?: string): OperationAvailability => {
    const definition = getRenderer(extension)
    const availability = definition
      ? availabilityFromDefinition(definition, loader.shown.session)
      : availabilityWithoutRenderer(extension ?? loader.shown.source?.extension ?? '')
    // Zoom is merged in last, from the live zoom state, so the answer can change while the
    // document and its renderer stay the same.
    return mergeZoomAvailability(availability, controls.zoom.getState())
  }

  const controls = createDocumentControls({
    content,
    getShown: () => loader.shown,
    // A document counts as shown once its session is stored. While it is loading, or while an
    // error or missing-renderer panel stands in its place, this is false.
    isShown: () => loader.shown.session !== undefined,
    // Falls back to the viewer's own element before a surface exists and after it was released, so
    // the controls have an element to search in either way.
    root: () => loader.shown.surface?.container ?? content,
    getOptions,
    emit,
    guard,
    getCapabilities: () => getCapabilities(),
  })
  const { zoom, fit, viewState, features, output, reportZoom } = controls

  // Marks the interaction before the state is applied, so the fit controller knows of it while the
  // asynchronous restore is still under way.
  const applyViewState = (state: ViewState, apply?: ApplyViewStateOptions) => {
    fit.markUserInteraction()
    return viewState.applyState(state, apply)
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
    load: loader.load,
    async unload(reason = 'replace') {
      // Has to come before the wait: a load still in progress then finds its version overtaken and
      // does not show its document after the unload.
      requests.createVersion()
      await loader.unload(reason)
    },
    async destroy(reason = 'component-unmount') {
      requests.createVersion()
      try {
        await loader.unload(reason)
      } catch (error) {
        // A hook that throws must not keep the document alive.
        await loader.release()
        throw error
      } finally {
        // Runs last and in every case, because unloading and `release` still call `detach` on
        // these controls.
        controls.destroy()
      }
    },
    /** Merges into the options. Renderers and their sections count from the next load on. */
    updateOptions(changes: Partial<ViewerOptions>) {
      // Compared before the options are replaced, and by identity: a new `fit` object with equal
      // contents counts as a change, while changes that do not name `fit` leave the current fit
      // alone.
      const refits = 'fit' in changes && changes.fit !== options.fit
      // The merge is shallow, so a nested section in the changes replaces the old section whole.
      options = { ...options, ...changes }
      const { surface } = loader.shown
      if (surface) applySurfaceLook(surface, options)
      void controls.watermark.refresh()
      if (!refits) return
      fit.resetAutoFit()
      fit.scheduleFit('resize')
    },
    getCapabilities,
    getRenderer,
    getSource: () => loader.shown.source,
    registerExportAdapter(adapter: ExportAdapter | null) {
      // The adapter lives on the record of the current document, so it goes away with that
      // document and has to be registered again for the next one.
      loader.shown.exportAdapter = adapter
    },
    getExportAdapter: () => loader.shown.exportAdapter,
    registerThumbnailAdapter(adapter: ThumbnailAdapter | null) {
      loader.shown.thumbnailAdapter = adapter
    },
    getThumbnailAdapter: () => loader.shown.thumbnailAdapter,
    async download({ filename }: { filename?: string } = {}) {
      // Read before the first wait, so a load that starts meanwhile does not change which document
      // is downloaded.
      const source = downloadSourceOf(loader.shown.source)
      await downloadOriginalSource({ source, filename, guard: () => guard('download'), options })
    },
    exportHtml: output.exportHtml,
    print: output.print,
    printWithMask: output.printWithMask,
    zoomIn: () => zoomStep(zoom.zoomIn),
    zoomOut: () => zoomStep(zoom.zoomOut),
    resetZoom: () => zoomStep(zoom.resetZoom),
    async fitToView(mode?: FitMode | ViewerOptions['fit']) {
      const result = await fit.fit(mode)
      // Providers are looked up again before the report, since `reportZoom` without an argument
      // reads the zoom state from the provider held at that moment.
      controls.refreshProviders()
      reportZoom()
      return result
    },
    getZoomState: zoom.getState,
    getViewState: viewState.getState,
    applyViewState,
    /** Notes the place in a document that will be drawn anew; the answer brings the reader back there. */
    notePlace() {
      // Place and interaction are taken now, while the old drawing is still there. The answered
      // function first applies the place, which marks a user interaction, and then restores the
      // noted one; the other way round, the restore itself would pass for the reader's doing.
      const place = viewState.getState()
      const restoreInteraction = fit.noteInteraction()
      return async () => {
        if (place) await applyViewState(place, { action: 'restore', source: 'api' })
        restoreInteraction()
      }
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

export type Viewer = ReturnType<typeof createViewer>
