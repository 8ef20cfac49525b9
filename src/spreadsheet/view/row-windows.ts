// Has the rows of a sheet sent in windows, each once.
import { addPage, planRowWindows, type VirtualSheetState } from './sheet-state'
import type { WorkbookClient } from './workbook-client'

interface RowWindowSettings {
  client: WorkbookClient
  /** A window came; its rows can be drawn. */
  onRows(state: VirtualSheetState, startRow: number): void
  /** What is on its way has changed. */
  onChange(): void
  onError(error: unknown): void
}

export const createRowWindows = ({ client, onRows, onChange, onError }: RowWindowSettings) => {
  const read = async (sheet: number, state: VirtualSheetState, startRow: number) => {
    try {
      addPage(state, await client.readPage({ sheet, startRow, pageSize: state.windowSize }))
      onRows(state, startRow)
    } finally {
      state.loadingWindows.delete(startRow)
      onChange()
    }
  }
  /** Resolves when the window is there. */
  const request = async (sheet: number, state: VirtualSheetState, startRow: number) => {
    if (state.pages.has(startRow)) return
    const loading = state.loadingWindows.get(startRow) ?? read(sheet, state, startRow)
    state.loadingWindows.set(startRow, loading)
    onChange()
    await loading
  }
  return {
    request,
    /** Has the rows around the visible ones sent, in the direction in which the reader goes. */
    prefetch(sheet: number, state: VirtualSheetState, visible: { first: number; last: number }, direction: 1 | -1) {
      const { totalRows, windowSize } = state
      const range = { startRow: visible.first, endRow: visible.last, direction, totalRows, windowSize }
      for (const start of planRowWindows(range)) request(sheet, state, start).catch(onError)
    },
  }
}

export type RowWindows = ReturnType<typeof createRowWindows>
