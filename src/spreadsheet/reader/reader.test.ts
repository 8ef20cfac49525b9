/*
 * Tests the way from cells, runs of text, pictures and charts to HTML, and the reading of a chart
 * part. Small builders make sheets in memory, `write` turns them into markup without the page
 * around it, and the tests look for pieces of that markup. Much of the input is hostile or out of
 * range on purpose, so the expected strings also fix what must be dropped, capped or escaped.
 */
import { expect, test } from 'vitest'
import { type CellRecord, createMemoryRows, createSheet } from '../worker/sheet'
import { readChartPart } from './chart-model'
import { filterRichText, richTextToHtml } from './rich-text-html'
import { type HtmlSheet, sheet_to_html } from './sheet-html'

type TestCell = CellRecord & { h?: string; l?: { Target: string } }

/**
 * The place of a row in the array is its row number. `change` comes last, so a test can also
 * replace the rows, as it must to give them heights.
 */
const sheetOf = (rows: (TestCell | undefined)[][], change: Partial<HtmlSheet> = {}): HtmlSheet => ({
  ...createSheet('A', createMemoryRows(new Map(rows.map((cells, row) => [row, { cells }])))),
  ...change,
})

const text = (w: string, more: Partial<TestCell> = {}): TestCell => ({ t: 's', v: w, w, ...more })
/**
 * Empty header and footer leave the table alone in the result. An option given as undefined still
 * overrides them, which brings the default page back.
 */
const write = (sheet: HtmlSheet, options = {}) => sheet_to_html(sheet, { header: '', footer: '', ...options })

test('runs of text become a few harmless tags', () => {
  // The size 500 is capped at 409, and 'singleAccounting' is left out because it isn't spelled
  // like the allowed underline styles. The size 'x' is no number, so that span has an empty style,
  // and the run without text writes nothing.
  const runs = [
    { v: 'a<b' },
    { v: 'c', s: { b: true, i: true, sz: 500, uval: 'singleAccounting', u: true } },
    { v: 'd', s: { valign: 'super', sz: 'x' } },
    { s: { b: true } },
  ]
  const html =
    'a&lt;b<span style="text-decoration: underline;font-size:409pt;"><b><i>c</i></b></span><span style=""><sup>d</sup></span>'
  expect(richTextToHtml(runs)).toBe(html)
  // The filter must keep what the writer makes. It only trims the parts of a declaration, so the
  // one space after a colon goes.
  expect(filterRichText(html)).toBe(html.replace(': ', ':'))
})

test.each([
  ['<script>x</script>', '&lt;script&gt;x&lt;/script&gt;'],
  ['<span style="color:red;font-size:9pt">', '<span style="font-size:9pt;">'],
  ['a<BR >b', 'a<br/>b'],
  // What follows in the page must not complete a tag.
  ['<img src=x onerror=y <b', '&lt;img src=x onerror=y &lt;b'],
])('foreign markup %s is made harmless', (html, expected) => expect(filterRichText(html)).toBe(expected))

test('cells are written with their spans, links and data', () => {
  // B1 is empty because the merge below covers it. The tab in C1's link is removed before its
  // scheme is compared, so it can't hide the script.
  const cells = [
    [
      text('a & b', { l: { Target: 'mailto:a@b.c' } }),
      undefined,
      text('x', { l: { Target: 'java\tscript:alert(1)' } }),
    ],
    [{ t: 'n', v: Number.POSITIVE_INFINITY, f: '1/0' } as TestCell],
  ]
  const html = write(sheetOf(cells, { merges: [{ s: { r: 0, c: 0 }, e: { r: 0, c: 1 } }] }))
  expect(html).toContain(
    '<td colspan="2" data-t="s" data-v="a &amp; b" id="tabex-A1" style="white-space:pre;overflow:visible"><a href="mailto:a@b.c">a &amp; b</a></td>',
  )
  // The refused link leaves the plain text directly in the cell, without an anchor.
  expect(html).toMatch(/id="tabex-C1"[^>]*>x</)
  // An infinite number is turned into an error before it is written, so both the data and the text
  // show it.
  expect(html).toMatch(/data-v="#DIV\/0!" data-f="1\/0"[^>]*>#DIV\/0!</)
  expect(html).not.toContain('tabex-B1')
})

test('cells are written in their styles and made to fit', () => {
  const style = {
    font: { name: 'A"b', sz: 500, bold: true },
    fill: { patternType: 'solid', fgColor: { rgb: 'FF0000' } },
    border: { top: { style: 'mediumDashed' } },
    alignment: { horizontal: 'center', vertical: 'center', textRotation: 45 },
  }
  const small = { font: { sz: 10 }, alignment: { shrinkToFit: true } }
  const columns = [{ width: 10 }, { width: 10 }]
  const sheet = sheetOf([[text('a', { s: style }), text('m'.repeat(100), { s: small })]], { columns })
  // `browserPixels` also hands the column widths to the row writer. Without them `shrinkToFit` has
  // no width to compare with and leaves the size alone.
  const html = write(sheet, { cellStyles: true, browserPixels: true })
  // The second text needs more than four times its 70px, so the lower limit of a quarter applies:
  // 10pt * 0.25 = 2.5pt.
  for (const declaration of [
    'font-family:&quot;Ab&quot;;font-size:409pt;font-weight:bold',
    'background-color:#FF0000;text-align:center;vertical-align:middle;transform:rotate(-45deg)',
    'border-top:2px dashed #000000',
    'font-size:2.5pt',
    '<col style="width:70px"/>',
  ]) {
    expect(html).toContain(declaration)
  }
})

// Each case looks for one piece of the markup. The editable one has neither data nor link although
// its cell has a link, and `autoFit` turns on pixel sizes by itself, hence the row height.
test.each<[object, string]>([
  [{ header: undefined, footer: undefined }, '<html><head><meta charset="utf-8"/>'],
  [{ id: 'x' }, '<table id="x"><tr><td data-t="s" data-v="a long text" id="x-A1"'],
  [
    { editable: true },
    '<td id="tabex-A1" style="white-space:pre;overflow:visible"><span contenteditable="true">a long text<',
  ],
  [{ overflow: 'clip' }, 'white-space:pre;overflow:hidden;text-overflow:clip'],
  [{ autoFit: true }, 'table-layout:fixed"><colgroup><col style="width:72px"/></colgroup><tr style="height:20px">'],
  [{}, '<tr style="display:none"><td data-t="s" data-v="hidden"'],
])('a sheet is written with %j', (options, expected) => {
  const cells = [text('a long text', { l: { Target: 'https://a.b/' } }), text('hidden')]
  // NaN means that a row has no height of its own, so the default of 20px is written; 0 hides the
  // row.
  const rows = createMemoryRows(
    new Map(cells.map((cell, row) => [row, { cells: [cell] }])),
    Float32Array.of(Number.NaN, 0),
  )
  expect(write(sheetOf([], { rows }), options)).toContain(expected)
})

test('pictures and charts lie over the table, without markup of the file', () => {
  // At 9525 units to a pixel this is 10px from the left, 200px wide and 150px high.
  const anchor = { pos: { x: 95250, y: 0 }, ext: { cx: 1905000, cy: 1428750 } }
  const picture = (src: string) => ({ id: 'p', src, anchor })
  const series = [{ name: '<b>', data: [1, -2], cat: { values: ['<i>', 'b'] } }]
  const sheet = sheetOf([[text('a')]], {
    pictures: [picture('data:image/png;base64,AA=='), picture('data:text/html;base64,AA==')],
    charts: [{ id: 'c', anchor, model: { type: 'barChart', title: 'A & B', series } }],
  })
  const html = write(sheet, { drawings: true, charts: true })
  // Only data of an image type is drawn, so the picture with text/html is left out.
  expect(html.match(/<img/g)).toHaveLength(1)
  expect(html).toContain('left:10px;top:0px;width:200px;height:150px')
  expect(html).toContain('A &amp; B')
  expect(html.match(/<rect/g)).toHaveLength(3)
  // The names of the series and the category are tags, which may appear only escaped.
  expect(html).not.toMatch(/<[bi]>/)
})

test('a chart part gives its kinds, series and legend', () => {
  // Each value becomes a point numbered by its place among the arguments.
  const points = (...values: string[]) =>
    values.map((value, idx) => `<c:pt idx="${idx}"><c:v>${value}</c:v></c:pt>`).join('')
  const series = `<c:ser><c:tx><c:strRef><c:strCache>${points('Sales')}</c:strCache></c:strRef></c:tx><c:cat><c:strLit>${points('a', 'b')}</c:strLit></c:cat><c:val><c:numRef><c:numCache>${points('1', '2.5')}</c:numCache></c:numRef></c:val></c:ser>`
  // The line chart comes first here, but the bar chart must come first in the model and give it
  // its type.
  const part = `<c:chartSpace xmlns:c="c" xmlns:a="a"><c:chart><c:title><a:t>Title</a:t></c:title><c:plotArea><c:lineChart>${series}</c:lineChart><c:barChart><c:grouping val="clustered"/>${series}</c:barChart></c:plotArea><c:legend/></c:chart></c:chartSpace>`
  // The model may have more fields than these, but its series must be exactly two. Values become
  // numbers, while categories stay text.
  expect(readChartPart(part, 'xl/charts/chart1.xml', [])).toMatchObject({
    type: 'barChart',
    title: 'Title',
    grouping: 'clustered',
    legend: {},
    series: [
      { chartType: 'barChart', name: 'Sales', val: { values: [1, 2.5] }, cat: { values: ['a', 'b'] } },
      { chartType: 'lineChart' },
    ],
  })
})
