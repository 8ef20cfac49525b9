/*
 * Runs a whole viewer in a real page and looks at what leaves it: print windows, exported files,
 * print masks and watermarks. Each test builds a viewer around a tiny renderer, loads a one-byte
 * document and calls the viewer's public methods. Windows are played by iframes, which a shared
 * list collects in the order they were made, so tests can inspect them by index.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ExportAdapter, FileRenderHandler, ViewerOptions } from '../contract'
import { createViewer } from '../controller'

/**
 * Holds the frames that tests make themselves as well as those the viewer asks for. It is emptied
 * after each test, so index 0 is the current test's first window.
 */
const opened: Window[] = []
const openWindow = vi.spyOn(window, 'open')
// Set anew before each test, because one of them makes the spy answer null.
beforeEach(() => {
  // An iframe is as good as a window, and tells when it is closed.
  openWindow.mockImplementation(() => createFrame())
})
afterEach(() => {
  vi.clearAllMocks()
  opened.length = 0
  document.body.replaceChildren()
})

const createFrame = () => {
  // The frame has to be in the page before its contentWindow exists.
  const frame = document.body.appendChild(document.createElement('iframe'))
  const view = frame.contentWindow!
  // The fake print keeps a real dialog from opening. Closing removes the frame, as a frame's own
  // close would do nothing.
  Object.assign(view, { print: vi.fn(), close: vi.fn(() => frame.remove()) })
  opened.push(view)
  return view
}

/**
 * Answers once the document is loaded. Options are spread last and so can override the defaults,
 * while the adapter and capabilities decide what the document can print or export.
 */
const setUp = async (options: ViewerOptions = {}, adapter: ExportAdapter = {}, capabilities = { print: true }) => {
  const content = document.body.appendChild(document.createElement('div'))
  content.style.height = '300px'
  const handler: FileRenderHandler = async (_bytes, target, _type, context) => {
    target.innerHTML = '<p>text</p>'
    // The adapter is registered during rendering, so it is in place by the time load resolves.
    context.registerExportAdapter(adapter)
    return { $el: target }
  }
  const definitions = [{ id: 'a', label: 'A', category: 'office', extensions: ['a'], capabilities }]
  const renderers = { id: 'a', label: 'A', definitions, handlers: [{ rendererId: 'a', handler }] }
  const viewer = createViewer(content, { options: { rendererMode: 'replace', locale: 'en-US', renderers, ...options } })
  await viewer.load({ buffer: new ArrayBuffer(1), filename: 'report.a' })
  return { viewer, content }
}

test('a document is printed in a window in standards mode, after its styles and pictures are there', async () => {
  const { viewer } = await setUp({ watermark: true }, { printStyle: '@page{size:10cm 20cm}' })
  await viewer.print({ autoPrint: false })
  const [view] = opened as [Window]
  // Browsers report CSS1Compat for standards mode and BackCompat for quirks mode.
  expect([view.document.compatMode, view.document.title]).toEqual(['CSS1Compat', 'report.a'])
  expect(view.document.querySelector('.viewer-export-content p')!.textContent).toBe('text')
  expect(view.document.querySelector('[data-viewer-print-style]')!.textContent).toContain('10cm 20cm')
  expect(view.document.querySelectorAll('.viewer-export-watermark')).toHaveLength(1)

  // A window that is ready stays as it is, and so does what the test put into it.
  const print = vi.fn()
  // A fresh mock in the same window: it must stay untouched while autoPrint is false, then be
  // called once by the default. Finding a single main afterwards shows that content is replaced,
  // not added.
  Object.assign(view, { print })
  await viewer.print({ printWindow: view, autoPrint: false })
  expect(print).not.toHaveBeenCalled()
  await viewer.print({ printWindow: view, watermarkInlineStyle: '' })
  expect(print).toHaveBeenCalledTimes(1)
  expect(view.document.querySelectorAll('main')).toHaveLength(1)
  expect(view.document.querySelectorAll('.viewer-export-watermark')).toHaveLength(0)
})

test('a long document reaches its window whole and in order', async () => {
  // Each section holds 400 small elements, which makes 3600 in all. The leading digit would reveal
  // a section that is lost or out of place, and the text around them does the same for both ends.
  const pages = Array.from({ length: 9 }, (_, number) => `<section>${number}${'<i>.</i>'.repeat(400)}</section>`)
  const { viewer } = await setUp(
    {},
    { toHtml: () => `before<style>i{color:red}</style><div>${pages.join('')}</div>after` },
  )
  await viewer.print({ autoPrint: false })
  const content = opened[0].document.querySelector('.viewer-export-content')!
  expect(content.innerHTML).toBe(`before<style>i{color:red}</style><div>${pages.join('')}</div>after`)
})

test('no window of ours stays when nothing is printed', async () => {
  // A document that can't print rejects, while a refused permission resolves quietly. Neither gets
  // as far as opening a window.
  await expect((await setUp({}, {}, { print: false })).viewer.print()).rejects.toThrow('does not support full-document')
  await (await setUp({ toolbar: { permissions: { print: false } } })).viewer.print()
  expect(opened).toHaveLength(0)

  // This hook answers through a promise, so a window is already open when the refusal arrives and
  // has to be closed again.
  const refused = await setUp({ beforeOperation: async () => false })
  await refused.viewer.print()
  const given = createFrame()
  await refused.viewer.print({ printWindow: given })
  const fail = () => Promise.reject(new Error('gone'))
  await expect((await setUp({}, { toHtml: fail })).viewer.print()).rejects.toThrow('gone')
  // In order: the viewer's own window after a refusal, the window handed in by the caller, and the
  // one whose content failed. The caller's window is left open.
  expect(opened.map(({ close }) => vi.mocked(close).mock.calls.length)).toEqual([1, 0, 1])

  // Both window.open and the option below answer null, so neither way leads to a window.
  openWindow.mockReturnValue(null)
  const { viewer } = await setUp()
  await expect(viewer.print({ openWindow: () => null })).rejects.toThrow('The browser blocked the print window.')
})

test('an exported file is named after its document', async () => {
  const saved: HTMLAnchorElement[] = []
  // Catches the link instead of starting a download. It is a function rather than an arrow because
  // it needs the clicked link as this.
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this)
  })
  const { viewer } = await setUp()
  const html = await viewer.exportHtml()
  expect(html).toContain('<title>report.a</title>')
  expect(await viewer.exportHtml({ download: false, title: 'Other' })).toContain('<title>Other</title>')
  // Two exports ran, but the one with download set to false saved nothing.
  expect(saved.map(({ download }) => download)).toEqual(['report.a.rendered.html'])
  const refused = await setUp({ toolbar: { permissions: { 'export-html': false } } })
  expect(await refused.viewer.exportHtml()).toBe('')
  expect(saved).toHaveLength(1)
  click.mockRestore()
})

test('what the reader covers is covered on paper, and a document that goes closes the designer', async () => {
  // Looks into the shadow root and retries until the element is there, since the designer appears
  // some time after the call. The content it reads is declared further down, so it may only run
  // once setUp has answered.
  const find = <Found extends HTMLElement>(selector: string) =>
    vi.waitFor(() => {
      const found = content.firstElementChild!.shadowRoot!.querySelector<Found>(selector)
      expect(found).not.toBeNull()
      return found!
    })
  const adapter: ExportAdapter = {
    getPrintMaskPages: async () => [await find('p')],
    // The page index matches the region's pageIndex of 0, which ties the drawn cover to this
    // section.
    toHtml: () => '<section data-viewer-print-page-index="0">text</section>',
  }
  // The document and its styles stand apart from the page, and the designer with them.
  const { viewer, content } = await setUp({ styleIsolation: 'shadow' }, adapter)
  const region = { left: 1, top: 2, width: 3, height: 4, pageIndex: 0 }
  // Not awaited yet: the promise settles only after the designer is confirmed, which happens
  // below.
  const printed = viewer.printWithMask({ mask: { regions: [region] } })
  const confirm = await find('.primary')
  expect((await find('.qv-print-mask-block')).parentElement!.parentElement).toBe(await find('p'))
  confirm.click()
  await printed
  const covers = opened[0].document.querySelectorAll('section > .viewer-export-print-mask--page > div')
  expect(covers).toHaveLength(1)

  // This designer is never confirmed. Unloading has to settle the promise, and the count of one
  // window shows that nothing more was printed.
  const left = viewer.printWithMask()
  await find('.primary')
  await viewer.unload()
  await left
  expect(opened).toHaveLength(1)
})

test('the watermark covers all that the viewer scrolls, as long as a document shows', async () => {
  const { viewer, content } = await setUp({ watermark: { text: 'secret' } })
  const layers = () => [...content.querySelectorAll<HTMLElement>('.viewer-watermark')]
  expect(layers()[0].style.backgroundImage).toContain('secret')
  content.style.overflow = 'auto'
  content.querySelector('p')!.style.height = '900px'
  // The box is 300px high and its paragraph 900px, so a layer that covered only the visible part
  // would stay too short.
  await vi.waitFor(() => expect(layers()[0].offsetHeight).toBeGreaterThan(900))
  viewer.updateOptions({ watermark: false })
  await vi.waitFor(() => expect(layers()).toHaveLength(0))
  // Turning the watermark off must leave no inline position behind on the page's own element.
  expect(content.style.position).toBe('')

  const picture = URL.createObjectURL(
    new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"/>'], { type: 'image/svg+xml' }),
  )
  viewer.updateOptions({ watermark: { image: picture } })
  // The picture was given as an SVG behind a blob address, yet the layer carries it as an encoded
  // PNG data address.
  await vi.waitFor(() => expect(layers()[0]?.style.backgroundImage).toContain('data%3Aimage%2Fpng'))
  await viewer.unload()
  // The options still ask for a watermark here; it goes because no document is shown.
  expect(layers()).toHaveLength(0)
})
