import { makeWorkbook } from '../workbook.mjs'
import { makeXlsWorkbook } from '../xls-workbook.mjs'

const bare = 'bench/bare/spreadsheet.ts'

/** The file is made when its case is run. @param {string} name @param {number} rows @param {number} columns */
const workbookCase = (name, rows, columns) => ({
  name: `Spreadsheet, ${name}`,
  get document() {
    return { name: 'workbook.xlsx', bytes: makeWorkbook(rows, columns) }
  },
  bare,
})

/** The same of the old format. @param {string} name @param {number} rows @param {number} columns */
const oldWorkbookCase = (name, rows, columns) => ({
  name: `Spreadsheet, ${name}`,
  get document() {
    return { name: 'workbook.xls', bytes: makeXlsWorkbook(rows, columns) }
  },
  bare,
})

export const cases = [
  workbookCase('40 rows', 40, 10),
  workbookCase('100,000 rows by 20', 100_000, 20),
  oldWorkbookCase('old, 40 rows', 40, 10),
  oldWorkbookCase('old, 65,536 rows by 20', 65_536, 20),
  // The two formats open equally fast.
  workbookCase('65,536 rows by 20', 65_536, 20),
]
