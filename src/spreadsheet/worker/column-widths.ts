// Column widths in pixels: files state them in characters of the workbook's font.
import { maxRows } from './cell-address'
import type { ColumnRecord, Sheet, SheetLayoutDefaults } from './sheet'
import type { FontRecord } from './styles'
import { createTextMeasurer } from './text-width'

export const defaultDigitWidth = 7
const defaultColumnWidth = 64
const defaultRowHeight = 20

const simSun = new Set(['宋体', '新宋体', 'simsun', 'nsimsun'])

/** The width of a digit in the workbook's font. Only the fonts with full-width digits differ from the usual. */
export const maximumDigitWidth = ({ name = '', sz = 0 }: FontRecord = {}) => {
  if (!simSun.has(name.trim().toLowerCase()) || !(sz >= 1 && sz <= 409)) return defaultDigitWidth
  return Math.max(1, Math.ceil((sz * 96) / 72 / 2))
}

/** The column width formula of ECMA-376. */
const charactersToPixels = (width: number, digitWidth: number) =>
  Math.trunc(((256 * width + Math.trunc(128 / digitWidth)) / 256) * digitWidth)

const isSize = (value: number | undefined): value is number => Number.isFinite(value) && value! >= 0

/** The pixels of a column; 0 for a hidden one, nothing when its record gives no width. */
export const columnWidthPx = (column: ColumnRecord | undefined, digitWidth = defaultDigitWidth): number | undefined => {
  if (!column) return undefined
  if (column.hidden) return 0
  const { width, wpx, wch } = column
  if (isSize(wpx)) return Math.ceil(wpx)
  if (isSize(width)) return charactersToPixels(width, digitWidth)
  if (isSize(wch)) return wch && Math.ceil(wch * digitWidth) + 5
  return undefined
}

export const sheetDefaults = (layout: SheetLayoutDefaults | undefined) => ({
  colWidth: columnWidthPx({ width: layout?.columnWidth }, layout?.maximumDigitWidth) ?? defaultColumnWidth,
  rowHeight: layout?.rowHeightPt ? Math.ceil((layout.rowHeightPt * 96) / 72) : defaultRowHeight,
})

// --- Columns that fit their content ---

const sampleBudget = 100_000
const maxSlices = 8
const maxSliceRows = 128
const minimumWidth = 24
const maximumWidth = 1790
const padding = 8

/** The rows to measure: all of a small sheet, slices spread over a large one. */
const autoFitSampleRanges = (totalRows: number, totalColumns: number) => {
  const [rows, columns] = [Math.min(Math.max(totalRows, 1), maxRows), Math.max(totalColumns, 1)]
  if (rows * columns <= sampleBudget) return [{ start: 0, end: rows }]
  const height = Math.max(1, Math.min(maxSliceRows, Math.floor(sampleBudget / columns / maxSlices)))
  const count = Math.min(maxSlices, Math.max(1, Math.floor(sampleBudget / columns / height)), Math.ceil(rows / height))
  const last = Math.max(rows - height, 0)
  const starts = Array.from({ length: count }, (_, index) =>
    count === 1 ? 0 : Math.round((last * index) / (count - 1)),
  )
  return [...new Set(starts)].map(start => ({ start, end: Math.min(start + height, rows) }))
}

/** Widths that show the sampled texts whole. Columns never get narrower than their records say. */
export const autoFitColumns = ({ rows, columns, merges }: Sheet, totalRows: number, totalColumns: number) => {
  const measure = createTextMeasurer()
  const widths = Array.from({ length: totalColumns }, (_, column) => columnWidthPx(columns[column]) ?? 0)
  const merged = new Set(merges.map(({ s }) => `${s.r}:${s.c}`))
  for (const { start, end } of autoFitSampleRanges(totalRows, totalColumns)) {
    for (const [row, { cells, style: rowStyle }] of rows.read(start, end)) {
      if (rows.heightOf(row) === 0) continue
      for (let column = 0; column < Math.min(cells.length, totalColumns); column++) {
        const cell = cells[column]
        const text = cell?.w ?? (cell?.v === undefined ? '' : String(cell.v))
        if (!text || columns[column]?.hidden || merged.has(`${row}:${column}`)) continue
        const needed = measure(text, cell!.s ?? rowStyle, widths[column] - padding) + padding
        if (needed > widths[column]) widths[column] = Math.min(needed, maximumWidth)
      }
    }
  }
  return widths.map((width, column) => {
    if (columns[column]?.hidden) return 0
    return width ? Math.max(minimumWidth, Math.ceil(width)) : undefined
  })
}
