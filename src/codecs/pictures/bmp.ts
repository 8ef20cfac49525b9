// Bitmap files out of the bitmaps that old formats store without a file header.

import { PptError } from '../binary/errors'

/** A BMP file made of a bitmap's header (with its colour table) and its pixels. */
export const bitmapInfoToBmp = (info: Uint8Array, bits: Uint8Array) => {
  const pixelOffset = 14 + info.length
  const file = new Uint8Array(pixelOffset + bits.length)
  const view = new DataView(file.buffer)
  view.setUint16(0, 0x424d)
  view.setUint32(2, file.length, true)
  view.setUint32(10, pixelOffset, true)
  file.set(info, 14)
  file.set(bits, pixelOffset)
  return file
}

/** Puts the header of a bitmap file before a bitmap that has none. Throws a PptError when it is damaged. */
export const dibToBmp = (dib: Uint8Array): Uint8Array<ArrayBuffer> => {
  if (dib.length < 12) throw new PptError('DIB_HEADER', 'Truncated DIB')
  const view = new DataView(dib.buffer, dib.byteOffset, dib.byteLength)
  const headerSize = view.getUint32(0, true)
  if ((headerSize !== 12 && headerSize < 40) || headerSize > dib.length) {
    throw new PptError('DIB_HEADER', 'Invalid DIB header size')
  }
  const isOld = headerSize === 12
  const bits = view.getUint16(isOld ? 10 : 14, true)
  const compression = isOld ? 0 : view.getUint32(16, true)
  const colors = (isOld ? 0 : view.getUint32(32, true)) || (bits <= 8 ? 2 ** bits : 0)
  // Longer headers hold the masks inside.
  const masks = headerSize === 40 ? ({ 3: 12, 6: 16 }[compression] ?? 0) : 0
  const pixels = 14 + headerSize + colors * (isOld ? 3 : 4) + masks
  if (pixels > dib.length + 14) throw new PptError('DIB_PALETTE', 'DIB palette exceeds the image')
  return bitmapInfoToBmp(dib.subarray(0, pixels - 14), dib.subarray(pixels - 14))
}
