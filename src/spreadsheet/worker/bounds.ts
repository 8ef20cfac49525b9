// How much of a sheet is shown. Files often declare far more than they hold: the whole grid, or stray formatted cells.
import { emuPerPixel } from '../../codecs/drawing/values'
import type { CellRange } from './cell-address'
import type { CellRecord, DrawingAnchor, Sheet } from './sheet'

export interface WorksheetDisplayBounds {
  rowCount: number
  colCount: number
  declaredRowCount: number
  declaredColCount: number
  observedRowCount: number
  observedColCount: number
  /** Less is shown than the file declares. */
  trimmed: boolean
}

interface Extent {
  rows: number
  columns: number
}

/** How far apart from the rest content may lie and still count, and how much is shown of a sheet without any. */
const rowLimits = { slack: 256, cap: 1000 }
const columnLimits = { slack: 64, cap: 256 }
const growth = 4
const [rowPixels, columnPixels] = [20, 64]

const chooseDisplayExtent = (declared: number, observed: number, { slack, cap }: typeof rowLimits) => {
  if (observed <= 0) return Math.min(Math.max(declared, 1), cap)
  return declared <= Math.max(observed + slack, growth * observed) ? Math.max(declared, observed) : observed
}

/** The end of the cells that belong together, beginning with all that have content. */
const clusterExtent = (positions: ReadonlySet<number>, slack: number, contentEnd: number) => {
  const [first, ...others] = [...positions].sort((a, b) => a - b)
  if (first === undefined) return 0
  const reach = slack * growth
  if (!contentEnd && first > reach) return 0
  let end = Math.max(first, contentEnd - 1)
  for (const position of others) {
    if (position <= end) continue
    if (position - end > Math.max(reach, growth * (end + 1))) break
    end = position
  }
  return end + 1
}

const hasContent = ({ v, f, w, r }: CellRecord) => (v ?? f) !== undefined || Boolean(w || r)

const collectCellExtent = ({ rows }: Sheet): Extent => {
  if (!rows.isInMemory) return { rows: rows.rowCount, columns: rows.columnCount }
  const [rowPositions, columnPositions] = [new Set<number>(), new Set<number>()]
  let [lastRow, lastColumn] = [0, 0]
  for (const [row, { cells }] of rows.read(0, rows.rowCount)) {
    cells.forEach((cell, column) => {
      if (!cell) return
      rowPositions.add(row)
      columnPositions.add(column)
      if (!hasContent(cell)) return
      lastRow = Math.max(lastRow, row + 1)
      lastColumn = Math.max(lastColumn, column + 1)
    })
  }
  return {
    rows: clusterExtent(rowPositions, rowLimits.slack, lastRow),
    columns: clusterExtent(columnPositions, columnLimits.slack, lastColumn),
  }
}

const anchorExtent = ({ from, to, ext }: DrawingAnchor, growsBySize: boolean): Extent => {
  const size = growsBySize ? ext : undefined
  return {
    rows: (to?.row ?? (from?.row ?? 0) + Math.ceil((size?.cy ?? 0) / emuPerPixel / rowPixels)) + 1,
    columns: (to?.col ?? (from?.col ?? 0) + Math.ceil((size?.cx ?? 0) / emuPerPixel / columnPixels)) + 1,
  }
}

const mergeExtent = ({ e }: CellRange): Extent => ({ rows: e.r + 1, columns: e.c + 1 })

/** Decides from what a sheet declares and what it holds. */
export const getWorksheetDisplayBounds = (sheet: Sheet): WorksheetDisplayBounds => {
  const declaredRowCount = (sheet.range?.e.r ?? -1) + 1
  const declaredColCount = (sheet.range?.e.c ?? -1) + 1
  let [observedRowCount, observedColCount] = [0, 0]
  const observe = ({ rows, columns }: Extent) => {
    observedRowCount = Math.max(observedRowCount, rows)
    observedColCount = Math.max(observedColCount, columns)
  }
  observe(collectCellExtent(sheet))
  for (const merge of sheet.merges) observe(mergeExtent(merge))
  for (const { anchor } of sheet.pictures) observe(anchorExtent(anchor, false))
  for (const { anchor } of sheet.charts) observe(anchorExtent(anchor, true))
  // Until the end of a large sheet is read, only its own word tells how long it is.
  const rowCount = sheet.rows.isComplete
    ? chooseDisplayExtent(declaredRowCount, observedRowCount, rowLimits)
    : Math.max(declaredRowCount, observedRowCount)
  const colCount = chooseDisplayExtent(declaredColCount, observedColCount, columnLimits)
  return {
    rowCount,
    colCount,
    declaredRowCount,
    declaredColCount,
    observedRowCount,
    observedColCount,
    trimmed: rowCount < declaredRowCount || colCount < declaredColCount,
  }
}
