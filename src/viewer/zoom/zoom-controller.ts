/*
 * Runs zoom steps and gestures against whatever zoom provider the current root offers. A step
 * looks the provider up afresh, asks `beforeZoom`, lets the provider change the scale and then
 * brings the middle of the view back. `provider`, `state` and `stepping` are shared by steps,
 * subscription and gestures, so a provider is taken up in `refreshProvider` and dropped in
 * `clearProvider` or there. `observe` binds the gestures and starts the lookup's watching;
 * `destroy` ends both.
 */
import type { ViewerOptions, ZoomProvider, ZoomState } from '../contract'
import { findScrollContainer } from '../place/scroll-container'
import { findViewStateProvider } from '../place/view-state'
import { createProviderLookup } from '../provider-lookup'
import { holdMiddle, holdPoint } from './held-point'
import { findZoomProvider, normalizeZoomState, type ZoomOperation, zoomProviders } from './zoom'
import { bindZoomGestures } from './zoom-gestures'

interface ZoomControllerSettings {
  /** The element to search for a provider: the drawn document, or the viewer's own element without one. */
  root(): HTMLElement | null | undefined
  enabled?(): boolean
  gestures?(): ViewerOptions['zoomGestures']
  /** Answers false to refuse a step. */
  beforeZoom?(operation: ZoomOperation): Promise<boolean> | boolean
  onChange?(state: ZoomState): void
}

/** A view that keeps its place by itself would go back there after zooming, so it is told where the document is now. */
const tellPlace = async (root: HTMLElement, scroller: Element | undefined) => {
  // Without a scroller there is no position to tell, and a root marked `generic` isn't told
  // either.
  if (!scroller || root.dataset.viewerViewStateProvider === 'generic') return
  const { scrollTop: top, scrollLeft: left } = scroller
  await findViewStateProvider(root)?.applyState?.({ scroll: { top, left } }, { source: 'user', notify: false })
}

/** Follows the zoom provider of the shown document and passes zoom steps and gestures on to it. */
export const createZoomController = (settings: ZoomControllerSettings) => {
  const { root, enabled, gestures, beforeZoom, onChange } = settings
  const lookup = createProviderLookup({ registry: zoomProviders, find: findZoomProvider, root })
  let provider: ZoomProvider | undefined
  let unsubscribe: (() => void) | undefined
  let stopGestures: (() => void) | undefined
  let state = normalizeZoomState(undefined)
  // True while a step's `run` is under way: the subscription then updates `state` but leaves
  // `onChange` alone, as the step answers the new state itself.
  let stepping = false

  const clearProvider = () => {
    unsubscribe?.()
    unsubscribe = provider = undefined
    lookup.forget()
    // Back to scale 1 with no step possible, so that nothing of the dropped provider stays
    // readable.
    state = normalizeZoomState(undefined)
  }
  const refreshProvider = () => {
    if (enabled?.() === false) {
      clearProvider()
      return undefined
    }
    const found = lookup.find()
    // Subscribes only when the provider has changed; steps and gestures come through here often
    // and would otherwise pile up subscriptions.
    if (found !== provider) {
      unsubscribe?.()
      provider = found
      unsubscribe = found?.subscribe(() => {
        state = normalizeZoomState(found.getState())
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
    if (!current || (await beforeZoom?.(operation)) === false) return { ...state }
    const element = root()
    const scroller = findScrollContainer(element)
    // Must be taken before `run`, while the old scale still shows. Calling the answer afterwards
    // restores that middle and gives `tellPlace` its scroller.
    const keepMiddle = element && scroller && holdMiddle(element, scroller)
    stepping = true
    try {
      const result = await run(current)
      if (element) void tellPlace(element, keepMiddle?.())
      // A provider whose method answers nothing is asked for its state instead.
      state = normalizeZoomState(result || current.getState())
    } finally {
      // Also after a failed `run`, or `onChange` would stay silent for good.
      stepping = false
    }
    return { ...state }
  }
  const stop = () => {
    stopGestures?.()
    stopGestures = undefined
    lookup.stop()
  }

  return {
    get provider() {
      return provider
    },
    get state() {
      return state
    },
    hasProvider: () => refreshProvider() !== undefined,
    refreshProvider,
    clearProvider,
    observe() {
      // Ends an earlier binding first, so observing again, such as for a new root, doesn't handle
      // each event twice.
      stop()
      const element = root()
      if (element) {
        stopGestures = bindZoomGestures(element, {
          provider: refreshProvider,
          enabled,
          settings: gestures,
          beforeZoom,
          holdPoint(point) {
            const shown = root()
            if (!shown) return undefined
            const bringTo = holdPoint(shown, point)
            return to => void tellPlace(shown, bringTo(to))
          },
          onZoom() {
            refreshProvider()
            onChange?.({ ...state })
          },
        })
      }
      lookup.observe(refreshProvider)
      refreshProvider()
    },
    // A copy, unlike the `state` getter, which hands out the object held here.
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
