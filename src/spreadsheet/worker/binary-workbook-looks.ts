// The looks of workbooks whose parts are binary records (MS-XLSB). Their values come from the general reader, which drops
// fonts, fills, lines, heights and pictures; those are found here.
import { BinaryReader } from '../../codecs/binary/binary'
import type { RichTextRun } from '../protocol'
import { recordsOf } from './binary-records'
import { maxColumns, maxRows } from './cell-address'
import type { CellStyle } from './cell-style'
import { readThemeColors } from './colors'
import { readDrawing } from './drawings'
import { cutIntoRuns, type TextRun } from './rich-text'
import { type CellRecord, createMemoryRows, maxEmptyCells, type Sheet } from './sheet'
import { compact, type FontRecord } from './styles'
import { openPackage, type WorkbookPackage } from './workbook-package'
import { rowHeightToPixels } from './worksheet-part'
import { legacyCellStyle, legacyExtColor, toRgb } from './xls/cell-styles'
import { type LegacyExtColor, patternNames } from './xls/fonts-and-formats'
import { findElement } from './xml'

const maxPartSize = 512 * 1024 * 1024

/** No workbook has more fonts or formats. */
const maxFormats = 65_536

/**
 * `readStyles` gathers the starts of these records by type; the two CellXfs markers bound the
 * formats that cells refer to.
 */
const styleTypes = { Font: 43, Fill: 45, Border: 46, Xf: 47, IndexedColor: 475, BeginCellXfs: 617, EndCellXfs: 618 }

/**
 * Cell records are told apart by ranges in `addSheetLooks`: 1 to 11 name their column, 12 to 18
 * follow the cell before. That is why only some numbers within those ranges are listed.
 */
const recordTypes = {
  RowHdr: 0,
  CellBlank: 1,
  CellIsst: 7,
  FmlaError: 11,
  ShortBlank: 12,
  ShortIsst: 18,
  ColInfo: 60,
  CellRString: 62,
  BeginWsView: 137,
  BundleSh: 156,
  WsFmtInfo: 485,
}

/**
 * Where the archive yields no bytes an empty reader stands in, over which `recordsOf` yields
 * nothing, so callers need no check of their own.
 */
const openPart = (archive: WorkbookPackage, path = '') =>
  new BinaryReader(archive.bytes(path, maxPartSize) ?? new Uint8Array())

/** A name or id, which begins with its length; of missing ones all bits of that are set. */
const readText = (part: BinaryReader, at: number) => {
  // The length counts UTF-16 units of two bytes. Anything above 255, including the all-ones mark,
  // is read as an empty text that ends right after its length field.
  const length = part.u32(at)
  const size = length > 255 ? 0 : length * 2
  return { text: part.utf16le(at + 4, size), end: at + 4 + size }
}

// --- Styles ---

const readColor = (part: BinaryReader, at: number): LegacyExtColor => {
  // The lowest bit of the first byte is not part of the type. Type 2 carries its colour in the
  // four bytes at 4; for other types the byte at 1 is the value. A colour takes eight bytes in
  // all.
  const xclrType = part.u8(at) >> 1
  return { xclrType, nTintShade: part.i16(at + 2), xclrValue: xclrType === 2 ? part.u32(at + 4) : part.u8(at + 1) }
}

const gradientPattern = 40
const maxStops = 16

/**
 * Two colours of eight bytes follow the pattern. Gradient stops begin at 68, 16 bytes apart, each
 * led by its colour. Their count is capped, so a damaged one cannot ask for a huge list, and a
 * count of 0 adds no `gradientFill`.
 */
const readFill = (part: BinaryReader, at: number) => {
  const pattern = part.u32(at)
  const stops = pattern === gradientPattern ? Math.min(part.u32(at + 64), maxStops) : 0
  return {
    patternType: patternNames[pattern],
    xfextFore: readColor(part, at + 4),
    xfextBack: readColor(part, at + 12),
    ...(stops && { gradientFill: Array.from({ length: stops }, (_, stop) => readColor(part, at + 68 + stop * 16)) }),
  }
}

/**
 * A side takes ten bytes, its line style first and its colour two bytes later, so the sides begin
 * at 1, 11, 21 and 31.
 */
const readBorder = (part: BinaryReader, at: number) => ({
  dgTop: part.u8(at + 1),
  xfextTop: readColor(part, at + 3),
  dgBottom: part.u8(at + 11),
  xfextBottom: readColor(part, at + 13),
  dgLeft: part.u8(at + 21),
  xfextLeft: readColor(part, at + 23),
  dgRight: part.u8(at + 31),
  xfextRight: readColor(part, at + 33),
})

const readAlignment = (part: BinaryReader, at: number) => {
  // Packed bits: flags of 0x4A give `alc` 2, `alcV` 1 and wrapping.
  const flags = part.u16(at + 2)
  return {
    trot: part.u8(at),
    cIndent: part.u8(at + 1),
    alc: flags & 7,
    alcV: (flags >> 3) & 7,
    fWrap: (flags & 0x40) > 0,
    fShrinkToFit: (flags & 0x100) > 0,
  }
}

/** The fonts and cell formats of a workbook, by their numbers. */
const readStyles = (part: BinaryReader, theme: readonly string[]) => {
  // Starts are gathered before anything is read, since formats refer to fonts, fills and borders
  // by their position in these lists. The order within a list therefore has to stay that of the
  // file.
  const starts = new Map<number, number[]>(Object.values(styleTypes).map(type => [type, []]))
  for (const { type, start } of recordsOf(part)) {
    const known = starts.get(type)
    if (known && known.length < maxFormats) known.push(start)
  }
  const startsOf = (type: keyof typeof styleTypes) => starts.get(styleTypes[type])!
  const palette = startsOf('IndexedColor').map(start => toRgb(part.u32(start)))
  const colors = { theme, palette: palette.slice(8) }
  // Sizes are stored in twentieths of a point, so 220 gives 11, and 0 counts as no size. A weight
  // of 600 or more is bold.
  const fonts = startsOf('Font').map((start): FontRecord => {
    const flags = part.u16(start + 2)
    const color = legacyExtColor(readColor(part, start + 12), colors)
    return compact({
      name: readText(part, start + 21).text || undefined,
      sz: part.u16(start) / 20 || undefined,
      bold: part.u16(start + 4) >= 600 || undefined,
      italic: (flags & 2) > 0 || undefined,
      strike: (flags & 8) > 0 || undefined,
      underline: part.u8(start + 8) > 0 || undefined,
      vertAlign: [undefined, 'superscript', 'subscript'][part.u16(start + 6)],
      color: color.auto ? undefined : color,
    })
  })
  const fills = startsOf('Fill').map(start => readFill(part, start))
  const borders = startsOf('Border').map(start => readBorder(part, start))
  // Formats outside the two markers are not numbered with those of the cells, and keeping them
  // would shift every index. If a marker is absent, the comparisons with undefined fail and no
  // cell styles result.
  const [first, end] = [startsOf('BeginCellXfs')[0], startsOf('EndCellXfs')[0]]
  const cellStyles = startsOf('Xf')
    .filter(start => start > first && start < end)
    .map((start): CellStyle => {
      const [numFmtId, font, fill, border] = part.array(start + 2, 4, 'u16')
      const data = { ...fills[fill], ...borders[border], ...readAlignment(part, start + 10) }
      // The legacy converter gets no fonts and an index of -1; the font is put in from `fonts`
      // afterwards, if its number exists there.
      const style = legacyCellStyle({ ifnt: -1, numFmtId, data }, { fonts: [], xfs: [], ...colors })
      return { ...style, ...(fonts[font] && { font: fonts[font] }) }
    })
  return { fonts, cellStyles }
}

type Styles = ReturnType<typeof readStyles>

// --- Sheets ---

/** The general reader leaves the runs of a text as they are stored, and makes up one for plain texts. */
const createRunReader = (fonts: readonly FontRecord[]) => {
  /** Cells of one text share its runs. */
  const known = new Map<unknown, RichTextRun[] | undefined>()
  return ({ r, v }: CellRecord) => {
    if (!Array.isArray(r)) return undefined
    if (!known.has(r)) {
      const runs: TextRun[] = r
      // A made-up run has 0 for both its start and its font, so one run with another number marks
      // the text as rich.
      const isRich = runs.some(({ ich, ifnt }) => ich || ifnt)
      known.set(r, isRich ? cutIntoRuns(String(v), runs, index => fonts[index]) : undefined)
    }
    // Plain texts are remembered as undefined, which is why `has` decides above and not the value.
    return known.get(r)
  }
}

/**
 * Walks the part once, with `row` and `column` as the running position: row headers set the row,
 * cell records move the column. Known cells and `sheet.columns` are changed in place, and
 * `sheet.rows` is replaced at the end. `empty` is shared by the sheets of a workbook.
 */
const addSheetLooks = (sheet: Sheet, part: BinaryReader, { fonts, cellStyles }: Styles, empty: { left: number }) => {
  const rows = new Map(sheet.rows.read(0, sheet.rows.rowCount))
  const readRuns = createRunReader(fonts)
  const heights: number[] = []
  let usualHeight = Number.NaN
  let row = 0
  let column = -1
  let styledColumns = 0

  // Cells that the general reader found get their style and runs. Others are added just for blank
  // records with a style, and the budget is tested last, so that a blank refused for another
  // reason does not use it up.
  const addCell = (format: number, isBlank: boolean) => {
    const style = cellStyles[format]
    const known = rows.get(row)?.cells[column]
    if (known) {
      known.s = style
      known.richText = readRuns(known)
    } else if (isBlank && style && row < maxRows && column < maxColumns && empty.left-- > 0) {
      const record = rows.get(row) ?? { cells: [] }
      record.cells[column] = { t: 'z', s: style }
      rows.set(row, record)
    }
  }
  const addRow = (start: number) => {
    ;[row, column] = [part.u32(start), -1]
    if (row >= maxRows) return
    const [twips, flags] = [part.u16(start + 8), part.u8(start + 11)]
    // Bit 0x10 hides the row, which becomes a height of 0. Otherwise 300 twips are 15 points.
    heights[row] = flags & 0x10 ? 0 : rowHeightToPixels(twips / 20)
    // Without bit 0x40 the row has no format of its own to apply.
    if (!(flags & 0x40)) return
    const record = rows.get(row) ?? { cells: [] }
    record.style = cellStyles[part.u32(start + 4)]
    rows.set(row, record)
  }
  // `styledColumns` is the end of what is done. After columns 0 to 4, a record for 3 to 6 styles
  // just 5 and 6, so overlapping records cannot repeat the work.
  const addColumns = (start: number) => {
    const style = cellStyles[part.u32(start + 12)]
    const last = Math.min(part.u32(start + 4), maxColumns - 1)
    // They stand in their order, so none comes twice.
    for (let index = Math.max(part.u32(start), styledColumns); index <= last; index++)
      sheet.columns[index] = { ...sheet.columns[index], s: style }
    styledColumns = Math.max(styledColumns, last + 1)
  }

  for (const { type, start } of recordsOf(part)) {
    // Row headers must be tested first, because their type 0 would also pass the range test for
    // cells.
    if (type === recordTypes.RowHdr) addRow(start)
    else if (type <= recordTypes.FmlaError || type === recordTypes.CellRString) {
      // The format is in the low 24 bits; the top byte is masked off.
      column = part.u32(start)
      addCell(part.u32(start + 4) & 0xffffff, type === recordTypes.CellBlank)
    } else if (type <= recordTypes.ShortIsst) {
      // Short records leave out the column, so their format stands at the start.
      column++
      addCell(part.u32(start) & 0xffffff, type === recordTypes.ShortBlank)
    } else if (type === recordTypes.ColInfo) addColumns(start)
    else if (type === recordTypes.WsFmtInfo) usualHeight = rowHeightToPixels(part.u16(start + 6) / 20)
    else if (type === recordTypes.BeginWsView && !(part.u16(start) & 4)) sheet.hidesGridLines = true
  }
  // Rows without a header have a hole in `heights` and take the usual height, which stays NaN when
  // the part states none.
  const all = Float32Array.from(
    { length: Math.max(heights.length, sheet.rows.rowCount) },
    (_, at) => heights[at] ?? usualHeight,
  )
  sheet.rows = createMemoryRows(rows, all)
}

/** Drawings are markup as in other packages. */
const readPictures = async (archive: WorkbookPackage, path: string) => {
  const drawing = archive.findRelated(path, 'drawing')
  return drawing ? (await readDrawing(archive, drawing, async () => undefined)).pictures : []
}

/** Gives the sheets of such a workbook their looks. Other files stay as they are. Throws for a damaged one. */
export const addBinaryWorkbookLooks = async (data: ArrayBuffer, sheets: readonly Sheet[]) => {
  const archive = openPackage(data)
  const path = archive.findRelated('', 'officeDocument')
  // Leaves before any styles are read when the main part is not binary.
  if (!path?.endsWith('.bin')) return
  const theme = readThemeColors(findElement(archive.xml(archive.findRelated(path, 'theme') ?? ''), 'clrScheme'))
  const styles = readStyles(openPart(archive, archive.findRelated(path, 'styles')), theme)
  // One budget for the whole workbook: blanks added to the first sheet leave fewer for the next.
  const empty = { left: maxEmptyCells }
  const workbook = openPart(archive, path)
  for (const { type, start } of recordsOf(workbook)) {
    if (type !== recordTypes.BundleSh) continue
    // The relationship id has a varying length, so the name can be found only from its end. Sheets
    // are matched by that name, and entries without a sheet or target are skipped.
    const relationship = readText(workbook, start + 8)
    const name = readText(workbook, relationship.end).text
    const sheet = sheets.find(each => each.name === name)
    const target = archive.relationships(path).get(relationship.text)?.target
    if (!sheet || !target) continue
    addSheetLooks(sheet, openPart(archive, target), styles, empty)
    sheet.pictures = await readPictures(archive, target)
  }
}
