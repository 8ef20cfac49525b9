import { write } from '@e965/xlsx'
import objectArchives from '@e965/xlsx/dist/xlsx.zahl.mjs'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { compoundFile } from '../../codecs/packages/test-compound-file'
import { openZip } from '../../codecs/packages/zip'
import type { PageReplyPayload, ParserReply, SearchReplyPayload, SheetPage } from '../protocol'
import { createWorkbookFile } from '../test-workbook'
import { createSpreadsheetParserContext, handleSpreadsheetWorkerRequest } from './requests'

const toBytes = (text: string) => new TextEncoder().encode(text).buffer as ArrayBuffer

const open = async (workbook: ArrayBuffer, fileType = 'xlsx', includeEmptySheets = false) => {
  const context = createSpreadsheetParserContext()
  const ask = (type: string, payload: object) =>
    handleSpreadsheetWorkerRequest(context, { type, payload } as Parameters<typeof handleSpreadsheetWorkerRequest>[1])
  const [reply] = await ask('parseWorkbook', { workbook, fileType, includeEmptySheets })
  const readPage = async (payload: object = {}): Promise<SheetPage> => {
    const [answer] = await ask('parseSheet', { sheet: 0, ...payload })
    return (answer!.payload as PageReplyPayload).sheetData
  }
  return { reply: reply as ParserReply, ask, readPage }
}

const textCell = (place: string, text: string) => `<c r="${place}" t="inlineStr"><is><t>${text}</t></is></c>`

test('lists sheets with content, and answers pages of them', async () => {
  const file = createWorkbookFile({
    sheets: [
      { name: 'First', cells: `<row r="1">${textCell('A1', 'a &amp; b')}<c r="C1"><v>1.5</v></c></row>` },
      { name: 'Blank', cells: '' },
      { name: 'constructor', hidden: true, cells: '<row r="3"><c r="B3" t="b"><v>1</v></c></row>' },
    ],
  })
  const { reply, ask } = await open(file)
  const sheets = [
    { id: 0, name: 'First', hidden: false, rowCount: 1, colCount: 3 },
    { id: 1, name: 'constructor', hidden: true, rowCount: 3, colCount: 2 },
  ]
  expect(reply).toEqual({ type: 'sheets', payload: { sheets } })
  const [page] = await ask('parseSheet', { sheet: 0, sessionId: 7 })
  expect(page).toMatchObject({ payload: { sessionId: 7, sheet: 0, sheetData: { data: [['a & b', '', '1.5']] } } })
  expect(await ask('parseSheet', { sheet: 2 })).toEqual([])
  expect(await ask('unknown', {})).toEqual([])
  const withBlank = await open(file, 'xlsx', true)
  expect(withBlank.reply.payload).toMatchObject({ sheets: [{}, { name: 'Blank', rowCount: 0, colCount: 0 }, {}] })
})

test.each([
  [
    'comma-separated text',
    'csv',
    '\ufeffName,"a, ""b""\nc"\r\n00123,2024-01-31,123456789012345678',
    ['Name', 'a, "b"\nc'],
    ['00123', '2024-01-31', '123456789012345678'],
  ],
  ['text that names its separator', 'csv', 'sep=;\r\n1,5;=1+1\r\n', ['1,5', '=1+1'], undefined],
  ['text that looks like another format', 'csv', 'TABLE\tPK\n<b>\t{\\rtf', ['TABLE', 'PK'], ['<b>', '{\\rtf']],
  ['an HTML table under the name of a text', 'csv', '<table><tr><td>a,b</td></tr></table>\n', ['a,b'], undefined],
  ['text that begins with a tag', 'csv', '<table>,rows of cells', ['<table>', 'rows of cells'], undefined],
  ['a list of tags', 'csv', '<a>,<b>\n<table>,<tr>', ['<a>', '<b>'], ['<table>', '<tr>']],
  [
    'an HTML table under the name of a workbook',
    'xls',
    '<table><tr><td>one</td><td>two</td></tr></table>',
    ['one', 'two'],
    undefined,
  ],
])('%s shows as it is written', async (_what, type, text, first, second) => {
  const { data } = await (await open(toBytes(text), type)).readPage()
  expect([data[0], data[1]]).toEqual([first, second])
})

const whole = createWorkbookFile({ sheets: [{ name: 'A', cells: `<row>${textCell('A1', 'x')}</row>` }] })
test.each([
  ['a file cut short', whole.slice(0, 900), 'damaged'],
  ['an empty file', new ArrayBuffer(0), 'damaged'],
  ['bytes that mean nothing', toBytes('garbage\x00\x01'), 'damaged'],
  ['a PDF under the name of a workbook', toBytes('%PDF-1.7 …'), 'not-a-spreadsheet'],
  ['an old text document', compoundFile({ WordDocument: new Uint8Array(9) }).buffer, 'not-a-spreadsheet'],
  ['an old workbook of zeros', compoundFile({ Workbook: new Uint8Array(9000) }).buffer, 'damaged'],
  ['a locked package', compoundFile({ EncryptedPackage: new Uint8Array(9) }).buffer, 'encrypted'],
])('%s is refused with its reason', async (_what, bytes, reason) => {
  expect((await open(bytes)).reply).toMatchObject({ type: 'parseError', payload: { reason } })
})

const cutSheets = '<workbook><sheets><sheet name="First" r:id="s0"/><sheet nam'
test.each([
  ['its list of sheets', { 'xl/workbook.xml': cutSheets }, '', 'Sheet2'],
  ['its list of parts', { 'xl/_rels/workbook.xml.rels': '<Relationships><Relationship Id="s0" Ta' }, '', 'Second'],
  ['what stands before the rows', {}, '<cols><col min="1" <', 'Second'],
])('a workbook that is damaged in %s shows its cells', async (_where, parts, head, second) => {
  const cells = '<row r="1"><c r="A1" t="s"><v>0</v></c></row>'
  const sheets = ['First', 'Second'].map(name => ({ name, head, cells }))
  const { reply, readPage } = await open(createWorkbookFile({ sheets, strings: '<si><t>text</t></si>', parts }))
  expect(reply.payload).toMatchObject({ sheets: [{ name: 'First' }, { name: second }] })
  expect((await readPage()).data).toEqual([['text']])
})

test('a large sheet opens with its first rows and is complete when it is read to its end', async () => {
  const rowCount = 24_000
  const rows = Array.from({ length: rowCount }, (_, row) => {
    const columns = ['A', 'B', 'C'].map(column => textCell(`${column}${row + 1}`, `a text in row ${row + 1}`)).join('')
    return `<row r="${row + 1}"${row === 20_000 ? ' ht="30"' : ''}>${columns}</row>`
  }).join('')
  const file = createWorkbookFile({
    sheets: [
      {
        name: 'Long',
        head: '<dimension ref="A1:C9000"/>',
        cells: rows,
        tail: '<mergeCells><mergeCell ref="A1:C1"/></mergeCells>',
      },
    ],
  })
  const { readPage, ask } = await open(file)
  const first = await readPage()
  expect(first).toMatchObject({
    data: { length: 500 },
    merge: [],
    meta: { complete: false, endRow: 500, totalCols: 3 },
  })
  const complete = await readPage({ whole: true })
  expect(complete.meta).toMatchObject({ complete: true, totalRows: rowCount })
  expect(complete.structure!.merge).toEqual([{ row: 0, col: 0, rowspan: 1, colspan: 3 }])
  expect((complete.structure!.rowHeights as Float32Array)[20_000]).toBe(40)
  const last = await readPage({ startRow: 23_500 })
  expect(last.data[499][2]).toBe('a text in row 24000')
  expect(last.structure).toBeUndefined()
  const [found] = await ask('searchWorkbook', { requestId: 3, query: 'row 23999' })
  expect(found!.payload).toMatchObject({ requestId: 3, matches: [{ row: 23_998, col: 0 }, { col: 1 }, { col: 2 }] })
})

test('search takes the query literally and stops at its limit', async () => {
  const cells = ['ababab', 'a cat.', 'concat', '125', '1.5', 'two  words'].map(
    (text, row) => `<row>${textCell(`A${row + 1}`, text)}</row>`,
  )
  const { ask } = await open(createWorkbookFile({ sheets: [{ name: 'A', cells: cells.join('') }] }))
  const find = async (query: string, options: object = {}) => {
    const [reply] = await ask('searchWorkbook', { query, ...options })
    return (reply!.payload as SearchReplyPayload).matches.map(({ row, matchText }) => `${row}${matchText}`)
  }
  expect(await find('AB')).toEqual(['0ab', '0ab', '0ab'])
  expect(await find('AB', { caseSensitive: true })).toEqual([])
  expect(await find('ab', { maxMatches: 2.5 })).toHaveLength(2)
  expect(await find('1.5')).toEqual(['41.5'])
  expect(await find('cat', { wholeWord: true })).toEqual(['1cat'])
  expect(await find('  two   words ')).toEqual([])
  expect(await find('  ')).toEqual([])
})

test('broken merges are repaired with one warning', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const merges = ['A1:B2', 'A1:B2', 'B2:C3', 'D1:F9', 'A9:A8', 'Z9:Z10']
    .map(ref => `<mergeCell ref="${ref}"/>`)
    .join('')
  const cells = `<row r="1"><c r="A1"><v>1</v></c></row><row r="4"><c r="E4"><v>1</v></c></row>`
  const { readPage } = await open(
    createWorkbookFile({ sheets: [{ name: 'A', cells, tail: `<mergeCells>${merges}</mergeCells>` }] }),
  )
  expect((await readPage()).merge).toEqual([
    { row: 0, col: 0, rowspan: 2, colspan: 2 },
    { row: 0, col: 3, rowspan: 4, colspan: 2 },
  ])
  expect(warn.mock.calls.flat().filter(text => String(text).includes('merge metadata'))).toHaveLength(1)
})

const openDocument = (rows: string, styles = '') => {
  const parts = {
    mimetype: 'application/vnd.oasis.opendocument.spreadsheet',
    'META-INF/manifest.xml': '<manifest:manifest/>',
    'styles.xml': '<office:document-styles/>',
    'content.xml': `<office:document-content><office:automatic-styles>${styles}</office:automatic-styles><office:body><office:spreadsheet><table:table table:name="A">${rows}</table:table></office:spreadsheet></office:body></office:document-content>`,
  }
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)]))).buffer
}
const cell = (repeat: string) =>
  `<table:table-cell office:value-type="string" ${repeat}><text:p>a</text:p></table:table-cell>`

test('a sheet whose name was misread is named by its place', async () => {
  const names = ['Sound', 'Id2\u0006\0Sheet2']
  const sheet = { '!ref': 'A1', A1: { t: 'n', v: 1 } }
  const book = { SheetNames: names, Sheets: Object.fromEntries(names.map(name => [name, sheet])) }
  const { reply } = await open(write(book, { type: 'array', bookType: 'xlsb' }), 'xlsb')
  expect(reply.payload).toMatchObject({ sheets: [{ name: 'Sound' }, { name: 'Sheet2' }] })
})

test('an OpenDocument spreadsheet has its fonts, fills, lines and sizes', async () => {
  const style = (family: string, name: string, properties: string, parent = '') =>
    `<style:style style:family="${family}" style:name="${name}" ${parent && `style:parent-style-name="${parent}"`}>${properties}</style:style>`
  const styles = [
    style('table-column', 'co', '<style:table-column-properties style:column-width="1in"/>'),
    style('table-row', 'ro', '<style:table-row-properties style:row-height="0.5in"/>'),
    style('table-cell', 'base', '<style:text-properties fo:font-weight="bold" fo:font-size="12pt"/>'),
    style(
      'table-cell',
      'own',
      '<style:table-cell-properties fo:background-color="#ffcc00" fo:border-top="0.06pt solid #ff0000" fo:wrap-option="wrap" style:rotation-angle="270"/><style:paragraph-properties fo:text-align="end"/>',
      'base',
    ),
  ]
  const row = `<table:table-row table:style-name="ro">${cell('table:style-name="own"')}${cell('')}<table:table-cell table:style-name="own"/></table:table-row>`
  const columns =
    '<table:table-column table:style-name="co" table:number-columns-repeated="16384" table:default-cell-style-name="base"/>'
  const rest =
    '<table:table-row table:number-rows-repeated="1048575"><table:table-cell table:number-columns-repeated="16384"/></table:table-row>'
  const { readPage } = await open(openDocument(columns + row + rest, styles.join('')) as ArrayBuffer, 'ods')
  const page = await readPage()
  const look = {
    backgroundColor: '#FFCC00',
    fontWeight: 'bold',
    fontSize: '16px',
    textRotation: 180,
    borderTopWidth: '1px',
  }
  expect(page.cell).toMatchObject({
    '0-0': { className: 'htRight htWrap', style: look },
    '0-1': { style: { fontWeight: 'bold', fontSize: '16px' } },
    '0-2': { style: look },
  })
  expect(page.structure).toMatchObject({ colWidths: [96, 96, 96], rowHeights: Float32Array.of(48) })
})

const relationships = (id: string, type: string, target: string) =>
  `<Relationships><Relationship Id="${id}" Type="/${type}" Target="${target}"/></Relationships>`

/** The picture "p" at the beginning of a row. */
const pictureAnchor = (row: number) =>
  `<xdr:oneCellAnchor><xdr:from><xdr:col>0</xdr:col><xdr:row>${row}</xdr:row></xdr:from><xdr:ext cx="9525" cy="9525"/><xdr:pic><a:blip r:embed="p"/></xdr:pic></xdr:oneCellAnchor>`

test('a workbook of binary records has its fonts, fills, lines, heights and pictures', async () => {
  const color = (type: number, index: number, rgb = [0, 0, 0]) => [type << 1, index, 0, 0, ...rgb, 255]
  const automatic = color(0, 0)
  const long = (value: number) => [value, 0, 0, 0]
  const line = (style: number, ...rest: number[]) => [style, 0, ...rest]
  const name = [...'Arial'].flatMap(letter => [letter.charCodeAt(0), 0])
  const record = (type: number, ...bytes: number[]) => [
    ...(type < 128 ? [type] : [(type & 127) | 128, type >> 7]),
    bytes.length,
    ...bytes,
  ]
  const styles = [
    record(43, 240, 0, 2, 0, 0xbc, 2, 0, 0, 1, 2, 0, 0, ...color(2, 0, [255, 0, 0]), 0, ...long(5), ...name),
    record(45, ...long(1), ...color(3, 4), ...automatic),
    record(46, 0, ...line(2, ...color(1, 10)), ...[1, 2, 3, 4].flatMap(() => line(0, ...automatic))),
    record(617, ...long(2)),
    record(47, ...Array(12).fill(0), 0x10, 0x10, 0, 0),
    record(47, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x4a, 0x10, 0, 0),
    record(618),
  ]
  const sheet = { '!ref': 'A1', '!rows': [{ hpt: 30 }], A1: { t: 'n', v: 1, z: '0.00' } }
  const parts = unzipSync(
    new Uint8Array(write({ SheetNames: ['A'], Sheets: { A: sheet } }, { type: 'array', bookType: 'xlsb' })),
  )
  Object.assign(parts, {
    'xl/styles.bin': Uint8Array.from(styles.flat()),
    'xl/worksheets/_rels/sheet1.bin.rels': strToU8(relationships('d', 'drawing', '../d.xml')),
    'xl/d.xml': strToU8(`<xdr:wsDr>${pictureAnchor(0)}</xdr:wsDr>`),
    'xl/_rels/d.xml.rels': strToU8(relationships('p', 'image', 'p.png')),
    'xl/p.png': new Uint8Array(9),
  })
  const { readPage } = await open(zipSync(parts).buffer as ArrayBuffer, 'xlsb')
  const page = await readPage()
  expect(page.cell['0-0']).toMatchObject({
    className: 'htCenter htMiddle htWrap',
    style: {
      backgroundColor: '#4F81BD',
      color: '#FF0000',
      fontFamily: 'Arial',
      fontSize: '16px',
      fontStyle: 'italic',
      fontWeight: 'bold',
      textDecoration: 'underline',
      borderTopWidth: '2px',
      borderTopColor: '#FF0000',
    },
  })
  expect(page.structure!.rowHeights).toEqual(Float32Array.of(40))
  expect(page.structure!.images).toHaveLength(1)
})

const xmlWorkbook = (rows: string) =>
  `<?xml version="1.0"?><Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet" xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet"><Worksheet ss:Name="A"><Table>${rows}</Table></Worksheet></Workbook>`
const far = 2_000_000_000

const wholeGrid = `<table:table-row table:number-rows-repeated="1048576">${cell('table:number-columns-repeated="16384"')}</table:table-row>`
const data = '<Data ss:Type="String">a</Data>'
const merged = `<Cell ss:MergeDown="${far}" ss:MergeAcross="${far}">${data}</Cell>`

// Each of these would have the library make billions of cells.
test.each([
  ['repeats a cell over the whole grid', 'ods', openDocument(wholeGrid)],
  [
    'repeats a cell beyond the grid',
    'ods',
    openDocument(`<table:table-row>${cell(`table:number-columns-repeated="${far}"`)}</table:table-row>`),
  ],
  [
    'repeats a row with a damaged cell',
    'ods',
    openDocument(
      `<table:table-row>${cell('')}</table:table-row><table:table-row><table:table-cell table:number-columns-repeated="16384"/></table:table-row>${wholeGrid.replace('<table:table-cell ', '<table:table-cel')}`,
    ),
  ],
  ['names a row that no grid has', 'xls', xmlWorkbook(`<Row ss:Index="${far}"><Cell>${data}</Cell></Row>`)],
  ['spans more than a grid has', 'xls', xmlWorkbook(`<Column ss:Span="${far}"/><Row>${merged}</Row>`)],
  ['spans more than a table has', 'xls', `<table><tr><td colspan="${far}" rowspan=${far}>a</td></tr></table>`],
  ['links to far cells', 'xlsx', `ID;PWXL\nF;W1 ${far} 10\nC;Y1;X1;K"a"\nC;Y${far};X1;K"b"\nE\n`],
  ['has more columns than a grid', 'csv', `a${','.repeat(100_000)}`],
])('a small file that %s (.%s) shows what has room', async (_what, type, content) => {
  const { readPage } = await open(typeof content === 'string' ? toBytes(content) : (content as ArrayBuffer), type)
  const [first] = (await readPage()).data
  expect(first![0]).toBe('a')
  expect(first!.length).toBeLessThanOrEqual(16_384)
})

test('a workbook that keeps its tables in archives of objects opens', async () => {
  const book = { SheetNames: ['A'], Sheets: { A: { '!ref': 'A1', A1: { t: 's', v: 'a' } } } }
  const file = write(book, { type: 'array', bookType: 'numbers', numbers: objectArchives })
  expect((await (await open(file, 'numbers')).readPage()).data).toEqual([['a']])
})

test('a damaged workbook of binary records shows what is left of it, or fails', async () => {
  const book = { SheetNames: ['A'], Sheets: { A: { '!ref': 'A1', A1: { t: 's', v: 'a' } } } }
  const parts = unzipSync(new Uint8Array(write(book, { type: 'array', bookType: 'xlsb', bookSST: true })))
  const [far, endless] = [
    [0, 12, 240, 255, 255, 255, 0, 0, 0, 0, 0, 0, 0, 16], // A hidden row that no grid has.
    [19, 5, 0, 255, 255, 255, 255], // A text of four billion letters.
  ]
  const wide = [60, 18, 0, 0, 0, 0, 255, 255, 255, 255, ...Array(10).fill(0)] // Four billion columns.
  // A link from all cells that a record can name.
  const linked = [238, 3, 32, ...[0, 255, 0, 255].flatMap(byte => [byte, byte, byte, 0]), ...Array(16).fill(0)]
  const sheet = parts['xl/worksheets/sheet1.bin']
  const file = zipSync({
    ...parts,
    'xl/worksheets/sheet1.bin': Uint8Array.from([...far, ...wide, ...linked, ...sheet]),
  }).buffer
  openZip(file as ArrayBuffer)
    .packed('xl/styles.bin')!
    .bytes.fill(0)
  const { readPage } = await open(file as ArrayBuffer, 'xlsb')
  expect((await readPage()).data).toEqual([['a']])
  // Thousands of texts that all begin inside of each other.
  const nested = Array(9000).fill([19, 5, 0, 0, 80, 0, 0]).flat()
  for (const texts of [endless, nested]) {
    const cut = zipSync({ ...parts, 'xl/sharedStrings.bin': Uint8Array.from(texts) })
    expect((await open(cut.buffer as ArrayBuffer, 'xlsb')).reply.type).toBe('parseError')
  }
  // The name of the sheet, millions of letters long.
  const names = parts['xl/workbook.bin']
  names[names.findIndex((_, at) => `${names.subarray(at, at + 6)}` === '1,0,0,0,65,0') + 2] = 255
  const misnamed = await open(zipSync(parts).buffer as ArrayBuffer, 'xlsb')
  expect(misnamed.reply.payload).toMatchObject({ sheets: [{ name: 'Sheet1', rowCount: 1 }] })
})

test('a large picture that shows in thousands of places shows in the first of them', async () => {
  const file = createWorkbookFile({
    sheets: [{ name: 'A', cells: `<row r="1">${textCell('A1', 'a')}</row>`, links: { d: ['drawing', '../d.xml'] } }],
    parts: {
      'xl/d.xml': `<xdr:wsDr>${Array.from({ length: 3000 }, (_, row) => pictureAnchor(row)).join('')}</xdr:wsDr>`,
      'xl/_rels/d.xml.rels': relationships('p', 'image', 'p.png'),
      'xl/p.png': new Uint8Array(100_000),
    },
  })
  const { readPage } = await open(file)
  const images = (await readPage()).structure!.images!
  expect(images.length).toBeGreaterThan(100)
  expect(images.length).toBeLessThan(1000)
})
