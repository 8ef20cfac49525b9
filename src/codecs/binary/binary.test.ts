/*
 * Pins down what BinaryReader does at the edges of its data: numbers become 0, slices and texts
 * become empty, and only input that holds no bytes throws. Small byte rows are built by hand, so
 * each expected value can be worked out from the offsets.
 */
import { expect, test } from 'vitest'
import { BinaryReader, toUint8Array } from './binary'

const reader = (...bytes: number[]) => new BinaryReader(Uint8Array.from(bytes))

test('reads little-endian values inside the data and 0 outside it', () => {
  const data = reader(0xff, 0x7f, 0x00, 0x80, 1, 0, 0, 0, 2)
  expect([data.u8(0), data.i8(0), data.u16(0), data.i16(0), data.i16(2)]).toEqual([255, -1, 32767, 32767, -32768])
  // The value at 5 is made of the bytes 0, 0, 0, 2, the last being the highest: 0x02000000.
  expect([data.u32(0), data.i32(0), data.u32(5)]).toEqual([0x80007fff, 0x80007fff | 0, 0x02000000])
  expect([data.u16(8), data.i32(6), data.u32(-1), data.u8(9)]).toEqual([0, 0, 0, 0])
  // Only offset 6 lies inside the nine bytes, and holds zeros; 8 is half outside and 10 wholly.
  expect(data.array(6, 3, 'i16')).toEqual([0, 0, 0])
  expect(data.array(0, 2, 'i16')).toEqual([32767, -32768])
  expect(reader(1, 0, 0, 0, 2, 0, 0, 0).u64(0)).toBe(2 ** 33 + 1)
  // The high half needs bytes 4 to 7 but only two are left, so it counts as 0.
  expect(reader(1, 0, 0, 0, 2, 0).u64(0)).toBe(1)
  expect([data.ensure(9, 0), data.ensure(9), data.slice(9, 0).length, data.slice(8, 2).length]).toEqual([
    true,
    false,
    0,
    0,
  ])
})

test('reads a part of a larger buffer in place', () => {
  const buffer = Uint8Array.from([9, 9, 1, 2, 9]).buffer
  const part = new BinaryReader(new DataView(buffer, 2, 2))
  // The second read would need the 9 behind the view, which is in the buffer but not in the part.
  expect([part.length, part.u16(0), part.u16(1)]).toEqual([2, 0x0201, 0])
  expect(part.bytes.buffer).toBe(buffer)
  expect(() => new BinaryReader('text' as never)).toThrow(TypeError)
  expect(() => toUint8Array([1] as never)).toThrow('Expected an ArrayBuffer or ArrayBufferView')
})

test('decodes text without ever failing', () => {
  expect(reader(0x80, 0x81, 0xe9).latin1(0, 3)).toBe('€\x81é')
  expect(reader(0x80, 0x41).ascii(0, 2)).toBe('\x80A')
  // The decoder swallows the byte order mark; an odd last byte becomes U+FFFD, and a range that
  // passes the end gives no text at all.
  expect(reader(0xff, 0xfe, 0x41, 0).utf16le(0, 4)).toBe('A')
  expect(reader(0x41, 0, 0x42).utf16le(0, 3)).toBe('A\ufffd')
  expect(reader(0x41, 0).utf16le(0, 4)).toBe('')
  expect(reader(0x41, 0, 0, 0, 0x42, 0).utf16z(0, 6)).toBe('A')
  // A zero byte pair between two characters is no terminator.
  expect(reader(0x41, 0, 0, 0x42, 0, 0).utf16z(0, 6)).toBe('A\u4200')
  expect(reader(0x41, 0, 0x42, 0).utf16z(0, 4)).toBe('AB')
})
