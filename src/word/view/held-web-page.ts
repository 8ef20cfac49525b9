import { createTurns, type DocumentLinkPolicy, sanitizeDocPageHtml } from '../../viewer'
import { createFileLinks } from './file-links'
import { readHtml } from './scoped-html'
import { goOn } from './sheets'

let pageCount = 0

/** Shows a web page that stands within a document in the element that holds its place. Answers how to release it. */
export const showHeldWebPage = async (holder: HTMLElement, bytes: Uint8Array, policy: DocumentLinkPolicy) => {
  const page = holder.ownerDocument
  const scope = `data-docx-web-page="${++pageCount}"`
  const { css, needsWhitePaper, portions } = await readHtml(bytes, scope, page, policy)
  const style = page.createElement('style')
  const paper = needsWhitePaper ? `[${scope}] { background: #fff; color: #000; color-scheme: light }\n` : ''
  style.textContent = paper + css
  // Styles are no text of a page.
  holder.closest('.docx-wrapper')!.before(style)
  const links = createFileLinks()
  const takeTurn = createTurns()
  for (const { html, files } of portions) {
    const content = sanitizeDocPageHtml(html, page.defaultView!)
    links.place(content, files)
    goOn(holder, content)
    await takeTurn()
  }
  return links.release
}
