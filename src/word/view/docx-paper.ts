// DOCX pages on paper. A page that grows with its text takes several sheets.

import { mapInTurns } from '../../viewer'
import { findSheets, takeFrom } from './paper'
import { type PaperPage, putOnPaper, removeAreas } from './paper-copy'

const partsOf = (page: Element, name: string) => [...page.querySelectorAll<HTMLElement>(`:scope > ${name}`)]

const lengthOf = (element: Element | undefined, property: 'width' | 'minHeight') =>
  element ? Number.parseFloat(getComputedStyle(element)[property]) || 0 : 0

const measurePage = (page: HTMLElement): PaperPage => {
  page.dataset.docxWhole = ''
  const texts = partsOf(page, 'article')
  const paper = {
    width: lengthOf(page, 'width'),
    height: lengthOf(page, 'minHeight'),
    top: lengthOf(partsOf(page, 'header')[0], 'minHeight'),
    bottom: lengthOf(partsOf(page, 'footer')[0], 'minHeight'),
  }
  const sheets = findSheets(page, texts, paper)
  const last = texts[texts.length - 1]
  const textEnd = last ? last.offsetTop + last.offsetHeight : 0
  const heights = sheets.length > 1 ? texts.map(text => text.offsetHeight) : []
  delete page.dataset.docxWhole
  // From now on, texts keep their place also while those before them are not laid out.
  for (const [index, height] of heights.entries()) {
    texts[index].style.setProperty('contain-intrinsic-size', `${paper.width}px ${height}px`)
  }
  return { page, paper, sheets, textEnd }
}

/** Finds the sheets of all pages, which have to stand in their final looks. Each is laid out for that moment only. */
export const measureDocxPaper = (target: HTMLElement) =>
  mapInTurns([...target.querySelectorAll<HTMLElement>('section.docx')], measurePage)

/** The sheets of a page as elements of their own, cut out of a copy. */
const cutPage = (whole: HTMLElement, { sheets }: PaperPage) => {
  const [header] = partsOf(whole, 'header')
  const lines = partsOf(whole, 'div')
  const cut: HTMLElement[] = []
  for (const sheet of sheets.slice(1).reverse()) {
    const rest = takeFrom(whole, sheet)
    // The line above a table's next piece stands on the sheet before.
    rest.querySelector('article > .docx-table-rest:first-child')?.classList.remove('docx-table-rest')
    const next = whole.cloneNode(false) as HTMLElement
    next.append(...lines.map(line => line.cloneNode(true)), header?.cloneNode(false) ?? '', rest)
    cut.unshift(next)
  }
  return [whole, ...cut]
}

/** All pages on sheets of paper, as markup. `looks` has the same pages in the colours of paper. */
export const docxPaperHtml = async (pages: PaperPage[], looks: HTMLElement) => {
  const elements = looks.querySelectorAll<HTMLElement>('section.docx')
  // Elements of another document load nothing while they are copied.
  const file = looks.ownerDocument.implementation.createHTMLDocument()
  let sheets = 0
  const markup = await mapInTurns(pages, (page, index) => {
    const copy = file.importNode(elements[index] ?? page.page, true)
    removeAreas(copy)
    copy.style.transform = 'none'
    sheets += page.sheets.length
    return putOnPaper(page, cutPage(copy, page), sheets - page.sheets.length)
  })
  return `<div class="docx-print-document">${markup.join('')}</div>`
}
