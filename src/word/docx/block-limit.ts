import type { PageNode } from '../model'

/** The web view lays out a paragraph or table as a whole, so none may be larger than it takes in at once. */
const mostNodes = 100_000
const mostLetters = 500_000

/** The same block up to what can be laid out at once; an ellipsis stands for the rest. */
export const limitBlock = (block: PageNode): PageNode => {
  let [nodes, letters] = [mostNodes, mostLetters]
  const limit = (node: PageNode): PageNode => {
    nodes--
    if (typeof node === 'string') {
      const text = node.length > letters ? `${node.slice(0, letters)}…` : node
      letters -= node.length
      return text
    }
    if (!node.children) return node
    const children: PageNode[] = []
    for (const child of node.children) {
      if (nodes <= 0 || letters < 0) break
      children.push(limit(child))
    }
    return { ...node, children }
  }
  const limited = limit(block)
  return nodes <= 0 || letters < 0 ? limited : block
}
