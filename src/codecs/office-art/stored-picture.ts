// Pictures as old Office files store them (MS-ODRAW): a record with one or two identifiers, and then a packed metafile
// or the file of a picture.

import { PptError } from '../binary/errors'
import { inflateZlib, inflateZlibUnbounded } from '../binary/inflate'
import { emuPerPixel } from '../drawing/values'
import type { PptRecord } from './records'

interface StoredPicture {
  /** Empty for types that nobody knows. A "image/dib" has no file header yet. */
  mimeType: string
  bytes: Uint8Array
  /** In pixels; metafiles only. */
  width?: number
  height?: number
  /** A metafile that can't be unpacked, as it is stored. Only of tolerant readers. */
  isPacked?: boolean
}

const metafileTypes = new Map([
  [0xf01a, 'image/emf'],
  [0xf01b, 'image/wmf'],
  [0xf01c, 'image/x-pict'],
])

const fileTypes = new Map([
  [0xf01d, 'image/jpeg'],
  [0xf02a, 'image/jpeg'],
  [0xf01e, 'image/png'],
  [0xf01f, 'image/dib'],
  [0xf029, 'image/tiff'],
])

/** Whether a record of this type holds a picture. */
export const isStoredPicture = (type: number) => metafileTypes.has(type) || fileTypes.has(type)

const metafileHeaderSize = 34
const PACKED = 0
const PLAIN = 0xfe

/** What the fixed part of a picture store's entry says; undefined when it is cut. */
export const readStoreEntry = (bytes: Uint8Array, { dataOffset, end, length }: PptRecord) => {
  if (length < 36) return undefined
  const view = new DataView(bytes.buffer, bytes.byteOffset + dataOffset, 36)
  const position = dataOffset + 36 + view.getUint8(33)
  const delayOffset = view.getUint32(28, true)
  return {
    referenceCount: view.getUint32(24, true),
    /** Where a picture record begins within the entry, or in the stream that holds delayed pictures. */
    embeddedAt: position + 8 <= end ? position : undefined,
    delayedAt: delayOffset === 0xffffffff ? undefined : delayOffset,
  }
}

interface StoredPictureOptions {
  /** The most bytes that the picture may have. */
  limit: number
  /** Take a metafile as it is stored where it can't be unpacked, instead of throwing. */
  tolerant?: boolean
}

const readMetafile = (
  bytes: Uint8Array,
  record: PptRecord,
  start: number,
  mimeType: string,
  { limit, tolerant }: StoredPictureOptions,
): StoredPicture => {
  const { offset, end } = record
  const from = start + metafileHeaderSize
  if (from > end) throw new PptError('METAFILE_HEADER', 'Truncated OfficeArt metafile header', offset)
  const view = new DataView(bytes.buffer, bytes.byteOffset + start, metafileHeaderSize)
  const [size, storedSize] = [0, 28].map(at => view.getUint32(at, true))
  const [width, height] = [20, 24].map(at => Math.abs(view.getInt32(at, true)) / emuPerPixel)
  const compression = view.getUint8(32)
  if (size > limit || storedSize > limit) {
    throw new PptError('LIMIT_ASSETS', 'Metafile exceeds the asset byte budget', offset)
  }
  if (from + storedSize > end && !tolerant) {
    throw new PptError('METAFILE_LENGTH', 'Metafile payload exceeds the BLIP', offset)
  }
  const stored = bytes.subarray(from, Math.min(from + storedSize, end))
  const picture = { mimeType, width, height }
  if (tolerant) {
    if (compression !== PACKED) return { ...picture, bytes: stored }
    const unpacked = inflateZlibUnbounded(stored, size)
    return unpacked ? { ...picture, bytes: unpacked } : { ...picture, bytes: stored, isPacked: true }
  }
  if (compression === PLAIN) {
    if (storedSize === size) return { ...picture, bytes: stored }
    throw new PptError('METAFILE_LENGTH', 'Uncompressed metafile length differs from its declared size', offset)
  }
  if (compression !== PACKED) {
    throw new PptError('METAFILE_COMPRESSION', `Unsupported metafile compression ${compression}`, offset)
  }
  const unpacked = inflateZlib(stored, size)
  if (!unpacked) throw new PptError('METAFILE_DEFLATE', 'Cannot decompress OfficeArt metafile', offset)
  return { ...picture, bytes: unpacked }
}

/** Takes the picture out of its record. Throws a PptError when it is damaged or too large. */
export const readStoredPicture = (
  bytes: Uint8Array,
  record: PptRecord,
  options: StoredPictureOptions,
): StoredPicture => {
  const { type, instance, offset, dataOffset, end } = record
  const start = dataOffset + (instance & 1 ? 32 : 16)
  if (start > end) throw new PptError('BLIP_UID', 'Truncated BLIP identifier', offset)
  const metafileType = metafileTypes.get(type)
  if (metafileType) return readMetafile(bytes, record, start, metafileType, options)
  if (start + 1 > end) throw new PptError('BLIP_DATA', 'Truncated raster BLIP', offset)
  const mimeType = fileTypes.get(type) ?? ''
  const picture = bytes.subarray(start + 1, end)
  if (picture.length + (mimeType === 'image/dib' ? 14 : 0) > options.limit) {
    throw new PptError('LIMIT_ASSETS', 'Raster image exceeds the asset byte budget', offset)
  }
  return { mimeType, bytes: picture }
}
