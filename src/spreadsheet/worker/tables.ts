// Tables of a sheet: ranges whose look comes from a table style and not from their cells.
import type { Relationships } from '../../codecs/packages/office-package'
import { type CellRange, maxColumns, maxRows, parseCellRange } from './cell-address'
import { type CellStyle, mergeStyle } from './cell-style'
import { type DxfRecord, type FontRecord, normalFont, type WorkbookStyles } from './styles'
import { builtInTableStyle, type TableStyleRule, type TableStyleRules } from './table-presets'
import type { WorkbookPackage } from './workbook-package'
import { booleanAttribute, childOf, elementsOf, numberAttribute, type XmlElement } from './xml'

/**
 * The fields hold the partial styles themselves, already looked up in Dxfs. Their keys are the
 * zone names that layersAt works out, so a zone picks its style directly.
 */
interface DxfIds {
  header?: DxfRecord
  data?: DxfRecord
  totals?: DxfRecord
}

/**
 * Built once by readTablePart. Everything but looks stays as read; looks fills up as tableLookAt
 * meets new combinations of layers.
 */
export interface TableRecord extends DxfIds {
  range: CellRange
  headerRows: number
  totalsRows: number
  columns: DxfIds[]
  show: { firstColumn: boolean; lastColumn: boolean; rowStripes: boolean; columnStripes: boolean }
  rules: TableStyleRules
  /** The look of each part of the table, made when its first cell is drawn. */
  looks: Map<string, CellStyle>
}

const maxTables = 1000
const maxTableColumns = maxColumns
/**
 * Compared with the part's size before its XML is read, so a huge table costs no parsing.
 */
const maxTablePartSize = 16 * 1024 * 1024

/**
 * Undefined means that the workbook has no style of this name, and only then does readTablePart
 * turn to the built-in ones. A style that is found but has no usable elements gives an empty map,
 * which still keeps the built-in one out.
 */
const customTableStyle = (name: string, { TableStyles, Dxfs }: WorkbookStyles): TableStyleRules | undefined => {
  const elements = TableStyles.find(style => style.name === name)?.elements
  if (!elements) return undefined
  const rules = elements.flatMap(({ type, dxfId, size }): [string, TableStyleRule][] =>
    Dxfs[dxfId] ? [[type, { style: Dxfs[dxfId], size }]] : [],
  )
  // When a style names the same part twice, the later element wins.
  return new Map(rules)
}

const readDxfIds = (element: XmlElement, { Dxfs }: WorkbookStyles): DxfIds => {
  // An absent attribute becomes -1, a position that no list has, so the result is undefined and
  // the layer is skipped later.
  const dxf = (name: string) => Dxfs[numberAttribute(element, name) ?? -1]
  return { header: dxf('headerRowDxfId'), data: dxf('dataDxfId'), totals: dxf('totalsRowDxfId') }
}

/** Reads a table part; nothing when its range is none. */
const readTablePart = (
  table: XmlElement | undefined,
  theme: readonly string[],
  styles: WorkbookStyles,
): TableRecord | undefined => {
  const range = parseCellRange(table?.attributes.ref ?? '')
  // Row numbers count from 0, so the last one allowed is maxRows - 1.
  if (!table || !range || range.e.r >= maxRows) return undefined
  const info = childOf(table, 'tableStyleInfo')
  const name = info?.attributes.name ?? ''
  const shows = (part: string) => booleanAttribute(info, `show${part}`) ?? false
  return {
    ...readDxfIds(table, styles),
    range,
    headerRows: numberAttribute(table, 'headerRowCount') ?? 1,
    totalsRows: numberAttribute(table, 'totalsRowCount') ?? (booleanAttribute(table, 'totalsRowShown') ? 1 : 0),
    columns: elementsOf(childOf(table, 'tableColumns'))
      .slice(0, maxTableColumns)
      .map(column => readDxfIds(column, styles)),
    show: {
      firstColumn: shows('FirstColumn'),
      lastColumn: shows('LastColumn'),
      rowStripes: shows('RowStripes'),
      columnStripes: shows('ColumnStripes'),
    },
    rules: customTableStyle(name, styles) ?? builtInTableStyle(name, theme) ?? new Map(),
    looks: new Map(),
  }
}

/** Reads the tables that a worksheet names; a broken one is left out. */
export const loadSheetTables = (
  archive: WorkbookPackage,
  relationships: Relationships,
  theme: readonly string[],
  styles: WorkbookStyles,
) => {
  // The set keeps a table from being loaded twice when two relationships point to the same part.
  const paths = new Set([...relationships.values()].flatMap(({ type, target }) => (type === 'table' ? [target] : [])))
  return [...paths].slice(0, maxTables).flatMap(path => {
    if (archive.sizeOf(path) > maxTablePartSize) return []
    try {
      return readTablePart(archive.readXml(path), theme, styles) ?? []
    } catch (error) {
      console.warn('[paxel] A table of the worksheet could not be read.', error)
      return []
    }
  })
}

/** The stripe in which a row or column lies; second stripes may have no look. */
const stripeBand = (first: TableStyleRule | undefined, second: TableStyleRule | undefined, index: number) => {
  // With sizes 2 and 1 the pattern repeats every 3: indexes 0 and 1 take the first stripe, 2 the
  // second, 3 the first again. A missing rule still takes up one row or column, so a style with
  // only a first stripe colours every other one.
  const size = first?.size ?? 1
  return index % (size + (second?.size ?? 1)) < size ? first : second
}

/** The general layers first: whatever comes later wins. */
const layersAt = ({ rules, show, columns, ...table }: TableRecord, row: number, column: number) => {
  // Row and column count from the table's own corner. In a table of ten rows with one totals row,
  // the test is row > 9 - 0 - 1, which only row 9 passes. The header is tested first and wins
  // where both would match.
  const { s, e } = table.range
  const zone =
    row < table.headerRows ? 'header' : table.totalsRows && row > e.r - s.r - table.totalsRows ? 'totals' : 'data'
  const isFirst = column === 0
  const isLast = column === e.c - s.c
  const style = (type: string) => rules.get(type)?.style
  const stripe = (kind: 'Row' | 'Column', index: number) =>
    stripeBand(rules.get(`first${kind}Stripe`), rules.get(`second${kind}Stripe`), index)?.style
  // Layers that don't apply stay in the list as false or undefined, because tableLookAt builds its
  // key from their positions.
  return [
    style('wholeTable'),
    zone === 'data' && show.rowStripes && stripe('Row', row - table.headerRows),
    zone === 'data' && show.columnStripes && stripe('Column', column),
    isFirst && show.firstColumn && style('firstColumn'),
    isLast && show.lastColumn && style('lastColumn'),
    zone === 'header' && style('headerRow'),
    zone === 'header' && isFirst && style('firstHeaderCell'),
    zone === 'header' && isLast && style('lastHeaderCell'),
    zone === 'totals' && style('totalRow'),
    zone === 'totals' && isFirst && style('firstTotalCell'),
    zone === 'totals' && isLast && style('lastTotalCell'),
    table[zone],
    columns[column]?.[zone],
  ]
}

/** What the tables of a sheet give a cell. Cells that look alike get the same record. */
const tableLookAt = (tables: readonly TableRecord[], row: number, column: number) => {
  let look: CellStyle | undefined
  for (const table of tables) {
    const { s, e } = table.range
    if (row < s.r || row > e.r || column < s.c || column > e.c) continue
    const layers = layersAt(table, row - s.r, column - s.c)
    // Empty slots keep their commas, so the same style in two different places gives two different
    // keys.
    const key = layers.map(layer => (layer ? idOf(layer) : '')).join()
    let own = table.looks.get(key)
    if (!own) {
      own = layers.reduce<CellStyle>((style, layer) => mergeStyle(style, layer || undefined), {})
      table.looks.set(key, own)
    }
    // Where tables overlap, the later one in the list lies over the earlier.
    look = look ? mergeStyle(look, own) : own
  }
  // A look without any property counts as none, so the cell keeps its own style record unchanged.
  return look && Object.keys(look).length ? look : undefined
}

/**
 * Numbers stand for a record's identity, not its content: a record that changes after it got one
 * would still find the old cached results. The weak map doesn't keep records alive.
 */
const ids = new WeakMap<object, number>()
let lastId = 0
const idOf = (record: object) => {
  const id = ids.get(record) ?? ++lastId
  ids.set(record, id)
  return id
}

/** What the author of a cell chose: everything that differs from a plain cell. */
const ownChoices = ({ font, fill, border, alignment }: CellStyle, normal: FontRecord = {}): DxfRecord => {
  // Values are compared as JSON because a colour is an object. If the normal font has size 11, a
  // bold cell of size 11 yields only the bold, and the table may still set the rest.
  const chosen = Object.entries(font ?? {}).filter(
    ([key, value]) => JSON.stringify(value) !== JSON.stringify(normal[key as keyof FontRecord]),
  )
  const sides = Object.entries(border ?? {}).filter(([, side]) => side.style && side.style !== 'none')
  return {
    ...(chosen.length && { font: Object.fromEntries(chosen) }),
    ...(fill && (fill.patternType ?? 'none') !== 'none' && { fill }),
    ...(sides.length && { border: Object.fromEntries(sides) }),
    ...(alignment && { alignment }),
  }
}

/** Resolves styles inside tables. The author's own formats of a cell lie over those of its table. */
export const createTableStyler = (tables: readonly TableRecord[], styles?: WorkbookStyles) => {
  // Without workbook styles there is nothing to compare with, so every font property of a cell
  // counts as chosen.
  const normal = styles && normalFont(styles)
  const resolved = new Map<string, CellStyle>()
  return (row: number, column: number, style: CellStyle | undefined): CellStyle | undefined => {
    const look = tables.length ? tableLookAt(tables, row, column) : undefined
    if (!look || !style) return look ?? style
    // The space keeps pairs apart: 1 with 12 and 11 with 2 would otherwise both read 112.
    const key = `${idOf(look)} ${idOf(style)}`
    let result = resolved.get(key)
    if (!result) {
      // The cell's style goes in first to supply what the table leaves open, and its chosen parts
      // again last. A red cell in a blue table turns blue in the inner merge and red again in the
      // outer.
      result = mergeStyle(mergeStyle(style, look), ownChoices(style, normal))
      resolved.set(key, result)
    }
    return result
  }
}
