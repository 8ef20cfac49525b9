import {
  type ApplyViewStateOptions,
  applySurfaceBackground,
  createViewer,
  type DocumentSource,
  defaultRendererRegistry,
  effectiveTheme,
  type FitMode,
  listenToQuery,
  normalizeDensity,
  normalizeExtension,
  normalizeTheme,
  oppositeTheme,
  type PrintRequest,
  queryDarkScheme,
  type RendererRegistry,
  type ViewerEvent,
  type ViewerOptions,
  type ViewState,
} from '../viewer'
import { mergeProps, pickDocumentSource, sameDocumentSource } from './document-source'
import { createFrame } from './frame'
import { createLoadPipeline } from './load-pipeline'
import { renderRelevantOptionsChanged, replacingOptions } from './option-changes'
import { type FetchFile, type ReadingPhase, sourceType } from './source-reading'
import { createShellState, type ShellState } from './state'
import { createToolbar } from './toolbar'

/** What an embedding page passes: a document, options and listeners. */
export interface ViewerProps extends DocumentSource {
  options?: ViewerOptions | null
  onEvent?(event: ViewerEvent): void
  /** Called after each change; changes of the shell's own making come without an event. */
  onStateChange?(state: ShellState, event?: ViewerEvent): void
}

/** What holds as long as the shell is mounted. */
export interface MountConfig {
  registry?: RendererRegistry
  fetchFile?: FetchFile
  onError?(error: unknown, source: DocumentSource): void
}

type StateListener = (state: ShellState, event?: ViewerEvent) => void

/** Calls back the embedding page. A listener that throws must not keep the document from showing. */
const tellPage = (call: () => void) => {
  try {
    call()
  } catch (error) {
    console.error(error)
  }
}

/** Builds the viewer's shell in an element and opens the document that the props carry. */
export const mountViewer = (container: HTMLElement, initialProps: ViewerProps = {}, config: MountConfig = {}) => {
  if (typeof window === 'undefined' || typeof document === 'undefined') {
    throw new Error('Korvel Paxel can only be mounted in a browser DOM environment.')
  }
  let props = initialProps
  let destroyed = false
  const subscribers = new Set<StateListener>()
  const getOptions = () => props.options ?? undefined
  /** The options for another document: those of the one before, if there was one, but for the place in it. */
  const forNextDocument = (options: ViewerOptions | undefined) =>
    options && pipeline.source ? { ...options, initialViewState: null } : options

  const { page, shell, toolbar: toolbarElement, content, updateStatus, ...frame } = createFrame(container, getOptions())

  // --- State ---

  const viewer = createViewer(content, {
    // Asked for only where the options add to the built-in renderers. Whoever wants fewer of those gets no shared ones.
    get registry() {
      const { builtinRenderers = 'all' } = getOptions() ?? {}
      return config.registry ?? (builtinRenderers === 'all' ? defaultRendererRegistry() : undefined)
    },
    options: getOptions(),
    onEvent: event => reduceViewerEvent(event),
  })
  const pipeline = createLoadPipeline({
    viewer,
    pageHref: page.location?.href ?? '',
    fetchFile: config.fetchFile,
    getOptions,
    onOutcome(outcome) {
      if (outcome) Object.assign(state, { error: undefined }, outcome)
      notify()
    },
    onPhase: phase => showStatus(phase),
    onError: (error, source) => tellPage(() => config.onError?.(error, source)),
  })

  const { state, getZoom, getAvailability, getSnapshot, ...known } = createShellState(viewer)
  const schemeQuery = queryDarkScheme(page.defaultView)
  const toolbar = createToolbar(toolbarElement, content, {
    search: viewer.search,
    clearSearch: viewer.clearSearch,
    previousSearchResult: viewer.previousSearchResult,
    nextSearchResult: viewer.nextSearchResult,
    zoomIn: viewer.zoomIn,
    zoomOut: viewer.zoomOut,
    resetZoom: viewer.resetZoom,
    download: () => viewer.download(),
    print: () => viewer.print(),
    printWithMask: () => viewer.printWithMask(),
    exportHtml: () => viewer.exportHtml({ download: true }),
    toggleTheme: () => toggleTheme(),
  })

  const showStatus = (phase: ReadingPhase | undefined) =>
    updateStatus({
      phase,
      error: state.error,
      type: pipeline.source ? sourceType(pipeline.source) : '',
      options: getOptions(),
      renderErrorShown:
        Boolean(state.error) && pipeline.isRendering && content.querySelector('.paxel-render-error') !== null,
    })

  const drawToolbar = () => {
    const options = getOptions() ?? {}
    const { loading, ready, error, search } = state
    shell.dataset.viewerTheme = normalizeTheme(options.theme)
    shell.dataset.viewerDensity = normalizeDensity(options.ui?.density)
    applySurfaceBackground(shell, options)
    const { source } = pipeline
    const type = normalizeExtension(source?.type || state.lifecycle?.type || (source ? sourceType(source) : ''))
    const renderer = viewer.getRenderer()
    const isShown = ready && !loading && !error && renderer?.load !== undefined
    toolbar.draw({
      options,
      type,
      loading,
      ready,
      hasError: Boolean(error),
      isSearchable: isShown && options.search !== false && Boolean(renderer.capabilities?.search),
      availability: getAvailability(),
      zoomState: getZoom(),
      search,
      theme: effectiveTheme(options.theme, schemeQuery?.matches),
    })
  }

  const notify = (event?: ViewerEvent, redraws = true) => {
    const snapshot = getSnapshot()
    if (redraws) drawToolbar()
    showStatus(pipeline.phase)
    tellPage(() => props.onStateChange?.(snapshot, event))
    for (const listener of [...subscribers]) tellPage(() => listener(snapshot, event))
  }

  const reduceViewerEvent = (event: ViewerEvent) => {
    if (destroyed || !pipeline.passesEvents || known.isOutdated(event)) return
    const redraws = known.concernsToolbar(event)
    if (event.type === 'load-complete') pipeline.complete()
    known.take(event, pipeline.pending)
    if (event.type === 'load-start') {
      toolbar.clearQuery()
      // The area keeps its position while its content is exchanged; another document begins at its top.
      content.scrollTop = content.scrollLeft = 0
      if (!content.clientHeight && content.getClientRects().length) {
        console.warn('[paxel] The viewer’s element has no height. Give it one, or documents may not show.', container)
      }
    }
    if (event.type === 'search-change') toolbar.showQuery(event.payload.query)
    tellPage(() => props.onEvent?.(event))
    // The page may have had enough.
    if (!destroyed) notify(event, redraws)
  }

  // --- Loading ---

  /** Leads back to the place in a document that is drawn anew. Another redraw may begin before the reader is there. */
  let wayBack: (() => Promise<void>) | undefined
  const notePlace = () => {
    const goBack = wayBack ?? viewer.notePlace()
    return () => goBack() // Each redraw has a way of its own: the end of one must not end that of the next.
  }
  /** Loads a source, and brings the reader back to a place that was noted before. */
  const load = async (source: DocumentSource, goBack = async () => {}) => {
    wayBack = goBack
    const shown = await pipeline.run(source)
    if (!shown) return
    await goBack()
    await shown.opened
    if (wayBack === goBack) wayBack = undefined
  }
  const reloadKeepingView = async (goBack = notePlace()) => {
    if (!pipeline.source) return
    // The pipeline has shown and reported a failure already.
    await load(pipeline.source, goBack).catch(() => {})
  }
  const stopSchemeQuery = listenToQuery(schemeQuery, () => {
    if (normalizeTheme(getOptions()?.theme) !== 'system') return
    drawToolbar()
    void reloadKeepingView()
  })

  const toggleTheme = () => {
    const goBack = notePlace()
    const theme = oppositeTheme(getOptions()?.theme, schemeQuery?.matches)
    props = { ...props, options: { ...getOptions(), theme } }
    viewer.updateOptions({ theme })
    reduceViewerEvent({ type: 'theme-change', payload: theme })
    return reloadKeepingView(goBack)
  }

  drawToolbar()
  const firstSource = pickDocumentSource(props)
  // A failure is shown and reported by the pipeline; nobody here waits for it.
  if (firstSource) load(firstSource).catch(() => {})

  return {
    container,
    /** Opens a document. Options and listeners that the call doesn't name stay, but for the place in the one before. */
    async load(next: ViewerProps) {
      if (destroyed) return
      const previous = getOptions()
      const { onEvent, onStateChange } = props
      props = { options: forNextDocument(previous), onEvent, onStateChange, ...next }
      viewer.updateOptions(replacingOptions(previous, getOptions()))
      drawToolbar()
      const source = pickDocumentSource(next)
      if (source) await load(source)
    },
    async update(patch: Partial<ViewerProps> = {}) {
      if (destroyed) return
      const previous = getOptions()
      const merged = mergeProps(props, patch)
      const source = pickDocumentSource(merged)
      const same = sameDocumentSource(pipeline.source, source)
      const options = patch.options ?? (same ? previous : forNextDocument(previous))
      const changed = renderRelevantOptionsChanged(previous, options)
      props = { ...merged, options }
      const goBack = same && changed ? notePlace() : undefined
      viewer.updateOptions(replacingOptions(previous, options))
      drawToolbar()
      if (same && !changed) return
      if (source) return load(source, goBack)
      pipeline.clear()
      Object.assign(state, { loading: false, ready: false, error: undefined })
      notify()
      await viewer.load({ filename: 'preview.bin' })
    },
    async reload() {
      if (!destroyed && pipeline.source) await load(pipeline.source)
    },
    destroy() {
      if (destroyed) return
      destroyed = true
      subscribers.clear()
      toolbar.destroy()
      pipeline.abort()
      stopSchemeQuery()
      void viewer.destroy('component-unmount')
      frame.destroy()
    },
    getApi: () => viewer,
    downloadOriginalFile: () => viewer.download(),
    printRenderedHtml: (request?: PrintRequest) => viewer.print(request),
    printWithMask: (request?: PrintRequest) => viewer.printWithMask(request),
    async exportRenderedHtml() {
      await viewer.exportHtml({ download: true })
    },
    zoomIn: viewer.zoomIn,
    zoomOut: viewer.zoomOut,
    resetZoom: viewer.resetZoom,
    fitToView: (mode?: FitMode) => viewer.fitToView(mode),
    getViewState: viewer.getViewState,
    applyViewState: (wanted: ViewState, apply?: ApplyViewStateOptions) => viewer.applyViewState(wanted, apply),
    searchDocument: viewer.search,
    clearDocumentSearch: viewer.clearSearch,
    nextSearchResult: viewer.nextSearchResult,
    previousSearchResult: viewer.previousSearchResult,
    collectDocumentAnchors: viewer.collectDocumentAnchors,
    scrollToAnchor: viewer.scrollToDocumentAnchor,
    scrollToLine: viewer.scrollToLine,
    getDocumentTextChunks: () => viewer.getDocumentTextChunks(),
    getOperationAvailability: getAvailability,
    getZoomState: viewer.getZoomState,
    getSearchState: viewer.getSearchState,
    getState: getSnapshot,
    /** Calls the listener at once and after each change. Answers how to stop. */
    subscribe(listener: StateListener) {
      subscribers.add(listener)
      listener(getSnapshot())
      return () => void subscribers.delete(listener)
    },
  }
}

export type ViewerHandle = ReturnType<typeof mountViewer>
