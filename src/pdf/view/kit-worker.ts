// Where the kit parses: in a worker of its own, or on the page's thread where none can start.

import { startPdfWorker, takeEarlyPdfWorker } from '../worker-start'
import { GlobalWorkerOptions, PDFWorker } from './kit'

/** The kit's types know no name but null. */
const name = 'paxel-pdf-worker' as unknown as null

interface WorkerNamespace {
  WorkerMessageHandler?: object
}
/** The global object, where the kit looks for a handler that runs on the page's thread. */
interface NamespaceHolder {
  pdfjsWorker?: WorkerNamespace
}

interface NamespaceSnapshot {
  wasOwn: boolean
  value?: WorkerNamespace
}

const snapshotNamespace = (holder: NamespaceHolder): NamespaceSnapshot => ({
  wasOwn: Object.getOwnPropertyDescriptor(holder, 'pdfjsWorker') !== undefined,
  value: holder.pdfjsWorker,
})

/** Publishes a handler where the kit looks for it. `restore` puts the snapshot back, unless somebody else wrote since. */
export const installWorkerHandlerGlobal = (holder: NamespaceHolder, handler: object, snapshot: NamespaceSnapshot) => {
  const before = holder.pdfjsWorker
  const installResult =
    before?.WorkerMessageHandler === handler ? 'unchanged' : before?.WorkerMessageHandler ? 'replaced' : 'installed'
  const installed = installResult === 'unchanged' ? before! : { ...before, WorkerMessageHandler: handler }
  holder.pdfjsWorker = installed
  let restored = false
  return {
    installResult,
    restore() {
      if (restored || holder.pdfjsWorker !== installed || installed === snapshot.value) return false
      restored = true
      if (snapshot.wasOwn) holder.pdfjsWorker = snapshot.value
      else delete holder.pdfjsWorker
      return true
    },
  }
}

const setupProperty = '_setupFakeWorkerGlobal'

interface SetupOverride {
  handler: object
  promise: Promise<object>
  before?: PropertyDescriptor
  users: number
}

const overrides = new WeakMap<object, SetupOverride>()

/**
 * Makes the kit take this handler for its next worker on the page's thread. The kit remembers its own first attempt for
 * ever, a failed one included. The last of several holders to restore puts back what was there.
 */
export const overrideFakeWorkerSetup = (workerClass: object, handler: object) => {
  const current = Object.getOwnPropertyDescriptor(workerClass, setupProperty)
  let override = overrides.get(workerClass)
  if (!override || override.handler !== handler || current?.value !== override.promise) {
    override = { handler, promise: Promise.resolve(handler), before: current, users: 0 }
    overrides.set(workerClass, override)
    const enumerable = current?.enumerable ?? true
    Object.defineProperty(workerClass, setupProperty, {
      value: override.promise,
      configurable: true,
      writable: true,
      enumerable,
    })
  }
  const held = override
  held.users++
  let restored = false
  return {
    restore() {
      if (restored) return
      restored = true
      if (--held.users) return
      if (overrides.get(workerClass) === held) overrides.delete(workerClass)
      if (Object.getOwnPropertyDescriptor(workerClass, setupProperty)?.value !== held.promise) return
      if (held.before) Object.defineProperty(workerClass, setupProperty, held.before)
      else Reflect.deleteProperty(workerClass, setupProperty)
    },
  }
}

/** A ready worker that runs on the page's thread, from the worker module that was built together with this one. */
export const createInThreadPdfWorker = async () => {
  const holder = globalThis as NamespaceHolder
  const snapshot = snapshotNamespace(holder)
  const { WorkerMessageHandler } = await import('pdfjs-dist/legacy/build/pdf.worker.mjs')
  const namespace = installWorkerHandlerGlobal(holder, WorkerMessageHandler, snapshot)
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

export interface ChosenWorker {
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
  if ((globalThis as NamespaceHolder).pdfjsWorker?.WorkerMessageHandler) {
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
