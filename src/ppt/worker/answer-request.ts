import { parsePpt } from '../model/parser'
import type { PptAsset } from '../model/types'
import type { PptParseRequest, PptReply } from '../protocol'

/** The buffers that hold the bytes of assets and nothing else, so that they can be moved to another thread. */
const ownBuffers = (assets: PptAsset[]) => {
  const buffers = new Set<ArrayBufferLike>()
  for (const asset of assets) {
    // Two assets can't move one buffer either.
    if (asset.bytes.byteLength !== asset.bytes.buffer.byteLength || buffers.has(asset.bytes.buffer)) {
      asset.bytes = asset.bytes.slice()
    }
    buffers.add(asset.bytes.buffer)
  }
  return [...buffers] as ArrayBuffer[]
}

const isRequest = (data: unknown): data is PptParseRequest => {
  const { type, id } = (data ?? {}) as Partial<PptParseRequest>
  return type === 'parse' && typeof id === 'number'
}

/** Parses the presentation of a request and tells of it as it goes. Any other message is ignored. */
export const answerRequest = (data: unknown, reply: (message: PptReply, transfer?: Transferable[]) => void) => {
  if (!isRequest(data)) return
  const { id, buffer, options } = data
  const start = performance.now()
  try {
    reply({ id, progress: { phase: 'parse', elapsedMs: 0 } })
    const result = parsePpt(buffer, options)
    const transfer = ownBuffers(result.assets)
    const elapsedMs = performance.now() - start
    reply({ id, progress: { phase: 'complete', elapsedMs, slideCount: result.slides.length } })
    reply({ id, ok: true, result }, transfer)
  } catch (error) {
    const { code = 'PARSE_FAILED', message = String(error), offset } = (error ?? {}) as Partial<PptReplyError>
    reply({ id, ok: false, error: { code, message, offset } })
  }
}

type PptReplyError = Extract<PptReply, { ok: false }>['error']
