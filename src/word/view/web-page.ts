// The markup of a web page as its bytes hold it: in the encoding that it names, alone or in an archive with its pictures
// (MHTML, RFC 2557).

import { decodeUnits } from '../../codecs/binary/binary'
import { isBearableSvg } from '../../codecs/pictures/svg-size'
import { decodeText, detectTextEncoding } from '../../viewer'
import { isWebArchive } from '../input-kind'

export interface WebPage {
  markup: string
  /** A file that was saved with the page, by the address that its markup names. */
  findFile(address: string): Blob | undefined
}

/** A piece of an archive. Bytes stand as characters up to U+00FF. */
interface ArchivePart {
  headers: Map<string, string>
  body: string
}

const splitHeaders = (text: string): ArchivePart => {
  const end = /\r?\n\r?\n/.exec(text)
  const head = end ? text.slice(0, end.index) : text
  // A line that begins with a space goes on with the one before.
  const lines = head.replace(/\r?\n[ \t]+/g, ' ').split(/\r?\n/)
  const headers = lines.flatMap((line): [string, string][] => {
    const [, name, value] = /^([\w-]+):\s*(.*)$/.exec(line) ?? []
    return name ? [[name.toLowerCase(), value]] : []
  })
  return { headers: new Map(headers), body: end ? text.slice(end.index + end[0].length) : '' }
}

const typeOf = ({ headers }: ArchivePart) => /^[^;\s]*/.exec(headers.get('content-type') ?? '')![0].toLowerCase()

const parameterOf = ({ headers }: ArchivePart, name: string) => {
  const found = new RegExp(`;\\s*${name}=(?:"([^"]*)"|([^;\\s]*))`, 'i').exec(headers.get('content-type') ?? '')
  return found?.[1] ?? found?.[2]
}

/** Archives may hold archives; no program nests them deeper. */
const deepest = 4

const partsOf = (part: ArchivePart, depth = 0): ArchivePart[] => {
  const boundary = parameterOf(part, 'boundary')
  if (!typeOf(part).startsWith('multipart/') || !boundary || depth > deepest) return [part]
  const [, ...pieces] = `\n${part.body}`.split(`\n--${boundary}`)
  return pieces
    .filter(piece => !piece.startsWith('--'))
    .flatMap(piece => partsOf(splitHeaders(piece.replace(/^[ \t]*\r?\n/, '')), depth + 1))
}

const fromBase64 = (text: string) => {
  try {
    return atob(text.replace(/[^A-Za-z\d+/]/g, ''))
  } catch {
    return '' // The file is damaged; the page shows without it.
  }
}

const fromQuotedPrintable = (text: string) =>
  text
    .replace(/=[ \t]*\r?\n/g, '')
    .replace(/=([\da-f]{2})/gi, (_, digits) => String.fromCharCode(Number.parseInt(digits, 16)))

const bytesOf = ({ headers, body }: ArchivePart) => {
  const encoding = headers.get('content-transfer-encoding')?.trim().toLowerCase()
  const text =
    encoding === 'base64' ? fromBase64(body) : encoding === 'quoted-printable' ? fromQuotedPrintable(body) : body
  const bytes = new Uint8Array(text.length)
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index)
  return bytes
}

/** The encoding that a web page names counts where the bytes don't tell it themselves. */
const decodePage = (bytes: Uint8Array, named?: string) => {
  const head = decodeUnits(bytes.subarray(0, 4096))
  const label = named ?? /<meta\b[^>]*\bcharset\s*=\s*["']?([\w-]+)/i.exec(head)?.[1]
  if (label && detectTextEncoding(bytes).encoding === 'gb18030') {
    try {
      return new TextDecoder(label).decode(bytes)
    } catch {
      // The web view doesn't know the encoding.
    }
  }
  return decodeText(bytes).text
}

const resolve = (address: string, base: string | undefined) => {
  try {
    return new URL(address, base).href
  } catch {
    return address
  }
}

export const readWebPage = (bytes: Uint8Array): WebPage => {
  if (!isWebArchive(decodeUnits(bytes.subarray(0, 4096))))
    return { markup: decodePage(bytes), findFile: () => undefined }
  const parts = partsOf(splitHeaders(decodeUnits(bytes)))
  const page = parts.find(part => /html/.test(typeOf(part))) ?? parts[0]
  const base = page?.headers.get('content-location')
  const files = new Map<string, ArchivePart>()
  for (const part of parts) {
    const location = part.headers.get('content-location')
    const id = /<([^>]*)>/.exec(part.headers.get('content-id') ?? '')?.[1]
    if (location) files.set(resolve(location, base), part)
    if (id) files.set(`cid:${id}`, part)
  }
  return {
    markup: page ? decodePage(bytesOf(page), parameterOf(page, 'charset')) : '',
    findFile(address) {
      const part = files.get(resolve(address, base))
      if (!part) return undefined
      const [type, data] = [typeOf(part), bytesOf(part)]
      return type === 'image/svg+xml' && !isBearableSvg(data) ? undefined : new Blob([data], { type })
    },
  }
}
