// A simple picture of a chart, for sheets that are written as a page.
import { escapeXmlDropping } from '../../codecs/text/escape'
import type { ChartSeriesRecord, SheetChartModel } from './chart-model'

/**
 * Indexes beyond the list wrap around: the seventh series, index 6, has the colour of the first.
 */
const colors = ['#4F81BD', '#C0504D', '#9BBB59', '#8064A2', '#4BACC6', '#F79646']
const colorAt = (index: number) => colors[index % colors.length]

/**
 * Escapes attribute values but writes `content` as it stands, because that may be nested markup.
 * Plain text must be escaped by the caller, as `label` does. Only undefined content closes the tag
 * at once.
 */
const tag = (name: string, attributes: Record<string, string | number>, content?: string) => {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapeXmlDropping(value)}"`)
  return `<${name}${written.join('')}${content === undefined ? '/>' : `>${content}</${name}>`}`
}

const label = (text: unknown, x: number, y: number, size: number, more: Record<string, string> = {}) =>
  tag('text', { x, y, 'font-family': 'Arial', 'font-size': size, ...more }, escapeXmlDropping(text))

/**
 * The first field that is present wins, even when its list is empty. Text that is no number
 * becomes NaN, which slices count as zero and lines and bars leave out.
 */
const valuesOf = ({ val, yVal, data }: ChartSeriesRecord) =>
  (val?.values ?? yVal?.values ?? data ?? []).map(value => Number(value))

interface Plot {
  left: number
  top: number
  width: number
  height: number
}

/**
 * Draws one slice for each positive value, clockwise from the top. Negative values and NaN count
 * as zero but still use up a colour index. Values 1 and 3 cover the turns 0 to 0.25 and 0.25 to 1.
 */
const drawSlices = (values: readonly number[], { left, top, width, height }: Plot, hasHole: boolean) => {
  const [x, y, radius] = [left + width / 2, top + height / 2, Math.max(10, Math.min(width, height) / 2 - 8)]
  const shares = values.map(value => Math.max(0, value || 0))
  // When no share is positive, 1 stands in for the total, so the division below can't give NaN.
  const total = shares.reduce((sum, share) => sum + share, 0) || 1
  const pointAt = (turn: number) =>
    `${x + radius * Math.sin(turn * 2 * Math.PI)} ${y - radius * Math.cos(turn * 2 * Math.PI)}`
  let turn = 0
  const slices = shares.map((share, index) => {
    const from = turn
    turn += share / total
    if (!share) return ''
    const fill = colorAt(index)
    // An arc can't end where it began.
    if (share === total) return tag('circle', { cx: x, cy: y, r: radius, fill })
    // The flag after the radii and rotation picks the longer arc. A slice of 0.75 turns needs it,
    // or it would be drawn as the remaining quarter.
    const arc = `A${radius} ${radius} 0 ${turn - from > 0.5 ? 1 : 0} 1 ${pointAt(turn)}`
    return tag('path', { d: `M${x} ${y}L${pointAt(from)}${arc}Z`, fill })
  })
  // The hole is a white disc over the slices, so it has to be written after them.
  const hole = hasHole ? tag('circle', { cx: x, cy: y, r: radius * 0.45, fill: '#fff' }) : ''
  return slices.join('') + hole
}

const drawSeries = (type: string, series: readonly ChartSeriesRecord[], plot: Plot) => {
  const all = series.map(valuesOf)
  // The leading 0 keeps the maximum from being -Infinity when there are no series.
  const count = Math.max(0, ...all.map(({ length }) => length))
  if (!count) return ''
  const finite = all.flat().filter(Number.isFinite)
  // Both searches start at 0, so zero is always on the scale: values from 5 to 9 are drawn on 0 to
  // 9. Reducing also copes with lists too long to spread into arguments.
  const lowest = finite.reduce((least, value) => Math.min(least, value), 0)
  const highest = finite.reduce((most, value) => Math.max(most, value), 0)
  const range = highest - lowest || 1
  const bottom = plot.top + plot.height
  const step = plot.width / count
  // Pixels count downwards, so larger values get smaller results. With a lowest value of -2, a
  // range of 6 and a height of 120, zero lies 40 pixels above the bottom.
  const yOf = (value: number) => bottom - ((value - lowest) / range) * plot.height
  const centreOf = (index: number) => plot.left + step * (index + 0.5)

  // Points that aren't finite are left out, and the line runs straight from one neighbour to the
  // other.
  const drawLine = (values: number[], color: string) => {
    const points = values.flatMap((value, index) =>
      Number.isFinite(value) ? [[centreOf(index), yOf(value)] as const] : [],
    )
    if (!points.length) return ''
    const path = points.map(point => point.join()).join(' ')
    const [first, last] = [points[0][0], points[points.length - 1][0]]
    const area = { points: `${first},${bottom} ${path} ${last},${bottom}`, fill: color, opacity: 0.35 }
    const dots = points.map(([cx, cy]) => tag('circle', { cx, cy, r: 2.5, fill: color }))
    return [
      type === 'area' ? tag('polygon', area) : '',
      tag('polyline', { points: path, fill: 'none', stroke: color, 'stroke-width': 2 }),
      ...dots,
    ].join('')
  }
  // The bars of one category share 72% of its step: two series on a step of 50 pixels get bars of
  // 18.
  const barWidth = Math.max(1, (step / all.length) * 0.72)
  const drawBars = (values: number[], color: string, position: number) =>
    values
      .map((value, index) => {
        if (!Number.isFinite(value)) return ''
        const [zero, end] = [yOf(0), yOf(value)]
        // Shifts by half the number of series, so the group is centred: with two series the bars
        // meet at the middle of the step.
        const x = centreOf(index) + (position - all.length / 2) * barWidth
        // A value of zero still shows as a line one pixel high. Negative bars start at the zero
        // line and hang down.
        const height = Math.max(1, Math.abs(zero - end))
        return tag('rect', { x, y: Math.min(zero, end), width: barWidth, height, fill: color })
      })
      .join('')
  // Whatever isn't named here is drawn as bars, a missing type included.
  const draw = ['line', 'scatter', 'area'].includes(type) ? drawLine : drawBars

  const shapes = all.map((values, index) => draw(values, colorAt(index), index))
  const names = series.map(({ name }, index) =>
    name ? label(name, plot.left + 8, plot.top + 14 + 14 * index, 11, { fill: colorAt(index) }) : '',
  )
  // Keeps at most eight labels: of 20 categories each third is written, which makes seven.
  const every = Math.ceil(count / 8)
  const categories = (series[0]?.cat ?? series[0]?.xVal)?.values.slice(0, count) ?? []
  const labels = categories.map((text, index) =>
    index % every ? '' : label(text, centreOf(index), bottom + 14, 10, { 'text-anchor': 'middle' }),
  )
  return [...shapes, ...names, ...labels].join('')
}

/** Draws a chart into a box of whole pixels. */
export const chartToSvg = (model: SheetChartModel, title: string | undefined, boxWidth = 480, boxHeight = 288) => {
  const type = (model.type ?? '').replace(/Chart$/, '')
  // The smallest box leaves a plot 104 pixels wide and, below a title, 58 high, so no size turns
  // negative.
  const [width, height] = [Math.max(160, Math.round(boxWidth)), Math.max(120, Math.round(boxHeight))]
  const top = title ? 34 : 16
  const plot: Plot = { left: 42, top, width: width - 56, height: height - top - 28 }
  const [right, bottom] = [plot.left + plot.width, plot.top + plot.height]
  const isRound = type === 'pie' || type === 'doughnut'
  // Round charts show the first series alone; without one they have no slices.
  const first = model.series[0]
  const content = [
    tag('rect', { width, height, fill: '#fff', stroke: '#d0d7de' }),
    title ? label(title, width / 2, 20, 14, { 'text-anchor': 'middle' }) : '',
    tag('path', { d: `M${plot.left} ${plot.top}V${bottom}H${right}`, fill: 'none', stroke: '#444' }),
    isRound
      ? drawSlices(first ? valuesOf(first) : [], plot, type === 'doughnut')
      : drawSeries(type, model.series, plot),
  ]
  const box = {
    class: 'tabex-chart-svg',
    xmlns: 'http://www.w3.org/2000/svg',
    width,
    height,
    viewBox: `0 0 ${width} ${height}`,
  }
  return tag('svg', box, content.join(''))
}
