/*
 * Checks the displayed size of sheets built in memory, from what they declare and what they hold.
 * The cases lie on both sides of the limits in `bounds.ts`, so changing those limits may change
 * the expected numbers.
 */
import { expect, test } from 'vitest'
import { getWorksheetDisplayBounds } from './bounds'
import { parseCellRange } from './cell-address'
import { createMemoryRows, createSheet, type DrawingAnchor, type SheetRow } from './sheet'

/** A sheet with values in the first rows, and an empty formatted cell in each of `formatted`. */
const sheetOf = (ref: string, filled: number, formatted: number[], anchor?: DrawingAnchor) => {
  const rows = new Map<number, SheetRow>()
  for (const row of formatted) rows.set(row, { cells: [{ t: 'z' }] })
  for (let row = 0; row < filled; row++) rows.set(row, { cells: Array.from({ length: 5 }, () => ({ t: 'n', v: 1 })) })
  return createSheet('A', createMemoryRows(rows), {
    range: parseCellRange(ref),
    pictures: anchor ? [{ id: 'p', src: '', anchor }] : [],
  })
}

// With 50 filled rows up to 306 declared ones are kept, so 300 stays and the full grid is cut to
// 50. A formatted row at 2000 lies more than 1024 beyond the values and is dropped; one at 500
// counts.
test.each<[string, number, number[], number, number, boolean]>([
  ['A1:XFD1048576', 50, [], 50, 5, true],
  ['A1:E300', 50, [], 300, 5, false],
  ['A1:E20', 50, [], 50, 5, false],
  ['A1:Z5000', 0, [], 1000, 26, true],
  ['', 0, [], 1, 1, false],
  ['', 100, [2000], 100, 5, false],
  ['', 100, [500], 501, 5, false],
])(
  '%s with %i rows of values and formatted rows %j shows %i by %i',
  (ref, filled, formatted, rowCount, colCount, trimmed) => {
    expect(getWorksheetDisplayBounds(sheetOf(ref, filled, formatted))).toMatchObject({
      rowCount,
      colCount,
      trimmed,
    })
  },
)

test('a picture beyond the cells is shown', () => {
  const place = { col: 1, colOff: 0, rowOff: 0 }
  const sheet = sheetOf('A1:E5', 5, [], { from: { ...place, row: 190 }, to: { ...place, row: 200 } })
  // Row 200 counts from 0, hence 201 rows.
  expect(getWorksheetDisplayBounds(sheet).rowCount).toBe(201)
})
