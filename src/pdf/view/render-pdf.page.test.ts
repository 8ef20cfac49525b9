/*
 * Drives the PDF view from outside in a real page: documents made in memory are mounted in a box
 * of fixed size, then zoomed, fitted, searched, exported and left through the providers, the DOM
 * and the adapter that the view hands over. A test mounts first and then usually waits for
 * `ready`; those about early calls act before that on purpose. Mounted views gather in one shared
 * list, which is emptied after each test. Layout, drawing and search run over several frames, so
 * checks either poll for a result or pause before they make sure that nothing moved.
 */
import workerUrl from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import { afterEach, expect, test, vi } from 'vitest'
import { samplePdf, textPages } from '../../../host/sample-pdf.mjs'
import {
  type ExportAdapter,
  type FitRequest,
  findSearchProvider,
  findViewStateProvider,
  findZoomProvider,
  type PdfOptions,
  type RenderContext,
  type RenderedView,
} from '../../viewer'
import { renderPdfDocument } from './render-pdf'

// A busy machine takes its time to start workers.
vi.setConfig({ testTimeout: 90_000 })
/**
 * Less than the test's own limit, so that a single wait that fails is reported as such and not as
 * a test that ran out of time.
 */
const eventually = { timeout: 40_000 }
let views: RenderedView[] = []

/**
 * Resolves once the view exists, which may be before its document is loaded; `ready` waits for
 * that. The box of 600 by 500 pixels is what the fits in the tests are worked out from. Toolbar
 * and navigation are off unless `pdf` turns them on, as its entries are spread last.
 */
const mount = async (bytes: Uint8Array<ArrayBuffer>, pdf: PdfOptions = {}) => {
  const container = document.createElement('div')
  container.style.cssText = 'position:relative;width:600px;height:500px'
  document.body.appendChild(container)
  const adapters: { export?: ExportAdapter | null } = {}
  // Only these members are supplied, and the cast hides that from the compiler: a view that begins
  // to use another one fails here at run time.
  const context = {
    options: { locale: 'en', pdf: { workerUrl, toolbar: false, navigation: false, ...pdf } },
    registerExportAdapter: (adapter: ExportAdapter | null) => {
      adapters.export = adapter
    },
    registerThumbnailAdapter() {},
  } as unknown as RenderContext
  const view = await renderPdfDocument(bytes.buffer, container, context)
  views.push(view)
  const shell = view.$el as HTMLElement
  const status = () => shell.querySelector<HTMLElement>('.pdf-state')!
  return {
    container,
    view,
    shell,
    status,
    adapters,
    wrapper: shell.querySelector<HTMLElement>('.pdf-wrapper')!,
    zoom: findZoomProvider(shell)!,
    place: findViewStateProvider(shell)!,
    search: findSearchProvider(shell)!,
    // A hidden status alone isn't enough: the text layer comes with the drawing of a page, and
    // tests that read text or measure pages need it.
    ready: () => vi.waitUntil(() => status().hidden && shell.querySelector('.textLayer'), eventually),
  }
}

// Unmounting comes before the body is emptied, so that views take themselves down while still in
// the page. A view that its test has already unmounted is unmounted a second time here, which it
// has to bear.
afterEach(async () => {
  for (const view of views) await view.unmount!()
  views = []
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

/** How far down the reader is on the first page, in pixels at scale 1. */
const readSoFar = (wrapper: HTMLElement, scale: number) => {
  const page = wrapper.querySelector<HTMLElement>('.page')!
  // The page's offset and border don't grow with the zoom, so they are taken off before dividing;
  // only then can places at two scales be compared.
  return (wrapper.scrollTop - page.offsetTop - page.clientTop) / scale
}

test('without a worker script the document opens on the page’s thread, and leaves no trace there', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const bytes = samplePdf(textPages(2))
  const { shell, ready } = await mount(bytes, { workerUrl: '/nowhere/pdf.worker.mjs' })
  await ready()
  expect(shell.textContent).toContain('Page 1')
  expect(warn.mock.calls[0][0]).toContain('The PDF worker failed to start')
  // The worker script of pdf.js sets this global when it runs on the page's thread. Left there, it
  // would make later documents do without a real worker.
  expect('pdfjsWorker' in globalThis).toBe(false)
  // A buffer that was transferred to a worker has length 0, so this shows that the caller still
  // owns usable bytes.
  expect(bytes.byteLength).toBeGreaterThan(0)
})

test('a page may bring the worker script along as a blob', async () => {
  const warn = vi.spyOn(console, 'warn')
  // A module in a blob can't resolve relative addresses, hence the absolute one. The blob does
  // nothing but import the real worker script.
  const script = `import ${JSON.stringify(new URL(workerUrl, location.href).href)}`
  const blob = URL.createObjectURL(new Blob([script], { type: 'text/javascript' }))
  const { shell, ready } = await mount(samplePdf(textPages(1)), { workerUrl: blob })
  await ready()
  expect(shell.textContent).toContain('Page 1')
  expect(warn).not.toHaveBeenCalled()
})

test('zooming stops at the limits and keeps the line that is read at the top', async () => {
  const { wrapper, zoom, place, ready } = await mount(samplePdf(textPages(3)))
  await ready()
  await place.applyState!({ scale: 1, scroll: { top: 300 } })
  const before = readSoFar(wrapper, 1)
  await zoom.setZoom(2)
  expect(Math.abs(readSoFar(wrapper, 2) - before)).toBeLessThanOrEqual(1)
  // A gesture zooms too, and then scrolls to what is under the fingers.
  await zoom.setZoom(1.5)
  wrapper.scrollTop += 100
  const held = readSoFar(wrapper, 1.5)
  // Outlasts the drawing delay of 150 ms after a zoom: drawing the pages anew must not bring back
  // the place from before the scroll.
  await new Promise(resolve => setTimeout(resolve, 400))
  expect(Math.abs(readSoFar(wrapper, 1.5) - held)).toBeLessThanOrEqual(1)
  // A step up from 2.95 would pass the limit, so it is cut to 3, where zooming in is no longer
  // offered.
  await zoom.setZoom(2.95)
  await zoom.zoomIn()
  expect(zoom.getState()).toMatchObject({ scale: 3, canZoomIn: false, canZoomOut: true })
})

test('the document follows the width until the reader zooms, and then keeps its middle', async () => {
  const { container, wrapper, zoom, ready } = await mount(samplePdf(textPages(1)))
  await ready()
  const widen = (width: number) => {
    container.style.width = `${width}px`
  }
  const expectScale = (scale: number) => vi.waitUntil(() => zoom.getState().scale === scale, eventually)
  // The page is 816 pixels wide at scale 1, and 46 stay free beside it (28 + 18). So 862 − 46 =
  // 816 gives scale 1, and 454 − 46 = 408 gives 0.5.
  widen(862)
  await expectScale(1)
  widen(454)
  await expectScale(0.5)
  await zoom.setZoom(0.7)
  widen(862)
  // The scale is 0.7 already, so polling at once would prove nothing. The pause lets the resize
  // arrive, which would lead to 1 if the width were still followed.
  await new Promise(resolve => setTimeout(resolve, 100))
  await expectScale(0.7)
  await zoom.setZoom(2)
  wrapper.scrollLeft = 600
  await new Promise(resolve => setTimeout(resolve, 300))
  const getMiddle = () => wrapper.scrollLeft + wrapper.clientWidth / 2
  const middle = getMiddle()
  for (const width of [454, 862]) {
    widen(width)
    await vi.waitUntil(() => Math.abs(getMiddle() - middle) < 1, eventually)
  }
  // Not awaited, so that the resize falls into the zoom. Both middles are then divided by their
  // scales, 1.5 and 2, to compare the same point of the page.
  void zoom.setZoom(1.5)
  widen(454)
  await new Promise(resolve => setTimeout(resolve, 300))
  expect(Math.abs(getMiddle() / 1.5 - middle / 2)).toBeLessThan(10)
})

test('a kept place is restored within the document, also when it is given before the pages are there', async () => {
  const { container, place, wrapper, ready } = await mount(samplePdf(textPages(5)))
  // Asked for before the pages are there, this fit is left waiting. The state that follows must
  // win over it: the turned page, 1056 wide, would otherwise get (600 − 46) / 1056, about 0.52,
  // instead of 1.5.
  await place.fit!({ mode: 'width', source: 'initial' } as FitRequest)
  await place.applyState!({ page: 4, scale: 1.5, rotation: 90 })
  await ready()
  // Whoever goes back to a scale wants no other one when scroll bars come.
  container.style.width = '585px'
  await new Promise(resolve => setTimeout(resolve, 200))
  expect(place.getState()).toMatchObject({ page: 4, scale: 1.5, rotation: 90, pageCount: 5 })
  // Numbers out of range end at the nearest page. What isn't a number leads to page 1, and not to
  // the page that was open: the empty string comes right after page 5.
  for (const [page, reached] of [
    [0, 1],
    [99, 5],
    ['', 1],
    ['no number', 1],
  ]) {
    expect((await place.applyState!({ page: page as number }))!).toMatchObject({ page: reached })
  }
  await place.applyState!({ scroll: { topRatio: 0.5 } })
  expect(Math.abs(wrapper.scrollTop - (wrapper.scrollHeight - wrapper.clientHeight) / 2)).toBeLessThanOrEqual(1)
})

test('a document that is drawn anew in a view of another width fits it, and is read on where it was', async () => {
  const first = await mount(samplePdf(textPages(5)))
  await first.ready()
  // The first view has scale (600 − 46) / 816, about 0.68, so a page is some 717 pixels high and
  // 1500 lies just inside the third.
  first.wrapper.scrollTop = 1500
  await vi.waitUntil(() => first.place.getState()!.page === 3, eventually)
  const kept = first.place.getState()!
  const { container, wrapper, place, ready } = await mount(samplePdf(textPages(5)))
  container.style.width = '454px'
  await place.applyState!(kept)
  await ready()
  const { scale, page } = place.getState()!
  expect([scale, page]).toEqual([0.5, 3])
  // Measured as a share of the page's height, since the two views show the page at different
  // scales.
  const down = (view: HTMLElement) => {
    const element = view.querySelectorAll<HTMLElement>('.page')[2]
    return (view.scrollTop - element.offsetTop - element.clientTop) / element.clientHeight
  }
  expect(Math.abs(down(wrapper) - down(first.wrapper))).toBeLessThan(0.01)
})

test('a document that was fitted to its height follows it on when it is drawn anew', async () => {
  const first = await mount(samplePdf(textPages(3)))
  await first.ready()
  await first.place.fit!({ mode: 'height', source: 'initial' } as FitRequest)
  first.wrapper.scrollTop = 500
  await vi.waitUntil(() => first.place.getState()!.page === 2, eventually)
  const { container, place, ready } = await mount(samplePdf(textPages(3)))
  await place.applyState!(first.place.getState()!)
  await ready()
  const { page, scale } = place.getState()!
  expect([page, scale]).toEqual([2, first.place.getState()!.scale])
  container.style.height = '900px'
  // The height fit gives about (500 − 18) / 1056 = 0.46 at first and (900 − 18) / 1056 = 0.84 in
  // the higher box, a factor of 1.8. A scale that was merely copied would stay as it was.
  await vi.waitUntil(() => place.getState()!.scale! > 1.5 * scale!, eventually)
  // Whoever asks for another scale gets that one.
  await place.applyState!({ ...place.getState(), scale: 0.7 })
  container.style.height = '500px'
  await new Promise(resolve => setTimeout(resolve, 200))
  // The rest of the state was handed back unchanged, so the differing scale alone has to end the
  // fit; lowering the box must not start it again.
  expect(place.getState()!.scale).toBe(0.7)
})

test('a search that is asked for while the document loads counts all of it, as it was asked', async () => {
  const { search } = await mount(samplePdf([{ lines: ['Fox fox'] }, { lines: ['foxes Fox'] }]))
  // There is no wait for `ready` before this. Of the four words, "fox" fails on its case and
  // "foxes" on the whole word too, which leaves one match on each page.
  expect(await search.search('Fox', { caseSensitive: true, wholeWord: true })).toMatchObject({
    total: 2,
    currentIndex: 0,
    current: { page: 1, text: 'Fox' },
  })
  // Going back from the first match wraps round to the last.
  expect(await search.previous!()).toMatchObject({ currentIndex: 1, current: { page: 2 } })
  expect(search.clear!()).toMatchObject({ query: '', total: 0 })
  expect(await search.next!()).toMatchObject({ total: 0 })
})

test('a search moves sideways only where its match lies beside the view', async () => {
  const { shell, wrapper, zoom, search, ready } = await mount(samplePdf(textPages(1)))
  await ready()
  await zoom.setZoom(3)
  const findFrom = async (left: number) => {
    wrapper.scrollLeft = left
    await search.search('Page 1', {})
    await vi.waitUntil(() => shell.querySelector('.highlight.selected'), eventually)
    await new Promise(resolve => setTimeout(resolve, 300))
    return (
      shell.querySelector('.highlight.selected')!.getBoundingClientRect().left - wrapper.getBoundingClientRect().left
    )
  }
  // At scale 3 the page is 2448 pixels wide in a view of 600. From 40 the match is in sight, so
  // the view must stay; from 1200 it lies off to the left, and the view has to move back.
  expect(await findFrom(40)).toBeGreaterThan(0)
  expect(wrapper.scrollLeft).toBe(40)
  expect(await findFrom(1200)).toBeGreaterThan(0)
})

test('who scrolls sideways while a long document is searched stays there', async () => {
  const { shell, wrapper, zoom, search, ready } = await mount(samplePdf(textPages(1000)))
  await ready()
  await zoom.setZoom(3)
  await new Promise(resolve => setTimeout(resolve, 300))
  wrapper.scrollLeft = 40
  const answer = search.search('Page 1', {})
  // Polls every 5 ms to catch the first match while the rest of the 1000 pages is still being
  // searched.
  await vi.waitUntil(() => shell.querySelector('.highlight.selected'), { ...eventually, interval: 5 })
  expect(wrapper.scrollLeft).toBe(40)
  // Setting `scrollLeft` looks the same whoever does it. The wheel event is what marks the reader
  // as having taken over, so the search must no longer scroll to its match.
  wrapper.dispatchEvent(new WheelEvent('wheel'))
  wrapper.scrollLeft = 500
  await answer
  await new Promise(resolve => setTimeout(resolve, 200))
  expect(wrapper.scrollLeft).toBe(500)
})

test.each([
  ['that is none', new TextEncoder().encode('no PDF at all')],
  ['without pages', samplePdf([])],
])('a document %s says so, and answers who searched it', async (_what, file) => {
  const { view, search, status } = await mount(file)
  // Asked while the outcome is still open: the search has to answer with nothing found rather than
  // wait for ever. The same question is put again below, after the failure.
  expect(await search.search('fox', {})).toMatchObject({ total: 0 })
  expect(status().className).toContain('pdf-state--error')
  expect(status().textContent).toBe('This PDF is damaged and can’t be shown.')
  await expect(view.opened).rejects.toMatchObject({
    name: 'InvalidPDFException',
    paxelErrorMessage: status().textContent,
  })
  expect(await search.search('fox', {})).toMatchObject({ total: 0 })
})

test('leaving at any moment leaves nothing behind', async () => {
  const error = vi.spyOn(console, 'error')
  // The delays hit different stages of loading and drawing. `opened` has to resolve even for a
  // view that was left early, as a rejection would fail the test here.
  for (const delay of [0, 30, 100, 200, 400]) {
    const { container, view } = await mount(samplePdf(textPages(30)))
    await new Promise(resolve => setTimeout(resolve, delay))
    await view.unmount!()
    await view.opened
    expect(container.childNodes).toHaveLength(0)
  }
  // Gives late frames and timers of the views the time to run and log an error.
  await new Promise(resolve => setTimeout(resolve, 300))
  expect(error.mock.calls).toEqual([])
})

test('an exported document has a picture for each page, as turned', async () => {
  const pages = [{ lines: ['one'] }, { lines: ['two'], width: 300, height: 600 }]
  const { adapters, ready } = await mount(samplePdf(pages), { rotation: 90, darkMode: true })
  await ready()
  const html = await adapters.export!.toHtml!({ mode: 'export', title: 'A "title"', createUrl: URL.createObjectURL })
  const parsed = new DOMParser().parseFromString(html, 'text/html')
  const sections = [...parsed.querySelectorAll<HTMLElement>('.pdf-export-page')]
  // Turned by 90 degrees, width and height change places: 816 by 1056 becomes 1056 by 816, and 300
  // by 600 points, at 4/3 pixels a point, becomes 800 by 400. The quotes in the title must come
  // through the HTML unharmed.
  expect(sections.map(({ style, ariaLabel }) => [style.width, style.height, ariaLabel])).toEqual([
    ['1056px', '816px', 'A "title" - Page 1'],
    ['800px', '400px', 'A "title" - Page 2'],
  ])
  const picture = new Image()
  picture.src = parsed.querySelector('img')!.src
  await picture.decode()
  // The picture has 1.5 times the pixels of the page: 1056 × 1.5 = 1584 and 816 × 1.5 = 1224.
  expect([picture.naturalWidth, picture.naturalHeight]).toEqual([1584, 1224])
  const style = adapters.export!.printStyle as () => Promise<string>
  // The names of printed pages count from 0, so this is the second page.
  expect(await style()).toContain('@page paxel-print-page-1{size:800px 400px;margin:0}')
})

test('the toolbar and the navigation pane lead through the document', async () => {
  const bytes = samplePdf(textPages(6), {
    outline: [
      ['Start', 1],
      ['Middle', 4],
    ],
  })
  const { shell, place, ready } = await mount(bytes, {
    toolbar: true,
    navigation: true,
    defaultNavigationVisible: true,
  })
  await ready()
  const click = (selector: string) => shell.querySelector<HTMLElement>(selector)!.click()
  click('[title="Next page"]')
  expect(shell.querySelector('.pdf-page-meter')!.textContent).toBe('2/ 6')
  click('.pdf-page-button:nth-child(5)')
  expect(place.getState().page).toBe(5)
  click('[role="tab"]:nth-child(2)')
  // The outline's entries and the jump to their targets come later, so both are waited for; the
  // page buttons above take effect at once.
  await vi.waitUntil(() => shell.querySelectorAll('.pdf-outline-button').length === 2)
  click('.pdf-outline-button:nth-child(2)')
  await vi.waitUntil(() => place.getState().page === 4, eventually)
  click('[title="Toggle navigation pane"]')
  // Hiding the pane keeps its mode, so it can come back with the outline.
  expect(place.getState().navigation).toEqual({ visible: false, mode: 'outline' })
})

test('of the fields that a document doesn’t draw, boxes to tick stay unseen while they are off', async () => {
  const field = (name: string, entries: string) =>
    `<< /Type /Annot /Subtype /Widget /T (${name}) /Rect [50 50 90 90] ${entries} >>`
  // Neither field has an appearance of its own (`/AP`), which makes both of them undrawn; the box
  // is also off.
  const annotations =
    field('text', '/FT /Tx /V (words) /Ff 1 /MK << /BG [1 0 0] >>') + field('box', '/FT /Btn /AS /Off /V /Off')
  const { shell, ready } = await mount(samplePdf([{ lines: ['Page 1'], annotations }]))
  await ready()
  await vi.waitUntil(() => shell.querySelector('.pdf-undrawn-field'), eventually)
  const shown = [...shell.querySelectorAll<HTMLInputElement>('.pdf-undrawn-field input')]
  expect(shown.map(({ name }) => name)).toEqual(['text'])
  expect(getComputedStyle(shown[0])).toMatchObject({ backgroundColor: 'rgb(255, 0, 0)', backgroundImage: 'none' })
  // The box still has its input in the layer; it is only not among those that are made visible.
  expect(shell.querySelectorAll('.annotationLayer input')).toHaveLength(2)
})

test('a document with a broken form shows all the same, and raises no error of the page', async () => {
  const onError = vi.fn()
  window.addEventListener('unhandledrejection', onError)
  // The third object can't be found where the document says it is.
  const file = new TextDecoder().decode(samplePdf(textPages(1), { catalogue: '/AcroForm << /Fields [3 0 R] >>' }))
  // The replacement is as long as the original, so all other objects stay at the offsets that the
  // file lists for them, and only the form's field is lost.
  const { shell, ready } = await mount(new TextEncoder().encode(file.replace('3 0 obj', '3 0 obx')))
  await ready()
  expect(shell.textContent).toContain('Page 1')
  expect(onError).not.toHaveBeenCalled()
  window.removeEventListener('unhandledrejection', onError)
})
