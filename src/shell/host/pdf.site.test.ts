/*
 * Opens PDFs in a real Chromium against a test host, and checks the page title, what is drawn and
 * the requests that reach the host. `open` sets the shared `host` and `page` that the other
 * helpers read, so a test calls it first. The host's request log serves as the record of reported
 * places and search answers. After each test both are closed, and an uncaught error in the page
 * fails the test.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { findChromium } from '../../../host/chromium.mjs'
import { samplePdf, textPages } from '../../../host/sample-pdf.mjs'
import { builtSite, type HostOptions, startHost } from '../../../host/server.mjs'
import { settledTitle } from '../../../host/test-site'
import type { ReadingStateRecord } from './pdf-reading-state'
import type { PdfSearchRequest } from './pdf-search'

const documentId = '0123456789abcdef'.repeat(4)
/** Pages of many sizes: those above the reader get theirs only after the first one was drawn. */
const mixedPages = textPages(30).map((page, index) => ({
  ...page,
  width: 612 - 10 * (index % 4),
  height: 792 + 9 * index,
}))

// A busy machine takes its time to start browsers and workers.
vi.setConfig({ testTimeout: 90_000 })
/**
 * One poll gives up after 40 seconds, well within the 90 of a test, so a wrong value is reported
 * as such and not as a test that ran out of time.
 */
const eventually = <Value>(read: () => Value) => expect.poll(read, { timeout: 40_000 })

let browser: Browser
let page: Page
let host: Awaited<ReturnType<typeof startHost>>
const faults: string[] = []
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() })
})
afterAll(() => browser?.close())
afterEach(async () => {
  await page.close()
  await host.close()
  // `splice(0)` empties the list while reading it, so an error from one test isn't blamed on the
  // next.
  expect(faults.splice(0)).toEqual([])
})

/** Opens a PDF as the app does, and waits until the page has decided about it. */
const open = async (bytes: Uint8Array, options: Partial<HostOptions> = {}, prepare?: () => void) => {
  host = await startHost({ root: builtSite(), document: { name: 'paper.pdf', bytes }, ...options })
  page = await browser.newPage({ viewport: { width: 500, height: 700 } })
  page.on('pageerror', error => faults.push(error.message))
  if (prepare) await page.addInitScript(prepare)
  await page.goto(host.viewerAddress())
  return settledTitle(page)
}

const asked = (path: string) => host.requests.filter(({ pathname }) => pathname === path).map(url => url.searchParams)
const updates = () =>
  asked('/document/reading-state/update').map(query => ({
    sequence: Number(query.get('sequence')),
    place: JSON.parse(query.get('value')!) as ReadingStateRecord,
  }))

/** Where the visible area begins on a page, in screen pixels, as the next frame shows it. */
const offsetOn = (number: number) =>
  page.evaluate(async number => {
    await new Promise(requestAnimationFrame)
    // The viewer draws into a shadow root, which a query on the document doesn't reach.
    const view = document.querySelector('#viewer')!.shadowRoot!
    const area = view.querySelector('.pdf-wrapper')!.getBoundingClientRect()
    const box = view.querySelector(`.page[data-page-number="${number}"]`)!.getBoundingClientRect()
    return { x: area.left - box.left, y: area.top - box.top }
  }, number)
const expectPlace = async ({ page: number, scale, offsetX, offsetY }: ReadingStateRecord) => {
  // Records hold offsets at scale 1, the screen shows them scaled: 150 at scale 1.3 is 195 pixels.
  // One pixel is left for rounding.
  const { x, y } = await offsetOn(number)
  expect(Math.abs(x - offsetX * scale)).toBeLessThanOrEqual(1)
  expect(Math.abs(y - offsetY * scale)).toBeLessThanOrEqual(1)
}

test('the kept place is there before the document counts as ready, and the host learns of every later one', async () => {
  const kept: ReadingStateRecord = { version: 1, documentId, page: 21, scale: 1.3, offsetX: 20, offsetY: 150 }
  const readingState = { documentId, session: 'reading', initialState: kept }
  expect(await open(samplePdf(mixedPages), { readingState })).toBe('office-ready')
  await expectPlace(kept)
  // There is exactly one report by now: the restored place is sent and has to be accepted before
  // the document counts as ready, and view changes are not reported until then.
  expect(updates()).toMatchObject([{ sequence: 1, place: { page: 21, scale: 1.3 } }])

  await page.mouse.move(250, 350)
  await page.mouse.wheel(0, 1500)
  // A report may be followed by more scrolling, so this holds only once the last reported place is
  // also the one on screen. The wheel leaves the scale at 1.3.
  const scrolled = async () => {
    const last = updates().at(-1)!.place
    return last.page > 21 && Math.abs((await offsetOn(last.page)).y - last.offsetY * 1.3) <= 1
  }
  await eventually(scrolled).toBe(true)

  // The colour scheme draws the document anew.
  const { place } = updates().at(-1)!
  // Holds on to the old element, since its removal is the sign that the document is being drawn
  // anew.
  const before = await page.evaluateHandle(() =>
    document.querySelector('#viewer')!.shadowRoot!.querySelector('.pdf-shell'),
  )
  await page.emulateMedia({ colorScheme: 'dark' })
  await page.waitForFunction(old => !old!.isConnected, before)
  await page.waitForFunction(number => {
    const view = document.querySelector('#viewer')!.shadowRoot!
    return view.querySelector(`.page[data-page-number="${number}"] .textLayer`)
  }, place.page)
  await expectPlace(place)
  const count = updates().length
  await page.mouse.wheel(0, 200)
  await eventually(() => updates().length).toBeGreaterThan(count)
  // Numbers run 1, 2, 3 without a gap across the redraw, because the new view goes on with the
  // same sender; a second sender would begin at 1 again.
  expect(updates().map(({ sequence }) => sequence)).toEqual(updates().map((_, index) => index + 1))
})

const readable = samplePdf(textPages(1))
// The damaged file keeps its length, but just bytes 40 to 200 survive; the rest become spaces.
test.each([
  ['damaged', readable.map((byte, index) => (index < 40 || index > 200 ? 32 : byte)), 'This PDF is damaged'],
  ['empty', new Uint8Array(), 'PDF has no readable data source'],
  ['locked', samplePdf(textPages(1), { locked: true }), 'protected by a password'],
])('a %s file ends in an error that a reader understands', async (_what, bytes, text) => {
  expect(await open(bytes)).toBe('office-error')
  expect(await page.locator('.pdf-state--error').innerText()).toContain(text)
})

test('a place that the host refuses ends in an error', async () => {
  const readingState = { documentId, session: 'reading' }
  // Even without a kept place the first one is sent before the page reports success, so a refusal
  // turns the outcome into an error.
  expect(await open(readable, { readingState, acceptsUpdates: false })).toBe('office-error')
})

/** Searches as soon as the page offers it, long before there is a document. */
const searchAtOnce = () => {
  const request = { session: 'finder', sequence: 1, action: 'search', query: 'quick' }
  Object.defineProperty(window, 'vantorPdfSearch', {
    configurable: true,
    // Runs when the page assigns its function. The property first becomes an ordinary one, which
    // the page can compare and delete later, and then the first request goes out at once.
    set(value: (request: unknown) => void) {
      Object.defineProperty(window, 'vantorPdfSearch', { configurable: true, writable: true, value })
      value(request)
    },
  })
}

test('the host searches the whole document', async () => {
  expect(await open(samplePdf(textPages(40)), { searchSession: 'finder' }, searchAtOnce)).toBe('office-ready')
  // `searchAtOnce` has used number 1, so the first request sent here gets 2.
  let sequence = 1
  const send = (action: string, query = '', session = 'finder') => {
    const request = { session, sequence: ++sequence, action, query }
    return page.evaluate(
      request => (window as { vantorPdfSearch?(request: unknown): void }).vantorPdfSearch!(request),
      request as PdfSearchRequest,
    )
  }
  const answers = () =>
    asked('/document/pdf-search/result').map(query => [
      Number(query.get('sequence')),
      `${query.get('current')} of ${query.get('total')}`,
    ])
  // Comparing the sequence too keeps an earlier answer with the same text from passing for the new
  // one.
  const expectAnswer = (answer: string) => eventually(() => answers().at(-1)).toEqual([sequence, answer])

  await expectAnswer('1 of 1200')
  // The wrong session uses up number 2 but never reaches the relay, so no answer may carry that
  // number.
  await send('search', 'fox', 'somebody else')
  await send('search', 'fox')
  await expectAnswer('1 of 1200')
  // Stepping back from the first match wraps around to the last, and the next step returns to 1.
  await send('previous')
  await expectAnswer('1200 of 1200')
  await send('next')
  await expectAnswer('1 of 1200')
  await send('search', 'zebra')
  await expectAnswer('0 of 0')
  // Numbers are given in the order of these calls, 7, 8 and 9, so `Page 17` is the newest and its
  // answer has to be the last.
  await Promise.all([send('search', 'dog'), send('clear'), send('search', 'Page 17')])
  await expectAnswer('1 of 1')
  expect(answers().map(([number]) => number)).not.toContain(2)
  await eventually(() => page.locator('.textLayer .highlight.selected').innerText()).toBe('Page 17')
})

test('a form can be read and not filled in', async () => {
  // A field with `more` sits at 400 to 420 and one without at 500 to 520, so the two don't
  // overlap.
  const field = (name: string, type: string, more = '') =>
    `<< /Type /Annot /Subtype /Widget /FT /${type} /T (${name}) /Rect [50 ${more ? 400 : 500} 250 ${more ? 420 : 520}] /F 4 ${more} >>`
  const annotations = `${field('name', 'Tx')} ${field('agreed', 'Btn', '/AS /Off /MK << /CA (4) >>')}`
  expect(await open(samplePdf([{ lines: ['Form'], annotations }]))).toBe('office-ready')
  const inputs = page.locator('.annotationLayer input')
  // `evaluateAll` doesn't wait for elements, so both inputs have to be there first.
  await eventually(() => inputs.count()).toBe(2)
  expect(
    await inputs.evaluateAll(list =>
      list.map(input => (input as HTMLInputElement).readOnly || (input as HTMLInputElement).disabled),
    ),
  ).toEqual([true, true])
})
