import { expect, test } from 'vitest'
import { createWorkbookFile } from '../test-workbook'
import { createSpreadsheetParserContext, handleSpreadsheetWorkerRequest } from './requests'

const open = async (workbook: ArrayBuffer, fileType = 'xlsx', includeEmptySheets = false) => {
  const context = createSpreadsheetParserContext()
  const ask = (type: string, payload: object) =>
    handleSpreadsheetWorkerRequest(context, { type, payload } as Parameters<typeof handleSpreadsheetWorkerRequest>[1])
  const [reply] = await ask('parseWorkbook', { workbook, fileType, includeEmptySheets })
  return { reply: reply!, ask }
}

test('lists sheets with content and answers pages of them', async () => {
  const file = createWorkbookFile({
    sheets: [
      {
        name: 'First',
        cells: '<row r="1"><c r="A1" t="inlineStr"><is><t>a &amp; b</t></is></c><c r="C1"><v>1.5</v></c></row>',
      },
      { name: 'Blank', cells: '' },
      { name: 'Secret', hidden: true, cells: '<row r="3"><c r="B3" t="b"><v>1</v></c></row>' },
    ],
  })
  const { reply, ask } = await open(file)
  expect(reply).toEqual({
    type: 'sheets',
    payload: {
      sheets: [
        { id: 0, name: 'First', hidden: false, rowCount: 1, colCount: 3 },
        { id: 1, name: 'Secret', hidden: true, rowCount: 3, colCount: 2 },
      ],
    },
  })
  const [page] = await ask('parseSheet', { sheet: 0, sessionId: 7 })
  expect(page).toMatchObject({ payload: { sessionId: 7, sheet: 0, sheetData: { data: [['a & b', '', '1.5']] } } })
  expect(await ask('parseSheet', { sheet: 2 })).toEqual([])
  expect(await ask('unknown', {})).toEqual([])
})
