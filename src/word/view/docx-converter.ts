// DOCX packages as pages: a worker reads them, the page only makes elements.

import type { Batch, ConversionOptions } from '../model'
import { type BatchSource, patience, readBatches } from './batches'
import { createPageWriter } from './page-writer'

export interface DocxConverterOptions extends Omit<ConversionOptions, 'prefix'>, BatchSource {
  /** A number of pages that no document has makes `renderAsync` settle with the last page. */
  renderPageBatchSize?: number
  /** "render" tells that there is something to read, "done" that all pages stand, "failed" that the rest never will. */
  progress?(event: { phase: 'render' | 'done' | 'failed' }): void
}

export const defaultOptions: DocxConverterOptions = {
  useWorker: false,
  darkMode: false,
  reviewMode: 'all',
  breakPages: true,
  ignoreLastRenderedPageBreak: true,
  externalLinkPolicy: 'block',
  externalResourcePolicy: 'block',
}

interface Rendering {
  /** Settles with the last page. */
  whole: Promise<void>
  complete(): void
  writeFonts(createUrl: (font: Blob) => string): string
  dispose(): void
}

const renderings = new WeakMap<Element, Rendering>()
let renderingCount = 0

const conversionOptions = (options: DocxConverterOptions): ConversionOptions => {
  const { useWorker: _, workerUrl: _url, workerTimeout: _time, ...rest } = options
  const prefix = `docx${++renderingCount}-`
  // Functions can't be posted, and none of them concerns the conversion.
  return Object.fromEntries(
    Object.entries({ ...rest, prefix }).filter(([, value]) => typeof value !== 'function'),
  ) as never
}

/** The converter on the page, for where no worker can start. */
const convertHere = async (bytes: ArrayBuffer, options: ConversionOptions) => {
  const [{ convertDocx }, { presetShapes }, { toShownPicture }, { convertWordMlToDocx }] = await Promise.all([
    import('../docx/convert-docx'),
    import('../../codecs/drawing/preset-shapes'),
    import('../../codecs/pictures/shown-picture'),
    import('../wordml/convert-wordml'),
  ])
  return convertDocx(new Uint8Array(bytes), options, {
    presetShapes: () => presetShapes,
    toShownPicture,
    convertWordMlToDocx,
  })
}

/** Releases what a document holds outside its elements, and ends its rendering. Never throws. */
export const disposeRenderedDocument = (target: Element) => {
  renderings.get(target)?.dispose()
  renderings.delete(target)
}

/** Settles when all pages of the document in an element stand in their final looks. What is damaged ends before. */
export const completeRenderedDocument = async (target: Element) => {
  const rendering = renderings.get(target)
  await rendering?.whole.catch(() => {}) // The view says where it breaks off.
  rendering?.complete()
}

/** The fonts that the document in an element brings along, as a style element for its copies. */
export const renderedFonts = (target: Element, createUrl: (font: Blob) => string) =>
  renderings.get(target)?.writeFonts(createUrl) ?? ''

/**
 * Shows a package in an element, and settles once there is something to read; the pages of a long document may follow.
 * Rejects, with nothing left behind, when the package is damaged; with an "AbortError" when it is disposed of before.
 */
export const renderAsync = async (
  bytes: ArrayBuffer,
  target: HTMLElement,
  _styleTarget?: HTMLElement,
  given: Partial<DocxConverterOptions> = {},
) => {
  disposeRenderedDocument(target)
  const options = { ...defaultOptions, ...given }
  const abort = new AbortController()
  const writer = createPageWriter(target, options)
  const isPatient = options.renderPageBatchSize === Number.MAX_SAFE_INTEGER

  const readable = new Promise<void>((resolve, reject) => {
    let isReadable = false
    const take = async (batch: Batch) => {
      await writer.append(batch)
      if (isReadable || !writer.isReadable()) return
      isReadable = true
      options.progress?.({ phase: 'render' })
      if (!isPatient) setTimeout(resolve, patience)
    }
    const takeBatches = async () => {
      const payload = { bytes, options: conversionOptions(options) }
      await readBatches({
        request: { type: 'convert', payload },
        readHere: () => convertHere(bytes, payload.options),
        source: options,
        signal: abort.signal,
        take,
      })
      writer.finish()
      options.progress?.({ phase: 'done' })
    }
    const whole = takeBatches()
    whole.then(resolve, error => {
      reject(error)
      if (isReadable && !abort.signal.aborted) options.progress?.({ phase: 'failed' })
    })
    renderings.set(target, {
      whole,
      complete: writer.complete,
      writeFonts: writer.writeFonts,
      dispose() {
        abort.abort()
        writer.release()
      },
    })
  })
  try {
    await readable
  } catch (error) {
    disposeRenderedDocument(target)
    target.replaceChildren()
    throw error
  }
}
