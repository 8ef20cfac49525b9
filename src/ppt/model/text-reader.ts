// How the records of texts are read: within their bounds, and with what is damaged of them reported and left out.

import { viewOf } from '../../codecs/binary/binary'
import { type Diagnostic, isLimitError, PptError } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import type { PptCharacterStyle, PptFont, PptLimits, PptParagraphStyle } from './types'

/** What the reader of a page's texts is told. It only adds to `diagnostics`. */
export interface PptTextContext {
  /** The document stream. */
  bytes: Uint8Array
  fonts: readonly PptFont[]
  /** The page's colour scheme: eight numbers with red in the low byte. */
  colors: readonly number[]
  diagnostics: Diagnostic[]
  limits: Pick<PptLimits, 'maxTextLength' | 'maxRecords'>
  /** Links by the numbers that texts call them by. */
  hyperlinkTargets: ReadonlyMap<number, string>
  /** Of the whole document. */
  defaultStyle?: PptCharacterStyle
  /** Those of the page's master. */
  masterStyles?: PptMasterTextStyles
}

/** Styles by kind of text, each a list by indent level, which may have gaps. */
export type PptMasterTextStyles = ReadonlyMap<number, readonly (PptMasterStyleLevel | undefined)[]>

export interface PptMasterStyleLevel {
  paragraph: PptParagraphStyle
  character: PptCharacterStyle
}

export const warn = (context: PptTextContext, code: string, message: string, offset?: number) => {
  context.diagnostics.push({ code, severity: 'warning', message, ...(offset !== undefined && { offset }) })
}

/** Turns what ended the reading of a record into a warning. An exhausted budget goes on upwards. */
export const failure = (context: PptTextContext, error: unknown, record: PptRecord) => {
  if (!(error instanceof PptError)) {
    return warn(context, 'TEXT_FORMAT', error instanceof Error ? error.message : String(error), record.offset)
  }
  if (isLimitError(error)) throw error
  warn(context, error.code, error.message, error.offset)
}

/** Reads the little-endian values of one record, and throws at its end. */
export class Cursor {
  readonly view: DataView
  at: number
  readonly end: number

  constructor(record: PptRecord, { bytes }: PptTextContext) {
    if (record.dataOffset < 0 || record.end > bytes.length || record.dataOffset > record.end) {
      throw new PptError('TEXT_BOUNDS', 'Text record lies outside its stream', record.offset)
    }
    this.view = viewOf(bytes)
    this.at = record.dataOffset
    this.end = record.end
  }

  need(size: number) {
    if (!Number.isSafeInteger(size) || size < 0 || this.at + size > this.end) {
      throw new PptError('TEXT_TRUNCATED', 'Truncated text formatting field', this.at)
    }
  }

  u16() {
    this.need(2)
    const value = this.view.getUint16(this.at, true)
    this.at += 2
    return value
  }

  i16() {
    this.need(2)
    const value = this.view.getInt16(this.at, true)
    this.at += 2
    return value
  }

  u32() {
    this.need(4)
    const value = this.view.getUint32(this.at, true)
    this.at += 4
    return value
  }
}

/** A stretch of a text; `end` is the position after its last character. */
export interface TextRange {
  start: number
  end: number
}

/**
 * Reads formatting that is stored as stretches, one after the other: how many characters, and what applies to them.
 * `ranges` is filled up to the text's end, or to the first damaged stretch, which throws.
 */
export const readRanges = <Range extends TextRange>(
  cursor: Cursor,
  length: number,
  limit: number,
  limitMessage: string,
  ranges: Range[],
  readFormat: () => Omit<Range, keyof TextRange>,
) => {
  let start = 0
  while (start < length) {
    if (ranges.length >= limit) throw new PptError('LIMIT_TEXT_RUNS', limitMessage, cursor.at)
    const offset = cursor.at
    const count = cursor.u32()
    const remaining = length - start
    if (!count || count > remaining) {
      const message = `Invalid text run length ${count}; ${remaining} UTF-16 code units remain`
      throw new PptError('TEXT_RUN_COVERAGE', message, offset)
    }
    ranges.push({ start, end: start + count, ...readFormat() } as Range)
    start += count
  }
}
