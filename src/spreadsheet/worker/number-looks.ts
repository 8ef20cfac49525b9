// What a number format says of a number beyond its characters: "[Red]" colours them, and "*" pushes them apart.
import { INDEXED_PALETTE } from './colors'
import { formatCode, formatValue } from './number-formats'

export interface NumberLook {
  /** "#" and six digits. */
  color?: string
  /** The number fills its cell: so many characters stand at the left edge, the others at the right one. */
  lead?: number
}

interface Section {
  look: NumberLook
  /** Whether the section is for a number, where it says so itself. */
  isFor?: (value: number) => boolean
}

/** In the order of the palette. */
const colorNames = ['black', 'white', 'red', 'green', 'blue', 'yellow', 'magenta', 'cyan']

const tokenPattern = /"[^"]*"|\[[^\]]*\]|[\\_*][\s\S]|[\s\S]/g

const readColor = (token: string) => {
  const number = /^\[color ?(\d+)\]$/i.exec(token)?.[1]
  const place = number ? Number(number) + 7 : colorNames.indexOf(token.slice(1, -1).toLowerCase())
  return place < 0 ? undefined : `#${INDEXED_PALETTE[place] ?? '000000'}`
}

const readLead = (tokens: readonly string[]) => {
  const gap = tokens.findIndex(token => /^\*[\s\S]/.test(token))
  const before = tokens.slice(0, Math.max(0, gap))
  // Where a part of the value stands before the gap, it lies elsewhere in each number.
  return gap < 0 || before.some(token => /^[a-z\d#?@]$/i.test(token))
    ? undefined
    : formatValue(`${before.join('')}""`, 0, false).length
}

const comparisons: Record<string, (value: number, limit: number) => boolean> = {
  '<': (value, limit) => value < limit,
  '>': (value, limit) => value > limit,
  '=': (value, limit) => value === limit,
  '<=': (value, limit) => value <= limit,
  '>=': (value, limit) => value >= limit,
  '<>': (value, limit) => value !== limit,
}

const readSection = (tokens: readonly string[]): Section => {
  const brackets = tokens.filter(token => token.length > 1 && token[0] === '[')
  const color = brackets.map(readColor).find(found => found)
  const [, sign = '', limit] = brackets.map(token => /^\[([<>=]+)(.+)\]$/.exec(token)).find(found => found) ?? []
  const compare = comparisons[sign]
  return {
    look: { color, lead: readLead(tokens) },
    isFor: compare && (value => compare(value, Number(limit))),
  }
}

const readSections = (code: string) => {
  const sections: string[][] = [[]]
  for (const [token] of code.matchAll(tokenPattern)) {
    if (token === ';') sections.push([])
    else sections[sections.length - 1].push(token)
  }
  try {
    return sections.map(readSection)
  } catch {
    return [] // A format that makes no sense shows the number plainly.
  }
}

const known = new Map<string, Section[]>()

/** The look that a format, or the built-in one of an id, gives to a number. */
export const numberLook = (format: string | number, value: number): NumberLook => {
  const code = formatCode(format)
  if (!/[[*]/.test(code)) return {}
  const sections = known.get(code) ?? readSections(code)
  known.set(code, sections)
  const [positive, negative = positive, zero = positive] = sections
  const section = sections.some(({ isFor }) => isFor)
    ? sections.find(({ isFor }) => !isFor || isFor(value))
    : value > 0
      ? positive
      : value < 0
        ? negative
        : zero
  const { color, lead } = section?.look ?? {}
  // A section for all numbers has no sign of its own.
  return { color, lead: lead !== undefined && value < 0 && sections.length === 1 ? lead + 1 : lead }
}
