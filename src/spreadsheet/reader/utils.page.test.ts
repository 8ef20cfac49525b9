/*
 * Carries sheets through HTML and back: cells become a sheet, the sheet becomes markup, and the
 * table that `DOMParser` finds in it is read into a new sheet for comparison. The last test hands
 * merges straight to the validator. `DOMParser` is used as a global, so the tests need an
 * environment with a DOM.
 */
import { expect, test } from 'vitest'
import { utils } from './index'

/** Ten pixels a character, so that the widths are those of no font. */
const measureText = (line: string) => line.length * 10

test('a page builds a sheet, fits its columns, writes it as HTML and reads that back', () => {
  const sheet = utils.aoa_to_sheet([
    ['Name', 'Share'],
    ['Somebody', 0.25],
    ['a', 'total'],
  ])
  utils.cell_set_number_format(sheet.B2, '0%')
  // Covers B1, so 'Share' is missing from the first row that is read back.
  sheet['!merges'] = [utils.decode_range('A1:B1')]
  expect(utils.validate_merges(sheet)).toEqual([])

  // 'Somebody' has 8 characters, so 80 pixels, and 85 with the usual padding. With `set: false`
  // the widths are only returned, and `!cols` stays undefined.
  const columns = utils.auto_fit_columns(sheet, { measureText, set: false })
  expect([columns.map(({ wpx }) => wpx), sheet['!cols']]).toEqual([[85, 55], undefined])
  const logo = { id: 'logo', dataURI: 'data:image/png;base64,AA==', anchor: {} }
  const pictured = { ...sheet, '!drawings': { images: [logo] } }
  const page = utils.sheet_to_html(pictured, { autoFit: { padding: 0 }, measureText, drawings: true })
  expect(page).toContain('<col style="width:80px"/><col style="width:50px"/>')
  expect(page).toContain(logo.dataURI)
  expect(page).toContain('>25%</td>')

  const table = new DOMParser().parseFromString(page, 'text/html').querySelector('table')!
  // Reads two of the three rows: `!ref` ends at B2, while `!fullref` keeps A1:B3.
  const copy = utils.sheet_add_dom(utils.sheet_new(), table, { sheetRows: 2 })
  expect(utils.sheet_to_json(copy, { header: 1 })).toEqual([['Name'], ['Somebody', 0.25]])
  expect([copy['!ref'], copy['!fullref'], copy['!merges']]).toEqual(['A1:B2', 'A1:B3', sheet['!merges']])
})

test('values of every kind come back from HTML as they were', () => {
  const sheet = utils.aoa_to_sheet([['12', 1.5, true, new Date(2024, 0, 5)]], { cellDates: true })
  const notAvailable = { t: 'e', v: 42 } as const
  // Cells assigned by hand don't widen the range, so `!ref` grows from A1:D1 to A1:F1 here.
  Object.assign(sheet, { E1: notAvailable, F1: { t: 'n', v: 1234, z: '00000' }, '!ref': 'A1:F1' })
  const page = new DOMParser().parseFromString(utils.sheet_to_html(sheet), 'text/html')
  const copy = utils.sheet_add_dom(utils.sheet_new(), page.querySelector('table')!)
  expect(utils.sheet_to_csv(copy)).toBe('12,1.5,TRUE,1/5/24,#N/A,01234')
  expect(copy.E1).toMatchObject(notAvailable)
})

test('merges that repeat, overlap or leave the sheet are named', () => {
  const merges = ['A1:B2', 'B2:C3', 'A1:B2', 'D1:E1'].map(utils.decode_range)
  const sheet = { '!ref': 'A1:C3', '!merges': merges }
  // One merge can be named twice: the third repeats the first and also shares B2 with the second.
  expect(utils.validate_merges(sheet).map(({ code, index, other }) => [code, index, other])).toEqual([
    ['E_MERGE_OVERLAP', 1, 0],
    ['E_MERGE_DUP', 2, 0],
    ['E_MERGE_OVERLAP', 2, 1],
    ['E_MERGE_BOUNDS', 3, undefined],
  ])
  expect(() => utils.validate_merges(sheet, { WTF: true })).toThrow('Merge ranges overlap (B2:C3)')
})
