/*
 * Checks the bookkeeping for one sheet with handmade pages, without a client or a grid: which
 * windows of rows to ask for and keep, whether the first row holds titles, and how merges and
 * columns are counted.
 */
import { expect, test } from 'vitest'
import type { SheetPage } from '../protocol'
import { addPage, createSheetState, detectHeaderRow, mergeAt, planRowWindows, windowStartOf } from './sheet-state'

/**
 * Tests that are only about windows or merges leave the data empty, since adding a page looks at
 * nothing but its startRow.
 */
const createPage = (data: string[][], change: Partial<SheetPage['meta']> = {}): SheetPage => ({
  defaults: { rowHeight: 20, colWidth: 64 },
  data,
  cell: {},
  merge: [],
  rowHeights: 20,
  meta: {
    startRow: 0,
    endRow: data.length,
    pageSize: 500,
    totalRows: 100_000,
    totalCols: 6,
    complete: true,
    ...change,
  },
})

test('plans the windows in view, then those ahead, then one behind', () => {
  const plan = (startRow: number, endRow: number, direction: 1 | -1, totalRows: number) =>
    planRowWindows({ startRow, endRow, direction, totalRows })
  // Rows 2100 to 2140 lie in window 2000; going up, the three ahead are 1500, 1000 and 500, and
  // 2500 is behind.
  expect(plan(2100, 2140, -1, 5000)).toEqual([2000, 1500, 1000, 500, 2500])
  // Starts beyond either end are clamped, here 1500 to 1000 and -500 to 0, and the set drops the
  // repeats.
  expect(plan(0, 30, 1, 1200)).toEqual([0, 500, 1000])
  expect([windowStartOf(1_000_000, 1200), windowStartOf(-5, 0)]).toEqual([1000, 0])
})

test('takes words over data for a row of titles', () => {
  const titles = ['Name', 'Date', 'Amount', 'Region', 'Note']
  // Six columns ask for at least three titles, and the row below needs two filled cells.
  expect(detectHeaderRow(createPage([titles, ['a', '1']]))).toBe(1)
  expect(
    detectHeaderRow(
      createPage([
        ['Name', '2024', 'Amount'],
        ['a', '1'],
      ]),
    ),
  ).toBe(0)
  expect(detectHeaderRow(createPage([titles, ['a']]))).toBe(0)
})

test('rows far from the reader are let go', () => {
  const state = createSheetState(createPage([]))
  for (let startRow = 0; startRow < 100_000; startRow += 500) addPage(state, createPage([], { startRow }))
  // Of 200 windows the last 40 remain, from 80,000 to 99,500.
  expect([state.pages.size, Math.min(...state.pages.keys())]).toEqual([40, 80_000])
})

test('a merge over the whole grid is found without a list of its cells', () => {
  const merge = [{ row: 0, col: 0, rowspan: 1048576, colspan: 16384 }]
  const state = createSheetState({ ...createPage([]), merge })
  // Grid columns count from 1 after the row numbers, so this block covers 1 to 16384; toBe asks
  // for the very same record.
  expect(mergeAt(state, 1_000_000, 16384)).toBe(mergeAt(state, 0, 1))
  expect(mergeAt(state, 0, 16385)).toBeUndefined()
})

test('a sheet without cells has a column of row numbers too', () => {
  const state = createSheetState(createPage([], { totalRows: 0, totalCols: 0 }))
  expect(state.columns.map(({ type }) => type)).toEqual(['index'])
})
