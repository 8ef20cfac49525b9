// Draws a chart as SVG for the size of its frame, which scales it when the sheet is zoomed.
import type { ChartSeries, PlacedChart } from '../protocol'
import { downsampleWithGaps } from '../worker/downsample'
import { buildSectorPath } from './chart-sector'
import { countFitting, measureText } from './text-measure'

/** Charts in smaller frames are drawn for this size and scaled down. */
const [leastWidth, leastHeight] = [320, 180]
/**
 * All three are in units of the canvas, not of the frame, so they shrink with the drawing when a
 * small frame is scaled.
 */
const [rightLegendWidth, legendColumn, legendRow] = [120, 136, 20]
const usualPalette = ['#4472c4', '#ed7d31', '#70ad47', '#ffc000', '#5b9bd5', '#a5a5a5']
/**
 * The limit is applied in legendNames, which both plotArea and drawLegend call, so the rows that
 * are reserved match the rows that are drawn.
 */
const maxLegendEntries = 8
/** How many texts decide about the room for all. */
const maxMeasured = 100
/**
 * Texts are measured and drawn with this same list; if the two differed, the reserved widths would
 * no longer fit the labels.
 */
const fontFamily = "Aptos, 'Segoe UI', 'PingFang SC', 'Microsoft YaHei', sans-serif"

/**
 * A dash name that isn't listed gives undefined, and create then leaves the attribute out, which
 * makes the line solid.
 */
const dashPatterns: Record<string, string> = {
  dash: '8 4',
  sysDash: '8 4',
  dashDot: '8 4 2 4',
  sysDashDot: '8 4 2 4',
  dot: '2 3',
  sysDot: '2 3',
  lgDash: '12 5',
  lgDashDot: '12 5 2 5',
  lgDashDotDot: '12 5 2 5 2 5',
}

type Attributes = Record<string, string | number | undefined>

interface Canvas {
  width: number
  height: number
  /** What a pixel of the frame measures here. */
  scale: number
}

/**
 * What the drawing functions share. Coordinates are those of the SVG, with y growing downwards, so
 * values are measured upwards from plot.bottom.
 */
interface Drawing {
  chart: PlacedChart
  canvas: Canvas
  /** Adds an SVG element; a title shows when the reader points at it. */
  add(name: string, attributes: Attributes, text?: string): void
  addText(text: string, x: number, y: number, attributes?: Attributes): void
  /** Measures a text of a size, or cuts one that is wider than it may be. */
  widthOf(text: string, size: number): number
  cut(text: string, size: number, width: number): string
  plot: { left: number; top: number; width: number; height: number; bottom: number }
  /**
   * The span is above 0, see measureRange, so positions can be divided by it without a check.
   */
  range: { min: number; span: number }
}

/** The colour of the part of a chart that has none of its own. */
const paletteColor = ({ palette = usualPalette }: PlacedChart, index: number) => palette[index % palette.length]

const seriesColor = (chart: PlacedChart, index: number) => chart.series[index]?.color ?? paletteColor(chart, index)

/**
 * The ellipsis counts towards the limit: with 14 allowed, a text of 15 keeps 13 characters and
 * gets the ellipsis.
 */
const shorten = (text: string, most: number) => (text.length > most ? `${text.slice(0, most - 1)}…` : text)

const measureRange = ({ series }: PlacedChart) => {
  // Both ends start at 0, so the range contains the zero line from which columns, bars and areas
  // grow. Values 3 and 8 give min 0 and span 8; values -2 and 6 give min -2 and span 8.
  let [min, max] = [0, 0]
  for (const { values } of series) {
    for (const value of values) {
      if (!Number.isFinite(value)) continue
      min = Math.min(min, value)
      max = Math.max(max, value)
    }
  }
  // The ends are equal only when both are still 0, as for a chart without values; the span is then
  // 1 instead of 0.
  return min === max ? { min: 0, span: Math.max(1, max) } : { min, span: max - min }
}

const canvasFor = ({ width, height }: PlacedChart): Canvas => {
  // One factor for both sides keeps the proportions. A frame of 160 by 180 gets the factor 2 and a
  // canvas of 320 by 360.
  const scale = Math.max(1, leastWidth / width, leastHeight / height)
  return { width: width * scale, height: height * scale, scale }
}

const isRound = ({ type }: PlacedChart) => type === 'pie' || type === 'doughnut'

const isHorizontal = ({ type, barDirection }: PlacedChart) => type === 'bar' && barDirection === 'bar'

/** Axis texts keep the size that the file gives them. */
const labelSize = ({ scale }: Canvas, size: number | undefined) => (size && size > 0 ? size * scale : 10)

const axisTitles = (chart: PlacedChart) =>
  isHorizontal(chart)
    ? { below: chart.valueAxisTitle, beside: chart.categoryAxisTitle }
    : { below: chart.categoryAxisTitle, beside: chart.valueAxisTitle }

const legendNames = (chart: PlacedChart) => {
  const [first] = chart.series
  // A round chart has a colour for each point, so its legend names the points of the first series;
  // a point without a category shows its number, counted from 1.
  const names = isRound(chart)
    ? (first?.values ?? []).map((_, index) => first!.categories[index] || String(index + 1))
    : chart.series.map(({ name }) => name)
  return names.slice(0, maxLegendEntries)
}

/**
 * Between 1 and 4 columns: a canvas 320 wide has room for 2, one of 600 for 4.
 */
const legendColumns = ({ width }: Canvas) => Math.min(4, Math.max(1, Math.floor(width / legendColumn)))

/** What the value axis says at its six lines. */
const valueLabels = ({ min, span }: Drawing['range']) =>
  Array.from({ length: 6 }, (_, line) => {
    // With min 0 and span 8 the labels are 0, 1.6, 3.2, 4.8, 6.4 and 8; whole numbers go without a
    // decimal.
    const value = min + (line / 5) * span
    return Number.isInteger(value) ? String(value) : value.toFixed(1)
  })

/** Leaves room for the texts around the plot. */
const plotArea = ({ chart, canvas, range, widthOf }: Omit<Drawing, 'plot'>): Drawing['plot'] => {
  const { legendPosition, title } = chart
  const { width, height } = canvas
  const { below, beside } = axisTitles(chart)
  const categorySize = labelSize(canvas, chart.categoryAxisFontSize)
  // Horizontal bars have their categories at the left, other charts their values, so the left
  // margin is measured from whichever stands there.
  const labels = isHorizontal(chart) ? findCategories(chart).categories.slice(0, maxMeasured) : valueLabels(range)
  const size = isHorizontal(chart) ? categorySize : labelSize(canvas, chart.valueAxisFontSize)
  // Labels may take at most 35% of the canvas; drawBars cuts its categories to the same share, so
  // the two must change together.
  const widest = Math.min(width * 0.35, Math.max(0, ...labels.map(text => widthOf(text, size))))
  const legendRows = Math.ceil(legendNames(chart).length / legendColumns(canvas))

  const top = title ? 48 : 24
  const left = isRound(chart) ? 28 : widest + (beside ? 44 : 20)
  const right = width - (legendPosition === 'right' ? rightLegendWidth + 28 : 28)
  // Four names on a canvas 320 wide make 2 rows, which take 2 * 20 + 4 = 44 at the bottom. A
  // legend at the right takes its room from the width instead.
  const legend = legendPosition && legendPosition !== 'right' ? legendRows * legendRow + 4 : 0
  const bottom = height - legend - (isRound(chart) ? 16 : categorySize + (below ? 42 : 24))
  // At least 1 is kept each way, since a frame full of texts could otherwise leave a negative
  // size, which no rect may have.
  return { left, top, bottom, width: Math.max(1, right - left), height: Math.max(1, bottom - top) }
}

/** The longest list of categories and the series that has it; without any, the points are numbered. */
const findCategories = ({ series }: PlacedChart) => {
  // The comparison is strict, so of equally long lists the first wins, and a series without
  // categories never becomes the owner.
  const owner = series.reduce<ChartSeries | undefined>(
    (longest, next) => (next.categories.length > (longest?.categories.length ?? 0) ? next : longest),
    undefined,
  )
  const points = Math.max(0, ...series.map(({ values }) => values.length))
  return { owner, categories: owner?.categories ?? Array.from({ length: points }, (_, index) => String(index + 1)) }
}

/**
 * A series may hold fewer points than its source; sourcePointCount then tells the full number, on
 * which positions along a line are based.
 */
const pointCount = ({ sourcePointCount, values, categories }: ChartSeries) =>
  sourcePointCount ?? Math.max(values.length, categories.length)

const drawValueAxis = ({ add, addText, canvas, chart, plot, range }: Drawing) => {
  const size = labelSize(canvas, chart.valueAxisFontSize)
  for (const [line, text] of valueLabels(range).entries()) {
    const y = plot.bottom - (line / 5) * plot.height
    const stroke = line ? '#e5e7eb' : '#9ca3af'
    add('line', { x1: plot.left, x2: plot.left + plot.width, y1: y, y2: y, stroke, 'stroke-width': 1 })
    // SVG puts y at the baseline of a text; a third of the size lower, the digits look centred on
    // their line.
    addText(text, plot.left - 8, y + size / 3, { 'text-anchor': 'end', 'font-size': size })
  }
}

/** `positional`: the labels stand at their points on a line, not in the slots of columns. */
const drawCategoryLabels = ({ addText, canvas, chart, plot, widthOf }: Drawing, positional: boolean) => {
  const { owner, categories } = findCategories(chart)
  // Empty labels are dropped but the others keep their index, because the index decides where a
  // label stands.
  const filled = [...categories.keys()].filter(index => categories[index])
  const length = filled.length > 8 ? 8 : 14
  const size = labelSize(canvas, chart.categoryAxisFontSize)
  const widths = filled.slice(0, maxMeasured).map(index => widthOf(shorten(categories[index], length), size))
  // The widest label plus a gap of 6 sets the room for all, with 28 as the least. A plot 300 wide
  // with labels up to 44 shows 6. Fewer than 2 would make the division by most - 1 below fail.
  const most = Math.max(2, Math.floor(plot.width / Math.max(28, ...widths.map(width => width + 6))))
  // Too many labels are thinned evenly, first and last included: of 10 with room for 4, those at
  // 0, 3, 6 and 9 remain.
  const shown =
    filled.length <= most
      ? filled
      : [
          ...new Set(
            Array.from({ length: most }, (_, at) => filled[Math.round((at * (filled.length - 1)) / (most - 1))]),
          ),
        ]
  const count = Math.max(categories.length, ...chart.series.map(pointCount))
  for (const index of shown) {
    const source = owner?.sourcePointIndexes?.[index] ?? index
    const isOnLine = positional && categories.length > 1
    // On a line the first label stands at the left edge and the last source point at the right; in
    // slots a label stands in the middle. The second of 4 is at 1/3 on a line, but at 1.5/4 in
    // slots.
    const share = isOnLine ? source / Math.max(count - 1, 1) : (index + 0.5) / categories.length
    addText(shorten(categories[index], length), plot.left + share * plot.width, plot.bottom + size + 7, {
      'text-anchor': 'middle',
      'font-size': size,
      class: 'excel-chart-category-label',
      'data-category-index': source,
    })
  }
}

const countSlots = (chart: PlacedChart) =>
  Math.max(findCategories(chart).categories.length, ...chart.series.map(({ values }) => values.length), 1)

const drawColumns = (drawing: Drawing) => {
  const { add, chart, plot, range } = drawing
  const slot = plot.width / countSlots(chart)
  // The columns of a slot share 76% of it, which leaves 12% free on each side. With a slot of 100
  // and two series, each column gets 38 and they begin at 12 and 50.
  const barWidth = (slot * 0.76) / Math.max(chart.series.length, 1)
  const yOf = (value: number) => plot.bottom - ((value - range.min) / range.span) * plot.height
  // Columns are drawn between this height and their value, so negative ones hang down from it.
  const zero = yOf(0)
  drawValueAxis(drawing)
  chart.series.forEach((series, place) => {
    series.values.forEach((value, index) => {
      // A gap draws nothing, but its index still counts, so the columns after it stay in their
      // slots.
      if (!Number.isFinite(value)) return
      const y = yOf(value)
      const bar = {
        x: plot.left + (index + 0.12) * slot + place * barWidth,
        y: Math.min(zero, y),
        width: Math.max(1, barWidth - 2),
        height: Math.max(1, Math.abs(zero - y)),
        rx: 1,
        fill: seriesColor(chart, place),
      }
      add('rect', bar, `${series.name}: ${value}`)
    })
  })
  drawCategoryLabels(drawing, false)
}

const drawBars = ({ add, addText, canvas, chart, cut, plot, range }: Drawing) => {
  const slot = plot.height / countSlots(chart)
  const thickness = (slot * 0.76) / Math.max(chart.series.length, 1)
  // The same scale as in drawColumns, turned: values run to the right and the slots go down from
  // plot.top.
  const xOf = (value: number) => plot.left + ((value - range.min) / range.span) * plot.width
  const zero = xOf(0)
  for (let line = 0; line <= 5; line++) {
    const x = plot.left + (line / 5) * plot.width
    add('line', { x1: x, x2: x, y1: plot.top, y2: plot.bottom, stroke: '#e5e7eb', 'stroke-width': 1 })
  }
  chart.series.forEach((series, place) => {
    series.values.forEach((value, index) => {
      if (!Number.isFinite(value)) return
      add('rect', {
        x: Math.min(zero, xOf(value)),
        y: plot.top + (index + 0.12) * slot + place * thickness,
        width: Math.max(1, Math.abs(zero - xOf(value))),
        height: Math.max(1, thickness - 2),
        rx: 1,
        fill: seriesColor(chart, place),
      })
    })
  })
  const size = labelSize(canvas, chart.categoryAxisFontSize)
  const { categories } = findCategories(chart)
  // A label needs 1.2 times its size in height. With size 10 and slots of 5 the step is 3, so
  // every third category is named.
  const step = Math.ceil((size * 1.2) / slot)
  for (let index = 0; index < categories.length; index += step) {
    const look = { 'text-anchor': 'end', 'font-size': size }
    const text = cut(categories[index], size, canvas.width * 0.35)
    addText(text, plot.left - 8, plot.top + (index + 0.5) * slot + size / 3, look)
  }
}

// --- Lines ---

interface Point {
  x: number
  y: number
}

/**
 * Only an explicit false hides the line; a series that doesn't say shows it, unless the scatter
 * style asks for markers alone.
 */
const showsLine = (series: ChartSeries, { type, scatterStyle = '' }: PlacedChart) =>
  series.lineVisible !== false && !(type === 'scatter' && scatterStyle.toLowerCase() === 'marker')

/**
 * A series' own marker decides first. Without one, only scatter charts have markers, and a missing
 * style counts as lineMarker, which shows them.
 */
const showsMarkers = ({ marker }: ChartSeries, { type, scatterStyle = 'lineMarker' }: PlacedChart) =>
  marker ? marker.symbol.toLowerCase() !== 'none' : type === 'scatter' && scatterStyle.toLowerCase().endsWith('marker')

/**
 * A width that is missing or 0 becomes 2.5; others are held between 0.5 and 8.
 */
const lineLook = (series: ChartSeries, color: string): Attributes => ({
  stroke: color,
  'stroke-width': Math.min(Math.max(series.lineWidth || 2.5, 0.5), 8),
  'stroke-dasharray': dashPatterns[series.lineDash ?? ''],
})

const drawMarker = ({ add }: Drawing, { marker }: ChartSeries, color: string, { x, y }: Point) => {
  const symbol = marker?.symbol.toLowerCase() ?? 'circle'
  // Half the marker's extent: size 5 gives 20 / 6, about 3.3. The limits keep tiny markers visible
  // and huge ones from covering the plot.
  const half = Math.min(10, Math.max(1.5, ((marker?.size ?? 5) * 4) / 6))
  const look = { class: 'excel-chart-marker', 'data-marker-symbol': symbol }
  const stroke = (path: string, width: number) =>
    add('path', { ...look, d: path, fill: 'none', stroke: color, 'stroke-width': width })
  // Corners are given in halves of the marker from its centre, so [1, -1] is the upper right one.
  const polygon = (...points: [number, number][]) =>
    add('polygon', {
      ...look,
      points: points.map(([dx, dy]) => `${x + dx * half},${y + dy * half}`).join(' '),
      fill: color,
    })
  // Symbols that aren't named in this chain end as a circle; dot is a circle of half the radius.
  if (symbol === 'square') polygon([-1, -1], [1, -1], [1, 1], [-1, 1])
  else if (symbol === 'diamond') polygon([0, -1], [1, 0], [0, 1], [-1, 0])
  else if (symbol === 'triangle') polygon([0, -1], [1, 1], [-1, 1])
  else if (symbol === 'dash') stroke(`M${x - half} ${y}h${2 * half}`, 2)
  else if (symbol === 'plus') stroke(`M${x - half} ${y}h${2 * half}M${x} ${y - half}v${2 * half}`, 1.5)
  else if (symbol === 'x') {
    stroke(`M${x - half} ${y - half}l${2 * half} ${2 * half}M${x + half} ${y - half}l${-2 * half} ${2 * half}`, 1.5)
  } else add('circle', { ...look, cx: x, cy: y, r: symbol === 'dot' ? Math.max(1, half / 2) : half, fill: color })
}

/** The stretches of a line between its gaps. */
const lineSegments = (series: ChartSeries, { plot, range }: Drawing, count: number) => {
  const { values, spanBlankIndexes = [], sourcePointIndexes } = series
  // A blank at one of these indexes doesn't end the stretch, so the points on both sides are
  // joined; any other blank starts a new one.
  const bridged = new Set(spanBlankIndexes)
  const segments: Point[][] = []
  let segment: Point[] = []
  // The budget is two points for each unit of width, and at least 64. The loop gets indexes into
  // values, so gaps and source positions can still be looked up.
  for (const index of downsampleWithGaps(values, Math.max(64, Math.floor(plot.width * 2)), spanBlankIndexes)) {
    const value = values[index]
    if (Number.isFinite(value)) {
      // The array is listed just before its first point goes in, so several blanks in a row leave
      // no empty stretch behind.
      if (!segment.length) segments.push(segment)
      // Points stand by their place in the source, so a thinned series keeps its shape along the
      // axis. A single point goes to the middle.
      const share = count > 1 ? (sourcePointIndexes?.[index] ?? index) / (count - 1) : 0.5
      segment.push({
        x: plot.left + share * plot.width,
        y: plot.bottom - ((value - range.min) / range.span) * plot.height,
      })
    } else if (!bridged.has(index)) segment = []
  }
  return segments
}

const pathOf = (points: Point[]) => points.map(({ x, y }, index) => `${index ? 'L' : 'M'}${x} ${y}`).join('')

const drawLines = (drawing: Drawing) => {
  const { add, chart, plot, range } = drawing
  // One count for all series puts points of the same index at the same x; a shorter series ends
  // before the right edge.
  const count = Math.max(1, ...chart.series.map(({ sourcePointCount, values }) => sourcePointCount ?? values.length))
  // The height of value 0: with min -2, span 8 and a height of 200 it lies 50 above the bottom.
  const zero = plot.bottom + (range.min / range.span) * plot.height
  drawValueAxis(drawing)
  chart.series.forEach((series, place) => {
    const color = seriesColor(chart, place)
    const segments = lineSegments(series, drawing, count)
    if (!segments.length) return
    if (chart.type === 'area') {
      // A single point encloses no area, so its stretch is left out here.
      for (const segment of segments.filter(({ length }) => length > 1)) {
        // From the last point the outline goes straight to the zero line, along it to below the
        // first point, and closes.
        const d = `${pathOf(segment)}L${segment[segment.length - 1].x} ${zero}L${segment[0].x} ${zero}Z`
        add('path', { class: 'excel-chart-area', d, fill: color, opacity: 0.2 })
      }
    }
    if (showsLine(series, chart)) {
      add('path', {
        class: 'excel-chart-series-line',
        d: segments.map(pathOf).join(' '),
        fill: 'none',
        'stroke-linejoin': 'round',
        'stroke-linecap': 'round',
        'data-source-point-count': series.sourcePointCount ?? series.values.length,
        'data-transferred-point-count': series.values.length,
        'data-rendered-point-count': segments.reduce((sum, { length }) => sum + length, 0),
        ...lineLook(series, color),
      })
    }
    // Markers come after the line, since later SVG elements cover earlier ones.
    if (showsMarkers(series, chart)) for (const point of segments.flat()) drawMarker(drawing, series, color, point)
  })
  drawCategoryLabels(drawing, true)
}

// --- The rest ---

const drawSectors = ({ add, chart, plot }: Drawing) => {
  const { values = [], categories = [] } = chart.series[0] ?? {}
  const center = { x: plot.left + plot.width / 2, y: plot.top + plot.height / 2 }
  const radius = Math.min(plot.width, plot.height) / 2
  // Negative and missing values count as 0 instead of being removed, which keeps the indexes in
  // step with categories and colours.
  const positive = values.map(value => (Number.isFinite(value) ? Math.max(0, value) : 0))
  const largest = Math.max(0, ...positive) || 1
  // Values are summed as shares of the largest, so that huge numbers can't overflow the sum. For 1
  // and 3 the total is 4/3, and the first sector gets 1/3 / (4/3) * 360 = 90 degrees. The 1 avoids
  // dividing by 0 when nothing is positive.
  const total = positive.reduce((sum, value) => sum + value / largest, 0) || 1
  let angle = 0
  positive.forEach((value, index) => {
    if (!value) return
    const sweep = (value / largest / total) * 360
    const d = buildSectorPath(center, radius, chart.type === 'doughnut' ? radius / 2 : 0, angle, sweep)
    const look = { d, fill: paletteColor(chart, index), stroke: '#ffffff', 'stroke-width': 1.5 }
    add('path', look, `${categories[index] || index + 1}: ${value}`)
    angle += sweep
  })
}

const drawLegend = (drawing: Drawing) => {
  const { add, addText, canvas, chart, plot } = drawing
  if (!chart.legendPosition) return
  const names = legendNames(chart)
  const columns = legendColumns(canvas)
  // Centres the row by the columns that are really used, so two names in four columns don't stand
  // at the left.
  const start = (canvas.width - Math.min(names.length, columns) * legendColumn) / 2
  names.forEach((name, index) => {
    const isRight = chart.legendPosition === 'right'
    // At the right, entries form one column that moves closer together when the plot is low;
    // elsewhere rows are stacked upwards from the bottom edge.
    const x = isRight ? canvas.width - rightLegendWidth : start + (index % columns) * legendColumn
    const y = isRight
      ? plot.top + 24 + Math.min(28, (plot.height - 24) / names.length) * index
      : canvas.height - 18 - Math.floor(index / columns) * legendRow
    const series = chart.series[index]
    const color = isRound(chart) ? paletteColor(chart, index) : seriesColor(chart, index)
    // Charts of lines show a sample of the line and its marker, drawn by the same functions as the
    // plot; the others show a square.
    if (!isRound(chart) && ['line', 'scatter', 'radar'].includes(chart.type)) {
      if (showsLine(series!, chart))
        add('line', { x1: x, x2: x + 12, y1: y - 5, y2: y - 5, ...lineLook(series!, color) })
      if (showsMarkers(series!, chart)) drawMarker(drawing, series!, color, { x: x + 6, y: y - 5 })
    } else add('rect', { x, y: y - 10, width: 10, height: 10, fill: color })
    addText(name.length > 16 ? `${name.slice(0, 15)}…` : name, x + 18, y, { 'font-size': 10 })
  })
}

const drawAxisTitles = ({ addText, canvas, chart, plot }: Drawing) => {
  const look = { 'text-anchor': 'middle', 'font-size': 11, fill: '#374151' }
  const { below, beside } = axisTitles(chart)
  const x = plot.left + plot.width / 2
  const y = plot.top + plot.height / 2
  if (below) addText(below, x, plot.bottom + labelSize(canvas, chart.categoryAxisFontSize) + 25, look)
  // Turned about its own anchor, so the title reads upwards and stays centred on the plot's
  // height.
  if (beside) addText(beside, 18, y, { ...look, transform: `rotate(-90 18 ${y})` })
}

const drawPlot = (drawing: Drawing) => {
  const { type } = drawing.chart
  // Sectors have no axes, so this returns before the axis titles.
  if (isRound(drawing.chart)) return drawSectors(drawing)
  if (type === 'line' || type === 'scatter' || type === 'radar' || type === 'area') drawLines(drawing)
  else if (isHorizontal(drawing.chart)) drawBars(drawing)
  else drawColumns(drawing)
  drawAxisTitles(drawing)
}

/** The element of a chart; whoever places it gives it its size. */
export const renderChartElement = (page: Document, chart: PlacedChart): HTMLElement => {
  const create = (name: string, attributes: Attributes, text?: string) => {
    // Elements made without the SVG namespace would not be drawn.
    const element = page.createElementNS('http://www.w3.org/2000/svg', name)
    for (const [key, value] of Object.entries(attributes)) {
      if (value !== undefined) element.setAttribute(key, String(value))
    }
    if (text !== undefined) element.textContent = text
    return element
  }
  const canvas = canvasFor(chart)
  const svg = create('svg', {
    viewBox: `0 0 ${canvas.width} ${canvas.height}`,
    preserveAspectRatio: 'xMidYMid meet',
    focusable: 'false',
    'aria-hidden': 'true',
  })
  // plotArea needs the range and the measuring of texts, so these exist first and the plot is
  // added afterwards.
  const sketch: Omit<Drawing, 'plot'> = {
    chart,
    canvas,
    add(name, attributes, title) {
      const element = svg.appendChild(create(name, attributes))
      if (title !== undefined) element.appendChild(create('title', {}, title))
    },
    addText(text, x, y, attributes) {
      // The caller's attributes come last and so replace the defaults.
      const look = { 'font-family': fontFamily, 'font-size': 11, 'font-weight': '400', fill: '#5f6368', ...attributes }
      svg.appendChild(create('text', { x, y, ...look }, text))
    },
    widthOf: (text, size) => measureText(page, text, `${size}px ${fontFamily}`),
    cut(text, size, width) {
      // Uses sketch rather than this, because callers take cut out of the drawing and call it
      // alone.
      if (sketch.widthOf(text, size) <= width) return text
      return `${text.slice(0, countFitting(page, text, `${size}px ${fontFamily}`, width))}…`
    },
    range: measureRange(chart),
  }
  const drawing: Drawing = { ...sketch, plot: plotArea(sketch) }
  // The half unit keeps the border's stroke, 1 wide, wholly inside the viewBox. The rect is added
  // first, so everything else lies on top of it.
  const frame = { x: 0.5, y: 0.5, width: canvas.width - 1, height: canvas.height - 1 }
  drawing.add('rect', { ...frame, fill: '#ffffff', stroke: '#d1d5db' })
  if (chart.title) {
    const look = { 'text-anchor': 'middle', 'font-size': 16, 'font-weight': '600', fill: '#1f2937' }
    drawing.addText(drawing.cut(chart.title, 17, canvas.width - 16), canvas.width / 2, 28, look)
  }
  drawPlot(drawing)
  drawLegend(drawing)

  const element = page.createElement('div')
  element.className = 'excel-chart'
  element.dataset.chartId = chart.id
  element.dataset.chartType = chart.type
  element.dataset.seriesNames = JSON.stringify(chart.series.map(({ name }) => name))
  element.dataset.seriesMarkers = JSON.stringify(chart.series.map(({ marker }) => marker?.symbol ?? null))
  element.setAttribute('role', 'img')
  // The SVG itself is hidden from screen readers, so this label is all they get of the chart.
  element.setAttribute('aria-label', chart.title || chart.id || 'Spreadsheet chart')
  element.appendChild(svg)
  return element
}
