import type { EffectiveTheme, ThemePreference } from '../contract'
import { elementsAround } from './composed-tree'

const darkQuery = '(prefers-color-scheme: dark)'
const attribute = 'data-viewer-theme'

const isPreference = (value: unknown): value is ThemePreference =>
  value === 'light' || value === 'dark' || value === 'system'

export const normalizeTheme = (value: unknown): ThemePreference => (isPreference(value) ? value : 'system')

export const normalizeDensity = (value: unknown) => (value === 'compact' ? 'compact' : 'comfortable')

/** The page's colour-scheme query; undefined where the web view has none. */
export const queryDarkScheme = (view: Window | null | undefined = globalThis.window): MediaQueryList | undefined =>
  view?.matchMedia?.(darkQuery)

export const effectiveTheme = (
  preference: unknown,
  prefersDark = queryDarkScheme()?.matches ?? false,
): EffectiveTheme => {
  const theme = normalizeTheme(preference)
  return theme === 'system' ? (prefersDark ? 'dark' : 'light') : theme
}

export const oppositeTheme = (preference: unknown, prefersDark?: boolean): EffectiveTheme =>
  effectiveTheme(preference, prefersDark) === 'dark' ? 'light' : 'dark'

/** Listens to a media query in whichever form the web view knows. Answers the stop function. */
export const listenToQuery = (query: MediaQueryList | undefined, onChange: () => void) => {
  if (typeof query?.addEventListener === 'function') {
    query.addEventListener('change', onChange)
    return () => query.removeEventListener('change', onChange)
  }
  query?.addListener?.(onChange)
  return () => query?.removeListener?.(onChange)
}

/**
 * Reports the theme that holds for an element, at once and on every change: the nearest `data-viewer-theme` around it,
 * also outside its shadow tree, else the fallback. Answers the stop function.
 */
export const watchEffectiveTheme = (element: Element, fallback: unknown, onChange: (theme: EffectiveTheme) => void) => {
  const chain = elementsAround(element)
  const query = queryDarkScheme(element.ownerDocument.defaultView)
  let reported: EffectiveTheme | undefined
  const evaluate = () => {
    const set = chain.map(around => around.getAttribute(attribute)).find(isPreference)
    const theme = effectiveTheme(set ?? fallback, query?.matches ?? false)
    if (theme === reported) return
    reported = theme
    onChange(theme)
  }
  const observer = typeof MutationObserver === 'undefined' ? undefined : new MutationObserver(evaluate)
  for (const around of chain) observer?.observe(around, { attributes: true, attributeFilter: [attribute] })
  const stopQuery = listenToQuery(query, evaluate)
  evaluate()
  return () => {
    observer?.disconnect()
    stopQuery()
  }
}
