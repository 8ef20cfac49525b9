// The marks before paragraphs. Numbers are left to the page, which counts them.

import { resolveColor } from '../../codecs/drawing/color'
import { escapeHtml } from '../../codecs/text/escape'
import { symbolCharacter } from '../../codecs/text/symbols'
import { findPicture } from './fill'
import { cssFontFamilyName, resolveThemeFontToken } from './fonts'
import { mainColor } from './line'
import { px } from './placement'
import { emphasisCss, fontFamilyOf, runFill, runFontSize } from './text-run'
import { firstChild, type ParagraphStyle } from './text-style'
import { pointsToPx } from './units'
import { childOf, toFraction, toNumber, type XmlElement } from './xml'

/** Usual marks of symbol fonts, as characters that every phone has. */
const symbols: Readonly<Record<string, string>> = { '§': '■', q: '❑', v: '❖', Ø: '➢', ü: '✔', à: '→', è: '➔' }

/** Small triangles that hardly any font has, as those that every phone has. */
const triangles: Readonly<Record<string, string>> = { '🞀': '◂', '🞁': '▴', '🞂': '▸', '🞃': '▾' }

/** A bullet as a web view without symbol fonts shows it. Diagrams may write its character twice; one is shown. */
const symbolBullet = (typeface: string, text: string) => {
  const [character = ''] = text
  const found = symbols[character] ?? symbolCharacter(typeface, character.codePointAt(0) ?? 0) ?? character
  return triangles[found] ?? found
}

const bulletSize = ({ sources }: ParagraphStyle, textSize: number) => {
  const size = firstChild(sources, 'a:buSzPts', 'a:buSzPct', 'a:buSzTx')
  if (size?.name === 'a:buSzPts') return pointsToPx(toNumber(size.attributes.val) ?? 1800)
  return textSize * (size?.name === 'a:buSzPct' ? (toFraction(size.attributes.val) ?? 1) : 1)
}

const bulletColor = (style: ParagraphStyle, firstRun: XmlElement | undefined) => {
  const { scene } = style.styles
  const own = resolveColor(firstChild(style.sources, 'a:buClr', 'a:buClrTx'), scene.context.palette)
  const fill = own ? undefined : runFill(firstRun, style)
  return own ?? (fill && mainColor(fill))
}

const numberAttributes = ({ attributes }: XmlElement) => {
  const start = /^\d+$/.test(attributes.startAt ?? '') ? Number(attributes.startAt) : 0
  const startsAt = start >= 1 && start <= 32_767 ? ` data-bulltstartat='${start}'` : ''
  return ` data-bulltname='${escapeHtml(attributes.type ?? '')}'${startsAt}`
}

/** The bullet of a paragraph as markup; empty when it has none. `firstRun` are the properties of its first text. */
export const renderBullet = (style: ParagraphStyle, firstRun: XmlElement | undefined): string => {
  const { scene } = style.styles
  const kind = firstChild(style.sources, 'a:buNone', 'a:buChar', 'a:buAutoNum', 'a:buBlip')
  if (!kind || kind.name === 'a:buNone') return ''
  const size = bulletSize(style, runFontSize(firstRun, style))
  const color = bulletColor(style, firstRun)
  const typeface = firstChild(style.sources, 'a:buFont', 'a:buFontTx')?.attributes.typeface ?? ''
  // Where a bullet names no font, or one that is missing, it takes that of its text.
  const own = cssFontFamilyName(resolveThemeFontToken(typeface, scene.context, '', '') ?? '')
  const family = `${own ? `${own},` : ''}${fontFamilyOf(firstRun, '', '', style)}`
  const look = `font-size:${px(size)};${color ? `color:${color};` : ''}font-family:${family};`
  // Numbers look like the text that they stand before, other marks like themselves.
  const emphasis = kind.name === 'a:buAutoNum' ? emphasisCss(firstRun, style) : ''
  const name = scene.context.deck.classes.register(look + emphasis)
  const markup = (classes: string, attributes: string, content: string) =>
    `<div class='pptx-bullet ${classes}${name}'${attributes}>${content}</div>`
  if (kind.name === 'a:buAutoNum') return markup('numeric-bullet-style ', numberAttributes(kind), '')
  if (kind.name === 'a:buChar') {
    return markup('', '', escapeHtml(symbolBullet(typeface, kind.attributes.char ?? '')))
  }
  const picture = findPicture(childOf(kind, 'a:blip'), scene)
  return markup('', '', picture ? `<img src='${picture}' alt=''/>` : '‣')
}
