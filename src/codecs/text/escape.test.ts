/*
 * Checks escaping for HTML and XML, the trimming of nulls, and Base64 against Node's own encoder.
 */
import { expect, test } from 'vitest'
import { trimTrailingNulls } from '../binary/binary'
import { bytesToBase64, dataUrlFromBytes } from './base64'
import { escapeHtml, escapeXmlDropping, escapeXmlReplacing } from './escape'

test('escapes text for markup', () => {
  expect(escapeHtml('a&lt;<"c\'>')).toBe('a&amp;lt;&lt;&quot;c&#39;&gt;')
  expect(escapeXmlDropping('A\x01B\t\n\r<')).toBe('AB\t\n\r&lt;')
  expect(escapeXmlReplacing('A\x01B\t\n\r<\ud800\ufffe😀')).toBe('A\ufffdB\t\n\r&lt;\ufffd\ufffd😀')
})

test('trims nulls at the end only', () => {
  expect(['ab\0\0', '\0ab', '\0'].map(trimTrailingNulls)).toEqual(['ab', '\0ab', ''])
})

test('writes Base64 and data URLs', () => {
  const bytes = Uint8Array.from({ length: 256 }, (_, index) => index)
  for (const length of [0, 1, 2, 3, 4, 256]) {
    // Taken from the end, the parts have high bits set (length 1 is 0xff) and start inside their
    // buffer.
    const part = bytes.subarray(256 - length)
    expect(bytesToBase64(part)).toBe(Buffer.from(part).toString('base64'))
  }
  expect(dataUrlFromBytes(bytes.subarray(0, 0))).toBe('data:application/octet-stream;base64,')
  expect(dataUrlFromBytes(bytes.subarray(0, 1), 'image/png')).toBe('data:image/png;base64,AA==')
})
