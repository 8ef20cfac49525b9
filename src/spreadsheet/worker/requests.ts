// The parser: answers the view's requests one by one. It runs in the worker, or in the page where none can start.
import type {
  PageRequest,
  ParseErrorPayload,
  ParseFailure,
  ParserReply,
  ParserRequest,
  SheetListEntry,
  WorkbookRequest,
  WorkbookSearchMatch,
} from '../protocol'
import { getWorksheetDisplayBounds, type WorksheetDisplayBounds } from './bounds'
import { readDelimitedText } from './delimited-text'
import { classifySpreadsheetInput, isCompoundFile, isRecordStream, isZipPackage, SpreadsheetError } from './input'
import { openOoxmlWorkbook } from './ooxml-workbook'
import { type SearchSettings, searchWorkbook } from './search'
import type { Sheet } from './sheet'
import { type SheetEntry, type Workbook, workbookOf } from './workbook'
import { buildSheetPage, buildSheetStructure } from './worksheet-page'
import { unwrapWorkbook } from './xls/container'
import { openXlsWorkbook } from './xls/workbook'

/** What the parser keeps between requests. */
export interface SpreadsheetParserContext {
  workbook: Workbook | null
  sheets: SheetListEntry[]
  /** The place in the workbook of each listed sheet. */
  positions: number[]
}

export const createSpreadsheetParserContext = (): SpreadsheetParserContext => ({
  workbook: null,
  sheets: [],
  positions: [],
})

const defaultPageSize = 500

/** All sheets that together are no larger than this are read at once, the others when they are shown. */
const eagerSize = 1024 * 1024

/** The parser lacks a part of itself, which says nothing about the workbook. */
class MissingPartError extends Error {}

/** The library is larger than all else here, and few workbooks need it. */
const openWithLibrary = async (data: ArrayBuffer | string, type: 'array' | 'string') => {
  const { readLibraryWorkbook } = await import('./library-workbook').catch(error => {
    throw new MissingPartError(String(error))
  })
  return readLibraryWorkbook(data, type)
}

const openWorkbook = async (data: ArrayBuffer, options: Omit<WorkbookRequest, 'workbook'>) => {
  const input = classifySpreadsheetInput(data, options)
  if (input.kind === 'text') {
    return input.isMarkup ? openWithLibrary(input.data, 'string') : workbookOf([readDelimitedText(input.data)])
  }
  const bytes = new Uint8Array(data)
  if (isZipPackage(bytes)) return (await openOoxmlWorkbook(data)) ?? openWithLibrary(data, 'array')
  const stream = unwrapWorkbook(bytes)
  const workbook = openXlsWorkbook(stream)
  // The library would take damaged records for text.
  if (!workbook && isCompoundFile(bytes) && !isRecordStream(stream)) {
    throw new SpreadsheetError('damaged', 'The workbook begins with no record.')
  }
  return workbook ?? openWithLibrary(stream.slice().buffer, 'array')
}

const knownBounds = new WeakMap<Sheet, WorksheetDisplayBounds>()

/** Looks at every cell of a sheet once; until a large sheet is read to its end, the answer may still change. */
const boundsOf = (sheet: Sheet) => {
  const bounds = knownBounds.get(sheet) ?? getWorksheetDisplayBounds(sheet)
  if (sheet.rows.isInMemory) knownBounds.set(sheet, bounds)
  return bounds
}

/** Only the sheet that shows first must be sound; the others say what is wrong with them when they are chosen. */
const openListed = async (entry: SheetEntry, isFirst: boolean) => {
  try {
    return await entry.open()
  } catch (error) {
    if (isFirst) throw error
    return undefined
  }
}

const peekSize = (entry: SheetEntry) => {
  try {
    return entry.peekSize()
  } catch {
    return undefined
  }
}

const buildSheetList = async ({ sheets }: Workbook, includeEmptySheets: boolean) => {
  const list: SheetListEntry[] = []
  const positions: number[] = []
  let budget = eagerSize
  const first = Math.max(
    0,
    sheets.findIndex(({ hidden }) => !hidden),
  )
  for (const [position, entry] of sheets.entries()) {
    budget -= entry.size
    const sheet = position === first || budget >= 0 ? await openListed(entry, position === first) : undefined
    const peeked = sheet ? undefined : peekSize(entry)
    const bounds = sheet && boundsOf(sheet)
    const isEmpty = bounds ? !sheet?.range && !bounds.observedRowCount && !bounds.observedColCount : !peeked
    if (isEmpty && sheet && !includeEmptySheets) continue
    if (bounds?.trimmed) {
      const { declaredRowCount, declaredColCount, rowCount, colCount } = bounds
      console.warn(
        `[paxel] Ignored pathological worksheet dimensions for ${entry.name}: ` +
          `${declaredRowCount}x${declaredColCount} -> ${rowCount}x${colCount}.`,
      )
    }
    positions.push(position)
    list.push({
      id: list.length,
      name: entry.name,
      hidden: entry.hidden,
      rowCount: isEmpty ? 0 : (bounds?.rowCount ?? peeked?.rows ?? 0),
      colCount: isEmpty ? 0 : (bounds?.colCount ?? peeked?.columns ?? 0),
    })
  }
  return { list, positions }
}

const failureOf = (error: unknown): ParseFailure => {
  if (error instanceof SpreadsheetError) return error.reason
  const message = error instanceof Error ? error.message : String(error)
  return /password|encrypt/i.test(message) ? 'encrypted' : 'damaged'
}

const makeParseErrorReply = (error: unknown, extra: Omit<ParseErrorPayload, 'message'>): ParserReply[] => [
  { type: 'parseError', payload: { ...extra, message: error instanceof Error ? error.message : String(error) } },
]

/** Opens a workbook; the context changes only when that went well. Rejects where the parser itself is incomplete. */
export const parseSpreadsheetWorkbook = async (
  context: SpreadsheetParserContext,
  file: WorkbookRequest['workbook'],
  options: Omit<WorkbookRequest, 'workbook'> = {},
): Promise<ParserReply[]> => {
  try {
    const workbook = await openWorkbook(file instanceof Blob ? await file.arrayBuffer() : file, options)
    if (!workbook.sheets.length) throw new SpreadsheetError('damaged', 'The workbook has no sheets.')
    const { list, positions } = await buildSheetList(workbook, options.includeEmptySheets ?? false)
    Object.assign(context, { workbook, sheets: list, positions })
    return [{ type: 'sheets', payload: { sheets: list } }]
  } catch (error) {
    if (error instanceof MissingPartError) throw error
    return makeParseErrorReply(error, { reason: failureOf(error) })
  }
}

/** One window of rows; with row 0 also what belongs to the whole sheet. No reply for a sheet that isn't listed. */
export const parseSpreadsheetSheet = async (
  context: SpreadsheetParserContext,
  request: PageRequest,
): Promise<ParserReply[]> => {
  const { sheet: id, startRow = 0, pageSize, sessionId = 0, whole } = request ?? {}
  const listed = context.sheets.find(entry => entry.id === id)
  const entry = context.workbook?.sheets[context.positions[id] ?? -1]
  if (!listed || !entry) return []
  try {
    const sheet = await (whole ? entry.finish() : entry.open())
    const size = pageSize || defaultPageSize
    await sheet.rows.prepare(startRow + size)
    const bounds = boundsOf(sheet)
    const isEmpty = !sheet.range && !bounds.observedRowCount && !bounds.observedColCount
    const totals = { totalRows: isEmpty ? 0 : bounds.rowCount, totalCols: isEmpty ? 0 : bounds.colCount }
    const sheetData = buildSheetPage(sheet, { startRow, pageSize: size, ...totals }, entry.styling)
    if (startRow === 0) {
      const structure = buildSheetStructure(sheet, totals)
      Object.assign(sheetData, { colWidths: structure.colWidths, columns: structure.columns, structure })
    }
    return [{ type: 'parseSheet', payload: { sessionId, sheet: id, sheetData } }]
  } catch (error) {
    return makeParseErrorReply(error, { sessionId, startRow, reason: failureOf(error) })
  }
}

/** Every place where the listed sheets show a text, up to the limit. */
export const searchSpreadsheetWorkbook = async (
  { workbook, positions }: SpreadsheetParserContext,
  query: string,
  settings: SearchSettings = {},
): Promise<WorkbookSearchMatch[]> => (workbook ? searchWorkbook(workbook, positions, query, settings) : [])

/** Answers one request. Requests that come while another waits for a part of the file are answered in between. */
export const handleSpreadsheetWorkerRequest = async (
  context: SpreadsheetParserContext,
  message: ParserRequest,
): Promise<ParserReply[]> => {
  switch (message?.type) {
    case 'parseWorkbook': {
      const { workbook, ...options } = message.payload ?? {}
      return parseSpreadsheetWorkbook(context, workbook, options)
    }
    case 'parseSheet':
      return parseSpreadsheetSheet(context, message.payload)
    case 'searchWorkbook': {
      const { requestId, query = '', ...settings } = message.payload ?? {}
      const reply = { requestId, query }
      try {
        const matches = await searchSpreadsheetWorkbook(context, query, settings)
        return [{ type: 'searchWorkbook', payload: { ...reply, matches } }]
      } catch (error) {
        const reason = error instanceof Error ? error.message : String(error)
        return [{ type: 'searchWorkbook', payload: { ...reply, matches: [], error: reason } }]
      }
    }
    default:
      return []
  }
}
