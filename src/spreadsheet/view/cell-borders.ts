// Two cells share an edge and may both want a line there. It is drawn once, by the cell with the heavier line.
import type { GridBorder, GridCellLook, GridSpan } from './grid/config'

const styleRank = { double: 8, solid: 7, dashed: 5, dotted: 4 }

const weight = (border: GridBorder | undefined) => (border ? border.width * 100 + styleRank[border.style] : 0)

type BorderKey = 'borderTop' | 'borderRight' | 'borderBottom' | 'borderLeft'
export type Borders = Pick<GridCellLook, BorderKey>

interface Edge {
  own: BorderKey
  /** The facing side of the cell beyond the edge. */
  facing: BorderKey
  beyond: [rows: number, columns: number]
  /** Draws the line when both are as heavy. */
  winsTies: boolean
}

const edges: Edge[] = [
  { own: 'borderTop', facing: 'borderBottom', beyond: [-1, 0], winsTies: true },
  { own: 'borderBottom', facing: 'borderTop', beyond: [1, 0], winsTies: false },
  { own: 'borderLeft', facing: 'borderRight', beyond: [0, -1], winsTies: true },
  { own: 'borderRight', facing: 'borderLeft', beyond: [0, 1], winsTies: false },
]

/**
 * The lines that a cell or merged block draws. A block takes each line from the cells along its outer edge, since files
 * keep the right and bottom ones in cells that are covered.
 */
export const resolveCellBorders = (
  { row, col, rowspan, colspan }: GridSpan,
  bordersOf: (row: number, colIndex: number) => Borders | undefined,
  zoom = 1,
): Borders | undefined => {
  let resolved: Borders | undefined
  const [lastRow, lastColumn] = [row + rowspan - 1, col + colspan - 1]
  for (const { own, facing, beyond, winsTies } of edges) {
    const [rows, columns] = beyond
    const [edgeRow, edgeColumn] = [rows > 0 ? lastRow : row, columns > 0 ? lastColumn : col]
    const border = bordersOf(edgeRow, edgeColumn)?.[own] ?? bordersOf(row, col)?.[own]
    if (!border) continue
    const rival = weight(bordersOf(edgeRow + rows, edgeColumn + columns)?.[facing])
    if (winsTies ? weight(border) < rival : weight(border) <= rival) continue
    resolved ??= {}
    resolved[own] = { ...border, width: Math.max(0.5, border.width * zoom) }
  }
  return resolved
}
