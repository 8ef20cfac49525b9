import type { ScrollState, ViewState, ViewStateChange, ViewStateProvider, ZoomState } from '../contract'
import { createProviderRegistry, queryDeep } from '../providers'

const attribute = 'data-viewer-view-state-provider'
export const viewStateProviders = /* @__PURE__ */ createProviderRegistry<ViewStateProvider>(
  attribute,
  '__korvelViewerViewStateProvider',
)

/** Offers a document's place: reading, restoring and reporting it. */
export const registerViewStateProvider = (element: Element, provider: ViewStateProvider) =>
  viewStateProviders.register(element, provider)
export const unregisterViewStateProvider = (element: Element | null | undefined) =>
  viewStateProviders.unregister(element)

/** The provider at or below a root; a renderer's own wins over the generic one, which says so in the attribute. */
export const findViewStateProvider = (root: Element | null | undefined) => {
  if (!root) return undefined
  const own = viewStateProviders.of(root)
  if (own && root.getAttribute(attribute) !== 'generic') return own
  const marked = queryDeep(root, `[${attribute}]:not([${attribute}="generic"])`) ?? queryDeep(root, `[${attribute}]`)
  return marked ? viewStateProviders.of(marked) : own
}

/** A copy that later changes of the view don't reach; null for no state. */
export const cloneViewState = (state: ViewState | null | undefined): ViewState | null => {
  if (!state) return null
  const copy: ViewState = { ...state }
  for (const part of ['zoom', 'scroll', 'navigation', 'extra', 'spreadsheet'] as const) {
    if (state[part]) copy[part] = { ...state[part] }
  }
  const range = copy.spreadsheet?.range
  if (range && typeof range === 'object') copy.spreadsheet!.range = { ...range }
  return copy
}

/** The record that a provider emits when its state changed. */
export const viewStateChangeEvent = (
  state: ViewState | null | undefined,
  { action = 'init', source = 'viewer', timestamp = Date.now() }: Partial<Omit<ViewStateChange, 'state'>> = {},
): ViewStateChange => ({ state: cloneViewState(state) ?? {}, action, source, timestamp })

const ratio = (position: number, range: number) => (range > 0 ? position / range : 0)

type Scroller = Pick<
  Element,
  'scrollTop' | 'scrollLeft' | 'scrollWidth' | 'scrollHeight' | 'clientWidth' | 'clientHeight'
>

/** The scroll position of an element, or of a view that scrolls by itself. */
export const scrollSnapshot = (element: Scroller): Required<Omit<ScrollState, 'place'>> => {
  const { scrollTop: top = 0, scrollLeft: left = 0, scrollWidth: width = 0, scrollHeight: height = 0 } = element
  const { clientWidth = 0, clientHeight = 0 } = element
  return {
    top,
    left,
    width,
    height,
    clientWidth,
    clientHeight,
    topRatio: ratio(top, height - clientHeight),
    leftRatio: ratio(left, width - clientWidth),
  }
}

/**
 * The scale to restore; undefined where there is none, or where the document followed the width of its view and the shown
 * one does so too: the view may have another width by now.
 */
export const scaleToRestore = ({ scale, zoom }: ViewState, shown: Partial<ZoomState> | undefined) => {
  const kept = Number(scale ?? zoom?.scale ?? Number.NaN)
  const follows = zoom?.followsWidth && shown?.followsWidth && kept === zoom.scale
  return follows || !Number.isFinite(kept) ? undefined : kept
}

const isPositive = (number: number) => Number.isFinite(number) && number > 0

const isFilled = (record: object | undefined) => Boolean(record && Object.keys(record).length)

/** Whether a state holds anything that would bring a reader somewhere. */
export const isRestorableViewState = (state: ViewState | null | undefined) => {
  if (!state) return false
  const { page, rotation, navigation, extra, scroll } = state
  return (
    isPositive(Number(state.scale ?? state.zoom?.scale)) ||
    Number.isFinite(page) ||
    Number.isFinite(rotation) ||
    isFilled(navigation) ||
    isFilled(extra) ||
    [scroll?.top, scroll?.left, scroll?.topRatio, scroll?.leftRatio].some(Number.isFinite)
  )
}
