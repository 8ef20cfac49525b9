import { waitForPaint } from '../../viewer'

/** Pages on the way to a far place get their height only when they come near, which moves the place. */
const rounds = 3

const scrollTo = async (place: Element) => {
  for (let round = 0; round < rounds && place.isConnected; round++) {
    place.scrollIntoView({ block: 'start' })
    await waitForPaint()
  }
}

/**
 * Lets links within a document scroll to their target. In a shadow root the web view would change the page's address and
 * find nothing. Answers how to stop.
 */
export const followInnerLinks = (target: HTMLElement) => {
  const follow = (event: MouseEvent) => {
    const link = (event.target as Element).closest?.('a[href^="#"]')
    if (!link) return
    event.preventDefault()
    const name = CSS.escape(link.getAttribute('href')!.slice(1))
    const place = target.querySelector(`[id="${name}"]`) ?? target.querySelector(`a[name="${name}"]`)
    if (place) void scrollTo(place)
  }
  target.addEventListener('click', follow)
  return () => target.removeEventListener('click', follow)
}
