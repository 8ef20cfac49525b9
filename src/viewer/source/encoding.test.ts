/*
 * Feeds raw bytes to decoding and detection, and checks the chosen encoding along with the text or
 * mark length.
 */
import { expect, test } from 'vitest'
import { decodeText, detectTextEncoding } from './encoding'

const bytes = (...values: number[]) => new Uint8Array(values)
/**
 * The bytes take the platform's own order, so the utf-16le row relies on a little-endian machine.
 */
const utf16 = (text: string) => new Uint8Array(Uint16Array.from(text, letter => letter.charCodeAt(0)).buffer)

test.each([
  ['GB18030 Chinese', bytes(0xc4, 0xe3, 0xba, 0xc3), undefined, '你好', 'gb18030'],
  ['unmarked UTF-16', utf16('name,size'), undefined, 'name,size', 'utf-16le'],
  ['UTF-8 with a mark', bytes(0xef, 0xbb, 0xbf, 0xc3, 0xbc), undefined, 'ü', 'utf-8'],
  ['labelled Western text', bytes(0x63, 0xe9), 'CP1252', 'cé', 'windows-1252'],
  ['a label that nobody knows', bytes(0xc3, 0xbc), 'shift_jis', 'ü', 'utf-8'],
  ['no bytes', bytes(), undefined, '', 'utf-8'],
])('%s comes out right', (_name, input, label, text, encoding) => {
  expect(decodeText(input, label)).toEqual({ text, encoding })
})

test('bytes that are no UTF-8 fall back, and a mark counts only in its own encoding', () => {
  // In turn: an overlong form, a surrogate, a code point above U+10FFFF and a sequence cut off at
  // the end.
  for (const broken of [
    [0xc0, 0x80],
    [0xed, 0xa0, 0x80],
    [0xf4, 0x90, 0x80, 0x80],
    [0x61, 0xe4, 0xbd],
  ]) {
    expect(detectTextEncoding(bytes(...broken), 'auto', 'windows-1251').encoding).toBe('windows-1251')
  }
  // The named encoding stands, and FF FE is no UTF-8 mark, so no bytes are skipped.
  expect(detectTextEncoding(bytes(0xff, 0xfe, 0x61, 0), 'utf-8')).toEqual({ encoding: 'utf-8', bomLength: 0 })
})
