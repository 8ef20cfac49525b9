// Structures within the operands of modifiers (MS-DOC): lines, fills and the cells of a table row.

import type { BinaryReader } from '../../codecs/binary/binary'

/** A line. Its colour is a number of the old palette or, in newer files, a value of its own. */
export interface Border {
  /** Says that there is none, whatever else would give one. */
  nil?: boolean
  borderType?: number
  lineWidth?: number
  /** In points. */
  space?: number
  color?: number
  colorRef?: number
}

export interface Shading {
  pattern: number
  nil: boolean
  foregroundColorIndex?: number
  backgroundColorIndex?: number
  foregroundColorRef?: number
  backgroundColorRef?: number
}

export type Side = 'top' | 'left' | 'bottom' | 'right'

/** Cells of a row from `first` up to and without `lim`. */
export interface CellRange {
  first: number
  lim: number
}

/** A type of line. */
const NONE = 0xff

export const readBrc80 = (o: BinaryReader, at: number): Border | undefined => {
  if (!o.ensure(at, 4)) return undefined
  if (o.u8(at + 1) === NONE) return { nil: true }
  return { lineWidth: o.u8(at), borderType: o.u8(at + 1), color: o.u8(at + 2), space: o.u8(at + 3) & 31 }
}

export const readBrc = (o: BinaryReader, at: number): Border | undefined => {
  if (!o.ensure(at, 8)) return undefined
  const colorRef = o.u32(at)
  if (o.u8(at + 5) === NONE) return { colorRef, nil: true }
  return { colorRef, lineWidth: o.u8(at + 4), borderType: o.u8(at + 5), space: o.u8(at + 6) & 31 }
}

export const readShd80 = (o: BinaryReader, at: number): Shading | undefined => {
  if (!o.ensure(at, 2)) return undefined
  const word = o.u16(at)
  return {
    foregroundColorIndex: word & 31,
    backgroundColorIndex: (word >> 5) & 31,
    pattern: word >> 10,
    nil: word === 0xffff,
  }
}

export const readShd = (o: BinaryReader, at: number): Shading | undefined => {
  if (!o.ensure(at, 10)) return undefined
  const pattern = o.u16(at + 8)
  return { foregroundColorRef: o.u32(at), backgroundColorRef: o.u32(at + 4), pattern, nil: pattern === 0xffff }
}

export const readRange = (o: BinaryReader, at: number): CellRange => ({ first: o.u8(at), lim: o.u8(at + 1) })

export interface CellDefinition {
  horzMerge: number
  textFlow: number
  vertMerge: number
  vertAlign: number
  fitText: boolean
  noWrap: boolean
  wWidth: number
  borders: Partial<Record<Side, Border>>
}

const cellSize = 20
const sides: Side[] = ['top', 'left', 'bottom', 'right']

const readTc80 = (o: BinaryReader, at: number): CellDefinition => {
  const flags = o.u16(at)
  return {
    horzMerge: flags & 3,
    textFlow: (flags >> 2) & 7,
    vertMerge: (flags >> 5) & 3,
    vertAlign: (flags >> 7) & 3,
    fitText: (flags & 0x1000) !== 0,
    noWrap: (flags & 0x2000) !== 0,
    wWidth: o.u16(at + 2),
    borders: Object.fromEntries(sides.map((side, index) => [side, readBrc80(o, at + 4 + index * 4)])),
  }
}

/** The cells of a row, and the lines between them in twips: one more than there are cells. */
export interface TableDefinition {
  rgdxaCenter: number[]
  cells: CellDefinition[]
}

export const readTableDefinition = (o: BinaryReader): TableDefinition | undefined => {
  if (o.length < 3) return undefined
  const columns = o.u8(2)
  const boundaries = Math.min(columns + 1, (o.length - 3) >> 1)
  const firstCell = 3 + boundaries * 2
  return {
    rgdxaCenter: o.array(3, boundaries, 'i16'),
    // The last cells may lack a description, and then have nothing special.
    cells: Array.from({ length: columns }, (_, index) => readTc80(o, firstCell + index * cellSize)),
  }
}
