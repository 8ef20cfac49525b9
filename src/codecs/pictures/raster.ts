// Pixels as the picture converters hand them around: RGBA, one byte each, top row first, alpha not multiplied in.
// They leave as PNG (ISO/IEC 15948) with stored blocks: nothing here compresses.

import { PptError } from '../binary/errors'
import { adler32 } from '../binary/inflate'

export const DEFAULT_RASTER_BYTES = 128 * 1024 * 1024
const MAX_UNPACKED_BYTES = 256 * 1024 * 1024

const dividedByAlpha = (colour: number, alpha: number) =>
  alpha ? Math.min(255, Math.round((colour * 255) / alpha)) : 0

/**
 * RGBA pixels of a 32-bit bitmap whose rows stand bottom row first, or top row first when the height is negative. With
 * `perPixelAlpha` the fourth byte is alpha and the colours are multiplied by it; without, it means nothing.
 */
export const decodeBgraBitmap = (
  width: number,
  signedHeight: number,
  bits: Uint8Array,
  perPixelAlpha: boolean,
  maxBytes = DEFAULT_RASTER_BYTES,
) => {
  const height = Math.abs(signedHeight)
  const length = width * height * 4
  const isPossible = Number.isSafeInteger(width) && Number.isSafeInteger(height) && width > 0 && height > 0
  if (!isPossible || length > maxBytes) {
    throw new PptError('LIMIT_ASSETS', 'BGRA bitmap exceeds the decoded byte budget')
  }
  if (bits.length < length) throw new PptError('METAFILE_BITMAP', 'Truncated BGRA scan lines')

  const rgba = new Uint8Array(length)
  for (let y = 0, out = 0; y < height; y++) {
    let from = (signedHeight > 0 ? height - 1 - y : y) * width * 4
    for (let x = 0; x < width; x++, from += 4, out += 4) {
      const alpha = perPixelAlpha ? bits[from + 3] : 255
      rgba[out] = dividedByAlpha(bits[from + 2], alpha)
      rgba[out + 1] = dividedByAlpha(bits[from + 1], alpha)
      rgba[out + 2] = dividedByAlpha(bits[from], alpha)
      rgba[out + 3] = alpha
    }
  }
  return rgba
}

/** Expands PackBits runs of one- or two-byte units to exactly `expected` bytes. Uses up the whole input. */
export const unpackBits = (input: Uint8Array, expected: number, unit = 1) => {
  const isPossible = Number.isSafeInteger(expected) && expected >= 0 && expected <= MAX_UNPACKED_BYTES
  if (!isPossible || (unit !== 1 && unit !== 2)) throw new PptError('RASTER_SIZE', 'Invalid PackBits output size')

  const output = new Uint8Array(expected)
  let from = 0
  let to = 0
  while (from < input.length) {
    const control = input[from++]
    if (control === 128) continue
    const isLiteral = control < 128
    const end = to + (isLiteral ? control + 1 : 257 - control) * unit
    if (end > expected) throw new PptError('PACKBITS_LENGTH', 'PackBits expands beyond the declared row/strip')
    const stored = isLiteral ? end - to : unit
    if (from + stored > input.length) {
      throw new PptError('PACKBITS_TRUNCATED', `Truncated PackBits ${isLiteral ? 'literal' : 'repeat'}`)
    }
    for (let index = 0; to < end; index++) output[to++] = input[from + (isLiteral ? index : index % unit)]
    from += stored
  }
  if (to !== expected) throw new PptError('PACKBITS_LENGTH', 'PackBits does not fill the declared row/strip')
  return output
}

const crcTable = Uint32Array.from({ length: 256 }, (_, entry) => {
  for (let step = 0; step < 8; step++) entry = entry & 1 ? (entry >>> 1) ^ 0xedb88320 : entry >>> 1
  return entry
})

const crc32 = (bytes: Uint8Array) => {
  let register = -1
  for (let index = 0; index < bytes.length; index++) {
    register = crcTable[(register ^ bytes[index]) & 255] ^ (register >>> 8)
  }
  return ~register >>> 0
}

export const PNG_SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10]

/** One part of a PNG file, such as "IHDR". */
export const pngChunk = (type: string, data: ArrayLike<number>) => {
  const chunk = new Uint8Array(12 + data.length)
  const view = new DataView(chunk.buffer)
  view.setUint32(0, data.length)
  for (let index = 0; index < 4; index++) chunk[4 + index] = type.charCodeAt(index)
  chunk.set(data, 8)
  view.setUint32(8 + data.length, crc32(chunk.subarray(4, -4)))
  return chunk
}

const MAX_STORED_BLOCK = 65535

/** A PNG file of RGBA pixels. Its size follows from the picture's, and is compared with the budget beforehand. */
export const encodeRgbaPng = (width: number, height: number, rgba: Uint8Array, maxBytes = DEFAULT_RASTER_BYTES) => {
  const rowBytes = width * 4
  const rawLength = (rowBytes + 1) * height
  const isPossible = Number.isSafeInteger(width) && Number.isSafeInteger(height) && width > 0 && height > 0
  if (!isPossible || rgba.length !== rowBytes * height || rawLength > maxBytes) {
    throw new PptError('LIMIT_ASSETS', 'Raster dimensions exceed the configured byte budget')
  }
  const blocks = Math.ceil(rawLength / MAX_STORED_BLOCK)
  const zlibLength = 2 + rawLength + 5 * blocks + 4
  const total = 57 + zlibLength
  if (total > maxBytes) throw new PptError('LIMIT_ASSETS', 'PNG output exceeds the configured byte budget')

  const scanlines = new Uint8Array(rawLength)
  for (let y = 0; y < height; y++) {
    scanlines.set(rgba.subarray(y * rowBytes, (y + 1) * rowBytes), y * (rowBytes + 1) + 1)
  }

  const png = new Uint8Array(total)
  const view = new DataView(png.buffer)
  let at = PNG_SIGNATURE.length
  png.set(PNG_SIGNATURE)

  const writeChunk = (type: string, length: number, writeData: (start: number) => void) => {
    view.setUint32(at, length)
    for (let index = 0; index < 4; index++) png[at + 4 + index] = type.charCodeAt(index)
    writeData(at + 8)
    view.setUint32(at + 8 + length, crc32(png.subarray(at + 4, at + 8 + length)))
    at += 12 + length
  }

  writeChunk('IHDR', 13, start => {
    view.setUint32(start, width)
    view.setUint32(start + 4, height)
    png.set([8, 6, 0, 0, 0], start + 8) // 8 bits a sample, RGBA, no filter choice, not interlaced
  })
  writeChunk('IDAT', zlibLength, start => {
    view.setUint16(start, 0x7801)
    let to = start + 2
    for (let from = 0; from < rawLength; from += MAX_STORED_BLOCK) {
      const block = scanlines.subarray(from, from + MAX_STORED_BLOCK)
      png[to] = from + block.length === rawLength ? 1 : 0
      view.setUint16(to + 1, block.length, true)
      view.setUint16(to + 3, ~block.length, true)
      png.set(block, to + 5)
      to += 5 + block.length
    }
    view.setUint32(to, adler32(scanlines))
  })
  writeChunk('IEND', 0, () => {})
  return png
}
