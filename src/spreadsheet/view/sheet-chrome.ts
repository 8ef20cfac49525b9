// What stands around the cells of a sheet: its size, what is on its way, and why it can't be shown.
import type { Translator } from '../../locales'
import type { SheetListEntry } from '../protocol'
import { toggleHidden, type ViewElements } from './elements'
import type { VirtualSheetState } from './sheet-state'

let countFormat: Intl.NumberFormat | undefined
/** The first number that a page formats takes it a while. Small counts look the same without. */
const formatCount = (count: number) => {
  if (count < 1000) return String(count)
  countFormat ??= new Intl.NumberFormat()
  return countFormat.format(count)
}

/** Leaves an element alone that says it already. */
const write = (element: HTMLElement, text: string) => {
  if (element.textContent !== text) element.textContent = text
}

interface ShownSheet {
  entry: SheetListEntry | undefined
  state: VirtualSheetState | undefined
  errorText: string
  visibleRows: { first: number; last: number } | undefined
}

export const createSheetChrome = (elements: ViewElements, translate: Translator, getShown: () => ShownSheet) => {
  /** Tells the reader that rows in view are still on their way. */
  const updateBadge = () => {
    const { state, errorText, visibleRows } = getShown()
    const { first, last } = visibleRows ?? { first: 0, last: 0 }
    const { loadingWindows, windowSize = 0, pages, totalRows = 0 } = state ?? {}
    const isWaiting = [...(loadingWindows?.keys() ?? [])].some(start => start <= last && start + windowSize > first)
    toggleHidden(elements.badge, !isWaiting || Boolean(errorText))
    if (!pages || !isWaiting) return
    const cached = formatCount(Math.min(pages.size * windowSize, totalRows))
    write(elements.badgeSummary, translate('spreadsheet.state.cachedRows', { cached, total: formatCount(totalRows) }))
  }

  return {
    updateBadge,
    update() {
      const { entry, state, errorText } = getShown()
      toggleHidden(elements.loading, Boolean(state) || Boolean(errorText) || !entry)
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
    },
  }
}
