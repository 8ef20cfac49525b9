import { isElement } from './elements'

const patchElement = (live: Element, next: Element) => {
  for (const { name, value } of next.attributes) if (live.getAttribute(name) !== value) live.setAttribute(name, value)
  if (!next.hasAttribute('disabled')) live.removeAttribute('disabled')
  if (isElement(live, 'input')) {
    const { value } = next as HTMLInputElement
    if (live.value !== value) live.value = value
    return
  }
  patchChildren(live, [...next.childNodes])
}

const isAlike = (live: Node, next: Node) =>
  live.nodeName === next.nodeName &&
  ['class', 'data-viewer-toolbar-key'].every(
    name => (live as Partial<Element>).getAttribute?.(name) === (next as Partial<Element>).getAttribute?.(name),
  )

/**
 * Makes an element's children look like newly built ones, and keeps every control that is still there: with it stay its
 * focus, a word being typed and what a screen reader follows. Listeners of a kept control stay too.
 */
export const patchChildren = (parent: Element, children: readonly Node[]) => {
  const live = [...parent.childNodes]
  const isSameSet = live.length === children.length && live.every((node, index) => isAlike(node, children[index]))
  if (!isSameSet) return parent.replaceChildren(...children)
  for (const [index, node] of live.entries()) {
    const next = children[index]
    if (next.nodeType === 1) patchElement(node as Element, next as Element)
    else if (node.nodeValue !== next.nodeValue) node.nodeValue = next.nodeValue
  }
}
