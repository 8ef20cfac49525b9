// The cells of a table in a page as those of a sheet. It reads elements, so it is for pages only.
import { type CellRange, parseCellRange } from '../worker/cell-address'
import { formatCellValue } from '../worker/cell-text'
import { type CellRecord, createMemoryRows, type Sheet, type SheetRow } from '../worker/sheet'
import { errorTexts } from '../worker/xls/cells'

export interface TableImportOptions {
  /** Where the table begins: a row, a cell's address or its place. Row -1 is the one below the sheet. */
  origin?: number | string | { r: number; c: number }
  /** How many rows are read at most. */
  sheetRows?: number
  /** Leave out what the page doesn't show. */
  display?: boolean
  /** Take every value as text. */
  raw?: boolean
  /** Keep dates as dates instead of numbers of days. */
  cellDates?: boolean
  /** The number format of dates. */
  dateNF?: string
  /** Dates count in UTC instead of the reader's own time. */
  UTC?: boolean
}

/** A sheet of which perhaps not every row was read. */
export type ImportedSheet = Sheet & {
  /** The range that it had with all rows. */
  fullRange?: CellRange
}

type LinkedCell = CellRecord & { l?: { Target: string } }

const datePattern =
  /^(?:\d{4}-\d\d?-\d\d?(?:[T ].*)?|\d\d?[/.]\d\d?[/.]\d{2,4}(?: .*)?|.*\b[a-z]{3,9}\.? \d{1,2},? \d{4}.*)$/i
const dayLength = 86_400_000
const shortDate = 14

const readDate = (text: string, isUtc: boolean | undefined) => {
  if (!datePattern.test(text)) return undefined
  // A day without a time would be one of UTC.
  const date = new Date(/^\d{4}-\d\d-\d\d$/.test(text) && !isUtc ? `${text}T00:00` : text)
  // Cells know no time zones. Written sheets have their times as if they were of UTC, and so do dates in cells.
  const time = isUtc || text.endsWith('Z') ? date.getTime() : date.getTime() - date.getTimezoneOffset() * 60_000
  return Number.isNaN(time) ? undefined : { date: new Date(time), days: (time - Date.UTC(1899, 11, 30)) / dayLength }
}

const readError = (text: string, type: string | null): Pick<CellRecord, 't' | 'v' | 'w'> | undefined => {
  const found = Object.entries(errorTexts).find(([code, name]) => name === text || (type === 'e' && code === text))
  return found && { t: 'e', v: Number(found[0]), w: found[1] }
}

/** What a text of a table means as a value. */
const readValue = (
  text: string,
  type: string | null,
  options: TableImportOptions,
): Pick<CellRecord, 't' | 'v' | 'w' | 'z'> => {
  if (!text) return { t: (type as CellRecord['t']) || 'z' }
  if (options.raw || !text.trim() || type === 's') return { t: 's', v: text }
  const error = readError(text, type)
  if (error) return error
  const truth = type === 'b' ? text.toUpperCase() : text
  if (truth === 'TRUE' || truth === 'FALSE') return { t: 'b', v: truth === 'TRUE' }
  if (Number.isFinite(Number(text)))
    return type === 'b' ? { t: 'b', v: Number(text) !== 0 } : { t: 'n', v: Number(text) }
  const found = readDate(text.trim(), options.UTC)
  if (!found) return { t: 's', v: text }
  const z = options.dateNF ?? shortDate
  return options.cellDates ? { t: 'd', v: found.date, z } : { t: 'n', v: found.days, z }
}

const isHidden = (element: HTMLElement) =>
  (element.ownerDocument.defaultView?.getComputedStyle(element) ?? element.style).display === 'none'

/** The text of a cell; line breaks are those of the markup. */
const textOf = (element: HTMLElement) => {
  const copy = element.cloneNode(true) as HTMLElement
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\n')
  return (copy.textContent ?? '').trim()
}

const readLink = (element: HTMLElement) => {
  const links = [...element.querySelectorAll('a')].map(link => link.getAttribute('href') ?? '')
  const target = links.find(link => link && !link.startsWith('#'))
  const isScript = /^javascript:/i.test(target?.replace(/[\x00-\x20\x7f]/g, '') ?? '')
  return target && !isScript ? { Target: target } : undefined
}

const readCell = (element: HTMLElement, options: TableImportOptions): LinkedCell => {
  const attribute = (name: string) => element.getAttribute(`data-${name}`) ?? element.getAttribute(name)
  const cell: LinkedCell = readValue(attribute('v') ?? textOf(element), attribute('t'), options)
  const [format, formula, link] = [attribute('z'), attribute('f'), readLink(element)]
  // Codes may be all digits too, but begin with a 0.
  if (format) cell.z = /^[1-9]\d*$/.test(format) ? Number(format) : format
  if (formula) cell.f = formula
  if (link) cell.l = link
  const { v } = cell
  if (v !== undefined && !(v instanceof Date)) cell.w ??= formatCellValue(v, cell.z ?? 0, false)
  return cell
}

const startOf = ({ origin = 0 }: TableImportOptions, { range }: Sheet) => {
  const start =
    typeof origin === 'number' ? { r: origin, c: 0 } : typeof origin === 'string' ? parseCellRange(origin)?.s : origin
  if (!start) throw new Error(`"${origin}" is no cell.`)
  return start.r === -1 ? { ...start, r: range ? range.e.r + 1 : 0 } : start
}

/** Adds the cells of a table to a sheet, which it also answers. Throws for an element that is no table. */
export const sheet_add_dom = (
  sheet: ImportedSheet,
  table: HTMLElement,
  options: TableImportOptions = {},
): ImportedSheet => {
  const elements = table.querySelectorAll('tr')
  if (!elements.length) throw new Error(`Unsupported origin when ${table.tagName} is not a TABLE`)
  const origin = startOf(options, sheet)
  const rows = new Map<number, SheetRow>(sheet.rows.read(0, sheet.rows.rowCount))
  const heights = [...(sheet.rows.heights() ?? [])]
  /** Merges that reach into the rows to come. */
  let open: CellRange[] = []
  const last = { r: origin.r, c: origin.c }
  let row = origin.r
  const { sheetRows = 10_000_000 } = options
  for (const element of [...elements].slice(0, sheetRows)) {
    if (isHidden(element)) {
      if (options.display) continue
      heights[row] = 0
    }
    const cells = [...(rows.get(row)?.cells ?? [])]
    let column = origin.c
    for (const child of element.children as HTMLCollectionOf<HTMLTableCellElement>) {
      if (options.display && isHidden(child)) continue
      const isOver = ({ s, e }: CellRange) => s.r < row && e.r >= row && s.c <= column && e.c >= column
      for (let above = open.find(isOver); above; above = open.find(isOver)) column = above.e.c + 1
      const [rowspan, colspan] = [child.rowSpan || 1, child.colSpan || 1]
      cells[column] = readCell(child, options)
      if (rowspan > 1 || colspan > 1) {
        const merge = { s: { r: row, c: column }, e: { r: row + rowspan - 1, c: column + colspan - 1 } }
        sheet.merges.push(merge)
        open.push(merge)
      }
      column += colspan
      last.c = Math.max(last.c, column - 1)
      last.r = Math.max(last.r, row + rowspan - 1)
    }
    rows.set(row, { ...rows.get(row), cells })
    last.r = Math.max(last.r, row)
    row++
    open = open.filter(({ e }) => e.r >= row)
  }
  const { s, e } = sheet.range ?? { s: { r: 0, c: 0 }, e: last }
  sheet.range = {
    s: { r: Math.min(s.r, origin.r), c: Math.min(s.c, origin.c) },
    e: { r: Math.max(e.r, last.r), c: Math.max(e.c, last.c) },
  }
  if (elements.length > sheetRows) {
    const lastRow = Math.max(sheet.range.e.r, row + elements.length - sheetRows - 1)
    sheet.fullRange = { s: sheet.range.s, e: { ...sheet.range.e, r: lastRow } }
  }
  sheet.rows = createMemoryRows(
    rows,
    heights.length ? Float32Array.from(heights, height => height ?? Number.NaN) : undefined,
  )
  return sheet
}
