/*
 * Checks the functions that turn untrusted values into markup text: escaping and font names by
 * exact output, numbers by a table, and colours and addresses by which samples come back
 * unchanged.
 */
import { expect, test } from 'vitest'
import { color, cssFont, escapeXml, imageUrl, linkUrl, n } from './safe'

test('texts can’t leave their place in markup', () => {
  expect(escapeXml('a\vb\0c\ud800<&>"\'😀')).toBe('a\nb\ufffdc\ufffd&lt;&amp;&gt;&quot;&#39;😀')
  expect(escapeXml(undefined)).toBe('')
  expect(cssFont("a'b\\c\n")).toBe("'a\\'b\\\\c', sans-serif")
  expect(cssFont(undefined)).toBe("'Arial', sans-serif")
})

// Rounding -0.00004 gives negative zero, which prints as "0"; 1e305 times 10000 overflows to
// Infinity, so the number is printed unscaled.
test.each([
  [1.23456, '1.2346'],
  [-0.00004, '0'],
  [1e21, '1e+21'],
  [1e305, '1e+305'],
  [Number.NaN, '0'],
  ['12', '0'],
  [undefined, '0'],
])('%j as a number is %s', (value, text) => {
  expect(n(value)).toBe(text)
})

test('colours and addresses pass only in forms that do no harm', () => {
  // A check accepts a value by returning it unchanged, so each list must hold its accepted samples
  // first, where the slice expects them.
  const accepted = <Value>(check: (value: unknown) => unknown, values: Value[]) =>
    values.filter(value => check(value) === value)
  const colors = ['#FFF', '#12345678', 'NONE', 'transparent', 'red', 'rgb(0,0,0)', ' #fff', '#ff', 'url(#a)']
  expect(accepted(color, colors)).toEqual(colors.slice(0, 4))
  const pictures = [
    'blob:x',
    'data:image/PNG;base64,AA',
    'data:image/png,AA',
    'data:text/html;base64,AA',
    'https://a/b.png',
  ]
  expect(accepted(imageUrl, pictures)).toEqual(pictures.slice(0, 2))
  const links = [
    'HTTPS://a',
    'tel:1',
    '#slidor-next',
    'javascript:alert(1)',
    'java\nscript:1',
    'https://a b',
    'slides/next',
  ]
  expect(accepted(linkUrl, links)).toEqual(links.slice(0, 3))
})
