/*
 * Checks how loose input becomes a usable mask and how that mask is written into markup. The first
 * tests feed single regions, stamps, sources and colours to the normalizers; the later ones pass
 * raw masks to the two overlay functions, which normalize for themselves. Many cases vary one
 * shared box, so the value that differs is the one under test.
 */
import { expect, test } from 'vitest'
import {
  normalizePrintMask,
  normalizePrintMaskColor,
  normalizePrintMaskRegion,
  normalizePrintMaskStamp,
  safePrintStampSource,
} from './mask'
import { injectPrintMaskOverlays, renderPrintMaskOverlay } from './mask-overlay'

const box = { left: 10, top: 20, width: 30, height: 40 }
const png = 'data:image/png;base64,AAAA'

// Each pair is input and result. Numeric strings count for lengths but not for pageIndex. A box is
// cut at the page edge: left 80 leaves 20 of the width 30. Left 120 becomes 100 with width 0 and
// is still kept, whereas a width given as 0 refuses the region.
test.each([
  [box, box],
  [
    { ...box, left: '10', pageIndex: 2 },
    { ...box, pageIndex: 2 },
  ],
  [
    { ...box, left: 80 },
    { ...box, left: 80, width: 20 },
  ],
  [
    { ...box, left: 120, top: -5 },
    { ...box, left: 100, top: 0, width: 0 },
  ],
  [{ ...box, width: 0 }, undefined],
  [{ ...box, height: 'a' }, undefined],
  [{ ...box, pageIndex: -1 }, undefined],
  [{ ...box, pageIndex: '2' }, undefined],
  [{ ...box, pageIndex: null }, undefined],
  [null, undefined],
])('the region %j', (region, normalized) => {
  expect(normalizePrintMaskRegion(region)).toEqual(normalized)
})

test('stamps keep what can be used of them', () => {
  const normalize = (more: object) => normalizePrintMaskStamp({ ...box, src: png, ...more })
  expect(normalize({})).toEqual({ ...box, src: png, opacity: 1, rotate: 0 })
  // Opacity is limited to 1, a turn of −90 is stored as 270, and the alt text is trimmed.
  expect(normalize({ opacity: 2, rotate: -90, alt: ' paid ' })).toMatchObject({ opacity: 1, rotate: 270, alt: 'paid' })
  // Null counts as opacity 0, not as the default 1. An unreadable turn falls back to 0, and a
  // blank alt text is left out.
  expect(normalize({ opacity: null, rotate: 'a', alt: ' ' })).toEqual({ ...box, src: png, opacity: 0, rotate: 0 })
  expect(normalize({ src: 'javascript:a()' })).toBeUndefined()
  const sources = [png, 'blob:a', 'https://a.example', '/a', '../a', 'data:image/png,A', 'data:text/html;,a', 'a.png']
  // The order of the list matters: the first five are accepted, the last three refused, among them
  // a relative path without a leading slash or dots.
  expect(sources.filter(safePrintStampSource)).toEqual(sources.slice(0, 5))
})

test('covers are opaque, whatever colour is asked for', () => {
  const kept = ['red', '#fff', '#12345678', 'rgb(1, 2, 3)', 'hsla(120,50%,50%,.5)']
  expect([...kept, ' red '].map(normalizePrintMaskColor)).toEqual([...kept, 'red'])
  const refused = ['#12345', 'var(--a)', 'red;top:0', 'Transparent', 'none', 'inherit', 7, undefined]
  // The set folds eight results into one, so a single different answer would fail the test.
  expect(new Set(refused.map(normalizePrintMaskColor))).toEqual(new Set(['#000000']))
})

// All three entry points must agree that nothing is there; injecting then returns the markup
// unchanged.
test('a mask without anything usable is none', () => {
  for (const mask of [null, 'a', {}, { regions: 'a', stamps: [{}] }, { regions: [{ ...box, width: 0 }] }]) {
    expect(normalizePrintMask(mask)).toBeUndefined()
    expect(renderPrintMaskOverlay(mask)).toBe('')
    expect(injectPrintMaskOverlays('<p data-viewer-print-page-index="0">', mask)).toBe(
      '<p data-viewer-print-page-index="0">',
    )
  }
})

test('overlays write their texts safely', () => {
  // The quote in src would end its attribute if it were written as it is, so the expected text has
  // it as an entity.
  const stamp = { ...box, src: 'https://a.example/?a&b"', alt: '<b>', rotate: 90, opacity: 0.5 }
  expect(renderPrintMaskOverlay({ regions: [box], stamps: [stamp], color: 'red' })).toBe(
    '<div class="viewer-export-print-mask" aria-hidden="true"><div class="viewer-export-print-mask-block" ' +
      'style="left:10%;top:20%;width:30%;height:40%;background:red;"></div><img class="viewer-export-print-stamp" ' +
      'src="https://a.example/?a&amp;b&quot;" alt="&lt;b&gt;" draggable="false" ' +
      'style="left:10%;top:20%;width:30%;height:40%;opacity:0.5;transform:rotate(90deg);"/></div>',
  )
})

// Shows what counts as the start of page 7. A ">" inside quotes doesn't end a tag, names ignore
// case, and leading zeros are allowed. End tags, comments, text within another attribute and a tag
// that never closes don't count.
test.each([
  ['<p data-viewer-print-page-index="7">', true],
  ["<p title='>' DATA-viewer-print-page-index = '007' class=a>", true],
  ['<p data-viewer-print-page-index=7 data-viewer-print-page-index="7">', true],
  ['<!-- it\'s <a --><style>a::before{content:"<a\'"}</style><p data-viewer-print-page-index="7">', true],
  ['<p data-viewer-print-page-index=7>', false],
  ['<p data-viewer-print-page-index="7a">', false],
  ['<p data-viewer-print-page-index="8" data-viewer-print-page-index="7">', false],
  ['<p data-viewer-print-page-index="">', false],
  ['</p data-viewer-print-page-index="7">', false],
  ['<!-- <p data-viewer-print-page-index="7"> -->', false],
  ['<p title="data-viewer-print-page-index=\'7\'">', false],
  ['<p data-viewer-print-page-index="7', false],
])('covers go into the page that %j begins: %j', (html, isCovered) => {
  // The trailing letter shows that the overlay sits directly behind the start tag. The second
  // region names no page and must not turn up in the result.
  const covered = injectPrintMaskOverlays(`${html}a`, { regions: [{ ...box, pageIndex: 7 }, box] })
  // The page number isn't written into an overlay, so the same box without one renders the
  // expected text.
  const overlay = renderPrintMaskOverlay({ regions: [box] }, true)
  expect(covered).toBe(isCovered ? `${html}${overlay}a` : `${html}a`)
})
