// What readers see of a text, where the file leaves that to its program: symbols in any font, links that look like links,
// small raised letters, bullets only where something follows them, and room for the text in shapes that aren't boxes.

import { symbolCharacter } from '../../codecs/text/symbols'
import type {
  PptCharacterStyle,
  PptParagraph,
  PptParagraphStyle,
  PptShape,
  PptTextFrame,
  PptTextRun,
} from '../model/types'
import { defaultFontSize, singleLineHeight } from './measure'
import { textInsets } from './published-shapes'
import { finite } from './safe'

/** Letters above or below the line are smaller, though the file gives the size of the line. */
const raisedScale = 2 / 3

/** The place of links in a colour scheme. */
const linkColor = 6

const shownStyle = (style: PptCharacterStyle): PptCharacterStyle => {
  const { baseline, hyperlink } = style
  if (!baseline && !hyperlink) return style
  return {
    ...style,
    ...(baseline && {
      fontSize: finite(style.fontSize, defaultFontSize) * raisedScale,
      baseline: baseline / raisedScale,
    }),
    ...(hyperlink && { underline: true, colorIndex: linkColor }),
  }
}

/** Text of a symbol font in characters that other fonts have; undefined when the font is none. */
const plainSymbols = (text: string, font: string | undefined) => {
  let isSymbolic = false
  const characters = Array.from(text, character => {
    const plain = symbolCharacter(font, character.codePointAt(0)!)
    isSymbolic ||= plain !== undefined
    return plain ?? character
  })
  return isSymbolic ? characters.join('') : undefined
}

/** Greek letters of the symbol font look like those of a book. */
const fontForSymbols = (font: string | undefined) => (/^symbol$/i.test(font ?? '') ? 'Times New Roman' : 'Arial')

const shownRun = (run: PptTextRun): PptTextRun => {
  const style = shownStyle(run.style)
  const symbols = plainSymbols(run.text, style.fontFamily)
  if (symbols === undefined) return style === run.style ? run : { ...run, style }
  return { ...run, text: symbols, style: { ...style, fontFamily: fontForSymbols(style.fontFamily) } }
}

/** Room around paragraphs that is told in lines is that of single ones, however close the paragraph's own lines are. */
const shownSpacing = (style: PptParagraphStyle, fontSize: number): PptParagraphStyle => {
  const { spaceBefore, spaceBeforePercent, spaceAfter, spaceAfterPercent } = style
  const lengthOf = (share: number) => share * fontSize * singleLineHeight
  return {
    ...style,
    ...(spaceBefore === undefined && spaceBeforePercent && { spaceBefore: lengthOf(spaceBeforePercent) }),
    ...(spaceAfter === undefined && spaceAfterPercent && { spaceAfter: lengthOf(spaceAfterPercent) }),
  }
}

const shownParagraph = (paragraph: PptParagraph): PptParagraph => {
  const runs = paragraph.runs.map(shownRun)
  const style = shownSpacing(paragraph.style, finite(paragraph.runs[0]?.style.fontSize, defaultFontSize))
  const { bullet } = style
  if (!bullet || style.bulletEnabled === false) return { ...paragraph, runs, style }
  if (runs.every(({ text }) => !text)) return { ...paragraph, runs, style: { ...style, bulletEnabled: false } }
  const symbols = plainSymbols(bullet.text, bullet.fontFamily)
  const shown =
    symbols === undefined ? bullet : { ...bullet, text: symbols, fontFamily: fontForSymbols(bullet.fontFamily) }
  if (finite(style.indent) < 0) return { ...paragraph, runs, style: { ...style, bullet: shown } }
  // Without an indent of its own, a bullet is the first letter of its text.
  const first = runs[0].style
  const { fontFamily = first.fontFamily, size: fontSize = first.fontSize, color = first.color, colorIndex } = shown
  const { colorIndex: ownIndex, underline: _, hyperlink: __, ...rest } = first
  const index = shown.color ? colorIndex : (colorIndex ?? ownIndex)
  const mark: PptTextRun = {
    text: shown.text,
    style: {
      ...rest,
      ...(fontFamily !== undefined && { fontFamily }),
      ...(fontSize !== undefined && { fontSize }),
      ...(color !== undefined && { color }),
      ...(index !== undefined && { colorIndex: index }),
    },
    sourceStart: runs[0].sourceStart,
    sourceEnd: runs[0].sourceStart,
  }
  return { ...paragraph, runs: [mark, ...runs], style: { ...style, bulletEnabled: false } }
}

/** The text of a shape that is drawn at this size. */
export const shownText = (frame: PptTextFrame, { preset, source }: PptShape, width: number, height: number) => {
  const { margins } = frame
  const [first, ...others] = frame.paragraphs.map(shownParagraph)
  // Nothing stands before the first paragraph that it would have to keep away from.
  const paragraphs = first ? [{ ...first, style: { ...first.style, spaceBefore: 0 } }, ...others] : []
  const insets = textInsets(preset, width, height, source.properties)
  return {
    ...frame,
    paragraphs,
    margins: {
      left: margins.left + insets.left,
      top: margins.top + insets.top,
      right: margins.right + insets.right,
      bottom: margins.bottom + insets.bottom,
    },
  }
}
