// Property tables of drawings (MS-ODRAW): lists of numbered values, some of which announce a block of further bytes.

import { viewOf } from '../binary/binary'
import type { Diagnostic } from '../binary/errors'
import type { PptRecord } from './records'

export type PropertyValues = ReadonlyMap<number, number>

/** Values by property number. Those with a block of bytes have that too; it is a view of the stream. */
export interface OfficeArtProperties {
  values: Map<number, number>
  complex: Map<number, Uint8Array>
}

/** A size that stands for 4 bytes: two numbers of 16 bits. */
const packedSize = 0xfff0
const headerSize = 6
const entrySize = 6

/** Properties that hold arrays, and the sizes that their elements may have. */
const arrayElementSizes = new Map([
  [325, [4, 8, packedSize]],
  [326, [2]],
  [337, [8, packedSize]],
  [338, [4]],
  [341, [36]],
  [342, [8]],
  [343, [16]],
  [407, [8]],
])

export interface OfficeArrayView {
  count: number
  elementSize: number
  /** The elements, one after the other. */
  data: Uint8Array
}

/** The array in the block of a property; undefined when it is damaged. */
export const officeArray = (bytes: Uint8Array): OfficeArrayView | undefined => {
  if (bytes.length < headerSize) return undefined
  const view = viewOf(bytes)
  const count = view.getUint16(0, true)
  const written = view.getUint16(4, true)
  const elementSize = written === packedSize ? 4 : written
  const end = headerSize + count * elementSize
  if (!elementSize || count > view.getUint16(2, true) || end > bytes.length) return undefined
  return { count, elementSize, data: bytes.subarray(headerSize, end) }
}

/** Numbers whose low half holds flags and whose high half tells which of them count. */
const isFlagSet = (id: number) => (id & 63) === 63 && id <= 1023 && id !== 63

/** What is left of a value when a nearer table says `next`. */
export const mergeProperty = (id: number, earlier: number | undefined, next: number) => {
  if (earlier === undefined || !isFlagSet(id)) return next
  const used = next >>> 16
  const low = (earlier & 0xffff & ~used) | (next & used)
  return (((earlier >>> 16) | used) * 0x10000 + (low & 0xffff)) >>> 0
}

/** One flag of a set; `fallback` where the set says nothing about it. */
export const boolValue = (values: PropertyValues, id: number, flag: number, fallback: boolean) => {
  const value = values.get(id) ?? 0
  return (value >>> (flag + 16)) & 1 ? Boolean((value >>> flag) & 1) : fallback
}

/** Whether the stored length of an array leaves out its header, as is common. */
const lacksHeader = (id: number, stored: number, block: Uint8Array) => {
  const sizes = arrayElementSizes.get(id)
  if (!sizes || block.length < headerSize) return false
  const view = viewOf(block)
  const [count, allocated, size] = [0, 2, 4].map(offset => view.getUint16(offset, true))
  return count <= allocated && sizes.includes(size) && count * (size === packedSize ? 4 : size) === stored
}

/** Reads the table in a record. What is damaged of it is left out and reported. */
export const readProperties = (
  record: PptRecord,
  bytes: Uint8Array,
  diagnostics?: Diagnostic[],
): OfficeArtProperties => {
  const properties: OfficeArtProperties = { values: new Map(), complex: new Map() }
  const { values, complex } = properties
  const warn = (code: string, message: string) =>
    diagnostics?.push({ code, severity: 'warning', message, offset: record.offset })
  const payload = bytes.subarray(record.dataOffset, record.end)
  const tableSize = record.instance * entrySize
  if (tableSize > payload.length) {
    warn('FOPT_LENGTH', 'Property entries exceed FOPT payload')
    return properties
  }
  const view = viewOf(payload)
  const isComplex = (entry: number) => payload[entry + 1] >= 0x80
  let spare = payload.length - tableSize
  for (let entry = 0; entry < tableSize; entry += entrySize) {
    if (isComplex(entry)) spare -= view.getUint32(entry + 2, true)
  }
  let at = tableSize
  const completed: number[] = []
  for (let entry = 0; entry < tableSize; entry += entrySize) {
    const id = view.getUint16(entry, true) & 0x3fff
    const value = view.getUint32(entry + 2, true)
    values.set(id, mergeProperty(id, values.get(id), value))
    complex.delete(id)
    if (!isComplex(entry)) continue
    let length = value
    if (spare >= headerSize && lacksHeader(id, value, payload.subarray(at))) {
      length += headerSize
      spare -= headerSize
      completed.push(id)
    }
    if (at + length > payload.length) {
      warn('FOPT_COMPLEX_LENGTH', `Complex property ${id} exceeds FOPT payload`)
      break
    }
    complex.set(id, payload.subarray(at, at + length))
    at += length
  }
  if (completed.length) {
    diagnostics?.push({
      code: 'FOPT_ARRAY_LENGTH_COMPAT',
      severity: 'info',
      message:
        'OfficeArt array lengths exclude their six-byte headers; bounded array headers were included when locating complex properties',
      offset: record.offset,
      details: { properties: completed },
    })
  }
  return properties
}
