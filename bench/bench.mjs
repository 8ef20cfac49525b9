// npm run bench [-- WORD...]: opens documents in the viewer page and with the bare library on an empty page, in turn and
// in one run, so that only the ratio counts and not the machine. WORDs choose the cases whose names contain them. Formats
// that no library shows are timed alone.
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installChromium, installPackages } from '../host/prepare.mjs'
import { startHost } from '../host/server.mjs'

/**
 * @typedef {object} Case
 * @property {string} name
 * @property {import('../host/server.mjs').HostedDocument} document
 * @property {string} [bare] module that shows /document/content with the library alone and then titles the page "office-ready"
 * @property {import('../host/server.mjs').HostedDocument} [other] the same in another format, to compare with where no library shows it
 * @property {string} [first] selector of what can be read first; its time counts from the start of the page's worker
 * @property {() => Promise<void>} [use] what a reader then does; runs in the page, before its memory is measured
 */

const rounds = 5
installPackages()
const executablePath = installChromium()
const { chromium } = await import('playwright-core')
const { buildScript, buildWebRoot } = await import('../build/build.mjs')

const wanted = process.argv.slice(2)
const modules = readdirSync(new URL('cases', import.meta.url)).map(file => import(`./cases/${file}`))
/** @type {Case[]} */
const cases = (await Promise.all(modules))
  .flatMap(module => module.cases)
  .filter(({ name }) => !wanted.length || wanted.some(word => name.includes(word)))

/**
 * Notes when the document that the page calls ready has been painted, how long the page was blocked at most, and how long
 * after the start of a worker the element that `first` selects was painted.
 * @param {string | undefined} first
 */
const watch = first => {
  const measured = { ms: 0, longest: 0, first: 0 }
  Object.assign(window, { measured })
  new PerformanceObserver(list => {
    for (const { duration } of list.getEntries()) measured.longest = Math.max(measured.longest, duration)
  }).observe({ type: 'longtask', buffered: true })
  const look = () => {
    if (!/^office-(ready|error)$/.test(document.title)) return requestAnimationFrame(look)
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        measured.ms = performance.now()
        console.debug('shown')
      }),
    )
  }
  look()
  if (!first) return
  const selector = first
  const { Worker } = window
  window.Worker = class extends Worker {
    /** @param {[string | URL, WorkerOptions?]} words */
    constructor(...words) {
      super(...words)
      const start = performance.now()
      const lookForFirst = () => {
        const viewer = document.querySelector('#viewer')?.shadowRoot
        if (!viewer?.querySelector(selector)) return requestAnimationFrame(lookForFirst)
        requestAnimationFrame(() => Object.assign(measured, { first: performance.now() - start }))
      }
      lookForFirst()
    }
  }
}

/** What the page holds: its objects and the pictures of its canvases, also in shadow trees. */
const measureMemory = () => {
  /** @param {ParentNode} root @returns {number} */
  const picturesIn = root =>
    [...root.querySelectorAll('*')].reduce((sum, element) => {
      const own = element instanceof HTMLCanvasElement ? element.width * element.height * 4 : 0
      return sum + own + (element.shadowRoot ? picturesIn(element.shadowRoot) : 0)
    }, 0)
  return (Reflect.get(performance, 'memory').usedJSHeapSize + picturesIn(document)) / 1e6
}

/** @param {number[]} values */
const median = values => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0

const root = mkdtempSync(join(tmpdir(), 'paxel-bench-'))
const browser = await chromium.launch({ executablePath, args: ['--enable-precise-memory-info'] })
const host = await startHost({ root })
try {
  await buildWebRoot(root)
  /** @param {string} address @param {Pick<Case, 'first' | 'use'>} what */
  const open = async (address, { first, use }) => {
    const page = await browser.newPage({ viewport: { width: 900, height: 1200 } })
    await page.addInitScript(watch, first)
    // Asking the page whether it is ready would take its time.
    const shown = page.waitForEvent('console', { predicate: said => said.text() === 'shown', timeout: 120_000 })
    await page.goto(address)
    await shown
    // Work that follows the first picture blocks the reader too.
    await page.waitForTimeout(500)
    if (use) await page.evaluate(use)
    const mb = await page.evaluate(measureMemory)
    const result = await page.evaluate(() => ({
      .../** @type {{ ms: number, longest: number, first: number }} */ (Reflect.get(window, 'measured')),
      title: document.title,
    }))
    await page.context().close()
    if (result.title !== 'office-ready') throw new Error(`${address} ended in ${result.title}`)
    return { ...result, mb }
  }

  const table = []
  for (const { name, document, bare, other, first, use } of cases) {
    const script = `${name.replace(/\W+/g, '-')}.js`
    const page = `bare/${script}.html`
    if (bare) {
      await buildScript(root, { from: bare, to: `bare/${script}` })
      writeFileSync(join(root, page), `<!doctype html><meta charset="utf-8"><body><script src="./${script}"></script>`)
    }
    /** @type {Awaited<ReturnType<typeof open>>[]} */
    const ours = []
    /** @type {Awaited<ReturnType<typeof open>>[]} */
    const theirs = []
    for (let round = 0; round < rounds; round++) {
      host.options.document = other ?? document
      if (bare) theirs.push(await open(`${host.origin}/${page}`, { use }))
      else if (other) theirs.push(await open(host.viewerAddress(), {}))
      host.options.document = document
      ours.push(await open(host.viewerAddress(), { first, use }))
    }
    /** @param {'ms' | 'longest' | 'mb' | 'first'} key */
    const compare = key => {
      const [we, they] = [ours, theirs].map(results => median(results.map(result => result[key])))
      return they ? `${we?.toFixed(0)} / ${they.toFixed(0)} = ${((we ?? 0) / they).toFixed(2)}` : we?.toFixed(0)
    }
    table.push({
      document: name,
      ...(first && { 'first part after, ms': compare('first') }),
      'shown after, ms': compare('ms'),
      'longest block, ms': compare('longest'),
      'memory, MB': compare('mb'),
    })
  }
  console.log('Each cell: the viewer page / the bare library, or another format = ratio, medians of', rounds)
  console.table(table)
} finally {
  await browser.close()
  await host.close()
  rmSync(root, { recursive: true })
}
