// Formulas that place the points of an outline (MS-ODRAW).

import { viewOf } from '../../codecs/binary/binary'
import { emuPerPixel } from '../../codecs/drawing/values'
import { boolValue, officeArray, type PropertyValues } from '../../codecs/office-art/properties'
import type { PptBounds, PptSize } from './types'

const maxGuides = 128

/** Angles count in these parts of a degree. */
const degree = 65536
const radians = (angle: number) => (angle / degree / 180) * Math.PI

const operations: readonly ((a: number, b: number, c: number) => number)[] = [
  (a, b, c) => a + b - c,
  (a, b, c) => (a * b) / c,
  (a, b) => (a + b) / 2,
  a => Math.abs(a),
  (a, b) => Math.min(a, b),
  (a, b) => Math.max(a, b),
  (a, b, c) => (a > 0 ? b : c),
  (a, b, c) => Math.sqrt(a * a + b * b + c * c),
  (a, b) => (Math.atan2(b, a) / Math.PI) * 180 * degree,
  (a, b) => a * Math.sin(radians(b)),
  (a, b) => a * Math.cos(radians(b)),
  (a, b, c) => a * Math.cos(Math.atan2(c, b)),
  (a, b, c) => a * Math.sin(Math.atan2(c, b)),
  a => Math.sqrt(a),
  (a, b, c) => a + (b + c) * 65536,
  (a, b, c) => c * Math.sqrt(1 - (a / b) ** 2),
  (a, b) => a * Math.tan(radians(b)),
]

/** What a formula can refer to besides earlier results, by number. */
const namedValue = (
  name: number,
  values: PropertyValues,
  { x, y, width, height }: PptBounds,
  bounds: PptSize | undefined,
): number | undefined => {
  if (name >= 0x0147 && name <= 0x014e) return (values.get(name) ?? 0) | 0
  switch (name) {
    case 0x0153:
    case 0x0154:
      return (values.get(name) ?? 0x80000000) | 0
    case 0x0140:
      return x + width / 2
    case 0x0141:
      return y + height / 2
    case 0x0142:
      return width
    case 0x0143:
      return height
    case 0x01fc:
      return Number(boolValue(values, 511, 3, true))
    case 0x04f7:
      return ((values.get(459) ?? emuPerPixel) | 0) / emuPerPixel
    case 0x04f8:
      return bounds?.width
    case 0x04f9:
      return bounds?.height
    case 0x04fc:
      return bounds && bounds.width * emuPerPixel
    case 0x04fd:
      return bounds && bounds.height * emuPerPixel
    case 0x04fe:
      return bounds && (bounds.width * emuPerPixel) / 2
    case 0x04ff:
      return bounds && (bounds.height * emuPerPixel) / 2
  }
  return undefined
}

/**
 * The results of all formulas of a property; undefined when one of them can't be worked out. `isCut` mends those of writers
 * that cut the constant 100000 to two bytes, and let a choice within a choice answer its condition.
 */
export const evaluateGuides = (
  block: Uint8Array,
  values: PropertyValues,
  geometry: PptBounds,
  bounds?: PptSize,
  isCut = false,
): number[] | undefined => {
  const array = officeArray(block)
  if (array?.elementSize !== 8 || array.count > maxGuides) return undefined
  const view = viewOf(array.data)
  const results: number[] = []
  for (let at = 0; at < view.byteLength; at += 8) {
    const flags = view.getUint16(at, true)
    const [a, b, c] = [0, 1, 2].map(index => {
      const raw = view.getUint16(at + 2 + index * 2, true)
      if (!(flags & (0x2000 << index))) return isCut && raw === 0x7fff ? 100_000 : raw
      if (raw < 0x0400 || raw > 0x047f) return namedValue(raw, values, geometry, bounds)
      const isCondition = (flags & 0x1fff) === 6 && index === 2 && raw - 0x0400 === results.length - 2
      return results[raw - 0x0400 + Number(isCut && isCondition)]
    })
    if (a === undefined || b === undefined || c === undefined) return undefined
    const result = operations[flags & 0x1fff]?.(a, b, c)
    if (result === undefined || !Number.isFinite(result)) return undefined
    results.push(result)
  }
  return results
}
