/*
 * Resolves a document source into a name, a type and its content. `readDocumentSource` tries the
 * buffer, then the file, then the URL; a given file and a downloaded body both end in `readFile`,
 * so they come out in the same shape. A URL is fetched by the caller's `fetchFile` or else by
 * `defaultFetchFile`, unless the renderer streams the PDF itself. `onPhase` is told of a stage
 * before its work begins.
 */
import { type LocaleOptions, translate } from '../locales'
import {
  attachErrorMessage,
  baseFileName,
  type DocumentSource,
  defaultFileName,
  describeRemoteSource,
  displayFileName,
  escapeFileName,
  extensionOfBaseName,
  normalizeUrlPath,
  readAsArrayBuffer,
  toFile,
} from '../viewer'

/**
 * The names are also the ends of translation keys: the status overlay looks up `preview.${phase}`,
 * for example `preview.reading`. A new or renamed phase needs its text in the locales.
 */
export type ReadingPhase = 'reading' | 'downloading' | 'streamingPdf'

interface FetchRequest {
  url: string
  signal?: AbortSignal
  source?: DocumentSource
}

/** Downloads a document for the shell. */
export type FetchFile = (request: FetchRequest) => Promise<Blob | File | ArrayBuffer | null | undefined>

/**
 * `||` rather than `??` makes an empty `filename` fall through to `name`, and two empty ones to
 * the file or URL. With a type of `pdf`, `preview.pdf` goes along as the fallback for a given
 * name.
 */
export const sourceFileName = ({ filename, name, file, url, type }: DocumentSource) => {
  const given = filename || name
  if (given) return baseFileName(given, type ? `preview.${type}` : undefined)
  return displayFileName({ file, url, fallback: defaultFileName })
}

/**
 * A type that the page states wins over the extension, so a misnamed file can still be opened as
 * what it is.
 */
export const sourceType = (source: DocumentSource) => source.type || extensionOfBaseName(sourceFileName(source))

export const defaultFetchFile: FetchFile = async ({ url, signal }) => {
  if (typeof fetch !== 'function') throw new Error('fetch is not available in the current environment.')
  const response = await fetch(normalizeUrlPath(url) ?? url, { signal })
  // `fetch` rejects on network failures and aborts but not on statuses such as 404, so without
  // this check the body of an error page would be read as the document.
  if (!response.ok) throw new Error(`Failed to fetch file: ${response.status} ${response.statusText}`)
  return response.blob()
}

interface ReadOptions {
  /** The renderer reads files, and PDFs at their URL, by itself. */
  rendererReads?: boolean
  fetchFile?: FetchFile
  signal?: AbortSignal
  streaming?: unknown
  pageHref?: string
  onPhase?(phase: ReadingPhase): void
  /** For what readers are told. */
  locale?: LocaleOptions
}

/**
 * Turns what a page passed into bytes, or into the file or URL that the renderer reads. A buffer wins over a file and a
 * URL.
 */
export const readDocumentSource = async (source: DocumentSource, options: ReadOptions): Promise<DocumentSource> => {
  const { rendererReads, fetchFile, signal, streaming, pageHref, onPhase, locale } = options
  const { buffer, url, size } = source
  // The escaped name is for the result and for `toFile`; the type is worked out from the source
  // itself, before any escaping.
  const filename = escapeFileName(sourceFileName(source))
  const type = sourceType(source)

  const readFile = async (input: unknown): Promise<DocumentSource> => {
    onPhase?.('reading')
    const file = toFile(input, filename)
    // With `rendererReads` the bytes are not loaded here and `buffer` stays undefined. A size
    // given by the page, even 0, wins over the file's own.
    return {
      file,
      buffer: rendererReads ? undefined : await readAsArrayBuffer(file),
      filename: escapeFileName(file.name) || filename,
      type: type || extensionOfBaseName(file.name),
      size: size ?? file.size,
      url,
    }
  }

  // A buffer object is truthy even when it holds no bytes, so an empty one is returned here with
  // size 0 and doesn't fall through to the file or URL.
  if (buffer) {
    onPhase?.('reading')
    return { buffer, filename, type, size: size ?? buffer.byteLength, url }
  }
  if (source.file) return readFile(source.file)
  // With nothing to read, the result carries just the name and type, and no phase is reported.
  if (!url) return { filename, type }

  const remote = describeRemoteSource({ url, filename, type, pageHref, streaming })
  // A caller's `fetchFile` rules out streaming, so its URL is always fetched through that
  // function.
  if (!fetchFile && rendererReads && remote.streamPdf) {
    onPhase?.('streamingPdf')
    return { url: remote.url, filename, type: remote.extension, size }
  }
  onPhase?.('downloading')
  // Only the built-in download gets the translated message attached. Errors from a caller's
  // `fetchFile` pass through as they were thrown.
  const download = async () => {
    try {
      return await defaultFetchFile({ url, signal })
    } catch (error) {
      throw attachErrorMessage(error, translate(locale, 'error.remoteDownload'))
    }
  }
  const body = await (fetchFile ? fetchFile({ url, signal, source }) : download())
  // A caller's `fetchFile` may resolve to nothing, which is refused here. A body of zero bytes is
  // not: it goes on to `readFile`, which reports `reading` after `downloading`.
  if (body === undefined || body === null) throw new Error('Downloaded file is empty.')
  return readFile(body)
}
