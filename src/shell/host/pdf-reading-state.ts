// Keeps the host app informed of the place in a PDF, brings the reader back to a kept one, and says when the document can
// be read.

import { isAbortError, type ViewerEvent, type ViewState } from '../../viewer'
import type { ViewerHandle } from '../mount'
import { countPdfPages, findPdfPage, waitForPdfPageReady } from './pdf-page-ready'

/** A place as the host keeps it. It checks these very members, so the record holds no others. */
export interface ReadingStateRecord {
  version: 1
  documentId: string
  page: number
  scale: number
  /** From the page's left edge to that of the visible area, at scale 1. */
  offsetX: number
  offsetY: number
}

export interface ReadingStateAnswer {
  documentId: string
  session: string
  initialState?: unknown
}

const isDocumentId = (value: unknown): value is string => typeof value === 'string' && /^[\da-f]{64}$/.test(value)

/** The host's session for this document with the kept place, if it has one; undefined when it takes no part. */
export const fetchReadingState = async (): Promise<ReadingStateAnswer | undefined> => {
  const response = await fetch('/document/reading-state', { cache: 'no-store' })
  if (!response.ok) return undefined
  const answer = (await response.json()) as Partial<ReadingStateAnswer> | null
  return isDocumentId(answer?.documentId) && typeof answer?.session === 'string'
    ? (answer as ReadingStateAnswer)
    : undefined
}

export const isValidReadingState = (record: unknown, documentId: unknown): record is ReadingStateRecord => {
  if (!isDocumentId(documentId) || typeof record !== 'object' || record === null) return false
  const { version, documentId: ofRecord, page, scale, offsetX, offsetY } = record as Record<string, unknown>
  const isWithin = (value: unknown, least: number, most: number) =>
    typeof value === 'number' && value >= least && value <= most
  return (
    Object.keys(record).length === 6 &&
    version === 1 &&
    ofRecord === documentId &&
    Number.isInteger(page) &&
    isWithin(page, 1, 1_000_000) &&
    isWithin(scale, 0.2, 3) &&
    isWithin(offsetX, -10_000_000, 10_000_000) &&
    isWithin(offsetY, -10_000_000, 10_000_000)
  )
}

const findWrapper = (root: Element) => (root.matches('.pdf-wrapper') ? root : root.querySelector('.pdf-wrapper'))

/** Where the visible area begins on a page, in screen pixels. */
const measureOffset = (root: Element, page: number) => {
  const wrapper = findWrapper(root)
  const element = findPdfPage(root, page)
  if (!wrapper || !element) return undefined
  const area = wrapper.getBoundingClientRect()
  const box = element.getBoundingClientRect()
  return { wrapper, x: area.left - box.left, y: area.top - box.top }
}

/** The reader's place; undefined when it can't be told or lies outside of what the host takes. */
export const capturePdfReadingAnchor = (
  documentId: string,
  state: ViewState | null | undefined,
  root: Element,
): ReadingStateRecord | undefined => {
  const { page = 0, scale = 0 } = state ?? {}
  const offset = scale > 0 ? measureOffset(root, page) : undefined
  if (!offset) return undefined
  const record = { version: 1, documentId, page, scale, offsetX: offset.x / scale, offsetY: offset.y / scale }
  return isValidReadingState(record, documentId) ? record : undefined
}

/** Sends places to the host, one at a time; of those that wait only the newest is sent. */
const createSender = (session: string, signal: AbortSignal) => {
  let sequence = 0
  let waiting: ReadingStateRecord | undefined
  let running: Promise<void> | undefined

  const run = async () => {
    while (waiting && !signal.aborted) {
      const value = JSON.stringify(waiting)
      waiting = undefined
      const query = new URLSearchParams({ session, sequence: String(++sequence), value })
      const response = await fetch(`/document/reading-state/update?${query}`, { cache: 'no-store', signal })
      const answer = response.ok ? ((await response.json()) as { accepted?: unknown } | null) : undefined
      if (answer?.accepted !== true) throw new Error('Reading state unavailable')
    }
  }
  /** Resolves when this record or a newer one was accepted. */
  return (record: ReadingStateRecord) => {
    waiting = record
    running ??= run().finally(() => {
      running = undefined
    })
    return running
  }
}

interface ReadingStateCallbacks {
  onReady(): void
  onError(error: unknown): void
}

/** One PDF view at a time: what a theme change draws anew continues the same session. */
interface AttachedView {
  root: Element
  abort: AbortController
  loaded: boolean
  /** The reader is where they want to be, not where a new view begins. */
  settled: boolean
}

export const createPdfReadingState = (
  answer: ReadingStateAnswer | undefined,
  { onReady, onError }: ReadingStateCallbacks,
) => {
  const lifetime = new AbortController()
  const send = answer && createSender(answer.session, lifetime.signal)
  const saved = isValidReadingState(answer?.initialState, answer?.documentId) ? answer!.initialState : undefined
  let handle: ViewerHandle | undefined
  let attached: AttachedView | undefined
  let phase: 'waiting' | 'running' | 'ready' | 'failed' = 'waiting'
  let frame: number | undefined
  let announceView = () => {}
  const awaitView = () =>
    new Promise<void>(resolve => {
      announceView = resolve
    })
  let viewStands = awaitView()

  const pageNumber = () => {
    const wanted = saved && phase !== 'ready' ? saved.page : handle?.getViewState()?.page || 1
    return Math.min(Math.max(wanted, 1), Math.max(attached ? countPdfPages(attached.root) : 1, 1))
  }
  const capture = () =>
    answer && attached && capturePdfReadingAnchor(answer.documentId, handle?.getViewState(), attached.root)

  const restore = async (view: ViewerHandle, root: Element, { scale, offsetX, offsetY }: ReadingStateRecord) => {
    const current = view.getViewState()?.scale
    if (!Number.isFinite(current)) throw new Error('PDF view state unavailable')
    const page = pageNumber()
    const offset = measureOffset(root, page)
    if (!offset) throw new Error('PDF view state unavailable')
    const { wrapper, x, y } = offset
    const scroll = {
      left: wrapper.scrollLeft - x + offsetX * current!,
      top: wrapper.scrollTop - y + offsetY * current!,
    }
    await view.applyViewState({ renderer: 'pdf', page, scale, scroll }, { action: 'restore', source: 'initial' })
  }

  const becomeReady = async (view: ViewerHandle, { root, abort: { signal } }: AttachedView) => {
    await waitForPdfPageReady(root, pageNumber, signal)
    if (saved) {
      await restore(view, root, saved)
      await waitForPdfPageReady(root, pageNumber, signal)
    }
    if (!send) return
    const anchor = capture()
    if (!anchor) throw new Error('PDF reading anchor unavailable')
    await send(anchor)
  }

  const contentReady = () => {
    if (phase !== 'waiting' || !handle || !attached?.loaded) return
    const view = attached
    phase = 'running'
    becomeReady(handle, view).then(
      () => {
        if (lifetime.signal.aborted) return
        phase = 'ready'
        view.settled = true
        onReady()
      },
      error => {
        // A view that went away is no failure: the next one takes over.
        phase = view.abort.signal.aborted ? 'waiting' : 'failed'
        if (phase === 'failed') onError(error)
        else contentReady()
      },
    )
  }

  const reportPlace = () => {
    frame ??= requestAnimationFrame(() => {
      frame = undefined
      const anchor = capture()
      if (anchor) send?.(anchor).catch(error => isAbortError(error) || onError(error))
    })
  }

  const detach = () => {
    if (!attached) return
    attached.abort.abort()
    attached = undefined
    viewStands = awaitView()
  }

  return {
    initialViewState: saved && { renderer: 'pdf', page: saved.page, scale: saved.scale },
    /** The page that has to be readable for the document to count as shown. */
    pageNumber,
    setController(controller: ViewerHandle) {
      handle = controller
      contentReady()
    },
    /** A PDF view begins. */
    setRoot(root: Element) {
      detach()
      if (lifetime.signal.aborted) return
      attached = { root, abort: new AbortController(), loaded: false, settled: false }
      announceView()
      contentReady()
    },
    /** The PDF view ended; another may follow. */
    detach,
    /** Resolves when there is a PDF view, which may still load its document. */
    viewStands: () => viewStands,
    contentReady,
    onEvent(event: ViewerEvent) {
      if (!attached) return
      if (event.type === 'load-complete') {
        attached.loaded = true
        contentReady()
      } else if (event.type === 'view-state-change') {
        const { source } = event.payload
        attached.settled ||= phase === 'ready' && (source === 'user' || source === 'api')
        if (attached.settled) reportPlace()
      }
    },
    /** Ends the reports for good. */
    close() {
      lifetime.abort()
      detach()
      if (frame !== undefined) cancelAnimationFrame(frame)
    },
  }
}

export type PdfReadingState = ReturnType<typeof createPdfReadingState>
