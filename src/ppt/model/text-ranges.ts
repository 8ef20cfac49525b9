// What a text notes about single characters and stretches of itself: fields such as the slide number, links, languages.

import { decodeUtf16Units } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import { InteractiveInfo, InteractiveInfoAtom, interactionHref, onClick } from './interactions'
import { Cursor, failure, type PptTextContext, readRanges, type TextRange, warn } from './text-reader'
import type { PptCharacterStyle, PptTextField } from './types'

// --- Fields ---

const DateTimeMCAtom = 0x0ff7
/**
 * Both date records become the 'dateTime' type in the map below, so readDateFormat goes by the
 * record's number to tell how the format is stored.
 */
const RTFDateTimeMCAtom = 0x1015

/**
 * A type that has no entry here is passed over by parseFields without a warning.
 */
const fieldTypes = new Map<number, PptTextField['type']>([
  [0x0fd8, 'slideNumber'],
  [DateTimeMCAtom, 'dateTime'],
  [RTFDateTimeMCAtom, 'dateTime'],
  [0x0ff8, 'genericDate'],
  [0x0ff9, 'header'],
  [0x0ffa, 'footer'],
])

/**
 * A higher number is reported, yet it stays in the field.
 */
const lastDateFormat = 12
const datePictureSize = 128

/**
 * Gives a number for the one kind of date record and a string for the other. The numeric form
 * takes up four bytes, of which the first is the format.
 */
const readDateFormat = (cursor: Cursor, { bytes }: PptTextContext, recordType: number) => {
  const start = cursor.at
  const size = recordType === DateTimeMCAtom ? 4 : datePictureSize
  // This throws on a short record before the cursor moves, so the reads below stay inside the
  // record.
  cursor.need(size)
  cursor.at += size
  if (recordType === DateTimeMCAtom) return bytes[start]
  // The 128 bytes hold 64 UTF-16 units. The string ends before the first NUL, or takes in all 64
  // when there is none.
  return decodeUtf16Units(bytes.subarray(start, cursor.at)).split('\0', 1)[0]
}

const readField = (
  record: PptRecord,
  type: PptTextField['type'],
  textLength: number,
  taken: ReadonlySet<number>,
  context: PptTextContext,
) => {
  const { offset } = record
  const cursor = new Cursor(record, context)
  const position = cursor.u32()
  // A position equal to the length passes here and only gets a warning further down. In a text of
  // three units, 3 is kept and 4 throws.
  if (position > textLength) {
    throw new PptError('TEXT_FIELD_POSITION', `Metacharacter position ${position} exceeds its text body`, offset)
  }
  // The record that comes first keeps the position. Since parseFields notes a position only after
  // its field was read in full, a damaged record doesn't block it for a later one.
  if (taken.has(position)) {
    const message = `More than one metacharacter occupies UTF-16 position ${position}`
    throw new PptError('TEXT_FIELD_DUPLICATE', message, offset)
  }
  const field: PptTextField = { position, type }
  if (type === 'dateTime') {
    field.format = readDateFormat(cursor, context, record.type)
    if (typeof field.format === 'number' && field.format > lastDateFormat) {
      warn(context, 'TEXT_DATE_FORMAT', `Unsupported date metacharacter format ${field.format}`, offset)
    }
  }
  if (cursor.at < cursor.end) {
    warn(context, 'TEXT_FIELD_LENGTH', 'Extra bytes in a text metacharacter record were ignored', cursor.at)
  }
  if (position === textLength) {
    const message = 'Metacharacter refers to the implicit terminal paragraph mark'
    warn(context, 'TEXT_FIELD_TERMINAL', message, offset)
  }
  return field
}

/** The fields of a text by position. Each stands in for one character of it. */
export const parseFields = (records: readonly PptRecord[], text: string, context: PptTextContext) => {
  const fields: PptTextField[] = []
  const taken = new Set<number>()
  for (const record of records) {
    const type = fieldTypes.get(record.type)
    if (!type) continue
    try {
      const field = readField(record, type, text.length, taken, context)
      // Checked after the field was read, so a damaged record at the limit gives its own warning,
      // and only one more good field raises this error.
      if (fields.length >= context.limits.maxRecords) {
        throw new PptError('LIMIT_TEXT_FIELDS', 'Too many text metacharacters', record.offset)
      }
      taken.add(field.position)
      fields.push(field)
    } catch (error) {
      failure(context, error, record)
    }
  }
  // The records may come in any order. No two fields share a position, so the comparison has no
  // ties.
  return fields.sort((a, b) => a.position - b.position)
}

// --- Links ---

const TxInteractiveInfoAtom = 0x0fdf

export interface HyperlinkRange extends TextRange {
  href: string
  offset: number
}

const readHyperlinkRange = (record: PptRecord, href: string, length: number, context: PptTextContext) => {
  const cursor = new Cursor(record, context)
  const start = cursor.u32()
  const end = cursor.u32()
  // Empty and reversed ranges are refused, while an end equal to the length is allowed and takes
  // in the final paragraph mark.
  if (start >= end || end > length) {
    const message = `Invalid hyperlink range ${start}..${end} for ${length} UTF-16 code units`
    throw new PptError('TEXT_HYPERLINK_RANGE', message, record.offset)
  }
  return { start, end, href, offset: record.offset }
}

/**
 * Sorts the given array in place and keeps the range that starts first, or the earlier record
 * where two start together. Of 0..5, 3..8 and 5..9 the first and last stay: the dropped one
 * doesn't move `end`, and ranges may touch.
 */
const withoutOverlaps = (ranges: HyperlinkRange[], context: PptTextContext) => {
  let end = 0
  return ranges
    .sort((a, b) => a.start - b.start || a.offset - b.offset)
    .filter(range => {
      const isFree = range.start >= end
      if (isFree) end = range.end
      else warn(context, 'TEXT_HYPERLINK_OVERLAP', 'Overlapping text hyperlink range was ignored', range.offset)
      return isFree
    })
}

/**
 * The linked stretches of a text in their order. Each takes the action that most closely precedes it, and no action
 * serves twice. `length` counts the mark that ends the last paragraph.
 */
export const parseHyperlinkRanges = (records: readonly PptRecord[], length: number, context: PptTextContext) => {
  const ranges: HyperlinkRange[] = []
  // The link of the latest click action that no range has used up yet.
  let pending: string | undefined
  for (const record of records) {
    // Records of another instance are skipped before they can touch `pending`, so they may stand
    // between an action and its range.
    if (record.instance !== onClick) continue
    try {
      if (record.type === InteractiveInfo) {
        // Cleared first, so that an action without an atom, or one that throws, doesn't leave an
        // older link to the next range.
        pending = undefined
        const atom = record.children.find(({ type }) => type === InteractiveInfoAtom)
        if (!atom) continue
        new Cursor(atom, context).need(16)
        pending = interactionHref(atom, context.bytes, context.hyperlinkTargets)
      } else if (record.type === TxInteractiveInfoAtom) {
        const href = pending
        // The action is used up even if its range turns out to be damaged, so the link can't slip
        // on to the following range.
        pending = undefined
        if (href === undefined) continue
        const range = readHyperlinkRange(record, href, length, context)
        if (ranges.length >= context.limits.maxRecords) {
          throw new PptError('LIMIT_TEXT_RUNS', 'Too many text hyperlink ranges', record.offset)
        }
        ranges.push(range)
      }
    } catch (error) {
      failure(context, error, record)
    }
  }
  return withoutOverlaps(ranges, context)
}

// --- Languages ---

export interface LanguageRange extends TextRange {
  style: PptCharacterStyle
}

/** Language identifiers below this one stand for no language, except 0 and 19, which programs do write. */
const firstLanguage = 1024

/** The languages in what the spelling checker noted. */
export const readSI = (cursor: Cursor, context: PptTextContext) => {
  // Each set bit says that a value is present. Those not wanted are still read, because the later
  // ones are found only by moving past them.
  const mask = cursor.u32()
  const has = (bit: number) => (mask >>> bit) & 1
  const style: PptCharacterStyle = {}
  if (has(0)) cursor.u16()
  if (has(1)) style.language = cursor.u16()
  if (has(2)) style.alternateLanguage = cursor.u16()
  // The values don't lie in the order of their bits: the two bytes of bit 6 come before the four
  // of bit 5. Swapping these lines would misread records that have both.
  if (has(6)) cursor.u16()
  if (has(5)) cursor.u32()
  if (has(9)) {
    const offset = cursor.at
    const count = cursor.u32()
    if (count > context.limits.maxRecords) {
      throw new PptError('LIMIT_TEXT_RUNS', 'Too many smart-tag indices', offset)
    }
    // The indices are skipped, not kept: a count of 3 moves the cursor by 12 bytes.
    cursor.need(count * 4)
    cursor.at += count * 4
  }
  for (const id of [style.language, style.alternateLanguage]) {
    // An odd identifier is only reported and remains in the style.
    if (id && id !== 19 && id < firstLanguage) {
      warn(context, 'TEXT_LANGUAGE', `Invalid text language identifier 0x${id.toString(16)}`, cursor.at)
    }
  }
  return style
}

/** The languages of a text, stretch by stretch. */
export const parseSpecialInfo = (record: PptRecord, length: number, context: PptTextContext) => {
  const ranges: LanguageRange[] = []
  try {
    const cursor = new Cursor(record, context)
    // The array is filled in place, so the stretches before a damaged one are still returned after
    // the error was caught.
    readRanges(cursor, length, context.limits.maxRecords, 'Too many text language runs', ranges, () => ({
      style: readSI(cursor, context),
    }))
    if (cursor.at < cursor.end) {
      warn(context, 'TEXT_SI_TAIL', `${cursor.end - cursor.at} unused bytes in text language properties`, cursor.at)
    }
  } catch (error) {
    failure(context, error, record)
  }
  return ranges
}
