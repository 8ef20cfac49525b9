// SHA-1 (FIPS 180-4) and RC4, with which old documents are protected. Both are broken; they only open what exists.

import { PptError } from '../binary/errors'

/**
 * Computes SHA-1 digests and the RC4 keystream, and turns passwords and numbers into the bytes
 * that such calculations take. A digest pads a copy of its input, then folds it block by block
 * into five words. The cipher mixes its key into a table once, and each call then moves that table
 * and two positions forward, so the order of calls matters. The helpers at the end keep no state.
 */
const rotate = (value: number, bits: number) => (value << bits) | (value >>> (32 - bits))

/**
 * Adds the byte 0x80, zeros and the length in bits, up to a multiple of 64 bytes. The marker and
 * the length take 9 bytes, so 55 bytes of data give 64 and 56 give 128.
 */
const pad = (data: Uint8Array) => {
  const padded = new Uint8Array(Math.ceil((data.length + 9) / 64) * 64)
  padded.set(data)
  padded[data.length] = 0x80
  const view = new DataView(padded.buffer)
  // The length in bits may exceed 32 bits, so its upper half is written apart: bytes times 8 over
  // 2^32 is bytes over 2^29. The next write keeps only the lower half.
  view.setUint32(padded.length - 8, Math.floor(data.length / 2 ** 29))
  view.setUint32(padded.length - 4, data.length * 8)
  return view
}

/** The 20 bytes of a digest. */
export const sha1 = (data: Uint8Array) => {
  const message = pad(data)
  const state = [0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476, 0xc3d2e1f0]
  const words = new Int32Array(80)
  for (let block = 0; block < message.byteLength; block += 64) {
    // Without a flag a DataView reads big-endian, as the digest requires.
    for (let index = 0; index < 16; index++) words[index] = message.getInt32(block + index * 4)
    for (let index = 16; index < 80; index++) {
      words[index] = rotate(words[index - 3] ^ words[index - 8] ^ words[index - 14] ^ words[index - 16], 1)
    }
    let [a, b, c, d, e] = state
    for (let index = 0; index < 80; index++) {
      const [mixed, constant] =
        index < 20
          ? [(b & c) | (~b & d), 0x5a827999]
          : index < 40
            ? [b ^ c ^ d, 0x6ed9eba1]
            : index < 60
              ? [(b & c) | (b & d) | (c & d), 0x8f1bbcdc]
              : [b ^ c ^ d, 0xca62c1d6]
      // The sum of five 32-bit terms is still exact as a number; `| 0` then cuts it to 32 bits.
      const next = (rotate(a, 5) + mixed + e + constant + words[index]) | 0
      ;[e, d, c, b, a] = [d, c, rotate(b, 30), a, next]
    }
    // Adds to the state from before the block instead of replacing it, which chains the blocks.
    for (const [index, value] of [a, b, c, d, e].entries()) state[index] = (state[index] + value) | 0
  }
  // Both may hold a password.
  new Uint8Array(message.buffer).fill(0)
  words.fill(0)
  const digest = new Uint8Array(20)
  const view = new DataView(digest.buffer)
  for (const [index, value] of state.entries()) view.setInt32(index * 4, value)
  return digest
}

/** One keystream, which goes on from call to call. It keeps no reference to its key. */
export class Rc4 {
  private readonly state = Uint8Array.from({ length: 256 }, (_, index) => index)
  private i = 0
  private j = 0

  constructor(key: Uint8Array) {
    if (key.length < 1 || key.length > 256) throw new PptError('CRYPTO_KEY', 'Invalid RC4 key length')
    const { state } = this
    // These `i` and `j` are local; the fields stay 0 for the first call of `crypt`. A short key
    // repeats until all 256 places have been visited.
    for (let i = 0, j = 0; i < 256; i++) {
      j = (j + state[i] + key[i % key.length]) & 255
      ;[state[i], state[j]] = [state[j], state[i]]
    }
  }

  /** Encrypts or decrypts, which is the same, into a new array. */
  crypt(bytes: Uint8Array) {
    // This is the table itself, not a copy, so its swaps outlast the call. Decrypting therefore
    // needs another instance with the same key, at the same position in the stream.
    const { state } = this
    const output = new Uint8Array(bytes.length)
    let { i, j } = this
    for (let index = 0; index < bytes.length; index++) {
      i = (i + 1) & 255
      const first = state[i]
      j = (j + first) & 255
      const second = state[j]
      state[i] = second
      state[j] = first
      output[index] = bytes[index] ^ state[(first + second) & 255]
    }
    // Without storing both positions, the next call would go on from the wrong place.
    this.i = i
    this.j = j
    return output
  }
}

/** A password's UTF-16 units, without a terminator. */
export const passwordBytes = (password: string) => {
  // Counts UTF-16 units, so a character outside the basic plane counts twice.
  if (password.length > 255) {
    throw new PptError('PASSWORD_LENGTH', 'Office passwords may contain at most 255 UTF-16 code units')
  }
  const bytes = new Uint8Array(password.length * 2)
  const view = new DataView(bytes.buffer)
  for (let index = 0; index < password.length; index++) view.setUint16(index * 2, password.charCodeAt(index), true)
  return bytes
}

/**
 * Low byte first: 0xfffffffe becomes fe ff ff ff.
 */
export const little32 = (value: number) => {
  const bytes = new Uint8Array(4)
  new DataView(bytes.buffer).setUint32(0, value, true)
  return bytes
}

/** Compares without telling by its time where a difference is. */
export const equalBytes = (a: Uint8Array, b: Uint8Array) => {
  // Starting with the lengths keeps [1] and [1, 0] apart, since the loop takes missing bytes for
  // 0.
  let difference = a.length ^ b.length
  for (let index = 0; index < Math.max(a.length, b.length); index++) difference |= (a[index] ?? 0) ^ (b[index] ?? 0)
  return difference === 0
}
