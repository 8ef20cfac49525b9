// Formatting in Word 97–2003 documents (MS-DOC): lists of modifiers, each of which sets one property.

import { BinaryReader } from '../../codecs/binary/binary'
import { SprmOpcodes, shortOpcodes } from './modifier-table'

export interface SinglePropertyModifier {
  kind: 'para' | 'char' | 'table' | 'section'
  name: string
  value: unknown
}

/** What a modifier is about, by number. */
const kinds: Record<number, SinglePropertyModifier['kind']> = { 1: 'para', 2: 'char', 4: 'section', 5: 'table' }
const known = new Map(
  Object.values(SprmOpcodes).map(([opcode, name, read]) => [opcode, { kind: kinds[(opcode >> 10) & 7], name, read }]),
)
/** Operand sizes by the highest bits of the opcode. 0 stands for a length before the operand. */
const operandSizes = [1, 1, 2, 4, 2, 2, 0, 3]
const [DEF_TABLE] = SprmOpcodes.sprmTDefTable
/** More than a row of 63 cells needs; styles and rows are merged over and over. */
const mostModifiers = 1000

/** How many bytes an operand takes, its length included; 0 when it can't be read. */
const sprmOperandSize = (bytes: Uint8Array, offset: number, opcode: number) => {
  if (offset >= bytes.length) return 0
  if (opcode === DEF_TABLE) {
    const length = bytes[offset] | (bytes[offset + 1] << 8)
    return length && length + 1
  }
  return operandSizes[opcode >> 13] || bytes[offset] + 1
}

/** Reads a list of modifiers up to the first one that is damaged. Those that we don't know are left out. */
export const readGrpprl = (bytes: Uint8Array): SinglePropertyModifier[] => {
  const modifiers: SinglePropertyModifier[] = []
  for (let at = 0; at + 2 <= bytes.length && modifiers.length < mostModifiers; ) {
    const opcode = bytes[at] | (bytes[at + 1] << 8)
    const size = sprmOperandSize(bytes, at + 2, opcode)
    const end = at + 2 + size
    if (!size || end > bytes.length) break
    const row = known.get(opcode)
    if (row) {
      const { kind, name, read } = row
      modifiers.push({ kind, name, value: read(new BinaryReader(bytes.subarray(at + 2, end))) })
    }
    at = end
  }
  return modifiers
}

/** A modifier in two bytes, as pieces of the text may have one: its short number and its operand. */
export const readShortModifier = (number: number, operand: number) => {
  const opcode = shortOpcodes[number]
  return opcode ? readGrpprl(Uint8Array.of(opcode & 0xff, opcode >> 8, operand)) : []
}

/** Answers the same result for the same key and list. */
export const once = <Key, Result>(work: (key: Key, properties: SinglePropertyModifier[]) => Result) => {
  const known = new Map<Key, Map<SinglePropertyModifier[], Result>>()
  return (key: Key, properties: SinglePropertyModifier[]) => {
    const results = known.get(key) ?? new Map<SinglePropertyModifier[], Result>()
    known.set(key, results)
    const result = results.get(properties) ?? work(key, properties)
    results.set(properties, result)
    return result
  }
}

/** Changes of a row's cells. Each one counts, in its order; of all other properties the last value does. */
const rowChanges = new Set(
  'insertCells deleteCells columnWidth merge split textFlow vertMerge vertAlign setShading defaultShading setBorder cellPadding cellSpacing cellWidth fitText cellNoWrap'.split(
    ' ',
  ),
)

const settle = (value: unknown, below: unknown) => {
  if (value === 'like style') return below === true
  return value === 'unlike style' ? below !== true : value
}

/** Puts layers of formatting together, the lowest first. A property keeps the place where it came up first. */
export const mergeProperties = (...lists: readonly SinglePropertyModifier[][]): SinglePropertyModifier[] => {
  const merged: SinglePropertyModifier[] = []
  const places = new Map<string, number>()
  for (const list of lists) {
    const below = [...merged]
    for (const modifier of list) {
      const { kind, name, value } = modifier
      const key = kind + name
      const place = places.get(key) ?? merged.length
      if (kind === 'table' && rowChanges.has(name)) merged.push(modifier)
      else {
        places.set(key, place)
        merged[place] = { kind, name, value: settle(value, below[place]?.value) }
      }
    }
  }
  return merged
}
