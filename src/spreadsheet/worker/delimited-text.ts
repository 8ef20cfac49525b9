// Comma- or tab-separated text. Cells show exactly what the file says, so that no number or date is read into them.
import { maxColumns, maxRows } from './cell-address'
import { type CellRecord, createSheet, maxTextLength, type RowStore, type Sheet, type SheetRow } from './sheet'

const separators = [',', ';', '\t', '|']
const quote = 0x22
const [lineFeed, carriageReturn] = [0x0a, 0x0d]

/** The separator that the first line declares, else the one that its first lines use most. */
const findSeparator = (text: string) => {
  const declared = /^sep=(.)\r?\n/i.exec(text)
  if (declared) return { separator: declared[1], start: declared[0].length }
  const sample = text.slice(0, 8192).replace(/"(?:[^"]|"")*"/g, '')
  const counts = separators.map(separator => sample.split(separator).length)
  return { separator: separators[counts.indexOf(Math.max(...counts))], start: 0 }
}

/** Finds where rows begin, and the most fields that one has. Line breaks in quotes belong to their cell. */
const findRows = (text: string, separator: string, start: number) => {
  const starts: number[] = []
  const separatorCode = separator.charCodeAt(0)
  let columnCount = 0
  let fields = 1
  let quoted = false
  let rowStart = start
  const endRow = (at: number) => {
    if (starts.length < maxRows) starts.push(rowStart)
    columnCount = Math.max(columnCount, fields)
    fields = 1
    rowStart = at
  }
  for (let at = start; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code === quote) quoted = !quoted
    else if (quoted) continue
    else if (code === separatorCode) fields++
    else if (code === lineFeed || code === carriageReturn) {
      if (code === carriageReturn && text.charCodeAt(at + 1) === lineFeed) at++
      endRow(at + 1)
    }
  }
  if (rowStart < text.length) endRow(text.length)
  return { starts, columnCount: Math.min(columnCount, maxColumns) }
}

const readFields = (line: string, separator: string) => {
  if (!line.includes('"')) return line.split(separator, maxColumns)
  const fields: string[] = []
  for (let at = 0; at <= line.length && fields.length < maxColumns; at++) {
    let field = ''
    if (line[at] === '"') {
      const end = /^"((?:[^"]|"")*)"?/.exec(line.slice(at))!
      field = end[1].replace(/""/g, '"')
      at += end[0].length
    }
    const next = line.indexOf(separator, at)
    field += line.slice(at, next < 0 ? line.length : next)
    fields.push(field)
    if (next < 0) break
    at = next
  }
  return fields
}

const numberPattern = /^[+-]?(?!0\d)(?:\d{1,3}(?:[.,]\d{3})+|\d+)(?:[.,]\d+)?%?$/

/** What looks like a number stands like one. */
const toCell = (field: string): CellRecord | undefined => {
  const value = field.slice(0, maxTextLength)
  return value ? { t: numberPattern.test(value) ? 'n' : 's', v: value, w: value } : undefined
}

const createTextRows = (text: string): RowStore => {
  const { separator, start } = findSeparator(text)
  const { starts, columnCount } = findRows(text, separator, start)
  const readRow = (row: number): SheetRow => {
    const line = text.slice(starts[row], starts[row + 1]).replace(/[\r\n]+$/, '')
    return { cells: readFields(line, separator).map(toCell) }
  }
  return {
    rowCount: starts.length,
    columnCount,
    isComplete: true,
    isInMemory: false,
    async prepare() {},
    read(from, to) {
      const rows = new Map<number, SheetRow>()
      for (let row = Math.max(0, from); row < Math.min(to, starts.length); row++) rows.set(row, readRow(row))
      return rows
    },
    heightOf: () => undefined,
    heights: () => undefined,
  }
}

/** The one sheet of a delimited text. */
export const readDelimitedText = (text: string): Sheet => {
  const rows = createTextRows(text)
  const range = rows.rowCount ? { s: { r: 0, c: 0 }, e: { r: rows.rowCount - 1, c: rows.columnCount - 1 } } : undefined
  return createSheet('Sheet1', rows, { range })
}
