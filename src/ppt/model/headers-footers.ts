// What slides, masters and the document say about the date, the number, the header and the footer on a page.

import { decodeUtf16Units, trimTrailingNulls, viewOf } from '../../codecs/binary/binary'
import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import { childrenOf, type PptRecord } from '../../codecs/office-art/records'
import { RT } from './constants'
import type { PptHeadersFooters, PptLimits } from './types'

interface HeaderFooterContext {
  bytes: Uint8Array
  limits: Pick<PptLimits, 'maxTextLength'>
  diagnostics: Diagnostic[]
}

/** Instances of the container: the document's settings for slides, and those for notes. */
const forSlides = 3
const forNotes = 4

const textFields = ['userDate', 'header', 'footer'] as const

/** It looks like format 0; dates in texts have one format less. */
const lastDateFormat = 13
const longestDate = 255

const warnAt = ({ diagnostics }: HeaderFooterContext, code: string, message: string, { offset }: PptRecord) => {
  diagnostics.push({ code, severity: 'warning', message, offset })
}

/** What a record holds; undefined, with a warning, when it is too short or lies outside the stream. */
const payloadOf = (record: PptRecord, context: HeaderFooterContext, minimum = 0) => {
  const { dataOffset, end, length } = record
  if (dataOffset >= 0 && end <= context.bytes.length && length >= minimum) {
    return context.bytes.subarray(dataOffset, end)
  }
  const message = 'A header/footer record is truncated or outside its stream'
  warnAt(context, 'HEADER_FOOTER_TRUNCATED', message, record)
  return undefined
}

const readText = (record: PptRecord, context: HeaderFooterContext) => {
  const payload = payloadOf(record, context)
  if (!payload) return undefined
  const length = payload.length / 2
  if (length > context.limits.maxTextLength) {
    throw new PptError('LIMIT_TEXT', 'Header/footer text exceeds the configured character limit', record.offset)
  }
  if (payload.length % 2) {
    warnAt(context, 'HEADER_FOOTER_UTF16', 'An odd trailing byte in header/footer text was ignored', record)
  }
  if (textFields[record.instance] === 'userDate' && length > longestDate) {
    const message = `Custom date text exceeds the MS-PPT length of ${longestDate} UTF-16 units`
    warnAt(context, 'HEADER_FOOTER_DATE_LENGTH', message, record)
  }
  return trimTrailingNulls(decodeUtf16Units(payload))
}

const readOptions = (atom: PptRecord, context: HeaderFooterContext, instance: number) => {
  const payload = payloadOf(atom, context, 4)
  if (!payload) return undefined
  const view = viewOf(payload)
  const flags = view.getUint16(2, true)
  const settings: PptHeadersFooters = {
    showDate: (flags & 1) > 0,
    useCurrentDate: (flags & 2) > 0,
    useUserDate: (flags & 4) > 0,
    showSlideNumber: (flags & 8) > 0,
    showHeader: (flags & 16) > 0 && instance !== forSlides,
    showFooter: (flags & 32) > 0,
    format: view.getInt16(0, true),
  }
  const { format, useCurrentDate, useUserDate } = settings
  if (payload.length > 4) {
    warnAt(context, 'HEADER_FOOTER_LENGTH', 'Extra bytes in header/footer options were ignored', atom)
  }
  if (useCurrentDate && (format < 0 || format > lastDateFormat)) {
    warnAt(context, 'HEADER_FOOTER_DATE_FORMAT', `Unsupported current-date format ${format}`, atom)
  }
  if (useCurrentDate && useUserDate) {
    warnAt(context, 'HEADER_FOOTER_DATE_MODE', 'Both current-date and custom-date flags are enabled', atom)
  }
  return settings
}

/**
 * The settings among the children of a container. Instance 0 are those of a page, 3 the document's for slides, and 4 the
 * document's for notes.
 */
export const parseHeaderFooter = (records: readonly PptRecord[], context: HeaderFooterContext, instance = 0) => {
  const [container, duplicate] = records.filter(
    record => record.type === RT.HeadersFooters && record.instance === instance,
  )
  if (!container) return undefined
  if (duplicate) {
    warnAt(context, 'HEADER_FOOTER_DUPLICATE', 'Duplicate header/footer containers were ignored', duplicate)
  }
  const [atom] = childrenOf(container, RT.HeadersFootersAtom)
  if (!atom) {
    warnAt(context, 'HEADER_FOOTER_ATOM', 'Header/footer options atom is missing', container)
    return undefined
  }
  const settings = readOptions(atom, context, instance)
  if (!settings) return undefined
  const met = new Set<number>()
  for (const record of childrenOf(container, RT.CString)) {
    const field = textFields[record.instance]
    if (!field) continue
    if (met.has(record.instance)) {
      const message = 'Duplicate header/footer text record was ignored'
      warnAt(context, 'HEADER_FOOTER_STRING_DUPLICATE', message, record)
      continue
    }
    met.add(record.instance)
    const text = readText(record, context)
    if (text !== undefined && (field !== 'header' || instance === forNotes)) settings[field] = text
  }
  return settings
}

/** One setting out of several, the nearest last: its flags always count, its texts where it has them. */
export const resolveHeaderFooter = (...levels: (PptHeadersFooters | undefined)[]): PptHeadersFooters | undefined => {
  const present = levels.filter(level => level !== undefined)
  return present.length ? Object.assign({}, ...present) : undefined
}
