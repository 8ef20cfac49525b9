// The reader's place in a workbook: sheet, zoom, scroll position, and a range that an embedding page may point at.
import {
  type ApplyViewStateOptions,
  cloneViewState,
  createEmitter,
  type ScrollState,
  scrollSnapshot,
  type ViewState,
  type ViewStateChange,
  type ViewStateProvider,
  waitForFrame,
} from '../../viewer'
import type { SheetCell, SheetViewer } from './sheet-viewer'
import type { createZoomProvider } from './zoom-provider'

interface SheetRange {
  sheetId: number
  startRow: number
  startCol: number
  endRow: number
  endCol: number
}

type Status = 'idle' | 'pending' | 'applied' | 'rejected' | 'failed' | 'cancelled' | 'disposed'

/** How long after a silent change the scrolling that it causes isn't reported. */
const quietPeriod = 180

const none = { x: 0, y: 0 }

const isPlace = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0

/**
 * Both corners belong to the range, and indices count from 0: the last row allowed is 1048575, the
 * last column 16383. Missing fields already fail isPlace, so the comparisons after it only meet
 * numbers.
 */
const isValidSheetRange = (range: Partial<SheetRange>): range is SheetRange => {
  const { sheetId, startRow, startCol, endRow, endCol } = range
  return (
    [sheetId, startRow, startCol, endRow, endCol].every(isPlace) &&
    startRow! <= endRow! &&
    startCol! <= endCol! &&
    endRow! < 1048576 &&
    endCol! < 16384
  )
}

interface ViewStateSettings {
  viewer: SheetViewer
  zoom: ReturnType<typeof createZoomProvider>
  /** Restoring a place ends a search that is under way. */
  onNavigate(): void
}

export const createSpreadsheetViewState = ({ viewer, zoom, onNavigate }: ViewStateSettings) => {
  const emitter = createEmitter<ViewStateChange>()
  let status: Status = 'idle'
  let highlighted: SheetRange | undefined
  // In milliseconds: a silent change at 1000 mutes notify until 1180.
  let quietUntil = 0
  /** Rises with every request; an older one no longer counts. */
  let turn = 0

  const getScroll = (): ScrollState => {
    // Before there is a grid the state is still complete, with zeros for the lengths.
    const { scroll, content, size } = viewer.grid ?? { scroll: none, content: none, size: none }
    return scrollSnapshot({
      scrollTop: scroll.y,
      scrollLeft: scroll.x,
      scrollWidth: Math.max(size.x, content.x),
      scrollHeight: Math.max(size.y, content.y),
      clientWidth: size.x,
      clientHeight: size.y,
    })
  }
  const getState = (): ViewState => ({
    renderer: 'spreadsheet-openxml',
    scale: viewer.zoom,
    zoom: zoom.getState(),
    scroll: getScroll(),
    spreadsheet: { sheetId: viewer.current, ...(highlighted && { range: { ...highlighted } }), status },
  })
  const emit = (action: string, source: ViewStateChange['source']) =>
    emitter.emit({ state: getState(), action, source, timestamp: Date.now() })

  // Raising the turn makes a restore under way give up at its next check. The status changes only
  // if a request was pending or a range highlighted, and listeners hear of it only in the latter
  // case.
  const cancel = () => {
    turn++
    if (status === 'disposed') return
    if (status === 'pending' || highlighted) status = 'cancelled'
    if (!highlighted) return
    highlighted = undefined
    viewer.redraw()
    emit('restore', 'viewer')
  }
  const restoreScroll = async (wanted: ScrollState) => {
    await waitForFrame()
    const { width = 0, height = 0, clientWidth = 0, clientHeight = 0 } = getScroll()
    // A position in pixels wins over a ratio, and without either the place is 0. A ratio counts
    // along the distance that can be scrolled: 0.5 in a content of 3000 with 600 in view gives
    // 1200.
    const place = (position: number | undefined, ratio: number | undefined, range: number) =>
      Number.isFinite(position) ? position! : Number.isFinite(ratio) ? ratio! * Math.max(0, range) : 0
    viewer.scrollTo({
      x: place(wanted.left, wanted.leftRatio, width - clientWidth),
      y: place(wanted.top, wanted.topRatio, height - clientHeight),
    })
  }
  /** Whether a place lies beyond what is known of a large sheet, which may not say how long it is. */
  const isBeyond = (range: SheetRange | undefined, scroll: ScrollState | undefined) => {
    const { totalRows = 0, totalCols = 0, isComplete } = viewer.state ?? {}
    if (isComplete) return false
    // With 100 rows known, row 99 is the last that can be reached; an end row of 100 lies beyond.
    if (range) return range.endRow >= totalRows || range.endCol >= totalCols
    const { height = 0, clientHeight = 0 } = getScroll()
    // A missing top counts as infinitely far, because a ratio can't be turned into pixels before
    // the full length is known.
    return scroll !== undefined && (scroll.top ?? Number.POSITIVE_INFINITY) > height - clientHeight
  }
  /** Goes where the state says; answers how that went. */
  const restore = async (state: ViewState, sheet: number | undefined, isCurrent: () => boolean): Promise<Status> => {
    const range = state.spreadsheet?.range as SheetRange | undefined
    // Refused before zoom or sheet are touched, so a request for a hidden or unknown sheet leaves
    // the view where it is.
    if (sheet !== undefined && !viewer.sheets.some(({ id, hidden }) => id === sheet && !hidden)) return 'rejected'
    const scale = Number(state.scale ?? state.zoom?.scale)
    // An absent scale has become NaN, fails the comparison and leaves the zoom as it is.
    if (scale > 0 && Number.isFinite(scale)) zoom.setZoom(scale)
    if (sheet !== undefined) await viewer.showSheet(sheet)
    if (isCurrent() && isBeyond(range, state.scroll)) await viewer.waitForEnd()
    // Each wait above may have let a newer request in; without this check the older one would go
    // on to move the view.
    if (!isCurrent()) return 'cancelled'
    if (!range) {
      if (state.scroll) await restoreScroll(state.scroll)
      return 'idle'
    }
    const { totalRows = 0, totalCols = 0 } = viewer.state ?? {}
    // Compared with the size as known after the wait; a range that still lies outside is refused
    // instead of revealed.
    if (range.endRow >= totalRows || range.endCol >= totalCols) return 'rejected'
    await viewer.reveal({ sheet: range.sheetId, row: range.startRow, col: range.startCol })
    if (!isCurrent()) return 'cancelled'
    highlighted = { ...range }
    viewer.redraw()
    return 'applied'
  }

  const provider: ViewStateProvider = {
    getState,
    subscribe: emitter.subscribe,
    fit: zoom.fit,
    async applyState(given, { action = 'restore', source = 'api', notify = true }: ApplyViewStateOptions = {}) {
      if (status === 'disposed') return getState()
      if (!notify) quietUntil = Date.now() + quietPeriod
      const state = cloneViewState(given) ?? {}
      cancel()
      // The previous request and its highlight are gone by now, so even a request refused below
      // clears them.
      const request = ++turn
      const range = state.spreadsheet?.range as Partial<SheetRange> | undefined
      // The sheet named in the range goes before the one beside it, so a range is shown in its own
      // sheet when the two differ.
      const sheet = range?.sheetId ?? state.spreadsheet?.sheetId
      if ((range && !isValidSheetRange(range)) || (sheet !== undefined && !isPlace(sheet))) {
        status = 'rejected'
        return getState()
      }
      onNavigate()
      status = 'pending'
      const isCurrent = () => request === turn
      const outcome = await restore(state, sheet as number | undefined, isCurrent).catch((): Status => 'failed')
      // A request that was overtaken must not write over the status of its successor.
      if (isCurrent()) status = outcome
      if (notify) emit(action, source)
      return getState()
    },
  }
  return {
    provider,
    cancel,
    /** Reports a change that the reader or the view made. */
    notify(action: string) {
      if (Date.now() >= quietUntil) emit(action, 'viewer')
    },
    isHighlighted: ({ sheet, row, col }: SheetCell) =>
      highlighted !== undefined &&
      sheet === highlighted.sheetId &&
      row >= highlighted.startRow &&
      row <= highlighted.endRow &&
      col >= highlighted.startCol &&
      col <= highlighted.endCol,
    dispose() {
      // Keeps a restore that is still waiting from replacing the disposed status when it comes
      // back.
      turn++
      status = 'disposed'
      highlighted = undefined
      emitter.clear()
    },
  }
}
