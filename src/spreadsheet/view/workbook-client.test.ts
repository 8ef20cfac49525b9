/*
 * Checks what becomes of questions to the workbook client when its parser is ended or gets stuck.
 * The fake parser below answers like a worker but falls silent for good once asked for sheet 1,
 * and its searches find something only after it has read a workbook. Fake timers let the client's
 * time limit pass without real waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WorkerLike } from '../../viewer'
import type { ParserRequest } from '../protocol'
import { createWorkbookClient } from './workbook-client'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A parser that never comes back from the second sheet. It takes a second to read the workbook. */
class LostParser extends EventTarget implements WorkerLike {
  private isLost = false
  private hasWorkbook = false
  private async answer({ type, payload }: ParserRequest) {
    if (type !== 'parseWorkbook') {
      const found = { sheetData: 'rows', matches: this.hasWorkbook ? ['match'] : [] }
      return { type, payload: { ...payload, ...found } }
    }
    await new Promise(resolve => setTimeout(resolve, 1000))
    this.hasWorkbook = true
    return { type: 'sheets', payload: { sheets: [] } }
  }
  async postMessage(request: ParserRequest) {
    // Stays set, so later requests to this parser get no answer either, whatever sheet they name.
    this.isLost ||= request.type === 'parseSheet' && request.payload.sheet === 1
    if (this.isLost) return
    const data = await this.answer(request)
    this.dispatchEvent(new MessageEvent('message', { data }))
  }
  terminate = vi.fn()
}

test('whoever asks while the parser is ended hears of it', async () => {
  const client = createWorkbookClient(() => new LostParser())
  // Neither question has reached the parser yet: both still wait for the opening when destroy
  // runs.
  const asked = [client.search({ query: 'a' }), client.readPage({ sheet: 0 })]
  client.destroy(new Error('gone'))
  await Promise.all(asked.map(answer => expect(answer).rejects.toThrow('gone')))
})

test('a sheet in which the parser is lost costs itself only', async () => {
  const parsers: LostParser[] = []
  const client = createWorkbookClient(() => {
    parsers.push(new LostParser())
    return parsers[parsers.length - 1]
  })
  const opening = client.open({ workbook: new ArrayBuffer(0) })
  await vi.advanceTimersByTimeAsync(1000)
  await opening
  const read = (sheet: number) => client.readPage({ sheet }).catch(({ message }) => message)
  const [second, first] = [read(1), read(0)]
  const found = second.then(() => client.search({ query: 'a' }))
  await vi.advanceTimersByTimeAsync(60_000)
  // Sheet 0 fails too, as it was asked of the same lost parser; asked again, it is read.
  expect(await Promise.all([second, first])).toEqual(Array(2).fill('The sheet takes too long to read.'))
  expect([await found, await read(0)]).toEqual([['match'], 'rows'])
  // One replacement was made: the lost parser is terminated once, its successor goes on.
  expect(parsers.map(({ terminate }) => terminate.mock.calls.length)).toEqual([1, 0])
})
