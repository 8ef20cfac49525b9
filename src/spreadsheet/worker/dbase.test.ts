/*
 * Builds small dBASE tables in memory and sends them through the same requests that open a real
 * workbook. One parser context must serve both steps, as the sheet request carries no file of its
 * own. The cases check how texts are decoded and how rows are counted.
 */
import { expect, test } from 'vitest'
import type { PageReplyPayload } from '../protocol'
import { createSpreadsheetParserContext, parseSpreadsheetSheet, parseSpreadsheetWorkbook } from './requests'

/** A table with one field for texts and one that is true or false. */
const createTable = (texts: string[]) => {
  // Each field description takes 32 bytes: 11 + 1 + 5 + 15.
  const field = (name: string, type: string, length: number) =>
    Buffer.concat([Buffer.from(`${name.padEnd(11, '\0')}${type}`), Buffer.from([0, 0, 0, 0, length]), Buffer.alloc(15)])
  const head = Buffer.alloc(32)
  // The head's 97 bytes are 32, two fields of 32 and the closing return; a record's 10 are a flag,
  // 8 and 1.
  head.set([3, 124, 1, 31, texts.length, 0, 0, 0, 97, 0, 10, 0])
  // Latin-1 writes each character as one byte, so the escapes in the cases reach the parser
  // unchanged.
  const rows = texts.map(text => Buffer.from(` ${text.padEnd(8)}T`, 'latin1'))
  const parts = [head, field('NAME', 'C', 8), field('OK', 'L', 1), Buffer.from('\r'), ...rows, Buffer.from('\x1a')]
  return Uint8Array.from(Buffer.concat(parts)).buffer
}

test.each([
  ['Chinese', ['\xd5\xc5\xce\xb0', '\xb1\xb1\xbe\xa9'], ['张伟', '北京']],
  ['Unicode', ['K\xc3\xb6ln'], ['Köln']],
  ['few Western', ['Gr\xf6\xdfe'], ['Größe']],
  ['Western', ['K\xf6ln', 'Gr\xf6\xdfe'], ['Köln', 'Größe']],
])('a table that names no code page shows its %s texts', async (_kind, stored, shown) => {
  const context = createSpreadsheetParserContext()
  await parseSpreadsheetWorkbook(context, createTable(stored), { fileType: 'dbf' })
  const [reply] = await parseSpreadsheetSheet(context, { sheet: 0 })
  const { data } = (reply!.payload as PageReplyPayload).sheetData
  expect(data).toEqual([['NAME', 'OK'], ...shown.map(text => [text, 'TRUE'])])
})

test('a table whose head claims millions of records shows those that it has', async () => {
  const context = createSpreadsheetParserContext()
  const table = createTable(['a', 'b'])
  // Overwrites the record count; the expected 3 rows are the field names and two records.
  new DataView(table).setUint32(4, 0xffffffff, true)
  const [reply] = await parseSpreadsheetWorkbook(context, table, { fileType: 'dbf' })
  expect(reply!.payload).toMatchObject({ sheets: [{ rowCount: 3 }] })
})
