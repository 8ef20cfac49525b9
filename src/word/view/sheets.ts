// Lays a document on sheets while it arrives: it is cut at its page breaks, and what a portion leaves open goes on in the
// next one.

import { restAttribute } from '../model'
import type { FramedPage } from './page-scaler'

const breakClass = 'zelvo-page-break'

/** Puts a page break before everything whose style asks for a new page. */
const markPageBreaks = (content: DocumentFragment) => {
  for (const element of content.querySelectorAll('p[style], table[style], section[style]')) {
    if (!/\bbreak-before\s*:\s*page/i.test(element.getAttribute('style')!)) continue
    const mark = content.ownerDocument.createElement('span')
    mark.className = breakClass
    element.before(mark)
  }
}

/** Moves a break out of elements in which nothing stands before or after it, so that no empty ones remain. */
const moveOut = (mark: Element, root: Node) => {
  while (mark.parentElement && mark.parentNode !== root && !mark.previousSibling) mark.parentElement.before(mark)
  while (mark.parentElement && mark.parentNode !== root && !mark.nextSibling) mark.parentElement.after(mark)
}

/** Whatever a break cuts goes on in elements of the same kind and look on the next sheet. */
const cut = (content: DocumentFragment) => {
  markPageBreaks(content)
  const pieces: DocumentFragment[] = []
  const range = content.ownerDocument.createRange()
  for (const mark of content.querySelectorAll(`.${breakClass}`)) {
    moveOut(mark, content)
    range.setStart(content, 0)
    range.setEndBefore(mark)
    pieces.push(range.extractContents())
    mark.remove()
  }
  return [...pieces, content]
}

/** Adds a piece at the end of an element, and lets what it goes on with go on. */
const goOn = (into: Element, piece: ParentNode) => {
  const [last, rest] = [into.lastElementChild, piece.firstElementChild]
  const way = rest?.getAttribute(restAttribute)
  rest?.removeAttribute(restAttribute)
  if (rest && way !== null && last?.localName === rest.localName) {
    if (way) {
      // The web view lays out each line of a text with all others, but not with those of another block.
      const line = into.ownerDocument.createElement('span')
      line.style.display = 'block'
      line.append(...rest.childNodes)
      last.append(line)
    } else goOn(last, rest)
    rest.remove()
  }
  into.append(...piece.childNodes)
}

const fillEmpty = (root: Element) => {
  if (root.hasChildNodes()) return
  const filler = root.ownerDocument.createElement('p')
  filler.className = 'zelvo-paragraph'
  filler.append(root.ownerDocument.createElement('br'))
  root.append(filler)
}

/** A stage to which a document's portions are added. */
export const createSheets = (page: Document) => {
  const element = (tag: string, className: string, ...children: Node[]) => {
    const made = page.createElement(tag)
    made.className = className
    made.append(...children)
    return made
  }
  const stage = element('div', 'zelvo-stage')
  const pages: FramedPage[] = []
  const last = () => pages[pages.length - 1]?.page ?? addSheet()
  const addSheet = () => {
    if (pages.length) fillEmpty(last())
    const page = element('div', 'zelvo-root')
    const frame = element('section', 'zelvo-page', page)
    stage.append(frame)
    pages.push({ frame, page })
    return page
  }
  return {
    stage,
    /** All sheets so far. */
    pages,
    append(content: DocumentFragment) {
      for (const [index, piece] of cut(content).entries()) goOn(index ? addSheet() : last(), piece)
    },
    /** No more will follow. */
    finish: () => fillEmpty(last()),
  }
}
