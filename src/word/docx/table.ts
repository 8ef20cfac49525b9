// Tables as elements.

import { lookup } from '../lookup'
import type { PageElement } from '../model'
import { anchorCss } from './anchoring'
import { convertContent } from './blocks'
import { type CellBorders, type CellPlace, cellSides, inheritedBorders, partsAt } from './cell-format'
import { colorsOn, type PageColors } from './colors'
import { fromTwips, px } from './measures'
import type { Surroundings } from './paragraph'
import { layerParagraph } from './paragraph-format'
import { showsRevision } from './reviewing'
import { layer } from './run-format'
import { borderCss } from './shading'
import type { Story } from './story'
import { layerTable, readLook, readTableFormat, readWidth, type TableFormat } from './table-format'
import { type Cell, type Row, readRows } from './table-grid'
import { childOf, childValue, elementsOf, type XmlElement } from './xml'

/**
 * Converts a table into table elements with classes for their look. The table's own format goes
 * over that of its style, and readRows builds the grid from the rows that pass the test for
 * revisions, so row numbers count shown rows only. Each cell then gathers the style parts that
 * hold at its place, puts its own format on top and hands the resulting run and paragraph formats
 * down to convertContent. A long table in the text of the body comes out in several pieces, cut
 * where no cell reaches across.
 */
const isRowShown = (row: XmlElement, story: Story) => {
  const properties = childOf(row, 'w:trPr')
  // A row that is marked as both inserted and deleted has to pass both tests.
  return (['ins', 'del'] as const).every(
    revision => !childOf(properties, `w:${revision}`) || showsRevision(revision, story),
  )
}

/** A line that only one of two neighbours takes away still stands between them. */
const bordersCss = (borders: CellBorders, page: PageColors) =>
  cellSides
    .map(side => {
      const border = borders[side]
      return border && border.style !== 'none' ? `border-${side}:${borderCss(border, page)};` : ''
    })
    .join('')

/**
 * Text set with vertical-rl runs from top to bottom, so the half turn makes it run from bottom to
 * top. Directions that are not listed count as horizontal.
 */
const verticalText = lookup<string>({
  btLr: 'writing-mode:vertical-rl;transform:rotate(180deg);',
  tb: '',
  lrTb: '',
  lrTbV: '',
  tbRl: 'writing-mode:vertical-rl;',
  tbRlV: 'writing-mode:vertical-rl;',
})

const verticalAligns = lookup({ center: 'middle', bottom: 'bottom' })

const cellCss = (cell: TableFormat, { margins, spacing }: TableFormat, borders: CellBorders) => {
  // Later spreads win side by side: a cell that names only its left margin keeps the table's other
  // three. The fallback of 7.2 px is 0.075 inch at 96 px to the inch.
  const padding = { top: 0, right: 7.2, bottom: 0, left: 7.2, ...margins, ...cell.cellMargins }
  // Lines that cells share take no room from the text beside them.
  const besideLine = (side: 'left' | 'right') => Math.max(0, padding[side] - (borders[side]?.width ?? 0) / 2)
  // Without spacing the borders collapse and half of each line lies within the cell: 7.2 px beside
  // a 2 px line leave 6.2. With spacing each cell has its lines to itself and keeps the full
  // padding.
  if (!spacing) Object.assign(padding, { left: besideLine('left'), right: besideLine('right') })
  const align = verticalAligns[cell.verticalAlign ?? ''] ?? 'top'
  const fill = cell.fill && cell.fill !== 'none' ? `background:#${cell.fill};` : ''
  const direction = verticalText[cell.direction ?? ''] ?? ''
  // CSS reads the four lengths as top, right, bottom, left, so `cellSides` has to keep that order.
  return `padding:${cellSides.map(side => px(padding[side])).join(' ')};vertical-align:${align};${fill}${direction}`
}

/**
 * The vertical offset counts only when it is measured from the text. With another anchor, or none,
 * it is 0, and the table floats from where it stands in the text.
 */
const floatCss = (attributes: Record<string, string>, width: number, story: Story) => {
  const length = (name: string) => fromTwips(attributes[`w:${name}`]) ?? 0
  const anchor = {
    width,
    horizontal: {
      from: attributes['w:horzAnchor'] ?? 'column',
      align: attributes['w:tblpXSpec'],
      offset: length('tblpX'),
    },
    vertical: { from: 'text', offset: attributes['w:vertAnchor'] === 'text' ? length('tblpY') : 0 },
    wrap: 'square' as const,
    isBehind: false,
    distance: {
      top: length('topFromText'),
      right: length('rightFromText'),
      bottom: length('bottomFromText'),
      left: length('leftFromText'),
    },
  }
  return anchorCss(anchor, story)
}

const placeCss = ({ align, indent = 0, margins }: TableFormat, size: string, isWide: boolean, { context }: Story) => {
  // Automatic margins are never negative: they would let a table that is wider than the text begin with it.
  if (align === 'center') return `margin:0 ${isWide ? `calc((100% - ${size}) / 2)` : 'auto'};`
  // For a table wider than the text the margin turns negative: 700px in a column of 600px gives
  // -100px, so the table sticks out at its start and still ends with the text.
  if (align === 'right' || align === 'end') return `margin-inline-start:${isWide ? `calc(100% - ${size})` : 'auto'};`
  // In the older layout the indent applies to the text of the first cell, not to its edge, so the
  // table moves out by the left cell margin: an indent of 0 gives -7.2 px.
  return `margin-inline-start:${px(indent - (context.isModernLayout ? 0 : (margins?.left ?? 7.2)))};`
}

const tableCss = (format: TableFormat, grid: number, properties: XmlElement | undefined, story: Story) => {
  const { width, isFixed, spacing, rightToLeft } = format
  // A percentage comes first, then the sum of the columns, and the written width only where no
  // columns are known.
  const size = width?.unit === '%' ? `${width.value}%` : grid || width ? px(grid || width!.value) : 'auto'
  const floating = childOf(properties, 'w:tblpPr')?.attributes
  const { paper } = story
  const isWide =
    width?.unit === '%' ? width.value > 100 : (grid || width?.value || 0) > paper.width - paper.left - paper.right
  return [
    spacing ? `border-collapse:separate;border-spacing:${px(spacing)};` : '',
    isFixed && grid ? 'table-layout:fixed;' : '',
    rightToLeft ? 'direction:rtl;' : '',
    `width:${size};`,
    floating ? floatCss(floating, grid || width?.value || 0, story) : placeCss(format, size, isWide, story),
  ].join('')
}

const emptyCells = (span: number): PageElement[] => (span ? [{ tag: 'td', attributes: { colspan: `${span}` } }] : [])

/** A table with more rows is written as several, one below the other: none has to be laid out before it comes near. */
const rowsTogether = 25

/** Rows in groups that no cell reaches out of. */
const groupRows = (rows: Row[]) => {
  const groups: { first: number; rows: Row[] }[] = []
  // Index of the first row that no cell so far reaches. If the row at index 24 has a cell over 3
  // rows, this becomes 27: rows 25 and 26 still join the full group, and row 27 opens the next.
  // Cutting earlier would tear the cell's rowspan apart.
  let covered = 0
  for (const [index, row] of rows.entries()) {
    const last = groups[groups.length - 1]
    if (last && (last.rows.length < rowsTogether || covered > index)) last.rows.push(row)
    else groups.push({ first: index, rows: [row] })
    for (const cell of row.cells) covered = Math.max(covered, index + cell.rows)
  }
  return groups
}

/** Converts a table, in pieces where it stands in the text of a page and its columns are known. */
export function* convertTable(element: XmlElement, surroundings: Surroundings, story: Story): Generator<PageElement> {
  const { rules, styles, theme } = story.context
  const properties = childOf(element, 'w:tblPr')
  const style = styles.find('table', childValue(properties, 'w:tblStyle'))
  // Serves as the base for the whole table; rows lay their exceptions over it.
  const format = layerTable(style.table, readTableFormat(element, theme))
  const look = readLook(properties)
  const rows = readRows(element, row => isRowShown(row, story))
  const widths = elementsOf(childOf(element, 'w:tblGrid'), 'w:gridCol').map(
    ({ attributes }) => fromTwips(attributes['w:w']) ?? 0,
  )
  // Counts up to the end of the last cell in the widest row. Columns left empty after the cells do
  // not add to it, so their widths are cut off below.
  const columns = rows.reduce((most, { cells }) => {
    const last = cells[cells.length - 1]
    return last ? Math.max(most, last.column + last.span) : most
  }, 0)
  // Zero means that the widths of the columns are unknown. Then there is no colgroup, cells bring
  // their own widths, and the table is not split.
  const grid = widths.slice(0, columns).reduce((sum, width) => sum + width, 0)

  /** `around` is the format of the table, as far as it holds for the cell's row. */
  const convertCell = (cell: Cell, row: number, around: TableFormat): PageElement => {
    // The ends are exclusive: a cell at row 2 that covers 3 rows has the `endRow` 5.
    const place: CellPlace = {
      row,
      endRow: row + cell.rows,
      rows: rows.length,
      column: cell.column,
      endColumn: cell.column + cell.span,
      columns,
    }
    const parts = partsAt(place, look, style, format)
    // From the bottom up: the style as a whole, then its parts in the order that partsAt gives
    // them. The cell's own format follows after these.
    const layers = [style, ...parts.map(({ part }) => part)]
    const own = readTableFormat(cell.element, theme)
    // Lines run around the whole part of a table, so they are told apart from what belongs to the cell.
    const looks = [...layers.map(({ table }) => ({ ...table, cellBorders: {} })), own].reduce(layerTable)
    // Sides that the cell itself names replace those it gets from the table and the style parts.
    const borders = { ...inheritedBorders(around, parts, place), ...own.cellBorders }
    // The colours of the lines are worked out against the cell's fill, so the layers have to be
    // merged first.
    const css = cellCss(looks, around, borders) + bordersCss(borders, colorsOn(looks.fill, story.context))
    // With a grid the colgroup sets the widths, and a width on the cell could contradict it.
    const width = grid ? undefined : readWidth(childOf(cell.element, 'w:tcPr', 'w:tcW'))
    // The style layers go over what surrounds the table. A cell without a fill passes on the
    // background from outside, which matters for tables within filled cells.
    const inside: Surroundings = {
      run: layers.reduce((run, part) => layer(run, part.run), surroundings.run),
      paragraph: layers.reduce((paragraph, part) => layerParagraph(paragraph, part.paragraph), surroundings.paragraph),
      background: looks.fill && looks.fill !== 'none' ? looks.fill : surroundings.background,
    }
    return {
      tag: 'td',
      attributes: {
        class: rules.classFor(css),
        ...(cell.span > 1 && { colspan: `${cell.span}` }),
        ...(cell.rows > 1 && { rowspan: `${cell.rows}` }),
        ...(width && { style: `width:${width.value}${width.unit}` }),
      },
      children: convertContent(cell.element, inside, story),
    }
  }

  // `index` counts through the whole table, not the group: otherwise each later piece would get
  // the look of a first row again.
  const convertRow = ({ element: row, cells, before, after }: Row, index: number): PageElement => {
    // Browsers treat the height of a table row as a minimum, so longer content still makes the row
    // grow.
    const height = fromTwips(childOf(row, 'w:trPr', 'w:trHeight')?.attributes['w:val']) ?? 0
    const around = layerTable(format, readTableFormat(row, theme))
    return {
      tag: 'tr',
      ...(height > 0 && { attributes: { style: `height:${px(height)}` } }),
      children: [
        ...emptyCells(before),
        ...cells.filter(cell => cell.rows).map(cell => convertCell(cell, index, around)),
        ...emptyCells(after),
      ],
    }
  }

  const cols = widths.slice(0, columns).map(width => ({ tag: 'col', attributes: { style: `width:${px(width)}` } }))
  const name = rules.classFor(tableCss(format, grid, properties, story))
  // Pieces are laid out separately, and only fixed column widths let them line up. A floating
  // table stays whole because each piece would float on its own. Without shown rows the grid is 0,
  // so one empty table is still written.
  const isWhole = !story.canBreak || !grid || childOf(properties, 'w:tblpPr') !== undefined
  for (const group of isWhole ? [{ first: 0, rows }] : groupRows(rows)) {
    // Runs only when the caller asks for the next piece, so the contents of later rows are not
    // converted before that.
    const body = group.rows.map((row, index) => convertRow(row, group.first + index))
    yield {
      tag: 'table',
      attributes: { class: group.first ? `docx-table-rest ${name}` : name },
      children: [...(grid ? [{ tag: 'colgroup', children: cols }] : []), { tag: 'tbody', children: body }],
    }
  }
}
