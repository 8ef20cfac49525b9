// Markup in pieces. A document may be handed over between any two of them, also while elements are open.

import { type MarkupPortion, restAttribute } from './model'

export interface OpenTag {
  tag: string
  /** With the blank before each. */
  attributes: string
  /** Markup at its beginning that it needs again where it goes on in another element. */
  head?: string
}

/** Finished markup, an element that begins, or `null` for the end of the latest one. */
export type MarkupPiece = string | OpenTag | null

export function* element(tag: string, attributes: string, content: Iterable<MarkupPiece>): Generator<MarkupPiece> {
  yield { tag, attributes }
  yield* content
  yield null
}

const startOf = ({ tag, attributes }: OpenTag, rest = '') => `<${tag}${rest}${attributes}>`
const endOf = ({ tag }: OpenTag) => `</${tag}>`

interface PortionSizes {
  first: number
  next: number
}

/** Letters of markup; a page takes some 5000. The first portion is small, so that there is soon something to read. */
const portionSizes: PortionSizes = { first: 10_000, next: 20_000 }

/** What one document may show: some 5000 pages. */
const mostLetters = 25_000_000

/** Where a portion may end without anybody seeing it. */
const endsBlock = /(?:<\/(?:p|div|h[1-6]|pre|blockquote|li|[uod]l|d[dt]|t[drh]|tbody|table|section)|<br)>\s*$/

/** Elements that hold such blocks. */
const holdsBlocks = /^(?:div|blockquote|li|[uod]l|dd|t[drh]|thead|tbody|table|section|center)$/

/** A text that never ends is cut all the same, and goes on in a paragraph of its own: each is laid out as a whole. */
const patience = 50_000

/** A longer table goes on in another one: each is laid out as a whole. */
const longestTable = 500_000

/** Puts pieces together. What is open at the end of a portion is closed there, and goes on in the next one. */
export function* joinPieces(pieces: Iterable<MarkupPiece>, sizes: PortionSizes): Generator<string> {
  const open: OpenTag[] = []
  let html = ''
  let size = sizes.first
  let tableLength = 0
  let lastTable: OpenTag | undefined
  for (const piece of pieces) {
    if (typeof piece === 'string') html += piece
    else if (piece) {
      open.push(piece)
      html += startOf(piece) + (piece.head ?? '')
    } else html += endOf(open.pop()!)
    // A table that is to go on in another one ends with a row if it can.
    const isLate = tableLength + html.length > longestTable && open.some(({ tag }) => tag === 'tr')
    const isGood = html.length >= size && !isLate && endsBlock.test(html.slice(-20))
    if (!isGood && html.length < size + patience) continue
    yield html + [...open].reverse().map(endOf).join('')
    const table = open.findIndex(({ tag }) => tag === 'table')
    tableLength = table < 0 ? 0 : html.length + (open[table] === lastTable ? tableLength : 0)
    lastTable = open[table]
    const text = open.findIndex(({ tag }) => !holdsBlocks.test(tag))
    let kept = isGood ? open.length : text < 0 ? open.length - 1 : text
    if (tableLength > longestTable) [kept, tableLength] = [table, 0]
    html = open
      .map((tag, index) => (index < kept ? startOf(tag, ` ${restAttribute}=""`) : startOf(tag) + (tag.head ?? '')))
      .join('')
    size = html.length + sizes.next
  }
  yield html
}

/** The portions in which a document is handed over. */
export function* portionsOf(pieces: Iterable<MarkupPiece>): Generator<MarkupPortion> {
  let left = mostLetters
  for (const html of joinPieces(pieces, portionSizes)) {
    yield { html }
    left -= html.length
    if (left < 0) return yield { html: '', isCut: true }
  }
}
