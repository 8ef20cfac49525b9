// Lays a text frame out as measured lines: words are broken where their script allows, tabs and bullets placed, lines
// aligned, and the whole block anchored in its frame. Lengths are pixels from the frame's top left corner, y downwards.

import type { PptCharacterStyle, PptParagraph, PptParagraphStyle, PptTabStop, PptTextFrame } from '../model/types'
import { defaultFontSize, fontSizeOf, graphemes, type TextMeasurement, type TextMeasurer } from './measure'
import { finite } from './safe'

export interface TextLayoutOptions {
  /** The frame with its margins. */
  width: number
  height: number
  measurer: TextMeasurer
  /** What font sizes are multiplied by, from 0.05 to 1. */
  scale?: number | undefined
  /** How far "shrink" may go. */
  minScale?: number | undefined
  lineSpacingScale?: number | undefined
  autofit?: PptTextFrame['autofit'] | undefined
  /** Keeps wrapped text inside its frame: words too wide for a line are cut, and tabs may lead to the next line. */
  staysInside?: boolean | undefined
}

export interface TextLayout {
  lines: LayoutLine[]
  width: number
  /** The frame's height, grown to its text where it resizes. */
  height: number
  /** What all lines and the margins above and below them take. */
  requiredHeight: number
  scale: number
  overflowX: boolean
  overflowY: boolean
  /** Line spacing came from font sizes, for want of the fonts' own. */
  lineMetricsApproximate: boolean
}

export interface LayoutLine {
  /** The bullet first, then from left to right. */
  fragments: LayoutFragment[]
  y: number
  height: number
  baseline: number
  paragraphIndex: number
  /** From the line's start to the end of its text, before it was aligned. */
  width: number
  /** Ends its paragraph. */
  last: boolean
}

export interface LayoutFragment extends TextMeasurement {
  text: string
  style: PptCharacterStyle
  x: number
  baseline: number
  bullet?: true
  /** Punctuation that stands beyond the line's end. */
  hanging?: true
}

interface Token extends TextMeasurement {
  text: string
  style: PptCharacterStyle
  kind: 'text' | 'space' | 'tab' | 'break'
  /** A line may begin with it. */
  breakBefore: boolean
  hasDecimal: boolean
  /** The width before the decimal mark, or all of it. */
  decimalPrefix: number
  hanging?: true
  /** The start of a word that is too wide for any line. */
  startsLine?: true
}

/** How far a line may pass the frame's edge before that counts. */
const tolerance = 0.1

const defaultTabSize = 48
const defaultLineHeight = 1.15

export const wrapFlag = { eastAsianRules: 1, wholeWords: 2, hangingPunctuation: 4 }

/** A paragraph's line breaking as three bits: those that it doesn't set itself keep words whole, by East Asian rules. */
export const paragraphWrapFlags = ({ wrapFlags, wrapFlagsMask }: PptParagraphStyle) => {
  const mask = (wrapFlagsMask ?? (wrapFlags === undefined ? 0 : 7)) & 7
  return ((wrapFlags ?? 0) & mask) | (3 & ~mask)
}

/** The distance of a paragraph's tab stops after its own ones. */
export const paragraphDefaultTabSize = ({ defaultTabSize: size }: PptParagraphStyle) =>
  finite(size) > 0 ? size! : defaultTabSize

export const eastAsian = /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\uff00-\uffef\u{20000}-\u{3134f}]/u

const closingMarks =
  '\\])}\u3001\u3002\uff0c\uff0e\uff01\uff1f\uff1a\uff1b\uff05\u2030\u3009\u300b\u300d\u300f\u3011\u3015\u3017\u3019\u301b\u2019\u201d!?;:,%'
const startsClosing = new RegExp(`^[${closingMarks}]`)
const endsOpening = /[[({\u3008\u300a\u300c\u300e\u3010\u3014\u3016\u3018\u301a\u2018\u201c]$/
const isHangingMark =
  /^[\u3001\u3002\uff0c\uff0e\uff01\uff1f\uff1a\uff1b\u3009\u300b\u300d\u300f\u3011\u3015\u3017\u3019\u301b\u2019\u201d]$/
const spaces = ' \u1680\u2000-\u2006\u2008-\u200a\u205f\u3000'
const isSpace = new RegExp(`^[${spaces}]+$`)
const endsBreakable = new RegExp(`[${spaces}\\t\\-\u2010/]$`)
const isBreakableMark = /^[-\u2010/]$/
const isLineBreak = /^[\n\r\v]/
const startsJoined = /^[\u00a0\u202f\u2060\ufeff]/
const endsJoined = /[\u00a0\u202f\u2060\ufeff]$/

/** German, French, Italian, Russian, Portuguese and Spanish. */
const commaLanguages = new Set([1031, 1036, 1040, 1049, 1046, 2070, 1034, 3082])

const decimalMark = ({ language, alternateLanguage }: PptCharacterStyle) =>
  commaLanguages.has(language ?? alternateLanguage ?? 0) ? ',' : '.'

const scaleStyle = (style: PptCharacterStyle, scale: number): PptCharacterStyle => ({
  ...style,
  fontSize: Math.max(0.1, finite(style.fontSize, defaultFontSize) * scale),
  ...(style.letterSpacing !== undefined && { letterSpacing: style.letterSpacing * scale }),
})

/** A measurement without the odd values that a measurer may give. */
const measure = (measurer: TextMeasurer, text: string, style: PptCharacterStyle): TextMeasurement => {
  const { width, ascent, descent, lineHeight, stretch } = measurer.measure(text, style)
  const size = finite(style.fontSize, defaultFontSize)
  return {
    width: Math.max(0, finite(width)),
    ascent: Math.max(0, finite(ascent, size * 0.8)),
    descent: Math.max(0, finite(descent, size * 0.2)),
    ...(finite(lineHeight) > 0 && { lineHeight }),
    ...(finite(stretch) > 0 && { stretch }),
  }
}

/** A run cut into pieces that are measured on their own. */
const splitRun = (text: string, splitsWords: boolean) => {
  const pieces: { text: string; kind: Token['kind'] }[] = []
  let word = ''
  const push = (piece: string, kind: Token['kind']) => {
    if (word) pieces.push({ text: word, kind: 'text' })
    word = ''
    if (piece) pieces.push({ text: piece, kind })
  }
  for (const character of graphemes(text)) {
    if (character === '\t') push(character, 'tab')
    else if (isLineBreak.test(character)) push(character, 'break')
    else if (isSpace.test(character)) push(character, 'space')
    else if (
      splitsWords ||
      eastAsian.test(character) ||
      startsClosing.test(character) ||
      endsOpening.test(character) ||
      isBreakableMark.test(character)
    ) {
      push(character, 'text')
    } else word += character
  }
  push('', 'text')
  return pieces
}

const tokenize = ({ runs, style: paragraph }: PptParagraph, scale: number, measurer: TextMeasurer) => {
  const flags = paragraphWrapFlags(paragraph)
  const breaksWords = !(flags & wrapFlag.wholeWords)
  const hasRules = Boolean(flags & wrapFlag.eastAsianRules)
  const hasDecimalStop = Boolean(paragraph.tabStops?.some(({ alignment }) => alignment === 'decimal'))

  const mayBreak = (previous: string, next: string) =>
    (breaksWords || endsBreakable.test(previous) || eastAsian.test(previous) || eastAsian.test(next)) &&
    !(hasRules && (startsClosing.test(next) || endsOpening.test(previous))) &&
    !endsJoined.test(previous) &&
    !startsJoined.test(next)

  const tokens: Token[] = []
  for (const run of runs) {
    const style = scaleStyle(run.style, scale)
    const eastAsianStyle = style.eastAsianFontFamily ? { ...style, fontFamily: style.eastAsianFontFamily } : style
    for (const { text, kind } of splitRun(run.text, breaksWords || paragraph.alignment === 'distributed')) {
      const own = eastAsian.test(text) ? eastAsianStyle : style
      const metrics = measure(measurer, kind === 'text' || kind === 'space' ? text : '', own)
      const mark = hasDecimalStop ? text.indexOf(decimalMark(own)) : -1
      const previous = tokens[tokens.length - 1]
      tokens.push({
        ...metrics,
        text,
        style: own,
        kind,
        breakBefore: previous !== undefined && mayBreak(previous.text, text),
        hasDecimal: mark >= 0,
        decimalPrefix: mark < 0 ? metrics.width : measure(measurer, text.slice(0, mark), own).width,
      })
    }
  }
  return tokens
}

/** Cuts the words that are wider than a line into their letters. */
const cutWideWords = (tokens: Token[], width: number, measurer: TextMeasurer) =>
  tokens.flatMap(token => {
    if (token.kind !== 'text' || token.width <= width + tolerance) return token
    return graphemes(token.text).map((text, index): Token => {
      const metrics = measure(measurer, text, token.style)
      const own = { ...token, ...metrics, text, hasDecimal: false, decimalPrefix: metrics.width }
      return index ? { ...own, breakBefore: true } : { ...own, ...(token.breakBefore && { startsLine: true }) }
    })
  })

/** Where a paragraph's lines begin and its tabs lead, from the left edge inside the margins. */
interface Ruler {
  left: number
  firstLeft: number
  nextTab(x: number): PptTabStop
}

/** Whether a paragraph shows its bullet. */
export const hasBullet = ({ bullet, bulletEnabled }: PptParagraphStyle) =>
  bullet !== undefined && bulletEnabled !== false

const makeRuler = (style: PptParagraphStyle): Ruler => {
  const left = finite(style.marginLeft)
  const step = paragraphDefaultTabSize(style)
  const stops = (style.tabStops ?? [])
    .map(stop => ({ ...stop, position: stop.position + (stop.origin === 'paragraph' ? left : 0) }))
    .filter(({ position }) => Number.isFinite(position))
    .sort((a, b) => a.position - b.position)
  return {
    left,
    // A bullet takes the place of the first line's indent.
    firstLeft: hasBullet(style) ? left : left + finite(style.indent),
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
interface EmptyLine {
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
const breakLines = (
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

const bulletStyle = ({ bullet }: PptParagraphStyle, text: PptCharacterStyle): PptCharacterStyle => {
  const colorIndex = bullet?.color ? bullet.colorIndex : (bullet?.colorIndex ?? text.colorIndex)
  // A bullet is neither underlined nor part of a link.
  const { colorIndex: _, underline: __, strike: ___, hyperlink: ____, ...style } = text
  return {
    ...style,
    ...(bullet?.fontFamily && { fontFamily: bullet.fontFamily }),
    fontSize: bullet?.size ?? finite(text.fontSize, defaultFontSize) * (bullet?.sizePercent ?? 1),
    ...(bullet?.color && { color: bullet.color }),
    ...(colorIndex !== undefined && { colorIndex }),
  }
}

const fragmentOf = (
  { text, style, width, ascent, descent, lineHeight, stretch, hanging }: Token,
  x: number,
): LayoutFragment => ({
  text,
  style,
  x,
  width,
  ascent,
  descent,
  baseline: 0,
  ...(lineHeight !== undefined && { lineHeight }),
  ...(stretch !== undefined && { stretch }),
  ...(hanging && { hanging }),
})

/** Gives each piece of a line its place, tabs done. */
const arrange = (tokens: Token[], ruler: Ruler, start: number) => {
  const fragments: LayoutFragment[] = []
  let x = start
  for (const [index, token] of tokens.entries()) {
    if (token.kind !== 'tab') {
      fragments.push(fragmentOf(token, x))
      x += token.width
      continue
    }
    const field = openField(ruler, x)
    for (let at = index + 1; at < tokens.length && tokens[at].kind !== 'tab'; at++) addToField(field, tokens[at])
    x = fieldStart(field)
  }
  return fragments
}

/** Moves a line's text to where its paragraph wants it, `free` pixels being left. */
const align = (
  fragments: LayoutFragment[],
  alignment: PptParagraphStyle['alignment'],
  free: number,
  hasTab: boolean,
  last: boolean,
) => {
  if (free <= 0) return
  const text = fragments.filter(({ bullet }) => !bullet)
  if (alignment === 'right' || alignment === 'center') {
    for (const fragment of fragments) fragment.x += alignment === 'right' ? free : free / 2
  } else if (alignment === 'distributed' && !hasTab) {
    const gaps = text.filter(({ hanging }) => !hanging).length - 1
    if (gaps < 1) return
    for (const [index, fragment] of text.entries()) fragment.x += (free / gaps) * Math.min(index, gaps)
  } else if (alignment === 'justify' && !last && !hasTab) {
    const spaceCount = text.filter(fragment => isSpace.test(fragment.text)).length
    let moved = 0
    for (const fragment of text) {
      fragment.x += moved
      if (!isSpace.test(fragment.text)) continue
      fragment.width += free / spaceCount
      moved += free / spaceCount
    }
  }
}

const shiftOf = ({ style }: LayoutFragment) => (fontSizeOf(style) * finite(style.baseline)) / 100

/** The height that a line's text takes, and where it stands in it. */
const lineMetrics = (fragments: LayoutFragment[], { metrics, style }: EmptyLine) => {
  if (!fragments.length) {
    const { ascent, descent, lineHeight } = metrics
    return { ascent, descent, advance: lineHeight ?? fontSizeOf(style), isExact: lineHeight !== undefined }
  }
  const largest = (value: (fragment: LayoutFragment) => number) =>
    fragments.reduce((most, fragment) => Math.max(most, value(fragment)), -Infinity)
  return {
    ascent: largest(fragment => fragment.ascent + shiftOf(fragment)),
    descent: largest(fragment => fragment.descent - shiftOf(fragment)),
    advance: largest(fragment => fragment.lineHeight ?? fontSizeOf(fragment.style)),
    isExact: fragments.every(({ lineHeight }) => lineHeight !== undefined),
  }
}

/** Where a piece of text stands in its line when sizes differ. */
const baselineOf = (
  { ascent, descent }: LayoutFragment,
  { y, height, baseline }: LayoutLine,
  fontAlignment: number | undefined,
) => {
  if (fontAlignment === 1) return y + ascent
  if (fontAlignment === 2) return y + (height - ascent - descent) / 2 + ascent
  return fontAlignment === 3 ? y + height - descent : baseline
}

/** The room before or after a paragraph: a length, or a share of its line. */
const spacing = (length: number | undefined, share: number | undefined, scale: number, lineHeight: number) =>
  Math.max(0, length === undefined ? finite(share) * lineHeight : finite(length) * scale)

interface ParagraphLine {
  fragments: LayoutFragment[]
  width: number
  /** Where its text ended before it was aligned. */
  end: number
  height: number
  ascent: number
  descent: number
  last: boolean
  isApproximate: boolean
}

/** A paragraph's lines, their fragments in place from left to right but not yet from top to bottom. */
const layoutParagraph = (
  paragraph: PptParagraph,
  innerWidth: number,
  wraps: boolean,
  scale: number,
  measurer: TextMeasurer,
  staysInside: boolean,
) => {
  const { runs, style } = paragraph
  const firstStyle = runs[0]?.style ?? {}
  const emptyStyle = scaleStyle(firstStyle, scale)
  const ruler = makeRuler(style)
  const tokens = tokenize(paragraph, scale, measurer)
  const lines = breakLines(
    staysInside ? cutWideWords(tokens, innerWidth - ruler.left, measurer) : tokens,
    { metrics: measure(measurer, 'Mg', emptyStyle), style: emptyStyle },
    ruler,
    wraps ? innerWidth : Number.POSITIVE_INFINITY,
    Boolean(paragraphWrapFlags(style) & wrapFlag.hangingPunctuation),
    staysInside,
  )
  return lines.map(({ tokens, empty, first, last }): ParagraphLine => {
    const start = first ? ruler.firstLeft : ruler.left
    const fragments = arrange(tokens, ruler, start)
    const end = fragments.reduce((most, { x, width, hanging }) => Math.max(most, hanging ? x : x + width), start)
    const { ascent, descent, advance, isExact } = lineMetrics(fragments, empty)
    // However large its bullet is, a line stays as high as its text.
    if (first && hasBullet(style)) {
      const own = scaleStyle(bulletStyle(style, firstStyle), scale)
      const text = style.bullet?.text ?? ''
      const x = ruler.left + finite(style.indent)
      fragments.unshift({ ...measure(measurer, text, own), text, style: own, x, baseline: 0, bullet: true })
    }
    const isRelative = style.lineHeightPoints === undefined
    const height = isRelative
      ? advance * Math.max(0.1, finite(style.lineHeight, defaultLineHeight))
      : Math.max(0.1, finite(style.lineHeightPoints) * scale)
    const hasTab = tokens.some(({ kind }) => kind === 'tab')
    align(fragments, style.alignment, innerWidth - end, hasTab, last)
    const width = Math.max(0, end - start)
    return { fragments, width, end, height, ascent, descent, last, isApproximate: isRelative && !isExact }
  })
}

const layoutOnce = (frame: PptTextFrame, options: TextLayoutOptions, scale: number): TextLayout => {
  const { left, top, right, bottom } = frame.margins
  const innerWidth = Math.max(0, options.width - left - right)
  const lineScale = Math.max(0.01, finite(options.lineSpacingScale, 1))
  const lines: LayoutLine[] = []
  let y = 0
  let overflowX = false
  let lineMetricsApproximate = false
  for (const [paragraphIndex, paragraph] of frame.paragraphs.entries()) {
    const { style } = paragraph
    const staysInside = frame.wrap && Boolean(options.staysInside)
    const own = layoutParagraph(paragraph, innerWidth, frame.wrap, scale, options.measurer, staysInside)
    y += spacing(style.spaceBefore, style.spaceBeforePercent, scale, own[0].height * lineScale)
    for (const { fragments, width, end, ascent, descent, last, ...line } of own) {
      const height = line.height * lineScale
      const baseline = y + (height - ascent - descent) / 2 + ascent
      const placed = { fragments, y, height, baseline, paragraphIndex, width, last }
      for (const fragment of fragments) fragment.baseline = baselineOf(fragment, placed, style.fontAlignment)
      lines.push(placed)
      y += height
      overflowX ||= end > innerWidth + tolerance
      lineMetricsApproximate ||= line.isApproximate
    }
    y += spacing(style.spaceAfter, style.spaceAfterPercent, scale, own[own.length - 1].height * lineScale)
  }

  const requiredHeight = y + top + bottom
  const resizes = options.autofit === 'resize'
  const height = resizes ? Math.max(options.height, requiredHeight) : options.height
  const overflowY = !resizes && y > Math.max(0, height - top - bottom) + tolerance
  const offset = top + Math.max(0, height - requiredHeight) * (anchors[frame.verticalAlignment] ?? 0)
  for (const line of lines) {
    line.y += offset
    line.baseline += offset
    for (const fragment of line.fragments) {
      fragment.x += left
      fragment.baseline += offset
    }
  }
  return { lines, width: options.width, height, requiredHeight, scale, overflowX, overflowY, lineMetricsApproximate }
}

/** Which share of the free height lies above the text. */
const anchors = { top: 0, middle: 0.5, bottom: 1 }

const shrinkSteps = 10

/** Lays the frame's text out; where it shrinks to fit, at the largest font scale at which it does. */
export const layoutText = (frame: PptTextFrame, options: TextLayoutOptions): TextLayout => {
  const overflows = (layout: TextLayout) => layout.overflowX || layout.overflowY
  let high = Math.min(1, Math.max(0.05, finite(options.scale, 1)))
  const initial = layoutOnce(frame, options, high)
  if (options.autofit !== 'shrink' || !overflows(initial)) return initial
  let low = Math.min(high, Math.max(0.05, finite(options.minScale, 0.2)))
  let best = layoutOnce(frame, options, low)
  if (overflows(best)) return best
  for (let step = 0; step < shrinkSteps; step++) {
    const middle = (low + high) / 2
    const layout = layoutOnce(frame, options, middle)
    if (overflows(layout)) high = middle
    else {
      low = middle
      best = layout
    }
  }
  return best
}
