/*
 * Tests zooming by wheel, fingers and buttons on a page with real layout. The document is a
 * scroller of 400 by 300 with a hundred paragraphs, each 100 px high times the scale, and its
 * provider is built around a mocked setZoom. The controller observes from the start, but the
 * provider only comes with register, so tests can also look at the time before it. Places are
 * measured in paragraphs, so an equal number before and after a zoom means that the same place
 * stands in the middle.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createNotifier } from '../events'
import { registerViewStateProvider } from '../place/view-state'
import { waitForFrame } from '../surface/paint'
import { registerZoomProvider } from './zoom'
import { createZoomController } from './zoom-controller'

afterEach(() => document.body.replaceChildren())

/** A document whose paragraphs grow with its scale. */
const setUp = (gestures: boolean | { wheel?: boolean } = true) => {
  const root = document.body.appendChild(document.createElement('div'))
  root.style.cssText = 'width:400px;height:300px;overflow:auto'
  root.innerHTML = `<div>${'<p style="margin:0;height:100%"></p>'.repeat(100)}</div><input>`
  const pages = root.firstElementChild as HTMLElement
  const changed = createNotifier()
  let scale = 1
  const getState = () => ({ scale, canZoomIn: true })
  const setZoom = vi.fn((next: number) => {
    scale = next
    for (const page of pages.children) (page as HTMLElement).style.cssText = `margin:0;height:${100 * scale}px`
    pages.style.width = `${400 * scale}px`
    changed.emit()
    return getState()
  })
  // Gives the paragraphs their height in pixels; the call is then forgotten, so tests count from
  // zero.
  setZoom(1)
  setZoom.mockClear()
  const beforeZoom = vi.fn((_operation: string) => true)
  const onChange = vi.fn()
  const zoom = createZoomController({ root: () => root, gestures: () => gestures, beforeZoom, onChange })
  zoom.observe()
  const register = () =>
    registerZoomProvider(pages, {
      getState,
      subscribe: changed.subscribe,
      setZoom,
      zoomIn: () => setZoom(scale + 0.5),
      zoomOut: () => setZoom(scale - 0.5),
      resetZoom: () => setZoom(1),
    })
  // Answers whether the event was taken, which shows in its prevented default. The pointer stands
  // in the middle of the view, so middle also tells what lies under it.
  const wheel = (
    deltaY: number,
    { target = pages as Element, ...more }: WheelEventInit & { target?: Element } = {},
  ) => {
    const point = { clientX: root.getBoundingClientRect().left + 200, clientY: root.getBoundingClientRect().top + 150 }
    const event = new WheelEvent('wheel', { deltaY, ctrlKey: true, bubbles: true, cancelable: true, ...point, ...more })
    target.dispatchEvent(event)
    return event.defaultPrevented
  }
  // Only x differs between fingers, so the distance of two is the difference of their numbers.
  const touch = (type: string, ...xs: number[]) => {
    const touches = xs.map((x, identifier) => new Touch({ identifier, target: pages, clientX: x, clientY: 100 }))
    pages.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }))
  }
  /** The place in the document that stands in the middle of the view, in pages. */
  const middle = () => (root.scrollTop + 150) / (100 * scale)
  return { root, pages, zoom, register, wheel, touch, setZoom, beforeZoom, onChange, middle }
}

test('the wheel zooms once per frame, around the place under the pointer', async () => {
  const { root, zoom, register, wheel, setZoom, beforeZoom, middle } = setUp()
  // Without a provider the wheel is left to the browser.
  expect(wheel(100)).toBe(false)
  register()
  root.scrollTop = 4000
  // This is (4000 + 150) / 100 = 41.5 pages.
  const before = middle()
  expect([wheel(100), wheel(100, { ctrlKey: false })]).toEqual([true, false])
  await waitForFrame()
  expect(zoom.getState().label).toBe('82%')
  wheel(-100)
  wheel(-10, { deltaMode: WheelEvent.DOM_DELTA_LINE })
  await waitForFrame()
  // Three wheel events were taken but only two calls made: those of the second frame went into one
  // step from 0.819 to 1.377. The step is also put to beforeZoom once per frame.
  expect(setZoom.mock.calls.map(([scale]) => scale.toFixed(3))).toEqual(['0.819', '1.377'])
  expect(beforeZoom.mock.calls).toEqual([['zoom-out'], ['zoom-in']])
  // One digit allows a difference of 0.05 pages, about 7 px at this scale.
  expect(middle()).toBeCloseTo(before, 1)
  // Over a form field the wheel isn't taken, although a provider is there.
  expect(wheel(100, { target: root.querySelector('input')! })).toBe(false)
})

test('two fingers zoom by their distance, and a third one ends it', async () => {
  const { register, touch, wheel, setZoom } = setUp({ wheel: false })
  register()
  touch('touchstart', 100, 200)
  touch('touchmove', 90, 210)
  touch('touchmove', 75, 225)
  // Both moves fall into one frame and the last distance counts: 225 - 75 = 150 against 100 at the
  // start makes 1.5.
  await waitForFrame()
  touch('touchstart', 75, 225, 300)
  touch('touchmove', 50, 250)
  await waitForFrame()
  // The move to a distance of 200 came after the third finger and left no call. The wheel isn't
  // taken either, as the setting turns it off.
  expect([setZoom.mock.calls, wheel(100)]).toEqual([[[1.5]], false])
})

test('buttons keep the middle of the view, and a refused step changes nothing', async () => {
  const { root, zoom, register, setZoom, beforeZoom, onChange, middle } = setUp()
  // Without a provider a step answers a whole state at scale 1 that allows nothing, and beforeZoom
  // isn't asked.
  expect(await zoom.zoomIn()).toEqual({ scale: 1, label: '100%', canZoomIn: false, canZoomOut: false, canReset: false })
  expect(beforeZoom).not.toHaveBeenCalled()
  register()
  root.scrollTop = 4000
  const before = middle()
  expect((await zoom.zoomIn()).label).toBe('150%')
  // To keep 41.5 pages in the middle at 1.5, scrollTop has to go from 4000 to 41.5 * 150 - 150 =
  // 6075.
  expect(middle()).toBeCloseTo(before, 1)
  beforeZoom.mockReturnValueOnce(false)
  expect([(await zoom.zoomIn()).scale, setZoom.mock.calls.length]).toEqual([1.5, 1])
  // Called on the document itself, not through the controller, whose subscription has to pass the
  // change on.
  setZoom(2)
  expect(onChange.mock.lastCall![0].label).toBe('200%')
})

test('a view that keeps its place by itself learns where zooming has brought it', async () => {
  const { root, pages, zoom, register } = setUp()
  register()
  const applyState = vi.fn()
  registerViewStateProvider(pages, { getState: () => ({}), applyState, subscribe: () => () => {} })
  root.scrollTop = 4000
  await zoom.zoomIn()
  // Exactly one call, with nothing but the scroll place as it is after the zoom.
  expect(applyState.mock.calls.map(([state]) => state)).toEqual([
    { scroll: { top: root.scrollTop, left: root.scrollLeft } },
  ])
})

test('a provider is found wherever it comes into the document, and forgotten when it goes', async () => {
  const { root, pages, zoom, register } = setUp()
  const holder = root.appendChild(document.createElement('div'))
  // Moves the pages into a shadow tree, which a plain query from the root wouldn't enter.
  holder.attachShadow({ mode: 'open' }).append(pages)
  expect(zoom.hasProvider()).toBe(false)
  register()
  expect(zoom.hasProvider()).toBe(true)
  root.append(pages)
  // Changes of the tree are reported only after the running code, so this check and the last one
  // wait.
  await vi.waitFor(() => expect(zoom.provider).toBeDefined())
  pages.remove()
  await vi.waitFor(() => expect(zoom.provider).toBeUndefined())
})
