/*
 * Drives the search relay with a viewer whose searches stay pending until the test ends or fails
 * them, so the test decides the order of requests and results. Requests go in through `send`,
 * started operations gather in `running` and answers in `posted`. The relay goes on in promise
 * callbacks, so a test awaits `settle` before it looks at what came of a result.
 */
import { expect, test, vi } from 'vitest'
import { emptySearchState, type SearchState } from '../../viewer'
import { createPdfSearchRelay, type PdfSearchRequest, type PdfSearchResult } from './pdf-search'

/** A relay on a viewer whose searches end when the test says so. */
const setUp = (post = async (_result: PdfSearchResult) => {}) => {
  const running: { name: string; end(state?: Partial<SearchState>): void; fail(): void }[] = []
  const operation = (name: string) => (query?: string) =>
    new Promise<SearchState>((resolve, reject) => {
      const end = (state: Partial<SearchState> = {}) => resolve({ ...emptySearchState(), ...state })
      running.push({ name: query ? `${name} ${query}` : name, end, fail: () => reject(new Error('broken')) })
    })
  const handle = {
    searchDocument: operation('search'),
    nextSearchResult: operation('next'),
    previousSearchResult: operation('previous'),
    // Clearing resolves by itself and never enters `running`, which therefore holds just searches
    // and steps.
    clearDocumentSearch: async () => emptySearchState(),
  }
  const posted: PdfSearchResult[] = []
  const onTransportError = vi.fn()
  const record = (result: PdfSearchResult) => {
    posted.push(result)
    return post(result)
  }
  const relay = createPdfSearchRelay(handle, record, { onTransportError })
  const send = (sequence: unknown, action: string, query: unknown = '') =>
    relay.receive({ session: 's', sequence, action, query } as PdfSearchRequest)
  return { relay, send, running, posted, onTransportError }
}
/**
 * A timer fires after the promise callbacks that are already due, so the relay has gone as far as
 * it can by then.
 */
const settle = () => new Promise(resolve => setTimeout(resolve))

test('only the newest request is answered, and of those that wait only the newest is run', async () => {
  const { send, running, posted } = setUp()
  // The first request starts at once; `two` waits behind it and is replaced by `three`.
  for (const [index, query] of ['one', 'two', 'three'].entries()) send(index + 1, 'search', query)
  running[0].end({ total: 5, currentIndex: 0 })
  await settle()
  expect([running.map(({ name }) => name), posted]).toEqual([['search one', 'search three'], []])
  running[1].end({ total: 12, currentIndex: 2 })
  await settle()
  // The viewer counts matches from 0 and the host from 1, so index 2 becomes 3.
  expect(posted).toEqual([{ sequence: 3, current: 3, total: 12, failed: false }])
})

test('clearing is answered at once, beside a running search', async () => {
  const { send, running, posted } = setUp()
  send(1, 'search', 'one')
  send(2, 'clear')
  await settle()
  // This result comes too late: its sequence 1 is no longer the newest, 2, so it is dropped.
  running[0].end({ total: 5, currentIndex: 0 })
  await settle()
  expect(posted).toEqual([{ sequence: 2, current: 0, total: 0, failed: false }])
})

test.each([
  [0, 'search', ''],
  ['1', 'search', ''],
  [1.5, 'search', ''],
  [1, 'toString', ''],
  [1, 'next', undefined],
  [1, 'search', 'x'.repeat(1025)],
])('a request with sequence %j and action %s is ignored where it breaks a rule', async (sequence, action, query) => {
  const { relay, running } = setUp()
  relay.receive({ session: 's', sequence, action, query } as PdfSearchRequest)
  await settle()
  expect(running).toEqual([])
})

test('a failed search says so, and a result that can’t be delivered ends the relay', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const post = vi.fn(async (_result: PdfSearchResult) => {})
  const { send, running, posted, onTransportError } = setUp(post)
  send(1, 'next')
  running[0].fail()
  await settle()
  expect(posted).toEqual([{ sequence: 1, current: 0, total: 0, failed: true }])
  post.mockRejectedValueOnce(new Error('offline'))
  send(2, 'next')
  running[1].end({ total: 1, currentIndex: 0 })
  await settle()
  expect(onTransportError).toHaveBeenCalledOnce()
  // The failed delivery closed the relay, so this request starts no third operation.
  send(3, 'next')
  expect(running).toHaveLength(2)
  log.mockRestore()
})
