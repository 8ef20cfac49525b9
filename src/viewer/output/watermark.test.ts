/*
 * Checks the tile's markup and the overlay's style as plain strings, without drawing anything.
 */
import { expect, test } from 'vitest'
import type { WatermarkOptions } from '../contract'
import { watermarkOverlayStyle, watermarkTileSvg } from './watermark'

// Numbers out of range are clamped: gapX 50 becomes 96, while gapY '300' is a string, so the
// fallback 180 stands. A height of 1 becomes 24, which puts the picture's top at 90 - 12 = 78.
test.each([
  [{ text: 'a' }, /^<svg [^>]*width="260" height="180"[^>]*><g opacity="0.18" transform="rotate\(-24 130 90\)"><text /],
  [
    { text: 'a', gapX: 50, gapY: '300' as never, opacity: 1, rotate: -90 },
    /width="96" height="180".*"0.8".*rotate\(-75 /,
  ],
  [{ text: 'a', image: 'data:a', width: 500, height: 1 }, /<image href="data:a" x="0" y="78" width="260" height="24"/],
  [{ text: '<b> & "c"\u0000\ud800' }, /font-weight="700">&lt;b&gt; &amp; &quot;c&quot;<\/text>/],
] satisfies [WatermarkOptions, RegExp][])('the tile of %j', (options, tile) => {
  expect(watermarkTileSvg(options)).toMatch(tile)
})

test('only a text or a picture makes a watermark', () => {
  const empty = [undefined, null, false, 'text', {}, { text: '' }, { enabled: false, text: 'a' }]
  expect(empty.map(option => watermarkOverlayStyle(option as WatermarkOptions))).toEqual(empty.map(() => ''))
  expect(decodeURIComponent(watermarkOverlayStyle(true))).toContain('>Korvel Viewer</text>')
})
