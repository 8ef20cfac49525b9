/*
 * Drives the slide viewer in a browser through its methods, keys and links, and checks what the
 * page then shows. The tests share `viewer` and `element`: `create` sets both and `afterEach`
 * takes them down, so a test has to call `create` even if it needs little of the viewer. Most load
 * one deck of four slides and rely on their order: two builds, a hidden slide, a timed one with a
 * transition, and a plain one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { officeArtTypes } from '../../codecs/office-art/records'
import { RT } from '../model/constants'
import { atom, container, drawing, presentation, shape, u8, u16, u32 } from '../test-presentation'
import { LocalMediaController } from './media'
import { createSlideViewer, type SlideViewer, type SlideViewerOptions } from './slide-viewer'

let viewer: SlideViewer
let element: HTMLElement
// The viewer has to empty its container itself, which is checked before the container goes.
afterEach(() => {
  viewer.destroy()
  expect(element.childElementCount).toBe(0)
  element.remove()
})

const create = (options: SlideViewerOptions = {}) => {
  element = document.createElement('div')
  element.style.cssText = 'width:480px;height:270px'
  document.body.append(element)
  viewer = createSlideViewer(element, { worker: false, ...options })
  return viewer
}

/**
 * `order` ranks the builds of a slide: in the deck, shape 1025 with 0 comes before 1026 with 1.
 */
const build = (id: number, order: number) =>
  shape({
    id,
    box: [0, 0, 100, 100],
    children: container(officeArtTypes.OfficeArtClientData, [
      atom(0x0ff1, [u32(0, 0, 0, 0), u16(order, 0), u8(1, 6, 0, 0), u32(0)], { version: 1 }),
    ]),
  })

/**
 * Bits that combine: manual and hidden together give 5.
 */
const flags = { manual: 1, hidden: 4, auto: 1024 }
const times = (flag: number, ms = 0, type = 0) =>
  atom(RT.SSSlideInfoAtom, [u32(ms, 0), u8(0, type), u16(flag), u8(2, 0, 0, 0)])

const deck = presentation({
  slides: [
    { children: drawing(build(1025, 0), build(1026, 1)) },
    { children: [times(flags.manual | flags.hidden), drawing()] },
    { children: [times(flags.auto, 3000, 6), drawing()] },
    { children: drawing() },
  ],
})

const press = (key: string) =>
  element.firstElementChild!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
/**
 * True for a shape that can be seen. The timeline hides shapes that have yet to enter through
 * their inline visibility, so no computed style is needed.
 */
const builtShapes = () =>
  [...element.querySelectorAll<SVGElement>('[data-ppt-animation]')].map(({ style }) => style.visibility !== 'hidden')

test('a presentation builds its slides up and leaves hidden ones out', async () => {
  const { load } = create()
  await load(deck)
  expect(builtShapes()).toEqual([true, true])
  press('ArrowRight')
  // Outside playback a hidden slide is reached like the others.
  expect(viewer.slideIndex).toBe(1)
  press('Home')

  viewer.setPlaybackEnabled(true)
  expect(builtShapes()).toEqual([false, false])
  // A step ends in a promise callback, and `effectIndex` rises only then, so the state has to be
  // waited for.
  const settled = (effectIndex: number) =>
    vi.waitFor(() => expect(viewer.playbackState).toMatchObject({ effectIndex, effectCount: 2 }))
  press(' ')
  press(' ') // The running build ends at once.
  await settled(1)
  expect(builtShapes()).toEqual([true, false])
  press(' ')
  await settled(2)
  // Both builds are done, so this press leaves the slide and passes over hidden slide 1.
  press(' ')
  expect(viewer.slideIndex).toBe(2)
  press('Escape')
  expect(viewer.playbackState).toMatchObject({ enabled: false, playing: false })
})

test('a player that shows its state hears of each slide with its own builds', async () => {
  const onPlaybackChange = vi.fn()
  create({ onPlaybackChange })
  await viewer.load(deck)
  viewer.setPlaybackEnabled(true)
  // The last report after a move must count the effects of the slide arrived at, not of the one
  // left.
  const heard = [3, 0].map(index => {
    viewer.goTo(index)
    return onPlaybackChange.mock.lastCall?.[0].effectCount
  })
  expect(heard).toEqual([0, 2])
})

test('a slide with a time of its own waits for it, without what it was paused for', async () => {
  create()
  await viewer.load(deck)
  viewer.goTo(2)
  // Faked only after loading, since parsing in the page waits for a real setTimeout.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  try {
    viewer.play()
    vi.advanceTimersByTime(1000)
    viewer.pause()
    vi.advanceTimersByTime(60_000)
    viewer.play()
    viewer.advance()
    // 1000 of the 3000 ms ran before the pause and the minute of pause doesn't count, so 2000 are
    // left: after 1999 the slide still stands, and one more moves on.
    vi.advanceTimersByTime(1999)
    expect(viewer.slideIndex).toBe(2)
    vi.advanceTimersByTime(1)
    expect(viewer.slideIndex).toBe(3)
  } finally {
    vi.useRealTimers()
  }
  // Slide 3 is the last, so there is nowhere to go and playing ends.
  viewer.advance()
  expect(viewer.playbackState.playing).toBe(false)
})

test('leaving a transition leaves nothing of it', async () => {
  create()
  await viewer.load(deck)
  viewer.setPlaybackEnabled(true)
  // The old slide is kept for a transition only while the presentation runs; enabling playback
  // alone would leave no overlay to count.
  viewer.play()
  viewer.goTo(2)
  const overlays = () => element.querySelectorAll('.slidor-transition-old').length
  expect(overlays()).toBe(1)
  press('Escape')
  expect(overlays()).toBe(0)
  viewer.play()
  press('End')
  expect(viewer.slideIndex).toBe(3)
})

test('links lead through the presentation and back', async () => {
  create()
  await viewer.load(deck)
  const follow = (href: string) => {
    const link = document.createElement('a')
    link.href = href
    element.querySelector('.slidor-stage')!.append(link)
    // With the focus inside the stage, replacing the slide has to hand it to the viewer's root, as
    // is checked below.
    link.focus()
    link.click()
    return viewer.slideIndex
  }
  viewer.goTo(1)
  // The history grows from [0] to [0, 1] with the first link; going back takes 1 and then 0 off
  // it.
  expect(['#slidor-slide=3', '#slidor-back', '#slidor-back'].map(follow)).toEqual([3, 1, 0])
  // The keys go on where the link was.
  expect(document.activeElement).toBe(element.firstElementChild)
  // The history is empty by now, so the slide stays.
  expect(follow('#slidor-back')).toBe(0)
  expect(location.hash).toBe('')
  expect(() => viewer.goTo(99)).toThrowError('Slide index 99 is outside the presentation')
})

test('films and sounds play only when a reader asks for it', async () => {
  create()
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const stage = element.querySelector('.slidor-stage')!
  stage.innerHTML = '<video data-ppt-media="3"></video><button>Play</button>'
  const media = new LocalMediaController(stage)
  const button = stage.querySelector('button')!
  const clicked = () => new Promise<Event>(resolve => button.addEventListener('click', resolve, { once: true }))
  const byScript = clicked()
  // A scripted click gives an event whose `isTrusted` is false, unlike the reader's click below.
  button.click()
  expect(await media.playFromGesture(3, await byScript)).toBe(false)
  const byReader = clicked()
  await userEvent.click(button)
  // The gesture is good, but no element has the media id 4.
  expect(await media.playFromGesture(4, await byReader)).toBe(false)
  expect(play).not.toHaveBeenCalled()
  expect(await media.playFromGesture(3, await byReader)).toBe(true)
  media.destroy()
  expect(await media.playFromGesture(3, await byReader)).toBe(false)
  play.mockRestore()
})

test('a file that is given up just as it is there doesn’t show', async () => {
  // Clears the viewer when the parser has already succeeded, so the check after parsing has to
  // reject the load.
  create({ onProgress: ({ phase }) => phase === 'complete' && viewer.clear() })
  await expect(viewer.load(deck)).rejects.toMatchObject({ name: 'AbortError' })
  expect(viewer.value).toBeUndefined()
})

test('of two loads only the newer shows, and a failure says why', async () => {
  const onError = vi.fn()
  create({ onError })
  const first = viewer.load(deck)
  const second = viewer.load(new Blob([presentation()]))
  await expect(first).rejects.toMatchObject({ name: 'AbortError', message: 'The presentation load was cancelled' })
  expect((await second).slides).toHaveLength(1)
  // Being replaced is no failure: the first promise rejects, but `onError` stays silent.
  expect(onError).not.toHaveBeenCalled()
  await expect(viewer.load(new Uint8Array(2000))).rejects.toMatchObject({ code: 'NOT_CFB' })
  expect(element.textContent).toContain('Expected a PowerPoint 97–2003 .ppt compound file')
  expect(onError).toHaveBeenCalledTimes(1)
})
