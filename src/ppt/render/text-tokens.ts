// Cuts text into the pieces that lines are made of, measured, and knows before which of them a line may begin.

import type { PptCharacterStyle, PptParagraph, PptParagraphStyle } from '../model/types'
import { defaultFontSize, graphemes, type TextMeasurement, type TextMeasurer } from './measure'
import { finite } from './safe'

export interface Token extends TextMeasurement {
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
export const tolerance = 0.1

export const wrapFlag = { eastAsianRules: 1, wholeWords: 2, hangingPunctuation: 4 }

/** A paragraph's line breaking as three bits: those that it doesn't set itself keep words whole, by East Asian rules. */
export const paragraphWrapFlags = ({ wrapFlags, wrapFlagsMask }: PptParagraphStyle) => {
  const mask = (wrapFlagsMask ?? (wrapFlags === undefined ? 0 : 7)) & 7
  return ((wrapFlags ?? 0) & mask) | (3 & ~mask)
}

export const eastAsian = /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\uff00-\uffef\u{20000}-\u{3134f}]/u

const closingMarks =
  '\\])}\u3001\u3002\uff0c\uff0e\uff01\uff1f\uff1a\uff1b\uff05\u2030\u3009\u300b\u300d\u300f\u3011\u3015\u3017\u3019\u301b\u2019\u201d!?;:,%'
const startsClosing = new RegExp(`^[${closingMarks}]`)
const endsOpening = /[[({\u3008\u300a\u300c\u300e\u3010\u3014\u3016\u3018\u301a\u2018\u201c]$/
export const isHangingMark =
  /^[\u3001\u3002\uff0c\uff0e\uff01\uff1f\uff1a\uff1b\u3009\u300b\u300d\u300f\u3011\u3015\u3017\u3019\u301b\u2019\u201d]$/
const spaces = ' \u1680\u2000-\u2006\u2008-\u200a\u205f\u3000'
export const isSpace = new RegExp(`^[${spaces}]+$`)
const endsBreakable = new RegExp(`[${spaces}\\t\\-\u2010/]$`)
const isBreakableMark = /^[-\u2010/]$/
const isLineBreak = /^[\n\r\v]/
const startsJoined = /^[\u00a0\u202f\u2060\ufeff]/
const endsJoined = /[\u00a0\u202f\u2060\ufeff]$/

/** German, French, Italian, Russian, Portuguese and Spanish. */
const commaLanguages = new Set([1031, 1036, 1040, 1049, 1046, 2070, 1034, 3082])

const decimalMark = ({ language, alternateLanguage }: PptCharacterStyle) =>
  commaLanguages.has(language ?? alternateLanguage ?? 0) ? ',' : '.'

export const scaleStyle = (style: PptCharacterStyle, scale: number): PptCharacterStyle => ({
  ...style,
  fontSize: Math.max(0.1, finite(style.fontSize, defaultFontSize) * scale),
  ...(style.letterSpacing !== undefined && { letterSpacing: style.letterSpacing * scale }),
})

/** A measurement without the odd values that a measurer may give. */
export const measure = (measurer: TextMeasurer, text: string, style: PptCharacterStyle): TextMeasurement => {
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

export const tokenize = ({ runs, style: paragraph }: PptParagraph, scale: number, measurer: TextMeasurer) => {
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
export const cutWideWords = (tokens: Token[], width: number, measurer: TextMeasurer) =>
  tokens.flatMap(token => {
    if (token.kind !== 'text' || token.width <= width + tolerance) return token
    return graphemes(token.text).map((text, index): Token => {
      const metrics = measure(measurer, text, token.style)
      const own = { ...token, ...metrics, text, hasDecimal: false, decimalPrefix: metrics.width }
      return index ? { ...own, breakBefore: true } : { ...own, ...(token.breakBefore && { startsLine: true }) }
    })
  })
