/*
 * Tests the fit controller in a real page, since sizes, resize observers and frames decide what it
 * does. The root is 400 by 300 and has a zoom provider whose fit is a mock, so tests count its
 * calls and read its last request, while onFit shows which fits were applied. They wait with
 * vi.waitFor where a fit must come, and for a fixed 60 ms where none may.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ViewerOptions, ZoomProvider } from '../contract'
import { createFitController, normalizeFitSettings } from './fit-controller'
import { computeFitScale, registerZoomProvider } from './zoom'

afterEach(() => {
  // One test fakes timers; left so, the fixed waits of later tests would never end.
  vi.useRealTimers()
  document.body.replaceChildren()
})

test('the fit option takes a mode or a record, and repairs what contradicts itself', () => {
  const plain = { mode: 'auto', resize: 'until-interaction', padding: 0 }
  expect(normalizeFitSettings('width')).toEqual({ ...plain, mode: 'width' })
  // An unknown mode falls back to auto, and a maximum below the minimum is raised to it: the
  // larger of 1 and 2 is 2.
  expect(normalizeFitSettings({ mode: 'wide', minScale: 2, maxScale: 1 })).toEqual({
    ...plain,
    minScale: 2,
    maxScale: 2,
  })
  expect([false, undefined, 'wide', 3, []].map(normalizeFitSettings)).toEqual(Array(5).fill(undefined))
})

test('each mode has its scale', () => {
  const sizes = { viewportWidth: 800, viewportHeight: 600, contentWidth: 400, contentHeight: 1200 }
  const modes = ['contain', 'cover', 'width', 'height', 'actual', 'scale-down']
  // The width allows 800 / 400 = 2, the height 600 / 1200 = 0.5. Contain takes the smaller, cover
  // the larger, and scale-down the smaller one too, but at most 1.
  expect(modes.map(mode => computeFitScale({ ...sizes, mode }))).toEqual([0.5, 2, 2, 0.5, 1, 0.5])
  expect(computeFitScale({ ...sizes, contentHeight: 0 })).toBeUndefined()
  expect(computeFitScale({ ...sizes, mode: 'cover', maxScale: 1.5 })).toBe(1.5)
})

const setUp = (option?: ViewerOptions['fit']) => {
  const root = document.body.appendChild(document.createElement('div'))
  root.style.cssText = 'width:400px;height:300px'
  const answer = vi.fn<NonNullable<ZoomProvider['fit']>>(() => ({ applied: true, scale: 2 }))
  const provider = {
    getState: () => ({}),
    subscribe: () => () => {},
    setZoom() {},
    zoomIn() {},
    zoomOut() {},
    resetZoom() {},
  }
  registerZoomProvider(root, { ...provider, fit: answer })
  let fit = option
  const onFit = vi.fn()
  // The option is read at each call, so setOption also works on a controller that already exists.
  const controller = createFitController({ root: () => root, getFit: () => fit, onFit })
  return { root, answer, onFit, controller, setOption: (next: ViewerOptions['fit']) => (fit = next) }
}

test('without the option only the page asks for a fit, and false refuses that too', async () => {
  const { controller, setOption } = setUp()
  // Only a request with the reason api falls back to auto. A false option isn't nullish and so
  // blocks that fallback, but a mode handed to fit goes before the option.
  expect(await controller.applyInitialFit()).toMatchObject({ applied: false, reason: 'not-configured' })
  expect(await controller.fit()).toMatchObject({ applied: true, mode: 'auto', provider: 'zoom' })
  setOption(false)
  expect(await controller.fit()).toMatchObject({ applied: false, reason: 'not-configured' })
  expect(await controller.fit('width')).toMatchObject({ applied: true, mode: 'width' })
})

test('a view that can’t be measured yet is tried again until it can', async () => {
  const { root, answer, onFit, controller } = setUp({ padding: 10 })
  root.style.width = '0'
  expect(await controller.applyInitialFit()).toMatchObject({ applied: false, reason: 'zero-size' })
  root.style.width = '400px'
  answer.mockReturnValueOnce({ applied: false, reason: 'image-not-ready' })
  await vi.waitFor(() => expect(onFit).toHaveBeenCalledOnce())
  // The first attempt found no width and never reached the provider, the second met an image that
  // wasn't ready, the third was applied: hence two calls. The width is 400 less a padding of 10 on
  // both sides.
  expect(answer.mock.lastCall![0]).toMatchObject({ reason: 'retry', source: 'initial', viewportWidth: 380 })
  expect(answer).toHaveBeenCalledTimes(2)
})

test('a view that was hidden for long is tried as often as any other', async () => {
  // Frames and resize observers stay real. Only the timers of retries are faked, and vi.waitFor
  // advances them at each check.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { root, answer, onFit, controller } = setUp('width')
  root.style.width = '0'
  controller.observe()
  await controller.applyInitialFit()
  // Uses up the eight retries, which wait from 32 to 256 ms. The resize below sets their count
  // back to 0; without that, the unmeasurable answer would not be tried again.
  await vi.runAllTimersAsync()
  answer.mockReturnValueOnce({ applied: false, reason: 'unmeasurable' })
  root.style.width = '400px'
  await vi.waitFor(() => expect(onFit).toHaveBeenCalledOnce())
  controller.destroy()
})

test('a resize fits anew until the reader moves something', async () => {
  const { root, answer, controller } = setUp('width')
  controller.observe()
  // A resize observer reports once when it starts to observe, which brings the first fit.
  await vi.waitFor(() => expect(answer).toHaveBeenCalledTimes(1))
  controller.markUserInteraction()
  root.style.width = '300px'
  await new Promise(resolve => setTimeout(resolve, 60))
  expect(answer).toHaveBeenCalledTimes(1)
  controller.resetAutoFit()
  root.style.width = '200px'
  await vi.waitFor(() => expect(answer).toHaveBeenCalledTimes(2))
  // A fit on its way is no longer wanted either.
  controller.scheduleFit()
  // Whether a refit is allowed is asked in the frame, not on scheduling, so this still comes in
  // time.
  controller.markUserInteraction()
  await new Promise(resolve => setTimeout(resolve, 60))
  expect(answer).toHaveBeenCalledTimes(2)
  controller.destroy()
})

test('the scale of a kept place stays until the view itself has another size or the page asks for a fit', async () => {
  const { root, answer, controller } = setUp('width')
  controller.observe()
  await controller.applyInitialFit({ skip: true })
  // Takes room from the content, as a scroll bar does.
  Object.assign(root.style, { boxSizing: 'border-box', paddingRight: '15px' })
  // The observer does fire, as the content box shrank to 385, but offsetWidth is still 400, the
  // size in which the place was restored.
  await new Promise(resolve => setTimeout(resolve, 60))
  expect(answer).not.toHaveBeenCalled()
  root.style.width = '300px'
  await vi.waitFor(() => expect(answer).toHaveBeenCalledOnce())
  await controller.applyInitialFit({ skip: true })
  await controller.fit()
  // The fit above gave up the restored size, so a change of the content box alone now brings the
  // third call, after those of the resize and of the fit itself.
  root.style.paddingRight = '0'
  await vi.waitFor(() => expect(answer).toHaveBeenCalledTimes(3))
  controller.destroy()
})
