import type { SearchOptions } from '../contract'
import { showElement } from '../place/show-element'
import { injectStyleText } from '../surface/surface'
import { createSearchMarks, type MarkedMatch } from './search-marks'
import { createSearchPattern } from './search-pattern'

const mostMatches = 1000
const quietTime = 180

const styleOf = (activeClasses: readonly string[]) => `
[data-search-match-id] { background: #ffe27a; color: #1b1f24; border-radius: 2px; }
.${activeClasses.map(name => CSS.escape(name)).join('.')} { background: #ff9d3c; box-shadow: 0 0 0 2px #ff9d3c; }
`

/** Documents whose rest is still to come say so. */
const isArriving = (root: Element) => root.querySelector('[aria-busy="true"]') !== null

/**
 * Searches the text of a drawn document and marks what it finds, until `end` gives the markup back as it was. While the
 * document grows or changes, the marks follow, and the view only where its match was drawn anew and the reader is still
 * there. Calls back once the rest of a document has come.
 */
export const startMarkupSearch = (root: Element, query: string, options: SearchOptions, onWhole?: () => void) => {
  const { className = 'korvel-search-match', activeClassName = 'korvel-search-match--active' } = options
  const pattern = createSearchPattern(query, options)
  const marks = createSearchMarks(className)
  const activeClasses = activeClassName.split(/\s+/).filter(Boolean)
  const style = injectStyleText(root, styleOf(activeClasses), { adoptedStyleSheet: true })
  let matches: MarkedMatch[] = []
  let active = -1
  let isNews = false
  let isWhole = !isArriving(root)
  let timer: ReturnType<typeof setTimeout> | undefined

  const setActive = (index: number) => {
    for (const mark of matches[active]?.marks ?? []) mark.classList.remove(...activeClasses)
    active = index
    for (const mark of matches[active]?.marks ?? []) mark.classList.add(...activeClasses)
  }
  /** The mark that was shown last, and where that brought the document. */
  let shown: { mark: HTMLElement; scroller?: Element; top?: number } | undefined
  const show = () => {
    const [mark] = matches[active].marks
    const scroller = showElement(root, mark)
    shown = { mark, scroller, top: scroller?.scrollTop }
  }
  const observer = new MutationObserver(() => {
    clearTimeout(timer)
    timer = setTimeout(follow, options.debounce ?? quietTime)
  })
  const mark = () => {
    observer.disconnect()
    matches = marks.update(root, pattern, Math.max(1, options.maxMatches || mostMatches))
    for (const [index, match] of matches.entries()) {
      const id = `viewer-search-match-${index + 1}`
      for (const element of match.marks) {
        if (element.dataset.searchMatchId !== id) element.dataset.searchMatchId = id
      }
    }
    observer.observe(root, { childList: true, characterData: true, subtree: true, attributeFilter: ['aria-busy'] })
  }
  const follow = () => {
    const current = matches[active]
    const index = active
    setActive(-1)
    mark()
    const same = current ? matches.indexOf(current) : -1
    setActive(same >= 0 ? same : Math.min(index, matches.length - 1))
    // A slide may only be drawn when it is near, and then has its words elsewhere than they were before.
    if (matches[active] && shown && !shown.mark.isConnected && shown.scroller?.scrollTop === shown.top) show()
    isNews = true
    if (isWhole || isArriving(root)) return
    isWhole = true
    onWhole?.()
  }

  mark()
  return {
    get matches(): readonly MarkedMatch[] {
      return matches
    },
    get active() {
      return active
    },
    /** Whether the document changed since this was asked last. */
    takeNews() {
      const news = isNews
      isNews = false
      return news
    },
    /** Goes to a match; from the last one on to the first, and back. */
    activate(index: number) {
      if (!matches.length) return
      setActive(((index % matches.length) + matches.length) % matches.length)
      show()
    },
    end() {
      clearTimeout(timer)
      observer.disconnect()
      marks.clear()
      style.remove()
    },
  }
}

export type MarkupSearch = ReturnType<typeof startMarkupSearch>
