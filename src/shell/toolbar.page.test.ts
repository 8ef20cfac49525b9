/*
 * Runs the toolbar in a real browser, since focus, caret and held keys are what most of these
 * tests are about. `setUp` builds a toolbar beside a content element, with mocks as actions, and
 * draws it once. Tests then draw again with changes laid over `shown` and compare the keys of the
 * controls, the focused element or the calls. The body is emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createToolbar, type ToolbarView } from './toolbar'

const zoomState = { scale: 1, label: '100%', canZoomIn: true, canZoomOut: true, canReset: false }
const availability = {
  download: true,
  print: true,
  exportHtml: true,
  zoom: true,
  zoomIn: true,
  zoomOut: true,
  zoomReset: false,
}
const shown: ToolbarView = {
  options: { locale: 'en' },
  type: 'docx',
  loading: false,
  ready: true,
  hasError: false,
  isSearchable: true,
  availability,
  zoomState,
  theme: 'light',
}
/**
 * The availability stays as it was, so controls may still be shown here, but disabled.
 */
const loading: ToolbarView = { ...shown, loading: true, ready: false, isSearchable: false }

/**
 * Takes another document too. Elements are made by the body's own document, so that a toolbar in a
 * frame belongs wholly to that frame.
 */
const setUp = ({ body } = document) => {
  const toolbar = body.appendChild(body.ownerDocument.createElement('div'))
  const content = body.appendChild(body.ownerDocument.createElement('div'))
  const names = 'search clearSearch previousSearchResult nextSearchResult zoomIn zoomOut resetZoom download print'
  const actions = Object.fromEntries(
    `${names} printWithMask exportHtml toggleTheme`.split(' ').map(name => [name, vi.fn()]),
  ) as unknown as Parameters<typeof createToolbar>[2]
  const made = createToolbar(toolbar, content, actions)
  // Each change is laid over `shown`, not over the draw before: what an earlier draw changed is
  // back to normal unless it is passed again.
  const draw = (change: Partial<ToolbarView> = {}) => made.draw({ ...shown, ...change })
  draw()
  const control = (key: string) =>
    toolbar.querySelector<HTMLInputElement & HTMLButtonElement>(`[data-viewer-toolbar-key="${key}"]`)!
  // Lists the keys in document order, so a comparison checks the order of the controls as well as
  // their presence. The selector narrows the list, for example to `:disabled`.
  const keys = (selector = '') =>
    [...toolbar.querySelectorAll<HTMLElement>(`[data-viewer-toolbar-key]${selector}`)]
      .map(({ dataset }) => dataset.viewerToolbarKey)
      .join(' ')
  return { ...made, toolbar, content, actions, draw, control, keys }
}
afterEach(() => document.body.replaceChildren())

const search = 'search-input search-submit search-previous search-next search-clear'
const zoom = 'zoom-out zoom-meter zoom-reset zoom-in'
const print = 'print print-direct print-mask'

// Each row gives a rule, the change to the view and the keys expected after it. Items left out of
// `order` still follow the named ones, as the third row shows.
test.each<[string, Partial<ToolbarView>, string]>([
  ['a document shows every control', {}, `${search} ${zoom} download ${print} export-html theme`],
  [
    'without a document only the theme can be changed',
    {
      ready: false,
      isSearchable: false,
      availability: { ...availability, download: false, print: false, exportHtml: false },
    },
    'theme',
  ],
  [
    'the page orders and hides',
    { options: { toolbar: { order: ['theme', 'export-html'], search: false, print: false } } },
    `theme export-html ${zoom} download`,
  ],
  [
    'a forbidden operation has no control',
    { options: { toolbar: { permissions: { 'zoom-reset': false, download: false, print: false } } } },
    `${search} zoom-out zoom-in export-html theme`,
  ],
  ['the page can do without a toolbar', { options: { toolbar: false } }, ''],
])('%s', (_rule, change, expected) => {
  const { draw, keys, toolbar } = setUp()
  draw(change)
  // No controls must also mean a hidden toolbar, not an empty bar.
  expect([keys(), toolbar.hidden]).toEqual([expected, expected === ''])
})

test('what can’t be done now is disabled', () => {
  const { draw, keys, toolbar } = setUp()
  // Without a search there is nothing to step through or clear, and `canReset` is false, which
  // disables both the meter and the 1:1 button.
  expect(keys(':disabled')).toBe('search-previous search-next search-clear zoom-meter zoom-reset')
  draw({ search: { query: 'a', total: 12, currentIndex: 2, current: null, matches: [] } })
  expect(keys(':disabled')).toBe('zoom-meter zoom-reset')
  // `currentIndex` counts from 0, the display from 1: index 2 of 12 reads 3/12.
  expect(toolbar.querySelector('[aria-live]')!.textContent).toBe('3/12')
  draw(loading)
  expect(keys(':not(:disabled)')).toBe('')
})

test('a word being typed survives whatever the document reports', async () => {
  const { draw, control, actions, showQuery } = setUp()
  const field = control('search-input')
  // Two steps left put the caret between "w" and "rd", so the "o" typed later gives "new word"
  // only if the caret survives the redraw.
  await userEvent.type(field, 'new wrd{ArrowLeft}{ArrowLeft}')
  showQuery('an older query')
  draw({ zoomState: { ...zoomState, label: '120%' } })
  await userEvent.keyboard('o')
  expect([control('search-input') === field, document.activeElement === field, field.value]).toEqual([
    true,
    true,
    'new word',
  ])
  await userEvent.keyboard('{Enter}')
  expect(actions.search).toHaveBeenCalledWith('new word')
  showQuery('new word')
  draw()
  await userEvent.clear(field)
  await userEvent.type(field, '  {Enter}')
  // The counts cover the whole test: `search` keeps its one call for "new word", so a query of
  // mere spaces clears instead of searching.
  expect([vi.mocked(actions.search).mock.calls.length, vi.mocked(actions.clearSearch).mock.calls.length]).toEqual([
    1, 1,
  ])
})

test('a toolbar in another window shows what is searched', () => {
  // A frame has its own element classes, so an input in it is no instance of this window's
  // `HTMLInputElement`.
  const frame = document.body.appendChild(document.createElement('iframe'))
  const { draw, control, showQuery } = setUp(frame.contentDocument!)
  showQuery('fox')
  draw()
  expect(control('search-input').value).toBe('fox')
})

test('the focus waits for its control while a document loads, and leaves a toolbar that goes', () => {
  const { draw, control, toolbar, content } = setUp()
  control('zoom-in').focus()
  // The disabled zoom-in can't hold the focus, so the toolbar takes it and its key is parked.
  draw(loading)
  expect(document.activeElement).toBe(toolbar)
  // The key stays parked even through a draw in which the control is missing, and the next draw
  // finds it again.
  draw({ ...loading, options: { toolbar: { zoom: false } } })
  draw()
  expect(document.activeElement).toBe(control('zoom-in'))
  // Now nothing is loading, so the focus moves on to the next control that takes it: download,
  // right after zoom-in.
  draw({ zoomState: { ...zoomState, canZoomIn: false } })
  expect(document.activeElement).toBe(control('download'))
  draw({ options: { toolbar: false } })
  expect(document.activeElement).toBe(content)
})

test('Space presses a button once, also when the toolbar was built anew under it', async () => {
  const { draw, control, actions } = setUp()
  control('zoom-in').focus()
  await userEvent.keyboard('{ >}')
  // Comes between press and release. Only the key `zoom-in` is remembered, so the release clicks
  // the button that bears it by then.
  draw({ options: { toolbar: { order: ['zoom'] } } })
  await userEvent.keyboard('{/ }')
  expect(actions.zoomIn).toHaveBeenCalledOnce()
  await userEvent.keyboard('{ >}')
  // A pointer press anywhere in the page takes the held Space back, so the count stays at one.
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await userEvent.keyboard('{/ }')
  expect(actions.zoomIn).toHaveBeenCalledOnce()
})

test('the print menu opens, is walked by keys and closes when it is left', async () => {
  const { control, actions, draw } = setUp()
  const menu = control('print').parentElement!
  control('print').focus()
  await userEvent.keyboard('{Enter}')
  // A redraw must not close the open menu.
  draw()
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  expect([menu.dataset.open, document.activeElement]).toEqual(['true', control('print-mask')])
  await userEvent.keyboard('{Escape}')
  expect([menu.dataset.open, document.activeElement]).toEqual(['false', control('print')])
  await userEvent.keyboard('{Enter}')
  control('theme').focus()
  expect(menu.dataset.open).toBe('false')
  control('print').focus()
  // One step down reaches the plain print entry, two the one with a mask.
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}')
  expect([menu.dataset.open, vi.mocked(actions.print).mock.calls.length]).toEqual(['false', 1])
  expect(document.activeElement).toBe(control('print'))
})
