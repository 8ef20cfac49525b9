/*
 * Checks the print styles by looking for fragments of their text, and the rounding of lengths that
 * also decides which pages count as different.
 */
import { expect, test } from 'vitest'
import { cssPx, printPageCss } from './print-page'

const [portrait, landscape] = [
  { width: 794, height: 1123 },
  { width: 1123, height: 794 },
]

test('paper follows the pages, each on its own where they differ', () => {
  // 794.0001 rounds to 794px, so both pages count as alike; 794 / 96 gives the 8.2708in.
  const alike = printPageCss({ selector: '.a', ...portrait, pages: [portrait, { width: 794.0001, height: 1123 }] })
  expect(alike).toContain('@page{size:8.2708in 11.6979in;margin:0}')
  expect(alike).not.toContain('@page paxel')
  const mixed = printPageCss({ selector: '.a', ...portrait, pages: [portrait, landscape] })
  expect(mixed).toContain('@page paxel-print-page-1{size:1123px 794px;margin:0}')
  expect(mixed).toContain('.a[data-viewer-print-page-index="1"]{page:paxel-print-page-1;')
  // Under 'min' a page's height is auto, so differing sizes still get no named pages.
  expect(printPageCss({ selector: '.a', ...portrait, heightMode: 'min', pages: [portrait, landscape] })).not.toContain(
    '@page paxel',
  )
})

test('lengths are written with three decimals at most', () => {
  expect([793.7007874, 816, 0, -1, Number.NaN].map(cssPx)).toEqual(['793.701px', '816px', '0px', '0px', '0px'])
})
