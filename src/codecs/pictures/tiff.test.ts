/*
 * Builds small TIFF files in memory and checks what the decoder makes of them. `page` describes
 * one picture by tag numbers and `tiff` lays the pages out as bytes, so a test can state just the
 * fields it is about. For LZW there is a packer here whose code widths must keep step with the
 * decoder's. Refusals are compared by error code, and the budget tests sit exactly on the limit
 * and one byte below it.
 */
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { errorCode } from './metafiles/test-metafiles'
import { decodeTiff, type TiffOptions, tiffToPng } from './tiff'
import { decodeTiffLzw } from './tiff-lzw'

type Tags = Record<number, number | number[]>

/** A TIFF file of pages, each with its fields and the data of its strips or tiles. */
const tiff = (pages: [Tags, Uint8Array[]][], isLittleEndian = true) => {
  // Zero-filled and larger than any file built here; the result is a view that stops at `end`. The
  // offset 590,000 in a test below is thus inside the buffer but outside the file.
  const data = new DataView(new ArrayBuffer(600_000))
  let end = 8
  const u16 = (at: number, value: number) => data.setUint16(at, value, isLittleEndian)
  const u32 = (at: number, value: number) => data.setUint32(at, value, isLittleEndian)
  u16(0, isLittleEndian ? 0x4949 : 0x4d4d)
  u16(2, 42)
  // Where the offset of the next directory goes: byte 4 of the header first, then the last four
  // bytes of the directory before. The last link stays zero, which ends the chain.
  let link = 4
  for (const [tags, blocks] of pages) {
    const offsets = blocks.map(block => {
      new Uint8Array(data.buffer).set(block, end)
      end += block.length
      return end - block.length
    })
    const isTiled = 322 in tags
    // The given tags come last, so a test can replace the offsets. Number-like keys are listed in
    // ascending order whatever the order here, so the entries come out sorted by tag.
    const fields = { [isTiled ? 324 : 273]: offsets, [isTiled ? 325 : 279]: blocks.map(block => block.length), ...tags }
    u32(link, end)
    const entries = Object.entries(fields)
    u16(end, entries.length)
    let entry = end + 2
    end = entry + entries.length * 12 + 4
    for (const [tag, value] of entries) {
      const values = [value].flat()
      u16(entry, Number(tag))
      // Every field is written as 32-bit numbers, even those that are usually 16 bits wide. One
      // value therefore fits into the entry itself, and more go behind the directory.
      u16(entry + 2, 4)
      u32(entry + 4, values.length)
      let at = entry + 8
      if (values.length > 1) {
        u32(at, end)
        at = end
        end += values.length * 4
      }
      for (const [index, item] of values.entries()) u32(at + index * 4, item)
      entry += 12
    }
    link = entry
  }
  return new Uint8Array(data.buffer, 0, end)
}

/**
 * The tags are spread after width and height, so a test can replace those as well.
 */
const page = (
  width: number,
  height: number,
  tags: Tags,
  ...blocks: (number[] | Uint8Array)[]
): [Tags, Uint8Array[]] => [{ 256: width, 257: height, ...tags }, blocks.map(block => Uint8Array.from(block))]

const rgb = { 258: [8, 8, 8], 262: 2, 277: 3 }
const grey = { 258: 8, 262: 1 }

// Each picture is 2 pixels wide and 1 high. For the differences, 0xf1 holds 15 and 1: the second
// sample becomes (15 + 1) & 15 = 0, black. For alpha in the colours, 64 at alpha 128 becomes 64 *
// 255 / 128 = 127.5, rounded to 128.
test.each<[string, Tags, number[][], number[]]>([
  ['white-is-zero by default', {}, [[0x80]], [0, 0, 0, 255, 255, 255, 255, 255]],
  ['grey of 4 bits', { 258: 4, 262: 1 }, [[0x0f]], [0, 0, 0, 255, 255, 255, 255, 255]],
  ['bits in reverse order', { 258: 4, 262: 1, 266: 2 }, [[0x0f]], [255, 255, 255, 255, 0, 0, 0, 255]],
  ['differences of 4 bits', { 258: 4, 262: 1, 317: 2 }, [[0xf1]], [255, 255, 255, 255, 0, 0, 0, 255]],
  ['colours', rgb, [[1, 2, 3, 4, 5, 6]], [1, 2, 3, 255, 4, 5, 6, 255]],
  [
    'colours in planes',
    { ...rgb, 284: 2 },
    [
      [1, 4],
      [2, 5],
      [3, 6],
    ],
    [1, 2, 3, 255, 4, 5, 6, 255],
  ],
  [
    'a palette',
    { 258: 1, 262: 3, 320: [0x1000, 0x2000, 0x3000, 0x4000, 0x5000, 0x60ff] },
    [[0x40]],
    [16, 48, 80, 255, 32, 64, 96, 255],
  ],
  ['ink', { 258: 8, 262: 5, 277: 4 }, [[255, 0, 0, 0, 0, 0, 0, 255]], [0, 255, 255, 255, 0, 0, 0, 255]],
  ['alpha', { 258: 8, 262: 1, 277: 2, 338: 2 }, [[64, 128, 64, 0]], [64, 64, 64, 128, 64, 64, 64, 0]],
  ['alpha in the colours', { 258: 8, 262: 1, 277: 2, 338: 1 }, [[64, 128, 64, 0]], [128, 128, 128, 128, 0, 0, 0, 0]],
])('decodes %s', (_, tags, blocks, expected) => {
  expect([...decodeTiff(tiff([page(2, 1, tags, ...blocks)])).rgba]).toEqual(expected)
})

test('reads 16-bit samples in the order of the file', () => {
  // Both files hold the sample 0x8000, which is 127.502 of 255 and rounds to 128. With its bytes
  // swapped it would be 0x0080 and round to 0.
  const tags = { 258: 16, 262: 1 }
  expect(decodeTiff(tiff([page(1, 1, tags, [0x00, 0x80])])).rgba[0]).toBe(128)
  expect(decodeTiff(tiff([page(1, 1, tags, [0x80, 0x00])], false)).rgba[0]).toBe(128)
})

/** The codes that a TIFF writer makes of the bytes, the longest known strings first. */
const packLzw = (bytes: Uint8Array) => {
  const packed: number[] = []
  let pending = 0
  let bits = 0
  let width = 9
  // Up to 7 bits wait in `pending` until the next code fills their byte, the most significant bit
  // first.
  const write = (code: number) => {
    pending = (pending << width) | code
    bits += width
    for (; bits >= 8; bits -= 8) packed.push((pending >> (bits - 8)) & 255)
    pending &= 255
  }
  let table = new Map<string, number>()
  const codeOf = (text: string) => (text.length === 1 ? text.charCodeAt(0) : table.get(text))
  let current = ''
  write(256)
  for (const byte of bytes) {
    const longer = current + String.fromCharCode(byte)
    if (codeOf(longer) !== undefined) {
      current = longer
      continue
    }
    write(codeOf(current) ?? 0)
    table.set(longer, 258 + table.size)
    // The table here is one string ahead of the decoder's. When this one reaches 512, the decoder
    // stands at 511 after the same code, which is where it widens to 10 bits.
    if (258 + table.size === 2 ** width) width++
    // The clear code comes before the codes could need 13 bits: the last string gets 4093.
    if (table.size === 4094 - 258) {
      write(256)
      table = new Map()
      width = 9
    }
    current = String.fromCharCode(byte)
  }
  write(codeOf(current) ?? 0)
  // No string was added for the last code, but the decoder adds one on reading it. The 1 makes up
  // for that, or the end marker could be written too narrow.
  if (258 + table.size + 1 === 2 ** width) width++
  write(257)
  // Pushes the last bits of the end marker out. The decoder stops at the marker and doesn't read
  // this code.
  write(0)
  return Uint8Array.from(packed)
}

test('decodes every compression to the same picture, in strips and tiles', () => {
  // Neither side is a multiple of 64, so the last strip has 6 rows and the tiles at the right and
  // bottom reach beyond the picture.
  const [width, height] = [130, 70]
  const pixels = Uint8Array.from({ length: width * height }, (_, index) => (index * index) >> 7)
  const expected = [...pixels].flatMap(value => [value, value, value, 255])
  const packBits = (bytes: Uint8Array) => {
    const runs: number[] = []
    // Only literal runs: a byte with the length less one, then up to 128 bytes as they are.
    for (let at = 0; at < bytes.length; at += 128) {
      const run = bytes.subarray(at, at + 128)
      runs.push(run.length - 1, ...run)
    }
    return Uint8Array.from(runs)
  }
  const packers: [number, (bytes: Uint8Array) => Uint8Array][] = [
    [1, bytes => bytes],
    [5, packLzw],
    [8, bytes => deflateSync(bytes)],
    [32773, packBits],
  ]
  const strips = [pixels.subarray(0, width * 64), pixels.subarray(width * 64)]
  const tiles = [0, 1, 2, 3, 4, 5].map(tile => {
    const [left, top] = [(tile % 3) * 64, Math.floor(tile / 3) * 64]
    return Uint8Array.from({ length: 64 * 64 }, (_, index) => {
      const [x, y] = [left + (index % 64), top + (index >> 6)]
      // Tiles are stored whole. The 7 fills what lies outside and must not show in the result.
      return x < width && y < height ? pixels[y * width + x] : 7
    })
  })
  for (const [compression, pack] of packers) {
    const tags = { ...grey, 259: compression }
    const inStrips = tiff([page(width, height, { ...tags, 278: 64 }, ...strips.map(pack))])
    const inTiles = tiff([page(width, height, { ...tags, 322: 64, 323: 64 }, ...tiles.map(pack))])
    expect(Buffer.compare(decodeTiff(inStrips).rgba, Uint8Array.from(expected))).toBe(0)
    expect(Buffer.compare(decodeTiff(inTiles).rgba, Uint8Array.from(expected))).toBe(0)
  }
})

test('decodes long LZW strings, and refuses damaged ones', () => {
  // The run of equal bytes makes codes that refer to the very string the decoder is about to add:
  // after 5 comes 258, which means 5 5.
  const bytes = Uint8Array.from({ length: 60_000 }, (_, index) => (index < 30_000 ? 5 : (index * index) >> 9))
  const packed = packLzw(bytes)
  expect(Buffer.compare(decodeTiffLzw(packed, bytes.length), bytes)).toBe(0)
  // In turn: the end is cut off, the clear code isn't first, there are too few bits for one code,
  // and code 511 follows the clear code while the table is empty.
  for (const damaged of [
    packed.subarray(0, -9),
    packed.subarray(1),
    new Uint8Array(1),
    Uint8Array.of(0x80, 0x7f, 0xff),
  ]) {
    expect(errorCode(() => decodeTiffLzw(damaged, bytes.length))).toBe('TIFF_LZW')
  }
  expect(errorCode(() => decodeTiffLzw(packed, bytes.length - 1))).toBe('TIFF_LZW')
  expect(errorCode(() => decodeTiffLzw(packed, bytes.length + 1))).toBe('TIFF_LZW')
})

test('turns the picture as its orientation says', () => {
  const stored = [1, 2, 3, 4, 5, 6]
  // Stored are the rows 12, 34 and 56. Orientation 6 turns them clockwise into 531 and 642. The
  // filter keeps the red of every pixel, which for grey is the sample itself.
  const turned = [1, 2, 3, 4, 5, 6, 7, 8].map(orientation => {
    const { width, height, rgba } = decodeTiff(tiff([page(2, 3, { ...grey, 274: orientation }, stored)]))
    return `${width}x${height} ${[...rgba].filter((_, index) => index % 4 === 0).join('')}`
  })
  expect(turned).toEqual([
    '2x3 123456',
    '2x3 214365',
    '2x3 654321',
    '2x3 563412',
    '3x2 135246',
    '3x2 531642',
    '3x2 642531',
    '3x2 246135',
  ])
})

test('decodes the page asked for', () => {
  const file = tiff([page(1, 1, grey, [7]), page(2, 1, grey, [8, 9])])
  expect(decodeTiff(file, { page: 1 })).toMatchObject({ width: 2, pageCount: 2, warnings: ['TIFF_MULTIPAGE'] })
  const { bytes, ...png } = tiffToPng(file)
  // Also shows that the raw pixels are not passed on with the PNG.
  expect(png).toEqual({ width: 1, height: 1, pageCount: 2, warnings: ['TIFF_MULTIPAGE'], mimeType: 'image/png' })
  expect(bytes).toHaveLength(73)
  expect(errorCode(() => decodeTiff(file, { page: 2 }))).toBe('TIFF_PAGE')
})

// The page is valid until a row's tags replace something. With a budget of 5 bytes a field may
// have 5 / 8 values, so the first field read is already too much.
test.each<[string, Tags, TiffOptions, string]>([
  ['no width', { 256: 0 }, {}, 'TIFF_LAYOUT'],
  ['too many samples', { 277: 9 }, {}, 'TIFF_LAYOUT'],
  ['a picture beyond the budget', { 256: 1_000_000, 257: 1_000_000 }, {}, 'LIMIT_ASSETS'],
  ['a picture beyond a smaller budget', {}, { maxDecodedBytes: 5 }, 'LIMIT_ASSETS'],
  ['a budget that is none', {}, { maxDecodedBytes: 0 }, 'INVALID_LIMIT'],
  ['mixed depths', { 277: 2, 258: [8, 4] }, {}, 'TIFF_BITS'],
  ['other colour spaces', { 262: 6 }, {}, 'TIFF_COLORSPACE'],
  ['missing samples', { 262: 2 }, {}, 'TIFF_SAMPLES'],
  ['signed samples', { 339: 2 }, {}, 'TIFF_LAYOUT'],
  ['fax compression', { 259: 4 }, {}, 'TIFF_COMPRESSION'],
  ['damaged data', { 259: 8 }, {}, 'TIFF_DEFLATE'],
  ['a strip of the wrong size', { 257: 2 }, {}, 'TIFF_STRIPS'],
  ['missing strips', { 278: 1, 257: 2 }, {}, 'TIFF_STRIPS'],
  ['data past the end', { 273: 590_000 }, {}, 'TIFF_BOUNDS'],
  ['a short palette', { 262: 3, 320: [1, 2, 3] }, {}, 'TIFF_PALETTE'],
])('refuses %s', (_, tags, options, code) => {
  const file = tiff([page(1, 1, { ...grey, ...tags }, [7])])
  expect(errorCode(() => decodeTiff(file, options))).toBe(code)
})

test('limits the work that blocks with shared data ask for', () => {
  // 128 is a PackBits byte that yields nothing. Each strip is 1002 bytes long for a single pixel,
  // 501,000 in all, though the picture has only 500 pixels.
  const skipped = new Array(1000).fill(128)
  const strips = tiff([page(1, 500, { ...grey, 259: 32773, 278: 1 }, ...new Array(500).fill([...skipped, 0, 7]))])
  expect(decodeTiff(strips, { maxDecodedBytes: 501_000 }).rgba[0]).toBe(7)
  expect(errorCode(() => decodeTiff(strips, { maxDecodedBytes: 500_999 }))).toBe('LIMIT_ASSETS')
  // One pixel in two planes, each in a tile 300 rows high: 600 bytes to unpack.
  const tall = { ...grey, 277: 2, 258: [8, 8], 284: 2, 322: 1, 323: 300 }
  const tiles = tiff([page(1, 1, tall, new Array(300).fill(7), new Array(300).fill(7))])
  expect(decodeTiff(tiles, { maxDecodedBytes: 600 }).rgba[0]).toBe(7)
  expect(errorCode(() => decodeTiff(tiles, { maxDecodedBytes: 599 }))).toBe('LIMIT_ASSETS')
})

test('survives every cut and random changes', () => {
  const file = tiff([page(3, 2, { ...rgb, 259: 5 }, packLzw(new Uint8Array(18).fill(9)))])
  // A changed file may still decode, and then 'TIFF' lets it pass. Otherwise the code must be one
  // of the decoder's own or the budget's.
  const convert = (bytes: Uint8Array) =>
    expect(errorCode(() => decodeTiff(bytes)) ?? 'TIFF').toMatch(/^(TIFF|LIMIT_ASSETS)/)
  // The cut views share the whole file's buffer, so a read that ignores the view's length would
  // find the old bytes there.
  for (let length = 0; length < file.length; length++) convert(file.subarray(0, length))
  for (let at = 0; at < file.length; at++) {
    for (const value of [0, 1, 2, 127, 255]) convert(Uint8Array.from(file).fill(value, at, at + 1))
  }
})
