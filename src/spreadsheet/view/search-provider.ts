/*
 * Sends a query to the workbook client, keeps the cells found, and has the sheet viewer reveal one
 * after another. The list of cells and the matches in the state share their indexes, so the
 * current index serves both. While the grid draws, it asks markOf how a cell is to be marked,
 * which is why changes of state end in a redraw. Searching and stepping are asynchronous, and a
 * shared counter decides whether an answer still counts.
 */
import {
  emptySearchState,
  type SearchMatch,
  type SearchOptions,
  type SearchProvider,
  type SearchState,
} from '../../viewer'
import type { WorkbookSearchMatch } from '../protocol'
import { columnLetters } from '../worker/cell-address'
import type { SearchMark } from './grid-adapter'
import type { SheetCell, SheetViewer } from './sheet-viewer'
import type { WorkbookClient } from './workbook-client'

const cellKey = ({ sheet, row, col }: SheetCell) => `${sheet}:${row}:${col}`

interface SearchSettings {
  client: WorkbookClient
  getViewer(): SheetViewer
  /** A search takes the place of whatever was highlighted. */
  onSearch(): void
}

/** Searches all sheets in the parser and leads from match to match. */
export const createSearchProvider = ({ client, getViewer, onSearch }: SearchSettings) => {
  let state = emptySearchState()
  let cells: WorkbookSearchMatch[] = []
  let marked = new Set<string>()
  /** Rises with every search and step; what was begun under a lower one no longer counts. */
  let generation = 0

  const toMatch = (
    { sheet, sheetName, row, col, text, matchText }: WorkbookSearchMatch,
    index: number,
  ): SearchMatch => {
    // Positions are reckoned from default sizes alone: row 10, column 2 at 20 by 64 gives top 200
    // and left 128. Scrolling to a match doesn't use them, since reveal goes by sheet, row and
    // column.
    const { rowHeight, colWidth } = getViewer().state?.defaults ?? { rowHeight: 20, colWidth: 64 }
    const anchor = {
      id: `spreadsheet-cell-${sheet}-${row}-${col}`,
      index,
      line: row + 1,
      type: 'block' as const,
      label: `${sheetName}!${columnLetters(col)}${row + 1}`,
      text,
      top: row * rowHeight,
      left: col * colWidth,
      width: colWidth,
      height: rowHeight,
      spreadsheet: { sheetId: sheet, row, col },
    }
    return { id: `spreadsheet-search-${sheet}-${row}-${col}-${index}`, index, text: matchText, line: row + 1, anchor }
  }
  const setState = (query: string, matches: SearchMatch[], index: number): SearchState => {
    const total = matches.length
    // Wraps around at both ends: of 5 matches, -1 becomes 4 and 5 becomes 0. Without matches it is
    // -1, which also avoids a remainder by zero.
    const currentIndex = total ? (index + total) % total : -1
    state = { query, total, currentIndex, current: matches[currentIndex] ?? null, matches }
    getViewer().redraw()
    return state
  }
  const clear = () => {
    cells = []
    marked = new Set()
    return setState('', [], -1)
  }
  const goTo = async (index: number) => {
    const turn = ++generation
    onSearch()
    if (!cells.length) return state
    setState(state.query, state.matches, index)
    await getViewer().reveal(cells[state.currentIndex])
    // Reveal may have waited for another sheet or its rows, and by then a later search or step may
    // have taken over the drawing.
    if (turn === generation) getViewer().redraw()
    return state
  }

  const provider: SearchProvider = {
    async search(wanted: string, options: SearchOptions = {}) {
      const turn = ++generation
      onSearch()
      const query = wanted.replace(/\s+/g, ' ').trim()
      if (!query) return clear()
      const found = await client.search({
        query,
        caseSensitive: options.caseSensitive === true,
        wholeWord: options.wholeWord === true,
        maxMatches: options.maxMatches,
      })
      // A slower, older answer must not replace newer results; its caller gets the state as it is
      // now.
      if (turn !== generation) return state
      cells = found
      // Set before setState, whose redraw already reads the marks.
      marked = new Set(found.map(cellKey))
      setState(query, found.map(toMatch), 0)
      return found.length ? goTo(0) : state
    },
    next: () => goTo(state.currentIndex + 1),
    previous: () => goTo(state.currentIndex - 1),
    clear() {
      generation++
      onSearch()
      return clear()
    },
    getState: () => state,
  }
  return {
    provider,
    /** Lets go of a search that is under way, but not of its earlier result. */
    cancel() {
      generation++
    },
    markOf(cell: SheetCell): SearchMark | undefined {
      const key = cellKey(cell)
      if (!marked.has(key)) return undefined
      // Undefined at index -1, so no cell is active then.
      const active = cells[state.currentIndex]
      return active && cellKey(active) === key ? 'active' : 'match'
    },
  }
}
