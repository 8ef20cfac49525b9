/*
 * Builds small workbooks in memory, sends them through the workbook and sheet parsers, and checks
 * the pictures and charts in the reply. Helpers write the XML of relationships, anchors and
 * charts. A drawing names its pictures and charts by relationship ids, which `links` hands out by
 * position, so the order of its arguments must match the ids in the markup. Expected pixels rest
 * on 9525 EMU to a pixel and on default cells of 64 by 20.
 */
import { expect, test, vi } from 'vitest'
import type { PageReplyPayload } from '../protocol'
import { createWorkbookFile } from '../test-workbook'
import { parseChartRange } from './charts'
import { createSpreadsheetParserContext, parseSpreadsheetSheet, parseSpreadsheetWorkbook } from './requests'

/**
 * The context carries the parsed workbook from the first call to the second, so their order
 * matters.
 */
const readPage = async (file: ArrayBuffer) => {
  const context = createSpreadsheetParserContext()
  await parseSpreadsheetWorkbook(context, file, { fileType: 'xlsx' })
  const [reply] = await parseSpreadsheetSheet(context, { sheet: 0 })
  return (reply!.payload as PageReplyPayload).sheetData
}

const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const links = (...targets: [string, string][]) =>
  `<Relationships>${targets.map(([type, target], index) => `<Relationship Id="r${index}" Type="${office}/${type}" Target="${target}"/>`).join('')}</Relationships>`
/**
 * The column offset of 95250 EMU makes 10 pixels, so an object from column 0 is expected at left
 * 10 and one from column 1 at 64 + 10 = 74.
 */
const marker = (name: string, col: number, row: number) =>
  `<xdr:${name}><xdr:col>${col}</xdr:col><xdr:colOff>95250</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`
const values = [4, 5, 6]
  .map((value, row) => `<row r="${row + 1}"><c r="A${row + 1}"><v>${value}</v></c></row>`)
  .join('')

/**
 * The fill is accent2 and the outline black, so the expected colours show that the fill decides
 * and the outline doesn't.
 */
const series = (inside: string) =>
  `<c:ser><c:tx><c:v>Sales</c:v></c:tx><c:spPr><a:gradFill><a:gs><a:schemeClr val="accent2"/></a:gs></a:gradFill><a:ln><a:solidFill><a:srgbClr val="000000"/></a:solidFill></a:ln></c:spPr>${inside}</c:ser>`
/**
 * The title comes in two runs, which are expected back with a space between them. The line chart
 * after the group has a series without values; the tests expect one series, so that one has to be
 * dropped.
 */
const chartOf = (group: string) => `<c:chartSpace><c:chart>
  <c:title><c:tx><c:rich><a:p><a:r><a:t>By</a:t></a:r><a:r><a:t>month</a:t></a:r></a:p></c:rich></c:tx></c:title>
  <c:plotArea>${group}<c:lineChart>${series('')}</c:lineChart></c:plotArea><c:legend><c:legendPos val="tr"/></c:legend></c:chart></c:chartSpace>`

test('pictures and charts lie where their anchors say', async () => {
  // The absolute anchor points to an id that has no relationship. It must be left out without harm
  // to the other two.
  const drawing = `<xdr:wsDr>
    <xdr:twoCellAnchor>${marker('from', 1, 2)}${marker('to', 3, 4)}<xdr:pic><xdr:blipFill><a:blip r:embed="r0"/></xdr:blipFill></xdr:pic></xdr:twoCellAnchor>
    <xdr:oneCellAnchor>${marker('from', 0, 0)}<xdr:ext cx="952500" cy="476250"/><xdr:graphicFrame><xdr:cNvPr name="Chart 1"/><c:chart r:id="r1"/></xdr:graphicFrame></xdr:oneCellAnchor>
    <xdr:absoluteAnchor><xdr:pic><a:blip r:embed="missing"/></xdr:pic></xdr:absoluteAnchor></xdr:wsDr>`
  const { structure } = await readPage(
    createWorkbookFile({
      sheets: [{ name: 'My Sheet', cells: values, links: { d: ['drawing', '../drawings/drawing1.xml'] } }],
      parts: {
        'xl/drawings/drawing1.xml': drawing,
        'xl/drawings/_rels/drawing1.xml.rels': links(['image', '../media/a.png'], ['chart', '/xl/charts/chart1.xml']),
        'xl/media/a.png': new Uint8Array([1, 2, 3]),
        'xl/charts/chart1.xml': chartOf(
          `<c:barChart><c:barDir val="col"/>${series("<c:val><c:numRef><c:f>'My Sheet'!$A$1:$A$3</c:f></c:numRef></c:val>")}</c:barChart>`,
        ),
      },
    }),
  )
  // From column 1 to 3 and row 2 to 4 with equal offsets: 2 × 64 = 128 wide and 2 × 20 = 40 high,
  // with two rows of 20 above.
  const place = { left: 74, top: 40, width: 128, height: 40, row: 2, col: 1 }
  expect(structure!.images).toEqual([
    { id: 'r0', src: 'data:image/png;base64,AQID', contentType: 'image/png', ...place },
  ])
  // The size comes from the extent: 952500 / 9525 = 100 and 476250 / 9525 = 50. Without a theme
  // accent2 is #ed7d31, and without categories the points are numbered from 1.
  expect(structure!.charts).toMatchObject([
    {
      id: 'Chart 1',
      type: 'bar',
      barDirection: 'column',
      title: 'By month',
      legendPosition: 'top',
      series: [{ name: 'Sales', values: [4, 5, 6], categories: ['1', '2', '3'], color: '#ed7d31' }],
      left: 10,
      width: 100,
      height: 50,
    },
  ])
})

test('a chart has the colours of its workbook, and dates as the cells show them', async () => {
  const accents = ['4F81BD', 'C0504D', '9BBB59', '8064A2', '4BACC6', 'F79646']
  const scheme = accents.map(
    (digits, index) => `<a:accent${index + 1}><a:srgbClr val="${digits}"/></a:accent${index + 1}>`,
  )
  // Serial 41275 is 1 January 2013 when days count from 1900. The second point has a format of its
  // own, which goes before that of the cache, so 0.125 shows as 12.5%.
  const dates =
    '<c:formatCode>m/d/yyyy</c:formatCode><c:pt idx="0"><c:v>41275</c:v></c:pt><c:pt idx="1" formatCode="0.0%"><c:v>0.125</c:v></c:pt>'
  const chart = chartOf(
    `<c:lineChart>${series(`<c:cat><c:numRef><c:numCache>${dates}</c:numCache></c:numRef></c:cat><c:val><c:numLit><c:pt idx="0"><c:v>7</c:v></c:pt></c:numLit></c:val>`)}</c:lineChart>`,
  )
  const { structure } = await readPage(
    createWorkbookFile({
      sheets: [{ name: 'A', cells: values, links: { d: ['drawing', '../drawings/drawing1.xml'] } }],
      workbookLinks: { theme: ['theme', 'theme.xml'] },
      parts: {
        'xl/theme.xml': `<a:theme><a:themeElements><a:clrScheme>${scheme.join('')}</a:clrScheme></a:themeElements></a:theme>`,
        'xl/drawings/drawing1.xml': `<xdr:wsDr><xdr:oneCellAnchor>${marker('from', 0, 0)}<c:chart r:id="r0"/></xdr:oneCellAnchor></xdr:wsDr>`,
        'xl/drawings/_rels/drawing1.xml.rels': links(['chart', '/xl/charts/chart1.xml']),
        'xl/charts/chart1.xml': chart,
      },
    }),
  )
  expect(structure!.charts).toMatchObject([
    {
      palette: accents.map(digits => `#${digits.toLowerCase()}`),
      series: [{ color: '#c0504d', categories: ['1/1/2013', '12.5%'] }],
    },
  ])
})

test('a chart is read once for all places where it stands, and a damaged one costs only itself', async () => {
  const chart = (id: string) => `<xdr:oneCellAnchor>${marker('from', 0, 0)}<c:chart r:id="${id}"/></xdr:oneCellAnchor>`
  const { structure } = await readPage(
    createWorkbookFile({
      sheets: [{ name: 'A', cells: values, links: { d: ['drawing', '../drawings/drawing1.xml'] } }],
      parts: {
        'xl/drawings/drawing1.xml': `<xdr:wsDr>${chart('r0')}${chart('r1')}${chart('r0')}</xdr:wsDr>`,
        'xl/drawings/_rels/drawing1.xml.rels': links(['chart', '/xl/charts/a.xml'], ['chart', '/xl/charts/b.xml']),
        'xl/charts/a.xml': chartOf(
          `<c:barChart>${series('<c:val><c:numLit><c:pt idx="0"/></c:numLit></c:val>')}</c:barChart>`,
        ),
        'xl/charts/b.xml': '<c:chartSpace>',
      },
    }),
  )
  const [first, second, ...more] = structure!.charts!
  // `toBe` compares identity: both places share one series array, as they do when the model is
  // read once and spread into each. The unclosed b.xml leaves no third entry.
  expect(second.series).toBe(first.series)
  expect(more).toEqual([])
})

test('pictures that are hidden or have no width show nowhere', async () => {
  // With a target column of 1 both edges meet and the extent is 0, so the picture is flat. The
  // `a:ext` with a uri comes before the real one and has no cx; taken for the size, it would hide
  // that flatness.
  const picture = (to: number, properties = '') =>
    `<xdr:twoCellAnchor>${marker('from', 1, 0)}${marker('to', to, 4)}<xdr:pic><xdr:cNvPr name="P" ${properties}/><a:blip r:embed="r0"><a:extLst><a:ext uri="u"/></a:extLst></a:blip><a:xfrm><a:ext cx="${to === 1 ? 0 : 9525}" cy="9525"/></a:xfrm></xdr:pic></xdr:twoCellAnchor>`
  const { structure } = await readPage(
    createWorkbookFile({
      sheets: [{ name: 'A', cells: values, links: { d: ['drawing', '../drawings/drawing1.xml'] } }],
      parts: {
        'xl/drawings/drawing1.xml': `<xdr:wsDr>${picture(1)}${picture(2, 'hidden="1"')}${picture(3)}</xdr:wsDr>`,
        'xl/drawings/_rels/drawing1.xml.rels': links(['image', '../media/a.png']),
        'xl/media/a.png': new Uint8Array([1]),
      },
    }),
  )
  // The third picture is left. Its width is that of the two columns between its markers, 2 × 64,
  // and not the single pixel of its own extent.
  expect(structure!.images).toMatchObject([{ width: 128 }])
})

test('a broken drawing costs the sheet nothing but the drawing', async () => {
  // The spy keeps the expected warning out of the test output and counts it.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const file = createWorkbookFile({
    sheets: [{ name: 'A', cells: values, links: { d: ['drawing', '../drawings/drawing1.xml'] } }],
    parts: { 'xl/drawings/drawing1.xml': '<xdr:wsDr><xdr:twoCellAnchor>' },
  })
  expect((await readPage(file)).data).toEqual([['4'], ['5'], ['6']])
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})

test('a picture takes the place of the text of its cell', async () => {
  // The first argument of DISPIMG matches the `cNvPr` name of a picture in a part that hangs on
  // the workbook, not on a drawing of the sheet.
  const { data, structure } = await readPage(
    createWorkbookFile({
      sheets: [
        {
          name: 'A',
          cells: `<row r="1"><c r="A1"/><c r="B1" t="str"><f>IF(1,_xlfn.DISPIMG("ID_7F3A",1))</f><v>=DISPIMG</v></c><c r="C1"><v>1</v></c></row>`,
        },
      ],
      workbookLinks: { images: ['http://maker.example/officeDocument/2017/relationships/cellImage', 'cellimages.xml'] },
      parts: {
        'xl/cellimages.xml':
          '<etc:cellImages><etc:cellImage><xdr:pic><xdr:cNvPr name="ID_7F3A"/><a:blip r:embed="r0"/></xdr:pic></etc:cellImage></etc:cellImages>',
        'xl/_rels/cellimages.xml.rels': links(['image', 'media/a.png']),
        'xl/media/a.png': new Uint8Array([1]),
      },
    }),
  )
  expect(data).toEqual([['', '', '1']])
  // The picture fills its cell: B1 starts one column of 64 in and measures 64 by 20.
  expect(structure!.images).toMatchObject([
    { id: 'cell-image-B1-ID_7F3A', src: 'data:image/png;base64,AQ==', left: 64, top: 0, width: 64, height: 20 },
  ])
})

// Corners may come in any order and are sorted, counted from 0. Refused are other workbooks,
// columns past XFD, references without a sheet, and a range over the whole sheet, though both of
// its corners exist.
test.each([
  ["'It''s'!$B$2:A1", { sheetName: "It's", s: { r: 0, c: 0 }, e: { r: 1, c: 1 } }],
  ['=Data!C3', { sheetName: 'Data', s: { r: 2, c: 2 }, e: { r: 2, c: 2 } }],
  ['[1]Data!A1:A3', undefined],
  ['Data!A1:XFE1', undefined],
  ['Data!A1:XFD1048576', undefined],
  ['A1:A3', undefined],
])('the reference %s', (reference, range) => expect(parseChartRange(reference)).toEqual(range))
