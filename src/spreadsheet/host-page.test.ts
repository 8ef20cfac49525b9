/*
 * Opens workbooks in the built app in Chromium, so `dist` must be built first. One browser and one
 * host serve all cases; each sets the host's document before it loads a new page.
 */
import { fileURLToPath } from 'node:url'
import { type Browser, chromium } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findChromium } from '../../host/chromium.mjs'
import { startHost } from '../../host/server.mjs'
import { createWorkbookFile } from './test-workbook'

// The built page, under its own policy and with its worker.
let browser: Browser
let host: Awaited<ReturnType<typeof startHost>>
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() })
  host = await startHost({ root: fileURLToPath(new URL('../../dist', import.meta.url)) })
})
afterAll(async () => {
  // Either is undefined if its start failed.
  await browser?.close()
  await host?.close()
})

const file = new Uint8Array(
  createWorkbookFile({ sheets: [{ name: 'A', cells: '<row><c t="inlineStr"><is><t>Hello</t></is></c></row>' }] }),
)

// A zip file keeps its directory at the end, so the first 700 bytes lack it.
test.each([
  ['a workbook', file, 'office-ready', 'Hello'],
  ['a workbook cut short', file.subarray(0, 700), 'office-error', 'This workbook is damaged'],
])('%s opened by the app', async (_what, bytes, title, text) => {
  host.options.document = { name: 'book.xlsx', bytes }
  const page = await browser.newPage()
  const faults: unknown[] = []
  // Listens before the page loads, to catch early errors too.
  page.on('pageerror', error => faults.push(error))
  await page.goto(host.viewerAddress())
  await page.getByText(text).waitFor()
  // The text may appear before the title changes.
  await page.waitForFunction(() => document.title !== 'office-loading')
  expect([await page.title(), faults]).toEqual([title, []])
  expect(host.requests.some(({ pathname }) => pathname === '/office/vendor/xlsx/sheet.worker.js')).toBe(true)
  await page.close()
})
