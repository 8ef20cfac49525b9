/*
 * Builds a PDF view inside a container and then loads the document behind it. The layout, boxes,
 * search, controls and page care are wired around one kit viewer; they share the mutable `state`
 * object and reach the document through getters, since `loaded` is filled late and can be
 * replaced. Control runs from `open` to `load`, which hands the document to the kit, whose
 * 'pagesinit' event marks the state ready and starts the layout. `fail`, `reopen` and `unmount`
 * each empty `loaded` before its resource is destroyed, so the getters no longer offer a document
 * that is going away.
 */
import { createTranslator, resolveLocale } from '../../locales'
import {
  attachErrorMessage,
  createNotifier,
  type PdfOptions,
  pdfRangeChunkSize,
  type RenderContext,
  type RenderedView,
  registerSearchProvider,
  registerViewStateProvider,
  registerZoomProvider,
  resolveAssetBase,
  resolvePdfAssetUrls,
  unregisterSearchProvider,
  unregisterViewStateProvider,
  unregisterZoomProvider,
  waitForPaint,
  watchEffectiveTheme,
  withinTimeLimit,
} from '../../viewer'
import { createPdfBoxLayer } from './controls/box-layer'
import { createPdfControls, isCompact } from './controls/controls'
import { bindPdfHandTool } from './controls/hand-tool'
import { createPdfThumbnails } from './controls/thumbnails'
import { createPdfThumbnailAdapter } from './cover-picture'
import { createPdfElements } from './elements'
import { createPdfExportAdapter } from './export'
import { createCjkFontFallback } from './fonts/cjk-fonts'
import { createPageFonts } from './fonts/page-fonts'
import { filterSystemFontWarnings } from './kit/console-filters'
import { drawFormFields } from './kit/form-fields'
import type { PDFDocumentProxy } from './kit/kit'
import { keepFramesComing } from './kit/kit-frames'
import { createKitTexts } from './kit/kit-texts'
import { createKitViewer } from './kit/kit-viewer'
import { readableLoadError } from './kit/load-error'
import { type LoadedPdf, loadPdfDocument } from './kit/load-pdf'
import { destroyPdfResource, type PdfSource } from './kit/pdf-resource'
import { createLoadWait } from './load-wait'
import { takeCareOfPages } from './page-care'
import { normalizePdfRotation } from './place/geometry'
import { createPdfLayout } from './place/layout'
import type { PdfState } from './place/state'
import { createPdfSearch } from './search'
import { createPdfStyleElement, hideKitCanvases } from './style'

/** Undefined when there is nothing to read. */
const describePdfSource = (
  bytes: ArrayBuffer,
  { sourceFile, streamUrl }: RenderContext,
  { rangeChunkSize = pdfRangeChunkSize, withCredentials, disableStream, disableAutoFetch }: PdfOptions,
): PdfSource | undefined => {
  // Bytes in hand win over a file, and a file over an address. Empty ones don't count: with 0
  // bytes, a file of size 0 and no `streamUrl` the answer is undefined, which `load` turns into
  // the error for a missing source.
  if (bytes.byteLength) return { data: bytes }
  if (sourceFile?.size) return { file: sourceFile }
  if (!streamUrl) return undefined
  return {
    url: streamUrl,
    rangeChunkSize,
    withCredentials: withCredentials === true,
    disableStream,
    disableAutoFetch,
  }
}

/** Shows the pages as the option says, or else as the theme around them. */
const followReadingTheme = (shell: HTMLElement, { darkMode }: PdfOptions, theme: unknown) => {
  const show = (reading: 'dark' | 'light') => {
    // Becomes the attribute `data-pdf-reading-theme`, on which the dark rules of the style sheet
    // depend.
    shell.dataset.pdfReadingTheme = reading
  }
  if (typeof darkMode !== 'boolean') return watchEffectiveTheme(shell, theme, show)
  show(darkMode ? 'dark' : 'light')
  // A fixed choice watches nothing, but `unmount` calls the returned function in either case.
  return () => {}
}

/**
 * Shows a PDF. Answers as soon as the view stands, while the document still loads; `opened` tells how that ends. A failure
 * shows in the view, as an element of class "pdf-state--error".
 */
export const renderPdfDocument = async (
  bytes: ArrayBuffer,
  container: HTMLElement,
  context: RenderContext,
): Promise<RenderedView> => {
  const { options } = context
  const translate = createTranslator(options)
  const page = container.ownerDocument
  const view = page.defaultView
  // Checked before the container is touched, so a document without a window rejects the call and
  // leaves the old content in place.
  if (!view) throw new Error(translate('pdf.error.browserWindow'))
  const section = options.pdf ?? {}
  const initialViewState = section.initialViewState ?? options.initialViewState
  // Three cases: true, also when left out, makes the page care advise a repair; a function goes to
  // the loader as `repairFonts`; false does neither.
  const { identityFontRepair = true } = section
  const source = describePdfSource(bytes, context, section)
  const readsLocally = source !== undefined && !('url' in source)
  const hasNavigation = section.navigation !== false
  const assets = resolvePdfAssetUrls(section, resolveAssetBase(page))

  // The parts hold this very object, so its fields are changed in place and it is never replaced.
  // The navigation starts open only if the view has one, and then `defaultNavigationVisible`
  // decides before the width of the container does.
  const state: PdfState = {
    status: 'loading',
    errorText: '',
    page: 1,
    pageCount: 0,
    scale: 1,
    rotation: normalizePdfRotation(section.rotation),
    navigationVisible: hasNavigation && (section.defaultNavigationVisible ?? !isCompact(container)),
    navigationMode: 'pages',
  }
  // Its abort means that the view is unmounted. The kit, the load and the wait for the pages all
  // hang on this one signal.
  const lifetime = new AbortController()
  const { signal } = lifetime
  let loaded: LoadedPdf | undefined
  const getDocument = (): PDFDocumentProxy | undefined => loaded?.document
  const isUnmounted = () => signal.aborted
  let endOpening = (_failure?: unknown) => {}
  const opened = new Promise<void>((resolve, reject) => {
    // The executor runs at once, so the real function is in place before anything can call it. A
    // promise settles once: `unmount` may call this again after a success or a failure without
    // changing the outcome.
    endOpening = failure => (failure ? reject(failure) : resolve())
  })
  // Without a handler, a failed load would also be reported as an unhandled rejection. Whoever
  // awaits `opened` still gets the failure.
  opened.catch(() => {}) // Not everybody asks.

  const elements = createPdfElements(page)
  const { shell, wrapper } = elements
  container.replaceChildren(createPdfStyleElement(page), shell)
  hideKitCanvases(page)
  const stopTheme = followReadingTheme(shell, section, options.theme)
  const releaseHandTool = section.handTool ? bindPdfHandTool(wrapper) : undefined
  const kit = createKitViewer({
    elements,
    l10n: createKitTexts(resolveLocale(options)),
    imageResourcesPath: assets.imagesUrl,
    signal,
  })
  const { eventBus, viewer } = kit
  drawFormFields(kit)
  // Pages count from 1 here and from 0 in the kit: page 1 is view 0.
  const getPageElement = (number: number): HTMLElement | undefined => viewer.getPageView(number - 1)?.div

  // --- The parts of the view ---

  const stateChanges = createNotifier()
  // The layout names `pageCare`, `boxes` and `controls`, which are declared further down. That
  // works because the callbacks read them only when called; a call while the layout is being
  // created would throw.
  const layout = createPdfLayout({
    elements,
    state,
    hasNavigation,
    // The kit's viewer exists from the start, but the layout gets it only while a document is
    // loaded, so also not between the two documents of a `reopen`.
    getViewer: () => (loaded ? viewer : undefined),
    hasAllSizes: () => pageCare.hasAllSizes(),
    // Boxes travel with the view state: what this adds as `bbox`, `applyExtra` hands back to the
    // box layer.
    getExtra: () => (boxes.hasBoxes() ? { bbox: boxes.getStateValue() } : undefined),
    async applyExtra(extra, source) {
      if ('bbox' in extra) await boxes.set(extra.bbox, { source })
    },
    onChange: stateChanges.emit,
    onRotated() {
      controls.forgetThumbnails()
      if (boxes.hasBoxes()) void boxes.render({ focus: true })
    },
  })
  const boxes = createPdfBoxLayer(
    {
      document: page,
      wrapper,
      getPageElement,
      getPage: number => getDocument()?.getPage(number),
      getPageCount: () => state.pageCount,
      getCurrentPage: () => state.page,
      getRotation: () => state.rotation,
      goToPage: (number, source) => layout.goToPdfPage(number, { action: 'bbox-focus', source, notify: false }),
      onMove: layout.letGo,
      waitForPaint: () => waitForPaint(view),
    },
    section.bbox,
  )
  // Looked up at each call, because the selected match can be another element by then, or none.
  const findMatch = () => wrapper.querySelector('.highlight.selected')
  const search = createPdfSearch({
    source: shell,
    ...kit,
    showPage: layout.watchSideways,
    showMatch: move => layout.watchSideways(move, findMatch),
  })
  const fonts = createPageFonts(
    section.cjkFontFallback === false
      ? undefined
      : createCjkFontFallback({
          documentRef: page,
          fontAssetPath: assets.cjkFontFallbackPath,
          onWarning: (message, error) => console.warn(`[paxel] ${message}`, error),
        }),
  )
  const releaseFontFilter = filterSystemFontWarnings(view)
  const releaseFrames = keepFramesComing(view)
  // Getters rather than values, because the thumbnails and both adapters use this object across a
  // `reopen` and later rotations.
  const pictures = {
    getDocument,
    isUnmounted,
    getRotation: () => state.rotation,
    fonts,
  }
  const controls = createPdfControls({
    container,
    elements,
    state,
    translate,
    hasToolbar: section.toolbar !== false,
    hasZoom: section.zoomToolbar !== false,
    hasNavigation,
    layout,
    linkService: kit.linkService,
    createThumbnails: section.thumbnails
      ? (list, onPicture) => createPdfThumbnails({ ...pictures, list, onPicture })
      : undefined,
  })
  // The notifier lets the layout be made before the controls. What it emits before this line
  // reaches nobody; the refresh just before `open` makes up for it.
  stateChanges.subscribe(controls.refreshPdfChrome)

  // --- What the kit tells ---

  eventBus.on('pagesinit', async () => {
    state.status = 'ready'
    controls.refreshPdfChrome()
    context.onProgressiveRender?.()
    // `opened` resolves even if the starting place can't be applied. The boxes come afterwards,
    // since their focus may move the view away from that place.
    await layout.begin(initialViewState).finally(endOpening)
    if (boxes.hasBoxes()) await boxes.render({ focus: true, source: 'initial' })
  })
  eventBus.on('pagechanging', ({ pageNumber }: { pageNumber: number }) => layout.onPageChanging(pageNumber))
  eventBus.on('scalechanging', ({ scale }: { scale: number }) => layout.scaling.follow(scale))
  eventBus.on('pagerendered', ({ pageNumber }: { pageNumber: number }) => void boxes.renderPage(pageNumber))

  const pageCare = takeCareOfPages({
    kit,
    fonts,
    translate,
    getDocument,
    // Capped to the pages there are: a wanted page 40 in a document of 12 gives 12.
    getFirstPage: () => Math.min(layout.firstPage(initialViewState), state.pageCount),
    readsLocally,
    advisesRepair: identityFontRepair === true,
  })

  // --- What the viewer is offered ---

  registerSearchProvider(shell, search.provider)
  registerZoomProvider(shell, layout.scaling.zoomProvider)
  registerViewStateProvider(shell, layout.viewStateProvider)
  const whenLoaded = createLoadWait(state, isUnmounted, translate)
  context.registerExportAdapter(createPdfExportAdapter({ ...pictures, pages: elements.pages, translate, whenLoaded }))
  context.registerThumbnailAdapter(createPdfThumbnailAdapter({ ...pictures, document: page, state, whenLoaded }))

  // --- The document ---

  const readOutline = async (document: PDFDocumentProxy) => {
    try {
      const outline = await document.getOutline()
      // The document may have been replaced during the wait. An outline or an error of an older
      // one is dropped, and a failed outline never fails the view.
      if (document === getDocument()) controls.setOutline(outline)
    } catch (error) {
      if (document === getDocument()) console.warn('PDF 大纲读取失败', error)
    }
  }
  // Made once outside `load`, so what one load notes here is still known to the next after a
  // `reopen`.
  const lost = new Set<string>()
  const load = async (wanted: AbortSignal) => {
    if (!source) throw new Error(translate('pdf.error.missingSource'))
    // `onLost` compares `loaded` with this load's own document, so one that was already let go
    // can't start another reopening.
    const next: LoadedPdf | undefined = await loadPdfDocument({
      source,
      assets,
      repairFonts: typeof identityFontRepair === 'function' ? identityFontRepair : undefined,
      watch: { lost, onCut: page => pageCare.markCut(page), onLost: () => next && loaded === next && reopen() },
      view,
      signal: wanted,
    })
    if (!next) return
    loaded = next
    const { document } = next
    // Set before the kit gets the document, because the handlers of its events and the cap on the
    // first page rely on the count.
    state.pageCount = document.numPages
    if (hasNavigation) void readOutline(document)
    // Listens before `setDocument`, or the event could be missed. An abort resolves it too;
    // otherwise a load cut off by `unmount` would wait for ever.
    const pagesStand = new Promise<unknown>(resolve => {
      eventBus.on('pagesinit', resolve)
      signal.addEventListener('abort', resolve)
    })
    kit.setDocument(document)
    controls.refreshPdfChrome()
    // Since `load` ends only after this, a time limit covers the setting up of the pages as well
    // as the reading.
    await pagesStand
    if (next.missingPages) pageCare.markCut(document.numPages, 'pdf.error.pagesMissing')
  }
  const letGo = () => {
    const { resource } = loaded ?? {}
    loaded = undefined
    kit.setDocument(null)
    void destroyPdfResource(resource, view)
  }
  const fail = (error: unknown) => {
    // After `unmount` there is no view left to show an error in, and `opened` is settled already.
    if (signal.aborted) return
    letGo()
    state.status = 'error'
    state.errorText = readableLoadError(error, translate)
    // Answers searches that still wait; without a document the kit would not complete them.
    search.end()
    controls.refreshPdfChrome()
    endOpening(attachErrorMessage(error, state.errorText))
  }

  const open = () => {
    // How long a sound document takes to come over a network, nobody knows.
    const opening = readsLocally ? withinTimeLimit({ work: load, release() {}, signal, options }) : load(signal)
    // Nobody awaits `open`, so each failure of `load`, a missing source included, ends in `fail`.
    opening.catch(fail)
  }
  /** Another worker reads the document, and the reader stays where they are. */
  const reopen = () => {
    // Must be read before `letGo`, after which the layout has no viewer to ask.
    const place = layout.viewStateProvider.getState()
    letGo()
    state.status = 'loading'
    void layout.viewStateProvider.applyState(place, { source: 'viewer' })
    open()
  }

  controls.refreshPdfChrome()
  open()

  return {
    $el: shell,
    opened,
    unmount() {
      const { resource } = loaded ?? {}
      loaded = undefined
      // Comes before the releases, so that whatever they or a late load set off already finds the
      // view unmounted.
      lifetime.abort()
      stopTheme()
      releaseHandTool?.()
      releaseFontFilter()
      releaseFrames()
      unregisterSearchProvider(shell)
      unregisterZoomProvider(shell)
      unregisterViewStateProvider(shell)
      context.registerExportAdapter(null)
      context.registerThumbnailAdapter(null)
      boxes.destroy()
      controls.release()
      layout.release()
      search.end()
      kit.setDocument(null)
      void destroyPdfResource(resource, view)
      container.replaceChildren()
      // Resolves `opened` for those who still wait when the view goes before its document came.
      endOpening()
    },
  }
}
