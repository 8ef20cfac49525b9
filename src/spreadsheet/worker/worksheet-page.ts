// A window of rows as the view gets it, and with the first one what belongs to the whole sheet.
import { emuPerPixel } from '../../codecs/drawing/values'
import type {
  CellFormat,
  ColumnDescriptor,
  MergeSpan,
  PlacedChart,
  PlacedImage,
  Placement,
  RichTextRun,
  SheetPage,
  SheetStructure,
  Sizes,
} from '../protocol'
import { type CellRange, columnLetters } from './cell-address'
import { alignmentClassName, cellStyleToCss } from './cell-css'
import type { CellStyle } from './cell-style'
import { cellDisplayText } from './cell-text'
import { autoFitColumns, columnWidthPx, sheetDefaults } from './column-widths'
import { type NumberLook, numberLook } from './number-looks'
import { verticalAlignOf } from './rich-text'
import type { AnchorMarker, CellRecord, DrawingAnchor, Sheet, SheetRow } from './sheet'
import type { FontRecord } from './styles'

/**
 * Pixels for an object whose anchor yields no positive extent; createPlacer falls back for width
 * and height separately.
 */
const fallbackSize = { width: 480, height: 288 }

interface PageWindow {
  startRow: number
  pageSize: number
  totalRows: number
  totalCols: number
}

/** What the cells of the sheet's workbook have in common. */
export interface PageStyling {
  /** The style of a cell together with what tables give it. */
  resolveStyle(row: number, column: number, style: CellStyle | undefined): CellStyle | undefined
  /**
   * Asked only for a cell that has `r` but no `richText` of its own yet.
   */
  readRichText(cell: CellRecord): RichTextRun[] | undefined
}

/** How many formats a page holds at most for cells that its rows don't have; such a page can't be seen at once. */
const maxSurroundingFormats = 200_000

interface StyleFormat {
  format: CellFormat
  /** An empty cell of this format shows something. */
  showsEmpty: boolean
}

/** Where content stands whose format leaves that open, if not on the left. */
const usualSides: Partial<Record<CellRecord['t'], string>> = {
  n: 'htRight',
  d: 'htRight',
  b: 'htCenter',
  e: 'htCenter',
}

/**
 * Only an open alignment, missing or 'general', leaves the side to the type. Texts, and cells
 * without a type, have no entry and so get no class here.
 */
const sideOf = (style: CellStyle | undefined, type: CellRecord['t'] = 'z') =>
  (style?.alignment?.horizontal ?? 'general') === 'general' ? usualSides[type] : undefined

const textFormats: readonly unknown[] = ['@', 49]

/** A number in the format of texts stands like one. */
const shownType = ({ t, z }: Partial<CellRecord>) => (t === 'n' && textFormats.includes(z) ? 's' : t)

/**
 * Undefined for all that doesn't stand like a number, so also for a number in a text format. A
 * missing format and "General" in any case count as general; only 'formatted' makes formatOf ask
 * for a number look.
 */
const numberKindOf = (cell: Partial<CellRecord>): CellFormat['number'] => {
  if (shownType(cell) !== 'n') return undefined
  return !cell.z || /^general$/i.test(String(cell.z)) ? 'general' : 'formatted'
}

const createFormat = (
  style: CellStyle = {},
  side: string | undefined,
  number: CellFormat['number'],
  { color, lead }: NumberLook,
): StyleFormat | undefined => {
  const className = [side, alignmentClassName(style.alignment)].filter(Boolean).join(' ')
  const css = cellStyleToCss(style)
  // A cell with neither a class nor CSS gets no record at all, which keeps plain cells out of the
  // page.
  if (!className && !css) return undefined
  // A fill or a border shows without content; a font, for instance, needs a text to be seen.
  const showsEmpty = Object.keys(css ?? {}).some(key => key === 'backgroundColor' || key.startsWith('border'))
  // The colour of the number look is spread last, so it wins over the style's own colour.
  const format: CellFormat = {
    ...(className && { className }),
    style: { ...css, ...(color && { color }) },
    ...(number && { number }),
    ...(lead !== undefined && { lead }),
  }
  return { format, showsEmpty }
}

const isCentredAcross = (cell: CellRecord | undefined) => cell?.s?.alignment?.horizontal === 'centerContinuous'

/** How many cells a text takes on its right when it is centred across a selection: the empty ones that are as well. */
const countAcross = (cells: SheetRow['cells'], column: number) => {
  // With a text in column 1, empty cells centred the same way in 2 and 3, and another alignment in
  // 4, `end` stops at 4 and the answer is 4 - 1 - 1 = 2. Past the row's last cell there is no
  // alignment, which ends the loop too.
  if (!isCentredAcross(cells[column]) || !cellDisplayText(cells[column])) return 0
  let end = column + 1
  while (isCentredAcross(cells[end]) && !cellDisplayText(cells[end])) end++
  return end - column - 1
}

/**
 * Both ends of a range are inclusive, hence the + 1: rows 500 to 502 on a page that starts at 500
 * become row 0 with a rowspan of 3.
 */
const toSpan = ({ s, e }: CellRange, startRow: number): MergeSpan => ({
  row: s.r - startRow,
  col: s.c,
  rowspan: e.r - s.r + 1,
  colspan: e.c - s.c + 1,
})

/** A run without a font has that of its cell. Whether that raises letters is said nowhere else. */
const raiseRuns = (runs: RichTextRun[], { vertAlign }: FontRecord = {}) => {
  const verticalAlign = verticalAlignOf(vertAlign)
  // A run with more than one key brings formatting of its own and stays as it is. The others are
  // copied, because the runs may be those that the cell's record holds.
  return verticalAlign ? runs.map(run => (Object.keys(run).length > 1 ? run : { ...run, verticalAlign })) : runs
}

/** Makes the formats of one sheet's cells. Cells that look the same share one record, which is then sent once. */
const createFormatter = ({ resolveStyle, readRichText }: PageStyling) => {
  // The inner maps are keyed by the style object itself, so cells share a format only if
  // resolveStyle hands out the same object for them; equal copies would each get their own.
  const formatsByKind = new Map<string, Map<CellStyle | undefined, StyleFormat | undefined>>()
  const formatOf = (style: CellStyle | undefined, cell: Partial<CellRecord> = {}) => {
    const [side, number] = [sideOf(style, shownType(cell)), numberKindOf(cell)]
    if (!style && !side) return undefined
    const look = number === 'formatted' ? numberLook(cell.z!, Number(cell.v)) : {}
    // The key must name everything besides the style that createFormat depends on; whatever is
    // left out would let cells take over each other's format.
    const kind = `${side} ${number} ${look.color} ${look.lead}`
    const formats = formatsByKind.get(kind) ?? new Map<CellStyle | undefined, StyleFormat | undefined>()
    formatsByKind.set(kind, formats)
    // Asks with `has` because undefined is a valid answer that is remembered as well.
    if (!formats.has(style)) formats.set(style, createFormat(style, side, number, look))
    return formats.get(style)
  }
  return (row: number, column: number, cell: CellRecord | undefined, around: CellStyle | undefined) => {
    // A cell that exists counts with its own style, even when it has none; the style around it is
    // only for places without a cell.
    const style = resolveStyle(row, column, cell ? cell.s : around)
    const { format, showsEmpty } = formatOf(style, cell) ?? {}
    const richText = cell?.richText ?? (cell?.r ? readRichText(cell) : undefined)
    // The runs belong to this one cell, so they go into a new record and the shared format stays
    // untouched.
    if (richText) return { ...format, style: format?.style ?? {}, richText: raiseRuns(richText, style?.font) }
    return showsEmpty || cellDisplayText(cell) ? format : undefined
  }
}

export const buildSheetPage = (sheet: Sheet, window: PageWindow, styling: PageStyling): SheetPage => {
  const { totalRows, totalCols, pageSize } = window
  // A start beyond the sheet falls back to its last row: of 1200 rows, 5000 becomes 1199 and the
  // page holds one row. A sheet without rows gives 0 to 0, an empty page.
  const startRow = Math.min(Math.max(0, window.startRow), Math.max(totalRows - 1, 0))
  const endRow = Math.min(startRow + Math.max(1, pageSize), totalRows)
  const rows = sheet.rows.read(startRow, endRow)
  const pictureCells = new Set(sheet.cellPictures.map(({ row, col }) => `${row}-${col}`))
  const formatCell = createFormatter(styling)
  const styledColumns = sheet.columns.flatMap((column, index) => (column?.s && index < totalCols ? [index] : []))
  // Tables can style places that have no cell, so their columns are asked for even where a row
  // ends earlier. A table's last row is inclusive, `endRow` is not.
  const tableColumns = sheet.tables.flatMap(({ range: { s, e } }) =>
    e.r < startRow || s.r >= endRow ? [] : Array.from({ length: e.c - s.c + 1 }, (_, index) => s.c + index),
  )
  // Shares the limit out among the rows: a page of 500 rows gets formats for missing cells up to
  // column 400 at most.
  const styledEnd = Math.min(totalCols, Math.floor(maxSurroundingFormats / Math.max(1, endRow - startRow)))
  const alwaysStyled = [...new Set([...styledColumns, ...tableColumns])].filter(column => column < styledEnd)

  const data: string[][] = []
  const cell: SheetPage['cell'] = {}
  const addFormat = (row: number, column: number, record: SheetRow | undefined) => {
    // The style of a row goes before that of its column.
    const around = record?.style ?? sheet.columns[column]?.s
    const format = formatCell(row, column, record?.cells[column], around)
    if (!format) return
    const across = countAcross(record?.cells ?? [], column)
    // `across` goes into a copy, since other cells may share the format. Keys count rows from the
    // page's start, columns from the sheet's.
    cell[`${row - startRow}-${column}`] = across ? { ...format, across } : format
  }
  for (let row = startRow; row < endRow; row++) {
    const record = rows.get(row)
    const texts: string[] = []
    const columns = Math.min(record?.cells.length ?? 0, totalCols)
    for (let column = 0; column < columns; column++) {
      const text = cellDisplayText(record!.cells[column])
      // A cell with a picture sends no text but keeps its format.
      if (text && !pictureCells.has(`${row}-${column}`)) {
        // Gaps are filled only when a later text needs them, so a row ends at its last text: one
        // text in column 3 gives three empty strings before it.
        while (texts.length < column) texts.push('')
        texts.push(text)
      }
      addFormat(row, column, record)
    }
    data.push(texts)
    // Goes on where the row's cells ended. A styled row colours every further column up to the
    // limit, any other row only the columns that a column style or a table covers.
    if (record?.style) for (let column = columns; column < styledEnd; column++) addFormat(row, column, record)
    else for (const column of alwaysStyled) if (column >= columns) addFormat(row, column, record)
  }

  const defaults = sheetDefaults(sheet.layout)
  const heights = Array.from({ length: endRow - startRow }, (_, index) => sheet.rows.heightOf(startRow + index))
  // A merge belongs to the page in which its first row lies; the structure of the sheet lists them
  // all.
  return {
    defaults,
    data,
    cell,
    merge: sheet.merges.filter(({ s }) => s.r >= startRow && s.r < endRow).map(merge => toSpan(merge, startRow)),
    rowHeights: heights.some(height => height !== undefined) ? heights : defaults.rowHeight,
    meta: { startRow, endRow, pageSize, totalRows, totalCols, complete: sheet.rows.isComplete },
  }
}

// --- The whole sheet ---

const hasObjects = ({ pictures, charts, cellPictures }: Sheet) =>
  pictures.length + charts.length + cellPictures.length > 0

/** Widths as the file has them; columns without one fit their content where the file says nothing about the sheet. */
const getColumnWidths = (sheet: Sheet, totalRows: number, totalCols: number): Sizes => {
  const own = Array.from({ length: totalCols }, (_, column) =>
    columnWidthPx(sheet.columns[column], sheet.layout?.maximumDigitWidth),
  )
  // Objects are placed by the offsets of the columns, so fitted widths would shift or stretch
  // them.
  const isFitted = !sheet.layout && !hasObjects(sheet) && own.includes(undefined)
  const fitted = isFitted ? autoFitColumns(sheet, totalRows, totalCols) : []
  const widths = own.map((width, column) => width ?? fitted[column])
  // The list may keep gaps, which createOffsets fills with the default; without a single width the
  // default alone is sent.
  return widths.some(width => width !== undefined) ? widths : sheetDefaults(sheet.layout).colWidth
}

const describeColumns = ({ columns }: Sheet, totalCols: number): ColumnDescriptor[] =>
  Array.from({ length: totalCols }, (_, index) => ({
    key: index + 1,
    title: columnLetters(index),
    hidden: columns[index]?.hidden ?? false,
    editor: false,
    className: alignmentClassName(columns[index]?.s?.alignment),
    renderer: 'styleRender',
  }))

/** Where each row or column begins: the answer adds up only once, however many objects are placed. */
export const createOffsets = (sizes: Sizes | undefined, defaultSize: number, count: number) => {
  // One entry more than there are sizes, so that the end of the last one is known. Sizes 10,
  // undefined and 0 with a default of 20 give 0, 10, 30, 30: a hidden row or column takes no room,
  // while a missing or not-a-number size takes the default.
  const offsets = new Float64Array(count + 1)
  for (let index = 0; index < count; index++) {
    const own = typeof sizes === 'number' ? sizes : sizes?.[index]
    offsets[index + 1] = offsets[index] + (own !== undefined && own >= 0 ? own : defaultSize)
  }
  // Past the end, sizes go on with the default: in that example index 5 lies at 30 + 2 * 20 = 70.
  return (index: number) =>
    index <= count ? offsets[Math.max(0, index)] : offsets[count] + (index - count) * defaultSize
}

/** Answers where anchored objects lie. */
export const createPlacer = (columnOffset: (column: number) => number, rowOffset: (row: number) => number) => {
  // A share is a fraction of the marker's own cell: a rowShare of 0.5 in a row of 20 pixels adds
  // 10.
  const place = ({ row, col, rowOff, colOff, rowShare = 0, colShare = 0 }: AnchorMarker) => ({
    left: columnOffset(col) + colOff / emuPerPixel + colShare * (columnOffset(col + 1) - columnOffset(col)),
    top: rowOffset(row) + rowOff / emuPerPixel + rowShare * (rowOffset(row + 1) - rowOffset(row)),
  })
  return ({ from, pos, to, ext, part }: DrawingAnchor): Placement => {
    const first = from ? place(from) : { left: (pos?.x ?? 0) / emuPerPixel, top: (pos?.y ?? 0) / emuPerPixel }
    // Without an end marker or extent both corners coincide, and `size` puts in the fallback.
    const last = to
      ? place(to)
      : { left: first.left + (ext?.cx ?? 0) / emuPerPixel, top: first.top + (ext?.cy ?? 0) / emuPerPixel }
    const between = (x: number, y: number) => ({
      left: first.left + (last.left - first.left) * x,
      top: first.top + (last.top - first.top) * y,
    })
    // `part` holds fractions of the whole box: 0.25 to 0.75 of a box from 100 to 500 pixels runs
    // from 200 to 400.
    const [start, end] = part ? [between(part.left, part.top), between(part.right, part.bottom)] : [first, last]
    const size = (length: number, fallback: number) => Math.max(1, length > 0 ? length : fallback)
    // The size comes from the corners before they are clamped, so an object that begins outside
    // the sheet is moved in, not cut.
    return {
      left: Math.max(0, start.left),
      top: Math.max(0, start.top),
      width: size(end.left - start.left, fallbackSize.width),
      height: size(end.top - start.top, fallbackSize.height),
      row: from?.row ?? 0,
      col: from?.col ?? 0,
    }
  }
}

/** Letters of pictures that show more than once: each place that shows one gets its data anew. */
const mostRepeatedData = 30_000_000

const limitRepeats = (images: PlacedImage[]) => {
  const seen = new Set<string>()
  let left = mostRepeatedData
  return images.filter(({ src }) => {
    // The first showing is free and only repeats use up the limit: of four showings with 12
    // million letters each, the repeats leave 18, then 6 million, and the fourth is dropped. A
    // shorter one may still fit afterwards.
    if (seen.has(src)) return src.length <= left && (left -= src.length) >= 0
    // `add` answers with the set, which is truthy, so the picture is kept.
    return seen.add(src)
  })
}

export const buildSheetStructure = (
  sheet: Sheet,
  { totalRows, totalCols }: Pick<PageWindow, 'totalRows' | 'totalCols'>,
): SheetStructure => {
  const defaults = sheetDefaults(sheet.layout)
  const colWidths = getColumnWidths(sheet, totalRows, totalCols)
  const rowHeights = sheet.rows.heights()
  const structure: SheetStructure = {
    merge: sheet.merges.map(merge => toSpan(merge, 0)),
    colWidths,
    columns: describeColumns(sheet, totalCols),
    ...(rowHeights && { rowHeights }),
    ...(sheet.hidesGridLines && { hidesGridLines: true }),
  }
  if (!hasObjects(sheet)) return structure
  // Takes the same widths and heights that the structure sends, so that objects line up with the
  // cells.
  const columnOffset = createOffsets(colWidths, defaults.colWidth, totalCols)
  const rowOffset = createOffsets(rowHeights, defaults.rowHeight, totalRows)
  const place = createPlacer(columnOffset, rowOffset)
  const images: PlacedImage[] = sheet.pictures.map(({ anchor, ...picture }) => ({ ...picture, ...place(anchor) }))
  for (const picture of sheet.cellPictures) {
    const { row, col } = picture
    const [left, top] = [columnOffset(col), rowOffset(row)]
    const [width, height] = [columnOffset(col + 1) - left, rowOffset(row + 1) - top]
    // A picture in a cell fills it exactly; in a hidden row or column there is nothing to fill,
    // and it is left out.
    if (width > 0 && height > 0) images.push({ ...picture, left, top, width, height })
  }
  const charts: PlacedChart[] = sheet.charts.map(({ anchor, ...chart }) => ({ ...chart, ...place(anchor) }))
  // Repeats are limited after both kinds of pictures are in one list, so anchored ones use up the
  // limit before those in cells.
  return { ...structure, ...(images.length && { images: limitRepeats(images) }), ...(charts.length && { charts }) }
}
