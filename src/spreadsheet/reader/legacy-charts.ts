// The charts of an old workbook's sheet, for pages that write sheets as HTML. The viewer shows none.
import type { BinaryReader } from '../../codecs/binary/binary'
import { emuPerPixel } from '../../codecs/drawing/values'
import { cellDisplayText } from '../worker/cell-text'
import type { CellRecord, Sheet } from '../worker/sheet'
import { createDrawingCollector, drawingTypes } from '../worker/xls/drawings'
import { createCursor, recordTypes, toNextRecord } from '../worker/xls/records'
import { readText } from '../worker/xls/strings'
import type { DrawingChart, SheetChartModel } from './chart-model'

/**
 * Fields are untyped and may be missing, since short records give an empty value; whoever uses one
 * checks its type first.
 */
type RecordValue = Record<string, unknown>
type ReadRecord = (stream: BinaryReader, start: number, length: number) => RecordValue

/** Signed places and sizes in a row. */
const readBox = (stream: BinaryReader, start: number) => {
  const [x, y, w, h] = stream.array(start, 4, 'i32')
  return { x, y, w, h }
}

/** Answers nothing for a record that is shorter than its fields. */
const readAtLeast =
  (minimum: number, read: ReadRecord): ReadRecord =>
  (stream, start, length) =>
    length < minimum ? {} : read(stream, start, length)

const readChartRecord = readAtLeast(16, readBox)

/**
 * Six words of two bytes each make the minimum of 12.
 */
const readSeriesRecord = readAtLeast(12, (stream, start) => {
  const [catType, valType, cCat, cVal, bubbleType, cBubble] = stream.array(start, 6, 'u16')
  return { catType, valType, cCat, cVal, bubbleType, cBubble }
})

/**
 * A record of two or three bytes gives its id alone. The cursor starts behind the id and ends with
 * the record.
 */
const readSeriesTextRecord = readAtLeast(2, (stream, start, length) => ({
  id: stream.u16(start),
  ...(length > 3 && { text: readText({ ...createCursor(stream, start + 2), end: start + length }, 1) }),
}))

const readLegendRecord = readAtLeast(20, (stream, start) => ({
  ...readBox(stream, start),
  dock: stream.u8(start + 16),
  spacing: stream.u8(start + 17),
  flags: stream.u16(start + 18),
}))

/** Reads the record that tells the kind of a chart; its flags stand in the word at `flagsAt`. */
const chartGroupReader =
  (type: string, flagsAt: number): ReadRecord =>
  (stream, start, length) =>
    length < flagsAt + 2 ? { type } : { type, flags: stream.u16(start + flagsAt) }

const readAxisRecord = readAtLeast(2, (stream, start) => ({ axisType: stream.u16(start) }))

const readTextRecord = readAtLeast(32, (stream, start) => ({
  hAlign: stream.u8(start),
  vAlign: stream.u8(start + 1),
  bgMode: stream.u16(start + 2),
  color: stream.u32(start + 4),
  ...readBox(stream, start + 8),
}))

/**
 * The formula's stated length is capped by the bytes that are left: a `cce` of 40 in a record of
 * 20 bytes counts as 12.
 */
const readBraiRecord = readAtLeast(8, (stream, start, length) => {
  const cce = stream.u16(start + 6)
  return {
    id: stream.u8(start),
    rt: stream.u8(start + 1),
    flags: stream.u16(start + 2),
    cce,
    formulaRaw: stream.slice(start + 8, Math.min(cce, length - 8)),
  }
})

const [seriesType, seriesTextType, braiType] = [0x1003, 0x100d, 0x1051]

/**
 * Record types without an entry here are passed over and don't reach the state.
 */
const readers = new Map<number, ReadRecord>([
  [0x1002, readChartRecord],
  [seriesType, readSeriesRecord],
  [seriesTextType, readSeriesTextRecord],
  [0x1015, readLegendRecord],
  [0x1017, chartGroupReader('barChart', 4)],
  [0x1018, chartGroupReader('lineChart', 0)],
  [0x1019, chartGroupReader('pieChart', 4)],
  [0x101a, chartGroupReader('areaChart', 0)],
  [0x101b, chartGroupReader('scatterChart', 4)],
  [0x101d, readAxisRecord],
  [0x1025, readTextRecord],
  [0x103e, chartGroupReader('radarChart', 0)],
  [0x103f, chartGroupReader('surfaceChart', 0)],
  [braiType, readBraiRecord],
])

interface StateSeries {
  raw: RecordValue
  name: string
  data: number[]
  brai?: RecordValue[]
}

/** What the chart records of one sheet say; several charts fold into one. */
interface LegacyChartState {
  type?: string
  title: string
  series: StateSeries[]
  /**
   * Texts that come when neither a series name nor the title is still open.
   */
  seriesText: string[]
  /**
   * The records in file order. As long as this is empty, the sheet counts as having no chart.
   */
  raw: { rt: number; v: RecordValue }[]
  /**
   * The series that following names and `brai` records belong to, until the next series record
   * replaces it.
   */
  current?: StateSeries
}

/**
 * Sorts one record into the state. Records must come in file order, because a text or `brai`
 * record says nothing here of its series; the one begun last takes it.
 */
const addLegacyChartRecord = (state: LegacyChartState, rt: number, v: RecordValue) => {
  state.raw.push({ rt, v })
  const { current } = state
  if (rt === seriesType) {
    // The list and `current` hold the same object, so what later records add shows up in `series`
    // too.
    state.current = { raw: v, name: '', data: [] }
    state.series.push(state.current)
  } else if (rt === braiType) {
    if (current) (current.brai ??= []).push(v)
  } else if (rt === seriesTextType) {
    const text = typeof v.text === 'string' ? v.text : ''
    // An empty text must not use up the place of a name or title.
    if (!text) return
    // A text first names the current series if that has no name, then serves as the title if there
    // is none yet, and is otherwise kept aside.
    if (current && !current.name) current.name = text
    else if (state.title) state.seriesText.push(text)
    else state.title = text
  } else if (typeof v.type === 'string') state.type = v.type
}

/** What a cell counts as in a series; nothing for a text that is no number. */
const toNumber = ({ t, v }: CellRecord) => {
  // Errors are dropped before the conversion, so a numeric error value can't pass for data.
  if (v === undefined || t === 'e') return undefined
  const number = Number(v)
  return Number.isNaN(number) ? undefined : number
}

/** The model of a sheet's charts. Its numbers are those of the sheet's own cells, column by column. */
const buildLegacyChartModel = (state: LegacyChartState, sheet: Sheet): SheetChartModel | undefined => {
  if (!state.raw.length) return undefined
  const { rows } = sheet
  const model = { type: state.type ?? 'barChart', title: state.title, raw: state.raw }
  const whole = { s: { r: 0, c: 0 }, e: { r: rows.rowCount - 1, c: rows.columnCount - 1 } }
  const { s: first, e: last } = sheet.range ?? whole
  const found = rows.read(first.r, last.r + 1)
  const columns: CellRecord[][] = []
  // Cells are only appended to their columns, so the rows have to come in ascending order.
  for (const [, { cells }] of [...found].sort(([a], [b]) => a - b)) {
    cells.forEach((cell, index) => {
      if (cell) (columns[index] ??= []).push(cell)
    })
  }
  // The first column holds categories if another column follows and none of its cells is a number.
  // With `a` and `b` in the first column and 5 and 6 in the second, the letters label the numbers.
  const hasCategories = last.c > first.c && !columns[first.c]?.some(({ t }) => t === 'n')
  // One entry for each row of the range, also for rows that hold no cells.
  const categories = Array.from({ length: hasCategories ? last.r - first.r + 1 : 0 }, (_, row) =>
    cellDisplayText(found.get(first.r + row)?.cells[first.c]),
  )
  const series = []
  for (let index = first.c + (hasCategories ? 1 : 0); index <= last.c; index++) {
    // Undefined becomes an empty list and vanishes in the flattening, while a 0 is kept.
    const data = (columns[index] ?? []).flatMap(cell => toNumber(cell) ?? [])
    const position = index - first.c
    const name = state.series[position]?.name || state.series[position - 1]?.name || ''
    if (data.length) series.push({ name, data, val: { values: data }, cat: { values: categories } })
  }
  // When no column has numbers, the series of the records are still listed by name, with empty
  // data.
  if (series.length) return { ...model, series }
  return { ...model, series: state.series.map(raw => ({ name: raw.name, data: [], raw })) }
}

const chartObject = 5

/** The charts of a sheet whose records begin at an offset. All charts of a sheet share one model. */
export const readLegacyCharts = (stream: BinaryReader, offset: number, sheet: Sheet): DrawingChart[] => {
  const state: LegacyChartState = { title: '', series: [], seriesText: [], raw: [] }
  const drawing = createDrawingCollector()
  const cursor = createCursor(stream, offset)
  // The sheet's own BOF brings the depth to 1 and a chart nested in it to 2. Only the EOF that
  // leads back to 0 ends the walk, so records of the next sheet aren't read.
  for (let depth = 0; toNextRecord(cursor); ) {
    const { type, start, end } = cursor
    if (type === recordTypes.BOF) depth++
    else if (type === recordTypes.EOF) {
      if (--depth <= 0) break
    } else if (depth === 1 && drawingTypes.has(type)) drawing.add(cursor)
    // Runs at every depth, because the chart records stand in the nested part.
    const read = readers.get(type)
    if (read) addLegacyChartRecord(state, type, read(stream, start, end - start))
  }
  const model = buildLegacyChartModel(state, sheet)
  if (!model) return []
  const charts = drawing.readObjects().filter(({ type }) => type === chartObject)
  if (charts.length) return charts.map(({ id, anchor }) => ({ id: `xls-chart-object-${id}`, anchor, model }))
  // Without a chart object to give a place, one chart goes to the top left corner, in the 480 by
  // 288 pixels that `chartToSvg` takes by default.
  const anchor = { pos: { x: 0, y: 0 }, ext: { cx: 480 * emuPerPixel, cy: 288 * emuPerPixel } }
  return [{ id: 'xls-chart-0', title: model.title, anchor, model }]
}
