// Shows one sheet of the workbook at a time: asks for the rows around the reader, and lets the grid draw them.
import type { Translator } from '../../locales'
import type { SheetListEntry, SheetPage } from '../protocol'
import { copyTextToClipboard, toTabSeparated } from './clipboard'
import { toggleHidden, type ViewElements } from './elements'
import type { CopyRequest, GridColumn } from './grid/config'
import { createGrid, type GridControl } from './grid/grid'
import type { SearchMark } from './grid-adapter'
import { buildGridConfig, contentSize, fillViewport } from './grid-config'
import { createOverlay } from './overlay'
import {
  addPage,
  applyStructure,
  cellText,
  createSheetState,
  planRowWindows,
  type VirtualSheetState,
  windowSizeFor,
  windowStartOf,
} from './sheet-state'
import { createTabs } from './tabs'
import type { WorkbookClient } from './workbook-client'
import { clampZoomScale } from './zoom-scale'

export interface SheetCell {
  sheet: number
  row: number
  col: number
}

interface SheetViewerSettings {
  elements: ViewElements
  client: WorkbookClient
  translate: Translator
  darkMode: boolean
  fillViewport: boolean
  resizableColumns: boolean
  resizableRows: boolean
  /** Shrinks the first sheet to the width of the view. */
  fitsFirstSheet: boolean
  markOf(cell: SheetCell): SearchMark | undefined
  errorText(error: unknown): string
  onScroll(): void
  onZoom(): void
  /** The reader chose another sheet. */
  onNavigate(): void
}

/** Rows that may be copied at once. */
const maxCopiedRows = 100_000

const countFormat = new Intl.NumberFormat()
const formatCount = (count: number) => countFormat.format(count)

/** Leaves an element alone that says it already. */
const write = (element: HTMLElement, text: string) => {
  if (element.textContent !== text) element.textContent = text
}

export const createSheetViewer = (settings: SheetViewerSettings) => {
  const { elements, client, translate, markOf } = settings
  const { target } = elements
  const page = target.ownerDocument
  const overlay = createOverlay(elements)
  const states = new Map<number, VirtualSheetState>()
  /** Large sheets that are read to their end. */
  const completions = new Map<number, Promise<void>>()
  /** Where the reader left each sheet, without zoom. */
  const places = new Map<number, { x: number; y: number }>()
  let sheets: SheetListEntry[] = []
  let current = -1
  let state: VirtualSheetState | undefined
  let grid: GridControl | undefined
  let zoom = 1
  let isFitted = !settings.fitsFirstSheet
  let errorText = ''
  /** The size for which the grid was laid out. */
  let area = { width: 0, height: 0 }
  let lastScroll = { x: 0, y: 0 }
  let direction: 1 | -1 = 1
  let destroyed = false

  // --- What stands around the grid ---

  const updateChrome = () => {
    const entry = sheets[current]
    toggleHidden(elements.loading, Boolean(state) || Boolean(errorText) || current < 0)
    write(
      elements.loadingTitle,
      entry?.name
        ? translate('spreadsheet.state.preparingSheetNamed', { name: entry.name })
        : translate('spreadsheet.state.preparingSheet'),
    )
    write(elements.error, errorText)
    toggleHidden(elements.error, !errorText)
    // Behind the failure of a sheet stand no cells of the one before it.
    elements.tableHost.style.visibility = errorText && !state ? 'hidden' : ''
    const [rows, cols] = [state?.totalRows ?? entry?.rowCount ?? 0, state?.totalCols ?? entry?.colCount ?? 0]
    const counts = { rows: formatCount(rows), cols: formatCount(cols) }
    const summary = translate(cols ? 'spreadsheet.state.rowsAndColumns' : 'spreadsheet.state.rows', counts)
    write(elements.summary, rows ? summary : '')
    updateBadge()
  }
  /** Tells the reader that rows in view are still on their way. */
  const updateBadge = () => {
    const { first, last } = grid?.visibleRows ?? { first: 0, last: 0 }
    const { loadingWindows, windowSize = 0, pages, totalRows = 0 } = state ?? {}
    const isWaiting = [...(loadingWindows?.keys() ?? [])].some(start => start <= last && start + windowSize > first)
    toggleHidden(elements.badge, !isWaiting || Boolean(errorText))
    if (!pages || !isWaiting) return
    const cached = formatCount(Math.min(pages.size * windowSize, totalRows))
    write(elements.badgeSummary, translate('spreadsheet.state.cachedRows', { cached, total: formatCount(totalRows) }))
  }
  const fail = (error: unknown) => {
    if (destroyed) return
    errorText = settings.errorText(error)
    updateChrome()
  }
  const tabs = createTabs(elements.tabs, sheet => {
    settings.onNavigate()
    // A failure shows in the sheet's place.
    showSheet(sheet).catch(() => {})
  })

  // --- Rows ---

  const readWindow = async (sheet: number, known: VirtualSheetState, startRow: number) => {
    try {
      addPage(known, await client.readPage({ sheet, startRow, pageSize: known.windowSize }))
      if (known !== state || destroyed) return
      if (errorText) {
        errorText = ''
        updateChrome()
      }
      grid?.draw(startRow, startRow + known.windowSize)
    } finally {
      known.loadingWindows.delete(startRow)
      if (!destroyed) updateBadge()
    }
  }
  /** Resolves when the window is there; none is asked for twice. */
  const requestWindow = async (sheet: number, known: VirtualSheetState, startRow: number) => {
    if (known.pages.has(startRow)) return
    const loading = known.loadingWindows.get(startRow) ?? readWindow(sheet, known, startRow)
    known.loadingWindows.set(startRow, loading)
    updateBadge()
    await loading
  }
  /** Has the rows around the visible ones sent, in the direction in which the reader goes. */
  const prefetch = () => {
    if (!state || !grid) return
    const { first, last } = grid.visibleRows
    const { totalRows, windowSize } = state
    for (const start of planRowWindows({ startRow: first, endRow: last, direction, totalRows, windowSize })) {
      requestWindow(current, state, start).catch(fail)
    }
  }

  // --- The grid ---

  const layout = () => {
    if (!state) return
    area = { width: target.clientWidth, height: target.clientHeight }
    const { columns, rows } = fillViewport({ state, zoom, area: settings.fillViewport ? area : undefined })
    const sheet = current
    const config = buildGridConfig({
      page,
      state,
      columns,
      zoom,
      darkMode: settings.darkMode,
      resizableColumns: settings.resizableColumns,
      resizableRows: settings.resizableRows,
      searchCell: (row, col) => markOf({ sheet, row, col }),
      copySelection: request => {
        copySelection(request).catch(error => console.error('Spreadsheet copy failed:', error))
      },
    })
    if (grid) grid.load({ config, columns, rows })
    else {
      grid = createGrid(target, { config, columns, rows })
      grid.on('scroll', onScroll)
      grid.on('paint', moveOverlay)
      grid.on('columnResize', ({ key, width }) => resizeColumn(key, width))
      grid.on('rowResize', ({ rowIndex, height }) => resizeRow(rowIndex, height))
    }
    overlay.setObjects(state.images, state.charts)
  }
  const moveOverlay = () => {
    if (grid) overlay.update({ scroll: grid.scroll, viewport: grid.viewport, zoom })
  }
  const onScroll = () => {
    const { x, y } = grid!.scroll
    if (x === lastScroll.x && y === lastScroll.y) return
    if (y !== lastScroll.y) direction = y > lastScroll.y ? 1 : -1
    lastScroll = { x, y }
    prefetch()
    settings.onScroll()
  }
  const resizeColumn = (key: string, width: number) => {
    const column = state?.columns.find((candidate: GridColumn) => candidate.key === key)
    if (!column) return
    column.width = Math.max(1, width / zoom)
    layout()
  }
  const resizeRow = (row: number, height: number) => {
    if (state && row < state.totalRows) state.rowHeightOverrides.set(row, height / zoom)
    layout()
  }

  const fitScale = () => {
    const width = target.clientWidth
    return state && width ? clampZoomScale(Math.min(1, width / contentSize(state).width)) : undefined
  }
  const fitOnce = () => {
    const scale = isFitted ? undefined : fitScale()
    if (!scale) return
    isFitted = true
    if (scale < zoom) {
      zoom = Math.floor(scale * 100) / 100
      settings.onZoom()
    }
  }

  // --- Sheets ---

  /** The end of a large sheet is read after its beginning shows; only then are all merges and heights known. */
  const completeSheet = async (sheet: number, known: VirtualSheetState) => {
    const whole = await client.readPage({ sheet, startRow: 0, pageSize: known.windowSize, whole: true })
    applyStructure(known, whole)
    addPage(known, whole)
    if (known !== state || destroyed) return
    layout()
    updateChrome()
  }
  const openSheet = async (sheet: number) => {
    const pageSize = windowSizeFor(sheets[sheet]?.colCount ?? 0)
    const first: SheetPage = await client.readPage({ sheet, startRow: 0, pageSize })
    const opened = createSheetState(first)
    addPage(opened, first)
    states.set(sheet, opened)
    return opened
  }
  const showSheet = async (sheet: number) => {
    if (sheet !== current) {
      if (state && grid) places.set(current, { x: grid.scroll.x / zoom, y: grid.scroll.y / zoom })
      current = sheet
      state = states.get(sheet)
      errorText = ''
      tabs.setCurrent(sheet)
      updateChrome()
      overlay.setObjects([], [])
    } else if (state) return
    const isNew = !state
    try {
      const opened = state ?? (await openSheet(sheet))
      if (destroyed || sheet !== current) return
      state = opened
      fitOnce()
      grid?.clear()
      layout()
      const { x, y } = places.get(sheet) ?? { x: 0, y: 0 }
      grid!.scrollTo({ x: x * zoom, y: y * zoom })
      moveOverlay()
      updateChrome()
      prefetch()
      if (isNew && !opened.isComplete) completions.set(sheet, completeSheet(sheet, opened).catch(fail))
    } catch (error) {
      if (sheet === current) fail(error)
      throw error
    }
  }

  const copySelection = async ({ xArr, yArr }: CopyRequest) => {
    if (!state) return
    const [sheet, known] = [current, state]
    const wanted = Math.min(yArr[1], known.totalRows - 1)
    const last = Math.min(wanted, yArr[0] + maxCopiedRows - 1)
    if (last < wanted) console.warn(`[paxel] Only the first ${maxCopiedRows} rows of the selection are copied.`)
    const texts: string[][] = []
    for (let row = yArr[0]; row <= last; ) {
      const start = windowStartOf(row, known.totalRows, known.windowSize)
      // Rows that aren't here yet are fetched, so that no copy has holes.
      await requestWindow(sheet, known, start)
      for (const end = Math.min(start + known.windowSize - 1, last); row <= end; row++) {
        const columns = Array.from({ length: xArr[1] - xArr[0] + 1 }, (_, index) => xArr[0] - 1 + index)
        texts.push(columns.map(column => cellText(known, row, column)))
      }
    }
    if (!(await copyTextToClipboard(page, toTabSeparated(texts)))) {
      console.error('Spreadsheet copy failed: clipboard fallback returned false.')
    }
  }

  const observer = new ResizeObserver(() => {
    const { clientWidth: width, clientHeight: height } = target
    if (!state || !width || (width === area.width && height === area.height)) return
    fitOnce()
    layout()
  })
  observer.observe(target)

  return {
    /** Takes the list of sheets and shows the first that isn't hidden. */
    async open(list: SheetListEntry[]) {
      sheets = list
      tabs.setSheets(list)
      const first = list.find(({ hidden }) => !hidden) ?? list[0]
      if (first) await showSheet(first.id)
    },
    showSheet,
    /** Resolves when the shown sheet is known to its end. */
    waitForEnd: async () => completions.get(current),
    redraw: () => grid?.draw(),
    /** Scrolls a cell into the view, on its sheet, once its rows are there. */
    async reveal({ sheet, row, col }: SheetCell) {
      await showSheet(sheet)
      if (sheet !== current || !state || !grid) return
      await requestWindow(sheet, state, windowStartOf(row, state.totalRows, state.windowSize))
      if (sheet !== current) return
      const { width, height } = grid.viewport
      grid.scrollTo({
        x: Math.max(0, grid.columnStart(col) - width / 2),
        y: Math.max(0, grid.rowStart(row) - height * 0.35),
      })
      prefetch()
    },
    setZoom(scale: number) {
      isFitted = true
      const next = clampZoomScale(Math.round(scale * 100) / 100)
      if (next === zoom) return
      const factor = next / zoom
      const { x, y } = grid?.scroll ?? { x: 0, y: 0 }
      zoom = next
      layout()
      grid?.scrollTo({ x: x * factor, y: y * factor })
      settings.onZoom()
    },
    imageAt: overlay.imageAt,
    get zoom() {
      return zoom
    },
    get grid() {
      return grid
    },
    get sheets() {
      return sheets
    },
    get current() {
      return current
    },
    get state() {
      return state
    },
    get target() {
      return target
    },
    destroy() {
      destroyed = true
      observer.disconnect()
      grid?.destroy()
    },
  }
}

export type SheetViewer = ReturnType<typeof createSheetViewer>
