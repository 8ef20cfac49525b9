/*
 * Mounts the shell in a real page and checks what an embedding page can see: content, state,
 * events, errors and scroll position. A small renderer for `.plain` files stands behind most
 * tests, and the text of a file decides whether it draws, throws or fails late. Each draw by that
 * renderer leaves its context in a shared list, so tests tell a redraw from a mere update by
 * counting. Mounted viewers are collected as well, and the clean-up after each test destroys them
 * and empties both lists. Scrolling and sizes matter here, so the tests need a browser that does
 * layout.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type FileRenderHandler, registerZoomProvider, type ViewerEvent } from '../viewer'
import { type MountConfig, mountViewer, type ViewerHandle, type ViewerProps } from '.'

/**
 * One entry for each call of `handler`, failed ones included: the length counts draws, and the
 * last entry holds the options that the latest draw was given.
 */
let contexts: Parameters<FileRenderHandler>[3][] = []
const handler: FileRenderHandler = async (bytes, target, _type, context) => {
  contexts.push(context)
  const text = new TextDecoder().decode(bytes)
  if (text === 'broken') throw new Error('The file is broken.')
  // Draws first and fails afterwards: the view stands, and `opened` rejects. The class
  // `paxel-render-error` is what the shell looks for to know that the document tells of the
  // failure itself.
  if (text === 'damaged') {
    target.innerHTML = '<p class="paxel-render-error" role="alert">The file is damaged.</p>'
    return { $el: target, opened: Promise.reject(new Error('It is.')) }
  }
  // Far taller than the 300px that `mount` gives the container, so that the content can scroll to
  // 1200.
  target.innerHTML = `<div style="height:4000px">${text}</div>`
  return { $el: target, unmount: () => target.replaceChildren() }
}
const renderers = {
  id: 'plain',
  label: 'Plain',
  definitions: [{ id: 'plain', label: 'Plain', category: 'office', extensions: ['plain'] }],
  handlers: [{ rendererId: 'plain', handler }],
}
/**
 * With `replace`, the plain renderer stands alone. Tests that need built-in renderers override the
 * mode.
 */
const options = { renderers, rendererMode: 'replace', locale: 'en' } as const

let mounted: ViewerHandle[] = []
/**
 * The container gets its height and its place in the page before the shell is built, as the shell
 * measures itself on loading. Options are merged at the top level only: a test's `toolbar`, for
 * example, replaces a default one whole. Passing a container that was used before mounts on it
 * again.
 */
const mount = (props: ViewerProps = {}, config: MountConfig = {}, container = document.createElement('div')) => {
  container.style.height = '300px'
  document.body.appendChild(container)
  const viewer = mountViewer(container, { ...props, options: { ...options, ...props.options } }, config)
  mounted.push(viewer)
  return {
    container,
    viewer,
    root: container.shadowRoot!,
    // Looks the element up at each call, so it tells what stands there now, also after a redraw.
    shown: () => container.shadowRoot!.querySelector('.file-render')?.textContent,
  }
}
/**
 * The text serves as content and as name: `file('one')` is `one.plain` and reads "one".
 */
const file = (text: string) => new File([text], `${text}.plain`)
const ready = (viewer: ViewerHandle) => vi.waitFor(() => expect(viewer.getState().ready).toBe(true))

// Viewers go before their containers are removed. Those that a test has destroyed already are no
// trouble, since a second `destroy` returns at once.
afterEach(() => {
  for (const viewer of mounted) viewer.destroy()
  mounted = []
  contexts = []
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

test('a mounted document is covered until it can be read', async () => {
  const states: (string | null)[] = []
  // Runs for the first time inside `mountViewer`, before `mount` has returned a root, so it finds
  // the shadow root through the page.
  const onStateChange = () =>
    states.push(
      document.body.firstElementChild!.shadowRoot!.querySelector('[part~="source-status"]')?.textContent ?? null,
    )
  const { viewer, root, shown } = mount({ file: file('one'), onStateChange })
  // Exactly one state so far: the load reports its start synchronously, and everything after that
  // waits for the core to prepare.
  expect(states).toEqual(['Parsing file content...'])
  const content = root.querySelector('.paxel-web-content')!
  expect([content.hasAttribute('inert'), content.getAttribute('aria-busy')]).toEqual([true, 'true'])
  await ready(viewer)
  expect([shown(), states.at(-1), content.hasAttribute('inert')]).toEqual(['one', null, false])
})

// Both rows must end at one name. In the address, `%232` decodes to "#2" and `100%25` to "100%";
// decoding the file's name in the same way would fail at its bare "%".
test.each([
  ['a file', { file: new File(['text'], 'No. 1 #2 100%.plain') }],
  ['an address', { url: '/No.%201%20%232%20100%25.plain' }],
])('%s keeps a name with signs that end addresses', async (_what, source) => {
  // The blob has no name, so for the address row the name can come from the address alone. The
  // file row never downloads.
  const { viewer, shown } = mount(source, { fetchFile: async () => new Blob(['text']) })
  await ready(viewer)
  expect([shown(), viewer.getState().lifecycle]).toMatchObject([
    'text',
    { filename: 'No. 1 #2 100%.plain', type: 'plain' },
  ])
})

test('the newer of two loads wins while the older still downloads', async () => {
  const signals: AbortSignal[] = []
  // The first download never ends by itself and rejects only when it is aborted; the second
  // answers at once.
  const fetchFile = vi.fn(
    ({ signal }: { signal?: AbortSignal }) =>
      new Promise<Blob>((resolve, reject) => {
        signals.push(signal!)
        if (signals.length > 1) resolve(new Blob(['new']))
        else signal!.addEventListener('abort', () => reject(new Error('stopped')))
      }),
  )
  const onError = vi.fn()
  const { viewer, shown } = mount({ url: '/old.plain' }, { fetchFile, onError })
  // The first download must have begun. If the second load came earlier, its own request would be
  // the first call here and would wait for ever.
  await vi.waitFor(() => expect(fetchFile).toHaveBeenCalled())
  // Options that a call doesn't name stay.
  await viewer.load({ url: '/new.plain' })
  // The aborted download does reject, but its run is no longer the current one, so the pipeline
  // drops the error instead of reporting it.
  expect([shown(), signals[0].aborted, onError.mock.calls.length]).toEqual(['new', true, 0])
})

// The failures come at three stages: while reading, while drawing, and after the view stands. The
// last message comes from the document's own alert, and the shell must not add a second one.
test.each([
  ['a download that finds nothing', { url: '/missing.plain' }, 'The file could not be downloaded'],
  ['a broken document', { file: new File(['broken'], 'a.plain') }, 'The file is broken.'],
  ['one that is read after its view stands', { file: new File(['damaged'], 'a.plain') }, 'The file is damaged.'],
])('%s is reported once, in the shell or in the document’s place', async (_name, source, message) => {
  const onError = vi.fn()
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(null, { status: 404 }))
  // The failure may come while the page is still busy with the news that the document shows.
  const hooks = { onLoadComplete: () => new Promise<void>(resolve => setTimeout(resolve, 50)) }
  const { viewer, root } = mount({ ...source, options: { hooks } }, { onError })
  await vi.waitFor(() => expect(onError).toHaveBeenCalledOnce())
  const alerts = [...root.querySelectorAll('[role="alert"]')]
  expect(alerts.map(alert => alert.textContent)).toEqual([expect.stringContaining(message)])
  expect(viewer.getState()).toMatchObject({ loading: false, ready: false, error: expect.any(Error) })
  // A reload passes the failure on to its caller, whereas the redraw after a change of theme
  // swallows it.
  await expect(viewer.reload()).rejects.toThrow()
  await viewer.load({ file: file('fine'), options })
  expect(root.querySelector('[role="alert"]')).toBeNull()
})

test('a page may do without the built-in renderers', async () => {
  const picture = new File(['<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'], 'a.svg')
  const { viewer, root } = mount({ file: picture, options: { rendererMode: 'extend', builtinRenderers: 'none' } })
  await ready(viewer)
  // The state is ready although nothing can draw the picture: the notice in its place counts as
  // the finished view.
  expect(root.querySelector('.paxel-missing-renderer')).not.toBeNull()
})

test('an update draws again only what looks different, and returns to the same place', async () => {
  const source = file('one')
  const { viewer, root } = mount({ file: source })
  await ready(viewer)
  const content = root.querySelector('.paxel-web-content')!
  content.scrollTop = 1200
  // Toolbar and language belong to the shell, so the count of draws stays at 1. The theme below
  // reaches into the document and makes it 2, with the position kept; another file makes it 3 and
  // begins at the top.
  await viewer.update({ options: { ...options, toolbar: { zoom: false }, locale: 'de' } })
  expect(contexts).toHaveLength(1)
  await viewer.update({ options: { ...options, theme: 'dark' } })
  expect([contexts.length, content.scrollTop]).toEqual([2, 1200])
  await viewer.update({ file: file('two') })
  expect([contexts.length, content.scrollTop]).toEqual([3, 0])
  // Naming `file` as undefined takes the document away, unlike leaving it out. The shell then
  // loads an empty placeholder under the name `preview.bin`.
  await viewer.update({ file: undefined })
  expect(viewer.getState()).toMatchObject({ ready: true, lifecycle: { filename: 'preview.bin' } })
})

test('a redraw that overtakes another one returns to the same place too', async () => {
  const { viewer, root } = mount({
    file: file('one'),
    // Starts a second redraw while the first is still unloading the old document. By then the
    // content may have lost its position, so the second must take over the way back that the first
    // noted.
    onEvent({ type }) {
      if (type === 'unload-complete' && contexts.length === 1) void viewer.update({ options })
    },
  })
  await ready(viewer)
  const content = root.querySelector('.paxel-web-content')!
  content.scrollTop = 1200
  await viewer.update({ options: { ...options, theme: 'dark' } })
  // The update above ends quietly once it is overtaken, and nobody awaits the inner one, so its
  // result has to be polled for.
  await vi.waitFor(() => expect([contexts.length, content.scrollTop]).toEqual([2, 1200]))
})

test('an update with another document shows that one, in whichever form the last one came', async () => {
  // The content is the address itself, so what is shown proves which source was read.
  const fetchFile = async ({ url }: { url: string }) => new Blob([url])
  const { viewer, shown } = mount({ buffer: new ArrayBuffer(1), filename: 'one.plain' }, { fetchFile })
  await ready(viewer)
  await viewer.update({ url: '/two.plain' })
  expect(shown()).toBe('/two.plain')
  await viewer.update({ file: file('three') })
  await viewer.update({ url: '/four.plain' })
  expect(shown()).toBe('/four.plain')
})

test('the place to begin at belongs to one document, the first', async () => {
  // Mounted without a document, so the place is still unused at the first load. From the second
  // on, the shell sets `initialViewState` to null.
  const { viewer, root } = mount({ options: { initialViewState: { scroll: { top: 1200 } } } })
  await viewer.load({ file: file('one') })
  const content = root.querySelector('.paxel-web-content')!
  expect(content.scrollTop).toBe(1200)
  await viewer.update({ file: file('two') })
  expect(content.scrollTop).toBe(0)
})

// The last column is the number of warnings. A hidden element has no height either, but it has no
// boxes at all, which is how the shell tells it from one that lacks a height.
test.each([
  ['has no height', {}, 1],
  ['isn’t shown yet', { display: 'none' }, 0],
  ['has a height', { height: '300px' }, 0],
])('a page learns when the element needs a height: one that %s', async (_, style, times) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const container = document.createElement('div')
  const { viewer } = mount({}, {}, container)
  // Takes back the 300px that `mount` has set, before the row's own style applies.
  container.style.height = ''
  Object.assign(container.style, style)
  await viewer.load({ file: file('one') })
  expect(warn).toHaveBeenCalledTimes(times)
})

test('a listener that throws keeps neither the document nor other listeners waiting', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const fail = () => {
    throw new Error('a fault of the page')
  }
  const { viewer, shown } = mount({ file: file('one'), onStateChange: fail, onEvent: fail }, { onError: fail })
  const states: boolean[] = []
  viewer.subscribe(({ ready }) => states.push(ready))
  await ready(viewer)
  expect([shown(), states.at(-1)]).toEqual(['one', true])
  // `onError` throws here too, yet the caller gets the document's error and not the page's.
  await expect(viewer.load({ file: file('broken') })).rejects.toThrow('The file is broken.')
  expect(log).toHaveBeenCalledWith(new Error('a fault of the page'))
  log.mockRestore()
})

test('the theme toggle draws the document anew at the same place and tells the page', async () => {
  const onEvent = vi.fn()
  const { viewer, root } = mount({ file: file('one'), options: { theme: 'light' }, onEvent })
  await ready(viewer)
  const content = root.querySelector('.paxel-web-content')!
  content.scrollTop = 1200
  const toggle = root.querySelector<HTMLElement>('[part~="theme-toggle"]')!
  toggle.click()
  await vi.waitFor(() => expect([contexts.length, content.scrollTop]).toEqual([2, 1200]))
  // The toggle isn't an event of the core: the shell makes it and sends it through the same path,
  // so `onEvent` hears it like any other.
  expect(onEvent).toHaveBeenCalledWith({ type: 'theme-change', payload: 'dark' })
  expect([toggle.title, contexts.at(-1)!.options.theme]).toEqual(['Switch to light mode', 'dark'])
})

test.each([
  ['follows its fit', false],
  ['keeps its size', true],
])('a document that is drawn anew %s as before', async (_, isMoved) => {
  const fit = vi.fn(() => ({ applied: true }))
  const nothing = () => {}
  const steps = { setZoom: nothing, zoomIn: nothing, zoomOut: nothing, resetZoom: nothing }
  const fitted: FileRenderHandler = async (bytes, target, type, context) => {
    registerZoomProvider(target, { ...steps, getState: () => ({}), subscribe: () => nothing, fit })
    return handler(bytes, target, type, context)
  }
  const fittedRenderers = { ...renderers, handlers: [{ rendererId: 'plain', handler: fitted }] }
  const onEvent = vi.fn()
  const { container, viewer, root } = mount({
    file: file('one'),
    options: { renderers: fittedRenderers, theme: 'light', fit: 'height' },
    onEvent,
  })
  await ready(viewer)
  // A scroll ends the fit only if it counts as the reader's own, so the test goes on when the
  // viewer has reported it with the source `user`.
  const hasMoved = () =>
    onEvent.mock.calls.some(([{ type, payload }]) => type === 'view-state-change' && payload.source === 'user')
  if (isMoved) {
    await new Promise(resolve => setTimeout(resolve, 250))
    root.querySelector('.paxel-web-content')!.scrollTop = 1200
    await vi.waitUntil(hasMoved)
  }
  // Names the renderers and the fit once more, because an update replaces the options whole. The
  // theme is the one difference, and it causes the redraw.
  await viewer.update({ options: { ...options, renderers: fittedRenderers, theme: 'dark', fit: 'height' } })
  // Forgets the fits made while drawing, so that the count below covers the change from 300px to
  // 200px alone.
  fit.mockClear()
  container.style.height = '200px'
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(fit).toHaveBeenCalledTimes(isMoved ? 0 : 1)
})

/**
 * Wider than the page, so fitting it to the width gives a scale below 1, far from the 1.3 that the
 * next test keeps.
 */
const widePicture = new File(['<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="300"/>'], 'a.svg')
const shortly = () => new Promise(resolve => setTimeout(resolve, 150))

test('a kept zoom stays when documents are also fitted, though the toolbar takes its room later', async () => {
  const pictures = { rendererMode: 'extend', builtinRenderers: 'lite' } as const
  const { viewer } = mount({
    file: widePicture,
    options: { ...pictures, fit: 'width', initialViewState: { scale: 1.3 } },
  })
  await ready(viewer)
  await shortly()
  expect(viewer.getZoomState().scale).toBe(1.3)
})

test('a change of theme in a closed dialog leaves the size of a picture as it was', async () => {
  const pictures = { rendererMode: 'extend', builtinRenderers: 'lite' } as const
  const { container, viewer } = mount({ file: widePicture, options: pictures })
  await ready(viewer)
  const { scale } = viewer.getZoomState()
  // Without a box there is nothing to measure a fit against, so the redraw has to carry the
  // earlier scale over.
  container.style.display = 'none'
  await shortly()
  await viewer.update({ options: { ...options, ...pictures, theme: 'dark' } })
  container.style.display = ''
  await shortly()
  expect(viewer.getZoomState().scale).toBe(scale)
})

test('who ends the viewer in a listener hears no more of it', async () => {
  const later = vi.fn()
  // `onStateChange` is called before the subscribers, and `destroy` empties their set, so `later`
  // must miss the very change that reports ready. It still hears the immediate call on
  // subscribing, with `ready` false.
  const { viewer } = mount({ file: file('one'), onStateChange: ({ ready }) => ready && viewer.destroy() })
  viewer.subscribe(later)
  await vi.waitFor(() => expect(contexts).toHaveLength(1))
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(later.mock.calls.map(([state]) => state.ready)).not.toContain(true)
})

test('an option that a later load leaves out is gone', async () => {
  const { viewer } = mount({ file: file('one'), options: { toolbar: { permissions: { download: false } } } })
  await ready(viewer)
  await viewer.load({ file: file('two'), options })
  // The options of a load replace those before it, so the core must drop the toolbar too and not
  // merge the two sets.
  expect(contexts.at(-1)!.options.toolbar).toBeUndefined()
})

test('the page hears every event of the shown document before its listeners see the new state', async () => {
  const seen: string[] = []
  const onEvent = ({ type }: ViewerEvent) => seen.push(type)
  const { viewer } = mount({ file: file('one'), onEvent })
  // Events from `onEvent` are noted by type alone, those of the subscriber with the state added;
  // "now" marks a call without an event, as the first one on subscribing.
  const stop = viewer.subscribe((state, event) => seen.push(`${event?.type ?? 'now'} ${state.ready}`))
  await ready(viewer)
  stop()
  expect(seen[0]).toBe('now false')
  expect(seen.slice(-2)).toEqual(['load-complete', 'load-complete true'])
})

test('a shell leaves the page as it was, and can be mounted again on the same element', async () => {
  const { container, viewer, root } = mount({ file: file('one') })
  await ready(viewer)
  viewer.destroy()
  // The shadow root itself stays, since an element can't give it up. It must be left empty, and
  // the next mount uses it again.
  expect([root.childElementCount, root.adoptedStyleSheets.length]).toEqual([0, 0])
  const again = mount({ file: file('two') }, {}, container)
  await ready(again.viewer)
  expect([container.shadowRoot === root, again.shown()]).toEqual([true, 'two'])
  const replacing = mount({ file: file('three') }, {}, container)
  // The older shell ends after the newer one was built in the same root, and must take away its
  // own parts only.
  again.viewer.destroy()
  await ready(replacing.viewer)
  expect(replacing.shown()).toBe('three')

  // A root that the page made itself belongs to the page: the shell builds in an element of its
  // own beside the existing content, and removing that restores the markup exactly.
  const foreign = document.createElement('div')
  foreign.attachShadow({ mode: 'open' }).innerHTML = '<p>theirs</p>'
  const guest = mount({}, {}, foreign)
  expect(foreign.shadowRoot!.querySelector('[data-paxel-mount-boundary]')).not.toBeNull()
  guest.viewer.destroy()
  expect(foreign.shadowRoot!.innerHTML).toBe('<p>theirs</p>')
})
