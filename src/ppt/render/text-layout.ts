// Lays a text frame out as measured lines: words are broken where their script allows, tabs and bullets placed, lines
// aligned, and the whole block anchored in its frame. Lengths are pixels from the frame's top left corner, y downwards.

import type { PptCharacterStyle, PptParagraph, PptParagraphStyle, PptTextFrame } from '../model/types'
import { breakLines, type EmptyLine, hasBullet, makeRuler, placeTokens } from './line-breaks'
import { defaultFontSize, fontSizeOf, type TextMeasurement, type TextMeasurer } from './measure'
import { finite } from './safe'
import {
  cutWideWords,
  isSpace,
  measure,
  paragraphWrapFlags,
  scaleStyle,
  type Token,
  tokenize,
  tolerance,
  wrapFlag,
} from './text-tokens'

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
  /**
   * Keeps wrapped text inside its frame: words too wide for a line are cut, and tabs may lead to the next line. Keeps all
   * text clear of its bullet too.
   */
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

const defaultLineHeight = 1.15

/** How a bullet is written before this text: in its own look where it has one. */
export const bulletStyle = ({ bullet }: PptParagraphStyle, text: PptCharacterStyle): PptCharacterStyle => {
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

const placeBullet = (
  style: PptParagraphStyle,
  textStyle: PptCharacterStyle,
  scale: number,
  measurer: TextMeasurer,
): LayoutFragment => {
  const own = scaleStyle(bulletStyle(style, textStyle), scale)
  const text = style.bullet?.text ?? ''
  const x = finite(style.marginLeft) + finite(style.indent)
  return { ...measure(measurer, text, own), text, style: own, x, baseline: 0, bullet: true }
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
  const bullet = hasBullet(style) ? placeBullet(style, firstStyle, scale, measurer) : undefined
  const ruler = makeRuler(style, bullet && staysInside ? bullet.x + bullet.width : undefined)
  const widest = innerWidth - Math.min(ruler.left, ruler.firstLeft)
  const tokens = tokenize(paragraph, scale, measurer)
  const lines = breakLines(
    wraps && staysInside ? cutWideWords(tokens, widest, measurer) : tokens,
    { metrics: measure(measurer, 'Mg', emptyStyle), style: emptyStyle },
    ruler,
    wraps ? innerWidth : Number.POSITIVE_INFINITY,
    Boolean(paragraphWrapFlags(style) & wrapFlag.hangingPunctuation),
    wraps && staysInside,
  )
  return lines.map(({ tokens, empty, first, last }): ParagraphLine => {
    const start = first ? ruler.firstLeft : ruler.left
    const fragments = placeTokens(tokens, ruler, start).map(({ token, x }) => fragmentOf(token, x))
    const end = fragments.reduce((most, { x, width, hanging }) => Math.max(most, hanging ? x : x + width), start)
    const { ascent, descent, advance, isExact } = lineMetrics(fragments, empty)
    // However large its bullet is, a line stays as high as its text.
    if (first && bullet) fragments.unshift(bullet)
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
    const staysInside = Boolean(options.staysInside)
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
