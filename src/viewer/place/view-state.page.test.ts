/*
 * Checks against a laid-out page how a document's place is read, restored and held while its
 * layout changes. Most tests build a scrolling frame with a generic provider, move it by setting
 * scrollTop as a reader would, change the content or the view, and compare positions in pixels.
 * The pauses matter: they let scroll events and frames pass, and they separate scrolling that
 * follows a restore from the reader's own. The last tests cover zoom, the choice between providers
 * and overlapping restores.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ViewState, ViewStateProvider } from '../contract'
import { createNotifier } from '../events'
import { registerZoomProvider } from '../zoom/zoom'
import { createGenericViewStateProvider } from './generic-view-state'
import { findViewStateProvider, isRestorableViewState, registerViewStateProvider } from './view-state'
import { createViewStateController } from './view-state-controller'

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

let release: (() => void)[] = []
afterEach(() => {
  // Providers end before their elements go, so none of them reacts to the emptied body.
  for (const end of release) end()
  release = []
  document.body.replaceChildren()
})

/** A document of 2000 pixels in a frame of 1000, which scrolls it from inside or from around it. */
const setUp = (scrollsAround = false) => {
  const frame = document.body.appendChild(document.createElement('div'))
  const host = frame.appendChild(document.createElement('div'))
  host.innerHTML = '<div style="height:2000px;width:1600px"></div>'
  // The content is 2000 by 1600 in a view of 1000 by 800, which leaves 1000 pixels to scroll down
  // and 800 sideways.
  const scroller = scrollsAround ? frame : host
  scroller.style.cssText = 'width:800px;height:1000px;overflow:auto;scrollbar-width:none'
  const generic = createGenericViewStateProvider({ host, renderer: 'plain' })
  release.push(generic.destroy)
  const changes = vi.fn()
  generic.provider.subscribe(({ action, source, state }) => changes(action, source, state.scroll!.top))
  return { host, scroller, changes, ...generic }
}

// With 1000 pixels to scroll, a ratio of 0.5 is 500, and 5000 and -5 end at 1000 and 0. A top wins
// over a ratio given with it, and an empty scroll leaves the 300 set before.
test.each<[string, ViewState['scroll'], number]>([
  ['a position', { top: 100, topRatio: 0.5 }, 100],
  ['a share of the document', { topRatio: 0.5 }, 500],
  ['a place beyond the end', { top: 5000 }, 1000],
  ['a place before the start', { top: -5 }, 0],
  ['no place', {}, 300],
])('%s is restored as far as it goes', async (_what, scroll, top) => {
  const { scroller, provider } = setUp()
  scroller.scrollTop = 300
  expect((await provider.applyState({ scroll }, { notify: false })).scroll!.top).toBe(top)
})

test.each([false, true])('scrolling is the reader’s, unless we did it (scrolled from around: %s)', async around => {
  const { scroller, provider, changes } = setUp(around)
  await provider.applyState({ scroll: { top: 200 } }, { source: 'initial' })
  // This comes so soon after the restore that it passes for a part of it: 250 is never reported,
  // while 300, set over 200 ms later, is the reader's.
  scroller.scrollTop = 250
  await pause(60)
  expect(changes.mock.calls).toEqual([['restore', 'initial', 200]])
  await pause(200)
  scroller.scrollTop = 300
  await vi.waitFor(() => expect(changes.mock.calls.slice(1)).toEqual([['scroll', 'user', 300]]))
})

test('the place is found again among pages that arrive late and have other heights', async () => {
  const { host, scroller, provider } = setUp()
  const write = (count: number, height: number) => {
    const pages = Array.from({ length: count }, (_, page) => `<p style="margin:0;height:${height}px">${page}</p>`)
    host.innerHTML = `<div>${pages.join('')}</div>`
  }
  // Reads the page number at half the height of the view, the line by which a place is judged
  // here.
  const shown = () => {
    const { left, top } = scroller.getBoundingClientRect()
    return document.elementFromPoint(left + 10, top + scroller.clientHeight / 2)!.textContent
  }
  write(30, 400)
  scroller.style.height = '500px'
  // The middle of the view is at 8000 + 250 = 8250, and 8250 / 400 lies within page 20.
  scroller.scrollTop = 8000
  expect(shown()).toBe('20')
  const kept = provider.getState()
  // Five pages of 300 are only 1500 pixels high, so page 20 doesn't exist yet when the place is
  // applied. The provider has to go on once the other pages arrive, with page 20 now starting at
  // 6000 instead of 8000.
  write(5, 300)
  await provider.applyState(kept)
  write(30, 300)
  await vi.waitFor(() => expect(shown()).toBe('20'))
  // From now on the reader goes where they like.
  scroller.scrollTop = 1000
  await pause(200)
  expect(scroller.scrollTop).toBe(1000)
})

test('the place is found again on a page that is only laid out when the reader is near', async () => {
  const { host, scroller, provider } = setUp()
  const draw = (styles = '') => {
    // An article that was not yet laid out counts as 100 pixels whatever it holds, so the document
    // starts far below its full 15000 pixels and grows as the reader gets near.
    const heights = [5000, 4000, ...Array(60).fill(100)]
    const pages = heights.map(
      height =>
        `<article style="content-visibility:auto;contain-intrinsic-size:1px 100px"><p style="margin:0;height:${height}px"></p></article>`,
    )
    host.innerHTML = `${styles}<div>${pages.join('')}</div>`
    scroller.scrollTop = 0
  }
  draw()
  // The stop at 4500 shows the start of the second article, which then takes its 4000 pixels. Only
  // with these does 7500 lie inside it, between 5000 and 9000.
  for (const top of [4500, 7500]) {
    await pause(100)
    scroller.scrollTop = top
  }
  await pause(100)
  const kept = provider.getState()
  // The style element stands ahead of the pages this time, and the path still has to come out the
  // same.
  draw('<style></style>')
  await pause(100)
  await provider.applyState(kept)
  await vi.waitFor(() => expect(provider.getState().scroll!.place!.path).toEqual(kept.scroll!.place!.path))
})

/** Thirty paragraphs of 400 pixels in a page of 500, whose zoom tells when they were laid out. */
const setUpPages = () => {
  const page = document.body.appendChild(document.createElement('div'))
  // Without overflow-anchor:none the browser could hold the line by itself, and the tests would
  // pass without the provider doing anything.
  page.style.cssText = 'width:400px;height:500px;overflow:auto;overflow-anchor:none'
  page.innerHTML = `<div>${'<p style="margin:0;height:400px"></p>'.repeat(30)}</div>`
  const laidOut = createNotifier()
  const steps = { zoomIn() {}, zoomOut() {}, resetZoom() {}, setZoom() {} }
  // The zoom is registered before the provider is made, and laidOut.emit() then plays the
  // renderer's news that pages have their final size.
  registerZoomProvider(page, { getState: () => ({ scale: 1 }), subscribe: laidOut.subscribe, ...steps })
  const { provider, destroy } = createGenericViewStateProvider({ host: page, renderer: 'plain' })
  release.push(destroy)
  return { page, paragraphs: [...page.querySelectorAll('p')], laidOut, provider }
}

test('pages that find their height above the reader don’t push the line away', async () => {
  const { page, paragraphs, laidOut } = setUpPages()
  page.scrollTop = 8000
  await pause(60)
  const top = paragraphs[20].getBoundingClientRect().top
  // Pages 3 and 19 stand above page 20 and grow by 300 each, so the position has to go from 8000
  // to 8600. Page 25 stands below and must not count. The result is read right after the news,
  // with no frame in between.
  for (const index of [3, 19, 25]) paragraphs[index].style.height = '700px'
  laidOut.emit()
  expect([paragraphs[20].getBoundingClientRect().top, page.scrollTop]).toEqual([top, 8600])
})

test.each([
  ['lines around a page', '<div style="position:absolute;inset:0"></div>', 'p'],
  ['columns of a table', '<table style="border-spacing:0"><colgroup><col></colgroup>', 'tr'],
])('%s are no place', async (_name, before, part) => {
  const { page, laidOut } = setUpPages()
  page.innerHTML = `<div style="position:relative">${before}${`<${part} style="height:400px"><td></td></${part}>`.repeat(30)}</div>`
  const parts = page.querySelectorAll<HTMLElement>(part)
  page.scrollTop = 8000
  await pause(60)
  const { top } = parts[20].getBoundingClientRect()
  // The first part grows by 600. A place kept as a share of the overlay or the column, which span
  // all parts, would go wrong: 8000 of 12000 is two thirds, and two thirds of 12600 is 8400, not
  // 8600.
  parts[0].style.height = '1000px'
  laidOut.emit()
  expect(parts[20].getBoundingClientRect().top).toBe(top)
})

test('a reader between two parts of a document stays there too', async () => {
  const { page, paragraphs, laidOut } = setUpPages()
  for (const { style } of paragraphs) style.cssText += 'margin-bottom:400px;content-visibility:auto'
  // Parts now repeat every 800 pixels. The middle of the view, 8600, falls between part 10, which
  // ends at 8400, and part 11, which starts at 8800.
  page.scrollTop = 8350
  await pause(60)
  laidOut.emit()
  expect(page.scrollTop).toBe(8350)
})

test('on the way to a place, neither late news of our scrolling nor a short document passes for the reader', async () => {
  const { page, paragraphs, laidOut, provider } = setUpPages()
  page.scrollTop = 8000
  const kept = provider.getState()
  // Ten paragraphs leave 4000 pixels, of which 3500 can be scrolled, so the place at 8000 is out
  // of reach for now.
  for (const paragraph of paragraphs.slice(10)) paragraph.remove()
  page.scrollTop = 0
  await pause(60)
  await provider.applyState(kept)
  await pause(200)
  // A scroll event without any movement must not end the way to the place.
  page.dispatchEvent(new Event('scroll'))
  await pause(40)
  laidOut.emit()
  page.firstElementChild!.append(...paragraphs)
  await vi.waitFor(() => expect(page.scrollTop).toBe(8000))
  // Only 3000 pixels are left, so the browser itself pulls the position back to 2500. That isn't
  // the reader either: with a margin of 100 the place is found again at 8000 + 100.
  paragraphs[0].style.marginTop = '-9000px'
  expect(page.scrollTop).toBeLessThan(8000)
  paragraphs[0].style.marginTop = '100px'
  await vi.waitFor(() => expect(page.scrollTop).toBe(8100))
  // A finger that moves the page is the reader's, also while pages arrive.
  page.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  // After the pointer went down this move counts at once, and the growing last page no longer
  // brings back 8100.
  page.scrollTop = 3000
  paragraphs[29].style.height = '500px'
  await pause(200)
  expect(page.scrollTop).toBe(3000)
})

test.each([{ top: 0 }, { topRatio: 0.1 }])('pages that find their height don’t undo a jump to %j', async scroll => {
  const { page, laidOut, provider } = setUpPages()
  page.scrollTop = 8000
  await pause(60)
  // There are 12000 - 500 = 11500 pixels to scroll, so the ratio of 0.1 means 1150. The news of
  // the layout must hold this new place, not the 8000 from before.
  const { top } = (await provider.applyState({ scroll })).scroll!
  laidOut.emit()
  expect([page.scrollTop, top]).toEqual([top, expect.not.closeTo(8000)])
})

test('a reader who leaves the place right away isn’t brought back by pages that find their height', async () => {
  const { page, laidOut, provider } = setUpPages()
  await provider.applyState({ scroll: { top: 8000, place: { top: 8000, path: [[0, 0.7]] } } })
  // The first step comes straight after the restore, and the news follows each step within 40 ms.
  // The last position is 5000 - 4 * 100 = 4600.
  for (let step = 0; step < 5; step++) {
    page.scrollTop = 5000 - step * 100
    await pause(40)
    laidOut.emit()
  }
  expect(page.scrollTop).toBe(4600)
})

test('a reader who goes on right when the phone is turned stays there while the pages are scaled', async () => {
  const { page, paragraphs, laidOut } = setUpPages()
  page.scrollTop = 2000
  await pause(60)
  page.style.width = '800px'
  await pause(60)
  page.scrollTop = 8000
  // Pages are scaled in a frame, which begins with the news of what scrolled.
  await new Promise(requestAnimationFrame)
  // Pages double in height, so the middle goes from 8250 to 16500, and the top is 250 above it.
  // Holding the place from before the turn would lead back to the middle at 2250.
  for (const { style } of paragraphs) style.height = '800px'
  laidOut.emit()
  await pause(60)
  expect(page.scrollTop).toBe(16_250)
})

test('a document that ends on the way to its place doesn’t move the next one', async () => {
  const { host, scroller, provider, destroy } = setUp(true)
  scroller.scrollTop = 500
  await pause(60)
  const applied = provider.applyState({ scroll: { top: 700 } })
  // The document ends while its restore is still under way. The frame around it stays and shows
  // the next one, so a late step to 700 would move the wrong document.
  destroy()
  host.innerHTML = '<p style="height:9000px"></p>'
  scroller.scrollTop = 0
  await applied
  await pause(60)
  expect(scroller.scrollTop).toBe(0)
})

test.each([0, 30])(
  'the reader stays on the page when the phone is turned and pages follow after %i ms',
  async delay => {
    const { host, scroller, changes } = setUp()
    scroller.style.cssText += '--page:1600px'
    host.innerHTML = '<p style="margin:0;width:200%;height:var(--page)"></p>'.repeat(20)
    const page = () => (scroller.scrollTop + scroller.clientHeight / 2) / host.firstElementChild!.clientHeight
    const across = () => (scroller.scrollLeft + scroller.clientWidth / 2) / scroller.scrollWidth
    // After the turn there is less to scroll than this.
    scroller.scrollTop = 24_000
    // The middle is at (600 + 400) / 1600 = 0.625 of the width. After the turn the content is 800
    // wide and the view 400, so the same share means a scrollLeft of 300.
    scroller.scrollLeft = 600
    await pause(200)
    // This is 24500 / 1600 = 15.3125 pages. With pages of 800 in a view of 1600 it takes a
    // position of 12250 - 800 = 11450.
    const before = page()
    scroller.style.cssText += 'width:400px;height:1600px'
    if (delay) await pause(delay)
    scroller.style.cssText += '--page:800px'
    // That the web view itself scrolled may be told before the new width.
    if (!delay) scroller.dispatchEvent(new Event('scroll'))
    await vi.waitFor(() => expect(page()).toBeCloseTo(before, 2))
    await vi.waitFor(() => expect(across()).toBe(0.625))
    await pause(60)
    // The reader's first move is the only one reported; neither the turn nor the correction after
    // it counts as scrolling.
    expect(changes.mock.calls.map(([action]) => action)).toEqual(['scroll'])
  },
)

test.each([
  ['followed the width does so again', {}, 0.9],
  ['was zoomed gets its scale back', { followsWidth: false }, 0.4],
  ['is given another scale takes it', { scale: 2 }, 0.4],
])('a document that %s, though its view has another width by now', async (_name, kept, expected) => {
  const { host, provider } = setUp()
  let scale = 0.9
  const setZoom = (next: number) => {
    scale = next
  }
  const steps = { zoomIn() {}, zoomOut() {}, resetZoom() {} }
  const getState = () => ({ scale, followsWidth: true })
  registerZoomProvider(host, { getState, subscribe: createNotifier().subscribe, setZoom, ...steps })
  // Only a kept scale that equals the zoom's own and followed the width is left out, which keeps
  // 0.9. In the last case the zoom says 2 and the state 0.4, so 0.4 was asked for and is set.
  await provider.applyState({ scale: 0.4, zoom: { scale: 0.4, followsWidth: true, ...kept } })
  expect(scale).toBe(expected)
})

test('a document without a fit of its own is fitted by its zoom', async () => {
  const { host, provider, changes } = setUp()
  const { subscribe } = createNotifier()
  let scale = 2
  const setZoom = (next: number) => {
    scale = next
  }
  const steps = { zoomIn() {}, zoomOut() {}, resetZoom() {} }
  const request = { mode: 'width', resize: 'always', padding: 0, source: 'api', reason: 'api' } as const
  const fitWidth = () => provider.fit({ ...request, viewportWidth: 800, viewportHeight: 1000, container: host })
  expect(await fitWidth()).toMatchObject({ applied: false, reason: 'zoom-provider-unavailable' })
  registerZoomProvider(host, { getState: () => ({ scale }), subscribe, setZoom, ...steps })
  // At scale 2 the content is 1600 wide, so at scale 1 it takes the 800 that the view offers. The
  // zoom registered after the first attempt has to be found without making the provider anew.
  expect(await fitWidth()).toMatchObject({ applied: true, scale: 1, state: { scale: 1 } })
  expect(changes.mock.lastCall!.slice(0, 2)).toEqual(['fit', 'api'])
})

test('a renderer’s own place keeper wins, and of overlapping restores the last one is kept', async () => {
  const { host } = setUp()
  const finish: (() => void)[] = []
  const own: ViewStateProvider = {
    getState: () => ({ page: 1 }),
    // Each restore waits for its own entry in finish, in the order of the calls, so the test can
    // end them in any order.
    applyState: state => new Promise(resolve => finish.push(() => resolve({ ...state, reached: true }))),
    subscribe: () => () => {},
  }
  registerViewStateProvider(host.firstElementChild!, own)
  expect(findViewStateProvider(host)).toBe(own)
  const controller = createViewStateController({ root: () => host })
  release.push(controller.destroy)
  controller.observe()
  const first = controller.applyState({ page: 2 })
  const second = controller.applyState({ page: 3 })
  finish[1]()
  await second
  // The first request ends last. Its caller still gets page 2, but a newer request has raised the
  // version, so the kept state stays at page 3.
  finish[0]()
  expect([await first, controller.state]).toEqual([
    { page: 2, reached: true },
    { page: 3, reached: true },
  ])
  const late = controller.applyState({ page: 4 })
  // The element that carried the provider is gone when the third restore ends, so its result is
  // not passed on.
  host.replaceChildren()
  controller.clearProvider()
  finish[2]()
  expect(await late).not.toMatchObject({ page: 4 })
})

test('a state is worth restoring when it names a place', () => {
  // A top of 0 is a place like any other, while a scale of 0, empty records and a mere width lead
  // nowhere.
  const worth = [{ scroll: { top: 0 } }, { page: 1 }, { zoom: { scale: 2 } }, { navigation: { visible: true } }]
  const worthless = [null, { renderer: 'pdf' }, { scale: 0 }, { navigation: {}, extra: {} }, { scroll: { width: 5 } }]
  expect(worth.map(isRestorableViewState)).toEqual(worth.map(() => true))
  expect(worthless.map(isRestorableViewState)).toEqual(worthless.map(() => false))
})
