/*
 * Checks the pixel helpers on small inputs worked out by hand. Failures are compared by the `code`
 * of the thrown error, or by its message for PNG files. The PNG writer is checked against zlib,
 * which must be able to inflate what it stored.
 */
import { inflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { decodeBgraBitmap, encodeRgbaPng, unpackBits } from './raster'

const code = (run: () => unknown) => {
  try {
    run()
  } catch (error) {
    return (error as { code: string }).code
  }
}

test('decodes bottom-up, top-down and transparent bitmaps', () => {
  const bits = Uint8Array.from([3, 2, 1, 9, 30, 20, 10, 9])
  expect([...decodeBgraBitmap(1, 2, bits, false)]).toEqual([10, 20, 30, 255, 1, 2, 3, 255])
  expect([...decodeBgraBitmap(1, -2, bits, false)]).toEqual([1, 2, 3, 255, 10, 20, 30, 255])
  // Colours are divided by alpha: 64 at 128 gives 127.5, rounded to 128; 200 at 100 gives 510,
  // capped at 255; alpha 0 gives black.
  const premultiplied = Uint8Array.from([0, 0, 64, 128, 5, 5, 5, 0, 0, 0, 200, 100])
  expect([...decodeBgraBitmap(3, -1, premultiplied, true)]).toEqual([128, 0, 0, 128, 0, 0, 0, 0, 255, 0, 0, 100])
  expect(code(() => decodeBgraBitmap(1, 2, bits.subarray(1), false))).toBe('METAFILE_BITMAP')
  expect(code(() => decodeBgraBitmap(1, 2, bits, false, 7))).toBe('LIMIT_ASSETS')
  // The budget is compared before the input's length, so eight bytes still give the limit error.
  expect(code(() => decodeBgraBitmap(2 ** 31, 2 ** 31, bits, false))).toBe('LIMIT_ASSETS')
})

// A control byte of 254 repeats the next unit 257 - 254 = 3 times, 2 copies three bytes, and 128
// is skipped.
test.each<[number[], number, number, number[] | string]>([
  [[2, 1, 2, 3], 3, 1, [1, 2, 3]],
  [[128, 254, 7, 128], 3, 1, [7, 7, 7]],
  [[255, 0xab, 0xcd], 4, 2, [0xab, 0xcd, 0xab, 0xcd]],
  [[], 0, 1, []],
  [[254, 7, 0, 1], 3, 1, 'PACKBITS_LENGTH'],
  [[254, 7], 4, 1, 'PACKBITS_LENGTH'],
  [[2, 1, 2], 3, 1, 'PACKBITS_TRUNCATED'],
  [[255, 1], 4, 2, 'PACKBITS_TRUNCATED'],
  [[], 2 ** 28 + 1, 1, 'RASTER_SIZE'],
])('unpacks %j into %i bytes by units of %i', (input, expected, unit, result) => {
  const run = () => unpackBits(Uint8Array.from(input), expected, unit)
  if (typeof result === 'string') expect(code(run)).toBe(result)
  else expect([...run()]).toEqual(result)
})

test('writes PNG files of any number of blocks', () => {
  expect(encodeRgbaPng(1, 1, new Uint8Array(4))).toHaveLength(73)
  // A row takes 5 bytes with its filter byte, so 13,107 rows fill one stored block of 65,535
  // exactly.
  for (const [height, blocks] of [
    [13_107, 1],
    [13_108, 2],
  ]) {
    const rgba = Uint8Array.from({ length: height * 4 }, (_, index) => index % 251)
    const png = Buffer.from(encodeRgbaPng(1, height, rgba))
    // The signature (8) and IHDR (25) come first, so IDAT's length stands at 33 and its data at
    // 41.
    const length = png.readUInt32BE(33)
    expect(length).toBe(2 + height * 5 + 5 * blocks + 4)
    const scanlines = inflateSync(png.subarray(41, 41 + length))
    expect([...scanlines.subarray(0, 5), scanlines.length]).toEqual([0, ...rgba.subarray(0, 4), height * 5])
  }
  expect(() => encodeRgbaPng(1, 1, new Uint8Array(3))).toThrow('Raster dimensions exceed')
  // The 5 raw bytes fit into 72, but the whole file takes 73.
  expect(() => encodeRgbaPng(1, 1, new Uint8Array(4), 72)).toThrow('PNG output exceeds')
})
