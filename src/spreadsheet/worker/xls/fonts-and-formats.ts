// How an old workbook stores fonts and cell formats (MS-XLS: Font, XF and XFExt).
import type { BinaryReader } from '../../../codecs/binary/binary'
import { createCursor } from './records'
import { readText } from './strings'

export interface LegacyFontRecord {
  /** Height in twips. */
  dyHeight: number
  fl: number
  sz: number
  italic: boolean
  strike: boolean
  outline: boolean
  shadow: boolean
  condense: boolean
  extend: boolean
  /** Colour, by its place in the palette. */
  icv?: number
  /** Weight, 400 for normal letters. */
  bls?: number
  bold?: boolean
  /** 1 superscript, 2 subscript. */
  vertAlign?: number
  /** 0 none, 1 single, 2 double; 33 and 34 the same below the whole cell. */
  underline?: number
  family?: number
  charset?: number
  name: string
}

/** Reads a Font record of the given version of the format. */
export const readLegacyFont = (
  stream: BinaryReader,
  start: number,
  length: number,
  { biff = 8 }: { biff?: number } = {},
): LegacyFontRecord => {
  const [dyHeight, fl] = [stream.u16(start), stream.u16(start + 2)]
  const font: LegacyFontRecord = {
    dyHeight,
    fl,
    sz: dyHeight / 20,
    italic: (fl & 2) > 0,
    strike: (fl & 8) > 0,
    outline: (fl & 16) > 0,
    shadow: (fl & 32) > 0,
    condense: (fl & 64) > 0,
    extend: (fl & 128) > 0,
    name: '',
  }
  if (biff >= 3) font.icv = stream.u16(start + 4)
  if (biff >= 5) {
    font.bls = stream.u16(start + 6)
    font.bold = font.bls >= 700
    font.vertAlign = stream.u16(start + 8)
    font.underline = stream.u8(start + 10)
    font.family = stream.u8(start + 11)
    font.charset = stream.u8(start + 12)
  }
  const nameAt = start + (biff >= 5 ? 14 : biff >= 3 ? 6 : 4)
  const end = start + length
  if (nameAt >= end) return font
  font.name =
    biff >= 8
      ? readText({ ...createCursor(stream, nameAt), end }, 1)
      : stream.latin1(nameAt + 1, Math.min(stream.u8(nameAt), end - nameAt - 1))
  return font
}

/** By their numbers. */
export const patternNames = (
  'none solid mediumGray darkGray lightGray darkHorizontal darkVertical darkDown darkUp darkGrid darkTrellis ' +
  'lightHorizontal lightVertical lightDown lightUp lightGrid lightTrellis gray125 gray0625'
).split(' ')

/** The look of a cell, as its format stores it. */
interface LegacyCellXfFields {
  /** Alignment across, and whether lines wrap. */
  alc: number
  fWrap: boolean
  /** Alignment from top to bottom. */
  alcV: number
  fJustLast: boolean
  trot: number
  cIndent: number
  fShrinkToFit: boolean
  iReadOrder: number
  /** Which parts differ from the parent format. A format holds its whole look all the same. */
  fAtrNum: boolean
  fAtrFnt: boolean
  fAtrAlc: boolean
  fAtrBdr: boolean
  fAtrPat: boolean
  fAtrProt: boolean
  /** Line styles (dg) and colours (icv) of the borders. */
  dgLeft: number
  dgRight: number
  dgTop: number
  dgBottom: number
  icvLeft: number
  icvRight: number
  grbitDiag: number
  icvTop: number
  icvBottom: number
  icvDiag: number
  dgDiag: number
  patternType?: string
  icvFore: number
  icvBack: number
  fsxButton: boolean
}

const bits = (word: number, from: number, count: number) => (word >>> from) & ((1 << count) - 1)
const flag = (word: number, at: number) => bits(word, at, 1) === 1

/** Texts of version 5 stand upright, one letter below another, or read upwards or downwards. */
const olderRotations = [0, 255, 90, 180]

/** Reads the 10 bytes behind the head of an XF record of version 5. */
export const readOlderCellXf = (stream: BinaryReader, start: number): Partial<LegacyCellXfFields> => {
  const [alignment, area, lines] = [stream.u16(start), stream.u32(start + 2), stream.u32(start + 6)]
  return {
    alc: bits(alignment, 0, 3),
    fWrap: flag(alignment, 3),
    alcV: bits(alignment, 4, 3),
    trot: olderRotations[bits(alignment, 8, 2)],
    icvFore: bits(area, 0, 7),
    icvBack: bits(area, 7, 7),
    patternType: patternNames[bits(area, 16, 6)],
    dgBottom: bits(area, 22, 3),
    icvBottom: bits(area, 25, 7),
    dgTop: bits(lines, 0, 3),
    dgLeft: bits(lines, 3, 3),
    dgRight: bits(lines, 6, 3),
    icvTop: bits(lines, 9, 7),
    icvLeft: bits(lines, 16, 7),
    icvRight: bits(lines, 23, 7),
  }
}

/** Reads the 14 bytes behind the head of an XF record. */
export const readLegacyCellXf = (stream: BinaryReader, start: number): LegacyCellXfFields => {
  const [first, second, third, fourth] = [
    stream.u32(start),
    stream.u32(start + 4),
    stream.u32(start + 8),
    stream.u16(start + 12),
  ] as const
  return {
    alc: bits(first, 0, 3),
    fWrap: flag(first, 3),
    alcV: bits(first, 4, 3),
    fJustLast: flag(first, 7),
    trot: bits(first, 8, 8),
    cIndent: bits(first, 16, 4),
    fShrinkToFit: flag(first, 20),
    iReadOrder: bits(first, 22, 2),
    fAtrNum: flag(first, 26),
    fAtrFnt: flag(first, 27),
    fAtrAlc: flag(first, 28),
    fAtrBdr: flag(first, 29),
    fAtrPat: flag(first, 30),
    fAtrProt: flag(first, 31),
    dgLeft: bits(second, 0, 4),
    dgRight: bits(second, 4, 4),
    dgTop: bits(second, 8, 4),
    dgBottom: bits(second, 12, 4),
    icvLeft: bits(second, 16, 7),
    icvRight: bits(second, 23, 7),
    grbitDiag: bits(second, 30, 2),
    icvTop: bits(third, 0, 7),
    icvBottom: bits(third, 7, 7),
    icvDiag: bits(third, 14, 7),
    dgDiag: bits(third, 21, 4),
    patternType: patternNames[bits(third, 26, 6)],
    icvFore: bits(fourth, 0, 7),
    icvBack: bits(fourth, 7, 7),
    fsxButton: flag(fourth, 14),
  }
}

/** A colour of newer workbooks: 0 automatic, 1 of the palette, 2 direct, 3 of the theme. */
export interface LegacyExtColor {
  xclrType: number
  nTintShade: number
  xclrValue: number
}

export interface LegacyXfRecord {
  /** Font and number format, by their numbers. */
  ifnt: number
  numFmtId: number
  data?: Partial<LegacyCellXfFields> & {
    xfextFore?: LegacyExtColor
    xfextBack?: LegacyExtColor
    /** The colours of its stops. */
    gradientFill?: LegacyExtColor[]
    xfextTop?: LegacyExtColor
    xfextBottom?: LegacyExtColor
    xfextLeft?: LegacyExtColor
    xfextRight?: LegacyExtColor
    xfextDiag?: LegacyExtColor
  }
  xfextFont?: LegacyExtColor
  fontScheme?: number
}

type ExtValue = LegacyExtColor | LegacyExtColor[] | number

/** A property of an XFExt record: a colour, the colours of a gradient, or a number. */
interface XfExtProperty {
  type: number
  value: ExtValue
}

const colorTargets = {
  4: 'xfextFore',
  5: 'xfextBack',
  7: 'xfextTop',
  8: 'xfextBottom',
  9: 'xfextLeft',
  10: 'xfextRight',
  11: 'xfextDiag',
} as const

const readExtValue = (stream: BinaryReader, type: number, start: number, end: number): ExtValue | undefined => {
  if (type in colorTargets || type === 13) {
    return {
      xclrType: stream.u16(start),
      nTintShade: stream.i16(start + 2),
      xclrValue: stream.u32(start + 4),
    }
  }
  if (type === 14) return stream.u8(start)
  if (type === 15) return stream.u16(start)
  if (type !== 6) return undefined
  const stops: LegacyExtColor[] = []
  for (let at = start + 48; at + 22 <= end; at += 22) {
    const tint = stream.f64(at + 14)
    stops.push({
      xclrType: stream.u16(at),
      nTintShade: Math.round(Math.max(-1, Math.min(1, tint || 0)) * 32767),
      xclrValue: stream.u32(at + 2),
    })
  }
  return stops
}

/** The properties of an XFExt record, from the start of its body. */
export const readXfExtProps = (stream: BinaryReader, start: number, end: number): XfExtProperty[] => {
  const properties: XfExtProperty[] = []
  for (let at = start + 20; at + 4 <= end; ) {
    const [type, size] = [stream.u16(at), stream.u16(at + 2)]
    if (size < 4 || at + size > end) break
    const value = readExtValue(stream, type, at + 4, at + size)
    if (value !== undefined) properties.push({ type, value })
    at += size
  }
  return properties
}

/** Completes the format that an XFExt record names with what newer programs add to it. */
export const applyXfExtProps = (xf: LegacyXfRecord | undefined, properties: readonly XfExtProperty[]) => {
  if (!xf) return
  xf.data ??= {}
  for (const { type, value } of properties) {
    if (type === 6) xf.data.gradientFill = value as LegacyExtColor[]
    else if (type === 13) xf.xfextFont = value as LegacyExtColor
    else if (type === 14) xf.fontScheme = value as number
    else if (type === 15) xf.data.cIndent = value as number
    else if (type in colorTargets) xf.data[colorTargets[type as keyof typeof colorTargets]] = value as LegacyExtColor
  }
}
