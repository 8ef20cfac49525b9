/*
 * Keeps one subscription to the provider found under the root and copies states on their way in
 * and out, so neither side can change the other's. Most entries go through refreshProvider, which
 * looks the provider up anew, moves the subscription if it is another one and reads its state. A
 * version number tells applyState whether its answer is still the newest.
 */
import type { ApplyViewStateOptions, ViewState, ViewStateChange, ViewStateProvider } from './contract'
import { observeChildren } from './mutations'
import { cloneViewState, findViewStateProvider } from './view-state'

interface ViewStateControllerSettings {
  root(): Element | null | undefined
  enabled?(): boolean
  onChange?(change: ViewStateChange): void
}

/** Follows the view-state provider of the shown document: its place, kept as a copy, and requests to restore one. */
export const createViewStateController = ({ root, enabled, onChange }: ViewStateControllerSettings) => {
  let provider: ViewStateProvider | undefined
  let unsubscribe: (() => void) | undefined
  let stopObserving: (() => void) | undefined
  let state: ViewState | null = null
  let version = 0
  let destroyed = false

  const follow = (next: ViewStateProvider | undefined) => {
    // Outdates the requests under way, so their late answers can't overwrite the state, even if
    // the same provider has come back in the meantime.
    version++
    unsubscribe?.()
    provider = next
    unsubscribe = next?.subscribe(change => {
      if (destroyed || provider !== next) return
      state = cloneViewState(change.state)
      if (state) onChange?.({ ...change, state: cloneViewState(state)! })
    })
  }
  const clearProvider = () => {
    follow(undefined)
    state = null
  }
  const refreshProvider = () => {
    if (destroyed || enabled?.() === false) {
      clearProvider()
      return undefined
    }
    const found = findViewStateProvider(root())
    // The same provider keeps its subscription; its state is read anew either way.
    if (found !== provider) follow(found)
    state = cloneViewState(provider?.getState())
    return provider
  }
  const stop = () => {
    stopObserving?.()
    stopObserving = undefined
  }

  return {
    get provider() {
      return provider
    },
    get state() {
      return cloneViewState(state)
    },
    hasProvider: () => refreshProvider() !== undefined,
    refreshProvider,
    clearProvider,
    observe() {
      stop()
      stopObserving = observeChildren(root(), refreshProvider)
      refreshProvider()
    },
    getState() {
      refreshProvider()
      return cloneViewState(state)
    },
    /** Answers the resulting state. Of overlapping requests the last one started is kept. */
    async applyState(wanted: ViewState | null | undefined, options?: ApplyViewStateOptions) {
      const current = refreshProvider()
      if (!current?.applyState) return cloneViewState(state)
      const request = ++version
      const result = await current.applyState(cloneViewState(wanted) ?? {}, options)
      // The document may have been replaced during the wait, and what the old one reached says
      // nothing about the new one.
      if (destroyed || findViewStateProvider(root()) !== current) return cloneViewState(state)
      const reached = cloneViewState(result || current.getState())
      // Of requests 1 and 2 the first may end last: the version is 2 by then, so the kept state
      // stays, while the first caller still learns what was reached.
      if (version === request) state = cloneViewState(reached)
      return reached
    },
    destroy() {
      // Set first, so a refresh that still comes clears instead of subscribing again.
      destroyed = true
      stop()
      clearProvider()
    },
  }
}

export type ViewStateController = ReturnType<typeof createViewStateController>
