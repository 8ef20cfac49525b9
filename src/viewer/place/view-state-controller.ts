/*
 * Keeps a copy of the place that the provider below a root reports, and hands requests to restore
 * one on to it. Asking and restoring go through refreshProvider, which looks up the provider that
 * counts now, moves the subscription if it is another, and reads its state afresh; the two getters
 * answer what was last kept. States are cloned on their way in and out, so that no holder can
 * alter the kept one.
 */
import type { ApplyViewStateOptions, ViewState, ViewStateChange, ViewStateProvider } from '../contract'
import { createProviderLookup } from '../provider-lookup'
import { cloneViewState, findViewStateProvider, viewStateProviders } from './view-state'

interface ViewStateControllerSettings {
  root(): Element | null | undefined
  enabled?(): boolean
  onChange?(change: ViewStateChange): void
}

/** Follows the view-state provider of the shown document: its place, kept as a copy, and requests to restore one. */
export const createViewStateController = ({ root, enabled, onChange }: ViewStateControllerSettings) => {
  let provider: ViewStateProvider | undefined
  let unsubscribe: (() => void) | undefined
  let state: ViewState | null = null
  let version = 0
  let destroyed = false
  const lookup = createProviderLookup({ registry: viewStateProviders, find: findViewStateProvider, root })

  const follow = (next: ViewStateProvider | undefined) => {
    // A switch outdates running restores too, so what they reach later isn't written over the
    // state that follows.
    version++
    unsubscribe?.()
    provider = next
    unsubscribe = next?.subscribe(change => {
      // News from a provider that was left is dropped, even if unsubscribing didn't silence it.
      if (destroyed || provider !== next) return
      state = cloneViewState(change.state)
      if (state) onChange?.({ ...change, state: cloneViewState(state)! })
    })
  }
  const clearProvider = () => {
    follow(undefined)
    lookup.forget()
    state = null
  }
  const refreshProvider = () => {
    if (destroyed || enabled?.() === false) {
      clearProvider()
      return undefined
    }
    const found = lookup.find()
    if (found !== provider) follow(found)
    state = cloneViewState(provider?.getState())
    return provider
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
      lookup.observe(refreshProvider)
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
      // The document may have been replaced during the wait; the answer is then whatever is kept
      // now, null after clearProvider.
      if (destroyed || lookup.find() !== current) return cloneViewState(state)
      const reached = cloneViewState(result || current.getState())
      if (version === request) state = cloneViewState(reached)
      return reached
    },
    destroy() {
      // Set first: from here on refreshProvider can only clear, so a late call doesn't subscribe
      // again.
      destroyed = true
      clearProvider()
      lookup.stop()
    },
  }
}
