/** The element around this one, across the borders of shadow trees. */
const enclosingElement = (element: Element): Element | undefined =>
  element.parentElement ?? (element.getRootNode() as Partial<ShadowRoot>).host

/** The element itself and all around it, the nearest first. */
export const elementsAround = (element: Element) => {
  const chain: Element[] = []
  for (let next: Element | undefined = element; next; next = enclosingElement(next)) chain.push(next)
  return chain
}

/** The tree that holds an element, then those around it: shadow roots and, last, the document. */
export const treesAround = (element: Element) => [...new Set(elementsAround(element).map(each => each.getRootNode()))]

/** The open shadow trees of an element and of everything below it. */
export const shadowTreesBelow = (root: ParentNode & Node) => {
  const trees: ShadowRoot[] = []
  const walker = (root.ownerDocument ?? (root as Document)).createTreeWalker(root, NodeFilter.SHOW_ELEMENT)
  for (let node: Node | null = root; node; node = walker.nextNode()) {
    const { shadowRoot } = node as Element
    if (shadowRoot) trees.push(shadowRoot)
  }
  return trees
}
