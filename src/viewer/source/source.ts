import type { DocumentSource, SourceDescriptor } from '../contract'

/** The file name of a document that has none. */
export const defaultFileName = 'preview.bin'

/** How much of a PDF is asked for at a time when it is read from a URL. */
export const pdfRangeChunkSize = 65_536

export const normalizeExtension = (text: string) => text.trim().replace(/^\./, '').toLowerCase()

const cutQuery = (text: string) => text.split(/[?#]/, 1)[0]

const decoded = (text: string) => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

const afterLastDot = (name: string) => (name.includes('.') ? normalizeExtension(name.slice(name.lastIndexOf('.'))) : '')

/** The extension of a file name or URL, without dot and in lower case; empty where there is none. */
export const extensionOf = (name: string) => afterLastDot(cutQuery(name) || name)

/**
 * The extension of what `baseFileName` answered. A "#" or "?" there was an escape in the address and belongs to the
 * name, so nothing is cut.
 */
export const extensionOfBaseName = afterLastDot

/** The last segment of a name, path or URL, decoded; the fallback for a blank one. */
export const baseFileName = (name: string | null | undefined, fallback = defaultFileName) => {
  const path = cutQuery(name ?? '').trim()
  return path ? decoded(path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)) : fallback
}

interface NamedSource {
  filename?: string
  file?: Blob | File
  url?: string
}

/** A plain name as `baseFileName` takes it, so that the "#" of "Invoice #12.pdf" ends no address. */
export const escapeFileName = (name: string) => name.replace(/[%#?]/g, encodeURIComponent)

const nameOfFile = (file: Blob | File | null | undefined) => (file && 'name' in file ? escapeFileName(file.name) : '')

export const displayFileName = ({ filename, file, url, fallback = '' }: NamedSource & { fallback?: string }) => {
  const name = filename || nameOfFile(file) || url
  return name ? baseFileName(name, fallback) : fallback
}

/** A source's kind, file name, type and size, as the viewer holds them while the document is shown. */
export const describeSource = (source: DocumentSource): SourceDescriptor => {
  const { url, buffer, type, size } = source
  const file = source.file as File | undefined
  const fallback = type ? `preview.${normalizeExtension(type)}` : defaultFileName
  const filename = baseFileName(source.filename || nameOfFile(file) || url, fallback)
  return {
    kind: file ? 'file' : buffer ? 'buffer' : url ? 'url' : 'empty',
    filename,
    extension: type ? normalizeExtension(type) : extensionOfBaseName(filename),
    url,
    file,
    buffer,
    size: typeof size === 'number' ? size : (file?.size ?? buffer?.byteLength),
  }
}

/** A file object of anything that holds bytes; a file stays itself. */
export const toFile = (input: unknown, name = defaultFileName): File => {
  if (input instanceof File) return input
  const filename = baseFileName(name || defaultFileName)
  if (input instanceof Blob) return new File([input], filename, { type: input.type })
  if (input instanceof ArrayBuffer) return new File([input], filename)
  throw new Error('Unsupported file source input.')
}

export const readAsArrayBuffer = (blob: Blob): Promise<ArrayBuffer> => {
  if (typeof blob.arrayBuffer === 'function') return blob.arrayBuffer()
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () =>
      reader.result instanceof ArrayBuffer
        ? resolve(reader.result)
        : reject(new Error('Failed to read file as ArrayBuffer.'))
    reader.onerror = reject
    reader.readAsArrayBuffer(blob)
  })
}

// What may stand unescaped in a path segment (RFC 3986) but not after encodeURIComponent.
const encodePathSegment = (segment: string) =>
  encodeURIComponent(decoded(segment)).replace(/%(?:24|26|2B|2C|3A|3B|3D|40)/g, decodeURIComponent)

/** The URL with its path percent-encoded; query and fragment stay as they are. Undefined for a blank one. */
export const normalizeUrlPath = (url: string) => {
  const text = url.trim()
  if (!text) return undefined
  const head = cutQuery(text)
  const prefix = /^(?:(?:[a-z][a-z\d+.-]*:)?\/\/[^/]*|[a-z][a-z\d+.-]*:(?!\/\/).*)/i.exec(head)?.[0] ?? ''
  const path = head.slice(prefix.length).split('/').map(encodePathSegment).join('/')
  return prefix + path + text.slice(head.length)
}

interface StreamQuery {
  extension: string
  pageHref?: string
  streaming?: unknown
  url: string
}

/** Whether a PDF may be read from its URL piece by piece; by default when it lies on the page's own origin. */
export const shouldStreamPdf = ({ extension, pageHref = '', streaming, url }: StreamQuery) => {
  if (extension.toLowerCase() !== 'pdf') return false
  if (typeof streaming === 'boolean') return streaming
  try {
    return new URL(url, pageHref).origin === new URL(pageHref).origin
  } catch {
    return false
  }
}

interface RemoteQuery {
  url: string
  filename?: string
  type?: string
  fallbackFilename?: string
  pageHref?: string
  streaming?: unknown
  shouldStreamRemoteUrl?(query: { url: string; filename: string; extension: string; pageHref?: string }): unknown
}

export interface RemoteSourceDescription {
  url: string
  filename: string
  extension: string
  streamPdf: boolean
  streamRenderer: boolean
  streamType?: string
}

export const describeRemoteSource = (query: RemoteQuery): RemoteSourceDescription => {
  const { fallbackFilename = defaultFileName, pageHref = '', streaming } = query
  const url = normalizeUrlPath(query.url) ?? query.url
  const filename = baseFileName(query.filename || query.url, fallbackFilename)
  const extension = query.type ? normalizeExtension(query.type) : extensionOfBaseName(filename)
  const streamPdf = shouldStreamPdf({ extension, pageHref, streaming, url })
  const answer = streamPdf ? undefined : query.shouldStreamRemoteUrl?.({ url, filename, extension, pageHref })
  const streamType = typeof answer === 'string' ? answer : undefined
  return {
    url,
    filename,
    extension,
    streamPdf,
    streamRenderer: answer === true || streamType !== undefined,
    streamType,
  }
}

/** What the download of a document is made of. */
export interface DownloadSource {
  buffer?: ArrayBuffer
  file?: File
  url?: string
  filename?: string
  mimeType?: string
}

export const descriptorFileName = (descriptor: SourceDescriptor | undefined, fallback = 'preview') =>
  descriptor?.filename || fallback

export const downloadSourceOf = (descriptor: SourceDescriptor | undefined, fallback = 'preview'): DownloadSource => ({
  buffer: descriptor?.buffer,
  file: descriptor?.file,
  url: descriptor?.url,
  filename: descriptorFileName(descriptor, fallback),
  mimeType: descriptor?.file?.type || undefined,
})

export const hasDownloadSource = ({ buffer, file, url }: DownloadSource) => Boolean(buffer || file || url)

interface OutputNames {
  filename?: string
  source?: { filename?: string; file?: File }
  fallback?: string
}

export const outputFileName = ({ filename, source, fallback = 'paxel-preview' }: OutputNames) =>
  filename || source?.filename || source?.file?.name || fallback
