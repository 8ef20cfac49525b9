// What a chart part says, in plain records: groups of series, axes, titles, fonts and colours. Nothing in a part can make
// the reading fail; values that make no sense are left out.

import { readPointValues, readSeries, type SeriesRecord } from './chart-series'
import { childOf, elementsOf, isElement, textOf, toNumber, type XmlElement } from './xml'

/**
 * A field that the part doesn't state is absent from the record, not present as undefined. Readers
 * must tell absent from false or 0.
 */
export interface ChartModel {
  schemaVersion: 1
  groups: ChartGroup[]
  axes: ChartAxis[]
  title?: string
  font?: ChartFont
}

export interface ChartGroup {
  chartType: string
  barDirection?: string
  /**
   * Written the same way as the `id` of an axis, so that the two can be compared as strings.
   */
  axisIds: string[]
  series: SeriesRecord[]
  options: ChartOptions
}

interface ChartOptions {
  grouping?: string
  /** Percent of a doughnut. */
  holeSize: number
  /** Degrees. */
  firstSliceAngle: number
  gapWidth?: number
  overlap?: number
  legend: { show: boolean; position: string; overlay?: boolean; font?: ChartFont }
  /**
   * One entry for each `c:ser` of the group, in document order; `points` holds fill colours by
   * point index.
   */
  series: { color?: string; labels?: DataLabels; points: Record<number, string> }[]
  labels?: DataLabels
}

/**
 * A flag that is absent means that the part says nothing, while false means that it turns the
 * label off.
 */
interface DataLabels {
  font?: ChartFont
  showValue?: boolean
  showCategory?: boolean
  showSeries?: boolean
  showPercent?: boolean
  deleted?: boolean
  position?: string
  formatCode?: string
  sourceLinked?: boolean
  /**
   * Labels of single points, keyed by the index that the part gives them.
   */
  points?: Record<number, DataLabels>
}

interface ChartFont {
  family?: string
  eastAsianFamily?: string
  complexScriptFamily?: string
  sizePt?: number
  bold?: boolean
  italic?: boolean
  color?: string
}

/**
 * Records of this type have a usable id; an axis without one never becomes a record.
 */
interface ChartAxis {
  id: string
  kind: 'category' | 'value' | 'date' | 'series'
  position?: string
  deleted: boolean
  reversed: boolean
  min?: number
  max?: number
  logBase?: number
  crossAxisId?: string
  crosses?: string
  crossesAt?: number
  numberFormat?: { code: string; sourceLinked?: boolean }
  title?: string
  majorGridlines: boolean
  /** Degrees. */
  labelRotation?: number
  font?: ChartFont
}

/** How a presentation resolves what a chart only names. */
interface ChartResolvers {
  color(holder: XmlElement | undefined): string | undefined
  /**
   * An empty or undefined answer makes the reader keep the typeface as the chart names it.
   */
  font(typeface: string, language: string): string | undefined
}

const longestTitle = 4096
const longestText = 512

/**
 * A child that is missing and one without a `val` look the same here: both give undefined.
 */
const childValue = (element: XmlElement | undefined, name: string) => childOf(element, name)?.attributes.val

/**
 * Compares whole words, so `be` isn't taken for a part of `bestFit`.
 */
const oneOf = (value: string | undefined, allowed: string) =>
  value && allowed.split(' ').includes(value) ? value : undefined

/** A text of digits within bounds. */
const wholeNumber = (value: string | undefined, least: number, most: number) => {
  // Signs, fractions and empty text become NaN, which fails both comparisons below and so gives
  // undefined.
  const number = /^\d+$/.test(value ?? '') ? Number(value) : Number.NaN
  return number >= least && number <= most ? number : undefined
}

/**
 * Blank text has to be refused first, since `Number` turns it into 0.
 */
const finiteNumber = (value: string | undefined) =>
  value?.trim() && Number.isFinite(Number(value)) ? Number(value) : undefined

/**
 * Keeps undefined apart from false. Text other than `1` and `true` counts as false.
 */
const flag = (value: string | undefined) => (value === undefined ? undefined : value === '1' || value === 'true')

const axisId = (value: string | undefined) => {
  // Going through a number drops leading zeros, so that `007` and `7` name the same axis. Ids
  // above 32 bits are refused, as NaN is by the comparison.
  const number = /^\d{1,10}$/.test(value ?? '') ? Number(value) : Number.NaN
  return number <= 0xffffffff ? String(number) : undefined
}

/**
 * Drops undefined alone: 0, false and empty text stay. It looks at the record's own fields and not
 * into nested ones, which is why nested records are passed through it separately.
 */
const withoutMissing = <Item extends object>(record: Item): Item =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Item

const readFont = (text: XmlElement | undefined, { color, font }: ChartResolvers): ChartFont | undefined => {
  const paragraph = childOf(text, 'a:p')
  // The first run's properties come before the paragraph's defaults. Each attribute or child is
  // looked up by itself, so the size may come from the run and bold from the defaults.
  const sources = [childOf(paragraph, 'a:r', 'a:rPr'), childOf(paragraph, 'a:pPr', 'a:defRPr')].filter(isElement)
  if (!sources.length) return undefined
  const attribute = (name: string) => sources.find(({ attributes }) => attributes[name] !== undefined)?.attributes[name]
  const child = (name: string) => sources.map(source => childOf(source, name)).find(Boolean)
  // The name is cut before it is resolved and again afterwards, because the resolver may answer
  // with a longer one.
  const family = (name: string) => {
    const typeface = child(name)?.attributes.typeface?.slice(0, longestText)
    return typeface ? (font(typeface, attribute('lang') ?? '') || typeface).slice(0, longestText) : undefined
  }
  // Sizes are in hundredths of a point: 1800 gives 18. A missing size becomes NaN, which fails the
  // check below and leaves the size out.
  const size = Number(attribute('sz'))
  return withoutMissing<ChartFont>({
    family: family('a:latin'),
    eastAsianFamily: family('a:ea'),
    complexScriptFamily: family('a:cs'),
    sizePt: size > 0 && size <= 400_000 ? size / 100 : undefined,
    bold: flag(attribute('b')),
    italic: flag(attribute('i')),
    color: color(child('a:solidFill')),
  })
}

const readTitle = (title: XmlElement | undefined): string | undefined => {
  const text = childOf(title, 'c:tx')
  const rich = childOf(text, 'c:rich')
  // A title without rich text takes its words from the point values under `c:tx`, joined by
  // spaces. Empty text becomes undefined, so the model has no title then.
  if (!rich) return [...readPointValues(text).values()].join(' ').slice(0, longestTitle) || undefined
  const paragraphs = elementsOf(rich, 'a:p').map(paragraph =>
    [...elementsOf(paragraph, 'a:r'), ...elementsOf(paragraph, 'a:fld')]
      .map(run => textOf(childOf(run, 'a:t')).slice(0, longestTitle))
      .join(''),
  )
  return paragraphs.join('\n').slice(0, longestTitle) || undefined
}

/**
 * An explicit lack of fill gives `transparent` and wins over a solid fill. Undefined means that no
 * colour could be read.
 */
const readShapeColor = (properties: XmlElement | undefined, { color }: ChartResolvers) =>
  childOf(properties, 'a:noFill') ? 'transparent' : color(childOf(properties, 'a:solidFill'))

/**
 * Elements without a valid index or a value are skipped. When an index comes twice, the later
 * readable element replaces the earlier one.
 */
const byIndex = <Item>(elements: XmlElement[], read: (element: XmlElement) => Item | undefined) => {
  const records: Record<number, Item> = {}
  for (const element of elements) {
    const index = wholeNumber(childValue(element, 'c:idx'), 0, Number.MAX_SAFE_INTEGER)
    const value = read(element)
    if (index !== undefined && value !== undefined) records[index] = value
  }
  return records
}

/**
 * Calls itself for the labels of single points, which have the same form as those of a series or
 * group. A point without settings still gives an empty record, so its index is kept.
 */
const readLabels = (element: XmlElement | undefined, resolvers: ChartResolvers): DataLabels | undefined => {
  if (!element) return undefined
  const format = childOf(element, 'c:numFmt')?.attributes
  const points = elementsOf(element, 'c:dLbl')
  return withoutMissing<DataLabels>({
    font: readFont(childOf(element, 'c:txPr'), resolvers),
    showValue: flag(childValue(element, 'c:showVal')),
    showCategory: flag(childValue(element, 'c:showCatName')),
    showSeries: flag(childValue(element, 'c:showSerName')),
    showPercent: flag(childValue(element, 'c:showPercent')),
    deleted: flag(childValue(element, 'c:delete')),
    position: oneOf(childValue(element, 'c:dLblPos'), 'bestFit b ctr inBase inEnd l outEnd r t'),
    formatCode: format?.formatCode?.slice(0, longestText),
    sourceLinked: flag(format?.sourceLinked),
    points: points.length ? byIndex(points, point => readLabels(point, resolvers)) : undefined,
  })
}

/**
 * The legend belongs to the chart and not to a group, so each group of a chart carries the same
 * legend settings.
 */
const readOptions = (group: XmlElement, chart: XmlElement | undefined, resolvers: ChartResolvers): ChartOptions => {
  const legend = childOf(chart, 'c:legend')
  const overlap = childValue(group, 'c:overlap')
  // An overlap may be negative, which `wholeNumber` refuses, so it has a check of its own: `-100`
  // to `100` pass, `+5` and `1.5` don't.
  const isOverlap = /^-?\d+$/.test(overlap ?? '') && Math.abs(Number(overlap)) <= 100
  // The hole size, the angle and the legend's position have defaults and are present even when the
  // part is silent. The other values out of bounds disappear.
  return withoutMissing<ChartOptions>({
    grouping: oneOf(childValue(group, 'c:grouping'), 'standard clustered stacked percentStacked'),
    holeSize: wholeNumber(childValue(group, 'c:holeSize'), 10, 90) ?? 50,
    firstSliceAngle: wholeNumber(childValue(group, 'c:firstSliceAng'), 0, 360) ?? 0,
    gapWidth: wholeNumber(childValue(group, 'c:gapWidth'), 0, 500),
    overlap: isOverlap ? Number(overlap) : undefined,
    legend: withoutMissing({
      show: legend !== undefined,
      position: oneOf(childValue(legend, 'c:legendPos'), 'l r t b tr') ?? 'r',
      overlay: childOf(legend, 'c:overlay') && (flag(childValue(legend, 'c:overlay')) ?? false),
      font: readFont(childOf(legend, 'c:txPr'), resolvers),
    }),
    series: elementsOf(group, 'c:ser').map(series =>
      withoutMissing({
        color: readShapeColor(childOf(series, 'c:spPr'), resolvers),
        labels: readLabels(childOf(series, 'c:dLbls'), resolvers),
        points: byIndex(elementsOf(series, 'c:dPt'), point => readShapeColor(childOf(point, 'c:spPr'), resolvers)),
      }),
    ),
    labels: readLabels(childOf(group, 'c:dLbls'), resolvers),
  })
}

/**
 * Gives a list so that the caller's `flatMap` drops an axis without a usable id, which nothing
 * could refer to.
 */
const readAxis = (element: XmlElement, kind: ChartAxis['kind'], resolvers: ChartResolvers): ChartAxis[] => {
  const id = axisId(childValue(element, 'c:axId'))
  if (id === undefined) return []
  const scaling = childOf(element, 'c:scaling')
  const format = childOf(element, 'c:numFmt')?.attributes
  // Kept below only from 2 to 1000. A base outside that range is left out, and the axis itself
  // stays.
  const logBase = finiteNumber(childValue(scaling, 'c:logBase'))
  // Counted in 60,000ths of a degree: -2,700,000 gives -45. Beyond 90 degrees either way the
  // rotation is left out.
  const rotation = toNumber(childOf(element, 'c:txPr', 'a:bodyPr')?.attributes.rot)
  const axis: ChartAxis = {
    id,
    kind,
    position: oneOf(childValue(element, 'c:axPos'), 'l r t b'),
    deleted: flag(childValue(element, 'c:delete')) ?? false,
    reversed: childValue(scaling, 'c:orientation') === 'maxMin',
    min: finiteNumber(childValue(scaling, 'c:min')),
    max: finiteNumber(childValue(scaling, 'c:max')),
    logBase: logBase !== undefined && logBase >= 2 && logBase <= 1000 ? logBase : undefined,
    crossAxisId: axisId(childValue(element, 'c:crossAx')),
    crosses: oneOf(childValue(element, 'c:crosses'), 'autoZero min max'),
    crossesAt: finiteNumber(childValue(element, 'c:crossesAt')),
    numberFormat: format && {
      code: (format.formatCode ?? '').slice(0, longestText),
      ...(format.sourceLinked !== undefined && { sourceLinked: flag(format.sourceLinked) }),
    },
    title: readTitle(childOf(element, 'c:title')),
    majorGridlines: childOf(element, 'c:majorGridlines') !== undefined,
    labelRotation: rotation !== undefined && Math.abs(rotation) <= 5_400_000 ? rotation / 60_000 : undefined,
    font: readFont(childOf(element, 'c:txPr'), resolvers),
  }
  return [withoutMissing(axis)]
}

/**
 * The order of these keys is the order of the axes in the model: category axes first, then value,
 * date and series axes, wherever they stand in the plot area.
 */
const axisKinds = { 'c:catAx': 'category', 'c:valAx': 'value', 'c:dateAx': 'date', 'c:serAx': 'series' } as const

/**
 * Anchored at both ends, so `c:pie3DChart` passes and `c:bar3DChart` doesn't. The captured name
 * has no prefix.
 */
const supported = /^c:((?:line|bar|area|scatter|pie|pie3D|doughnut)Chart)$/

/** Reads a chart part; one that is missing or of a kind that we don't know gives a model without groups. */
export const buildChartModel = (space: XmlElement | undefined, resolvers: ChartResolvers): ChartModel => {
  const chart = childOf(space, 'c:chart')
  const plotArea = childOf(chart, 'c:plotArea')
  // The plot area also holds axes and other elements; those fail the pattern, and the empty list
  // removes them.
  const groups = elementsOf(plotArea).flatMap(group => {
    const [, chartType] = supported.exec(group.name) ?? []
    if (!chartType) return []
    return [
      withoutMissing<ChartGroup>({
        chartType,
        barDirection: oneOf(childValue(group, 'c:barDir'), 'bar col'),
        axisIds: elementsOf(group, 'c:axId').flatMap(({ attributes }) => axisId(attributes.val) ?? []),
        series: readSeries(group, chartType === 'scatterChart'),
        options: readOptions(group, chart, resolvers),
      }),
    ]
  })
  // Axes are read from the plot area as a whole, apart from the groups, which refer to them by id.
  const axes = (Object.keys(axisKinds) as (keyof typeof axisKinds)[]).flatMap(name =>
    elementsOf(plotArea, name).flatMap(axis => readAxis(axis, axisKinds[name], resolvers)),
  )
  return withoutMissing<ChartModel>({
    schemaVersion: 1,
    groups,
    axes,
    title: readTitle(childOf(chart, 'c:title')),
    font: readFont(childOf(space, 'c:txPr'), resolvers),
  })
}
