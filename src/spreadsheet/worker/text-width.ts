import { limitMarks } from '../../codecs/text/marks'
import type { CellStyle } from './cell-style'
import type { FontRecord } from './styles'

const defaultFont = { name: 'Calibri', sz: 11 }
export const pointsToPixels = (points: number) => (points * 96) / 72

/** Widths of characters as parts of the font's size, for where no text can be measured. */
const characterRatio = (code: number, character: string) => {
  if (code >= 0x2e80) return 1
  if (character === ' ' || character === '\t') return 0.33
  if (/[A-Z]/.test(character)) return 0.62
  if (/[iljtfr]/.test(character)) return 0.28
  if (/[mw]/.test(character)) return 0.82
  return /[a-z]/.test(character) ? 0.5 : 0.52
}

export const estimateTextWidth = (text: string, points: number) => {
  let ratio = 0
  for (let at = 0; at < text.length; at++) ratio += characterRatio(text.charCodeAt(at), text[at])
  return ratio * pointsToPixels(points)
}

/** Escaped so that no name can say more than a name. */
export const quoteFamily = (name: string) => `"${name.replace(/["\\\x00-\x1f\x7f<>&]/g, '')}"`

export const fontPoints = (font: FontRecord | undefined) => (font?.sz && font.sz > 0 ? font.sz : defaultFont.sz)

/** A font as a canvas takes it. */
export const fontToCss = (font: FontRecord | undefined) =>
  `${font?.italic ? 'italic ' : ''}${font?.bold ? 'bold ' : ''}${fontPoints(font)}pt ${quoteFamily(font?.name ?? defaultFont.name)}`

const createCanvasMeasurer = () => {
  if (typeof OffscreenCanvas === 'undefined') return undefined
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return undefined
  let font = ''
  return (text: string, wanted: string) => {
    // Setting a font costs more than measuring with it.
    if (font !== wanted) context.font = font = wanted
    return context.measureText(text).width
  }
}

/**
 * Measures cells: the widest line in pixels, of wrapped text the widest word. Texts that surely fit into `enough`
 * pixels are only estimated.
 */
export const createTextMeasurer = () => {
  const measureLine = createCanvasMeasurer()
  return (text: string, { font, alignment }: CellStyle = {}, enough = 0) => {
    const [points, css] = [fontPoints(font), fontToCss(font)]
    const pieces = limitMarks(text).split(alignment?.wrapText ? /[\r\n\t \u00a0\-/]+/ : /\r\n|\r|\n/)
    let widest = 0
    for (const piece of pieces) {
      const estimate = estimateTextWidth(piece, points)
      const isClear = !measureLine || estimate * 1.6 < Math.max(enough, widest)
      widest = Math.max(widest, isClear ? estimate : measureLine(piece, css))
    }
    const turn = alignment?.textRotation ?? 0
    if (!turn) return widest
    const angle = ((turn === 255 ? 90 : turn > 90 ? turn - 90 : turn) * Math.PI) / 180
    return Math.abs(widest * Math.cos(angle)) + pointsToPixels(points) * Math.abs(Math.sin(angle))
  }
}
