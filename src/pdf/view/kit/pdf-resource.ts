// A document while the kit holds it: its worker, and how both are released.

import { readAsArrayBuffer } from '../../../viewer'
import { filterPdfTeardownErrors } from './console-filters'
import { FileRanges } from './file-ranges'
import { getDocument, type PDFDocumentLoadingTask, type PDFWorker, version } from './kit'
import { choosePdfWorker, createInThreadPdfWorker, isWebWorker, releasePdfWorker } from './kit-worker'

export type PdfSource =
  /** Borrowed: download, reload and a second attempt need the bytes again. */
  | { data: ArrayBuffer }
  | { file: Blob }
  | {
      url: string
      rangeChunkSize: number
      withCredentials: boolean
      disableStream?: boolean
      disableAutoFetch?: boolean
    }

interface PdfAssets {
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

/** Pixels of a picture that is drawn at all: a plan as large as a table, scanned finely. */
const largestPicture = 2 ** 28

/** A larger file is read piece by piece. A smaller one is sooner there at once. */
const largestWholeFile = 2 ** 24

/** What the kit is to read. It empties the buffers that it is given. */
const prepareSource = async (source: PdfSource, onFailure: (error: unknown) => void) => {
  if ('data' in source) return { data: source.data.slice(0) }
  if (!('file' in source)) return source
  const { file } = source
  if (file.size <= largestWholeFile) return { data: await readAsArrayBuffer(file) }
  return { range: new FileRanges(file, onFailure), disableStream: true, disableAutoFetch: true }
}

const startLoading = async ({ source, assets }: OpenRequest, worker?: PDFWorker) => {
  let fail: (error: unknown) => void = () => {}
  const failure = new Promise<never>((_, reject) => {
    fail = reject
  })
  failure.catch(() => {}) // After the document was opened nobody waits for it.
  const task = getDocument({
    ...(await prepareSource(source, fail)),
    ...(worker && { worker }),
    cMapUrl: assets.cMapUrl,
    wasmUrl: assets.wasmUrl,
    standardFontDataUrl: assets.standardFontDataUrl,
    useWorkerFetch: isWebWorker(worker),
    cMapPacked: true,
    enableXfa: true,
    isEvalSupported: false,
    canvasMaxAreaInBytes: largestPictureBytes,
    maxImageSize: largestPicture,
  })
  return { resource: { task, worker }, opened: Promise.race([task.promise, failure]) }
}

const isVersionMismatch = (error: unknown) => {
  const { message = '' } = (error ?? {}) as Partial<Error>
  return message.startsWith(`The API version "${version}" does not match the Worker version "`)
}

/** How long a worker may take to end in order. One that is lost in a document never would. */
const farewell = 1000

export const destroyPdfResource = async (resource: PdfResource | undefined, view: Window) => {
  if (!resource) return
  const release = filterPdfTeardownErrors(view)
  try {
    await Promise.race([resource.task.destroy(), new Promise(resolve => view.setTimeout(resolve, farewell))])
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
    const { resource, opened } = await startLoading(request, worker).catch(error => {
      releasePdfWorker(worker)
      throw error
    })
    const destroy = () => destroyPdfResource(resource, view)
    signal.addEventListener('abort', destroy)
    if (signal.aborted) void destroy()
    try {
      await opened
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
