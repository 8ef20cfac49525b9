/*
 * Checks `formatNumber` against a table in which each row holds a format name, the numbers to
 * write and the expected texts in the same order.
 */
import { expect, test } from 'vitest'
import { formatNumber } from './number-formats'

// Some rows cover fallbacks to plain digits: 21 is past the last circled number, "of the future"
// is an unknown name, and 1,000,000 is too large for letters.
test.each([
  ['decimal', [1, 10, 0], ['1', '10', '0']],
  ['decimalZero', [7, 12], ['07', '12']],
  ['lowerRoman', [4, 1999], ['iv', 'mcmxcix']],
  ['upperLetter', [1, 26, 27, 54], ['A', 'Z', 'AA', 'BBB']],
  ['ordinal', [1, 2, 3, 11, 112, 123], ['1st', '2nd', '3rd', '11th', '112th', '123rd']],
  ['ordinalText', [1, 12, 20, 21], ['First', 'Twelfth', 'Twentieth', 'Twenty-first']],
  ['cardinalText', [110, 342], ['One hundred ten', 'Three hundred forty-two']],
  [
    'chineseCountingThousand',
    [5, 10, 15, 20, 105, 110, 2030],
    ['五', '十', '十五', '二十', '一百零五', '一百一十', '二千零三十'],
  ],
  ['ideographTraditional', [1, 10], ['甲', '癸']],
  ['decimalEnclosedCircle', [1, 20, 21], ['①', '⑳', '21']],
  ['0001', [7, 12345], ['0007', '12345']],
  ['none', [5], ['']],
  ['of the future', [5], ['5']],
  ['lowerLetter', [1_000_000], ['1000000']],
])('numbers as %s', (format, values, texts) => {
  expect(values.map(value => formatNumber(value, format))).toEqual(texts)
})
