// Copies selected cells as text.
import { copyTextToClipboard, toTabSeparated } from './clipboard'
import type { CopyRequest } from './grid/config'
import type { RowWindows } from './row-windows'
import { cellText, type VirtualSheetState, windowStartOf } from './sheet-state'

/** Rows that may be copied at once. */
const maxCopiedRows = 100_000

const readSelection = async (
  { xArr, yArr }: CopyRequest,
  sheet: number,
  state: VirtualSheetState,
  rows: RowWindows,
) => {
  const wanted = Math.min(yArr[1], state.totalRows - 1)
  const last = Math.min(wanted, yArr[0] + maxCopiedRows - 1)
  if (last < wanted) console.warn(`[paxel] Only the first ${maxCopiedRows} rows of the selection are copied.`)
  const texts: string[][] = []
  for (let row = yArr[0]; row <= last; ) {
    const start = windowStartOf(row, state.totalRows, state.windowSize)
    // Rows that aren't here yet are fetched, so that no copy has holes.
    await rows.request(sheet, state, start)
    for (const end = Math.min(start + state.windowSize - 1, last); row <= end; row++) {
      const columns = Array.from({ length: xArr[1] - xArr[0] + 1 }, (_, index) => xArr[0] - 1 + index)
      texts.push(columns.map(column => cellText(state, row, column)))
    }
  }
  return texts
}

/** Answers whether a selection is in the clipboard now. What fails is told to the console. */
export const copySelection = async (
  page: Document,
  request: CopyRequest,
  sheet: number,
  state: VirtualSheetState,
  rows: RowWindows,
) => {
  try {
    const texts = await readSelection(request, sheet, state, rows)
    if (await copyTextToClipboard(page, toTabSeparated(texts))) return true
    console.error('Spreadsheet copy failed: clipboard fallback returned false.')
  } catch (error) {
    console.error('Spreadsheet copy failed:', error)
  }
  return false
}
