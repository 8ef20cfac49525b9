// Workbooks of the years 1997 to 2003 (MS-XLS, version 8 of the format).
import { BinaryReader } from '../../../codecs/binary/binary'
import { openZip } from '../../../codecs/packages/zip'
import type { CellStyle } from '../cell-style'
import { readThemeColors } from '../colors'
import { maximumDigitWidth } from '../column-widths'
import { SpreadsheetError } from '../input'
import { maxSheets, type Sheet } from '../sheet'
import type { SheetEntry } from '../workbook'
import { findElement, parseXml } from '../xml'
import { type LegacyFormatTables, legacyCellStyle, legacyFontStyle, readPalette } from './cell-styles'
import type { CellContext } from './cells'
import { damagedType } from './damaged-records'
import { createPictureStore } from './drawings'
import { applyXfExtProps, readLegacyCellXf, readLegacyFont, readXfExtProps } from './fonts-and-formats'
import { addToChecksum } from './format-checksum'
import { createCursor, joinBytes, type RecordCursor, recordTypes, toContinue, toNextRecord } from './records'
import { peekXlsSize, readXlsSheet } from './sheet'
import { createSharedStrings, readText } from './strings'

const version8 = 0x600
/** The kind of an entry among the sheets that holds a program. */
export const macroModule = 6
/** The kind of a beginning that a sheet of cells has. */
const cellSheet = 0x10

/** The theme of programs from 2007 on. Files that use it only name its version, and older ones mean it too. */
const usualTheme = 'FFFFFF 000000 EEECE1 1F497D 4F81BD C0504D 9BBB59 8064A2 4BACC6 F79646 0000FF 800080'.split(' ')
const usualThemeVersion = 124226
const maxThemeSize = 4 * 1024 * 1024

/** The record at the cursor with those that continue it, each without its head. */
const joinTheme = (cursor: RecordCursor) => {
  // Each of these records repeats a head of 12 bytes, which has to go or it would tear the archive
  // apart. The type of the following record is looked up before the cursor moves, so the cursor
  // stays on the last piece and the loop in `readGlobals` goes on right behind it.
  const pieces: Uint8Array[] = []
  do pieces.push(cursor.stream.slice(cursor.start + 12, cursor.end - cursor.start - 12))
  while (cursor.stream.u16(cursor.end) === recordTypes.ContinueFrt12 && toNextRecord(cursor))
  return joinBytes(pieces)
}

const readTheme = (cursor: RecordCursor): readonly string[] => {
  if (cursor.stream.u32(cursor.start + 12) === usualThemeVersion) return usualTheme
  try {
    // The 4 bytes of the version stand before the archive. A broken archive or broken XML costs no
    // more than the colours, since the catch below answers with the usual theme.
    const archive = openZip(joinTheme(cursor).subarray(4))
    const theme = parseXml(archive.text('theme/theme/theme1.xml', maxThemeSize) ?? '')
    return readThemeColors(findElement(theme, 'clrScheme'))
  } catch (error) {
    console.warn('[paxel] The theme of the workbook could not be read; its usual colours are shown.', error)
    return usualTheme
  }
}

interface ListedSheet {
  name: string
  hidden: boolean
  /** Where its records begin. */
  offset: number
}

/** What stands before the sheets: all that they share. */
const readGlobals = (stream: BinaryReader) => {
  // Fonts and formats are named by their place in these lists, so each record must be pushed in
  // file order, even one that no cell uses.
  const tables: LegacyFormatTables = { fonts: [], xfs: [], palette: [], theme: usualTheme }
  const formats = new Map<number, string>()
  const sheets: ListedSheet[] = []
  let date1904 = false
  let strings: RecordCursor | undefined
  let checksum = 0
  let areAddedLooksValid = true
  const drawings: Uint8Array[] = []
  const cursor = createCursor(stream, 0)
  while (toNextRecord(cursor) && cursor.type !== recordTypes.EOF) {
    // Themes and drawings move the cursor on within their case; these three keep describing the
    // record that chose the case.
    const { type, start, end } = cursor
    switch (type) {
      case recordTypes.FilePass:
        throw new SpreadsheetError('encrypted', 'The workbook is encrypted.')
      case recordTypes.Date1904:
        date1904 = stream.u16(start) === 1
        break
      case recordTypes.Font:
        tables.fonts.push(readLegacyFont(stream, start, end - start))
        break
      case recordTypes.Format:
        // `readText` gets a copy of the cursor, so a text that runs on into another record can't
        // move this loop.
        formats.set(stream.u16(start), readText({ ...cursor, start: start + 2 }, 2))
        break
      case recordTypes.XF:
        tables.xfs.push({
          ifnt: stream.u16(start),
          numFmtId: stream.u16(start + 2),
          data: readLegacyCellXf(stream, start + 6),
        })
        // The sum grows with each XF body, byte for byte and in order. XFCRC compares it, so it
        // has to be complete by then, and XFExt is applied only after that comparison. Without an
        // XFCRC the additions count.
        checksum = addToChecksum(checksum, stream.bytes.subarray(start, end))
        break
      case recordTypes.XFCRC:
        areAddedLooksValid = stream.u32(start + 16) === checksum
        break
      case recordTypes.XFExt:
        if (areAddedLooksValid) applyXfExtProps(tables.xfs[stream.u16(start + 14)], readXfExtProps(stream, start, end))
        break
      case recordTypes.Palette:
        tables.palette = readPalette(stream, start)
        break
      case recordTypes.Theme:
        tables.theme = readTheme(cursor)
        break
      case recordTypes.SST:
        // A copy, because the cursor moves on while the strings are read later, from the place
        // kept here.
        strings = { ...cursor }
        break
      case recordTypes.MsoDrawingGroup:
        // The pictures' store may be cut anywhere, into several records of this type and into
        // those that continue them. The pieces make sense only once joined in this order.
        do drawings.push(stream.slice(cursor.start, cursor.end - cursor.start))
        while (toContinue(cursor))
        break
      case recordTypes.BoundSheet:
        if (stream.u8(start + 5) === macroModule) break
        // The body holds the offset in bytes 0 to 3, the visibility in byte 4, the kind in byte 5
        // and then the name. Both 1 and 2 in the lowest two bits of byte 4 count as hidden.
        sheets.push({
          name: readText({ ...cursor, start: start + 6 }, 1),
          hidden: (stream.u8(start + 4) & 3) > 0,
          offset: stream.u32(start),
        })
    }
  }
  return { tables, formats, sheets, date1904, strings, drawings }
}

/** Where sheets and the workbook itself begin. */
const findBeginnings = (stream: BinaryReader) => {
  const found: { version: number; kind: number; offset: number }[] = []
  for (const cursor = createCursor(stream, 0); toNextRecord(cursor); ) {
    const { type, start } = cursor
    // A record's body begins behind 4 bytes of type and length. Offsets in the list of sheets
    // point at the type, hence `start - 4`.
    if (type === recordTypes.BOF)
      found.push({ version: stream.u16(start), kind: stream.u16(start + 2), offset: start - 4 })
  }
  return found
}

/** The listed sheets where they really begin. When the list is damaged, those that it lost follow. */
const placeSheets = (listed: readonly ListedSheet[], stream: BinaryReader): readonly ListedSheet[] => {
  const isInPlace = ({ offset }: ListedSheet) => stream.u16(offset) === recordTypes.BOF
  if (listed.length && listed.every(isInPlace)) return listed
  // Only beginnings of cell sheets that no entry points at are candidates, so charts and the
  // workbook's own beginning are never taken for a lost sheet.
  const others = findBeginnings(stream)
    .filter(({ kind, offset }) => kind === cellSheet && !listed.some(sheet => sheet.offset === offset))
    .map(({ offset }, index) => ({ name: `Sheet${index + 1}`, hidden: false, offset }))
  // Each misplaced sheet takes the next free beginning and `shift` uses it up. With A misplaced
  // and beginnings at 900 and 1500, A gets 900 and "Sheet2" at 1500 follows. A sheet for which
  // none is left gets 0, where the workbook itself begins, and is dropped below.
  const placed = listed.map(sheet => (isInPlace(sheet) ? sheet : { ...sheet, offset: others.shift()?.offset ?? 0 }))
  return [...placed.filter(({ offset }) => offset), ...others]
}

interface XlsSheetEntry extends SheetEntry {
  /** Holds the sheet's records, from `offset` to its end. */
  records: BinaryReader
  offset: number
}

/** Opens a workbook's stream of version 8; nothing for older ones and for files that are none. */
export const openXlsWorkbook = (bytes: Uint8Array): { sheets: XlsSheetEntry[] } | undefined => {
  const stream = new BinaryReader(bytes)
  const isDamaged = stream.u16(0) === damagedType
  if (!isDamaged && stream.u16(0) !== recordTypes.BOF) return undefined
  // In a stream marked as damaged at its start, the version can't be read from its usual place, so
  // the first beginning that is found tells it.
  if ((isDamaged ? findBeginnings(stream)[0]?.version : stream.u16(4)) !== version8) return undefined
  const { tables, formats, sheets: listed, date1904, strings, drawings } = readGlobals(stream)
  const sheets = placeSheets(listed, stream)

  const styles: (CellStyle | undefined)[] = []
  const context: CellContext = {
    stringAt: strings ? createSharedStrings(strings, index => legacyFontStyle(tables, index)) : () => ({ text: '' }),
    styleOf(format) {
      const xf = tables.xfs[format]
      // One style is made per format and shared by the cells of all sheets, so it must not be
      // changed for a single cell.
      return xf && (styles[format] ??= legacyCellStyle(xf, tables))
    },
    // A format without a text of its own is passed on as its number.
    formatOf: id => formats.get(id) ?? id,
    date1904,
    digitWidth: maximumDigitWidth(legacyFontStyle(tables, tables.xfs[0]?.ifnt ?? 0)),
  }
  const pictureAt = createPictureStore(joinBytes(drawings))
  // Each sheet has records of its own, up to the next one, whatever the list and the records say.
  const listedOnce = new Map(sheets.map(sheet => [sheet.offset, sheet]))
  // Sorted as numbers, since the default order compares text and puts 1000 before 900. Offsets 900
  // and 400 in 1500 bytes give 400, 900, 1500: the first sheet ends at 900, the second at 1500.
  const offsets = [...listedOnce.keys(), bytes.length].sort((a, b) => a - b)
  const ends = new Map(offsets.map((offset, index) => [offset, offsets[index + 1] ?? offset]))

  const createEntry = (listed: ListedSheet): XlsSheetEntry => {
    const { name, hidden, offset } = listed
    const end = ends.get(offset)!
    // The view begins at 0 and not at the sheet, so that offsets keep counting from the start of
    // the stream.
    const records = new BinaryReader(bytes.subarray(0, end))
    let sheet: Sheet | undefined
    // The sheet is kept once it is read, and `finish` answers the same one. If reading throws,
    // nothing is kept and the next call tries again.
    const open = async () => (sheet ??= readXlsSheet(listed, records, context, pictureAt))
    return {
      name,
      hidden,
      size: end - offset,
      peekSize: () => peekXlsSize(records, offset),
      open,
      finish: open,
      styling: { resolveStyle: (_row, _column, style) => style, readRichText: () => undefined },
      records,
      offset,
    }
  }
  // The map keeps the order of the list, so sheets appear as listed and not as they lie in the
  // stream.
  return { sheets: [...listedOnce.values()].slice(0, maxSheets).map(createEntry) }
}
