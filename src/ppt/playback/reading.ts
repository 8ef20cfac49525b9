// From what an embedding page hands over to a parsed presentation.

import { toUint8Array } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import type { PptParseOptions, PptPresentation } from '../model/types'
import type { PptParseProgress } from '../protocol'
import { largestFile, PptWorkerClient } from '../view/worker-client'

/** A file, or its bytes. */
export type PresentationInput = Blob | ArrayBuffer | ArrayBufferView

export interface ReadingSettings {
  /**
   * Also sets the size limit, which is checked before a file's bytes are read.
   */
  parseOptions?: PptParseOptions
  /** False parses in the page. */
  worker?: boolean
  workerUrl?: string
  onProgress?(progress: PptParseProgress): void
}

/**
 * Goes by the method rather than the class, so a Blob from another frame passes too; null gives
 * false.
 */
const isFile = (input: PresentationInput): input is Blob =>
  typeof (input as Partial<Blob> | null)?.arrayBuffer === 'function' && !ArrayBuffer.isView(input)

/**
 * A null input has an undefined size, which fails the integer test and gives INVALID_INPUT instead
 * of a TypeError. A size equal to the limit passes.
 */
const checkSize = (input: PresentationInput, options?: PptParseOptions) => {
  const limit = largestFile(options)
  const size = isFile(input) ? input.size : input?.byteLength
  if (!Number.isSafeInteger(size) || size < 0) {
    throw new PptError('INVALID_INPUT', 'Expected a Blob, ArrayBuffer or binary view with a valid byte length')
  }
  if (size > limit) {
    throw new PptError('LIMIT_FILE', `Presentation file exceeds the configured ${limit}-byte limit`)
  }
}

/** Reads a presentation; when the signal aborts, its worker ends at once. */
export const readPresentation = async (
  input: PresentationInput,
  { parseOptions, worker, workerUrl, onProgress }: ReadingSettings,
  signal: AbortSignal,
): Promise<PptPresentation> => {
  // An abort interrupts neither the reading of a file nor the parser in the page, so this is asked
  // again after the waits.
  const checkWanted = () => {
    if (signal.aborted) throw new DOMException('The presentation load was cancelled', 'AbortError')
  }
  const report = (progress: PptParseProgress) => {
    if (!signal.aborted) onProgress?.(progress)
  }
  const parseInWorker = async (bytes: ArrayBuffer | ArrayBufferView) => {
    const client = PptWorkerClient.create(workerUrl)
    const end = () => client.destroy()
    // Nothing is awaited between the last check and this line, so no abort can slip in before the
    // listener is there.
    signal.addEventListener('abort', end)
    try {
      // What was read from a file belongs to nobody else.
      return await (isFile(input)
        ? client.parseOwned(bytes as ArrayBuffer, parseOptions, report)
        : client.parse(bytes, parseOptions, report))
    } catch (error) {
      // An abort destroys the client, so whatever error follows from that is replaced by an
      // AbortError.
      checkWanted()
      throw error
    } finally {
      signal.removeEventListener('abort', end)
      end()
    }
  }
  const parseHere = async (bytes: ArrayBuffer | ArrayBufferView) => {
    const start = performance.now()
    report({ phase: 'parse', elapsedMs: 0 })
    // The timer gives the browser a chance to paint first, because `parsePpt` then blocks the page
    // until it returns.
    const [{ parsePpt }] = await Promise.all([import('../model/parser'), new Promise(resolve => setTimeout(resolve))])
    checkWanted()
    const presentation = parsePpt(toUint8Array(bytes), parseOptions)
    report({ phase: 'complete', elapsedMs: performance.now() - start, slideCount: presentation.slides.length })
    return presentation
  }

  checkSize(input, parseOptions)
  const bytes = isFile(input) ? await input.arrayBuffer() : input
  checkWanted()
  // Leaving `worker` out means a worker; where the platform has no Worker, parsing falls back to
  // the page.
  const hasWorker = worker !== false && typeof Worker === 'function'
  const presentation = await (hasWorker ? parseInWorker(bytes) : parseHere(bytes))
  // Whoever hears of the progress may have given the file up.
  checkWanted()
  return presentation
}
