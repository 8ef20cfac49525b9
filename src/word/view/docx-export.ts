// How a DOCX document leaves the viewer: as the long pages that readers see, or on sheets of paper.

import { mapInTurns } from '../../viewer'
import type { DocumentCopies } from './copies'
import {
  completeRenderedDocument,
  type DocxConverterOptions,
  disposeRenderedDocument,
  renderAsync,
  renderedFonts,
} from './docx-converter'
import { docxPaperHtml, measureDocxPaper } from './docx-paper'
import { coverSheets, type PaperPage, paperStyle } from './paper-copy'

/** The styles of a document's pages, without those that fit them to the view. */
const stylesOf = (target: HTMLElement) =>
  [...target.querySelectorAll('style')]
    .filter(({ textContent }) => !textContent!.includes('.docx-fit-viewer'))
    .map(style => style.outerHTML)
    .join('')

/** What the view says below a document that is damaged further on. */
const breakOffIn = (target: HTMLElement) => target.querySelector('.docx-wrapper > [role="alert"]')?.outerHTML ?? ''

/** The pages at their real size, one below the other. */
const docxFileHtml = async (target: HTMLElement) => {
  // Elements of another document load nothing while they are copied.
  const file = target.ownerDocument.implementation.createHTMLDocument()
  const pages = await mapInTurns([...target.querySelectorAll('section.docx')], page => {
    const copy = file.importNode(page, true) as HTMLElement
    copy.style.cssText += ';transform:none;margin:0 auto 18px;break-after:page'
    return copy.outerHTML
  })
  return `<div class="docx-print-document">${pages.join('')}</div>`
}

/** Calls back with the document in the colours of paper, drawn once more where nobody sees it. */
const withLightPages = async <Result>(
  bytes: ArrayBuffer,
  target: HTMLElement,
  options: Partial<DocxConverterOptions>,
  use: (light: HTMLElement) => Promise<Result>,
) => {
  const page = target.ownerDocument
  const holder = page.createElement('div')
  holder.style.cssText = 'position:fixed;top:0;left:0;width:0;height:0;overflow:hidden;visibility:hidden'
  // In a tree of its own, its styles reach nothing else.
  const light = holder.attachShadow({ mode: 'open' }).appendChild(page.createElement('div'))
  page.body.append(holder)
  try {
    const whole = { darkMode: false, renderPageBatchSize: Number.MAX_SAFE_INTEGER, progress: undefined }
    await renderAsync(bytes, light, undefined, { ...options, ...whole })
    await completeRenderedDocument(light)
    // Its own pictures go with it; those of the view are the same.
    const pictures = target.querySelectorAll('img')
    for (const [index, picture] of light.querySelectorAll('img').entries()) {
      picture.src = pictures[index]?.src ?? ''
    }
    return await use(light)
  } finally {
    disposeRenderedDocument(light)
    holder.remove()
  }
}

export const createDocxCopies = (
  bytes: ArrayBuffer,
  target: HTMLElement,
  options: Partial<DocxConverterOptions>,
): DocumentCopies => {
  let onPaper: PaperPage[] = []
  return {
    async getPrintMaskPages() {
      onPaper = await measureDocxPaper(target)
      return coverSheets(onPaper)
    },
    async toHtml({ mode, createUrl }) {
      const fonts = renderedFonts(target, createUrl)
      const breakOff = breakOffIn(target)
      if (mode === 'export') return fonts + stylesOf(target) + (await docxFileHtml(target)) + breakOff
      onPaper = await measureDocxPaper(target)
      const write = async (looks: HTMLElement) =>
        fonts + stylesOf(looks) + (await docxPaperHtml(onPaper, looks)) + breakOff
      return options.darkMode ? withLightPages(bytes, target, options, write) : write(target)
    },
    printStyle: () => paperStyle(onPaper),
  }
}
