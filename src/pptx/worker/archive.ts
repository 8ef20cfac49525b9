import { inflateSync } from 'fflate'

/** A ZIP package whose entries are unpacked one by one, when asked for. */
export interface Archive {
  has(path: string): boolean
  /** The unpacked bytes; throws when the entry is missing, damaged or larger than any presentation needs. */
  bytes(path: string): Uint8Array<ArrayBuffer>
  text(path: string): string
}

interface Entry {
  method: number
  packedSize: number
  size: number
  offset: number
}

const endOfDirectory = 0x06054b50
const directoryEntry = 0x02014b50
const localEntry = 0x04034b50
/** The end record and the longest comment after it. */
const longestEnd = 22 + 0xffff
const largestEntry = 256 * 1024 * 1024
const largestText = 64 * 1024 * 1024
/** No deflated data unpacks to more than this many times its own length. */
const largestExpansion = 1032

const findEnd = (view: DataView) => {
  for (let at = view.byteLength - 22; at >= Math.max(0, view.byteLength - longestEnd); at--) {
    if (view.getUint32(at, true) === endOfDirectory) return at
  }
  throw new Error("Can't find end of central directory")
}

const readDirectory = (data: Uint8Array, view: DataView) => {
  const entries = new Map<string, Entry>()
  const names = new TextDecoder()
  const end = findEnd(view)
  let at = view.getUint32(end + 16, true)
  for (let left = view.getUint16(end + 10, true); left > 0; left--) {
    if (at + 46 > end || view.getUint32(at, true) !== directoryEntry) throw new Error('Corrupt zip: damaged directory')
    const nameLength = view.getUint16(at + 28, true)
    const next = at + 46 + nameLength + view.getUint16(at + 30, true) + view.getUint16(at + 32, true)
    entries.set(names.decode(data.subarray(at + 46, at + 46 + nameLength)), {
      method: view.getUint16(at + 10, true),
      packedSize: view.getUint32(at + 20, true),
      size: view.getUint32(at + 24, true),
      offset: view.getUint32(at + 42, true),
    })
    at = next
  }
  return entries
}

const decodeText = (bytes: Uint8Array) => {
  const [first, second] = bytes
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  return new TextDecoder().decode(bytes)
}

/** Reads the directory of a ZIP package; throws when the bytes are none. */
export const openArchive = (buffer: ArrayBuffer): Archive => {
  const data = new Uint8Array(buffer)
  const view = new DataView(buffer)
  const entries = readDirectory(data, view)

  const bytes = (path: string, largest = largestEntry) => {
    const entry = entries.get(path)
    if (!entry) throw new Error(`The package has no part ${path}`)
    const { method, packedSize, size, offset } = entry
    if (view.getUint32(offset, true) !== localEntry) throw new Error(`Corrupt zip: damaged entry ${path}`)
    const start = offset + 30 + view.getUint16(offset + 26, true) + view.getUint16(offset + 28, true)
    const packed = data.subarray(start, start + packedSize)
    if (size > Math.min(largest, packedSize * largestExpansion)) throw new Error(`${path} is too large`)
    if (method === 0) return packed.slice()
    if (method !== 8) throw new Error(`Unknown compression of ${path}`)
    return inflateSync(packed, { out: new Uint8Array(size) }) as Uint8Array<ArrayBuffer>
  }
  return {
    has: path => entries.has(path),
    bytes: path => bytes(path),
    text: path => decodeText(bytes(path, largestText)),
  }
}
