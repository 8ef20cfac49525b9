// Scrolls through large workbooks in the viewer page, at full and at a phone's speed: node bench/scrolling.mjs
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installChromium } from '../host/prepare.mjs'
import { startHost } from '../host/server.mjs'
import { makeWorkbook, numberOf } from './workbook.mjs'

const { chromium } = await import('playwright-core')
const { buildWebRoot } = await import('../build/build.mjs')

/**
 * Runs in the page: scrolls for some seconds, and then to the end, and notes how long frames took.
 * @param {string} lastNumber what a cell of the last row shows
 */
const scroll = async lastNumber => {
  const grid = document.querySelector('#viewer')?.shadowRoot?.querySelector('.excel-grid')
  if (!grid) throw new Error('There is no grid.')
  /** @type {number[]} */
  const frames = []
  let last = await new Promise(requestAnimationFrame)
  for (let frame = 0; frame < 300; frame++) {
    grid.scrollTop += 60
    const now = await new Promise(requestAnimationFrame)
    frames.push(now - last)
    last = now
  }
  // The clock starts before the jump, so the time includes what the grid does at once in answer to
  // it.
  const start = performance.now()
  grid.scrollTop = grid.scrollHeight
  // Cells are queried anew at each call, since the grid may replace them as it scrolls. The text
  // must match in full, and the number must occur in no other row, or the wait would end too
  // early.
  const isEndShown = () => [...grid.querySelectorAll('.excel-cell')].some(cell => cell.textContent === lastNumber)
  // Checks once a frame and at least one frame after the jump; the loop has no other way out than
  // the cell appearing.
  do await new Promise(requestAnimationFrame)
  while (!isEndShown())
  frames.sort((a, b) => a - b)
  return { median: frames[150], slowest5: frames[285], slowest: frames[299], end: performance.now() - start }
}

const root = mkdtempSync(join(tmpdir(), 'paxel-bench-'))
/**
 * Without this flag, Chromium reports heap sizes only in coarse steps, which would blur the
 * comparison of workbooks.
 */
const browser = await chromium.launch({ executablePath: installChromium(), args: ['--enable-precise-memory-info'] })
const host = await startHost({ root })
const table = []
try {
  await buildWebRoot(root)
  for (const [rows, columns, slowdown] of [
    [100_000, 20, 1],
    [100_000, 20, 4],
    [1_000_000, 10, 1],
  ]) {
    // The host outlives the rounds and takes its document from these options, so they have to
    // change before the page is opened.
    host.options.document = { name: 'workbook.xlsx', bytes: makeWorkbook(rows, columns) }
    const page = await browser.newPage({ viewport: { width: 900, height: 1200 } })
    await page.goto(host.viewerAddress())
    await page.waitForFunction(() => document.title === 'office-ready', null, { timeout: 120_000 })
    const session = await page.context().newCDPSession(page)
    // Throttling begins once the document is ready, so loading runs at full speed and only the
    // scrolling is slowed: a rate of 4 makes the processor four times slower.
    await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
    // Rows count from zero and column 1 holds whole numbers: for 100,000 rows the text is 99,999 ×
    // 31 + 1 = 3099970.
    const times = await page.evaluate(scroll, String(numberOf(rows - 1, 1)))
    const megabytes = await page.evaluate(() => Reflect.get(performance, 'memory').usedJSHeapSize / 1e6)
    const round = Object.entries(times).map(([name, value]) => [name, Math.round(value)])
    table.push({ rows, columns, slowdown, ...Object.fromEntries(round), 'page, MB': Math.round(megabytes) })
    await page.context().close()
  }
  console.log('Milliseconds for frames while scrolling, and for a jump to the last row')
  console.table(table)
} finally {
  await browser.close()
  await host.close()
  rmSync(root, { recursive: true })
}
