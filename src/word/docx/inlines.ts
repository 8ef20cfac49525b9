// Pieces of text, as a paragraph gathers them, and the elements that they end up in.

import type { PageElement, PageNode } from '../model'
import type { Color } from './colors'
import type { DocumentContext } from './context'
import { inheritedCss, ownCss } from './run-css'
import { type RunFormat, sizeOf } from './run-format'

export type Revision = 'ins' | 'del'

export interface Inline {
  node: PageNode
  format: RunFormat
  link?: string | undefined
  revision?: Revision | undefined
  /** A page or column ends here; the node is empty. */
  breaks?: 'page' | 'column'
}

/** Neighbours for which the key is the same, together. */
const group = <Item, Key>(items: Item[], keyOf: (item: Item) => Key) => {
  const groups: { key: Key; items: Item[] }[] = []
  for (const item of items) {
    const key = keyOf(item)
    const last = groups[groups.length - 1]
    if (last && last.key === key) last.items.push(item)
    else groups.push({ key, items: [item] })
  }
  return groups
}

/** Strings that meet become one, so that words stay whole. */
const joinText = (nodes: PageNode[]) => {
  const joined: PageNode[] = []
  for (const node of nodes) {
    const last = joined[joined.length - 1]
    if (typeof node === 'string' && typeof last === 'string') joined[joined.length - 1] = last + node
    else joined.push(node)
  }
  return joined
}

const linkElement = (href: string, children: PageNode[]): PageElement => {
  const outside = href.startsWith('#') ? undefined : { target: '_blank', rel: 'noopener noreferrer' }
  return { tag: 'a', attributes: { href, ...outside }, children }
}

/** Whether a piece takes no room, as the place that a link leads to. */
export const isBare = ({ node }: Inline) =>
  typeof node === 'string' ? node === '' : node.tag === 'span' && !node.children && node.attributes?.id !== undefined

/** The format that a paragraph takes itself, so that its lines are no higher than their text. */
export const smallestFormat = (inlines: Inline[], mark: RunFormat) => {
  const texts = inlines.filter(inline => !isBare(inline) && !inline.breaks)
  if (!texts.length) return mark
  return texts.reduce(
    (smallest, { format }) => (sizeOf(format) < sizeOf(smallest) ? format : smallest),
    texts[0].format,
  )
}

/** Elements for the pieces in a paragraph whose own CSS is `inherited`. */
export const assembleInlines = (
  inlines: Inline[],
  inherited: string,
  context: DocumentContext,
  around: Color | undefined,
): PageNode[] => {
  const classOf = ({ format, node }: Inline) => {
    const own = ownCss(format, context)
    const css = inheritedCss(format, context, around)
    if (!own && (css === inherited || (typeof node !== 'string' && !node.children))) return ''
    return context.rules.classFor(css === inherited ? own : css + own)
  }
  const runsOf = (pieces: Inline[]) =>
    group(pieces, classOf).flatMap(({ key, items }): PageNode[] => {
      const children = joinText(items.map(({ node }) => node))
      return key ? [{ tag: 'span', attributes: { class: key }, children }] : children
    })
  const revisionsOf = (pieces: Inline[]): PageNode[] =>
    group(pieces, ({ revision }) => revision).flatMap(({ key, items }): PageNode[] =>
      key ? [{ tag: key, children: runsOf(items) }] : runsOf(items),
    )
  return joinText(
    group(inlines, ({ link }) => link).flatMap(({ key, items }): PageNode[] =>
      key ? [linkElement(key, revisionsOf(items))] : revisionsOf(items),
    ),
  )
}
