// Parses presentations off the page's thread.

import { type BinaryInput, toUint8Array } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import { resolveAssetBase, resolvePptWorkerUrl, takeWorker } from '../../viewer'
import { DEFAULT_LIMITS } from '../model/constants'
import type { PptParseOptions, PptPresentation } from '../model/types'
import type { PptParseProgress, PptParseRequest, PptReply } from '../protocol'

type ProgressListener = (progress: PptParseProgress) => void

interface Pending {
  resolve(presentation: PptPresentation): void
  reject(error: unknown): void
  onProgress?: ProgressListener
}

/** How many bytes a presentation may have. */
export const largestFile = ({ limits }: PptParseOptions = {}) => {
  const largest = limits?.maxFileBytes ?? DEFAULT_LIMITS.maxFileBytes
  if (!Number.isSafeInteger(largest) || largest <= 0) {
    throw new PptError('INVALID_LIMIT', 'Invalid parse limit maxFileBytes')
  }
  return largest
}

const checkSize = (bytes: number, options?: PptParseOptions) => {
  if (bytes > largestFile(options)) {
    throw new PptError('LIMIT_FILE', 'Presentation exceeds the configured file size limit')
  }
}

const isBinary = (input: unknown): input is BinaryInput => input instanceof ArrayBuffer || ArrayBuffer.isView(input)

/** Owns a worker until `destroy`, or until that worker fails. Several parses may wait for it at once. */
export class PptWorkerClient {
  private readonly worker: Worker
  private readonly pending = new Map<number, Pending>()
  private requests = 0
  private destroyed = false

  /** Starts the worker script at an address; by default the one that is served with the viewer. */
  static create(url = resolvePptWorkerUrl(undefined, resolveAssetBase(document))) {
    return new PptWorkerClient(takeWorker(url, { type: 'module' }))
  }

  constructor(worker: Worker) {
    this.worker = worker
    worker.addEventListener('message', this.receive)
    worker.addEventListener('error', this.fail)
    worker.addEventListener('messageerror', this.failToRead)
  }

  /** Parses a copy of the bytes. */
  async parse(input: BinaryInput, options?: PptParseOptions, onProgress?: ProgressListener) {
    this.checkAlive()
    if (!isBinary(input)) throw new PptError('INVALID_INPUT', 'Expected an ArrayBuffer or binary view')
    checkSize(input.byteLength, options)
    return this.parseOwned(toUint8Array(input).slice().buffer as ArrayBuffer, options, onProgress)
  }

  /** Parses the buffer itself, which the caller can't use any more. */
  async parseOwned(buffer: ArrayBuffer, options: PptParseOptions = {}, onProgress?: ProgressListener) {
    this.checkAlive()
    if (!(buffer instanceof ArrayBuffer)) {
      throw new PptError('INVALID_INPUT', 'parseOwned expects an ArrayBuffer')
    }
    checkSize(buffer.byteLength, options)
    const id = ++this.requests
    return new Promise<PptPresentation>((resolve, reject) => {
      const request: PptParseRequest = { id, type: 'parse', buffer, options }
      this.worker.postMessage(request, [buffer])
      this.pending.set(id, { resolve, reject, onProgress })
    })
  }

  /** Ends the worker and every parse that still waits for it. */
  destroy() {
    this.end(new DOMException('Parsing was cancelled', 'AbortError'))
  }

  private checkAlive() {
    if (this.destroyed) throw new PptError('WORKER_DESTROYED', 'The worker client has been destroyed')
  }

  private readonly receive = ({ data }: MessageEvent<PptReply | undefined>) => {
    const request = data && this.pending.get(data.id)
    if (!request) return
    if ('progress' in data) {
      try {
        request.onProgress?.(data.progress)
      } catch (error) {
        console.error(error) // A listener's fault is no reason to stop parsing.
      }
      return
    }
    this.pending.delete(data.id)
    if (data.ok && data.result) return request.resolve(data.result)
    const {
      code = 'WORKER_RESPONSE',
      message = 'Worker returned no presentation',
      offset,
    } = data.ok ? {} : (data.error ?? {})
    request.reject(new PptError(code, message, offset))
  }

  private readonly fail = (event: ErrorEvent) => {
    event.preventDefault() // Whoever waits for the worker tells of it.
    this.end(new PptError('WORKER_ERROR', event.message || 'The parsing worker failed'))
  }

  private readonly failToRead = () =>
    this.end(new PptError('WORKER_MESSAGE', 'The worker response could not be decoded'))

  private end(reason: unknown) {
    if (this.destroyed) return
    this.destroyed = true
    this.worker.removeEventListener('message', this.receive)
    this.worker.removeEventListener('error', this.fail)
    this.worker.removeEventListener('messageerror', this.failToRead)
    this.worker.terminate()
    for (const { reject } of this.pending.values()) reject(reason)
    this.pending.clear()
  }
}
