/*
 * Drives the diagram page in a real browser through the functions it puts on its window, and
 * compares both the answers and what the page then shows. A source goes through the render call,
 * which queues, draws, checks and mounts it, while a finished SVG goes through the mount call,
 * which skips the drawing. Both end in the same SVG check, so the refused drawings are sent down
 * both ways. The tests share one page with its newest request, palette and viewport, so a test
 * that replaces something there has to put it back, and the one that blocks the renderer comes
 * last.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { received, startMarkdownHost } from '../test-host'

/**
 * Success and failure folded into one loose shape, so that tests can take out `svg` or `error`
 * without narrowing first. An answer carries either the size with `svg`, or `error`.
 */
interface DiagramAnswer {
  requestID: unknown
  width?: number
  height?: number
  svg?: string | null
  error?: string
}

/**
 * Types for code that runs inside the page. `mermaid` is listed because one test swaps its
 * `render` for a stub.
 */
declare global {
  interface Window {
    vantorRender(source: unknown, dark: boolean, requestID: unknown, zoomable: boolean): Promise<DiagramAnswer>
    vantorMount(svg: unknown, requestID: unknown, zoomable: boolean): DiagramAnswer
    vantorCancel(requestID?: unknown): void
    vantorPrepareCapture(requestID: unknown): void
    mermaid: { render(id: string, source: string, stage: Element): Promise<{ svg: string }> }
  }
}

// One page for all tests, as in the app: no call may depend on what came before it.
let host: Awaited<ReturnType<typeof startMarkdownHost>>
let page: Page
let requests: string[]
beforeAll(async () => {
  host = await startMarkdownHost()
  ;({ page, requests } = await host.open('mermaid/mermaid-preview.html'))
})
// If the host fails to start, `host` is still undefined here; the `?.` keeps the teardown from
// adding a second error.
afterAll(() => host?.stop())

/**
 * The callback runs in the page and can't see variables of the test, so everything it needs
 * travels in the one argument, a tuple.
 */
const render = (source: unknown, requestID: unknown = 1, dark = true) =>
  page.evaluate(([source, dark, requestID]) => window.vantorRender(source, dark, requestID, false), [
    source,
    dark,
    requestID,
  ] as const)

const mount = (svg: unknown) => page.evaluate(svg => window.vantorMount(svg, 'mount', false), svg)

/**
 * The default view box gives an answer of width 20 and height 10. Passing `attributes` replaces
 * it, so a test that wants another attribute must state the view box again.
 */
const svgOf = (content: string, attributes = 'viewBox="0 0 20 10"') =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" ${attributes}>${content}</svg>`

const shownText = () => page.locator('#diagram').textContent()

// The labels are a selection, not the whole text. The pie's 75% is computed by the renderer: 3 of
// 3 + 1.
test.each([
  [
    'flowchart',
    'flowchart LR\nA[开始] -->|yes| B{Done?}\nsubgraph G\nC\nend\nB --> C',
    ['开始', 'yes', 'Done?', 'G', 'C'],
  ],
  ['sequence', 'sequenceDiagram\nAnn->>Bob: Hello\nNote over Bob: thinks', ['Ann', 'Bob', 'Hello', 'thinks']],
  ['class', 'classDiagram\nAnimal <|-- Duck : is\nDuck : +swim()', ['Animal', 'Duck', 'is', '+swim()']],
  ['state', 'stateDiagram-v2\n[*] --> Still\nStill --> Moving : push', ['Still', 'Moving', 'push']],
  ['entity relationship', 'erDiagram\nUSER ||--o{ ORDER : places\nUSER {\nstring name\n}', ['USER', 'places', 'name']],
  ['gantt', 'gantt\ndateFormat YYYY-MM-DD\nsection One\nTask :crit, 2024-01-01, 9d', ['One', 'Task']],
  ['pie', 'pie title Pets\n"Dogs" : 3\n"Cats" : 1', ['Pets', 'Dogs', '75%']],
  ['journey', 'journey\ntitle Day\nsection Work\nTea: 5: Me', ['Day', 'Work', 'Tea', 'Me']],
  ['git', 'gitGraph\ncommit id: "first"\nbranch next\ncommit', ['first', 'next']],
  ['mindmap', 'mindmap\nRoot\n Leaf', ['Root', 'Leaf']],
  ['timeline', 'timeline\n2002 : Start\n2004 : End', ['2002', 'End']],
  ['quadrant', 'quadrantChart\nquadrant-1 Expand\nPoint: [0.3, 0.6]', ['Expand', 'Point']],
  ['chart', 'xychart-beta\nx-axis [jan, feb]\nbar [5, 6]', ['jan', 'feb']],
])('%s diagrams keep their labels and state plain colours', async (_type, source, labels) => {
  const { svg, width, height, error } = await render(source)
  expect(error).toBeUndefined()
  expect(width).toBeGreaterThan(0)
  expect(height).toBeGreaterThan(0)
  const text = await shownText()
  for (const label of labels) expect(text).toContain(label)
  // Web views of Chromium 83's age know neither relative nor mixed colours.
  expect(svg).not.toMatch(/var\(|color\(|color-mix|light-dark|from /)
})

// Going from dark to light also covers the palette switch: the renderer is configured again only
// when the palette differs from the last one.
test.each([
  ['dark', true, 'rgb(230, 230, 230)'],
  ['light', false, 'rgb(32, 33, 36)'],
])('labels are readable on the %s palette', async (_name, dark, color) => {
  const sources = ['flowchart LR\nA[Text] -->|edge| B[More]', 'packet-beta\n0-15: "Port"', 'mindmap\nRoot((A))\n B\n C']
  // Each source has to give exactly three text elements, as the comparison covers the list's
  // length too.
  for (const source of sources) {
    await render(source, 1, dark)
    const texts = page.locator('#diagram text')
    expect(await texts.evaluateAll(texts => texts.map(text => getComputedStyle(text).fill))).toEqual([
      color,
      color,
      color,
    ])
  }
})

// Both calls name their request before either drawing starts, so when the old one's turn comes it
// is no longer the newest and is answered without being drawn.
test('of two diagrams asked for at once the second is shown, and comes back from the cache without rendering', async () => {
  const answers = await page.evaluate(() =>
    Promise.all([
      window.vantorRender('flowchart LR\nOld', true, 'old', false),
      window.vantorRender('flowchart LR\nNew', true, 'new', true),
    ]),
  )
  expect(answers).toEqual([
    { requestID: 'old', error: 'stale' },
    { requestID: 'new', width: expect.any(Number), height: expect.any(Number), svg: expect.stringContaining('New') },
  ])
  const viewport = page.locator('meta[name=viewport]')
  expect(await viewport.getAttribute('content')).toContain('maximum-scale=10')
  // Cancelling a request that isn't the newest must leave the diagram alone; the call without an
  // ID further down drops whichever is newest.
  await page.evaluate(() => window.vantorCancel('old'))
  expect(await shownText()).toBe('New')
  const { requestID: _, ...drawing } = answers[1]
  await page.evaluate(() => window.vantorCancel())
  expect(await shownText()).toBe('')
  // Equality here means that a checked SVG passes the check a second time unchanged.
  expect(await mount(drawing.svg)).toEqual({ requestID: 'mount', ...drawing })
  expect(await shownText()).toBe('New')
  expect(await viewport.getAttribute('content')).toContain('user-scalable=no')
})

test('a diagram that is mounted or cancelled while another is drawn keeps that one away', async () => {
  const answers = await page.evaluate(async svg => {
    const broken = window.vantorRender('flowchart LR\nA --', true, 'broken', false)
    // Let the first one begin.
    await Promise.resolve()
    // The broken drawing is under way by now. Its failure arrives after this mount and may clear
    // the container only if its request were still the newest, so "Cached" has to survive.
    const mounted = window.vantorMount(svg, 'cached', false)
    const shown = [(await broken).error, document.getElementById('diagram')!.textContent]
    const cancelled = window.vantorRender('flowchart LR\nGone', true, 'cancelled', false)
    await Promise.resolve()
    window.vantorCancel('cancelled')
    return { mounted: mounted.requestID, shown, cancelled: await cancelled }
  }, svgOf('<text>Cached</text>'))
  expect(answers).toEqual({
    mounted: 'cached',
    shown: [expect.not.stringContaining('stale'), 'Cached'],
    cancelled: { requestID: 'cancelled', error: 'stale' },
  })
  expect(await shownText()).toBe('')
  // The hidden stage has to go after a failed drawing as well as after a cancelled one.
  expect(await page.locator('.render-stage').count()).toBe(0)
})

// The limits are passed by one: 100,001 characters against 100,000, and 501 edges against 500. The
// directive is split over two lines because blanks and line breaks may stand between `%%` and the
// brace.
test.each([
  ['no text', 5, '源码为空或超过 100000 字符限制。'],
  ['100,001 characters', 'x'.repeat(100_001), '源码为空或超过 100000 字符限制。'],
  ['only blanks', ' \n ', '图表源码为空。'],
  ['a directive', 'flowchart LR\nA\n%% \n {init: {}}', '预览不支持源码中的配置指令，请移除配置后重试。'],
  ['front matter', '\n ---\ntitle: x\n---\nflowchart LR\nA', '预览不支持源码中的配置指令，请移除配置后重试。'],
  ['a fault', 'flowchart LR\nA --', expect.stringMatching(/^[\s\S]{5,500}$/)],
  ['501 edges', `flowchart LR\n${'A --> B\n'.repeat(501)}`, expect.stringMatching(/edge/i)],
  [
    'a row too wide to show',
    `flowchart LR\n${Array.from({ length: 80 }, (_, i) => `N${i}`).join(' --> ')}`,
    'Invalid dimensions.',
  ],
])('%s: no such source is drawn', async (_what, source, error) => {
  expect(await render(source)).toEqual({ requestID: 1, error })
  expect(await shownText()).toBe('')
})

// The SVG check removes links together with their content, so the link tags must be stripped
// before it or node B would vanish. The `>` in the address must not end the tag early.
test('nodes with a link stay, without it', async () => {
  const { svg } = await render('flowchart LR\nA --> B\nclick B "https://example.org/?a>b"')
  expect(await shownText()).toBe('AB')
  expect(svg).not.toContain('example.org')
})

// Only `%%` followed by a brace, or `---` at the very start, counts as configuration.
test('comments and rulers in a source are no configuration', async () => {
  expect(await render('flowchart LR\n%% a comment\nA --- B')).toHaveProperty('svg')
})

test('what could act or reach out of an SVG is taken away', async () => {
  const { svg } = await mount(
    svgOf(
      `<script>sent.push(1)</script><foreignObject/><image href="a.png"/><a href="b.html"><text>link</text></a><set/>
      <meta xmlns="http://www.w3.org/1999/xhtml" http-equiv="refresh" content="0;url=gone.html"/>
      <use xlink:href="c.svg#x"/><g onclick="sent.push(1)" ONLOAD="x" nonce="x"><text>kept</text></g>
      <path marker-end="url(#arrow)" fill="url( '#fill' )"/>`,
      'viewBox="0 0 4096 0.5" onload="sent.push(1)"',
    ),
  )
  expect(svg).not.toMatch(/<(script|foreignObject|image|a|set|meta)\b|>link<|href|onclick|onload|nonce/i)
  expect(svg).toMatch(/<use\/>.*<text>kept<\/text>.*url\(#arrow\)/s)
  // Gives the refresh, which has a delay of 0, time to leave the page had it survived.
  await page.waitForTimeout(200)
  expect(page.url()).toContain('mermaid-preview.html')
  expect(await page.evaluate(() => window.sent)).toEqual([])
})

test.each([
  ['no SVG', '<html xmlns="http://www.w3.org/1999/xhtml"/>', 'Invalid SVG.'],
  ['broken XML', svgOf('<g>'), 'Invalid SVG.'],
  ['more than 2,000,000 characters', svgOf('x'.repeat(2_000_000)), 'Invalid SVG.'],
  ['an imported style', svgOf('<style>@IMPORT "a.css"</style>'), 'External SVG style.'],
  ['an external address in a style', svgOf('<style>g { fill: url( "a.svg#b") }</style>'), 'External SVG style.'],
  ['an external address in an attribute', svgOf('<g fill="URL(a.svg#b)"/>'), 'External SVG resource.'],
  ['one behind a blank', svgOf('<g fill="url(\' http://a/b\')"/>'), 'External SVG resource.'],
  ['a data address', svgOf('<g style="fill: url(data:image/png;base64,AA)"/>'), 'External SVG resource.'],
  ['no view box', svgOf('', ''), 'Invalid dimensions.'],
  ['a view box of 4097 pixels', svgOf('', 'viewBox="0 0 4097 1"'), 'Invalid dimensions.'],
  ['a view box without height', svgOf('', 'viewBox="0 0 10 0"'), 'Invalid dimensions.'],
])('%s: no such drawing is shown, from the cache neither', async (_what, svg, error) => {
  // Something must be showing first, or the empty container afterwards would prove nothing.
  await mount(svgOf('<text>before</text>'))
  expect(await mount(svg)).toEqual({ requestID: 'mount', error: 'invalid-cache' })
  expect(await shownText()).toBe('')
  // Feeds the same SVG through the render path by standing in for the renderer, then restores it
  // for the later tests. This path passes on the check's own message, where mounting answers
  // `invalid-cache`.
  const answer = await page.evaluate(async svg => {
    const { render } = window.mermaid
    window.mermaid.render = async () => ({ svg })
    const answer = await window.vantorRender('flowchart LR\nA', true, 1, false)
    window.mermaid.render = render
    return answer
  }, svg)
  expect(answer).toEqual({ requestID: 1, error })
})

// The 1,100,000 quotes stay below the 2,000,000 characters allowed for an SVG, but JSON escapes
// each as two, which makes at least 2,200,000 and exceeds the answer's limit.
test('a diagram too long for the app’s bridge is shown, but not handed out', async () => {
  const quotes = '"'.repeat(1_100_000)
  expect(await mount(svgOf(`<desc>${quotes}</desc>`))).toEqual({ requestID: 'mount', width: 20, height: 10, svg: null })
  expect(await shownText()).toBe(quotes)
})

// Without an SVG in the container there is no style to change, yet the confirmation still follows
// two animation frames later.
test('a capture is confirmed, with and without a diagram', async () => {
  for (const svg of [svgOf('<g/>'), '']) {
    await mount(svg)
    await page.evaluate(() => window.vantorPrepareCapture('capture'))
    expect(await received(page)).toEqual([{ requestID: 'capture', ready: true }])
  }
})

test('the page asks for nothing but its own files, and says so when the renderer is missing', async () => {
  // Compares the order as well, and comes before the reload below so that it covers the first
  // load.
  expect(requests).toEqual(
    ['mermaid-preview.html', 'compatibility.js', 'mermaid.min.js', 'mermaid-preview.js'].map(file => `mermaid/${file}`),
  )
  // The block stays in place and the reloaded page has no renderer, so a test that draws can't
  // follow this one.
  await page.route('**/mermaid.min.js', route => route.abort())
  await page.reload()
  expect(await render('flowchart LR\nA')).toEqual({ requestID: 1, error: '本地 Mermaid 引擎加载失败。' })
})
