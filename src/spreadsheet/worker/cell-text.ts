import { limitMarks } from '../../codecs/text/marks'
import { formatValue } from './number-formats'
import type { CellRecord } from './sheet'

const plainText = (value: unknown) => (typeof value === 'boolean' ? String(value).toUpperCase() : String(value))

/** Shows a value in its number format; a format that makes no sense shows it plainly. */
export const formatCellValue = (value: string | number | boolean, format: string | number, date1904: boolean) => {
  if (!format && Number.isSafeInteger(value) && Math.abs(value as number) < 1e11) return String(value)
  try {
    return formatValue(format, value, date1904)
  } catch {
    return plainText(value)
  }
}

/** The text that a cell shows, which is also the text that search looks at. */
export const cellDisplayText = (cell: CellRecord | undefined): string => {
  if (!cell) return ''
  if (cell.w !== undefined) return limitMarks(cell.w)
  if (cell.v === undefined || cell.v === null) return ''
  return cell.v instanceof Date ? cell.v.toLocaleDateString() : plainText(cell.v)
}
