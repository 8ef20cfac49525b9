// Takes web pages and plain text apart, so that they can be shown in portions.

import { isEndlesslyNested } from '../../codecs/text/css-nesting'
import { escapeHtml } from '../../codecs/text/escape'
import { limitMarks } from '../../codecs/text/marks'
import type { MarkupPiece } from '../markup'

/** Text that is laid out as a whole. */
const longestText = 20_000

/** Texts of a reasonable length, each cut behind a line or at least behind a word. */
function* cutText(text: string) {
  for (let start = 0; start < text.length; ) {
    const limit = start + longestText
    const places = ['\n', ' '].map(space => text.lastIndexOf(space, limit - 1) + 1)
    const end = limit < text.length ? (places.find(place => place > start) ?? limit) : limit
    yield limitMarks(text.slice(start, end))
    start = end
  }
}

export function* piecesOfText(text: string): Generator<MarkupPiece> {
  for (const piece of cutText(text)) yield `<div>${escapeHtml(piece)}</div>`
}

/** Elements within more elements than this vanish, and their contents move up: web views would take ever longer. */
const deepest = 60

/** With more attributes than this, web views take ever longer over each. */
const mostAttributes = 500

/** An element whose attributes would keep the web view busy, or crash it, loses them all. */
const hasBearableAttributes = ({ attributes }: Element) =>
  attributes.length <= mostAttributes && ![...attributes].some(({ value }) => isEndlesslyNested(value))

const attributesOf = (element: Element) =>
  hasBearableAttributes(element)
    ? [...element.attributes].map(({ name, value }) => ` ${name}="${escapeHtml(value)}"`).join('')
    : ''

const isElement = (node: Node): node is Element => node.nodeType === 1
const isText = (node: Node): node is Text => node.nodeType === 3

/** Elements that hold others, or more text than is laid out at once. */
const isTakenApart = (node: Node): node is Element =>
  isElement(node) && (node.firstElementChild !== null || node.textContent!.length > longestText)

function* piecesOfLeaf(node: Node) {
  if (isElement(node)) yield hasBearableAttributes(node) ? node.outerHTML : escapeHtml(node.textContent!)
  else if (isText(node)) for (const piece of cutText(node.data)) yield escapeHtml(piece)
}

/** All that an element holds. */
export function* piecesOfHtml(root: Element): Generator<MarkupPiece> {
  let depth = 0
  for (let node = root.firstChild as Node | null; node; ) {
    if (isTakenApart(node)) {
      if (++depth <= deepest) yield { tag: node.localName, attributes: attributesOf(node) }
      node = node.firstChild
      continue
    }
    yield* piecesOfLeaf(node)
    while (!node!.nextSibling && node!.parentNode !== root) {
      if (depth-- <= deepest) yield null
      node = node!.parentNode
    }
    node = node!.nextSibling
  }
}
