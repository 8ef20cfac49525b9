/*
 * Checks how surfaces nest, how injected rules reach what is drawn, and how a theme is found
 * across a shadow border. The nodes go into the real body, because computed colours need attached
 * elements, and the body is emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { applySurfaceLook, createRenderSurface, injectStyleText } from './surface'
import { watchEffectiveTheme } from './theme'

afterEach(() => document.body.replaceChildren())

test('a surface keeps styles apart, but never in a shadow root within another', () => {
  const content = document.body.appendChild(document.createElement('div'))
  const outer = createRenderSurface(content, { styleIsolation: 'shadow' })
  const inner = createRenderSurface(outer.container, { styleIsolation: 'shadow' })
  // The inner surface lies in the outer one's shadow tree, so its wish for 'shadow' becomes
  // 'scoped', and one element serves as host and container.
  expect([outer.styleIsolation, inner.styleIsolation, inner.host === inner.container]).toEqual([
    'shadow',
    'scoped',
    true,
  ])
  expect(createRenderSurface(content, {}).host.dataset.paxelStyleIsolation).toBe('none')

  inner.container.textContent = 'text'
  const colour = () => getComputedStyle(inner.container).color
  const before = colour()
  // The nearest shadow root is the outer surface's, so that root adopts the sheet.
  const style = injectStyleText(inner.container, '.file-render { color: rgb(1, 2, 3) }', { adoptedStyleSheet: true })
  expect([colour(), outer.shadowRoot!.adoptedStyleSheets.length]).toEqual(['rgb(1, 2, 3)', 1])
  style.remove()
  expect(colour()).toBe(before)
})

test('styles within a shadow tree find the theme', () => {
  const surface = createRenderSurface(document.body, { styleIsolation: 'shadow' })
  // The rule needs a themed ancestor within its own tree, which is why the container carries the
  // attribute as well as the host.
  applySurfaceLook(surface, { theme: 'dark' })
  injectStyleText(surface.container, '[data-viewer-theme="dark"] p { color: rgb(1, 2, 3) }')
  const text = surface.container.appendChild(document.createElement('p'))
  expect(getComputedStyle(text).color).toBe('rgb(1, 2, 3)')
})

test('the nearest theme holds, also from outside a shadow tree', async () => {
  const host = document.body.appendChild(document.createElement('div'))
  host.dataset.viewerTheme = 'dark'
  const inside = host.attachShadow({ mode: 'open' }).appendChild(document.createElement('p'))
  const onChange = vi.fn()
  const stop = watchEffectiveTheme(inside, 'light', onChange)
  expect(onChange.mock.calls).toEqual([['dark']])
  // Not a known theme, so the search passes over it and ends at the fallback, 'light'.
  host.dataset.viewerTheme = 'sepia'
  await vi.waitFor(() => expect(onChange.mock.calls).toEqual([['dark'], ['light']]))
  stop()
  host.dataset.viewerTheme = 'dark'
  // Observers report later, not at once; the pause gives a wrongly kept one time to show itself.
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(onChange).toHaveBeenCalledTimes(2)
})
