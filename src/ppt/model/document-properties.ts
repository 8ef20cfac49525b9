// The title, the subject and the author that a document says it has (MS-OLEPS).

import { decodeWindows1252, trimTrailingNulls, viewOf } from '../../codecs/binary/binary'

interface DocumentProperties {
  title?: string
  subject?: string
  author?: string
}

const names = [
  [2, 'title'],
  [3, 'subject'],
  [4, 'author'],
] as const

/**
 * A code page that isn't listed here, or is missing, leads to Windows-1252.
 */
const encodings = new Map([
  [65001, 'utf-8'],
  [936, 'gbk'],
  [932, 'shift_jis'],
  [949, 'euc-kr'],
])

const SHORT = 2
const BYTE_TEXT = 30
const WIDE_TEXT = 31

/** What can be read of a "SummaryInformation" stream. Never throws. */
export const readDocumentProperties = (stream: Uint8Array | undefined): DocumentProperties => {
  const properties: DocumentProperties = {}
  // The offset of the section is the four bytes from 44, so 48 bytes are the least that can be
  // read.
  if (!stream || stream.length < 48) return properties
  const view = viewOf(stream)
  const start = view.getUint32(44, true)
  if (view.getUint16(0, true) !== 0xfffe || start + 8 > stream.length) return properties
  const size = view.getUint32(start, true)
  const count = view.getUint32(start + 4, true)
  // From here on the whole section is known to lie in the stream, so later checks only need to
  // compare with `size`.
  if (start + size > stream.length || 8 + count * 8 > size) return properties

  // Offsets count from the start of the section, not of the stream. If an ID comes twice, the
  // later entry wins.
  const places = new Map<number, number>()
  for (let at = start + 8; at < start + 8 + count * 8; at += 8) {
    places.set(view.getUint32(at, true), view.getUint32(at + 4, true))
  }
  const codePage = places.get(1)
  // The value needs six bytes: four for its type and two for the number.
  const hasCodePage = codePage !== undefined && codePage + 6 <= size && view.getUint32(start + codePage, true) === SHORT
  const encoding = hasCodePage ? encodings.get(view.getUint16(start + codePage + 4, true)) : undefined
  for (const [id, name] of names) {
    const place = places.get(id)
    if (place === undefined || place + 8 > size) continue
    const type = view.getUint32(start + place, true)
    // Wide text gives its length in characters of two bytes, so 5 means 10 bytes; byte text gives
    // it in bytes.
    const length = view.getUint32(start + place + 4, true) * (type === WIDE_TEXT ? 2 : 1)
    if ((type !== BYTE_TEXT && type !== WIDE_TEXT) || place + 8 + length > size) continue
    const text = stream.subarray(start + place + 8, start + place + 8 + length)
    const textEncoding = type === WIDE_TEXT ? 'utf-16le' : encoding
    const decoded = textEncoding ? new TextDecoder(textEncoding).decode(text) : decodeWindows1252(text)
    properties[name] = trimTrailingNulls(decoded)
  }
  return properties
}
