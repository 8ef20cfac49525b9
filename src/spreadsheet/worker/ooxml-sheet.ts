// A sheet of an OOXML workbook: its cells, read at once or in windows, and all that lies around and over them.
import { type CellRange, maxColumns, parseCellRange } from './cell-address'
import type { CellImages } from './cell-images'
import type { CellStyle } from './cell-style'
import type { ReadChart } from './charts'
import { readDrawing } from './drawings'
import { createFormulaEvaluator, type FindCell, type FormulaEvaluator, fillFormulas, hasOpenFormulas } from './formulas'
import { repairMerges } from './merges'
import { createRichTextReader } from './rich-text'
import { fitRowHeights } from './row-heights'
import { type ColumnRecord, createMemoryRows, createSheet, type RowStore, type Sheet, type SheetRow } from './sheet'
import type { WorkbookStyles } from './styles'
import { createTableStyler, loadSheetTables } from './tables'
import { pause, type SheetEntry } from './workbook'
import type { WorkbookPackage } from './workbook-package'
import { createWorksheetPart, type WorksheetPart, windowSize } from './worksheet-part'
import { type CellContext, readWorksheetRows } from './worksheet-rows'
import { booleanAttribute, childOf, elementsOf, findElement, numberAttribute, parseXml, type XmlElement } from './xml'

/** Worksheet parts up to this size have all their cells in memory; larger ones are read in windows. */
export const memoryPartSize = 2 * 1024 * 1024

/** How long a large part is read before others have their turn, in milliseconds. */
const turnLength = 30

/**
 * One context serves all sheets of a workbook. openOoxmlWorkbook builds it once, so styles,
 * strings and evaluator are shared, while whatever belongs to a single sheet is kept inside
 * createSheetEntry.
 */
export interface OoxmlContext {
  archive: WorkbookPackage
  theme: readonly string[]
  styles: WorkbookStyles
  digitWidth: number
  /**
   * Shared formulas are left out because createSheetEntry adds a new map for each sheet; with a
   * common map, the formulas of different sheets would mix.
   */
  cells: Omit<CellContext, 'sharedFormulas'>
  images: CellImages | undefined
  /** Finds cells of the sheets that are in memory. */
  findCell: FindCell
  evaluator: FormulaEvaluator
  readChart: ReadChart
  /** Brings every sheet into memory that is small enough, for the formulas that look at them. */
  loadCells(): Promise<void>
}

/** Everything beyond cells may be damaged without the reader losing the sheet. */
export const tryReading = async <Value>(what: string, fallback: Value, read: () => Value | Promise<Value>) => {
  try {
    // The await is needed here: without it a rejected promise would leave the function past the
    // catch, and the fallback would never be used.
    return await read()
  } catch (error) {
    console.warn(`[paxel] Spreadsheet ${what} parsing failed; continuing with cell content.`, error)
    return fallback
  }
}

// --- Around the rows ---

/** What stands before the rows. A sheet can do without, so it counts as missing when it is damaged. */
const parseHead = (head: string) => {
  // The head is cut off before the rows, so its root is still open. The root's name is taken with
  // its prefix, as in x:worksheet, so that the matching end tag can be added before parsing.
  const name = /<((?:\w+:)?worksheet)[\s>]/.exec(head)?.[1]
  try {
    return name ? parseXml(head.includes(`</${name}>`) ? head : `${head}</${name}>`) : undefined
  } catch {
    return undefined
  }
}

/**
 * Gives a sparse array by zero-based column; columns of one element share a record. With min 2 and
 * max 4, indexes 1 to 3 are filled. Where elements overlap, the later one wins.
 */
const readColumns = (head: XmlElement | undefined, styleOf: (format: number) => CellStyle | undefined) => {
  const columns: (ColumnRecord | undefined)[] = []
  for (const element of elementsOf(childOf(head, 'cols'), 'col').slice(0, maxColumns)) {
    // Format 0 counts like a missing one: the column then has no style of its own.
    const format = numberAttribute(element, 'style')
    const column: ColumnRecord = {
      width: numberAttribute(element, 'width'),
      hidden: booleanAttribute(element, 'hidden') ?? false,
      s: format ? styleOf(format) : undefined,
    }
    // Without a max the loop doesn't run, and a max beyond the sheet is cut, so a huge number in
    // the file can't make the array grow.
    const last = Math.min(numberAttribute(element, 'max') ?? 0, maxColumns)
    for (let index = (numberAttribute(element, 'min') ?? 1) - 1; index < last; index++)
      columns[Math.max(0, index)] = column
  }
  return columns
}

/**
 * Missing, zero, negative and too large values all become undefined, so an absurd default in the
 * file counts as none.
 */
const within = (value: number | undefined, most: number) => (value && value > 0 && value <= most ? value : undefined)

const readLayout = (head: XmlElement | undefined, maximumDigitWidth: number) => {
  const format = childOf(head, 'sheetFormatPr')
  return {
    columnWidth: within(numberAttribute(format, 'defaultColWidth'), 255),
    rowHeightPt: within(numberAttribute(format, 'defaultRowHeight'), 409.5),
    maximumDigitWidth,
  }
}

/**
 * Searches the plain text instead of the parsed head, so the dimension is found even when
 * parseHead had to give up.
 */
const readDimension = (head: string) =>
  parseCellRange(/<(?:\w+:)?dimension\s[^<>]*?ref\s*=\s*["']([^"']+)/.exec(head)?.[1] ?? '')

/**
 * The tail is only a fragment of the part, so the references are picked from its text. Those that
 * give no range are dropped; overlaps are left to repairMerges.
 */
const readMerges = (tail: string) => {
  const merges: CellRange[] = []
  for (const [, ref] of tail.matchAll(/<(?:\w+:)?mergeCell\s[^<>]*?ref\s*=\s*["']([^"']+)/g)) {
    const range = parseCellRange(ref!)
    if (range) merges.push(range)
  }
  return merges
}

// --- Rows ---

const readAllRows = (part: WorksheetPart, cells: CellContext) => {
  const rows = new Map<number, SheetRow>()
  for (const window of part.windows()) {
    // Each window is told the row it starts at, which is its number times windowSize.
    for (const [row, record] of readWorksheetRows(part.readWindow(window), part.prefix, window * windowSize, cells)) {
      rows.set(row, record)
    }
  }
  return rows
}

/** Rows of a large part: read from its text whenever they are asked for, and kept by nobody here. */
const createWindowedRows = (
  part: WorksheetPart,
  cells: CellContext,
  complete: (rows: Map<number, SheetRow>) => void,
): RowStore => ({
  // These are getters because the counts grow while the part is read on; plain values would stay
  // as they were when the store was made.
  get rowCount() {
    return part.rowCount
  },
  get columnCount() {
    return part.columnCount
  },
  get isComplete() {
    return part.isComplete
  },
  isInMemory: false,
  // Reads on until endRow rows are known or the part ends, in turns of about 30 ms with a pause
  // after each. Infinity therefore means the whole part.
  async prepare(endRow) {
    while (!part.isComplete && part.rowCount < endRow) {
      const turnEnd = performance.now() + turnLength
      while (!part.isComplete && part.rowCount < endRow && performance.now() < turnEnd) part.readOn()
      await pause()
    }
  },
  // Start is zero-based and end is exclusive. Were windowSize 100, a read from 250 to 420 would go
  // through windows 2, 3 and 4. Rows are parsed anew on each call, so changes to the returned
  // records aren't kept here.
  read(start, end) {
    const found = new Map<number, SheetRow>()
    for (let window = Math.floor(start / windowSize); window * windowSize < end; window++) {
      const markup = part.readWindow(window)
      const rows = readWorksheetRows(markup, part.prefix, window * windowSize, cells, start, end)
      complete(rows)
      for (const [row, record] of rows) found.set(row, record)
    }
    return found
  },
  heightOf: part.heights.get,
  heights: part.heights.all,
})

// --- The sheet ---

/** A sheet whose part is at `path`. Nothing is read of it yet. */
export const createSheetEntry = (name: string, hidden: boolean, path: string, context: OoxmlContext) => {
  const { archive, styles, theme, cells: shared, digitWidth } = context
  const cells: CellContext = { ...shared, sharedFormulas: new Map() }
  let part: WorksheetPart | undefined
  // One part is kept for the head, the cells and the tail. A second one would begin unpacking from
  // the start again.
  const getPart = () => (part ??= createWorksheetPart(onBytes => archive.streamPart(path, onBytes)))
  const readHead = () => {
    const opened = getPart()
    while (!opened.hasHead) opened.readOn()
    return opened.head
  }

  // The same sheet object is handed out later and filled in place, so it begins with no rows and
  // must not be replaced.
  const sheet = createSheet(name, createMemoryRows(new Map()), { hidden })

  let memoryRows: Map<number, SheetRow> | undefined
  // An empty cell of a loaded sheet gives undefined, while 'missing' says that the cells aren't in
  // memory at all. Formulas need the two kept apart.
  const cellAt = (row: number, column: number) => (memoryRows ? memoryRows.get(row)?.cells[column] : 'missing')

  /** Formulas of a large sheet see the rows that are read together with them. */
  const completeWindow = (rows: Map<number, SheetRow>) => {
    if (!hasOpenFormulas(rows)) return
    // Cells of this sheet are looked up among the given rows only. A formula that points to a row
    // outside them gets 'missing', not an empty cell.
    const findHere: FindCell = (wanted, row, column) => {
      if (wanted !== name) return context.findCell(wanted, row, column)
      return rows.has(row) ? rows.get(row)!.cells[column] : 'missing'
    }
    fillFormulas(rows, name, createFormulaEvaluator(findHere, cells.date1904))
  }

  /** Reads the cells, but neither computes formulas nor looks at what else the sheet has. */
  const readCells = () => {
    const opened = getPart()
    const head = parseHead(readHead())
    // Goes on until the part ends, or until it is over memoryPartSize and has at least one row.
    // Small parts are thus read whole, and large ones just far enough to show something.
    while (!opened.isComplete && (opened.size <= memoryPartSize || !opened.rowCount)) opened.readOn()
    sheet.range = readDimension(opened.head)
    sheet.columns = readColumns(head, cells.styleOf)
    sheet.layout = readLayout(head, digitWidth)
    // Only an explicit false hides the lines; a missing attribute leaves them visible.
    sheet.hidesGridLines =
      booleanAttribute(findElement(childOf(head, 'sheetViews'), 'sheetView'), 'showGridLines') === false
    // Both conditions count: a part can reach its end in the very step that takes it over the
    // limit, and then it is still read in windows.
    if (opened.isComplete && opened.size <= memoryPartSize) {
      memoryRows = readAllRows(opened, cells)
      opened.forgetRows()
      const heights = opened.heights.all()
      const isFixed = booleanAttribute(childOf(head, 'sheetFormatPr'), 'customHeight')
      // Fitting heights takes the sheet itself, so range, columns and layout are set before this.
      // With customHeight the heights of the file are used unchanged.
      sheet.rows = createMemoryRows(
        memoryRows,
        isFixed ? heights : fitRowHeights(memoryRows, sheet, readMerges(opened.tail), heights),
      )
    } else {
      sheet.rows = createWindowedRows(opened, cells, completeWindow)
    }
  }
  let reading: Promise<void> | undefined
  // The promise is kept, so callers at the same time share one reading, and a failure is given to
  // later callers too. The async wrapper turns a throw into a rejection.
  const loadCells = () => (reading ??= (async () => readCells())())

  const readObjects = async () => {
    const relationships = archive.relationships(path)
    sheet.tables = loadSheetTables(archive, relationships, theme, styles)
    for (const { type, target } of relationships.values()) {
      if (type !== 'drawing') continue
      // Each drawing is tried by itself, so a damaged one costs its own pictures and charts but
      // not those of the others.
      const drawing = await tryReading('drawing', undefined, () => readDrawing(archive, target, context.readChart))
      sheet.pictures.push(...(drawing?.pictures ?? []))
      sheet.charts.push(...(drawing?.charts ?? []))
    }
  }
  /** What follows the rows in the part, or needs all of them. */
  const readEnd = () => {
    // The stated dimension may be too small or absent. If it ends at C3 but 10 rows and 5 columns
    // were found, the range ends at E10. Without dimension and rows there is no range.
    const { s, e } = sheet.range ?? { s: { r: 0, c: 0 }, e: { r: -1, c: -1 } }
    const last = { r: Math.max(e.r, sheet.rows.rowCount - 1), c: Math.max(e.c, sheet.rows.columnCount - 1) }
    const range = last.r < 0 ? undefined : { s: { r: Math.min(s.r, 0), c: Math.min(s.c, 0) }, e: last }
    const { merges, issue } = repairMerges(readMerges(getPart().tail), range)
    sheet.merges = merges
    if (issue) console.warn(`[paxel] Recovered a workbook with invalid merge metadata: ${issue}`)
  }
  const findCellPictures = async () => {
    if (!context.images || context.images.isEmpty) return
    // Goes window by window so that a large sheet never has all its rows parsed at once, and lets
    // others have a turn in between.
    for (let start = 0; start < sheet.rows.rowCount; start += windowSize) {
      sheet.cellPictures.push(...context.images.findIn(sheet.rows.read(start, start + windowSize)))
      if (!sheet.rows.isInMemory) await pause()
    }
  }

  // Both promises are kept because the steps behind them push pictures and charts into the sheet;
  // a second run would add them twice.
  let opening: Promise<Sheet> | undefined
  let finishing: Promise<Sheet> | undefined
  const open = async () => {
    await loadCells()
    // Other sheets are loaded only when a formula here still lacks its value. They load cells
    // without computing, so sheets that refer to each other don't wait in a circle.
    if (memoryRows && hasOpenFormulas(memoryRows)) {
      await context.loadCells()
      fillFormulas(memoryRows, name, context.evaluator)
    }
    await readObjects()
    // A sheet read to its end is finished at once. A larger one is returned with its first rows,
    // and its merges and cell pictures come with finish.
    if (sheet.rows.isComplete) await (finishing ??= finish())
    return sheet
  }
  const finish = async () => {
    await sheet.rows.prepare(Number.POSITIVE_INFINITY)
    readEnd()
    await findCellPictures()
    return sheet
  }
  let styler: ReturnType<typeof createTableStyler> | undefined

  const entry: SheetEntry = {
    name,
    hidden,
    size: archive.sizeOf(path),
    // Needs nothing but the head. A1:C10 gives 10 rows and 3 columns; without a dimension there is
    // no answer.
    peekSize() {
      const range = readDimension(readHead())
      return range && { rows: range.e.r + 1, columns: range.e.c + 1 }
    },
    open: () => (opening ??= open()),
    async finish() {
      await entry.open()
      return (finishing ??= finish())
    },
    styling: {
      // The styler is made at the first call and keeps the tables of that moment, so the sheet has
      // to be open by then.
      resolveStyle(row, column, style) {
        styler ??= createTableStyler(sheet.tables, styles)
        return styler(row, column, style)
      },
      readRichText: createRichTextReader(theme),
    },
  }
  // Only the entry goes out of the workbook; the rest serves formulas and charts that look into
  // this sheet from others.
  return { entry, loadCells, sheet, cellAt }
}
