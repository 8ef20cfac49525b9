// How the records of links, sounds, films, embedded objects and comments are read.

import { trimTrailingNulls } from '../../codecs/binary/binary'
import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import type { PptRecord, RecordContext } from '../../codecs/office-art/records'
import { RT } from './constants'
import type { PptLimits } from './types'

/** A tag in which later versions keep what older ones skip: a name, and records as data. */
export const ProgBinaryTag = 0x138a
export const BinaryTagData = 0x138b

export interface ExtrasContext {
  bytes: Uint8Array
  view: DataView
  limits: PptLimits
  diagnostics: Diagnostic[]
  /** Characters read so far. */
  textLength: number
  /** For the records inside tags. */
  recordContext: RecordContext
}

export const report = ({ diagnostics }: ExtrasContext, code: string, message: string, { offset }: PptRecord) => {
  diagnostics.push({ code, severity: 'warning', message, offset })
}

const utf16Decoder = new TextDecoder('utf-16le')

export const childOf = ({ children }: PptRecord, type: number, instance?: number) =>
  children.find(child => child.type === type && (instance === undefined || child.instance === instance))

/** A child that holds at least so many bytes. */
export const atomOf = (record: PptRecord, type: number, size: number) => {
  const atom = childOf(record, type)
  return atom && atom.length >= size ? atom : undefined
}

/** One of the texts that a record holds; empty when it is missing. */
export const textOf = (context: ExtrasContext, record: PptRecord, instance: number) => {
  const string = childOf(record, RT.CString, instance)
  if (!string) return ''
  if (string.length % 2) report(context, 'EXTRA_STRING_LENGTH', 'UTF-16 metadata string has an odd byte length', string)
  const length = string.length >> 1
  context.textLength += length
  if (context.textLength > context.limits.maxTextLength) {
    throw new PptError('LIMIT_TEXT', 'Metadata text exceeds the configured limit', string.offset)
  }
  const start = string.dataOffset
  return trimTrailingNulls(utf16Decoder.decode(context.bytes.subarray(start, start + length * 2)))
}

/** The texts that a record has out of several, by the field that each belongs to. */
export const textsOf = <Field extends string>(
  context: ExtrasContext,
  record: PptRecord,
  instances: Record<Field, number>,
): Partial<Record<Field, string>> => {
  const texts: Partial<Record<Field, string>> = {}
  for (const field of Object.keys(instances) as Field[]) {
    const text = textOf(context, record, instances[field])
    if (text) texts[field] = text
  }
  return texts
}
