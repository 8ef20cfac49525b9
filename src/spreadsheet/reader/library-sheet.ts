// Sheets in the form of the workbook library, for which the utilities here are written too.
import { parseCellAddress, parseCellRange } from '../worker/cell-address'
import { utils, type WorkSheet } from '../worker/library'
import {
  type CellRecord,
  type ColumnRecord,
  createMemoryRows,
  createSheet,
  type DrawingPicture,
  type SheetRow,
} from '../worker/sheet'
import type { TableRecord } from '../worker/tables'
import { rowHeightToPixels } from '../worker/worksheet-part'
import { type ImportedSheet, sheet_add_dom, type TableImportOptions } from './sheet-from-table'
import type { HtmlSheet } from './sheet-html'

/** A sheet of the library, perhaps with what its files don't give it: tables, pictures and charts. */
export type LibrarySheet = WorkSheet & {
  '!tables'?: TableRecord[]
  '!drawings'?: { images?: (Omit<DrawingPicture, 'src'> & { dataURI?: string })[] }
  '!charts'?: HtmlSheet['charts']
}

type Cells = (CellRecord | undefined)[][]
type RowRecord = { hidden?: boolean; hpt?: number; hpx?: number; s?: SheetRow['style'] }

const cellsOf = (sheet: LibrarySheet): Cells => {
  if (sheet['!data']) return sheet['!data'] as Cells
  const cells: Cells = []
  for (const [key, cell] of Object.entries(sheet)) {
    const place = parseCellAddress(key)
    if (place) (cells[place.row] ??= [])[place.col] = cell as CellRecord
  }
  return cells
}

/** A cell with its text, which the library makes only when it is asked. */
const withText = (cell: CellRecord | undefined) =>
  cell && { ...cell, w: cell.w ?? utils.format_cell({ ...cell } as Parameters<typeof utils.format_cell>[0]) }

/** The same sheet as the viewer keeps it. */
export const toViewerSheet = (sheet: LibrarySheet): HtmlSheet => {
  const records: (RowRecord | undefined)[] = sheet['!rows'] ?? []
  const rows = new Map<number, SheetRow>()
  cellsOf(sheet).forEach((cells, row) => {
    rows.set(row, { cells: cells.map(withText), style: records[row]?.s })
  })
  const heights = Float32Array.from(records, record => {
    if (record?.hidden) return 0
    return record?.hpx ?? (record?.hpt === undefined ? Number.NaN : rowHeightToPixels(record.hpt))
  })
  return {
    ...createSheet('', createMemoryRows(rows, heights)),
    range: parseCellRange(sheet['!ref'] ?? ''),
    columns: (sheet['!cols'] ?? []) as ColumnRecord[],
    merges: sheet['!merges'] ?? [],
    tables: sheet['!tables'] ?? [],
    pictures: (sheet['!drawings']?.images ?? []).map(({ dataURI = '', ...image }) => ({ ...image, src: dataURI })),
    charts: sheet['!charts'] ?? [],
  }
}

/** Adds the cells of a table in a page to a sheet, which it also answers. */
export const addTable = (sheet: LibrarySheet, table: HTMLElement, options?: TableImportOptions) => {
  const added: ImportedSheet = createSheet('', createMemoryRows(new Map()), {
    range: parseCellRange(sheet['!ref'] ?? ''),
  })
  const { rows, merges, range, fullRange } = sheet_add_dom(added, table, options)
  for (const [row, { cells }] of rows.read(0, rows.rowCount)) {
    cells.forEach((cell, column) => {
      const data = sheet['!data'] as Cells | undefined
      if (data) (data[row] ??= [])[column] = cell
      else sheet[utils.encode_cell({ r: row, c: column })] = cell
    })
  }
  rows.heights()?.forEach((height, row) => {
    if (height === 0) (sheet['!rows'] ??= [])[row] = { ...sheet['!rows'][row], hidden: true }
  })
  if (merges.length) sheet['!merges'] = [...(sheet['!merges'] ?? []), ...merges]
  if (range) sheet['!ref'] = utils.encode_range(range)
  if (fullRange) sheet['!fullref'] = utils.encode_range(fullRange)
  return sheet
}
