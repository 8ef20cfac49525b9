/**
 * Measures elements without making a view lay out the pages that it leaves for later: whatever stands on one of those gets
 * the box of its page.
 */
export const createBoxReader = (root: Element) => {
  const { innerHeight = 0 } = root.ownerDocument.defaultView ?? {}
  /** The far page that each element stands on, if any. */
  const farPages = new Map<Element | null, Element | undefined>()

  const isFarPage = (element: Element) => {
    if (getComputedStyle(element).contentVisibility !== 'auto') return false
    const { top, bottom } = element.getBoundingClientRect()
    return bottom < 0 || top > innerHeight
  }
  const findFarPage = (element: Element) => {
    const unknown: Element[] = []
    let around = element.parentElement
    for (; around && around !== root && !farPages.has(around); around = around.parentElement) unknown.push(around)
    let page = farPages.get(around)
    // From the outside in: asking what lies on a far page would lay it out.
    for (const next of unknown.reverse()) {
      if (!page && isFarPage(next)) page = next
      farPages.set(next, page)
    }
    return page
  }
  return (element: Element) => (findFarPage(element) ?? element).getBoundingClientRect()
}
