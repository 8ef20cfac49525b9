// How long a reader waits, whatever kind of document it is: what keeps silent for too long is ended.

import { type LocaleOptions, translate } from '../locales'
import { mergeAbortSignals } from './load-requests'

/** Seconds. Sound documents show something in a tenth of them, on old phones too. */
const longestWait = 50

/**
 * Calls back once when nothing was heard for too long. Counts seconds one by one: while a phone sleeps, the document that
 * it reads stands still too.
 */
export const createTimeLimit = (onStrike: () => void, seconds = longestWait) => {
  let left = seconds
  const timer = setInterval(() => {
    if (--left > 0) return
    clearInterval(timer)
    onStrike()
  }, 1000)
  return {
    /** There are news, so the wait begins anew. */
    restart() {
      left = seconds
    },
    end: () => clearInterval(timer),
  }
}

interface LimitedWork<Value> {
  /** Does the work, and ends what it began when its signal aborts. */
  work(signal: AbortSignal): Promise<Value>
  /** Releases what came although it was given up. */
  release(late: Value): unknown
  signal?: AbortSignal
  options?: LocaleOptions
}

/** How long what was given up may take to tidy, in milliseconds. */
const farewell = 1000

/** Does work that ends within the limit, or else rejects with a text for readers. */
export const withinTimeLimit = async <Value>({ work, release, signal, options }: LimitedWork<Value>) => {
  const abort = new AbortController()
  const working = work(mergeAbortSignals(abort, [signal]))
  return new Promise<Value>((resolve, reject) => {
    let isOver = false
    const giveUp = () => reject(new Error(translate(options, 'error.tooLong')))
    const limit = createTimeLimit(() => {
      isOver = true
      abort.abort()
      setTimeout(giveUp, farewell)
    })
    working.then(
      value => {
        limit.end()
        if (!isOver) return resolve(value)
        void release(value)
        giveUp()
      },
      error => {
        limit.end()
        if (isOver) giveUp()
        else reject(error)
      },
    )
  })
}
