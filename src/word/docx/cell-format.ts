// What a table style says of a single cell: its parts overlap, and their borders run around the whole part.

import type { Border } from './shading'
import type { Style } from './styles'
import type { Edges, TableFormat, TableLook } from './table-format'

export interface CellPlace {
  row: number
  /** The first row after the cell. */
  endRow: number
  rows: number
  column: number
  /** The first column after the cell. */
  endColumn: number
  columns: number
}

type StylePart = Omit<Style, 'parts'>
type Reach = 'table' | 'row' | 'column' | 'cell'

const stripe = (index: number, size = 1) => Math.floor(index / Math.max(1, size)) % 2

/** The parts of a table style that reach a cell, the strongest last. */
export const partsAt = (place: CellPlace, look: TableLook, style: Style, { rowBand, columnBand }: TableFormat) => {
  const isTop = look.firstRow && place.row === 0
  const isBottom = look.lastRow && place.endRow >= place.rows && place.row > 0
  const isLeft = look.firstColumn && place.column === 0
  const isRight = look.lastColumn && place.endColumn >= place.columns && place.column > 0
  const row = stripe(place.row - (look.firstRow ? 1 : 0), rowBand)
  const column = stripe(place.column - (look.firstColumn ? 1 : 0), columnBand)
  const candidates: [boolean, string, Reach][] = [
    [true, 'wholeTable', 'table'],
    [look.columnBands && !isLeft && !isRight, column ? 'band2Vert' : 'band1Vert', 'column'],
    [look.rowBands && !isTop && !isBottom, row ? 'band2Horz' : 'band1Horz', 'row'],
    [isLeft, 'firstCol', 'column'],
    [isRight, 'lastCol', 'column'],
    [isTop, 'firstRow', 'row'],
    [isBottom, 'lastRow', 'row'],
    [isTop && isLeft, 'nwCell', 'cell'],
    [isTop && isRight, 'neCell', 'cell'],
    [isBottom && isLeft, 'swCell', 'cell'],
    [isBottom && isRight, 'seCell', 'cell'],
  ]
  return candidates.flatMap(([applies, name, reach]) => {
    const part = applies ? style.parts.get(name) : undefined
    return part ? [{ part, reach }] : []
  })
}

export const cellSides = ['top', 'right', 'bottom', 'left'] as const
export type CellBorders = Partial<Record<(typeof cellSides)[number], Border>>

/** The lines around one cell out of those around and inside the part that it lies in. */
const bordersWithin = (edges: Edges | undefined, reach: Reach, place: CellPlace): CellBorders => {
  if (!edges) return {}
  const isAlone = { row: reach === 'row' || reach === 'cell', column: reach === 'column' || reach === 'cell' }
  const borders: CellBorders = {}
  const set = (side: keyof CellBorders, isOuter: boolean, inner: 'insideH' | 'insideV') => {
    const border = isOuter ? edges[side] : edges[inner]
    if (border) borders[side] = border
  }
  set('top', isAlone.row || place.row === 0, 'insideH')
  set('bottom', isAlone.row || place.endRow >= place.rows, 'insideH')
  set('left', isAlone.column || place.column === 0, 'insideV')
  set('right', isAlone.column || place.endColumn >= place.columns, 'insideV')
  return borders
}

/** The lines around a cell that its table and the parts of its style draw. */
export const inheritedBorders = (table: TableFormat, parts: { part: StylePart; reach: Reach }[], place: CellPlace) => {
  const borders = bordersWithin(table.borders, 'table', place)
  for (const { part, reach } of parts) {
    Object.assign(borders, bordersWithin({ ...part.table.borders, ...part.table.cellBorders }, reach, place))
  }
  return borders
}
