// Numbered lists (MS-PPT). Versions from 2000 on keep the numbers beside the texts, in tags that older ones skip: those of
// a text box in its shape, those of an outline in the document.

import { decodeUtf16Units, viewOf } from '../../codecs/binary/binary'
import { isLimitError } from '../../codecs/binary/errors'
import {
  childrenOf,
  type PptRecord,
  type RecordContext,
  readRecords,
  walkRecords,
} from '../../codecs/office-art/records'
import { RT } from './constants'
import { BinaryTagData, ProgBinaryTag } from './extras-reader'
import type { PptListNumber, PptTextFrame } from './types'

const OutlineTextPropsHeader = 0x0faf
const StyleTextProp9 = 0x0fac

/** Bits of the masks that tell which fields an entry has, with their sizes. */
const paragraphFields = { picture: 0x800000, isNumbered: 0x2000000, scheme: 0x1000000 }
const characterExtension = 0x100000
const languageFields = [
  [0x1, 2],
  [0x2, 2],
  [0x4, 2],
  [0x20, 4],
  [0x40, 2],
] as const
const smartTags = 0x200

const arabicPeriod = 3

/** The entries of a text, which its runs name by their index; undefined for one that numbers nothing. */
const readListNumbers = ({ dataOffset, end }: PptRecord, bytes: Uint8Array) => {
  const numbers: (PptListNumber | undefined)[] = []
  const view = viewOf(bytes.subarray(0, end))
  let at = dataOffset
  const has = (size: number) => at + size <= view.byteLength
  const take = (size: 2 | 4) => {
    const value = has(size) ? (size === 2 ? view.getUint16(at, true) : view.getUint32(at, true)) : 0
    at += size
    return value
  }
  while (has(12)) {
    const mask = take(4)
    if (mask & paragraphFields.picture) take(2)
    const isNumbered = mask & paragraphFields.isNumbered && take(2)
    const [scheme, start] = mask & paragraphFields.scheme ? [take(2), take(2)] : [arabicPeriod, 1]
    numbers.push(isNumbered ? { scheme, start } : undefined)
    if (take(4) & characterExtension) take(4)
    const languages = take(4)
    for (const [bit, size] of languageFields) if (languages & bit) take(size)
    const tagCount = languages & smartTags ? take(4) : 0
    at += tagCount * 4
  }
  return numbers
}

/** The tags of the version that brought numbered lists. Others may hold anything. */
const isListTag = ({ type, children }: PptRecord, bytes: Uint8Array) => {
  const name = type === ProgBinaryTag && children.find(child => child.type === RT.CString)
  return name && decodeUtf16Units(bytes.subarray(name.dataOffset, name.end)) === '___PPT9'
}

/** What those tags among the records hold. Damaged ones cost their lists the numbers, and nothing else. */
function* taggedRecords(records: readonly PptRecord[], context: RecordContext): Generator<PptRecord, void> {
  for (const tag of walkRecords(records)) {
    if (!isListTag(tag, context.bytes)) continue
    for (const { dataOffset, end } of childrenOf(tag, BinaryTagData)) {
      try {
        yield* walkRecords(readRecords(context, dataOffset, end))
      } catch (error) {
        if (isLimitError(error)) throw error
      }
    }
  }
}

/** The text with numbers in its paragraphs. */
const numberText = (frame: PptTextFrame, numbers: readonly (PptListNumber | undefined)[]): PptTextFrame => {
  if (!numbers.some(Boolean)) return frame
  const paragraphs = frame.paragraphs.map(paragraph => {
    const { runs, style } = paragraph
    const number = numbers[runs[0]?.style.extension ?? 0]
    return number && style.bullet
      ? { ...paragraph, style: { ...style, bullet: { ...style.bullet, number } } }
      : paragraph
  })
  return { ...frame, paragraphs }
}

/** Numbers the text of a shape; `records` are those that the shape has beside its looks. */
export const numberShapeText = (frame: PptTextFrame, records: readonly PptRecord[], context: RecordContext) => {
  for (const record of taggedRecords(records, context)) {
    if (record.type === StyleTextProp9) return numberText(frame, readListNumbers(record, context.bytes))
  }
  return frame
}

export type OutlineNumbers = ReadonlyMap<string, readonly PptRecord[]>

const keyOf = (slideId: number, textType: number) => `${slideId} ${textType}`

/** What the document says of its outline, by slide and kind of text. */
export const readOutlineNumbers = (records: readonly PptRecord[], context: RecordContext): OutlineNumbers => {
  const found = new Map<string, PptRecord[]>()
  const view = viewOf(context.bytes)
  let key = ''
  for (const record of taggedRecords(records, context)) {
    const { type, dataOffset, length } = record
    if (type === OutlineTextPropsHeader && length >= 8) {
      key = keyOf(view.getUint32(dataOffset, true), view.getUint32(dataOffset + 4, true))
    } else if (type === StyleTextProp9) {
      const texts = found.get(key)
      if (texts) texts.push(record)
      else found.set(key, [record])
    }
  }
  return found
}

/** Numbers the outline texts of a slide, which come in the same order. */
export const numberOutline = (
  frames: readonly PptTextFrame[],
  slideId: number,
  outline: OutlineNumbers,
  bytes: Uint8Array,
) => {
  const next = new Map<string, number>()
  return frames.map(frame => {
    const key = keyOf(slideId, frame.textType)
    const index = next.get(key) ?? 0
    next.set(key, index + 1)
    const record = outline.get(key)?.[index]
    return record ? numberText(frame, readListNumbers(record, bytes)) : frame
  })
}
