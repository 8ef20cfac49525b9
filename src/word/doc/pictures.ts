// Pictures in the text of Word 97–2003 documents (MS-DOC, MS-ODRAW). The Data stream holds for each a header, perhaps the
// name of a file, and then records with the picture in one or several formats.

import { BinaryReader, trimTrailingNulls } from '../../codecs/binary/binary'
import { readRecordHeader, readRecords, walkRecords } from '../../codecs/office-art/records'
import { isStoredPicture, readStoredPicture, readStoreEntry } from '../../codecs/office-art/stored-picture'
import { toShownPicture } from '../../codecs/pictures/shown-picture'
import { createImage, type ImageAsset, type PictureMeta } from './assets'
import { sniffPicture } from './picture-search'

export interface WordBinaryParseOptions {
  /** How many bytes a picture may span whose own length can't be used. */
  maxPictureBytes?: number
}

interface FoundPicture {
  mimeType: string
  bytes: Uint8Array
}

const headerSize = 68
const NAMES_FILE = 102
const SHAPE = 0xf004
const STORE_ENTRY = 0xf007
const recordLimits = { maxDepth: 16, maxRecords: 10_000 }
const defaultPictureBytes = 8 * 1024 * 1024
const mostPictureBytes = 128 * 1024 * 1024
/** Longer ones would not pass as the address of a picture. */
const mostSvgBytes = 6 * 1024 * 1024

const sizeOnPage = (goal: number, permille: number) =>
  goal > 0 && permille ? Math.min(31_680, Math.max(15, Math.round((goal * permille) / 1000))) : undefined

const pictureReference =
  /^(?:file:|https?:|data:|blob:|\\\\|[a-z]:[\\/]|\/)|\.(?:a?png|jpe?g|gif|bmp|dib|tiff?|emf|wmf|pict|svg)(?:$|[?#])/i

/** The name of a picture's file that stands before its records, and where it ends. */
const readLinkedPath = (picture: BinaryReader, start: number) => {
  const length = picture.u8(start)
  const end = start + 1 + length
  const isText = picture
    .slice(start + 1, length)
    .every(byte => (byte >= 32 ? byte !== 127 : [0, 9, 10, 13].includes(byte)))
  const path = trimTrailingNulls(picture.latin1(start + 1, length))
  const isNamed = length > 0 && picture.ensure(start, length + 1) && isText
  return isNamed && (picture.u16(6) === NAMES_FILE || pictureReference.test(path.trim())) ? { path, end } : undefined
}

/** The formats in which pictures may be stored, the best first. */
const ranking = ['png', 'jpeg', 'gif', 'dib', 'tiff', 'emf', 'wmf', 'x-pict'].map(type => `image/${type}`)

/** Every format in which the records hold the picture. */
const collectBlips = (bytes: Uint8Array, start: number) => {
  const found: FoundPicture[] = []
  const context = { bytes, limits: recordLimits, diagnostics: [], count: 0, tolerant: true }
  for (const record of walkRecords(readRecords(context, start, bytes.length))) {
    const at = record.type === STORE_ENTRY ? readStoreEntry(bytes, record)?.embeddedAt : record.offset
    const picture = at === undefined ? undefined : readRecordHeader(bytes, at)
    if (!picture || picture.end > record.end || !isStoredPicture(picture.type)) continue
    try {
      found.push(readStoredPicture(bytes, picture, { limit: mostPictureBytes, tolerant: true }))
    } catch {
      // Another format of the picture may be sound.
    }
  }
  return found
}

const localPath = /^(?:file:|\\\\|[a-z]:[\\/]|\/)/i

const mimeByEnding: [ending: RegExp, mime: string][] = [
  [/\.png/, 'image/png'],
  [/\.jpe?g/, 'image/jpeg'],
  [/\.gif/, 'image/gif'],
  [/\.(?:bmp|dib)/, 'image/bmp'],
  [/\.tif/, 'image/tiff'],
  [/\.emf/, 'image/emf'],
  [/\.wmf/, 'image/wmf'],
  [/\.(?:pict|pct|pic)/, 'image/pict'],
  [/\.svg/, 'image/svg+xml'],
]

const mimeFromPicturePath = (path: string) => mimeByEnding.find(([ending]) => ending.test(path.toLowerCase()))?.[1]

const displayable = /^image\/(?:png|jpeg|gif|bmp|webp|svg\+xml|tiff)$/

/** Formats that are offered as files instead of being shown. */
const keptAsFile = /^image\/(?:tiff|x-pict)$/

const shownPicture = ({ mimeType, bytes }: FoundPicture) => {
  if (keptAsFile.test(mimeType)) return undefined
  try {
    return toShownPicture(bytes, mimeType, { maxSvgBytes: mostSvgBytes })
  } catch {
    return undefined // A damaged picture stays as it is stored.
  }
}

const imageFrom = (picture: FoundPicture, meta: PictureMeta): ImageAsset => {
  const shown = shownPicture(picture)
  const { bytes, mimeType } = shown ?? picture
  const vectorConverted = mimeType === 'image/svg+xml'
  return createImage(bytes, mimeType, {
    displayable: displayable.test(mimeType),
    meta: { ...meta, ...(vectorConverted && { vectorConverted }) },
  })
}

const best = (pictures: FoundPicture[]) =>
  pictures.reduce<FoundPicture | undefined>(
    (first, next) => (first && ranking.indexOf(first.mimeType) <= ranking.indexOf(next.mimeType) ? first : next),
    undefined,
  )

/** Reads the picture at a place of the Data stream; undefined when there is none. Never throws. */
export const readPictureAsset = (
  data: Uint8Array,
  offset: number,
  { maxPictureBytes = defaultPictureBytes }: WordBinaryParseOptions = {},
): ImageAsset | undefined => {
  const header = new BinaryReader(data.subarray(offset))
  if (header.length < headerSize) return undefined
  const stated = header.i32(0)
  const length = stated > 0 && stated <= header.length ? stated : maxPictureBytes
  const picture = new BinaryReader(header.bytes.subarray(0, length))
  const afterHeader = Math.min(picture.u16(4) || headerSize, picture.length)
  const linked = readLinkedPath(picture, afterHeader)
  const start = linked?.end ?? afterHeader
  const meta: PictureMeta = {
    linkedPath: linked?.path,
    displayWidthTwips: sizeOnPage(picture.i16(28), picture.u16(32)),
    displayHeightTwips: sizeOnPage(picture.i16(30), picture.u16(34)),
  }

  const stored = best(collectBlips(picture.bytes, start))
  if (stored) return imageFrom(stored, meta)
  if (linked) {
    const mime = mimeFromPicturePath(linked.path) ?? 'application/octet-stream'
    return createImage(new Uint8Array(), mime, {
      sourceUrl: linked.path,
      displayable: displayable.test(mime) && !localPath.test(linked.path),
      meta,
    })
  }
  const found = sniffPicture(picture.bytes.subarray(start))
  if (found) return imageFrom(found, meta)
  // A line or shape that was drawn in the text has a description, but no picture.
  const isDrawing = picture.u16(start + 2) === SHAPE && start + 8 + picture.u32(start + 4) >= picture.length
  if (isDrawing) return undefined
  return createImage(picture.bytes, 'application/octet-stream', { displayable: false, meta })
}
