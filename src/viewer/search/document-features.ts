// Search, anchors and text of the shown document. A document that manages its own text searches itself; any other is
// searched in its markup.

import type {
  DocumentAnchor,
  SearchOptions,
  SearchProvider,
  SearchState,
  TextChunkOptions,
  ViewerOptions,
} from '../contract'
import { findScrollContainer } from '../place/scroll-container'
import { collectAnchors, createAnchorFinder, currentAnchor, scrollToAnchorTarget } from './anchors'
import type { MarkupSearch } from './markup-search'
import { emptySearchState, findSearchProvider } from './search'
import { normalizeQuery } from './search-pattern'
import { buildTextChunks } from './text-chunks'

interface DocumentFeatureSettings {
  /**
   * Asked anew at each use, since the element may be replaced or missing between two calls.
   */
  root(): Element | null | undefined
  searchOptions(): ViewerOptions['search']
  getAiOptions(): ViewerOptions['ai']
  onSearchChange?(state: SearchState): void
  onLocationChange?(anchor: DocumentAnchor | undefined): void
}

interface NotifyOption {
  notify?: boolean
}

type AnchorTarget = DocumentAnchor | string | number

/**
 * Copies the anchor too, so that a caller who changes an answer doesn't change the state kept
 * here.
 */
const copyMatch = <Match extends SearchState['matches'][number]>(match: Match): Match => ({
  ...match,
  anchor: match.anchor ? { ...match.anchor } : null,
})

const copyState = ({ query, total, currentIndex, current, matches }: SearchState): SearchState => ({
  query,
  total,
  currentIndex,
  current: current ? copyMatch(current) : null,
  matches: matches.map(copyMatch),
})

/**
 * False gives the settings for off and an object is used as it is. True, null and undefined give
 * empty settings, which leave the defaults in force.
 */
const settingsOf = <Settings extends object>(option: boolean | Settings | null | undefined, off: Settings) =>
  option === false ? off : typeof option === 'object' && option ? option : ({} as Settings)

/**
 * Holds the anchors, the running markup search and the last reported state of one viewer. Search
 * operations go through `run`, which decides whether their answer becomes the state.
 */
export const createDocumentFeatures = (settings: DocumentFeatureSettings) => {
  const { root, searchOptions, getAiOptions, onSearchChange, onLocationChange } = settings
  let anchors: DocumentAnchor[] = []
  // Set while a new document waits for its anchors; `getAnchors` then collects them on first use.
  let isIndexDue = false
  let state = emptySearchState()
  let search: MarkupSearch | undefined
  // The number of the newest operation. Work that waits compares its own number with this one to
  // learn whether it was overtaken.
  let latest = 0

  // --- Anchors ---

  const index = () => {
    isIndexDue = false
    anchors = collectAnchors(root())
    return anchors
  }
  const getAnchors = () => (isIndexDue ? index() : anchors)
  const reportLocation = ({ notify = true }: NotifyOption = {}) => {
    if (notify) onLocationChange?.(currentAnchor(getAnchors(), root()))
  }
  const refreshDocumentIndex = async (options?: NotifyOption) => {
    index()
    reportLocation(options)
    return anchors
  }
  const scrollToLoadedAnchor = async (target: AnchorTarget, options?: NotifyOption) => {
    // Collecting writes the ids and line numbers on the elements, and the scrolling below looks
    // targets up by them.
    getAnchors()
    const scrolled = scrollToAnchorTarget(root(), target)
    reportLocation(options)
    return scrolled
  }
  const scrollToAnchor = async (target: AnchorTarget, options?: NotifyOption) => {
    // An empty list may just mean that the document wasn't drawn yet when it was numbered, so it
    // is numbered once more.
    if (!getAnchors().length) await refreshDocumentIndex(options)
    return scrollToLoadedAnchor(target, options)
  }

  // --- Search ---

  const endSearch = () => {
    search?.end()
    search = undefined
  }

  /** The state of a search in the markup, with the anchor of each match. */
  const describe = (found: MarkupSearch, query: string): SearchState => {
    // Uses the anchors as they are, so whoever calls this must have renewed them if the document
    // changed.
    const element = root()
    const anchorOf = element ? createAnchorFinder(anchors, element) : () => undefined
    const matches = found.matches.map(({ text, marks }, position) => {
      // A match can have several marks; the first decides its anchor, line and page.
      const anchor = anchorOf(marks[0]) ?? null
      const { line, page } = anchor ?? {}
      return { id: `viewer-search-match-${position + 1}`, index: position, text, anchor, line, page }
    })
    const currentIndex = found.active
    return { query, total: matches.length, currentIndex, current: matches[currentIndex] ?? null, matches }
  }

  /**
   * Runs a search operation and reports what came of it. An answer that a newer operation has overtaken goes to its
   * caller only.
   */
  const run = async (operation: () => Promise<SearchState>) => {
    const request = ++latest
    const answer = copyState(await operation())
    // If operation 1 answers after operation 2 has started, 1 no longer equals 2 and the state
    // stays untouched.
    if (request === latest) {
      state = answer
      onSearchChange?.(copyState(state))
    }
    return copyState(answer)
  }

  const ask = async (provider: SearchProvider, query: string, operation: unknown) => {
    // A provider may answer with nothing, or lack the method altogether. Its own state is then
    // used, or an empty one if it has none.
    const answer = (await operation) as SearchState | undefined
    return answer ?? provider.getState?.() ?? emptySearchState(query)
  }

  const clear = async (query = '') => {
    endSearch()
    const provider = findSearchProvider(root())
    return provider ? ask(provider, query, provider.clear?.()) : emptySearchState(query)
  }

  const find = async (query: string, options: SearchOptions) => {
    endSearch()
    // `run` has just raised the number, so this is the number of the present search.
    const request = latest
    const provider = findSearchProvider(root())
    if (provider) return ask(provider, query, provider.search(query, options))
    const { startMarkupSearch } = await import('./markup-search')
    const element = root()
    // During the import another search may have begun or the document may have gone. Marking now
    // would leave marks that no one ends.
    if (!element || request !== latest) return emptySearchState(query)
    index()
    // Called when the matches change later on. The anchors are renewed first because the
    // description reads them, and the report counts as an operation of its own.
    const found = startMarkupSearch(element, query, options, () => {
      index()
      void run(async () => describe(found, query))
    })
    search = found
    // Has to come before the description, which takes the current index from the search.
    found.activate(0)
    return describe(found, query)
  }

  const step = async (by: 1 | -1) => {
    const provider = findSearchProvider(root())
    if (provider) return ask(provider, state.query, by > 0 ? provider.next?.() : provider.previous?.())
    if (!search) return emptySearchState(state.query)
    // Changes that haven't been reported yet may have moved the lines, so the anchors are renewed
    // before the matches are described.
    if (search.takeNews()) index()
    // The sum may pass either end, and activating brings it round: with 1000 matches, a step back
    // from 0 gives 999.
    search.activate(search.active + by)
    return describe(search, state.query)
  }
  const stepAndReport = (by: 1 | -1) =>
    run(async () => {
      const found = await step(by)
      // Comes after the step, which may have scrolled, so that the new place is reported.
      reportLocation()
      return found
    })

  /** What was found in a document goes with it. */
  const clearDocumentState = () => {
    // Raising the number makes answers still on their way count as overtaken, so they can't bring
    // back results of the old document.
    latest++
    endSearch()
    anchors = []
    isIndexDue = false
    state = emptySearchState()
  }

  return {
    /** A new document is shown. Its anchors are collected when they are first asked for. */
    expectDocument() {
      isIndexDue = true
    },
    refreshDocumentIndex,
    clearDocumentState,
    getScrollContainer: () => findScrollContainer(root()),
    searchDocument(text: string) {
      const query = normalizeQuery(text)
      const options = settingsOf(searchOptions(), { enabled: false })
      // An empty query or a search that is switched off also ends the previous search and removes
      // its results.
      return run(() => (query && options.enabled !== false ? find(query, options) : clear(query)))
    },
    clearDocumentSearch: () => run(clear),
    nextSearchResult: () => stepAndReport(1),
    previousSearchResult: () => stepAndReport(-1),
    getSearchState: () => copyState(state),
    collectDocumentAnchors: refreshDocumentIndex,
    getCurrentDocumentAnchor: () => currentAnchor(getAnchors(), root()),
    scrollToLoadedAnchor,
    scrollToAnchor,
    // A number is looked up as a line, while a string would be taken for an anchor's id.
    scrollToLine: (line: number, options?: NotifyOption) => scrollToAnchor(line, options),
    // Options given here replace the viewer's own settings as a whole; the two aren't merged.
    getDocumentTextChunks: (options?: TextChunkOptions) =>
      buildTextChunks(getAnchors(), options ?? settingsOf(getAiOptions(), { enabled: false })),
    destroyDocumentFeatures: clearDocumentState,
  }
}
