// What a chart part says: its kinds of drawing, and the numbers that it keeps a copy of.

import { lookup } from '../lookup'
import { type DrawingColor, readDrawingColor, type ThemeColors } from './colors'
import { childOf, elementsOf, findElement, textOf, type XmlElement } from './xml'

export interface ChartSeries {
  name: string
  color: DrawingColor | undefined
  /** Own colours of single points, by their position. */
  pointColors: Map<number, DrawingColor>
  values: (number | undefined)[]
  /** Positions along the horizontal axis, for points that have any. */
  positions: (number | undefined)[]
}

export interface ChartPlot {
  kind: 'area' | 'bar' | 'line' | 'pie' | 'scatter'
  isHorizontal: boolean
  isStacked: boolean
  /** Stacks show shares of their sum. */
  isPercent: boolean
  /** Of a ring, from 0 to 1. */
  hole: number
  /** Between groups of bars, in widths of a bar. */
  gap: number
  /** How far the bars of a group lie over each other, in widths of a bar; less than 0 when they stand apart. */
  overlap: number
  series: ChartSeries[]
}

export interface Chart {
  title: string
  categories: string[]
  plots: ChartPlot[]
  legend: string | undefined
  background: DrawingColor | undefined
  border: DrawingColor | undefined
}

const kinds = lookup<ChartPlot['kind']>({
  'c:areaChart': 'area',
  'c:area3DChart': 'area',
  'c:barChart': 'bar',
  'c:bar3DChart': 'bar',
  'c:bubbleChart': 'scatter',
  'c:doughnutChart': 'pie',
  'c:lineChart': 'line',
  'c:line3DChart': 'line',
  'c:ofPieChart': 'pie',
  'c:pieChart': 'pie',
  'c:pie3DChart': 'pie',
  'c:radarChart': 'line',
  'c:scatterChart': 'scatter',
  'c:stockChart': 'line',
})

const mostPoints = 2000

/** The copied values of a reference, by their position. */
const readPoints = (holder: XmlElement | undefined) => {
  const points: string[] = []
  const cache = ['c:strCache', 'c:numCache', 'c:strLit', 'c:numLit', 'c:lvl'].map(name => findElement(holder, name))
  for (const point of elementsOf(cache.find(Boolean), 'c:pt')) {
    const index = Number(point.attributes.idx)
    if (index >= 0 && index < mostPoints) points[index] = textOf(childOf(point, 'c:v') ?? point)
  }
  return points
}

const readNumbers = (holder: XmlElement | undefined) =>
  Array.from(readPoints(holder), text =>
    text === undefined || !Number.isFinite(Number(text)) ? undefined : Number(text),
  )

const valueIn = (holder: XmlElement, name: string) => childOf(holder, name)?.attributes.val

const readSeries = (series: XmlElement, position: number, theme: ThemeColors): ChartSeries => {
  const looks = childOf(series, 'c:spPr')
  const colorOf = (properties: XmlElement | undefined) =>
    readDrawingColor(childOf(properties, 'a:solidFill'), theme) ??
    readDrawingColor(childOf(properties, 'a:ln', 'a:solidFill'), theme)
  const points = elementsOf(series, 'c:dPt').flatMap((point): [number, DrawingColor][] => {
    const color = colorOf(childOf(point, 'c:spPr'))
    return color ? [[Number(valueIn(point, 'c:idx')), color]] : []
  })
  const accent = theme(`accent${(position % 6) + 1}`)
  return {
    name: readPoints(childOf(series, 'c:tx'))[0] ?? '',
    color: colorOf(looks) ?? (accent ? { color: accent, opacity: 1 } : undefined),
    pointColors: new Map(points),
    values: readNumbers(childOf(series, 'c:val') ?? childOf(series, 'c:yVal')),
    positions: readNumbers(childOf(series, 'c:xVal')),
  }
}

/** A percentage as a share, within limits. */
const shareIn = (plot: XmlElement, name: string, fallback: number, least: number, most: number) => {
  const percent = Number.parseFloat(valueIn(plot, name) ?? '')
  return Math.max(least, Math.min(most, Number.isNaN(percent) ? fallback : percent)) / 100
}

const readPlot = (plot: XmlElement, theme: ThemeColors): ChartPlot => {
  const grouping = valueIn(plot, 'c:grouping') ?? ''
  return {
    kind: kinds[plot.name],
    isHorizontal: valueIn(plot, 'c:barDir') === 'bar',
    isStacked: /stacked/i.test(grouping),
    isPercent: grouping === 'percentStacked',
    hole: shareIn(plot, 'c:holeSize', plot.name === 'c:doughnutChart' ? 50 : 0, 0, 90),
    gap: shareIn(plot, 'c:gapWidth', 150, 0, 500),
    overlap: shareIn(plot, 'c:overlap', 0, -100, 100),
    series: elementsOf(plot, 'c:ser').map((series, index) =>
      readSeries(series, Number(valueIn(series, 'c:idx') ?? index), theme),
    ),
  }
}

/** What stands above a chart of several series whose title nobody has written, in the language of its author. */
const unwrittenTitles = lookup<string>({ de: 'Diagrammtitel', ja: 'グラフ タイトル', zh: '图表标题' })

const readTitle = (title: XmlElement | undefined, series: ChartSeries[], language = '') => {
  if (!title) return ''
  const written = elementsOf(findElement(title, 'c:rich'), 'a:p').map(textOf).join(' ')
  const referred = readPoints(childOf(title, 'c:tx'))[0]
  if (written || referred) return written || referred!
  return series.length === 1 ? series[0].name : (unwrittenTitles[language.slice(0, 2)] ?? 'Chart Title')
}

export const readChart = (root: XmlElement, theme: ThemeColors): Chart => {
  const chart = childOf(root, 'c:chart')
  const area = childOf(chart, 'c:plotArea')
  const plots = elementsOf(area).filter(({ name }) => kinds[name])
  const looks = childOf(root, 'c:spPr')
  const read = plots.map(plot => readPlot(plot, theme))
  const legend = childOf(chart, 'c:legend')
  return {
    title: readTitle(
      childOf(chart, 'c:title'),
      read.flatMap(({ series }) => series),
      valueIn(root, 'c:lang'),
    ),
    categories: readPoints(findElement(plots[0], 'c:cat')),
    plots: read,
    legend: legend && (valueIn(legend, 'c:legendPos') ?? 'r'),
    background: readDrawingColor(childOf(looks, 'a:solidFill'), theme),
    border: readDrawingColor(childOf(looks, 'a:ln', 'a:solidFill'), theme),
  }
}
