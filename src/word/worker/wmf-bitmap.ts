// Many old pictures (WMF) are nothing but one bitmap in a metafile's clothes.

/** Records that draw a bitmap, and how far it lies behind their 6 bytes of size and type. */
const bitmapOffsets: Record<number, number> = { 2368: 16, 2881: 20, 3907: 22 }

const placeableKey = 0x9ac6cdd7
const fileHeader = 14

/** Length of what stands between a bitmap's header and its pixels: masks and palette. */
const tableLength = (view: DataView, at: number, header: number) => {
  const bits = view.getUint16(at + 14, true)
  const masks = header === 40 && view.getUint32(at + 16, true) === 3 ? 12 : 0
  const colors = view.getUint32(at + 32, true) || (bits <= 8 ? 1 << bits : 0)
  return masks + Math.min(colors, 256) * 4
}

const asFile = (bytes: Uint8Array, view: DataView, at: number, length: number) => {
  const header = view.getUint32(at, true)
  if (header < 40 || header > 124 || length < header) return undefined
  const file = new Uint8Array(fileHeader + length)
  const target = new DataView(file.buffer)
  target.setUint16(0, 0x4d42, true)
  target.setUint32(2, file.length, true)
  target.setUint32(10, fileHeader + header + tableLength(view, at, header), true)
  file.set(bytes.subarray(at, at + length), fileHeader)
  return file
}

/** The largest bitmap of a metafile as a BMP file; undefined where there is none. */
export const findWmfBitmap = (bytes: Uint8Array) => {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  let largest = { at: 0, length: 0 }
  let at = (view.getUint32(0, true) === placeableKey ? 22 : 0) + 18
  while (at + 6 <= bytes.length) {
    const size = view.getUint32(at, true) * 2
    const offset = bitmapOffsets[view.getUint16(at + 4, true)]
    if (size < 6 || at + size > bytes.length) break
    const length = offset === undefined ? 0 : size - 6 - offset
    if (length > largest.length) largest = { at: at + 6 + offset!, length }
    at += size
  }
  return largest.length > 40 ? asFile(bytes, view, largest.at, largest.length) : undefined
}
