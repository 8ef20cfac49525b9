// Scrolls through 60 slides of an old presentation in the viewer page, at full and at a phone's speed: node bench/slides.mjs
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installChromium } from '../host/prepare.mjs'
import { startHost } from '../host/server.mjs'
import { oldDeck } from './cases/ppt.mjs'

const { chromium } = await import('playwright-core')
const { buildWebRoot } = await import('../build/build.mjs')

/** Runs in the page: scrolls for some seconds, and notes how long frames took and how many pictures there were at most. */
const scroll = async () => {
  const root = document.querySelector('#viewer')?.shadowRoot
  const scroller = root?.querySelector('.paxel-web-content')
  if (!root || !scroller) throw new Error('There is nothing to scroll.')
  // The list is made once, before scrolling, so canvases that are added later are not counted.
  const canvases = [...root.querySelectorAll('canvas')]
  /** @type {number[]} */
  const frames = []
  let pictures = 0
  let blank = 0
  let last = await new Promise(requestAnimationFrame)
  for (let frame = 0; frame < 300; frame++) {
    scroller.scrollTop += 40
    const now = await new Promise(requestAnimationFrame)
    frames.push(now - last)
    last = now
    // A canvas one pixel wide counts as holding no picture. The maximum over all frames shows how
    // many pictures are kept at the same time.
    pictures = Math.max(pictures, canvases.filter(({ width }) => width > 1).length)
    // The shadow root has to be asked, because the document would answer with the host element and
    // not with what lies inside it.
    const middle = root.elementFromPoint(innerWidth / 2, innerHeight / 2)
    // Only an empty canvas counts as blank; a frame in which the middle falls on something else,
    // such as a gap between slides, does not.
    if (middle instanceof HTMLCanvasElement && middle.width === 1) blank++
  }
  frames.sort((a, b) => a - b)
  return { median: frames[150], slowest5: frames[285], slowest: frames[299], 'blank frames': blank, pictures }
}

const root = mkdtempSync(join(tmpdir(), 'paxel-bench-'))
const browser = await chromium.launch({ executablePath: installChromium() })
/**
 * Both rounds show the same deck, so it is made once and their rows differ only by view and speed.
 */
const host = await startHost({ root, document: { name: 'deck.ppt', bytes: oldDeck(60, 200) } })
const table = []
try {
  await buildWebRoot(root)
  for (const [width, height, slowdown] of [
    [900, 1200, 1],
    [360, 640, 4],
  ]) {
    const page = await browser.newPage({ viewport: { width, height } })
    await page.goto(host.viewerAddress())
    await page.waitForFunction(() => document.title === 'office-ready', null, { timeout: 120_000 })
    const session = await page.context().newCDPSession(page)
    await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
    // `toFixed` gives a string, and `Number` turns it back so that the table shows numbers:
    // 16.6667 becomes 16.7, while a count such as 7 stays 7.
    const times = Object.entries(await page.evaluate(scroll)).map(([name, value]) => [name, Number(value.toFixed(1))])
    table.push({ width, slowdown, ...Object.fromEntries(times) })
    // `browser.newPage` gives each page a context of its own; closing that ends the page too, so
    // it can't take time from the next round.
    await page.context().close()
  }
  console.log(
    'Milliseconds for frames while scrolling; frames in which the middle of the view was blank; pictures at most',
  )
  console.table(table)
} finally {
  await browser.close()
  await host.close()
  rmSync(root, { recursive: true })
}
