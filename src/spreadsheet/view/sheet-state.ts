// What the view knows of one sheet: its columns and merges, and the windows of rows that have arrived.
import type { CellFormat, MergeSpan, PlacedChart, PlacedImage, SheetPage, Sizes } from '../protocol'
import { buildSheetColumns } from './columns'
import type { GridColumn, GridRows, GridSpan } from './grid/config'

const usualWindowSize = 500

/** How many cells a window may have, so that taking it in holds up nobody; wider sheets come in fewer rows at a time. */
const maxWindowCells = 10_000

export const windowSizeFor = (columnCount: number) =>
  Math.max(10, Math.min(usualWindowSize, Math.floor(maxWindowCells / Math.max(columnCount, 1))))
const windowsAhead = 3
const windowsBehind = 1

/** Rows far from the reader are let go beyond this many windows and come again when they are needed. */
const maxWindows = 40

interface SheetDefaults {
  rowHeight: number
  colWidth: number
}

export interface VirtualSheetState {
  /** Rows in a window. */
  windowSize: number
  totalRows: number
  totalCols: number
  /** 1 when the first row holds titles: it then has no number, and the next one is 1. */
  indexOffset: number
  defaults: SheetDefaults
  /** The column of row numbers first; widths without zoom. */
  columns: GridColumn[]
  /** The windows that are there, by their first row. */
  pages: Map<number, SheetPage>
  /** Windows on their way, by their first row. */
  loadingWindows: Map<number, Promise<void>>
  rowHeights: Sizes | undefined
  /** Heights that the reader gave rows. */
  rowHeightOverrides: Map<number, number>
  merges: GridSpan[]
  /** The merges of the rows that were asked for, so that no list of every merged cell is needed. */
  mergesByRow: Map<number, GridSpan[]>
  images: PlacedImage[]
  charts: PlacedChart[]
  hidesGridLines: boolean
  /** False while the end of a large sheet is still being read. */
  isComplete: boolean
}

/** The first row of the window that holds a row. */
export const windowStartOf = (row: number, totalRows: number, windowSize = usualWindowSize) => {
  const inside = Math.min(Math.max(row, 0), Math.max(totalRows - 1, 0))
  return inside - (inside % windowSize)
}

interface VisibleRange {
  startRow: number
  endRow: number
  /** 1 down, -1 up. */
  direction: 1 | -1
  totalRows: number
  windowSize?: number
}

/** The windows to have around visible rows: theirs, then some ahead, nearest first, then one behind. */
export const planRowWindows = ({
  startRow,
  endRow,
  direction,
  totalRows,
  windowSize = usualWindowSize,
}: VisibleRange): number[] => {
  const startOf = (row: number) => windowStartOf(row, totalRows, windowSize)
  const [first, last] = [startOf(startRow), startOf(endRow)]
  const plan = new Set<number>()
  for (let start = first; start <= last; start += windowSize) plan.add(start)
  const pivot = direction > 0 ? last : first
  for (let step = 1; step <= windowsAhead; step++) {
    plan.add(startOf(pivot + direction * step * windowSize))
  }
  for (let step = 1; step <= windowsBehind; step++) {
    plan.add(startOf(pivot - direction * step * windowSize))
  }
  return [...plan]
}

/** Tells whether a sheet begins with a row of titles: words over data. */
export const detectHeaderRow = ({ meta, data, merge }: SheetPage) => {
  const filled = (row: string[] | undefined) => (row ?? []).map(text => text.trim()).filter(Boolean)
  const titles = filled(data[0])
  const isWord = (text: string) => !/^\d+(?:[./:-]\d+)*$/.test(text)
  const enough = Math.min(Math.max(Math.floor(meta.totalCols / 2), 3), 6)
  const isHeader = data.length > 1 && !merge.length && titles.length >= enough && titles.every(isWord)
  return isHeader && filled(data[1]).length >= 2 ? 1 : 0
}

const toGridSpan = ({ row, col, rowspan, colspan }: MergeSpan): GridSpan => ({ row, col: col + 1, rowspan, colspan })

/** The state of a sheet after its first window. */
export const createSheetState = (page: SheetPage): VirtualSheetState => {
  const state: VirtualSheetState = {
    windowSize: page.meta.pageSize,
    totalRows: 0,
    totalCols: 0,
    indexOffset: detectHeaderRow(page),
    defaults: page.defaults,
    columns: [],
    pages: new Map(),
    loadingWindows: new Map(),
    rowHeights: undefined,
    rowHeightOverrides: new Map(),
    merges: [],
    mergesByRow: new Map(),
    images: [],
    charts: [],
    hidesGridLines: false,
    isComplete: false,
  }
  applyStructure(state, page)
  return state
}

/** Takes over what a page of row 0 says about the whole sheet. Column widths that the reader set stay. */
export const applyStructure = (state: VirtualSheetState, page: SheetPage) => {
  const { meta, structure } = page
  state.totalRows = meta.totalRows
  state.isComplete = meta.complete
  if (meta.totalCols !== state.totalCols || !state.columns.length) state.columns = buildSheetColumns(page)
  state.totalCols = meta.totalCols
  state.rowHeights = structure?.rowHeights
  state.merges = (structure?.merge ?? page.merge).map(toGridSpan)
  state.mergesByRow.clear()
  state.images = structure?.images ?? []
  state.charts = structure?.charts ?? []
  state.hidesGridLines = structure?.hidesGridLines ?? false
}

/** Adds a window of rows; windows that lie farthest from it go when there are too many. */
export const addPage = (state: VirtualSheetState, page: SheetPage) => {
  const { startRow } = page.meta
  state.pages.set(startRow, page)
  while (state.pages.size > maxWindows) {
    const farthest = [...state.pages.keys()].reduce((far, start) =>
      Math.abs(start - startRow) > Math.abs(far - startRow) ? start : far,
    )
    state.pages.delete(farthest)
  }
}

const pageOf = ({ pages, windowSize }: VirtualSheetState, row: number) => pages.get(row - (row % windowSize))

export const isRowLoaded = (state: VirtualSheetState, row: number) =>
  row >= state.totalRows || pageOf(state, row) !== undefined

/** What a cell says; columns count from 0 here. */
export const cellText = (state: VirtualSheetState, row: number, column: number) =>
  pageOf(state, row)?.data[row % state.windowSize]?.[column] ?? ''

export const cellFormat = (state: VirtualSheetState, row: number, column: number): CellFormat | undefined =>
  pageOf(state, row)?.cell[`${row % state.windowSize}-${column}`]

/** The merged block that holds a cell, counted as the grid does. Always the same record for the same block. */
export const mergeAt = (state: VirtualSheetState, row: number, colIndex: number) => {
  if (!state.merges.length) return undefined
  let merges = state.mergesByRow.get(row)
  if (!merges) {
    merges = state.merges.filter(merge => row >= merge.row && row < merge.row + merge.rowspan)
    state.mergesByRow.set(row, merges)
  }
  return merges.find(({ col, colspan }) => colIndex >= col && colIndex < col + colspan)
}

/** A row's height without zoom; nothing for the default. */
export const rowHeight = (state: VirtualSheetState, row: number) => {
  const set = state.rowHeightOverrides.size ? state.rowHeightOverrides.get(row) : undefined
  if (set !== undefined) return set
  const own = typeof state.rowHeights === 'number' ? undefined : state.rowHeights?.[row]
  return own !== undefined && own >= 0 ? own : undefined
}

/** The sheet's rows for the grid, and blank ones after them up to `length`. */
export const gridRows = (state: VirtualSheetState, length: number, zoom: number): GridRows => ({
  length,
  heightOf(row) {
    const height = row < state.totalRows ? rowHeight(state, row) : undefined
    return height === undefined ? undefined : height * zoom
  },
})
