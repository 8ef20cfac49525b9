// The cells of a table row: its definition, and then the changes that follow it.

import type { Border, CellDefinition, CellRange, Shading, Side } from './operands'
import type { TableState } from './properties'

/** Lengths are twips. */
export interface TableCell {
  index: number
  width: number
  /** In a row of merged cells the first has more than 1, the others 1. The same holds for those below one another. */
  merge: number
  vertMerge: number
  vertAlign: number
  textFlow: number
  fitText: boolean
  noWrap: boolean
  /** Where the cell begins and ends, measured from the same place in all rows. */
  leftBoundary?: number
  rightBoundary?: number
  borders: Partial<Record<Side | 'diagonalDown' | 'diagonalUp', Border>>
  shading?: Shading
  paddingTwips?: Partial<Record<Side, number>>
  spacingTwips?: Partial<Record<Side, number>>
}

const mostCells = 63
const TWIPS = 3
const TWIPS_DOUBLED = 19
const borderSides = ['top', 'left', 'bottom', 'right', 'diagonalDown', 'diagonalUp'] as const
const sides = borderSides.slice(0, 4) as Side[]

/** A record with the value at every side whose bit is set. */
const atSides = <Name extends string, Value>(names: readonly Name[], bits: number, value: Value) =>
  Object.fromEntries(names.filter((_, bit) => bits & (1 << bit)).map(side => [side, value])) as Partial<
    Record<Name, Value>
  >

const emptyCell: TableCell = {
  index: 0,
  width: 0,
  merge: 0,
  vertMerge: 0,
  vertAlign: 0,
  textFlow: 0,
  fitText: false,
  noWrap: false,
  borders: {},
}

const cellFrom = (definition: CellDefinition, leftBoundary?: number, rightBoundary?: number): TableCell => {
  const { horzMerge, wWidth, ...looks } = definition
  const isPlaced = leftBoundary !== undefined && rightBoundary !== undefined
  return {
    ...emptyCell,
    ...looks,
    merge: horzMerge,
    width: isPlaced ? Math.max(0, rightBoundary - leftBoundary) : wWidth,
    ...(isPlaced && { leftBoundary, rightBoundary }),
  }
}

interface Row {
  cells: TableCell[]
  /** Whether the lines between the cells have moved. */
  hasMoved: boolean
}

interface SpacingChange {
  range: CellRange
  sides: number
  ftsWidth: number
  wWidth: number
}

interface FlagChange {
  range: CellRange
  value: number
}

const cellsIn = ({ cells }: Row, { first, lim }: CellRange) => cells.slice(first, Math.max(first, lim))

/** Gives all cells of a range the same properties. */
const set = (row: Row, range: CellRange, properties: Partial<TableCell>) => {
  for (const cell of cellsIn(row, range)) Object.assign(cell, properties)
}

const setSpacing = (row: Row, key: 'paddingTwips' | 'spacingTwips', change: SpacingChange) => {
  for (const cell of cellsIn(row, change.range))
    cell[key] = { ...cell[key], ...atSides(sides, change.sides, change.wWidth) }
}

const changes: Record<string, (row: Row, change: never) => void> = {
  /** Only rows without a definition get their cells this way. */
  insertCells(row, { itcFirst, ctc, dxaCol }: { itcFirst: number; ctc: number; dxaCol: number }) {
    const count = Math.min(ctc, mostCells - row.cells.length)
    row.cells.splice(itcFirst, 0, ...Array.from({ length: count }, () => ({ ...emptyCell, width: dxaCol })))
    row.hasMoved = true
  },
  deleteCells(row, { first, lim }: CellRange) {
    if (row.cells.splice(first, Math.max(0, (lim || first) - first)).length) row.hasMoved = true
  },
  merge(row, range: CellRange) {
    for (const [index, cell] of cellsIn(row, range).entries()) cell.merge = index ? 1 : 2
  },
  split: (row, range: CellRange) => set(row, range, { merge: 0 }),
  /** The width that a cell would like. It counts only in rows that have no definition. */
  cellWidth(row, { range, ftsWidth, wWidth }: SpacingChange) {
    const isLength = ftsWidth === 2 || ftsWidth === TWIPS
    for (const cell of cellsIn(row, range)) if (isLength && cell.leftBoundary === undefined) cell.width = wWidth
  },
  columnWidth(row, { range, wWidth }: { range: CellRange; wWidth: number }) {
    set(row, range, { width: Math.max(0, wWidth) })
    row.hasMoved = true
  },
  vertMerge: (row, { index, value }: { index: number; value: number }) =>
    set(row, { first: index, lim: index + 1 }, { vertMerge: value }),
  vertAlign: (row, { range, value }: FlagChange) => set(row, range, { vertAlign: value }),
  textFlow: (row, { range, value }: FlagChange) => set(row, range, { textFlow: value }),
  fitText: (row, { range, value }: FlagChange) => set(row, range, { fitText: value !== 0 }),
  cellNoWrap: (row, { range, value }: FlagChange) => set(row, range, { noWrap: value !== 0 }),
  setBorder(row, { range, bordersToApply, border }: { range: CellRange; bordersToApply: number; border: Border }) {
    const changed = atSides(borderSides, bordersToApply, border)
    for (const cell of cellsIn(row, range)) cell.borders = { ...cell.borders, ...changed }
  },
  setShading(row, { range, shading, odd }: { range: CellRange; shading: Shading; odd: boolean }) {
    for (const [index, cell] of cellsIn(row, range).entries()) if (!odd || index % 2 === 0) cell.shading = shading
  },
  defaultShading(row, { start, values }: { start: number; values: Shading[] }) {
    for (const [index, cell] of row.cells.slice(start, start + values.length).entries()) cell.shading = values[index]
  },
  cellPadding(row, change: SpacingChange) {
    if (change.ftsWidth === TWIPS) setSpacing(row, 'paddingTwips', change)
  },
  cellSpacing(row, change: SpacingChange) {
    if (change.ftsWidth === TWIPS || change.ftsWidth === TWIPS_DOUBLED) setSpacing(row, 'spacingTwips', change)
  },
}

/** Places the cells side by side from the row's left edge on. */
const placeCells = (cells: TableCell[], start: number) => {
  let edge = start
  for (const cell of cells) {
    cell.leftBoundary = edge
    edge += Math.max(0, cell.width)
    cell.rightBoundary = edge
  }
}

const buildCells = ({ defTable, operations }: TableState): TableCell[] => {
  const { rgdxaCenter = [], cells: definitions = [] } = defTable ?? {}
  const row: Row = {
    cells: definitions.map((cell, index) => cellFrom(cell, rgdxaCenter[index], rgdxaCenter[index + 1])),
    hasMoved: false,
  }
  const start = row.cells[0]?.leftBoundary ?? 0
  for (const { name, value } of operations) {
    const isDefined = name === 'insertCells' && definitions.length > 0
    if (value !== undefined && !isDefined) changes[name]?.(row, value as never)
  }
  if (row.hasMoved) placeCells(row.cells, start)
  for (const [index, cell] of row.cells.entries()) cell.index = index
  return row.cells
}

const known = new WeakMap<TableState, readonly TableCell[]>()

/** The cells of a row as they are after all changes. Rows that are formatted alike share them. */
export const buildTableCells = (state: TableState) => {
  const cells = known.get(state) ?? buildCells(state)
  known.set(state, cells)
  return cells
}
