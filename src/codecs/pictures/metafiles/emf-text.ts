// The text records of an Enhanced Metafile.

import type { BinaryReader } from '../../binary/binary'
import { trimTrailingNulls } from '../../binary/binary'
import { pointAt, rectangleAt } from './emf-fields'
import { claimPoints, type MetafileContext, markUnsupported, type Point } from './vector-context'
import { advancesOfCharacters, decodeAnsi, decodeUtf16 } from './vector-font'
import { recordError } from './vector-records'
import type { TextRun } from './vector-text'

const GLYPH_INDICES = 0x0010
const NO_RECTANGLE = 0x0100
const SMALL_CHARACTERS = 0x0200
const DIGIT_SUBSTITUTION = 0x0c00
const ADVANCE_PAIRS = 0x2000

/**
 * Both parsers read glyph numbers here. The count goes through claimPoints before the array is
 * read, so a huge count meets that check first.
 */
const readGlyphs = (context: MetafileContext, record: BinaryReader, offset: number, count: number, isWide: boolean) => {
  claimPoints(context, count)
  return record.array(offset, count, isWide ? 'u16' : 'u8')
}

/** The run of an extended text record, of 16-bit (`unicode`) or 8-bit characters. */
export const parseEmfText = (context: MetafileContext, record: BinaryReader, unicode: boolean): TextRun => {
  const count = record.u32(44)
  const stringOffset = record.u32(48)
  const options = record.u32(52)
  const hasRectangle = !(options & NO_RECTANGLE)
  // A rectangle takes the 16 bytes from 56 and moves the spacing field back to 72. Without one,
  // the spacing field itself stands at 56.
  const spacingField = hasRectangle ? 72 : 56
  if (!record.ensure(spacingField, 4)) {
    throw recordError(context, 'METAFILE_TEXT', 'EMF text rectangle or spacing offset exceeds its record')
  }
  const byteLength = count * (unicode ? 2 : 1)
  // Offsets count from the start of the record. With no characters the offset doesn't matter; with
  // some, a zero offset is refused like one that runs past the end.
  if (count && !(stringOffset && record.ensure(stringOffset, byteLength))) {
    throw recordError(context, 'METAFILE_TEXT', 'EMF text bytes exceed their own record')
  }
  // This is only reported: the run is still returned, with its digits as stored.
  if (options & DIGIT_SUBSTITUTION) markUnsupported(context)

  const run = {
    point: pointAt(record, 36),
    options,
    rectangle: hasRectangle ? rectangleAt(record, 56) : undefined,
    advances: readAdvances(context, record, record.u32(spacingField), count, options),
  }
  // Glyph numbers are not characters, so the text stays empty and the unicode flag decides only
  // how wide each number is.
  if (options & GLYPH_INDICES) {
    return { ...run, text: '', glyphIndices: readGlyphs(context, record, stringOffset, count, unicode) }
  }
  const bytes = record.slice(stringOffset, byteLength)
  if (unicode) return { ...run, text: decodeUtf16(bytes) }
  // Spacing was read with one entry per byte, but a character may take two bytes in some charsets.
  // The entries are regrouped with the charset that decodes the bytes, so that text and advances
  // stay in step.
  const { charset } = context.state.font
  const advances = run.advances && advancesOfCharacters(bytes, run.advances, charset)
  return { ...run, text: decodeAnsi(bytes, charset), advances }
}

const readAdvances = (
  context: MetafileContext,
  record: BinaryReader,
  offset: number,
  count: number,
  options: number,
): readonly Point[] | undefined => {
  if (!offset || !count) return undefined
  const isPaired = (options & ADVANCE_PAIRS) !== 0
  const stride = isPaired ? 8 : 4
  if (!record.ensure(offset, count * stride)) {
    // In tolerant mode the run keeps its text and loses only the spacing.
    if (context.tolerant) return undefined
    throw recordError(context, 'METAFILE_TEXT', 'EMF character spacing exceeds its own record')
  }
  claimPoints(context, count)
  return Array.from({ length: count }, (_, index) => {
    // With entries from 60, the second one has its x at 68 and y at 72 when paired, or its x at 64
    // and a y of 0 when not.
    const at = offset + index * stride
    return { x: record.i32(at), y: isPaired ? record.i32(at + 4) : 0 }
  })
}

/** The run of a small text record, which has no spacing and no code page. */
export const parseSmallEmfText = (context: MetafileContext, record: BinaryReader): TextRun => {
  const count = record.u32(16)
  const options = record.u32(20)
  const hasRectangle = !(options & NO_RECTANGLE)
  const isWide = !(options & SMALL_CHARACTERS)
  // No field gives the offset of the text: it follows the fixed fields at 36, or the rectangle at
  // 52. The check below therefore covers the rectangle as well.
  const start = hasRectangle ? 52 : 36
  const byteLength = count * (isWide ? 2 : 1)
  if (!record.ensure(start, byteLength)) {
    throw recordError(context, 'METAFILE_TEXT', 'Small EMF text exceeds its own record')
  }
  const run = {
    point: pointAt(record, 8),
    options,
    rectangle: hasRectangle ? rectangleAt(record, 36) : undefined,
  }
  if (options & GLYPH_INDICES) {
    return { ...run, text: '', glyphIndices: readGlyphs(context, record, start, count, isWide) }
  }
  const text = isWide
    ? decodeUtf16(record.slice(start, byteLength))
    : trimTrailingNulls(record.ascii(start, byteLength))
  return { ...run, text }
}
