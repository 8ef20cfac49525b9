// Fills a window with a document for paper.

import { giveTurn, mapInTurns, waitForPaint } from '../surface/paint'
import { buildPaxelRenderedDomDocument, type CopyRequest } from './document'
import { takeOutPieces } from './pieces'
import { waitForFonts, waitForImage, waitForImages } from './snapshot'

/** A moment is enough, unless the machine is busy. */
const patience = 10_000

const patienceForPictures = 1500

const isStandard = ({ document }: Window) => document.compatMode === 'CSS1Compat'

/**
 * A new window is blank and in quirks mode, in which browsers overlook paper sizes; a blank page with a doctype replaces
 * it.
 */
export const ensurePrintWindowStandardsMode = async (view: Window) => {
  if (isStandard(view)) return
  const { Blob, URL } = view as Window & typeof globalThis
  const blank = '<!doctype html><html lang="en"><head><meta charset="utf-8"></head><body></body></html>'
  const url = URL.createObjectURL(new Blob([blank], { type: 'text/html;charset=utf-8' }))
  try {
    view.location.replace(url)
    // The window's own events go with the page that is replaced, and timers of a page behind a window are slow: a new
    // page comes sooner than one of them.
    const start = Date.now()
    while (!(isStandard(view) && view.document.readyState === 'complete')) {
      if (Date.now() - start > patience) throw new Error('Unable to initialize the print window in standards mode.')
      await (Date.now() - start < 300 ? giveTurn() : new Promise(resolve => setTimeout(resolve, 50)))
    }
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** Puts a document's root in place of that of a window's page. */
export const adoptPrintDocument = (page: Document, root: HTMLElement) => {
  const copy = page.adoptNode(root)
  if (page.documentElement) page.documentElement.replaceWith(copy)
  else page.append(copy)
  if (!page.doctype) page.documentElement.before(page.implementation.createDocumentType('html', '', ''))
}

/** Resolves when a window has painted all that it shows, or has taken too long for some of it. */
export const waitForPrintWindow = async (view: Window) => {
  const page = view.document
  if (page.readyState !== 'complete') {
    await new Promise<void>(resolve => {
      view.addEventListener('load', () => resolve(), { once: true })
      view.setTimeout(resolve, 1200)
    })
  }
  await Promise.all([waitForImages(page, patienceForPictures), waitForFonts(page, patienceForPictures)])
  await waitForPaint(view)
}

/**
 * Takes the content out of a copy. The answer puts it back piece by piece and lets the window lay out each at once: it
 * shares its thread with the page, which hundreds of sheets would block.
 */
const holdBackContent = (root: HTMLElement) => {
  const content = root.querySelector('.viewer-export-content') ?? root.querySelector('body')!
  // A table would be laid out anew for each of its pieces.
  const { pieces, places } = takeOutPieces(content, 'div,section,article')
  return () =>
    mapInTurns(pieces, piece => {
      for (const element of piece) places.get(element)!.replaceWith(element)
      root.getBoundingClientRect()
    })
}

const picturesAtOnce = 20

/**
 * Takes the pictures out of a copy. The answer puts them back, a few at a time, and gives back the address of each that
 * is there: from then on the window holds it by itself. Hundreds of pictures would take their room twice.
 */
const holdBackPictures = (root: ParentNode, release: (url: string) => void) => {
  const pictures = [...root.querySelectorAll<HTMLImageElement>('img[src^="blob:"]')].map(image => {
    const { src } = image
    image.removeAttribute('src')
    return { image, src }
  })
  return async () => {
    for (let first = 0; first < pictures.length; first += picturesAtOnce) {
      const load = async ({ image, src }: (typeof pictures)[number]) => {
        image.src = src
        await waitForImage(image, patienceForPictures)
        if (image.complete) release(src)
      }
      await Promise.all(pictures.slice(first, first + picturesAtOnce).map(load))
    }
  }
}

/** Shows a copy of the document in a window, ready to be printed. */
export const fillPrintWindow = async (view: Window, copy: Omit<CopyRequest, 'mode'>) => {
  const { root, release } = await buildPaxelRenderedDomDocument({ ...copy, mode: 'print' })
  try {
    const showPictures = holdBackPictures(root, release)
    const showContent = holdBackContent(root)
    await ensurePrintWindowStandardsMode(view)
    adoptPrintDocument(view.document, root)
    view.addEventListener('pagehide', () => release(), { once: true })
    view.focus()
    await showContent()
    await showPictures()
    await waitForPrintWindow(view)
  } catch (error) {
    release()
    throw error
  }
}
