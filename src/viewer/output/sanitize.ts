// Cleans whole documents on their way out of the viewer, without blocking the page over a long one.

import { documentSanitizerPolicy } from '../sanitizer/sanitize'
import { giveTurn, mapInTurns } from '../surface/paint'
import { createExportSanitizer } from './export-sanitizer'
import { blobOfDataUrl } from './picture-data'
import { takeOutPieces } from './pieces'

/** Adds the declarations of charset and viewport that a head lacks. */
export const ensureExportHeadMeta = (root: HTMLElement) => {
  const head = root.querySelector('head')
  if (!head) return root
  const addMeta = (name: string, value: string) => {
    const meta = root.ownerDocument.createElement('meta')
    meta.setAttribute(name, value)
    return meta
  }
  let charset = head.querySelector('meta[charset]')
  if (!charset) head.prepend((charset = addMeta('charset', 'utf-8')))
  if (head.querySelector('meta[name="viewport"]')) return root
  const viewport = addMeta('name', 'viewport')
  viewport.setAttribute('content', 'width=device-width,initial-scale=1')
  charset.after(viewport)
  return root
}

const createBlankRoot = (page: Document) => {
  const root = page.implementation.createHTMLDocument().documentElement
  const charset = page.createElement('meta')
  charset.setAttribute('charset', 'utf-8')
  root.lang = 'en'
  root.querySelector('head')!.replaceChildren(charset)
  return root
}

/** What may be cleaned apart from its children: the sanitizer judges them the same wherever they stand. */
const divisible = 'div,main,section,article,table,tbody,ul,ol'

type CreateUrl = (picture: Blob) => string

/** The cleaned root of a document; undefined where nothing can clean it. */
const cleanDocument = async (markup: string, page: Document, createUrl: CreateUrl) => {
  const sanitizer = createExportSanitizer(page)
  const view = page.defaultView as (Window & typeof globalThis) | null
  if (!sanitizer || !view) return undefined
  const policy = documentSanitizerPolicy(view) as { createHTML(text: string): string } | undefined
  await giveTurn()
  const parsed = new view.DOMParser().parseFromString(policy?.createHTML(markup) ?? markup, 'text/html')
  await giveTurn()

  // The sanitizer takes drawings out of pictures when it sees their data, but there they are harmless.
  for (const image of parsed.querySelectorAll<HTMLImageElement>('img[src^="data:image/svg+xml" i]')) {
    const drawing = blobOfDataUrl(image.src)
    if (drawing) image.src = createUrl(drawing)
  }

  const { pieces, places } = takeOutPieces(parsed.body, divisible)
  sanitizer.sanitize(parsed.documentElement)
  await giveTurn()

  await mapInTurns(pieces, piece => {
    const holder = parsed.createElement('div')
    const cleaned = new Map(piece.map(element => [element, holder.appendChild(parsed.createElement('div'))]))
    for (const [element, box] of cleaned) box.append(element)
    sanitizer.sanitize(holder)
    // Of an element that may not leave, such as a form, its content stays.
    for (const [element, box] of cleaned) places.get(element)!.replaceWith(...box.childNodes)
  })
  return parsed.documentElement
}

/**
 * The cleaned root element of a document; a blank one where nothing can clean it. `createUrl` makes addresses that last as
 * long as the document.
 */
export const sanitizePaxelExportDocumentDom = async (
  markup: string,
  page: Document,
  createUrl: CreateUrl,
): Promise<HTMLElement> => {
  const root = await cleanDocument(markup, page, createUrl)
  return root?.localName === 'html' ? ensureExportHeadMeta(root) : createBlankRoot(page)
}
