// The bitmaps and pixel maps of a QuickDraw picture.

import { PptError } from '../../binary/errors'
import { unpackBits } from '../raster'
import type { PictReader, PictRectangle } from './pict-reader'

/** How the rows of a pixel map are stored. */
const RAW = 1
const WITHOUT_PADDING = 2
const RUNS_OF_WORDS = 3
const RUNS_OF_BYTES = 4

const DIRECT = 16
const MAX_PALETTE = 256

interface Pixmap {
  bounds: PictRectangle
  rowBytes: number
  /** Bits for each pixel. */
  depth: number
  packing: number
  components: number
  /** 0xRRGGBB by index. */
  palette: number[]
}

/**
 * The colours of an indexed pixel map. The count is stored less one, so 1 announces two entries.
 * With the top bit of the flags set, entries are numbered by their order, otherwise by the value
 * in front of each colour. Such values can leave gaps, which pixelReader refuses only when a pixel
 * uses one.
 */
const readPalette = (reader: PictReader) => {
  reader.skip(4)
  const isInOrder = (reader.u16() & 0x8000) !== 0
  const count = reader.u16() + 1
  if (count > MAX_PALETTE) throw new PptError('PICT_PALETTE', 'QuickDraw palette is too large')
  const palette: number[] = []
  for (let position = 0; position < count; position++) {
    const value = reader.u16()
    palette[isInOrder ? position : value] = reader.color()
  }
  return palette
}

/**
 * The description in front of the pixels. Direct pixel maps hold colours instead of indices; a plain bitmap shows in
 * the given background and foreground colour. Throws when the pixels would take more than `maxBytes`.
 */
export const readPixmap = (reader: PictReader, isDirect: boolean, colors: number[], maxBytes: number): Pixmap => {
  if (isDirect) reader.skip(4)
  // The low 14 bits hold the length of a row, the top bit marks a pixel map: 0x8002 is a pixel map
  // with rows of 2 bytes.
  const rowWord = reader.u16()
  const pixmap: Pixmap = {
    rowBytes: rowWord & 0x3fff,
    bounds: reader.rectangle(),
    depth: 1,
    packing: 0,
    components: 1,
    palette: colors,
  }
  if (rowWord & 0x8000 || isDirect) {
    reader.skip(2)
    pixmap.packing = reader.u16()
    reader.skip(12)
    const pixelType = reader.u16()
    pixmap.depth = reader.u16()
    pixmap.components = reader.u16()
    const componentSize = reader.u16()
    reader.skip(12)
    const isKnownDepth = [1, 2, 4, 8, 16, 32].includes(pixmap.depth)
    const isKnownColor = [3, 4].includes(pixmap.components) && [5, 8].includes(componentSize)
    if ((pixelType !== 0 && pixelType !== DIRECT) || !isKnownDepth || (pixmap.depth >= 16 && !isKnownColor)) {
      throw new PptError('PICT_PIXMAP', 'Unsupported QuickDraw pixel layout')
    }
    if (!isDirect) pixmap.palette = readPalette(reader)
  }

  const { rowBytes, depth } = pixmap
  const { width, height } = pixmap.bounds
  // Rows may be longer than their pixels need, but shorter ones would let pixelReader run past
  // their end: 10 pixels of 1 bit need 2 bytes.
  if (width <= 0 || height <= 0 || rowBytes < Math.ceil((width * depth) / 8)) {
    throw new PptError('PICT_PIXMAP', 'QuickDraw bitmap has no area or too short rows')
  }
  // Both sizes count, since few pixels can still come with very long rows. This has to stay ahead
  // of readPixels, which allocates by these numbers.
  if (width * height * 4 > maxBytes || rowBytes * height > maxBytes) {
    throw new PptError('LIMIT_ASSETS', 'QuickDraw bitmap dimensions exceed the allocation budget')
  }
  return pixmap
}

const packingOf = ({ rowBytes, depth, packing }: Pixmap, isPacked: boolean) => {
  // Rows under 8 bytes are stored unpacked, whatever the opcode or the packing field says, so this
  // test goes first.
  if (rowBytes < 8) return RAW
  if (depth < 16) return isPacked ? RUNS_OF_BYTES : RAW
  const chosen = packing || (depth === 16 ? RUNS_OF_WORDS : RUNS_OF_BYTES)
  const isPossible = chosen <= RUNS_OF_BYTES && (chosen !== WITHOUT_PADDING || depth === 32)
  if (!isPossible || (chosen === RUNS_OF_WORDS && depth !== 16)) {
    throw new PptError('PICT_PACKING', 'Unsupported QuickDraw pixel packing')
  }
  return chosen
}

/** Gives the colour of a pixel of one row, as 0xRRGGBB. */
const pixelReader = ({ rowBytes, depth, components, palette }: Pixmap, packing: number) => {
  if (depth === 32 && packing === RUNS_OF_BYTES) {
    // One plane for each component; of four, the first is alpha.
    const plane = rowBytes / 4
    // Red starts one plane in when there are 4 components, else at once: rows of 8 bytes have
    // planes of 2, so red is at 2 or at 0.
    const red = (components - 3) * plane
    return (row: Uint8Array, x: number) => (row[red + x] << 16) | (row[red + plane + x] << 8) | row[red + 2 * plane + x]
  }
  if (depth === 32) {
    // Without padding a pixel takes 3 bytes; otherwise a fourth byte in front of red is passed
    // over.
    const [size, red] = packing === WITHOUT_PADDING ? [3, 0] : [4, 1]
    return (row: Uint8Array, x: number) => {
      const at = x * size + red
      return (row[at] << 16) | (row[at + 1] << 8) | row[at + 2]
    }
  }
  if (depth === 16) {
    // Spreads 5 bits over the range of 8, so that 31 becomes 255 and 16 becomes 132.
    const part = (bits: number) => Math.round(((bits & 31) * 255) / 31)
    return (row: Uint8Array, x: number) => {
      const value = (row[x * 2] << 8) | row[x * 2 + 1]
      return (part(value >> 10) << 16) | (part(value >> 5) << 8) | part(value)
    }
  }
  const mask = (1 << depth) - 1
  return (row: Uint8Array, x: number) => {
    // Pixels fill a byte from its high bits down. At depth 2, pixel 5 starts at bit 10: byte 1,
    // shifted right by 8 - 2 - 2 = 4.
    const bit = x * depth
    const color = palette[(row[bit >> 3] >> (8 - depth - (bit & 7))) & mask]
    if (color === undefined) throw new PptError('PICT_PALETTE', 'Bitmap references a missing palette entry')
    return color
  }
}

/** The rows that follow a pixel map, as opaque RGBA. `isPacked` tells whether its opcode packs them. */
export const readPixels = (reader: PictReader, pixmap: Pixmap, isPacked: boolean) => {
  const { bounds, rowBytes, depth, components } = pixmap
  const packing = packingOf(pixmap, isPacked)
  let rowLength = rowBytes
  // The stated length counts four bytes for a pixel even where three are stored: 8 becomes 6.
  if (packing === WITHOUT_PADDING) rowLength = (rowBytes / 4) * 3
  if (packing === RUNS_OF_BYTES && depth === 32) rowLength = (rowBytes / 4) * components
  if (!Number.isInteger(rowLength)) throw new PptError('PICT_PIXMAP', 'Invalid row byte count')

  const pixelAt = pixelReader(pixmap, packing)
  const rgba = new Uint8Array(bounds.width * bounds.height * 4)
  for (let y = 0, out = 0; y < bounds.height; y++) {
    let row: Uint8Array
    if (packing === RAW || packing === WITHOUT_PADDING) {
      row = reader.bytes(rowLength)
    } else {
      // Each packed row begins with its own length, which takes two bytes once the unpacked row
      // exceeds 250.
      const packed = reader.bytes(rowBytes > 250 ? reader.u16() : reader.u8())
      row = unpackBits(packed, rowLength, packing === RUNS_OF_WORDS ? 2 : 1)
    }
    for (let x = 0; x < bounds.width; x++, out += 4) {
      const color = pixelAt(row, x)
      // A Uint8Array keeps the low 8 bits of a number, so these shifts need no mask.
      rgba[out] = color >> 16
      rgba[out + 1] = color >> 8
      rgba[out + 2] = color
      rgba[out + 3] = 255
    }
  }
  return rgba
}
