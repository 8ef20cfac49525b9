// The pictures of a PowerPoint 97–2003 file as ones that a web view shows. One damaged picture costs only itself; only
// the budget for all of them ends the reading.

import { type Diagnostic, isLimitError, PptError } from '../../codecs/binary/errors'
import {
  findRecord,
  officeArtTypes,
  type PptRecord,
  type RecordLimits,
  readRecordHeader,
  readRecords,
} from '../../codecs/office-art/records'
import { readStoredPicture, readStoreEntry } from '../../codecs/office-art/stored-picture'
import { dibToBmp } from '../../codecs/pictures/bmp'
import { resetJpegOrientation } from '../../codecs/pictures/jpeg-orientation'
import { convertMetafileToSvg } from '../../codecs/pictures/metafiles/vector'
import { pictToSvg } from '../../codecs/pictures/pict/pict'
import { readPictureSize } from '../../codecs/pictures/picture-size'
import { tiffToPng } from '../../codecs/pictures/tiff'
import type { PptAsset } from './types'

/**
 * `maxAssetBytes` is one budget for the finished bytes of all the store's pictures, not a limit
 * for each.
 */
interface PictureLimits extends RecordLimits {
  maxAssetBytes: number
}

type Warn = (code: string, message: string, details?: Record<string, unknown>) => void

/** What a converter makes of a picture: other fields of its asset. */
type Conversion = (bytes: Uint8Array, limit: number, warn: Warn, assetId: string) => Partial<PptAsset>

/** What an error says of itself, under `fallback` when it has no code. */
const readError = (error: unknown, fallback: string) => ({
  code: error instanceof PptError ? error.code : fallback,
  message: error instanceof Error ? error.message : String(error),
})

/** Runs a converter whose failure leaves the picture as it is stored, but for an exhausted budget. */
const orUnsupported =
  (fallback: string, convert: Conversion): Conversion =>
  (bytes, limit, warn, assetId) => {
    // A failed conversion returns no bytes or type, so the asset keeps the stored ones and is only
    // marked as unsupported. Limit errors pass through, because the caller has to tell an
    // exhausted budget from a damaged picture.
    try {
      return convert(bytes, limit, warn, assetId)
    } catch (error) {
      if (isLimitError(error)) throw error
      const { code, message } = readError(error, fallback)
      warn(code, message, { assetId })
      return { unsupported: true }
    }
  }

/**
 * Not wrapped in `orUnsupported`: an error thrown in here leaves the picture without an asset,
 * whereas a failing PICT or TIFF stays as an unsupported one.
 */
const convertMetafile =
  (sourceMime: string): Conversion =>
  (bytes, limit, warn, assetId) => {
    const drawing = convertMetafileToSvg(sourceMime, bytes, { maxOutputBytes: limit, allowsBlank: true })
    // Without a drawing the stored metafile stays as it is, with the size that was read from its
    // header.
    if (!drawing) return { unsupported: true }
    if (drawing.unresolvedGlyphRuns) {
      warn('METAFILE_GLYPHS', 'Metafile contains glyph-index text whose source font cannot be resolved', {
        assetId,
        runs: drawing.unresolvedGlyphRuns,
      })
    }
    // A partial drawing is still shown; the warning lists the record types that it lacks or only
    // approximates.
    if (drawing.unsupportedRecordTypes.length) {
      warn(
        'METAFILE_PARTIAL',
        'Metafile preview includes the supported drawing subset; some records require an unsupported or approximated operation',
        { assetId, sourceMime, recordTypes: drawing.unsupportedRecordTypes },
      )
    }
    return { bytes: drawing.bytes, mimeType: 'image/svg+xml', width: drawing.width, height: drawing.height }
  }

/**
 * `limit` bounds both the decoded data and the finished SVG, so a small picture can't unpack into
 * more than the budget has left.
 */
const convertPict = orUnsupported('PICT_INVALID', (bytes, limit, warn, assetId) => {
  const drawing = pictToSvg(bytes, { maxOutputBytes: limit, maxDecodedBytes: limit })
  const { unsupportedOpcodes: opcodes, warnings } = drawing
  if (opcodes.length || warnings.length) {
    warn(
      'PICT_PARTIAL',
      'PICT preview contains operations that require a documented approximation or are preserved without display',
      { assetId, opcodes, warnings },
    )
  }
  return { bytes: drawing.bytes, mimeType: 'image/svg+xml', width: drawing.width, height: drawing.height }
})

const convertTiff = orUnsupported('TIFF_INVALID', (bytes, limit, warn, assetId) => {
  const picture = tiffToPng(bytes, { maxOutputBytes: limit, maxDecodedBytes: limit })
  // Any code but `TIFF_MULTIPAGE` gets the message about CMYK, so a new kind of warning from the
  // decoder needs a branch of its own here.
  for (const code of picture.warnings) {
    const message =
      code === 'TIFF_MULTIPAGE'
        ? 'The first TIFF image directory is displayed; remaining pages stay in the source package'
        : 'TIFF CMYK colors are converted without an ICC color-management engine'
    warn(code, message, { assetId, pages: picture.pageCount })
  }
  return { bytes: picture.bytes, mimeType: 'image/png', width: picture.width, height: picture.height }
})

/**
 * Keyed by the MIME type that the stored picture reports. Each converter returns only the fields
 * it changes: a JPEG gets new bytes and keeps its type, while a PNG keeps its bytes and gets its
 * size, which is read only if the first byte fits the PNG signature.
 */
const conversions = new Map<string, Conversion>([
  ['image/emf', convertMetafile('image/emf')],
  ['image/wmf', convertMetafile('image/wmf')],
  ['image/x-pict', convertPict],
  ['image/tiff', convertTiff],
  ['image/dib', bytes => ({ bytes: dibToBmp(bytes), mimeType: 'image/bmp' })],
  ['image/jpeg', bytes => ({ bytes: resetJpegOrientation(bytes).bytes })],
  ['image/png', bytes => (bytes[0] === 0x89 ? { ...readPictureSize(bytes) } : {})],
])

const unknownType: Conversion = () => ({ mimeType: 'application/octet-stream', unsupported: true })

/**
 * Takes a picture from its record to a finished asset: unpacks it, converts it by type, then
 * checks the result against `limit`. The caller subtracts the size from its budget, as nothing is
 * counted here.
 */
const decodeBlip = (
  bytes: Uint8Array,
  record: PptRecord,
  id: string,
  diagnostics: Diagnostic[],
  limit: number,
): PptAsset => {
  const { offset } = record
  // The offset is that of the picture's own record, which may lie in the pictures stream; warnings
  // from `parsePictures` itself carry the offset of the store entry.
  const warn: Warn = (code, message, details) =>
    diagnostics.push({ code, severity: 'warning', message, offset, ...(details && { details }) })
  const stored = readStoredPicture(bytes, record, { limit })
  const convert = conversions.get(stored.mimeType) ?? unknownType
  // The order of the spreads matters: fields from the converter replace the stored ones, and those
  // it leaves out stay. Conversion always starts from the unpacked bytes.
  const asset: PptAsset = { id, sourceOffset: offset, ...stored, ...convert(stored.bytes, limit, warn, id) }
  // Checked again after conversion because the result can be larger than what was stored. A
  // bitmap, for one, grows by its file header, and its converter isn't told the limit.
  if (asset.bytes.length > limit) {
    throw new PptError('LIMIT_ASSETS', 'Decoded image exceeds the asset byte budget', offset)
  }
  // Covers both unknown types and failed conversions, so a damaged TIFF gives two warnings: the
  // reason from its converter, then this one.
  if (asset.unsupported) {
    const message = `Image ${asset.mimeType} is preserved but not browser-renderable`
    warn('IMAGE_FORMAT_UNSUPPORTED', message, { assetId: id })
  }
  return asset
}

const blipAt = (bytes: Uint8Array, offset: number, end = bytes.length) => {
  // The 8 bytes are the record header, which has to fit before it can be read. An offset of 7 in
  // an empty stream fails, as 15 is more than 0; `end` may not lie beyond the bytes either.
  if (!Number.isSafeInteger(offset) || offset < 0 || offset + 8 > end || end > bytes.length) {
    throw new PptError('BLIP_HEADER', 'Truncated BLIP header', offset)
  }
  const record = readRecordHeader(bytes, offset)
  // The length in the header is untrusted until now: a picture must not run past its entry or
  // property into the data that follows.
  if (record.end > end) throw new PptError('BLIP_LENGTH', 'BLIP exceeds its containing stream', offset)
  return record
}

/** Decodes a picture that a shape's property holds. Throws a PptError when it is damaged or over the budget. */
export const parseInlinePicture = (
  bytes: Uint8Array,
  offset: number,
  length: number,
  id: string,
  diagnostics: Diagnostic[],
  remainingBytes: number,
) => decodeBlip(bytes, blipAt(bytes, offset, offset + length), id, diagnostics, remainingBytes)

/**
 * Decodes the pictures of a presentation's store, each once. `pictureIds` tells the asset of a position in the store,
 * counted from 1, where there is one. Throws a PptError "LIMIT_ASSETS" when together they are too large.
 */
export const parsePictures = (
  drawingGroup: PptRecord | undefined,
  documentBytes: Uint8Array,
  picturesBytes: Uint8Array,
  diagnostics: Diagnostic[],
  limits: PictureLimits,
) => {
  const assets: PptAsset[] = []
  const pictureIds = new Map<number, string>()
  if (!drawingGroup) return { assets, pictureIds }
  // The group may come with its children already read; otherwise they are read here from its data
  // range, with a fresh record count.
  const records = drawingGroup.children.length
    ? drawingGroup.children
    : readRecords({ bytes: documentBytes, limits, diagnostics, count: 0 }, drawingGroup.dataOffset, drawingGroup.end)
  const store = findRecord(records, officeArtTypes.OfficeArtBStoreContainer)
  /** Assets by the place of their picture, or what was wrong there. */
  const known = new Map<string, string | Error>()
  let remaining = limits.maxAssetBytes

  /** Where the picture of an entry is; undefined for one that nothing uses. */
  const locate = (entry: PptRecord) => {
    // A picture may stand in the store directly, without an entry around it. The key names the
    // stream as well as the offset, since the same offset in the other stream is a different
    // picture.
    const inDocument = { bytes: documentBytes, record: entry, key: `document:${entry.offset}` }
    if (entry.type !== officeArtTypes.OfficeArtFBSE) return inDocument
    const place = readStoreEntry(documentBytes, entry)
    if (!place) throw new PptError('FBSE_HEADER', 'Truncated File BLIP Store Entry', entry.offset)
    const { referenceCount, embeddedAt, delayedAt } = place
    // Comes before any look at the picture, so an unused entry costs no budget and gives no
    // warning, even if its data is damaged.
    if (!referenceCount) return undefined
    // An embedded picture wins over a delayed one and has to end within its entry.
    if (embeddedAt !== undefined) return { ...inDocument, record: blipAt(documentBytes, embeddedAt, entry.end) }
    if (delayedAt !== undefined) {
      // Keyed by the place of the picture, not of the entry, so that entries which share a picture
      // also share its asset.
      return { bytes: picturesBytes, record: blipAt(picturesBytes, delayedAt), key: `pictures:${delayedAt}` }
    }
    diagnostics.push({
      code: 'BLIP_MISSING',
      severity: 'warning',
      message: 'Referenced image has no embedded or delayed BLIP',
      offset: entry.offset,
    })
    return undefined
  }

  // Returns an error instead of throwing it, so that the loop can remember the failure under the
  // picture's key and not decode the same bytes again for the next entry.
  const decode = ({ bytes, record }: { bytes: Uint8Array; record: PptRecord }, id: string) => {
    try {
      const asset = decodeBlip(bytes, record, id, diagnostics, remaining)
      // Only a finished picture uses up budget. With 100 bytes to begin with, one of 60 leaves 40
      // as the limit for the next.
      remaining -= asset.bytes.length
      assets.push(asset)
      return id
    } catch (error) {
      return error instanceof Error ? error : new Error(String(error))
    }
  }

  for (const [index, entry] of (store?.children ?? []).entries()) {
    // Counted for every entry, skipped and damaged ones included, because shapes refer to pictures
    // by this number.
    const position = index + 1
    try {
      const found = locate(entry)
      if (!found) continue
      // The id comes from the first entry that leads to the picture; later ones get the same id
      // under their own positions.
      const result = known.get(found.key) ?? decode(found, `image-${position}`)
      known.set(found.key, result)
      // A string is an asset's id, anything else a remembered error. Throwing it here gives each
      // entry that shares a damaged picture its own warning.
      if (typeof result !== 'string') throw result
      pictureIds.set(position, result)
    } catch (error) {
      // Has to come before the warning below, or an exhausted budget would count as one more
      // damaged picture and the reading would go on.
      if (error instanceof PptError && error.code === 'LIMIT_ASSETS') throw error
      const { code, message } = readError(error, 'BLIP_INVALID')
      const details = { pictureIndex: position }
      diagnostics.push({ code, severity: 'warning', message, offset: entry.offset, details })
    }
  }
  return { assets, pictureIds }
}
