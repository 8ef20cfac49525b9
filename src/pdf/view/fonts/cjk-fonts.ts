// Chinese, Japanese and Korean text whose font the document does not carry: an offline web font takes the missing font's
// name, for just the characters that a page uses.

import { localNamesOf } from './cjk-families'
import { forEachSubstitutedText, type PdfTextContent } from './pdf-text'

const stylesheetName = 'noto-sans-sc.css'
const shippedFamily = 'Noto Sans SC Variable'
const mostCharacters = 4096

const cjk =
  /[\u2e80-\u30ff\u3100-\u312f\u31a0-\u31bf\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff\uff00-\uffef\u{20000}-\u{323af}]/u
const controls = /[\0-\x08\v\f\x0e-\x1f\x7f]/

/** The characters to load for each family that stands in for a missing font. */
export const collectCjkFallbackChars = (content: PdfTextContent) => {
  const families = new Map<string, Set<string>>()
  let left = mostCharacters
  forEachSubstitutedText(content, (text, family) => {
    if (!family || !left || !cjk.test(text)) return
    const known = families.get(family) ?? new Set()
    families.set(family, known)
    for (const character of text) {
      if (!left) return
      if (known.has(character) || controls.test(character)) continue
      known.add(character)
      left--
    }
  })
  return families
}

/** A text as a CSS string. */
const quoted = (text: string) => `"${text.replace(/["\\]/g, '\\$&').replace(/[\r\n\f]/g, ' ')}"`

const stylesheets = new Map<string, Promise<string>>()

const fetchStylesheet = async (url: string) => {
  const response = await fetch(url, { credentials: 'same-origin' })
  if (!response.ok) throw new Error(`HTTP ${response.status} while loading ${url}`)
  const css = await response.text()
  if (!css.includes(shippedFamily) || !css.includes('./files/')) {
    throw new Error(`Invalid PDF CJK font fallback stylesheet: ${url}`)
  }
  return css.replace(
    /url\(\s*(["']?)(\.\/files\/[^"')]+)\1\s*\)/g,
    (_, _quote, path) => `url(${quoted(new URL(path, url).href)})`,
  )
}

/** The stylesheet of the offline font with absolute addresses; a failure is forgotten, so that a later view tries again. */
const loadCjkFallbackStylesheet = (url: string) => {
  const known = stylesheets.get(url)
  if (known) return known
  const loading = fetchStylesheet(url)
  stylesheets.set(url, loading)
  loading.catch(() => stylesheets.delete(url))
  return loading
}

interface LoadedFamily {
  characters: Set<string>
  /** One load of a family follows the other. */
  tail: Promise<unknown>
}

/** What the page has of each family, by stylesheet. Fonts belong to the whole page: a shadow tree can't define any. */
const loadedFamilies = new WeakMap<Document, Map<string, LoadedFamily>>()

const defineFamily = (page: Document, family: string, css: string) => {
  const names = localNamesOf(family)
    .map(name => `local(${quoted(name)})`)
    .join(', ')
  const style = page.createElement('style')
  style.dataset.paxelPdfCjkFallbackFamily = family
  style.textContent = css
    .replace(new RegExp(`font-family:\\s*["']${shippedFamily}["']`, 'g'), () => `font-family: ${quoted(family)}`)
    .replace(/font-display:\s*swap;?/g, 'font-display: block;')
    .replace(/src:\s*/g, () => `src: ${names}, `)
  ;(page.head ?? page.documentElement).appendChild(style)
}

const loadFamily = async (page: Document, url: string, css: string, family: string, wanted: Set<string>) => {
  const families = loadedFamilies.get(page) ?? new Map<string, LoadedFamily>()
  loadedFamilies.set(page, families)
  const key = `${url} ${family}`
  let loaded = families.get(key)
  if (!loaded) {
    defineFamily(page, family, css)
    loaded = { characters: new Set(), tail: Promise.resolve() }
    families.set(key, loaded)
  }
  const { characters } = loaded
  if ([...wanted].every(character => characters.has(character))) return false
  if (!page.fonts?.load) return true
  const load = async () => {
    const missing = [...wanted].filter(character => !characters.has(character))
    if (!missing.length) return
    const text = missing.join('')
    const faces = await Promise.all(
      [400, 700].map(weight => page.fonts.load(`normal ${weight} 16px ${quoted(family)}`, text)),
    )
    if (!faces.flat().length) throw new Error(`No matching CJK fallback font face loaded for ${family}`)
    for (const character of missing) characters.add(character)
  }
  const loading = loaded.tail.then(load)
  loaded.tail = loading.catch(() => {})
  await loading
  return true
}

interface CjkFontSettings {
  documentRef: Document
  /** The folder of the font's stylesheet. */
  fontAssetPath: string
  /** Learns of the first failure only; the document is shown without the fonts then. */
  onWarning(message: string, error: unknown): void
}

export const createCjkFontFallback = ({ documentRef, fontAssetPath, onWarning }: CjkFontSettings) => {
  const url = new URL(stylesheetName, fontAssetPath.replace(/\/?$/, '/')).href
  let warned = false
  const warn = (message: string, error: unknown) => {
    if (!warned) onWarning(message, error)
    warned = true
    return false
  }

  /** Whether fonts came for this text, so that what was drawn before has to be drawn again. */
  const ensureTextContent = async (content: PdfTextContent) => {
    const families = collectCjkFallbackChars(content)
    if (!families.size) return false
    try {
      const css = await loadCjkFallbackStylesheet(url)
      const loads = [...families].map(([family, wanted]) => loadFamily(documentRef, url, css, family, wanted))
      return (await Promise.all(loads)).some(Boolean)
    } catch (error) {
      return warn('Unable to load an offline fallback for an unembedded PDF CJK font.', error)
    }
  }

  return {
    /** Loads what every family needs, ahead of the first text. */
    prepare: () =>
      loadCjkFallbackStylesheet(url).then(
        () => true,
        error => warn(`Unable to load the offline PDF CJK font fallback from ${url}.`, error),
      ),
    ensureTextContent,
  }
}

export type CjkFontFallback = ReturnType<typeof createCjkFontFallback>
