// Search, anchors and text of the shown document. Until documents are searched here, a document's own provider answers.

import type {
  DocumentAnchor,
  SearchProvider,
  SearchState,
  TextChunk,
  TextChunkOptions,
  ViewerOptions,
} from './contract'
import { emptySearchState, findSearchProvider } from './search'

interface DocumentFeatureSettings {
  root(): Element | null | undefined
  searchOptions(): ViewerOptions['search']
  getAiOptions(): ViewerOptions['ai']
  onSearchChange?(state: SearchState): void
  onLocationChange?(anchor: DocumentAnchor | undefined): void
}

interface NotifyOption {
  notify?: boolean
}

/**
 * Copies the match and its anchor, so that changing an answer does not reach the stored state. A
 * missing anchor becomes null.
 */
const copyMatch = <Match extends SearchState['matches'][number]>(match: Match): Match => ({
  ...match,
  anchor: match.anchor ? { ...match.anchor } : null,
})

/**
 * `current` is copied apart from `matches`, so it is not the same object as the entry at
 * `currentIndex`. Compare by index, not by identity.
 */
const copyState = ({ query, total, currentIndex, current, matches }: SearchState): SearchState => ({
  query,
  total,
  currentIndex,
  current: current ? copyMatch(current) : null,
  matches: matches.map(copyMatch),
})

export const createDocumentFeatures = ({ root, searchOptions, onSearchChange }: DocumentFeatureSettings) => {
  const anchors: DocumentAnchor[] = []
  let state = emptySearchState()

  // Takes the provider's answer, else the provider's own state, else an empty state that carries
  // the query. The result is stored for `getSearchState` and for the query of the next step.
  const ask = async (query: string, operation: (provider: SearchProvider) => unknown) => {
    const provider = findSearchProvider(root())
    const answer = provider && ((await operation(provider)) as SearchState | undefined)
    state = copyState(answer ?? provider?.getState?.() ?? emptySearchState(query))
    return copyState(state)
  }
  const reporting = async (answer: Promise<SearchState>) => {
    const found = await answer
    // The listener gets its own copy, and gets it before the caller's promise resolves.
    onSearchChange?.(copyState(found))
    return found
  }
  const clear = () => ask('', provider => provider.clear?.())

  return {
    async refreshDocumentIndex(_options: NotifyOption = {}): Promise<DocumentAnchor[]> {
      return anchors
    },
    async clearDocumentState() {
      // Goes past `reporting`, so letting go of a document sends no search change.
      await clear()
    },
    searchDocument(text: string) {
      // Runs of white space count as one space: '  annual   report ' is searched as 'annual
      // report'.
      const query = text.replace(/\s+/g, ' ').trim()
      const options = searchOptions()
      const settings = typeof options === 'object' ? options : { enabled: options !== false }
      // An empty query or a disabled search clears the earlier matches and still reports, so a
      // search box hears that they are gone.
      if (!query || settings.enabled === false) return reporting(clear())
      return reporting(ask(query, provider => provider.search(query, settings)))
    },
    clearDocumentSearch: () => reporting(clear()),
    nextSearchResult: () => reporting(ask(state.query, provider => provider.next?.())),
    previousSearchResult: () => reporting(ask(state.query, provider => provider.previous?.())),
    getSearchState: () => copyState(state),
    async collectDocumentAnchors(_options: NotifyOption = {}): Promise<DocumentAnchor[]> {
      return anchors
    },
    getCurrentDocumentAnchor: (): DocumentAnchor | undefined => undefined,
    async scrollToLoadedAnchor(_target: DocumentAnchor | string | number, _options: NotifyOption = {}) {
      return false
    },
    async scrollToLine(_line: number, _options: NotifyOption = {}) {
      return false
    },
    getDocumentTextChunks: (_options?: TextChunkOptions): TextChunk[] => [],
    destroyDocumentFeatures() {},
  }
}

export type DocumentFeatures = ReturnType<typeof createDocumentFeatures>
