// Writes small workbooks of the old format for the tests: bare streams of records, which are valid files too.
import { recordTypes } from './records'

type Part = Uint8Array | Part[]

const piecesOf = (part: Part): Uint8Array[] => (Array.isArray(part) ? part.flatMap(piecesOf) : [part])
export const join = (...parts: Part[]) => Uint8Array.from(Buffer.concat(piecesOf(parts)))

export const u8 = (...values: number[]) => Uint8Array.from(values)
export const u16 = (...values: number[]) => new Uint8Array(Uint16Array.from(values).buffer)
export const u32 = (...values: number[]) => new Uint8Array(Uint32Array.from(values).buffer)
export const f64 = (value: number) => new Uint8Array(Float64Array.of(value).buffer)

/** A text behind its length, which takes one or two bytes. */
export const text = (value: string, lengthSize: 1 | 2 = 2) => [
  lengthSize === 1 ? u8(value.length) : u16(value.length),
  u8(1),
  Uint8Array.from(Buffer.from(value, 'utf16le')),
]

/** A record by its type, or by the type's name. */
export const record = (type: keyof typeof recordTypes | number, ...parts: Part[]) => {
  const body = join(parts)
  return join(u16(typeof type === 'number' ? type : recordTypes[type], body.length), body)
}

interface FontOptions {
  size?: number
  bold?: boolean
  color?: number
  name?: string
}

export const font = ({ size = 10, bold = false, color = 32767, name = 'Arial' }: FontOptions = {}) =>
  record('Font', u16(size * 20, 0, color, bold ? 700 : 400, 0), u8(0, 0, 0, 0), text(name, 1))

interface FormatOptions {
  font?: number
  number?: number
  /** The words that hold alignment, borders and fill. */
  look?: [alignment: number, borders: number, moreBorders: number, fill: number]
}

export const cellFormat = ({ font = 0, number = 0, look = [0x20, 0, 0, 0x20c0] }: FormatOptions = {}) =>
  record('XF', u16(font, number, 0), u32(...look.slice(0, 3)), u16(look[3]))

interface TestSheet {
  name?: string
  hidden?: boolean
  /** 5 (a sheet of cells) is 0x10; a chart alone is 0x20. */
  kind?: number
  records: Part
}

/** A workbook whose sheets share the given records. */
export const createXlsFile = (sheets: TestSheet[], ...shared: Part[]): ArrayBuffer => {
  const begin = (kind: number) => record('BOF', u16(0x600, kind), new Uint8Array(12))
  const bodies = sheets.map(({ kind = 0x10, records }) => join(begin(kind), records, record('EOF')))
  const listOf = (offsets: number[]) =>
    sheets.map(({ name = 'A', hidden = false }, index) =>
      record('BoundSheet', u32(offsets[index] ?? 0), u8(hidden ? 1 : 0, 0), text(name, 1)),
    )
  const globals = (offsets: number[]) => join(begin(5), shared, listOf(offsets), record('EOF'))
  let at = globals([]).length
  const offsets = bodies.map(({ length }) => (at += length) - length)
  return join(globals(offsets), bodies).buffer as ArrayBuffer
}

// --- Drawings ---

/** A record of a drawing. One that holds records has the version 15. */
export const art = (
  type: number,
  { instance = 0, version = 0 }: { instance?: number; version?: number },
  ...parts: Part[]
) => {
  const body = join(parts)
  return join(u16(version | (instance << 4), type), u32(body.length), body)
}
