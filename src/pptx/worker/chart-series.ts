// The numbers and labels of a chart, lined up by the index that the part gives each point.

import { childOf, elementsOf, textOf, type XmlElement } from './xml'

export interface SeriesRecord {
  key: string
  values: { x: string | number | null; y: number | null }[]
  /** Labels by position; empty for points that have an x value of their own. */
  xlabels: Record<number, string>
  /** Labels on several levels: for each, by index. */
  categoryLevels?: Record<number, string>[]
}

type Points = Map<number, string>

const readPoints = (cache: XmlElement | undefined): Points => {
  const points: Points = new Map()
  for (const point of elementsOf(cache, 'c:pt')) {
    const { idx } = point.attributes
    const index = /^\d+$/.test(idx ?? '') ? Number(idx) : Number.NaN
    const value = childOf(point, 'c:v')
    if (Number.isSafeInteger(index)) points.set(index, elementsOf(value).length ? '' : textOf(value))
  }
  return points
}

const readLevels = (source: XmlElement | undefined) =>
  elementsOf(childOf(source, 'c:multiLvlStrRef', 'c:multiLvlStrCache'), 'c:lvl').map(readPoints)

const indexesOf = (sources: Points[]) =>
  [...new Set(sources.flatMap(points => [...points.keys()]))].sort((one, other) => one - other)

/**
 * The labels of each index from the outermost level to the innermost. An outer label spans the points up to the next.
 * Indexes have to ascend.
 */
const joinCategoryLevels = (levels: Points[], indexes: number[]): Points => {
  const spanning: string[] = []
  return new Map(
    indexes.map(index => {
      for (const [level, points] of levels.entries()) {
        spanning[level] = points.get(index) ?? (level ? (spanning[level] ?? '') : '')
      }
      return [index, [...spanning].reverse().filter(Boolean).join(' / ')]
    }),
  )
}

/** The points of a data source such as `c:cat` or `c:val`, by index. */
export const readPointValues = (source: XmlElement | undefined): Points => {
  const levels = readLevels(source)
  if (levels.length) return joinCategoryLevels(levels, indexesOf(levels))
  const cache =
    childOf(source, 'c:strRef', 'c:strCache') ??
    childOf(source, 'c:strLit') ??
    childOf(source, 'c:numRef', 'c:numCache') ??
    childOf(source, 'c:numLit')
  return readPoints(cache)
}

const numberAt = (points: Points, index: number) => {
  const text = points.get(index)
  return text?.trim() && Number.isFinite(Number(text)) ? Number(text) : null
}

const readKey = (series: XmlElement, position: number) => {
  const name = childOf(series, 'c:tx')
  const own = childOf(name, 'c:v')
  return own ? textOf(own) : (readPointValues(name).get(0) ?? String(position))
}

const readScatter = (series: XmlElement, position: number): SeriesRecord => {
  const [x, y] = [readPointValues(childOf(series, 'c:xVal')), readPointValues(childOf(series, 'c:yVal'))]
  const values = indexesOf([x, y]).map(index => ({ x: numberAt(x, index), y: numberAt(y, index) }))
  return { key: readKey(series, position), values, xlabels: {} }
}

const readCategories = (all: XmlElement[]): SeriesRecord[] => {
  const sources = all.map(series => {
    const levels = readLevels(childOf(series, 'c:cat'))
    const values = readPointValues(childOf(series, 'c:val'))
    const labels = levels.length
      ? joinCategoryLevels(levels, indexesOf([...levels, values]))
      : readPointValues(childOf(series, 'c:cat'))
    return { levels, values, labels }
  })
  const indexes = indexesOf(sources.flatMap(({ values, labels }) => [labels, values]))
  const labelOf = (index: number) => sources.find(({ labels }) => labels.has(index))?.labels.get(index) ?? String(index)
  const xlabels = Object.fromEntries(indexes.map((index, position) => [position, labelOf(index)]))
  return sources.map(({ levels, values }, position) => ({
    key: readKey(all[position], position),
    values: indexes.map(index => ({ x: String(index), y: numberAt(values, index) })),
    xlabels,
    ...(levels.length && { categoryLevels: levels.map(level => Object.fromEntries(level)) }),
  }))
}

/** The series of a chart group. */
export const readSeries = (group: XmlElement, isScatter: boolean): SeriesRecord[] => {
  const all = elementsOf(group, 'c:ser')
  return isScatter || (all.length === 1 && childOf(all[0], 'c:xVal')) ? all.map(readScatter) : readCategories(all)
}
