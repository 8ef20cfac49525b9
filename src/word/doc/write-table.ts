// Writes tables as markup.

import { element, type MarkupPiece, type OpenTag } from '../markup'
import type { RowCell, TableBlock, TableRow } from './document'
import { boxCss } from './line-css'
import type { Side } from './operands'
import { verticalAlignName } from './properties'
import { type CssRules, onSheet, px, styleAttribute } from './text-css'
import { renderParagraph, shownBlocks } from './write-paragraph'
import type { WriterContext } from './writer-context'

const CENTER = 1
const RIGHT = 2
/** Text that runs from top to bottom with upright letters. */
const UPRIGHT = 5

/** The room between cells across and down in twips; the largest that any cell asks for. */
const spacingOf = ({ rows }: TableBlock) => {
  // Both numbers span the whole table, since CSS takes one border-spacing per table and not one
  // per cell. The pair is in the order that property expects, across before down. Cells asking for
  // 20 at the left and 30 at the right give 30 across; sides that say nothing count as 0.
  const cells = rows.flatMap(row => row.cells)
  const largest = (...sides: Side[]) =>
    cells.reduce((most, { meta }) => Math.max(most, ...sides.map(side => meta.spacingTwips?.[side] ?? 0)), 0)
  return [largest('left', 'right'), largest('top', 'bottom')]
}

/**
 * An indent of 0 counts as not given, so the first column line decides where the table starts.
 * Centering and right alignment ignore both.
 */
const alignmentCss = ({ alignment, leftIndent }: TableBlock['state'], left: number): CssRules => {
  if (alignment === CENTER) return { 'margin-inline-start': 'auto', 'margin-inline-end': 'auto' }
  if (alignment === RIGHT) return { 'margin-inline-start': 'auto', 'margin-inline-end': 0 }
  const start = onSheet(leftIndent || left)
  return { 'margin-inline-start': start !== 0 && px(start) }
}

/** The places between columns, the table's sides included. */
const linesOf = ({ rows }: TableBlock) => {
  // Neighbouring cells name the same line twice, so the set keeps one of each. Sorting needs the
  // comparison by number, as the default order is that of strings and would put 1000 before 200.
  const lines = rows.flatMap(({ cells }) => cells.flatMap(({ meta }) => [meta.leftBoundary, meta.rightBoundary]))
  return [...new Set(lines)].filter((line): line is number => line !== undefined).sort((one, other) => one - other)
}

const tableCss = (table: TableBlock, [left = 0]: number[]): CssRules => {
  const { state } = table
  const width = table.gridWidthTwips || state.tableWidth?.wWidth
  const spacing = spacingOf(table)
  return {
    width: width ? px(width) : '100%',
    ...alignmentCss(state, left),
    direction: state.rtl && 'rtl',
    ...(spacing.some(Boolean)
      ? { 'border-collapse': 'separate', 'border-spacing': spacing.map(px).join(' ') }
      : { 'border-collapse': 'collapse' }),
    'table-layout': 'fixed',
    // The room at the sides of cells that say nothing of their own.
    '--zelvo-gap': state.gapHalf !== 0 && px(state.gapHalf),
  }
}

/** Shares instead of lengths: a table that is wider than its sheet becomes narrower as a whole. */
const renderColgroup = (lines: number[]) => {
  // A hundredth of the full width, so that dividing by it gives percent: lines at 0, 2000 and 5000
  // make 50, and columns of 40% and 60%. With fewer than two lines no column is left, and the odd
  // width is never used.
  const width = (lines[lines.length - 1] - lines[0]) / 100
  const columns = lines.slice(1).map((line, index) => `<col style="width:${(line - lines[index]) / width}%">`)
  return columns.length ? `<colgroup>${columns.join('')}</colgroup>` : ''
}

const cellCss = ({ meta }: RowCell): CssRules => {
  const { leftBoundary: left, rightBoundary: right, paddingTwips: padding = {} } = meta
  // The column lines win over the cell's own width, which counts only if one of them is unknown.
  const width = left === undefined || right === undefined ? meta.width : right - left
  // Compares with undefined so that a padding of 0 is still written.
  const room = (side: Side) => padding[side] !== undefined && px(padding[side])
  return {
    width: width ? px(width) : undefined,
    'white-space': meta.noWrap && 'nowrap',
    'text-align': meta.fitText && 'justify',
    'vertical-align': meta.vertAlign !== undefined && verticalAlignName(meta.vertAlign),
    ...boxCss(meta.borders ?? {}, meta.shading),
    'padding-top': room('top'),
    'padding-inline-end': room('right'),
    'padding-bottom': room('bottom'),
    'padding-inline-start': room('left'),
  }
}

const turnedCss =
  'writing-mode:vertical-rl;text-orientation:upright;inline-size:max-content;block-size:max-content;margin:0 auto'
const turned: OpenTag = { tag: 'div', attributes: ` class="zelvo-cell-vertical" style="${turnedCss}"` }

/**
 * Neighbouring upright paragraphs share one turned box, which null closes. Paragraph, paragraph,
 * table, paragraph gives a box with two, the table outside, then a second box with one.
 */
function* renderCellContent({ blocks, meta }: RowCell, context: WriterContext): Generator<MarkupPiece> {
  if (!blocks.length) yield '<div class="zelvo-paragraph"><br></div>'
  let isTurned = false
  for (const block of shownBlocks(blocks, context)) {
    const isText = block.type === 'paragraph'
    // Has to come before the table is written, or the table would land inside the turned box.
    if (isTurned && !isText) yield null
    if (!isTurned && isText && meta.textFlow === UPRIGHT) yield turned
    isTurned = isText && meta.textFlow === UPRIGHT
    if (isText) yield* renderParagraph(block, context, true)
    else if (block.type === 'table') yield* renderTable(block, context)
  }
  if (isTurned) yield null
}

const span = (name: string, count: number) => (count > 1 ? ` ${name}="${count}"` : '')

const renderCell = (cell: RowCell, context: WriterContext) => {
  const spans = span('colspan', cell.colspan) + span('rowspan', cell.rowspan)
  return element('td', ` class="zelvo-cell"${spans}${styleAttribute(cellCss(cell))}`, renderCellContent(cell, context))
}

/**
 * Needs a row with at least one cell. A first cell at column 2 gets one empty cell with a colspan
 * of 2 before it.
 */
function* renderCells({ cells }: TableRow, context: WriterContext) {
  // A row that begins further right than its table has nothing before it.
  if (cells[0].colIndex) yield `<td${span('colspan', cells[0].colIndex)}></td>`
  for (const cell of cells) if (!cell.hidden) yield* renderCell(cell, context)
}

function* renderRows({ rows }: TableBlock, context: WriterContext) {
  for (const row of rows) {
    const { rowHeight } = row.state
    // The sign is dropped, so -400 and 400 give the same height, while 0 sets none.
    const height = styleAttribute({ height: rowHeight !== 0 && px(Math.abs(rowHeight)) })
    yield* element('tr', ` class="zelvo-row"${height}`, renderCells(row, context))
  }
}

/**
 * Calls itself through the cells for tables within tables. The column lines are worked out once,
 * as both the margin and the column shares rest on them; the last null closes the table tag
 * yielded first.
 */
export function* renderTable(table: TableBlock, context: WriterContext): Generator<MarkupPiece> {
  const lines = linesOf(table)
  const classes = ` class="zelvo-table zelvo-table-depth-${table.depth}"`
  yield { tag: 'table', attributes: classes + styleAttribute(tableCss(table, lines)), head: renderColgroup(lines) }
  yield* element('tbody', '', renderRows(table, context))
  yield null
}
