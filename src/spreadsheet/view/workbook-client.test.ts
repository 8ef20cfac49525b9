import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WorkerLike } from '../../viewer'
import type { ParserRequest } from '../protocol'
import { createWorkbookClient } from './workbook-client'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A parser that never comes back from the second sheet. */
class LostParser extends EventTarget implements WorkerLike {
  private isLost = false
  postMessage({ type, payload }: ParserRequest) {
    this.isLost ||= type === 'parseSheet' && payload.sheet === 1
    if (this.isLost) return
    const data =
      type === 'parseWorkbook'
        ? { type: 'sheets', payload: { sheets: [] } }
        : { type, payload: { ...payload, sheetData: 'rows' } }
    queueMicrotask(() => this.dispatchEvent(new MessageEvent('message', { data })))
  }
  terminate = vi.fn()
}

test('a sheet in which the parser is lost costs itself only', async () => {
  const parsers: LostParser[] = []
  const client = createWorkbookClient(() => {
    parsers.push(new LostParser())
    return parsers[parsers.length - 1]
  })
  await client.open({ workbook: new ArrayBuffer(0) })
  const read = (sheet: number) => client.readPage({ sheet }).catch(({ message }) => message)
  const [second, first] = [read(1), read(0)]
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await Promise.all([second, first])).toEqual(Array(2).fill('The sheet takes too long to read.'))
  expect(await read(0)).toBe('rows')
  expect(parsers.map(({ terminate }) => terminate.mock.calls.length)).toEqual([1, 0])
})
