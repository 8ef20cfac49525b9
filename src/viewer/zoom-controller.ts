/*
 * Keeps a normalized copy of the zoom state of the provider under the root, and one subscription
 * to it. A step looks the provider up anew, asks beforeZoom, runs and answers the resulting state,
 * while onChange hears of changes that come when no step runs. Observing the root's children moves
 * the subscription when the document is replaced.
 */
import type { OperationName, ZoomProvider, ZoomState } from './contract'
import { observeChildren } from './mutations'
import { findZoomProvider, normalizeZoomState } from './zoom'

export type ZoomOperation = Extract<OperationName, 'zoom-in' | 'zoom-out' | 'zoom-reset'>

interface ZoomControllerSettings {
  /** The element to search for a provider: the drawn document, or the viewer's own element without one. */
  root(): Element | null | undefined
  enabled?(): boolean
  /** Answers false to refuse a step. */
  beforeZoom?(operation: ZoomOperation): Promise<boolean> | boolean
  onChange?(state: ZoomState): void
}

/** Follows the zoom provider of the shown document and passes zoom steps on to it. */
export const createZoomController = ({ root, enabled, beforeZoom, onChange }: ZoomControllerSettings) => {
  let provider: ZoomProvider | undefined
  let unsubscribe: (() => void) | undefined
  let stopObserving: (() => void) | undefined
  let state = normalizeZoomState(undefined)
  let stepping = false

  // Puts the state back to what it was before any provider came, so callers still get a whole
  // record.
  const clearProvider = () => {
    unsubscribe?.()
    unsubscribe = provider = undefined
    state = normalizeZoomState(undefined)
  }
  const refreshProvider = () => {
    if (enabled?.() === false) {
      clearProvider()
      return undefined
    }
    const found = findZoomProvider(root())
    // Compared by identity, so repeated lookups don't pile up subscriptions.
    if (found !== provider) {
      unsubscribe?.()
      provider = found
      unsubscribe = found?.subscribe(() => {
        state = normalizeZoomState(found.getState())
        // During a step the caller gets the state as its answer, so the change isn't reported here
        // as well.
        if (!stepping) onChange?.({ ...state })
      })
    }
    state = normalizeZoomState(provider?.getState())
    return provider
  }
  const step = async (
    operation: ZoomOperation,
    run: (provider: ZoomProvider) => ReturnType<ZoomProvider['zoomIn']>,
  ) => {
    const current = refreshProvider()
    // Only a plain false refuses; undefined lets the step go on. Without a provider nobody is
    // asked.
    if (!current || (await beforeZoom?.(operation)) === false) return { ...state }
    stepping = true
    try {
      const result = await run(current)
      // A provider may answer nothing, and is then asked for its state.
      state = normalizeZoomState(result || current.getState())
    } finally {
      // Also after a failed step, or later changes would stay unreported.
      stepping = false
    }
    return { ...state }
  }
  const stop = () => {
    stopObserving?.()
    stopObserving = undefined
  }

  return {
    get provider() {
      return provider
    },
    hasProvider: () => refreshProvider() !== undefined,
    refreshProvider,
    clearProvider,
    observe() {
      stop()
      stopObserving = observeChildren(root(), refreshProvider)
      refreshProvider()
    },
    getState: () => ({ ...state }),
    zoomIn: () => step('zoom-in', current => current.zoomIn()),
    zoomOut: () => step('zoom-out', current => current.zoomOut()),
    resetZoom: () => step('zoom-reset', current => current.resetZoom()),
    destroy() {
      stop()
      clearProvider()
    },
  }
}

export type ZoomController = ReturnType<typeof createZoomController>
