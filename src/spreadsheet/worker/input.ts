// What a file is, whatever its name says.
import { beginsWith } from '../../codecs/binary/binary'
import { compoundSignature } from '../../codecs/packages/compound-file'
import { decodeText, detectTextEncoding } from '../../viewer'
import type { ParseFailure, WorkbookRequest } from '../protocol'

type InputHints = Pick<WorkbookRequest, 'fileType' | 'filename' | 'textEncoding'>

export type ClassifiedSpreadsheetInput =
  | { kind: 'binary'; data: ArrayBuffer }
  /** `isMarkup`: tables or a workbook written as HTML or XML, not lines of fields. */
  | { kind: 'text'; data: string; isMarkup: boolean }

/** A failure whose reason the reader can be told. */
export class SpreadsheetError extends Error {
  readonly reason: ParseFailure

  constructor(reason: ParseFailure, message: string) {
    super(message)
    this.reason = reason
  }
}

const headLength = 65536
const delimitedTypes = new Set(['csv', 'tsv', 'text/csv', 'text/tab-separated-values'])
const legacyTypes = new Set(['xls', 'xlt', 'xla', 'application/vnd.ms-excel'])

const normalizeFileType = (type = '') => type.trim().toLowerCase().replace(/^\./, '').split(/[?#;]/)[0]

const extensionOf = (filename = '') => /\.([^./\\]*)$/.exec(filename.trim().toLowerCase().split(/[?#]/)[0])?.[1] ?? ''

const typeOf = ({ fileType, filename }: InputHints) => normalizeFileType(fileType) || extensionOf(filename)

const isDelimitedTextInput = (hints: InputHints) => delimitedTypes.has(typeOf(hints))

export const isCompoundFile = (bytes: Uint8Array) => beginsWith(bytes, compoundSignature)
export const isZipPackage = (bytes: Uint8Array) => beginsWith(bytes, [0x50, 0x4b, 3, 4])
/** The first record of a workbook from before there were packages. */
export const isRecordStream = (bytes: Uint8Array) => bytes[0] === 9 && [0, 2, 4, 8].includes(bytes[1])

/** Text saved under the name of an old workbook: an exported table, or lines of fields. */
const looksLikeTextSpreadsheet = (buffer: ArrayBuffer, hints: InputHints) => {
  const head = new Uint8Array(buffer, 0, Math.min(buffer.byteLength, headLength))
  if (!head.length || !legacyTypes.has(typeOf(hints))) return false
  if (isCompoundFile(head) || isZipPackage(head) || isRecordStream(head)) return false
  if (buffer.byteLength % 2 && detectTextEncoding(head).encoding.startsWith('utf-16')) return false
  return isPlainText(head, hints)
}

const isPlainText = (head: Uint8Array, { textEncoding }: InputHints) => {
  try {
    const { text } = decodeText(head, textEncoding || 'auto')
    if (/^[\s\ufeff]*(?:%pdf-|%!ps|\{\\rtf)/i.test(text) || /[\x00-\x08\x0b\x0e-\x1f\x7f]/.test(text)) return false
    return text.split('\ufffd').length - 1 <= Math.max(1, text.length / 100)
  } catch {
    return false
  }
}

/** Exported tables of markup come as delimited text too. Fields may hold tags, but hardly begin and end a whole page. */
const holdsTable = (text: string) => {
  const content = text.trim()
  const isWhole = content.startsWith('<') && /<\/(?:table|body|html|(?:\w+:)?workbook)\s*>$/i.test(content.slice(-50))
  return isWhole && /<(?:\w+:)?table[\s>]/i.test(content)
}

/** How files begin that are surely no spreadsheets: documents, pictures, archives, programs. */
const foreignSignatures = [
  [0x25, 0x50, 0x44, 0x46],
  [0x25, 0x21, 0x50, 0x53],
  [0x7b, 0x5c, 0x72, 0x74, 0x66],
  [0x89, 0x50, 0x4e, 0x47],
  [0xff, 0xd8, 0xff],
  [0x47, 0x49, 0x46, 0x38],
  [0x52, 0x61, 0x72, 0x21],
  [0x37, 0x7a, 0xbc, 0xaf],
  [0x1f, 0x8b],
  [0x4d, 0x5a],
  [0x7f, 0x45, 0x4c, 0x46],
]

/** Decides in which form a file is read. Throws for one that is no spreadsheet. */
export const classifySpreadsheetInput = (data: ArrayBuffer, hints: InputHints): ClassifiedSpreadsheetInput => {
  const bytes = new Uint8Array(data)
  if (
    isDelimitedTextInput(hints) ? !isZipPackage(bytes) && !isCompoundFile(bytes) : looksLikeTextSpreadsheet(data, hints)
  ) {
    const { text } = decodeText(data, hints.textEncoding || 'auto')
    const isMarkup = isDelimitedTextInput(hints) ? holdsTable(text) : /^\s*</.test(text)
    return { kind: 'text', data: text.replace(/^\ufeff/, ''), isMarkup }
  }
  if (!bytes.length) throw new SpreadsheetError('damaged', 'The file is empty.')
  if (foreignSignatures.some(signature => beginsWith(bytes, signature))) {
    throw new SpreadsheetError('not-a-spreadsheet', 'The file is no spreadsheet.')
  }
  const isKnown = isZipPackage(bytes) || isCompoundFile(bytes) || isRecordStream(bytes) || typeOf(hints) === 'dbf'
  if (!isKnown && !isPlainText(bytes.subarray(0, headLength), hints)) {
    throw new SpreadsheetError('damaged', 'The file begins like no workbook.')
  }
  return { kind: 'binary', data }
}
