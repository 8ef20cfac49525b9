/*
 * Checks single characters of symbol fonts, then whole texts.
 */
import { expect, test } from 'vitest'
import { symbolCharacter, symbolText } from './symbols'

// Codes from 0xf000 to 0xf0ff lose 0xf000 first, so 0xf061 is looked up as 0x61; 0x2022 stays
// above 0xff and gives undefined.
test.each([
  ['Symbol', 0xf061, 'α'],
  ['Monotype Sorts', 0x6c, '●'],
  ['ITC Zapf Dingbats', 0xe4, '➤'],
  ['ZapfDingbats', 0xad, '②'],
  // Not the exact characters, which phones lack or draw as coloured pictures.
  ['Wingdings', 0x6c, '●'],
  ['wingdings', 0xf0e0, '→'],
  ['Symbol', 0xf094, '□'],
  ['Wingdings', 0x2022, undefined],
  ['Arial', 0x6c, undefined],
])('%s has %i as %s', (font, code, character) => {
  expect(symbolCharacter(font, code)).toBe(character)
})

test('a text is replaced as a whole or not at all', () => {
  expect([symbolText('Symbol', 'ab'), symbolText('Symbol', 'a漢'), symbolText('Arial', 'a')]).toEqual([
    'αβ',
    undefined,
    undefined,
  ])
})
