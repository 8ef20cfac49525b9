/*
 * Turns the state of a sheet, a zoom and a choice of colours into what the grid takes: one record
 * of settings, and columns and rows that fill the space there is. `fillViewport` multiplies the
 * unzoomed `contentSize` by the zoom to learn how much room is left for blank cells. The settings
 * for `buildGridConfig` also go on to the cell callbacks, so their columns must be the ones that
 * the grid gets, at the same zoom.
 */
import { columnLetters, maxColumns, maxRows } from '../worker/cell-address'
import { headerFont } from './cell-look'
import type { GridColumn, GridConfig, GridRows } from './grid/config'
import { type AdapterSettings, createGridCallbacks } from './grid-adapter'
import { gridRows, rowHeight, type VirtualSheetState } from './sheet-state'
import { scaleColumns, scaleFont, scaleSize } from './zoom-scale'

/**
 * Without zoom: `buildGridConfig` scales it, `contentSize` adds it as it is.
 */
export const headerHeight = 34

const lightColors = {
  BORDER_COLOR: '#d7dbe0',
  HEADER_BG_COLOR: '#f3f3f3',
  BODY_BG_COLOR: '#ffffff',
  HEADER_TEXT_COLOR: '#5f6368',
}
/**
 * Typed after the light colours, so neither set can lack a colour that the other has.
 */
const darkColors: typeof lightColors = {
  BORDER_COLOR: '#374151',
  HEADER_BG_COLOR: '#1f2937',
  BODY_BG_COLOR: '#111827',
  HEADER_TEXT_COLOR: '#cbd5e1',
}

interface GridConfigSettings extends AdapterSettings {
  resizableColumns: boolean
  resizableRows: boolean
  copySelection: GridConfig['BEFORE_COPY_METHOD']
}

/** The grid's settings for a sheet at a zoom. */
export const buildGridConfig = (settings: GridConfigSettings): GridConfig => {
  const { state, zoom, darkMode, resizableColumns, resizableRows, copySelection } = settings
  // `CELL_HEIGHT` may stay a fraction, since the axis rounds where rows begin, not their heights.
  // A sheet without cells gets 0, 0 as its last cell, not -1.
  return {
    ...(darkMode ? darkColors : lightColors),
    ENABLE_GRID_LINES: !state.hidesGridLines,
    HEADER_HEIGHT: scaleSize(headerHeight, zoom),
    CELL_HEIGHT: state.defaults.rowHeight * zoom,
    HEADER_FONT: scaleFont(headerFont, zoom),
    SELECT_ROW_COL_BG_COLOR: 'rgba(33, 163, 102, 0.1)',
    SELECT_AREA_COLOR: 'rgba(33, 163, 102, 0.14)',
    SELECT_BORDER_COLOR: '#21a366',
    ENABLE_RESIZE_COLUMN: resizableColumns,
    RESIZE_COLUMN_MIN_WIDTH: 40,
    ENABLE_RESIZE_ROW: resizableRows,
    RESIZE_ROW_MIN_HEIGHT: scaleSize(18, zoom),
    RESIZE_LINE_COLOR: '#21a366',
    LAST_CELL: { row: Math.max(0, state.totalRows - 1), column: Math.max(0, state.totalCols - 1) },
    BEFORE_COPY_METHOD: copySelection,
    ...createGridCallbacks(settings),
  }
}

/** Size of all cells and headers, without zoom. */
export const contentSize = (state: VirtualSheetState) => {
  const width = state.columns.reduce((sum, column) => sum + (column.hide ? 0 : column.width), 0)
  const usual = state.defaults.rowHeight
  // Counts every row at the usual height first; the loop adds only differences. With 100 rows of
  // 20 that is 34 + 2000 = 2034; one row of 50 adds 30, one of height 0 takes 20 off.
  let height = headerHeight + state.totalRows * usual
  // Sheets whose rows are all alike are spared a pass over every row.
  if (state.rowHeights || state.rowHeightOverrides.size) {
    for (let row = 0; row < state.totalRows; row++) height += (rowHeight(state, row) ?? usual) - usual
  }
  return { width, height }
}

interface FillSettings {
  state: VirtualSheetState
  zoom: number
  /** Size of the grid's element; nothing to show the sheet alone. */
  area?: { width: number; height: number }
}

/** The sheet's columns and rows at a zoom, followed by blank ones until the area is full. */
export const fillViewport = ({
  state,
  zoom,
  area,
}: FillSettings): { columns: readonly GridColumn[]; rows: GridRows } => {
  const columns = scaleColumns(state.columns, zoom)
  if (!area) return { columns, rows: gridRows(state, state.totalRows, zoom) }
  const size = contentSize(state)
  // At least 1 before the zoom, because `missing` divides by it: with 0, fillers would run up to
  // the column limit.
  const width = Math.max(1, state.defaults.colWidth) * zoom
  const height = state.defaults.rowHeight * zoom
  // Rounds up, so the last blank one may reach past the edge: 166 pixels left at 20 each give 9. A
  // sheet larger than the area leaves negative space and gets none.
  const missing = (space: number, each: number, most: number) =>
    Math.min(Math.max(0, most), Math.max(0, Math.ceil(space / each)))
  const extraRows = missing(area.height - size.height * zoom, height, maxRows - state.totalRows)
  const extraColumns = missing(area.width - size.width * zoom, width, maxColumns - state.totalCols)
  const fillers = Array.from({ length: extraColumns }, (_, index): GridColumn => {
    // Keys and titles go on where the sheet ends: after 3 columns the first filler is `c3`.
    const column = state.totalCols + index
    return { key: `c${column}`, title: columnLetters(column), width, align: 'left', verticalAlign: 'middle' }
  })
  return { columns: [...columns, ...fillers], rows: gridRows(state, state.totalRows + extraRows, zoom) }
}
