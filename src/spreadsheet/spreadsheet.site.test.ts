/*
 * Opens documents in a real browser through the built viewer. Each case gives its bytes to the
 * host before the page loads, waits for the expected text, and then compares the settled title and
 * checks that nothing was thrown uncaught, even for a damaged file.
 */
import { expect, test } from 'vitest'
import { settledTitle, useSite } from '../../host/test-site'
import { createWorkbookFile } from './test-workbook'

// The built page, under its own policy and with its worker.
const site = useSite()

const file = new Uint8Array(
  createWorkbookFile({ sheets: [{ name: 'A', cells: '<row><c t="inlineStr"><is><t>Hello</t></is></c></row>' }] }),
)

const table = '<html><body><table><tr><td>Hello</td></tr></table></body></html>'

// A ZIP file keeps its directory at the end, so the first 700 bytes still begin like a workbook
// but can't be unpacked as one.
test.each([
  ['a workbook', 'book.xlsx', file, 'office-ready', 'Hello'],
  ['a workbook cut short', 'book.xlsx', file.subarray(0, 700), 'office-error', 'This workbook is damaged'],
  ['a table of a web page', 'book.xls', new TextEncoder().encode(table), 'office-ready', 'Hello'],
])('%s opened by the app', async (_what, name, bytes, title, text) => {
  const { browser, host } = site
  host.options.document = { name, bytes }
  const page = await browser.newPage()
  const faults: unknown[] = []
  page.on('pageerror', error => faults.push(error))
  await page.goto(host.viewerAddress())
  await page.getByText(text).waitFor()
  expect([await settledTitle(page), faults]).toEqual([title, []])
  expect(host.requests.some(({ pathname }) => pathname === '/office/vendor/xlsx/sheet.worker.js')).toBe(true)
  await page.close()
})
