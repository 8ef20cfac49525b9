/*
 * Draws text and markup through renderWordText into an element of a real page and checks what a
 * reader would get: text, computed styles, pictures and zoom. Show turns a string into UTF-8 bytes
 * and hands them to showBytes; tests about other encodings call showBytes themselves. A new target
 * is put into the body before each test and taken out after it, since layout and computed styles
 * need an attached element. What arrives only after renderWordText has resolved is awaited with
 * vi.waitFor.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { findZoomProvider, type RenderContext } from '../../viewer'
import { renderWordText } from './word-text'

let target: HTMLElement
beforeEach(() => {
  target = document.createElement('div')
  // The plain text test counts on this width: it expects a scale of 374 / 794, about 0.471, where
  // 374 is 48 less than the 422 set here.
  target.style.cssText = 'width:422px;height:600px'
  document.body.replaceChildren(target)
})
afterEach(() => document.body.replaceChildren())

/**
 * The cast lets a few fields stand for a whole context. There is no signal among them, so nothing
 * can abort a reading.
 */
const context = {
  options: {},
  registerExportAdapter: vi.fn(),
  registerThumbnailAdapter: vi.fn(),
} as unknown as RenderContext

/**
 * The copy has a buffer that holds just these bytes from its start, even where the array given is
 * a view into a larger one.
 */
const showBytes = (bytes: Uint8Array, kind: 'html' | 'text') =>
  renderWordText(bytes.slice().buffer as ArrayBuffer, target, kind, context)
const show = (text: string, kind: 'html' | 'text') => showBytes(new TextEncoder().encode(text), kind)

const sheets = () => [...target.querySelectorAll('.zelvo-page')]

test('plain text shows as it was typed, fitted to the view', async () => {
  const view = await show('a <b>\n\tc', 'text')
  expect(target.querySelector('pre')!.textContent).toBe('a <b>\n\tc')
  expect(findZoomProvider(target)!.getState().scale).toBeCloseTo(374 / 794, 3)
  // Unmounting has to leave the target as it was found, without children and without class names.
  await view.unmount!()
  expect([target.childNodes.length, target.className]).toEqual([0, ''])
})

test('the page of a web app, sent in place of a document, is refused', async () => {
  const page =
    '<!doctype html><html><body><noscript>b</noscript><div id="root"></div><script>x()</script></body></html>'
  await expect(show(page, 'html')).rejects.toThrow('check the file source')
  // One letter inside the root element makes the same markup a page worth showing, so neither the
  // script nor the noscript text counts as content.
  await show(page.replace('</div>', 'a</div>'), 'html')
})

test('a zoom that is restored while the view is hidden holds once that shows', async () => {
  target.style.cssText = 'width:900px;height:600px;display:none'
  await show('a', 'text')
  const zoom = findZoomProvider(target)!
  await zoom.setZoom(1.3)
  target.style.display = ''
  // Three frames give layout and its observers time to react to the new size, and a late fit to
  // the width would replace the 1.3.
  for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame)
  expect(zoom.getState().scale).toBe(1.3)
})

test('a web page keeps its simple styles, for itself only, and runs and loads nothing', async () => {
  const styles = `<style>
    .note, table td { color: rgb(1, 2, 3) }
    a:hover { color: red }
    .far { background: url(https://a.example/1) }
    @media print { p { color: red } }
  </style>`
  // This paragraph has the same class but stands outside the target, so it would turn the page's
  // colour if the rules reached beyond their view.
  document.body.append(Object.assign(document.createElement('p'), { className: 'note' }))
  await show(
    `<html>${styles}<p class="note" onclick="x()">a</p><script>x()</script><img src="https://a.example/2"></html>`,
    'html',
  )
  expect(getComputedStyle(target.querySelector('.note')!).color).toBe('rgb(1, 2, 3)')
  expect(getComputedStyle(document.querySelector('body > .note')!).color).toBe('rgb(0, 0, 0)')
  expect(target.innerHTML).not.toMatch(/a\.example|onclick|x\(\)|:hover\{color: red/)
})

/**
 * With two levels instead of 20,000 this reads "rgb(from rgb(from red r g b) r g b)".
 */
const nestedColor = `${'rgb(from '.repeat(20_000)}red${' r g b)'.repeat(20_000)}`

// Each markup stands before one plain paragraph, and the letter in that paragraph must be the only
// text in the stage.
test.each([
  ['rules within rules', `<style>${'p{'.repeat(9000)}</style>`],
  ['rules whose ends are none', `<STYLE type="text/css">${'p{a:"}";b:url(});'.repeat(9000)}</STYLE>`],
  ['colours within colours', `<p/style = "color:${nestedColor}"></p>`],
  ['them in a drawing', `<svg><g fill="${nestedColor}"><path d="M0 0h9v9"/></g></svg>`],
  ['attributes', `<i ${Array.from({ length: 50_000 }, (_, index) => `a${index}`).join(' ')}></i>`],
])('thousands of %s neither crash the web view nor keep it busy', async (_, markup) => {
  await show(`${markup}<p>a</p>`, 'html')
  expect(target.querySelector('.zelvo-stage')!.textContent!.trim()).toBe('a')
})

const archive = `MIME-Version: 1.0
Content-Type: multipart/related;
 boundary="next"

For programs that don't know archives.
--next
Content-Type: text/html; charset=windows-1251
Content-Transfer-Encoding: quoted-printable
Content-Location: file:///C:/a/b.htm

<html><p>=CF=F0=E8=
=E2=E5=F2</p><img src=3D"b_files/1.png"><img src=3D"cid:2">
--next
Content-Type: image/png
Content-Transfer-Encoding: base64
Content-Location: file:///C:/a/b_files/1.png
Content-ID: <2>

iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJ
RU5ErkJggg==
--next--`

test('a web page saved as one file shows its text and its pictures', async () => {
  await show(archive.replace(/\n/g, '\r\n'), 'html')
  expect(target.querySelector('.zelvo-stage')!.textContent!.trim()).toBe('Привет')
  const pictures = [...target.querySelectorAll('img')]
  // A picture has a natural width of 0 until it is loaded, so the check repeats until both show
  // their one pixel.
  await vi.waitFor(() => expect(pictures.map(({ naturalWidth }) => naturalWidth)).toEqual([1, 1]))
})

test('a web page is read in the encoding that it names', async () => {
  const page = '<html><meta http-equiv=Content-Type content="text/html; charset=windows-1252"><p>caf\xe9 \x96'
  // Each character becomes one byte, where TextEncoder would write two. The lone E9 is no valid
  // UTF-8, and 96 is a dash in windows-1252 but a control character in Latin-1.
  await showBytes(
    Uint8Array.from(page, letter => letter.charCodeAt(0)),
    'html',
  )
  expect(target.querySelector('p')!.textContent).toBe('café –')
})

test.each([
  ['with colours of its own lies on white paper', 'windowtext;background:yellow', 'rgb(255, 255, 255)', 'rgb(0, 0, 0)'],
  ['in black alone lies on dark paper', '#000000', 'rgb(22, 27, 34)', 'rgb(230, 237, 243)'],
])('in the dark theme, a web page %s', async (_what, color, ...expected) => {
  document.body.dataset.viewerTheme = 'dark'
  // Under a dark scheme "windowtext" would be a light colour, so the black that the first case
  // expects shows that white paper brings its own scheme.
  target.style.colorScheme = 'dark'
  await show(`<html><p><span style="color:${color}">a</span></html>`, 'html')
  const { backgroundColor } = getComputedStyle(target.querySelector('.zelvo-root')!)
  const shown = [backgroundColor, getComputedStyle(target.querySelector('span')!).color]
  expect(shown).toEqual(expected)
  delete document.body.dataset.viewerTheme
})

test('links lead to the named places of a web page', async () => {
  // Two hundred paragraphs push the named place below the 600 pixels of the view, so only
  // scrolling can bring it in.
  await show(`<html><a href="#end">go</a>${'<p>a</p>'.repeat(200)}<a name="end">end</a></html>`, 'html')
  target.querySelector<HTMLElement>('a[href]')!.click()
  const end = target.querySelector('a[name]')!
  await vi.waitFor(() => expect(end.getBoundingClientRect().bottom).toBeLessThan(600))
})

test('what a page break cuts goes on in the same looks on the next sheet', async () => {
  // The break lies on a child of the styled element, so that element has to be there on both
  // sheets for the second paragraph to keep its 40 pixels.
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
  // The patterns are anchored at both ends, so a piece that is lost or shown twice fails. Content
  // may still be added after show resolves, hence the wait of up to 20 seconds.
  await vi.waitFor(() => expect(target.querySelector('.zelvo-stage')!.textContent).toMatch(expected), 20_000)
})
