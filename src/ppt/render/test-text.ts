// Texts for the tests of what draws them, and a font whose letters are all half as wide as they are high.

import type { PptCharacterStyle, PptParagraphStyle, PptTextFrame } from '../model/types'
import type { TextMeasurer } from './measure'

export const measurer: TextMeasurer = {
  measure(text, { fontSize = 24 }) {
    return { width: Array.from(text).length * (fontSize / 2), ascent: fontSize * 0.8, descent: fontSize * 0.2 }
  },
  clear() {},
}

interface TextOptions {
  /** Of all runs, and of all paragraphs. */
  run?: PptCharacterStyle
  paragraph?: PptParagraphStyle
}

/** A frame without margins; each line of the text is a paragraph of one run, 20 pixels high. */
export const frame = (
  text: string,
  { run, paragraph, ...more }: TextOptions & Partial<PptTextFrame> = {},
): PptTextFrame => {
  let start = 0
  return {
    paragraphs: text.split('\r').map(line => {
      const runs = [{ text: line, style: { fontSize: 20, ...run }, sourceStart: start, sourceEnd: start + line.length }]
      start += line.length + 1
      return { level: 0, runs, style: { lineHeight: 1, ...paragraph } }
    }),
    margins: { left: 0, right: 0, top: 0, bottom: 0 },
    verticalAlignment: 'top',
    wrap: true,
    autofit: 'none',
    sourceText: text,
    textType: 4,
    ...more,
  }
}
