// Web pages as markup that is safe to show, in portions, with the styles that they may keep.

import { isEndlesslyNested } from '../../codecs/text/css-nesting'
import { type DocumentLinkPolicy, isSafeInlineCss, sanitizeForeignHtmlToString } from '../../viewer'
import { element, type MarkupPiece, portionsOf } from '../markup'
import type { MarkupPortion } from '../model'
import { piecesOfHtml } from './html-pieces'
import { parseHtml } from './parse-html'
import { readWebPage, type WebPage } from './web-page'

/** All of it stands in one element, and the styles hold for that one only. */
export interface ScopedMarkup {
  css: string
  /** Whether it brings colours that could not be read on dark paper. */
  needsWhitePaper: boolean
  /** Whether all there is to read would come from scripts, which never run. */
  isUnfilled?: boolean
  portions: Iterable<MarkupPortion>
}

/** The portions of a document in an element that bears the attribute `scope`, such as `data-word-text="1"`. */
export const holdIn = (scope: string, pieces: Iterable<MarkupPiece>) => portionsOf(element('div', ` ${scope}`, pieces))

/** More than any program writes for a text. */
const mostRules = 5000

const plainSelector = /^[\w\s.#>+~*-]+$/

/** What is left of a rule's declarations once they passed the sanitizer. */
const cleanDeclarations = (css: string, page: Document) => {
  const scratch = page.createElement('span')
  scratch.style.cssText = css
  return isSafeInlineCss(scratch.style.cssText) ? scratch.style.cssText : ''
}

const readRules = (css: string, view: Window & typeof globalThis) => {
  if (isEndlesslyNested(css)) return []
  try {
    const sheet = new view.CSSStyleSheet()
    sheet.replaceSync(css)
    return [...sheet.cssRules]
  } catch {
    return [] // The text is no style sheet, or the web view can't read one apart from the page.
  }
}

/** Longer than any program writes it, and long enough to crash the web view by values within one another. */
const endlessStyle = /\bstyle\s*=\s*(?:"[^"]{5000,}"|'[^']{5000,}'|[^\s"'>][^\s>]{5000,})/gi

/**
 * Style sheets of a type that no browser knows: they are read here, after a look at them, and nowhere on the way. The
 * styles of single elements can't wait, so endless ones go.
 */
const withIdleStyles = (markup: string) => markup.replace(endlessStyle, '').replace(/<style(?=[\s/>])/gi, '$& type="-"')

/** The page's own rules, kept to the element that `scope` selects. Only simple ones that load nothing survive. */
const scopeStyles = (documents: Document[], scope: string, page: Document) => {
  const view = page.defaultView!
  const styles = documents.flatMap(source => [...source.querySelectorAll('style')])
  const rules = styles.flatMap(style => readRules(style.textContent!, view))
  return rules
    .slice(0, mostRules)
    .map(rule => {
      if (!(rule instanceof view.CSSStyleRule)) return ''
      const selectors = rule.selectorText.split(',').map(selector => selector.trim())
      if (!selectors.every(selector => plainSelector.test(selector))) return ''
      const css = cleanDeclarations(rule.style.cssText, page)
      return css && `${selectors.map(selector => `${scope} ${selector}`).join(',')}{${css}}\n`
    })
    .join('')
}

/** Any colour or fill but that of black spans, which the dark theme turns light. */
const ownColor = /(?:color|background)\s*[:=](?!#000000)/i

/** Lets pictures name the files that were saved with their page. */
const placePictures = (documents: Document[], findFile: WebPage['findFile']) => {
  const files: [number, Blob][] = []
  for (const picture of documents.flatMap(source => [...source.querySelectorAll('img[src]')])) {
    const data = findFile(picture.getAttribute('src')!)
    if (!data) continue
    picture.setAttribute('data-zelvo-file', `${files.length}`)
    files.push([files.length, data])
  }
  return files
}

const isUnfilled = (documents: Document[]) => {
  const scripts = documents.flatMap(source => [...source.querySelectorAll('script, noscript')])
  for (const script of scripts) script.remove()
  return (
    scripts.length > 0 && !documents.some(({ body }) => body?.textContent?.trim() || body?.querySelector('img,svg'))
  )
}

/** Reads a web page whose text stands in an element with the attribute `scope`. Ends early when the signal aborts. */
export const readHtml = async (
  bytes: Uint8Array,
  scope: string,
  page: Document,
  { externalLinkPolicy, externalResourcePolicy }: DocumentLinkPolicy = {},
  signal?: AbortSignal,
): Promise<ScopedMarkup> => {
  if (!page.defaultView) throw new Error('The Word HTML target must belong to a browser document')
  const { markup, findFile } = readWebPage(bytes)
  const { documents, isCut } = await parseHtml(withIdleStyles(markup), page, signal)
  const files = placePictures(documents, findFile)
  const clean = (html: string) =>
    sanitizeForeignHtmlToString(page, html, { externalLinkPolicy, externalResourcePolicy })
  function* pieces() {
    for (const { body } of documents) if (body) yield* piecesOfHtml(body)
  }
  function* cleanPortions(): Generator<MarkupPortion> {
    if (files.length) yield { html: '', files }
    for (const { html, ...rest } of holdIn(scope, pieces())) yield { ...rest, html: clean(html) }
    if (isCut) yield { html: '', isCut }
  }
  return {
    css: scopeStyles(documents, `[${scope}]`, page),
    needsWhitePaper: ownColor.test(markup),
    isUnfilled: isUnfilled(documents),
    portions: cleanPortions(),
  }
}
