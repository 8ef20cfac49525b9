// What keys and clicks do to a presentation that is shown.

interface ControlSettings {
  root: HTMLElement
  hasPresentation(): boolean
  isPlayback(): boolean
  advance(): void
  previous(): void
  first(): void
  last(): void
  stopPlayback(): void
  /** Follows a link within the presentation; false when it leads nowhere. */
  followLink(href: string): boolean
  playMedia(id: number, event: Event): void
}

const editable = 'input, textarea, select, button, audio, video, [contenteditable="true"]'

const isWithin = ({ target }: Event, selector: string) => (target as Element).closest(selector) !== null

/**
 * Reads the attribute as written, because the href property would give a resolved address or, in
 * SVG, an object, and the "#slidor-" comparisons would fail. Links in SVG may carry only
 * xlink:href.
 */
const hrefOf = (link: Element) => link.getAttribute('href') ?? link.getAttribute('xlink:href') ?? ''

/** Listens until the answer is called. */
export const listenToControls = (settings: ControlSettings) => {
  const { root, hasPresentation, isPlayback, advance, previous, first, last, stopPlayback } = settings
  const keys: Record<string, (() => void) | undefined> = {
    ArrowRight: advance,
    ArrowDown: advance,
    PageDown: advance,
    ' ': advance,
    ArrowLeft: previous,
    ArrowUp: previous,
    PageUp: previous,
    Home: first,
    End: last,
  }
  const onKey = (event: KeyboardEvent) => {
    const { key, altKey, ctrlKey, metaKey } = event
    // Combinations such as Alt+ArrowLeft stay with the browser, and keys pressed in a field, a
    // button or a link stay with that element.
    if (!hasPresentation() || altKey || ctrlKey || metaKey || isWithin(event, `${editable}, a`)) return
    if (key === 'Escape') return stopPlayback()
    const act = keys[key]
    if (!act) return
    event.preventDefault()
    act()
  }

  const onLink = (href: string, event: Event) => {
    // followLink has the first say. What it refuses is handled here only if it begins with
    // "#slidor-"; other addresses keep the browser's default.
    if (settings.followLink(href)) return event.preventDefault()
    if (!href.startsWith('#slidor-')) return
    event.preventDefault()
    // "#slidor-media=12" gives "12"; without a match the empty array leaves mediaId undefined.
    const [, mediaId] = /^#slidor-media=(\d+)$/.exec(href) ?? []
    if (mediaId) settings.playMedia(Number(mediaId), event)
    else if (href === '#slidor-end') stopPlayback()
  }
  const onClick = (event: MouseEvent) => {
    const { target, altKey, ctrlKey, metaKey, shiftKey } = event
    if (!hasPresentation() || altKey || ctrlKey || metaKey || shiftKey) return
    const link = (target as Element).closest('a')
    // A click on a link never advances as well, even when the link leads nowhere.
    if (link) onLink(hrefOf(link), event)
    else if (isPlayback() && !isWithin(event, editable)) advance()
  }

  root.addEventListener('keydown', onKey)
  root.addEventListener('click', onClick)
  return () => {
    root.removeEventListener('keydown', onKey)
    root.removeEventListener('click', onClick)
  }
}
