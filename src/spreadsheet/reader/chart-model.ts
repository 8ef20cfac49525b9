// Charts as plain records: types, titles and the numbers of their series, whatever file they came from.
import { readPoints } from '../worker/charts'
import type { DrawingAnchor } from '../worker/sheet'
import {
  childOf,
  elementsOf,
  findElement,
  findElements,
  parseXml,
  readVal,
  textOf,
  type XmlElement,
} from '../worker/xml'

interface ChartValues {
  values: readonly (string | number)[]
}

/** Numbers stand in `val`, `yVal` or `data`, whichever the chart's file has; categories in `cat` or `xVal`. */
export interface ChartSeriesRecord {
  name?: string
  chartType?: string
  val?: ChartValues
  yVal?: ChartValues
  data?: readonly number[]
  cat?: ChartValues
  xVal?: ChartValues
  raw?: unknown
}

export interface SheetChartModel {
  /** The name of a chart group, such as "barChart". */
  type?: string
  title?: string
  series: readonly ChartSeriesRecord[]
  /** What the model was read from. */
  raw?: unknown
  target?: string
  rels?: unknown
  grouping?: string
  legend?: { position?: string }
}

/** A chart on its place in a sheet. */
export interface DrawingChart {
  id: string
  anchor: DrawingAnchor
  title?: string
  model?: SheetChartModel
}

const groupNames = ['barChart', 'lineChart', 'areaChart', 'scatterChart', 'pieChart', 'doughnutChart', 'bubbleChart']
const sources = ['numCache', 'strCache', 'lvl', 'numLit', 'strLit']

/** How many points may still be read: a few letters can stand for a million. */
export const createPointBudget = () => ({ left: 10_000_000 })

type PointBudget = ReturnType<typeof createPointBudget>

const readStored = (element: XmlElement | undefined, budget: PointBudget) => {
  const source = sources.map(name => findElement(element, name)).find(found => found)
  const points = source ? readPoints(source) : []
  budget.left -= points.length
  if (budget.left < 0) throw new RangeError('The charts hold too many points.')
  return points
}

/** The plain text of a title or of a series' name. */
const readPlainText = (element: XmlElement | undefined, budget: PointBudget) => {
  const stored = readStored(element, budget).join(' ')
  const texts = findElements(element, 't').map(textOf).join('')
  return (stored || texts || textOf(findElement(element, 'v'))).trim()
}

const readSeries = (element: XmlElement, chartType: string, budget: PointBudget): ChartSeriesRecord => {
  const child = (name: string) => elementsOf(element, name)[0]
  const numbers = (name: string) => {
    const values = readStored(child(name), budget).map(text => (text.trim() ? Number(text) : Number.NaN))
    return child(name) && { [name]: { values } }
  }
  const texts = (name: string) => child(name) && { [name]: { values: readStored(child(name), budget) } }
  return {
    name: readPlainText(child('tx'), budget),
    ...numbers('val'),
    ...numbers('yVal'),
    ...texts('cat'),
    ...texts('xVal'),
    chartType,
  }
}

/** Reads a chart part. Of mixed charts the first kind of the list above names the whole. Throws for broken XML. */
export const readChartPart = (
  raw: string,
  target: string,
  rels: unknown,
  budget = createPointBudget(),
): SheetChartModel => {
  const root = parseXml(raw)
  const plot = findElement(root, 'plotArea') ?? root
  const groups = groupNames.flatMap(name => findElements(plot, name))
  const grouping = groups.map(group => readVal(findElement(group, 'grouping'))).filter(value => value)
  const legend = findElement(root, 'legend')
  const position = readVal(findElement(legend, 'legendPos'))
  return {
    target,
    raw,
    rels,
    title: readPlainText(childOf(root, 'chart', 'title'), budget),
    series: groups.flatMap(group => elementsOf(group, 'ser').map(series => readSeries(series, group.name, budget))),
    ...(groups[0] && { type: groups[0].name }),
    ...(grouping.length && { grouping: grouping[grouping.length - 1] }),
    ...(legend && { legend: position ? { position } : {} }),
  }
}
