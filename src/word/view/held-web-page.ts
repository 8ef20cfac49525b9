import { createTurns, type DocumentLinkPolicy, sanitizeDocPageHtml } from '../../viewer'
import { createFileLinks } from './file-links'
import { readHtml } from './scoped-html'
import { goOn } from './sheets'

let pageCount = 0

/** Shows a web page that stands within a document in the element that holds its place. Answers how to release it. */
export const showHeldWebPage = async (holder: HTMLElement, bytes: Uint8Array, policy: DocumentLinkPolicy) => {
  const page = holder.ownerDocument
  const { css, portions } = await readHtml(bytes, `data-docx-web-page="${++pageCount}"`, page, policy)
  const style = page.createElement('style')
  style.textContent = css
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
