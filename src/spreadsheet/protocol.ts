// What the view asks of the parser and what it gets back. Messages are copied between threads: records that stand in
// many places, such as formats, are shared within one message and arrive shared.

// --- Requests ---

export interface WorkbookRequest {
  /** A file is read by the parser itself, so that no copy of a large one holds up the page. */
  workbook: ArrayBuffer | Blob
  /** Extension without dot, or a MIME type. */
  fileType?: string
  filename?: string
  textEncoding?: string
  includeEmptySheets?: boolean
}

export interface PageRequest {
  sheet: number
  startRow?: number
  pageSize?: number
  /** Comes back with the answer, so that the view knows which showing of a sheet asked. */
  sessionId?: number
  /** Answer only when the whole sheet is known, not just its beginning. */
  whole?: boolean
}

export interface SearchRequest {
  requestId?: unknown
  query?: string
  caseSensitive?: boolean
  wholeWord?: boolean
  maxMatches?: number
}

export type ParserRequest =
  | { type: 'parseWorkbook'; payload: WorkbookRequest }
  | { type: 'parseSheet'; payload: PageRequest }
  | { type: 'searchWorkbook'; payload: SearchRequest }

// --- Replies ---

export interface SheetListEntry {
  /** The place in this list. */
  id: number
  name: string
  hidden: boolean
  rowCount: number
  colCount: number
}

export interface WorkbookSearchMatch {
  sheet: number
  sheetName: string
  row: number
  col: number
  /** All that the cell shows. */
  text: string
  matchText: string
}

/** Why a document can't be opened, where that is known. Without a parser, nothing is said about the document. */
export type ParseFailure = 'encrypted' | 'not-a-spreadsheet' | 'damaged' | 'no-parser'

export interface ParseErrorPayload {
  message: string
  reason?: ParseFailure
  sessionId?: number
  startRow?: number
}

export interface PageReplyPayload {
  sessionId: number
  sheet: number
  sheetData: SheetPage
}

export interface SearchReplyPayload {
  requestId: unknown
  query: string
  matches: WorkbookSearchMatch[]
  error?: string
}

export type ParserReply =
  | { type: 'sheets'; payload: { sheets: SheetListEntry[] } }
  | { type: 'parseSheet'; payload: PageReplyPayload }
  | { type: 'searchWorkbook'; payload: SearchReplyPayload }
  | { type: 'parseError'; payload: ParseErrorPayload }

// --- A page of rows ---

/** Sizes by position: one for all, or a list in which a hole or not-a-number stands for the default. */
export type Sizes = number | (number | undefined)[] | Float32Array

export interface SheetPage {
  /** In pixels. */
  defaults: { colWidth: number; rowHeight: number }
  /** The texts of each row; a row ends with its last text. */
  data: string[][]
  /** By "row-column", the row counted from the page's first. */
  cell: Record<string, CellFormat>
  /** Merges that begin in the page, rows counted from its first. */
  merge: MergeSpan[]
  rowHeights: Sizes
  /** With the page of row 0 only, as are `columns` and `structure`. */
  colWidths?: Sizes
  columns?: ColumnDescriptor[]
  meta: PageMeta
  structure?: SheetStructure
}

export interface PageMeta {
  startRow: number
  /** Exclusive. */
  endRow: number
  pageSize: number
  totalRows: number
  totalCols: number
  /** False: the end of a large sheet is not read yet. Totals, merges and heights may still change. */
  complete: boolean
}

export interface MergeSpan {
  row: number
  col: number
  rowspan: number
  colspan: number
}

export interface ColumnDescriptor {
  key: number
  /** The column's letters. */
  title: string
  hidden: boolean
  editor: false
  /** Alignment classes of the column's own style. */
  className: string
  renderer: 'styleRender'
}

/** What belongs to the whole sheet. */
export interface SheetStructure {
  merge: MergeSpan[]
  colWidths: Sizes
  rowHeights?: Sizes
  columns: ColumnDescriptor[]
  hidesGridLines?: boolean
  images?: PlacedImage[]
  charts?: PlacedChart[]
}

export interface CellFormat {
  /** Any of htLeft, htCenter, htRight, htTop, htMiddle, htBottom, htWrap and htShrink. */
  className?: string
  /** How many empty cells on the right the text is centred across, besides its own. */
  across?: number
  style: CellCssStyle
  /** Of cells that hold a number: whether its format leaves the number of digits open. */
  number?: 'general' | 'formatted'
  /** Of a number that fills its cell: how many characters stand at the left edge, the others at the right one. */
  lead?: number
  richText?: RichTextRun[]
}

export type Side = 'Top' | 'Right' | 'Bottom' | 'Left'

export interface CellCssStyle
  extends Partial<Record<`border${Side}Width` | `border${Side}Style` | `border${Side}Color`, string>> {
  backgroundColor?: string
  color?: string
  fontStyle?: 'italic'
  fontWeight?: 'bold'
  fontSize?: string
  fontFamily?: string
  textDecoration?: string
  /** In degrees, counted as files do: up to 90 upwards, from 91 downwards, 255 for letters one below another. */
  textRotation?: number
  /** In steps of three digits' width. */
  indent?: number
}

export interface RichTextRun {
  text: string
  fontFamily?: string
  /** In pixels. */
  fontSize?: number
  color?: string
  bold?: true
  italic?: true
  underline?: true
  strike?: true
  verticalAlign?: 'super' | 'sub'
}

/** A place on the sheet in pixels, counted from the first cell's corner, and the cell it is anchored to. */
export interface Placement {
  left: number
  top: number
  width: number
  height: number
  row: number
  col: number
}

export interface PlacedImage extends Placement {
  id: string
  /** A data URI. */
  src: string
  contentType?: string
}

export interface PlacedChart extends Placement, ChartModel {
  id: string
}

export type ChartType = 'area' | 'bar' | 'doughnut' | 'line' | 'pie' | 'radar' | 'scatter'

export interface ChartModel {
  type: ChartType
  title?: string
  categoryAxisTitle?: string
  valueAxisTitle?: string
  barDirection: 'bar' | 'column'
  /** In pixels. */
  categoryAxisFontSize?: number
  valueAxisFontSize?: number
  grouping?: string
  scatterStyle?: string
  /** Absent without a legend. */
  legendPosition?: 'bottom' | 'left' | 'right' | 'top'
  /** The colours of what has none of its own, in a workbook that brings other ones than the usual. */
  palette?: string[]
  series: ChartSeries[]
}

export interface ChartSeries {
  name: string
  categories: string[]
  /** Not-a-number is a gap. */
  values: number[]
  /** Gaps that a line crosses. */
  spanBlankIndexes?: number[]
  color?: string
  lineWidth?: number
  lineDash?: string
  lineVisible?: boolean
  marker?: { symbol: string; size?: number }
  /** Of a thinned series: how many points there were, and where each kept one stood. */
  sourcePointCount?: number
  sourcePointIndexes?: number[]
}
