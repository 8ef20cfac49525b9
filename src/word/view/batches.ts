// Gets a document piece by piece from the worker or, where none can start, from the same code on the page.

import { createWorkerBridge, takeWorker } from '../../viewer'
import type { Batch, ConversionOptions } from '../model'

interface BatchSource extends ConversionOptions {
  useWorker: boolean
  workerUrl?: string
  workerTimeout: number
}

type Take = (batch: Batch) => Promise<void>

const abortError = () => new DOMException('The document was closed.', 'AbortError')

const conversionOptions = (source: BatchSource): ConversionOptions => {
  const { useWorker: _, workerUrl: _url, workerTimeout: _time, ...rest } = source
  // Functions can't be posted, and none of them concerns the conversion.
  return Object.fromEntries(Object.entries(rest).filter(([, value]) => typeof value !== 'function')) as never
}

const readOnPage = async (bytes: ArrayBuffer, source: BatchSource, signal: AbortSignal, take: Take) => {
  const [{ convertDocx }, { presetShapes }] = await Promise.all([
    import('../docx/convert-docx'),
    import('../../codecs/drawing/preset-shapes'),
  ])
  for (const batch of convertDocx(new Uint8Array(bytes), conversionOptions(source), () => presetShapes)) {
    await take(batch)
    await new Promise(resolve => setTimeout(resolve))
    if (signal.aborted) throw abortError()
  }
}

/** Resolves to false when the worker can't start. */
const readInWorker = (bytes: ArrayBuffer, source: BatchSource, signal: AbortSignal, take: Take) =>
  new Promise<boolean>((resolve, reject) => {
    const bridge = createWorkerBridge(() => takeWorker(source.workerUrl!), { logErrors: false })
    let hasStarted = false
    let taken = Promise.resolve()
    let timer: ReturnType<typeof setTimeout> | undefined

    const finish = (end: () => void) => {
      clearTimeout(timer)
      signal.removeEventListener('abort', stop)
      bridge.destroy()
      end()
    }
    const fail = (error: unknown) => finish(() => reject(error))
    const stop = () => fail(abortError())
    const waitOn = () => {
      clearTimeout(timer)
      const giveUp = () =>
        hasStarted ? fail(new Error('The document takes too long to read.')) : finish(() => resolve(false))
      timer = setTimeout(giveUp, source.workerTimeout)
    }

    signal.addEventListener('abort', stop)
    bridge.onWorkerEvent('started', () => {
      hasStarted = true
      waitOn()
    })
    bridge.onWorkerEvent<Batch>('batch', batch => {
      waitOn()
      taken = taken.then(() => take(batch))
      taken.catch(fail)
    })
    bridge.onWorkerEvent('done', () => {
      clearTimeout(timer)
      taken.then(() => finish(() => resolve(true)), fail)
    })
    bridge.onWorkerEvent<string>('failed', message => fail(new Error(message)))
    bridge.onWorkerError(() => {
      if (hasStarted) fail(new Error('The document can’t be read.'))
      else finish(() => resolve(false))
    })
    waitOn()
    bridge.emit('convert', { bytes, options: conversionOptions(source) })
  })

/** Hands over every piece in order, each once the one before was taken. Rejects when the document is damaged. */
export const readBatches = async (bytes: ArrayBuffer, source: BatchSource, signal: AbortSignal, take: Take) => {
  const isRead = source.useWorker && source.workerUrl ? await readInWorker(bytes, source, signal, take) : false
  if (!isRead) await readOnPage(bytes, source, signal, take)
}
