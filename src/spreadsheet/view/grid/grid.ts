// A read-only grid of any size. It knows nothing of workbooks: what cells look like and say it asks through its settings.
import { type Axis, createAxis } from './axis'
import type { GridColumn, GridConfig, GridEvents, GridRows } from './config'
import type { Frame } from './frame'
import { paintFrame, type SelectedArea } from './painter'
import { createResizing } from './resizing'
import { createScroller } from './scroller'
import { createSelection } from './selection'
import { createStrips } from './strips'

interface GridSettings {
  config: GridConfig
  /** The column of row numbers first. */
  columns: readonly GridColumn[]
  rows: GridRows
}

/**
 * Pixels to either side of an edge within which the pointer takes hold of it.
 */
const resizeReach = 5

/**
 * Arrays turn into text with commas: columns 1 to 3 and rows 2 to 5 give `1,3 2,5`, so equal areas
 * compare as equal.
 */
const keyOf = ({ xArr, yArr }: SelectedArea) => `${xArr} ${yArr}`

/**
 * `layout` turns columns and rows into axes, `getFrame` reads them together with the scroll
 * position, and `paint` draws that frame. Changes ask for a drawing through `requestPaint` instead
 * of drawing themselves. The functions at the top use `scroller`, `strips` and `selection`, which
 * are made further down, so no drawing may run before the `layout` call that ends the setup.
 */
export const createGrid = (host: HTMLElement, initial: GridSettings) => {
  const page = host.ownerDocument
  const container = page.createElement('div')
  container.className = 'excel-grid'
  // It takes the focus for its keys; there is no field in it that could call up a keyboard.
  container.tabIndex = 0
  host.appendChild(container)
  const canvas = page.createElement('canvas')
  canvas.style.cssText = 'position:absolute;left:0;top:0'
  const context = canvas.getContext('2d', { alpha: false })!

  // Listeners take different details, so the map holds them as taking `never`; `emit` and `on` tie
  // type and detail together.
  const listeners = new Map<keyof GridEvents, Set<(detail: never) => void>>()
  const emit = <Type extends keyof GridEvents>(type: Type, detail: GridEvents[Type]) => {
    for (const listener of listeners.get(type) ?? []) listener(detail as never)
  }

  let { config, columns, rows } = initial
  let columnAxis: Axis = createAxis(0, () => 0)
  let rowAxis: Axis = columnAxis
  let titles: string[] = []
  let indexWidth = 0
  let width = 0
  let height = 0
  // 0 while no drawing is asked for.
  let frameRequest = 0
  /** The area that was copied last; it is marked while it is selected. */
  let copied = ''
  /** While an edge is dragged, where it is. */
  let resizeLine: { kind: 'column' | 'row'; at: number } | undefined

  // On an empty axis `at` still answers 0, so the last row or column is set to -1 there and loops
  // from first to last don't run.
  const getFrame = (): Frame => {
    const { x, y } = scroller.position
    const [bodyWidth, bodyHeight] = [width - indexWidth, height - config.HEADER_HEIGHT]
    return {
      config,
      rows: rowAxis,
      columns: columnAxis,
      titles,
      x,
      y,
      width,
      height,
      indexWidth,
      firstRow: rowAxis.at(y),
      lastRow: rowAxis.count ? rowAxis.at(y + bodyHeight) : -1,
      firstColumn: columnAxis.at(x),
      lastColumn: columnAxis.count ? columnAxis.at(x + bodyWidth) : -1,
    }
  }

  const paint = () => {
    // Reset before anything else, so that the request for unfinished strips below gets a frame of
    // its own.
    frameRequest = 0
    // A container that isn't laid out has no size; then nothing is drawn and no `paint` event goes
    // out.
    if (!width || !height) return
    const frame = getFrame()
    const { drawn, isComplete } = strips.update(frame)
    if (!isComplete) requestPaint()
    const area = selection.getArea()
    paintFrame(context, frame, drawn, area && { ...area, isCopied: keyOf(area) === copied })
    // Comes last to lie over cells and headers. Two pixels wide around the edge: at 200 it covers
    // 199 to 201.
    if (resizeLine) {
      context.fillStyle = config.RESIZE_LINE_COLOR
      if (resizeLine.kind === 'column') context.fillRect(resizeLine.at - 1, 0, 2, height)
      else context.fillRect(0, resizeLine.at - 1, width, 2)
    }
    emit('paint', undefined)
  }
  const requestPaint = () => {
    // However many changes come between two frames, they lead to one drawing.
    frameRequest ||= requestAnimationFrame(paint)
  }
  // Listeners to `scroll` run before the new place is drawn; `paint` tells when it has been.
  const scroller = createScroller(container, () => {
    requestPaint()
    emit('scroll', undefined)
  })
  scroller.viewport.appendChild(canvas)
  const strips = createStrips(scroller.viewport)

  const pointOf = (event: MouseEvent) => {
    const box = container.getBoundingClientRect()
    return { x: event.clientX - box.left, y: event.clientY - box.top }
  }
  // Scrolls no further than needed. With 500 pixels of room at x 100, a column from 550 to 650
  // moves x to 150. One wider than the room shows its beginning, as the smaller value wins.
  const reveal = ({ row, column }: { row: number; column: number }) => {
    const { x, y } = scroller.position
    const [left, top] = [columnAxis.start(column), rowAxis.start(row)]
    const [right, bottom] = [left + columnAxis.size(column), top + rowAxis.size(row)]
    const [bodyWidth, bodyHeight] = [width - indexWidth, height - config.HEADER_HEIGHT]
    scroller.scrollTo({
      x: left < x ? left : right > x + bodyWidth ? Math.min(left, right - bodyWidth) : x,
      y: top < y ? top : bottom > y + bodyHeight ? Math.min(top, bottom - bodyHeight) : y,
    })
  }
  const selection = createSelection({
    container,
    // -1 stands for the header row or the column of row numbers. Points beyond the measured size,
    // such as on a scroll bar, belong to no cell.
    cellAt(event) {
      const point = pointOf(event)
      const { x, y } = scroller.position
      if (!rowAxis.count || !columnAxis.count || point.x > width || point.y > height) return undefined
      return {
        row: point.y < config.HEADER_HEIGHT ? -1 : rowAxis.at(point.y - config.HEADER_HEIGHT + y),
        column: point.x < indexWidth ? -1 : columnAxis.at(point.x - indexWidth + x),
      }
    },
    extent: () => ({ rows: rowAxis.count, columns: columnAxis.count }),
    // Less than what shows, so some rows stay in view after a page: rows 10 to 29 give 18.
    pageRows: () => Math.max(1, getFrame().lastRow - getFrame().firstRow - 1),
    getConfig: () => config,
    firstCell: () => ({ row: getFrame().firstRow, column: getFrame().firstColumn }),
    isVisibleCell: ({ row, column }) => rowAxis.size(row) > 0 && columnAxis.size(column) > 0,
    reveal,
    // Scrolls by the distance between the two rows, so the cell keeps its place on the screen
    // unless the contents end.
    follow(from, to) {
      scroller.scrollTo({ y: scroller.position.y + rowAxis.start(to.row) - rowAxis.start(from.row) })
    },
    onChange: requestPaint,
    async onCopy() {
      // Taken before the wait: the selection may change while copying, and the mark belongs to the
      // area that was copied.
      const area = selection.getArea()
      const { focusCell } = selection
      if (!area || !focusCell || !(await config.BEFORE_COPY_METHOD?.({ focusCell, ...area }))) return
      copied = keyOf(area)
      requestPaint()
    },
  })

  const stopResizing = createResizing({
    container,
    edgeAt(event) {
      const point = pointOf(event)
      const { x, y } = scroller.position
      if (config.ENABLE_RESIZE_COLUMN && point.y < config.HEADER_HEIGHT && point.x > indexWidth) {
        const at = point.x - indexWidth + x
        // Looking a little to the left finds the same column from both sides of its right edge.
        // With an edge at 100, the pointer at 97 asks for 92 and at 103 for 98; both lie in the
        // column that ends there.
        const index = columnAxis.at(at - resizeReach)
        const edge = columnAxis.start(index + 1)
        if (Math.abs(edge - at) <= resizeReach) return { kind: 'column', index, size: columnAxis.size(index) }
      }
      if (config.ENABLE_RESIZE_ROW && point.x < indexWidth && point.y > config.HEADER_HEIGHT) {
        const at = point.y - config.HEADER_HEIGHT + y
        const index = rowAxis.at(at - resizeReach)
        if (Math.abs(rowAxis.start(index + 1) - at) <= resizeReach)
          return { kind: 'row', index, size: rowAxis.size(index) }
      }
      return undefined
    },
    onDrag({ kind, index }, size) {
      const { x, y } = scroller.position
      const start =
        kind === 'column' ? indexWidth + columnAxis.start(index) - x : config.HEADER_HEIGHT + rowAxis.start(index) - y
      // Only the line moves during a drag; the cells keep their sizes.
      resizeLine = { kind, at: start + size }
      requestPaint()
    },
    onDrop({ kind, index }, size) {
      // The grid doesn't resize anything itself. It reports the wanted size, and a listener has to
      // bring the new columns or rows through `load`.
      resizeLine = undefined
      requestPaint()
      if (kind === 'row') emit('rowResize', { rowIndex: index, height: Math.max(size, config.RESIZE_ROW_MIN_HEIGHT) })
      else {
        // The axis leaves out the column of row numbers, `columns` has it first.
        const { key } = columns[index + 1]
        emit('columnResize', { key, width: Math.max(size, config.RESIZE_COLUMN_MIN_WIDTH) })
      }
    },
  })

  const measure = () => {
    const ratio = page.defaultView?.devicePixelRatio || 1
    width = container.clientWidth
    height = container.clientHeight
    const [pixelWidth, pixelHeight] = [Math.round(width * ratio), Math.round(height * ratio)]
    // Setting a canvas's size empties it, even if the size is the same, so that happens only on a
    // change.
    if (canvas.width !== pixelWidth || canvas.height !== pixelHeight) {
      canvas.width = pixelWidth
      canvas.height = pixelHeight
      canvas.style.width = `${width}px`
      canvas.style.height = `${height}px`
    }
    // Resizing also resets the transform. With it, drawing code counts in CSS pixels: at a ratio
    // of 2, a width of 800 fills 1600 canvas pixels.
    context.setTransform(ratio, 0, 0, ratio, 0, 0)
  }

  /** Places everything anew: after other sizes, rows or columns. */
  const layout = () => {
    const [indexColumn, ...sheetColumns] = columns
    indexWidth = indexColumn?.width ?? 0
    titles = sheetColumns.map(({ title }) => title)
    // Hidden columns stay in the axis with size 0, so an index still means the same column of the
    // sheet.
    columnAxis = createAxis(sheetColumns.length, index => (sheetColumns[index].hide ? 0 : sheetColumns[index].width))
    // `??` keeps the 0 of a hidden row; only a missing height falls back to the default.
    rowAxis = createAxis(rows.length, index => rows.heightOf(index) ?? config.CELL_HEIGHT)
    scroller.setContentSize(columnAxis.total + indexWidth, rowAxis.total + config.HEADER_HEIGHT)
    // The scroll bars take their room only now.
    measure()
    scroller.setContentSize(columnAxis.total + indexWidth, rowAxis.total + config.HEADER_HEIGHT)
    strips.invalidate()
    requestPaint()
  }
  layout()
  // The first picture is there as soon as the grid is.
  cancelAnimationFrame(frameRequest)
  // Also sets `frameRequest` back to 0; otherwise the cancelled frame would block every later
  // request.
  paint()

  return {
    container,
    /** Takes other settings; what is left out stays. */
    load(settings: Partial<GridSettings>) {
      config = settings.config ?? config
      columns = settings.columns ?? columns
      rows = settings.rows ?? rows
      layout()
    },
    /** Begins anew with other contents: nothing of the earlier ones shows or is selected any more. */
    clear() {
      // Settings, columns and rows stay as they are until `load` brings others.
      selection.clear()
      copied = ''
      strips.clear()
      requestPaint()
    },
    /** Asks anew what the cells of these rows look like and say; without rows, all cells. */
    draw(firstRow?: number, endRow?: number) {
      strips.invalidate(firstRow, endRow)
      requestPaint()
    },
    scrollTo: scroller.scrollTo,
    get scroll() {
      return scroller.position
    },
    /** Size of everything that can be scrolled through, and of the grid itself. */
    get content() {
      return { x: columnAxis.total + indexWidth, y: rowAxis.total + config.HEADER_HEIGHT }
    },
    get size() {
      return { x: width, y: height }
    },
    /** Size of the area in which cells show. */
    get viewport() {
      return { width: Math.max(0, width - indexWidth), height: Math.max(0, height - config.HEADER_HEIGHT) }
    },
    get visibleRows() {
      const { firstRow, lastRow } = getFrame()
      // Without rows this gives 0 to 0, so the last is never before the first.
      return { first: firstRow, last: Math.max(firstRow, lastRow) }
    },
    rowStart: (row: number) => rowAxis.start(row),
    columnStart: (column: number) => columnAxis.start(column),
    on<Type extends keyof GridEvents>(type: Type, listener: (detail: GridEvents[Type]) => void) {
      // A set, so a listener added twice for a type is called once.
      const set = listeners.get(type) ?? new Set()
      listeners.set(type, set.add(listener as (detail: never) => void))
    },
    destroy() {
      // First of all, so that no drawing runs after the parts it uses are gone.
      cancelAnimationFrame(frameRequest)
      selection.destroy()
      stopResizing()
      scroller.destroy()
      listeners.clear()
      container.remove()
    },
  }
}

export type GridControl = ReturnType<typeof createGrid>
