import { translate } from '../locales'
import type { DocumentSource, Viewer, ViewerOptions } from '../viewer'
import { type FetchFile, type ReadingPhase, readDocumentSource, sourceType } from './source-reading'

/** One run of the pipeline. */
interface LoadToken {
  abort: AbortController
  phase: ReadingPhase
  /** Until its load completes or fails. */
  pending: boolean
  /** Its source was handed to the core. */
  rendering: boolean
}

interface LoadOutcome {
  loading: boolean
  ready?: false
  error?: unknown
}

interface PipelineSettings {
  viewer: Viewer
  pageHref: string
  fetchFile?: FetchFile
  getOptions(): ViewerOptions | undefined
  /** A run started, handed its source over, failed, or ended without a document. */
  onOutcome(outcome?: LoadOutcome): void
  /** The phase changed within a run. */
  onPhase(phase: ReadingPhase): void
  onError?(error: unknown, source: DocumentSource): void
}

/** Reads sources and hands them to the core, one at a time: each run ends the one before it. */
export const createLoadPipeline = (settings: PipelineSettings) => {
  const { viewer, pageHref, fetchFile, getOptions, onOutcome, onPhase, onError } = settings
  let source: DocumentSource | undefined
  let current: LoadToken | undefined
  let rendering: LoadToken | undefined

  const abort = () => {
    const token = current
    current = undefined
    token?.abort.abort()
  }

  /** Undefined when the run ended without a document, or a newer one began. */
  const run = async (next: DocumentSource) => {
    abort()
    source = next
    const token: LoadToken = { abort: new AbortController(), phase: 'reading', pending: true, rendering: false }
    const { signal } = token.abort
    const isCurrent = () => current === token && !signal.aborted
    current = token
    const fail = (error: unknown) => {
      if (!isCurrent()) return undefined
      token.pending = false
      onOutcome({ loading: false, ready: false, error: error ?? new Error(translate(getOptions(), 'error.unknown')) })
      onError?.(error, next)
      throw error
    }
    onOutcome({ loading: true })
    try {
      await viewer.prepare()
      if (!isCurrent()) return undefined
      const renderer = viewer.getRenderer(sourceType(next))
      const read = await readDocumentSource(next, {
        rendererReads: renderer?.sourceAccess === 'stream-preferred' && renderer.load !== undefined,
        fetchFile,
        signal,
        streaming: getOptions()?.pdf?.streaming,
        pageHref,
        locale: getOptions(),
        onPhase(phase) {
          if (!isCurrent()) return
          token.phase = phase
          onPhase(phase)
        },
      })
      if (!isCurrent()) return undefined
      if (read.buffer || read.file) token.phase = 'reading'
      token.rendering = true
      rendering = token
      onOutcome()
      const session = await viewer.load(read, { signal })
      if (!session) return undefined
      // Some views stand before their document is read.
      const opened = session.rendered.opened?.catch(fail)
      opened?.catch(() => {}) // It is told above; who waits for the document hears of it too.
      return { opened }
    } catch (error) {
      return fail(error)
    } finally {
      // The core may end a load without a word, for instance when the renderer itself was aborted.
      if (isCurrent() && token.pending) {
        token.pending = false
        onOutcome({ loading: false })
      }
    }
  }

  return {
    run,
    abort,
    get source() {
      return source
    },
    get pending() {
      return current?.pending ?? false
    },
    /** What the reader waits for. */
    get phase() {
      return current?.pending ? current.phase : undefined
    },
    /** The core draws the current source, so its events tell of it and not of the document before. */
    get isRendering() {
      return current !== undefined && current === rendering
    },
    /** False while a newer source is still being read: events of the shown document then say nothing new. */
    get passesEvents() {
      return current === rendering
    },
    complete() {
      if (current) current.pending = false
    },
    /** Ends the current run and forgets its source. */
    clear() {
      abort()
      rendering = source = undefined
    },
  }
}
