/**
 * The scroll position at which an element's top meets that of the container around it, whatever transforms scale them;
 * undefined where it can't be told. Not limited to the scroll range.
 */
export const scrollTopOf = (container: HTMLElement, element: Element | null | undefined) => {
  if (!element || !container.contains(element) || !container.clientHeight) return undefined
  const outer = container.getBoundingClientRect()
  const inner = element.getBoundingClientRect()
  const ratio = container.offsetHeight ? outer.height / container.offsetHeight : 1
  if (!Number.isFinite(ratio) || ratio <= 0 || !inner.height) return undefined
  return container.scrollTop + (inner.top - outer.top) / ratio - container.clientTop
}

/** Scrolls a container so that an element inside starts at its top. Answers whether that could be done. */
export const scrollElementToTop = (container: HTMLElement, element: Element | null | undefined) => {
  const top = scrollTopOf(container, element)
  if (top === undefined) return false
  container.scrollTop = Math.min(Math.max(top, 0), container.scrollHeight - container.clientHeight)
  return true
}
