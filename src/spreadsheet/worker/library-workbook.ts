// Workbooks that the library reads: binary packages (XLSB), those from before 1997, OpenDocument, dBASE, and tables written
// as text or markup.
import { addBinaryWorkbookLooks } from './binary-workbook-looks'
import { type CellRange, maxColumns, maxRows } from './cell-address'
import { createFormulaEvaluator, type FindCell, fillFormulas, hasOpenFormulas } from './formulas'
import { isZipPackage } from './input'
import { decodeRange, readWithLibrary, type WorkSheet } from './library'
import { repairMerges } from './merges'
import { addOpenDocumentLooks } from './open-document-looks'
import {
  type CellRecord,
  type ColumnRecord,
  createMemoryRows,
  createSheet,
  maxSheets,
  type Sheet,
  type SheetRow,
} from './sheet'
import { type Workbook, workbookOf } from './workbook'
import { rowHeightToPixels } from './worksheet-part'
import { addOlderLooks } from './xls/older-versions'

type LibraryCell = CellRecord & { h?: string }

const toRange = (text: string | undefined): CellRange | undefined => {
  try {
    return text ? decodeRange(text) : undefined
  } catch {
    return undefined
  }
}

const toCell = (cell: LibraryCell): CellRecord => {
  // For a formula that was stored without a value the library makes one up.
  if (cell.t === 'z' && cell.f) return { ...cell, v: undefined }
  return cell
}

const readRows = (sheet: WorkSheet) => {
  const rows = new Map<number, SheetRow>()
  const data = (sheet['!data'] ?? []) as (LibraryCell | undefined)[][]
  // A damaged row may stand billions of rows away.
  data.slice(0, maxRows).forEach((cells, row) => {
    if (cells) rows.set(row, { cells: cells.slice(0, maxColumns).map(cell => cell && toCell(cell)) })
  })
  return rows
}

const readHeights = (sheet: WorkSheet) => {
  const records = sheet['!rows']?.slice(0, maxRows)
  if (!records?.length) return undefined
  const heights = new Float32Array(records.length).fill(Number.NaN)
  records.forEach((record, row) => {
    const { hidden, hpt, hpx } = record ?? {}
    if (hidden) heights[row] = 0
    else if (hpt !== undefined) heights[row] = rowHeightToPixels(hpt)
    else if (hpx !== undefined) heights[row] = Math.ceil(hpx)
  })
  return heights
}

/** A width in pixels depends on files that the library read before, so the file's own unit goes first. */
const toColumn = (column: ColumnRecord | undefined): ColumnRecord | undefined =>
  column && {
    hidden: column.hidden,
    ...(column.width === undefined ? { wpx: column.wpx, wch: column.wch } : { width: column.width }),
  }

const toSheet = (name: string, hidden: boolean, sheet: WorkSheet): Sheet => {
  const rows = createMemoryRows(readRows(sheet), readHeights(sheet))
  const range = toRange(sheet['!ref'])
  const { merges, issue } = repairMerges(sheet['!merges'] ?? [], range)
  if (issue) console.warn(`[paxel] Recovered a workbook with invalid merge metadata: ${issue}`)
  const columns = ((sheet['!cols'] ?? []) as ColumnRecord[]).slice(0, maxColumns).map(toColumn)
  return createSheet(name, rows, { hidden, range, columns, merges })
}

/** What the library drops of some files. The values show all the same when it can't be read. */
const addLooks = async (data: ArrayBuffer, sheets: readonly Sheet[]) => {
  try {
    if (isZipPackage(new Uint8Array(data))) {
      addOpenDocumentLooks(data, sheets)
      await addBinaryWorkbookLooks(data, sheets)
    } else addOlderLooks(data, sheets)
  } catch (error) {
    console.warn('[paxel] The looks of the workbook could not be read; its values are shown.', error)
  }
}

export const readLibraryWorkbook = async (data: ArrayBuffer | string, type: 'array' | 'string'): Promise<Workbook> => {
  const book = readWithLibrary(data, type)
  // Only OpenDocument has longer names; elsewhere what follows was misread.
  const nameLength = book.bookType?.endsWith('ods') ? undefined : 31
  /** No name has control characters: one that does was misread from its beginning. */
  const nameOf = (given: string, position: number) => {
    const name = given.slice(0, nameLength)
    return /[\x00-\x1f]/.test(name) ? `Sheet${position + 1}` : name
  }
  const sheets = book.SheetNames.slice(0, maxSheets).flatMap((name, position) => {
    const sheet = book.Sheets[name]
    return sheet ? [toSheet(nameOf(name, position), Boolean(book.Workbook?.Sheets?.[position]?.Hidden), sheet)] : []
  })
  const findCell: FindCell = (name, row, column) => {
    const sheet = sheets.find(candidate => candidate.name.toLowerCase() === name.toLowerCase())
    return sheet ? sheet.rows.read(row, row + 1).get(row)?.cells[column] : 'missing'
  }
  if (data instanceof ArrayBuffer) await addLooks(data, sheets)
  const evaluator = createFormulaEvaluator(findCell, Boolean(book.Workbook?.WBProps?.date1904))
  for (const { name, rows } of sheets) {
    const all = rows.read(0, rows.rowCount)
    if (hasOpenFormulas(all)) fillFormulas(all, name, evaluator)
  }
  return workbookOf(sheets)
}
