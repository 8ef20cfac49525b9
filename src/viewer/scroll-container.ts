const scrollingOverflow = ['auto', 'scroll', 'overlay']

const scrollRange = (element: Element) => element.scrollHeight - element.clientHeight

const isScrollableElement = (element: Element) => {
  if (scrollRange(element) <= 2) return false
  const style = element.ownerDocument.defaultView?.getComputedStyle(element)
  return style !== undefined && scrollingOverflow.includes(style.overflowY || style.overflow)
}

/** The element around this one, across the borders of shadow trees. */
const enclosing = (element: Element) => element.parentElement ?? (element.getRootNode() as Partial<ShadowRoot>).host

/**
 * The element that scrolls a document: the marked one, the root, the one below it that scrolls farthest, or the nearest
 * around it (the shell scrolls presentations). Undefined only without a root.
 */
export const findScrollContainer = (root: Element | null | undefined): Element | undefined => {
  if (!root) return undefined
  const preferred = root.querySelector('[data-viewer-scroll-container], .pdf-wrapper')
  if (preferred && isScrollableElement(preferred)) return preferred
  if (isScrollableElement(root)) return root
  let farthest: Element | undefined
  for (const element of root.querySelectorAll('div, section, article, pre')) {
    if (scrollRange(element) > (farthest ? scrollRange(farthest) : 2) && isScrollableElement(element))
      farthest = element
  }
  if (farthest) return farthest
  for (let element = enclosing(root); element; element = enclosing(element)) {
    if (isScrollableElement(element)) return element
  }
  return preferred ?? root
}
