/*
 * Runs the designer in a real page layout: open starts it over three scaled pages, press clicks
 * toolbar buttons by their English text, and drag sends pointer events in page pixels. The promise
 * from open settles when the designer closes, so the tests first act and then await it. Since root
 * is rebuilt before each test, expected percentages can be worked out from the fixed page size of
 * 800 by 500.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openPaxelPrintMaskDesigner, type PrintMaskDesignerParams } from './mask-designer'

let root: HTMLElement
let pages: HTMLElement[]
beforeEach(() => {
  root = document.createElement('div')
  // The view shows 300 pixels of height and a scaled page takes 250, so scrolling decides which
  // page is seen most.
  root.style.cssText = 'width:400px;height:300px;overflow:auto'
  // Pages stand at half their size, as zoomed ones do.
  pages = [0, 1, 2].map(() => {
    const page = root.appendChild(document.createElement('div'))
    // A transform doesn't change the space an element takes in the layout. The negative margin
    // gives back the unused half, so the pages follow each other every 250 pixels.
    page.style.cssText = 'width:800px;height:500px;margin-bottom:-250px;transform:scale(0.5);transform-origin:0 0'
    return page
  })
  document.body.replaceChildren(root)
})
afterEach(() => document.body.replaceChildren())

const open = (params: Partial<PrintMaskDesignerParams> = {}) =>
  openPaxelPrintMaskDesigner({ root, pages, i18n: { locale: 'en-US' }, ...params })

const press = (text: string) => {
  // Buttons are looked up within root at each press, and with two designers open the first toolbar
  // wins.
  const buttons = [...root.querySelectorAll<HTMLElement>('.qv-print-mask-toolbar button')]
  buttons.find(({ textContent }) => textContent === text)!.click()
}

/** Drags from one point of a page to another, in the page's own pixels. */
const drag = (target: Element, page: Element, ...points: [x: number, y: number][]) => {
  const { left, top } = page.getBoundingClientRect()
  // One pointerdown, one pointermove for each further point, then pointerup. Pointerup has an
  // index one past the last point, so the Math.min below repeats that point.
  const events = ['pointerdown', ...points.slice(1).map(() => 'pointermove'), 'pointerup']
  for (const [index, type] of events.entries()) {
    const [x, y] = points[Math.min(index, points.length - 1)]
    // Half of each page pixel, because the pages are shown at scale 0.5 and client coordinates are
    // screen pixels.
    const place = { clientX: left + x / 2, clientY: top + y / 2 }
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, button: 0, ...place }))
  }
}
// Only real pointers can be captured.
vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})

test('a cover lies where it was drawn, in percent of its page, and nothing of the designer stays', async () => {
  const before = root.outerHTML
  const closed = open({ color: 'red' })
  // The view now spans 260 to 560: 240 pixels of the second page and 60 of the third, so arming
  // picks pages[1].
  root.scrollTop = 260
  press('Add mask')
  press('Add mask')
  const armed = root.querySelectorAll('.is-armed:not(button)')
  expect([...armed].map(canvas => canvas.parentElement)).toEqual([pages[1]])
  // On a page of 800 by 500, 80 and 50 are 10% each, and the dragged 160 by 100 are 20% each.
  drag(armed[0], pages[1], [80, 50], [240, 150])
  expect(root.querySelectorAll('.is-armed')).toHaveLength(0)

  // Covers may overlap.
  press('Add mask')
  // The event starts on the first cover and bubbles up to the armed canvas. The place is measured
  // against the canvas, whatever element was hit.
  drag(root.querySelector('.qv-print-mask-block')!, pages[1], [160, 100], [320, 200])

  // Too short to be meant, but the arming is used up.
  press('Add mask')
  // Ten page pixels are five on the screen, below the shortest drag of eight, however long the
  // other side is.
  drag(root.querySelector('.is-armed:not(button)')!, pages[1], [80, 50], [90, 400])
  press('Print')
  const region = { left: 10, top: 10, width: 20, height: 20, pageIndex: 1 }
  const second = { ...region, left: 20, top: 20 }
  expect(await closed).toEqual({ mask: { regions: [region, second], color: 'red' } })
  expect(root.outerHTML).toBe(before)
})

const png =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test('stamps are moved and resized within their page', async () => {
  const stamp = { src: png, left: 10, top: 10, width: 20, height: 20, pageIndex: 0 }
  const closed = open({ initialStamps: [stamp, { ...stamp, pageIndex: 9 }] })
  const element = () => root.querySelector('.qv-print-stamp')!
  // Moves by 80 of 800, so left goes from 10 to 20. Down would be 160%, and top stops at 80
  // because the stamp is 20 high.
  drag(element(), pages[0], [100, 100], [180, 900])
  // Width grows by 10 to 30. Height would be 20 − 98 = −78 and is held at the smallest size, 4.
  drag(element().querySelector('.qv-print-stamp-resize')!, pages[0], [0, 0], [80, -490])
  press('Print')
  const { stamps } = (await closed)!.mask
  expect(stamps![0]).toMatchObject({ left: 20, top: 80, width: 30, height: 4 })
  // No page has index 9, so this stamp isn't shown, yet its record is kept and handed back.
  expect(stamps![1]).toMatchObject({ pageIndex: 9 })
})

test('an uploaded stamp lands on the page that is seen; drawings become pixels, other files nothing', async () => {
  const closed = open()
  const input = root.querySelector<HTMLInputElement>('input')!
  const upload = (text: string, name: string, type: string) => {
    // A FileList can't be constructed directly, so a DataTransfer supplies one. Setting files
    // fires no event, hence the change event sent by hand.
    const files = new DataTransfer()
    files.items.add(new File([text], name, { type }))
    input.files = files.files
    input.dispatchEvent(new Event('change'))
  }
  upload('a', 'a.txt', 'text/plain')
  upload('<svg xmlns="http://www.w3.org/2000/svg" width="8" height="4"/>', 'paid.svg', 'image/svg+xml')
  // The picture is read asynchronously. Printing before it is there would close the designer
  // without the stamp.
  await vi.waitFor(() => expect(root.querySelectorAll('.qv-print-stamp')).toHaveLength(1))
  press('Print')
  const stamp = { left: 38, top: 38, width: 24, height: 18, pageIndex: 0, alt: 'paid.svg' }
  expect((await closed)!.mask.stamps).toEqual([expect.objectContaining(stamp)])
})

test('covers survive that a view draws its page anew, and go one by one or together', async () => {
  const region = { left: 1, top: 1, width: 9, height: 9 }
  // The first region names no page and needs the extra canvas over the whole root. All three are
  // counted, wherever they lie.
  const closed = open({ initialRegions: [region, { ...region, pageIndex: 0 }, { ...region, pageIndex: 2 }] })
  const count = () => root.querySelectorAll('.qv-print-mask-block').length
  pages[0].replaceChildren('new')
  // The canvas went with the page's old children. A MutationObserver puts the same canvas back,
  // but only after the current script has run.
  await vi.waitFor(() => expect(count()).toBe(3))
  root.querySelector<HTMLElement>('.qv-print-mask-block-remove')!.click()
  expect(count()).toBe(2)
  press('Clear')
  expect(count()).toBe(0)
  press('Print')
  expect(await closed).toBeUndefined()
})

test('a document that goes closes the designer, as the reader does who cancels', async () => {
  const abort = new AbortController()
  const [left, cancelled] = [
    open({ signal: abort.signal, pages: [] }),
    open({ initialRegions: [{ width: 9, height: 9 }] }),
  ]
  abort.abort()
  expect(await left).toBeUndefined()
  // The aborted designer has already removed its toolbar, so this press reaches the second one.
  press('Cancel')
  expect(await cancelled).toBeUndefined()
  expect(root.querySelectorAll('[class^="qv-"]')).toHaveLength(0)
})
