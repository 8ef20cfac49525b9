/*
 * Packs small archives with fflate, opens them with `openZip` and compares what comes out, or the
 * message of the error. Most damage is done by overwriting a field in the directory of a sound
 * archive, in a copy. The offsets in those calls count from the start of the directory's first
 * entry, so the entry packed first is the one that changes.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { openZip } from './zip'

const text = 'one two three '.repeat(1000)
const limit = 1_000_000
/**
 * The end record is the last 22 bytes and holds this offset at 16, which is 6 bytes from the end;
 * that needs an archive without a comment.
 */
const directoryOf = (archive: Uint8Array) => new DataView(archive.buffer).getUint32(archive.length - 6, true)

/** The archive with a value of 32 bits in the directory's first entry replaced. */
const withField = (archive: Uint8Array, at: number, value: number) => {
  const changed = archive.slice()
  new DataView(changed.buffer).setUint32(directoryOf(archive) + at, value, true)
  return changed
}

test('gives packed and plain entries by names that differ in case and slashes', () => {
  const archive = zipSync({
    'Word\\Document.xml': strToU8(text),
    'media/a.png': [Uint8Array.of(1, 2, 3), { level: 0 }],
    'wide.xml': Uint8Array.of(0xff, 0xfe, 0x61, 0, 0x62, 0),
  })
  const zip = openZip(archive)
  expect(zip.text('/word/document.xml', limit)).toBe(text)
  expect(zip.text('wide.xml', limit)).toBe('ab')
  expect([zip.has('word/document.xml'), zip.has('document.xml')]).toEqual([true, false])
  expect([zip.sizeOf('word/document.xml'), zip.sizeOf('none')]).toEqual([text.length, 0])
  expect([zip.bytes('none', limit), zip.text('none', limit), zip.packed('none')]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
  const picture = zip.bytes('media/A.png', limit)!
  expect([...picture]).toEqual([1, 2, 3])
  // Callers hand such bytes to other threads, which would take the archive away from under its reader.
  expect(picture.buffer).not.toBe(archive.buffer)
})

test('reads archives whose sizes and places need 64 bits', () => {
  const wide = (...values: number[]) => new Uint8Array(BigUint64Array.from(values, BigInt).buffer)
  // The extra field holds size, packed size and offset, in the order in which they are read:
  // "text" has 4 bytes both ways and lies at 0.
  const plain = zipSync({ a: [strToU8('text'), { level: 0, extra: { 2: wide(4, 4, 0) } }] })
  const start = directoryOf(plain)
  // Room for the wide end record of 56 bytes and its locator of 20, put between the directory and
  // the old end record.
  const archive = new Uint8Array(plain.length + 76)
  archive.set([20, 24, 42].reduce((bytes, at) => withField(bytes, at, 0xffffffff), plain).subarray(0, -22))
  const view = new DataView(archive.buffer)
  // The field's own number, which the writer keeps to itself, comes after the name.
  view.setUint16(start + 47, 1, true)
  const end = plain.length - 22
  view.setUint32(end, 0x06064b50, true)
  archive.set(wide(1, 1, end - start, start), end + 24)
  view.setUint32(end + 56, 0x07064b50, true)
  archive.set(wide(end), end + 64)
  archive.set(plain.subarray(-22), end + 76)
  // The old record's counts, size and offset become useless, so the test passes only by way of the
  // wide ones.
  archive.fill(0xff, end + 76 + 8, end + 76 + 20)
  expect(openZip(archive).text('a', limit)).toBe('text')
})

test('refuses what is no archive, or one whose directory is damaged', () => {
  const archive = zipSync({ a: strToU8(text), b: strToU8(text) })
  expect(() => openZip(new Uint8Array(100))).toThrow('its end is missing')
  expect(() => openZip(archive.subarray(0, -30))).toThrow('its end is missing')
  // Without its first 10 bytes, the archive has its directory 10 bytes before the place that the
  // end record names.
  expect(() => openZip(archive.subarray(10))).toThrow('its directory is cut')
  expect(() => openZip(withField(archive, 0, 0))).toThrow('its directory is cut')
})

test('an entry that isn’t what the directory says is refused, and the others stay readable', () => {
  const archive = zipSync({ a: strToU8(text), b: strToU8('sound') })
  const read = (changed: Uint8Array, maxSize = limit) => openZip(changed).text('a', maxSize)
  expect(() => read(archive, text.length - 1)).toThrow('too large')
  expect(() => read(withField(archive, 24, 0xfffffff0))).toThrow('too large')
  expect(() => read(withField(archive, 24, text.length - 1))).toThrow("can't be unpacked")
  expect(() => read(withField(archive, 20, 0x7fffffff))).toThrow('is cut')
  expect(() => read(withField(archive, 42, 0x7fffffff))).toThrow('is cut')
  // This writes 4 bytes, so the method becomes 9 and the 2 bytes after it 0.
  expect(() => read(withField(archive, 10, 9))).toThrow('unknown way')
  expect(openZip(withField(archive, 24, 0xfffffff0)).text('b', limit)).toBe('sound')
})
