// A damaged length leads a reader of records astray, and with it goes all that follows. The next sound records are found
// again, and what lies before them becomes a record that nobody reads.
import { recordTypes } from './records'

/** Takes the place of what is damaged. Sorting means nothing to those who only look. */
export const damagedType = 0x90

/** What a record holds at most; more goes on in further ones. */
const maxBody = 8224

/** How many records in a row can't be chance. */
const enough = 8

/** The upper bytes of all types that there are. */
const typeGroups = new Set([0, 1, 2, 4, 8, 0x10])
const knownTypes = new Set<number>(Object.values(recordTypes))

/** The same stream where it is sound; else a mended copy, in which everything keeps its place. */
export const mendRecords = (stream: Uint8Array) => {
  let bytes = stream
  const u16 = (at: number) => bytes[at] | (bytes[at + 1] << 8)
  const endOf = (at: number) => at + 4 + u16(at + 2)
  const isHead = (at: number) =>
    at === bytes.length || (at + 4 <= bytes.length && typeGroups.has(bytes[at + 1]) && u16(at) + u16(at + 2) > 0)
  const areRecords = (from: number, count: number) => {
    let at = from
    for (let left = count; left && at < bytes.length; left--) {
      if (!isHead(at) || u16(at + 2) > maxBody) return false
      at = endOf(at)
    }
    return at <= bytes.length
  }
  const findRecords = (from: number) => {
    for (let at = from; at + 4 <= bytes.length; at++) if (knownTypes.has(u16(at)) && areRecords(at, enough)) return at
    return undefined
  }
  const cover = (from: number, to: number) => {
    if (bytes === stream) bytes = stream.slice()
    for (let at = from; at < to; ) {
      const size = to - at > 0xffff ? 0x8000 : to - at
      bytes.set([damagedType, 0, (size - 4) & 255, (size - 4) >> 8], at)
      at += size
    }
  }
  for (let at = 0; at + 4 <= bytes.length; ) {
    const end = endOf(at)
    const isUsual = u16(at + 2) <= maxBody
    if (isHead(at) && (isUsual ? isHead(end) : areRecords(end, enough))) {
      at = end
      continue
    }
    const next = findRecords(at + 4)
    if (next === undefined) break
    // Either this record says wrongly how long it is, or the one behind it is damaged.
    cover(isHead(at) && isUsual && end + 4 <= next ? end : at, next)
    at = next
  }
  return bytes
}
