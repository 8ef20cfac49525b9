/*
 * Runs the image view in a browser page, mostly through a whole viewer in an area of 1000 by 800
 * pixels, from which the expected scales follow. Pictures are drawn on a canvas or written as
 * text. Viewers are kept in a shared list and destroyed after each test, before the page is
 * emptied. The hand tool is tried by itself on a plain element with made-up pointer events.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createViewer } from '../controller'
import { bindImageHandTool } from './hand-tool'

const pictureOf = async (width: number, height: number) => {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')!.fillRect(0, 0, width, height)
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve))
  return blob!.arrayBuffer()
}

let viewers: ReturnType<typeof createViewer>[] = []
afterEach(async () => {
  for (const viewer of viewers) await viewer.destroy()
  viewers = []
  document.body.replaceChildren()
})

const open = async (buffer: ArrayBuffer, type = 'png') => {
  const content = document.body.appendChild(document.createElement('div'))
  content.style.cssText = 'width:1000px;height:800px'
  const viewer = createViewer(content, { options: { builtinRenderers: 'lite', locale: 'en' } })
  // Kept before loading, so that one whose load rejects is destroyed too.
  viewers.push(viewer)
  await viewer.load({ buffer, type })
  const picture = content.querySelector<HTMLImageElement>('.image-stage img')!
  return { content, viewer, picture }
}

test('a picture is fitted, zoomed in steps, and fitted again when its view is resized', async () => {
  const { content, viewer, picture } = await open(await pictureOf(4000, 3000))
  // The fit leaves 48 pixels free: 952 / 4000 is 0.238 and 752 / 3000 about 0.251, and the smaller
  // counts.
  expect(viewer.getZoomState()).toMatchObject({ scale: 0.238, label: '24%', minScale: 0.1, canReset: false })
  expect((await viewer.zoomIn()).scale).toBe(0.388)
  expect(picture.offsetWidth).toBe(1552)
  // Fitting on request leaves no margin: 1000 / 4000.
  expect(await viewer.fitToView('width')).toMatchObject({ applied: true, scale: 0.25 })
  await viewer.resetZoom()
  content.style.width = '500px'
  expect(await viewer.fitToView('width')).toMatchObject({ scale: 0.125 })
  await viewer.resetZoom()
  // Back to the fit with its margin: 452 / 4000.
  await vi.waitFor(() => expect(viewer.getZoomState().scale).toBe(0.113))
  expect((await viewer.getThumbnailAdapter()!.capture!({}))!.type).toBe('image/png')
})

test('a zoom that is restored in a closed dialog holds once that opens', async () => {
  const { content, viewer } = await open(await pictureOf(4000, 3000))
  content.style.display = 'none'
  await new Promise(resolve => setTimeout(resolve, 50))
  // The fit of 0.238 must outlast the hiding, which makes the factor about 4.24. Taken from a
  // width of 0, the base would be 1 / 4000 and the factor 1010, and the opened view would jump to
  // the limit of 5.
  await viewer.applyViewState({ scale: 1.01 })
  content.style.display = ''
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(viewer.getZoomState().scale).toBe(1.01)
})

test('a small picture is never enlarged to fit, and five times is the most', async () => {
  const { viewer } = await open(await pictureOf(100, 50))
  expect([viewer.getZoomState().scale, (await viewer.zoomIn()).scale]).toEqual([1, 1.15])
  // From 1.15 it takes 26 steps of 0.15 to reach 5, so the last rounds press against the limit.
  for (let round = 0; round < 30; round++) await viewer.zoomIn()
  expect(viewer.getZoomState()).toMatchObject({ scale: 5, canZoomIn: false, canReset: true })
})

const bytesOf = (text: string) => new TextEncoder().encode(text).buffer as ArrayBuffer
const svgOf = (content = '') => `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">${content}</svg>`

const unreadable = 'Unable to read image data URL.'
// A row holds the type, the content, a part of the error's message and the text shown to the
// reader. The png fails as the image element loads it; the heic is refused by its extension alone.
test.each([
  ['png', 'no picture', unreadable, unreadable],
  ['svg', svgOf('<g>'.repeat(300) + '</g>'.repeat(300)), unreadable, unreadable],
  [
    'heic',
    'no picture',
    'HEIC/HEIF image conversion has moved out of @paxel/core.',
    'HEIC and HEIF pictures can’t be shown here.',
  ],
])('a %s that can’t be shown says so', async (type, content, message, text) => {
  await expect(open(bytesOf(content), type)).rejects.toThrow(message)
  expect(document.querySelector('.paxel-render-error')!.textContent).toBe(`Preview failed${text}`)
  // The picture is loaded before the view is built, so a failure leaves none behind.
  expect(document.querySelector('.image-viewer')).toBeNull()
})

test('a photo stands at an address that goes with it, and a drawing at none', async () => {
  const photo = await open(await pictureOf(10, 10))
  const { src } = photo.picture
  expect(await (await fetch(src)).blob()).toMatchObject({ type: 'image/png' })
  await photo.viewer.unload()
  await expect(fetch(src)).rejects.toThrow()
  const drawing = await open(bytesOf(svgOf()), 'svg')
  expect(drawing.picture.src).toMatch(/^data:image\/svg/)
})

test('a picture is printed whole at every zoom, and covers stay on it', async () => {
  const { viewer } = await open(await pictureOf(4000, 3000))
  for (let round = 0; round < 5; round++) await viewer.zoomIn()
  const paper = document.body.appendChild(document.createElement('iframe'))
  const regions = [{ left: 10, top: 20, width: 50, height: 40, pageIndex: 0 }]
  await viewer.print({ printWindow: paper.contentWindow!, autoPrint: false, mask: { regions } })
  const boxOf = (selector: string) => paper.contentDocument!.querySelector(selector)!.getBoundingClientRect()
  const [picture, cover] = [boxOf('img'), boxOf('.viewer-export-print-mask-block')]
  expect(picture.width / picture.height).toBeCloseTo(4 / 3)
  // An iframe is 300 by 150 pixels by default, so a picture held to its height is 200 wide.
  expect(picture.right).toBeLessThan(paper.clientWidth)
  expect((cover.left - picture.left) / picture.width).toBeCloseTo(0.1)
  // Regions count in percent: the lower edge is at 20 + 40, which is 0.6 of the height.
  expect((cover.bottom - picture.top) / picture.height).toBeCloseTo(0.6)
})

test('the larger picture opens and closes by mouse and keyboard, and gives the focus back', async () => {
  const { content, picture } = await open(await pictureOf(100, 50))
  const lightbox = content.querySelector<HTMLElement>('.image-lightbox')!
  const state = () => [lightbox.dataset.open, document.activeElement?.getAttribute('aria-label') ?? 'picture']
  picture.focus()
  // Tab is swallowed while the lightbox is open, so the close button keeps the focus.
  await userEvent.keyboard('{Enter}{Tab}')
  expect(state()).toEqual(['true', 'Close image preview'])
  // A click that bubbles up from the inner picture has another target than the overlay, so it
  // closes nothing.
  lightbox.querySelector('img')!.click()
  expect(lightbox.dataset.open).toBe('true')
  await userEvent.keyboard('{Escape}')
  expect(state()).toEqual(['false', 'picture'])
  picture.click()
  lightbox.click()
  expect(state()).toEqual(['false', 'picture'])
})

test('the hand drags what does not fit, swallows the click after it, and leaves no trace', () => {
  const host = document.body.appendChild(document.createElement('div'))
  // Drawn at twice its size: ten pixels of the pointer are five of the host.
  host.style.cssText = 'width:100px;height:100px;overflow:auto;transform:scale(2);transform-origin:0 0;cursor:help'
  host.innerHTML = '<div style="width:400px;height:400px"></div><button>x</button>'
  const before = host.outerHTML
  const picture = host.firstElementChild as HTMLElement
  const click = vi.fn()
  picture.addEventListener('click', click)
  const stop = bindImageHandTool(host)
  const { left, top } = host.getBoundingClientRect()
  const point = (type: string, x: number, more: PointerEventInit = {}, target: Element = picture) => {
    const place = { clientX: left + x, clientY: top + 50, isPrimary: true, pointerType: 'mouse', buttons: 1 }
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, composed: true, ...place, ...more }))
  }
  const drag = (to: number, more?: PointerEventInit, target?: Element) => {
    point('pointerdown', 100, more, target)
    point('pointermove', to, more, target)
    point('pointerup', to, more, target)
    // Made-up pointer events bring no click of their own, so one follows by hand.
    picture.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
    return [host.scrollLeft, click.mock.calls.length]
  }
  expect([host.dataset.viewerImageHandTool, host.style.cursor]).toEqual(['true', 'grab'])
  // Ten pixels scroll by five and the click is swallowed; the four pixels of the next drag still
  // count as a click.
  expect(drag(90)).toEqual([5, 0])
  expect(drag(96)).toEqual([5, 1])
  // Touch, a held Ctrl and a press on a button leave the scroll position and the click alone, so
  // only the count grows.
  expect(drag(50, { pointerType: 'touch' })).toEqual([5, 2])
  expect(drag(50, { ctrlKey: true })).toEqual([5, 3])
  expect(drag(50, {}, host.querySelector('button')!)).toEqual([5, 4])
  stop()
  // Covers the added style element, the attributes and the inline cursor at once.
  expect(host.outerHTML).toBe(before)
})
