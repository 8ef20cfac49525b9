// How documents leave the viewer that are shown as sheets of one size: web pages, plain text, Word 97–2003 and OpenDocument.

import { mapInTurns } from '../../viewer'
import type { DocumentCopies } from './copies'
import { findSheets, takeFrom } from './paper'
import { coverSheets, type PaperPage, paperStyle, putOnPaper, removeAreas } from './paper-copy'

const a4 = { width: 794, height: 1123 }

interface SheetLooks {
  /** Selects the pages, which grow with their text. */
  pages: string
  /** Selects the parts of a page that are laid out only when they come near. */
  parts: string
  /** Class of the element that each page stands in. */
  frame: string
}

export const createSheetCopies = (target: HTMLElement, { pages, parts, frame }: SheetLooks): DocumentCopies => {
  let onPaper: PaperPage[] = []

  const measurePage = (page: HTMLElement): PaperPage => {
    const inner = [...page.querySelectorAll<HTMLElement>(parts)]
    for (const element of [page, ...inner]) element.style.setProperty('content-visibility', 'visible')
    const { paddingTop, paddingBottom } = getComputedStyle(page)
    // A page that is as wide as the view keeps its lines on paper, and shrinks or grows as a whole.
    const scale = a4.width / page.offsetWidth
    const paper = {
      width: page.offsetWidth,
      height: a4.height / scale,
      top: Number.parseFloat(paddingTop) + page.clientTop,
      bottom: Number.parseFloat(paddingBottom) + page.clientTop,
      scale,
    }
    const sheets = findSheets(page, [page], paper)
    const heights = inner.map(({ offsetHeight }) => offsetHeight)
    for (const element of [page, ...inner]) element.style.removeProperty('content-visibility')
    // From now on, parts keep their place also while those before them are not laid out.
    for (const [index, part] of inner.entries()) {
      part.style.setProperty('contain-intrinsic-size', `1px ${heights[index]}px`)
    }
    return { page, paper, sheets, textEnd: Number.POSITIVE_INFINITY }
  }
  const measure = () => mapInTurns([...target.querySelectorAll<HTMLElement>(pages)], measurePage)

  const cutPage = (whole: HTMLElement, { sheets }: PaperPage) => {
    const cut: HTMLElement[] = []
    for (const sheet of sheets.slice(1).reverse()) {
      const rest = takeFrom(whole, sheet)
      const next = whole.cloneNode(false) as HTMLElement
      next.append(rest)
      cut.unshift(next)
    }
    return [whole, ...cut].map(content => {
      const sheet = content.ownerDocument.createElement('section')
      sheet.className = frame
      sheet.append(content)
      return sheet
    })
  }

  return {
    async getPrintMaskPages() {
      onPaper = await measure()
      return coverSheets(onPaper)
    },
    async toHtml({ mode }) {
      onPaper = await measure()
      // Elements of another document load nothing while they are copied.
      const file = target.ownerDocument.implementation.createHTMLDocument()
      let sheets = 0
      const markup = await mapInTurns(onPaper, measured => {
        const { page, paper } = measured
        const copy = file.importNode(page, true)
        removeAreas(copy)
        // The line around a sheet leaves its room behind, for the text has to break as it does on screen.
        copy.style.cssText +=
          `;position:static;width:${paper.width}px;min-height:${paper.height}px;margin:0 auto;transform:none;` +
          `content-visibility:visible;border:${page.clientTop}px solid transparent;box-shadow:none;padding:${getComputedStyle(page).padding}`
        for (const part of copy.querySelectorAll<HTMLElement>(parts)) {
          part.style.setProperty('content-visibility', 'visible')
        }
        if (mode === 'export') return `<section class="${frame}">${copy.outerHTML}</section>`
        sheets += measured.sheets.length
        return putOnPaper(measured, cutPage(copy, measured), sheets - measured.sheets.length)
      })
      const styles = [...target.querySelectorAll('style')].map(style => style.outerHTML).join('')
      const breakOff = target.querySelector('[role="alert"]')?.outerHTML ?? ''
      return `${styles}<div class="word-sheets">${markup.join('')}</div>${breakOff}`
    },
    printStyle: () => paperStyle(onPaper),
  }
}
