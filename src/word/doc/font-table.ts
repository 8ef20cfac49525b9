// The fonts that a Word 97–2003 document names (MS-DOC).

import { BinaryReader } from '../../codecs/binary/binary'

export interface FontEntry {
  index: number
  name: string
  /** Another name of the font, or of one that may stand in for it. */
  altName: string
  /** Pitch and family. */
  ffid: number
  panose: Uint8Array
}

const fixedSize = 40

const readFontEntry = (record: BinaryReader, index: number): FontEntry => {
  const names = record.utf16le(fixedSize, Math.max(0, record.length - fixedSize) & ~1)
  const [name = '', second] = names.split('\0').filter(Boolean)
  const altStart = record.u8(5)
  const altName = second ?? (altStart ? names.slice(altStart).split('\0')[0] : '')
  return { index, name, altName, ffid: record.u8(1), panose: record.slice(6, 10) }
}

/** All fonts, at the positions by which formatting names them. */
export const readFontTable = (bytes: Uint8Array): FontEntry[] => {
  const table = new BinaryReader(bytes)
  const fonts: FontEntry[] = []
  const count = table.u16(0)
  const extra = table.u16(2)
  for (let at = 4; fonts.length < count && at < table.length; ) {
    const size = table.u8(at) + 1
    fonts.push(readFontEntry(new BinaryReader(bytes.subarray(at, at + size)), fonts.length))
    at += size + extra
  }
  return fonts
}
