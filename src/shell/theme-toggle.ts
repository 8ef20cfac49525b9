/*
 * Builds the button that switches between the light and the dark theme. The theme passed in
 * decides the title, the pressed state and the icon together, so the button is made anew for
 * another theme rather than updated. A press only calls `toggle`.
 */
import type { Translator } from '../locales'
import type { EffectiveTheme } from '../viewer'
import { addPart } from './elements'
import { createControl, iconButton } from './toolbar-control'

const namespace = 'http://www.w3.org/2000/svg'
const sun =
  'M12 8a4 4 0 1 0 0 8a4 4 0 1 0 0-8M12 2v2M12 20v2M2 12h2M20 12h2' +
  'M4.9 4.9l1.5 1.5M17.6 17.6l1.5 1.5M4.9 19.1l1.5-1.5M17.6 6.4l1.5-1.5'
const moon = 'M20.5 14.2A8.5 8.5 0 1 1 9.8 3.5a6.8 6.8 0 0 0 10.7 10.7z'

/** Shows what a press switches to: the sun while it is dark, else the moon. */
const setThemeIcon = (button: HTMLElement, theme: EffectiveTheme) => {
  // SVG elements need their namespace: `createElement` would make unknown HTML elements that draw
  // nothing.
  const icon = button.ownerDocument.createElementNS(namespace, 'svg')
  icon.setAttribute('viewBox', '0 0 24 24')
  icon.setAttribute('aria-hidden', 'true')
  const path = icon.appendChild(button.ownerDocument.createElementNS(namespace, 'path'))
  path.setAttribute('d', theme === 'dark' ? sun : moon)
  // Takes the place of the title, which `createControl` uses as text when none is given; the name
  // stays in `aria-label`.
  button.replaceChildren(icon)
}

export const createThemeToggle = (
  page: Document,
  t: Translator,
  theme: EffectiveTheme,
  disabled: boolean,
  toggle: () => unknown,
) => {
  const title = t(theme === 'dark' ? 'toolbar.themeToLight' : 'toolbar.themeToDark')
  const className = `${iconButton} paxel-web-theme-button`
  const button = createControl(page, { key: 'theme', title, className, disabled }, toggle)
  button.setAttribute('aria-pressed', String(theme === 'dark'))
  addPart(button, 'theme-toggle')
  setThemeIcon(button, theme)
  return button
}
