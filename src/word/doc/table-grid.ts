// Places the cells of a table on one grid, and gives each of them its lines.

import type { RowCell, TableRow } from './document'
import type { Border } from './operands'

const CONTINUED = 1

/** Lets the first of merged cells in a row take the place of the others. */
const mergeAcross = ({ cells }: TableRow) => {
  let first: RowCell | undefined
  for (const cell of cells) {
    const { merge = 0, rightBoundary, borders } = cell.meta
    if (merge !== CONTINUED) first = merge ? cell : undefined
    else if (first) {
      cell.hidden = true
      first.colspan++
      const right = borders?.right && { right: borders.right }
      first.meta = { ...first.meta, rightBoundary, borders: { ...first.meta.borders, ...right } }
    }
  }
}

/** Rows may have other cells than their neighbours, so that a cell spans as many columns as begin within it. */
const placeOnGrid = (rows: TableRow[]) => {
  const boundaries = rows.flatMap(({ cells }) => cells.flatMap(({ meta }) => [meta.leftBoundary, meta.rightBoundary]))
  const lines = [...new Set(boundaries)].filter((line): line is number => line !== undefined)
  const columns = new Map(lines.sort((one, other) => one - other).map((line, index) => [line, index]))
  for (const { cells } of rows) {
    for (const [index, cell] of cells.entries()) {
      const [left, right] = [cell.meta.leftBoundary, cell.meta.rightBoundary].map(line => columns.get(line!))
      cell.colIndex = left ?? index
      if (left !== undefined && right !== undefined && right > left) cell.colspan = right - left
    }
  }
}

/** The cells of a row that go on with one from above; none when they don't fill its width. */
const continuationOf = (above: RowCell, row: TableRow | undefined) => {
  const end = above.colIndex + above.colspan
  const below =
    row?.cells.filter(({ colIndex, hidden }) => !hidden && colIndex >= above.colIndex && colIndex < end) ?? []
  const width = below.reduce((sum, { colspan }) => sum + colspan, 0)
  return width === above.colspan && below.every(({ meta }) => meta.vertMerge === CONTINUED) ? below : []
}

/** Lets the first of merged cells in a column take the place of those below it. */
const mergeDown = (rows: TableRow[]) => {
  for (const [index, { cells }] of rows.entries()) {
    for (const first of cells) {
      if (first.hidden || (first.meta.vertMerge ?? 0) <= CONTINUED) continue
      let bottom: Border | undefined
      for (;;) {
        const covered = continuationOf(first, rows[index + first.rowspan])
        if (!covered.length) break
        for (const cell of covered) cell.hidden = true
        bottom = covered[0].meta.borders?.bottom
        first.rowspan++
      }
      if (bottom) first.meta = { ...first.meta, borders: { ...first.meta.borders, bottom } }
    }
  }
}

export const resolveCellSpans = (rows: TableRow[]) => {
  for (const row of rows) mergeAcross(row)
  placeOnGrid(rows)
  mergeDown(rows)
}

const isSet = (border: Border | undefined) => Boolean(border?.nil || border?.borderType)

/** Cells take the lines of their table where they say nothing of their own. */
export const applyTableBorders = (rows: TableRow[]) => {
  for (const [index, { cells, state }] of rows.entries()) {
    const { borders: table } = state
    const shown = cells.filter(({ hidden }) => !hidden)
    for (const cell of shown) {
      const own = cell.meta.borders ?? {}
      const given = {
        top: index ? table.horizontalInside : table.top,
        bottom: index + cell.rowspan < rows.length ? table.horizontalInside : table.bottom,
        left: cell === shown[0] ? table.left : table.verticalInside,
        right: cell === shown[shown.length - 1] ? table.right : table.verticalInside,
      }
      const borders = { ...own }
      for (const side of ['top', 'bottom', 'left', 'right'] as const) if (!isSet(own[side])) borders[side] = given[side]
      cell.meta = { ...cell.meta, borders }
    }
  }
}
