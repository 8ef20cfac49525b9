// What people noted on a slide.

import type { PptRecord } from '../../codecs/office-art/records'
import { atomOf, type ExtrasContext, report, textOf } from './extras-reader'
import type { PptComment } from './types'

const CommentAtom = 0x2ee1

/** The ranges in which the parts of a stored time lie: year, month, day of the week (not read), day, and so on. */
const timeRanges = [
  [1, 0xffff],
  [1, 12],
  [0, 0xffff],
  [1, 31],
  [0, 23],
  [0, 59],
  [0, 59],
  [0, 999],
]

/** A SYSTEMTIME as "YYYY-MM-DDTHH:MM:SS.mmm"; undefined when a part of it is out of range. */
const readTime = (view: DataView, offset: number) => {
  const parts = timeRanges.map((_, index) => view.getUint16(offset + index * 2, true))
  if (parts.some((part, index) => part < timeRanges[index][0] || part > timeRanges[index][1])) return undefined
  const [year, month, , day, hour, minute, second, millisecond] = parts.map(part => String(part).padStart(2, '0'))
  const date = `${year.padStart(4, '0')}-${month}-${day}`
  return `${date}T${hour}:${minute}:${second}.${millisecond.padStart(3, '0')}`
}

export const readComment = (record: PptRecord, context: ExtrasContext): PptComment | undefined => {
  const atom = atomOf(record, CommentAtom, 28)
  if (!atom) {
    report(context, 'COMMENT_ATOM', 'Presentation comment position or date is missing', record)
    return undefined
  }
  const { view } = context
  const createdAt = readTime(view, atom.dataOffset + 4)
  const [index, x, y] = [0, 20, 24].map(at => view.getInt32(atom.dataOffset + at, true))
  return {
    index,
    author: textOf(context, record, 0),
    text: textOf(context, record, 1),
    initials: textOf(context, record, 2),
    ...(createdAt && { createdAt }),
    position: { x: x / 6, y: y / 6 },
    sourceOffset: record.offset,
  }
}
