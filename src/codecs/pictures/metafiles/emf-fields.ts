// The compound fields that records of an Enhanced Metafile are made of.

import type { BinaryReader } from '../../binary/binary'
import { IDENTITY_MATRIX, type Matrix, type Point, type Rectangle } from './vector-context'

export const pointAt = (record: BinaryReader, offset: number): Point => ({
  x: record.i32(offset),
  y: record.i32(offset + 4),
})

export const rectangleAt = (record: BinaryReader, offset: number): Rectangle => ({
  left: record.i32(offset),
  top: record.i32(offset + 4),
  right: record.i32(offset + 8),
  bottom: record.i32(offset + 12),
})

/** Six 32-bit floats; those that the record does not hold are the identity's. */
export const readXForm = (record: BinaryReader, offset: number): Matrix => {
  const at = (index: number, missing: number) =>
    record.ensure(offset + index * 4, 4) ? record.view.getFloat32(offset + index * 4, true) : missing
  const { m11, m12, m21, m22, dx, dy } = IDENTITY_MATRIX
  return { m11: at(0, m11), m12: at(1, m12), m21: at(2, m21), m22: at(3, m22), dx: at(4, dx), dy: at(5, dy) }
}
