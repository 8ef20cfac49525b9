// Times the markdown pages of the built web root: npm run build && node bench/markdown.mjs
import { chromium } from 'playwright-core'
import { findChromium } from '../host/chromium.mjs'
import { builtSite, startHost } from '../host/server.mjs'

const host = await startHost({ root: builtSite() })
const browser = await chromium.launch({ executablePath: findChromium() })

/** @param {string} file */
const open = async file => {
  const page = await browser.newPage({ viewport: { width: 400, height: 800 } })
  await page.goto(`${host.origin}/vantor/markdown/${file}`)
  return page
}

const formulas = await (await open('math/math.html')).evaluate(async () => {
  const { vantorRenderFormula } = /** @type {any} */ (window)
  /** @type {number[]} */
  const times = []
  for (let turn = 0; turn < 300; turn++) {
    const start = performance.now()
    await vantorRenderFormula('\\sum_{i=0}^n i^2=\\frac{n(n+1)(2n+1)}{6}', true, 20, '#000', turn)
    times.push(performance.now() - start)
  }
  return times
})
console.log(`a formula on a warm page: ${Math.min(...formulas).toFixed(1)} ms`)

// The page and the bare library draw in turn, and the best turn counts: the others tell what else the machine did.
const charts = await (await open('mermaid/mermaid-preview.html')).evaluate(async () => {
  const { mermaid, vantorRender } = /** @type {any} */ (window)
  const container = document.createElement('div')
  document.body.append(container)
  const painted = () => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))
  /** A tree of 50 nodes that the library has not seen, since it keeps what it parsed. @param {string} name */
  const source = name => {
    const node = (/** @type {number} */ number) => `${name}${number}[Step ${number}]`
    return `flowchart LR\n${Array.from({ length: 49 }, (_, i) => `${node(i >> 1)} --> ${node(i + 1)}`).join('\n')}`
  }
  /** @param {() => Promise<unknown>} show */
  const time = async show => {
    await painted()
    const start = performance.now()
    await show()
    document.body.getBoundingClientRect()
    const laidOut = performance.now() - start
    await painted()
    return { laidOut, painted: performance.now() - start }
  }
  /** @type {{ page: { laidOut: number, painted: number }, bare: { laidOut: number, painted: number } }[]} */
  const turns = []
  for (let turn = 0; turn < 100; turn++) {
    const page = await time(() => vantorRender(source(`a${turn}x`), false, turn, false))
    const bare = await time(async () => {
      container.innerHTML = (await mermaid.render(`bare-${turn}`, source(`b${turn}x`))).svg
    })
    turns.push({ page, bare })
  }
  return turns
})
for (const moment of /** @type {const} */ (['laidOut', 'painted'])) {
  const page = Math.min(...charts.map(turn => turn.page[moment]))
  const bare = Math.min(...charts.map(turn => turn.bare[moment]))
  const ratio = (page / bare).toFixed(2)
  console.log(
    `a flowchart of 50 nodes, ${moment}: ${page.toFixed(1)} ms, ${ratio} times the library's ${bare.toFixed(1)}`,
  )
}

await browser.close()
await host.close()
