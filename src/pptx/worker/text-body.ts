// Paragraphs as rows of markup: the bullet, if there is one, and beside it the text.

import { threeDecimals } from '../../codecs/drawing/shape-geometry'
import { renderBullet } from './bullet'
import { px } from './placement'
import { renderEmptyLine, renderText, runFontSize } from './text-run'
import {
  firstAttribute,
  firstChild,
  firstNumber,
  type ParagraphStyle,
  paragraphStyleOf,
  type TextStyles,
} from './text-style'
import { emuToPx, pointsToPx } from './units'
import { childOf, elementsOf, numberOf, textOf, toFraction, toNumber, type XmlElement } from './xml'

/** The height of a line of text without line spacing, in font sizes. */
const singleLine = 1.2

const propertiesOf = (run: XmlElement | undefined) => childOf(run, 'a:rPr')

/** The space before or after a paragraph; a share is one of its largest text. */
const spacing = (element: XmlElement | undefined, textSize: number) => {
  const points = toNumber(childOf(element, 'a:spcPts')?.attributes.val)
  if (points !== undefined) return Math.max(0, pointsToPx(points))
  return Math.max(0, (toFraction(childOf(element, 'a:spcPct')?.attributes.val) ?? 0) * textSize)
}

/** In font sizes: rows have none of their own, and a length would stand around their baseline instead of the text's. */
const lineHeight = ({ sources, styles }: ParagraphStyle, textSize: number) => {
  const element = firstChild(sources, 'a:lnSpc')
  const points = toNumber(childOf(element, 'a:spcPts')?.attributes.val)
  if (points && textSize) return threeDecimals(pointsToPx(points) / textSize)
  const share = toFraction(childOf(element, 'a:spcPct')?.attributes.val) || 1
  return threeDecimals(Math.max(share / 2, share - styles.lineReduction) * singleLine)
}

const alignments: Readonly<Record<string, string>> = { l: 'left', r: 'right', ctr: 'mid', just: 'just', dist: 'dist' }

/** The class that aligns a paragraph. "Left" is the left of the slide, whatever the direction. */
const paragraphAlignClass = ({ sources }: ParagraphStyle, rightToLeft: boolean) => {
  const side = alignments[firstAttribute(sources, 'algn') ?? 'l'] ?? 'left'
  return `h-${side}${rightToLeft && (side === 'left' || side === 'right') ? '-rtl' : ''}`
}

/** Paragraphs keep their distance from each other, not from the ends of their text. */
const rowCss = (style: ParagraphStyle, textSize: number, isFirst: boolean, isLast: boolean) => {
  const before = isFirst ? 0 : spacing(firstChild(style.sources, 'a:spcBef'), textSize)
  const after = isLast ? 0 : spacing(firstChild(style.sources, 'a:spcAft'), textSize)
  return [
    `line-height:${lineHeight(style, textSize)};`,
    before ? `margin-block-start:${px(before)};` : '',
    after ? `margin-block-end:${px(after)};` : '',
  ].join('')
}

/** Bullet and text stand where margin and indent say: the bullet at their sum, the text at the margin. */
const indentCss = ({ sources }: ParagraphStyle, hasBullet: boolean) => {
  const margin = emuToPx(firstNumber(sources, 'marL'))
  const indent = emuToPx(firstNumber(sources, 'indent'))
  const end = emuToPx(firstNumber(sources, 'marR'))
  const start = Math.max(0, hasBullet ? margin + Math.min(0, indent) : margin)
  return {
    row: (start ? `padding-inline-start:${px(start)};` : '') + (end ? `padding-inline-end:${px(end)};` : ''),
    bullet: hasBullet ? Math.max(0, margin - start) : 0,
    text: hasBullet || !indent ? '' : `text-indent:${px(Math.max(indent, -margin))};`,
  }
}

/** Where the first tab of a line leads. Web views know one distance only, so it serves for the tabs after it too. */
const tabCss = ({ sources }: ParagraphStyle) => {
  const margin = firstNumber(sources, 'marL') ?? 0
  const stops = elementsOf(firstChild(sources, 'a:tabLst'), 'a:tab')
    .filter(({ attributes }) => (attributes.algn ?? 'l') === 'l')
    .map(tab => (numberOf(tab, 'pos') ?? 0) - margin)
  const distance = stops.find(stop => stop > 0) ?? firstNumber(sources, 'defTabSz')
  return distance && distance > 0 ? `tab-size:${px(emuToPx(distance))};` : ''
}

const renderRun = (run: XmlElement, style: ParagraphStyle) => {
  const isSlideNumber = run.name === 'a:fld' && run.attributes.type?.toLowerCase() === 'slidenum'
  const { displayNumber } = style.styles.scene.context
  const text = isSlideNumber ? String(displayNumber) : textOf(childOf(run, 'a:t'))
  return text && renderText(text, propertiesOf(run), style, isSlideNumber ? " data-pptx-field='slidenum'" : '')
}

/** The texts and breaks of a paragraph. `end` are the properties of its end. */
const renderLines = (runs: XmlElement[], end: XmlElement | undefined, style: ParagraphStyle) => {
  let isEmpty = true
  const pieces = runs.map(run => {
    if (run.name !== 'a:br') {
      const text = renderRun(run, style)
      isEmpty &&= !text
      return text
    }
    // Only where it stands alone does a break say how high its line is.
    const lineBreak = isEmpty ? renderEmptyLine('\n', propertiesOf(run), style) : '\n'
    isEmpty = true
    return lineBreak
  })
  return pieces.join('') + (isEmpty ? renderEmptyLine('\u00a0', end, style) : '')
}

const renderParagraph = (paragraph: XmlElement, index: number, count: number, styles: TextStyles) => {
  const style = paragraphStyleOf(childOf(paragraph, 'a:pPr'), styles)
  const runs = elementsOf(paragraph).filter(({ name }) => name === 'a:r' || name === 'a:fld' || name === 'a:br')
  const texts = runs.filter(({ name }) => name !== 'a:br')
  // Some programs leave empty runs instead.
  const end = childOf(paragraph, 'a:endParaRPr') ?? propertiesOf(runs[runs.length - 1])
  const firstText = runs.find(({ name }) => name === 'a:r')
  const sizes = texts.length ? texts.map(run => runFontSize(propertiesOf(run), style)) : [runFontSize(end, style)]
  const rightToLeft = firstAttribute(style.sources, 'rtl') === '1'

  const bullet = firstText ? renderBullet(style, propertiesOf(firstText)) : ''
  const indent = indentCss(style, bullet !== '')
  const content = renderLines(runs, end, style)
  const { classes } = styles.scene.context.deck
  const rowClass = classes.register(rowCss(style, Math.max(...sizes), index === 0, index === count - 1) + indent.row)
  const direction = rightToLeft ? 'pregraph-rtl' : 'pregraph-ltr'
  const name = `slide-prgrph ${paragraphAlignClass(style, rightToLeft)} ${direction} ${rowClass}`
  const marker = indent.bullet
    ? `<div class='pptx-marker' style='min-inline-size:${px(indent.bullet)}'>${bullet}</div>`
    : bullet
  const look = indent.text + (content.includes('\t') ? tabCss(style) : '')
  const textStyle = look && ` style='${look}'`
  return `<div class='${name}' data-bulltlvl='${style.level}'>${marker}<div class='pptx-text' data-office-paragraph='${index}'${textStyle}>${content}</div></div>`
}

/** The paragraphs of a text body as markup; empty without any. */
export const renderTextBody = (body: XmlElement | undefined, styles: TextStyles): string =>
  elementsOf(body, 'a:p')
    .map((paragraph, index, { length }) => renderParagraph(paragraph, index, length, styles))
    .join('')

/** Whether a text body holds anything to read. */
export const hasText = (body: XmlElement | undefined) =>
  elementsOf(body, 'a:p').some(paragraph =>
    elementsOf(paragraph).some(run => run.name === 'a:fld' || (run.name === 'a:r' && textOf(childOf(run, 'a:t')))),
  )
