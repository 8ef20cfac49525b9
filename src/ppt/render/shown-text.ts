// What readers see of a text, where the file leaves that to its program: symbols in any font, links that look like links,
// small raised letters, bullets only where something follows them, and room for the text in shapes that aren't boxes.

import { createListCounter, formatAutonumber } from '../../codecs/text/list-numbers'
import { limitMarks } from '../../codecs/text/marks'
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
import { bulletStyle } from './text-layout'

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
  if (symbols === undefined) return { ...run, text: limitMarks(run.text), style }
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

/** The schemes of numbered lists that have a name in the newer format, by their number in the old one. */
const numberSchemes =
  'alphaLcPeriod alphaUcPeriod arabicParenR arabicPeriod romanLcParenBoth romanLcParenR romanLcPeriod romanUcPeriod alphaLcParenBoth alphaLcParenR alphaUcParenBoth alphaUcParenR arabicParenBoth arabicPlain romanUcParenBoth romanUcParenR'.split(
    ' ',
  )
const chineseSchemes = new Set([17, 22, 27])
const isCircled = (scheme: number) => scheme >= 18 && scheme <= 20

const writeNumber = (scheme: number, number: number) => {
  if (isCircled(scheme) && number <= 20) return String.fromCharCode(0x245f + number)
  const name = chineseSchemes.has(scheme) ? 'ea1JpnChsDbPeriod' : (numberSchemes[scheme] ?? 'arabicPeriod')
  return formatAutonumber(name, number).trim()
}

/** Counts the paragraphs of numbered lists, each level for itself, and gives them their numbers as bullets. */
const numberLists = (paragraphs: readonly PptParagraph[]) => {
  const count = createListCounter()
  return paragraphs.map(paragraph => {
    const { level, runs, style } = paragraph
    // An empty line stands between the paragraphs of one list.
    if (runs.every(({ text }) => !text)) return paragraph
    const list = style.bulletEnabled === false ? undefined : style.bullet?.number
    const number = count(finite(level), list)
    if (!list || number === undefined) return paragraph
    // Numbers take the font of their text, since that of the bullet may hold symbols.
    const { fontFamily: _, fontId: __, ...bullet } = style.bullet!
    return { ...paragraph, style: { ...style, bullet: { ...bullet, text: writeNumber(list.scheme, number) } } }
  })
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
  const [first] = runs
  const mark = {
    ...first,
    text: shown.text,
    style: bulletStyle({ bullet: shown }, first.style),
    sourceEnd: first.sourceStart,
  }
  return { ...paragraph, runs: [mark, ...runs], style: { ...style, bulletEnabled: false } }
}

/** The text of a shape that is drawn at this size. */
export const shownText = (frame: PptTextFrame, { preset, source }: PptShape, width: number, height: number) => {
  const { margins } = frame
  const [first, ...others] = numberLists(frame.paragraphs).map(shownParagraph)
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
