/*
 * Builds small QuickDraw pictures byte by byte, converts them with pictToSvg and compares the SVG,
 * its warnings or the code of the error. `pict` frames a list of operations as a version 2
 * picture, `convert` runs it, and `drawn` cuts the result down to the unclipped elements at the
 * origin. Bitmaps are checked through the PNG inside the SVG, which `pixelsOf` unpacks again.
 */
import { inflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { errorCode } from '../metafiles/test-metafiles'
import { type PictOptions, pictToSvg } from './pict'

/**
 * Big-endian 16-bit words; negative numbers come out as two's complement, so -2 gives 255, 254.
 */
const words = (...values: number[]) => values.flatMap(value => [(value >> 8) & 255, value & 255])
const frame = words(0, 0, 100, 200)

/** A version 2 picture of operations, each an opcode and the bytes after it. */
const pict = (operations: number[][], end = words(0xff)) => {
  // An unused size word, the frame, then the version: opcode 0x0011 with 0x02ff.
  const bytes = [0, 0, ...frame, 0, 0x11, 2, 0xff]
  // Operands of odd length get a zero byte, since version 2 reads its next opcode at an even
  // distance.
  for (const [opcode, ...data] of operations) bytes.push(...words(opcode), ...data, ...(data.length % 2 ? [0] : []))
  return Uint8Array.from([...bytes, ...end])
}

const convert = (operations: number[][], options?: PictOptions) => pictToSvg(pict(operations), options)
const svgOf = (bytes: Uint8Array) => new TextDecoder().decode(bytes)

/** What is drawn, without the groups around each element. */
const drawn = (operations: number[][]) =>
  [...svgOf(convert(operations).bytes).matchAll(/<g transform="translate\(0 0\)">(.*?)<\/g>/g)].map(match => match[1])

/**
 * Top, left, bottom, right: x 20, y 10, 80 wide and 40 high.
 */
const box = words(10, 20, 50, 100)
const black = 'stroke="#000000" stroke-width="1"'
const filled = 'fill="#000000" stroke="none" stroke-width="1"'

test('reads both versions, with and without the preamble of a file', () => {
  const picture = pict([[0x30, ...box]])
  const converted = pictToSvg(picture)
  expect(converted).toMatchObject({ width: 200, height: 100, mimeType: 'image/svg+xml', warnings: [] })
  expect(svgOf(converted.bytes)).toBe(
    '<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="200" height="100"' +
      ' viewBox="0 0 200 100"><defs></defs><g transform="translate(0 0)">' +
      `<rect x="20" y="10" width="80" height="40" fill="none" ${black}/></g></svg>`,
  )
  const file = Uint8Array.from([...new Uint8Array(512), ...picture])
  expect(pictToSvg(file)).toEqual(converted)
  // One byte less in front puts the version neither where a bare picture nor where a file has it.
  expect(errorCode(() => pictToSvg(file.subarray(1)))).toBe('PICT_HEADER')
  // Version 1 has opcodes of one byte and no padding: the end opcode lands at the odd offset 23.
  const old = Uint8Array.from([0, 0, ...frame, 0x11, 1, 0x04, 0, 0x30, ...box, 0xff])
  expect(pictToSvg(old)).toEqual(converted)
})

test('shows the whole area of a fine picture', () => {
  // The area runs from -80 to 720 and from 0 to 1600, so the view box is 1600 by 800 while the
  // size stays that of the frame.
  const header = [0x0c00, ...words(-2, 0, 576, 0, 576, 0), ...words(-80, 0, 720, 1600), ...words(0, 0)]
  expect(svgOf(convert([header]).bytes)).toContain('width="200" height="100" viewBox="0 -80 1600 800"')
})

test('draws lines and shapes', () => {
  // Twelve operations give nine elements: setting the oval size draws nothing, nor does an arc of
  // 0 degrees, nor a repeated rectangle (0x38) when none came before. 0x68 and 0x69 reuse the box
  // of 0x61 but bring their own angles, and 400 degrees close to a full ellipse. The short line
  // goes from 4,3 by 5 and -1 to 9,2.
  expect(
    drawn([
      [0x20, ...words(1, 2, 3, 4)],
      [0x23, 5, -1],
      [0x0b, ...words(6, 8)],
      [0x41, ...box],
      [0x51, ...box],
      [0x61, ...box, ...words(0, 90)],
      [0x68, ...words(0, -270)],
      [0x68, ...words(0, 0)],
      [0x69, ...words(0, 400)],
      [0x71, ...words(18), ...box, ...words(1, 2, 3, 4)],
      [0x78],
      [0x38],
    ]),
  ).toEqual([
    `<path d="M2 1 L4 3" stroke-linecap="square" fill="none" ${black}/>`,
    `<path d="M4 3 L9 2" stroke-linecap="square" fill="none" ${black}/>`,
    `<rect x="20" y="10" width="80" height="40" rx="4" ry="3" ${filled}/>`,
    `<ellipse cx="60" cy="30" rx="40" ry="20" ${filled}/>`,
    `<path d="M60 30 L60 10 A40 20 0 0 1 100 30 Z" ${filled}/>`,
    `<path d="M60 10 A40 20 0 1 0 100 30" fill="none" ${black}/>`,
    `<ellipse cx="60" cy="30" rx="40" ry="20" ${filled}/>`,
    `<polygon points="2,1 4,3" ${filled}/>`,
    `<polygon points="2,1 4,3" fill="none" ${black}/>`,
  ])
})

test('paints with colours and patterns', () => {
  // Erasing takes the background, 0x8080 having become 0x80. A fill pattern of nothing but set
  // bits is the plain foreground, while 0x81 in its first row needs a real pattern with pixels at
  // x 0 and 7. Inverting falls back to the foreground and says so.
  const converted = convert([
    [0x0e, ...words(0, 205)],
    [0x1b, ...words(0, 0xffff, 0x8080)],
    [0x32, ...box],
    [0x0a, ...new Array(8).fill(255)],
    [0x3c],
    [0x0a, 0x81, 0, 0, 0, 0, 0, 0, 0],
    [0x3c],
    [0x3b],
  ])
  const svg = svgOf(converted.bytes)
  expect([...svg.matchAll(/ fill="([^"]*)" stroke="none"/g)].map(match => match[1])).toEqual([
    '#00ff80',
    '#ff0000',
    'url(#pict-pattern-0)',
    '#ff0000',
  ])
  expect(svg).toContain('<g fill="#ff0000"><rect x="0" y="0" width="1" height="1"/><rect x="7" y="0" width="1"')
  expect(converted.warnings).toEqual(['PICT_INVERT_APPROXIMATION'])
})

/** A square with its lower right quarter missing. */
const region = [
  ...words(36),
  ...words(0, 0, 20, 20),
  ...words(0, 0, 20, 0x7fff, 10, 10, 20, 0x7fff, 20, 0, 10, 0x7fff, 0x7fff),
]

test('clips by regions and draws them', () => {
  const svg = svgOf(
    convert([[0x01, ...region], [0x81, ...region], [0x01, ...words(10), ...box], [0x31, ...box], [0x39]]).bytes,
  )
  // Row 0 turns the inside on at 0 and off at 20. Row 10 names 10 and 20, which leaves the edges 0
  // and 10, and row 20 removes both.
  const rows = '<rect x="0" y="0" width="20" height="10"/><rect x="0" y="10" width="10" height="10"/>'
  expect(svg).toContain(`<clipPath id="pict-clip-0">${rows}</clipPath><clipPath id="pict-clip-1"><rect x="20" y="10"`)
  expect(svg).toContain(`<g clip-path="url(#pict-clip-0)" transform="translate(0 0)"><g ${filled}>${rows}</g></g>`)
  const rectangle = `<rect x="20" y="10" width="80" height="40" ${filled}/>`
  // Neighbours with the same clip share one group.
  expect(svg).toContain(
    `<g clip-path="url(#pict-clip-1)" transform="translate(0 0)">${rectangle}${rectangle}</g></svg>`,
  )
})

test('places text by the distance from where the run before it starts', () => {
  const text = (value: string) => [value.length, ...Buffer.from(value, 'latin1')]
  // Face 5 is bold and underlined. The offsets add up from run to run: 5,30 moves by 1,2 to 6,32,
  // then by 3 to 9,32. Bytes are read as Mac Roman, so 0xe4, written here as a Latin-1 letter,
  // turns into a per mille sign and 0x8a into an a with two dots.
  const svg = drawn([
    [0x2c, ...words(8), 0, 9, ...text('Fontä')],
    [0x0d, ...words(10)],
    [0x04, 5],
    [0x28, ...words(30, 5), ...text('A\x8a')],
    [0x2b, 1, 2, ...text('<')],
    [0x03, ...words(22)],
    [0x29, 3, ...text('b')],
  ])
  expect(svg).toEqual([
    '<text x="5" y="30" fill="#000000" font-family="Font‰" font-size="10" font-weight="bold" text-decoration="underline">Aä</text>',
    '<text x="6" y="32" fill="#000000" font-family="Font‰" font-size="10" font-weight="bold" text-decoration="underline">&lt;</text>',
    '<text x="9" y="32" fill="#000000" font-family="Courier" font-size="10" font-weight="bold" text-decoration="underline">b</text>',
  ])
})

const pixelsOf = (svg: string) => {
  const png = Buffer.from(svg.match(/base64,(.*?)"/)?.[1] ?? '', 'base64')
  const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)]
  // The pixel data starts after the signature (8 bytes), the header chunk (25) and the length and
  // type of the next chunk (8). Each line has a filter byte in front, and of the four bytes for a
  // pixel the last, alpha, is cut off.
  const lines = inflateSync(png.subarray(41))
  return Array.from({ length: width * height }, (_, index) =>
    lines.toString('hex', Math.floor(index / width) * (width * 4 + 1) + 1 + (index % width) * 4).slice(0, 6),
  )
}

const bounds = words(0, 0, 1, 2)
/**
 * The source rectangle, a destination 20 wide and 10 high, and transfer mode 0, a plain copy.
 */
const places = [...bounds, ...words(0, 0, 10, 20), ...words(0)]
/** The fields of a pixel map from its version on. */
const layout = (packing: number, depth: number, components: number, size: number) =>
  [0, packing, 0, 0, 0, 0, 0, 0, depth < 16 ? 0 : 16, depth, components, size, 0, 0, 0, 0, 0, 0].flatMap(value =>
    words(value),
  )
/**
 * The flags are 0, so the entries go by their values: 0 is red, 1 is blue.
 */
const palette = [...words(0, 0, 0, 1), ...words(0, 0xffff, 0, 0), ...words(1, 0, 0, 0xffff)]

// Each row holds two pixels. In the packed cases the first number is the packed length and the
// second a run header: 5 announces six bytes as they are, 253 repeats the next word four times.
// Planes store both reds, then both greens, then both blues, so 1 to 6 become 010305 and 020406.
test.each<[string, number[], string[]]>([
  ['a plain bitmap', [0x90, ...words(2), ...bounds, ...places, 0x40, 0], ['ffffff', '000000']],
  [
    'indexed pixels',
    [0x98, ...words(0x8002), ...bounds, ...layout(0, 8, 1, 8), ...palette, ...places, 1, 0],
    ['0000ff', 'ff0000'],
  ],
  [
    'packed planes',
    [0x9a, 0, 0, 0, 0, ...words(0x8008), ...bounds, ...layout(4, 32, 3, 8), ...places, 7, 5, 1, 2, 3, 4, 5, 6],
    ['010305', '020406'],
  ],
  [
    'packed planes with alpha',
    [0x9a, 0, 0, 0, 0, ...words(0x8008), ...bounds, ...layout(4, 32, 4, 8), ...places, 9, 7, 9, 9, 1, 2, 3, 4, 5, 6],
    ['010305', '020406'],
  ],
  [
    'packed words',
    [0x9a, 0, 0, 0, 0, ...words(0x8008), ...bounds, ...layout(3, 16, 3, 5), ...places, 3, 253, ...words(0x7c1f)],
    ['ff00ff', 'ff00ff'],
  ],
  [
    'pixels without padding',
    [0x9a, 0, 0, 0, 0, ...words(0x8008), ...bounds, ...layout(2, 32, 3, 8), ...places, 1, 2, 3, 4, 5, 6],
    ['010203', '040506'],
  ],
])('decodes %s', (_, operation, pixels) => {
  const [bitmap] = drawn([operation])
  expect(bitmap).toContain(
    '<svg x="0" y="0" width="20" height="10" viewBox="0 0 2 1" preserveAspectRatio="none"><image x="0"',
  )
  expect(pixelsOf(bitmap)).toEqual(pixels)
})

const bitmapOf = (rowWord: number, size: number[]) => [0x90, ...words(rowWord), ...size, ...places, 0, 0]

// Some cases sit right at a limit: two bitmaps of 8 decoded bytes each exceed 15, and three
// operations exceed 3 because the end opcode counts as well. The huge bitmap has rows long enough
// for its width, so that it gets as far as the budget check.
test.each<[string, number[][], string, PictOptions?]>([
  ['an opcode of unknown length', [[0x11]], 'PICT_OPCODE'],
  ['an operation past the end', [[0x24, ...words(99)]], 'PICT_TRUNCATED'],
  ['a region of odd size', [[0x80, ...words(11), ...box, 0]], 'PICT_REGION'],
  ['a region without end', [[0x80, ...region.slice(0, -2), 0, 0]], 'PICT_REGION'],
  ['a polygon of odd size', [[0x70, ...words(12), ...box, 0, 0]], 'PICT_POLYGON'],
  ['a font name past its record', [[0x2c, ...words(4), 0, 0, 9, 65]], 'PICT_FONT'],
  ['an unknown pixel pattern', [[0x12, ...words(3), ...box]], 'PICT_PATTERN'],
  ['a bitmap without area', [bitmapOf(2, words(0, 0, 0, 2))], 'PICT_PIXMAP'],
  ['a bitmap without rows', [bitmapOf(0, bounds)], 'PICT_PIXMAP'],
  ['a huge bitmap', [bitmapOf(0x3fff, words(-32768, 0, 32767, 32767))], 'LIMIT_ASSETS'],
  ['too many pixels in all', [bitmapOf(2, bounds), bitmapOf(2, bounds)], 'LIMIT_ASSETS', { maxDecodedBytes: 15 }],
  [
    'a missing colour',
    [[0x98, ...words(0x8002), ...bounds, ...layout(0, 8, 1, 8), ...palette, ...places, 1, 2]],
    'PICT_PALETTE',
  ],
  ['too many operations', [[0], [0], [0]], 'LIMIT_RECORDS', { maxRecords: 3 }],
  ['too much output', [[0x30, ...box]], 'LIMIT_ASSETS', { maxOutputBytes: 200 }],
  ['a limit that is none', [], 'INVALID_LIMIT', { maxRecords: 0 }],
])('refuses %s', (_, operations, code, options) => {
  expect(errorCode(() => convert(operations, options))).toBe(code)
})

test('needs its end, and ignores what follows', () => {
  expect(errorCode(() => pictToSvg(pict([[0x30, ...box]], [])))).toBe('PICT_END')
  // 0x11 would throw as an operation, so it can't have been run after the end.
  expect(pictToSvg(pict([[0x30, ...box]], words(0xff, 0x11)))).toEqual(convert([[0x30, ...box]]))
})

test('passes over what it does not draw, and names it', () => {
  // Each operation has its length given another way: fixed, by a word after two bytes, none at
  // all, by a word, by the opcode (0x0300 means 3 times 2 bytes), and by a 32-bit number. A wrong
  // skip would misread the operations after it.
  const operations = [
    [0xa0, 0, 0],
    [0xa1, 0, 0, 0, 1, 9],
    [0xb0],
    [0x2d, 0, 0],
    [0x0300, 1, 2, 3, 4, 5, 6],
    [0x8200, 0, 0, 0, 2, 7, 7],
  ]
  const converted = convert([...operations, [0x0c, ...words(3, 4)], [0x08, ...words(1)], [0x30, ...box]])
  expect(converted.unsupportedOpcodes).toEqual([0x2d, 0x8200])
  expect(converted.warnings).toEqual(['PICT_ORIGIN_APPROXIMATION', 'PICT_TRANSFER_MODE_APPROXIMATION'])
  expect(svgOf(converted.bytes)).toContain('translate(3 4)')
})
