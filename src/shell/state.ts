import {
  cloneViewState,
  type DocumentAnchor,
  type LifecyclePayload,
  mergeZoomAvailability,
  type OperationAvailability,
  type SearchState,
  type Viewer,
  type ViewerEvent,
  type ViewState,
  type ZoomState,
} from '../viewer'
import { deepEqualOptions } from './option-changes'

export interface ShellState {
  loading: boolean
  /** The document shows. A PDF may still be loading; if that fails, this becomes false again. */
  ready: boolean
  error?: unknown
  lastEvent?: ViewerEvent
  lifecycle?: LifecyclePayload
  availability?: OperationAvailability
  search?: SearchState
  zoom?: ZoomState
  location?: DocumentAnchor | null
  viewState?: ViewState | null
}

const isLifecycle = (event: ViewerEvent): event is Extract<ViewerEvent, { payload: LifecyclePayload }> =>
  event.type === 'load-start' ||
  event.type === 'load-complete' ||
  event.type === 'unload-start' ||
  event.type === 'unload-complete'

/** What the shell knows of its viewer, gathered from the viewer's events. */
export const createShellState = (viewer: Viewer) => {
  const state: ShellState = { loading: false, ready: false }
  let lastVersion = -1
  const getZoom = () => state.zoom ?? viewer.getZoomState()
  const getAvailability = () => mergeZoomAvailability(state.availability ?? viewer.getCapabilities(), getZoom())

  return {
    state,
    getZoom,
    getAvailability,
    /** A copy that embedding pages may keep and change. */
    getSnapshot: (): ShellState => ({
      ...state,
      availability: getAvailability(),
      ...(state.search && { search: { ...state.search, matches: [...state.search.matches] } }),
      ...(state.zoom && { zoom: { ...state.zoom } }),
      ...(state.location && { location: { ...state.location } }),
      ...(state.viewState && { viewState: cloneViewState(state.viewState) }),
    }),
    /** Whether an event tells of a load that a newer one has replaced. */
    isOutdated: (event: ViewerEvent) => isLifecycle(event) && event.payload.version < lastVersion,
    /** Whether the toolbar may look different after an event. Scrolling sends several a frame that say nothing new. */
    concernsToolbar({ type, payload }: ViewerEvent) {
      if (type === 'zoom-change') return !deepEqualOptions(state.zoom, payload)
      if (type === 'operation-availability-change') return !deepEqualOptions(state.availability, payload)
      return type !== 'view-state-change'
    },
    /** Takes in an event. `isPending` tells whether another document is on its way. */
    take(event: ViewerEvent, isPending: boolean) {
      state.lastEvent = event
      if (isLifecycle(event)) {
        const { type, payload } = event
        lastVersion = payload.version
        state.lifecycle = payload
        state.ready = type === 'load-complete'
        state.loading = type.endsWith('-start') || (type === 'unload-complete' && isPending)
        if (type === 'load-start') state.error = state.search = undefined
      } else if (event.type === 'operation-availability-change') state.availability = event.payload
      else if (event.type === 'search-change') state.search = event.payload
      else if (event.type === 'location-change') state.location = event.payload
      else if (event.type === 'zoom-change') state.zoom = event.payload
      else if (event.type === 'view-state-change') state.viewState = event.payload.state
    },
  }
}
