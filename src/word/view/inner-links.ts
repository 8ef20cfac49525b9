/**
 * Lets links within a document scroll to their target. In a shadow root the web view would change the page's address and
 * find nothing. Answers how to stop.
 */
export const followInnerLinks = (target: HTMLElement) => {
  const follow = (event: MouseEvent) => {
    const link = (event.target as Element).closest?.('a[href^="#"]')
    if (!link) return
    event.preventDefault()
    const name = link.getAttribute('href')!.slice(1)
    target.querySelector(`[id="${CSS.escape(name)}"]`)?.scrollIntoView({ block: 'start' })
  }
  target.addEventListener('click', follow)
  return () => target.removeEventListener('click', follow)
}
