/*
 * Loads presentations made in memory through the host's page in a real browser and judges them by
 * the title, the canvases and the messages that come out. The tests share one page of 360 by 640
 * pixels, so `open` sets the next document on the host and navigates again. `outside` is watched
 * from before the first load and must still be empty after the long deck has been scrolled.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { settledTitle, useSite, watchOutside } from '../../host/test-site'
import { compoundFile } from '../codecs/packages/test-compound-file'
import { makeDeck } from '../pptx/test-deck'
import { RT } from './model/constants'
import { atom, drawing, presentation, shape, text, textBox, u32 } from './test-presentation'

// Old presentations in the page that the host app ships.
const site = useSite()
let page: Page
let outside: string[]
beforeAll(async () => {
  page = await site.browser.newPage({ viewport: { width: 360, height: 640 } })
  outside = watchOutside(page, site)
})

/** Opens a file as the app does; answers the title that the app gets. */
const open = async (bytes: Uint8Array, name = 'deck.ppt') => {
  const { host } = site
  host.options.document = { name, bytes }
  await page.goto(host.viewerAddress())
  return settledTitle(page)
}

const label = (characters: string) =>
  shape({ id: 1025, preset: 202, box: [100, 100, 700, 200], children: textBox(text(characters)) })

test('the first slide is drawn when the app learns that the document is ready', async () => {
  const slides = Array.from({ length: 40 }, (_, index) => ({ children: drawing(label(`Slide ${index + 1}`)) }))
  expect(await open(presentation({ slides }))).toBe('office-ready')
  // A canvas exists for each of the 40 slides from the start; whether it has been drawn shows in
  // its render state, which the last slide is checked for below.
  const canvases = page.locator('#viewer canvas[data-slide-index]')
  expect(await canvases.count()).toBe(40)
  const first = await canvases.first().evaluate((canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    // Each pixel is read as one 32-bit number. A blank canvas holds a single value, so two or more
    // mean that something was painted.
    return { width: canvas.getBoundingClientRect().width, colours: new Set(new Uint32Array(data.buffer)).size }
  })
  expect(first.width).toBe(340)
  expect(first.colours).toBeGreaterThan(1)
  // No worker may be left running once the app has been told that the document is ready.
  expect(page.workers()).toEqual([])
  // The keys scroll without a tap, and what comes into view is drawn.
  await page.waitForFunction(() => document.querySelector('#viewer')!.shadowRoot!.activeElement)
  await page.keyboard.press('End')
  await page.locator('#viewer canvas[data-slide-index="39"][data-render-state="rendered"]').waitFor()
  expect(outside).toEqual([])
})

test.each([
  ['a newer presentation', 'deck.ppt', new Uint8Array(makeDeck({ slides: [''] })), '.korvel-pptx-content .slide'],
  ['an older one', 'deck.pptx', presentation(), 'canvas[data-slide-index]'],
])('%s opens although it is called %s', async (_, name, bytes, slide) => {
  // The bytes decide which viewer opens the file: both names here carry the other format's ending.
  expect(await open(bytes, name)).toBe('office-ready')
  expect(await page.locator(`#viewer ${slide}`).count()).toBe(1)
})

test.each([
  [
    'a file with a password',
    presentation({ streams: { 'Current User': atom(RT.CurrentUserAtom, u32(20, 0xf3d1c4df, 0, 0, 0)) } }),
    'This presentation is protected with a password',
  ],
  [
    'a newer one with a password',
    compoundFile({ EncryptedPackage: new Uint8Array(9) }),
    'This presentation is protected with a password',
  ],
  ['half a file', presentation().slice(0, 1500), /./],
])('%s ends in an error that says why', async (_, bytes, message) => {
  expect(await open(bytes)).toBe('office-error')
  // A string must occur somewhere in the text, while `/./` accepts whatever message is not empty.
  expect(await page.locator('#viewer .paxel-web-shell').innerText()).toMatch(message)
  expect(page.workers()).toEqual([])
})
