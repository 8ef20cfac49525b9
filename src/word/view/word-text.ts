// Web pages and plain text that bear a Word document's name.

import {
  decodeText,
  isSafeInlineCss,
  type RenderContext,
  type RenderedView,
  sanitizeForeignHtmlToString,
} from '../../viewer'
import { followInnerLinks } from './inner-links'
import { wordBinaryBaseCss } from './sheet-style'
import { mountWordDocument } from './sheet-view'

let viewCount = 0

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
const scopeStyles = (markup: string, scope: string, page: Document) => {
  const view = page.defaultView!
  const styles = new view.DOMParser().parseFromString(markup, 'text/html').querySelectorAll('style')
  const rules = [...styles].flatMap(style => readRules(style.textContent!, view))
  return rules
    .map(rule => {
      if (!(rule instanceof view.CSSStyleRule)) return ''
      const selectors = rule.selectorText.split(',').map(selector => selector.trim())
      if (!selectors.every(selector => plainSelector.test(selector))) return ''
      const css = cleanDeclarations(rule.style.cssText, page)
      return css && `${selectors.map(selector => `${scope} ${selector}`).join(',')}{${css}}\n`
    })
    .join('')
}

/** Shows HTML or plain text as pages. */
export const renderWordText = (
  buffer: ArrayBuffer,
  target: HTMLElement,
  kind: 'html' | 'text',
  context: RenderContext,
): RenderedView => {
  const { text } = decodeText(new Uint8Array(buffer))
  const page = target.ownerDocument
  const holder = page.createElement('div')
  holder.dataset.wordText = `word-text-${++viewCount}`
  let scopedCss = ''
  if (kind === 'text') {
    const block = page.createElement('pre')
    block.style.cssText = 'white-space:pre-wrap;overflow-wrap:anywhere;font:inherit'
    block.textContent = text
    holder.append(block)
  } else {
    if (!page.defaultView) throw new Error('The Word HTML target must belong to a browser document')
    const { externalLinkPolicy, externalResourcePolicy } = context.options.docx ?? {}
    const policy = { externalLinkPolicy, externalResourcePolicy }
    holder.innerHTML = sanitizeForeignHtmlToString(page, text, policy)
    scopedCss = scopeStyles(text, `[data-word-text="${holder.dataset.wordText}"]`, page)
  }
  const view = mountWordDocument({ html: holder.outerHTML, css: `${wordBinaryBaseCss}\n${scopedCss}` }, target, context)
  const stopFollowing = followInnerLinks(target)
  return {
    $el: view.$el,
    unmount() {
      stopFollowing()
      return view.unmount?.()
    },
  }
}
