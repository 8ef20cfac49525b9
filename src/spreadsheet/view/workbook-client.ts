// The view's side of the talk with the parser: every question gets its own answer or failure.
import { createTimeLimit, createWorkerBridge, type WorkerLike } from '../../viewer'
import type {
  PageReplyPayload,
  PageRequest,
  ParseErrorPayload,
  ParseFailure,
  SearchReplyPayload,
  SearchRequest,
  SheetListEntry,
  SheetPage,
  WorkbookRequest,
  WorkbookSearchMatch,
} from '../protocol'

interface Pending {
  resolve(value: never): void
  reject(error: unknown): void
}

/** A failure that the parser reports, with its reason where that is known. */
export class ParserError extends Error {
  readonly reason?: ParseFailure

  constructor(message: string, reason?: ParseFailure) {
    super(message)
    this.reason = reason
  }
}

export const createWorkbookClient = (createTransport: () => WorkerLike) => {
  const pages = new Map<number, Pending>()
  const searches = new Map<unknown, Pending>()
  let opening: Pending | undefined
  let lastId = 0

  const take = <Key>(from: Map<Key, Pending>, key: Key) => {
    const found = from.get(key)
    from.delete(key)
    return found
  }
  const rejectAll = (error: Error) => {
    for (const { reject } of [opening, ...pages.values(), ...searches.values()].filter(
      pending => pending !== undefined,
    )) {
      reject(error)
    }
    opening = undefined
    pages.clear()
    searches.clear()
  }

  const connect = () => {
    const made = createWorkerBridge(createTransport, { logErrors: false })
    made.onWorkerEvent<{ sheets: SheetListEntry[] }>('sheets', ({ sheets }) => opening?.resolve(sheets as never))
    made.onWorkerEvent<PageReplyPayload>('parseSheet', ({ sessionId, sheetData }) =>
      take(pages, sessionId)?.resolve(sheetData as never),
    )
    made.onWorkerEvent<SearchReplyPayload>('searchWorkbook', ({ requestId, matches, error }) => {
      const pending = take(searches, requestId)
      if (error === undefined) pending?.resolve(matches as never)
      else pending?.reject(new ParserError(error))
    })
    made.onWorkerEvent<ParseErrorPayload>('parseError', ({ message, reason, sessionId }) => {
      const pending = sessionId === undefined ? opening : take(pages, sessionId)
      pending?.reject(new ParserError(message, reason))
    })
    made.onWorkerError(({ message }) =>
      rejectAll(new ParserError(message || 'The spreadsheet worker failed.', 'no-parser')),
    )
    return made
  }
  let bridge = connect()

  const open = (request: WorkbookRequest) =>
    new Promise<SheetListEntry[]>((resolve, reject) => {
      opening = { resolve, reject }
      bridge.emit('parseWorkbook', request)
    })
  /** The workbook, in a parser that may have to read it anew. */
  let opened: Promise<unknown> = Promise.resolve()
  let reopen = () => {}
  /** Why there is no parser any more. */
  let ended: Error | undefined
  const whenOpened = async () => {
    await opened
    if (ended) throw ended
  }
  /** A parser that is lost in one sheet goes, and another one reads the workbook for the others. */
  const replaceParser = () => {
    rejectAll(new Error('The sheet takes too long to read.'))
    bridge.destroy()
    bridge = connect()
    reopen()
  }

  return {
    open(request: WorkbookRequest) {
      reopen = () => {
        opened = open(request)
        opened.catch(() => {}) // Whoever asks for a page hears of it.
      }
      return open(request)
    },
    async readPage(request: Omit<PageRequest, 'sessionId'>) {
      await whenOpened()
      // The end of a large sheet may take its time: it is read while others have their turns.
      const limit = request.whole ? undefined : createTimeLimit(replaceParser)
      try {
        return await new Promise<SheetPage>((resolve, reject) => {
          const sessionId = ++lastId
          pages.set(sessionId, { resolve, reject })
          bridge.emit('parseSheet', { ...request, sessionId })
        })
      } finally {
        limit?.end()
      }
    },
    async search(request: Omit<SearchRequest, 'requestId'>) {
      await whenOpened()
      return new Promise<WorkbookSearchMatch[]>((resolve, reject) => {
        const requestId = ++lastId
        searches.set(requestId, { resolve, reject })
        bridge.emit('searchWorkbook', { ...request, requestId })
      })
    },
    /** Ends the parser; whoever still waits, or asks later, gets the error. */
    destroy(reason: Error) {
      ended = reason
      rejectAll(reason)
      bridge.destroy()
    },
  }
}

export type WorkbookClient = ReturnType<typeof createWorkbookClient>
