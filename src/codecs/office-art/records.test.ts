/*
 * Checks how nested records and property tables are read, using small byte streams built in
 * memory. Each case reads its bytes through a fresh context and compares types, offsets,
 * diagnostics or the code of the error. The later cases hand one parsed record on to the property
 * reader, whose merging and flag lookup are also tried on plain numbers.
 */
import { expect, test } from 'vitest'
import type { Diagnostic } from '../binary/errors'
import { boolValue, mergeProperty, officeArray, readProperties } from './properties'
import { findRecord, type RecordContext, readRecord, readRecords, walkRecords } from './records'
import { atom, concat, container, propertyArray, u8, u16, u32 } from './test-records'

/**
 * Reading raises the count and fills the diagnostics, so each call gets new ones; `more` comes
 * last and can replace any default.
 */
const contextOf = (bytes: Uint8Array, more: Partial<RecordContext> = {}): RecordContext => ({
  bytes,
  limits: { maxDepth: 64, maxRecords: 1000 },
  diagnostics: [],
  count: 0,
  ...more,
})
const typesOf = (bytes: Uint8Array, more?: Partial<RecordContext>) =>
  [...walkRecords(readRecords(contextOf(bytes, more), 0, bytes.length))].map(({ type }) => type)

test('records come before what they hold, and in the order of the file', () => {
  const bytes = concat([container(1, [atom(2, u8(9)), container(3, [atom(4)])]), atom(5)])
  expect(typesOf(bytes)).toEqual([1, 2, 3, 4, 5])
  const context = contextOf(bytes)
  expect(findRecord(readRecords(context, 0, bytes.length), 2)).toMatchObject({ offset: 8, dataOffset: 16, length: 1 })
  expect(context.count).toBe(5)
})

const long = atom(7, u8(1, 2, 3))
// Changes the low byte of the length: the header now claims 200 bytes where 3 follow, past the end
// of any container here.
long[4] = 200
// With 66 nested containers the innermost is read at depth 65, one beyond the limit of 64.
test.each([
  ['a record that is longer than its container', concat(container(1, [atom(2), long])), 'RECORD_LENGTH', [1, 2]],
  [
    'too many levels',
    [...Array(66)].reduce<Uint8Array>(inner => container(1, [inner]), u8()),
    'LIMIT_DEPTH',
    undefined,
  ],
  ['too many records', concat(Array.from({ length: 1001 }, () => atom(1))), 'LIMIT_RECORDS', undefined],
])('%s is an error, or the end for tolerant readers', (_what, bytes, code, left) => {
  expect(() => typesOf(bytes)).toThrow(expect.objectContaining({ code }))
  const found = typesOf(bytes, { tolerant: true })
  if (left) expect(found).toEqual(left)
})

test('bytes left over in a container are told, or refused', () => {
  // The child ends at 16 and the container at 21. Five bytes can't hold an eight-byte header, so
  // the loop stops there.
  const bytes = container(1, [atom(2), u8(1, 2, 3, 4, 5)])
  const context = contextOf(bytes)
  expect(readRecord(context, 0).children).toHaveLength(1)
  expect(context.diagnostics).toMatchObject([
    { code: 'RECORD_TAIL', message: '5 trailing bytes in record container', offset: 16 },
  ])
  expect(() => readRecord(contextOf(bytes, { strict: true }), 0)).toThrow('5 trailing bytes')
})

test('a packed document is no container, whatever its version says', () => {
  // The helper writes version 15, which would otherwise have the payload read as records.
  const context = contextOf(container(0x040e, [atom(2)]))
  expect(readRecord(context, 0).children).toEqual([])
  expect(context.diagnostics.map(({ code }) => code)).toEqual(['ROUNDTRIP_VERSION'])
})

/**
 * The top bit of the number announces a block, and the value is then its length.
 */
const entry = (id: number, value: number, isComplex = false) => [u16(id | (isComplex ? 0x8000 : 0)), u32(value)]
const read = (entries: Uint8Array[][], blocks: Uint8Array[] = []) => {
  // The instance gives the table's size, six bytes per entry; blocks follow in the order of their
  // entries.
  const bytes = atom(0xf00b, [entries, blocks], { instance: entries.length, version: 3 })
  const diagnostics: Diagnostic[] = []
  return { ...readProperties(readRecord(contextOf(bytes), 0), bytes, diagnostics), diagnostics }
}

test('an array whose length leaves out its header doesn’t shift what comes after it', () => {
  const vertices = propertyArray(u16(1, 2), u16(3, 4))
  const name = u16(0x61, 0)
  // The array takes 14 bytes but states 8. The 6 bytes that no length accounts for let the reader
  // add the header, so the name is found at 14 instead of 8.
  const { complex, diagnostics } = read([entry(325, 8, true), entry(4, 7), entry(896, 4, true)], [vertices, name])
  expect(officeArray(complex.get(325)!)).toEqual({ count: 2, elementSize: 4, data: concat([u16(1, 2), u16(3, 4)]) })
  expect(complex.get(896)).toEqual(name)
  expect(diagnostics).toMatchObject([{ code: 'FOPT_ARRAY_LENGTH_COMPAT', details: { properties: [325] } }])
})

test('a block that is cut costs itself and what follows', () => {
  // The value of 897 is stored before its block is checked, so it stays; reading then stops before
  // entry 4.
  const { values, complex, diagnostics } = read([entry(896, 2, true), entry(897, 99, true), entry(4, 1)], [u8(1, 2)])
  expect([[...values.keys()], [...complex.keys()]]).toEqual([[896, 897], [896]])
  expect(diagnostics.map(({ code }) => code)).toEqual(['FOPT_COMPLEX_LENGTH'])
  // Nine entries need 54 bytes and there is one, so nothing is read.
  const short = atom(0xf00b, u8(1), { instance: 9, version: 3 })
  expect(readProperties(readRecord(contextOf(short), 0), short).values.size).toBe(0)
})

test('of a set of flags, only those in use replace earlier ones', () => {
  // The later value governs only flag 5 and turns it on; flag 4 stays on from the earlier one.
  // Nobody governs flag 6, so it gets the fallback.
  const merged = mergeProperty(447, 0x00300010, 0x00200020)
  expect(merged).toBe(0x00300030)
  const values = new Map([[447, merged]])
  expect([4, 5, 6].map(flag => boolValue(values, 447, flag, false))).toEqual([true, true, false])
  expect(mergeProperty(4, 1, 2)).toBe(2)
})
