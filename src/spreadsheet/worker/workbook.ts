import type { Sheet } from './sheet'
import type { PageStyling } from './worksheet-page'

/** A sheet of a workbook. Large files open fast because sheets are read when somebody needs them. */
export interface SheetEntry {
  name: string
  hidden: boolean
  /** Rows and columns as the file declares them, without reading the sheet; nothing when it doesn't say. */
  peekSize(): { rows: number; columns: number } | undefined
  /** Bytes that opening the sheet would read. */
  size: number
  /** Reads the sheet once. A large one is there as soon as its first rows are. */
  open(): Promise<Sheet>
  /** Reads a large sheet to its end and completes its record. */
  finish(): Promise<Sheet>
  styling: PageStyling
}

export interface Workbook {
  /** In the order of the workbook. */
  sheets: SheetEntry[]
}

/** Presents sheets that are all there as a workbook. */
export const workbookOf = (sheets: Sheet[]): Workbook => ({
  sheets: sheets.map(sheet => ({
    name: sheet.name,
    hidden: sheet.hidden,
    size: 0,
    peekSize: () => ({ rows: sheet.rows.rowCount, columns: sheet.rows.columnCount }),
    open: async () => sheet,
    finish: async () => sheet,
    styling: { resolveStyle: (_row, _column, style) => style, readRichText: () => undefined },
  })),
})

/** Lets other messages and the page have their turn. */
export const pause = () => new Promise<void>(resolve => setTimeout(resolve))
