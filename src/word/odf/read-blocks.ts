// The texts of OpenDocument packages, without their looks.

import { openZip } from '../../codecs/packages/zip'
import { limitMarks } from '../../codecs/text/marks'
import { parseXml, type XmlElement } from '../../codecs/text/xml'

/** Some paragraphs in the order of the document. */
export interface OdfBlocks {
  /** They stand on a page of their own, and not with the ones before. */
  beginsPage: boolean
  texts: string[]
  /** More than a page can hold would follow. */
  isCut?: boolean
}

/** Why a package can't be read. */
export type OdfFailure = 'missing' | 'damaged'

const fail = (reason: OdfFailure): never => {
  throw new Error(reason)
}

/** No text that a page can show is larger unpacked. */
const largestContent = 64 * 1024 * 1024

const readContent = (bytes: ArrayBuffer) => {
  try {
    return openZip(bytes).text('content.xml', largestContent)
  } catch {
    return fail('damaged')
  }
}

/** What stands between words without being text, and paragraphs in notes and boxes, which are shown by themselves. */
const separators = new Set(['text:s', 'text:tab', 'text:line-break', 'text:p', 'text:h'])

const textOf = (element: XmlElement): string =>
  element.children
    .map(child => {
      if (typeof child === 'string') return child
      // A comment stands in the middle of the words that it is about. Its own paragraphs are shown by themselves.
      if (child.name === 'office:annotation') return ''
      return separators.has(child.name) ? ' ' : textOf(child)
    })
    .join('')

/** What one document may show: some 5000 printed pages. */
const most = { pages: 5000, texts: 200_000, letters: 20_000_000 }

/** A longer paragraph goes on in another one: the web view lays out each as a whole. */
const longestText = 20_000

const cutText = (text: string) => {
  const pieces: string[] = []
  let start = 0
  while (text.length - start > longestText) {
    const space = text.lastIndexOf(' ', start + longestText)
    const end = space > start ? space : start + longestText
    pieces.push(text.slice(start, end))
    start = space > start ? end + 1 : end
  }
  pieces.push(text.slice(start))
  return pieces
}

/** Gathers the texts of a document in the order of their elements. */
const createCollector = (isPresentation: boolean) => {
  const pages: string[][] = isPresentation ? [] : [[]]
  const left = { ...most }
  const isFull = () => Math.min(left.pages, left.texts, left.letters) < 0
  const addText = (element: XmlElement) => {
    const text = textOf(element).replace(/\s+/g, ' ').trim()
    if (!text) return
    for (const piece of cutText(limitMarks(text))) {
      left.texts--
      left.letters -= piece.length
      if (!isFull()) pages[pages.length - 1]?.push(piece)
    }
  }
  const collect = (element: XmlElement) => {
    // Deleted text is kept apart from the text that it was taken out of.
    if (isFull() || element.name === 'text:tracked-changes') return
    if (isPresentation && element.name === 'draw:page') {
      left.pages--
      if (!isFull()) pages.push([])
    }
    if (element.name === 'text:p' || (element.name === 'text:h' && !isPresentation)) addText(element)
    for (const child of element.children) if (typeof child !== 'string') collect(child)
  }
  return { pages, collect, isFull }
}

/** What stands right below one of these is read as soon as it ends. */
const bodies = new Set(['office:text', 'office:presentation'])

/** What is handed over together, and laid out together. The first portion is small, so that there is something to read. */
const portions = { first: { texts: 50, letters: 20_000 }, next: { texts: 1000, letters: 100_000 } }

/** The texts of a page in portions; a page without texts gives an empty one. */
function* portionsOf(page: string[], isFirst: boolean) {
  let size = isFirst ? portions.first : portions.next
  let texts: string[] = []
  let letters = 0
  for (const text of page) {
    if (texts.length >= size.texts || letters >= size.letters) {
      yield texts
      texts = []
      letters = 0
      size = portions.next
    }
    texts.push(text)
    letters += text.length
  }
  yield texts
}

/**
 * The texts piece by piece: on one page for a text document, on one for each slide of a presentation. Throws an
 * `OdfFailure` as its message.
 */
export function* readOdfBlocks(bytes: ArrayBuffer, kind: string): Generator<OdfBlocks> {
  const content = readContent(bytes)
  if (!content) return fail('missing')
  const { pages, collect, isFull } = createCollector(kind === 'odp')
  const take = (element: XmlElement, { name }: XmlElement) => {
    if (bodies.has(name)) collect(element)
    return bodies.has(name)
  }
  let rest: XmlElement
  try {
    rest = parseXml(content, undefined, { keepsSpace: true, take })
  } catch {
    return fail('damaged')
  }
  collect(rest)

  for (const [number, page] of pages.entries()) {
    let beginsPage = true
    for (const texts of portionsOf(page, number === 0)) {
      yield { beginsPage, texts }
      beginsPage = false
    }
  }
  if (isFull()) yield { beginsPage: false, texts: [], isCut: true }
}
