import { makeWorkbook } from '../workbook.mjs'

const bare = 'bench/bare/spreadsheet.ts'

/** The file is made when its case is run. @param {string} name @param {number} rows @param {number} columns */
const workbookCase = (name, rows, columns) => ({
  name: `Spreadsheet, ${name}`,
  get document() {
    return { name: 'workbook.xlsx', bytes: makeWorkbook(rows, columns) }
  },
  bare,
})

export const cases = [workbookCase('40 rows', 40, 10), workbookCase('100,000 rows by 20', 100_000, 20)]
