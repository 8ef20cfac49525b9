// Draws charts as SVG: bars, lines, areas, points and slices, with axes and a legend.

import type { PageElement, PageNode } from '../model'
import type { Chart, ChartPlot, ChartSeries } from './chart'
import { cssColor } from './colors'

/**
 * In the units of the SVG, where y grows downwards: `top + height` is the lower edge, so code that
 * turns a value into a height has to subtract it from there.
 */
interface Area {
  left: number
  top: number
  width: number
  height: number
}

const fontSize = 12
/**
 * An assumed width for one character, since nothing here measures text. Shortening, the legend and
 * the margin beside the axis all reckon with it, so they change together.
 */
const letter = 6
const grey = '#7F7F7F'

const round = (value: number) => Math.round(value * 100) / 100

/**
 * Numbers are rounded and written as strings here, but strings pass unchanged. Whoever builds path
 * data has to round its numbers beforehand.
 */
const element = (tag: string, attributes: Record<string, string | number>, children?: PageNode[]): PageElement => ({
  tag,
  attributes: Object.fromEntries(
    Object.entries(attributes).map(([name, value]) => [name, typeof value === 'number' ? `${round(value)}` : value]),
  ),
  ...(children && { children }),
})

const label = (text: string, x: number, y: number, anchor: 'start' | 'middle' | 'end', size = fontSize) =>
  element('text', { x, y, 'text-anchor': anchor, 'font-size': size }, [text])

const line = (x1: number, y1: number, x2: number, y2: number, color: string, width = 1) =>
  element('line', { x1, y1, x2, y2, stroke: color, 'stroke-width': width })

/**
 * The colour of a single point wins over that of its series, and grey stands in when neither
 * exists. Callers that draw a series in one piece leave the point out.
 */
const colorOf = ({ color, pointColors }: ChartSeries, point = -1) => {
  const own = pointColors.get(point) ?? color
  return own ? cssColor(own) : grey
}

/**
 * With room for 60 units, 10 characters fit, so a text of 12 keeps 9 and gets an ellipsis. At
 * least one character stays, however little room there is.
 */
const shorten = (text: string, room: number) =>
  text.length * letter > room ? `${text.slice(0, Math.max(1, Math.floor(room / letter) - 1))}…` : text

// --- Values and their axis ---

/** What each series reaches from and to, on top of those below it where they are stacked. */
const spansOf = ({ series, isStacked, isPercent }: ChartPlot) => {
  const sums: { up: number; down: number }[] = []
  // Adds sizes without their signs, so that shares of mixed values still fill 100 together. Where
  // all values are 0 or missing, 1 avoids a division by zero.
  const totals = (at: number) => series.reduce((sum, { values }) => sum + Math.abs(values[at] ?? 0), 0) || 1
  return series.map(({ values }) =>
    values.map((value, at): [number, number] | undefined => {
      // The gap keeps its place in the list, because the index also picks the category and the
      // colour of the point.
      if (value === undefined) return undefined
      if (!isStacked) return [0, value]
      // The sums live on from one series to the next, so the order of the series is that of the
      // stack. Positive and negative values pile up apart: 3, -2 and 4 become [0, 3], [0, -2] and
      // [3, 7].
      const sum = (sums[at] ??= { up: 0, down: 0 })
      const share = isPercent ? (value / totals(at)) * 100 : value
      const side = share < 0 ? 'down' : 'up'
      sum[side] += share
      return [sum[side] - share, sum[side]]
    }),
  )
}

type Spans = ReturnType<typeof spansOf>

interface Scale {
  least: number
  most: number
  ticks: number[]
}

/** A scale of round numbers that holds all values. */
const scaleFor = (values: number[], startsAtZero: boolean): Scale => {
  const low = Math.min(...values, ...(startsAtZero ? [0] : []))
  const high = Math.max(...values, ...(startsAtZero ? [0] : []))
  // Without any values the smallest is Infinity and the largest -Infinity, which no step could
  // divide.
  if (!Number.isFinite(high - low)) return { least: 0, most: 1, ticks: [0, 1] }
  // Aims at about five steps. When all values are equal there is no distance between them, so the
  // size of the value itself serves, or 1 for zero.
  const rough = (high - low || Math.abs(high) || 1) / 5
  const power = 10 ** Math.floor(Math.log10(rough))
  // Values from 0 to 4 give a rough step of 0.8 and a power of 0.1, so 0.1, 0.2 and 0.5 are too
  // small and 1 is taken. The factor just below 1 forgives rounding errors of the logarithm.
  const step = [1, 2, 5, 10].map(factor => factor * power).find(candidate => candidate >= rough * 0.999)!
  const first = Math.floor(low / step)
  // The extra 0.05 keeps a bar from touching the end of the scale: a highest value of 4 with step
  // 1 leads to 5. At least one step always remains, because `positionOn` divides by the length of
  // the scale.
  const last = Math.max(Math.ceil(high / step + (startsAtZero ? 0.05 : 0)), first + 1)
  // Twelve digits cut off what binary fractions leave behind, so that 3 × 0.1 is labelled 0.3 and
  // not 0.30000000000000004.
  const ticks = Array.from({ length: last - first + 1 }, (_, index) => Number(((first + index) * step).toPrecision(12)))
  return { least: ticks[0], most: ticks[ticks.length - 1], ticks }
}

const positionOn = ({ least, most }: Scale, value: number) => (value - least) / (most - least)

// --- Kinds of drawing ---

const drawBars = (plot: ChartPlot, spans: Spans, count: number, scale: Scale, area: Area) => {
  const { isHorizontal, isStacked, series, gap, overlap } = plot
  const slot = (isHorizontal ? area.height : area.width) / count
  // How far the next bar of a group begins after the last, in widths of a bar. An overlap of -0.5
  // gives 1.5, and stacked bars all begin at the same place.
  const step = isStacked ? 0 : 1 - overlap
  // A slot holds the bars and one gap. With a slot of 100, two series, no overlap and a gap of
  // 1.5, a bar is 100 / 3.5 = 28.57 wide.
  const width = slot / (1 + (series.length - 1) * step + gap)
  return series.flatMap((one, index) =>
    spans[index].flatMap((span, at) => {
      if (!span) return []
      // Spans of negative values run downwards from their start. Sorted, they never give the
      // rectangle a negative width or height.
      const [from, to] = span.map(value => positionOn(scale, value)).sort((a, b) => a - b) as [number, number]
      const across = slot * at + width * (gap / 2 + step * index)
      // Horizontal bars count their categories from the bottom up, and `drawAxes` places the names
      // in the same way. Changing one alone would put names beside the wrong bars.
      const box = isHorizontal
        ? {
            x: area.left + from * area.width,
            y: area.top + area.height - across - width,
            width: (to - from) * area.width,
            height: width,
          }
        : { x: area.left + across, y: area.top + (1 - to) * area.height, width, height: (to - from) * area.height }
      return [element('rect', { ...box, fill: colorOf(one, at) })]
    }),
  )
}

const drawLines = (plot: ChartPlot, spans: Spans, count: number, scale: Scale, area: Area) => {
  const x = (at: number) => area.left + ((at + 0.5) / count) * area.width
  const y = (value: number) => area.top + (1 - positionOn(scale, value)) * area.height
  return plot.series.map((one, index) => {
    // Missing values drop out but the others keep their index, so a line runs straight from one
    // neighbour of a gap to the other.
    const points = spans[index].flatMap((span, at) => (span ? [{ at, from: span[0], to: span[1] }] : []))
    const upper = points.map(({ at, to }) => `${round(x(at))} ${round(y(to))}`).join('L')
    if (plot.kind === 'line') {
      return element('path', { d: upper && `M${upper}`, fill: 'none', stroke: colorOf(one), 'stroke-width': 2.25 })
    }
    // An area returns along its lower edge from right to left. `reverse` turns `points` itself
    // around, so the upper edge has to be written before this.
    const lower = points
      .reverse()
      .map(({ at, from }) => `${round(x(at))} ${round(y(from))}`)
      .join('L')
    return element('path', { d: upper && `M${upper}L${lower}Z`, fill: colorOf(one) })
  })
}

const drawPoints = ({ series }: ChartPlot, along: Scale, scale: Scale, area: Area) =>
  series.flatMap(one =>
    one.values.flatMap((value, at) => {
      if (value === undefined) return []
      // Points without a position stand at 1, 2, 3 and so on. The scale in `drawPlots` counts them
      // in the same way and has to stay in step.
      const cx = area.left + positionOn(along, one.positions[at] ?? at + 1) * area.width
      return [
        element('circle', {
          cx,
          cy: area.top + (1 - positionOn(scale, value)) * area.height,
          r: 3,
          fill: colorOf(one, at),
        }),
      ]
    }),
  )

/** Slices take the accents of the theme in turn, unless they have colours of their own. */
const drawSlices = ({ series, hole }: ChartPlot, sliceColor: (at: number) => string, area: Area) => {
  // Only the first series is drawn. Negative and missing values become empty slices instead of
  // being removed, so that later slices keep their colours.
  const values = (series[0]?.values ?? []).map(value => Math.max(0, value ?? 0))
  const total = values.reduce((sum, value) => sum + value, 0) || 1
  const radius = Math.min(area.width, area.height) / 2
  const center = { x: area.left + area.width / 2, y: area.top + area.height / 2 }
  // Turns are in radians, begin at the top and run clockwise.
  const point = (turn: number, distance: number) =>
    `${round(center.x + Math.sin(turn) * distance)} ${round(center.y - Math.cos(turn) * distance)}`
  let sum = 0
  return values.map((value, at) => {
    const from = (sum / total) * 2 * Math.PI
    sum += value
    // A full turn would end where it begins, and so be nothing.
    const to = Math.min((sum / total) * 2 * Math.PI, from + 2 * Math.PI - 0.0001)
    // SVG has to be told when an arc is longer than half a circle. Of the values 1 and 3, the
    // second slice covers three quarters and sets this.
    const large = to - from > Math.PI ? 1 : 0
    const inner = radius * hole
    const outside = `M${point(from, radius)}A${round(radius)} ${round(radius)} 0 ${large} 1 ${point(to, radius)}`
    // The way back runs against the outer arc. Without a hole the inner radius is 0, and both
    // inner points fall on the centre.
    const inside = `L${point(to, inner)}A${round(inner)} ${round(inner)} 0 ${large} 0 ${point(from, inner)}Z`
    return element('path', { d: outside + inside, fill: sliceColor(at), stroke: 'white' })
  })
}

// --- The whole chart ---

interface Key {
  name: string
  color: string
}

const drawLegend = (keys: Key[], isBeside: boolean, area: Area) => {
  // The 24 are the 12 from the start of the coloured box to its text and 12 of space before the
  // next entry.
  const widths = keys.map(({ name }) => name.length * letter + 24)
  let x = area.left + Math.max(0, (area.width - widths.reduce((sum, width) => sum + width, 0)) / 2)
  return keys.flatMap(({ name, color }, index) => {
    const left = isBeside ? area.left : x
    // Entries beside the chart are centred as a block, 18 apart: three of them begin 27 and 9
    // above the middle and 9 below it.
    const top = isBeside ? area.top + area.height / 2 + (index - keys.length / 2) * 18 : area.top
    x += widths[index]
    return [
      element('rect', { x: left, y: top + 3, width: 8, height: 8, fill: color }),
      label(name, left + 12, top + 11, 'start'),
    ]
  })
}

const drawAxes = (isHorizontal: boolean, scale: Scale, names: string[], area: Area) => {
  const bottom = area.top + area.height
  const values = scale.ticks.flatMap(tick => {
    const at = positionOn(scale, tick)
    const x = area.left + at * area.width
    const y = bottom - at * area.height
    return isHorizontal
      ? [line(x, area.top, x, bottom, '#D9D9D9'), label(`${tick}`, x, bottom + 16, 'middle')]
      : [line(area.left, y, area.left + area.width, y, '#D9D9D9'), label(`${tick}`, area.left - 6, y + 4, 'end')]
  })
  const slot = (isHorizontal ? area.height : area.width) / Math.max(1, names.length)
  // Names that stand too close are left out evenly.
  const every = isHorizontal ? Math.ceil(14 / slot) : Math.ceil(28 / slot)
  const labels = names.flatMap((name, at) => {
    if (at % every) return []
    const across = slot * (at + 0.5)
    return isHorizontal
      ? [label(name, area.left - 6, bottom - across + 4, 'end')]
      : [label(shorten(name, slot * every), area.left + across, bottom + 16, 'middle')]
  })
  return [...values, ...labels]
}

const drawPlots = ({ plots, categories }: Chart, sliceColor: (at: number) => string, area: Area): PageElement[] => {
  const [first] = plots
  if (!first) return []
  if (first.kind === 'pie') return drawSlices(first, sliceColor, area)
  const spans = plots.map(spansOf)
  const reached = spans.flat(2).flatMap(span => span ?? [])
  const scale = scaleFor(
    first.kind === 'scatter' ? reached.filter(value => value !== 0) : reached,
    first.kind !== 'scatter',
  )
  // Values may outnumber the names of the categories. The longest list decides, and missing names
  // become numbers, so that all plots share the same slots.
  const count = Math.max(
    1,
    categories.length,
    ...plots.flatMap(({ series }) => series.map(({ values }) => values.length)),
  )
  const names = Array.from({ length: count }, (_, at) => categories[at] ?? `${at + 1}`)
  const isHorizontal = first.kind === 'bar' && first.isHorizontal
  // The margin has to fit the labels that are really drawn, so names are shortened here exactly as
  // they are for `drawAxes` below.
  const side = (isHorizontal ? names.map(name => shorten(name, area.width / 3)) : scale.ticks.map(String)).map(
    text => text.length,
  )
  const margin = Math.max(...side) * letter + 12
  const inner = {
    left: area.left + margin,
    top: area.top + 6,
    width: area.width - margin - 12,
    height: area.height - 30,
  }
  if (first.kind === 'scatter') {
    const along = scaleFor(
      first.series.flatMap(({ positions, values }) => values.map((_, at) => positions[at] ?? at + 1)),
      false,
    )
    return [
      ...drawAxes(false, scale, [], inner),
      ...drawAxes(true, along, [], inner),
      ...drawPoints(first, along, scale, inner),
    ]
  }
  return [
    ...drawAxes(isHorizontal, scale, isHorizontal ? names.map(name => shorten(name, area.width / 3)) : names, inner),
    ...plots.flatMap((plot, index) =>
      (plot.kind === 'bar' ? drawBars : drawLines)(plot, spans[index], count, scale, inner),
    ),
  ]
}

/** Draws a chart of that size; `accent` gives the colours that slices take in turn. */
export const drawChart = (chart: Chart, width: number, height: number, accent: (at: number) => string): PageElement => {
  const { plots, categories, title, legend, background, border } = chart
  const [first] = plots
  const sliceColor = (at: number) => (first?.series[0]?.pointColors.has(at) ? colorOf(first.series[0], at) : accent(at))
  const keys: Key[] =
    first?.kind === 'pie'
      ? categories.map((name, at) => ({ name, color: sliceColor(at) }))
      : plots.flatMap(({ series }) => series.map(one => ({ name: one.name, color: colorOf(one) })))
  const isBeside = legend === 'r' || legend === 'l' || legend === 'tr'
  const top = title ? 40 : 10
  // The column is as wide as its longest name needs, but never takes more than a third of the
  // chart.
  const beside =
    legend && isBeside ? Math.min(width / 3, Math.max(0, ...keys.map(({ name }) => name.length)) * letter + 24) : 0
  const below = legend && !isBeside ? 26 : 0
  const area = { left: 10, top, width: width - 20 - beside, height: height - top - below - 8 }
  const legendArea = isBeside
    ? { left: width - beside - 4, top, width: beside, height: area.height }
    : { left: 10, top: height - below, width: area.width, height: below }
  return element(
    'svg',
    {
      width,
      height,
      viewBox: `0 0 ${round(width)} ${round(height)}`,
      fill: background ? '#595959' : 'currentColor',
      role: 'img',
    },
    [
      element('rect', {
        x: 0.5,
        y: 0.5,
        width: width - 1,
        height: height - 1,
        fill: background ? cssColor(background) : 'none',
        stroke: border ? cssColor(border) : 'none',
      }),
      ...(title ? [label(title, width / 2, 26, 'middle', 18)] : []),
      ...drawPlots(chart, sliceColor, area),
      ...(legend ? drawLegend(keys, isBeside, legendArea) : []),
    ],
  )
}
