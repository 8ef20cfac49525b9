/*
 * Builds workbooks record by record and checks what the spreadsheet parser answers for them: cell
 * texts, styles, sizes, merged cells, pictures and errors. The bytes come from the helpers in
 * `test-xls` and go through the same two requests each time, first the workbook, then a page of
 * one sheet, which share a parser context. One group of tests damages copies of a common workbook
 * to see what is found again. The last two tests write older versions of the format by hand, since
 * `createXlsFile` makes version 8 only.
 */
import { expect, test, vi } from 'vitest'
import { compoundFile } from '../../../codecs/packages/test-compound-file'
import type { PageReplyPayload } from '../../protocol'
import { applyTint } from '../colors'
import { createSpreadsheetParserContext, parseSpreadsheetSheet, parseSpreadsheetWorkbook } from '../requests'
import { art, cellFormat, createXlsFile, f64, font, join, record, text, u8, u16, u32 } from './test-xls'

/**
 * The workbook has to be parsed before a page is asked for, because the second request finds the
 * file through the context. For a file that can't be opened, `reply` is the error and `readPage`
 * is of no use.
 */
const open = async (file: ArrayBuffer) => {
  const context = createSpreadsheetParserContext()
  const [reply] = await parseSpreadsheetWorkbook(context, file, { fileType: 'xls' })
  return {
    reply: reply!,
    async readPage(request: object = {}) {
      const [page] = await parseSpreadsheetSheet(context, { sheet: 0, ...request })
      return (page!.payload as PageReplyPayload).sheetData
    },
  }
}

const readPage = async (file: ArrayBuffer) => (await open(file)).readPage()

/**
 * One font and one cell format, both number 0, which is what `number` and most records below refer
 * to.
 */
const usual = [font(), cellFormat()]
const number = (row: number, column: number, value: number, format = 0) =>
  record('Number', u16(row, column, format), f64(value))

test('every kind of cell shows its value', async () => {
  // A formula's result takes eight bytes. When the last two are 0xffff it is no number: the first
  // byte tells the kind (0 text, 1 boolean, 2 error) and the third holds the value, so 2 with 7 is
  // #DIV/0!. A text follows in a String record.
  const stored = (...value: number[]) => [u8(...value), u16(0xffff), new Uint8Array(6)]
  // The second string announces six letters but has two here, at one byte each. The Continue
  // record behind it begins with a flag of its own and brings the other four at two bytes each,
  // which makes "abc一de".
  const strings = record('SST', u32(2, 2), text('first'), u16(6), u8(0), u8(0x61, 0x62))
  // In the packed numbers, bit 1 marks an integer and bit 0 a division by 100: 1234 with both set
  // is 12.34, and -5 with bit 1 alone stays -5. With neither, the value is the upper half of a
  // double, so 0x3ff00000 is 1.
  const page = await readPage(
    createXlsFile(
      [
        {
          records: [
            number(0, 0, 1.5),
            record('RK', u16(0, 1, 0), u32((1234 << 2) | 3)),
            record('MulRk', u16(0, 2), u16(0), u32((-5 << 2) | 2), u16(0), u32(0x3ff00000), u16(3)),
            record('BoolErr', u16(0, 4, 0), u8(1, 0)),
            record('BoolErr', u16(0, 5, 0), u8(42, 1)),
            record('LabelSst', u16(1, 0, 0), u32(0)),
            record('LabelSst', u16(1, 1, 0), u32(1)),
            record('Label', u16(1, 2, 0), text('own')),
            record('Formula', u16(2, 0, 0), f64(7), new Uint8Array(6)),
            record('Formula', u16(2, 1, 0), stored(0, 0, 0, 0, 0, 0)),
            record('ShrFmla', new Uint8Array(8)),
            record('String', u16(4), u8(0), u8(0x6c, 0x6f)),
            record('Continue', u8(1), u16(0x6e, 0x67)),
            record('Formula', u16(2, 2, 0), stored(1, 0, 1, 0, 0, 0)),
            record('Formula', u16(2, 3, 0), stored(2, 0, 7, 0, 0, 0)),
            // A chart in the sheet has numbers of its own.
            record('BOF', u16(0x600, 0x20)),
            number(0, 0, 99),
            record('EOF'),
            number(3, 0, 45322, 1),
          ],
        },
      ],
      usual,
      cellFormat({ number: 14 }),
      strings,
      // Where a string goes on in a further record, its letters may take more bytes than before.
      record('Continue', u8(1), u16(0x63, 0x4e00, 0x64, 0x65)),
    ),
  )
  // The 1.5 in the first cell also shows that the 99 of the embedded chart was left out, and the
  // date in the last row that the chart's EOF didn't end the sheet. Day 45322 is 1/31/2024.
  expect(page.data).toEqual([
    ['1.5', '12.34', '-5', '1', 'TRUE', '#N/A'],
    ['first', 'abc一de', 'own'],
    ['7', 'long', 'TRUE', '#DIV/0!'],
    ['1/31/2024'],
  ])
})

test('cells, rows and columns look as their formats say', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Line styles take 4 bits each, the left one from bit 0 and the bottom one from bit 12; the left
  // colour begins at bit 16. Style 2 is expected as 2px below, and both colours as black.
  const borders = 2 | (2 << 12) | (64 << 16)
  const solid = 1 << 26
  // One added property of 20 bytes: 8 for type, size, kind of colour and tint, then 12 that begin
  // with the place in the theme. A tint of 0x3fff is half of the greatest, 0x7fff, hence the 0.5
  // expected below.
  const themeColor = (type: number, theme: number, tint: number) => [u16(type, 20, 3, tint), u32(theme, 0, 0)]
  // The format of a cell wins over that of its row, and the row's over the column's. Column 1 has
  // format 3 (blue), row 1 format 2 (yellow), and cell 1-2 format 4 without a fill, so it stays
  // bare between yellow neighbours.
  const stream = createXlsFile(
    [
      {
        records: [
          record('DefaultRowHeight', u16(0, 300)),
          record('ColInfo', u16(0, 0, 20 * 256, 0, 0)),
          record('ColInfo', u16(1, 1, 10 * 256, 3, 0)),
          record('Dimensions', u32(0, 4), u16(0, 4, 0)),
          record('Row', u16(0, 0, 4, 0x8000 | 600, 0, 0, 0x100, 15)),
          record('Row', u16(1, 0, 4, 255, 0, 0, 0x180, 2)),
          record('Row', u16(3, 0, 4, 255, 0, 0, 0x120, 15)),
          number(0, 0, 1, 1),
          record('Blank', u16(0, 2, 2)),
          number(1, 2, 3, 4),
          record('MergeCells', u16(1, 2, 3, 0, 0)),
          record('Window2', u16(0x6b4)),
        ],
      },
    ],
    [font(), font(), font(), font(), font({ size: 12, bold: true, color: 10, name: 'Tahoma' })],
    record('Palette', u16(3), u32(0, 0xffffff, 0x332211)),
    record('Theme', new Uint8Array(12), u32(1), u8(1, 2, 3)),
    cellFormat(),
    // Right-aligned and wrapped at the top, its parent centred, in the fifth font.
    cellFormat({ font: 5, look: [3 | 8, borders, 0, 0x20c0] }),
    cellFormat({ look: [0x20, 0, solid, 0x208d] }),
    cellFormat({ look: [0x22, 0, solid, 0x208c] }),
    cellFormat({ look: [0x20, 0, 0, 0x20c0] }),
    record('XFExt', new Uint8Array(14), u16(4, 0, 2), themeColor(13, 4, 0x3fff), u16(15, 6, 20)),
  )
  // The workbook's stream is named in lower case here, and an embedded one of nine zero bytes
  // bears the same name in a folder. Only the outer one may be opened.
  const inContainer = compoundFile({ workbook: new Uint8Array(stream), 'MBD1/Workbook': join(new Uint8Array(9)) })
  const page = await readPage(inContainer.buffer as ArrayBuffer)
  // The palette's three colours begin at number 8, so the font's 10 is the third. Its value
  // 0x332211 lies in the file as 11 22 33, which reads as red, green, blue. Font number 5 means
  // the fifth font, as the format skips number 4.
  expect(page.cell['0-0']).toEqual({
    className: 'htRight htTop htWrap',
    number: 'general',
    style: {
      color: '#112233',
      fontFamily: 'Tahoma',
      fontSize: '16px',
      fontWeight: 'bold',
      borderLeftWidth: '2px',
      borderLeftStyle: 'solid',
      borderLeftColor: '#000000',
      borderBottomWidth: '2px',
      borderBottomStyle: 'solid',
      borderBottomColor: '#000000',
    },
  })
  const fills = [0, 1, 2, 3].map(row =>
    [0, 1, 2, 3].map(column => page.cell[`${row}-${column}`]?.style.backgroundColor),
  )
  const [column, row] = ['#0000FF', '#FFFF00']
  expect(fills).toEqual([
    [undefined, column, row, undefined],
    [row, row, undefined, row],
    [undefined, column, undefined, undefined],
    [undefined, column, undefined, undefined],
  ])
  expect(page.cell['1-2'].style).toMatchObject({ indent: 20, color: `#${applyTint('4F81BD', 0.5)}` })
  // Heights are stored in twentieths of a point: 600 is 30 points or 40 pixels, 255 gives 17, and
  // the default of 300 gives 20 for row 2, which has no record. Row 3 is hidden and gets 0. Widths
  // count 256ths of a digit, here 7 pixels wide.
  expect(page.structure).toMatchObject({
    colWidths: [140, 70, 24, undefined],
    rowHeights: new Float32Array([40, 17, 20, 0]),
    hidesGridLines: true,
    merge: [{ row: 2, col: 0, rowspan: 2, colspan: 1 }],
  })
  // The theme record holds another version and three bytes that are no archive, so `readTheme`
  // warns once and falls back to the usual theme, whose fifth colour the indented cell uses.
  expect(warn).toHaveBeenCalledOnce()
})

// The two sums differ by 1. The first fits the bytes that `cellFormat()` writes by default, so a
// change of those defaults needs a new sum here. With the second, the added theme colour is
// ignored and the font's own red remains.
test.each([
  [0x25f2abe, '#4F81BD'],
  [0x25f2abf, '#FF0000'],
])('colours beside the formats count while the formats are those of the checksum %d', async (checksum, color) => {
  const added = [u16(13, 20, 3, 0), u32(4, 0, 0)]
  const file = createXlsFile(
    [{ records: number(0, 0, 1) }],
    font({ color: 10 }),
    cellFormat(),
    record('XFCRC', new Uint8Array(14), u16(1), u32(checksum)),
    record('XFExt', new Uint8Array(14), u16(0, 0, 1), added),
  )
  expect((await readPage(file)).cell['0-0'].style.color).toBe(color)
})

test('a text is centred across the empty cells on its right that are formatted like it', async () => {
  // The blanks in columns 1 to 3 have formats 0, 0 and 1. The first two match the cell on their
  // left, the third doesn't, hence 2. In row 1 the neighbour holds a value, so nothing is spanned.
  const records = [number(0, 0, 1), record('MulBlank', u16(0, 1, 0, 0, 1, 3)), number(1, 0, 1), number(1, 1, 2)]
  const file = createXlsFile([{ records }], font(), cellFormat({ look: [0x26, 0, 0, 0x20c0] }), cellFormat())
  const { cell } = await readPage(file)
  expect(['0-0', '1-0'].map(place => cell[place].across)).toEqual([2, undefined])
})

test('columns count in the digits of the workbook’s font', async () => {
  const sheet = { records: [record('ColInfo', u16(0, 0, 20 * 256, 0, 0)), number(0, 0, 0, 1)] }
  const widthIn = async (name: string) =>
    (await readPage(createXlsFile([sheet], font({ name, size: 12 }), cellFormat()))).structure!.colWidths
  // The same width of 20 digits comes to 140 pixels at 7 per digit and to 160 at 8.
  expect(await Promise.all(['Arial', '宋体'].map(widthIn))).toEqual([[140], [160]])
})

test('an encrypted workbook says so', async () => {
  const { reply } = await open(createXlsFile([{ records: [] }], record('FilePass', new Uint8Array(54))))
  expect(reply).toMatchObject({ type: 'parseError', payload: { reason: 'encrypted' } })
})

/**
 * Shared by the tests below, which must work on copies. Each row holds its own number, so a lost
 * cell shows as a missing row.
 */
const numbers = createXlsFile(
  [{ name: 'Kept', records: Array.from({ length: 30 }, (_, row) => number(row, 0, row)) }],
  usual,
)
/**
 * Compares bytes, not records, so it relies on the two bytes of the type not turning up earlier by
 * chance. Beginning at 1 skips the workbook's own BOF, and `placeOf('BOF')` finds that of the
 * sheet.
 */
const placeOf = (type: 'Font' | 'BoundSheet' | 'BOF' | 'Number', from = 1) => {
  const bytes = new Uint8Array(numbers)
  const head = record(type).subarray(0, 2)
  return bytes.findIndex((byte, at) => at >= from && byte === head[0] && bytes[at + 1] === head[1])
}

// Three bytes behind a record's start lies the upper byte of its length, so 0x77 there makes it
// claim over 30,000 bytes. A damaged cell is lost itself but not those behind it. The last case
// wipes out everything from the list up to the sheet, and the sheet gets the name `placeSheets`
// makes up.
test.each<[string, number, number, object, number]>([
  ['in a record of the workbook', placeOf('Font') + 3, 1, { name: 'Kept' }, 30],
  ['of a cell', placeOf('Number') + 3, 1, { name: 'Kept' }, 29],
  ['and the list of sheets', placeOf('BoundSheet'), placeOf('BOF') - placeOf('BoundSheet'), { name: 'Sheet1' }, 30],
])('what follows a damaged length %s is found again', async (_where, start, length, listed, rows) => {
  const damaged = new Uint8Array(numbers.slice(0)).fill(0x77, start, start + length)
  const { reply, readPage } = await open(damaged.buffer)
  expect(reply.payload).toMatchObject({ sheets: [{ ...listed, rowCount: 30 }] })
  // Cells arrive as text, so the "0" of the first row counts as filled.
  expect((await readPage()).data.filter(([text]) => text)).toHaveLength(rows)
})

test('a sheet that moved in a damaged file is found where it is', async () => {
  const [bytes, place] = [new Uint8Array(numbers), placeOf('BoundSheet')]
  // The added record takes 10 bytes, so the list points 10 bytes before the sheet. `placeSheets`
  // gives the entry the beginning that it finds, and the name survives.
  const moved = Buffer.concat([bytes.subarray(0, place), record('Blank', u16(0, 0, 0)), bytes.subarray(place)])
  const { reply, readPage } = await open(new Uint8Array(moved).buffer)
  expect(reply.payload).toMatchObject({ sheets: [{ name: 'Kept', rowCount: 30 }] })
  expect((await readPage()).data.filter(([text]) => text)).toHaveLength(30)
})

test('a workbook of which no sheet is left is damaged', async () => {
  // What is left has neither a list nor the beginning of a cell sheet.
  const { reply } = await open(numbers.slice(0, placeOf('BoundSheet')))
  expect(reply).toMatchObject({ type: 'parseError', payload: { reason: 'damaged' } })
})

test('pictures lie on their cells, alone and in groups', async () => {
  const container = { version: 15 }
  const png = u8(0x89, 0x50, 0x4e, 0x47, 1, 2, 3)
  const blip = art(0xf01e, { instance: 0x6e0 }, new Uint8Array(17), png)
  const entry = art(0xf007, { version: 2 }, new Uint8Array(24), u32(1, 0xffffffff), u8(0, 4, 0, 0), u16(0x41, 0), blip)
  // Neither is the second picture one, nor is it part of the stream any more.
  const store = art(0xf000, container, art(0xf001, container, entry, entry.subarray(0, 60)))
  const shape = (...parts: Uint8Array[]) =>
    art(0xf004, container, art(0xf00a, { instance: 75 << 4 }, u32(1, 0)), ...parts)
  // Names the picture by its place in the store, counted from 1.
  const properties = art(0xf00b, { instance: 1, version: 3 }, u16(0x4104), u32(1))
  // Column, share of its width in 1024ths, row, share of its height in 256ths, first for the upper
  // left corner, then for the lower right. With columns of 70 and rows of 20 pixels, `alone`
  // begins at 35 and 30 and measures 35 by 20. `flat` begins and ends on the same line, has no
  // height and isn't expected.
  const anchor = (...cells: number[]) => art(0xf010, {}, u16(0, ...cells))
  const hasObject = art(0xf011, {})
  // The group covers 70 to 175 across and 0 to 40 down, and counts its own space from 100 to 300
  // and from 100 to 200. The child takes the right and lower half of that: 52.5 by 20 pixels, at
  // 122.5 and 20.
  const group = art(
    0xf003,
    container,
    shape(art(0xf009, {}, u32(100, 100, 300, 200)), anchor(1, 0, 0, 0, 2, 512, 2, 0), hasObject),
    shape(properties, art(0xf00f, {}, u32(200, 150, 300, 200)), hasObject),
  )
  const alone = shape(properties, anchor(0, 512, 1, 128, 1, 0, 2, 128), hasObject)
  const flat = shape(properties, anchor(0, 0, 1, 0, 1, 0, 1, 0), hasObject)
  const drawing = art(
    0xf002,
    container,
    art(0xf003, container, shape(art(0xf009, {}, u32(0, 0, 0, 0))), alone, flat, group),
  )
  // The drawing is cut without regard to its records. A Continue behind Obj carries drawing data,
  // but the two behind TxO hold its text and that text's formats and have to be skipped before the
  // third piece.
  const [first, second, third] = [drawing.subarray(0, 100), drawing.subarray(100, 250), drawing.subarray(250)]
  const page = await readPage(
    createXlsFile(
      [
        {
          records: [
            record('ColInfo', u16(0, 2, 10 * 256, 0, 0)),
            number(0, 0, 1),
            record('MsoDrawing', first),
            record('Obj', new Uint8Array(26)),
            record('Continue', second),
            record('TxO', new Uint8Array(10), u16(2, 8), u32(0)),
            record('Continue', u8(0, 0x61, 0x62)),
            record('Continue', new Uint8Array(8)),
            record('Continue', third),
          ],
        },
      ],
      usual,
      record('MsoDrawingGroup', store.subarray(0, 50)),
      record('MsoDrawingGroup', store.subarray(50, 90)),
      record('Continue', store.subarray(90)),
    ),
  )
  const picture = { src: `data:image/png;base64,${Buffer.from(png).toString('base64')}`, contentType: 'image/png' }
  expect(page.structure!.images).toMatchObject([
    { ...picture, left: 35, top: 30, width: 35, height: 20, row: 1, col: 0 },
    { ...picture, left: 70 + 52.5, top: 20, width: 52.5, height: 20 },
  ])
})

// `openXlsWorkbook` answers nothing here, as it takes version 8 only. Fonts, formats and cells
// stand in a single stream without a list of sheets. Flags of 5 are bold (1) and underlined (4),
// and the bytes 0x93 and 0x94 are curly quotes in Windows-1252.
test('a workbook from before 1997 has its fonts', async () => {
  const oldFont = (flags: number, name: string) =>
    record(0x231, u16(240, flags, 10), u8(name.length), Buffer.from(name, 'latin1'))
  const file = join(
    record(0x409, u16(0, 0x10, 0)),
    [oldFont(0, 'Arial'), oldFont(5, 'Times')],
    [0, 1].map(font => record(0x443, u8(font, 0), new Uint8Array(10))),
    record('Label', u16(0, 0, 1, 6), Buffer.from([0x93, 0x74, 0x65, 0x78, 0x74, 0x94])),
    record('EOF'),
  )
  const page = await readPage(file.buffer as ArrayBuffer)
  expect(page.data).toEqual([['“text”']])
  expect(page.cell['0-0'].style).toEqual({
    color: '#FF0000',
    fontFamily: 'Times',
    fontSize: '16px',
    fontWeight: 'bold',
    textDecoration: 'underline',
  })
})

test('a workbook of 1995 has the fills, lines and alignments of its cells, empty ones included', async () => {
  const begin = (kind: number) => record('BOF', u16(0x500, kind, 0, 0))
  const fontOf1995 = record('Font', u16(200, 0, 32767, 400, 0), u8(0, 0, 0, 0, 5), Buffer.from('Arial'))
  // Centred and read upwards, on yellow, with a thick line on the left.
  const format = record('XF', u16(0, 0, 0, 0x222), u32(13 | (1 << 16), (5 << 3) | (8 << 16)))
  const sheet = join(
    begin(0x10),
    record('Blank', u16(0, 1, 0)),
    number(1, 0, 5),
    record('Window2', u16(0)),
    record('EOF'),
  )
  const listed = (offset: number) => record('BoundSheet', u32(offset), u16(0), u8(1), Buffer.from('A'))
  const globals = (offset: number) => join(begin(5), fontOf1995, format, listed(offset), record('EOF'))
  // The offset takes four bytes whatever its value, so a first pass with 0 gives the length at
  // which the sheet will begin.
  const page = await readPage(join(globals(globals(0).length), sheet).buffer as ArrayBuffer)
  const look = { backgroundColor: '#FFFF00', textRotation: 90, borderLeftWidth: '3px', borderLeftColor: '#000000' }
  for (const place of ['0-1', '1-0']) {
    expect(page.cell[place]).toMatchObject({ className: expect.stringContaining('htCenter'), style: look })
  }
  expect(page.structure!.hidesGridLines).toBe(true)
})
