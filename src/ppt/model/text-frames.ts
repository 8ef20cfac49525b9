// The texts of a PowerPoint 97–2003 file: paragraphs and runs with the styles that they end up with.

import { decodeUnits, decodeUtf16Units } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import { RT } from './constants'
import { mergeCharacter, mergeParagraph, type PptTextRuler, readCF, readPF, readRuler } from './text-properties'
import { parseFields, parseHyperlinkRanges, parseSpecialInfo } from './text-ranges'
import { Cursor, failure, type PptTextContext, readRanges, type TextRange, warn } from './text-reader'
import { masterLevel, resolveCharacter, resolveParagraph, splitScriptRun } from './text-styles'
import type { PptCharacterStyle, PptParagraph, PptParagraphStyle, PptTextFrame, PptTextRun } from './types'

const MasterTextPropAtom = 0x0fa2

/** Formatting of later program versions, which base texts do without. */
const extendedStyleTypes = new Set([0x0fac, 0x0fb1, 0x0fb6])

const otherText = 4
const lastLevel = 4

// --- Characters ---

const decodeText = (record: PptRecord, { bytes, limits }: PptTextContext, unitSize: number) => {
  if (record.length / unitSize > limits.maxTextLength) {
    throw new PptError('LIMIT_TEXT', 'Text body exceeds the configured character limit', record.offset)
  }
  const payload = bytes.subarray(record.dataOffset, record.end)
  return unitSize === 1 ? decodeUnits(payload) : decodeUtf16Units(payload)
}

const decodeBytes = (record: PptRecord, context: PptTextContext) => decodeText(record, context, 1)

const decodeChars = (record: PptRecord, context: PptTextContext) => {
  const text = decodeText(record, context, 2)
  if (record.length % 2) {
    warn(context, 'TEXT_ODD_UTF16', 'An odd trailing byte in UTF-16 text was ignored', record.end - 1)
  }
  return text
}

// --- Formatting ---

interface ParagraphRange extends TextRange {
  level: number
  style: PptParagraphStyle
}

interface CharacterRange extends TextRange {
  style: PptCharacterStyle
}

/** The stretches of one formatting. `length` counts the mark that ends the last paragraph. */
const parseRuns = (record: PptRecord, length: number, context: PptTextContext) => {
  const paragraphs: ParagraphRange[] = []
  const characters: CharacterRange[] = []
  const { maxRecords } = context.limits
  try {
    const cursor = new Cursor(record, context)
    readRanges(cursor, length, maxRecords, 'Too many paragraph formatting runs', paragraphs, () => {
      const level = cursor.u16()
      if (level > lastLevel) {
        warn(context, 'TEXT_INDENT_LEVEL', `Paragraph indent level ${level} exceeds ${lastLevel}`, cursor.at - 2)
      }
      return { level: Math.min(level, lastLevel), style: readPF(cursor, context) }
    })
    readRanges(cursor, length, maxRecords, 'Too many character formatting runs', characters, () => ({
      style: readCF(cursor, context),
    }))
    if (cursor.at < cursor.end) {
      warn(context, 'TEXT_STYLE_TAIL', `${cursor.end - cursor.at} unused bytes in text formatting`, cursor.at)
    }
  } catch (error) {
    failure(context, error, record)
  }
  return { paragraphs, characters }
}

/** The indent levels of a text that has no formatting of its own. */
const parseMasterIndent = (record: PptRecord, length: number, context: PptTextContext) => {
  const ranges: ParagraphRange[] = []
  try {
    const cursor = new Cursor(record, context)
    readRanges(cursor, length, context.limits.maxRecords, 'Too many master indent runs', ranges, () => ({
      level: Math.min(cursor.u16(), lastLevel),
      style: {},
    }))
  } catch (error) {
    failure(context, error, record)
  }
  return ranges
}

// --- Paragraphs and runs ---

/** Looks up ranges at positions that only rise: the one that covers a position, and where that answer ends. */
const follow = <Range extends TextRange>(ranges: readonly Range[]) => {
  let index = 0
  return (position: number) => {
    while (index < ranges.length && ranges[index].end <= position) index++
    const next: Range | undefined = ranges[index]
    const range = next && next.start <= position ? next : undefined
    return { range, until: range?.end ?? next?.start ?? Number.POSITIVE_INFINITY }
  }
}

/**
 * Gives the same object again as long as it is made of the same things. A long text with few styles then costs little,
 * here and on its way to the page.
 */
const repeat = <Parts extends unknown[], Result>(make: (...parts: Parts) => Result) => {
  let latest: { parts: Parts; result: Result } | undefined
  return (...parts: Parts) => {
    if (!latest?.parts.every((part, index) => part === parts[index])) latest = { parts, result: make(...parts) }
    return latest.result
  }
}

interface TextBody {
  text: string
  textType: number
  /** The record that holds the characters. */
  atom: PptRecord | undefined
  paragraphs: ParagraphRange[]
  characters: CharacterRange[]
  languages: ReturnType<typeof parseSpecialInfo>
  links: ReturnType<typeof parseHyperlinkRanges>
  ruler: PptTextRuler | undefined
}

const underRuler = (style: PptParagraphStyle, level: number, ruler: PptTextRuler | undefined) =>
  ruler ? mergeParagraph(style, { ...ruler.common, ...ruler.levels[level] }) : style

const buildParagraphs = (body: TextBody, context: PptTextContext) => {
  const { text, atom, ruler } = body
  const { maxRecords } = context.limits
  const paragraphAt = follow(body.paragraphs)
  const charactersAt = follow(body.characters)
  const languageAt = follow(body.languages)
  const linkAt = follow(body.links)
  const paragraphs: PptParagraph[] = []
  let runCount = 0

  const characterStyle = repeat((base: PptCharacterStyle, own?: PptCharacterStyle, language?: PptCharacterStyle) =>
    resolveCharacter(mergeCharacter(base, { ...own, ...language }), context),
  )
  const linkedStyle = repeat((style: PptCharacterStyle, hyperlink: string) => ({ ...style, hyperlink }))
  const paragraphStyle = repeat((base: PptParagraphStyle, level: number, own?: PptParagraphStyle, fontSize?: number) =>
    resolveParagraph(underRuler(mergeParagraph(base, own ?? {}), level, ruler), context, fontSize),
  )

  const styleAt = (position: number, base: PptCharacterStyle) => {
    const characters = charactersAt(position)
    const language = languageAt(position)
    return {
      style: characterStyle(base, characters.range?.style, language.range?.style),
      until: Math.min(characters.until, language.until),
    }
  }

  const runsOf = (start: number, end: number, base: PptCharacterStyle) => {
    const runs: PptTextRun[] = []
    for (let at = start; at < end; ) {
      const { style, until } = styleAt(at, base)
      const link = linkAt(at)
      const next = Math.min(end, until, link.until)
      const shown = link.range ? linkedStyle(style, link.range.href) : style
      for (const run of splitScriptRun(text.slice(at, next), shown, at, maxRecords - runCount)) {
        runs.push(run)
        runCount++
      }
      at = next
    }
    return runs
  }

  const emptyRun = (at: number, base: PptCharacterStyle): PptTextRun => {
    if (++runCount > maxRecords) throw new PptError('LIMIT_TEXT_RUNS', 'Too many rendered text runs', atom?.offset)
    return { text: '', style: styleAt(at, base).style, sourceStart: at, sourceEnd: at }
  }

  for (let start = 0; start <= text.length; ) {
    if (paragraphs.length >= maxRecords) {
      throw new PptError('LIMIT_TEXT_PARAGRAPHS', 'Too many text paragraphs', atom?.offset)
    }
    const mark = text.indexOf('\r', start)
    const end = mark < 0 ? text.length : mark
    const { range } = paragraphAt(start)
    const level = range?.level ?? 0
    const base = masterLevel(context, body.textType, level)
    const runs = start < end ? runsOf(start, end, base.character) : [emptyRun(start, base.character)]
    const style = paragraphStyle(base.paragraph, level, range?.style, runs[0].style.fontSize)
    paragraphs.push({ level, runs, style })
    start = end + 1
  }
  return paragraphs
}

/** What a record says; undefined when there is none, or it is damaged. */
const attempt = <Result>(
  record: PptRecord | undefined,
  context: PptTextContext,
  read: (record: PptRecord, context: PptTextContext) => Result,
): Result | undefined => {
  if (!record) return undefined
  try {
    return read(record, context)
  } catch (error) {
    failure(context, error, record)
    return undefined
  }
}

const findRuler = (records: readonly PptRecord[], context: PptTextContext) =>
  attempt(
    records.find(({ type }) => type === RT.TextRulerAtom),
    context,
    readRuler,
  )

/** The text as a shape shows it that has a ruler of its own among its records. */
export const applyRuler = (frame: PptTextFrame, records: readonly PptRecord[], context: PptTextContext) => {
  const ruler = findRuler(records, context)
  if (!ruler) return frame
  const ruled = repeat((style: PptParagraphStyle, level: number, fontSize?: number) =>
    resolveParagraph(underRuler(style, level, ruler), context, fontSize),
  )
  const paragraphs = frame.paragraphs.map(paragraph => {
    const { level, runs, style } = paragraph
    return { ...paragraph, style: ruled(style, level, runs[0].style.fontSize) }
  })
  return { ...frame, paragraphs }
}

const frameFromRecords = (records: readonly PptRecord[], context: PptTextContext): PptTextFrame | undefined => {
  const first = (...types: number[]) => records.find(({ type }) => types.includes(type))
  const header = first(RT.TextHeaderAtom)
  const atom = first(RT.TextCharsAtom, RT.TextBytesAtom)
  if (!header && !atom) return undefined
  const textType = attempt(header, context, record => new Cursor(record, context).u32()) ?? otherText
  const text = atom ? (atom.type === RT.TextCharsAtom ? decodeChars : decodeBytes)(atom, context) : ''
  const length = text.length + 1
  const formatting = first(RT.StyleTextPropAtom)
  const { paragraphs, characters } = formatting
    ? parseRuns(formatting, length, context)
    : { paragraphs: [], characters: [] }
  const specialInfo = first(RT.TextSpecInfoAtom)
  const languages = specialInfo ? parseSpecialInfo(specialInfo, length, context) : []
  const links = parseHyperlinkRanges(records, length, context)
  const fields = parseFields(records, text, context)
  const indent = paragraphs.length ? undefined : first(MasterTextPropAtom)
  const body: TextBody = {
    text,
    textType,
    atom,
    paragraphs: indent ? parseMasterIndent(indent, length, context) : paragraphs,
    characters,
    languages,
    links,
    ruler: findRuler(records, context),
  }
  const frame: PptTextFrame = {
    paragraphs: buildParagraphs(body, context),
    margins: { left: 9.6, right: 9.6, top: 4.8, bottom: 4.8 },
    verticalAlignment: 'top',
    wrap: true,
    autofit: 'none',
    sourceText: text,
    textType,
    ...(fields.length && { fields }),
  }
  for (const { type, offset } of records) {
    if (!extendedStyleTypes.has(type)) continue
    const message = `Extended text formatting record 0x${type.toString(16)} is preserved only as a diagnostic`
    warn(context, 'TEXT_EXTENDED_STYLE', message, offset)
  }
  return frame
}

/** The texts in a list of records, each from its header to the next. */
export const parseTextFrames = (records: readonly PptRecord[], context: PptTextContext) => {
  const bodies: PptRecord[][] = [[]]
  for (const record of records) {
    if (record.type === RT.TextHeaderAtom || record.type === RT.SlidePersistAtom) bodies.push([])
    if (record.type !== RT.SlidePersistAtom) bodies[bodies.length - 1].push(record)
  }
  return bodies.flatMap(body => frameFromRecords(body, context) ?? [])
}
