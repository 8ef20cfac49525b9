// Shows one sheet of the workbook at a time: asks for the rows around the reader, and lets the grid draw them.
import type { Translator } from '../../locales'
import { waitForFrame, waitForPaint } from '../../viewer'
import type { SheetListEntry, SheetPage } from '../protocol'
import { copySelection } from './copy-selection'
import type { ViewElements } from './elements'
import type { GridColumn } from './grid/config'
import { createGrid, type GridControl } from './grid/grid'
import type { SearchMark } from './grid-adapter'
import { buildGridConfig, contentSize, fillViewport } from './grid-config'
import { createOverlay } from './overlay'
import { createRowWindows } from './row-windows'
import { createSheetChrome } from './sheet-chrome'
import {
  addPage,
  applyStructure,
  createSheetState,
  type VirtualSheetState,
  windowSizeFor,
  windowStartOf,
} from './sheet-state'
import { createTabs } from './tabs'
import { forgetWidths } from './text-measure'
import type { WorkbookClient } from './workbook-client'
import { clampZoomScale, openingZoom } from './zoom-scale'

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
  /** Sheets open as wide as the view, until somebody chooses a zoom. */
  fitsSheets: boolean
  markOf(cell: SheetCell): SearchMark | undefined
  errorText(error: unknown): string
  onScroll(): void
  onZoom(): void
  /** The reader chose another sheet. */
  onNavigate(): void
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
  /** The zoom in which each sheet opened. */
  const openingZooms = new Map<number, number>()
  let sheets: SheetListEntry[] = []
  /** There is nothing to show, and nothing will come. */
  let isEmpty = false
  let current = -1
  let state: VirtualSheetState | undefined
  let grid: GridControl | undefined
  let zoom = 1
  let isZoomChosen = !settings.fitsSheets
  let errorText = ''
  /** The size for which the grid was laid out. */
  let area = { width: 0, height: 0 }
  let lastScroll = { x: 0, y: 0 }
  /** Where the reader has scrolled to. A view that got larger may not scroll as far. */
  let place = lastScroll
  /** Where a new size has moved the view, until somebody scrolls on. */
  let resizedTo: typeof place | undefined
  let direction: 1 | -1 = 1
  let destroyed = false

  const chrome = createSheetChrome(elements, translate, () => ({
    entry: sheets[current],
    state,
    errorText,
    visibleRows: grid?.visibleRows,
  }))
  const fail = (error: unknown) => {
    if (destroyed) return
    errorText = settings.errorText(error)
    chrome.update()
  }
  const tabs = createTabs(elements.tabs, sheet => {
    settings.onNavigate()
    // A failure shows in the sheet's place.
    showSheet(sheet).catch(() => {})
  })

  const rows = createRowWindows({
    client,
    onRows(known, startRow) {
      if (known !== state || destroyed) return
      if (errorText) {
        errorText = ''
        chrome.update()
      }
      grid?.draw(startRow, startRow + known.windowSize)
    },
    onChange() {
      if (!destroyed) chrome.updateBadge()
    },
    onError: fail,
  })
  const scrollTo = (position: Partial<typeof place>) => {
    grid?.scrollTo(position)
    place = grid?.scroll ?? place
  }
  const prefetch = () => {
    if (state && grid) rows.prefetch(current, state, grid.visibleRows, direction)
  }

  // --- The grid ---

  const layout = () => {
    if (!state) return
    area = { width: target.clientWidth, height: target.clientHeight }
    const { columns, rows: shownRows } = fillViewport({ state, zoom, area: settings.fillViewport ? area : undefined })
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
      async copySelection(request) {
        const isCopied = state !== undefined && (await copySelection(page, request, sheet, state, rows))
        // The outline is that of another sheet by now, if the reader went on meanwhile.
        return isCopied && sheet === current
      },
    })
    if (grid) grid.load({ config, columns, rows: shownRows })
    else {
      grid = createGrid(target, { config, columns, rows: shownRows })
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
    const isResizing = target.clientWidth !== area.width || target.clientHeight !== area.height
    if (!isResizing && (x !== resizedTo?.x || y !== resizedTo.y)) {
      place = lastScroll
      resizedTo = undefined
    }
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

  const fitOnce = () => {
    const { clientWidth } = target
    if (isZoomChosen || !state || !clientWidth) return
    const scale = openingZooms.get(current) ?? openingZoom(clientWidth, contentSize(state).width)
    openingZooms.set(current, scale)
    if (scale === zoom) return
    zoom = scale
    settings.onZoom()
  }

  // --- Sheets ---

  /** The end of a large sheet is read after its beginning shows; only then are all merges and heights known. */
  const completeSheet = async (sheet: number, known: VirtualSheetState) => {
    const whole = await client.readPage({ sheet, startRow: 0, pageSize: known.windowSize, whole: true })
    applyStructure(known, whole)
    addPage(known, whole)
    if (known !== state || destroyed) return
    layout()
    chrome.update()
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
      if (state) places.set(current, { x: place.x / zoom, y: place.y / zoom })
      current = sheet
      state = states.get(sheet)
      errorText = ''
      tabs.setCurrent(sheet)
      chrome.update()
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
      scrollTo({ x: x * zoom, y: y * zoom })
      moveOverlay()
      chrome.update()
      prefetch()
      if (isNew && !opened.isComplete) completions.set(sheet, completeSheet(sheet, opened).catch(fail))
    } catch (error) {
      if (sheet === current) fail(error)
      throw error
    }
  }

  /** What was laid out before its font was there is laid out again. */
  const drawWithFonts = () => {
    forgetWidths()
    layout()
  }
  page.fonts?.addEventListener('loadingdone', drawWithFonts)
  const observer = new ResizeObserver(() => {
    const { clientWidth: width, clientHeight: height } = target
    if (!state || !grid || !width || (width === area.width && height === area.height)) return
    fitOnce()
    layout()
    grid.scrollTo(place)
    resizedTo = grid.scroll
  })
  observer.observe(target)

  return {
    /** Takes the list of sheets and shows the first that isn't hidden. */
    async open(list: SheetListEntry[]) {
      sheets = list
      isEmpty = !list.length
      tabs.setSheets(list)
      const first = list.find(({ hidden }) => !hidden) ?? list[0]
      if (first) await showSheet(first.id)
    },
    showSheet,
    /** Shows why there are no cells. */
    fail,
    /** Resolves when the chosen sheet is drawn, or there will be none; rejects with what readers are told instead. */
    async waitForRows() {
      while (!state && !errorText && !isEmpty && !destroyed) await waitForFrame()
      if (errorText) throw new Error(errorText)
      await waitForPaint()
    },
    /** Resolves when the shown sheet is known to its end. */
    waitForEnd: async () => completions.get(current),
    redraw: () => grid?.draw(),
    /** Scrolls a cell into the view, on its sheet, once its rows are there. */
    async reveal({ sheet, row, col }: SheetCell) {
      await showSheet(sheet)
      if (sheet !== current || !state || !grid) return
      await rows.request(sheet, state, windowStartOf(row, state.totalRows, state.windowSize))
      if (sheet !== current) return
      const { width, height } = grid.viewport
      scrollTo({
        x: Math.max(0, grid.columnStart(col) - width / 2),
        y: Math.max(0, grid.rowStart(row) - height * 0.35),
      })
      prefetch()
    },
    setZoom(scale: number) {
      isZoomChosen = true
      const next = clampZoomScale(Math.round(scale * 100) / 100)
      if (next === zoom) return
      const factor = next / zoom
      const { x, y } = grid?.scroll ?? { x: 0, y: 0 }
      zoom = next
      layout()
      scrollTo({ x: x * factor, y: y * factor })
      settings.onZoom()
    },
    scrollTo,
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
      page.fonts?.removeEventListener('loadingdone', drawWithFonts)
      grid?.destroy()
    },
  }
}

export type SheetViewer = ReturnType<typeof createSheetViewer>
