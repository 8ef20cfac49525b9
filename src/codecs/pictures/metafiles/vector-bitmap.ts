// Device-independent bitmaps in the records of metafiles.

import type { BinaryReader } from '../../binary/binary'
import { dataUrlFromBytes } from '../../text/base64'
import { bitmapInfoToBmp } from '../bmp'
import { type DrawingObject, type MetafileContext, markUnsupported, type Rectangle } from './vector-context'
import type { RasterImage } from './vector-image'
import { recordError } from './vector-records'
import { tileFill } from './vector-shapes'
import { requireOutput } from './vector-svg'

export const SOURCE_COPY = 0xcc0020

export const BITFIELDS = 3
const JPEG = 4
export const PNG = 5

interface BitmapHeader {
  width: number
  height: number
  bottomUp: boolean
  /** Bits for each pixel. */
  depth: number
  compression: number
}

export interface EmbeddedImage extends RasterImage {
  /** The rows are counted from the bottom. */
  bottomUp: boolean
}

/** Reads a bitmap's header and checks that the bitmap has an area and fits the output budget. */
export const readBitmapHeader = (context: MetafileContext, info: BinaryReader, bitsSize: number): BitmapHeader => {
  const size = info.u32(0)
  if ((size !== 12 && size < 40) || size > info.length) {
    throw recordError(context, 'METAFILE_BITMAP', 'Invalid embedded bitmap header')
  }
  const estimate = Math.ceil((info.length + bitsSize + 14) / 3) * 4 + 256
  requireOutput(context, estimate, 'Embedded metafile bitmap exceeds the SVG output budget')
  const isCore = size === 12
  const width = isCore ? info.u16(4) : info.i32(4)
  const signedHeight = isCore ? info.u16(6) : info.i32(8)
  const height = Math.abs(signedHeight)
  if (width <= 0 || !height) throw recordError(context, 'METAFILE_BITMAP', 'Embedded bitmap has no area')
  requireOutput(context, width * height * 4, 'Embedded bitmap dimensions exceed the decoded byte budget')
  return {
    width,
    height,
    bottomUp: signedHeight > 0,
    depth: info.u16(isCore ? 10 : 14),
    compression: isCore ? 0 : info.u32(16),
  }
}

/** The bitmap as an image file; `info` is its header with masks and colour table. */
export const bitmapImage = (header: BitmapHeader, info: Uint8Array, bits: Uint8Array): EmbeddedImage => {
  if (header.compression === JPEG) return { ...header, bytes: bits, mime: 'image/jpeg' }
  if (header.compression === PNG) return { ...header, bytes: bits, mime: 'image/png' }
  return { ...header, bytes: bitmapInfoToBmp(info, bits), mime: 'image/bmp' }
}

/** A brush that repeats an image. */
export const bitmapBrush = (context: MetafileContext, { width, height, bytes, mime }: RasterImage): DrawingObject => {
  const image = `<image width="${width}" height="${height}" xlink:href="${dataUrlFromBytes(bytes, mime)}"/>`
  return { brush: { color: tileFill(context, image, width, height, image) } }
}

export const boxAt = (x: number, y: number, width: number, height: number): Rectangle => ({
  left: x,
  top: y,
  right: x + width,
  bottom: y + height,
})

/** Notes what is drawn as a plain copy although the record asks for more. */
export const markOperation = (context: MetafileContext, operation: number, colorUsage: number) => {
  if (operation !== SOURCE_COPY || colorUsage) markUnsupported(context)
}
