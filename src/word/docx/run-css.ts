// A run's format as CSS: what its text inherits from the paragraph, and what only its own element can carry.

import { lookup } from '../lookup'
import { type Color, colorsOn, inkCss, type PageColors, textOn } from './colors'
import type { DocumentContext } from './context'
import { px } from './measures'
import { type RunFormat, sizeOf } from './run-format'
import { borderCss } from './shading'

const lineStyles = lookup<string>({
  double: 'double',
  dotted: 'dotted',
  dottedHeavy: 'dotted',
  dash: 'dashed',
  dashedHeavy: 'dashed',
  dashLong: 'dashed',
  dotDash: 'dashed',
  dotDotDash: 'dashed',
  wave: 'wavy',
  wavyHeavy: 'wavy',
  wavyDouble: 'wavy',
})

const decorationCss = ({ underline = 'none', underlineColor, strike }: RunFormat) => {
  const isUnderlined = underline !== 'none'
  const lines = [isUnderlined && 'underline', strike && 'line-through'].filter(Boolean).join(' ')
  if (!lines) return ''
  const color = isUnderlined && underlineColor ? ` #${underlineColor}` : ''
  return `text-decoration:${lines} ${lineStyles[underline] ?? 'solid'}${color};`
}

const scriptShare = 0.65
const scriptRaises = lookup({ superscript: 0.35, subscript: -0.14 })

/** What the text stands on, as far as the run itself says. */
const ownBackground = ({ highlight, fill }: RunFormat) =>
  highlight && highlight !== 'none' ? highlight : fill && fill !== 'none' ? fill : undefined

const colorCss = (format: RunFormat, page: PageColors, around: Color | undefined) => {
  const background = ownBackground(format) ?? around
  const { color = 'auto' } = format
  if (background) return `#${color === 'auto' ? textOn(background) : color}`
  return inkCss(color === 'auto' ? undefined : color, page)
}

/** Fonts in the order in which characters look for theirs. */
const fontsOf = ({ fonts = {}, rightToLeft }: RunFormat) => {
  const { ascii, hAnsi, eastAsia, cs } = fonts
  const order = rightToLeft ? [cs, ascii, hAnsi] : [ascii, hAnsi, eastAsia, cs]
  return order.filter((name): name is string => Boolean(name?.trim()))
}

/** Letters move together only where the document asks for it, so that lines end where they did for the author. */
const typographyCss = (format: RunFormat) => {
  const { kerning, ligatures, rightToLeft } = format
  return (
    `font-kerning:${kerning && sizeOf(format) >= kerning ? 'normal' : 'none'};` +
    `font-variant-ligatures:${ligatures || rightToLeft ? 'normal' : 'no-common-ligatures'};`
  )
}

/** CSS that text inherits from its paragraph; complete, so that nothing else shines through. */
export const inheritedCss = (format: RunFormat, context: DocumentContext, around?: Color) => {
  const isComplex = format.rightToLeft === true
  const isScript = format.script === 'superscript' || format.script === 'subscript'
  return [
    `font-family:${context.fontStack(fontsOf(format))}`,
    `font-size:${px(sizeOf(format) * (isScript ? scriptShare : 1))}`,
    `font-weight:${(isComplex ? format.boldComplex : format.bold) ? 700 : 400}`,
    `font-style:${(isComplex ? format.italicComplex : format.italic) ? 'italic' : 'normal'}`,
    `color:${colorCss(format, context, around)}`,
    `letter-spacing:${format.spacing ? px(format.spacing) : 'normal'}`,
    `text-transform:${format.caps ? 'uppercase' : 'none'}`,
    `font-variant-caps:${format.smallCaps ? 'small-caps' : 'normal'}`,
    typographyCss(format),
  ].join(';')
}

/** Raised and sunken letters are mostly white, so that on white paper only their edges show. */
const effects = {
  shadow: 'text-shadow:0.06em 0.06em 0.06em #7F7F7F;',
  outline: '-webkit-text-stroke:0.03em;-webkit-text-fill-color:transparent;',
  emboss: 'text-shadow:0.04em 0.04em 0.04em #7F7F7F;',
  imprint: 'text-shadow:-0.04em -0.04em 0.04em #7F7F7F;',
}
const effectNames = Object.keys(effects) as (keyof typeof effects)[]

/** CSS that only the run's own element can carry; empty for ordinary text. */
export const ownCss = (format: RunFormat, page: PageColors) => {
  const background = ownBackground(format)
  const scriptRaise = scriptRaises[format.script ?? ''] ?? 0
  const raise = (format.raise ?? 0) + scriptRaise * sizeOf(format)
  return [
    decorationCss(format),
    ...effectNames.map(name => (format[name] ? effects[name] : '')),
    background ? `background:#${background};` : '',
    // The line keeps its height.
    raise ? `vertical-align:${px(raise)};line-height:0;` : '',
    format.border && format.border.style !== 'none'
      ? `border:${borderCss(format.border, colorsOn(background, page))};`
      : '',
    format.emphasis && format.emphasis !== 'none'
      ? `-webkit-text-emphasis:${format.emphasis === 'circle' ? 'open circle' : 'dot'};`
      : '',
  ].join('')
}
