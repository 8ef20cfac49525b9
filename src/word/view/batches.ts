// Gets a document piece by piece from the worker or, where none can start, from the same code on the page.

import { createTimeLimit, createWorkerBridge, takeWorker } from '../../viewer'
import type { WordRequest } from '../model'

export interface BatchSource {
  useWorker: boolean
  workerUrl?: string
  /** Longest silence of a worker that has begun, in milliseconds. */
  workerTimeout?: number
}

interface Reading<Batch> {
  /** What the worker is asked. */
  request: WordRequest
  /** The same on the page. */
  readHere(): Promise<Iterable<Batch>>
  source: BatchSource
  signal: AbortSignal
  /** Gets every piece in order, each once the one before was taken. */
  take(batch: Batch): Promise<void> | void
}

/** How long a reader waits for the rest once there is something to read, in ms; most documents are whole by then. */
export const patience = 150

/** A worker that has not begun by then never will, in seconds. */
const longestStart = 20

const abortError = () => new DOMException('The document was closed.', 'AbortError')

/** Reads a document on the page, which can do other things between the pieces. */
export const readOnPage = async <Batch>({ readHere, signal, take }: Omit<Reading<Batch>, 'request' | 'source'>) => {
  for (const batch of await readHere()) {
    await take(batch)
    await new Promise(resolve => setTimeout(resolve))
    if (signal.aborted) throw abortError()
  }
}

/** Resolves to false when the worker can't start. */
const readInWorker = <Batch>({ request, source, signal, take }: Reading<Batch>) =>
  new Promise<boolean>((resolve, reject) => {
    const bridge = createWorkerBridge(() => takeWorker(source.workerUrl!), { logErrors: false })
    let hasStarted = false
    let taken = Promise.resolve()

    const finish = (end: () => void) => {
      limit.end()
      signal.removeEventListener('abort', stop)
      bridge.destroy()
      end()
    }
    const fail = (error: unknown) => finish(() => reject(error))
    const stop = () => fail(abortError())
    let limit = createTimeLimit(() => finish(() => resolve(false)), longestStart)

    signal.addEventListener('abort', stop)
    bridge.onWorkerEvent('started', () => {
      hasStarted = true
      limit.end()
      const fallSilent = () => fail(new Error('The document takes too long to read.'))
      limit = createTimeLimit(fallSilent, source.workerTimeout && source.workerTimeout / 1000)
    })
    bridge.onWorkerEvent<Batch>('batch', batch => {
      limit.restart()
      taken = taken.then(() => take(batch))
      taken.catch(fail)
    })
    bridge.onWorkerEvent('done', () => {
      limit.end()
      taken.then(() => finish(() => resolve(true)), fail)
    })
    bridge.onWorkerEvent<{ message: string; reason?: string }>('failed', ({ message, ...why }) => {
      // Without one of its scripts the worker can't begin; the page can.
      if (why.reason === 'missingScript') finish(() => resolve(false))
      // What came before the damage is shown first.
      else taken.then(() => fail(Object.assign(new Error(message), why)), fail)
    })
    bridge.onWorkerError(() => {
      if (hasStarted) fail(new Error('The document can’t be read.'))
      else finish(() => resolve(false))
    })
    bridge.emit(request.type, request.payload)
  })

/** Reads a document to its end. Rejects when it is damaged. */
export const readBatches = async <Batch>(reading: Reading<Batch>) => {
  const { useWorker, workerUrl } = reading.source
  const isRead = useWorker && workerUrl ? await readInWorker(reading) : false
  if (!isRead) await readOnPage(reading)
}
