/*
 * Builds JPEG bytes by hand and checks that `resetJpegOrientation` changes a single byte in a
 * copy, or gives back the very same array where there is nothing to change.
 */
import { expect, test } from 'vitest'
import { resetJpegOrientation } from './jpeg-orientation'

/** The start of a JPEG whose Exif data hold an orientation. */
const jpeg = (orientation: number, littleEndian: boolean) => {
  // A header of 8 bytes, a count of 2, one entry of 12, and 4 bytes left at zero.
  const exif = new DataView(new ArrayBuffer(26))
  const order = littleEndian ? 0x4949 : 0x4d4d
  exif.setUint16(0, order)
  exif.setUint16(2, 42, littleEndian)
  exif.setUint32(4, 8, littleEndian)
  exif.setUint16(8, 1, littleEndian)
  exif.setUint16(10, 274, littleEndian)
  exif.setUint16(12, 3, littleEndian)
  exif.setUint32(14, 1, littleEndian)
  exif.setUint16(18, orientation, littleEndian)
  const comment = [0xff, 0xfe, 0, 3, 65]
  return Uint8Array.from([
    0xff,
    0xd8,
    ...comment,
    0xff,
    0xe1,
    0,
    34,
    69,
    120,
    105,
    102,
    0,
    0,
    ...new Uint8Array(exif.buffer),
  ])
}

// The TIFF header starts at 17 and the orientation 18 bytes later, at 35. Its low byte is there
// when little-endian, and at 36 when big-endian.
test.each([
  [6, true, 35],
  [3, false, 36],
])('orientation %i is taken back, in a copy', (orientation, littleEndian, changedAt) => {
  const bytes = jpeg(orientation, littleEndian)
  const result = resetJpegOrientation(bytes)
  expect(result.orientation).toBe(orientation)
  expect([...bytes.keys()].filter(at => bytes[at] !== result.bytes[at])).toEqual([changedAt])
  expect(result.bytes[changedAt]).toBe(1)
})

test.each([
  ['upright', jpeg(1, true), 1],
  ['an unknown orientation', jpeg(9, true), 9],
  ['data cut short', jpeg(6, true).subarray(0, 30), 1],
  ['no picture', new Uint8Array(3), 1],
])('%s stays as it is', (_what, bytes, orientation) => {
  const result = resetJpegOrientation(bytes)
  expect(result.bytes).toBe(bytes)
  expect(result.orientation).toBe(orientation)
})
