/*
 * Passes made-up file beginnings to `detectWordInput` and compares the kind that it returns. A row
 * holds a name, the bytes and the expected kind, and a single test body runs for each row. The
 * rows share no state, so their order is free.
 */
import { expect, test } from 'vitest'
import { detectWordInput } from './input-kind'

const utf8 = (text: string) => new TextEncoder().encode(text).buffer as ArrayBuffer
/**
 * The byte-order mark comes first, so that the encoding can be told from the bytes.
 */
const utf16 = (text: string) => Uint16Array.from(`\ufeff${text}`, letter => letter.charCodeAt(0)).buffer as ArrayBuffer
const wordMl = 'http://schemas.microsoft.com/office/word/2003/wordml'

// Some rows differ by very little: a form feed still passes as text where a vertical tab makes the
// file binary, and a blank line before `Content-Type` ends the search for a web archive.
test.each([
  ['a package', utf8('PK\x03\x04'), 'openxml'],
  ['nothing', utf8(''), 'binary'],
  ['a compound file', Uint8Array.of(0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1, 0).buffer, 'binary'],
  ['Word 2003 XML', utf8(`<?xml version="1.0"?>\n<!-- x --><w:wordDocument a='1' xmlns:w = "${wordMl}">`), 'wordml'],
  ['the same in UTF-16', utf16(`<?xml version="1.0" encoding="UTF-16"?><wordDocument xmlns="${wordMl}"/>`), 'wordml'],
  ['another namespace', utf8('<w:wordDocument xmlns:w="urn:x">'), 'binary'],
  ['an attribute twice', utf8(`<w:wordDocument xmlns:w="${wordMl}" xmlns:w="${wordMl}">`), 'binary'],
  ['a saved web page', utf8('<?xml version="1.0"?><!-- saved --> <!DOCTYPE html><p>'), 'html'],
  [
    'a web page with its pictures in one file',
    utf8('MIME-Version: 1.0\r\nContent-Type: multipart/related;\r\n\tboundary="a"\r\n\r\n--a\r\n'),
    'html',
  ],
  ['a web page without its beginning', utf8('<meta charset="utf-8"><table><tr><td>a'), 'html'],
  ['some other XML', utf8('<p:presentation xmlns:p="urn:x"/>'), 'binary'],
  ['a text about one', utf8('Note: this\n\nContent-Type: multipart/related'), 'text'],
  ['RTF', utf8('{\\rtf1'), 'binary'],
  ['plain text', utf8('a\tb\fc'), 'text'],
  ['a control character', utf8('a\vb'), 'binary'],
  ['Chinese text cut at the window’s end', utf8(`a${'你好世界'.repeat(8000)}`), 'text'],
])('%s is told by its bytes', (_name, bytes, kind) => {
  expect(detectWordInput(bytes)).toBe(kind)
})
