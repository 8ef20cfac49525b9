// Opens PowerPoint 97–2003 files: parses them, in a worker where there are any, and owns what it has opened until it is
// closed.

import { type BinaryInput, toUint8Array } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import type { PptParseOptions, PptPresentation } from '../model/types'
import {
  closedError,
  createPptDocument,
  noStats,
  type PptDocument,
  type RenderCacheStats,
  type RuntimeMode,
} from './document'
import { createPageList, type PptMount, type PptMountOptions } from './page-list'
import { positive } from './slide-picture'
import { PptWorkerClient } from './worker-client'

export interface PptRuntimeOptions {
  /** False parses on the calling thread, which blocks meanwhile. */
  worker?: boolean | 'auto'
  workerUrl?: string
  parseOptions?: PptParseOptions
  /** Moves a whole buffer to the worker without copying it; the caller can't use it any more. */
  transferInputOwnership?: boolean
  /** Accepted from older settings; nothing reads them. */
  cache?: unknown
  wasmUrl?: string
  fontUrl?: string
}

/** The buffer that an input covers as a whole, if any. */
const wholeBuffer = (input: BinaryInput) => {
  const buffer = ArrayBuffer.isView(input) ? input.buffer : input
  return buffer instanceof ArrayBuffer && buffer.byteLength === input.byteLength ? buffer : undefined
}

export const loadPptViewer = async (options: PptRuntimeOptions = {}) => {
  const { parseOptions } = options
  const mode: RuntimeMode = options.worker !== false && typeof Worker === 'function' ? 'worker' : 'direct'
  const documents = new Set<PptDocument>()
  const parsing = new Set<PptWorkerClient>()
  const mounts = new Set<PptMount>()
  let closed = false
  const checkOpen = () => {
    if (closed) throw closedError()
  }

  const parseInWorker = async (input: BinaryInput): Promise<PptPresentation> => {
    const client = PptWorkerClient.create(options.workerUrl)
    parsing.add(client)
    try {
      const owned = options.transferInputOwnership ? wholeBuffer(input) : undefined
      return await (owned ? client.parseOwned(owned, parseOptions) : client.parse(input, parseOptions))
    } finally {
      parsing.delete(client)
      client.destroy()
    }
  }
  const parseHere = async (input: BinaryInput) => {
    const [{ parsePpt }] = await Promise.all([
      import('../model/parser'),
      // What says that the document is loading can be painted first.
      new Promise(resolve => setTimeout(resolve)),
    ])
    checkOpen()
    return parsePpt(toUint8Array(input), parseOptions)
  }

  const open = async (input: BinaryInput): Promise<PptDocument> => {
    checkOpen()
    const model = await (mode === 'worker' ? parseInWorker(input) : parseHere(input))
    checkOpen()
    const opened = createPptDocument(model, mode, () => documents.delete(opened))
    documents.add(opened)
    return opened
  }

  const mount = async (
    target: Element | string,
    input: BinaryInput,
    mountOptions: PptMountOptions = {},
  ): Promise<PptMount> => {
    const element = typeof target === 'string' ? document.querySelector(target) : target
    if (!element) throw new PptError('MOUNT_TARGET', 'The presentation mount target does not exist')
    for (const factor of [mountOptions.scale, mountOptions.pixelRatio]) positive(factor, 1)
    const list = createPageList(await open(input), element, mountOptions, () => mounts.delete(list))
    mounts.add(list)
    try {
      await list.start()
    } catch (error) {
      await list.close()
      throw error
    }
    return list
  }

  return {
    mode,
    /** Parses a file. The input stays the caller's, unless the options say otherwise. */
    open,
    /** Shows a file as a column of pages in an element, or in what a selector finds; resolves when the first is drawn. */
    mount,
    /** What all open documents have drawn. */
    async cacheStats(): Promise<RenderCacheStats> {
      const sum = noStats()
      for (const stats of await Promise.all([...documents].map(opened => opened.cacheStats()))) {
        sum.svgRenders += stats.svgRenders
        sum.cancellations += stats.cancellations
        sum.attachedCanvases += stats.attachedCanvases
        sum.activeCanvases += stats.activeCanvases
      }
      return sum
    },
    /** Ends everything that it has opened, and is opening. */
    async close() {
      if (closed) return
      closed = true
      for (const client of parsing) client.destroy()
      await Promise.all([...mounts].map(mounted => mounted.close()))
      await Promise.all([...documents].map(opened => opened.close()))
    },
  }
}

export type PptRuntime = Awaited<ReturnType<typeof loadPptViewer>>
