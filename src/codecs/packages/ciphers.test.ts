/*
 * Compares the digest and the cipher with known results, and checks the limits and byte order of
 * the small helpers.
 */
import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { concatBytes } from '../binary/binary'
import { equalBytes, little32, passwordBytes, Rc4, sha1 } from './ciphers'

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')
const ascii = (text: string) => new TextEncoder().encode(text)

test('digests are those of the standard, around the ends of blocks too', () => {
  expect(hex(sha1(ascii('abc')))).toBe('a9993e364706816aba3e25717850c26c9cd0d89d')
  // Padding needs at least 9 bytes: 55 still fits one block of 64, while 56 needs a second; 119
  // fills exactly two.
  for (const length of [0, 55, 56, 63, 64, 119, 526]) {
    const data = Uint8Array.from({ length }, (_, index) => (index * 31) & 255)
    expect(hex(sha1(data))).toBe(createHash('sha1').update(data).digest('hex'))
  }
})

test.each([
  ['Key', 'Plaintext', 'bbf316e8d940af0ad3'],
  ['Wiki', 'pedia', '1021bf0420'],
  ['Secret', 'Attack at dawn', '45a01f645fc35b383552544b9bf5'],
])('RC4 with %s gives the published bytes, in one call or several', (key, text, expected) => {
  const plain = ascii(text)
  expect(hex(new Rc4(ascii(key)).crypt(plain))).toBe(expected)
  // The second call must go on where the first stopped, after three bytes of keystream; starting
  // over would spoil the rest.
  const cipher = new Rc4(ascii(key))
  expect(hex(concatBytes(cipher.crypt(plain.subarray(0, 3)), cipher.crypt(plain.subarray(3))))).toBe(expected)
})

test('keys and passwords have their limits', () => {
  for (const length of [0, 257]) expect(() => new Rc4(new Uint8Array(length))).toThrow('Invalid RC4 key length')
  expect(hex(passwordBytes('aé'))).toBe('6100e900')
  expect(() => passwordBytes('a'.repeat(256))).toThrow('at most 255')
  expect(hex(little32(0xfffffffe))).toBe('feffffff')
  // The second pair shares its first byte and differs only in length.
  expect([equalBytes(ascii('ab'), ascii('ab')), equalBytes(ascii('ab'), ascii('a'))]).toEqual([true, false])
})
