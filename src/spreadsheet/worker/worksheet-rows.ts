// The markup of rows as records. Half a million cells go through here when a workbook is searched, so the common cell,
// with a place, a format and a value, is read by positions; patterns only read what is rarer.

import { decodeEntities } from '../../codecs/text/xml'
import { maxColumns, maxRows } from './cell-address'
import type { CellStyle } from './cell-style'
import { formatCellValue } from './cell-text'
import { moveFormula } from './formulas'
import { readStringItem, type SharedStrings } from './shared-strings'
import type { CellRecord, SheetRow } from './sheet'

/** What cells refer to. */
export interface CellContext {
  strings: SharedStrings
  /** The style of a cell format, one record for all its cells. */
  styleOf(format: number): CellStyle | undefined
  /** A number format's code, or its id for a built-in one. */
  formatOf(id: number): string | number
  date1904: boolean
  /** Formulas that several cells of the sheet share, by their number, from the cell that has the text. */
  sharedFormulas: Map<string, { formula: string; row: number; column: number }>
}

interface CellTag {
  /** From 0; -1 where the cell doesn't say where it stands. */
  column: number
  format: number
  type: string
  metadata: number
}

const [space, letterC, letterM, letterR, letterS, letterT, letterV] = [0x20, 0x63, 0x6d, 0x72, 0x73, 0x74, 0x76]
const greaterThan = 0x3e

const readCellTag = (xml: string, start: number, end: number): CellTag => {
  const tag: CellTag = { column: -1, format: 0, type: '', metadata: 0 }
  for (let at = xml.indexOf('=', start); at > 0 && at < end; ) {
    const close = xml.indexOf(xml[at + 1], at + 2)
    const name = xml.charCodeAt(at - 1)
    if (xml.charCodeAt(at - 2) <= space) {
      if (name === letterS) tag.format = Number(xml.slice(at + 2, close))
      else if (name === letterT) tag.type = xml.slice(at + 2, close)
      else if (name === letterR) {
        let column = 0
        for (let place = at + 2; xml.charCodeAt(place) > 0x40; place++)
          column = column * 26 + (xml.charCodeAt(place) & 31)
        tag.column = column - 1
      }
    } else if (name === letterM && xml.charCodeAt(at - 2) === letterV) tag.metadata = Number(xml.slice(at + 2, close))
    if (close < 0) break
    at = xml.indexOf('=', close)
  }
  return tag
}

const dayLength = 86_400_000

/** A date as the number of days by which sheets count; not-a-number for what is no date. */
const toSerialDate = (text: string, date1904: boolean) => {
  const time = Date.parse(text.includes('T') && !/(?:z|[+-]\d\d:\d\d)$/i.test(text) ? `${text}Z` : text)
  return (time - (date1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30))) / dayLength
}

const setText = (cell: CellRecord, text: string, date1904: boolean, richText?: string) => {
  cell.t = 's'
  cell.v = text
  cell.w = cell.z ? formatCellValue(text, cell.z, date1904) : text
  if (richText && cell.w === text) cell.r = richText
}

const setValue = (cell: CellRecord, type: string, value: string, { strings, date1904 }: CellContext) => {
  if (type === 's') {
    const { text, richText } = strings.get(Number(value))
    setText(cell, text, date1904, richText)
  } else if (type === 'str' || type === 'inlineStr') setText(cell, decodeEntities(value), date1904)
  else if (type === 'e') {
    cell.t = 'e'
    cell.v = cell.w = decodeEntities(value)
  } else if (value.trim()) {
    const isDate = type === 'd' && !/^[\d.]+$/.test(value)
    const number = isDate ? toSerialDate(value, date1904) : type === 'b' && value.trim() === 'true' ? 1 : Number(value)
    if (!Number.isFinite(number)) return setText(cell, decodeEntities(value), date1904)
    cell.t = type === 'b' ? 'b' : 'n'
    cell.v = type === 'b' ? number !== 0 : number
    if (isDate) cell.z ??= 14
    cell.w = formatCellValue(cell.v, cell.z ?? 0, date1904)
  }
}

const contentPattern = /<(?:\w+:)?(f|v|is)(?:\s([^>]*))?>([\s\S]*?)<\/(?:\w+:)?\1>/g
const sharedPattern = /\bsi\s*=\s*["'](\d+)/

/** Reads a cell that holds more than a plain value: a formula, or its own text. */
const readContent = (
  cell: CellRecord,
  type: string,
  inside: string,
  row: number,
  column: number,
  context: CellContext,
) => {
  let value: string | undefined
  for (const [, name, attributes = '', text = ''] of inside.matchAll(contentPattern)) {
    if (name === 'v') value = text
    else if (name === 'is') {
      const item = readStringItem(text)
      return setText(cell, item.text, context.date1904, item.richText)
    } else {
      cell.f = decodeEntities(text)
      const number = attributes.includes('shared') && sharedPattern.exec(attributes)?.[1]
      if (number) context.sharedFormulas.set(number, { formula: cell.f, row, column })
    }
  }
  // A formula that gave an empty text may be stored without any value.
  if (value !== undefined || type === 'str') return setValue(cell, type, value ?? '', context)
  const shared = cell.f ? undefined : context.sharedFormulas.get(sharedPattern.exec(inside)?.[1] ?? '')
  if (shared) cell.f = moveFormula(shared.formula, row - shared.row, column - shared.column)
}

const rowAttribute = (tag: string, name: string) => new RegExp(`\\s${name}\\s*=\\s*["']([^"']*)`).exec(tag)?.[1]

/**
 * Reads rows from `start` up to `end`, exclusive. `prefix` is that of the elements, with its colon; rows without a number
 * follow the one before, the first of them `firstRow`.
 */
export const readWorksheetRows = (
  xml: string,
  prefix: string,
  firstRow: number,
  context: CellContext,
  start = 0,
  end = maxRows,
) => {
  const rows = new Map<number, SheetRow>()
  const cellEnd = `</${prefix}c>`
  const rowEnd = `</${prefix}row>`
  let row = firstRow - 1
  let column = -1
  let cells: SheetRow['cells'] = []

  for (let at = xml.indexOf('<'); at >= 0; at = xml.indexOf('<', at)) {
    const name = at + 1 + prefix.length
    const kind = xml.charCodeAt(name)
    const tagEnd = xml.indexOf('>', name)
    at = name
    if (tagEnd < 0) break
    if (kind === letterR && xml.startsWith('row', name)) {
      const tag = xml.slice(name + 3, tagEnd)
      row = Number(rowAttribute(tag, 'r') ?? row + 2) - 1
      column = -1
      if (!(row >= start && row < end)) {
        const next = xml.charCodeAt(tagEnd - 1) === 0x2f ? tagEnd : xml.indexOf(rowEnd, tagEnd)
        if (next < 0) break
        at = next + 1
        continue
      }
      const record: SheetRow = { cells: (cells = []) }
      if (/customFormat="(?:1|true)"/.test(tag)) record.style = context.styleOf(Number(rowAttribute(tag, 's')))
      rows.set(row, record)
    } else if (kind === letterC && xml.charCodeAt(name + 1) <= greaterThan) {
      const tag = readCellTag(xml, name, tagEnd)
      column = tag.column < 0 ? column + 1 : tag.column
      const cell: CellRecord = { t: 'z', s: context.styleOf(tag.format) }
      if (cell.s?.numFmtId) cell.z = context.formatOf(cell.s.numFmtId)
      if (tag.metadata) cell.vm = tag.metadata
      if (column < maxColumns) cells[column] = cell
      at = tagEnd
      if (xml.charCodeAt(tagEnd - 1) === 0x2f) continue
      const contentEnd = xml.indexOf(cellEnd, tagEnd)
      if (contentEnd < 0) break
      const value = tagEnd + 2 + prefix.length
      if (xml.charCodeAt(value) === letterV && xml.charCodeAt(value + 1) === greaterThan) {
        setValue(cell, tag.type, xml.slice(value + 2, xml.indexOf('<', value)), context)
      } else readContent(cell, tag.type, xml.slice(tagEnd + 1, contentEnd), row, column, context)
      at = contentEnd + 1
    }
  }
  return rows
}
