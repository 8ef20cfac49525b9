// The built site in a browser, for tests that open documents as the app does. `npm test` builds it first.
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import { findChromium } from './chromium.mjs'
import { builtSite, startHost } from './server.mjs'

export interface Site {
  browser: Browser
  host: Awaited<ReturnType<typeof startHost>>
}

/** A browser and a host for all tests of a file. Both are there when the first test begins. */
export const useSite = () => {
  const site = {} as Site
  beforeAll(async () => {
    site.browser = await chromium.launch({ executablePath: findChromium() })
    site.host = await startHost({ root: builtSite() })
  })
  afterAll(async () => {
    await site.browser?.close()
    await site.host?.close()
  })
  return site
}

/** Lists what a page asks for outside of the host's origin. */
export const watchOutside = (page: Page, { host }: Site) => {
  const outside: string[] = []
  page.on('request', request => {
    const url = request.url()
    if (!/^(?:data|blob):/.test(url) && !url.startsWith(host.origin)) outside.push(url)
  })
  return outside
}

/** What the app learns from the page's title, once it is decided. */
export const settledTitle = async (page: Page) => {
  await page.waitForFunction(() => document.title !== 'office-loading', null, { polling: 50 })
  return page.title()
}
