// Runs of text: their look as a shared class, and links.

import { resolveColor, resolveSchemeColor } from '../../codecs/drawing/color'
import { threeDecimals } from '../../codecs/drawing/shape-geometry'
import { escapeHtml } from '../../codecs/text/escape'
import { limitMarks } from '../../codecs/text/marks'
import { symbolCharacter, symbolText } from '../../codecs/text/symbols'
import { readShadow, shadowCss } from './effects'
import { type Fill, fillCss, readFill } from './fill'
import { runFontFamily } from './fonts'
import { mainColor, readLine } from './line'
import { px } from './placement'
import { firstAttribute, firstNumber, type ParagraphStyle } from './text-style'
import { emuToPx, pointsToPx } from './units'
import { childOf, firstOf, isElement, isTrueFlag, toFraction, type XmlElement } from './xml'

/** The properties that decide about a run, its own first. */
const runSources = (properties: XmlElement | undefined, { runDefaults, styles }: ParagraphStyle) =>
  [properties, ...runDefaults.own, ...styles.references, ...runDefaults.inherited].filter(isElement)

/** The size of raised and lowered text, as a share of its size on the line. */
const raisedSize = 2 / 3

/** The size of a run in pixels, before it is raised or lowered. */
export const runFontSize = (properties: XmlElement | undefined, style: ParagraphStyle) =>
  pointsToPx(firstNumber(runSources(properties, style), 'sz') ?? 1800) * style.styles.fontScale

/** The fill of a run: its own, that of its text's styles, the shape's or table's colour, then what is inherited. */
export const runFill = (
  properties: XmlElement | undefined,
  { runDefaults, styles }: ParagraphStyle,
): Fill | undefined => {
  const { scene, references } = styles
  const firstFill = (sources: XmlElement[]) =>
    firstOf(sources, source => {
      const fill = readFill(source, scene)
      return fill?.kind === 'none' ? undefined : fill
    })
  const color = firstOf(references, source => resolveColor(source, scene.context.palette))
  return (
    firstFill([properties, ...runDefaults.own].filter(isElement)) ??
    (color ? { kind: 'solid', color } : undefined) ??
    firstFill(runDefaults.inherited)
  )
}

const underlines: Readonly<Record<string, string>> = {
  dbl: ' double',
  dotted: ' dotted',
  dash: ' dashed',
  wavy: ' wavy',
}

const decorationCss = (sources: XmlElement[], isLink: boolean) => {
  const underline = firstAttribute(sources, 'u') ?? (isLink ? 'sng' : 'none')
  const strike = firstAttribute(sources, 'strike') ?? 'noStrike'
  const lines = [underline === 'none' ? '' : 'underline', strike === 'noStrike' ? '' : 'line-through'].filter(Boolean)
  return lines.length ? `text-decoration:${lines.join(' ')}${underlines[underline] ?? ''};` : ''
}

/** What no source sets is left to the element around the text. */
const flagCss = (value: string | undefined, property: string, on: string) =>
  value === undefined ? '' : `${property}:${isTrueFlag(value) || value === 'on' ? on : 'normal'};`

/** Whether a run is bold and italic. */
export const emphasisCss = (properties: XmlElement | undefined, style: ParagraphStyle) => {
  const sources = runSources(properties, style)
  return (
    flagCss(firstAttribute(sources, 'b'), 'font-weight', 'bold') +
    flagCss(firstAttribute(sources, 'i'), 'font-style', 'italic')
  )
}

const capsCss: Readonly<Record<string, string>> = {
  all: 'text-transform:uppercase;',
  small: 'font-variant-caps:small-caps;',
}

/** Outline, glow and shadow of letters. */
const effectsCss = (properties: XmlElement | undefined, fill: Fill | undefined, { styles }: ParagraphStyle) => {
  const { scene } = styles
  const outline = readLine(childOf(properties, 'a:ln'), scene)
  const outlineColor = outline && mainColor(outline.fill)
  const effects = childOf(properties, 'a:effectLst')
  const glow = childOf(effects, 'a:glow')
  const glowColor = resolveColor(glow, scene.context.palette)
  const shadow = readShadow(effects, scene)
  const shadows = [
    ...(glow && glowColor ? Array<string>(3).fill(`0 0 ${px(emuToPx(glow.attributes.rad))} ${glowColor}`) : []),
    ...(shadow ? [shadowCss(shadow)] : []),
  ]
  const stroke = outlineColor ? `-webkit-text-stroke:${px(outline.width)} ${outlineColor};` : ''
  if (!shadows.length) return stroke
  // A shadow of letters that only show a background would lie over it.
  return fill?.kind === 'solid'
    ? `${stroke}text-shadow:${shadows.join(',')};`
    : `${stroke}filter:${shadows.map(value => `drop-shadow(${value})`).join(' ')};`
}

const fillTextCss = (fill: Fill | undefined) => {
  if (!fill || fill.kind === 'none') return ''
  if (fill.kind === 'solid') return `color:${fill.color};`
  return `${fillCss(fill)}-webkit-background-clip:text;background-clip:text;color:transparent;`
}

const highlightCss = (properties: XmlElement | undefined, { styles }: ParagraphStyle) => {
  const color = resolveColor(childOf(properties, 'a:highlight'), styles.scene.context.palette)
  return color ? `background-color:${color};` : ''
}

/** The fonts of a run. Like its colour, the shape's own choice goes before what is inherited. */
export const fontFamilyOf = (
  properties: XmlElement | undefined,
  text: string,
  language: string,
  style: ParagraphStyle,
) => {
  const { scene, references, placeholderType } = style.styles
  const { own, inherited } = style.runDefaults
  // A shape's style is the reference itself, that of a table holds one.
  const referenced = references
    .map(source => (childOf(source, 'a:fontRef') ?? source).attributes.idx)
    .find(index => index !== undefined)
  const isChosen = referenced === 'major' || referenced === 'minor'
  const isTitle = /^(?:title|ctrTitle|subTitle)$/.test(placeholderType ?? '')
  const sources = [properties, ...own, ...(isChosen ? [] : inherited)].filter(isElement)
  const group = isChosen ? referenced : isTitle ? 'major' : 'minor'
  return runFontFamily({ sources, group, language, text }, scene.context)
}

/** Everything about the look of a text, as CSS. */
const runCss = (properties: XmlElement | undefined, text: string, style: ParagraphStyle) => {
  const sources = runSources(properties, style)
  const { scene } = style.styles
  const language = firstAttribute(sources, 'lang') ?? ''
  const ownFill = readFill(properties, scene)
  // Links to other slides and files look like those that lead to the web.
  const isLink = childOf(properties, 'a:hlinkClick') !== undefined
  const linkColor = isLink && !ownFill ? resolveSchemeColor('hlink', scene.context.palette) : undefined
  const fill: Fill | undefined = linkColor ? { kind: 'solid', color: linkColor } : runFill(properties, style)
  const baseline = toFraction(firstAttribute(sources, 'baseline')) ?? 0
  const size = runFontSize(properties, style) * (baseline ? raisedSize : 1)
  const spacing = firstNumber(sources, 'spc')
  return [
    `font-size:${px(size)};`,
    `font-family:${fontFamilyOf(properties, text, language, style)};`,
    emphasisCss(properties, style),
    fillTextCss(fill),
    highlightCss(properties, style),
    effectsCss(properties, fill, style),
    decorationCss(sources, isLink),
    capsCss[firstAttribute(sources, 'cap') ?? ''] ?? '',
    spacing ? `letter-spacing:${px(spacing / 100)};` : '',
    baseline ? `vertical-align:${threeDecimals(baseline / raisedSize)}em;` : '',
  ].join('')
}

/** The address behind a run, if it is one that a reader may follow from a document. */
const findLink = (properties: XmlElement | undefined, { styles }: ParagraphStyle) => {
  const click = childOf(properties, 'a:hlinkClick')
  const target = styles.scene.part.relationships.get(click?.attributes['r:id'] ?? '')?.target
  const address = target?.replace(/[\x00-\x20\x7f-\x9f]/g, '')
  return address && /^(?:https?|mailto|tel):/i.test(address) ? { address, tip: click?.attributes.tooltip } : undefined
}

/** Text with the signs of symbol fonts as characters that any font may have. */
const withoutSymbolFonts = (text: string, properties: XmlElement | undefined) => {
  const typefaceOf = (name: string) => childOf(properties, name)?.attributes.typeface
  const whole = symbolText(typefaceOf('a:latin'), text)
  if (whole !== undefined) return whole
  // Arrows and the like have a font beside that of their run's letters.
  const font = typefaceOf('a:sym')
  const isSign = font !== undefined && /^\s*[\xa1-\xff]\s*$/.test(text)
  return text.replace(isSign ? /[\xa1-\xff]/ : /[\uf020-\uf0ff]/g, sign => {
    return symbolCharacter(font ?? 'Wingdings', sign.charCodeAt(0)) ?? sign
  })
}

/** One piece of text as markup. */
export const renderText = (
  text: string,
  properties: XmlElement | undefined,
  style: ParagraphStyle,
  attributes = '',
): string => {
  const link = findLink(properties, style)
  const { classes } = style.styles.scene.context.deck
  const name = classes.register(runCss(properties, text, style))
  const span = `<span class='text-block ${name}'${attributes}>${escapeHtml(limitMarks(withoutSymbolFonts(text, properties)))}</span>`
  if (!link) return span
  const tip = link.tip ? ` title='${escapeHtml(link.tip)}'` : ''
  return `<a href='${escapeHtml(link.address)}'${tip} target='_blank' rel='noopener noreferrer'>${span}</a>`
}

/** Keeps a line without text as high as text of these properties would be. Nothing else of their look may show. */
export const renderEmptyLine = (blank: '\n' | '\u00a0', properties: XmlElement | undefined, style: ParagraphStyle) => {
  const size = `font-size:${px(runFontSize(properties, style))};`
  return `<span class='text-block ${style.styles.scene.context.deck.classes.register(size)}'>${blank}</span>`
}
