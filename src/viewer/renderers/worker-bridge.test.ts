/*
 * Runs the bridge on a plain event target with mocked sending and ending, so messages and errors
 * can be dispatched by hand and no real worker starts.
 */
import { expect, test, vi } from 'vitest'
import { createWorkerBridge } from './worker-bridge'

test('a bridge sorts messages by type and ends with its worker', () => {
  const worker = Object.assign(new EventTarget(), { postMessage: vi.fn(), terminate: vi.fn() })
  const bridge = createWorkerBridge(() => worker, { logErrors: false })
  const heard: unknown[] = []
  const stop = bridge.onWorkerEvent('sheet', payload => heard.push(payload))
  bridge.onWorkerMessage(({ data }) => heard.push(data.type))
  bridge.onWorkerError(() => heard.push('error'))
  const answer = (type: string) => worker.dispatchEvent(new MessageEvent('message', { data: { type, payload: 7 } }))

  answer('sheet')
  stop()
  answer('sheet')
  worker.dispatchEvent(new Event('error'))
  // The typed listener hears 7 before the raw one hears "sheet"; after `stop` only the raw one
  // answers.
  expect(heard).toEqual([7, 'sheet', 'sheet', 'error'])

  bridge.mapEvents({ parseWorkbook: 'load' }).load!('bytes')
  expect(worker.postMessage).toHaveBeenCalledWith({ type: 'parseWorkbook', payload: 'bytes' })
  bridge.destroy()
  answer('sheet')
  // The length is still 4, so the answer after `destroy` reached nobody.
  expect([heard.length, worker.terminate.mock.calls.length]).toEqual([4, 1])
})
