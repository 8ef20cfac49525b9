/*
 * Checks how fonts that a PDF lacks are found from its text, and which characters are then asked
 * for. Hand-made text content and one fake page take the place of a real document, so no font is
 * loaded.
 */
import { expect, test } from 'vitest'
import type { PDFPageProxy } from '../kit/kit'
import { localNamesOf } from './cjk-families'
import { collectCjkFallbackChars } from './cjk-fonts'
import { collectIdentityFontFamilies } from './identity-fonts'
import { readPdfText } from './page-fonts'
import { firstSubstituteFamily } from './pdf-text'

// The name of 161 characters is one over the accepted length; generic names and control characters
// are turned down as well.
test.each([
  ['"SimSun",g_d0_sf2,monospace', 'SimSun'],
  ["'My \\'Font\\'', serif", "My 'Font'"],
  ['Songti SC , serif', 'Songti SC'],
  ['Sans-Serif', undefined],
  [`"${'x'.repeat(161)}"`, undefined],
  ['"a\u0001b"', undefined],
  [undefined, undefined],
])('the first family of %s', (list, family) => {
  expect(firstSubstituteFamily(list)).toBe(family)
})

/**
 * `f1` is replaced by a named family, `f2` by a generic one only, and `f3` has no substitute.
 */
const styles = { f1: { fontSubstitution: '"SimSun",f1' }, f2: { fontSubstitution: 'sans-serif' }, f3: {} }

test('the offline font is asked for just the characters of Chinese text whose font is missing', () => {
  const items = [
    { str: '中文 a中', fontName: 'f1' },
    { str: 'only Latin', fontName: 'f1' },
    { str: '泛', fontName: 'f2' },
    { str: '有', fontName: 'f3' },
  ]
  // One Chinese character makes the whole piece count, so the space and the "a" are wanted too,
  // while 中 is kept once.
  expect([...collectCjkFallbackChars({ items, styles })]).toEqual([['SimSun', new Set('中文 a')]])
  const endless = String.fromCharCode(...Array.from({ length: 5000 }, (_, index) => 0x4e00 + index))
  const many = collectCjkFallbackChars({ items: [{ str: endless, fontName: 'f1' }], styles })
  expect(many.get('SimSun')!.size).toBe(4096)
  expect(localNamesOf('SimSun')).toEqual(['SimSun', 'NSimSun', 'Songti SC', '宋体', '宋体-简'])
})

test('a font whose name the kit can’t read is missing all the same', async () => {
  // Without `systemFontInfo` the family list is built from these two names. `f2` has the same text
  // but counts as carried, so it adds nothing.
  const missing = { missingFile: true, loadedName: 'ºÚÌå', fallbackName: 'sans-serif' }
  const page = {
    commonObjs: [
      ['f1', missing],
      ['f2', {}],
      ['path', null],
    ],
    getTextContent: async () => ({ items: ['f1', 'f2'].map(fontName => ({ str: '黑', fontName })) }),
  }
  const content = await readPdfText(page as unknown as PDFPageProxy)
  expect([...collectCjkFallbackChars(content)]).toEqual([['ºÚÌå', new Set('黑')]])
})

test('text that reads as control characters names its Chinese fonts', () => {
  const items = [
    { str: '\u0001\u0002', fontName: 'f1' },
    { str: '\u0001\u0002', fontName: 'f3' },
    { str: '\u0001 once', fontName: 'f4' },
  ]
  // `f1` uses its substitute and `f3` asks the callback; `f4` has a single control character, and
  // two are needed.
  expect(collectIdentityFontFamilies({ items, styles }, () => 'FZShuSong')).toEqual(['SimSun', 'FZShuSong'])
  expect(collectIdentityFontFamilies({ items, styles: {} }, () => 'Helvetica')).toEqual([])
})
