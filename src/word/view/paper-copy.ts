// Pages on paper: an element for every sheet, and covers that lie on the same words as on screen.

import { cssPx, printPageCss } from '../../viewer'
import type { Paper, Sheet } from './paper'

/** A page and the sheets of paper that it takes. */
export interface PaperPage {
  page: HTMLElement
  paper: Paper
  sheets: Sheet[]
  /** Where notes and foot begin, below the text; they stand at the end of the last sheet. */
  textEnd: number
}

const areaClass = 'word-sheet-area'

/** An element over each sheet on screen, in order, for what readers put on the pages. */
export const coverSheets = (pages: PaperPage[]) => {
  for (const { page } of pages) removeAreas(page)
  return pages.flatMap(({ page, sheets }) =>
    sheets.map(({ top, bottom }) => {
      const area = page.ownerDocument.createElement('div')
      area.className = areaClass
      // Places count from within the page's border.
      area.style.cssText =
        `position:absolute;top:${top - page.clientTop}px;left:${-page.clientLeft}px;width:${page.offsetWidth}px;` +
        `height:${bottom - top}px;pointer-events:none`
      page.append(area)
      return area
    }),
  )
}

export const removeAreas = (page: HTMLElement) => {
  for (const area of page.querySelectorAll(`:scope > .${areaClass}`)) area.remove()
}

const sizeOf = ({ width, height, scale = 1 }: Paper) => ({ width: width * scale, height: height * scale })

const paperName = (paper: Paper) => {
  const { width, height } = sizeOf(paper)
  return `word-paper-${Math.round(width)}-${Math.round(height)}`
}

/**
 * The place on paper of what covers a sheet on screen. Where notes and foot stand at the end of the paper, away from the
 * text, each of the two shows its part of the cover.
 */
const createCovers = (page: Document, index: number, { paper, sheets, textEnd }: PaperPage, number: number) => {
  const { top, bottom } = sheets[number]
  const createCover = (place: string, from: number, to: number) => {
    const cover = page.createElement('div')
    cover.className = 'word-sheet-cover'
    cover.style.cssText = `${place};height:${to - from}px`
    const whole = cover.appendChild(page.createElement('div'))
    whole.dataset.viewerPrintPageIndex = String(index)
    whole.style.cssText = `position:relative;top:${top - from}px;height:${bottom - top}px`
    return cover
  }
  const start = `top:${number ? paper.top : 0}px`
  const isLast = number > 0 && number === sheets.length - 1
  return isLast && textEnd < bottom
    ? [createCover(start, top, textEnd), createCover('bottom:0', textEnd, bottom)]
    : [createCover(start, top, bottom)]
}

/** Gives the elements of a page's sheets the size of their paper, and their covers. `first` is the number of the first. */
export const putOnPaper = (measured: PaperPage, elements: HTMLElement[], first: number) => {
  const { paper, sheets } = measured
  const height = cssPx(paper.height)
  for (const [number, element] of elements.entries()) {
    const { top, bottom } = sheets[number]
    const isTall = bottom - top > paper.height + 1
    element.classList.add('word-sheet')
    element.style.cssText +=
      `;page:${paperName(paper)};zoom:${paper.scale ?? 1};width:${cssPx(paper.width)}!important;min-height:${height}!important;` +
      // What is higher than its paper goes on on the next one, wherever the browser breaks it.
      (isTall ? 'height:auto!important;overflow:visible!important' : `height:${height}!important`)
    element.append(...createCovers(element.ownerDocument, first + number, measured, number))
  }
  return elements.map(element => element.outerHTML).join('')
}

/** Gives every sheet paper of its own size. */
export const paperStyle = (pages: PaperPage[]) => {
  const papers = new Map(pages.map(({ paper }) => [paperName(paper), sizeOf(paper)]))
  const [first] = papers.values()
  if (!first) return ''
  const selector = '.viewer-export-content .word-sheet'
  const isMixed = papers.size > 1
  return [
    printPageCss({ selector, ...first }),
    ...[...papers].map(([name, { width, height }]) => `@page ${name}{size:${cssPx(width)} ${cssPx(height)};margin:0}`),
    `${selector}{position:relative}`,
    `${selector} .word-sheet-cover{position:absolute;left:0;width:100%;overflow:hidden;z-index:2147483647}`,
    isMixed
      ? '@media print{html,body,.viewer-export-shell,.viewer-export-content{width:auto!important;min-width:0!important}}'
      : '',
  ].join('\n')
}
