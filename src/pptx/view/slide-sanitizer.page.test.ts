/*
 * Sends markup and style sheets through the sanitizer in a real document and compares the text
 * that comes out. What may stay has to return unchanged, and what would load or run something has
 * to be gone.
 */
import { expect, test } from 'vitest'
import { scopeGlobalCss } from './slide-css'
import { createSlideSanitizer } from './slide-sanitizer'

const { sanitizeSlide, sanitizeStyle } = createSlideSanitizer(document, 'unsafe')
const png = 'data:image/png;base64,AAAA'
/**
 * The sanitizer answers the first element only, so a wrapper holds samples with several.
 */
const clean = (markup: string) => sanitizeSlide(`<div>${markup}</div>`).innerHTML

test('slides keep what they carry along', () => {
  const kept = [
    `<img src="${png}">`,
    '<img src="blob:https://a.example/1">',
    `<video poster="${png}" data-pptx-media-id="a" controls=""></video>`,
    '<svg><defs><linearGradient id="pptx-a"></linearGradient></defs><path d="M0 0" fill="url(#pptx-a)" marker-end="url(#pptx-b)"></path></svg>',
    '<a href="https://a.example" target="_blank" rel="noopener noreferrer">a</a>',
    '<span style="font-family: &quot;A B&quot;; color: red;">a</span>',
  ]
  // Compared as serialized text, so the samples are written as the browser writes them, down to
  // the last semicolon.
  for (const markup of kept) expect(clean(markup)).toBe(markup)
})

test('slides run nothing and load nothing', () => {
  const hostile = [
    '<script>alert(1)</script><iframe src="https://a.example"></iframe><p onclick="alert(1)">a</p>',
    '<img src="https://a.example/1" srcset="https://a.example/2 2x"><img src="a.png"><video poster="https://a.example/3"></video>',
    '<svg><image href="https://a.example/4"></image><rect fill="url(https://a.example/5)"></rect></svg>',
    '<a href="javascript:alert(1)">a</a>',
    '<p style="background: url(https://a.example/6)">a</p><p style="background: u\\72l(https://a.example/7)">a</p>',
  ]
  expect(hostile.map(clean).join()).not.toMatch(/a\.example|alert|a\.png/)
  expect(clean('<p style="position: fixed; --a: b; color: red">a</p>')).toBe('<p style="color: red;">a</p>')
})

test('only classes of the worker’s own enter the page, confined to slides', () => {
  const scope = (css: string) => scopeGlobalCss(css, sanitizeStyle)
  // The second rule loses its one declaration and leaves no empty rule behind.
  expect(scope(' ._css_1{color:red;}\n ._tbl_cell_css_2{filter:url(https://a.example/8#f)}\n')).toBe(
    '.korvel-pptx-content ._css_1 { color: red; }',
  )
  // The second sample begins with a good rule, which is refused together with the rest.
  for (const css of ['body{color:red}', '._css_1{color:red} @import "a"', '._css_1 p{color:red}', '._css_1{a{b}}']) {
    expect(scope(css)).toBe('')
  }
})
