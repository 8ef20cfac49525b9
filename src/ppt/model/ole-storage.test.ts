/*
 * Wraps data in a single storage record, extracts it and looks at the asset together with the
 * codes of the warnings. Damaged or unknown records must give a warning and no asset, while those
 * over the budget must throw.
 */
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import type { Diagnostic } from '../../codecs/binary/errors'
import { atom, u32 } from '../test-presentation'
import { extractOleStorage } from './ole-storage'
import { recordsOf } from './test-text'

const storage = Uint8Array.from({ length: 1000 }, (_, index) => index % 7)

/**
 * The budget defaults to the exact size of the storage, so the tests that succeed also show that a
 * full budget is allowed. The record starts at offset 0, which is where the id "ole-storage-0"
 * comes from.
 */
const extract = (data: Parameters<typeof atom>[1], options: Parameters<typeof atom>[2], maxBytes = storage.length) => {
  const bytes = atom(0x1011, data, options)
  const diagnostics: Diagnostic[] = []
  const asset = extractOleStorage(recordsOf(bytes)[0], bytes, maxBytes, diagnostics)
  return { asset, codes: diagnostics.map(({ code }) => code) }
}

test('takes embedded objects out as they are, packed or not', () => {
  const expected = {
    id: 'ole-storage-0',
    mimeType: 'application/x-ole-storage',
    bytes: storage,
    sourceOffset: 0,
    unsupported: true,
  }
  const packed = [u32(storage.length), Uint8Array.from(deflateSync(storage))]
  expect(extract(storage, {})).toEqual({ asset: expected, codes: [] })
  expect(extract(packed, { instance: 1 })).toEqual({ asset: expected, codes: [] })
})

// In turn: 999 declared for 1000 bytes, three bytes where the size alone takes four, and an
// instance above the two known ones.
test.each([
  [
    'a size that is not its own',
    [u32(999), Uint8Array.from(deflateSync(storage))],
    { instance: 1 },
    'OLE_STORAGE_INVALID',
  ],
  ['no size', new Uint8Array(3), { instance: 1 }, 'OLE_STORAGE_INVALID'],
  ['another form', storage, { instance: 2 }, 'OLE_STORAGE_TYPE'],
])('leaves out one with %s', (_, data, options, code) => {
  expect(extract(data, options)).toEqual({ asset: undefined, codes: [code] })
})

test('compares the size with the budget before anything is unpacked', () => {
  const error = expect.objectContaining({ code: 'LIMIT_ASSETS' })
  expect(() => extract(storage, {}, 999)).toThrow(error)
  // Nothing follows the size here, so unpacking first would end in a warning instead of this
  // error.
  expect(() => extract(u32(0xffffffff), { instance: 1 })).toThrow(error)
})
