// A sheet of an old workbook. One walk over its records finds everything; the cells of a large one are read when they are
// asked for.
import type { BinaryReader } from '../../../codecs/binary/binary'
import type { CellRange } from '../cell-address'
import { columnWidthPx } from '../column-widths'
import { repairMerges } from '../merges'
import { type ColumnRecord, createMemoryRows, createSheet, type RowStore, type Sheet, type SheetRow } from '../sheet'
import { rowHeightToPixels, windowSize } from '../worksheet-part'
import { type CellContext, cellTypes, createCellReader } from './cells'
import { createDrawingCollector, drawingTypes, type PictureStore } from './drawings'
import { createCursor, type RecordCursor, recordTypes, toNextRecord } from './records'

const [rowLimit, columnLimit] = [65536, 256]

/** Sheets whose cells take up to this many bytes have them all in memory; of larger ones windows are read. */
const memorySize = 1024 * 1024

const twipsToPixels = (twips: number) => rowHeightToPixels(twips / 20)

/** Where the stream has the cells of each window of rows. */
const createCellIndex = () => {
  const stretches = new Map<number, number[]>()
  let open: number[] | undefined
  let openWindow = -1
  let size = 0
  return {
    add(row: number, { start, end }: RecordCursor) {
      const window = Math.floor(row / windowSize)
      size += end - start
      if (open && window === openWindow) {
        open[open.length - 1] = end
        return
      }
      openWindow = window
      open = stretches.get(window) ?? []
      open.push(start - 4, end)
      stretches.set(window, open)
    },
    /** What follows belongs to something else. */
    interrupt() {
      open = undefined
    },
    get size() {
      return size
    },
    /** Begin and end of each stretch, in turn. */
    stretchesOf: (window: number) => stretches.get(window) ?? [],
  }
}

const readRange = (stream: BinaryReader, at: number): CellRange | undefined => {
  const [firstRow, rowEnd] = [stream.u32(at), stream.u32(at + 4)]
  const [firstColumn, columnEnd] = [stream.u16(at + 8), stream.u16(at + 10)]
  const isSound = firstRow < rowEnd && rowEnd <= rowLimit && firstColumn < columnEnd && columnEnd <= columnLimit
  return isSound ? { s: { r: firstRow, c: firstColumn }, e: { r: rowEnd - 1, c: columnEnd - 1 } } : undefined
}

const readMerges = (stream: BinaryReader, start: number, end: number) => {
  const merges: CellRange[] = []
  for (let at = start + 2; at + 8 <= end; at += 8) {
    const [firstRow, lastRow, firstColumn, lastColumn] = stream.array(at, 4, 'u16') as [number, number, number, number]
    merges.push({ s: { r: firstRow, c: firstColumn }, e: { r: lastRow, c: lastColumn } })
  }
  return merges
}

const [rowHasStyle, rowIsHidden] = [0x80, 0x20]

/** Finds everything that the records of a sheet say, from the one that begins it. */
const walkSheet = (stream: BinaryReader, offset: number, { styleOf, digitWidth }: CellContext) => {
  const found = {
    drawing: createDrawingCollector(),
    range: undefined as CellRange | undefined,
    columns: [] as (ColumnRecord | undefined)[],
    merges: [] as CellRange[],
    cells: createCellIndex(),
    /** Up to the last row and column with content. */
    rowCount: 0,
    columnCount: 0,
    /** In pixels, with holes for rows without a record. */
    heights: [] as number[],
    defaultHeight: undefined as number | undefined,
    /** Formats of whole rows. */
    rowFormats: [] as (number | undefined)[],
    hidesGridLines: false,
  }
  const addColumns = (at: number) => {
    const column: ColumnRecord = {
      wpx: columnWidthPx({ width: stream.u16(at + 4) / 256 }, digitWidth),
      hidden: (stream.u16(at + 8) & 1) === 1,
      s: styleOf(stream.u16(at + 6)),
    }
    const last = Math.min(stream.u16(at + 2), columnLimit - 1)
    for (let index = stream.u16(at); index <= last; index++) found.columns[index] = column
  }
  const addRow = (at: number) => {
    const [row, twips, flags] = [stream.u16(at), stream.u16(at + 6) & 0x7fff, stream.u16(at + 12)]
    const isHidden = (flags & rowIsHidden) > 0
    if (twips || isHidden) found.heights[row] = isHidden ? 0 : twipsToPixels(twips)
    if (flags & rowHasStyle) found.rowFormats[row] = stream.u16(at + 14) & 0xfff
  }
  const addCells = (cursor: RecordCursor) => {
    const { type, start, end } = cursor
    const row = stream.u16(start)
    found.cells.add(row, cursor)
    if (type === recordTypes.Blank || type === recordTypes.MulBlank) return
    const column = stream.u16(type === recordTypes.MulRk ? end - 2 : start + 2)
    found.rowCount = Math.max(found.rowCount, row + 1)
    found.columnCount = Math.max(found.columnCount, Math.min(column + 1, columnLimit))
  }

  const cursor = createCursor(stream, offset)
  // Charts in a sheet have records like those of cells, between a beginning and an end of their own.
  for (let depth = 0; toNextRecord(cursor); ) {
    const { type, start, end } = cursor
    if (type === recordTypes.BOF) {
      depth++
      found.cells.interrupt()
    } else if (type === recordTypes.EOF) {
      if (--depth <= 0) break
    } else if (depth > 1) continue
    else if (cellTypes.has(type)) addCells(cursor)
    else if (type === recordTypes.Row) addRow(start)
    else if (type === recordTypes.ColInfo) addColumns(start)
    else if (drawingTypes.has(type)) found.drawing.add(cursor)
    else if (type === recordTypes.MergeCells) found.merges.push(...readMerges(stream, start, end))
    else if (type === recordTypes.Dimensions) found.range = readRange(stream, start)
    else if (type === recordTypes.DefaultRowHeight) {
      found.defaultHeight = stream.u16(start) & 2 ? 0 : twipsToPixels(stream.u16(start + 2))
    } else if (type === recordTypes.Window2) found.hidesGridLines = !(stream.u16(start) & 2)
  }
  return found
}

/** Rows and columns as the sheet declares them at its beginning. */
export const peekXlsSize = (stream: BinaryReader, offset: number) => {
  const cursor = createCursor(stream, offset)
  while (toNextRecord(cursor) && cursor.type !== recordTypes.EOF && !cellTypes.has(cursor.type)) {
    if (cursor.type !== recordTypes.Dimensions) continue
    const range = readRange(stream, cursor.start)
    return range && { rows: range.e.r + 1, columns: range.e.c + 1 }
  }
  return undefined
}

type FoundRecords = ReturnType<typeof walkSheet>

/**
 * A sheet with nothing but a chart keeps the numbers that the chart shows. They are the sheet's content here: the
 * categories in the first column, then the series.
 */
const readChartData = (stream: BinaryReader, offset: number, context: CellContext) => {
  const readCells = createCellReader(stream, context)
  const [values, categories] = [new Map<number, SheetRow>(), new Map<number, SheetRow>()]
  let target: typeof values | undefined
  const cursor = createCursor(stream, offset)
  while (toNextRecord(cursor) && cursor.type !== recordTypes.EOF) {
    const { type, start, end } = cursor
    if (type === recordTypes.SIIndex) target = [undefined, values, categories][stream.u16(start)]
    else if (target && cellTypes.has(type)) readCells(start - 4, end, target)
  }
  for (const [row, record] of categories) {
    values.set(row, { cells: [record.cells[0], ...(values.get(row)?.cells ?? [])] })
  }
  return values
}

const createRowReader = (stream: BinaryReader, { cells, rowFormats }: FoundRecords, context: CellContext) => {
  const readCells = createCellReader(stream, context)
  return (start: number, end: number) => {
    const rows = new Map<number, SheetRow>()
    for (let window = Math.floor(start / windowSize); window * windowSize < Math.min(end, rowLimit); window++) {
      const stretches = cells.stretchesOf(window)
      for (let at = 0; at < stretches.length; at += 2) {
        readCells(stretches[at], stretches[at + 1], rows, start, end)
      }
    }
    for (let row = start; row < Math.min(end, rowFormats.length); row++) {
      const format = rowFormats[row]
      if (format === undefined) continue
      const record = rows.get(row) ?? { cells: [] }
      record.style = context.styleOf(format)
      rows.set(row, record)
    }
    return rows
  }
}

/** Own heights, and for the other rows up to the last one that counts the sheet's usual height. */
const completeHeights = ({ heights, defaultHeight }: FoundRecords, rowCount: number) => {
  const length = Math.max(heights.length, defaultHeight === undefined ? 0 : rowCount)
  if (!length) return undefined
  const complete = new Float32Array(length).fill(defaultHeight ?? Number.NaN)
  heights.forEach((height, row) => {
    complete[row] = height
  })
  return complete
}

const chartSheet = 0x20

/** Reads a sheet whose records begin at an offset. */
export const readXlsSheet = (
  { name, hidden, offset }: { name: string; hidden: boolean; offset: number },
  stream: BinaryReader,
  context: CellContext,
  pictureAt: PictureStore,
): Sheet => {
  if (stream.u16(offset + 6) === chartSheet) {
    return createSheet(name, createMemoryRows(readChartData(stream, offset, context)), { hidden })
  }
  const found = walkSheet(stream, offset, context)
  const { range, columns } = found
  const pictures = found.drawing.readPictures(pictureAt)
  const { merges, issue } = repairMerges(found.merges, range)
  if (issue) console.warn(`[paxel] Recovered a workbook with invalid merge metadata: ${issue}`)
  const readRows = createRowReader(stream, found, context)
  const lastRows = [
    found.rowCount - 1,
    range?.e.r ?? 0,
    ...merges.map(({ e }) => e.r),
    ...pictures.map(({ anchor }) => anchor.to?.row ?? 0),
  ]
  const rowCount = lastRows.reduce((last, row) => Math.max(last, row), 0) + 1
  const heights = completeHeights(found, rowCount)
  const windowedRows: RowStore = {
    rowCount: found.rowCount,
    columnCount: found.columnCount,
    isComplete: true,
    isInMemory: false,
    async prepare() {},
    read: readRows,
    heightOf: row => (heights && heights[row] >= 0 ? heights[row] : undefined),
    heights: () => heights,
  }
  const rows = found.cells.size > memorySize ? windowedRows : createMemoryRows(readRows(0, rowLimit), heights)
  const more = { hidden, range, columns, merges, pictures }
  return createSheet(name, rows, { ...more, ...(found.hidesGridLines && { hidesGridLines: true }) })
}
