/*
 * Turns the column records of a sheet page into the list of columns that the grid shows, led by a
 * fixed one for row numbers. The alignment helpers read class names and give undefined when none
 * matches, which lets the caller choose its own default.
 */
import type { SheetPage } from '../protocol'
import type { GridColumn } from './grid/config'

/** Width of the column of row numbers. */
export const indexColumnWidth = 68

/** Alignments stand as class names in the records of cells and columns. */
export const horizontalAlign = (className = '') =>
  className.includes('htLeft')
    ? 'left'
    : className.includes('htRight')
      ? 'right'
      : className.includes('htCenter')
        ? 'center'
        : undefined

export const verticalAlign = (className = '') =>
  className.includes('htTop')
    ? 'top'
    : className.includes('htBottom')
      ? 'bottom'
      : className.includes('htMiddle')
        ? 'middle'
        : undefined

const indexColumn: GridColumn = {
  key: '__index',
  title: '',
  type: 'index',
  fixed: 'left',
  width: indexColumnWidth,
  minWidth: indexColumnWidth,
  maxWidth: indexColumnWidth,
  align: 'center',
  verticalAlign: 'middle',
}

/** The grid's columns, of the page of row 0. */
export const buildSheetColumns = ({ columns = [], colWidths, defaults, meta }: SheetPage): GridColumn[] => {
  const widthOf = (index: number) => {
    const own = typeof colWidths === 'number' ? colWidths : colWidths?.[index]
    // A width of 0 is kept, and hides the column below; a missing or negative one takes the
    // default.
    return own !== undefined && own >= 0 ? own : defaults.colWidth
  }
  const sheetColumns = Array.from({ length: meta.totalCols }, (_, index): GridColumn => {
    const { title = String(index + 1), hidden = false, className } = columns[index] ?? {}
    const width = widthOf(index)
    const hide = hidden || width <= 0
    return {
      key: `c${index}`,
      title,
      width: hide ? 0 : Math.max(Math.ceil(width), 1),
      hide,
      align: horizontalAlign(className) ?? 'left',
      verticalAlign: verticalAlign(className) ?? 'middle',
    }
  })
  // Because of the leading column, sheet column 0 is at position 1 here; readSelection subtracts 1
  // from the grid's columns for this reason.
  return [indexColumn, ...sheetColumns]
}
