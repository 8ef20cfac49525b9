// Lists: what stands before their paragraphs, and how far each has counted.

import { integer } from './measures'
import { formatNumber } from './number-formats'
import { type ParagraphFormat, readParagraphFormat } from './paragraph-format'
import { type RunFormat, readRunFormat } from './run-format'
import type { Theme } from './theme'
import { childOf, childValue, elementsOf, findElement, switchOf, type XmlElement } from './xml'

interface ListLevel {
  index: number
  start: number
  format: string
  /** With "%1" for the number of the first level, and so on. */
  text: string
  suffix: string
  align: string
  /** Starts again after a level of this index or less; 0 never does. */
  restart?: number
  isLegal: boolean
  /** The paragraph style that belongs to this level. */
  style?: string
  /** The picture that stands for the bullet. */
  picture?: { part: string; relationship: string }
  paragraph: ParagraphFormat
  run: RunFormat
}

export interface Numbering {
  /** The level that a paragraph stands on; a style that names no level may be named by one. */
  levelOf(reference: NonNullable<ParagraphFormat['numbering']>, style?: string): ListLevel | undefined
  /** Counts one paragraph and gives what stands before it. */
  count(reference: NonNullable<ParagraphFormat['numbering']>): { level: ListLevel; text: string } | undefined
}

/** Newer documents write out how some formats begin: "001, 002, 003, ...". */
const readNumberFormat = (row: XmlElement) => {
  const { 'w:val': name = 'decimal', 'w:format': written = '' } = findElement(row, 'w:numFmt')?.attributes ?? {}
  return name === 'custom' ? (written.split(',')[0] ?? '') : name
}

/** Letters. Every paragraph of a list has its label, and a web view lays out each as a whole. */
const longestLabel = 255

const readLevel = (row: XmlElement, theme: Theme, pictures: Map<string, ListLevel['picture']>): ListLevel => {
  const index = integer(row.attributes['w:ilvl']) ?? 0
  const restart = integer(childValue(row, 'w:lvlRestart'))
  const style = childValue(row, 'w:pStyle')
  const picture = pictures.get(childValue(row, 'w:lvlPicBulletId') ?? '')
  return {
    index,
    start: integer(childValue(row, 'w:start')) ?? 1,
    format: readNumberFormat(row),
    text: (childValue(row, 'w:lvlText') ?? '').slice(0, longestLabel),
    suffix: childValue(row, 'w:suff') ?? 'tab',
    align: childValue(row, 'w:lvlJc') ?? 'left',
    isLegal: switchOf(row, 'w:isLgl') ?? false,
    paragraph: readParagraphFormat(childOf(row, 'w:pPr'), theme),
    run: readRunFormat(childOf(row, 'w:rPr'), theme),
    ...(restart !== undefined && { restart }),
    ...(style !== undefined && { style }),
    ...(picture !== undefined && { picture }),
  }
}

interface NumberingPart {
  name: string
  xml: XmlElement
}

interface List {
  /** Lists of one abstract definition count on together. */
  definition: string
  levels: ListLevel[]
  /** Numbers with which this list starts anew. */
  starts: Map<number, number>
}

const readLists = ({ name: part, xml: root }: NumberingPart, theme: Theme) => {
  const pictures = new Map(
    elementsOf(root, 'w:numPicBullet').map(row => {
      const drawn = findElement(row, 'v:imagedata')?.attributes['r:id']
      const relationship = drawn ?? findElement(row, 'a:blip')?.attributes['r:embed'] ?? ''
      return [row.attributes['w:numPicBulletId'] ?? '', { part, relationship }]
    }),
  )
  const levelsIn = (row: XmlElement | undefined) =>
    elementsOf(row, 'w:lvl').map(level => readLevel(level, theme, pictures))
  const definitions = new Map(
    elementsOf(root, 'w:abstractNum').map(row => [row.attributes['w:abstractNumId'] ?? '', row]),
  )
  /** Lists may share the levels of a list style; the first definition that belongs to one gives them. */
  const definitionsByStyle = new Map<string | undefined, XmlElement>()
  for (const row of definitions.values()) {
    const style = childValue(row, 'w:styleLink')
    if (style !== undefined && !definitionsByStyle.has(style)) definitionsByStyle.set(style, row)
  }

  const lists = new Map<string, List>()
  for (const row of elementsOf(root, 'w:num')) {
    const definition = childValue(row, 'w:abstractNumId') ?? ''
    const abstract = definitions.get(definition)
    const levels = levelsIn(definitionsByStyle.get(childValue(abstract, 'w:numStyleLink')) ?? abstract)
    const starts = new Map<number, number>()
    for (const override of elementsOf(row, 'w:lvlOverride')) {
      const index = integer(override.attributes['w:ilvl']) ?? 0
      const start = integer(childValue(override, 'w:startOverride'))
      if (start !== undefined) starts.set(index, start)
      const [level] = levelsIn(override)
      if (level) levels.splice(levels.findIndex(old => old.index === index) >>> 0, 1, { ...level, index })
    }
    lists.set(row.attributes['w:numId'] ?? '', { definition, levels, starts })
  }
  return lists
}

const textAt = (levels: ListLevel[], level: ListLevel, counts: number[]) =>
  level.text.replace(/%([1-9])/g, (_, digit) => {
    const named = levels.find(({ index }) => index === Number(digit) - 1)
    if (!named) return ''
    return formatNumber(counts[named.index] ?? named.start, level.isLegal ? 'decimal' : named.format)
  })

export const readNumbering = (part: NumberingPart | undefined, theme: Theme): Numbering => {
  const lists = part ? readLists(part, theme) : new Map<string, List>()
  const counted = new Map<string, number[]>()
  const begun = new Set<string>()

  const levelOf: Numbering['levelOf'] = ({ id = '', level }, style) => {
    const levels = lists.get(id)?.levels
    const own = style === undefined ? undefined : levels?.find(row => row.style === style)
    return level === undefined && own ? own : levels?.find(({ index }) => index === (level ?? 0))
  }

  return {
    levelOf,
    count(reference) {
      const list = lists.get(reference.id ?? '')
      const level = levelOf(reference)
      if (!list || !level) return undefined
      const counts = counted.get(list.definition) ?? []
      counted.set(list.definition, counts)
      if (!begun.has(reference.id!)) for (const [index, start] of list.starts) counts[index] = start - 1
      begun.add(reference.id!)

      counts[level.index] = (counts[level.index] ?? level.start - 1) + 1
      for (const { index, restart = index } of list.levels) {
        if (index > level.index && restart > level.index) delete counts[index]
      }
      return { level, text: textAt(list.levels, level, counts) }
    },
  }
}
