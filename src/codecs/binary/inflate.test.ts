/*
 * Holds the inflater against Node's zlib as the reference, then feeds it damaged, cut and wrongly
 * declared streams, which must give null and not throw. The samples are drawn from one seeded
 * generator when the file loads, and the damage test draws on from the same sequence.
 */
import { constants, deflateRawSync, deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { inflateRaw, inflateZlib, inflateZlibUnbounded } from './inflate'

/**
 * A fixed start makes the numbers the same in each run, so a failure can be repeated. The products
 * stay far below 2 ** 53 and are exact.
 */
let seed = 7
const random = (below: number) => {
  seed = (seed * 48271) % 2147483647
  return seed % below
}

const samples = {
  nothing: new Uint8Array(0),
  noise: Uint8Array.from({ length: 70_000 }, () => random(256)),
  'one byte over and over': new Uint8Array(300_000).fill(7),
  'repeats at every distance': (() => {
    const bytes = Uint8Array.from({ length: 200_000 }, () => random(20))
    for (let at = 40_000; at < bytes.length; at += 300 + random(300)) {
      // Distances run from 1 to 32768, the whole DEFLATE window, and lengths up to 258, the
      // longest match. Starting at 40,000 keeps the source inside the array.
      const from = at - 1 - random(32_768)
      bytes.copyWithin(at, from, from + random(259))
    }
    return bytes
  })(),
}

test.each(Object.entries(samples))('inflates what zlib writes: %s', (_, plain) => {
  const { Z_FIXED, Z_DEFAULT_STRATEGY, Z_HUFFMAN_ONLY } = constants
  for (const strategy of [Z_DEFAULT_STRATEGY, Z_FIXED, Z_HUFFMAN_ONLY]) {
    // Level 0 gives stored blocks, for which the noise is too long to fit in one, as a block holds
    // at most 65,535 bytes.
    for (const level of [0, 1, 6, 9]) {
      const packed = deflateSync(plain, { level, strategy })
      // A failed decode becomes a single byte that equals no sample, so it shows as a difference.
      expect(Buffer.compare(inflateZlib(packed) ?? Buffer.of(1), plain)).toBe(0)
      expect(inflateZlib(packed, plain.length)?.length).toBe(plain.length)
      expect(inflateRaw(deflateRawSync(plain, { level, strategy }), plain.length)?.length).toBe(plain.length)
    }
  }
})

test('gives nothing for damaged, cut or wrongly sized data', () => {
  const plain = samples['repeats at every distance'].subarray(0, 5000)
  const packed = deflateSync(plain)
  for (let length = 0; length < packed.length; length++) expect(inflateZlib(packed.subarray(0, length))).toBeNull()
  // The last byte before the checksum ends in bits without a meaning.
  for (let at = 2; at < packed.length - 5; at++) {
    const damaged = Uint8Array.from(packed)
    damaged[at] ^= 1 << random(8)
    expect(inflateZlib(damaged)).toBeNull()
  }
  // An expected length is also the output budget: 4999 stops the decoding, while 5001 lets it
  // finish and then fails the comparison.
  expect(inflateZlib(packed, 4999)).toBeNull()
  expect(inflateZlib(packed, 5001)).toBeNull()
  expect(inflateZlib(packed, undefined, 4999)).toBeNull()
  expect(inflateZlib(packed, undefined, 5000)).toHaveLength(5000)
  expect(inflateZlib(packed, 5000, 4999)).toBeNull()
  expect(inflateRaw(deflateRawSync(plain), 5000, 4999)).toBeNull()
  expect(inflateRaw(deflateRawSync(plain), -1)).toBeNull()
})

test('tests the zlib header and checksum', () => {
  // The 3 holds the last-block bit and the fixed type, the zero bits after it are the end-of-block
  // code, and the checksum of no bytes is 1.
  const empty = [0x78, 0x9c, 3, 0, 0, 0, 0, 1]
  const inflate = (bytes: number[], expected?: number) => inflateZlib(Uint8Array.from(bytes), expected)
  expect(inflate(empty)).toHaveLength(0)
  expect(inflate(empty, 0)).toHaveLength(0)
  expect(inflate(empty, 1)).toBeNull()
  expect(inflateZlib(Uint8Array.from(empty), 0, 0)).toBeNull()
  expect(inflate([...empty.slice(0, 4), 0, 0, 0, 0])).toHaveLength(0)
  expect(inflate([...empty.slice(0, 4), 0, 0, 0, 2])).toBeNull()
  // 0x789c is 31 × 996, so 0x789d fails the header check. The next two name another method and too
  // large a window. 0x78bb is 31 × 997 and passes, but asks for a preset dictionary.
  for (const header of [
    [0x78, 0x9d],
    [0x79, 0x9c],
    [0x88, 0x1d],
    [0x78, 0xbb],
  ]) {
    expect(inflate([...header, ...empty.slice(2)])).toBeNull()
  }
})

test('does not trust a declared length that only guides it', () => {
  const packed = deflateSync(Buffer.from('0123456789'))
  // 0 falls back to a guess from the input's length, 3 makes the buffer grow, and the huge value
  // is capped at 1032 times the input before anything is allocated.
  for (const declared of [undefined, 0, 3, 2 ** 32 - 1]) {
    expect(inflateZlibUnbounded(packed, declared)).toEqual(Uint8Array.from(Buffer.from('0123456789')))
  }
  packed[packed.length - 1] ^= 1
  expect(inflateZlibUnbounded(packed)).toBeNull()
})
