/*
 * Turns bytes into Base64 text and data URLs, and Base64 text back into bytes. Encoding sizes a
 * buffer of letter codes first, fills it in place and decodes it once as text.
 */
import { type BinaryInput, toUint8Array } from '../binary/binary'

const BASE64 = Uint8Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/', letter =>
  letter.charCodeAt(0),
)
const PADDING = 0x3d
const asciiDecoder = new TextDecoder()

export const base64Length = (byteLength: number) => Math.ceil(byteLength / 3) * 4

/** Writes the bytes as Base64 letters to the start of `letters`, which has room for them. */
export const writeBase64 = (bytes: Uint8Array, letters: Uint8Array) => {
  let out = 0
  for (let index = 0; index < bytes.length; index += 3) {
    // Past the end an index gives undefined, which counts as 0 here, so a short last group is
    // still written as four letters.
    const group = (bytes[index] << 16) | (bytes[index + 1] << 8) | bytes[index + 2]
    letters[out++] = BASE64[group >> 18]
    letters[out++] = BASE64[(group >> 12) & 63]
    letters[out++] = BASE64[(group >> 6) & 63]
    letters[out++] = BASE64[group & 63]
  }
  // Of the last group's letters, one byte leaves 2 to overwrite with "=" and two leave 1. Length 4
  // gives (3 - 1) % 3 = 2; a full group or empty input gives 0.
  const missing = (3 - (bytes.length % 3)) % 3
  letters.fill(PADDING, out - missing, out)
}

export const bytesToBase64 = (input: BinaryInput) => {
  const bytes = toUint8Array(input)
  const letters = new Uint8Array(base64Length(bytes.length))
  writeBase64(bytes, letters)
  return asciiDecoder.decode(letters)
}

export const dataUrlFromBytes = (bytes: BinaryInput, mime = 'application/octet-stream') =>
  `data:${mime};base64,${bytesToBase64(bytes)}`

/** Throws a DOMException when the text is damaged. */
export const bytesFromBase64 = (text: string) => {
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let index = 0; index < letters.length; index++) bytes[index] = letters.charCodeAt(index)
  return bytes
}
