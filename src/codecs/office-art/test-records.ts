// Writes records of old Office files (MS-ODRAW) for the tests. Works in a page too.

import { joinBytes } from '../packages/test-compound-file'
import { officeArtTypes } from './records'

export type Part = Uint8Array | Part[]

const piecesOf = (part: Part): Uint8Array[] => (Array.isArray(part) ? part.flatMap(piecesOf) : [part])

export const concat = (part: Part) => joinBytes(piecesOf(part))

// --- Data: whole numbers of a width, and text ---

export const u8 = (...values: number[]) => Uint8Array.from(values)
export const u16 = (...values: number[]) => new Uint8Array(Uint16Array.from(values).buffer)
export const u32 = (...values: number[]) => new Uint8Array(Uint32Array.from(values).buffer)
export const utf16 = (text: string) => u16(...Array.from({ length: text.length }, (_, at) => text.charCodeAt(at)))

// --- Records ---

interface RecordOptions {
  instance?: number
  version?: number
}

/** A record that holds data. */
export const atom = (type: number, data: Part = [], { instance = 0, version = 0 }: RecordOptions = {}) => {
  const payload = concat(data)
  return concat([u16(version | (instance << 4), type), u32(payload.length), payload])
}

/** A record that holds records. */
export const container = (type: number, children: Part = [], { instance = 0, version = 15 }: RecordOptions = {}) =>
  atom(type, children, { instance, version })

// --- Drawings ---

/** Values by property number; bytes become a block of their own. */
export type Properties = Record<number, number | Uint8Array>

export const propertyTable = (properties: Properties, type: number = officeArtTypes.OfficeArtFOPT) => {
  const entries = Object.entries(properties)
  const table = entries.map(([id, value]) =>
    typeof value === 'number' ? [u16(Number(id)), u32(value)] : [u16(Number(id) | 0x8000), u32(value.length)],
  )
  const blocks = entries.flatMap(([, value]) => (typeof value === 'number' ? [] : [value]))
  return atom(type, [table, blocks], { instance: entries.length, version: 3 })
}

/** An array as properties hold it; each element comes as its bytes. */
export const propertyArray = (...elements: Uint8Array[]) =>
  concat([u16(elements.length, elements.length, elements[0]?.length ?? 0), elements])
