import type { PageElement, PageNode } from '../model'

const lineHeight = 20
const letterWidth = 7

/** Width of a node's text on one line; East Asian characters take twice the room. */
const textWidth = (node: PageNode): number =>
  typeof node === 'string'
    ? (node.length + (node.match(/[\u2e80-\uffdf]/g)?.length ?? 0)) * letterWidth
    : (node.children ?? []).reduce((sum: number, child) => sum + textWidth(child), 0)

/** Height that pictures and boxes in a node name. */
const givenHeight = (node: PageNode): number => {
  if (typeof node === 'string') return 0
  const own = Number(/(?:^|;)(?:min-)?height:([\d.]+)px/.exec(node.attributes?.style ?? '')?.[1] ?? 0)
  return own || (node.children ?? []).reduce((most: number, child) => Math.max(most, givenHeight(child)), 0)
}

const isElement = (node: PageNode): node is PageElement => typeof node !== 'string'

/** Roughly how high a paragraph or table will be in a column: good enough to tell when a sheet of paper is full. */
export const estimateHeight = (node: PageNode, width: number): number => {
  if (!isElement(node)) return 0
  const children = (node.children ?? []).filter(isElement)
  const sum = (nodes: PageElement[], room: number) =>
    nodes.reduce((total, child) => total + estimateHeight(child, room), 0)
  if (node.tag === 'table' || node.tag === 'tbody') return sum(children, width)
  if (node.tag === 'tr')
    return children.reduce(
      (most, cell) => Math.max(most, sum((cell.children ?? []).filter(isElement), width / children.length)),
      lineHeight,
    )
  return Math.max(givenHeight(node), lineHeight * Math.max(1, Math.ceil(textWidth(node) / Math.max(width, 1))))
}
