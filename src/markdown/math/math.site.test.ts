/*
 * Calls the math page's functions in a real browser and checks their answers, their reports and
 * the pixels they paint. A formula call returns its answer, while fits, blocks and taps on links
 * answer by messages to the host, which the tests fetch with `received`. As the page is shared, a
 * test fetches messages it has no use for before it triggers those it compares.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { received, startMarkdownHost, viewport } from '../test-host'

declare global {
  interface Window {
    vantorRenderFormula: typeof import('./formula').vantorRenderFormula
    vantorFitFormula: typeof import('./formula').vantorFitFormula
    vantorRenderMath: typeof import('./text-block').vantorRenderMath
  }
}

// One page for all tests, as in the app: no call may depend on what came before it.
let host: Awaited<ReturnType<typeof startMarkdownHost>>
let page: Page
let requests: string[]
beforeAll(async () => {
  host = await startMarkdownHost()
  ;({ page, requests } = await host.open('math/math.html'))
})
// The host is unset if starting it failed; the question mark keeps a second error from covering
// the first.
afterAll(() => host?.stop())

/**
 * `evaluate` hands over a single argument, hence the tuple. The request number is always 7, and
 * the answer has to repeat it.
 */
const renderFormula = (source: unknown, size: unknown = 20, display = true) =>
  page.evaluate(([source, display, size]) => window.vantorRenderFormula(source, display, size, '#000', 7), [
    source,
    display,
    size,
  ] as const)

/**
 * The link colour is written the way `getComputedStyle` gives it back, so that the test of links
 * can compare the two as text.
 */
const blockOptions = {
  bodySize: 16,
  lineSpacing: 8,
  color: '#000',
  weight: 400,
  italic: false,
  align: 'left',
  block: true,
  formulaSize: 18,
  link: 'rgb(0, 0, 255)',
}

/**
 * Both values are unknown in type, so that tests can pass what the host never should. The outcome
 * is read with `received`, not from this call.
 */
const renderBlock = (html: unknown, formulas: unknown = []) =>
  page.evaluate(([html, formulas, options]) => window.vantorRenderMath(html, formulas, options), [
    html,
    formulas,
    blockOptions,
  ] as const)

/** The edges of all that is painted on the page, which is white otherwise. */
const paintedEdges = async () => {
  // Only the page has a canvas to decode the picture with. A data URL doesn't taint that canvas,
  // so its pixels may be read.
  const picture = `data:image/png;base64,${(await page.screenshot()).toString('base64')}`
  return page.evaluate(async picture => {
    const image = new Image()
    image.src = picture
    await image.decode()
    const { width, height } = image
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
    context.drawImage(image, 0, 0)
    // Reads the four bytes of a pixel as one number. Opaque white is 0xffffffff in either byte
    // order.
    const pixels = new Uint32Array(context.getImageData(0, 0, width, height).data.buffer)
    const edges = { left: width, top: height, right: 0, bottom: 0 }
    pixels.forEach((pixel, index) => {
      if (pixel === 0xffffffff) return
      const x = index % width
      const y = Math.floor(index / width)
      edges.left = Math.min(edges.left, x)
      edges.top = Math.min(edges.top, y)
      // Right and bottom lie just past the last painted pixel: a lone one at x = 5 gives left 5
      // and right 6, a width of 1.
      edges.right = Math.max(edges.right, x + 1)
      edges.bottom = Math.max(edges.bottom, y + 1)
    })
    return edges
  }, picture)
}

// Has to come before any test that renders a formula, as the page remembers the size of the last
// one and would then scale to it.
test('a fit without a formula is confirmed all the same', async () => {
  await page.evaluate(() => window.vantorFitFormula(10, 10, 1))
  expect(await received(page)).toEqual([{ requestID: 1, ready: true }])
})

test.each([
  ['a fraction', '\\frac{a}{b}'],
  ['a tall root with an index', '\\sqrt[3]{\\frac{\\frac{a}{b}}{\\frac{c}{d}}}'],
  ['a wide accent and a brace', '\\widehat{abc}+\\underbrace{x+y}_{n}'],
  ['what hangs out to the left', '\\mathllap{ab}c'],
  ['slanted text', '\\textit{half}'],
  ['an equation with a number', 'a=b+c\\tag{1}'],
  ['Chinese text', '\\text{速度}=\\frac{s}{t}'],
])('%s is measured with every painted pixel, and no more than a margin', async (_what, source) => {
  const answer = await renderFormula(source, 40)
  if (!('width' in answer)) throw new Error(answer.stage)
  const { width, height, baseline } = answer
  expect([width, height].every(Number.isInteger)).toBe(true)
  expect(baseline).toBeGreaterThan(0)
  expect(baseline).toBeLessThan(height)
  // Away from the corner, so that nothing is lost beyond the page's edge.
  const away = 100
  // The content stands at 0, 0 by absolute position, so the margin moves it by exactly 100 pixels.
  // The next formula call drops the margin along with all other styles.
  await page.locator('#content').evaluate((content, away) => {
    content.style.margin = `${away}px`
  }, away)
  const edges = await paintedEdges()
  // The distance from each side of the measured box to the paint. With a width of 50 and paint
  // that ends at 149, the right side has 100 + 50 - 149 = 1 to spare; a negative number means
  // paint outside the box.
  const slack = [edges.left - away, edges.top - away, away + width - edges.right, away + height - edges.bottom]
  expect(Math.min(...slack)).toBeGreaterThanOrEqual(0)
  expect(Math.max(...slack)).toBeLessThan(25)
})

// Each row must get exactly as far as its stage. The long macro brings 2,000 tokens a use, so 15
// uses reach the cap of 30,000 and the sixteenth breaks it. The 3,333 powers make 9,999
// characters, just short enough to pass as a source and fail by their elements instead.
test.each([
  ['a source that is no text', 'input', 5, 20],
  ['a source of 10,001 characters', 'input', 'x'.repeat(10_001), 20],
  ['a size of 0', 'input', 'x', 0],
  ['a size of 257 pixels', 'input', 'x', 257],
  ['a size as text', 'input', 'x', '12'],
  ['an undefined command', 'katex', '\\nope', 20],
  ['an endless macro', 'katex', '\\def\\a{\\a\\a}\\a', 20],
  ['a macro that grows to 400,000 letters', 'katex', `\\def\\a{${'x'.repeat(2000)}}${'\\a'.repeat(200)}`, 20],
  ['300 powers of powers', 'katex', `${'x^{'.repeat(300)}x${'}'.repeat(300)}`, 20],
  ['nothing to paint', 'bounds', '', 20],
  ['a formula wider than 4096 pixels', 'bounds', 'x'.repeat(200), 256],
  ['more than 10,000 elements', 'bounds', 'x^2'.repeat(3333), 1],
])('%s is refused', async (_what, stage, source, size) => {
  expect(await renderFormula(source, size)).toEqual({ requestID: 7, error: true, stage })
})

test('the number of an equation stands beside it, not over it', async () => {
  const widths = []
  for (const source of ['a=b+c', 'a=b+c\\tag{1}']) {
    const answer = await renderFormula(source)
    widths.push('width' in answer ? answer.width : 0)
  }
  // At the default font size 20 pixels are one em; a number printed over the equation would hardly
  // widen it.
  expect(widths[1] - widths[0]).toBeGreaterThan(20)
})

// `\gdef` defines globally, and KaTeX keeps such macros in the object of macros it was given. If
// calls shared one, the second would know `\own`.
test('definitions do not outlive their formula', async () => {
  expect(await renderFormula('\\gdef\\own{x}\\own')).toHaveProperty('width')
  expect(await renderFormula('\\own')).toHaveProperty('stage', 'katex')
})

test('a formula is scaled into the box that the app chose', async () => {
  const scaleInto = async (width: number, height: number) => {
    await page.evaluate(([width, height]) => window.vantorFitFormula(width, height, 'fit'), [width, height] as const)
    expect(await received(page)).toEqual([{ requestID: 'fit', ready: true }])
  }
  const answer = await renderFormula('\\frac{a}{b}')
  if (!('width' in answer)) throw new Error(answer.stage)
  const edges = Object.values(await paintedEdges())
  // The smaller ratio wins: a box 5 times as wide and 3 times as high scales by 3. Scaling starts
  // from the corner at 0, 0, so each edge should land at three times its distance, give or take
  // the blur of edges.
  await scaleInto(answer.width * 5, answer.height * 3)
  const scaled = Object.values(await paintedEdges())
  for (const [index, edge] of edges.entries()) expect(Math.abs(scaled[index] - 3 * edge)).toBeLessThanOrEqual(4)
  // The next formula is measured at its own size again.
  expect(await renderFormula('\\frac{a}{b}')).toEqual(answer)
})

test('a block reports its height whenever its size changes, after a formula call as well', async () => {
  // Leaves a positioned and scaled formula behind, whose styles must not reach the block. The
  // confirmation is fetched so that it doesn't mix with the reports.
  await renderFormula('\\frac{a}{b}')
  await page.evaluate(() => window.vantorFitFormula(200, 200, 1))
  await received(page)
  const text = 'A text that needs one line in a wide view. '.repeat(3)
  const html = `${text}<i id="formula-0"></i> <i id="formula-1"></i>\n<i id="formula-2"></i>`
  await renderBlock(html, [
    { source: 'x^2', display: false },
    { source: '\\nope', display: false },
    { source: '\\nope{}', display: true },
  ])
  const counts = { rendered: 1, fallback: 2 }
  const first = await received(page)
  expect(first).toEqual([{ height: expect.any(Number), ...counts }])
  const { height } = first[0] as { height: number }
  // An inline formula that fails shows its source between dollar signs, one in display style shows
  // it bare. The two spellings tell them apart.
  expect(await page.locator('#content').innerText()).toContain('$\\nope$\n\\nope{}')
  await page.setViewportSize({ ...viewport, width: 300 })
  const [narrow] = (await received(page)) as { height: number }[]
  expect(narrow).toEqual({ height: expect.any(Number), ...counts })
  expect(narrow?.height).toBeGreaterThan(height)
  // A formula ends the reports.
  await renderFormula('\\frac{a}{b}')
  // Would change the size of a block that is still observed; the confirmation of the fit must be
  // the only message that follows.
  await page.setViewportSize(viewport)
  await page.evaluate(() => window.vantorFitFormula(10, 10, 'next'))
  expect(await received(page)).toEqual([{ requestID: 'next', ready: true }])
})

test('only links with a whole number call the app', async () => {
  // The empty text is here because `Number('')` is 0, and the twenty nines because a number can't
  // hold them exactly.
  const actions = ['-1', '1.5', 'x', '', '99999999999999999999', '3']
  await renderBlock(actions.map(action => `<a href="#gone" data-action="${action}">link</a>`).join(' '))
  await received(page)
  for (const link of await page.locator('a').all()) await link.click()
  expect(await received(page)).toEqual([3])
  expect(page.url()).not.toContain('gone')
  expect(
    await page
      .locator('a')
      .first()
      .evaluate(link => getComputedStyle(link).color),
  ).toBe(blockOptions.link)
})

// A formula belongs to the element whose id ends in its index, so the second of two formulas looks
// for `formula-1` in vain.
test.each([
  ['HTML that is no text', 5, []],
  ['HTML of 100,001 characters', 'x'.repeat(100_001), []],
  ['129 formulas', '<i id="formula-0"></i>', Array(129).fill({ source: 'x' })],
  ['a formula without a place', '<i id="formula-0"></i>', [{ source: 'x' }, { source: 'x' }]],
  ['a formula of 10,001 characters', '<i id="formula-0"></i>', [{ source: 'x'.repeat(10_001) }]],
])('%s fails the block', async (_what, html, formulas) => {
  await renderBlock(html, formulas)
  // A failed block reports an empty record, with neither height nor counts.
  expect(await received(page)).toEqual([{}])
})

test('nothing in a block runs, asks for anything or leads away', async () => {
  const nonce = await page.evaluate(() => document.querySelector('script')!.nonce)
  // Goes through `top`, so that code in a frame would reach the page's list as well. The quotes
  // are written as entities because the text stands inside attributes.
  const run = 'top.sent.push(&quot;ran&quot;)'
  const hostile = [
    `<script nonce="${nonce}">sent.push("ran")</script>`,
    `<img src="picture.png" onerror="${run}"><svg onload="${run}"><image href="picture.svg"/></svg>`,
    `<iframe srcdoc="<script nonce='${nonce}'>${run}</script>"></iframe>`,
    `<iframe src="frame.html"></iframe><object data="object.html"></object>`,
    '<link rel="stylesheet" href="style.css"><style>@import "http://127.0.0.1:9/style.css"</style>',
    '<p style="background: url(background.png)">text</p>',
    '<meta http-equiv="refresh" content="0;url=gone.html">',
  ]
  await renderBlock(`${hostile.join('')}<i id="formula-0"></i>`, [{ source: 'x' }])
  // What must not happen can't be awaited, so this gives handlers, requests and the refresh time
  // to show.
  await page.waitForTimeout(300)
  expect(await received(page)).toEqual([{ height: expect.any(Number), rendered: 1, fallback: 0 }])
  // Holds for the page's whole life, since the list begins with the page itself. Fonts are left
  // out because they load as formulas need them.
  expect(requests.filter(file => !file.startsWith('math/fonts/'))).toEqual([
    'math/math.html',
    'math/katex.min.css',
    'math/katex.min.js',
    'math/math.js',
  ])
})
