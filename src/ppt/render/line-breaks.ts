// Breaks a paragraph into lines. Tabs lead to the stops of its ruler, and their text stands there as the stop wants it.

import type { PptCharacterStyle, PptParagraphStyle, PptTabStop } from '../model/types'
import type { TextMeasurement } from './measure'
import { finite } from './safe'
import { isHangingMark, type Token, tolerance } from './text-tokens'

const defaultTabSize = 48

/** The distance of a paragraph's tab stops after its own ones. */
export const paragraphDefaultTabSize = ({ defaultTabSize: size }: PptParagraphStyle) =>
  finite(size) > 0 ? size! : defaultTabSize

/** Where a paragraph's lines begin and its tabs lead, from the left edge inside the margins. */
interface Ruler {
  left: number
  firstLeft: number
  nextTab(x: number): PptTabStop
}

/** Whether a paragraph shows its bullet. */
export const hasBullet = ({ bullet, bulletEnabled }: PptParagraphStyle) =>
  bullet !== undefined && bulletEnabled !== false

export const makeRuler = (style: PptParagraphStyle, bulletEnd = 0): Ruler => {
  const left = finite(style.marginLeft)
  const step = paragraphDefaultTabSize(style)
  const ownStops = (style.tabStops ?? [])
    .map(stop => ({ ...stop, position: stop.position + (stop.origin === 'paragraph' ? left : 0) }))
    .filter(({ position }) => Number.isFinite(position))
  // A first line that begins further left than the others has a stop where these begin.
  const hangs = finite(style.indent) < 0
  const stops = [...ownStops, ...(hangs ? [{ position: left, alignment: 'left' as const }] : [])].sort(
    (a, b) => a.position - b.position,
  )
  return {
    left,
    // A bullet takes the place of the first line's indent, and a wide one, such as a long number, more than that.
    firstLeft: hasBullet(style) ? Math.max(left, bulletEnd) : left + finite(style.indent),
    nextTab(x) {
      let low = 0
      let high = stops.length
      while (low < high) {
        const middle = (low + high) >> 1
        if (stops[middle].position > x + 0.01) high = middle
        else low = middle + 1
      }
      return stops[low] ?? { position: (Math.floor(Math.max(0, x) / step) + 1) * step, alignment: 'left' }
    },
  }
}

/** The text between a tab and the next one, which stands at the tab's stop. */
interface TabField {
  left: number
  stop: PptTabStop
  width: number
  decimalWidth: number
  foundDecimal: boolean
}

const openField = (ruler: Ruler, left: number): TabField => ({
  left,
  stop: ruler.nextTab(left),
  width: 0,
  decimalWidth: 0,
  foundDecimal: false,
})

const addToField = (field: TabField, { width, decimalPrefix, hasDecimal }: Token) => {
  field.width += width
  if (field.foundDecimal) return
  field.decimalWidth += decimalPrefix
  field.foundDecimal = hasDecimal
}

const fieldStart = ({ left, stop, width, decimalWidth }: TabField) => {
  const shares = { left: 0, center: width / 2, right: width, decimal: decimalWidth }
  return Math.max(left, stop.position - (shares[stop.alignment] ?? 0))
}

/** What gives a line without text its height: the paragraph's first run, or the break that ended the line. */
export interface EmptyLine {
  metrics: TextMeasurement
  style: PptCharacterStyle
}

interface BrokenLine {
  /** Without the spaces at its end. */
  tokens: Token[]
  empty: EmptyLine
  first: boolean
  last: boolean
}

/** Fills lines one after the other; each is cut at its last place for a break once it is too long. */
export const breakLines = (
  tokens: Token[],
  empty: EmptyLine,
  ruler: Ruler,
  width: number,
  hangs: boolean,
  staysInside: boolean,
) => {
  const lines: BrokenLine[] = []
  let line: Token[] = []
  let breakAt = 0
  let cursor = 0
  let field: TabField | undefined

  const add = (token: Token) => {
    if (token.breakBefore && line.length) breakAt = line.length
    line.push(token)
    if (token.kind === 'tab') {
      field = openField(ruler, cursor)
      cursor = Math.max(cursor, field.stop.position)
    } else if (field) {
      addToField(field, token)
      cursor = fieldStart(field) + field.width
    } else cursor += token.width
  }

  const begin = (rest: Token[]) => {
    line = []
    breakAt = 0
    cursor = lines.length ? ruler.left : ruler.firstLeft
    field = undefined
    for (const token of rest) {
      delete token.hanging
      add(token)
    }
  }

  const end = (ended: Token[], last: boolean) => {
    let length = ended.length
    while (length && ended[length - 1].kind === 'space') length--
    lines.push({ tokens: ended.slice(0, length), empty, first: !lines.length, last })
  }

  begin([])
  for (const token of tokens) {
    if (token.kind === 'break') {
      empty = { metrics: token, style: token.style }
      end(line, false)
      begin([])
      continue
    }
    const isBeyond = staysInside && token.kind === 'tab' && ruler.nextTab(cursor).position > width + tolerance
    if (line.length && (isBeyond || token.startsLine)) {
      end(line, false)
      begin([])
    }
    add(token)
    if (token.kind !== 'text') continue
    while (cursor > width + tolerance) {
      const fitsWithout = line.length > 1 && cursor - token.width <= width + tolerance
      if (hangs && fitsWithout && isHangingMark.test(token.text)) {
        token.hanging = true
        break
      }
      if (!breakAt) break
      const rest = line.slice(breakAt)
      end(line.slice(0, breakAt), false)
      begin(rest)
    }
  }
  end(line, true)
  return lines
}

/** Gives each piece of a line its place from `start` on. Tabs take room but have none. */
export const placeTokens = (tokens: readonly Token[], ruler: Ruler, start: number) => {
  const placed: { token: Token; x: number }[] = []
  let x = start
  for (const [index, token] of tokens.entries()) {
    if (token.kind !== 'tab') {
      placed.push({ token, x })
      x += token.width
      continue
    }
    const field = openField(ruler, x)
    for (let at = index + 1; at < tokens.length && tokens[at].kind !== 'tab'; at++) addToField(field, tokens[at])
    x = fieldStart(field)
  }
  return placed
}
