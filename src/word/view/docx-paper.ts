// DOCX pages on paper. A page that grows with its text is cut into sheets, and what readers cover on screen lies on the
// same words there.

import { cssPx, mapInTurns, printPageCss } from '../../viewer'
import { findSheets, type Paper, type Sheet, takeFrom } from './paper'

/** A page and the sheets of paper that it takes. */
interface PaperPage {
  page: HTMLElement
  paper: Paper & { width: number }
  sheets: Sheet[]
  /** Where notes and foot begin, below the text. */
  textEnd: number
}

const partsOf = (page: Element, name: string) => [...page.querySelectorAll<HTMLElement>(`:scope > ${name}`)]

const lengthOf = (element: Element | undefined, property: 'width' | 'minHeight') =>
  element ? Number.parseFloat(getComputedStyle(element)[property]) || 0 : 0

const measurePage = (page: HTMLElement): PaperPage => {
  const texts = partsOf(page, 'article')
  const paper = {
    width: lengthOf(page, 'width'),
    height: lengthOf(page, 'minHeight'),
    top: lengthOf(partsOf(page, 'header')[0], 'minHeight'),
    bottom: lengthOf(partsOf(page, 'footer')[0], 'minHeight'),
  }
  page.dataset.docxWhole = ''
  const sheets = findSheets(page, texts, paper)
  const last = texts[texts.length - 1]
  const textEnd = last ? last.offsetTop + last.offsetHeight : 0
  const heights = sheets.length > 1 ? texts.map(text => text.offsetHeight) : []
  delete page.dataset.docxWhole
  // From now on, texts keep their place also while those before them are not laid out.
  for (const [index, height] of heights.entries()) {
    texts[index]!.style.setProperty('contain-intrinsic-size', `${paper.width}px ${height}px`)
  }
  return { page, paper, sheets, textEnd }
}

/** Finds the sheets of all pages, which have to stand in their final looks. Each is laid out for that moment only. */
export const measureDocxPaper = (target: HTMLElement) =>
  mapInTurns([...target.querySelectorAll<HTMLElement>('section.docx')], measurePage)

const areaClass = 'docx-sheet-area'

/** An element over each sheet on screen, in order, for what readers put on the pages. */
export const coverDocxSheets = (pages: PaperPage[]) => {
  for (const { page } of pages) for (const area of partsOf(page, `.${areaClass}`)) area.remove()
  return pages.flatMap(({ page, sheets }) =>
    sheets.map(({ top, bottom }) => {
      const area = page.ownerDocument.createElement('div')
      area.className = areaClass
      Object.assign(area.style, { top: `${top}px`, height: `${bottom - top}px` })
      page.append(area)
      return area
    }),
  )
}

const paperName = ({ width, height }: Paper & { width: number }) =>
  `docx-paper-${Math.round(width)}-${Math.round(height)}`

/**
 * The place on paper of what covers a sheet on screen. Where notes and foot stand at the end of the paper, away from the
 * text, each of the two shows its part of the cover.
 */
const createCovers = (page: Document, index: number, { paper, sheets, textEnd }: PaperPage, number: number) => {
  const { top, bottom } = sheets[number]!
  const height = bottom - top
  const createCover = (style: Partial<CSSStyleDeclaration>, shift: number) => {
    const cover = page.createElement('div')
    cover.className = 'docx-sheet-cover'
    Object.assign(cover.style, style)
    const whole = cover.appendChild(page.createElement('div'))
    whole.dataset.viewerPrintPageIndex = String(index)
    Object.assign(whole.style, { position: 'relative', top: `${-shift}px`, height: `${height}px` })
    return cover
  }
  const start = number ? paper.top : 0
  const isLast = number > 0 && number === sheets.length - 1
  if (!isLast) return [createCover({ top: `${start}px`, height: `${height}px` }, 0)]
  const text = textEnd - top
  return [
    createCover({ top: `${start}px`, height: `${text}px` }, 0),
    createCover({ bottom: '0', height: `${height - text}px` }, text),
  ]
}

/** The sheets of a page as elements of their own. `looks` is the page, or the same one in other colours. */
const cutPage = (measured: PaperPage, looks: HTMLElement, firstIndex: number) => {
  const { paper, sheets } = measured
  // Elements of another document load nothing while they are copied.
  const page = looks.ownerDocument.implementation.createHTMLDocument()
  const whole = page.importNode(looks, true)
  for (const area of partsOf(whole, `.${areaClass}`)) area.remove()
  const [header] = partsOf(whole, 'header')
  const lines = partsOf(whole, 'div')
  const rests = sheets
    .slice(1)
    .reverse()
    .map(sheet => {
      const rest = takeFrom(whole, sheet)
      // The line above a table's next piece stands on the sheet before.
      rest.querySelector('article > .docx-table-rest:first-child')?.classList.remove('docx-table-rest')
      const next = whole.cloneNode(false) as HTMLElement
      next.append(...lines.map(line => line.cloneNode(true)), header?.cloneNode(false) ?? '', rest)
      return next
    })
    .reverse()
  const elements = [whole, ...rests].map((element, number) => {
    const { top, bottom } = sheets[number]!
    const isTall = bottom - top > paper.height + 1
    element.classList.add('docx-sheet')
    const height = cssPx(paper.height)
    element.style.cssText +=
      `;page:${paperName(paper)};transform:none;width:${cssPx(paper.width)}!important;min-height:${height}!important;` +
      // What is higher than its paper goes on on the next one, wherever the browser breaks it.
      (isTall ? 'height:auto!important;overflow:visible!important' : `height:${height}!important`)
    element.append(...createCovers(page, firstIndex + number, measured, number))
    return element.outerHTML
  })
  return elements.join('')
}

/** All pages on sheets of paper, as markup. `looks` has the same pages in the colours of paper. */
export const docxPaperHtml = async (pages: PaperPage[], looks: HTMLElement) => {
  const elements = looks.querySelectorAll<HTMLElement>('section.docx')
  let sheets = 0
  const markup = await mapInTurns(pages, (page, index) => {
    sheets += page.sheets.length
    return cutPage(page, elements[index] ?? page.page, sheets - page.sheets.length)
  })
  return `<div class="docx-print-document">${markup.join('')}</div>`
}

/** Gives every sheet paper of its own size. */
export const docxPaperStyle = (pages: PaperPage[]) => {
  const papers = new Map(pages.map(({ paper }) => [paperName(paper), paper]))
  const [first] = papers.values()
  if (!first) return ''
  const selector = '.viewer-export-content .docx-sheet'
  return [
    printPageCss({ selector, ...first }),
    ...[...papers].map(([name, { width, height }]) => `@page ${name}{size:${cssPx(width)} ${cssPx(height)};margin:0}`),
    `${selector} .docx-sheet-cover{position:absolute;left:0;width:100%;overflow:hidden;z-index:2147483647}`,
    papers.size > 1
      ? '@media print{html,body,.viewer-export-shell,.viewer-export-content{width:auto!important;min-width:0!important}}'
      : '',
  ].join('\n')
}
