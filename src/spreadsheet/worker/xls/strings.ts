// Texts of an old workbook, and the runs in which their letters look different.
import type { RichTextRun } from '../../protocol'
import { cutIntoRuns } from '../rich-text'
import { maxTextLength } from '../sheet'
import type { FontRecord } from '../styles'
import { type RecordCursor, toContinue } from './records'

/**
 * Moves the start of the cursor's record over characters and hands them on, piece by piece. Where they go on in a further
 * record, a byte tells anew whether they take two bytes each or one.
 */
const passCharacters = (
  cursor: RecordCursor,
  count: number,
  isWide: boolean,
  take?: (start: number, count: number, isWide: boolean) => void,
) => {
  let wide = isWide
  for (let left = count; ; ) {
    const size = wide ? 2 : 1
    const here = Math.max(0, Math.min(left, Math.floor((cursor.end - cursor.start) / size)))
    if (here) take?.(cursor.start, here, wide)
    cursor.start += here * size
    left -= here
    if (!left || !toContinue(cursor)) return
    wide = (cursor.stream.u8(cursor.start++) & 1) === 1
  }
}

const readCharacters = (cursor: RecordCursor, count: number, isWide: boolean) => {
  let text = ''
  passCharacters(cursor, count, isWide, (start, here, wide) => {
    text += wide ? cursor.stream.utf16le(start, here * 2) : cursor.stream.ascii(start, here)
  })
  return text
}

/** A text that begins with its length, in one or two bytes. */
export const readText = (cursor: RecordCursor, lengthSize: 1 | 2) => {
  const { stream, start } = cursor
  const count = lengthSize === 1 ? stream.u8(start) : stream.u16(start)
  cursor.start += lengthSize + 1
  return readCharacters(cursor, count, (stream.u8(start + lengthSize) & 1) === 1)
}

/** Moves over bytes, which go on in further records as they are, and hands them on. */
const passBytes = (cursor: RecordCursor, count: number, take?: (bytes: Uint8Array) => void) => {
  for (let left = count; left > 0; ) {
    const here = Math.max(0, Math.min(left, cursor.end - cursor.start))
    if (here) take?.(cursor.stream.slice(cursor.start, here))
    cursor.start += here
    left -= here
    if (left && !toContinue(cursor)) return
  }
}

interface SharedString {
  text: string
  /** Present when its letters differ in their looks. */
  richText?: RichTextRun[]
}

/** Moves over the text of a text box, which stands with its runs in Continue records behind its own. */
export const passTextBox = (cursor: RecordCursor) => {
  const { stream, start } = cursor
  const [count, runSize] = [stream.u16(start + 10), stream.u16(start + 12)]
  if (!count) return
  cursor.start = cursor.end
  passCharacters(cursor, count, false)
  passBytes(cursor, runSize)
}

const [isWideFlag, hasExtraDataFlag, hasRunsFlag] = [1, 4, 8]

/** Reads what stands before the characters of a shared string. */
const readStringHeader = (cursor: RecordCursor) => {
  const { stream, start } = cursor
  const flags = stream.u8(start + 2)
  const [hasRuns, hasExtraData] = [(flags & hasRunsFlag) > 0, (flags & hasExtraDataFlag) > 0]
  cursor.start += 3 + (hasRuns ? 2 : 0) + (hasExtraData ? 4 : 0)
  return {
    count: stream.u16(start),
    isWide: (flags & isWideFlag) > 0,
    runSize: hasRuns ? stream.u16(start + 3) * 4 : 0,
    extraSize: hasExtraData ? stream.u32(cursor.start - 4) : 0,
  }
}

const readSharedString = (cursor: RecordCursor, fontOf: (index: number) => FontRecord | undefined): SharedString => {
  const { count, isWide, runSize } = readStringHeader(cursor)
  const text = readCharacters(cursor, count, isWide)
  // A small file can show one endless text in thousands of cells.
  if (!runSize || text.length > maxTextLength) return { text: text.slice(0, maxTextLength) }
  const bytes: number[] = []
  passBytes(cursor, runSize, piece => bytes.push(...piece))
  const numberAt = (at: number) => bytes[at] | (bytes[at + 1] << 8)
  const runs = Array.from({ length: bytes.length >> 2 }, (_, run) => ({
    ich: numberAt(run * 4),
    ifnt: numberAt(run * 4 + 2),
  }))
  return { text, richText: cutIntoRuns(text, runs, fontOf) }
}

/**
 * Gives the strings of the workbook by number, from a cursor on their record. Their places are found as far as somebody
 * asks for them.
 */
export const createSharedStrings = (cursor: RecordCursor, fontOf: (index: number) => FontRecord | undefined) => {
  /** Where each string begins, and where the record ends that it begins in. */
  const [starts, ends]: [number[], number[]] = [[], []]
  const known = new Map<number, SharedString>()
  const next = { ...cursor, start: cursor.start + 8 }
  const findNext = () => {
    if (next.start >= next.end && !toContinue(next)) return false
    starts.push(next.start)
    ends.push(next.end)
    const { count, isWide, runSize, extraSize } = readStringHeader(next)
    passCharacters(next, count, isWide)
    passBytes(next, runSize + extraSize)
    return true
  }
  return (index: number): SharedString => {
    while (starts.length <= index && findNext());
    const [start, end] = [starts[index], ends[index]]
    if (start === undefined || end === undefined) return { text: '' }
    const found = known.get(index) ?? readSharedString({ ...cursor, start, end }, fontOf)
    known.set(index, found)
    return found
  }
}

export type SharedStrings = ReturnType<typeof createSharedStrings>
