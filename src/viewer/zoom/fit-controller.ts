import type { FitMode, FitRequest, FitResizePolicy, FitResult, FitSettings, ViewerOptions } from '../contract'
import { findViewStateProvider } from '../place/view-state'
import { findZoomProvider } from './zoom'

const modes: readonly unknown[] = ['auto', 'contain', 'cover', 'width', 'height', 'actual', 'scale-down']
const policies: readonly unknown[] = ['until-interaction', 'always', 'initial']
const retryable: readonly unknown[] = ['pending', 'retry', 'image-not-ready', 'unmeasurable']
const mostRetries = 8
const retryStep = 32
/** The size of a view in a closed dialog, which shows its document as before when it opens again. */
const hidden = '0 0'

const positive = (value: unknown) => {
  const number = Number(value)
  return Number.isFinite(number) && number > 0 ? number : undefined
}

/** The `fit` option in full; undefined where it asks for no fit. */
export const normalizeFitSettings = (value: unknown): FitSettings | undefined => {
  const plain = { mode: 'auto', resize: 'until-interaction', padding: 0 } as const
  if (modes.includes(value)) return { ...plain, mode: value as FitMode }
  if (!value || typeof value !== 'object' || Array.isArray(value)) return undefined
  const { mode, resize, padding, minScale, maxScale } = value as Partial<FitSettings>
  const least = positive(minScale)
  const most = positive(maxScale)
  return {
    mode: modes.includes(mode) ? mode! : plain.mode,
    resize: policies.includes(resize) ? resize! : plain.resize,
    padding: positive(padding) ?? 0,
    ...(least && { minScale: least }),
    ...(most && { maxScale: Math.max(most, least ?? 0) }),
  }
}

interface FitControllerSettings {
  root(): HTMLElement | null | undefined
  enabled?(): boolean
  /** False while a document is loading: in the end it is fitted or returns to its kept place. */
  isShown?(): boolean
  getFit(): ViewerOptions['fit']
  /** Learns of applied fits only. */
  onFit?(result: FitResult): void
}

type Source = FitRequest['source']
type Reason = FitRequest['reason']

/** Fits documents to their viewport: on request, after a load, and on resize as long as the `fit` option says. */
export const createFitController = ({ root, enabled, isShown, getFit, onFit }: FitControllerSettings) => {
  let interacted = false
  let retries = 0
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  let refitFrame: number | undefined
  let observer: ResizeObserver | undefined
  let observed: HTMLElement | undefined
  /** The size in which a kept place was restored. Its scale stays as long, though scroll bars come and go. */
  let restoredIn: string | undefined

  const measureView = () => `${observed?.offsetWidth} ${observed?.offsetHeight}`
  const cancelRetry = () => clearTimeout(retryTimer)
  const cancelRefit = () => refitFrame !== undefined && cancelAnimationFrame(refitFrame)

  const retry = (value: unknown, source: Source, reason: Reason) => {
    if (retries >= mostRetries) return
    cancelRetry()
    const again = () => attempt(value, source, reason === 'api' ? 'api' : 'retry')
    retryTimer = setTimeout(() => void again().catch(reportFailure), retryStep * ++retries)
  }

  const attempt = async (value: unknown, source: Source = 'api', reason: Reason = 'api'): Promise<FitResult> => {
    const wanted = value ?? getFit()
    const settings = normalizeFitSettings(wanted ?? (reason === 'api' ? 'auto' : undefined))
    const { mode = 'auto', resize = 'until-interaction' } = settings ?? {}
    const refuse = (why: string): FitResult => ({
      applied: false,
      mode: mode as FitMode,
      resize: resize as FitResizePolicy,
      source,
      reason: why,
      provider: 'none',
    })
    const postpone = (why: string) => {
      retry(value, source, reason)
      return refuse(why)
    }
    if (!settings) return refuse('not-configured')
    if (enabled?.() === false) return refuse('disabled')
    const container = root()
    if (!container) return postpone('no-root')
    const box = container.getBoundingClientRect()
    const width = box.width || container.clientWidth
    const height = box.height || container.clientHeight
    if (!width || !height) return postpone('zero-size')

    const request: FitRequest = {
      ...settings,
      source,
      reason,
      viewportWidth: Math.max(0, width - 2 * settings.padding),
      viewportHeight: Math.max(0, height - 2 * settings.padding),
      container,
    }
    const providers = [
      ['view-state', findViewStateProvider(container)],
      ['zoom', findZoomProvider(container)],
    ] as const
    let lastReason: string | undefined
    for (const [name, provider] of providers) {
      const answer = await provider?.fit?.(request)
      if (!answer) continue
      const result: FitResult = { ...answer, applied: answer.applied === true, mode, resize, source, provider: name }
      for (const field of ['mode', 'resize', 'source', 'provider'] as const) {
        if (answer[field]) Object.assign(result, { [field]: answer[field] })
      }
      if (result.applied) {
        retries = 0
        onFit?.(result)
        return result
      }
      lastReason = answer.reason
    }
    if (!providers.some(([, provider]) => provider)) return postpone('no-provider')
    return retryable.includes(lastReason) ? postpone('unsupported') : refuse('unsupported')
  }

  const mayRefit = () => {
    const { resize = 'initial' } = normalizeFitSettings(getFit()) ?? {}
    return isShown?.() !== false && (resize === 'always' || (resize === 'until-interaction' && !interacted))
  }
  const scheduleFit = (reason: Reason = 'resize') => {
    cancelRefit()
    retries = 0 // Those of a view that was hidden until now are used up.
    refitFrame = requestAnimationFrame(() => {
      if (mayRefit()) void attempt(undefined, 'viewer', reason).catch(reportFailure)
    })
  }
  const resetAutoFit = () => {
    cancelRetry()
    cancelRefit()
    retries = 0
    interacted = false
    restoredIn = undefined
  }

  return {
    normalize: normalizeFitSettings,
    fit(value?: unknown, { source = 'api', reason = 'api' }: { source?: Source; reason?: Reason } = {}) {
      cancelRetry()
      interacted = false
      restoredIn = undefined
      return attempt(value, source, reason)
    },
    /** The fit after a load, left out where a kept place is restored instead. */
    async applyInitialFit({ skip = false }: { skip?: boolean } = {}): Promise<FitResult> {
      resetAutoFit()
      if (!skip) return attempt(undefined, 'initial', 'initial')
      restoredIn = measureView()
      const { mode = 'auto', resize = 'until-interaction' } = normalizeFitSettings(getFit()) ?? {}
      return { applied: false, mode, resize, source: 'initial', reason: 'initial-view-state', provider: 'none' }
    },
    /** To be called when the document is announced, for which the page may have made room beside its controls. */
    measureAgain() {
      if (restoredIn) restoredIn = measureView()
    },
    scheduleFit,
    observe() {
      observer?.disconnect()
      observed = root() ?? undefined
      if (!observed || typeof ResizeObserver === 'undefined') return
      observer = new ResizeObserver(() => {
        const size = measureView()
        if (size === hidden) return
        if (restoredIn === hidden) restoredIn = size
        if (size === restoredIn) return
        restoredIn = undefined
        scheduleFit()
      })
      observer.observe(observed)
    },
    markUserInteraction() {
      cancelRetry()
      interacted = true
    },
    /** Notes whether the reader or a kept place holds off fits; the answer makes that so again in a document drawn anew. */
    noteInteraction() {
      const before = interacted
      const wasRestored = restoredIn !== undefined
      return () => {
        interacted = before
        if (!wasRestored) return
        cancelRefit()
        restoredIn = measureView()
      }
    },
    resetAutoFit,
    destroy() {
      observer?.disconnect()
      resetAutoFit()
    },
  }
}

/** Nobody waits for a fit that the viewer starts by itself, so its failure goes to the page's error log. */
const reportFailure = (error: unknown) => console.error(error)
