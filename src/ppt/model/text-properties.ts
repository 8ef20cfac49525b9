// The formatting of characters and paragraphs as texts and masters store it: a mask that tells which properties follow,
// and then these. And how one set of them is laid over another.

import { PptError } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import { colorRefToCss } from '../../codecs/pictures/metafiles/vector-svg'
import { entryOf } from './numbered'
import { Cursor, type PptTextContext, warn } from './text-reader'
import type { PptBullet, PptCharacterStyle, PptParagraphStyle, PptTabStop } from './types'

/** Pixels of the units in which PowerPoint places things, 576 to the inch. */
const fromMasterUnits = (value: number) => value / 6

const fromPoints = (value: number) => (value * 4) / 3

const hex = (value: number) => `0x${(value >>> 0).toString(16)}`

export const fontName = (id: number, { fonts }: PptTextContext) => entryOf(fonts, id)?.name

// --- Characters ---

const characterFlags = [
  ['bold', 0],
  ['italic', 1],
  ['underline', 2],
  ['shadow', 4],
  ['emboss', 9],
] as const

/**
 * Any of these announces the flags, though not all are kept. The last two stand for nothing, but some writers count a
 * text's paragraphs into them, and then write flags.
 */
const characterFlagsMask = 0xfeb7

/** The newer fonts and the extensions, whose place in the order isn't known. */
const characterExtensions = 0x7100000

/** The fonts of a style in their order, with their bits in the mask. */
export const fontFields = [
  ['fontId', 'fontFamily', 16],
  ['eastAsianFontId', 'eastAsianFontFamily', 21],
  ['ansiFontId', 'ansiFontFamily', 22],
  ['symbolFontId', 'symbolFontFamily', 23],
] as const

/** A colour of the page's scheme. */
export const schemeColor = (index: number, { colors }: PptTextContext) => colorRefToCss(colors[index] ?? 0)

/** Either a place in the colour scheme or a colour of its own; 255 in the highest byte stands for none. */
export const textColor = (value: number, context: PptTextContext): Pick<PptCharacterStyle, 'color' | 'colorIndex'> => {
  const index = value >>> 24
  if (index < 8) {
    const missing = index ? 0 : 0xffffff
    return { colorIndex: index, color: colorRefToCss(context.colors[index] ?? missing) }
  }
  if (index === 255) return {}
  if (index !== 254) {
    warn(context, 'TEXT_COLOR_INDEX', `Invalid text color scheme index ${index}; using stored RGB components`)
  }
  return { color: colorRefToCss(value) }
}

export const readCF = (cursor: Cursor, context: PptTextContext) => {
  const offset = cursor.at
  const mask = cursor.u32()
  if (mask & characterExtensions) {
    const message = `Unsupported extension bits in base character formatting: ${hex(mask)}`
    throw new PptError('TEXT_CF_EXTENSION', message, offset)
  }
  const has = (bit: number) => (mask >>> bit) & 1
  const style: PptCharacterStyle = {}
  if (mask & characterFlagsMask) {
    const flags = cursor.u16()
    for (const [name, bit] of characterFlags) if (has(bit)) style[name] = ((flags >>> bit) & 1) === 1
    const extension = (flags >>> 10) & 15
    if (extension) style.extension = extension
  }
  for (const [idField, familyField, bit] of fontFields) {
    if (!has(bit)) continue
    const id = cursor.u16()
    style[idField] = id
    const name = fontName(id, context)
    if (name !== undefined) style[familyField] = name
  }
  if (has(17)) {
    const points = cursor.i16()
    if (points >= 1 && points <= 4000) style.fontSize = fromPoints(points)
    else warn(context, 'TEXT_FONT_SIZE', `Invalid font size ${points} points`, cursor.at - 2)
  }
  if (has(18)) Object.assign(style, textColor(cursor.u32(), context))
  if (has(19)) style.baseline = cursor.i16()
  return style
}

/** Lays `own` over `base`. A colour of its own ends an inherited place in the colour scheme. */
export const mergeCharacter = (base: PptCharacterStyle, own: PptCharacterStyle) => {
  const merged = { ...base, ...own }
  if (own.color !== undefined && own.colorIndex === undefined) delete merged.colorIndex
  return merged
}

// --- Paragraphs ---

/** Pictures and numbers as bullets, which base formatting never has. */
const paragraphExtensions = 0x3800000

const bulletMask = 0xff

const alignments = ['left', 'center', 'right', 'justify', 'distributed', 'justify', 'justify'] as const

const tabAlignments = ['left', 'center', 'right', 'decimal'] as const

/** The two forms of each distance: an absolute one, and one relative to the line. */
const spacingFields = {
  lineHeight: ['lineHeightPoints', 'lineHeight'],
  spaceBefore: ['spaceBefore', 'spaceBeforePercent'],
  spaceAfter: ['spaceAfter', 'spaceAfterPercent'],
} as const

const spacing = (style: PptParagraphStyle, property: keyof typeof spacingFields, value: number) => {
  const [absolute, relative] = spacingFields[property]
  if (value < 0) style[absolute] = fromMasterUnits(-value)
  else style[relative] = value / 100
}

const readAlignment = (cursor: Cursor, context: PptTextContext) => {
  const offset = cursor.at
  const value = cursor.u16()
  if (value > 6) {
    warn(context, 'TEXT_ALIGNMENT', `Unknown text alignment ${value}; using left alignment`, offset)
  } else if (value > 4) {
    warn(context, 'TEXT_DISTRIBUTED_ALIGNMENT', `Text alignment ${value} is approximated as justified`, offset)
  }
  return alignments[value] ?? 'left'
}

const readTabs = (cursor: Cursor, context: PptTextContext): PptTabStop[] => {
  const count = cursor.u16()
  cursor.need(count * 4)
  return Array.from({ length: count }, () => {
    const position = fromMasterUnits(cursor.i16())
    const alignment = cursor.u16()
    if (alignment > 3) warn(context, 'TEXT_TAB_ALIGNMENT', `Unknown tab alignment ${alignment}`, cursor.at - 2)
    return { position, alignment: tabAlignments[alignment] ?? 'left' }
  })
}

export const readPF = (cursor: Cursor, context: PptTextContext) => {
  const offset = cursor.at
  const mask = cursor.u32()
  if (mask & paragraphExtensions) {
    const message = `Unsupported extension bits in base paragraph formatting: ${hex(mask)}`
    throw new PptError('TEXT_PF_EXTENSION', message, offset)
  }
  const has = (bit: number) => (mask >>> bit) & 1
  const style: PptParagraphStyle = {}
  const bullet: PptBullet = { text: '' }
  if (mask & 0xf) {
    const flags = cursor.u16()
    if (has(0)) style.bulletEnabled = (flags & 1) === 1
    if (has(1)) bullet.useFont = (flags & 2) === 2
    if (has(2)) bullet.useColor = (flags & 4) === 4
    if (has(3)) bullet.useSize = (flags & 8) === 8
  }
  if (has(7)) bullet.text = String.fromCharCode(cursor.u16())
  if (has(4)) {
    bullet.fontId = cursor.u16()
    const name = fontName(bullet.fontId, context)
    if (name !== undefined) bullet.fontFamily = name
  }
  if (has(6)) {
    const size = cursor.i16()
    if (size < 0) bullet.size = fromPoints(-size)
    else bullet.sizePercent = size / 100
  }
  if (has(5)) Object.assign(bullet, textColor(cursor.u32(), context))
  if (mask & bulletMask) style.bullet = bullet
  if (has(11)) style.alignment = readAlignment(cursor, context)
  if (has(12)) spacing(style, 'lineHeight', cursor.i16())
  if (has(13)) spacing(style, 'spaceBefore', cursor.i16())
  if (has(14)) spacing(style, 'spaceAfter', cursor.i16())
  if (has(8)) style.marginLeft = fromMasterUnits(cursor.i16())
  if (has(10)) style.firstLinePosition = fromMasterUnits(cursor.i16())
  if (has(15)) style.defaultTabSize = fromMasterUnits(cursor.i16())
  if (has(20)) {
    const stops = readTabs(cursor, context)
    style.tabStops = has(8) ? stops.map(stop => ({ ...stop, origin: 'paragraph' })) : stops
  }
  if (has(16)) {
    style.fontAlignment = cursor.u16()
    if (style.fontAlignment > 3) {
      const message = `Unknown font alignment ${style.fontAlignment}; using the font baseline`
      warn(context, 'TEXT_FONT_ALIGNMENT', message, cursor.at - 2)
    }
  }
  if (mask & 0xe0000) {
    style.wrapFlags = cursor.u16() & 7
    style.wrapFlagsMask = (mask >>> 17) & 7
  }
  if (has(21)) style.direction = cursor.u16() === 1 ? 'rtl' : 'ltr'
  return style
}

/** Fields of which a style has only one: the nearer one ends the other. */
const rivals = Object.values(spacingFields).flatMap(([first, second]) => [
  [first, second] as const,
  [second, first] as const,
])

const mergeBullet = (base: PptBullet | undefined, own: PptBullet | undefined) => {
  const merged = { ...base, ...own, text: own?.text || base?.text || '' }
  if (!own) return merged
  // A font that the list lacks must not show in the inherited one.
  if (own.fontId !== undefined && own.fontFamily === undefined) delete merged.fontFamily
  if (own.color !== undefined && own.colorIndex === undefined) delete merged.colorIndex
  // A finished bullet has both.
  if (own.sizePercent === undefined && own.size !== undefined) delete merged.sizePercent
  if (own.size === undefined && own.sizePercent !== undefined) delete merged.size
  return merged
}

/** Lays `own` over `base`, down to single properties of the bullet and single wrapping rules. */
export const mergeParagraph = (base: PptParagraphStyle, own: PptParagraphStyle) => {
  const merged = { ...base, ...own }
  if (base.bullet || own.bullet) merged.bullet = mergeBullet(base.bullet, own.bullet)
  if (own.wrapFlags !== undefined) {
    const ownMask = (own.wrapFlagsMask ?? 7) & 7
    const baseMask = base.wrapFlagsMask ?? (base.wrapFlags === undefined ? 0 : 7)
    merged.wrapFlags = ((base.wrapFlags ?? 0) & ~ownMask) | (own.wrapFlags & ownMask)
    merged.wrapFlagsMask = (baseMask | ownMask) & 7
  }
  for (const [own1, other] of rivals) if (own[own1] !== undefined) delete merged[other]
  return merged
}

// --- Rulers ---

/** Margins and tab stops of one text, which win over those of its paragraphs. */
export interface PptTextRuler {
  common: Pick<PptParagraphStyle, 'defaultTabSize' | 'tabStops'>
  /** By indent level, five of them. */
  levels: Pick<PptParagraphStyle, 'marginLeft' | 'firstLinePosition'>[]
}

export const readRuler = (record: PptRecord, context: PptTextContext) => {
  const cursor = new Cursor(record, context)
  const flags = cursor.u32()
  const has = (bit: number) => (flags >>> bit) & 1
  if (flags >>> 13) warn(context, 'TEXT_RULER_RESERVED', 'Reserved text-ruler bits are set', record.offset)
  if (has(1)) {
    const count = cursor.i16()
    if (count < 0 || count > 5) {
      warn(context, 'TEXT_RULER_LEVELS', `Invalid text-ruler level count ${count}`, cursor.at - 2)
    }
  }
  const ruler: PptTextRuler = { common: {}, levels: [{}, {}, {}, {}, {}] }
  if (has(0)) ruler.common.defaultTabSize = fromMasterUnits(cursor.i16())
  if (has(2)) ruler.common.tabStops = readTabs(cursor, context)
  for (const [index, level] of ruler.levels.entries()) {
    if (has(3 + index)) level.marginLeft = fromMasterUnits(cursor.i16())
    if (has(8 + index)) level.firstLinePosition = fromMasterUnits(cursor.i16())
  }
  return ruler
}
