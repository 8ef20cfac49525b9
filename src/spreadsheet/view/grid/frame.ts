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

/** A cell or a merged block, with its box in the cell area at the current scroll position. */
export interface Block extends GridSpan {
  left: number
  top: number
  width: number
  height: number
}

const placeBlock = ({ rows, columns, x, y }: Frame, { row, col, rowspan, colspan }: GridSpan): Block => {
  const [left, top] = [columns.start(col - 1), rows.start(row)]
  return {
    row,
    col,
    rowspan,
    colspan,
    left: left - x,
    top: top - y,
    width: columns.start(col - 1 + colspan) - left,
    height: rows.start(row + rowspan) - top,
  }
}

/** Every visible cell once; a merged block is whole however little of it is in view. */
export const visibleBlocks = (frame: Frame): Block[] => {
  const blocks: Block[] = []
  const merged = new Set<GridSpan>()
  for (let row = frame.firstRow; row <= frame.lastRow; row++) {
    if (!frame.rows.size(row)) continue
    for (let column = frame.firstColumn; column <= frame.lastColumn; column++) {
      if (!frame.columns.size(column)) continue
      const span = frame.config.SPAN_METHOD({ rowIndex: row, colIndex: column + 1 })
      if (span) {
        if (merged.has(span)) continue
        merged.add(span)
      }
      blocks.push(placeBlock(frame, span ?? { row, col: column + 1, rowspan: 1, colspan: 1 }))
    }
  }
  return blocks
}

/** Cells out of view to the left or right whose texts reach into it. */
export const spillingBlocks = (frame: Frame): Block[] => {
  const blocks: Block[] = []
  for (let row = frame.firstRow; row <= frame.lastRow; row++) {
    if (!frame.rows.size(row)) continue
    for (const { colIndex } of frame.config.SPILL_SOURCE_METHOD(row, frame.firstColumn + 1, frame.lastColumn + 1)) {
      blocks.push(placeBlock(frame, { row, col: colIndex, rowspan: 1, colspan: 1 }))
    }
  }
  return blocks
}
