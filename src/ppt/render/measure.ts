// How wide and high text is, as the web view's canvas measures it.

import type { PptCharacterStyle } from '../model/types'
import { finite } from './safe'

export interface TextMeasurement {
  width: number
  /** How far the font reaches above and below its baseline. */
  ascent: number
  descent: number
  /** From one line to the next, where it is known. */
  lineHeight?: number
  /** How much narrower than the font at hand its letters are to be drawn, as a factor. */
  stretch?: number
  /** How far the letters themselves reach above and below the baseline, where it is known. */
  ink?: { ascent: number; descent: number }
}

export interface TextMeasurer {
  /** The answer may be shared: it is not to be changed. */
  measure(text: string, style: PptCharacterStyle): TextMeasurement
  /** Forgets what was measured. */
  clear(): void
}

export const defaultFontSize = 24

export const fontSizeOf = (style: PptCharacterStyle) => Math.max(0.1, finite(style.fontSize, defaultFontSize))

/** A style as the canvas reads fonts. */
export const fontCss = (style: PptCharacterStyle) => {
  const family = (style.fontFamily ?? 'Arial').replace(/[\x00-\x1f\x7f]/g, '').replace(/[\\"]/g, '\\$&')
  return `${style.italic ? 'italic' : 'normal'} ${style.bold ? 700 : 400} ${fontSizeOf(style)}px "${family}",sans-serif`
}

// Newer than the language level that the types are checked against.
interface Segmenter {
  segment(text: string): Iterable<{ segment: string }>
}
const { Segmenter } = Intl as { Segmenter?: new (locale: undefined, options: { granularity: 'grapheme' }) => Segmenter }
const segmenter = Segmenter && new Segmenter(undefined, { granularity: 'grapheme' })

const isPlain = /^[\x00-\x7f]*$/

/** What readers take for single characters, CR LF among them; code points where the web view can't tell. */
export const graphemes = (text: string): string[] =>
  segmenter && !isPlain.test(text)
    ? Array.from(segmenter.segment(text), ({ segment }) => segment)
    : (text.match(/\r\n|./gsu) ?? [])

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

const canvasContext = (owner: Document | undefined): Context | undefined => {
  try {
    const canvas = owner ? owner.createElement('canvas') : new OffscreenCanvas(1, 1)
    const context = canvas.getContext('2d') as Context | null
    return typeof context?.measureText === 'function' ? context : undefined
  } catch {
    // No canvas here: the caller has another way to lay text out.
    return undefined
  }
}

/** Slides repeat their words; beyond this many the memory starts anew. */
const cacheSize = 12_000

/** Measures with a canvas of the document, or of the worker where there is none; undefined when nothing can measure. */
export const createCanvasTextMeasurer = (
  owner: Document | undefined = globalThis.document,
): TextMeasurer | undefined => {
  const context = canvasContext(owner)
  if (!context) return undefined
  const spacesLetters = 'letterSpacing' in context
  const cache = new Map<string, TextMeasurement>()

  const measureAnew = (text: string, style: PptCharacterStyle, font: string, spacing: number): TextMeasurement => {
    context.font = font
    context.textBaseline = 'alphabetic'
    context.direction = 'ltr'
    if (spacesLetters) context.letterSpacing = `${spacing}px`
    const metrics = context.measureText(text || 'Mg')
    const added = spacing && !spacesLetters ? graphemes(text).length * spacing : 0
    const size = fontSizeOf(style)
    const ink = {
      ascent: finite(metrics.actualBoundingBoxAscent, size * 0.8),
      descent: finite(metrics.actualBoundingBoxDescent, size * 0.2),
    }
    return {
      width: text ? Math.max(0, metrics.width + added) : 0,
      ascent: finite(metrics.fontBoundingBoxAscent, ink.ascent),
      descent: finite(metrics.fontBoundingBoxDescent, ink.descent),
      ink,
    }
  }

  return {
    measure(text, style) {
      const font = fontCss(style)
      const spacing = finite(style.letterSpacing)
      const key = `${font}\0${spacing}\0${text}`
      const known = cache.get(key)
      if (known) return known
      const measurement = measureAnew(text, style, font, spacing)
      if (cache.size >= cacheSize) cache.clear()
      cache.set(key, measurement)
      return measurement
    },
    clear: () => cache.clear(),
  }
}

/** From line to line, as a share of the font's size. It is the same for all fonts, so slides keep their lines with any. */
export const singleLineHeight = 1.2

/** Few devices have narrow fonts. What stands in for them is as wide as Arial, and text would leave its boxes. */
const narrowFont = /\b(?:narrow|condensed)\b/i
const narrowness = 0.82

/**
 * The measurer that slides are drawn with: it knows how far apart lines stand, and takes the height of the font and not of
 * the single word, so that words with and without tall letters share a line.
 */
export const createLineMeasurer = (owner?: Document): TextMeasurer | undefined => {
  const measurer = createCanvasTextMeasurer(owner)
  return (
    measurer && {
      measure(text, style) {
        const { width, ink } = measurer.measure(text, style)
        const { ascent, descent } = measurer.measure('', style)
        const lineHeight = fontSizeOf(style) * singleLineHeight
        const isTooWide =
          narrowFont.test(style.fontFamily ?? '') &&
          width > measurer.measure(text, { ...style, fontFamily: 'Arial' }).width * 0.95
        if (!isTooWide) return { width, ascent, descent, lineHeight, ink }
        return { width: width * narrowness, ascent, descent, lineHeight, ink, stretch: narrowness }
      },
      clear: measurer.clear,
    }
  )
}
