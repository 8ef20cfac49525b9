// How documents leave the viewer that are shown as white A4 sheets.

import { mapInTurns } from '../../viewer'
import type { DocumentCopies } from './copies'
import { findSheets, takeFrom } from './paper'
import { coverSheets, type PaperPage, paperStyle, putOnPaper, removeAreas } from './paper-copy'

const measurePage = (page: HTMLElement): PaperPage => {
  const { paddingTop, paddingBottom } = getComputedStyle(page)
  const [top, bottom] = [paddingTop, paddingBottom].map(space => Number.parseFloat(space) + page.clientTop) as [
    number,
    number,
  ]
  const paper = { width: 794, height: 1123, top, bottom }
  page.dataset.zelvoWhole = ''
  const sheets = findSheets(page, [page], paper)
  const parts = sheets.length > 1 ? [...page.querySelectorAll<HTMLElement>('.zelvo-part')] : []
  const heights = parts.map(part => part.offsetHeight)
  delete page.dataset.zelvoWhole
  // From now on, text keeps its place also while what stands before it is not laid out.
  for (const [index, part] of parts.entries()) {
    part.style.setProperty('contain-intrinsic-size', `1px ${heights[index]}px`)
  }
  return { page, paper, sheets, textEnd: Number.POSITIVE_INFINITY }
}

export const createSheetCopies = (target: HTMLElement): DocumentCopies => {
  let onPaper: PaperPage[] = []
  const measure = () => mapInTurns([...target.querySelectorAll<HTMLElement>('.zelvo-page > .zelvo-root')], measurePage)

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
      sheet.className = 'zelvo-page'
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
      const pages = await mapInTurns(onPaper, measured => {
        const copy = file.importNode(measured.page, true)
        removeAreas(copy)
        // The line around a sheet leaves its room behind, for the text has to break as it does on screen.
        copy.style.cssText +=
          ';position:static;width:794px;min-height:1123px;margin:0 auto;border:1px solid transparent;box-shadow:none;' +
          `transform:none;padding:${getComputedStyle(measured.page).padding}`
        if (mode === 'export') return `<section class="zelvo-page">${copy.outerHTML}</section>`
        sheets += measured.sheets.length
        return putOnPaper(measured, cutPage(copy, measured), sheets - measured.sheets.length)
      })
      const styles = target.querySelector('style[data-zelvo]')!.outerHTML
      const breakOff = target.querySelector('.zelvo-stage > [role="alert"]')?.outerHTML ?? ''
      return `${styles}<div class="zelvo-stage">${pages.join('')}</div>${breakOff}`
    },
    printStyle: () => paperStyle(onPaper),
  }
}
