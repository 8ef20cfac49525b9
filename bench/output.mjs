// Exports and prints documents of 300 pages: node bench/output.mjs
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installChromium } from '../host/prepare.mjs'
import { samplePdf, textPages } from '../host/sample-pdf.mjs'
import { startHost } from '../host/server.mjs'
import { cases } from './cases/word.mjs'

const { chromium } = await import('playwright-core')
const { buildScript, buildWebRoot } = await import('../build/build.mjs')

/**
 * The one-page case is left out by the "one" in its name, so the wording of the names in word.mjs
 * decides what is measured here.
 */
const documents = [
  ...cases.filter(({ name }) => !name.includes('one')),
  { name: 'PDF, 300 pages', document: { name: 'long.pdf', bytes: samplePdf(textPages(300)) } },
]

/**
 * Runs in the page: how long an operation takes, and how long it keeps the page from anything else at a stretch.
 * @param {'exportHtml' | 'print'} operation
 */
const measure = async operation => {
  /** @type {import('../src/shell').ViewerHandle} */
  const viewer = Reflect.get(window, 'viewer')
  // The browser reports only tasks of more than 50 ms, so this stays 0 when nothing blocks the
  // page for that long.
  let longest = 0
  const observer = new PerformanceObserver(list => {
    for (const { duration } of list.getEntries()) longest = Math.max(longest, duration)
  })
  observer.observe({ type: 'longtask' })
  const start = performance.now()
  await viewer.getApi()[operation]({ download: false, autoPrint: false })
  const ms = performance.now() - start
  // Entries for long tasks arrive after the task has ended, so the observer has to stay a little
  // longer. The time of the operation is already taken by then.
  await new Promise(resolve => setTimeout(resolve, 200))
  observer.disconnect()
  return { ms, longest }
}

const root = mkdtempSync(join(tmpdir(), 'paxel-bench-'))
const browser = await chromium.launch({ executablePath: installChromium() })
const host = await startHost({ root })

/** What all processes of the browser hold, in MB. */
const readMemory = async () => {
  // The process ids are asked for at each reading, because the browser starts and ends processes
  // as it works.
  const session = await browser.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  await session.detach()
  // "rss=" prints the sizes in kilobytes without a heading: 250000 becomes 250 MB. The empty piece
  // after the last line break counts as 0. Memory that processes share is counted in each of them.
  const sizes = execFileSync('ps', ['-o', 'rss=', '-p', processInfo.map(({ id }) => id).join()], { encoding: 'utf8' })
  return sizes.split('\n').reduce((sum, size) => sum + Number(size), 0) / 1000
}

/** The most that is held while something runs, over what was held before. @param {() => Promise<unknown>} run */
const watchMemory = async run => {
  const before = await readMemory()
  // Starting from the first reading keeps the result from falling below 0 when memory shrinks.
  let most = before
  let isRunning = true
  // Runs beside the operation and takes its turns while that is awaited. A peak between two
  // readings goes unseen.
  const watching = (async () => {
    while (isRunning) {
      most = Math.max(most, await readMemory())
      await new Promise(resolve => setTimeout(resolve, 50))
    }
  })()
  await run()
  // The flag has to fall before the loop is awaited, or the loop would not end. Awaiting it lets
  // the last reading count.
  isRunning = false
  await watching
  return most - before
}

try {
  await buildWebRoot(root)
  await buildScript(root, { from: 'bench/pages/output.ts', to: 'office/output.js' })
  const html = '<!doctype html><meta charset="utf-8"><body><script src="output.js"></script>'
  // writeFileSync makes no directories, so the builds above have to come first.
  writeFileSync(join(root, 'office/output.html'), html)
  const table = []
  for (const { name, document: hosted } of documents) {
    // The page loads its document from the host, so this must be set before the page opens.
    host.options.document = hosted
    for (const operation of /** @type {const} */ (['exportHtml', 'print'])) {
      // A context for each operation keeps what an export leaves behind out of the figures for
      // printing.
      const context = await browser.newContext({ viewport: { width: 900, height: 1200 } })
      const page = await context.newPage()
      await page.goto(`${host.origin}/office/output.html?name=${hosted.name}`)
      await page.waitForFunction(() => document.title === 'office-ready', null, { timeout: 120_000 })
      // Lets work that goes on after the ready signal settle, so that it isn't counted as part of
      // the operation.
      await page.waitForTimeout(2000)
      // watchMemory returns only the memory, so the times leave the callback through this
      // variable.
      let times = { ms: 0, longest: 0 }
      const memory = await watchMemory(async () => {
        times = await page.evaluate(measure, operation)
      })
      table.push({
        document: name,
        operation,
        'done after, ms': Math.round(times.ms),
        'longest block, ms': Math.round(times.longest),
        'more memory, MB': Math.round(memory),
      })
      await context.close()
    }
  }
  console.table(table)
} finally {
  await browser.close()
  await host.close()
  rmSync(root, { recursive: true })
}
