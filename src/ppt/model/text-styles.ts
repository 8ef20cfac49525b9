// What texts inherit, and what comes of it: fonts, the document's default style, the styles of masters, and the styles
// that the runs and paragraphs of a page end up with.

import { decodeUtf16Units } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import { findRecord, type PptRecord, walkRecords } from '../../codecs/office-art/records'
import { RT } from './constants'
import { fontFields, fontName, mergeCharacter, mergeParagraph, readCF, readPF, schemeColor } from './text-properties'
import { readSI } from './text-ranges'
import {
  Cursor,
  failure,
  type PptMasterStyleLevel,
  type PptMasterTextStyles,
  type PptTextContext,
  warn,
} from './text-reader'
import type { PptCharacterStyle, PptFont, PptParagraphStyle, PptTextRun } from './types'

const TextSpecialInfoDefaultAtom = 0x0fa9
const fontEntitySize = 68
const faceNameSize = 64

/** The document's font list; `records` are the children of its container. */
export const parseFonts = (records: readonly PptRecord[], bytes: Uint8Array) => {
  const fonts: PptFont[] = []
  let id = 0
  for (const { type, dataOffset, length, end } of walkRecords(records)) {
    if (type !== RT.FontEntityAtom) continue
    if (length >= fontEntitySize && end <= bytes.length) {
      const [name] = decodeUtf16Units(bytes.subarray(dataOffset, dataOffset + faceNameSize)).split('\0', 1)
      fonts.push({ id, name: name || 'Arial', charset: bytes[dataOffset + faceNameSize] })
    }
    id++
  }
  return fonts
}

/** The document's default text style, which only tells languages; `records` are the children of its environment. */
export const parseDefaultTextStyle = (records: readonly PptRecord[], context: PptTextContext): PptCharacterStyle => {
  const record = findRecord(records, TextSpecialInfoDefaultAtom)
  if (!record) return {}
  try {
    return readSI(new Cursor(record, context), context)
  } catch (error) {
    failure(context, error, record)
    return {}
  }
}

/** Lays the levels of one atom over those in the list. What precedes a damaged level stays. */
const readMasterLevels = (record: PptRecord, levels: (PptMasterStyleLevel | undefined)[], context: PptTextContext) => {
  const cursor = new Cursor(record, context)
  const count = cursor.u16()
  if (count > 5) {
    const message = `Master style has ${count} levels; at most five are valid`
    throw new PptError('TEXT_MASTER_LEVELS', message, record.offset)
  }
  for (let index = 0; index < count; index++) {
    const offset = cursor.at
    const level = record.instance < 5 ? index : cursor.u16()
    if (level >= count) throw new PptError('TEXT_MASTER_LEVEL', `Invalid master style level ${level}`, offset)
    const earlier = levels[level]
    levels[level] = {
      paragraph: mergeParagraph(earlier?.paragraph ?? {}, readPF(cursor, context)),
      character: mergeCharacter(earlier?.character ?? {}, readCF(cursor, context)),
    }
  }
  if (cursor.at < cursor.end) {
    warn(context, 'TEXT_MASTER_TAIL', `${cursor.end - cursor.at} unused bytes in master text style`, cursor.at)
  }
}

/** The kind of text that is no title, body or note. */
const otherText = 4

/** The text styles of a master, or of the environment, over those that the context has already. */
export const parseMasterTextStyles = (records: readonly PptRecord[], context: PptTextContext): PptMasterTextStyles => {
  const styles = new Map(context.masterStyles)
  for (const record of walkRecords(records)) {
    if (record.type !== RT.TextMasterStyleAtom) continue
    // Text outside placeholders looks as the document says, under every master.
    if (record.instance === otherText && context.masterStyles?.has(otherText)) continue
    const levels = [...(styles.get(record.instance) ?? [])]
    styles.set(record.instance, levels)
    try {
      readMasterLevels(record, levels, context)
    } catch (error) {
      failure(context, error, record)
    }
  }
  return styles
}

/** Kinds of text that first take what another kind has: centred titles that of titles, the rest that of bodies. */
const baseTextTypes = new Map([
  [5, 1],
  [6, 0],
  [7, 1],
  [8, 1],
])

const layerMasterStyles = (context: PptTextContext, textType: number, level: number): PptMasterStyleLevel => {
  const layers = [otherText, baseTextTypes.get(textType), textType].flatMap(type => {
    const levels = (type !== undefined && context.masterStyles?.get(type)) || []
    // A kind of text of its own tells for each level only what differs from the one before.
    if (type !== undefined && !baseTextTypes.has(type)) return levels.slice(0, level + 1).flatMap(own => own ?? [])
    return levels[level] ?? levels[0] ?? []
  })
  const builtIn = { fontFamily: context.fonts[0]?.name ?? 'Arial', fontSize: 24, color: '#000000' }
  return {
    paragraph: layers.reduce<PptParagraphStyle>((style, layer) => mergeParagraph(style, layer.paragraph), {
      bulletEnabled: false,
    }),
    character: layers.reduce(
      (style, layer) => mergeCharacter(style, layer.character),
      mergeCharacter(builtIn, context.defaultStyle ?? {}),
    ),
  }
}

/** By a master's styles, which belong to one document as its fonts and its default style do. */
const layered = new WeakMap<PptMasterTextStyles, Map<string, PptMasterStyleLevel>>()

/** What a paragraph of a kind of text and an indent level has before its own formatting. */
export const masterLevel = (context: PptTextContext, textType: number, level: number) => {
  const { masterStyles } = context
  if (!masterStyles) return layerMasterStyles(context, textType, level)
  const known = layered.get(masterStyles) ?? new Map<string, PptMasterStyleLevel>()
  layered.set(masterStyles, known)
  const key = `${textType}/${level}`
  const style = known.get(key) ?? layerMasterStyles(context, textType, level)
  known.set(key, style)
  return style
}

/** Names the fonts, and takes the colour from the page's scheme, whichever master it was inherited from. */
export const resolveCharacter = (style: PptCharacterStyle, context: PptTextContext) => {
  const resolved = { ...style }
  for (const [idField, familyField] of fontFields) {
    const id = style[idField]
    const name = id === undefined ? undefined : fontName(id, context)
    if (name !== undefined) resolved[familyField] = name
  }
  if (style.colorIndex !== undefined) resolved.color = schemeColor(style.colorIndex, context)
  return resolved
}

/** Finishes the first line's indent and the bullet, whose size goes by that of the paragraph's first run. */
export const resolveParagraph = (style: PptParagraphStyle, context: PptTextContext, fontSize = 24) => {
  const resolved = mergeParagraph({}, style)
  if (style.firstLinePosition !== undefined) resolved.indent = style.firstLinePosition - (style.marginLeft ?? 0)
  const { bullet } = resolved
  if (!bullet) return resolved
  if (style.bulletEnabled === false) {
    delete resolved.bullet
    return resolved
  }
  bullet.text ||= '•'
  if (bullet.useFont === false) {
    delete bullet.fontId
    delete bullet.fontFamily
  } else if (bullet.fontId !== undefined) {
    const name = fontName(bullet.fontId, context)
    if (name !== undefined) bullet.fontFamily = name
  }
  if (bullet.useColor === false) {
    delete bullet.color
    delete bullet.colorIndex
  } else if (bullet.colorIndex !== undefined) bullet.color = schemeColor(bullet.colorIndex, context)
  if (bullet.useSize === false) {
    delete bullet.size
    delete bullet.sizePercent
  } else if (bullet.sizePercent !== undefined) bullet.size = fontSize * bullet.sizePercent
  return resolved
}

const eastAsian =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Bopomofo}\u3000-\u303f\uff01-\uffef]/u

/** The first letter that may be East Asian, so that plain text needs no closer look. */
const firstEastAsian = 0x2ea

/** Cuts a stretch of one style into runs of one font each: symbols, East Asian characters and others have their own. */
export const splitScriptRun = (text: string, style: PptCharacterStyle, start: number, maxRuns: number) => {
  const runs: PptTextRun[] = []
  const add = (from: number, to: number, runStyle: PptCharacterStyle) => {
    if (runs.length >= maxRuns) throw new PptError('LIMIT_TEXT_RUNS', 'Too many rendered text runs')
    const sourceStart = start + from
    const shown = text.slice(from, to).replace(/\v/g, '\n')
    runs.push({ text: shown, style: runStyle, sourceStart, sourceEnd: start + to })
  }
  const { fontFamily, eastAsianFontFamily, ansiFontFamily, symbolFontFamily } = style
  if (eastAsianFontFamily === undefined && ansiFontFamily === undefined && symbolFontFamily === undefined) {
    add(0, text.length, style)
    return runs
  }
  const familyOf = (code: number) => {
    if (symbolFontFamily !== undefined && code >= 0xf000 && code <= 0xf0ff) return symbolFontFamily
    const isEastAsian = code >= firstEastAsian && eastAsian.test(String.fromCodePoint(code))
    return (isEastAsian ? eastAsianFontFamily : ansiFontFamily) ?? fontFamily
  }
  const styles = new Map([[fontFamily, style]])
  const styleOf = (family: string | undefined) => {
    const known = styles.get(family) ?? { ...style, fontFamily: family }
    styles.set(family, known)
    return known
  }
  let from = 0
  let family = familyOf(text.codePointAt(0) ?? 0)
  for (let at = 0; at < text.length; ) {
    const code = text.codePointAt(at)!
    const next = familyOf(code)
    if (next !== family) {
      add(from, at, styleOf(family))
      from = at
      family = next
    }
    at += code > 0xffff ? 2 : 1
  }
  add(from, text.length, styleOf(family))
  return runs
}
