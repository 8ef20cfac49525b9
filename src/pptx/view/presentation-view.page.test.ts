/*
 * Runs the renderer in a browser page against small generated decks and checks what readers and
 * the surrounding app get from it: zoom, slideshow, keys, copies, thumbnail, errors, search and
 * release. Most tests mount a deck through a shared helper and unmount it at the end; others go
 * through the whole viewer or call the renderer directly with a context of their own. Mounting and
 * layout partly follow later, so such checks wait until they hold.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createViewer, errorToMessage, findZoomProvider, type RenderContext, type ThumbnailAdapter } from '../../viewer'
import { pptxRendererPackage } from '../package'
import { makeDeck, relationship, shape } from '../test-deck'
import { renderPresentation } from './presentation-view'
import { open, options } from './test-view'

// Clears the body also when a test fails before it unmounts its view.
afterEach(() => document.body.replaceChildren())

const label = (text: string) => shape({ box: [100, 100, 600, 100], text })
const numbered = (count: number) => ({ slides: Array.from({ length: count }, (_, index) => label(`No ${index + 1}`)) })
/**
 * Takes the first number in each mounted slide's text, so "No 12" gives 12. A slide without a
 * number would throw.
 */
const slideNumbers = (root: ParentNode) =>
  [...root.querySelectorAll('.slide')].map(slide => Number(/\d+/.exec(slide.textContent!)![0]))

test('slides fit the width, and zoom keeps to its limits', async () => {
  const { view, target } = await open(numbered(3), { width: 320 })
  const zoom = findZoomProvider(view.$el)!
  const slide = () => target.querySelector('.slide')!.getBoundingClientRect()
  expect(slide().width).toBeLessThanOrEqual(320)
  expect(slide().right).toBeLessThanOrEqual(320)
  zoom.setZoom(1)
  // A scale of 1 is the deck's own width of 960 pixels and not the fit, so the slide now reaches
  // beyond the 320 pixels.
  expect(slide().width).toBe(960)
  expect(zoom.getState()).toMatchObject({ scale: 1, label: '100%', canReset: false })
  // Asks for 900 percent and is held at the largest zoom of 300, hence a scale of 3.
  zoom.setZoom(9)
  expect(zoom.getState()).toMatchObject({ scale: 3, canZoomIn: false, canZoomOut: true })
  // Asks for 1 percent. The lower limit is 25 percent, or the fit where that is smaller.
  zoom.setZoom(0.01)
  expect(zoom.getState()).toMatchObject({ canZoomOut: false })
  await view.unmount!()
})

test('without an address of its own the worker that came with the module reads the deck, and nothing is searched', async () => {
  // The spy sees the page's own fetch calls only; a worker has a fetch of its own.
  const fetched = vi.spyOn(window, 'fetch')
  const content = document.body.appendChild(document.createElement('div'))
  const viewer = createViewer(content, { options: { rendererMode: 'replace', renderers: pptxRendererPackage } })
  await viewer.load({ buffer: makeDeck(numbered(1)), type: 'pptx' })
  expect([content.querySelector('.slide')?.textContent, fetched.mock.calls]).toEqual(['No 1', []])
  await viewer.destroy()
  fetched.mockRestore()
})

test('a slideshow goes from slide to slide and gives the place back', async () => {
  const { view, target, scroller } = await open(numbered(30))
  // A place well down the deck, which has to be the same again after the show.
  scroller.scrollTop = 1500
  // A page may keep what it holds within a part of the window.
  document.body.style.cssText = 'contain:layout;width:300px'
  const button = target.querySelector<HTMLElement>('.pptx-slideshow-button')!
  const press = (key: string) =>
    document.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  const overlay = () => document.querySelector<HTMLElement>('.korvel-pptx-presentation')
  const counter = () => overlay()!.querySelector('.korvel-pptx-presentation-counter')!.textContent
  button.click()
  expect(counter()).toBe('1 / 30')
  // At either end a further step stays where it is: 1 / 30 here, and 30 / 30 after End and another
  // step.
  press('ArrowLeft')
  expect(counter()).toBe('1 / 30')
  press('End')
  press('ArrowRight')
  expect(counter()).toBe('30 / 30')
  // Slides that aren't laid out have an offsetWidth of 0, so this leaves the ones that show.
  const visible = [...overlay()!.querySelectorAll<HTMLElement>('.slide')].filter(slide => slide.offsetWidth)
  expect(visible.map(({ textContent }) => textContent)).toEqual(['No 30'])
  const width = () => visible[0].getBoundingClientRect().width
  // Layout containment makes the body the frame of fixed boxes within it, and the body is 300
  // pixels wide. The slide has to grow past half the window all the same.
  await vi.waitFor(() => expect(width()).toBeGreaterThan(window.innerWidth * 0.5))
  // As full screen does: it gets another size, the window doesn't.
  overlay()!.style.right = '50%'
  await vi.waitFor(() => expect(width()).toBeLessThanOrEqual(window.innerWidth * 0.5))
  const film = visible[0].appendChild(document.createElement('video'))
  const pause = vi.spyOn(film, 'pause')
  // Leaving a slide has to stop what plays on it.
  press('ArrowLeft')
  expect(pause).toHaveBeenCalled()
  press('Escape')
  document.body.removeAttribute('style')
  expect(overlay()).toBeNull()
  expect(scroller.scrollTop).toBe(1500)
  await view.unmount!()
})

test('the F5 and P keys belong to the presentation that was touched last', async () => {
  // The awaits run one after the other, so the second deck is opened when the first is there.
  const [first, second] = [await open(numbered(2)), await open(numbered(2))]
  const shells = [first, second].map(({ view }) => view.$el as HTMLElement)
  // Sends P to the second shell and answers whether someone took the key, which shows in its
  // default being prevented.
  const press = () => {
    const event = new KeyboardEvent('keydown', { key: 'p', bubbles: true, cancelable: true })
    shells[1].dispatchEvent(event)
    return event.defaultPrevented
  }
  // The scale box leaves the shell for as long as its slides are presented.
  const presents = (shell: HTMLElement) => !shell.querySelector('.korvel-pptx-scale-box')
  // Nothing has been touched yet, so the key stays with the page.
  expect(press()).toBe(false)
  shells[1].dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, composed: true }))
  expect(press()).toBe(true)
  expect(shells.map(presents)).toEqual([false, true])
  await first.view.unmount!()
  // This view is still presenting; unmounting has to take the overlay away too.
  await second.view.unmount!()
  expect(document.querySelector('.korvel-pptx-presentation')).toBeNull()
})

const png = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
  letter => letter.charCodeAt(0),
)
/**
 * The box is 952500 units, or 100 pixels, on each side. The id "pic" is looked up in the
 * relationships of the part that holds the picture, here the master, so the picture shows on each
 * slide.
 */
const picture =
  '<p:pic><p:nvPicPr><p:cNvPr id="9" name=""/></p:nvPicPr><p:blipFill><a:blip r:embed="pic"/></p:blipFill><p:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="952500" cy="952500"/></a:xfrm></p:spPr></p:pic>'

test('a copy holds every slide with its pictures, and few stay mounted after it', async () => {
  const { view, exported, target } = await open({
    slides: numbered(30).slides,
    master: { shapes: picture, relationships: relationship('pic', 'image', '../media/a.png') },
    parts: { 'ppt/media/a.png': png },
  })
  const copy = document.createElement('div')
  copy.innerHTML = await exported!.toHtml!({ mode: 'print', title: '', createUrl: URL.createObjectURL })
  expect(slideNumbers(copy)).toEqual(Array.from({ length: 30 }, (_, index) => index + 1))
  // Print indexes count from 0, so 29 is the thirtieth slide. It was far from view, and its
  // picture must have an address nevertheless.
  expect(copy.querySelectorAll('[data-viewer-print-page-index="29"] img[src^="blob:"]')).toHaveLength(1)
  // The copy needs all slides mounted at once; those far away are let go only after a while.
  await vi.waitFor(() => expect(slideNumbers(target).length).toBeLessThan(19))
  await view.unmount!()
})

test('the stored picture of a deck is its thumbnail', async () => {
  const { view, thumbnail } = await open({
    ...numbered(1),
    parts: { 'docProps/thumbnail.jpeg': new Uint8Array([255, 216]) },
  })
  await thumbnail!.beforeCapture!({})
  // A size of 2 shows that the stored bytes are handed on and that no slide was drawn instead.
  expect(await thumbnail!.capture!({})).toMatchObject({ type: 'image/jpeg', size: 2 })
  await view.unmount!()
})

test('who waits for the thumbnail of a deck that isn’t shown learns why', async () => {
  /** What the load says about a deck, and what its thumbnail does. */
  const load = async (data: ArrayBuffer, settings: Partial<RenderContext> = {}) => {
    let waiting: unknown
    const context = {
      options,
      registerExportAdapter() {},
      registerThumbnailAdapter(adapter: ThumbnailAdapter | null) {
        // Waiting begins as soon as the adapter is registered, before the load has ended. The
        // catch is attached at once, so a rejection is never left unhandled, and it turns the
        // error into its message.
        if (adapter) waiting = Promise.resolve(adapter.beforeCapture!({})).catch(({ message }) => message)
      },
      ...settings,
    } as unknown as RenderContext
    // An empty string stands for a load that succeeded, otherwise the message that readers would
    // get.
    const told = await renderPresentation(data, document.createElement('div'), context).then(() => '', errorToMessage)
    return [told, await waiting]
  }
  const [told, waited] = await load(new ArrayBuffer(9))
  expect(told).toContain('too small to read')
  expect(waited).toBe(told)
  const abort = new AbortController()
  // With 200 slides the deck should still be loading after 50 milliseconds. The reason for the
  // abort has to reach both the load and the waiting thumbnail.
  setTimeout(() => abort.abort(new Error('Closed')), 50)
  expect(await load(makeDeck(numbered(200)), { signal: abort.signal })).toEqual(['Closed', 'Closed'])
  // An address without a host can't be parsed, so no worker can start from it.
  const [lost] = await load(makeDeck(numbered(1)), { options: { ...options, presentation: { workerUrl: 'https://' } } })
  expect(lost).toContain('Check presentation.workerUrl')
})

test('closing leaves nothing behind, also while the deck still loads', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const terminate = vi.spyOn(Worker.prototype, 'terminate')
  const abort = new AbortController()
  // Not awaited yet: the shell has to be found while the deck loads, as the abort empties the
  // target.
  const opening = open(numbered(200), { signal: abort.signal })
  const target = document.querySelector('.pptx-viewer-shell')!.parentElement!
  setTimeout(() => abort.abort(), 50)
  await expect(opening).rejects.toMatchObject({ name: 'AbortError' })
  expect(terminate).toHaveBeenCalled()
  expect(target.childElementCount).toBe(0)

  const media =
    '<p:pic><p:nvPicPr><p:cNvPr id="4" name=""/><p:cNvPicPr/><p:nvPr><a:videoFile r:link="movie"/></p:nvPr></p:nvPicPr><p:blipFill><a:blip/></p:blipFill><p:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="952500" cy="952500"/></a:xfrm></p:spPr></p:pic>'
  const relationships = relationship('movie', 'video', '../media/a.mp4')
  // The picture's bytes pass for a film here, since only the player's address is checked and
  // nothing is played.
  const shown = await open({ slides: [media], slideParts: { 0: { relationships } }, parts: { 'ppt/media/a.mp4': png } })
  // Read before unmounting, which removes the player, so that the release of this very address can
  // be checked.
  const { src } = shown.target.querySelector('video')!
  expect(src).toMatch(/^blob:/)
  await shown.view.unmount!()
  expect(revoke).toHaveBeenCalledWith(src)
  expect(shown.target.childElementCount).toBe(0)
})

test('a search finds what slides say that are far away, and brings them near', async () => {
  const content = document.createElement('div')
  content.style.cssText = 'width:500px;height:600px;overflow:auto'
  document.body.append(content)
  const viewer = createViewer(content, {
    options: { ...options, rendererMode: 'replace', renderers: pptxRendererPackage },
  })
  await viewer.load({ buffer: makeDeck(numbered(40)), filename: 'deck.pptx' })
  // The search is repeated until it finds its one match. It ignores case, as the slide says "No
  // 33".
  await vi.waitFor(async () => expect((await viewer.search('no 33')).total).toBe(1))
  // Looks for the match inside a mounted slide, so it stays empty until slide 33 has been brought
  // near.
  const mark = () => content.querySelector<HTMLElement>('.slide [data-search-match-id]')
  await vi.waitFor(() => expect(mark()?.textContent).toBe('No 33'))
  const { top, bottom } = mark()!.getBoundingClientRect()
  expect(top).toBeGreaterThanOrEqual(0)
  expect(bottom).toBeLessThanOrEqual(600)
  await viewer.destroy()
})
