/*
 * Tests the import of a table with real elements, since spans, links and hidden rows are read from
 * the page. One table is added twice to the same sheet, so the later checks rest on the range that
 * the first import left.
 */
import { expect, test } from 'vitest'
import { createMemoryRows, createSheet } from '../worker/sheet'
import { sheet_add_dom } from './sheet-from-table'

const emptySheet = () => createSheet('A', createMemoryRows(new Map()))

const createTable = (rows: string) => {
  const table = document.createElement('table')
  table.innerHTML = rows
  // Styles are computed only for elements in the document, and hidden rows are found by them.
  document.body.append(table)
  return table
}

test('a table of the page becomes cells with values, spans and links', () => {
  const table = createTable(`
    <tr><td>one<br>two</td><td data-t="s">00123</td><td>1.5</td></tr>
    <tr><td rowspan="2" colspan="2">TRUE</td><td><a href="javascript:x">2024-01-31</a></td></tr>
    <tr style="display:none"><td><a href="https://a.b/">#N/A</a></td></tr>`)
  const sheet = sheet_add_dom(emptySheet(), table, { origin: 'B2' })
  const rows = sheet.rows.read(0, 9)
  // The merge from B3 covers two columns of the next row too, so that row's only cell moves to
  // column 3.
  const shown = [1, 2, 3].map(row => Array.from(rows.get(row)!.cells, cell => cell?.w))
  expect(shown).toEqual([
    [undefined, 'one\ntwo', '00123', '1.5'],
    [undefined, 'TRUE', undefined, '1/31/2024'],
    [undefined, undefined, undefined, '#N/A'],
  ])
  expect(rows.get(2)!.cells[3]).not.toHaveProperty('l')
  expect(rows.get(3)!.cells[3]).toMatchObject({ t: 'e', l: { Target: 'https://a.b/' } })
  expect(sheet.merges).toEqual([{ s: { r: 2, c: 1 }, e: { r: 3, c: 2 } }])
  expect([sheet.range!.e, sheet.rows.heightOf(3)]).toEqual([{ r: 3, c: 3 }, 0])
  // Row -1 means below the range, which ends at row 3, so this begins at row 4. The hidden row is
  // skipped, which leaves two.
  sheet_add_dom(sheet, table, { origin: -1, display: true, raw: true })
  expect(sheet.rows.read(4, 9).size).toBe(2)
  expect(sheet.rows.read(4, 5).get(4)!.cells[2]).toMatchObject({ t: 's', v: '1.5' })
  expect(() => sheet_add_dom(sheet, document.createElement('p'))).toThrow('P is not a TABLE')
})
