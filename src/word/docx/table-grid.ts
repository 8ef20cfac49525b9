// The grid under a table: which cells there are, and which rows and columns each covers.

import { integer } from './measures'
import { chosenAlternative } from './reviewing'
import { childOf, childValue, elementsOf, type XmlElement } from './xml'

export interface Cell {
  element: XmlElement
  column: number
  span: number
  /** Rows that it covers; 0 for a cell that one above covers. */
  rows: number
}

export interface Row {
  element: XmlElement
  cells: Cell[]
  /** Grid columns left empty before and after the cells. */
  before: number
  after: number
}

/** Rows or cells of a holder, out of whatever wraps them. */
const unwrap = (holder: XmlElement, name: string): XmlElement[] =>
  elementsOf(holder).flatMap(element => {
    if (element.name === name) return [element]
    if (element.name === 'w:sdt') return unwrap(childOf(element, 'w:sdtContent') ?? element, name)
    if (element.name === 'mc:AlternateContent') return unwrap(chosenAlternative(element) ?? element, name)
    return /^w:(?:customXml|ins|del|moveTo|moveFrom)$/.test(element.name) ? unwrap(element, name) : []
  })

/** No table has more columns; cells beyond them are taken as they come. */
const mostColumns = 63
/** A web view takes seconds to lay out a row of more. */
const mostCells = 500

const spanOf = (properties: XmlElement | undefined, name: string, least: number) =>
  Math.max(least, Math.min(mostColumns, integer(childValue(properties, name)) ?? least))

/** Whether a cell goes on with the one beside or above it. */
const continues = (cell: XmlElement, merge: 'w:hMerge' | 'w:vMerge') => {
  const found = childOf(cell, 'w:tcPr', merge)
  return found !== undefined && found.attributes['w:val'] !== 'restart'
}

const readRow = (element: XmlElement): Row => {
  const properties = childOf(element, 'w:trPr')
  const before = spanOf(properties, 'w:gridBefore', 0)
  const cells: Cell[] = []
  let column = before
  for (const cell of unwrap(element, 'w:tc').slice(0, mostCells)) {
    const span = column < mostColumns ? spanOf(childOf(cell, 'w:tcPr'), 'w:gridSpan', 1) : 1
    const last = cells[cells.length - 1]
    if (last && continues(cell, 'w:hMerge')) last.span += span
    else cells.push({ element: cell, column, span, rows: 1 })
    column += span
  }
  return { element, cells, before, after: spanOf(properties, 'w:gridAfter', 0) }
}

/** Lets cells cover those that continue them in the rows below. */
const mergeDown = (rows: Row[]) => {
  let above = new Map<number, Cell>()
  for (const { cells } of rows) {
    const current = new Map<number, Cell>()
    for (const cell of cells) {
      const covering = continues(cell.element, 'w:vMerge') ? above.get(cell.column) : undefined
      if (covering?.span === cell.span) {
        covering.rows++
        cell.rows = 0
      }
      current.set(cell.column, cell.rows || !covering ? cell : covering)
    }
    above = current
  }
}

/** The rows of a table, without those that `isShown` refuses. */
export const readRows = (table: XmlElement, isShown: (row: XmlElement) => boolean) => {
  const rows = unwrap(table, 'w:tr').filter(isShown).map(readRow)
  mergeDown(rows)
  return rows
}
