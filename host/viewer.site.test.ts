/*
 * Runs the built viewer in a real browser and judges it by what a host app can see, mostly the
 * page title, which turns to office-ready or office-error. One browser context serves nearly all
 * tests. A test puts its document into host.options.document and then opens the viewer's address,
 * in that order, because the page asks the host for the document while it starts. The host holds
 * one document at a time, so these tests must not run side by side.
 */
import { readFileSync } from 'node:fs'
import { strToU8, zipSync } from 'fflate'
import type { BrowserContext } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { docOf, text } from '../src/word/doc/test-doc'
import { samplePdf, textPages } from './sample-pdf.mjs'
import { settledTitle, useSite, watchOutside } from './test-site'

// The page as the host app ships it, under its own content security policy.
const welcome = readFileSync(new URL('./welcome.docx', import.meta.url))

const site = useSite()
/**
 * Both are filled in beforeAll. The tables of test.each are evaluated before that, so only test
 * bodies and helpers called from them may use these.
 */
let context: BrowserContext
let host: (typeof site)['host']
beforeAll(async () => {
  context = await site.browser.newContext()
  host = site.host
})

/** Opens a document as the app does, and answers what the app and the reader learn. */
const open = async (name: string | undefined, bytes?: Uint8Array, locale?: string) => {
  // Missing bytes leave the host without a document, but an empty Uint8Array is still an object
  // and thus counts as a document of length 0. The error tests below need both cases.
  host.options.document = name === undefined || !bytes ? undefined : { name, bytes }
  const page = await context.newPage()
  // The watch starts before the page goes anywhere, so that the first load is covered too.
  const outside = watchOutside(page, site)
  const address = name === undefined ? `${host.origin}/office/index.html` : host.viewerAddress(locale)
  await page.goto(address)
  const title = await settledTitle(page)
  const shell = page.locator('#viewer .paxel-web-shell')
  // A page that failed may have no shell. Asking for its text right away would then wait until the
  // time ran out, so the count comes first.
  const text = (await shell.count()) ? await shell.innerText() : ''
  await page.close()
  return { title, text, outside }
}

/**
 * Packs the three parts that lead to a document's text: content types, the relationship to the
 * main part, and that part. The body goes in unescaped, so it must be well-formed XML that uses no
 * prefix but w.
 */
const docxOf = (body: string) =>
  zipSync({
    '[Content_Types].xml': strToU8(
      '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>',
    ),
    '_rels/.rels': strToU8(
      '<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="r1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>',
    ),
    'word/document.xml': strToU8(
      `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
    ),
  })

// An unescaped # would cut the address off at its fragment, and a bare % is no valid escape, so
// the second row fails if the name isn't encoded. The last row has old binary content under a
// .docx name, so the name alone can't decide how a file is read.
test.each([
  ['a Word document', 'report.docx', welcome, 'Welcome to Paxel'],
  ['a name that means something in an address', 'C# notes 100%.docx', welcome, 'Welcome to Paxel'],
  ['an empty document', 'empty.docx', docxOf('<w:p/>'), ''],
  ['an old Word document', 'old.doc', docOf([text('written long ago')]), 'written long ago'],
  ['an old Word document under a new name', 'old.docx', docOf([text('written long ago')]), 'written long ago'],
])('%s is shown', async (_what, name, bytes, text) => {
  const result = await open(name, bytes)
  // An empty array matches nothing but an empty array, so a single entry in outside fails the
  // test.
  expect(result).toMatchObject({ title: 'office-ready', outside: [] })
  expect(result.text).toContain(text)
})

// The cut at 3000 bytes takes away the end of the zip, where its directory lies. The altChunk row
// differs from the empty document above: there an empty paragraph is all there is to show and the
// page gets ready, here content is lost and it must not.
test.each([
  ['a document that the app can’t give', 'report.docx', undefined, ''],
  ['a file cut short', 'report.docx', welcome.subarray(0, 3000), 'Preview failed'],
  ['an old Word document with a password', 'old.doc', docOf([text('a')], { flags: 0x100 }), 'with a password'],
  ['a file without bytes', 'report.docx', new Uint8Array(), 'Preview failed'],
  ['a document whose content does not show', 'lost.docx', docxOf('<w:altChunk/>'), ''],
  ['a server’s message in place of the document', 'report.docx', strToU8('<html>Not found</html>'), 'Not found'],
])('%s ends in an error', async (_what, name, bytes, text) => {
  const result = await open(name, bytes)
  expect(result.title).toBe('office-error')
  expect(result.text).toContain(text)
})

test('a type that nothing opens is named in the reader’s language', async () => {
  const png = new Uint8Array([0x89, 0x50, 0x4e, 0x47])
  // Ready, not error: telling the reader that the type can't be opened is a finished result.
  // README has no extension to quote, so its message speaks of the current file instead.
  expect(await open('photo.png', png, 'zh-CN')).toMatchObject({
    title: 'office-ready',
    text: expect.stringContaining('.png 格式已'),
  })
  expect((await open('photo.png', png)).text).toContain('.png is in the supported matrix')
  expect((await open('README', png)).text).toContain('current file')
})

test('the host can be read, and nothing else', async () => {
  host.options.document = { name: 'report.docx', bytes: welcome }
  const ask = async (method: string) => (await fetch(`${host.origin}/document/content`, { method })).status
  // Promise.all keeps the order of the methods, whichever answer comes first.
  expect(await Promise.all(['GET', 'HEAD', 'POST', 'DELETE'].map(ask))).toEqual([200, 200, 405, 405])
})

test.each([
  ['library-workbook.mjs', 'book.xls', '<table><tr><td>Hello</td></tr></table>'],
  [
    'wordml.js',
    'letter.doc',
    '<w:wordDocument xmlns:w="http://schemas.microsoft.com/office/word/2003/wordml"><w:body><w:p><w:r><w:t>Hello</w:t></w:r></w:p></w:body></w:wordDocument>',
  ],
])('a document opens though its worker can’t load %s', async (script, name, markup) => {
  let asked = 0
  // Set on the context, since open makes its own page. The route stays in force for later pages of
  // this context, though only for scripts of this name.
  await context.route(`**/${script}`, route => {
    asked++
    return route.abort()
  })
  const { title, text } = await open(name, strToU8(markup))
  // The count proves that the script was really asked for and refused, and that it was not tried
  // again.
  expect([title, text.includes('Hello'), asked]).toEqual(['office-ready', true, 1])
})

test('a page whose scripts can’t be loaded says so', async () => {
  const page = await context.newPage()
  // With these scripts refused, the failed load itself has to change the title, as the error
  // listener in office/compatibility.ts does.
  await page.route('**/office/assets/*.js', route => route.abort())
  await page.goto(`${host.origin}/office/index.html?name=a.docx`)
  await page.waitForFunction(() => document.title === 'office-error')
  await page.close()
})

test('in the dark nothing is white but a workbook, not even before the scripts are there', async () => {
  // A page made by the browser gets a context of its own, so the dark scheme doesn't reach the
  // other tests.
  const page = await site.browser.newPage({ colorScheme: 'dark' })
  const color = () => page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor)
  host.options.document = { name: 'sums.csv', bytes: strToU8('a,b') }
  await page.goto(host.viewerAddress())
  await settledTitle(page)
  expect(await color()).toBe('rgb(255, 255, 255)')
  // Refused only after the first load, so the reload shows the colour that the page has without
  // these scripts.
  await page.route('**/office/assets/*.js', route => route.abort())
  await page.reload()
  expect(await color()).toBe('rgb(17, 27, 36)')
  await page.close()
})

test.each([
  ['report.docx', welcome],
  ['paper.pdf', samplePdf(textPages(2))],
])('%s gets ready although the app hides the page until then', async (name, bytes) => {
  host.options.document = { name, bytes }
  const page = await context.newPage()
  // Hidden web views draw no frames and observe no sizes.
  await page.addInitScript(() => {
    // Hands out a new number for each request as the real function does, but drops the callback:
    // whatever waits for a frame waits forever.
    let frames = 0
    window.requestAnimationFrame = () => ++frames
    for (const observer of [ResizeObserver, IntersectionObserver]) observer.prototype.observe = () => {}
  })
  await page.goto(host.viewerAddress())
  // Playwright checks such a condition on animation frames unless told otherwise, and those never
  // come here, hence the fixed interval.
  await page.waitForFunction(() => document.title === 'office-ready', null, { polling: 100 })
  await page.close()
})

test.each([
  ['long.docx', docxOf('<w:p><w:r><w:t>Line</w:t></w:r></w:p>'.repeat(400))],
  ['long.pdf', samplePdf(textPages(20))],
  ['long.csv', strToU8('a,b\n'.repeat(2000))],
])('%s scrolls by keys at once, and zooms around the pointer', async (name, bytes) => {
  host.options.document = { name, bytes }
  const page = await context.newPage()
  await page.goto(host.viewerAddress())
  await page.waitForFunction(() => document.title === 'office-ready')
  /** How far down the document the pointer is, and how high that is. */
  const look = async () => {
    await page.waitForTimeout(400)
    return page.evaluate(() => {
      // The focused element inside the shadow root is taken for the scroller. No test step clicks
      // first, so the viewer must have put the focus there itself.
      const { scrollTop, scrollHeight } = document.querySelector('#viewer')!.shadowRoot!.activeElement!
      // 300 is the height at which the pointer is placed below. At scrollTop 900 of 12000 the
      // place is 0.1; zoomed to a height of 18000, scrollTop must become 1500 to keep it.
      return { place: (scrollTop + 300) / scrollHeight, height: scrollHeight }
    })
  }
  const first = await look()
  for (let times = 0; times < 3; times++) {
    await page.keyboard.press('PageDown')
    await page.waitForTimeout(200)
  }
  const before = await look()
  expect(before.place).toBeGreaterThan(first.place)
  await page.mouse.move(200, 300)
  // Held until the second look is done, and released before Tab is pressed, which would mean
  // something else together with Control.
  await page.keyboard.down('Control')
  await page.mouse.wheel(0, -100)
  const after = await look()
  expect(after.height).toBeGreaterThan(before.height)
  // Two digits allow a shift of less than 0.005 of the document's height.
  expect(after.place).toBeCloseTo(before.place, 2)

  // Who leaves the document with Tab comes back to it.
  await page.keyboard.up('Control')
  const getStop = () => page.evaluate(() => document.querySelector('#viewer')!.shadowRoot!.activeElement?.className)
  const scroller = await getStop()
  const stops = []
  for (let times = 0; times < 5; times++) {
    await page.keyboard.press('Tab')
    stops.push(await getStop())
  }
  expect(stops).toContain(scroller)
  await page.close()
})

test('text is as wide as for its author where the device lacks the usual fonts', async () => {
  host.options.document = { name: 'report.docx', bytes: welcome }
  const page = await context.newPage()
  await page.goto(host.viewerAddress())
  await settledTitle(page)
  const widths = await page.evaluate(async () => {
    const pen = document.createElement('canvas').getContext('2d')!
    const widthIn = async (font: string) => {
      // A canvas doesn't wait for a web font but measures with a fallback, so the font must be
      // loaded before it is set.
      await document.fonts.load(font)
      pen.font = font
      // At 1000px the width reads as thousandths of the font size: 507 is a digit 0.507 em wide.
      return Math.round(pen.measureText('0').width)
    }
    return [await widthIn('1000px Calibri'), await widthIn('1000px Cambria')]
  })
  await page.close()
  expect(widths).toEqual([507, 517])
})
