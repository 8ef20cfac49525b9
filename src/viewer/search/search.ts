import type { SearchProvider, SearchState } from '../contract'
import { createProviderRegistry } from '../providers'

const registry = /* @__PURE__ */ createProviderRegistry<SearchProvider>(
  'data-viewer-search-provider',
  '__korvelViewerSearchProvider',
  false,
)

/** Offers search for a document that manages its own text. Its element marks itself `data-viewer-search-provider`. */
export const registerSearchProvider = (element: Element, provider: SearchProvider) =>
  registry.register(element, provider)
export const unregisterSearchProvider = (element: Element | null | undefined) => registry.unregister(element)
export const findSearchProvider = (root: Element | null | undefined) => registry.find(root)

export const emptySearchState = (query = ''): SearchState => ({
  query,
  total: 0,
  currentIndex: -1,
  current: null,
  matches: [],
})
