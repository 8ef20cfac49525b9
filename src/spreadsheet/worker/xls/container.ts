// Old workbooks are streams of records, most of them in a compound file (MS-CFB).
import { openWordCompoundFile } from '../../../codecs/packages/tolerant-compound-file'
import { isCompoundFile, isRecordStream, SpreadsheetError } from '../input'
import { mendRecords } from './damaged-records'

/**
 * The workbook's stream in a compound file; other files as they are. Objects in the file may bring workbooks too, so only
 * its own level counts. Throws when there is none, or the file is damaged.
 */
export const unwrapWorkbook = (bytes: Uint8Array): Uint8Array => {
  if (!isCompoundFile(bytes)) return isRecordStream(bytes) ? mendRecords(bytes) : bytes
  const file = openWordCompoundFile(bytes)
  const streams = new Map(file.listChildren(file.root).map(entry => [entry.name.toLowerCase(), entry]))
  if (streams.has('encryptedpackage')) throw new SpreadsheetError('encrypted', 'The workbook is encrypted.')
  // Some files hold the workbook twice, for older programs too.
  const entry = streams.get('workbook') ?? streams.get('book')
  const stream = entry && file.getStream(entry)
  if (!stream) throw new SpreadsheetError('not-a-spreadsheet', 'The file is no workbook.')
  return mendRecords(stream)
}
