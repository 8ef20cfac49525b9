import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { findZoomProvider, type RenderContext } from '../../viewer'
import { renderWordText } from './word-text'

let target: HTMLElement
beforeEach(() => {
  target = document.createElement('div')
  target.style.cssText = 'width:422px;height:600px'
  document.body.replaceChildren(target)
})
afterEach(() => document.body.replaceChildren())

const context = {
  options: {},
  registerExportAdapter: vi.fn(),
  registerThumbnailAdapter: vi.fn(),
} as unknown as RenderContext

const show = (text: string, kind: 'html' | 'text') =>
  renderWordText(new TextEncoder().encode(text).buffer as ArrayBuffer, target, kind, context)

const sheets = () => [...target.querySelectorAll('.zelvo-page')]

test('plain text shows as it was typed, fitted to the view', async () => {
  const view = await show('a <b>\n\tc', 'text')
  expect(target.querySelector('pre')!.textContent).toBe('a <b>\n\tc')
  expect(findZoomProvider(target)!.getState().scale).toBeCloseTo(374 / 794, 3)
  await view.unmount!()
  expect([target.childNodes.length, target.className]).toEqual([0, ''])
})

test('a web page keeps its simple styles, for itself only, and runs and loads nothing', async () => {
  const styles = `<style>
    .note, table td { color: rgb(1, 2, 3) }
    a:hover { color: red }
    .far { background: url(https://a.example/1) }
    @media print { p { color: red } }
  </style>`
  document.body.append(Object.assign(document.createElement('p'), { className: 'note' }))
  await show(
    `<html>${styles}<p class="note" onclick="x()">a</p><script>x()</script><img src="https://a.example/2"></html>`,
    'html',
  )
  expect(getComputedStyle(target.querySelector('.note')!).color).toBe('rgb(1, 2, 3)')
  expect(getComputedStyle(document.querySelector('body > .note')!).color).toBe('rgb(0, 0, 0)')
  expect(target.innerHTML).not.toMatch(/a\.example|onclick|x\(\)|:hover\{color: red/)
})

test('links lead to the named places of a web page', async () => {
  await show(`<html><a href="#end">go</a>${'<p>a</p>'.repeat(200)}<a name="end">end</a></html>`, 'html')
  target.querySelector<HTMLElement>('a[href]')!.click()
  const end = target.querySelector('a[name]')!
  await vi.waitFor(() => expect(end.getBoundingClientRect().bottom).toBeLessThan(600))
})

test('what a page break cuts goes on in the same looks on the next sheet', async () => {
  const rest = '<p style="break-before: page">c</p>'
  await show(`<html><style>.big { font-size: 40px }</style><div class="big"><p>a</p>${rest}</div></html>`, 'html')
  expect(sheets().map(sheet => sheet.textContent)).toEqual(['a', 'c'])
  expect(sheets().map(sheet => getComputedStyle(sheet.querySelector('p')!).fontSize)).toEqual(['40px', '40px'])
})

test.each<[string, string, 'html' | 'text', RegExp]>([
  ['a text without a line’s end', 'word '.repeat(60_000), 'text', /^(word ){60000}$/],
  ['thousands of paragraphs', `<html>${'<p>a</p>'.repeat(5000)}b`, 'html', /^a{5000}b$/],
  ['a paragraph without an end', `<html><p>${'<b>a</b>'.repeat(20_000)}`, 'html', /^a{20000}$/],
  ['elements in one another', `<html>${'<div>'.repeat(20_000)}a`, 'html', /^a$/],
  [
    'page breaks deep inside',
    `<html>${'<div>'.repeat(300)}${'<p style="break-before:page">a</p>'.repeat(300)}`,
    'html',
    /^a{300}$/,
  ],
])('%s shows to its end', async (_what, content, kind, expected) => {
  await show(content, kind)
  await vi.waitFor(() => expect(target.querySelector('.zelvo-stage')!.textContent).toMatch(expected), 20_000)
})

test('of elements that no page can hold the beginning shows', async () => {
  // Every letter stands in all formats that nobody ended.
  const formats = Array.from({ length: 80 }, (_, index) => `<font size=${index}>`)
  await show(`<html><p>${formats.join('')}${'<p>a'.repeat(100_000)}`, 'html')
  await vi.waitFor(() => expect(target.querySelector('[role="alert"]')).not.toBeNull(), 20_000)
  expect(target.querySelector('.zelvo-stage')!.textContent).toMatch(/^a{1000}/)
})
