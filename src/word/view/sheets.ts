// Lays a document on sheets while it arrives: it is cut at its page breaks, and what a portion leaves open goes on in the
// next one.

import { mapInTurns } from '../../viewer'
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

/** Whether nothing stands before a break in its element; what a table says of its columns doesn't count. */
const isFirst = ({ previousSibling }: Element) => !previousSibling || previousSibling.nodeName === 'COLGROUP'

/** Moves a break out of elements in which nothing stands before or after it, so that no empty ones remain. */
const moveOut = (mark: Element, root: Node) => {
  while (mark.parentElement && mark.parentNode !== root && isFirst(mark)) mark.parentElement.before(mark)
  while (mark.parentElement && mark.parentNode !== root && !mark.nextSibling) mark.parentElement.after(mark)
}

/** What tables and rows around a break need on both sides of it, so that their columns stay where they are. */
const copyColumns = (mark: Element) => {
  const copies: [around: Element, columns: Node[]][] = []
  for (let element = mark; element.parentElement; element = element.parentElement) {
    const around = element.parentElement
    if (!/^(?:table|tr)$/.test(around.localName)) continue
    const parts = [...around.children]
    const columns = parts.slice(0, parts.indexOf(element)).filter(part => /^(?:colgroup|td|th)$/.test(part.localName))
    copies.push([around, columns.map(part => part.cloneNode(part.localName === 'colgroup'))])
  }
  return copies
}

/** Takes out what stands before a break. Whatever that cuts goes on behind it in elements of the same kind and look. */
const takeBefore = (mark: Element, content: DocumentFragment) => {
  moveOut(mark, content)
  const columns = copyColumns(mark)
  const range = content.ownerDocument.createRange()
  range.setStart(content, 0)
  range.setEndBefore(mark)
  const piece = range.extractContents()
  for (const [around, lost] of columns) around.prepend(...lost)
  mark.remove()
  return piece
}

/** What came together is laid out together, and apart from the rest. */
const partClass = 'zelvo-part'

const holdsParts = /^(?:div|section|blockquote|li|td|th)$/

/** Lines of text have some 90 letters and 18 pixels. */
const estimateHeight = (part: Element) =>
  Math.ceil(part.textContent!.length / 90 + part.querySelectorAll('p, div, tr').length / 2) * 18

const addBlocks = (into: Element, blocks: Iterable<Node>) => {
  if (!holdsParts.test(into.localName)) return into.append(...blocks)
  const part = into.ownerDocument.createElement('div')
  part.className = partClass
  part.append(...blocks)
  if (!part.hasChildNodes()) return
  part.style.setProperty('contain-intrinsic-size', `1px ${estimateHeight(part)}px`)
  into.append(part)
}

const lastBlock = (element: Element): Element | null => {
  const last = element.lastElementChild
  return last?.classList.contains(partClass) ? lastBlock(last) : last
}

/** Adds a piece at the end of an element, and lets what it goes on with go on. */
export const goOn = (into: Element, piece: ParentNode) => {
  const [last, rest] = [lastBlock(into), piece.firstElementChild]
  if (rest?.hasAttribute(restAttribute)) {
    rest.removeAttribute(restAttribute)
    if (last?.localName === rest.localName) {
      goOn(last, rest)
      rest.remove()
    }
  }
  addBlocks(into, [...piece.childNodes])
}

const fillEmpty = (root: Element) => {
  if (root.hasChildNodes()) return
  const filler = root.ownerDocument.createElement('p')
  filler.className = 'zelvo-paragraph'
  filler.append(root.ownerDocument.createElement('br'))
  root.append(filler)
}

/** More than a page can hold. */
const mostSheets = 5000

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
    /** Adds a portion; one with many breaks lets the page go on in between. Resolves to false once there is no room. */
    async append(content: DocumentFragment) {
      markPageBreaks(content)
      const room = mostSheets - pages.length
      const marks = [...content.querySelectorAll(`.${breakClass}`)]
      const ends = marks.length > room ? marks.slice(0, room) : [...marks, undefined]
      await mapInTurns(ends, (mark, index) => {
        goOn(index ? addSheet() : last(), mark ? takeBefore(mark, content) : content)
      })
      return marks.length <= room
    },
    /** No more will follow. */
    finish: () => fillEmpty(last()),
  }
}
