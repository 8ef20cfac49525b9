// The bitmap records of an Enhanced Metafile. Each holds a device-independent bitmap: its header and colour table in
// one place of the record, its pixels in another.

import { BinaryReader } from '../../binary/binary'
import { decodeBgraBitmap, encodeRgbaPng } from '../raster'
import { readXForm } from './emf-fields'
import {
  BITFIELDS,
  bitmapBrush,
  bitmapImage,
  boxAt,
  type EmbeddedImage,
  markOperation,
  PNG,
  readBitmapHeader,
  SOURCE_COPY,
} from './vector-bitmap'
import { type MetafileContext, markUnsupported } from './vector-context'
import { addRasterImage } from './vector-image'
import { setObject } from './vector-objects'
import { recordError } from './vector-records'
import { fillOnlyAttributes } from './vector-shapes'
import { addNode, rectanglePath, remainingOutput } from './vector-svg'

/** Whether the pixels are blue, green, red and alpha, a byte each; headers can say so in two ways. */
const isBgra = (info: BinaryReader, depth: number, compression: number) => {
  if (depth !== 32) return false
  const hasUsualMasks = info.u32(40) === 0xff0000 && info.u32(44) === 0xff00 && info.u32(48) === 0xff
  return compression === 0 || (compression === BITFIELDS && hasUsualMasks)
}

/**
 * The bitmap whose place four fields in a row tell: offset and size of its header, offset and size of its pixels. Null
 * without one, or when its transparency can't be kept. `perPixelAlpha` is for blended bitmaps only.
 */
const readEmfEmbeddedBmp = (
  context: MetafileContext,
  record: BinaryReader,
  fields: number,
  perPixelAlpha?: boolean,
): EmbeddedImage | null => {
  const [infoOffset, infoSize, bitsOffset, bitsSize] = record.array(fields, 4, 'u32')
  if (!infoOffset && !infoSize && !bitsOffset && !bitsSize) return null
  const isInside =
    infoOffset &&
    infoSize &&
    bitsOffset &&
    bitsSize &&
    record.ensure(infoOffset, infoSize) &&
    record.ensure(bitsOffset, bitsSize)
  if (!isInside) throw recordError(context, 'METAFILE_BITMAP', 'Embedded bitmap exceeds its own record')

  const info = new BinaryReader(record.slice(infoOffset, infoSize))
  const bits = record.slice(bitsOffset, bitsSize)
  const header = readBitmapHeader(context, info, bits.length)
  if (perPixelAlpha === undefined) return bitmapImage(header, info.bytes, bits)

  const { width, height, bottomUp, depth, compression } = header
  if (isBgra(info, depth, compression)) {
    const remaining = remainingOutput(context)
    const rgba = decodeBgraBitmap(width, bottomUp ? height : -height, bits, perPixelAlpha, remaining)
    return { ...header, bytes: encodeRgbaPng(width, height, rgba, remaining), mime: 'image/png' }
  }
  return perPixelAlpha || depth === 32 || compression === PNG ? null : bitmapImage(header, info.bytes, bits)
}

/** Makes a brush that repeats a bitmap. It stands in for none where the colours are those of a palette. */
export const createEmfPatternBrush = (context: MetafileContext, record: BinaryReader) => {
  markUnsupported(context)
  const image = record.u32(12) ? null : readEmfEmbeddedBmp(context, record, 16)
  setObject(context, record.u32(8), image ? bitmapBrush(context, image) : {})
}

export const addEmfStretchDibits = (context: MetafileContext, record: BinaryReader) => {
  markOperation(context, record.u32(68), record.u32(64))
  const image = readEmfEmbeddedBmp(context, record, 48)
  if (!image) return
  const [x, y, width, height] = record.array(32, 4, 'i32')
  // The rows of a bottom-up bitmap are counted from its bottom.
  const top = image.bottomUp ? image.height - y - height : y
  const destination = boxAt(record.i32(24), record.i32(28), record.i32(72), record.i32(76))
  addRasterImage(context, destination, image, boxAt(x, top, width, height))
}

const drawBlt = (
  context: MetafileContext,
  record: BinaryReader,
  image: EmbeddedImage | null,
  sourceSize: readonly number[],
  opacity = 1,
) => {
  // Without a bitmap the record fills its area with the brush, by an operation that is not drawn.
  if (!image) return markUnsupported(context)
  const [x, y, width, height] = record.array(24, 4, 'i32')
  const source = boxAt(record.i32(44), record.i32(48), sourceSize[0], sourceSize[1])
  addRasterImage(context, boxAt(x, y, width, height), image, source, {
    transform: readXForm(record, 52),
    opacity,
  })
}

const PATTERN_COPY = 0xf00021

/** The records that copy a part of a bitmap; the field at `sourceSize` has its width, and then its height. */
const addEmfBlt = (sourceSize: number) => (context: MetafileContext, record: BinaryReader) => {
  if (record.u32(40) === PATTERN_COPY) {
    const [x, y, width, height] = record.array(24, 4, 'i32')
    const area = rectanglePath(context, boxAt(x, y, width, height))
    return addNode(context, `<path d="${area}" ${fillOnlyAttributes(context)}/>`)
  }
  markOperation(context, record.u32(40), record.u32(80))
  drawBlt(context, record, readEmfEmbeddedBmp(context, record, 84), record.array(sourceSize, 2, 'i32'))
}

export const addEmfBitBlt = addEmfBlt(32)
export const addEmfStretchBlt = addEmfBlt(100)

export const addEmfAlphaBlend = (context: MetafileContext, record: BinaryReader) => {
  const [operation, , opacity, alphaFormat] = record.array(40, 4, 'u8')
  markOperation(context, SOURCE_COPY, record.u32(80))
  if (operation || alphaFormat > 1) return markUnsupported(context)
  const image = readEmfEmbeddedBmp(context, record, 84, alphaFormat === 1)
  const sourceSize = record.array(100, 2, 'i32')
  if (image && [...sourceSize, record.i32(32), record.i32(36)].some(extent => extent <= 0)) {
    throw recordError(context, 'METAFILE_BITMAP', 'AlphaBlend source and destination extents must be positive')
  }
  drawBlt(context, record, image, sourceSize, opacity / 255)
}
