/*
 * Runs tables of values through the checks for links, resource addresses and inline styles. In the
 * first two tables a row gives a value, its result without a policy and its result under 'allow';
 * undefined means that the value is refused. The style table expects a plain yes or no.
 */
import { expect, test } from 'vitest'
import { isSafeInlineCss } from './inline-css'
import { resolveDocumentLink, resolveResourceUrl } from './link-policy'

const png = 'data:image/png;base64,AAAA'

// Bookmark names work with or without quotes, but one that starts with a digit or runs to 41
// characters is refused. The newline in 'ht\ntps' is dropped and the link kept under 'allow',
// while the tab in 'java\tscript' saves nothing.
test.each([
  // value, blocked, allowed
  ['#a', '#a', '#a'],
  ['\\l "Chapter_1"', '#Chapter_1', '#Chapter_1'],
  ['\\L Chapter_1 ', '#Chapter_1', '#Chapter_1'],
  ['\\l "1st"', undefined, undefined],
  [`\\l ${'a'.repeat(41)}`, undefined, undefined],
  ['https://a.example/b', undefined, 'https://a.example/b'],
  ['mailto:a@b.example', undefined, 'mailto:a@b.example'],
  ['../notes.html', undefined, '../notes.html'],
  ['//a.example', undefined, undefined],
  ['C:\\notes.doc', undefined, undefined],
  ['java\tscript:alert(1)', undefined, undefined],
  ['ht\ntps://a.example', undefined, 'https://a.example'],
  [undefined, undefined, undefined],
])('the link %j', (value, blocked, allowed) => {
  expect(resolveDocumentLink(value)).toBe(blocked)
  expect(resolveDocumentLink(value, 'allow')).toBe(allowed)
})

test.each([
  [png, png, png],
  ['#shape', '#shape', '#shape'],
  ['blob:https://a.example/1', 'blob:https://a.example/1', 'blob:https://a.example/1'],
  ['data:image/svg+xml;base64,AAAA', undefined, undefined],
  ['https://a.example/b.png', undefined, 'https://a.example/b.png'],
  ['b.png', undefined, 'b.png'],
  ['//a.example/b.png', undefined, undefined],
  ['file:///etc/hosts', undefined, undefined],
])('the resource %j', (value, blocked, allowed) => {
  expect(resolveResourceUrl(value)).toBe(blocked)
  expect(resolveResourceUrl(value, 'allow')).toBe(allowed)
})

// The escape \75 is a CSS spelling of u. In the row with quotes, the comment marks lie inside
// strings, so taking them for a comment would hide the url between them.
test.each([
  ['color: red; margin: 0 auto', true],
  ['background: linear-gradient(red, blue)', true],
  ['background: url(x.png)', false],
  ['background: \\75 rl(x.png)', false],
  ['background: u\\rl (x.png)', false],
  ['background: ur/**/l(x.png)', false],
  ['font-family: "/*"; background: url(x.png); quotes: "*/"', false],
  ['background: -webkit-image-set("x.png" 1x)', false],
  ['width: expression(alert(1))', false],
  ['behavior : x', false],
])('the inline style %j', (css, isSafe) => {
  expect(isSafeInlineCss(css)).toBe(isSafe)
})
