/*
 * Builds small metafiles record by record, converts them to SVG and compares the markup, the
 * reported record types or the error code. The helpers lay out the fields of one record each, and
 * convert wraps a list of them into a file and passes it to convertMetafileToSvg. Records act on
 * the state that earlier ones left, so their order within a list is part of each case. Damaged
 * input is run twice, strictly for its error code and tolerantly for what is still drawn.
 */
import { expect, test } from 'vitest'
import { drawing, emf, emfEnd, emfRecord, errorCode, float } from './test-metafiles'
import { convertMetafileToSvg, type VectorOptions } from './vector'

const convert = (records: Uint8Array[], file?: Parameters<typeof emf>[1], options?: VectorOptions) =>
  convertMetafileToSvg('image/emf', emf(records, file), options)

const shorts = (...values: number[]) => new Uint8Array(Int16Array.from(values).buffer)
/**
 * Fills bytes 8 to 23 of the records that carry bounds. The interpreter doesn't read them, so
 * zeros will do.
 */
const bounds = [0, 0, 0, 0]
/**
 * The shape that most cases draw: 30 wide and 20 high, with its corner at 10,10.
 */
const rectangle = emfRecord(43, 10, 10, 40, 30)
const moveTo = (x: number, y: number) => emfRecord(27, x, y)
const lineTo = (x: number, y: number) => emfRecord(54, x, y)
const beginPath = emfRecord(59)
const endPath = emfRecord(60)
const closeFigure = emfRecord(61)
const fillPath = emfRecord(62, ...bounds)
/**
 * The space before the d keeps id attributes out of the matches.
 */
const pathData = (records: Uint8Array[]) =>
  [...drawing(convert(records)).matchAll(/ d="(.*?)"/g)].map(match => match[1])

test('keeps an area made of lines and curves whole, and separate lines apart', () => {
  // Two control points and an end point. The curve starts at the current position, 20,10, which
  // the line before it left.
  const curveTo = emfRecord(88, ...bounds, 3, shorts(30, 10, 40, 20, 40, 30))
  const area = [
    moveTo(10, 10),
    lineTo(20, 10),
    curveTo,
    emfRecord(89, ...bounds, 2, shorts(40, 40, 10, 40)),
    closeFigure,
  ]
  expect(pathData([beginPath, ...area, endPath, fillPath])).toEqual([
    'M 10,10 L 20,10 C 30,10 40,20 40,30 L 40,40 L 10,40 Z',
  ])
  // Closing a figure leaves the current position at 30,30 and not at its start, 20,20, so the line
  // to 5,5 opens a new part of the path there.
  const lines = [moveTo(0, 0), lineTo(9, 0), moveTo(20, 20), lineTo(30, 30), closeFigure, lineTo(5, 5)]
  expect(pathData([beginPath, ...lines, endPath, fillPath])).toEqual(['M 0,0 L 9,0 M 20,20 L 30,30 Z M 30,30 L 5,5'])
})

test('shows an inner polygon as a hole', () => {
  const squares = shorts(0, 0, 9, 0, 9, 9, 0, 9, 3, 3, 6, 3, 6, 6, 3, 6)
  // Two polygons, eight points in all, then four points for each. Both end up in one path, where
  // the even-odd rule leaves the inner square empty.
  const compound = emfRecord(91, ...bounds, 2, 8, 4, 4, squares)
  expect(drawing(convert([compound]))).toMatch(
    /^<path d="M0,0L9,0L9,9L0,9Z M3,3L6,3L6,6L3,6Z" .* fill-rule="evenodd"\/>$/,
  )
  // The sizes add up to 7 while the record declares 8 points, which strict reading refuses.
  const wrong = emfRecord(91, ...bounds, 2, 8, 4, 3, squares)
  expect(errorCode(() => convert([wrong]))).toBe('METAFILE_POINTS')
})

test('clips by a path, and reports modes that it does not know', () => {
  const triangle = [beginPath, moveTo(0, 0), lineTo(9, 0), lineTo(9, 9), closeFigure, endPath]
  const clipped = convert([...triangle, emfRecord(67, 1), rectangle])
  expect(drawing(clipped)).toContain('<path d="M 0,0 L 9,0 L 9,9 Z" clip-rule="evenodd"/></clipPath>')
  // Mode 2 is reported and clips nothing, so the rectangle stands alone. The path is used up all
  // the same: the fill record after it adds no second shape.
  const united = convert([...triangle, emfRecord(67, 2), rectangle, fillPath])
  expect(drawing(united)).toMatch(/^<rect [^\n]*$/)
  expect(united?.unsupportedRecordTypes).toEqual([67])
})

test('copying a region ends the clipping before it', () => {
  const clip = emfRecord(30, 0, 0, 5, 5)
  // No region bytes and mode 5, a copy, drop the clip. Mode 1 below leaves it in place, so the
  // rectangle stays inside a clipped group.
  const freed = convert([clip, emfRecord(75, 0, 5), rectangle])
  expect(drawing(freed)).toMatch(/<\/defs>\n<rect /)
  expect(freed?.unsupportedRecordTypes).toEqual([])
  expect(drawing(convert([clip, emfRecord(75, 0, 1), rectangle]))).toMatch(/<\/defs>\n<g clip-path/)
})

// Each row maps the rectangle at 10,10. A window of 200 by 100 on a viewport of 100 by 50 halves
// it; origins give 10 - 10 + 1 = 1 and 10 - 10 + 2 = 2. The last two rows differ only in order:
// moving by 3 and then doubling gives (10 + 3) * 2 = 26, doubling first gives 10 * 2 + 3 = 23.
test.each<[string, Uint8Array[], string]>([
  [
    'device units, whatever the extents',
    [emfRecord(9, 500, 500), emfRecord(10, 0, 0)],
    'x="10" y="10" width="30" height="20"',
  ],
  ['extents', [emfRecord(17, 8), emfRecord(9, 200, 100), emfRecord(11, 100, 50)], 'x="5" y="5" width="15" height="10"'],
  ['origins', [emfRecord(10, 10, 10), emfRecord(12, 1, 2)], 'x="1" y="2" width="30" height="20"'],
  ['a transform', [emfRecord(35, float(2), 0, 0, float(1), float(-20), 0)], 'x="0" y="10" width="60" height="20"'],
  [
    'a transform before another',
    [emfRecord(35, float(2), 0, 0, float(1), 0, 0), emfRecord(36, float(1), 0, 0, float(1), float(3), 0, 2)],
    'x="26" y="10" width="60" height="20"',
  ],
  [
    'a transform after another',
    [emfRecord(35, float(2), 0, 0, float(1), 0, 0), emfRecord(36, float(1), 0, 0, float(1), float(3), 0, 3)],
    'x="23" y="10" width="60" height="20"',
  ],
])('maps by %s', (_, mapping, expected) => {
  // The box has its right edge left of its left one and its bottom above its top, so the header
  // bounds must be put in order as well.
  expect(drawing(convert([...mapping, rectangle], { box: [50, 20, 10, 5] }))).toContain(expected)
})

test('turns shapes with the world transform', () => {
  // Maps x,y to 50 - y,x, so the corner 10,10 lands on 40,10.
  const quarterTurn = emfRecord(35, 0, float(1), float(-1), 0, float(50), 0)
  const round = emfRecord(44, 0, 0, 20, 10, 100, 4)
  const [square, rounded, ellipse] = pathData([quarterTurn, rectangle, round, emfRecord(42, 0, 0, 20, 10)])
  expect(square).toBe('M40,10L40,40L20,40L20,10Z')
  // A corner width of 100 is more than the shape's 20, so the radius is held to 10. The top edge
  // shrinks to nothing, hence the line from 50,10 to itself.
  expect(rounded).toMatch(/^M50,10 L50,10 C50,15\.52 .* Z$/)
  expect(ellipse.match(/C/g)).toHaveLength(4)
})

test('draws arcs both ways round, chords and pies', () => {
  // A box around the origin, then the start 10,0 and the end 0,10. With y pointing down, that is a
  // quarter clockwise, or three quarters in the default direction, with one curve to a quarter.
  const quarter = [-10, -10, 10, 10, 10, 0, 0, 10]
  const clockwise = emfRecord(57, 2)
  const [long, short, chord, pie] = pathData([
    emfRecord(45, ...quarter),
    clockwise,
    emfRecord(45, ...quarter),
    emfRecord(46, ...quarter),
    emfRecord(47, ...quarter),
  ])
  expect(long.match(/C/g)).toHaveLength(3)
  expect(short).toBe('M 10,0 C10,5.52 5.52,10 0,10')
  expect(chord).toBe('M10,0 C10,5.52 5.52,10 0,10 Z')
  expect(pie).toBe('M0,0 L10,0 C10,5.52 5.52,10 0,10 Z')
  // The arc is first joined to the current position by a line from 20,0 to 10,0. It then leaves
  // the position at its end, 0,10, where the next curve begins.
  const joined = pathData([
    clockwise,
    moveTo(20, 0),
    emfRecord(55, ...quarter),
    emfRecord(5, ...bounds, 3, 1, 1, 2, 2, 3, 3),
  ])
  expect(joined).toEqual(['M 20,0 L10,0 C10,5.52 5.52,10 0,10', 'M 0,10 C 1,1 2,2 3,3'])
})

const wide = (value: string) => Uint8Array.from(Buffer.from(value, 'utf16le'))
/**
 * The fixed fields end at 60, where the spacing goes, four bytes an entry, with the characters
 * behind it. Two entries put the text at 68. The 0x100 flag says that there is no rectangle, and
 * without spacing its offset is 0.
 */
const extendedText = (type: number, options: number, count: number, characters: Uint8Array, spacing: number[] = []) =>
  emfRecord(
    type,
    ...[...bounds, 1, 0, 0, 5, 6],
    ...[count, 60 + spacing.length * 4, options | 0x100, spacing.length && 60],
    ...spacing,
    characters,
  )

test('reads the three kinds of text records', () => {
  // The advance of 7 places the second letter, and the last advance moves nothing that is drawn.
  // Bytes 0x80 and 0xe9 become a euro sign and an accented e, and the trailing zero is dropped.
  const converted = convert([
    extendedText(84, 0, 2, wide('Żó'), [7, 8]),
    extendedText(83, 0, 3, Uint8Array.of(0x80, 0xe9, 0)),
    emfRecord(108, 1, 2, 3, 0x300, 1, 0, 0, Uint8Array.of(0x41, 0xe9, 0)),
    extendedText(84, 0x10, 2, shorts(12, 34)),
  ])
  const texts = drawing(converted).split('\n')
  expect(texts[0]).toContain('<tspan x="0" y="0">Ż</tspan><tspan x="7" y="0">ó</tspan></text>')
  expect(texts[1]).toContain('>€é</text>')
  expect(texts[2]).toContain('matrix(1 0 0 1 1 2)')
  expect(texts[2]).toContain('>Aé</text>')
  expect(texts[3]).toContain(' data-zelvo-glyph-indices="12 34"></text>')
  expect(converted?.unresolvedGlyphRuns).toBe(1)
})

test('keeps the size of text in files with small units', () => {
  // 96 / 2540 is 0.0377952755906. Rounding it to two decimals, as path coordinates are, would
  // change the size of the text visibly.
  const scale = [emfRecord(17, 8), emfRecord(9, 2540, 2540), emfRecord(11, 96, 96)]
  expect(drawing(convert([...scale, extendedText(84, 0, 1, wide('a'))]))).toContain(
    'matrix(0.0377952755906 0 0 0.0377952755906 ',
  )
})

/**
 * Ten 32-bit fields make the 40-byte header. The fourth packs two 16-bit values, one plane in the
 * low half and the depth in the high half. Masks lengthen the header, so three of them give a size
 * of 52.
 */
const bitmapInfo = (width: number, height: number, depth: number, compression = 0, masks: number[] = []) =>
  new Uint8Array(
    Int32Array.of(40 + masks.length * 4, width, height, 1 | (depth << 16), compression, 0, 0, 0, 0, 0, ...masks).buffer,
  )

/**
 * Draws at 10,10 in a size of 20 by 10, from a source 2 wide and 1 high at 0,1. The header starts
 * at 80, where the fixed fields end, and the pixels follow it.
 */
const stretchDibits = (info: Uint8Array, bits: Uint8Array, operation = 0xcc0020) =>
  emfRecord(
    81,
    ...[...bounds, 10, 10, 0, 1, 2, 1],
    ...[80, info.length, 80 + info.length, bits.length, 0, operation, 20, 10],
    info,
    bits,
  )

const alphaBlend = (blend: number, info: Uint8Array, bits: Uint8Array) =>
  emfRecord(
    114,
    ...[...bounds, 0, 0, 20, 10, blend, 0, 0],
    ...[float(1), 0, 0, float(1), 0, 0, 0, 0],
    ...[108, info.length, 108 + info.length, bits.length, 2, 2],
    info,
    bits,
  )

/**
 * Without an image the type is undefined and the bytes are empty, so a comparison fails rather
 * than the helper.
 */
const imageOf = (svg: string) => {
  const [, mime, data] = svg.match(/xlink:href="data:(.*?);base64,(.*?)"/) ?? []
  return { mime, bytes: Buffer.from(data ?? '', 'base64') }
}

test('embeds bitmaps and cuts out their source rectangle', () => {
  const info = bitmapInfo(2, 4, 24)
  const bits = new Uint8Array(32).fill(9)
  const converted = convert([stretchDibits(info, bits)])
  const { mime, bytes } = imageOf(drawing(converted))
  expect(mime).toBe('image/bmp')
  // Rows of 6 bytes are padded to 8, so four take 32. With 14 bytes of file header and 40 of
  // bitmap header, pixels start at 54 and the file is 86 long.
  expect([bytes.toString('latin1', 0, 2), bytes.readUInt32LE(2), bytes.readUInt32LE(10)]).toEqual(['BM', 86, 54])
  // One row from the bottom of four is the third from the top.
  expect(drawing(converted)).toContain('<g transform="matrix(20 0 0 10 10 10)"><svg x="0"')
  expect(drawing(converted)).toContain('transform="matrix(0.5 0 0 1 0 -2)"')
  expect(converted?.unsupportedRecordTypes).toEqual([])
  // The same bitmap with another raster operation is reported.
  expect(convert([stretchDibits(info, bits, 0x8800c6)])?.unsupportedRecordTypes).toEqual([81])
})

test('fills areas with the bitmap of a brush', () => {
  const info = bitmapInfo(8, 8, 24)
  const brush = emfRecord(94, 1, 0, 32, info.length, 32 + info.length, 192, info, new Uint8Array(192))
  // The bitmap copy carries no bitmap of its own: its operation fills the target with the current
  // brush. The 16 zeros bring the record to its least length of 108.
  const area = emfRecord(77, ...bounds, 5, 6, 20, 10, 0xf00021, ...Array(16).fill(0))
  const converted = convert([brush, emfRecord(37, 1), rectangle, area])
  const svg = drawing(converted)
  expect(svg).toContain(
    'patternUnits="userSpaceOnUse" width="8" height="8"><image width="8" height="8" xlink:href="data:',
  )
  expect(svg).toContain('<path d="M5,6L25,6L25,16L5,16Z" stroke="none" fill="url(#mf-pattern-1)"')
  // The rectangle and the filled area refer to the same pattern.
  expect(svg.match(/ fill="url\(#mf-pattern-1\)"/g)).toHaveLength(2)
  expect(converted?.unsupportedRecordTypes).toEqual([94])
})

test('blends bitmaps with their own transparency', () => {
  const bits = new Uint8Array(16).fill(128)
  // The third byte, 0x80, is a constant opacity of 128 / 255, on top of what each pixel has.
  const sourceOver = 0x01800000
  const masks = [0xff0000, 0xff00, 0xff]
  for (const info of [bitmapInfo(2, 2, 32), bitmapInfo(2, 2, 32, 3, masks)]) {
    const svg = drawing(convert([alphaBlend(sourceOver, info, bits)]))
    expect(svg).toContain('opacity="0.5019607843137255"')
    // Filter byte, then red, green, blue and alpha of the first pixel.
    expect([...imageOf(svg).bytes.subarray(48, 53)]).toEqual([0, 255, 255, 255, 128])
  }
  // Pixels of 24 bits have no alpha, so the record is reported. The rectangle gives the picture
  // something to show, as a drawing with nothing in it would be null.
  const opaqueOnly = convert([alphaBlend(sourceOver, bitmapInfo(2, 2, 24), bits), rectangle])
  expect(opaqueOnly?.unsupportedRecordTypes).toEqual([114])
})

// Filling byte 4 changes the low byte of a record's size, to 11 or to 99. The shortened bitmap
// record still declares its full size and swallows the first four bytes of the next one, whose
// remains then read as a record of size 10.
test.each<[string, Uint8Array, string]>([
  ['a record of an odd size', emfRecord(70, 0).fill(11, 4, 5), 'METAFILE_RECORD_LENGTH'],
  ['a record past the end', emfRecord(70, 0).fill(99, 4, 5), 'METAFILE_RECORD_LENGTH'],
  ['a short record', emfRecord(43, 0), 'METAFILE_RECORD_LENGTH'],
  ['missing points', emfRecord(87, ...bounds, 3, 0, 0), 'METAFILE_POINTS'],
  ['an object outside the table', emfRecord(38, 8, 0, 0, 0, 0), 'METAFILE_OBJECT_HANDLE'],
  ['text past its record', extendedText(84, 0, 3, wide('ab')), 'METAFILE_TEXT'],
  [
    'a bitmap past its record',
    stretchDibits(bitmapInfo(1, 1, 24), new Uint8Array(4)).subarray(0, -4),
    'METAFILE_RECORD_LENGTH',
  ],
  ['a bitmap without height', stretchDibits(bitmapInfo(1, 0, 24), new Uint8Array(4)), 'METAFILE_BITMAP'],
  [
    'an unknown bitmap header',
    stretchDibits(bitmapInfo(1, 1, 24).fill(20, 0, 1), new Uint8Array(4)),
    'METAFILE_BITMAP',
  ],
  ['a huge bitmap', stretchDibits(bitmapInfo(2 ** 30, 2 ** 30, 24), new Uint8Array(4)), 'LIMIT_ASSETS'],
  ['coordinates without end', emfRecord(35, float(Infinity), 0, 0, float(1), 0, 0), 'METAFILE_COORDINATE'],
])('refuses %s, or draws what is sound', (_, damaged, code) => {
  // The rectangle in front is drawn before the damage is met, so tolerant reading has it even
  // where it stops there.
  const records = [rectangle, damaged, rectangle, emfEnd]
  expect(errorCode(() => convert(records))).toBe(code)
  expect(drawing(convert(records, {}, { tolerant: true }))).toContain('<rect ')
})

test('draws as many points as a damaged record holds', () => {
  // Ten points are declared, but there are bytes for three.
  const polygon = emfRecord(86, ...bounds, 10, shorts(1, 2, 3, 4, 5, 6))
  expect(drawing(convert([polygon], {}, { tolerant: true }))).toContain('<polygon points="1,2 3,4 5,6"')
})

test('gives nothing for other data and for empty drawings', () => {
  expect(convert([emfEnd])).toBeNull()
  // One byte less than the 88 of the header. The line after it changes the type of the first
  // record from 1 to 2.
  expect(convertMetafileToSvg('image/emf', emf([]).subarray(0, 87))).toBeNull()
  expect(convertMetafileToSvg('image/emf', emf([rectangle]).fill(2, 0, 1))).toBeNull()
  expect(convertMetafileToSvg('IMAGE/X-EMF, image/EMF', emf([rectangle]))).not.toBeNull()
  expect(convertMetafileToSvg('image/png', emf([rectangle]))).toBeNull()
  expect(convertMetafileToSvg('image/emf', new Uint8Array())).toBeNull()
})

test('a picture has the margins of its frame, where the frame holds the drawing', () => {
  const viewBox = (frame: number[]) => {
    const bytes = convert([rectangle], { box: [10, 10, 40, 30], frame })?.bytes
    return /viewBox="(.*?)"/.exec(new TextDecoder().decode(bytes))?.[1]
  }
  // The device has 4 units to the millimetre here, so 25 mm become 100. With a left edge of 500
  // the frame starts at 20, right of the drawing's 10, and the bounds are used instead; an empty
  // frame fares the same.
  expect(viewBox([0, 0, 2500, 1250])).toBe('0 0 100 50')
  expect(viewBox([500, 0, 2500, 1250])).toBe('10 10 30 20')
  expect(viewBox([0, 0, 0, 0])).toBe('10 10 30 20')
})

test('a picture that draws nothing is none, unless it may be empty and hides nothing', () => {
  const unknown = emfRecord(9999)
  expect(convert([emfEnd])).toBeNull()
  expect(convert([emfEnd], {}, { allowsBlank: true })?.width).toBe(100)
  // The unknown record is reported, so an empty result might hide something and stays null even
  // where blanks are allowed.
  expect(convert([unknown, emfEnd], {}, { allowsBlank: true })).toBeNull()
})
