// The bitmap records of an Enhanced Metafile. Each holds a device-independent bitmap: its header and colour table in
// one place of the record, its pixels in another.

import { BinaryReader } from './binary'
import { readXForm } from './emf-fields'
import { decodeBgraBitmap, encodeRgbaPng } from './raster'
import { type MetafileContext, markUnsupported, type Rectangle } from './vector-context'
import { addRasterImage, bitmapInfoToBmp, type RasterImage } from './vector-image'
import { recordError } from './vector-records'
import { remainingOutput, requireOutput } from './vector-svg'

const SOURCE_COPY = 0xcc0020

const BITFIELDS = 3
const JPEG = 4
const PNG = 5

interface EmbeddedImage extends RasterImage {
  bottomUp: boolean
}

/** Whether the pixels are blue, green, red and alpha, a byte each; headers can say so in two ways. */
const isBgra = (info: BinaryReader, depth: number, compression: number) => {
  if (depth !== 32) return false
  const hasUsualMasks = info.u32(40) === 0xff0000 && info.u32(44) === 0xff00 && info.u32(48) === 0xff
  return compression === 0 || (compression === BITFIELDS && hasUsualMasks)
}

/** Width, signed height, bits for each pixel and compression of a bitmap header. */
const readHeader = (context: MetafileContext, info: BinaryReader) => {
  const size = info.u32(0)
  if ((size !== 12 && size < 40) || size > info.length) {
    throw recordError(context, 'METAFILE_BITMAP', 'Invalid embedded bitmap header')
  }
  return size === 12
    ? { width: info.u16(4), signedHeight: info.u16(6), depth: info.u16(10), compression: 0 }
    : { width: info.i32(4), signedHeight: info.i32(8), depth: info.u16(14), compression: info.u32(16) }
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

  const estimate = Math.ceil((infoSize + bitsSize + 14) / 3) * 4 + 256
  requireOutput(context, estimate, 'Embedded metafile bitmap exceeds the SVG output budget')
  const info = new BinaryReader(record.slice(infoOffset, infoSize))
  const bits = record.slice(bitsOffset, bitsSize)
  const { width, signedHeight, depth, compression } = readHeader(context, info)
  const height = Math.abs(signedHeight)
  if (width <= 0 || !height) throw recordError(context, 'METAFILE_BITMAP', 'Embedded bitmap has no area')
  requireOutput(context, width * height * 4, 'Embedded bitmap dimensions exceed the decoded byte budget')

  const image = { width, height, bottomUp: signedHeight > 0 }
  if (perPixelAlpha !== undefined) {
    if (isBgra(info, depth, compression)) {
      const remaining = remainingOutput(context)
      const rgba = decodeBgraBitmap(width, signedHeight, bits, perPixelAlpha, remaining)
      return { ...image, bytes: encodeRgbaPng(width, height, rgba, remaining), mime: 'image/png' }
    }
    if (perPixelAlpha || depth === 32 || compression === PNG) return null
  }
  if (compression === JPEG) return { ...image, bytes: bits, mime: 'image/jpeg' }
  if (compression === PNG) return { ...image, bytes: bits, mime: 'image/png' }
  return { ...image, bytes: bitmapInfoToBmp(info.bytes, bits), mime: 'image/bmp' }
}

const boxAt = (x: number, y: number, width: number, height: number): Rectangle => ({
  left: x,
  top: y,
  right: x + width,
  bottom: y + height,
})

/** What is drawn as a plain copy although the record asks for more. */
const markOperation = (context: MetafileContext, operation: number, colorUsage: number) => {
  if (operation !== SOURCE_COPY || colorUsage) markUnsupported(context)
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
  addRasterImage(context, boxAt(x, y, width, height), image, source, readXForm(record, 52), opacity)
}

export const addEmfBitBlt = (context: MetafileContext, record: BinaryReader) => {
  markOperation(context, record.u32(40), record.u32(80))
  drawBlt(context, record, readEmfEmbeddedBmp(context, record, 84), record.array(32, 2, 'i32'))
}

export const addEmfStretchBlt = (context: MetafileContext, record: BinaryReader) => {
  markOperation(context, record.u32(40), record.u32(80))
  drawBlt(context, record, readEmfEmbeddedBmp(context, record, 84), record.array(100, 2, 'i32'))
}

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
