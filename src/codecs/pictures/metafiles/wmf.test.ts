/*
 * Runs small Windows Metafiles through convertMetafileToSvg and compares what comes out: the SVG
 * text, the record types reported as unsupported, or the code of the error thrown. Each test
 * builds its file from wmfRecord calls, whose numbers are the 16-bit words of the record in file
 * order, so y mostly comes before x and bottom before top. The helpers below wrap the records that
 * many tests need. Objects are numbered by their order of creation, and select picks them by that
 * number. Several tests convert the same records again with tolerant set, to show what is still
 * drawn where strict reading throws.
 */
import { expect, test } from 'vitest'
import { drawing, errorCode, wmf, wmfRecord } from './test-metafiles'
import { convertMetafileToSvg, type VectorOptions } from './vector'

/**
 * The second parameter shapes the header: a box makes the file placeable, and objects sets the
 * number of objects it declares. The result is null when nothing was drawn, hence the optional
 * chaining in the tests.
 */
const convert = (records: Uint8Array[], file?: Parameters<typeof wmf>[1], options?: VectorOptions) =>
  convertMetafileToSvg('image/wmf', wmf(records, file), options)

/**
 * Latin-1 gives one byte for each character, so '\xb4' stays the single byte 0xb4; UTF-8 would
 * make two of it and change the length that the records state.
 */
const text = (value: string) => Uint8Array.from(Buffer.from(value, 'latin1'))
/**
 * The width is a point in the format, so a zero for its y follows it. A colour goes low word first
 * with red in its lowest byte: 0x0000ff is written as 0x00ff, 0x0000 and comes out as #ff0000.
 */
const pen = (style: number, width: number, color: number) =>
  wmfRecord(0x02fa, style, width, 0, color & 0xffff, color >>> 16)
/**
 * The hatch counts for style 2 only, yet its word is part of the record's fixed 14 bytes and has
 * to be there for every style.
 */
const brush = (style: number, color: number, hatch = 0) => wmfRecord(0x02fc, style, color & 0xffff, color >>> 16, hatch)
const select = (index: number) => wmfRecord(0x012d, index)
/**
 * In file order this is bottom 50, right 100, top 10 and left 20.
 */
const rectangle = wmfRecord(0x041b, 50, 100, 10, 20)
const end = wmfRecord(0)

// The box is given with its corners swapped, which the reader has to put in order to reach 400 by
// 200. The record that ends the file is counted too, which makes two.
test('draws into the box of the placeable header, or fills any frame without one', () => {
  const placed = convert([rectangle, end], { box: [400, 200, 0, 0] })
  expect(placed).toMatchObject({ width: 400, height: 200, sourceMime: 'image/wmf', recordCount: 2 })
  expect(new TextDecoder().decode(placed?.bytes)).toContain('viewBox="0 0 400 200" preserveAspectRatio="xMinYMin meet"')

  // Height 1000 comes first, then width 2000. Two units across thus share one unit of the 1000 by
  // 1000 view box, and x from 20 to 100 becomes 10 to 50, while y from 10 to 50 stays.
  const window = wmfRecord(0x020c, 1000, 2000)
  const free = convert([window, rectangle])
  expect(new TextDecoder().decode(free?.bytes)).toContain('viewBox="0 0 1000 1000" preserveAspectRatio="none"')
  expect(drawing(free)).toContain('<rect x="10" y="10" width="40" height="40"')
  expect(free?.dataUrl).toBe(`data:image/svg+xml;base64,${Buffer.from(free?.bytes ?? []).toString('base64')}`)
  expect(convert([window, end])).toBeNull()
  // An empty equation, which only tells how its fonts would be chosen.
  expect(convert([window, wmfRecord(0x0231, 1, 0), end], undefined, { allowsBlank: true })?.width).toBe(1000)
})

// Only x is halved here. The first line runs down, so its thickness of 20 lies along x and becomes
// 10; the second runs across and keeps 20; the third has no length and thus no direction, and gets
// 15, the mean of the two.
test('a stretched drawing keeps its lines as thick as they were', () => {
  const lines = [wmfRecord(0x0213, 50, 0), wmfRecord(0x0213, 50, 80), wmfRecord(0x0213, 50, 80)]
  const shown = drawing(convert([wmfRecord(0x020c, 1000, 2000), pen(0, 20, 0), select(0), ...lines]))
  expect([...shown.matchAll(/stroke-width="(.*?)"/g)].map(match => match[1])).toEqual(['10', '20', '15'])
})

// The pen takes slot 0 and the brush slot 1, and selecting one leaves the other in place. The
// polygon record states sizes of 4, 0 and 3 points, so an empty polygon lies between two real ones
// and must add nothing to the path. The last two records fill an area without a bitmap: the second
// of them has an unused word before its height.
test('draws lines and areas with the selected pen and brush', () => {
  const records = [
    pen(1, 2, 0x0000ff),
    brush(0, 0x336699),
    select(0),
    select(1),
    wmfRecord(0x0214, 5, 1),
    wmfRecord(0x0213, 7, 3),
    wmfRecord(0x0325, 2, 0, 0, 9, 9),
    wmfRecord(0x0213, 8, 4),
    wmfRecord(0x0538, 3, 4, 0, 3, 0, 0, 9, 0, 9, 9, 0, 9, 3, 3, 6, 3, 6, 6),
    wmfRecord(0x061c, 4, 6, 50, 100, 0, 0),
    wmfRecord(0x0418, 50, 100, 0, 0),
    wmfRecord(0x061d, 0x0021, 0x00f0, 10, 20, 5, 3),
    wmfRecord(0x0940, 0x0021, 0x00f0, 0, 0, 0, 10, 20, 5, 4),
  ]
  const stroke = 'stroke="#ff0000" stroke-width="2"'
  const dash = 'stroke-dasharray="8 4"'
  // The colour 0x336699 has red in its lowest byte, so it reads #996633 in CSS.
  const area = `${stroke} ${dash} fill="#996633" fill-rule="evenodd"`
  expect(drawing(convert(records)).split('\n')).toEqual([
    `<line x1="1" y1="5" x2="3" y2="7" ${stroke} fill="none" ${dash}/>`,
    `<polyline points="0,0 9,9" ${stroke} fill="none" ${dash}/>`,
    // The line between has left the current position where it was.
    `<line x1="3" y1="7" x2="4" y2="8" ${stroke} fill="none" ${dash}/>`,
    `<path d="M0,0L9,0L9,9L0,9Z M3,3L6,3L6,6Z" ${area}/>`,
    `<rect x="0" y="0" width="100" height="50" rx="3" ry="2" ${area}/>`,
    `<ellipse cx="50" cy="25" rx="50" ry="25" ${area}/>`,
    '<path d="M3,5L23,5L23,15L3,15Z" stroke="none" fill="#996633" fill-rule="evenodd"/>',
    '<path d="M4,5L24,5L24,15L4,15Z" stroke="none" fill="#996633" fill-rule="evenodd"/>',
  ])
})

// A new object takes the lowest free slot. The palette gets 0 and the first brushes 1 and 2;
// deleting 1 lets the third brush move in there, and the fourth gets 3. Selecting 1, 2 and 3
// therefore shows the colours 3, 2 and 4.
test('numbers objects as the format does', () => {
  const colors = [0x000001, 0x000002, 0x000003, 0x000004]
  const palette = wmfRecord(0x00f7, 0x300, 0)
  const records = [
    palette,
    ...colors.slice(0, 2).map(color => brush(0, color)),
    wmfRecord(0x01f0, 1),
    ...colors.slice(2).map(color => brush(0, color)),
    ...[1, 2, 3].flatMap(index => [select(index), rectangle]),
    // A palette, an empty slot and a slot that isn't there leave the brush as it is.
    ...[0, 5, 99].flatMap(index => [select(index), rectangle]),
  ]
  const converted = convert(records)
  const fills = [...drawing(converted).matchAll(/ fill="(.*?)"/g)].map(match => match[1])
  expect(fills).toEqual(['#030000', '#020000', '#040000', '#040000', '#040000', '#040000'])
  expect(converted?.unsupportedRecordTypes).toEqual([0x00f7])
  // Four slots are in use at the end, one more than this header declares. Strict reading refuses
  // the last brush, while tolerant reading draws the same as before.
  expect(errorCode(() => convert(records, { objects: 3 }))).toBe('METAFILE_OBJECT_LIMIT')
  expect(drawing(convert(records, { objects: 3 }, { tolerant: true }))).toBe(drawing(converted))
})

test('fills areas with the bitmap of a brush', () => {
  // 8 by 8 pixels, white and grey.
  const header = [40, 0, 8, 0, 8, 0, 1, 1, ...Array(12).fill(0), 0xffff, 0xff, 0x8080, 0x80]
  // The usage word stands before the bitmap, and any value but 0 means colours from a palette. A
  // row of 8 pixels at one bit fills one byte and is padded to 4, so 8 rows take 32 bytes, the 16
  // words at the end.
  const pattern = (usage: number) => wmfRecord(0x0142, 5, usage, ...header, ...Array(16).fill(0x0f))
  const records = [pattern(0), pattern(0), pattern(1), ...[0, 1, 2].flatMap(index => [select(index), rectangle])]
  const converted = convert(records)
  const svg = drawing(converted)
  const size = 'width="8" height="8"'
  // The letters Qk are how base64 writes BM, the two bytes that open a BMP file: the bitmap has
  // been given the file header that its record lacks.
  expect(svg).toContain(`patternUnits="userSpaceOnUse" ${size}><image ${size} xlink:href="data:image/bmp;base64,Qk`)
  // The last one takes its colours from a palette, and leaves the brush as it is.
  expect(svg.match(/ fill="url\(#mf-pattern-1\)"/g)).toHaveLength(3)
  expect(converted?.unsupportedRecordTypes).toEqual([0x0142])
})

// A tile depends on the background mode and colour as well as on the hatch, so each change of
// these makes a new one, and the fourth rectangle reuses the third tile. Style 3 is reported as
// unsupported but still fills with its plain colour.
test('hatches areas, with a tile for each background', () => {
  const records = [
    brush(2, 0, 4),
    select(0),
    rectangle,
    wmfRecord(0x0102, 2),
    rectangle,
    wmfRecord(0x0201, 0xff, 0),
    rectangle,
    rectangle,
    brush(3, 0x00ff00),
    select(1),
    rectangle,
  ]
  const converted = convert(records)
  const svg = drawing(converted)
  expect(svg.match(/<pattern /g)).toHaveLength(3)
  expect(svg).toContain('height="8"><rect width="8" height="8" fill="#ff0000"/><path d="M0 4H8M4 0V8"')
  // The expression passes over #ff0000, which is the background inside a tile and not the fill of
  // a rectangle.
  expect([...svg.matchAll(/ fill="(url.*?|#00.*?)"/g)].map(match => match[1])).toEqual([
    'url(#mf-pattern-1)',
    'url(#mf-pattern-2)',
    'url(#mf-pattern-3)',
    'url(#mf-pattern-3)',
    '#00ff00',
  ])
  expect(converted?.unsupportedRecordTypes).toEqual([0x02fc])
})

// Only one state has been saved, so restoring five back changes nothing and the second rectangle
// is still clipped. Choosing region 0 then drops the clips for the third. The last restore goes
// back to the state saved at the start, which had none, and so undoes the new clip before the
// fourth.
test('clips until the state is restored or no region is chosen', () => {
  const svg = drawing(
    convert([
      wmfRecord(0x001e),
      wmfRecord(0x0416, 40, 40, 0, 0),
      wmfRecord(0x0415, 20, 20, 0, 0),
      rectangle,
      wmfRecord(0x0127, -5),
      rectangle,
      wmfRecord(0x012c, 0),
      rectangle,
      wmfRecord(0x0416, 40, 40, 0, 0),
      wmfRecord(0x0127, -1),
      rectangle,
    ]),
  )
  expect(svg).toContain('<clipPath id="mf-clip-1" clipPathUnits="userSpaceOnUse"><path d="M0,0L40,0L40,40L0,40Z"')
  expect(svg).toContain('<mask id="mf-clip-2"')
  // Only what follows the definitions counts here, since a mask is itself made of shapes.
  const groups = svg.split('</defs>\n')[1].replace(/<rect.*?\/>/g, 'rect')
  // Neighbours share their groups.
  expect(groups).toBe('<g clip-path="url(#mf-clip-1)"><g mask="url(#mf-clip-2)">rect\nrect</g></g>\nrect\nrect')
})

// The unclipped rectangle in each round keeps the masked ones from being neighbours, so 60 rounds
// need 60 groups. Strict reading throws for that; tolerant reading stops at 50 and must still
// close each group it opened.
test('limits how often a web view has to change its clipping', () => {
  const masked = [wmfRecord(0x001e), wmfRecord(0x0415, 20, 20, 0, 0), rectangle, wmfRecord(0x0127, -1), rectangle]
  const records = new Array(60).fill(masked).flat()
  expect(errorCode(() => convert(records))).toBe('METAFILE_CLIP_LIMIT')
  const svg = drawing(convert(records, {}, { tolerant: true }))
  expect(svg.match(/<g mask/g)).toHaveLength(50)
  expect(svg.match(/<\/g>/g)).toHaveLength(50)
})

/**
 * The words are height, width, escapement, orientation and weight, then pairs of bytes: 0x0001
 * sets italic, and the charset is the upper byte of its word. Two more words lead up to the face
 * name at byte 24, which ends with a zero.
 */
const font = (charset: number, face: string) =>
  wmfRecord(0x02fb, -20, 0, 900, 0, 700, 0x0001, charset << 8, 0, 0, text(`${face}\0`))

test('writes text with its font, code page and spacing', () => {
  // Five bytes for three characters: two, one and two. The odd length calls for a padding byte
  // after the text in the record.
  const chinese = Uint8Array.from([0xd6, 0xd0, 0x41, 0xce, 0xc4])
  const records = [
    font(204, 'Arial Cyr'),
    font(134, 'SimSun'),
    select(0),
    wmfRecord(0x0521, 3, Uint8Array.from([0xc0, 0x5c, 0x3d, 0]), 30, 10),
    select(1),
    wmfRecord(0x012e, 24),
    wmfRecord(0x0a32, 30, 10, 5, 0, chinese, Uint8Array.of(0), 20, 0, 10, 20, 0),
  ]
  const [plain, spaced] = drawing(convert(records)).split('\n')
  // The escapement of 900 is in tenths of a degree, so the text takes a quarter turn. The height
  // of -20 gives a font size of 20.
  expect(plain).toContain('transform="matrix(0 -1 1 0 10 30)" fill="#000000" font-size="20" font-family="Arial Cyr"')
  expect(plain).toContain(
    'dominant-baseline="text-before-edge" font-weight="700" font-style="italic">А&#92;&#61;</text>',
  )
  // Spacing comes for each byte, and a Chinese character has two.
  const spans = [...spaced.matchAll(/<tspan x="(.*?)" y="0">(.*?)</g)].map(match => [match[1], match[2]])
  expect(spans).toEqual([
    ['0', '中'],
    ['20', 'A'],
    ['30', '文'],
  ])
  expect(drawing(convert(records, {}, { tolerant: true }))).toContain('font-family="Arial"')
})

// In the Symbol font the byte for S shows a sigma and 0xb4 a multiplication sign. The text has to
// hold those characters themselves, since it is written with an ordinary serif family.
test('writes the characters of symbol fonts as ones that any font has', () => {
  const equation = [font(2, 'Symbol'), wmfRecord(0x012d, 0), wmfRecord(0x0521, 2, text('S\xb4'), 0, 0)]
  expect(drawing(convert(equation))).toMatch(/font-family="serif".*>Σ×</)
})

// The font asks for a size of 20, and each letter is drawn as another character at its own share
// of that: 0.62, 0.83, 0.48 and 0.5.
test('draws the tall brackets and integrals of equations as large as their own font does', () => {
  const letters = ['f', 's', 'L', 'z'].map(letter => wmfRecord(0x0521, 1, text(letter), 0, 0))
  const shown = drawing(convert([font(0, 'Fences'), select(0), ...letters]))
  expect([...shown.matchAll(/font-size="(.*?)".*>(.)</g)].map(([, size, character]) => [character, size])).toEqual([
    [')', '12.4'],
    ['}', '16.6'],
    ['⎡', '9.6'],
    ['∫', '10'],
  ])
})

test('names the kind of letters beside a family that few systems have', () => {
  const families = ['Segoe UI', 'Cambria', 'Consolas', 'Modern', 'Arial'].map((family, index) => {
    const created = font(0, family)
    // Byte 23 holds pitch and family in one. Consolas and Modern share the upper half, 3, and
    // differ in the lower: fixed pitch gives monospace, variable pitch sans-serif.
    created[23] = [0x22, 0x12, 0x31, 0x32, 0x22][index]
    return created
  })
  const texts = families.flatMap((created, index) => [created, select(index), wmfRecord(0x0521, 1, text('a'), 0, 0)])
  expect([...drawing(convert(texts)).matchAll(/font-family="(.*?)"/g)].map(match => match[1])).toEqual([
    'Segoe UI, sans-serif',
    'Cambria, serif',
    'Consolas, monospace',
    'Modern, sans-serif',
    'Arial',
  ])
})

test('paints, clips and turns text as its options say', () => {
  // The options 0x0086 combine a filled rectangle, clipping to it and right-to-left reading. The
  // rectangle follows them as left, top, right and bottom, unlike in the records for shapes.
  const svg = drawing(
    convert([wmfRecord(0x0a32, 0, 0, 2, 0x0086, 0, 0, 40, 20, text('ab')), wmfRecord(0x0521, 2, text('cd'), 0, 0)]),
  )
  const [background, clipped, free] = svg.split('</defs>\n')[1].split('\n')
  expect(background).toBe('<path d="M0,0L40,0L40,20L0,20Z" fill="#ffffff" stroke="none"/>')
  expect(clipped).toMatch(/^<g clip-path="url\(#mf-clip-1\)"><text .* direction="rtl" .*>ab<\/text><\/g>$/)
  expect(free).toMatch(/^<text .*>cd<\/text>$/)
})

// With this alignment the places in the text records, all 0, are ignored and the current position
// counts. The spacing of 30 and 40 moves it from 20 to 90. The record of the letter c has no
// spacing, so the step of 6.6 has to come from elsewhere, and 0x0521 is reported.
test('text can go on where the last text ended', () => {
  const converted = convert([
    wmfRecord(0x012e, 1),
    wmfRecord(0x0214, 10, 20),
    wmfRecord(0x0a32, 0, 0, 2, 0, text('ab'), 30, 40),
    wmfRecord(0x0521, 1, text('c'), 0, 0),
    wmfRecord(0x0521, 1, text('d'), 0, 0),
  ])
  const places = [...drawing(converted).matchAll(/matrix\(1 0 0 1 (.*?)\)/g)].map(match => match[1])
  expect(places).toEqual(['20 10', '90 10', '96.6 10'])
  expect(converted?.unsupportedRecordTypes).toEqual([0x0521])
})

// The damaged record always starts at byte 32: 18 for the header and 14 for the rectangle before
// it. That first rectangle is what tolerant reading can show in every case, even where the length
// is damaged and reading has to stop.
test.each<[string, Uint8Array, string, number]>([
  ['a record past the end', wmfRecord(0x0213, 0, 0).fill(99, 0, 1), 'METAFILE_RECORD_LENGTH', 32],
  ['a short record', wmfRecord(0x0213, 0), 'METAFILE_RECORD_LENGTH', 32],
  ['missing points', wmfRecord(0x0324, 3, 0, 0, 9, 9), 'METAFILE_POINTS', 32],
  ['missing polygons', wmfRecord(0x0538, 3, 1), 'METAFILE_POINTS', 32],
  ['text past its record', wmfRecord(0x0521, 9, 0, 0, 0), 'METAFILE_TEXT', 32],
  ['a negative text length', wmfRecord(0x0a32, 0, 0, -1, 0), 'METAFILE_TEXT', 32],
  ['missing spacing', wmfRecord(0x0a32, 0, 0, 2, 0, text('ab'), 1), 'METAFILE_TEXT', 32],
])('refuses %s, or draws what is sound', (_, damaged, code, offset) => {
  const file = wmf([rectangle, damaged, rectangle])
  expect(() => convertMetafileToSvg('image/wmf', file)).toThrowError(expect.objectContaining({ code, offset }))
  expect(drawing(convertMetafileToSvg('image/wmf', file, { tolerant: true }))).toContain('<rect ')
})

test('gives nothing for data without a header', () => {
  // One byte short of the 18 of the plain header, and below one short of the 40 that both headers
  // take.
  expect(convertMetafileToSvg('image/wmf', wmf([]).subarray(0, 17))).toBeNull()
  expect(convertMetafileToSvg('image/wmf', wmf([], { box: [0, 0, 9, 9] }).subarray(0, 39))).toBeNull()
  // With 20 bytes the placeable header is incomplete, so the data is read as a plain one. The
  // upper half of the key then stands where the header length is expected and points far past the
  // end.
  expect(errorCode(() => convertMetafileToSvg('image/wmf', wmf([], { box: [0, 0, 9, 9] }).subarray(0, 20)))).toBe(
    'METAFILE_HEADER',
  )
})

test('draws bitmaps, and an icon as the mask and picture that it is made of', () => {
  // Two by one pixels, a byte for each, with two colours.
  const header = new Uint8Array(Int32Array.of(40, 2, 1, 1 | (8 << 16), 0, 4, 0, 0, 2, 0).buffer)
  const bitmap = Uint8Array.from([...header, 0, 0, 0, 0, 255, 255, 255, 0, 0, 1, 0, 0])
  // After the operation come the source's height 1, width 2, y and x, then the target's height 20,
  // width 40, y 5 and x 10. The matrix shows the latter as 40 0 0 20 10 5.
  const stretched = (operation: number) =>
    wmfRecord(0x0b41, operation & 0xffff, operation >>> 16, 1, 2, 0, 0, 20, 40, 5, 10, bitmap)
  // The third record has no bitmap, and its operation is not the one that fills with the brush, so
  // it adds no image.
  const images = drawing(
    convert([stretched(0x8800c6), stretched(0x660046), wmfRecord(0x0940, 0x62, 0xff, 0, 0, 9, 9, 0, 0, 0)]),
  )
    .split('\n')
    .map(image => image.replace(/base64,[^"]*/, 'base64,'))
  expect(images).toHaveLength(2)
  expect(images[0]).toContain('<g transform="matrix(40 0 0 20 10 5)" style="mix-blend-mode:multiply">')
  expect(images[1]).toContain('style="mix-blend-mode:screen"')
  expect(images[0]).toContain('width="2" height="1"')

  // A mask above its picture in one bitmap: the rows of the other part are left out.
  const tall = Uint8Array.from([...bitmap, 1, 1, 0, 0])
  // Byte 8 of the bitmap header is the height. Rows are stored from the bottom up, so the row
  // added at the end is the upper one, and a source of height 1 at y 0 picks just that.
  tall[8] = 2
  const mask = drawing(convert([wmfRecord(0x0b41, 0xc6, 0x88, 1, 2, 0, 0, 20, 40, 5, 10, tall)]))
  const file = Buffer.from(/base64,(.*?)"/.exec(mask)?.[1] ?? '', 'base64')
  expect(mask).toContain('width="2" height="1"')
  // The height is at 22, after the 14 bytes of the BMP file header and 8 of the bitmap's own. The
  // last four bytes are the one row left.
  expect([file.readInt32LE(22), ...file.subarray(-4)]).toEqual([1, 1, 1, 0, 0])

  // The first 44 bytes end in the middle of the colour table, which would reach to 48, so no
  // pixels are left to read.
  const cut = wmfRecord(0x0b41, 0x20, 0xcc, 1, 2, 0, 0, 20, 40, 5, 10, bitmap.subarray(0, 44))
  expect(errorCode(() => convert([cut]))).toBe('METAFILE_BITMAP')
})
