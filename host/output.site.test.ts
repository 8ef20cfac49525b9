/*
 * Checks the two ways a document leaves the viewer: as exported HTML and as a print window. Before
 * the tests, a temporary web root is made whose page runs a single test script, and the shared
 * host is switched to it. The export is saved to disk and opened in a second, offline context that
 * records requests and dialogs. The print window is turned into a PDF, whose page size is
 * measured.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildScript } from '../build/build.mjs'
import type { ViewerHandle } from '../src/shell'
import { settledTitle, useSite } from './test-site'

// What leaves the viewer under the real content security policy, and what becomes of it outside.
const site = useSite()
let root: string
beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), 'paxel-output-'))
  // Has to come before the page is written: the new folder is empty, and this step brings the
  // office folder into being.
  await buildScript(root, { from: 'host/test-output-page.ts', to: 'office/page.js' })
  const html = readFileSync(new URL('../office/index.html', import.meta.url), 'utf8')
  // The policy stays; one script takes the place of all others.
  const page = html
    .replace(/<(script|link)\b[^>]*>(<\/script>)?/g, '')
    .replace('</body>', '<script src="page.js"></script></body>')
  writeFileSync(join(root, 'office/index.html'), page)
  // The host reads its root on each request, so it can be switched while running. It exists by now
  // because useSite registered its hook earlier.
  site.host.options.root = root
})
// Takes the exported files along, as they are written to the same folder.
afterAll(() => rmSync(root, { recursive: true }))

const open = async (name: string, bytes: Uint8Array) => {
  site.host.options.document = { name, bytes }
  const context = await site.browser.newContext()
  const page = await context.newPage()
  await page.goto(site.host.viewerAddress())
  expect(await settledTitle(page)).toBe('office-ready')
  return { context, page }
}

/** Lists what is asked for and what runs, on all pages of a context. */
const watch = (page: Page) => {
  const seen: string[] = []
  page.context().on('request', request => {
    if (!/^(?:data|blob|about):/.test(request.url())) seen.push(request.url())
  })
  page.context().on('dialog', dialog => {
    // An alert(2) that ran would appear here as "2". With a listener in place Playwright leaves
    // dialogs open, and an open one would halt the page.
    seen.push(dialog.message())
    void dialog.dismiss()
  })
  // The list goes on filling after it is returned, so it is compared only at the end.
  return seen
}

const png =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
/**
 * Addresses and alerts are numbered, so an entry in the list tells which one got through. The
 * relative a.png would be looked for beside the export, as a file address, and that is listed too.
 */
const hostile = `<html><style>p{background:url(https://a.example/1)} @import "https://a.example/2";</style>
<p onclick="alert(1)" style="background:image-set('https://a.example/3' 1x)">kept</p><script>alert(2)</script>
<img src="https://a.example/4" onerror="alert(3)"><img src="a.png"><img src="${png}">
<svg onload="alert(4)"><image href="https://a.example/5"/><a href="javascript:alert(5)"><text>x</text></a></svg>
<iframe src="https://a.example/6"></iframe><link rel="stylesheet" href="https://a.example/7"></html>`

test.each([
  ['report.docx', readFileSync(new URL('./welcome.docx', import.meta.url)), 'Welcome to Paxel'],
  ['hostile.doc', new TextEncoder().encode(hostile), 'kept'],
])('%s opens from disk without network, and runs nothing', async (name, bytes, text) => {
  const { context, page } = await open(name, bytes)
  // Runs inside the page, where the test script has put the viewer on window. Only the finished
  // string comes back.
  const html = await page.evaluate(() => {
    const viewer = Reflect.get(window, 'viewer') as ViewerHandle
    return viewer.getApi().exportHtml({ download: false })
  })
  await context.close()

  const file = join(root, `${name}.html`)
  writeFileSync(file, html)
  // Being offline does not hide anything: a request that fails is still reported when it is tried.
  const outside = await site.browser.newContext({ offline: true })
  const copy = await outside.newPage()
  const seen = watch(copy)
  await copy.goto(pathToFileURL(file).href)
  // Leaves time for loads and scripts that start after the load event.
  await copy.waitForTimeout(300)
  expect(await copy.innerText('body')).toContain(text)
  // The export's own address is the one entry allowed.
  expect(seen).toEqual([pathToFileURL(file).href])
  await outside.close()
})

test('a print window shows the document on paper of its size', async () => {
  const { context, page } = await open('report.docx', readFileSync(new URL('./welcome.docx', import.meta.url)))
  // Waited for from before the call, since the window may open before evaluate returns.
  const opened = context.waitForEvent('page')
  await page.evaluate(() => {
    const viewer = Reflect.get(window, 'viewer') as ViewerHandle
    return viewer.printRenderedHtml({ autoPrint: false })
  })
  const paper = await opened
  expect(await paper.innerText('.word-sheet')).toContain('Welcome to Paxel')
  // Latin-1 turns each byte into one character, so the binary file can be searched as text.
  const pdf = (await paper.pdf({ preferCSSPageSize: true })).toString('latin1')
  const sizes = pdf.match(/\/MediaBox \[[^\]]+\]/g)!
  // One box stands for one page, so an extra blank sheet would fail here.
  expect(sizes).toHaveLength(1)
  const [, , width, height] = sizes[0].match(/[\d.]+/g)!.map(Number)
  // A4 is 595.28 by 841.89 points, which rounds to these numbers.
  expect([width!, height!].map(Math.round)).toEqual([595, 842])
  await context.close()
})
