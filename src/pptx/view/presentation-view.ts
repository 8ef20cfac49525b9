// The presentation as the core sees it: a shell around the slides, with what the viewer's toolbar and keys ask of it.

import { createTranslator } from '../../locales'
import {
  attachErrorMessage,
  createNotifier,
  type RenderContext,
  type RenderedView,
  registerZoomProvider,
  resolveAssetBase,
  resolvePptxWorkerUrl,
  resolveViewerAssetUrl,
  unlessAborted,
  unregisterZoomProvider,
} from '../../viewer'
import { createPptxDiagnosticError, toDiagnosticError } from '../diagnostic-error'
import { formatPptxDiagnostic } from './error-message'
import { createPptxExportAdapter, createPptxThumbnailAdapter } from './handing-on'
import { openPptxViewer, type PptxViewer } from './pptx-viewer'
import { createSlideshow } from './slideshow'
import { listenToSlideshowKeys } from './slideshow-keys'
import { shellStyle } from './style'
import { createSurroundings } from './surroundings'
import { createZoomProvider } from './zoom-provider'

/**
 * Builds the shell, has a worker turn the file into slides on the surface, and answers a view that
 * can be unmounted. Viewer, slideshow and zoom provider come into being together inside `show`,
 * after the size check and the search for a worker; until then the toolbar button and the keys
 * find no slideshow and do nothing. Two promises part the waiting: that of `show` ends when there
 * is something to read, `whole` when the last slide is there. A failure leads through `unmount` to
 * an error with a translated message, while an abort passes its error on unchanged.
 */
const largestFile = 160 * 1024 * 1024
/** Up to so many slides are there a moment after the first, so they are announced together; these milliseconds at most. */
const shortDeck = 20
const patience = 300

/** Undefined: the worker that was built beside this module. A classic script has none. */
const findWorkerUrl = async ({ options: { presentation }, signal }: RenderContext, page: Document) => {
  // An address from the options wins over a worker built beside this module.
  if (presentation?.workerUrl) return resolvePptxWorkerUrl(presentation, resolveAssetBase(page))
  if (import.meta.url) return undefined
  const url = await resolveViewerAssetUrl(page, 'office-presentation', 'pptx-worker', signal)
  if (url) return url
  throw new Error('PPTX Worker URL is unavailable. Run paxel-copy-assets or provide presentation.workerUrl.')
}

/**
 * Its type is `never`, so catching with it leaves the type of the address as it was.
 */
const failWithoutWorker = (cause: unknown): never => {
  throw createPptxDiagnosticError('PPTX_WORKER_FAILED', 'worker-runtime', cause)
}

const startWorker = (url: string | undefined, type: WorkerType | undefined) =>
  url
    ? new Worker(url, { type })
    : // Bundlers find the worker by this very form.
      new Worker(new URL('../worker/pptx.worker.ts', import.meta.url), { type: 'module' })

/** Shows a presentation; resolves once its first slides can be read, or all of them where that takes a moment only. */
export const renderPresentation = async (
  buffer: ArrayBuffer,
  target: HTMLElement,
  context: RenderContext,
): Promise<RenderedView> => {
  const page = target.ownerDocument
  const { options, signal } = context
  const translate = createTranslator(options)
  const { shell, surface, button, showReady, showSlideshow } = createSurroundings(page, translate)
  const style = page.createElement('style')
  style.textContent = shellStyle
  target.replaceChildren(style, shell)

  const zoomChanges = createNotifier()
  let viewer: PptxViewer | undefined
  let slideshow: ReturnType<typeof createSlideshow> | undefined
  // Both callbacks look the slideshow up when they are called, because it is created later than
  // this listener.
  const keys = listenToSlideshowKeys(
    shell,
    () => slideshow?.active ?? false,
    () => slideshow?.toggle(),
  )
  const toggle = () => {
    keys.activate()
    slideshow?.toggle()
  }
  button.addEventListener('click', toggle)

  // Serves the caller and the failed start alike, so it copes with a viewer and a slideshow that
  // were never made.
  const unmount = () => {
    clearTimeout(timer)
    button.removeEventListener('click', toggle)
    keys.release()
    context.registerExportAdapter(null)
    context.registerThumbnailAdapter(null)
    unregisterZoomProvider(shell)
    slideshow?.exit()
    viewer?.destroy()
    target.replaceChildren()
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  let setWhole = () => {}
  // Nothing rejects it: if the worker fails, it stays pending.
  const whole = new Promise<void>(resolve => {
    setWhole = resolve
  })
  const show = (workerUrl: string | undefined) =>
    new Promise<void>((resolve, reject) => {
      const opened = openPptxViewer({
        buffer,
        target: surface,
        createWorker: () => startWorker(workerUrl, options.presentation?.workerType),
        describeSlideError: (number, { code }) => ({
          title: translate('presentation.slide.label', { number }),
          message: translate(`presentation.error.${code}`),
        }),
        unsafeSlideNotice: translate('presentation.slide.unsafe'),
        onReadable(count) {
          context.onProgressiveRender?.()
          // With 21 slides it resolves in the next task; with 20 it gives `onComplete` 300
          // milliseconds to come first. Whichever resolves second changes nothing.
          timer = setTimeout(resolve, count > shortDeck ? 0 : patience)
        },
        onComplete() {
          showReady()
          setWhole()
          resolve()
        },
        onError: reject,
        onZoom: zoomChanges.emit,
      })
      // The executor of a promise runs at once, so `viewer` is set when `show` returns; the export
      // adapter below relies on that.
      viewer = opened
      slideshow = createSlideshow({
        viewer: opened,
        labels: { exit: translate('presentation.slideshow.exit'), hint: translate('presentation.slideshow.hint') },
        onChange: showSlideshow,
      })
      registerZoomProvider(shell, createZoomProvider(opened, zoomChanges.subscribe))
    })

  const describe = (error: unknown) => formatPptxDiagnostic(toDiagnosticError(error), translate)
  try {
    // Checked before a worker is sought or started. A file of exactly 167772160 bytes still
    // passes.
    if (buffer.byteLength > largestFile) {
      const detail = `${buffer.byteLength} bytes > ${largestFile} bytes`
      throw createPptxDiagnosticError('PPTX_FILE_TOO_LARGE', 'preflight', detail)
    }
    const workerUrl = await unlessAborted(findWorkerUrl(context, page).catch(failWithoutWorker), signal)
    const shown = unlessAborted(show(workerUrl), signal)
    const waitUntilShown = () =>
      shown.catch(error => {
        throw signal?.aborted ? error : new Error(describe(error))
      })
    // Registered before the slides are there, so thumbnails can be asked for early and wait
    // through `waitUntilShown`.
    context.registerThumbnailAdapter(createPptxThumbnailAdapter(surface, () => viewer, waitUntilShown))
    await shown
  } catch (error) {
    unmount()
    if (signal?.aborted) throw error
    const { detail, code } = toDiagnosticError(error)
    // The error's own text is the technical detail, or the code where the detail is empty; the
    // translated message is attached to it.
    throw attachErrorMessage(new Error(detail || code), describe(error))
  }
  context.registerExportAdapter(createPptxExportAdapter(viewer!, whole))
  return { $el: shell, unmount }
}
