// Web pages and plain text that bear a Word document's name.

import {
  decodeText,
  isSafeInlineCss,
  type RenderContext,
  type RenderedView,
  sanitizeForeignHtmlToString,
} from '../../viewer'
import { element, type MarkupPiece, portionsOf } from '../markup'
import type { MarkupPortion } from '../model'
import { readOnPage } from './batches'
import { piecesOfHtml, piecesOfText } from './html-pieces'
import { followInnerLinks } from './inner-links'
import { parseHtml } from './parse-html'
import { wordBinaryBaseCss } from './sheet-style'
import { mountWordDocument } from './sheet-view'

let viewCount = 0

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
  try {
    const sheet = new view.CSSStyleSheet()
    sheet.replaceSync(css)
    return [...sheet.cssRules]
  } catch {
    return [] // The text is no style sheet, or the web view can't read one apart from the page.
  }
}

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

const plainTextStyle = 'white-space:pre-wrap;overflow-wrap:anywhere;font:inherit'

/** The portions of a document in an element that its styles are kept to. */
const holdIn = (name: string, pieces: Iterable<MarkupPiece>) =>
  portionsOf(element('div', ` data-word-text="${name}"`, pieces))

interface Source {
  css: string
  portions: Iterable<MarkupPortion>
}

const readText = (text: string, name: string): Source => ({
  css: '',
  portions: holdIn(name, element('pre', ` style="${plainTextStyle}"`, piecesOfText(text))),
})

const readHtml = async (markup: string, name: string, page: Document, context: RenderContext): Promise<Source> => {
  if (!page.defaultView) throw new Error('The Word HTML target must belong to a browser document')
  const { documents, isCut } = await parseHtml(markup, page, context.signal)
  const { externalLinkPolicy, externalResourcePolicy } = context.options.docx ?? {}
  function* pieces() {
    for (const { body } of documents) if (body) yield* piecesOfHtml(body)
  }
  function* cleanPortions(): Generator<MarkupPortion> {
    for (const { html, ...rest } of holdIn(name, pieces())) {
      yield { ...rest, html: sanitizeForeignHtmlToString(page, html, { externalLinkPolicy, externalResourcePolicy }) }
    }
    if (isCut) yield { html: '', isCut }
  }
  return { css: scopeStyles(documents, `[data-word-text="${name}"]`, page), portions: cleanPortions() }
}

/** Shows HTML or plain text as pages. */
export const renderWordText = async (
  buffer: ArrayBuffer,
  target: HTMLElement,
  kind: 'html' | 'text',
  context: RenderContext,
): Promise<RenderedView> => {
  const { text } = decodeText(new Uint8Array(buffer))
  const name = `word-text-${++viewCount}`
  const { css, portions } =
    kind === 'text' ? readText(text, name) : await readHtml(text, name, target.ownerDocument, context)
  const view = await mountWordDocument(
    {
      css: `${wordBinaryBaseCss}\n${css}`,
      read: (take, signal) => readOnPage({ readHere: async () => portions, signal, take }),
    },
    target,
    context,
  )
  const stopFollowing = followInnerLinks(target)
  return {
    $el: view.$el,
    unmount() {
      stopFollowing()
      return view.unmount?.()
    },
  }
}
