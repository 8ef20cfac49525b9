/*
 * Builds small workbooks in memory, one in the old binary form and one as a package, and checks
 * the charts that `readCharts` gives for each sheet. The package's charts then go on to
 * `sheet_to_html`, which shows that the result fits there as it is. Bytes of neither form must be
 * rejected.
 */
import { expect, test, vi } from 'vitest'
import { createWorkbookFile } from '../test-workbook'
import { art, cellFormat, createXlsFile, f64, font, record, text, u16 } from '../worker/xls/test-xls'
import { readCharts, utils } from './index'

const number = (row: number, column: number, value: number) => record('Number', u16(row, column, 0), f64(value))

test('an old workbook gives its charts with the numbers of its cells', async () => {
  // Holds no numbers or categories of its own: 5, 6, 'a' and 'b' must come from the sheet's cells.
  // Of the two 0x100d records, the one before 0x1003 comes out as the chart's title and the one
  // after it as the name of the series.
  const chart = [
    record('BOF', u16(0x600, 0x20)),
    record(0x100d, u16(0), text('Title', 1)),
    record(0x1003, u16(1, 1, 2, 2, 1, 0)),
    record(0x100d, u16(0), text('Sales', 1)),
    record(0x1018, u16(0)),
    record('EOF'),
  ]
  // The 1 and the 2 in the anchor are the column and row that the chart is expected to start from.
  const shape = art(0xf004, { version: 15 }, art(0xf010, {}, u16(0, 1, 0, 2, 0, 3, 0, 4, 0)), art(0xf011, {}))
  const drawing = art(0xf002, { version: 15 }, art(0xf003, { version: 15 }, art(0xf004, { version: 15 }), shape))
  const label = (row: number, name: string) => record('Label', u16(row, 0, 0), text(name))
  const file = createXlsFile(
    [
      { name: 'Empty', records: [] },
      {
        name: 'Sales',
        records: [
          [label(0, 'a'), number(0, 1, 5), label(1, 'b'), number(1, 1, 6)],
          record('MsoDrawing', drawing),
          record('Obj', u16(0x15, 18, 5, 7), new Uint8Array(18)),
          chart,
        ],
      },
    ],
    [font(), cellFormat()],
  )
  const charts = await readCharts(file)
  expect(charts.get('Empty')).toEqual([])
  expect(charts.get('Sales')).toMatchObject([
    {
      id: 'xls-chart-object-7',
      anchor: { from: { col: 1, row: 2 } },
      model: {
        type: 'lineChart',
        title: 'Title',
        series: [{ name: 'Sales', data: [5, 6], cat: { values: ['a', 'b'] } }],
      },
    },
  ])
})

test('the charts of a workbook are drawn with the sheet that they lie on', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  // Positions are in EMU, 9525 to a pixel: 95250 gives the 10px on the left, and 1905000 by
  // 1428750 gives the 200px by 150px that the page is checked for.
  const place = (id: string) =>
    `<xdr:absoluteAnchor><xdr:pos x="95250" y="0"/><xdr:ext cx="1905000" cy="1428750"/><xdr:graphicFrame><xdr:cNvPr name="Chart ${id}"/><c:chart r:id="${id}"/></xdr:graphicFrame></xdr:absoluteAnchor>`
  const link = (id: string) => `<Relationship Id="${id}" Type="${office}/chart" Target="../charts/${id}.xml"/>`
  const series =
    '<c:ser><c:tx><c:v>Sales</c:v></c:tx><c:val><c:numLit><c:pt idx="0"><c:v>7</c:v></c:pt></c:numLit></c:val></c:ser>'
  const chart = (content: string) =>
    `<c:chartSpace><c:chart><c:plotArea><c:barChart>${content}</c:barChart></c:plotArea></c:chart></c:chartSpace>`
  // Declares 1048576 points without holding one. Repeated 400 times, that makes 419430400 from a
  // tiny part, more than the point budget shared by the workbook's charts allows.
  const million = '<c:ser><c:val><c:numLit><c:ptCount val="1048576"/></c:numLit></c:val></c:ser>'
  const file = createWorkbookFile({
    sheets: [
      { name: 'A', cells: '' },
      { name: 'B', cells: '', links: { d: ['drawing', '../drawings/d.xml'] } },
    ],
    parts: {
      'xl/drawings/d.xml': `<xdr:wsDr>${place('one')}${place('lost')}${place('endless')}</xdr:wsDr>`,
      'xl/drawings/_rels/d.xml.rels': `<Relationships>${link('one')}${link('lost')}${link('endless')}</Relationships>`,
      'xl/charts/one.xml': chart(series),
      'xl/charts/endless.xml': chart(million.repeat(400)),
    },
  })
  const charts = await readCharts(file)
  expect(charts.get('A')).toEqual([])
  // A chart that can't be read keeps its place in the list and loses only its model. 'lost' has a
  // relationship whose target isn't in the package. Each of the two failures gives one warning,
  // which is why two are counted below.
  expect(charts.get('B')).toMatchObject([
    { id: 'Chart one', model: { type: 'barChart' } },
    { id: 'Chart lost', model: undefined },
    { id: 'Chart endless', model: undefined },
  ])
  const page = utils.sheet_to_html({ ...utils.aoa_to_sheet([['a']]), '!charts': charts.get('B') }, { charts: true })
  expect(page).toContain('left:10px;top:0px;width:200px;height:150px')
  expect(page).toContain('>Sales</text>')
  expect(warn).toHaveBeenCalledTimes(2)
  warn.mockRestore()
})

// Plain text is no ZIP package, so it is tried as an old workbook; none is found there, and the
// promise rejects.
test('other files have no charts to read', async () => {
  await expect(readCharts(new TextEncoder().encode('a,b'))).rejects.toThrow('Charts can be read from')
})
