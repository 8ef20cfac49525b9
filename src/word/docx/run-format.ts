// How characters look: read from run properties, layered from the styles down, and written as CSS.

import { lookup } from '../lookup'
import { type Color, colorsOn, inkCss, namedColor, readColor, textOn } from './colors'
import type { DocumentContext } from './context'
import { fromHalfPoints, fromTwips, px } from './measures'
import { type Border, borderCss, type Fill, readBorder, readFill } from './shading'
import type { Theme } from './theme'
import { isOn, type XmlElement } from './xml'

/** Set members only: what a record leaves out comes from the layer below. */
export interface RunFormat {
  style?: string
  bold?: boolean
  italic?: boolean
  caps?: boolean
  smallCaps?: boolean
  strike?: boolean
  hidden?: boolean
  /** Right-to-left and complex scripts take `boldComplex`, `italicComplex` and `sizeComplex`. */
  rightToLeft?: boolean
  boldComplex?: boolean
  italicComplex?: boolean
  sizeComplex?: number
  size?: number
  color?: Color | 'auto'
  fonts?: Partial<Record<FontSlot, string>>
  underline?: string
  underlineColor?: Color
  highlight?: Fill
  fill?: Fill
  script?: string
  raise?: number
  spacing?: number
  /** The size from which on letters move closer where their shapes allow it; 0 for none. */
  kerning?: number
  ligatures?: boolean
  emphasis?: string
  shadow?: boolean
  outline?: boolean
  emboss?: boolean
  imprint?: boolean
  border?: Border
}

type FontSlot = 'ascii' | 'hAnsi' | 'eastAsia' | 'cs' | 'hint'
const fontSlots: FontSlot[] = ['ascii', 'hAnsi', 'eastAsia', 'cs', 'hint']

const readFonts = ({ attributes }: XmlElement, theme: Theme) => {
  const fonts: RunFormat['fonts'] = {}
  for (const slot of fontSlots) {
    const reference = attributes[slot === 'cs' ? 'w:cstheme' : `w:${slot}Theme`]
    const name = theme.font(reference) ?? attributes[`w:${slot}`]
    if (name) fonts[slot] = name
  }
  return fonts
}

type Reader = (element: XmlElement, theme: Theme) => RunFormat | undefined

const switched =
  (...names: (keyof RunFormat)[]): Reader =>
  ({ attributes }) =>
    Object.fromEntries(names.map(name => [name, isOn(attributes['w:val'])]))

const length =
  (name: keyof RunFormat, read: (value: string | undefined) => number | undefined): Reader =>
  element => {
    const value = read(element.attributes['w:val'])
    return value === undefined ? undefined : { [name]: value }
  }

const readers = lookup<Reader>({
  'w:rStyle': ({ attributes }) => ({ style: attributes['w:val'] ?? '' }),
  'w:b': switched('bold'),
  'w:bCs': switched('boldComplex'),
  'w:i': switched('italic'),
  'w:iCs': switched('italicComplex'),
  'w:caps': switched('caps'),
  'w:smallCaps': switched('smallCaps'),
  'w:strike': switched('strike'),
  'w:dstrike': switched('strike'),
  'w:vanish': switched('hidden'),
  'w:shadow': switched('shadow'),
  'w:outline': switched('outline'),
  'w:emboss': switched('emboss'),
  'w:imprint': switched('imprint'),
  'w:rtl': switched('rightToLeft'),
  'w:cs': switched('rightToLeft'),
  'w:sz': length('size', fromHalfPoints),
  'w:szCs': length('sizeComplex', fromHalfPoints),
  'w:position': length('raise', fromHalfPoints),
  'w:spacing': length('spacing', fromTwips),
  'w:kern': length('kerning', fromHalfPoints),
  'w14:ligatures': ({ attributes }) => ({ ligatures: /^(?:standard|all)/.test(attributes['w14:val'] ?? '') }),
  'w:rFonts': (element, theme) => ({ fonts: readFonts(element, theme) }),
  'w:color': ({ attributes }, theme) => ({
    color: readColor(attributes['w:val']) ?? theme.color(attributes['w:themeColor']) ?? 'auto',
  }),
  // A colour alone underlines nothing.
  'w:u': ({ attributes }) => {
    const color = readColor(attributes['w:color'])
    const underline = attributes['w:val']
    return { ...(underline && { underline }), ...(color && { underlineColor: color }) }
  },
  'w:highlight': ({ attributes }) => ({ highlight: namedColor(attributes['w:val']) ?? 'none' }),
  'w:shd': (element, theme) => ({ fill: readFill(element, theme) ?? 'none' }),
  'w:vertAlign': ({ attributes }) => ({ script: attributes['w:val'] ?? 'baseline' }),
  'w:em': ({ attributes }) => ({ emphasis: attributes['w:val'] ?? 'none' }),
  'w:bdr': (element, theme) => {
    const border = readBorder(element, theme.color)
    return border && { border }
  },
})

export const readRunFormat = (properties: XmlElement | undefined, theme: Theme): RunFormat => {
  let format: RunFormat = {}
  for (const child of properties?.children ?? []) {
    if (typeof child !== 'string') format = layer(format, readers[child.name]?.(child, theme))
  }
  return format
}

/** One format over another. */
export const layer = (below: RunFormat, above: RunFormat | undefined): RunFormat => {
  if (!above) return below
  return { ...below, ...above, ...(below.fonts && above.fonts && { fonts: { ...below.fonts, ...above.fonts } }) }
}

const toggles = ['bold', 'italic', 'caps', 'smallCaps', 'strike', 'hidden', 'boldComplex', 'italicComplex'] as const

/** The format of a character style over that of its paragraph: what both switch on is off, as in emphasis within italics. */
export const layerStyle = (below: RunFormat, above: RunFormat): RunFormat => {
  const format = layer(below, above)
  for (const name of toggles) if (below[name] && above[name]) format[name] = false
  return format
}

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

export const sizeOf = (format: RunFormat) => (format.rightToLeft && format.sizeComplex) || format.size || 13.33

/** What the text stands on, as far as the run itself says. */
const ownBackground = ({ highlight, fill }: RunFormat) =>
  highlight && highlight !== 'none' ? highlight : fill && fill !== 'none' ? fill : undefined

const colorCss = (format: RunFormat, page: DocumentContext, around: Color | undefined) => {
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
export const ownCss = (format: RunFormat, page: DocumentContext) => {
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
