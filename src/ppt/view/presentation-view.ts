// The presentation as the core sees it: from the bytes to pages that can be read, zoomed and handed on.

import { PptError } from '../../codecs/binary/errors'
import { createTranslator, type MessageKey } from '../../locales'
import {
  abortReason,
  attachErrorMessage,
  findScrollerAround,
  type PresentationOptions,
  type RenderContext,
  type RenderedView,
  registerZoomProvider,
  resolveAssetBase,
  resolveAssetUrl,
  resolvePptWorkerUrl,
  unregisterZoomProvider,
} from '../../viewer'
import { createPptExportAdapter, createPptThumbnailAdapter, type SlidePictureSource } from './handing-on'
import { bringPagesToLife } from './live-pages'
import { loadPptViewer, type PptRuntime, type PptRuntimeOptions } from './runtime'
import { sharpScale } from './sharpening'
import { viewStyle } from './style'
import { createSurroundings, measureRoom } from './surroundings'

/** What readers are told, by the codes of errors; of all others, that the file can't be read. */
const errorTexts: Record<string, MessageKey> = {
  ENCRYPTED_PPT: 'presentation.ppt.error.encrypted',
  NOT_PPT: 'presentation.ppt.error.notPpt',
}

/** A runtime of this program, or of the module that an embedding page names. */
const createRuntime = async (section: PresentationOptions, base: string, more?: PptRuntimeOptions) => {
  const resolve = (url: string | undefined) => url && resolveAssetUrl(url, url, { documentBaseUrl: base })
  const options: PptRuntimeOptions = {
    worker: section.pptWorker ?? 'auto',
    workerUrl: resolvePptWorkerUrl(section, base),
    cache: section.pptCache,
    wasmUrl: resolve(section.pptWasmUrl),
    fontUrl: resolve(section.pptFontUrl),
    ...more,
  }
  const moduleUrl = resolve(section.pptModuleUrl)
  if (!moduleUrl) return loadPptViewer(options)
  const module: { createPptViewer?: unknown } = await import(/* @vite-ignore */ moduleUrl)
  if (typeof module.createPptViewer !== 'function') {
    throw new Error('The configured PPT module does not export createPptViewer().')
  }
  return (await module.createPptViewer(options)) as PptRuntime
}

/** Shows a PowerPoint 97–2003 file; resolves once its first slide can be read. */
export const renderBinaryPresentation = async (
  bytes: ArrayBuffer,
  target: HTMLElement,
  context: RenderContext,
): Promise<RenderedView> => {
  const { options, signal } = context
  const { presentation: section = {} } = options
  const page = target.ownerDocument
  const view = page.defaultView as Window & typeof globalThis
  const base = resolveAssetBase(page)
  const translate = createTranslator(options)
  const { shell, place, showReady } = createSurroundings(page, translate)
  const style = page.createElement('style')
  style.textContent = viewStyle
  target.replaceChildren(style, shell)

  let runtime: PptRuntime | undefined
  let unmounted = false
  const checkWanted = () => {
    if (signal?.aborted) throw abortReason(signal)
    if (unmounted) throw new DOMException('PPT rendering aborted.', 'AbortError')
  }
  let leavePages = () => {}
  const unmount = () => {
    unmounted = true
    leavePages()
    target.replaceChildren()
    return runtime?.close()
  }

  const load = async () => {
    checkWanted()
    runtime = await createRuntime(section, base)
    shell.dataset.pptRuntimeMode = runtime.mode
    checkWanted()
    const scroller = findScrollerAround(target)
    let getZoom = () => 1
    const mount = await runtime.mount(place, bytes, {
      className: 'ppt-binary-slides',
      scale: 1,
      /** Asked anew for every slide. */
      get pixelRatio() {
        return Math.min(1, sharpScale(getZoom(), view))
      },
      virtualize: section.pptVirtualize,
      rootMargin: section.pptVirtualRootMargin,
      releaseDelayMs: section.pptReleaseDelayMs,
      scrollRoot: scroller,
    })
    checkWanted()
    shell.dataset.pptVirtualized = String(mount.virtualized)
    const { pages, zoom, stop } = bringPagesToLife({
      mount,
      shell,
      measureRoom: () => measureRoom(shell, target, scroller),
      describeFault: number => `${translate('presentation.ppt.error.parseFailed')} (${number})`,
    })
    getZoom = () => zoom.scale
    const resizes = new view.ResizeObserver(() => {
      // What is behind the pages reaches down to the end of the view.
      shell.style.minHeight = `${scroller?.clientHeight ?? 0}px`
      zoom.followRoom()
    })
    resizes.observe(target)
    if (scroller) resizes.observe(scroller)
    registerZoomProvider(shell, zoom.provider)
    const source: SlidePictureSource = {
      bytes,
      size: { width: mount.document.width, height: mount.document.height },
      view,
      createRuntime: () => createRuntime(section, base, { worker: false, cache: false }),
      checkWanted,
    }
    context.registerExportAdapter(createPptExportAdapter(source, pages))
    context.registerThumbnailAdapter(createPptThumbnailAdapter(source, pages))
    leavePages = () => {
      stop()
      resizes.disconnect()
      unregisterZoomProvider(shell)
      context.registerExportAdapter(null)
      context.registerThumbnailAdapter(null)
    }
    showReady()
    context.onProgressiveRender?.()
  }

  // A file that nobody waits for is not read any further.
  const abort = () => void runtime?.close()
  signal?.addEventListener('abort', abort)
  try {
    await load()
  } catch (error) {
    await unmount()
    if (signal?.aborted) checkWanted()
    if (!(error instanceof PptError)) throw error
    const text = translate(errorTexts[error.code] ?? 'presentation.ppt.error.parseFailed')
    // Readers can do nothing about a worker that is served wrongly, but whoever serves it can.
    const hint = error.code === 'WORKER_ERROR' ? ` ${translate('presentation.ppt.error.assetHint')}` : ''
    throw attachErrorMessage(error, text + hint)
  } finally {
    signal?.removeEventListener('abort', abort)
  }
  return { $el: shell, unmount }
}
