/*
 * Checks presentations from the outside, in a browser page that a host serves. A test hands deck
 * bytes to the host, goes to the viewer's address, waits for the title that tells how the load
 * ended, and then reads the document. One page and one list of outside requests serve all tests,
 * so dialog handlers, routes and recorded requests last from test to test unless a test takes them
 * back.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { settledTitle, useSite, watchOutside } from '../../host/test-site'
import { makeDeck, relationship, shape } from './test-deck'

// Presentations in the page that the host app ships.
const site = useSite()
let page: Page
let outside: string[]
beforeAll(async () => {
  page = await site.browser.newPage({ viewport: { width: 500, height: 600 } })
  outside = watchOutside(page, site)
})

/** Opens a deck as the app does; answers the title that the app gets. */
const open = async (bytes: ArrayBuffer, locale?: string) => {
  const { host } = site
  // The host gets the deck before the navigation. Each call loads the page anew, so no slides of
  // an earlier deck are left in it.
  host.options.document = { name: 'deck.pptx', bytes: new Uint8Array(bytes) }
  await page.goto(host.viewerAddress(locale))
  return settledTitle(page)
}

const label = (text: string) => shape({ box: [100, 100, 600, 100], text })

test('a long deck is there as a whole while few of its slides are mounted', async () => {
  expect(
    await open(makeDeck({ slides: Array.from({ length: 40 }, (_, index) => label(`Slide no ${index + 1}`)) })),
  ).toBe('office-ready')
  const column = page.locator('.korvel-pptx-content')
  const mounted = () => column.locator('.slide').count()
  // Measured before scrolling and compared again after it: a slide's place has to keep its size
  // whether or not the slide is mounted.
  const height = await column.evaluate(element => element.getBoundingClientRect().height)
  expect(await column.textContent()).toContain('Slide no 40')
  expect(await mounted()).toBeLessThan(19)
  await page.getByText('Slide no 25').scrollIntoViewIfNeeded()
  await column.locator('[data-slide-number="25"] .slide').waitFor()
  expect(await mounted()).toBeLessThanOrEqual(19)
  expect(await column.evaluate(element => element.getBoundingClientRect().height)).toBe(height)
  const slide = await column.locator('[data-slide-number="25"] .slide').boundingBox()
  expect(slide!.width).toBeLessThanOrEqual(500)
})

test('a hostile deck runs nothing and asks for nothing', async () => {
  const link = '<a:rPr><a:hlinkClick r:id="evil"/></a:rPr>'
  // The first text turns into literal tags once the XML is read, the second is a link to a script,
  // and the third has a description whose quote would end an attribute in single quotes.
  const slides = [
    shape({ box: [0, 0, 400, 100], text: '&lt;img src=x onerror=alert(1)&gt;&lt;script&gt;alert(1)&lt;/script&gt;' }),
    shape({ box: [0, 0, 400, 100], paragraphs: `<a:p><a:r>${link}<a:t>Press</a:t></a:r></a:p>` }),
    `<p:pic><p:nvPicPr><p:cNvPr id="5" name="" descr="' onload='alert(1)"/></p:nvPicPr><p:blipFill><a:blip r:link="far" r:embed="far"/></p:blipFill><p:spPr/></p:pic>`,
  ]
  const relationships =
    relationship('evil', 'hyperlink', 'javascript:alert(1)', true) +
    relationship('far', 'image', 'https://a.example/tracker.png', true)
  let alerts = 0
  // With a listener in place a dialog holds the page up until it is answered, so each one is
  // counted and dismissed.
  page.on('dialog', dialog => {
    alerts++
    return dialog.dismiss()
  })
  expect(await open(makeDeck({ slides, slideParts: { 1: { relationships }, 2: { relationships } } }))).toBe(
    'office-ready',
  )
  expect(await page.getByText('<script>alert(1)</script>').count()).toBe(1)
  expect(await page.locator('a').count()).toBe(0)
  expect({ alerts, outside }).toEqual({ alerts: 0, outside: [] })
})

// The s flag lets the dot run over line breaks between the message and the hint.
test.each([
  ['en-US', /not a valid PowerPoint OpenXML package.*Hint/s],
  ['zh-CN', /文件不是有效的 PowerPoint OpenXML 压缩包。.*建议/s],
])('a file that is no deck is explained in %s', async (locale, text) => {
  expect(await open(new TextEncoder().encode('<!doctype html><p>Sign in</p>').buffer as ArrayBuffer, locale)).toBe(
    'office-error',
  )
  expect(await page.locator('#viewer .paxel-web-shell').innerText()).toMatch(text)
})

test('a worker that can’t be loaded ends in an error', async () => {
  await page.route('**/pptx.worker.js', route => route.abort())
  expect(await open(makeDeck({ slides: [label('One')] }))).toBe('office-error')
  expect(await page.locator('#viewer .paxel-web-shell').innerText()).toContain('The PPTX Worker failed')
  // The next test uses the same page and would get no worker either.
  await page.unroute('**/pptx.worker.js')
})

test('a slide that can’t be shown says so in its place', async () => {
  const broken =
    '<p:graphicFrame><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"/></a:graphic></p:graphicFrame>'
  // The frame names a table but holds none. The slide after it shows that the rest of the deck
  // still comes.
  expect(await open(makeDeck({ slides: [label('One'), broken, label('Three')] }), 'zh-CN')).toBe('office-ready')
  const texts = await page.locator('.korvel-pptx-slide-slot').allInnerTexts()
  expect(texts.map(text => text.replace(/\s+/g, ' ').trim())).toEqual([
    'One',
    '第 2 页 某一页幻灯片解析失败。',
    'Three',
  ])
})
