// The bitmap records of a Windows Metafile. A bitmap stands in one piece at their end: header, colour table, pixels.

import { BinaryReader, viewOf } from '../../binary/binary'
import {
  BITFIELDS,
  bitmapBrush,
  bitmapImage,
  boxAt,
  markOperation,
  readBitmapHeader,
  SOURCE_COPY,
} from './vector-bitmap'
import { type DrawingObject, type MetafileContext, markUnsupported } from './vector-context'
import { addRasterImage, type BlendMode } from './vector-image'
import { recordError } from './vector-records'
import { fillOnlyAttributes } from './vector-shapes'
import { addNode, rectanglePath } from './vector-svg'

/** Where a record holds what: offsets from its start, of 16-bit values unless said otherwise. */
interface BitmapRecord {
  /** 32 bits; a plain copy without it. */
  operation?: number
  colorUsage?: number
  /** The height in the source, then width, y and x. Two values only: y and x. */
  source: number
  /** The height of the target, then width, y and x. */
  target: number
  bitmap: number
}

const SOURCE_AND = 0x8800c6
const SOURCE_PAINT = 0xee0086
const SOURCE_INVERT = 0x660046
const PATTERN_COPY = 0xf00021

/** Icons come as a mask that darkens their shape and a picture that lightens it again. */
const blendModes: Record<number, BlendMode> = {
  [SOURCE_AND]: 'multiply',
  [SOURCE_PAINT]: 'screen',
  [SOURCE_INVERT]: 'screen',
}

const colorTableSize = (info: BinaryReader, depth: number, compression: number) => {
  const isCore = info.u32(0) === 12
  const masks = compression === BITFIELDS && info.u32(0) === 40 ? 12 : 0
  const colors = (isCore ? 0 : info.u32(32)) || (depth <= 8 ? 2 ** depth : 0)
  return masks + colors * (isCore ? 3 : 4)
}

const readBitmap = (context: MetafileContext, record: BinaryReader, offset: number) => {
  const whole = new BinaryReader(record.bytes.subarray(offset))
  const header = readBitmapHeader(context, whole, 0)
  const infoSize = whole.u32(0) + colorTableSize(whole, header.depth, header.compression)
  if (infoSize >= whole.length) {
    throw recordError(context, 'METAFILE_BITMAP', 'Embedded bitmap exceeds its own record')
  }
  return { header, info: whole.slice(0, infoSize), bits: whole.slice(infoSize, whole.length - infoSize) }
}
type Bitmap = ReturnType<typeof readBitmap>

/**
 * The bitmap's rows from `top` on alone, where it can be cut. Icons keep their mask and their picture in one bitmap:
 * smoothed, the one would show as a line at the edge of the other.
 */
const cutRows = (bitmap: Bitmap, top: number, height: number): Bitmap => {
  const { header, info, bits } = bitmap
  const isPlain = viewOf(info).getUint32(0, true) >= 40 && [0, BITFIELDS].includes(header.compression)
  if (!isPlain || top < 0 || height <= 0 || top + height > header.height) return bitmap
  const rowBytes = Math.ceil((header.width * header.depth) / 32) * 4
  const first = header.bottomUp ? header.height - top - height : top
  const cutInfo = info.slice()
  viewOf(cutInfo).setInt32(8, header.bottomUp ? height : -height, true)
  return {
    header: { ...header, height },
    info: cutInfo,
    bits: bits.subarray(first * rowBytes, (first + height) * rowBytes),
  }
}

/** A brush that repeats a bitmap. It stands in for none where the colours are those of a palette. */
export const createPatternBrush = (context: MetafileContext, record: BinaryReader): DrawingObject => {
  markUnsupported(context)
  if (record.u16(8)) return {}
  const { header, info, bits } = readBitmap(context, record, 10)
  return bitmapBrush(context, bitmapImage(header, info, bits))
}

/** Fills an area with the brush: its operation first, then, from `target` on, height, width, y and x. */
export const fillWmfArea = (target: number) => (context: MetafileContext, record: BinaryReader) => {
  if (record.u32(6) !== PATTERN_COPY || !record.ensure(target, 8)) return markUnsupported(context)
  const [height, width, top, left] = record.array(target, 4, 'i16')
  const area = rectanglePath(context, boxAt(left, top, width, height))
  addNode(context, `<path d="${area}" ${fillOnlyAttributes(context)}/>`)
}

export const drawWmfBitmap =
  ({ operation, colorUsage, source, target, bitmap }: BitmapRecord) =>
  (context: MetafileContext, record: BinaryReader) => {
    const hasPalette = colorUsage !== undefined && record.u16(colorUsage) !== 0
    if (hasPalette) return markUnsupported(context)
    // Without a bitmap the record fills its area with the brush, whose place comes after an unused field.
    if (record.length <= bitmap + 12) {
      return operation === undefined ? markUnsupported(context) : fillWmfArea(target + 2)(context, record)
    }
    const code = operation === undefined ? SOURCE_COPY : record.u32(operation)
    const blend = blendModes[code]
    if (!blend) markOperation(context, code, 0)

    const whole = readBitmap(context, record, bitmap)
    const [height, width, top, left] = record.array(target, 4, 'i16')
    const ownSize = target - source === 8
    const [sourceHeight, sourceWidth] = ownSize ? record.array(source, 2, 'i16') : [height, width]
    const [y, x] = record.array(ownSize ? source + 4 : source, 2, 'i16')
    // The records that name their colours count the rows of a bottom-up bitmap from its bottom.
    const { bottomUp, height: wholeHeight } = whole.header
    const sourceTop = colorUsage !== undefined && bottomUp ? wholeHeight - y - sourceHeight : y
    const cut = cutRows(whole, sourceTop, sourceHeight)
    const area = boxAt(x, cut === whole ? sourceTop : 0, sourceWidth, sourceHeight)
    const image = bitmapImage(cut.header, cut.info, cut.bits)
    addRasterImage(context, boxAt(left, top, width, height), image, area, { blend })
  }
