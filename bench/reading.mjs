// Scrolls through 300 pages with a thousand search marks on: node bench/reading.mjs
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installChromium } from '../host/prepare.mjs'
import { startHost } from '../host/server.mjs'
import { cases } from './cases/word.mjs'

/**
 * Static imports are linked before the body of any module runs, so this late import lets
 * `host/prepare.mjs` be evaluated in full before `playwright-core` is looked up.
 */
const { chromium } = await import('playwright-core')
const { buildScript } = await import('../build/build.mjs')

/**
 * Runs in the page: steps through the search, then scrolls for some seconds and notes how long each frame took.
 * @param {string} word
 */
const read = async word => {
  /** @type {import('../src/shell').ViewerHandle} */
  const viewer = Reflect.get(window, 'viewer')
  /** @param {() => Promise<unknown>} action */
  const time = async action => {
    const start = performance.now()
    await action()
    return performance.now() - start
  }
  const search = await time(() => viewer.searchDocument(word))
  const next = await time(() => viewer.nextSearchResult())
  /** @type {Element} */
  const scroller = Reflect.get(window, 'getScroller')()
  const start = scroller.scrollTop
  /** @type {number[]} */
  const frames = []
  // The promise resolves with the timestamp that the browser passes to the callback, so the first
  // difference already spans one whole frame.
  let last = await new Promise(requestAnimationFrame)
  for (let frame = 0; frame < 300; frame++) {
    scroller.scrollTop += 400
    const now = await new Promise(requestAnimationFrame)
    frames.push(now - last)
    last = now
  }
  frames.sort((a, b) => a - b)
  // A scroller stops silently at its end. The loop asks for 300 × 400 = 120,000 pixels, so a
  // document that is too short, or a wrong scroller, fails here instead of giving flattering
  // times.
  if (scroller.scrollTop < start + 100_000) throw new Error('The document did not scroll.')
  const { total } = viewer.getSearchState()
  // The sorted list has 300 entries: index 285 is where the slowest 15, or 5%, begin, and 299 is
  // the worst frame.
  return { matches: total, search, next, median: frames[150], slowest5: frames[285], slowest: frames[299] }
}

const root = mkdtempSync(join(tmpdir(), 'paxel-bench-'))
const browser = await chromium.launch({ executablePath: installChromium() })
const host = await startHost({ root, document: cases.find(({ name }) => name.includes('300'))?.document })
try {
  await buildScript(root, { from: 'bench/pages/reading.ts', to: 'reading.js' })
  writeFileSync(
    join(root, 'index.html'),
    '<!doctype html><meta charset="utf-8"><body><script src="reading.js"></script>',
  )
  const page = await browser.newPage({ viewport: { width: 900, height: 1200 } })
  await page.goto(host.origin)
  await page.waitForFunction(() => document.title === 'office-ready', null, { timeout: 120_000 })
  console.log('Milliseconds for a search, a step to the next match, and frames while scrolling')
  // Playwright sends the source text of `read` to the page, so the function may use its argument
  // and the page's globals, but nothing from this module.
  console.table([await page.evaluate(read, 'the')])
} finally {
  await browser.close()
  await host.close()
  rmSync(root, { recursive: true })
}
