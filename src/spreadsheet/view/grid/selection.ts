// What a mouse, a finger or the keyboard selects. Touches select with a tap only: moving is scrolling.
import type { GridConfig } from './config'
import type { SelectedArea } from './painter'

/**
 * Rows and columns both count from 0 here, while a SelectedArea counts columns from 1; getArea
 * adds the 1.
 */
interface Cell {
  row: number
  column: number
}

interface SelectionSettings {
  container: HTMLElement
  /** The cell at a point of the page; -1 as row or column for the headers. */
  cellAt(event: MouseEvent): Cell | undefined
  /** The numbers of rows and columns. */
  extent(): { rows: number; columns: number }
  /** How many rows a page is. */
  pageRows(): number
  getConfig(): GridConfig
  isVisibleCell(cell: Cell): boolean
  /** The cell at the top left of what the reader sees. */
  firstCell(): Cell
  reveal(cell: Cell): void
  /** Scrolls as far as one cell is from the other. */
  follow(from: Cell, to: Cell): void
  onChange(): void
  onCopy(): void
}

/**
 * A count of 0 gives 0 and not -1, which would mean a header.
 */
const limit = (value: number, count: number) => Math.min(Math.max(value, 0), Math.max(count - 1, 0))

export const createSelection = (settings: SelectionSettings) => {
  const { container, cellAt, extent, getConfig, onChange } = settings
  // The anchor stays where the selection began, and the end moves with a drag or the shift key.
  // The two are set and cleared together.
  let anchor: Cell | undefined
  let end: Cell | undefined
  let dragging: number | undefined
  let pointerType = ''

  /** Both ends with every merged block that the area touches. */
  const getArea = (): SelectedArea | undefined => {
    if (!anchor || !end) return undefined
    const { rows, columns } = extent()
    // An anchor on a header takes in the whole length: with 100 rows, a press at row -1, column 2
    // gives yArr [0, 99] and xArr [3, 3].
    const [isAllRows, isAllColumns] = [anchor.row < 0, anchor.column < 0]
    const yArr: [number, number] = isAllRows
      ? [0, rows - 1]
      : [Math.min(anchor.row, limit(end.row, rows)), Math.max(anchor.row, limit(end.row, rows))]
    const xArr: [number, number] = isAllColumns
      ? [1, columns]
      : [
          Math.min(anchor.column, limit(end.column, columns)) + 1,
          Math.max(anchor.column, limit(end.column, columns)) + 1,
        ]
    for (const [rowIndex, colIndex] of [
      [yArr[0], xArr[0]],
      [yArr[0], xArr[1]],
      [yArr[1], xArr[0]],
      [yArr[1], xArr[1]],
    ] as const) {
      const span = getConfig().SPAN_METHOD({ rowIndex, colIndex })
      if (!span) continue
      yArr[0] = Math.min(yArr[0], span.row)
      yArr[1] = Math.max(yArr[1], span.row + span.rowspan - 1)
      xArr[0] = Math.min(xArr[0], span.col)
      xArr[1] = Math.max(xArr[1], span.col + span.colspan - 1)
    }
    return { xArr, yArr }
  }
  // Without a cell the selection stays as it is, and extending without an anchor begins a new one.
  const select = (cell: Cell | undefined, extend = false) => {
    if (!cell) return
    if (!extend || !anchor) anchor = cell
    end = cell
    onChange()
  }

  const onPointerDown = (event: PointerEvent) => {
    // Noted before any return, since onClick needs it to tell a tap from a mouse.
    pointerType = event.pointerType
    // A press whose default is prevented is already in use, as when a header's edge is dragged:
    // that listener runs in the capture phase and so comes first.
    if (event.pointerType !== 'mouse' || event.button !== 0 || event.defaultPrevented) return
    const cell = cellAt(event)
    if (!cell) return
    select(cell, event.shiftKey)
    dragging = event.pointerId
    // Moves keep arriving when the pointer leaves the container during a drag.
    container.setPointerCapture(dragging)
  }
  const onPointerMove = (event: PointerEvent) => {
    if (event.pointerId !== dragging) return
    const cell = cellAt(event)
    // Moves within the same cell are dropped, so onChange isn't called for each of them.
    if (cell && (cell.row !== end?.row || cell.column !== end?.column)) select(cell, true)
  }
  const onPointerUp = () => {
    dragging = undefined
  }
  const onClick = (event: MouseEvent) => {
    // A mouse has selected already when its button went down.
    if (pointerType !== 'mouse') select(cellAt(event))
  }

  /** The next cell in a direction that has a size. */
  const step = (from: Cell, rows: number, columns: number): Cell => {
    const size = extent()
    let cell = from
    for (let tries = 0; tries < 1000; tries++) {
      const next = { row: limit(cell.row + rows, size.rows), column: limit(cell.column + columns, size.columns) }
      // At the border the limits hold the cell in place. If only hidden cells lie that way, the
      // selection therefore stays where it was.
      if (next.row === cell.row && next.column === cell.column) return from
      cell = next
      if (settings.isVisibleCell(cell)) break
    }
    return cell
  }
  // Answers undefined for other keys, which onKeyDown then leaves to the page.
  const target = (event: KeyboardEvent, from: Cell): Cell | undefined => {
    const size = extent()
    const isFar = event.ctrlKey || event.metaKey
    switch (event.key) {
      case 'ArrowUp':
        return step(from, -1, 0)
      case 'ArrowDown':
        return step(from, 1, 0)
      case 'ArrowLeft':
        return step(from, 0, -1)
      case 'ArrowRight':
        return step(from, 0, 1)
      case 'PageUp':
        return { ...from, row: limit(from.row - settings.pageRows(), size.rows) }
      case 'PageDown':
        return { ...from, row: limit(from.row + settings.pageRows(), size.rows) }
      case 'Home':
        return { row: isFar ? 0 : from.row, column: 0 }
      case 'End':
        return isFar ? getConfig().LAST_CELL : { ...from, column: getConfig().LAST_CELL.column }
    }
    return undefined
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const isCommand = event.ctrlKey || event.metaKey
    if (isCommand && event.key.toLowerCase() === 'a') {
      // With both ends on both headers, getArea answers all rows and all columns.
      anchor = end = { row: -1, column: -1 }
      onChange()
    } else if (isCommand && event.key.toLowerCase() === 'c' && anchor) settings.onCopy()
    else {
      // From a header the keys go on at the first row or column, as its -1 is raised to 0.
      const from = end ? { row: Math.max(0, end.row), column: Math.max(0, end.column) } : settings.firstCell()
      const cell = target(event, from)
      if (!cell) return
      // The first arrow only shows where the reader is.
      select(end || !event.key.startsWith('Arrow') ? cell : from, event.shiftKey)
      if (event.key.startsWith('Page')) settings.follow(from, cell)
      settings.reveal(end!)
    }
    // Only keys that were handled get here; the return above lets the others do what they normally
    // do.
    event.preventDefault()
  }

  // One list serves for adding and removing, as a listener is removed only when the same function
  // is given again.
  const listeners: [string, (event: never) => void][] = [
    ['pointerdown', onPointerDown],
    ['pointermove', onPointerMove],
    ['pointerup', onPointerUp],
    ['pointercancel', onPointerUp],
    ['click', onClick],
    ['keydown', onKeyDown],
  ]
  for (const [type, listener] of listeners) container.addEventListener(type, listener as EventListener)

  return {
    getArea,
    // Its column counts from 1, as in a SelectedArea. An anchor on a header answers with the first
    // row or column.
    get focusCell() {
      return anchor && { rowIndex: Math.max(0, anchor.row), colIndex: Math.max(0, anchor.column) + 1 }
    },
    // Unlike select, this doesn't call onChange.
    clear() {
      anchor = end = undefined
    },
    destroy() {
      for (const [type, listener] of listeners) container.removeEventListener(type, listener as EventListener)
    },
  }
}
