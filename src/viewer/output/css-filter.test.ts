/*
 * Feeds style text to the export filter and compares what comes out. The tables follow its
 * possible outcomes: text returned untouched, single functions replaced by none, and text dropped
 * whole. The last table holds input where strings, comments or escapes could make the filter lose
 * its place.
 */
import { expect, test } from 'vitest'
import { sanitizeExportCss } from './css-filter'

/**
 * The filter goes by the media type and the semicolon after it; the payload doesn't matter.
 */
const png = 'data:image/png;base64,AAAA'
/**
 * Encoding turns the markup's double quotes into %22, so they can't end the CSS string around the
 * address.
 */
const drawing = (markup: string) => `url("data:image/svg+xml,${encodeURIComponent(markup)}")`

test.each([
  `p{color:red;margin:0 auto}`,
  `p{background:url(${png})}`,
  `p{background:url( "${png}" )}`,
  `p{background:url(blob:https://a.example/1) , url('#shade')}`,
  `@font-face{src:url(data:font/woff2;base64,AAAA) format("woff2")}`,
  `/* @import url(x) */ p::after{content:"@import 'a'; url(https://a.example)"}`,
  `@importer{} .curl (a){}`,
  `p{background:${drawing('<svg xmlns="http://www.w3.org/2000/svg"><path fill="url(#a)"/></svg>')}}`,
  `p{background:${drawing(`<svg><image href="${png}"/></svg>`)}}`,
  `.w-1\\/2{width:50%} .a\\:b{content:"\\201c"}`,
  '',
])('%j stays as it is', css => {
  expect(sanitizeExportCss(css)).toBe(css)
})

test.each([
  ['p{background:url(https://a.example/1) red}', 'p{background:none red}'],
  ['p{background:URL( "../a.png" );color:red}', 'p{background:none;color:red}'],
  ['p{background:url(data:image/png,AAAA)}', 'p{background:none}'],
  ['p{background:url(data:image/svg+xml;base64,AAAA)}', 'p{background:none}'],
  ['p{background:/**/url(a.png)}', 'p{background:/**/none}'],
  ['p{background:-webkit-image-set("https://a.example" 1x, url(b) 2x)}', 'p{background:none}'],
  ['p{--a:"https://a.example";background:image-set(var(--a) 1x)}', 'p{--a:"https://a.example";background:none}'],
  [`p{background:${drawing('<svg><script>a()</script></svg>')}}`, 'p{background:none}'],
  [`p{background:${drawing('<svg onload="a()"/>')}}`, 'p{background:none}'],
  [`p{background:${drawing('<svg><image href="https://a.example"/></svg>')}}`, 'p{background:none}'],
  [`p{background:${drawing('<svg><path fill="url(a#b)"/></svg>')}}`, 'p{background:none}'],
])('%j becomes %j', (css, cleaned) => {
  // Only the function gives way to none; neighbouring values, declarations and comments stay. An
  // image-set goes even when its address is hidden behind a variable.
  expect(sanitizeExportCss(css)).toBe(cleaned)
})

test.each([
  '@import "https://a.example";p{color:red}',
  '@IMPORT url(a);',
  '@\\69mport "a";',
  'p{background:u\\72l(https://a.example)}',
  `p{background:url(${png})} q{background:u\\72l(https://a.example)}`,
  'p{background:ur/**/l(https://a.example)}',
  'p{background:image-\\73 et("https://a.example" 1x)}',
  'p{background:url(https://a.example',
])('%j goes as a whole', css => {
  // In a name, \72 stands for r, so u\72l means url. Such spelling empties the whole result, even
  // when a harmless rule comes first.
  expect(sanitizeExportCss(css)).toBe('')
})

// What browsers read as the end of a string or an address, the filter must not read over.
test.each([
  'p{content:"a\n;background:url(https://a.example)}/*"*/',
  'p{background:url(#a"b);background:url(https://a.example);quotes:"c"}',
  'p{background:url(#/*);background:url(https://a.example)}',
  'p{background:url("#a" url(https://a.example))}',
  'p{width:\\22;background:url(https://a.example);\\22}',
  'p{width:\\22 ;background:u\\72l(https://a.example);\\22}',
  'p{background:url(#/*);background:u\\72l(https://a.example)}',
])('no address hides in %j', css => {
  // Asks only that the address is gone, since some of these inputs lose one function and others
  // come back empty.
  expect(sanitizeExportCss(css)).not.toContain('a.example')
})
