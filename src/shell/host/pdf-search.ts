// Lets the host app search the PDF from its own controls: it calls a window function, and is answered by requests.

import type { SearchState } from '../../viewer'
import type { ViewerHandle } from '../mount'

const longestQuery = 1024

interface PdfSearchSession {
  session: string
}

export interface PdfSearchRequest {
  session: string
  /** Grows with every request. */
  sequence: number
  action: 'search' | 'clear' | 'next' | 'previous'
  query: string
}

export interface PdfSearchResult {
  sequence: number
  /** Counted from 1; 0 for none. */
  current: number
  total: number
  failed: boolean
}

/** The host's search session; undefined when the page is to offer its own search. */
export const fetchPdfSearchSession = async (): Promise<PdfSearchSession | undefined> => {
  const response = await fetch('/document/pdf-search', { cache: 'no-store' })
  if (!response.ok) return undefined
  const answer = (await response.json()) as Partial<PdfSearchSession> | null
  return typeof answer?.session === 'string' ? { session: answer.session } : undefined
}

type SearchHandle = Pick<
  ViewerHandle,
  'searchDocument' | 'clearDocumentSearch' | 'nextSearchResult' | 'previousSearchResult'
>

const operations: Record<
  PdfSearchRequest['action'],
  (handle: SearchHandle, query: string) => Promise<SearchState | undefined>
> = {
  search: (handle, query) => handle.searchDocument(query),
  clear: handle => handle.clearDocumentSearch(),
  next: handle => handle.nextSearchResult(),
  previous: handle => handle.previousSearchResult(),
}

const countMatches = (state: SearchState | undefined) => {
  const total = Number.isInteger(state?.total) ? Math.max(0, state!.total) : 0
  const current = Math.min(Math.max((state?.currentIndex ?? -1) + 1, 0), total)
  return { current, total }
}

/**
 * Runs search requests one after another and posts the result of the newest only; of those that wait only the newest is
 * run. A result that can't be delivered ends the relay.
 */
export const createPdfSearchRelay = (
  handle: SearchHandle,
  post: (result: PdfSearchResult) => Promise<void>,
  {
    onTransportError = () => console.error('PDF search result delivery failed'),
  }: {
    onTransportError?(error: unknown): void
  } = {},
) => {
  let newest = 0
  let waiting: PdfSearchRequest | undefined
  let running = false
  let closed = false

  const answer = async ({ sequence, action, query }: PdfSearchRequest) => {
    const isObsolete = () => closed || sequence !== newest
    let state: SearchState | undefined
    let failed = false
    try {
      state = await operations[action](handle, query)
      failed = action !== 'clear' && !state
    } catch (error) {
      console.error(error)
      failed = true
    }
    if (isObsolete()) return
    try {
      await post({ sequence, ...countMatches(state), failed })
    } catch (error) {
      if (isObsolete()) return
      closed = true
      onTransportError(error)
    }
  }
  const runWaiting = async () => {
    if (running) return
    running = true
    while (waiting && !closed) {
      const request = waiting
      waiting = undefined
      await answer(request)
    }
    running = false
  }

  return {
    /** Ignores what is no request or older than the newest one. */
    receive(request: PdfSearchRequest) {
      const { sequence, action, query } = request
      if (closed || !Number.isSafeInteger(sequence) || sequence <= newest) return
      if (!Object.keys(operations).includes(action)) return
      if (typeof query !== 'string' || query.length > longestQuery) return
      newest = sequence
      waiting = action === 'clear' ? undefined : request
      if (action === 'clear') void answer(request)
      else void runWaiting()
    },
    close() {
      closed = true
      waiting = undefined
    },
  }
}

const postResult = async (session: string, { sequence, current, total, failed }: PdfSearchResult) => {
  const values = { session, sequence, current, total, failed }
  const query = new URLSearchParams(Object.entries(values).map(([key, value]) => [key, String(value)]))
  const response = await fetch(`/document/pdf-search/result?${query}`, { cache: 'no-store' })
  if (!response.ok) throw new Error('PDF search result rejected')
}

interface SearchWindow {
  vantorPdfSearch?(request: unknown): void
}

/** Offers the search to the host as `vantorPdfSearch`. Answers the removal. */
export const installPdfSearchHook = ({ session }: PdfSearchSession, handle: SearchHandle) => {
  const relay = createPdfSearchRelay(handle, result => postResult(session, result), {
    onTransportError() {
      console.error('PDF search result delivery failed')
      document.title = 'office-error'
    },
  })
  const holder = window as SearchWindow
  const search = (request: unknown) => {
    if ((request as Partial<PdfSearchRequest> | null)?.session === session) relay.receive(request as PdfSearchRequest)
  }
  holder.vantorPdfSearch = search
  return () => {
    relay.close()
    if (holder.vantorPdfSearch === search) delete holder.vantorPdfSearch
  }
}
