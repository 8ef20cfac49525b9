// Tables, with the looks that their style gives each cell.

import { escapeHtml } from '../../codecs/text/escape'
import { fillCss, readFill, readFillReference } from './fill'
import { borderCss, readLine } from './line'
import { identityOf } from './non-visual'
import { mapExtent, px, readFrame } from './placement'
import type { Scene } from './scene'
import { paddingCss, readInset, runsUpwards, textAnchorClass, verticalCss } from './shape-text'
import { type CellPosition, findTableStyle, type Side, type StylePart, stylePartsOf } from './table-style'
import { renderTextBody } from './text-body'
import { styleListsOf } from './text-style'
import { childOf, elementsOf, firstOf, isElement, isTrueFlag, numberOf, type XmlElement } from './xml'

/**
 * Turns a table frame into an HTML table with fixed column widths. The style is looked up once;
 * each cell's position then selects the parts of it that fill in borders, fill and text looks
 * where the cell's own properties say nothing. Borders, fill and anchor become a class registered
 * with the deck, while padding and sizes are written inline. Rows must be handled from the top and
 * cells in their order, because a merged cell marks the places it covers before they are reached.
 */
const ownLines: Readonly<Record<Side, string>> = { left: 'a:lnL', right: 'a:lnR', top: 'a:lnT', bottom: 'a:lnB' }

/** The line at one side of a cell: its own, else that of the strongest part that draws one there. */
const readBorder = (side: Side, properties: XmlElement | undefined, parts: StylePart[], scene: Scene) => {
  const own = childOf(properties, ownLines[side])
  // An own line that comes to no CSS becomes "none", which is still written out. An empty string
  // would drop the declaration, and the style's line must not come back here.
  if (own) return borderCss(readLine(own, scene)) || 'none'
  for (const { element, edges } of parts) {
    // Away from the part's edge, top and bottom are lines between rows and left and right lines
    // between columns.
    const inside = side === 'top' || side === 'bottom' ? 'insideH' : 'insideV'
    const border = childOf(element, 'a:tcStyle', 'a:tcBdr', `a:${edges.has(side) ? side : inside}`)
    // A border with neither a line nor a reference leaves the side to the next, weaker part. That
    // is how a band without borders lets those of wholeTbl through.
    const line = border && (childOf(border, 'a:ln') ? readLine(childOf(border, 'a:ln'), scene) : undefined)
    const reference = childOf(border, 'a:lnRef')
    if (line || reference) return borderCss(line ?? readLine(undefined, scene, reference))
  }
  return ''
}

/** What a part of a table's style is filled with: by itself or by the theme. */
const readStyleFill = (style: XmlElement | undefined, scene: Scene) =>
  readFill(childOf(style, 'a:fill'), scene) ?? readFillReference(childOf(style, 'a:fillRef'), scene)

const readCellFill = (properties: XmlElement | undefined, parts: StylePart[], scene: Scene) => {
  const styles = parts.map(({ element }) => element)
  // Only undefined passes the question on. A fill of kind "none" is an answer, so it keeps weaker
  // fills from showing.
  return readFill(properties, scene) ?? firstOf(styles, style => readStyleFill(childOf(style, 'a:tcStyle'), scene))
}

/**
 * Other anchors, and a missing one, write no vertical-align at all.
 */
const anchors: Readonly<Record<string, string>> = { ctr: 'middle', b: 'bottom' }

const cellCss = (properties: XmlElement | undefined, parts: StylePart[], scene: Scene) => {
  const borders = (['left', 'right', 'top', 'bottom'] as const).map(side => {
    const border = readBorder(side, properties, parts, scene)
    return border && `border-${side}:${border};`
  })
  const anchor = anchors[properties?.attributes.anchor ?? '']
  return [...borders, anchor ? `vertical-align:${anchor};` : '', fillCss(readCellFill(properties, parts, scene))].join(
    '',
  )
}

/** `height` is that of the cell's rows. */
const renderTableCell = (cell: XmlElement, parts: StylePart[], spans: string, height: number, scene: Scene) => {
  const { deck } = scene.context
  const properties = childOf(cell, 'a:tcPr')
  const body = childOf(cell, 'a:txBody')
  // The text styles go along strongest first, as runs take the first reference that gives a color
  // or names a font. A run's own fill still goes before them.
  const content = renderTextBody(body, {
    scene,
    lists: styleListsOf(body, undefined, scene),
    references: parts.map(({ element }) => childOf(element, 'a:tcTxStyle')).filter(isElement),
    fontScale: 1,
    lineReduction: 0,
  })
  const sources = properties ? [properties] : []
  // In the order top, right, bottom, left. The defaults are EMU, 914,400 to an inch: 0.05 inch
  // above and below, 0.1 inch at the sides.
  const insets = [
    readInset(sources, 'marT', 45_720),
    readInset(sources, 'marR', 91_440),
    readInset(sources, 'marB', 45_720),
    readInset(sources, 'marL', 91_440),
  ]
  const direction = properties?.attributes.vert
  const vertical = verticalCss[direction ?? '']
  // Lines that run along a cell's height need to know it.
  const box = vertical ? `${vertical}width:100%;height:${px(height)};` : ''
  const turn = runsUpwards(direction) ? 'transform:rotate(180deg);' : ''
  // With vertical text the inner box has the full height of the cell, so vertical-align on the
  // cell would have nothing to move; the class on the box places the text instead.
  const anchor = vertical ? ` ${textAnchorClass(properties?.attributes.anchor)}` : ''
  const look = cellCss(properties, parts, scene)
  // A cell without any look registers no class and gets no attribute.
  const name = look && ` class='${deck.classes.register(look, '_tbl_cell_css_')}'`
  return `<td${name}${spans}><div class='pptx-table-cell-content${anchor}' style='${paddingCss(insets, direction)}${box}${turn}'>${content}</div></td>`
}

/**
 * Keeps a span between 1 and what is left of the table. In row 2 of 4 a rowSpan of 5 becomes 2; a
 * missing one, 0 or a negative number becomes 1.
 */
const spanOf = (cell: XmlElement, attribute: string, most: number) =>
  Math.max(1, Math.min(numberOf(cell, attribute) ?? 1, most))

/** More than a slide can show. The web view lays out a table as a whole. */
const mostCells = 10_000

/** The rows that are shown, and whether others would follow. */
const limitRows = (rows: XmlElement[]) => {
  let cells = 0
  // Finds the row that takes the running count past the limit; that row is left out as well. With
  // 4,000 cells in each row the counts are 4,000, 8,000 and 12,000, so rows 0 and 1 stay. The
  // first row stays however long it is.
  const end = rows.findIndex(row => (cells += row.children.length) > mostCells)
  return end < 0 ? { rows, isCut: false } : { rows: rows.slice(0, Math.max(end, 1)), isCut: true }
}

const renderRows = (table: XmlElement, style: XmlElement | undefined, scene: Scene) => {
  const flags = childOf(table, 'a:tblPr')?.attributes ?? {}
  const { rows, isCut } = limitRows(elementsOf(table, 'a:tr'))
  const heights = rows.map(row => mapExtent(numberOf(row, 'h') ?? 0, 'y', scene.group))
  // Counted after the cut, so it is the last row shown, and row spans end there too.
  const lastRow = rows.length - 1
  /** Cells that a merged one lies over, as "row,column". */
  const covered = new Set<string>()

  const shown = rows.map((row, rowIndex) => {
    const cells = elementsOf(row, 'a:tc')
    const lastColumn = cells.length - 1
    const written = cells.map((cell, column) => {
      // A covered cell writes nothing but keeps its index, so the cells after it still have their
      // right column.
      if (covered.has(`${rowIndex},${column}`)) return ''
      const down = spanOf(cell, 'rowSpan', rows.length - rowIndex)
      const across = spanOf(cell, 'gridSpan', cells.length - column)
      // A cell at row 1, column 1 that spans two by two marks "1,1", "1,2", "2,1" and "2,2". Its
      // own place is marked too, which does no harm as it has already been checked.
      for (let y = 0; y < down; y++) for (let x = 0; x < across; x++) covered.add(`${rowIndex + y},${column + x}`)
      const position: CellPosition = { row: rowIndex, column, lastRow, lastColumn }
      const spans = (down > 1 ? ` rowspan='${down}'` : '') + (across > 1 ? ` colspan='${across}'` : '')
      // Rows of 30 and 40 under one merged cell give 70, the length that vertical text can run
      // along.
      const height = heights.slice(rowIndex, rowIndex + down).reduce((sum, one) => sum + one, 0)
      return renderTableCell(cell, stylePartsOf(style, flags, position), spans, height, scene)
    })
    return `<tr style='height:${px(heights[rowIndex])}'>${written.join('')}</tr>`
  })
  return isCut ? [...shown, '<tr><td>…</td></tr>'] : shown
}

/** A table in its frame. Rows grow where their text needs it. */
export const renderTableFrame = (frame: XmlElement, data: XmlElement, scene: Scene): string => {
  const table = childOf(data, 'a:tbl')
  if (!table) throw new Error('A table frame holds no table')
  const place = readFrame(childOf(frame, 'p:xfrm'), scene.group)
  const widths = elementsOf(childOf(table, 'a:tblGrid'), 'a:gridCol').map(column =>
    mapExtent(numberOf(column, 'w') ?? 0, 'x', scene.group),
  )
  // If the columns add up to 0, or there are none, the width of the frame is used.
  const total = widths.reduce((sum, width) => sum + width, 0) || place?.width || 0
  const columns = widths.map(width => `<col style='width:${px(width)}'/>`).join('')
  const direction = isTrueFlag(childOf(table, 'a:tblPr')?.attributes.rtl) ? " dir='rtl'" : ''
  const { id = '' } = identityOf(frame)
  const tableStyle = findTableStyle(table, scene.context.deck)
  // This fill lies on the table itself, behind the cells, so it shows where a cell has no fill of
  // its own or from a part.
  const background = fillCss(readStyleFill(childOf(tableStyle, 'a:tblBg'), scene))
  const style = `top:${px(place?.y ?? 0)};left:${px(place?.x ?? 0)};width:${px(total)};${background}`
  return `<table data-office-shape='${escapeHtml(id)}'${direction} style='${style}'><colgroup>${columns}</colgroup><tbody>${renderRows(table, tableStyle, scene).join('')}</tbody></table>`
}
