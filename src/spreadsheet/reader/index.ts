// For pages that work with sheets themselves: one record of utilities that build sheets, address and format their cells,
// fit their columns, and turn them into text, records or HTML and back; and the charts of workbooks. Only pages that import
// it carry it and the library behind it; the viewer doesn't.
import type { CellStyle } from '../worker/cell-style'
import { utils as library } from '../worker/library'
import { createTableStyler } from '../worker/tables'
import { pointsToPixels } from '../worker/text-width'
import { type ColumnFitOptions, fitColumns, measureTextWidth, pixelsToWidth, widthToPixels } from './column-fit'
import { addTable, type LibrarySheet, toViewerSheet } from './library-sheet'
import { findMergeIssues } from './merge-issues'
import { type SheetHtmlOptions, sheet_to_html } from './sheet-html'

export { readCharts } from './workbook-charts'
export type { ColumnFitOptions, LibrarySheet, SheetHtmlOptions }

/** Gives a sheet columns that show every cell whole, and answers them; with `set` false the sheet keeps its own. */
const fitSheetColumns = (
  sheet: LibrarySheet,
  { set = true, ...options }: ColumnFitOptions & { set?: boolean } = {},
) => {
  const columns = fitColumns(toViewerSheet(sheet), options)
  if (set) sheet['!cols'] = columns
  return columns
}

/** The style of a cell with that of its tables; nothing when neither says anything. */
const resolveTableCellStyle = (sheet: LibrarySheet, row: number, column: number, style?: CellStyle) => {
  const resolved = { ...createTableStyler(sheet['!tables'] ?? [])(row, column, style) }
  return Object.keys(resolved).length ? resolved : undefined
}

/** What the library has beside its types. */
interface Untyped {
  split_cell(address: string): string[]
  sheet_get_cell(sheet: LibrarySheet, row: number | string, column?: number): unknown
  sheet_to_row_object_array: typeof library.sheet_to_json
}

export const utils = {
  ...(library as typeof library & Untyped),
  /** What a workbook says of its sheets in `Hidden`. */
  consts: { SHEET_VISIBLE: 0, SHEET_HIDDEN: 1, SHEET_VERY_HIDDEN: 2 } as const,
  sheet_to_html: (sheet: LibrarySheet, options?: SheetHtmlOptions) => sheet_to_html(toViewerSheet(sheet), options),
  sheet_add_dom: addTable,
  validate_merges: findMergeIssues,
  measure_text_width: measureTextWidth,
  auto_fit_columns: fitSheetColumns,
  autofit_columns: fitSheetColumns,
  col_width_to_px: (width: number) => widthToPixels(width),
  px_to_col_width: (pixels: number) => pixelsToWidth(pixels),
  row_height_to_px: pointsToPixels,
  px_to_row_height: (pixels: number) => (pixels * 72) / 96,
  resolve_table_cell_style: resolveTableCellStyle,
}
