// Workbooks from before 1997 (versions 3 to 5 of the format). Their values come from the general reader, which drops
// their looks; those are found here.
import { BinaryReader, decodeWindows1252 } from '../../../codecs/binary/binary'
import { maxColumns } from '../cell-address'
import type { CellStyle } from '../cell-style'
import { type CellRecord, createMemoryRows, maxEmptyCells, type Sheet } from '../sheet'
import { type LegacyFormatTables, legacyCellStyle, legacyFontStyle, readPalette } from './cell-styles'
import { cellTypes } from './cells'
import { readLegacyFont, readOlderCellXf } from './fonts-and-formats'
import { createCursor, recordTypes, toNextRecord } from './records'
import { macroModule } from './workbook'

/** The type of the record that begins a stream, or a sheet in it, tells the version. */
const versions = new Map([
  [0x209, 3],
  [0x409, 4],
  [0x809, 5],
])
const fontTypes = new Set([0x31, 0x231])
const formatTypes = new Set([0x243, 0x443, 0xe0])

/** Texts came in one byte a letter; quotes and dashes of the usual code page would be invisible otherwise. */
const restoreQuotes = (cell: CellRecord) => {
  const text = cell.w
  if (cell.t !== 's' || text === undefined || !/[\x80-\x9f]/.test(text) || /[^\x00-\xff]/.test(text)) return
  cell.v = cell.w = decodeWindows1252(Uint8Array.from(text, letter => letter.charCodeAt(0)))
}

/** Gives the sheets of such a workbook the looks of their cells. They stand in the order of the workbook. */
export const addOlderLooks = (data: ArrayBuffer, sheets: readonly Sheet[]) => {
  const stream = new BinaryReader(data)
  const version = versions.get(stream.u16(0))
  if (!version || (version === 5 && stream.u16(4) !== 0x500)) return
  const rows = sheets.map(sheet => new Map(sheet.rows.read(0, sheet.rows.rowCount)))
  const tables: LegacyFormatTables = { fonts: [], xfs: [], palette: [], theme: [] }
  const styles: CellStyle[] = []
  const styleOf = (format: number) => {
    const xf = tables.xfs[format]
    return (styles[format] ??= xf?.data
      ? legacyCellStyle(xf, tables)
      : { font: legacyFontStyle(tables, xf?.ifnt ?? -1) })
  }
  const addFormat = (start: number) => {
    const [ifnt, numFmtId] = stream.array(start, 2, version < 5 ? 'u8' : 'u16') as [number, number]
    tables.xfs.push({ ifnt, numFmtId, ...(version === 5 && { data: readOlderCellXf(stream, start + 6) }) })
  }

  let emptyCells = 0
  const addLook = (sheet: number, row: number, column: number, style: CellStyle) => {
    const record = rows[sheet]?.get(row) ?? { cells: [] }
    const cell = record.cells[column]
    if (cell) {
      cell.s = cell.s && !style.fill ? { ...cell.s, ...style } : style
      restoreQuotes(cell)
    } else if (style.fill && column < maxColumns && emptyCells++ < maxEmptyCells) {
      record.cells[column] = { t: 'z', s: style }
      rows[sheet]?.set(row, record)
    }
  }

  /** Where the sheets begin. Before version 5 there was one, from the start of the file. */
  const offsets = version < 5 ? [0] : []
  let sheet = -1
  let depth = 0
  for (const cursor = createCursor(stream, 0); toNextRecord(cursor); ) {
    const { type, start, end } = cursor
    if (versions.has(type)) {
      if (!depth++) sheet = offsets.indexOf(start - 4)
    } else if (type === recordTypes.EOF) depth--
    else if (depth > 1) continue
    else if (type === recordTypes.BoundSheet) {
      const listed = sheets[offsets.length]
      if (listed && stream.u8(start + 5) === macroModule) listed.hidden = true
      offsets.push(stream.u32(start))
    } else if (type === recordTypes.Palette) tables.palette = readPalette(stream, start)
    else if (fontTypes.has(type)) tables.fonts.push(readLegacyFont(stream, start, end - start, { biff: version }))
    else if (formatTypes.has(type)) addFormat(start)
    else if (type === recordTypes.Window2 && sheets[sheet]) sheets[sheet].hidesGridLines = !(stream.u16(start) & 2)
    else if (cellTypes.has(type)) {
      const isRow = type === recordTypes.MulRk || type === recordTypes.MulBlank
      const last = isRow ? end - 2 : start + 6
      let column = stream.u16(start + 2)
      for (let at = start + 4; at < last; at += type === recordTypes.MulRk ? 6 : 2, column++)
        addLook(sheet, stream.u16(start), column, styleOf(stream.u16(at)))
    }
  }
  sheets.forEach((found, index) => {
    found.rows = createMemoryRows(rows[index], found.rows.heights())
  })
}
