// Sections: paper, margins, columns, and what stands above and below the text.

import type { ThemeColors } from './colors'
import { fromTwips, integer } from './measures'
import { type Border, readBorders } from './shading'
import { childOf, childValue, elementsOf, switchOf, type XmlElement } from './xml'

export interface Paper {
  width: number
  height: number
  top: number
  right: number
  bottom: number
  left: number
  /** Distance of the running head and foot from the paper's edges. */
  header: number
  footer: number
}

export type RunningKind = 'default' | 'first' | 'even'

export interface Columns {
  count: number
  gap: number
  hasLine: boolean
  /** Where they differ. */
  widths?: number[]
}

export interface Section {
  /** How it begins, such as "nextPage" or "continuous". */
  type: string
  paper: Paper
  columns: Columns
  /** Distance of text lines that keep to a grid. */
  grid?: number
  /** Relationships of the running heads and feet. */
  headers: Partial<Record<RunningKind, string>>
  footers: Partial<Record<RunningKind, string>>
  hasTitlePage: boolean
  firstNumber?: number
  numberFormat?: string
  borders: Partial<Record<'top' | 'right' | 'bottom' | 'left', Border>>
  /** What the distance of the borders is counted from. */
  bordersFrom: 'page' | 'text'
  /** Where the text stands on a page that it doesn't fill. */
  verticalAlign?: string
}

const a4: Paper = { width: 793.7, height: 1122.5, top: 96, right: 96, bottom: 96, left: 96, header: 47.2, footer: 47.2 }

const readPaper = (properties: XmlElement | undefined): Paper => {
  const size = childOf(properties, 'w:pgSz')?.attributes ?? {}
  const margins = childOf(properties, 'w:pgMar')?.attributes ?? {}
  const positive = (value: string | undefined, fallback: number) => {
    const length = fromTwips(value)
    return length && length > 0 ? length : fallback
  }
  const margin = (value: string | undefined, fallback: number) => Math.abs(fromTwips(value) ?? fallback)
  const width = positive(size['w:w'], a4.width)
  const left = margin(margins['w:left'], a4.left) + (fromTwips(margins['w:gutter']) ?? 0)
  const right = margin(margins['w:right'], a4.right)
  // Margins that leave no room for text are a mistake.
  const isSound = width - left - right > 24
  return {
    width,
    height: positive(size['w:h'], a4.height),
    top: margin(margins['w:top'], a4.top),
    right: isSound ? right : 24,
    bottom: margin(margins['w:bottom'], a4.bottom),
    left: isSound ? left : 24,
    header: margin(margins['w:header'], a4.header),
    footer: margin(margins['w:footer'], a4.footer),
  }
}

const readRunning = (properties: XmlElement | undefined, name: string) => {
  const references: Section['headers'] = {}
  for (const { attributes } of elementsOf(properties, name)) {
    references[(attributes['w:type'] ?? 'default') as RunningKind] = attributes['r:id'] ?? ''
  }
  return references
}

const readColumns = (element: XmlElement | undefined): Columns => {
  const columns = elementsOf(element, 'w:col').map(({ attributes }) => attributes)
  const count = Math.max(1, Math.min(12, integer(element?.attributes['w:num']) ?? 1))
  const widths = columns.map(column => fromTwips(column['w:w']) ?? 0)
  const areUneven = count > 1 && widths.length === count && Math.max(...widths) - Math.min(...widths) > 8
  return {
    count,
    gap: fromTwips((areUneven ? columns[0] : element?.attributes)?.['w:space']) ?? 48,
    hasLine: /^(?:1|true|on)$/.test(element?.attributes['w:sep'] ?? ''),
    ...(areUneven && { widths }),
  }
}

const borderSides = { 'w:top': 'top', 'w:right': 'right', 'w:bottom': 'bottom', 'w:left': 'left' } as const

/** Reads section properties. Running heads and feet that it does not name are those of the section before. */
export const readSection = (
  properties: XmlElement | undefined,
  before: Section | undefined,
  theme: ThemeColors,
): Section => {
  const grid = childOf(properties, 'w:docGrid')?.attributes ?? {}
  const numbers = childOf(properties, 'w:pgNumType')?.attributes ?? {}
  const pitch = /^(?:lines|linesAndChars|snapToChars)$/.test(grid['w:type'] ?? '') && fromTwips(grid['w:linePitch'])
  const firstNumber = integer(numbers['w:start'])
  const verticalAlign = childValue(properties, 'w:vAlign')
  return {
    type: childValue(properties, 'w:type') ?? 'nextPage',
    paper: readPaper(properties),
    columns: readColumns(childOf(properties, 'w:cols')),
    headers: { ...before?.headers, ...readRunning(properties, 'w:headerReference') },
    footers: { ...before?.footers, ...readRunning(properties, 'w:footerReference') },
    hasTitlePage: switchOf(properties, 'w:titlePg') ?? false,
    borders: readBorders(childOf(properties, 'w:pgBorders'), borderSides, theme),
    bordersFrom: childOf(properties, 'w:pgBorders')?.attributes['w:offsetFrom'] === 'page' ? 'page' : 'text',
    ...(pitch && pitch > 4 && { grid: pitch }),
    ...(firstNumber !== undefined && { firstNumber }),
    ...(numbers['w:fmt'] !== undefined && { numberFormat: numbers['w:fmt'] }),
    ...(verticalAlign !== undefined && { verticalAlign }),
  }
}
