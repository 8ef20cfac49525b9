export type BinaryInput = ArrayBufferLike | ArrayBufferView

const isBuffer = (input: unknown): input is ArrayBufferLike =>
  input instanceof ArrayBuffer || (typeof SharedArrayBuffer !== 'undefined' && input instanceof SharedArrayBuffer)

/** A byte view of a buffer or of any view, without copying. Throws a TypeError for anything else. */
export const toUint8Array = (input: BinaryInput): Uint8Array => {
  if (input instanceof Uint8Array) return input
  if (ArrayBuffer.isView(input)) return new Uint8Array(input.buffer, input.byteOffset, input.byteLength)
  if (isBuffer(input)) return new Uint8Array(input)
  throw new TypeError('Expected an ArrayBuffer or ArrayBufferView')
}

/** The same bytes as numbers of any width. */
export const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

/** All pieces in a row, as a copy. */
export const concatBytes = (...pieces: Uint8Array[]) => {
  const joined = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const piece of pieces) {
    joined.set(piece, at)
    at += piece.length
  }
  return joined
}

/** Whether the first bytes are these. */
export const beginsWith = (bytes: Uint8Array, signature: readonly number[]) =>
  signature.every((byte, index) => bytes[index] === byte)

/** One UTF-16 unit for each number: of bytes, the characters up to U+00FF. */
export const decodeUnits = (units: Uint8Array | Uint16Array) => {
  let text = ''
  for (let start = 0; start < units.length; start += 8192) {
    text += String.fromCharCode.apply(null, units.subarray(start, start + 8192) as unknown as number[])
  }
  return text
}

/**
 * UTF-16 text unit by unit: unlike what a decoder gives, it keeps byte order marks and lone halves of characters, so that
 * stored positions fit. An odd last byte is left out.
 */
export const decodeUtf16Units = (bytes: Uint8Array) => {
  const units = new Uint16Array(bytes.length >> 1)
  for (let index = 0; index < units.length; index++) units[index] = bytes[index * 2] | (bytes[index * 2 + 1] << 8)
  return decodeUnits(units)
}

const WINDOWS_1252_HIGH = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/** Text in code page 1252. (Not every script engine's own decoder keeps this code page apart from ISO 8859-1.) */
export const decodeWindows1252 = (bytes: Uint8Array) =>
  decodeUnits(bytes).replace(/[\x80-\x9f]/g, control => WINDOWS_1252_HIGH[control.charCodeAt(0) - 0x80])

export const trimTrailingNulls = (value: string) => {
  let end = value.length
  while (end > 0 && value.charCodeAt(end - 1) === 0) end--
  return value.slice(0, end)
}

const utf16Decoder = new TextDecoder('utf-16le')

const BYTE_WIDTH = { u8: 1, i8: 1, u16: 2, i16: 2, u32: 4, i32: 4 }

/**
 * Reads little-endian values at absolute offsets of a byte array, in place. A read that is not wholly inside the data
 * gives 0, an empty view or an empty text; nothing throws but the constructor, on input that holds no bytes.
 */
export class BinaryReader {
  readonly bytes: Uint8Array
  readonly view: DataView
  readonly length: number

  constructor(input: BinaryInput) {
    if (!ArrayBuffer.isView(input) && !isBuffer(input)) {
      throw new TypeError('BinaryReader expects ArrayBuffer or Uint8Array')
    }
    this.bytes = toUint8Array(input)
    this.view = new DataView(this.bytes.buffer, this.bytes.byteOffset, this.bytes.byteLength)
    this.length = this.bytes.length
  }

  /** Whether `size` bytes from the offset lie inside the data. */
  ensure(offset: number, size = 1) {
    return offset >= 0 && offset + size <= this.length
  }

  u8(offset: number) {
    return this.ensure(offset, 1) ? this.view.getUint8(offset) : 0
  }

  i8(offset: number) {
    return this.ensure(offset, 1) ? this.view.getInt8(offset) : 0
  }

  u16(offset: number) {
    return this.ensure(offset, 2) ? this.view.getUint16(offset, true) : 0
  }

  i16(offset: number) {
    return this.ensure(offset, 2) ? this.view.getInt16(offset, true) : 0
  }

  u32(offset: number) {
    return this.ensure(offset, 4) ? this.view.getUint32(offset, true) : 0
  }

  i32(offset: number) {
    return this.ensure(offset, 4) ? this.view.getInt32(offset, true) : 0
  }

  /** Each half is read by itself, so a value cut off in its high half still gives its low half. */
  u64(offset: number) {
    return this.u32(offset) + this.u32(offset + 4) * 2 ** 32
  }

  f64(offset: number) {
    return this.ensure(offset, 8) ? this.view.getFloat64(offset, true) : 0
  }

  slice(offset: number, length: number) {
    return this.ensure(offset, length) ? this.bytes.subarray(offset, offset + length) : this.bytes.subarray(0, 0)
  }

  /** `count` values in a row, each read by the named method. */
  array(offset: number, count: number, read: keyof typeof BYTE_WIDTH) {
    return Array.from({ length: count }, (_, index) => this[read](offset + index * BYTE_WIDTH[read]))
  }

  utf16le(offset: number, byteLength: number) {
    return utf16Decoder.decode(this.slice(offset, byteLength))
  }

  /** Text in code page 1252. */
  latin1(offset: number, byteLength: number) {
    return decodeWindows1252(this.slice(offset, byteLength))
  }

  /** One character for each byte, up to U+00FF. */
  ascii(offset: number, byteLength: number) {
    return decodeUnits(this.slice(offset, byteLength))
  }

  /** UTF-16 text up to its first terminator, or the whole range without one. */
  utf16z(offset: number, byteLength: number) {
    const range = this.slice(offset, byteLength)
    let end = 0
    while (end + 1 < range.length && (range[end] || range[end + 1])) end += 2
    return utf16Decoder.decode(end + 1 < range.length ? range.subarray(0, end) : range)
  }
}
