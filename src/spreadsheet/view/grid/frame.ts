import type { Axis } from './axis'
import type { GridConfig, GridSpan } from './config'

/** What one drawing of the grid shows. Lengths are pixels; positions on the axes count from the first cell's corner. */
export interface Frame {
  config: GridConfig
  rows: Axis
  /** The sheet's columns, without the one of row numbers. */
  columns: Axis
  titles: readonly string[]
  x: number
  y: number
  width: number
  height: number
  indexWidth: number
  /** First and last visible row and column. */
  firstRow: number
  lastRow: number
  firstColumn: number
  lastColumn: number
}

/** A place in the cell area, as far from the first cell's corner as the axes say. */
export interface Box {
  left: number
  top: number
  width: number
  height: number
}

/** The box of a cell or merged block. */
export const boxOf = (
  { rows, columns }: Pick<Frame, 'rows' | 'columns'>,
  { row, col, rowspan, colspan }: GridSpan,
): Box => {
  const [left, top] = [columns.start(col - 1), rows.start(row)]
  return { left, top, width: columns.start(col - 1 + colspan) - left, height: rows.start(row + rowspan) - top }
}
