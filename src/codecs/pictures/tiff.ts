// TIFF 6.0: one page of a bilevel, grey, palette, RGB or CMYK image, in strips or tiles.

import { PptError } from '../binary/errors'
import { inflateZlib } from '../binary/inflate'
import { DEFAULT_RASTER_BYTES, encodeRgbaPng, unpackBits } from './raster'
import { decodeTiffLzw } from './tiff-lzw'

export interface TiffOptions {
  /** Which image of the file, from 0 on. */
  page?: number
  /**
   * Applies separately to the raster, the numbers of a field, the unpacked blocks and the stored
   * blocks. A whole number from 1 on.
   */
  maxDecodedBytes?: number
}

interface DecodedTiff {
  /**
   * Width and height are those of the turned picture: orientations 5 to 8 swap the stored ones.
   */
  width: number
  height: number
  /** Top row first, alpha not multiplied in, the orientation applied. */
  rgba: Uint8Array
  /**
   * All pages of the file, not just the decoded one.
   */
  pageCount: number
  /** "TIFF_CMYK_APPROXIMATION", "TIFF_MULTIPAGE". */
  warnings: string[]
}

const MAX_PAGES = 4096
/**
 * Keeps the raster size exact: 1,000,000 * 1,000,000 * 20 bytes is still far below the largest
 * safe integer.
 */
const MAX_SIDE = 1_000_000
const MAX_FIELD_VALUES = 1_000_000

const BYTE = 1
const SHORT = 3
const LONG = 4
/** Bytes of a value by field type, from type 1 on. */
const TYPE_SIZES = [1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8]

/**
 * Only fields named here are kept. A name added here also makes its field subject to the tests for
 * type, number of values and duplicates.
 */
const TAGS = {
  width: 256,
  height: 257,
  bitsPerSample: 258,
  compression: 259,
  photometric: 262,
  fillOrder: 266,
  stripOffsets: 273,
  orientation: 274,
  samplesPerPixel: 277,
  rowsPerStrip: 278,
  stripByteCounts: 279,
  planarConfiguration: 284,
  predictor: 317,
  colorMap: 320,
  tileWidth: 322,
  tileLength: 323,
  tileOffsets: 324,
  tileByteCounts: 325,
  extraSamples: 338,
  sampleFormat: 339,
}
type Field = keyof typeof TAGS
type Fields = Partial<Record<Field, number[]>>
const fieldsByTag = new Map(Object.entries(TAGS).map(([field, tag]) => [tag, field as Field]))

/**
 * The photometric values that need code of their own. 1, where black is zero, has no name and
 * takes the last branch in `toRgba`.
 */
const WHITE_IS_ZERO = 0
const RGB = 2
const PALETTE = 3
const SEPARATED = 5

/** The file in its own byte order; every read is tested against its length. */
class TiffFile {
  readonly bytes: Uint8Array
  readonly isLittleEndian: boolean
  private readonly view: DataView

  constructor(bytes: Uint8Array) {
    this.bytes = bytes
    if (bytes.length < 8) throw new PptError('TIFF_HEADER', 'Truncated TIFF header')
    const order = String.fromCharCode(bytes[0], bytes[1])
    if (order !== 'II' && order !== 'MM') throw new PptError('TIFF_HEADER', 'TIFF must start with II or MM')
    this.isLittleEndian = order === 'II'
    // The bytes may be part of a larger buffer, so the view needs their offset and length. It must
    // exist before the first `u16`.
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
    if (this.u16(2) !== 42) {
      throw new PptError('TIFF_VERSION', 'BigTIFF and unknown TIFF versions are not supported')
    }
  }

  /**
   * A view on the file, not a copy. Offsets and lengths are added as ordinary numbers, so 32-bit
   * values can't wrap around and slip under the limit.
   */
  range(offset: number, length: number) {
    if (offset + length > this.bytes.length) {
      throw new PptError('TIFF_BOUNDS', 'TIFF field points outside the image', offset)
    }
    return this.bytes.subarray(offset, offset + length)
  }

  u16(offset: number) {
    // Called for its test alone, so that a short file gives a PptError and not a RangeError.
    this.range(offset, 2)
    return this.view.getUint16(offset, this.isLittleEndian)
  }

  u32(offset: number) {
    this.range(offset, 4)
    return this.view.getUint32(offset, this.isLittleEndian)
  }
}

/** Where the directory of each page starts. */
const findPages = (file: TiffFile) => {
  // A set keeps the order of insertion, so a page's index is its place in the chain.
  const pages = new Set<number>()
  // Offset 0 ends the chain. If the header already says 0 there are no pages, and `decodeTiff`
  // reports the page as out of range.
  for (let offset = file.u32(4); offset !== 0; ) {
    if (pages.has(offset)) throw new PptError('TIFF_IFD_CYCLE', 'Cycle in TIFF image directories', offset)
    if (pages.size === MAX_PAGES) throw new PptError('LIMIT_ASSETS', 'Too many TIFF image directories')
    pages.add(offset)
    // A directory is a 2-byte count, 12 bytes per entry and the next offset: with 10 entries at
    // 100, that offset stands at 222.
    offset = file.u32(offset + 2 + file.u16(offset) * 12)
  }
  return [...pages]
}

/** The wanted fields of a page. Every field's values must lie inside the file, whether they are wanted or not. */
const readFields = (file: TiffFile, page: number, maxBytes: number) => {
  const fields: Fields = {}
  const count = file.u16(page)
  for (let entry = page + 2; entry < page + 2 + count * 12; entry += 12) {
    const type = file.u16(entry + 2)
    const size = TYPE_SIZES[type - 1]
    // The length of an unknown type can't be told, so such an entry is passed over before the
    // range test.
    if (!size) continue
    const valueCount = file.u32(entry + 4)
    // Up to 4 bytes stand in the entry itself, such as two 16-bit values; three take 6 bytes, and
    // the entry holds their offset instead.
    const start = valueCount * size <= 4 ? entry + 8 : file.u32(entry + 8)
    file.range(start, valueCount * size)
    const field = fieldsByTag.get(file.u16(entry))
    if (!field) continue
    // Counts 8 bytes for a number in an array, so a budget of 800 bytes allows 100 values. Must
    // come before the array is made.
    if (valueCount > Math.min(MAX_FIELD_VALUES, maxBytes / 8)) {
      throw new PptError('LIMIT_ASSETS', 'TIFF numeric field exceeds the metadata budget')
    }
    if (type !== BYTE && type !== SHORT && type !== LONG) {
      throw new PptError('TIFF_FIELD', 'Unsupported type for a required numeric TIFF field', entry)
    }
    if (fields[field]) throw new PptError('TIFF_FIELD', 'Duplicate required TIFF field', entry)
    // The methods are taken from the file without being bound to it, which is why the next line
    // passes the file with `call`.
    const read = { [BYTE]: (at: number) => file.bytes[at], [SHORT]: file.u16, [LONG]: file.u32 }[type]
    fields[field] = Array.from({ length: valueCount }, (_, index) => read.call(file, start + index * size))
  }
  return fields
}

/** What a page's fields say, tested and with the defaults in place. */
const readLayout = (fields: Fields, maxBytes: number) => {
  // A field with no values counts as missing too.
  const first = (field: Field, missing: number) => fields[field]?.[0] ?? missing
  const [width, height, samples] = [first('width', 0), first('height', 0), first('samplesPerPixel', 1)]
  const layout = {
    width,
    height,
    samples,
    depth: first('bitsPerSample', 1),
    photometric: first('photometric', WHITE_IS_ZERO),
    compression: first('compression', 1),
    isPlanar: first('planarConfiguration', 1) === 2,
    hasPredictor: first('predictor', 1) === 2,
    hasReversedBits: first('fillOrder', 1) === 2,
    orientation: first('orientation', 1),
  }
  // Width and height have no default: where they are missing, the 0 from above ends here.
  if (!width || !height || samples < 1 || samples > 8) {
    throw new PptError('TIFF_LAYOUT', 'TIFF image has no pixels or an unsupported number of samples')
  }
  // Four bytes per pixel for the result and two per sample for the page, whatever the depth. 1000
  // by 1000 pixels of RGB need 10,000,000 bytes.
  if (width > MAX_SIDE || height > MAX_SIDE || width * height * (4 + 2 * samples) > maxBytes) {
    throw new PptError('LIMIT_ASSETS', 'TIFF raster exceeds the configured allocation budget')
  }

  const { depth, photometric, compression, orientation } = layout
  const depths = fields.bitsPerSample ?? [1]
  // One depth may stand for all samples, so both 8 and 8, 8, 8 will do for RGB.
  const hasOneDepth = (depths.length === 1 || depths.length === samples) && depths.every(value => value === depth)
  if (!hasOneDepth || ![1, 2, 4, 8, 16].includes(depth)) {
    throw new PptError('TIFF_BITS', 'Unsupported mixed or non-integer TIFF component depth')
  }
  if (photometric > SEPARATED || photometric === 4) {
    throw new PptError('TIFF_COLORSPACE', `TIFF photometric interpretation ${photometric} is not supported`)
  }
  // This table and `decompressors` are declared further down. That works because they are read
  // only when the function is called.
  if (samples < (baseSamples[photometric] ?? 1) || (photometric === PALETTE && depth > 8)) {
    throw new PptError('TIFF_SAMPLES', 'Invalid TIFF component count or palette depth')
  }
  // The flags above test for 2 alone, so any other value would pass for 1 if it weren't refused
  // here.
  const isKnown = (['planarConfiguration', 'predictor', 'fillOrder'] as const).every(field =>
    [1, 2].includes(first(field, 1)),
  )
  const isUnsigned = (fields.sampleFormat ?? []).every(format => format === 1)
  // The orientation serves as an index later on and has to stay within 1 to 8.
  if (!isKnown || !isUnsigned || orientation < 1 || orientation > 8) {
    throw new PptError('TIFF_LAYOUT', 'Unsupported TIFF planar, predictor, orientation, or sample layout')
  }
  if (!decompressors[compression]) {
    throw new PptError('TIFF_COMPRESSION', `TIFF compression ${compression} is not implemented`)
  }
  return layout
}
type Layout = ReturnType<typeof readLayout>

/** Samples of a pixel before any extra ones, where it is not one. */
const baseSamples: Record<number, number> = { [RGB]: 3, [SEPARATED]: 4 }

const inflate = (data: Uint8Array, expected: number) => {
  const inflated = inflateZlib(data, expected, expected)
  if (!inflated) throw new PptError('TIFF_DEFLATE', 'Invalid Deflate TIFF strip')
  return inflated
}

/**
 * By compression number. Each gets the data of one block and the number of bytes that it must
 * yield.
 */
const decompressors: Record<number, (data: Uint8Array, expected: number) => Uint8Array> = {
  // Hands on the file's own bytes, so later steps must not write into the result.
  1: (data, expected) => {
    if (data.length === expected) return data
    throw new PptError('TIFF_STRIPS', 'Uncompressed TIFF strip has an inconsistent byte count')
  },
  5: decodeTiffLzw,
  8: inflate,
  32773: unpackBits,
  32946: inflate,
}

/**
 * By byte, the same bits from the other end: 0x0f gives 0xf0.
 */
const reversedBits = Uint8Array.from({ length: 256 }, (_, byte) =>
  Number.parseInt(byte.toString(2).padStart(8, '0').split('').reverse().join(''), 2),
)

type Samples = Uint8Array | Uint16Array

/** Turns the bytes of one row into its samples. */
const unpackRow = (bytes: Uint8Array, row: Samples, depth: number, isLittleEndian: boolean) => {
  if (depth === 8) {
    row.set(bytes)
  } else if (depth === 16) {
    // Where in each pair the high and the low byte stand.
    const [high, low] = isLittleEndian ? [1, 0] : [0, 1]
    for (let index = 0; index < row.length; index++) {
      row[index] = (bytes[index * 2 + high] << 8) | bytes[index * 2 + low]
    }
  } else {
    const mask = (1 << depth) - 1
    // `bit` counts from the start of the row. With 4 bits, 0x0f is shifted by 4 for the first
    // sample, giving 0, and by 0 for the second, giving 15. Depths of 1, 2 and 4 divide 8, so no
    // sample crosses a byte.
    for (let index = 0, bit = 0; index < row.length; index++, bit += depth) {
      row[index] = (bytes[bit >> 3] >> (8 - depth - (bit & 7))) & mask
    }
  }
}

/** Undoes the predictor, for which each sample is the difference from the one before it in its channel. */
const addDifferences = (row: Samples, channels: number, depth: number) => {
  const mask = (1 << depth) - 1
  // Goes from left to right, since each sum needs the restored sample before it. The first pixel
  // stays as it is. Sums wrap around: with 8 bits, 250 + 10 gives 4.
  for (let at = channels; at < row.length; at++) row[at] = (row[at] + row[at - channels]) & mask
}

/** The strips or tiles of a page: their size in pixels, and where their data lie. */
const findBlocks = (fields: Fields, { width, height, samples, isPlanar }: Layout) => {
  const isTiled = fields.tileOffsets !== undefined
  const blockWidth = isTiled ? (fields.tileWidth?.[0] ?? 0) : width
  // Without rows per strip the whole picture is one strip, and a number beyond the height counts
  // as the height.
  const blockHeight = isTiled ? (fields.tileLength?.[0] ?? 0) : Math.min(height, fields.rowsPerStrip?.[0] ?? height)
  const offsets = isTiled ? fields.tileOffsets : fields.stripOffsets
  const byteCounts = isTiled ? fields.tileByteCounts : fields.stripByteCounts
  // Also keeps a size of 0 from reaching the divisions below.
  if (!blockWidth || !blockHeight || !offsets || offsets.length !== byteCounts?.length) {
    throw new PptError('TIFF_STRIPS', 'Missing or inconsistent TIFF strips/tiles')
  }
  // Blocks cut by the edge count in full: 130 by 70 pixels in tiles of 64 make 3 across and 2
  // down, 6 per plane.
  const across = Math.ceil(width / blockWidth)
  const perPlane = across * Math.ceil(height / blockHeight)
  if (offsets.length !== perPlane * (isPlanar ? samples : 1)) {
    throw new PptError('TIFF_STRIPS', 'TIFF strip/tile count does not match dimensions')
  }
  return { isTiled, blockWidth, blockHeight, offsets, byteCounts, across, perPlane }
}

/** All samples of the page, pixel by pixel in stored orientation. */
const readSamples = (file: TiffFile, fields: Fields, layout: Layout, maxBytes: number) => {
  const { width, height, samples, depth, isPlanar } = layout
  const blocks = findBlocks(fields, layout)
  const { blockWidth, blockHeight } = blocks
  // In planes, a block holds one sample per pixel, and the planes follow each other in the list of
  // blocks.
  const channels = isPlanar ? 1 : samples
  // Each row starts on a new byte: 10 pixels of 1 bit take 2 bytes.
  const rowBytes = Math.ceil((blockWidth * channels * depth) / 8)
  // Blocks may share their data, and tiles reach beyond the image: without a limit a small file could ask for any work.
  const rows = blocks.isTiled ? blockHeight * blocks.offsets.length : height * (isPlanar ? samples : 1)
  const storedBytes = blocks.byteCounts.reduce((sum, count) => sum + count, 0)
  if (rowBytes * rows > maxBytes || storedBytes > maxBytes) {
    throw new PptError('LIMIT_ASSETS', 'TIFF tile/strip exceeds the raster budget')
  }

  const SampleArray = depth === 16 ? Uint16Array : Uint8Array
  const page: Samples = new SampleArray(width * height * samples)
  // Used again for every row, and filled completely each time.
  const row: Samples = new SampleArray(blockWidth * channels)
  for (const [index, offset] of blocks.offsets.entries()) {
    // With 6 blocks per plane, block 8 is the third one of plane 1. Without planes this is 0.
    const plane = Math.floor(index / blocks.perPlane)
    const position = index % blocks.perPlane
    const left = (position % blocks.across) * blockWidth
    const top = Math.floor(position / blocks.across) * blockHeight
    // Only what lies within the picture is copied. In a picture 130 pixels wide, the third tile of
    // 64 starts at 128 and shows 2 columns.
    const visibleRows = Math.min(blockHeight, height - top)
    const visibleSamples = Math.min(blockWidth, width - left) * channels
    // The last strip holds just the rows that are left, while a tile is stored in full even where
    // it reaches beyond the picture.
    const expected = rowBytes * (blocks.isTiled ? blockHeight : visibleRows)
    const stored = decompressors[layout.compression](file.range(offset, blocks.byteCounts[index]), expected)
    // Must come after decompression and before samples are taken from the bytes. `map` makes a
    // copy, so the file stays as it is.
    const data = layout.hasReversedBits ? stored.map(byte => reversedBits[byte]) : stored

    for (let y = 0; y < visibleRows; y++) {
      unpackRow(data.subarray(y * rowBytes, (y + 1) * rowBytes), row, depth, file.isLittleEndian)
      // Works on whole samples, so it has to follow the unpacking, which has already put 16-bit
      // values in order.
      if (layout.hasPredictor) addDifferences(row, channels, depth)
      const start = ((top + y) * width + left) * samples
      if (!isPlanar) page.set(row.subarray(0, visibleSamples), start)
      else for (let x = 0; x < visibleSamples; x++) page[start + x * samples + plane] = row[x]
    }
  }
  return page
}

/** Where a stored pixel shows, by orientation, in an image whose last column and row are given. */
const orientations: ((x: number, y: number, right: number, bottom: number) => [number, number])[] = [
  (x, y) => [x, y],
  (x, y, right) => [right - x, y],
  (x, y, right, bottom) => [right - x, bottom - y],
  (x, y, _, bottom) => [x, bottom - y],
  (x, y) => [y, x],
  (x, y, _, bottom) => [bottom - y, x],
  (x, y, right, bottom) => [bottom - y, right - x],
  (x, y, right) => [y, right - x],
]

/**
 * Turns samples into 8-bit RGBA and puts each pixel where the orientation wants it.
 */
const toRgba = (page: Samples, fields: Fields, layout: Layout) => {
  const { width, height, samples, depth, photometric, orientation } = layout
  const levels = 2 ** depth
  const colorMap = fields.colorMap ?? []
  // The table holds all reds, then all greens, then all blues: 48 values for 4 bits. A complete
  // one has an entry for every possible sample.
  if (photometric === PALETTE && colorMap.length !== 3 * levels) {
    throw new PptError('TIFF_PALETTE', 'TIFF color table is missing or incomplete')
  }
  // Each sample value on the scale from 0 to 255, with its fraction; rounding waits until the
  // pixel is written. With 4 bits, 7 becomes 119.
  const value = Float64Array.from({ length: levels }, (_, level) => (level / (levels - 1)) * 255)
  // Kind 1 is alpha that the colours are multiplied with, kind 2 alpha that they are not. Other
  // extra samples are passed over, but they count for the position: RGB with kinds 0 and 2 has its
  // alpha in sample 4, from 0 on.
  const alphaIndex = (fields.extraSamples ?? []).findIndex(kind => kind === 1 || kind === 2)
  const alphaSample = (baseSamples[photometric] ?? 1) + alphaIndex
  // An alpha beyond the pixel's samples would be read from the next pixel.
  const hasAlpha = alphaIndex >= 0 && alphaSample < samples
  const isMultiplied = hasAlpha && fields.extraSamples?.[alphaIndex] === 1

  const outputWidth = orientation > 4 ? height : width
  const place = (x: number, y: number) => {
    const [column, line] = orientations[orientation - 1](x, y, width - 1, height - 1)
    return (line * outputWidth + column) * 4
  }
  // One step in a stored row or column moves the output by a fixed distance, so three places
  // describe the whole turn. For 2 by 3 pixels and orientation 6 they give origin 8, stepX 12 and
  // stepY -4, in bytes.
  const [origin, stepX, stepY] = [place(0, 0), place(1, 0) - place(0, 0), place(0, 1) - place(0, 0)]

  const rgba = new Uint8Array(width * height * 4)
  // `at` runs through the samples as stored and is not reset per row; `out` jumps as the
  // orientation asks.
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0, out = origin + y * stepY; x < width; x++, at += samples, out += stepX) {
      let red: number
      let green: number
      let blue: number
      if (photometric === RGB) {
        red = value[page[at]]
        green = value[page[at + 1]]
        blue = value[page[at + 2]]
      } else if (photometric === PALETTE) {
        // Colours in the table have 16 bits, of which the high byte is kept: 0x60ff gives 96.
        red = colorMap[page[at]] >> 8
        green = colorMap[page[at] + levels] >> 8
        blue = colorMap[page[at] + 2 * levels] >> 8
      } else if (photometric === SEPARATED) {
        // Black ink dims what the other three inks leave: without it the light is 1, with full
        // black 0.
        const light = 1 - value[page[at + 3]] / 255
        red = (255 - value[page[at]]) * light
        green = (255 - value[page[at + 1]]) * light
        blue = (255 - value[page[at + 2]]) * light
      } else {
        red = green = blue = photometric === WHITE_IS_ZERO ? 255 - value[page[at]] : value[page[at]]
      }
      const alpha = hasAlpha ? value[page[at + alphaSample]] : 255
      // At alpha 0 the scale is 0 as well, which avoids a division by zero and leaves the pixel
      // black.
      const scale = !isMultiplied ? 1 : alpha && 255 / alpha
      // The array cuts fractions off, so adding 0.5 rounds. The limit is for colours greater than
      // their alpha, which would otherwise wrap around.
      rgba[out] = Math.min(255, red * scale) + 0.5
      rgba[out + 1] = Math.min(255, green * scale) + 0.5
      rgba[out + 2] = Math.min(255, blue * scale) + 0.5
      rgba[out + 3] = alpha + 0.5
    }
  }
  return { width: outputWidth, height: orientation > 4 ? width : height, rgba }
}

/** Decodes one page. Throws a PptError for what is damaged, not supported or larger than the budget. */
export const decodeTiff = (
  bytes: Uint8Array,
  { page = 0, maxDecodedBytes = DEFAULT_RASTER_BYTES }: TiffOptions = {},
): DecodedTiff => {
  if (!Number.isSafeInteger(maxDecodedBytes) || maxDecodedBytes < 1) {
    throw new PptError('INVALID_LIMIT', 'Invalid TIFF byte budget')
  }
  const file = new TiffFile(bytes)
  // Follows the whole chain even for the first page, so a broken link further on refuses the file.
  const pages = findPages(file)
  // A negative or fractional index finds nothing and ends here too.
  if (pages[page] === undefined) throw new PptError('TIFF_PAGE', 'TIFF page is out of range')
  const fields = readFields(file, pages[page], maxDecodedBytes)
  const layout = readLayout(fields, maxDecodedBytes)
  const image = toRgba(readSamples(file, fields, layout, maxDecodedBytes), fields, layout)
  const warnings: string[] = []
  if (layout.photometric === SEPARATED) warnings.push('TIFF_CMYK_APPROXIMATION')
  if (pages.length > 1) warnings.push('TIFF_MULTIPAGE')
  return { ...image, pageCount: pages.length, warnings }
}

/** Decodes one page and writes it as a PNG file of at most `maxOutputBytes`. */
export const tiffToPng = (bytes: Uint8Array, options: TiffOptions & { maxOutputBytes?: number } = {}) => {
  const { rgba, ...image } = decodeTiff(bytes, options)
  const png = encodeRgbaPng(image.width, image.height, rgba, options.maxOutputBytes)
  return { ...image, bytes: png, mimeType: 'image/png' as const }
}
