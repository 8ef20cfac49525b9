// A sheet as the parser keeps it, whatever file it came from.
import type { PlacedChart, PlacedImage, RichTextRun } from '../protocol'
import type { CellRange } from './cell-address'
import type { CellStyle } from './cell-style'
import type { FillRecord } from './styles'
import type { TableRecord } from './tables'

/** A value and how it shows. `t`: boolean, error, number, text, date, or "z" for a cell without a value. */
export interface CellRecord {
  t: 'b' | 'e' | 'n' | 's' | 'd' | 'z'
  v?: string | number | boolean | Date
  /** The formatted text. */
  w?: string
  /** The formula without its equals sign. */
  f?: string
  /** Markup of the text's runs, when they differ in their looks. */
  r?: string
  richText?: RichTextRun[]
  /** What a cell's own format says; a bare fill where the file's reader knows no more. */
  s?: CellStyle & FillRecord
  /** Number format, by id or code, for a value that is computed later. */
  z?: number | string
  /** Place in the workbook's value metadata, from 1: there a picture may be named. */
  vm?: number
}

export interface SheetRow {
  /** By column, with holes. */
  cells: (CellRecord | undefined)[]
  /** For the cells that the row doesn't have. */
  style?: CellStyle
}

export interface ColumnRecord {
  /** In characters of the default font, as files keep it. */
  width?: number
  wpx?: number
  wch?: number
  hidden?: boolean
  s?: CellStyle
}

/** A place in a cell: offsets from its corner in EMU, or as shares of its height and width. */
export interface AnchorMarker {
  row: number
  col: number
  rowOff: number
  colOff: number
  rowShare?: number
  colShare?: number
}

/** A part of a place, in shares of its width and height. */
export interface AnchorPart {
  left: number
  top: number
  right: number
  bottom: number
}

/** Where a picture or chart lies: from a cell or an absolute position to another cell or with a size in EMU. */
export interface DrawingAnchor {
  from?: AnchorMarker
  pos?: { x: number; y: number }
  to?: AnchorMarker
  ext?: { cx: number; cy: number }
  /** What the object takes of this place, which is that of its group. */
  part?: AnchorPart
}

export interface DrawingPicture extends Omit<PlacedImage, 'left' | 'top' | 'width' | 'height' | 'row' | 'col'> {
  anchor: DrawingAnchor
}

export type AnchoredChart = Omit<PlacedChart, 'left' | 'top' | 'width' | 'height' | 'row' | 'col'> & {
  anchor: DrawingAnchor
}

/** A picture that fills a cell. */
export interface CellPicture {
  id: string
  src: string
  contentType: string
  row: number
  col: number
}

/** The rows of a sheet. Those of a large one are read when they are asked for, so ask for windows. */
export interface RowStore {
  /** Up to the last row with cells, as far as it is known. */
  readonly rowCount: number
  /** Up to the last column with cells, likewise. */
  readonly columnCount: number
  /** False while the end of the sheet is not read yet. */
  readonly isComplete: boolean
  /** Every cell is in memory, so walking through all of them costs nothing. */
  readonly isInMemory: boolean
  /** Reads the file on until these rows are known. */
  prepare(endRow: number): Promise<void>
  /** Rows from `start` up to `end`, exclusive, by their number in the sheet; empty ones are missing. */
  read(start: number, end: number): Map<number, SheetRow>
  /** Own height in pixels, 0 for a hidden row. */
  heightOf(row: number): number | undefined
  /** All own heights, not-a-number where a row has none. */
  heights(): Float32Array | undefined
}

export interface Sheet {
  name: string
  hidden: boolean
  rows: RowStore
  /** The range that the file declares. */
  range?: CellRange
  columns: (ColumnRecord | undefined)[]
  merges: CellRange[]
  tables: TableRecord[]
  /** Present where the file states its own sizes; other sheets get columns that fit their content. */
  layout?: SheetLayoutDefaults
  hidesGridLines?: boolean
  pictures: DrawingPicture[]
  charts: AnchoredChart[]
  cellPictures: CellPicture[]
}

export interface SheetLayoutDefaults {
  /** In characters. */
  columnWidth?: number
  rowHeightPt?: number
  /** Width of a digit of the workbook's font, in pixels. */
  maximumDigitWidth: number
}

/** Empty cells with a look of their own, in a workbook that is read at once. */
export const maxEmptyCells = 200_000

/** Sheets of one workbook. Each has its tab; the largest that people make have some hundred. */
export const maxSheets = 2000

/** No cell of a sound file holds more characters. */
export const maxTextLength = 32767

/** A sheet with its rows and whatever else it has. */
export const createSheet = (name: string, rows: RowStore, more: Partial<Sheet> = {}): Sheet => ({
  name,
  hidden: false,
  rows,
  columns: [],
  merges: [],
  tables: [],
  pictures: [],
  charts: [],
  cellPictures: [],
  ...more,
})

/** Rows that are all there. */
export const createMemoryRows = (rows: ReadonlyMap<number, SheetRow>, heights?: Float32Array): RowStore => {
  let [rowCount, columnCount] = [0, 0]
  for (const [row, { cells }] of rows) {
    rowCount = Math.max(rowCount, row + 1)
    columnCount = Math.max(columnCount, cells.length)
  }
  return {
    rowCount,
    columnCount,
    isComplete: true,
    isInMemory: true,
    async prepare() {},
    read(start, end) {
      const found = new Map<number, SheetRow>()
      for (let index = start; index < end; index++) {
        const row = rows.get(index)
        if (row) found.set(index, row)
      }
      return found
    },
    heightOf: row => (heights && heights[row] >= 0 ? heights[row] : undefined),
    heights: () => heights,
  }
}
