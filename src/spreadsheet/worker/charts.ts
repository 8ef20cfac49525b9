// DrawingML charts in the few numbers and texts that the view draws.
import { resolveColor, type SchemeColors } from '../../codecs/drawing/color'
import { emuPerPixel } from '../../codecs/drawing/values'
import type { ChartModel, ChartSeries, ChartType } from '../protocol'
import { type CellRange, maxRows, parseCellRange } from './cell-address'
import { formatCellValue } from './cell-text'
import { namedThemeColors, ownAccents } from './colors'
import { downsampleWithGaps } from './downsample'
import { oncePerPart, type WorkbookPackage } from './workbook-package'
import {
  childOf,
  elementsOf,
  findElement,
  findElements,
  numberAttribute,
  readVal,
  textOf,
  type XmlElement,
} from './xml'

/**
 * The keys also decide which charts can be read at all: `readChartModel` passes over groups that
 * aren't listed here. Three-dimensional kinds become their flat counterparts.
 */
const groupTypes: Record<string, ChartType> = {
  areaChart: 'area',
  area3DChart: 'area',
  barChart: 'bar',
  bar3DChart: 'bar',
  doughnutChart: 'doughnut',
  lineChart: 'line',
  line3DChart: 'line',
  pieChart: 'pie',
  pie3DChart: 'pie',
  radarChart: 'radar',
  scatterChart: 'scatter',
}

/**
 * Positions that are missing here, or that the file doesn't state, become "bottom" in
 * `readChartModel`.
 */
const legendPositions: Record<string, ChartModel['legendPosition']> = { l: 'left', r: 'right', t: 'top', tr: 'top' }

/**
 * Bounds both the cells of a referenced range and the point numbers of a stored list, so that a
 * huge number in a file can't make `readPoints` allocate a huge array.
 */
const maxPoints = maxRows
const maxLinePoints = 4096
/**
 * Only these kinds are thinned. Bars and slices are marks of their own, and dropping points would
 * drop marks.
 */
const lineTypes: ChartType[] = ['line', 'area', 'scatter', 'radar']

/**
 * Both corners are included and count from 0. `parseChartRange` puts them in order, so `s` is
 * never below or to the right of `e`.
 */
interface ChartRange extends CellRange {
  sheetName: string
}

/** Reads the cells of a range, row by row: as they show, or their plain values. */
export type ReadReference = (range: ChartRange, asShown: boolean) => Promise<string[]>

/** What charts take from their workbook. */
interface ChartSource {
  readReference: ReadReference
  theme: readonly string[]
  date1904: boolean
}

/** The sheet and cells that a reference means; nothing for other workbooks, names and ranges that are too large. */
export const parseChartRange = (formula: string): ChartRange | undefined => {
  const reference = formula.trim().replace(/^=/, '')
  // Takes the last exclamation mark, since a quoted sheet name may contain one itself. Without
  // any, the sheet name is empty and the reference is refused below.
  const split = reference.lastIndexOf('!')
  const sheet = reference.slice(0, Math.max(0, split)).trim()
  // Inside quotes a doubled apostrophe stands for one: 'It''s'!B2:B5 means the sheet It's.
  const sheetName = /^'.*'$/.test(sheet) ? sheet.slice(1, -1).replace(/''/g, "'") : sheet
  const range = parseCellRange(reference.slice(split + 1).trim())
  // A square bracket in the sheet part marks a reference to another workbook, such as [1]Sheet1.
  if (!sheetName || sheet.includes('[') || !range) return undefined
  const { s, e } = range
  const first = { r: Math.min(s.r, e.r), c: Math.min(s.c, e.c) }
  const last = { r: Math.max(s.r, e.r), c: Math.max(s.c, e.c) }
  // Both ends count, hence the added ones: B2:C5 has 4 rows and 2 columns, so 8 cells.
  const size = (last.r - first.r + 1) * (last.c - first.c + 1)
  return size <= maxPoints ? { sheetName, s: first, e: last } : undefined
}

/**
 * Answers -1 for a missing text and for anything but a whole number without a minus sign, so
 * callers need only one comparison to refuse it.
 */
const readIndex = (text: string | undefined) => (/^\s*\+?\d+\s*$/.test(text ?? '') ? Number(text) : -1)

/** The texts of a list of points, by their numbers. */
export const readPoints = (source: XmlElement) => {
  const points = elementsOf(source, 'pt')
    .map(point => [readIndex(point.attributes.idx), textOf(childOf(point, 'v'))] as const)
    .filter(([index]) => index >= 0 && index < maxPoints)
  const declared = readIndex(readVal(childOf(source, 'ptCount')))
  // Files may leave out blank points, so the declared count matters as much as the highest number.
  // A count of 5 with points 0 and 3 gives five texts, three of them empty; a count of 2 with the
  // same points gives four.
  const length = points.reduce((longest, [index]) => Math.max(longest, index + 1), Math.min(declared, maxPoints))
  const texts = new Array<string>(Math.max(0, length)).fill('')
  // Of points with the same number the last one wins.
  for (const [index, text] of points) texts[index] = text
  return texts
}

/** The points of a stored list of numbers as the cells showed them, such as dates. */
const readFormattedPoints = (source: XmlElement, date1904: boolean) => {
  const common = textOf(childOf(source, 'formatCode')) || 'General'
  const own = new Map(elementsOf(source, 'pt').map(({ attributes }) => [Number(attributes.idx), attributes.formatCode]))
  // A point's own format code goes before that of the list.
  return readPoints(source).map((text, index) => {
    const value = Number(text)
    // Blank texts have to be caught first, because `Number` turns them into 0 and they would show
    // as a zero.
    return text.trim() && Number.isFinite(value) ? formatCellValue(value, own.get(index) ?? common, date1904) : text
  })
}

/** The texts of a data element: its own, those that were stored with its reference, else those of the cells. */
const readChartValues = async (element: XmlElement | undefined, source: ChartSource, asShown = true) => {
  const literal = childOf(element, 'strLit') ?? childOf(element, 'numLit')
  if (literal) return readPoints(literal)
  const reference = ['strRef', 'numRef', 'multiLvlStrRef'].map(name => childOf(element, name)).find(found => found)
  const cache = elementsOf(reference).find(({ name }) => name.endsWith('Cache'))
  // Series values are read with `asShown` off and so skip the formatting: a text such as "1,200"
  // or a date would fail `numberPattern` later.
  const areNumbers = asShown && cache?.name === 'numCache'
  // Labels of several levels keep their points inside `lvl` elements instead of directly in the
  // cache.
  const texts = areNumbers
    ? readFormattedPoints(cache, source.date1904)
    : cache
      ? readPoints(childOf(cache, 'lvl') ?? cache)
      : []
  // A stored list that declares points but holds none still has a length, so it counts as blanks
  // and the cells aren't read. Only a missing or empty list leads to them.
  if (texts.length) return texts
  const range = parseChartRange(textOf(findElement(element, 'f')))
  return range ? source.readReference(range, asShown) : []
}

const readChartText = async (element: XmlElement | undefined, source: ChartSource) => {
  if (!element) return ''
  // A title wraps its text in `tx`, while a series hands over its `tx` itself; the fallback to the
  // element covers the second case.
  const referenced = await readChartValues(childOf(element, 'tx') ?? element, source)
  if (referenced.length) return referenced.join(' ').trim()
  // Text typed into the chart comes in runs, which are joined with spaces. A bare `v` is the last
  // resort.
  const texts = findElements(element, 't').map(text => textOf(text).trim())
  return texts.filter(Boolean).join(' ') || textOf(findElement(element, 'v')).trim()
}

/** The colour of the shape itself, of a gradient its first; else that of its line. */
const readColor = (properties: XmlElement | undefined, colors: SchemeColors) => {
  const line = findElement(childOf(properties, 'ln'), 'solidFill')
  const fill = childOf(properties, 'solidFill') ?? findElement(childOf(properties, 'gradFill'), 'gs') ?? line
  return resolveColor(fill, colors)
}

const readLook = (series: XmlElement, colors: SchemeColors): Partial<ChartSeries> => {
  const properties = childOf(series, 'spPr')
  const line = childOf(properties, 'ln')
  const width = numberAttribute(line, 'w') ?? 0
  const dash = readVal(childOf(line, 'prstDash'))
  const color = readColor(properties, colors)
  const marker = childOf(series, 'marker')
  const size = numberAttribute(childOf(marker, 'size'), 'val') ?? 0
  const symbol = readVal(childOf(marker, 'symbol')) ?? 'auto'
  // Holds only what the file states, so that a missing member can be told from a set one.
  // `lineVisible` is false just for a line with `noFill`, and absent if there is no line element.
  return {
    ...(color && { color }),
    ...(width > 0 && { lineWidth: width / emuPerPixel }),
    ...(dash && { lineDash: dash }),
    ...(line && { lineVisible: !childOf(line, 'noFill') }),
    ...(marker && { marker: { symbol, ...(size > 0 && { size }) } }),
  }
}

/**
 * Stricter than `Number`, which would also accept texts like "0x10" or "Infinity".
 */
const numberPattern = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i

/** Cuts a line to the points that can be seen. */
const thinSeries = (series: ChartSeries): ChartSeries => {
  const { values, categories, spanBlankIndexes } = series
  if (values.length <= maxLinePoints) return series
  // These are indexes into the full series, and categories and values are both picked by them, so
  // the two stay aligned.
  const kept = downsampleWithGaps(values, maxLinePoints, spanBlankIndexes)
  const spanned = new Set(spanBlankIndexes)
  // Blank positions are renumbered for the shorter list: if points 0, 5 and 9 are kept and 5 is a
  // spanned blank, its new index is 1. `sourcePointIndexes` still leads back to the original
  // points.
  return {
    ...series,
    categories: kept.map(index => categories[index] ?? String(index + 1)),
    values: kept.map(index => values[index]),
    ...(spanBlankIndexes && { spanBlankIndexes: [...kept.keys()].filter(at => spanned.has(kept[at])) }),
    sourcePointCount: values.length,
    sourcePointIndexes: kept,
  }
}

const readChartSeries = async (
  series: XmlElement,
  position: number,
  blanks: string,
  source: ChartSource,
): Promise<ChartSeries> => {
  // Scatter charts name their data `xVal` and `yVal` where the others use `cat` and `val`.
  const child = (...names: string[]) => names.map(name => childOf(series, name)).find(found => found)
  const name = await readChartText(child('tx'), source)
  const categories = await readChartValues(child('cat', 'xVal'), source)
  const texts = await readChartValues(child('val', 'yVal'), source, false)
  const spanBlankIndexes: number[] = []
  // The longer list sets the length, so a category without a value becomes a blank point instead
  // of being lost.
  const points = Array.from({ length: Math.max(categories.length, texts.length) }, (_, index) => index)
  // A blank becomes 0 for "zero" and otherwise NaN, which leaves a gap; for "span" its index is
  // noted as well. Text that is no number also becomes NaN but is never noted as spanned.
  const values = points.map(index => {
    const text = (texts[index] ?? '').trim()
    if (text) return numberPattern.test(text) ? Number(text) : Number.NaN
    if (blanks === 'span') spanBlankIndexes.push(index)
    return blanks === 'zero' ? 0 : Number.NaN
  })
  // Finiteness is tested again because a text like 1e999 fits the pattern and still becomes
  // Infinity.
  return {
    name: name || `Series ${position + 1}`,
    categories: points.map(index => (categories.length ? (categories[index] ?? '') : String(index + 1))),
    values: values.map(value => (Number.isFinite(value) ? value : Number.NaN)),
    ...(spanBlankIndexes.length && { spanBlankIndexes }),
    ...readLook(series, namedThemeColors(source.theme)),
  }
}

/** Text sizes are hundredths of a point. */
const readFontSize = (...owners: (XmlElement | undefined)[]) => {
  // The first owner with a usable size wins, so callers pass the axis before the whole chart
  // space.
  for (const owner of owners) {
    const size = findElement(childOf(owner, 'txPr'), 'defRPr')?.attributes.sz ?? ''
    // Converts to pixels at 96 to the inch: 1200 is 12 points, and 1200 / 75 is 16 pixels. Sizes
    // outside 1 to 4000 points are passed over.
    if (/^\d+$/.test(size) && Number(size) >= 100 && Number(size) <= 400_000) return Number(size) / 75
  }
  return undefined
}

const readChartModel = async (space: XmlElement | undefined, source: ChartSource): Promise<ChartModel | undefined> => {
  const chart = findElement(space, 'chart')
  const plot = findElement(chart, 'plotArea')
  const group = elementsOf(plot).find(({ name }) => groupTypes[name])
  if (!group) return undefined
  const type = groupTypes[group.name]
  const [legend, categoryAxis, valueAxis] = [childOf(chart, 'legend'), childOf(plot, 'catAx'), childOf(plot, 'valAx')]
  const blanks = readVal(childOf(chart, 'dispBlanksAs')) ?? 'gap'
  const series: ChartSeries[] = []
  // Series are read one after another, which keeps their order; the index also serves for the
  // names of unnamed ones.
  for (const [index, element] of elementsOf(group, 'ser').entries()) {
    const read = await readChartSeries(element, index, blanks, source)
    series.push(lineTypes.includes(type) ? thinSeries(read) : read)
  }
  // Empty texts and undefined members are dropped from the model below. Without a legend element
  // there is thus no `legendPosition`, which differs from a legend without a known position.
  const optional: Partial<ChartModel> = {
    title: await readChartText(childOf(chart, 'title'), source),
    categoryAxisTitle: await readChartText(childOf(categoryAxis, 'title'), source),
    valueAxisTitle: await readChartText(childOf(valueAxis, 'title'), source),
    categoryAxisFontSize: readFontSize(categoryAxis, space),
    valueAxisFontSize: readFontSize(valueAxis, space),
    grouping: readVal(childOf(group, 'grouping')),
    scatterStyle: readVal(childOf(group, 'scatterStyle')),
    legendPosition: legend && (legendPositions[readVal(childOf(legend, 'legendPos')) ?? ''] ?? 'bottom'),
    palette: ownAccents(source.theme),
  }
  return {
    type,
    barDirection: readVal(childOf(group, 'barDir')) === 'bar' ? 'bar' : 'column',
    ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value)),
    series,
  }
}

/** Reads a chart part; nothing when it holds no chart that the view can draw. Of mixed charts the first kind counts. */
export type ReadChart = (path: string) => Promise<ChartModel | undefined>

export const createChartReader = (archive: WorkbookPackage, source: ChartSource): ReadChart =>
  oncePerPart(path => readChartModel(archive.xml(path), source))
