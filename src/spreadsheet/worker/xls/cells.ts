// The cells of an old workbook's sheet: one record holds a cell, or some neighbours of a row.
import type { BinaryReader } from '../../../codecs/binary/binary'
import type { RichTextRun } from '../../protocol'
import { maxColumns, maxRows } from '../cell-address'
import type { CellStyle } from '../cell-style'
import { formatCellValue } from '../cell-text'
import type { CellRecord, SheetRow } from '../sheet'
import { createCursor, type RecordCursor, recordTypes, toNextRecord } from './records'
import { readText, type SharedStrings } from './strings'

/** What cells refer to by number. */
export interface CellContext {
  stringAt: SharedStrings
  /** The style of a cell format, one record for all its cells. */
  styleOf(format: number): CellStyle | undefined
  /** A number format's code, or its id for a built-in one. */
  formatOf(id: number): string | number
  date1904: boolean
  /** In pixels, of the workbook's font: widths of columns count in it. */
  digitWidth: number
}

/** By the numbers that files have for them. */
export const errorTexts: Readonly<Record<number, string>> = {
  0: '#NULL!',
  7: '#DIV/0!',
  15: '#VALUE!',
  23: '#REF!',
  29: '#NAME?',
  36: '#NUM!',
  42: '#N/A',
  43: '#GETTING_DATA',
}

const packedNumber = new DataView(new ArrayBuffer(8))

/** The numbers that take four bytes: an integer or the upper half of a fraction, perhaps in hundredths. */
const readRk = (stream: BinaryReader, at: number) => {
  const packed = stream.u32(at)
  let value = packed | 0
  if (packed & 2) value >>= 2
  else {
    packedNumber.setUint32(4, packed & ~3, true)
    value = packedNumber.getFloat64(0, true)
  }
  return packed & 1 ? value / 100 : value
}

const { Blank, Number: Float, Label, BoolErr, RK, MulRk, MulBlank, LabelSst, RString } = recordTypes
const { Formula, Formula3, Formula4, ShrFmla, Array: ArrayFormula, Table, String: FormulaText } = recordTypes

/** The records that hold cells. */
export const cellTypes = new Set<number>([
  ...[Blank, Float, Label, BoolErr, RK, MulRk, MulBlank, LabelSst, RString],
  ...[Formula, Formula3, Formula4],
])
const besideFormulas = new Set<number>([ShrFmla, ArrayFormula, Table])

/** The text that a formula gave stands in a record of its own behind it. */
const readFormulaText = (formula: RecordCursor) => {
  const cursor = { ...formula }
  while (toNextRecord(cursor)) {
    if (cursor.type === FormulaText) return readText(cursor, 2)
    if (!besideFormulas.has(cursor.type)) break
  }
  return ''
}

/** Reads cells of a stream into `rows`, between two offsets and only of the wanted rows. */
export const createCellReader = (stream: BinaryReader, context: CellContext) => {
  const { stringAt, styleOf, formatOf, date1904 } = context

  const createCell = (format: number): CellRecord => {
    const style = styleOf(format)
    return style?.numFmtId ? { t: 'z', s: style, z: formatOf(style.numFmtId) } : { t: 'z', s: style }
  }
  const setText = (cell: CellRecord, text: string, richText?: RichTextRun[]) => {
    cell.t = 's'
    cell.v = text
    cell.w = cell.z ? formatCellValue(text, cell.z, date1904) : text
    if (richText && cell.w === text) cell.richText = richText
  }
  const setValue = (cell: CellRecord, value: number | boolean) => {
    cell.t = typeof value === 'number' ? 'n' : 'b'
    cell.v = value
    cell.w = formatCellValue(value, cell.z ?? 0, date1904)
  }
  const setError = (cell: CellRecord, code: number) => {
    cell.t = 'e'
    cell.v = cell.w = errorTexts[code] ?? '#ERR!'
  }
  const setResult = (cell: CellRecord, formula: RecordCursor) => {
    const at = formula.start + 6
    const kind = stream.u16(at + 6) === 0xffff ? stream.u8(at) : undefined
    if (kind === undefined) setValue(cell, stream.f64(at))
    else if (kind === 1) setValue(cell, stream.u8(at + 2) > 0)
    else if (kind === 2) setError(cell, stream.u8(at + 2))
    else setText(cell, kind ? '' : readFormulaText(formula))
  }

  /** Gives a cell what the record at the cursor says of it, behind its row, column and format. */
  const setContent = (cell: CellRecord, cursor: RecordCursor) => {
    const at = cursor.start + 6
    switch (cursor.type) {
      case LabelSst: {
        const { text, richText } = stringAt(stream.u32(at))
        return setText(cell, text, richText)
      }
      case RK:
        return setValue(cell, readRk(stream, at))
      case Float:
        return setValue(cell, stream.f64(at))
      case BoolErr:
        return stream.u8(at + 1) ? setError(cell, stream.u8(at)) : setValue(cell, stream.u8(at) > 0)
      case Label:
      case RString:
        return setText(cell, readText({ ...cursor, start: at }, 2))
      case Blank:
        return undefined
      default:
        return setResult(cell, cursor)
    }
  }

  return (from: number, to: number, rows: Map<number, SheetRow>, startRow = 0, endRow = maxRows) => {
    const cursor = createCursor(stream, from)
    while (cursor.end < to && toNextRecord(cursor)) {
      const { type, start, end } = cursor
      if (!cellTypes.has(type)) continue
      const row = stream.u16(start)
      if (row < startRow || row >= endRow) continue
      const record = rows.get(row) ?? { cells: [] }
      rows.set(row, record)
      const column = stream.u16(start + 2)
      if (type === MulRk || type === MulBlank) {
        const size = type === MulRk ? 6 : 2
        // The last column's number ends the record.
        for (let [at, next] = [start + 4, column]; at + size < end && next < maxColumns; at += size, next++) {
          const cell = createCell(stream.u16(at))
          if (size === 6) setValue(cell, readRk(stream, at + 2))
          record.cells[next] = cell
        }
      } else if (column < maxColumns) {
        const cell = createCell(stream.u16(start + 4))
        setContent(cell, cursor)
        record.cells[column] = cell
      }
    }
  }
}
