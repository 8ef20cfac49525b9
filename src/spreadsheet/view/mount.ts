/*
 * Builds the view in its target and connects its parts: a client reads the workbook, a viewer
 * draws the sheets, and providers offer zoom, search and view state to the outside. The viewer's
 * callbacks lead to the providers, which in turn act on the viewer, so a scroll, a zoom or a
 * change of place reaches whoever has to know. The providers and the thumbnail adapter are
 * registered before the file is opened, so they can be used while it loads. Unmounting undoes it
 * all, and a failed opening goes through the same steps.
 */
import { createTranslator, type MessageKey } from '../../locales'
import {
  attachErrorMessage,
  createNotifier,
  effectiveTheme,
  injectStyleText,
  type RenderContext,
  type RenderedView,
  registerSearchProvider,
  registerViewStateProvider,
  registerZoomProvider,
  unlessAborted,
  unregisterSearchProvider,
  unregisterViewStateProvider,
  unregisterZoomProvider,
  type ViewerOptions,
} from '../../viewer'
import type { ParseFailure } from '../protocol'
import { createViewElements } from './elements'
import { createLightbox } from './lightbox'
import { createSearchProvider } from './search-provider'
import { createSheetViewer } from './sheet-viewer'
import { spreadsheetStyle } from './style'
import { createSpreadsheetTransport } from './transport'
import { createSpreadsheetViewState } from './view-state-provider'
import { createWorkbookClient, ParserError } from './workbook-client'
import { createZoomProvider } from './zoom-provider'

const failureTexts: Record<ParseFailure, MessageKey> = {
  encrypted: 'spreadsheet.error.encrypted',
  damaged: 'spreadsheet.error.damaged',
  'not-a-spreadsheet': 'spreadsheet.error.notSpreadsheet',
  'no-parser': 'spreadsheet.error.workerFailed',
}

/**
 * A fit counts whatever its value. A scale counts only above 0: a missing one becomes NaN, which
 * is not. A scale of 0 also hides zoom.scale, since only a missing value falls through.
 */
const hasInitialZoom = ({ fit, initialViewState }: ViewerOptions) =>
  fit !== undefined || Number(initialViewState?.scale ?? initialViewState?.zoom?.scale) > 0

/**
 * Shows a workbook, a delimited text or a dBASE table, and resolves when the first rows of its first sheet can be read.
 * Without bytes, the source's file is read. Rejects with a text for readers when the file can't be opened.
 */
export const mountSpreadsheetView = async (
  bytes: ArrayBuffer,
  target: HTMLElement,
  type: string,
  context: RenderContext,
): Promise<RenderedView> => {
  const { options, filename, signal } = context
  const section = options.spreadsheet ?? {}
  const translate = createTranslator(options)
  const theme = effectiveTheme(options.theme)
  const elements = createViewElements(target.ownerDocument, translate, theme)
  const { root } = elements
  target.replaceChildren(root)
  injectStyleText(root, spreadsheetStyle)

  // Errors that don't come from the parser, or have no reason, get the general text.
  const errorText = (error: unknown) => {
    const reason = error instanceof ParserError ? error.reason : undefined
    return translate(reason ? failureTexts[reason] : 'spreadsheet.error.parseFailed')
  }
  // An empty buffer stands for a file that is still to be read. Without such a file the empty
  // bytes go on to the client.
  const workbook = bytes.byteLength ? bytes : (context.sourceFile ?? bytes)
  const size = 'size' in workbook ? workbook.size : workbook.byteLength
  const client = createWorkbookClient(() => createSpreadsheetTransport(target, size, context))
  const zoomNotifier = createNotifier()
  const viewer = createSheetViewer({
    elements,
    client,
    translate,
    errorText,
    darkMode: theme === 'dark',
    fillViewport: section.fillViewport !== false,
    resizableColumns: section.resizableColumns === true,
    resizableRows: section.resizableRows === true,
    fitsSheets: !hasInitialZoom(options),
    // These callbacks use search and viewState, which are created further down because they need
    // the viewer. Calling one while the viewer is being created would throw. A highlighted range
    // wins over a search mark.
    markOf: cell => (viewState.isHighlighted(cell) ? 'active' : search.markOf(cell)),
    onScroll: () => viewState.notify('scroll'),
    onZoom() {
      zoomNotifier.emit()
      viewState.notify('zoom-change')
    },
    // When the reader goes elsewhere, a search or a restored state that is still under way must
    // not pull the view back.
    onNavigate() {
      search.cancel()
      viewState.cancel()
    },
  })
  const zoom = createZoomProvider(viewer, zoomNotifier)
  const search = createSearchProvider({ client, getViewer: () => viewer, onSearch: () => viewState.cancel() })
  const viewState = createSpreadsheetViewState({ viewer, zoom, onNavigate: search.cancel })
  const lightbox = createLightbox(elements.lightbox)
  const openPicture = (event: MouseEvent) => {
    const picture = viewer.imageAt(event)
    if (!picture) return
    event.preventDefault()
    event.stopPropagation()
    lightbox.open(picture)
  }
  // Listens in the capture phase, so a double click on a picture is stopped before it reaches the
  // elements inside.
  elements.tableHost.addEventListener('dblclick', openPicture, true)
  registerZoomProvider(root, zoom)
  registerSearchProvider(root, search.provider)
  registerViewStateProvider(root, viewState.provider)
  context.registerThumbnailAdapter({
    // Either signal ends the wait: that of whoever wants the picture, or that of the load.
    beforeCapture: ({ signal: wanted }) => unlessAborted(unlessAborted(viewer.waitForRows(), wanted), signal),
    getTarget: () => elements.wrapper,
  })

  const unmount = () => {
    viewState.dispose()
    unregisterViewStateProvider(root)
    unregisterSearchProvider(root)
    unregisterZoomProvider(root)
    zoomNotifier.clear()
    elements.tableHost.removeEventListener('dblclick', openPicture, true)
    lightbox.destroy()
    client.destroy(new Error('Spreadsheet renderer was unmounted before search completed.'))
    viewer.destroy()
    context.registerThumbnailAdapter(null)
  }

  // Destroying the client is what ends an opening under way. The listener is removed once opening
  // is over, so a later abort leaves an open view alone.
  const abort = () => client.destroy(new DOMException('The document was closed.', 'AbortError'))
  signal?.addEventListener('abort', abort)
  try {
    const sheets = await client.open({
      workbook,
      fileType: type,
      filename,
      textEncoding: section.textEncoding,
      includeEmptySheets: section.fillViewport !== false,
    })
    await viewer.open(sheets)
    context.onProgressiveRender?.()
  } catch (error) {
    // Whoever waits for the view hears of it as well.
    if (!signal?.aborted) viewer.fail(error)
    // Comes after viewer.fail, as it destroys the viewer. The caller gets no view to unmount, so
    // this has to happen here.
    unmount()
    // An aborted load needs no words for the reader, so its error goes on unchanged.
    throw signal?.aborted ? error : attachErrorMessage(error, errorText(error))
  } finally {
    signal?.removeEventListener('abort', abort)
  }
  return { $el: root, unmount }
}
