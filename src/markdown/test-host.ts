// The app's side of the markdown pages, for their tests.
import { chromium, type Page, type Request } from 'playwright-core'
import { findChromium } from '../../host/chromium.mjs'
import { builtSite, startHost } from '../../host/server.mjs'

/** What a page has told the app through the bridge objects: JSON texts, and the numbers of tapped links. */
type Sent = (string | number)[]

declare global {
  interface Window {
    sent: Sent
  }
}

const provideBridges = () => {
  window.sent = []
  const result = (text: string) => window.sent.push(text)
  Object.assign(window, {
    VantorMath: { result, action: (index: number) => window.sent.push(index) },
    VantorMermaid: { result },
  })
}

/** Takes away what browsers have learnt since Chromium 83, the age of the oldest web views. */
const forgetNewerFunctions = () => {
  const forget = (owner: object, ...names: string[]) => {
    for (const name of names) Reflect.deleteProperty(owner, name)
  }
  const lists = ['at', 'findLast', 'findLastIndex', 'toReversed', 'toSorted', 'toSpliced', 'with']
  forget(Array.prototype, ...lists)
  forget(Object.getPrototypeOf(Uint8Array.prototype), ...lists)
  forget(String.prototype, 'at', 'replaceAll', 'isWellFormed', 'toWellFormed')
  forget(Object, 'hasOwn', 'groupBy')
  forget(Map, 'groupBy')
  forget(Promise, 'any', 'withResolvers', 'try')
  forget(URL, 'canParse', 'parse')
  forget(Set.prototype, 'union', 'intersection', 'difference', 'isSubsetOf', 'isSupersetOf', 'isDisjointFrom')
  for (const { prototype } of [Element, Document, DocumentFragment]) forget(prototype, 'replaceChildren')
  forget(window, 'structuredClone', 'WeakRef', 'FinalizationRegistry', 'AggregateError', 'Iterator', 'reportError')
  forget(Intl, 'Segmenter')
}

/** How large the app's web view is at first. */
export const viewport = { width: 400, height: 800 }

/** Starts a browser and an app that serves the built pages. */
export const startMarkdownHost = async () => {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const host = await startHost({ root: builtSite() })
  return {
    /** Opens a page as an old web view would, and lists what it asks for and the policy lets through. */
    async open(address: string) {
      const page = await browser.newPage({ viewport })
      const requests: string[] = []
      const nameOf = (request: Request) => request.url().replace(`${host.origin}/vantor/markdown/`, '')
      page.on('request', request => requests.push(nameOf(request)))
      page.on('requestfailed', request => {
        if (request.failure()?.errorText === 'csp') requests.splice(requests.indexOf(nameOf(request)), 1)
      })
      await page.addInitScript(provideBridges)
      await page.addInitScript(forgetNewerFunctions)
      await page.goto(`${host.origin}/vantor/markdown/${address}`)
      return { page, requests }
    },
    async stop() {
      await browser.close()
      await host.close()
    },
  }
}

/** Waits until a page has told the app something, and answers all that it has told since it was asked last. */
export const received = async (page: Page): Promise<unknown[]> => {
  await page.waitForFunction(() => window.sent.length > 0)
  const sent = await page.evaluate(() => window.sent.splice(0))
  return sent.map(item => (typeof item === 'string' ? JSON.parse(item) : item))
}
