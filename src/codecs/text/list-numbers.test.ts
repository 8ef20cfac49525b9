/*
 * Checks list numbers by scheme, then Chinese numerals on their own.
 */
import { expect, test } from 'vitest'
import { chineseNumeral, formatAutonumber } from './list-numbers'

// Unknown schemes and numbers above 32767 come out as bare digits.
test.each([
  ['arabicPeriod', 3, '3. '],
  ['romanLcParenBoth', 14, '(xiv) '],
  ['romanUcPlain', 4000, 'MMMM'],
  ['alphaUcPlain', 28, 'AB'],
  ['alphaLcParenR', 26, 'z) '],
  ['ea1JpnChsDbPeriod', 3, '三． '],
  ['constructorPeriod', 3, '3'],
  ['arabicPeriod', 40_000, '40000'],
])('%s writes %i as %j', (scheme, number, text) => {
  expect(formatAutonumber(scheme, number)).toBe(text)
})

// A leading 一 is dropped before 十 only when nothing precedes it: 十五, but 一万零一十五.
test.each([
  [10, '十'],
  [15, '十五'],
  [105, '一百零五'],
  [110, '一百一十'],
  [1001, '一千零一'],
  [1010, '一千零一十'],
  [1100, '一千一百'],
  [10_015, '一万零一十五'],
  [12_345, '一万二千三百四十五'],
  [20_500, '二万零五百'],
])('%i in Chinese', (number, text) => {
  expect(chineseNumeral(number)).toBe(text)
})
