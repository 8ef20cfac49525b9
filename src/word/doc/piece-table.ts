// The text of a Word 97–2003 document (MS-DOC): pieces that may lie anywhere in the stream. Saving fast only adds pieces.

import { BinaryReader, decodeWindows1252 } from '../../codecs/binary/binary'
import { readGrpprl, readShortModifier, type SinglePropertyModifier } from './modifiers'

/** Characters of the text that are none. */
export const SpecialCharacters = {
  picture: '\x01',
  annotationRef: '\x05',
  cellMark: '\x07',
  textBoxPlaceholder: '\x08',
  hardLineBreak: '\x0b',
  pageBreak: '\x0c',
  paragraph: '\r',
  fieldStart: '\x13',
  fieldSeparator: '\x14',
  fieldEnd: '\x15',
  nonBreakingHyphen: '\x1e',
  nonRequiredHyphen: '\x1f',
} as const

/** A run of characters that lie together in the stream. */
export interface Piece {
  cpStart: number
  cpEnd: number
  byteStart: number
  byteEnd: number
  /** Bytes of a character: 1 or 2. */
  width: number
  /** What was changed of the looks of all its text when the document was saved fast. */
  changes: SinglePropertyModifier[]
}

interface DocumentText {
  /** The position of a character in it is its CP. */
  text: string
  pieces: Piece[]
}

const PRC = 1
const PCDT = 2
const pieceSize = 8
/** As many as pieces can name. */
const mostLists = 2 ** 15

/** The parts of a CLX: lists of modifiers, and the table of the pieces. Throws when it holds none. */
const readClx = (clx: BinaryReader) => {
  if (!clx.length) throw new Error('FIB does not point to a CLX structure')
  const lists: Uint8Array[] = []
  let at = 0
  for (; clx.u8(at) === PRC; at += 3 + clx.u16(at + 1)) {
    if (lists.length < mostLists) lists.push(clx.slice(at + 3, clx.u16(at + 1)))
  }
  if (clx.u8(at) !== PCDT) throw new Error('CLX does not contain a Pcdt marker')
  return { lists, table: new BinaryReader(clx.slice(at + 5, clx.u32(at + 1))) }
}

/** Reads what a piece says of its looks: the number of a list, or a single modifier. */
const createChangeReader = (lists: Uint8Array[]) => {
  const known = new Map<number, SinglePropertyModifier[]>()
  return (prm: number) => {
    const isNumber = (prm & 1) !== 0
    const changes =
      known.get(prm) ??
      (isNumber ? readGrpprl(lists[prm >> 1] ?? new Uint8Array()) : readShortModifier((prm >> 1) & 0x7f, prm >> 8))
    known.set(prm, changes)
    return changes
  }
}

/** Where the pieces lie in the stream, each with its number of characters. Throws when the table is damaged. */
const readPieceTable = (clx: Uint8Array) => {
  const { lists, table } = readClx(new BinaryReader(clx))
  const readChanges = createChangeReader(lists)
  if (!table.length) throw new Error('Empty PlcPcd')
  const count = (table.length - 4) / (4 + pieceSize)
  if (!Number.isInteger(count) || count < 0) throw new Error('Invalid PlcPcd size')
  return Array.from({ length: count }, (_, index) => {
    const piece = (count + 1) * 4 + index * pieceSize
    const place = table.u32(piece + 2)
    const isCompressed = (place & 0x40000000) !== 0
    const offset = place & 0x3fffffff
    return {
      length: table.u32(index * 4 + 4) - table.u32(index * 4),
      byteStart: isCompressed ? offset >> 1 : offset,
      width: isCompressed ? 1 : 2,
      changes: readChanges(table.u16(piece + 6)),
    }
  })
}

const utf16Decoder = new TextDecoder('utf-16le', { ignoreBOM: true })

/** One character for each byte. Only some of those that code page 1252 has of its own are meant. */
const decodeCompressed = (bytes: Uint8Array) =>
  new BinaryReader(bytes)
    .ascii(0, bytes.length)
    .replace(/[\x82-\x8c\x91-\x9c\x9f]/g, control => decodeWindows1252(Uint8Array.of(control.charCodeAt(0))))

/** Reads all pieces. Throws when their list is damaged or none lies in the stream; what it lacks of some is left out. */
export const readDocumentText = (stream: Uint8Array, clx: Uint8Array): DocumentText => {
  const pieces: Piece[] = []
  const texts: string[] = []
  let cp = 0
  // Pieces of a sound document share no bytes, so that all of them together are no longer than the stream.
  let room = stream.length
  for (const { length, ...piece } of readPieceTable(clx)) {
    const { byteStart, width } = piece
    const bytes = stream.subarray(byteStart, byteStart + Math.min(Math.max(0, length) * width, room))
    if (!bytes.length) continue
    const text = width === 1 ? decodeCompressed(bytes) : utf16Decoder.decode(bytes)
    room -= bytes.length
    texts.push(text)
    pieces.push({ ...piece, cpStart: cp, cpEnd: cp + text.length, byteEnd: byteStart + bytes.length })
    cp += text.length
  }
  // Even an empty document has the mark that ends its paragraph.
  if (!cp) throw new Error('The text lies outside the document')
  return { text: texts.join(''), pieces }
}
