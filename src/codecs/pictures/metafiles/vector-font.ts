// Fonts and characters of metafile records.

import { type BinaryReader, decodeWindows1252, trimTrailingNulls } from '../../binary/binary'
import type { Font, Point } from './vector-context'

/** Encodings by the character set number of a font; all others are code page 1252. */
const ENCODINGS: Record<number, string> = {
  128: 'shift_jis',
  129: 'euc-kr',
  134: 'gbk',
  136: 'big5',
  161: 'windows-1253',
  162: 'windows-1254',
  163: 'windows-1258',
  177: 'windows-1255',
  178: 'windows-1256',
  186: 'windows-1257',
  204: 'windows-1251',
  222: 'windows-874',
  238: 'windows-1250',
}

const decoders = new Map<string, TextDecoder>()
const decoderOf = (encoding: string) => {
  const decoder = decoders.get(encoding) ?? new TextDecoder(encoding)
  decoders.set(encoding, decoder)
  return decoder
}

const decode = (bytes: Uint8Array, charset: number) => {
  const encoding = ENCODINGS[charset]
  return encoding ? decoderOf(encoding).decode(bytes) : decodeWindows1252(bytes)
}

/** 8-bit text in the code page of the font's character set, without trailing nulls. */
export const decodeAnsi = (bytes: Uint8Array, charset = 0) => trimTrailingNulls(decode(bytes, charset))

export const decodeUtf16 = (bytes: Uint8Array) => trimTrailingNulls(decoderOf('utf-16le').decode(bytes))

const isLeadByte = (byte: number, charset: number) => {
  if (charset === 128) return (byte >= 0x81 && byte <= 0x9f) || (byte >= 0xe0 && byte <= 0xfc)
  return (charset === 129 || charset === 134 || charset === 136) && byte >= 0x81 && byte <= 0xfe
}

/** Advances of 8-bit text, given for each byte, for each UTF-16 unit of the decoded text instead. */
export const advancesOfCharacters = (bytes: Uint8Array, advances: readonly Point[], charset = 0): readonly Point[] => {
  if (!bytes.some(byte => isLeadByte(byte, charset))) return advances
  const characters: Point[] = []
  for (let index = 0; index < bytes.length; ) {
    const isPair = isLeadByte(bytes[index], charset) && index + 1 < bytes.length
    const [first, second] = [advances[index], isPair ? advances[index + 1] : { x: 0, y: 0 }]
    const end = index + (isPair ? 2 : 1)
    const units = decode(bytes.subarray(index, end), charset).length
    characters.push({ x: first.x + second.x, y: first.y + second.y })
    for (let unit = 1; unit < units; unit++) characters.push({ x: 0, y: 0 })
    index = end
  }
  return characters
}

const untilNull = (text: string) => text.split('\0', 1)[0] || 'sans-serif'

/** By family: any, roman, swiss, modern (strokes of one width, whatever their pitch), script, decorative. */
const GENERICS = ['sans-serif', 'serif', 'sans-serif', 'sans-serif', 'cursive', 'fantasy']
const MODERN_OF_FIXED_PITCH = 0x31

const genericOf = (pitchAndFamily: number) =>
  (pitchAndFamily & 0xf3) === MODERN_OF_FIXED_PITCH ? 'monospace' : (GENERICS[pitchAndFamily >> 4] ?? 'sans-serif')

const sizeOf = (height: number) => Math.abs(height) || 12

/** The font of a whole WMF font record of at least 24 bytes. */
export const readWmfFont = (record: BinaryReader): Font => ({
  size: sizeOf(record.i16(6)),
  escapement: record.i16(10),
  weight: record.i16(14),
  italic: record.u8(16) !== 0,
  underline: record.u8(17) !== 0,
  strike: record.u8(18) !== 0,
  charset: record.u8(19),
  generic: genericOf(record.u8(23)),
  family: untilNull(record.latin1(24, Math.min(32, record.length - 24))),
})

/** The font of a whole EMF font record of at least 104 bytes. */
export const readEmfFont = (record: BinaryReader): Font => ({
  size: sizeOf(record.i32(12)),
  escapement: record.i32(20),
  weight: record.i32(28),
  italic: record.u8(32) !== 0,
  underline: record.u8(33) !== 0,
  strike: record.u8(34) !== 0,
  charset: record.u8(35),
  generic: genericOf(record.u8(39)),
  family: untilNull(record.utf16le(40, 64)),
})
