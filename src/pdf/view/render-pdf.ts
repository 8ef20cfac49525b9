import { createTranslator, resolveLocale } from '../../locales'
import {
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
  watchEffectiveTheme,
} from '../../viewer'
import { createCjkFontFallback } from './cjk-fonts'
import { filterSystemFontWarnings } from './console-filters'
import { createPdfElements } from './elements'
import { normalizePdfRotation } from './geometry'
import {
  AnnotationEditorType,
  EventBus,
  LinkTarget,
  type PDFDocumentProxy,
  PDFFindController,
  PDFLinkService,
  PDFViewer,
} from './kit'
import { createKitTexts } from './kit-texts'
import { createPdfLayout } from './layout'
import { readableLoadError } from './load-error'
import { createPageFonts } from './page-fonts'
import { destroyPdfResource, openPdfResource, type PdfResource, type PdfSource } from './pdf-resource'
import { createPdfSearch } from './search'
import type { PdfState } from './state'
import { createPdfStyleElement } from './style'

const compactWidth = 720

/** Undefined when there is nothing to read. */
const describePdfSource = (bytes: ArrayBuffer, { streamUrl, options }: RenderContext): PdfSource | undefined => {
  if (bytes.byteLength) return { data: bytes }
  if (!streamUrl) return undefined
  const { rangeChunkSize = pdfRangeChunkSize, withCredentials, disableStream, disableAutoFetch } = options.pdf ?? {}
  return {
    url: streamUrl,
    rangeChunkSize,
    withCredentials: withCredentials === true,
    disableStream: disableStream as boolean | undefined,
    disableAutoFetch: disableAutoFetch as boolean | undefined,
  }
}

/**
 * Shows a PDF. Answers as soon as the view stands, while the document still loads; from then on a failure shows in the
 * view, as an element of class "pdf-state--error".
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
  if (!view) throw new Error(translate('pdf.error.browserWindow'))
  const section = options.pdf ?? {}
  const initialViewState = section.initialViewState ?? options.initialViewState
  const hasToolbar = section.toolbar !== false
  const hasNavigation = section.navigation !== false
  const isCompact = () => {
    const width = container.clientWidth || view.innerWidth
    return width > 0 && width <= compactWidth
  }

  const state: PdfState = {
    status: 'loading',
    errorText: '',
    page: 1,
    pageCount: 0,
    scale: 1,
    rotation: normalizePdfRotation(section.rotation),
    navigationVisible: hasNavigation && ((section.defaultNavigationVisible as boolean | undefined) ?? !isCompact()),
    navigationMode: 'pages',
  }
  const elements = createPdfElements(page)
  const { shell, wrapper, pages, stateBox } = elements
  container.replaceChildren(createPdfStyleElement(page), shell)

  const refresh = () => {
    shell.classList.toggle('pdf-shell--compact', isCompact())
    shell.classList.toggle('pdf-shell--nav-hidden', !state.navigationVisible)
    shell.classList.toggle('pdf-shell--toolbar-hidden', !hasToolbar)
    stateBox.hidden = state.status === 'ready'
    stateBox.classList.toggle('pdf-state--error', state.status === 'error')
    stateBox.textContent = state.status === 'error' ? state.errorText : translate('pdf.state.loading')
  }

  // --- The kit ---

  const lifetime = new AbortController()
  const eventBus = new EventBus()
  const linkService = new PDFLinkService({ eventBus, externalLinkTarget: LinkTarget.BLANK })
  const findController = new PDFFindController({ eventBus, linkService, updateMatchesCountOnProgress: false })
  const assets = resolvePdfAssetUrls(section, resolveAssetBase(page))
  const viewer = new PDFViewer({
    container: wrapper,
    viewer: pages,
    eventBus,
    linkService,
    findController,
    l10n: createKitTexts(translate, resolveLocale(options)),
    enableAutoLinking: false,
    imageResourcesPath: new URL('images/', assets.workerUrl).href,
    annotationEditorMode: AnnotationEditorType.DISABLE,
    abortSignal: lifetime.signal,
  } as ConstructorParameters<typeof PDFViewer>[0])
  linkService.setViewer(viewer)
  let resource: PdfResource | undefined
  let document: PDFDocumentProxy | undefined
  let hasAllSizes = false

  // --- The parts of the view ---

  const layout = createPdfLayout({
    elements,
    state,
    hasNavigation,
    getViewer: () => (resource ? viewer : undefined),
    hasAllSizes: () => hasAllSizes,
    getExtra: () => undefined,
    applyExtra: async () => {},
    onChange: refresh,
    onRotated: () => {},
  })
  const search = createPdfSearch({ source: shell, eventBus, findController, keepSideways: layout.keepSideways })
  const stopTheme =
    typeof section.darkMode === 'boolean'
      ? () => {}
      : watchEffectiveTheme(container, options.theme, theme => {
          shell.dataset.pdfReadingTheme = theme
        })
  if (typeof section.darkMode === 'boolean') shell.dataset.pdfReadingTheme = section.darkMode ? 'dark' : 'light'

  eventBus.on('pagesinit', () => {
    state.status = 'ready'
    refresh()
    context.onProgressiveRender?.()
    void layout.begin(initialViewState)
  })
  eventBus.on('pagesloaded', () => {
    hasAllSizes = true
  })
  eventBus.on('pagechanging', ({ pageNumber }: { pageNumber: number }) => layout.onPageChanging(pageNumber))
  eventBus.on('scalechanging', ({ scale }: { scale: number }) => layout.onScaleChanging(scale))

  registerSearchProvider(shell, search.provider)
  registerZoomProvider(shell, layout.zoomProvider)
  registerViewStateProvider(shell, layout.viewStateProvider)

  // --- The document ---

  const fonts =
    section.cjkFontFallback === false
      ? undefined
      : createPageFonts({
          fallback: createCjkFontFallback({
            documentRef: page,
            fontAssetPath: assets.cjkFontFallbackPath,
            onWarning: (message, error) => console.warn(`[paxel] ${message}`, error),
          }),
          getDocument: () => document,
          onLate(number) {
            viewer.getPageView(number - 1)?.update({})
            viewer.update()
          },
        })
  const releaseFontFilter = fonts && filterSystemFontWarnings(view)
  eventBus.on('pagerendered', ({ pageNumber }: { pageNumber: number }) => void fonts?.inspect(pageNumber))

  const load = async () => {
    const source = describePdfSource(bytes, context)
    if (!source) throw new Error(translate('pdf.error.missingSource'))
    const opened = await openPdfResource({
      source,
      assets,
      fontDetails: fonts !== undefined,
      view,
      signal: lifetime.signal,
    })
    if (!opened) return
    resource = opened
    document = await opened.task.promise
    // The kit itself would wait for a first page that can't be read.
    await document.getPage(1)
    await fonts?.ensure(Math.min(layout.firstPage(initialViewState), document.numPages))
    if (lifetime.signal.aborted) return
    state.pageCount = document.numPages
    viewer.setDocument(document)
    linkService.setDocument(document)
    refresh()
  }
  const fail = (error: unknown) => {
    if (lifetime.signal.aborted) return
    void destroyPdfResource(resource, view)
    resource = undefined
    state.status = 'error'
    state.errorText = readableLoadError(error, translate)
    search.end()
    refresh()
  }

  refresh()
  load().catch(fail)

  return {
    $el: shell,
    unmount() {
      lifetime.abort()
      document = undefined
      stopTheme()
      releaseFontFilter?.()
      unregisterSearchProvider(shell)
      unregisterZoomProvider(shell)
      unregisterViewStateProvider(shell)
      layout.release()
      search.end()
      viewer.setDocument(null as never)
      linkService.setDocument(null as never)
      void destroyPdfResource(resource, view)
      container.replaceChildren()
    },
  }
}
