/*
 * Checks the time limit with fake timers: work that overruns, work that ends or fails in time, and
 * a limit that is restarted. Time moves only when a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { errorToMessage } from './surface/error-text'
import { createTimeLimit, withinTimeLimit } from './time-limit'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const options = { locale: 'en' }
/**
 * Turns either outcome into text and attaches the rejection handler at once, so a promise that
 * fails while the timers advance does not count as unhandled.
 */
const settle = <Value>(promise: Promise<Value>) => promise.then(String, error => errorToMessage(error))

test('work that never ends is told to stop, and what comes of it all the same is released', async () => {
  const release = vi.fn()
  // A placeholder until the work runs and puts its own resolve here, which lets the test end the
  // work after the limit has struck.
  let finish = (_: string) => {}
  const stopped = vi.fn()
  const work = (signal: AbortSignal) => {
    signal.addEventListener('abort', stopped)
    return new Promise<string>(resolve => {
      finish = resolve
    })
  }
  const result = settle(withinTimeLimit({ work, release, options }))
  await vi.advanceTimersByTimeAsync(49_000)
  expect(stopped).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(3_000)
  expect(stopped).toHaveBeenCalledOnce()
  expect(await result).toContain('takes too long')
  finish('late')
  // Advancing by nothing still lets waiting promise callbacks run.
  await vi.advanceTimersByTimeAsync(0)
  expect(release).toHaveBeenCalledWith('late')
})

test('work that ends in time keeps its outcome, and its signal follows the one given', async () => {
  const abort = new AbortController()
  let inner: AbortSignal | undefined
  const work = async (signal: AbortSignal) => {
    inner = signal
    return 'done'
  }
  expect(await withinTimeLimit({ work, release: vi.fn(), signal: abort.signal })).toBe('done')
  // Goes far past the limit: finished work must not be aborted by a timer left behind.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(inner!.aborted).toBe(false)
  abort.abort()
  expect(inner!.aborted).toBe(true)
  const failing = withinTimeLimit({ work: () => Promise.reject(new Error('damaged')), release: vi.fn() })
  expect(await settle(failing)).toBe('damaged')
  expect(vi.getTimerCount()).toBe(0)
})

test('every sign of life begins the wait anew', () => {
  const strike = vi.fn()
  const limit = createTimeLimit(strike, 10)
  vi.advanceTimersByTime(9_000)
  limit.restart()
  // Eighteen seconds have passed in all, but only nine since the restart.
  vi.advanceTimersByTime(9_000)
  expect(strike).not.toHaveBeenCalled()
  vi.advanceTimersByTime(60_000)
  expect(strike).toHaveBeenCalledOnce()
})
