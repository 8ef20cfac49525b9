/*
 * Runs the whole path from the bytes of a made-up presentation to mounted pages, with a real
 * worker, real layout and real scrolling. The helper makeDeck builds the file and open shows it in
 * a scrolling box, collecting the adapters that the view registers. Tests then change zoom, scroll
 * position or box size and wait for the canvases to follow, since observers and drawing answer
 * later. Those that get a view unmount it themselves, which closes its runtime; the hook after
 * each test only clears the page.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type ExportAdapter, findZoomProvider, type RenderContext, type ThumbnailAdapter } from '../../viewer'
import { drawing, presentation, shape } from '../test-presentation'
import { renderBinaryPresentation } from './presentation-view'

afterEach(() => document.body.replaceChildren())

const workerUrl = new URL('../worker/slidor.worker.ts', import.meta.url).href

/** Slides that are each a little less red than the one before. */
const makeDeck = (count: number, size: [number, number] = [960, 540]) => {
  // The lowest byte comes back as red, which lets a test tell slides apart: the third has 0x0000fd
  // and is read as 253.
  const slides = Array.from({ length: count }, (_, index) => ({
    children: drawing(shape({ id: 1025, box: [0, 0, 960, 540], properties: { 385: 0x0000ff - index } })),
  }))
  return presentation({ slides, size }).buffer as ArrayBuffer
}

interface Settings {
  width?: number
  signal?: AbortSignal
  options?: object
}

/** Opens a file in a box of its own that scrolls. */
const open = async (bytes: ArrayBuffer, { width = 360, signal, options = {} }: Settings = {}) => {
  const scroller = document.createElement('div')
  // A scrollbar that took up room would narrow the pages and upset the exact widths expected
  // below.
  scroller.style.cssText = `width:${width}px;height:600px;overflow:auto;scrollbar-width:none`
  const target = document.createElement('div')
  scroller.append(target)
  document.body.append(scroller)
  // The view writes to this object through the two callbacks for as long as it lives, so a test
  // that keeps it also sees the nulls that unmounting registers.
  const adapters: { exported?: ExportAdapter | null; thumbnail?: ThumbnailAdapter | null } = {}
  const context = {
    options: { locale: 'en-US', presentation: { pptWorkerUrl: workerUrl, ...options } },
    signal,
    registerExportAdapter: (adapter: ExportAdapter | null) => void (adapters.exported = adapter),
    registerThumbnailAdapter: (adapter: ThumbnailAdapter | null) => void (adapters.thumbnail = adapter),
  } as unknown as RenderContext
  const view = await renderBinaryPresentation(bytes, target, context)
  const canvases = [...target.querySelectorAll<HTMLCanvasElement>('canvas[data-slide-index]')]
  return { view, target, scroller, canvases, adapters, zoom: findZoomProvider(view.$el)! }
}

test('pages fit the width, follow it, and zoom keeps to its limits', async () => {
  const { view, target, scroller, canvases, zoom } = await open(makeDeck(2))
  const size = () => {
    const { width, height } = canvases[1].getBoundingClientRect()
    return `${width} × ${height}`
  }
  // Of the 360 pixels, 20 stay free beside the page: 340 / 960 is 0.354, shown as 35%, and 540
  // times that is about 191.
  expect([size(), zoom.getState().label]).toEqual(['340 × 191', '35%'])
  scroller.style.width = '500px'
  await vi.waitFor(() => expect(size()).toBe('480 × 270'))
  expect(target.scrollWidth).toBe(500)
  zoom.setZoom(2.95)
  expect(await zoom.zoomIn()).toMatchObject({ scale: 3, canZoomIn: false })
  expect(size()).toBe('2880 × 1620')
  scroller.style.width = '360px'
  // The resize observer gets a frame to report the new width. A zoom that was set by hand must
  // outlast it, whereas the fitted one followed the box above.
  await new Promise(requestAnimationFrame)
  expect(size()).toBe('2880 × 1620')
  zoom.setZoom(0.3)
  expect(await zoom.zoomOut()).toMatchObject({ scale: 0.25, canZoomOut: false })
  expect(await zoom.resetZoom()).toMatchObject({ label: '100%', canReset: false })
  await view.unmount!()
})

test('a poster fits a phone', async () => {
  const { view, canvases, zoom } = await open(makeDeck(1, [3400, 4800]))
  // Fitting takes 340 / 3400 = 0.1. That is below the 0.25 at which zooming out ended before, so
  // the lower limit gives way to the fit.
  expect(canvases[0].getBoundingClientRect().width).toBe(340)
  expect(zoom.getState()).toMatchObject({ label: '10%', canZoomOut: false })
  await view.unmount!()
})

test('slides are drawn before they are seen, and give their pictures back when they are far', async () => {
  const { view, scroller, canvases } = await open(makeDeck(20), { width: 1000, options: { pptReleaseDelayMs: 50 } })
  // A canvas without a picture is 1 × 1, so a greater width means that the slide is drawn.
  const drawn = () => canvases.flatMap(({ width }, index) => (width > 1 ? [index] : []))
  const range = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, index) => first + index)
  // Pages are 562 pixels apart, and 900 pixels above and below the view count as near.
  await vi.waitFor(() => expect(drawn()).toEqual(range(0, 2)), 5000)
  // The view now spans 5620 to 6220, and with 900 on both sides 4720 to 7120. Page 8 starts near
  // 4496 and reaches into that, page 12 starts near 6744; pages 7 and 13 lie outside.
  scroller.scrollTop = 10 * 562
  await vi.waitFor(() => expect(drawn()).toEqual(range(8, 12)), 5000)
  expect(canvases[0]).toMatchObject({ width: 1, height: 1 })
  scroller.scrollTop = 0
  await vi.waitFor(() => expect(drawn()).toEqual(range(0, 2)), 5000)
  await view.unmount!()
  expect(drawn()).toEqual([])
})

test('pages get the pixels that zoom and screen call for, once', async () => {
  const render = vi.spyOn(HTMLCanvasElement.prototype, 'getContext')
  const { view, canvases, zoom } = await open(makeDeck(1))
  const drawnAt = (width: number) => vi.waitFor(() => expect(canvases[0].width).toBe(width), 5000)
  await drawnAt(720)
  zoom.setZoom(2)
  await drawnAt(1440)
  // Forgets the drawings that were wanted. Drawing on a canvas of the page asks for its context,
  // so silence for 400 milliseconds means that sharpening has settled and doesn't set itself off
  // again.
  render.mockClear()
  await new Promise(resolve => setTimeout(resolve, 400))
  expect(render).not.toHaveBeenCalled()
  render.mockRestore()
  await view.unmount!()
})

test('a copy holds every slide, also those that were never drawn', async () => {
  // In a box of this size only the first three pages are near enough to be drawn, so the last two
  // pictures can't come from mounted canvases.
  const { view, adapters } = await open(makeDeck(5), { width: 1000 })
  const { exported, thumbnail } = adapters
  const request = { mode: 'export', title: '', createUrl: URL.createObjectURL } as const
  const copy = document.createElement('div')
  copy.innerHTML = await exported!.toHtml!(request)
  const pictures = [...copy.querySelectorAll<HTMLImageElement>('[data-viewer-print-page-index] > img')]
  expect(pictures.map(({ alt }) => alt)).toEqual(['Slide 1', 'Slide 2', 'Slide 3', 'Slide 4', 'Slide 5'])
  // One canvas serves all pictures. The pixel read is close to its lower right corner, so a
  // picture smaller than 1440 × 810 would leave the colour of the slide before, or nothing, and
  // fail.
  const pixels = new OffscreenCanvas(1440, 810).getContext('2d')!
  for (const [index, picture] of pictures.entries()) {
    await picture.decode()
    pixels.drawImage(picture, 0, 0)
    expect(pixels.getImageData(1400, 800, 1, 1).data[0]).toBe(255 - index)
  }
  expect(exported!.getPrintMaskPages!()).toHaveLength(5)
  expect(await thumbnail!.capture!({})).toMatchObject({ type: 'image/png' })
  // Browsers hand over null when a canvas can't be encoded; the thumbnail then has to be null too,
  // not an error.
  const toBlob = vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation(done => done(null))
  expect(await thumbnail!.capture!({})).toBeNull()
  toBlob.mockRestore()
  await view.unmount!()
  expect(adapters).toEqual({ exported: null, thumbnail: null })
  // Somebody may still hold the adapter after unmounting; it has to refuse rather than open the
  // file again.
  await expect(exported!.toHtml!(request)).rejects.toMatchObject({ name: 'AbortError' })
})

test('a presentation without slides has no thumbnail', async () => {
  const { view, adapters } = await open(makeDeck(0))
  expect(await adapters.thumbnail!.capture!({})).toBeNull()
  await view.unmount!()
})

test('nothing stays of a file that is left while it loads, or that can’t be read', async () => {
  const terminate = vi.spyOn(Worker.prototype, 'terminate')
  const abort = new AbortController()
  // Not awaited on purpose: the call runs up to its first wait, by which time the shell is in the
  // page and the next line can find it.
  const opening = open(makeDeck(200), { signal: abort.signal })
  const target = document.querySelector('.ppt-binary-shell')!.parentElement!
  setTimeout(() => abort.abort(), 50)
  await expect(opening).rejects.toMatchObject({ name: 'AbortError' })
  // Closing the runtime destroys the client, and the end of the parsing does so again, yet the
  // worker is ended once.
  expect(terminate).toHaveBeenCalledTimes(1)
  expect(target.childElementCount).toBe(0)

  await expect(open(new ArrayBuffer(2000))).rejects.toThrowError('Expected a PowerPoint 97–2003 .ppt compound file')
  // The count goes on from the abort above, so this file adds one.
  expect(terminate).toHaveBeenCalledTimes(2)
  const missing = open(makeDeck(1), { options: { pptWorkerUrl: '/missing.js' } })
  await expect(missing).rejects.toMatchObject({ code: 'WORKER_ERROR' })
  terminate.mockRestore()
})
