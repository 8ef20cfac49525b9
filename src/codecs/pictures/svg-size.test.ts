import { expect, test } from 'vitest'
import { isBearableSvg } from './svg-size'
import { toWebPicture } from './web-picture'

const svg = (content: string, before = '') =>
  `${before}<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`
const isBearable = (text: string) => isBearableSvg(new TextEncoder().encode(text))
const nested = (tag: string, depth: number) => `<${tag}>`.repeat(depth) + `</${tag}>`.repeat(depth)
const endless = svg(`<style>${'p{'.repeat(9000)}</style>`)
const nestedColor = `${'rgb(from '.repeat(20_000)}red${' r g b)'.repeat(20_000)}`
const uses = (levels: number) =>
  Array.from({ length: levels }, (_, level) => {
    return `<g id="a${level + 1}">${`<use xlink:href="#a${level}"/>`.repeat(10)}</g>`
  }).join('')

test.each([
  svg('<style>.a{fill:red}@media print{.a{fill:blue}}</style><path class="a" d="M0 0"/>'),
  svg(`<g id="a0"><path/></g>${uses(2)}<use href="#a2"/><g id="b"><use href="#b"/></g>`),
  svg('<g/>', '<?xml version="1.0"?><!DOCTYPE svg [<!ENTITY ns "http://a.example/1.0/">]>'),
  svg(nested('g', 100)),
  svg(`<image href="data:image/svg+xml;base64,${btoa(svg('<g/>'))}"/>`),
])('%.90s… can be drawn', text => expect(isBearable(text)).toBe(true))

test.each([
  endless,
  svg(nested('g', 900)),
  svg(`<path fill="${nestedColor}"/>`),
  svg(`<g id="a0"><path/></g>${uses(9)}<use href="#a9"/>`),
  svg('<style>&a;</style>', '<!DOCTYPE svg [<!ENTITY a "p{p{">]>'),
  svg(`<image href="data:image/svg+xml;base64,${btoa(endless)}"/>`),
  svg(`<image href="data:image/svg+xml,${encodeURIComponent(endless)}"/>`),
])('%.90s… would take the page with it', text => expect(isBearable(text)).toBe(false))

test('documents get a blank drawing in place of such a one, and nothing to fall back on', () => {
  const { bytes } = toWebPicture(new TextEncoder().encode(endless), 'image/svg+xml')!
  expect(new TextDecoder().decode(bytes)).toMatch(/^<svg [^>]*\/>$/)
})
