// ZIP archives (APPNOTE.TXT 6.3), the large ones of its ZIP64 extension included. Only the directory is read at once.

import { type BinaryInput, BinaryReader } from '../binary/binary'
import { inflateRaw } from '../binary/inflate'
import { partKey } from './part-names'

interface Entry {
  method: number
  packedSize: number
  size: number
  offset: number
}

/**
 * An archive whose entries are unpacked one by one, when asked for. Names compare as those of parts do.
 */
export interface ZipArchive {
  /** In the form in which they compare. */
  names(): Iterable<string>
  has(name: string): boolean
  /** What the entry claims to unpack to; 0 where there is none. */
  sizeOf(name: string): number
  /**
   * The unpacked bytes in memory of their own; undefined where there is no such entry. Throws when it is damaged or
   * claims to be larger than `maxSize`.
   */
  bytes(name: string, maxSize: number): Uint8Array | undefined
  /** The same as text, which is in UTF-8 unless it begins with the mark of UTF-16. */
  text(name: string, maxSize: number): string | undefined
  /** The bytes as they are stored, for who unpacks them piece by piece; undefined where there is no such entry. */
  packed(name: string): { bytes: Uint8Array; isDeflated: boolean } | undefined
}

const directoryEnd = 0x06054b50
const wideDirectoryLocator = 0x07064b50
const directoryEntry = 0x02014b50
const localEntry = 0x04034b50
const endLength = 22
const full = 0xffffffff

const damaged = (what: string) => new Error(`The ZIP archive is damaged: ${what}`)

/** Where the directory begins and how many entries it has. A comment may follow its end. */
const findDirectory = (reader: BinaryReader) => {
  const last = reader.length - endLength
  for (let at = last; at >= Math.max(0, last - 0xffff); at--) {
    if (reader.u32(at) !== directoryEnd) continue
    const locator = at - 20
    const wide = reader.u32(locator) === wideDirectoryLocator ? reader.u64(locator + 8) : undefined
    return wide === undefined
      ? { start: reader.u32(at + 16), count: reader.u16(at + 10) }
      : { start: reader.u64(wide + 48), count: reader.u64(wide + 32) }
  }
  throw damaged('its end is missing')
}

/** Large sizes and offsets stand in an extra field, in this order, each only where its own field is full. */
const readWideFields = (reader: BinaryReader, entry: Entry, from: number, end: number) => {
  for (let at = from; at + 4 <= end; at += 4 + reader.u16(at + 2)) {
    if (reader.u16(at) !== 1) continue
    let field = at + 4
    for (const key of ['size', 'packedSize', 'offset'] as const) {
      if (entry[key] !== full) continue
      entry[key] = reader.u64(field)
      field += 8
    }
  }
}

const readDirectory = (reader: BinaryReader) => {
  const entries = new Map<string, Entry>()
  const names = new TextDecoder()
  const { start, count } = findDirectory(reader)
  let at = start
  for (let left = count; left > 0; left--) {
    if (reader.u32(at) !== directoryEntry) throw damaged('its directory is cut')
    const nameEnd = at + 46 + reader.u16(at + 28)
    const extraEnd = nameEnd + reader.u16(at + 30)
    const entry: Entry = {
      method: reader.u16(at + 10),
      packedSize: reader.u32(at + 20),
      size: reader.u32(at + 24),
      offset: reader.u32(at + 42),
    }
    readWideFields(reader, entry, nameEnd, extraEnd)
    const key = partKey(names.decode(reader.bytes.subarray(at + 46, nameEnd)))
    if (!entries.has(key)) entries.set(key, entry)
    at = extraEnd + reader.u16(at + 32)
  }
  return entries
}

const decodeText = (bytes: Uint8Array) => {
  const [first, second] = bytes
  const encoding =
    first === 0xff && second === 0xfe ? 'utf-16le' : first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8'
  return new TextDecoder(encoding).decode(bytes)
}

/** Reads the directory of an archive. Throws when it is damaged or the bytes are none. */
export const openZip = (input: BinaryInput): ZipArchive => {
  const reader = new BinaryReader(input)
  const entries = readDirectory(reader)

  const packed = (name: string) => {
    const entry = entries.get(partKey(name))
    if (!entry) return undefined
    const { offset, packedSize, method } = entry
    const start = offset + 30 + reader.u16(offset + 26) + reader.u16(offset + 28)
    if (reader.u32(offset) !== localEntry || !reader.ensure(start, packedSize)) throw damaged(`${name} is cut`)
    if (method !== 0 && method !== 8) throw new Error(`${name} is packed in an unknown way`)
    return { bytes: reader.slice(start, packedSize), isDeflated: method === 8, size: entry.size }
  }
  const bytes = (name: string, maxSize: number) => {
    const found = packed(name)
    if (!found) return undefined
    if (found.size > maxSize) throw new Error(`${name} is too large`)
    if (!found.isDeflated) return found.bytes.slice()
    const inflated = inflateRaw(found.bytes, found.size, maxSize)
    if (!inflated) throw damaged(`${name} can't be unpacked`)
    return inflated
  }
  return {
    names: () => entries.keys(),
    has: name => entries.has(partKey(name)),
    sizeOf: name => entries.get(partKey(name))?.size ?? 0,
    bytes,
    text(name, maxSize) {
      const content = bytes(name, maxSize)
      return content && decodeText(content)
    },
    packed,
  }
}
