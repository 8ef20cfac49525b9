// The property modifiers that we know: their opcodes and names in MS-DOC, the property that each sets, and how its
// operand is read.

import type { BinaryReader } from '../../codecs/binary/binary'
import { colorRefToHex, icoColors } from './colors'
import { readBrc, readBrc80, readRange, readShd, readShd80, readTableDefinition } from './operands'

/**
 * The reader covers the operand alone, so place 0 is its first byte and not the opcode. What comes
 * out differs from row to row; code that uses a value has to know its shape, as withOutsourced
 * does when it takes a listOffset for a number.
 */
type Read = (operand: BinaryReader) => unknown
/**
 * The property is the name by which other code finds a modifier: formatting-pages.ts asks for
 * 'styleId' and 'listOffset'. A name changed here has to change there too.
 */
type Row = [opcode: number, property: string, read: Read]

/**
 * Any value but 0 is a yes. A flag that may also refer to the style needs toggle instead: there
 * 0x80 gives 'like style' and 0x81 'unlike style', while here both would come out as true.
 */
const bool: Read = o => o.u8(0) !== 0
/** Says yes or no, or how the text differs from its style. */
const toggle: Read = o => (o.u8(0) < 0x80 ? o.u8(0) !== 0 : o.u8(0) & 1 ? 'unlike style' : 'like style')
/**
 * The number is passed on as it stands. This keeps the two opcodes for the alignment of paragraphs
 * apart: sprmPJc80 gives a bare number, sprmPJc an object with fromStart, so the shape of the
 * value tells which way of counting it follows.
 */
const u8: Read = o => o.u8(0)
/**
 * The width goes with the opcode and not with the property: 'alignment' takes one byte for
 * paragraphs but two for table rows.
 */
const u16: Read = o => o.u16(0)
/**
 * For distances and shifts that can be negative. The bytes of 0xffec are -20 here; read with u16
 * they would be 65516.
 */
const i16: Read = o => o.i16(0)
/**
 * Mostly places in a stream, such as pictureOffset and listOffset. Without a sign, a place beyond
 * 0x7fffffff does not turn negative.
 */
const u32: Read = o => o.u32(0)
/**
 * The palette is looked up at once, so that 'color' holds a colour whether it came as an index or,
 * through sprmCCv, as an exact value. Code that uses it need not know which opcode was there.
 */
const icoColor: Read = o => icoColors[o.u8(0)]
/**
 * For operands of fixed size, which begin with the range itself. Where a size byte comes first,
 * the rows call readRange at 1 instead.
 */
const range: Read = o => readRange(o, 0)
const brc80: Read = o => readBrc80(o, 0)
/**
 * The newer borders follow a size byte, hence the 1; the older ones of brc80 have a fixed size and
 * begin at 0. Exchanging the two readers would shift every field by a byte.
 */
const brc: Read = o => readBrc(o, 1)
/**
 * The number means nothing without ftsWidth, which tells its unit, so the two stay together.
 */
const width: Read = o => ({ ftsWidth: o.u8(0), wWidth: o.u16(1) })

/** Nothing when the operand is cut short. */
const atLeast =
  (length: number, read: Read): Read =>
  o =>
    o.length < length ? undefined : read(o)

/**
 * The order in which the borders stand in the operand. tableBorders works out places from it, so
 * sorting the names would give borders to the wrong sides.
 */
const sides = ['top', 'left', 'bottom', 'right', 'horizontalInside', 'verticalInside']

/**
 * One size byte and six borders make 25 bytes in the older form and 49 in the newer. If even one
 * is missing, the whole set is undefined and not a part of it. With 8 bytes each, the bottom
 * border, third in the list, begins at 1 + 2 * 8 = 17.
 */
const tableBorders = (size: 4 | 8, read: typeof readBrc) =>
  atLeast(1 + sides.length * size, o =>
    Object.fromEntries(sides.map((side, index) => [side, read(o, 1 + index * size)])),
  )

/** Fills of the cells from number `start` on. */
const shadings =
  (start: number, size: 2 | 10, read: typeof readShd): Read =>
  o => ({
    start,
    values: Array.from({ length: Math.floor(Math.min(o.u8(0), o.length - 1) / size) }, (_, index) =>
      read(o, 1 + index * size),
    ),
  })

/**
 * Serves padding as well as spacing, since both have the same layout: a size byte, two bytes of
 * range, one for the sides, one for the unit and two for the amount, 7 in all. The byte for the
 * sides is handed on whole, not yet split into single sides.
 */
const cellSpacing = atLeast(7, o => ({
  range: readRange(o, 1),
  sides: o.u8(3),
  ftsWidth: o.u8(4),
  wWidth: o.u16(5),
}))
/** Holds for all cells of the row, though its range names only the first. */
const rowSpacing: Read = o => {
  // An operand cut short stays undefined. Spreading it without this check would make an object
  // that has a range but no amount.
  const spacing = cellSpacing(o)
  return spacing && { ...spacing, range: { first: 0, lim: 255 } }
}
/**
 * 13 bytes are the size, two of range and ten of shading. Whether it is about odd cells does not
 * stand in the operand; the opcode decides it, and the flag lets both opcodes share one property.
 */
const setShading = (odd: boolean) => atLeast(13, o => ({ range: readRange(o, 1), shading: readShd(o, 3), odd }))
const cellFlag = atLeast(1, o => ({ range: readRange(o, 1), value: o.u8(3) }))

/**
 * The border begins after the size, the range and the sides, so 4 + 4 bytes are needed for the
 * older form and 4 + 8 for the newer. When the reader finds no border, an explicit nil takes its
 * place, which says that the sides have no line and not that nothing was said of them.
 */
const setBorder = (length: number, read: typeof readBrc) =>
  atLeast(length, o => ({ range: readRange(o, 1), bordersToApply: o.u8(3), border: read(o, 4) ?? { nil: true } }))

/**
 * The reader of a row must fit the size that the top three bits of its opcode give: 0x2a42 has 1
 * there, for one byte, 0x4a43 has 2, for two bytes, and 0xca71 has 6, for an operand that begins
 * with its size. Several rows may set one property. The rows for 'defaultShading' that start at
 * cells 0, 22 and 44 are parts of one list, told apart by their start. Because of satisfies the
 * keys stay known to the compiler, which checks the names in shortOpcodes against them.
 */
export const SprmOpcodes = {
  // Characters
  sprmCFRMarkDel: [0x0800, 'revisionDeleted', bool],
  sprmCFRMark: [0x0801, 'revisionInserted', bool],
  sprmCFData: [0x0806, 'data', bool],
  sprmCFOle2: [0x080a, 'ole2', bool],
  sprmCFBold: [0x0835, 'bold', toggle],
  sprmCFItalic: [0x0836, 'italic', toggle],
  sprmCFStrike: [0x0837, 'strike', toggle],
  sprmCFOutline: [0x0838, 'outline', toggle],
  sprmCFShadow: [0x0839, 'shadow', toggle],
  sprmCFSmallCaps: [0x083a, 'smallCaps', toggle],
  sprmCFCaps: [0x083b, 'caps', toggle],
  sprmCFVanish: [0x083c, 'hidden', toggle],
  sprmCFImprint: [0x0854, 'imprint', toggle],
  sprmCFSpec: [0x0855, 'special', bool],
  sprmCFObj: [0x0856, 'object', bool],
  sprmCFEmboss: [0x0858, 'emboss', toggle],
  sprmCFBiDi: [0x085a, 'rtl', bool],
  sprmCFBoldBi: [0x085c, 'boldBi', toggle],
  sprmCFItalicBi: [0x085d, 'italicBi', toggle],
  sprmCIdctHint: [0x286f, 'isEastAsian', o => o.u8(0) === 1],
  sprmCHighlight: [0x2a0c, 'highlight', o => ({ index: o.u8(0), color: icoColors[o.u8(0)] })],
  sprmCPlain: [0x2a33, 'plain', bool],
  sprmCKul: [0x2a3e, 'underline', u8],
  sprmCIco: [0x2a42, 'color', icoColor],
  // 1 for small raised text, 2 for small lowered text.
  sprmCIss: [0x2a48, 'script', u8],
  sprmCFDStrike: [0x2a53, 'doubleStrike', bool],
  sprmCHpsPos: [0x4845, 'positionHalfPoints', i16],
  sprmCCharScale: [0x4852, 'scale', u16],
  sprmCShd80: [0x4866, 'shading', o => readShd80(o, 0)],
  sprmCIstd: [0x4a30, 'charStyleId', u16],
  sprmCHps: [0x4a43, 'fontSizeHalfPoints', u16],
  sprmCRgFtc0: [0x4a4f, 'fontFamilyId', u16],
  sprmCRgFtc1: [0x4a50, 'fontFamilyEastAsiaId', u16],
  sprmCRgFtc2: [0x4a51, 'fontFamilyOtherId', u16],
  sprmCFtcBi: [0x4a5e, 'fontFamilyBiId', u16],
  // These two and the bold and italic ones above hold for right-to-left text only.
  sprmCIcoBi: [0x4a60, 'colorBi', icoColor],
  sprmCHpsBi: [0x4a61, 'fontSizeHalfPointsBi', u16],
  // The exact colour, after the nearest one of the palette.
  sprmCCv: [0x6870, 'color', o => colorRefToHex(o.u32(0))],
  sprmCPicLocation: [0x6a03, 'pictureOffset', u32],
  sprmCSymbol: [0x6a09, 'symbol', o => ({ font: o.u16(0), charCode: o.u16(2) })],
  sprmCDxaSpace: [0x8840, 'spacing', i16],
  sprmCShd: [0xca71, 'shading', o => readShd(o, 1)],

  // Paragraphs
  sprmPJc80: [0x2403, 'alignment', u8],
  sprmPFKeep: [0x2405, 'keepLines', bool],
  sprmPFKeepFollow: [0x2406, 'keepNext', bool],
  sprmPFPageBreakBefore: [0x2407, 'pageBreakBefore', bool],
  sprmPFInTable: [0x2416, 'inTable', bool],
  sprmPFTtp: [0x2417, 'tableRowEnd', bool],
  sprmPWr: [0x2423, 'frameWrap', u8],
  sprmPFLocked: [0x2430, 'locked', bool],
  sprmPFWidowControl: [0x2431, 'widowControl', bool],
  sprmPFBiDi: [0x2441, 'rtlPara', bool],
  sprmPFAdjustRight: [0x2448, 'adjustRight', bool],
  sprmPFInnerTableCell: [0x244b, 'innerTableCell', bool],
  sprmPFInnerTtp: [0x244c, 'innerTableRowEnd', bool],
  sprmPFDyaBeforeAuto: [0x245b, 'spacingBeforeAuto', bool],
  sprmPFDyaAfterAuto: [0x245c, 'spacingAfterAuto', bool],
  // Counts from the side where lines begin.
  sprmPJc: [0x2461, 'alignment', o => ({ fromStart: o.u8(0) })],
  // Keeps no distance from neighbours of the same style, as items of a list do.
  sprmPFContextualSpacing: [0x246d, 'joinsStyle', bool],
  sprmPIlvl: [0x260a, 'listLevel', u8],
  sprmPPc: [0x261b, 'framePosition', u8],
  sprmPWHeightAbs: [0x442b, 'frameHeight', i16],
  sprmPShd80: [0x442d, 'shading', o => readShd80(o, 0)],
  sprmPIstd: [0x4600, 'styleId', u16],
  sprmPIlfo: [0x460b, 'listId', u16],
  sprmPDyaLine: [0x6412, 'lineSpacing', o => ({ lineSpacing: o.i16(0), isMultiple: o.u16(2) !== 0 })],
  sprmPBrcTop80: [0x6424, 'borderTop', brc80],
  sprmPBrcLeft80: [0x6425, 'borderLeft', brc80],
  sprmPBrcBottom80: [0x6426, 'borderBottom', brc80],
  sprmPBrcRight80: [0x6427, 'borderRight', brc80],
  sprmPBrcBetween80: [0x6428, 'borderBetween', brc80],
  sprmPBrcBar80: [0x6629, 'borderBar', brc80],
  // Where in the Data stream a list stands that is too long for its page.
  sprmPHugePapx: [0x6646, 'listOffset', u32],
  sprmPTableProps: [0x646b, 'listOffset', u32],
  sprmPItap: [0x6649, 'itap', u32],
  sprmPDtap: [0x664a, 'dtap', u32],
  sprmPDxaRight80: [0x840e, 'rightIndent', i16],
  sprmPDxaLeft80: [0x840f, 'leftIndent', i16],
  sprmPDxaLeft180: [0x8411, 'firstLineIndent', i16],
  sprmPDxaAbs: [0x8418, 'frameLeft', i16],
  sprmPDyaAbs: [0x8419, 'frameTop', i16],
  sprmPDxaWidth: [0x841a, 'frameWidth', i16],
  sprmPDyaFromText: [0x842e, 'distanceFromTextY', i16],
  sprmPDxaFromText: [0x842f, 'distanceFromTextX', i16],
  // These two are about the sides where lines end and begin.
  sprmPDxaRight: [0x845d, 'rightIndent', o => ({ ofLines: o.i16(0) })],
  sprmPDxaLeft: [0x845e, 'leftIndent', o => ({ ofLines: o.i16(0) })],
  sprmPDxaLeft1: [0x8460, 'firstLineIndent', i16],
  sprmPDyaBefore: [0xa413, 'spacingBefore', i16],
  sprmPDyaAfter: [0xa414, 'spacingAfter', i16],
  sprmPShd: [0xc64d, 'shading', o => readShd(o, 1)],
  sprmPBrcTop: [0xc64e, 'borderTop', brc],
  sprmPBrcLeft: [0xc64f, 'borderLeft', brc],
  sprmPBrcBottom: [0xc650, 'borderBottom', brc],
  sprmPBrcRight: [0xc651, 'borderRight', brc],
  sprmPBrcBetween: [0xc652, 'borderBetween', brc],
  sprmPBrcBar: [0xc653, 'borderBar', brc],

  // Sections
  sprmSBkc: [0x3009, 'sectionStart', u8],

  // Table rows
  sprmTFCantSplit90: [0x3403, 'cantSplit', bool],
  sprmTTableHeader: [0x3404, 'header', bool],
  sprmTPc: [0x360d, 'positionCode', u8],
  sprmTFAutofit: [0x3615, 'autoFit', bool],
  sprmTJc90: [0x5400, 'alignment', u16],
  sprmTFBiDi: [0x560b, 'rtl', bool],
  sprmTDelete: [0x5622, 'deleteCells', range],
  sprmTMerge: [0x5624, 'merge', range],
  sprmTSplit: [0x5625, 'split', range],
  sprmTIstd: [0x563a, 'styleId', u16],
  sprmTInsert: [0x7621, 'insertCells', atLeast(4, o => ({ itcFirst: o.u8(0), ctc: o.u8(1), dxaCol: o.u16(2) }))],
  sprmTDxaCol: [0x7623, 'columnWidth', atLeast(4, o => ({ range: readRange(o, 0), wWidth: o.i16(2) }))],
  sprmTTextFlow: [0x7629, 'textFlow', o => ({ range: readRange(o, 0), value: o.u16(2) })],
  sprmTDyaRowHeight: [0x9407, 'rowHeight', i16],
  sprmTDxaAbs: [0x940e, 'absLeft', i16],
  sprmTDyaAbs: [0x940f, 'absTop', i16],
  sprmTDxaFromText: [0x9410, 'distanceLeft', i16],
  sprmTDyaFromText: [0x9411, 'distanceTop', i16],
  sprmTDxaLeft: [0x9601, 'leftIndent', i16],
  sprmTDxaGapHalf: [0x9602, 'gapHalf', u16],
  sprmTTableBorders80: [0xd605, 'tableBorders', tableBorders(4, readBrc80)],
  sprmTDefTable: [0xd608, 'defTable', readTableDefinition],
  sprmTDefTableShd80: [0xd609, 'defaultShading', shadings(0, 2, readShd80)],
  sprmTDefTableShd3rd: [0xd60c, 'defaultShading', shadings(44, 10, readShd)],
  sprmTDefTableShd: [0xd612, 'defaultShading', shadings(0, 10, readShd)],
  sprmTTableBorders: [0xd613, 'tableBorders', tableBorders(8, readBrc)],
  sprmTDefTableShd2nd: [0xd616, 'defaultShading', shadings(22, 10, readShd)],
  sprmTSetBrc80: [0xd620, 'setBorder', setBorder(8, readBrc80)],
  sprmTVertMerge: [0xd62b, 'vertMerge', atLeast(3, o => ({ index: o.u8(1), value: o.u8(2) }))],
  sprmTVertAlign: [0xd62c, 'vertAlign', cellFlag],
  sprmTSetShd: [0xd62d, 'setShading', setShading(false)],
  sprmTSetShdOdd: [0xd62e, 'setShading', setShading(true)],
  sprmTSetBrc: [0xd62f, 'setBorder', setBorder(12, readBrc)],
  sprmTCellPadding: [0xd632, 'cellPadding', cellSpacing],
  sprmTCellSpacingDefault: [0xd633, 'cellSpacing', rowSpacing],
  sprmTCellPaddingDefault: [0xd634, 'cellPadding', rowSpacing],
  sprmTCellWidth: [
    0xd635,
    'cellWidth',
    atLeast(1, o => ({ range: readRange(o, 1), ftsWidth: o.u8(3), wWidth: o.u16(4) })),
  ],
  sprmTFCellNoWrap: [0xd639, 'cellNoWrap', cellFlag],
  sprmTDefTableShdRaw: [0xd670, 'defaultShading', shadings(0, 10, readShd)],
  sprmTDefTableShdRaw2nd: [0xd671, 'defaultShading', shadings(22, 10, readShd)],
  sprmTDefTableShdRaw3rd: [0xd672, 'defaultShading', shadings(44, 10, readShd)],
  sprmTTableWidth: [0xf614, 'tableWidth', width],
  sprmTWidthBefore: [0xf617, 'widthBefore', width],
  sprmTWidthAfter: [0xf618, 'widthAfter', width],
  sprmTFitText: [0xf636, 'fitText', atLeast(3, o => ({ range: readRange(o, 0), value: o.u8(2) }))],
} satisfies Record<string, Row>

/** Opcodes by the short numbers that some modifiers have besides. */
export const shortOpcodes: Record<number, number | undefined> = Object.fromEntries(
  (
    [
      [0x05, 'sprmPJc80'],
      [0x07, 'sprmPFKeep'],
      [0x08, 'sprmPFKeepFollow'],
      [0x09, 'sprmPFPageBreakBefore'],
      [0x18, 'sprmPFInTable'],
      [0x19, 'sprmPFTtp'],
      [0x41, 'sprmCFRMarkDel'],
      [0x42, 'sprmCFRMark'],
      [0x47, 'sprmCFData'],
      [0x4b, 'sprmCFOle2'],
      [0x4d, 'sprmCHighlight'],
      [0x4e, 'sprmCFEmboss'],
      [0x53, 'sprmCPlain'],
      [0x55, 'sprmCFBold'],
      [0x56, 'sprmCFItalic'],
      [0x57, 'sprmCFStrike'],
      [0x58, 'sprmCFOutline'],
      [0x59, 'sprmCFShadow'],
      [0x5a, 'sprmCFSmallCaps'],
      [0x5b, 'sprmCFCaps'],
      [0x5c, 'sprmCFVanish'],
      [0x5e, 'sprmCKul'],
      [0x62, 'sprmCIco'],
      [0x73, 'sprmCFDStrike'],
      [0x74, 'sprmCFImprint'],
      [0x76, 'sprmCFObj'],
    ] as const
  ).map(([number, name]) => [number, SprmOpcodes[name][0]]),
)
