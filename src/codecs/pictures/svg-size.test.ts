/*
 * Checks which SVG texts count as light enough for a web view to draw. The helpers build short
 * texts that unfold into huge work, and `isBearable` hands them over as UTF-8 bytes. One table
 * holds what must be accepted, the other what must be refused. The last test goes a step further
 * and looks at the picture that documents get for a refused drawing.
 */
import { expect, test } from 'vitest'
import { isBearableSvg } from './svg-size'
import { toWebPicture } from './web-picture'

const svg = (content: string, before = '') =>
  `${before}<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`
const isBearable = (text: string) => isBearableSvg(new TextEncoder().encode(text))
const nested = (tag: string, depth: number) => `<${tag}>`.repeat(depth) + `</${tag}>`.repeat(depth)
/**
 * 18,000 letters that open 9000 blocks and close none of them.
 */
const endless = svg(`<style>${'p{'.repeat(9000)}</style>`)
const nestedColor = `${'rgb(from '.repeat(20_000)}red${' r g b)'.repeat(20_000)}`
/**
 * Group a1 shows a0 ten times, a2 shows a1 ten times, and so on: 2 levels make 100 copies of a0, 9
 * levels a thousand million.
 */
const uses = (levels: number) =>
  Array.from({ length: levels }, (_, level) => {
    return `<g id="a${level + 1}">${`<use xlink:href="#a${level}"/>`.repeat(10)}</g>`
  }).join('')
/** Parts that hold ten others each. */
const chain = (tag: string, other: string) =>
  Array.from({ length: 9 }, (_, level) => {
    // `other` has to end inside an open "url(#a", which the level number completes. The first
    // level points to a0, which the chain doesn't define and which counts as nothing.
    return `<${tag} id="a${level + 1}">${`${other}${level})"/>`.repeat(10)}</${tag}>`
  }).join('')

// The group that uses itself passes because a reference back into what is being counted adds
// nothing. 100 nested groups stay below the limit of 200.
test.each([
  svg('<style>.a{fill:red}@media print{.a{fill:blue}}</style><path class="a" d="M0 0"/>'),
  svg(`<g id="a0"><path/></g>${uses(2)}<use href="#a2"/><g id="b"><use href="#b"/></g>`),
  svg('<g/>', '<?xml version="1.0"?><!DOCTYPE svg [<!ENTITY ns "http://a.example/1.0/">]>'),
  svg(nested('g', 100)),
  svg(`<image href="data:image/svg+xml;base64,${btoa(svg('<g/>'))}"/>`),
  svg(`<image href="data:image/svg+xml,${svg('').replace(/"/g, "'").replace(/</g, '%3C')} 100%"/>`),
  svg('<text style="&st0;">&nbsp;</text>', '<!DOCTYPE svg [<!ENTITY st0 "font:9px \'A\'"><!ENTITY nbsp "&#160;">]>'),
  svg(
    `<marker id="m"><path/></marker><g marker-end="url(#m)">${'<path marker-mid="url(#m)" d="M1 2h3"/>'.repeat(99)}</g>`,
  ),
])('%.90s… can be drawn', text => expect(isBearable(text)).toBe(true))

// Several rows hide the same 9000 open blocks: in base64, in percent codes, behind a tab within
// the address, or in declared entities.
test.each([
  endless,
  svg(nested('g', 900)),
  svg(`<path fill="${nestedColor}"/>`),
  svg(`<g id="a0"><path/></g>${uses(9)}<use href="#a9"/>`),
  svg(`<style>${'&a;'.repeat(9000)}</style>`, '<!DOCTYPE svg [<!ENTITY a "p{p{">]>'),
  svg(`<image href="data:image/svg+xml;base64,${btoa(endless)}"/>`),
  svg(`<image href="data:image/svg+xml,${encodeURIComponent(endless)}"/>`),
  svg(`<image href="da&#9;ta:image/svg+xml,${encodeURIComponent(endless)}"/>`),
  svg(`<g style="background:url('data:image/svg+xml;base64,${btoa(endless)}')"/>`),
  svg(`<style>@import "data:text/css,${'p%7B'.repeat(9000)}"</style>`),
  svg('<g/>', `<?xml-stylesheet href="data:text/css,${'p%7B'.repeat(9000)}"?>`),
  svg(`<style>a{b:\\75 rl(/*)}${'p{'.repeat(9000)}</style>`),
  svg(`<g id="a0"><path/></g>${uses(9)}<use href="&a;"/>`, '<!DOCTYPE svg [<!ENTITY a "#a9">]>'),
  svg('<path/>', `<!DOCTYPE svg [<!ATTLIST path fill CDATA "${nestedColor}">]>`),
  `<!DOCTYPE svg [<?a ]><svg><![CDATA[ ?>]>${svg(`<style>${'p{'.repeat(9000)}</style><!--]]>--></svg>`)}`,
  svg(chain('pattern', '<path fill="url(#a')),
  svg(chain('mask', '<path mask="url(#a')),
  svg(chain('marker', '<path d="M0 0h1h1h1h1h1h1" style="marker-mid:url(#a')),
  svg(`<text>a${'\u0301'.repeat(9000)}</text>`),
])('%.90s… would take the page with it', text => expect(isBearable(text)).toBe(false))

test('documents get a blank drawing in place of such a one, and nothing to fall back on', () => {
  const { bytes } = toWebPicture(new TextEncoder().encode(endless), 'image/svg+xml')!
  expect(new TextDecoder().decode(bytes)).toMatch(/^<svg [^>]*\/>$/)
})
