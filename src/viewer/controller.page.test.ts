/*
 * Exercises the viewer made by createViewer against a fake renderer whose documents finish or fail
 * only when a test says so. setUp builds a content element, a renderer and a viewer, and records
 * emitted events; a test then starts a load, waits with next until the renderer has been called,
 * settles that document and checks the page, the events and the list of released documents.
 * Holding a render open is what lets tests abort, replace or resize in the middle of a load. Each
 * setUp call has its own records, while the page body is shared and emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { FileRenderHandler, RenderContext, ViewerEvent, ViewerOptions, ViewStateProvider } from './contract'
import { createViewer } from './controller'
import { registerViewStateProvider } from './place/view-state'
import { registerSearchProvider } from './search/search'
import { registerZoomProvider } from './zoom/zoom'

/** A renderer whose documents take as long as the test wants, and which counts what it releases. */
const createRenderer = () => {
  const unmounted: string[] = []
  const contexts: RenderContext[] = []
  // One entry per handler call, in call order and never removed, so the position of a document
  // stays fixed for the whole test.
  const waiting: { text: string; finish(): void; fail(error: unknown): void }[] = []
  const handler: FileRenderHandler = (bytes, target, _type, context) =>
    new Promise((resolve, reject) => {
      const text = new TextDecoder().decode(bytes)
      contexts.push(context)
      waiting.push({
        text,
        // Writes the text into the target even when the load has since been replaced, which is how
        // a late result is imitated.
        finish() {
          target.textContent = text
          resolve({
            $el: target,
            unmount: () => void unmounted.push(text),
            // Leaves a different mark from unmount, so a viewer that called destroy as well, or
            // instead, would break the expected lists of released texts.
            destroy: () => void unmounted.push('twice'),
          })
        },
        fail: reject,
      })
    })
  const definitions = [{ id: 'slow', label: 'Slow', category: 'office', extensions: ['slow'] }]
  const renderers = { id: 'slow', label: 'Slow', definitions, handlers: [{ rendererId: 'slow', handler }] }
  // The count is the total of handler calls since the renderer was made, not the number of new
  // ones, and must match exactly. With one document already shown, next(2) waits for the second
  // call and returns its entry.
  const next = (count = 1) => vi.waitFor(() => expect(waiting.length).toBe(count)).then(() => waiting[count - 1])
  return { renderers, unmounted, contexts, next }
}

const sourceOf = (text: string, type = 'slow') => ({
  buffer: new TextEncoder().encode(text).buffer as ArrayBuffer,
  type,
})

/**
 * Options given by a test are spread last and so replace the defaults, including the renderers.
 * The returned next, contexts and unmounted still belong to the renderer made here.
 */
const setUp = (options: ViewerOptions = {}) => {
  const content = document.body.appendChild(document.createElement('div'))
  content.style.height = '300px'
  const renderer = createRenderer()
  const events: ViewerEvent[] = []
  const viewer = createViewer(content, {
    options: { rendererMode: 'replace', locale: 'en', renderers: renderer.renderers, ...options },
    onEvent: event => events.push(event),
  })
  // Keeps only events whose type starts with load or unload, so fit and operation events never
  // disturb the expected order. A load-start event with version 1 becomes 'load-start 1'.
  const lifecycle = () =>
    events.flatMap(({ type, payload }) =>
      /^(un)?load/.test(type) ? [`${type} ${(payload as { version: number }).version}`] : [],
    )
  const show = async (text: string) => {
    const load = viewer.load(sourceOf(text))
    // Counts from handler calls rather than from loads, because a load stopped early never reaches
    // the handler. After one rendered document this is 1 + 1 = 2. It relies on viewer.load not
    // calling the handler before it returns.
    const count = renderer.contexts.length + 1
    ;(await renderer.next(count)).finish()
    return load
  }
  return { content, viewer, events, lifecycle, show, ...renderer }
}

afterEach(() => document.body.replaceChildren())

// The unload of the first document already carries version 2, since it is part of the second load.
test('replacing a document reports unload and load in order, all with the new version', async () => {
  const { content, show, lifecycle, unmounted, events } = setUp()
  await show('one')
  await show('two')
  expect(lifecycle()).toEqual([
    'load-start 1',
    'load-complete 1',
    'unload-start 2',
    'unload-complete 2',
    'load-start 2',
    'load-complete 2',
  ])
  expect(events.at(-1)).toMatchObject({
    payload: { type: 'slow', filename: 'preview.slow', duration: expect.any(Number) },
  })
  expect([content.textContent, content.childElementCount, unmounted]).toEqual(['two', 1, ['one']])
})

test('of two loads in a row only the second shows, and the late first one is released once', async () => {
  const { content, viewer, next, lifecycle, unmounted, contexts } = setUp()
  const first = viewer.load(sourceOf('one'))
  const firstDocument = await next(1)
  const second = viewer.load(sourceOf('two'))
  const secondDocument = await next(2)
  // The first document is still unfinished here, so its signal must have been aborted by the
  // second load and not by a result.
  expect(contexts[0].signal!.aborted).toBe(true)
  // Finishing the outdated document first gives it the chance to appear. Its load resolves to
  // undefined, and its text must turn up exactly once among the released ones.
  firstDocument.finish()
  secondDocument.finish()
  expect(await first).toBeUndefined()
  expect(await second).toBeDefined()
  expect([content.textContent, content.childElementCount, unmounted]).toEqual(['two', 1, ['one']])
  expect(lifecycle().filter(event => event.startsWith('load-complete'))).toEqual(['load-complete 2'])
})

// Each row ends the load in its own way and returns something that can be awaited. abort() returns
// undefined, so that row falls back to the viewer, and awaiting it does nothing more.
test.each([
  ['abort', (viewer: ReturnType<typeof setUp>['viewer'], abort: AbortController) => abort.abort() ?? viewer],
  ['unload', (viewer: ReturnType<typeof setUp>['viewer']) => viewer.unload()],
  ['destroy', (viewer: ReturnType<typeof setUp>['viewer']) => viewer.destroy()],
])('%s during a load ends it quietly and leaves nothing behind', async (_name, end) => {
  const { content, viewer, next, unmounted, lifecycle } = setUp()
  const abort = new AbortController()
  const load = viewer.load(sourceOf('one'), { signal: abort.signal })
  const document = await next()
  // Not awaited yet, because the document must finish after the ending has begun. Awaiting here
  // could hang if the ending itself waited for the renderer.
  const ended = end(viewer, abort)
  document.finish()
  expect(await load).toBeUndefined()
  await ended
  expect([content.childElementCount, unmounted]).toEqual([0, ['one']])
  expect(lifecycle()).not.toContain('load-complete 1')
})

test('a search that never ends does not keep the next document waiting', async () => {
  const { content, viewer, show, contexts } = setUp()
  await show('one')
  const searched = contexts[0].surface.container
  // Neither promise settles, so loading the next document would hang if it waited for the search
  // or for its clearing.
  registerSearchProvider(searched, { search: () => new Promise(() => {}), clear: () => new Promise(() => {}) })
  void viewer.search('word')
  await show('two')
  expect([content.textContent, viewer.getSearchState().query]).toEqual(['two', ''])
})

test('a failing renderer leaves its reason on the page until the next load', async () => {
  const { content, viewer, next, show, lifecycle } = setUp()
  const load = viewer.load(sourceOf('one'))
  ;(await next()).fail(new Error('Failed to read file as text.'))
  // The caller gets the original message, while the panel shows a reworded one, "read the file" in
  // place of "read file". Title and reason have no space between them because textContent joins
  // neighbouring elements directly.
  await expect(load).rejects.toThrow('Failed to read file as text.')
  const panel = content.querySelector('.paxel-render-error')!
  expect([panel.getAttribute('role'), panel.textContent]).toEqual([
    'alert',
    'Preview failedFailed to read the file as text.',
  ])
  expect(lifecycle()).toEqual(['load-start 1'])
  await show('two')
  expect(content.textContent).toBe('two')

  // An AbortError raised by the renderer itself counts as a quiet end: the load resolves to
  // undefined and no error panel appears.
  const aborted = viewer.load(sourceOf('three'))
  ;(await next(3)).fail(new DOMException('gone', 'AbortError'))
  expect([await aborted, content.childElementCount]).toEqual([undefined, 0])
})

test('a type that nothing opens is named, and can be downloaded only', async () => {
  const { content, viewer, lifecycle } = setUp()
  // No definition lists psd, so the handler is never called and there is nothing to finish. The
  // load still completes and reports load-complete, though it resolves to undefined.
  expect(await viewer.load(sourceOf('x', 'psd'))).toBeUndefined()
  const text = content.querySelector('.paxel-missing-renderer')!.textContent
  expect(text).toContain('Data Asset')
  expect(text).toContain('@paxel/renderer-data')
  expect(viewer.getCapabilities()).toEqual({ ...noneAvailable, download: true })
  expect(lifecycle()).toEqual(['load-start 1', 'load-complete 1'])
})

/**
 * Declared after the test that spreads it, which works because test callbacks run only once the
 * module has been evaluated.
 */
const noneAvailable = {
  download: false,
  print: false,
  exportHtml: false,
  zoom: false,
  zoomIn: false,
  zoomOut: false,
  zoomReset: false,
}

test('hooks run before their events, and one that throws stops the operation', async () => {
  const hooks = { onLoadStart: vi.fn(), onUnloadStart: vi.fn() }
  const { content, viewer, show, lifecycle, unmounted } = setUp({ hooks })
  await show('one')
  // The hook fails after 'one' has been unloaded but before load-start is sent, so the last event
  // is 'unload-complete 2' and 'two' never reaches the renderer.
  hooks.onLoadStart.mockRejectedValueOnce(new Error('not this one'))
  await expect(viewer.load(sourceOf('two'))).rejects.toThrow('not this one')
  expect(lifecycle().at(-1)).toBe('unload-complete 2')

  await show('three')
  // Stays in force for both calls below. A failing hook makes unload keep the document, whereas
  // destroy also rejects but still clears the page and releases 'three'.
  hooks.onUnloadStart.mockImplementation(() => {
    throw new Error('stay')
  })
  await expect(viewer.unload()).rejects.toThrow('stay')
  expect(content.textContent).toBe('three')
  await expect(viewer.destroy()).rejects.toThrow('stay')
  expect([content.childElementCount, unmounted]).toEqual([0, ['one', 'three']])
})

test('the next document can be loaded as soon as the last one is gone', async () => {
  const onUnloadComplete = vi.fn()
  const { content, viewer, show } = setUp({ hooks: { onUnloadComplete } })
  await show('one')
  // The hook returns the promise of a new load, so unload waits for it. If that load in turn
  // waited for the unload to end, neither would finish.
  onUnloadComplete.mockImplementationOnce(() => show('two'))
  await viewer.unload()
  expect(content.textContent).toBe('two')
})

test('a package that fails to install fails every load until the options change', async () => {
  const { viewer, show, renderers } = setUp({
    renderers: { ...createRenderer().renderers, install: () => Promise.reject(new Error('no kit')) },
  })
  // Two rounds show that the failed installation is neither forgotten nor taken as done after the
  // first attempt.
  for (let round = 0; round < 2; round++) await expect(viewer.load(sourceOf('x'))).rejects.toThrow('no kit')
  // These are the renderers setUp made, the ones show watches; the failing package had a renderer
  // of its own.
  viewer.updateOptions({ renderers })
  expect(await show('one')).toBeDefined()
})

test('a document that fails to return to its kept place is released', async () => {
  const { viewer, next, unmounted, renderers } = setUp({ initialViewState: { page: 2 } })
  // Taken out before the replacement below, so the wrapper calls the original handler and not
  // itself.
  const { handler } = renderers.handlers[0]
  renderers.handlers[0].handler = async (...args) => {
    const view = await handler(...args)
    const fail = () => Promise.reject(new Error('lost'))
    // The initial view state makes the viewer call applyState, which rejects after the document
    // has rendered. The load must then fail and still release what was rendered.
    registerViewStateProvider(view.$el, { getState: () => ({}), applyState: fail, subscribe: () => () => {} })
    return view
  }
  const load = viewer.load(sourceOf('one'))
  ;(await next()).finish()
  await expect(load).rejects.toThrow('lost')
  expect(unmounted).toEqual(['one'])
})

test('a document is fitted once it shows, not while it loads', async () => {
  const { content, viewer, next, contexts, events } = setUp({ fit: 'width' })
  const load = viewer.load(sourceOf('one'))
  const document = await next()
  const fit = vi.fn(() => ({ applied: true, scale: 2 }))
  const nothing = () => {}
  const steps = { setZoom: nothing, zoomIn: nothing, zoomOut: nothing, resetZoom: nothing }
  registerZoomProvider(contexts[0].surface.container, { ...steps, getState: () => ({}), subscribe: () => nothing, fit })
  content.style.width = '300px'
  // Gives a fit set off by the new width time to run while the document is still pending, so the
  // check after it means something.
  await new Promise(resolve => setTimeout(resolve, 60))
  expect(fit).not.toHaveBeenCalled()
  document.finish()
  await load
  // Exactly one event: the earlier resize must not have queued a second fit.
  expect(events.filter(({ type }) => type === 'fit-change')).toHaveLength(1)
})

test('a document in its kept place is not fitted, however long its watermark takes', async () => {
  const { content, viewer, next, contexts } = setUp({ fit: 'width', watermark: true, initialViewState: { scale: 2 } })
  const load = viewer.load(sourceOf('one'))
  const document = await next()
  const fit = vi.fn(() => ({ applied: true }))
  // Takes room from the content, as a scroll bar does.
  const applyState = async () => Object.assign(content.style, { boxSizing: 'border-box', paddingRight: '15px' })
  const place = { getState: () => ({}), subscribe: () => () => {}, applyState, fit }
  registerViewStateProvider(contexts[0].surface.container, place as unknown as ViewStateProvider)
  document.finish()
  await load
  // A fit caused by the narrower content could come after the load has resolved, and it would
  // replace the restored place, so the check waits for it.
  await new Promise(resolve => setTimeout(resolve, 60))
  expect(fit).not.toHaveBeenCalled()
})

test('a forbidden download reports that it was refused, and saves nothing', async () => {
  const { viewer, show, events, contexts } = setUp({ toolbar: { permissions: { download: false } } })
  await show('one')
  // Stands in for the browser's save, which goes through a clicked link, so saves can be counted
  // without one happening.
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  await viewer.download()
  expect(events.slice(-2).map(({ type }) => type)).toEqual(['operation-before', 'operation-cancel'])
  const make = vi.fn()
  // The renderer's own way to download obeys the same permission: it answers false without even
  // calling make to build the snapshot.
  expect(await contexts[0].requestSnapshotDownload(make)).toBe(false)
  expect([click.mock.calls.length, make.mock.calls.length]).toEqual([0, 0])
  viewer.updateOptions({ toolbar: true })
  await viewer.download({ filename: 'a.slow' })
  expect(click).toHaveBeenCalledOnce()
  // The spy sits on a prototype shared with later tests.
  click.mockRestore()
})

test('a document can show another one inside', async () => {
  const { viewer, show, contexts, next, unmounted } = setUp()
  await show('outer')
  const target = document.body.appendChild(document.createElement('div'))
  // The nested document goes through the same handler, hence next(2), but into a target outside
  // the viewer's content. Destroying it releases only 'inner' and leaves the outer source in
  // place.
  const nested = contexts[0].renderNestedBuffer(sourceOf('inner').buffer, 'slow', target)
  ;(await next(2)).finish()
  expect((await nested)!.$el.textContent).toBe('inner')
  await (await nested)!.destroy()
  expect([target.childElementCount, unmounted, viewer.getSource()?.filename]).toEqual([0, ['inner'], 'preview.slow'])
})
