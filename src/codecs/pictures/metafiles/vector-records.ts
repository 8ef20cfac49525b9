// What the records of both metafile formats have in common.

import type { BinaryReader } from '../../binary/binary'
import { PptError } from '../../binary/errors'
import { claimPoints, type MetafileContext, markUnsupported, type Point } from './vector-context'

/** A fault of the record that is being interpreted. */
export const recordError = (context: MetafileContext, code: string, message: string) =>
  new PptError(code, message, context.recordOffset)

/** Interprets one record. A tolerant conversion leaves out one that fails, and reports its type. */
export const runRecord = (context: MetafileContext, type: number, offset: number, interpret: () => void) => {
  context.activeRecordType = type
  context.recordOffset = offset
  try {
    interpret()
  } catch (error) {
    if (!context.tolerant || !(error instanceof PptError)) throw error
    markUnsupported(context)
  }
}

/**
 * The count that a record gives for its items, once it is sure that they lie inside it. Throws when they don't; a
 * tolerant conversion takes those that do.
 */
export const countInRecord = (
  context: MetafileContext,
  record: BinaryReader,
  offset: number,
  count: number,
  itemBytes: number,
  message: string,
) => {
  const held = Math.max(0, Math.floor((record.length - offset) / itemBytes))
  if (count > held && !context.tolerant) throw recordError(context, 'METAFILE_POINTS', message)
  return Math.min(count, held)
}

/** Points of two 16-bit or two 32-bit values each. The caller knows that they lie inside the record. */
export const readPoints = (
  context: MetafileContext,
  record: BinaryReader,
  offset: number,
  count: number,
  isShort: boolean,
) => {
  claimPoints(context, count)
  const points: Point[] = []
  for (let index = 0; index < count; index++) {
    const at = offset + index * (isShort ? 4 : 8)
    points.push(isShort ? { x: record.i16(at), y: record.i16(at + 2) } : { x: record.i32(at), y: record.i32(at + 4) })
  }
  return points
}

/** The points dealt out in groups of the given sizes; the last groups get fewer when they run out. */
export const groupPoints = (points: readonly Point[], sizes: readonly number[]) => {
  let start = 0
  return sizes.map(size => points.slice(start, (start += size)))
}
