/*
 * Converts documents away from the page's thread. A request is answered with "started", one
 * "batch" message for each batch, and in the end either "done" or "failed" with the reason as
 * text.
 */
import '../../compatibility'
import type { ConversionOptions } from '../model'
import { convertDocx } from './convert-docx'

interface Request {
  type: 'convert'
  payload: { bytes: ArrayBuffer; options: ConversionOptions }
}

addEventListener('message', ({ data }: MessageEvent<Request>) => {
  const answer = (type: string, payload?: unknown) => postMessage({ type, payload })
  answer('started')
  try {
    for (const batch of convertDocx(new Uint8Array(data.payload.bytes), data.payload.options)) answer('batch', batch)
    answer('done')
  } catch (error) {
    answer('failed', error instanceof Error ? error.message : String(error))
  }
})
