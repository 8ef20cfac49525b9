/*
 * Follows cell looks from a workbook's markup to the page that the grid receives, and tests number
 * formats, looks and tints directly. The workbook tests share one `styles` markup, whose formats
 * the cells name by position in `s`. Inserting a format there, rather than appending it, changes
 * what the existing cells mean.
 */
import { expect, test } from 'vitest'
import type { PageReplyPayload } from '../protocol'
import { createWorkbookFile } from '../test-workbook'
import { formatCellValue } from './cell-text'
import { applyTint, INDEXED_PALETTE } from './colors'
import { numberLook } from './number-looks'
import { createSpreadsheetParserContext, parseSpreadsheetSheet, parseSpreadsheetWorkbook } from './requests'

/**
 * Both requests use one context, the workbook before the sheet, since the second names the sheet
 * just by its number.
 */
const readPage = async (file: ArrayBuffer) => {
  const context = createSpreadsheetParserContext()
  await parseSpreadsheetWorkbook(context, file, { fileType: 'xlsx' })
  const [reply] = await parseSpreadsheetSheet(context, { sheet: 0 })
  return (reply!.payload as PageReplyPayload).sheetData
}

/**
 * Cell formats by number: 0 is plain, 1 a date, 2 the kg format with font, fill, border and
 * alignment, 3 a red fill, 4 the text format and 5 superscript. The AlternateContent counts as one
 * font, taken from its Fallback, so the superscript font is number 2.
 */
const styles = `
  <numFmts><numFmt numFmtId="400" formatCode="0.0&quot; kg&quot;"/></numFmts>
  <fonts><font><sz val="11"/><name val="Calibri"/></font><AlternateContent><Choice Requires="hs"><font hs:extension="1"><b/></font></Choice><Fallback><font><b/><u/><sz val="12"/><color rgb="FF00B050"/><name val="Arial"/></font></Fallback></AlternateContent><font><vertAlign val="superscript"/></font></fonts>
  <fills><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill>
    <fill><patternFill patternType="solid"><fgColor theme="4" tint="0.4"/></patternFill></fill>
    <fill><patternFill patternType="solid"><fgColor rgb="FFFF0000"/></patternFill></fill></fills>
  <borders><border/><border><top style="medium"><color indexed="64"/></top></border></borders>
  <cellStyleXfs><xf numFmtId="0" fontId="0"/></cellStyleXfs>
  <cellXfs><xf xfId="0"/><xf numFmtId="14" xfId="0"/><xf numFmtId="400" fontId="1" fillId="2" borderId="1" xfId="0"><alignment horizontal="right" wrapText="1"/></xf><xf fillId="3" xfId="0"/><xf numFmtId="49" xfId="0"/><xf fontId="2" xfId="0"/></cellXfs>`

test('values show in their formats, cells in their styles', async () => {
  const page = await readPage(
    createWorkbookFile({
      styles,
      strings:
        '<si><t>plain</t></si><si><r><rPr><b/><color rgb="FFFF0000"/></rPr><t>red </t></r><r><t>and not</t></r></si>',
      sheets: [
        {
          name: 'A',
          head: '<sheetFormatPr defaultRowHeight="15"/><cols><col min="2" max="2" width="20"/><col min="3" max="3" hidden="1"/></cols>',
          cells: `<row r="1" ht="30"><c r="A1" s="1"><v>45322</v></c><c r="B1" s="2"><v>2.25</v></c><c r="C1" s="5" t="s"><v>1</v></c><c r="D1" t="e"><v>#N/A</v></c><c r="E1" s="4"><v>7</v></c></row>`,
        },
      ],
    }),
  )
  // 2.25 is rounded half up to 2.3 before the unit is added.
  expect(page.data).toEqual([['1/31/2024', '2.3 kg', 'red and not', '#N/A', '7']])
  // The last is a number in the format of texts.
  expect([0, 1, 2, 3, 4].map(column => page.cell[`0-${column}`].className)).toEqual([
    'htRight',
    'htRight htWrap',
    undefined,
    'htCenter',
    undefined,
  ])
  // The 12 points of the font are 16px, the medium border is 2px and solid, and its colour index
  // 64 is black.
  expect(page.cell['0-1']).toEqual({
    className: 'htRight htWrap',
    number: 'formatted',
    style: {
      backgroundColor: `#${applyTint('4472C4', 0.4)}`,
      color: '#00B050',
      fontWeight: 'bold',
      fontSize: '16px',
      fontFamily: 'Arial',
      textDecoration: 'underline',
      borderTopWidth: '2px',
      borderTopStyle: 'solid',
      borderTopColor: '#000000',
    },
  })
  // A run with properties of its own does not take on the cell's superscript; the run without any
  // does.
  expect(page.cell['0-2'].richText).toEqual([
    { text: 'red ', color: '#FF0000', bold: true },
    { text: 'and not', verticalAlign: 'super' },
  ])
  // A width of 20 comes to 140 pixels, a hidden column to 0, and columns the file does not mention
  // stay undefined. The row's 30 points are 40 pixels.
  expect(page.structure).toMatchObject({
    colWidths: [undefined, 140, 0, undefined, undefined],
    rowHeights: new Float32Array([40]),
  })
})

// Plain numbers are ids of built-in formats. 1.005 is stored slightly below its written value and
// must still round up to 1.01. For -0.99 the closest fraction with two digits is 98/99, as 99/100
// needs three.
test.each([
  [22, 45322.5, '1/31/2024 12:00'],
  [31, 45322, '1/31/2024'],
  [44, -1234.5, ' $(1,234.50)'],
  ['[$-409]0.00', 1.005, '1.01'],
  ['[$€-407] 0.0', 2, '€ 2.0'],
  ['0.000000000000000', 162.5, '162.500000000000000'],
  ['# ??/??', -0.99, '- 98/99'],
])('the format %s', (format, value, text) => expect(formatCellValue(value, format, false)).toBe(text))

// `lead` counts the characters before the filling star: a space and "$" make 2, a lone minus 1,
// and "-$" again 2. A star after the digits gives none. Colours come from the section that
// applies, so 50 meets neither condition and has no colour, and a quoted star or colour is mere
// text.
test.each([
  ['_("$"* #,##0.00_);_("$"* \\(#,##0.00\\)', 3, { lead: 2 }],
  ['_-* 0 €;-* 0 €', -3, { lead: 1 }],
  ['$* 0', -3, { lead: 2 }],
  ['0* "kg"', 3, {}],
  ['General* "kg"', 30, {}],
  [40, -3, { color: '#FF0000' }],
  ['0;[Red]-0', 3, {}],
  ['[Color10][>=100]0;[Blue][<5]0;0', 100, { color: '#008000' }],
  ['[Color10][>=100]0;[Blue][<5]0;0', 50, {}],
  ['"*[Red]"0', 3, {}],
])('the look that the format %s gives to %d', (format, value, look) => {
  expect(numberLook(format, value)).toEqual(look)
})

// Both rows hold the same three lines. The first keeps its stated 30 points, 40 pixels, though the
// text needs more; the second grows to 63.
test('rows are as high as their wrapped lines, unless the file says how high they are', async () => {
  const row = (number: number, height: string) =>
    `<row r="${number}" ${height}><c r="A${number}" s="2" t="inlineStr"><is><t>one\ntwo\nthree</t></is></c></row>`
  const page = await readPage(
    createWorkbookFile({ styles, sheets: [{ name: 'A', cells: row(1, 'ht="30"') + row(2, '') }] }),
  )
  expect(page.structure!.rowHeights).toEqual(new Float32Array([40, 63]))
})

test('a table is banded below what the author of a cell chose', async () => {
  // B2 alone has a fill of its own, format 3.
  const cells = [1, 2, 3, 4].map(
    row => `<row r="${row}"><c r="A${row}"><v>1</v></c><c r="B${row}" s="${row === 2 ? 3 : 0}"><v>1</v></c></row>`,
  )
  const page = await readPage(
    createWorkbookFile({
      styles,
      sheets: [{ name: 'A', cells: cells.join(''), links: { t: ['table', '../tables/table1.xml'] } }],
      parts: {
        'xl/tables/table1.xml':
          '<table ref="A1:B4"><tableColumns><tableColumn/><tableColumn/></tableColumns><tableStyleInfo name="TableStyleMedium9" showRowStripes="1"/></table>',
      },
    }),
  )
  // The header has the plain accent colour, and the rows below alternate between the tints 0.6 and
  // 0.8.
  const [accent, light, lighter] = [0, 0.6, 0.8].map(tint => (tint ? `#${applyTint('4472C4', tint)}` : '#4472C4'))
  const fills = (column: number) => [0, 1, 2, 3].map(row => page.cell[`${row}-${column}`].style.backgroundColor)
  expect(fills(0)).toEqual([accent, light, lighter, light])
  // The red cell replaces its band without shifting the stripes below it.
  expect(fills(1)).toEqual([accent, '#FF0000', lighter, light])
  expect(page.cell['0-0'].style).toMatchObject({ color: '#FFFFFF', fontWeight: 'bold' })
})

test('tints lead to black and white, and the palette knows the system colours', () => {
  // Full tints reach black or white whatever the colour was.
  expect([applyTint('FF66CC', -1), applyTint('FF66CC', 1)]).toEqual(['000000', 'FFFFFF'])
  // Indexes 64 and 65 lie past the 64 palette entries and stand for the system's black and white.
  expect([10, 63, 64, 65].map(index => INDEXED_PALETTE[index])).toEqual(['FF0000', '333333', '000000', 'FFFFFF'])
})
