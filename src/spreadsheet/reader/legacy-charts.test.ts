/*
 * Builds an old workbook in memory and checks that its chart comes back as a model. Kind, title
 * and series name come from the chart's records, numbers and categories from the cells. The file
 * is also opened as a sheet, because `readLegacyCharts` needs both the bytes and the sheet.
 */
import { expect, test } from 'vitest'
import { art, cellFormat, createXlsFile, f64, font, record, text, u16 } from '../worker/xls/test-xls'
import { openXlsWorkbook } from '../worker/xls/workbook'
import { readLegacyCharts } from './legacy-charts'

const number = (row: number, column: number, value: number) => record('Number', u16(row, column, 0), f64(value))

test('an old workbook gives its charts with the numbers of its cells', async () => {
  // Order matters: the text before the series record becomes the title, the one after it the name
  // of the series.
  const chart = [
    record('BOF', u16(0x600, 0x20)),
    record(0x100d, u16(0), text('Title', 1)),
    record(0x1003, u16(1, 1, 2, 2, 1, 0)),
    record(0x100d, u16(0), text('Sales', 1)),
    record(0x1018, u16(0)),
    record('EOF'),
  ]
  const shape = art(0xf004, { version: 15 }, art(0xf010, {}, u16(0, 1, 0, 2, 0, 3, 0, 4, 0)), art(0xf011, {}))
  const drawing = art(0xf002, { version: 15 }, art(0xf003, { version: 15 }, art(0xf004, { version: 15 }), shape))
  const label = (row: number, name: string) => record('Label', u16(row, 0, 0), text(name))
  // In `Obj`, 5 marks a chart and 7 returns in the expected id.
  const file = createXlsFile(
    [
      {
        records: [
          [label(0, 'a'), number(0, 1, 5), label(1, 'b'), number(1, 1, 6)],
          record('MsoDrawing', drawing),
          record('Obj', u16(0x15, 18, 5, 7), new Uint8Array(18)),
          chart,
        ],
      },
    ],
    [font(), cellFormat()],
  )
  const sheet = await openXlsWorkbook(new Uint8Array(file))!.sheets[0].open()
  expect(readLegacyCharts(new Uint8Array(file), 0, sheet)).toMatchObject([
    {
      id: 'xls-chart-object-7',
      anchor: { from: { col: 1, row: 2 } },
      model: {
        type: 'lineChart',
        title: 'Title',
        series: [{ name: 'Sales', data: [5, 6], cat: { values: ['a', 'b'] } }],
      },
    },
  ])
})
