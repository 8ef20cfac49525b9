// Where the kit parses: in a worker of its own, or on the page's thread where none can start.

import { startPdfWorker, takeEarlyPdfWorker } from '../../worker-start'
import { GlobalWorkerOptions, PDFWorker } from './kit'
import {
  globalObject,
  hasWorkerHandlerGlobal,
  installWorkerHandlerGlobal,
  overrideFakeWorkerSetup,
  snapshotWorkerNamespace,
} from './kit-globals'

/** The kit's types know no name but null. */
const name = 'paxel-pdf-worker' as unknown as null

/** A ready worker that runs on the page's thread, from the worker module that was built together with this one. */
export const createInThreadPdfWorker = async () => {
  const snapshot = snapshotWorkerNamespace(globalObject)
  const { WorkerMessageHandler } = await import('pdfjs-dist/legacy/build/pdf.worker.mjs')
  const namespace = installWorkerHandlerGlobal(globalObject, WorkerMessageHandler, snapshot)
  const setup = overrideFakeWorkerSetup(PDFWorker, WorkerMessageHandler)
  try {
    return await startInThread()
  } finally {
    setup.restore()
    namespace.restore()
  }
}

const startInThread = async () => {
  const worker = new PDFWorker({ name })
  try {
    await worker.promise
    return worker
  } catch (error) {
    worker.destroy()
    throw error
  }
}

const startStatic = async (url: string) => {
  const { worker, ready } = takeEarlyPdfWorker(url) ?? startPdfWorker(url)
  await ready
  return new PDFWorker({ name, port: worker as unknown as null })
}

/** The thread that a worker of the kit runs on, if it has one of its own. */
const threadOf = (worker: PDFWorker | undefined) => {
  const port = worker?.port as unknown
  return typeof Worker === 'function' && port instanceof Worker ? port : undefined
}

export const releasePdfWorker = (worker: PDFWorker | undefined) => {
  const thread = threadOf(worker)
  worker?.destroy()
  thread?.terminate()
}

interface ChosenWorker {
  /** Undefined: the kit has to find one by itself. */
  worker?: PDFWorker
  /** It runs the script at the worker address, which may be of another version. */
  isStatic: boolean
}

/** The best worker that can be had. Never rejects. */
export const choosePdfWorker = async (workerUrl: string): Promise<ChosenWorker> => {
  const inThread = async (warning: string): Promise<ChosenWorker | undefined> => {
    try {
      return { worker: await createInThreadPdfWorker(), isStatic: false }
    } catch (error) {
      console.warn(warning, error)
      return undefined
    }
  }
  if (hasWorkerHandlerGlobal(globalObject)) {
    const isolated = await inThread('[paxel] Isolating the global PDF worker handler failed.')
    if (isolated) return isolated
  }
  GlobalWorkerOptions.workerSrc = workerUrl
  if (typeof Worker === 'function') {
    try {
      return { worker: await startStatic(workerUrl), isStatic: true }
    } catch (error) {
      console.warn('[paxel] The PDF worker failed to start; the local worker module is used instead.', error)
    }
  }
  const local = await inThread('[paxel] The local PDF worker module failed; the default of the PDF kit is used.')
  return local ?? { isStatic: false }
}

/** Whether the worker runs on a thread of its own and can fetch files for itself. */
export const isWebWorker = (worker: PDFWorker | undefined) => threadOf(worker) !== undefined
