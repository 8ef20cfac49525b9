// Builds tables out of paragraphs. The format knows no tables: paragraphs say that they lie in one, marks end the cells,
// and a paragraph of its own ends each row and describes its cells.

import type { Block, ParagraphBlock, RowCell, TableBlock, TableRow } from './document'
import type { StoryKind } from './file-information'
import { nextId } from './identifiers'
import type { ParagraphRecord } from './paragraph'
import { SpecialCharacters } from './piece-table'
import { type TableState, tableDepth } from './properties'
import { buildTableCells } from './table-cells'
import { applyTableBorders, resolveCellSpans } from './table-grid'

const { cellMark } = SpecialCharacters

const isRowEnd = ({ paraState }: ParagraphRecord) => paraState.tableRowEnd || paraState.innerTableRowEnd

/** Rows with the same signature belong to one table. */
const tableRowSignature = (state: TableState) => {
  const cells = buildTableCells(state)
  const { alignment, leftIndent, gapHalf, rtl, borders } = state
  return JSON.stringify([
    cells[0]?.leftBoundary,
    cells[cells.length - 1]?.rightBoundary,
    alignment,
    leftIndent,
    gapHalf,
    rtl,
    Object.entries(borders).map(([side, line]) => [side, line?.borderType, line?.lineWidth, line?.nil]),
  ])
}

/** Where the cells of a row begin that ends at a position; undefined when there are fewer cell marks than cells. */
const startOfRow = (records: ParagraphRecord[], end: number, cellCount: number) => {
  let start = end
  for (let found = 0; found < cellCount; ) {
    start--
    if (start < 0 || isRowEnd(records[start])) return undefined
    if (records[start].terminator === cellMark) found++
  }
  return start
}

/** The first cell may begin with paragraphs that end in no cell mark: those that follow a row which looks the same. */
const startOfFirstCell = (records: ParagraphRecord[], start: number, { format }: ParagraphRecord) => {
  let first = start
  while (first > 0 && !isRowEnd(records[first - 1]) && records[first - 1].terminator !== cellMark) first--
  const former = first < start ? records[first - 1] : undefined
  const goesOn =
    former?.paraState.tableRowEnd &&
    tableRowSignature(former.format.tableState) === tableRowSignature(format.tableState)
  return goesOn ? first : start
}

/** Lets the paragraphs of a row say that they lie in a table where only the row's end says so. */
export const repairTableRows = (records: ParagraphRecord[]) => {
  for (const [end, record] of records.entries()) {
    const cellCount = record.paraState.tableRowEnd ? buildTableCells(record.format.tableState).length : 0
    if (!cellCount) continue
    const start = startOfRow(records, end, cellCount) ?? end
    if (records.slice(start, end + 1).every(({ paraState }) => paraState.inTable)) continue
    const itap = Math.max(1, record.paraState.itap)
    for (let index = startOfFirstCell(records, start, record); index <= end; index++) {
      const { paraState } = records[index]
      records[index].paraState = { ...paraState, inTable: true, itap: Math.max(itap, paraState.itap) }
    }
  }
}

/** A table whose end is still to come. */
interface OpenTable {
  depth: number
  storyKind: StoryKind
  rows: TableRow[]
  /** Contents of the finished cells of the latest row, and of the cell that is being filled. */
  cells: Block[][]
  content: Block[]
  /** The formatting of the row that was met last. */
  state: TableState
  /** How many cells without any text all tables of the document may still get. */
  spare: { cells: number }
}

const mostEmptyCells = 100_000

/** As many as a row can describe. */
const mostCells = 63

const finishCell = (table: OpenTable) => {
  if (table.cells.length < mostCells) table.cells.push(table.content)
  else for (const block of table.content) table.cells[mostCells - 1].push(block)
  table.content = []
}

const cellOf = (blocks: Block[]): RowCell => ({
  id: nextId('cell'),
  blocks,
  meta: {},
  colIndex: 0,
  colspan: 1,
  rowspan: 1,
  hidden: false,
})

const finishRow = (table: OpenTable, state: TableState) => {
  if (table.content.length) finishCell(table)
  const definitions = buildTableCells(state)
  const cells = table.cells.map(cellOf)
  while (!cells.length || (cells.length < definitions.length && table.spare.cells-- > 0)) cells.push(cellOf([]))
  for (const [index, cell] of cells.entries()) cell.meta = definitions[index] ?? { index }
  const [left, right] = [definitions[0]?.leftBoundary ?? 0, definitions[definitions.length - 1]?.rightBoundary ?? 0]
  table.rows.push({ id: nextId('row'), cells, state, gridWidthTwips: right - left })
  table.cells = []
}

const finishTable = (table: OpenTable): TableBlock => {
  if (table.content.length || table.cells.length) finishRow(table, table.state)
  const { depth, rows } = table
  resolveCellSpans(rows)
  applyTableBorders(rows)
  return {
    type: 'table',
    id: nextId('table'),
    depth,
    rows,
    state: rows[0]?.state ?? table.state,
    gridWidthTwips: rows.find(row => row.gridWidthTwips)?.gridWidthTwips ?? 0,
  }
}

/** The paragraphs and tables of a document in their order. `read` gets the contents of a paragraph. */
export function* assembleBlocks(
  records: Iterable<ParagraphRecord>,
  read: (record: ParagraphRecord) => ParagraphBlock,
): Generator<Block> {
  const open: OpenTable[] = []
  const spare = { cells: mostEmptyCells }
  const innermost = (): OpenTable | undefined => open[open.length - 1]
  function* closeTables(depth: number) {
    while (open.length && innermost()!.depth > depth) {
      const table = finishTable(open.pop()!)
      if (open.length) innermost()!.content.push(table)
      else yield table
    }
  }

  for (const record of records) {
    const { paraState, terminator, storyKind } = record
    const { tableState } = record.format
    const depth = tableDepth(paraState)
    yield* closeTables(open[0]?.storyKind === storyKind ? depth : 0)
    const paragraph = read(record)
    if (!depth) {
      yield paragraph
      continue
    }
    // A cell may begin with a table.
    while (open.length < depth) {
      open.push({ depth: open.length + 1, storyKind, rows: [], cells: [], content: [], state: tableState, spare })
    }
    const table = innermost()!
    table.state = tableState
    const [isRowEnd, isCellEnd] =
      depth === 1
        ? [paraState.tableRowEnd, terminator === cellMark]
        : [paraState.innerTableRowEnd, paraState.innerTableCell]
    if (!isRowEnd || paragraph.text || paragraph.inlines.length) table.content.push(paragraph)
    if (isRowEnd) finishRow(table, tableState)
    else if (isCellEnd) finishCell(table)
  }
  yield* closeTables(0)
}
