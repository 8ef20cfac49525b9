// A document while the kit holds it: its worker, and how both are released.

import { filterPdfTeardownErrors } from './console-filters'
import { getDocument, type PDFDocumentLoadingTask, type PDFWorker, version } from './kit'
import { choosePdfWorker, createInThreadPdfWorker, isWebWorker, releasePdfWorker } from './kit-worker'

export type PdfSource =
  | { data: ArrayBuffer }
  | {
      url: string
      rangeChunkSize: number
      withCredentials: boolean
      disableStream?: boolean
      disableAutoFetch?: boolean
    }

export interface PdfAssets {
  workerUrl: string
  cMapUrl: string
  wasmUrl: string
  standardFontDataUrl: string
}

export interface PdfResource {
  task: PDFDocumentLoadingTask
  worker?: PDFWorker
}

export interface OpenRequest {
  source: PdfSource
  assets: PdfAssets
  view: Window
  /** Aborts when nobody wants the document any more. */
  signal: AbortSignal
}

/**
 * Larger pictures are shown smaller: 33 million pixels, a page at 600 dots per inch. Without a limit the kit tries out
 * ever larger canvases, which takes half a minute and gigabytes.
 */
const largestPictureBytes = 2 ** 27

/** The kit empties a buffer that it is given, and the viewer needs its own again: for download, reload and a retry. */
const copyOf = (source: PdfSource) => ('data' in source ? { data: source.data.slice(0) } : source)

const startLoading = ({ source, assets }: OpenRequest, worker?: PDFWorker): PdfResource => ({
  worker,
  task: getDocument({
    ...copyOf(source),
    ...(worker && { worker }),
    cMapUrl: assets.cMapUrl,
    wasmUrl: assets.wasmUrl,
    standardFontDataUrl: assets.standardFontDataUrl,
    useWorkerFetch: isWebWorker(worker),
    cMapPacked: true,
    enableXfa: true,
    isEvalSupported: false,
    canvasMaxAreaInBytes: largestPictureBytes,
  }),
})

const isVersionMismatch = (error: unknown) => {
  const { message = '' } = (error ?? {}) as Partial<Error>
  return message.startsWith(`The API version "${version}" does not match the Worker version "`)
}

export const destroyPdfResource = async (resource: PdfResource | undefined, view: Window) => {
  if (!resource) return
  const release = filterPdfTeardownErrors(view)
  try {
    await resource.task.destroy()
  } catch (error) {
    console.warn('PDF 加载任务销毁失败', error)
  } finally {
    releasePdfWorker(resource.worker)
    release()
  }
}

/**
 * Opens a document. A worker script of another version than the kit's is replaced once by the module that was built with
 * it. Undefined when the signal aborts; whatever was begun is released then, as it is before this rejects.
 */
export const openPdfResource = async (request: OpenRequest): Promise<PdfResource | undefined> => {
  const { signal, view } = request
  const attempt = async (worker?: PDFWorker) => {
    const resource = startLoading(request, worker)
    const destroy = () => destroyPdfResource(resource, view)
    signal.addEventListener('abort', destroy)
    try {
      await resource.task.promise
      return resource
    } catch (error) {
      await destroy()
      throw error
    } finally {
      signal.removeEventListener('abort', destroy)
    }
  }
  const { worker, isStatic } = await choosePdfWorker(request.assets.workerUrl)
  if (signal.aborted) return void releasePdfWorker(worker)
  try {
    return await attempt(worker)
  } catch (error) {
    if (signal.aborted) return undefined
    if (!isStatic || !isVersionMismatch(error)) throw error
  }
  console.warn('[paxel] The PDF worker is of another version; the local worker module is used instead.')
  const local = await createInThreadPdfWorker()
  if (signal.aborted) return void releasePdfWorker(local)
  try {
    return await attempt(local)
  } catch (error) {
    if (signal.aborted) return undefined
    throw error
  }
}
