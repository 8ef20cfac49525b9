// How characters look: read from run properties, and layered from the styles down.

import { lookup } from '../lookup'
import { type Color, namedColor, readColor } from './colors'
import { fromHalfPoints, fromTwips } from './measures'
import { type Border, type Fill, readBorder, readFill } from './shading'
import type { Theme } from './theme'
import { isOn, type XmlElement } from './xml'

/** Set members only: what a record leaves out comes from the layer below. */
export interface RunFormat {
  /**
   * A missing `w:val` is stored as an empty string, which `runFormatOf` treats as no style at all.
   */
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
  /**
   * Zero counts as not given: `sizeOf` then falls back to `size`, as it does when this is missing.
   */
  sizeComplex?: number
  size?: number
  color?: Color | 'auto'
  fonts?: Partial<Record<FontSlot, string>>
  underline?: string
  underlineColor?: Color
  highlight?: Fill
  fill?: Fill
  script?: string
  /**
   * Positive values lift the text and negative ones lower it; `ownCss` adds the shift of a
   * superscript or subscript to it.
   */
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
/**
 * The hint is no font name: it is read in the same loop, and `addText` uses it to decide whether
 * shared marks take the East Asian font.
 */
const fontSlots: FontSlot[] = ['ascii', 'hAnsi', 'eastAsia', 'cs', 'hint']

const readFonts = ({ attributes }: XmlElement, theme: Theme) => {
  const fonts: RunFormat['fonts'] = {}
  for (const slot of fontSlots) {
    // The attribute for complex scripts breaks the pattern of the others, as in `w:asciiTheme`,
    // hence the special case. A font found in the theme wins over one that is named directly.
    const reference = attributes[slot === 'cs' ? 'w:cstheme' : `w:${slot}Theme`]
    const name = theme.font(reference) ?? attributes[`w:${slot}`]
    // An unnamed slot stays out of the record, so that `layer` can keep the font from below for
    // it.
    if (name) fonts[slot] = name
  }
  return fonts
}

type Reader = (element: XmlElement, theme: Theme) => RunFormat | undefined

/**
 * A switch that is off is stored as false and not left out, so that it can turn off what a lower
 * layer has turned on.
 */
const switched =
  (...names: (keyof RunFormat)[]): Reader =>
  ({ attributes }) =>
    Object.fromEntries(names.map(name => [name, isOn(attributes['w:val'])]))

const length =
  (name: keyof RunFormat, read: (value: string | undefined) => number | undefined): Reader =>
  element => {
    const value = read(element.attributes['w:val'])
    // A record with an undefined member would wipe out the value from below when `layer` spreads
    // it; no record at all leaves that value alone.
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
    // Each member is there only if it has a value, so an element that gives just a colour keeps
    // the underline from below, and the other way round.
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

/**
 * Folds the children in document order, so where two of them set the same member, such as
 * `w:strike` and `w:dstrike`, the later one wins. Children without a reader change nothing, and
 * missing properties give an empty format.
 */
export const readRunFormat = (properties: XmlElement | undefined, theme: Theme): RunFormat => {
  let format: RunFormat = {}
  for (const child of properties?.children ?? []) {
    if (typeof child !== 'string') format = layer(format, readers[child.name]?.(child, theme))
  }
  return format
}

/** One format over another. */
export const layer = (below: RunFormat, above: RunFormat | undefined): RunFormat => {
  // Here the caller gets the very object it passed in, so the result must not be changed unless
  // `above` was given.
  if (!above) return below
  // A plain spread would replace the fonts as a whole, so they are merged slot by slot: `ascii` A
  // and `cs` B below, with `ascii` C above, give C and B.
  return { ...below, ...above, ...(below.fonts && above.fonts && { fonts: { ...below.fonts, ...above.fonts } }) }
}

/**
 * The other switches, such as `shadow` or `rightToLeft`, don't cancel out: they stay on when both
 * layers set them.
 */
const toggles = ['bold', 'italic', 'caps', 'smallCaps', 'strike', 'hidden', 'boldComplex', 'italicComplex'] as const

/** The format of a character style over that of its paragraph: what both switch on is off, as in emphasis within italics. */
export const layerStyle = (below: RunFormat, above: RunFormat): RunFormat => {
  const format = layer(below, above)
  // Bold over bold gives false, and bold over nothing stays true. Writing to `format` leaves
  // `below` untouched, because `layer` has made a new object here.
  for (const name of toggles) if (below[name] && above[name]) format[name] = false
  return format
}

/** In pixels; right-to-left text has a size of its own. */
export const sizeOf = (format: RunFormat) => (format.rightToLeft && format.sizeComplex) || format.size || 13.33
