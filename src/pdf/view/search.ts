import {
  createEmitter,
  emptySearchState,
  type SearchOptions,
  type SearchProvider,
  type SearchState,
} from '../../viewer'
import type { EventBus, PDFFindController } from './kit/kit'

interface Counts {
  /** Counted from 1; 0 for none. */
  current: number
  total: number
}

interface FindRequest {
  query: string
  options: SearchOptions
}

/** What the kit says when a search is over. */
const findStates = { notFound: 1, pending: 3 }

interface SearchSettings {
  /** What the kit is told as the origin of its events. */
  source: object
  eventBus: EventBus
  findController: PDFFindController
  /** Runs what scrolls to the page of a match. */
  showPage(move: () => void): void
  /** Runs what may scroll to the match itself. */
  showMatch(move: () => void): void
}

/** Searches the whole document through the kit. An answer comes when every page was searched, with the count of all. */
export const createPdfSearch = (settings: SearchSettings) => {
  const { source, eventBus, findController, showPage, showMatch } = settings
  const completions = createEmitter<SearchState>()
  let state = emptySearchState()
  let request: FindRequest | undefined
  /** A new search is complete with its counts; the kit may still tell of the one before it until then. */
  let awaitsCounts = false
  let ended = false

  const updatePdfSearchState = (completed: SearchState) => {
    state = completed
    completions.emit(completed)
    completions.clear()
  }

  const stateOf = ({ current, total }: Counts, query: string): SearchState => {
    if (current < 1 || total < 1) return { ...emptySearchState(query), total: Math.max(0, total) }
    const pageIndex = findController.selected?.pageIdx ?? -1
    return {
      query,
      total,
      currentIndex: current - 1,
      current: {
        id: `pdf-search-match-${current}`,
        index: current - 1,
        text: query,
        anchor: null,
        ...(pageIndex >= 0 && { page: pageIndex + 1 }),
      },
      matches: [],
    }
  }

  const runPdfFind = async ({ query, options }: FindRequest, type: 'new' | 'again', findPrevious = false) => {
    if (ended) return emptySearchState(query)
    if (type === 'new') awaitsCounts = true
    const completed = new Promise<SearchState>(resolve => completions.subscribe(resolve))
    eventBus.dispatch('find', {
      source,
      // Without a type the kit waits for further typing, which whoever searches has done already.
      type,
      query,
      phraseSearch: true,
      caseSensitive: options.caseSensitive === true,
      entireWord: options.wholeWord === true,
      highlightAll: true,
      findPrevious,
      matchDiacritics: false,
    })
    return completed
  }
  const again = (findPrevious: boolean) => {
    const last = request
    return last ? runPdfFind(last, 'again', findPrevious) : state
  }

  const provider: Required<SearchProvider> = {
    search(query, options) {
      const next = { query, options }
      request = next
      return runPdfFind(next, 'new')
    },
    next: () => again(false),
    previous: () => again(true),
    clear() {
      request = undefined
      eventBus.dispatch('findbarclose', { source })
      updatePdfSearchState(emptySearchState())
      return state
    },
    getState: () => state,
  }

  const onCounts = ({ matchesCount }: { matchesCount?: Counts }) => {
    if (!request || !matchesCount) return
    awaitsCounts = false
    updatePdfSearchState(stateOf(matchesCount, request.query))
  }
  const onControlState = ({ state: findState, matchesCount }: { state: number; matchesCount?: Counts }) => {
    if (!request || awaitsCounts || findState === findStates.pending) return
    const counts = matchesCount ?? { current: 0, total: 0 }
    if (counts.total > 0 || findState === findStates.notFound) updatePdfSearchState(stateOf(counts, request.query))
  }
  // The kit goes to a match before it has searched all pages, and first to its page alone where that has no text yet.
  const links = findController._linkService
  findController._linkService = Object.create(links, {
    page: {
      get: () => links.page,
      set: page => showPage(() => (links.page = page)),
    },
  })
  const scrollToMatch = findController.scrollMatchIntoView.bind(findController)
  findController.scrollMatchIntoView = match => showMatch(() => scrollToMatch(match))
  eventBus.on('updatefindmatchescount', onCounts)
  eventBus.on('updatefindcontrolstate', onControlState)

  return {
    provider,
    /** There is no document, or no longer one: everybody who waits is answered. */
    end() {
      ended = true
      updatePdfSearchState(emptySearchState())
    },
  }
}
