// The cell formats of an old workbook as the styles that modern workbooks have.
import type { BinaryReader } from '../../../codecs/binary/binary'
import type { CellStyle } from '../cell-style'
import { type ColorRef, INDEXED_PALETTE, themeColor } from '../colors'
import type { AlignmentRecord, BorderRecord, BorderSide, FillRecord, FontRecord } from '../styles'
import type { LegacyExtColor, LegacyFontRecord, LegacyXfRecord } from './fonts-and-formats'

const BORDER_STYLE_NAMES = (
  'none thin medium dashed dotted thick double hair mediumDashed dashDot mediumDashDot dashDotDot mediumDashDotDot ' +
  'slantDashDot'
).split(' ')

const HORIZONTAL_ALIGNMENT_NAMES = [
  undefined,
  'left',
  'center',
  'right',
  'fill',
  'justify',
  'centerContinuous',
  'distributed',
]
const VERTICAL_ALIGNMENT_NAMES = ['top', 'center', 'bottom', 'justify', 'distributed']

/** What cell formats refer to by number. */
export interface LegacyFormatTables {
  fonts: LegacyFontRecord[]
  xfs: LegacyXfRecord[]
  /** The workbook's own colours, for the indexes from 8. */
  palette: readonly string[]
  theme: readonly string[]
}

/** The colour of texts for which nobody chose one. */
const automaticColor = 32767

/** Six digits of a colour that is stored as red, green and blue from the lowest byte on. */
export const toRgb = (color: number) =>
  [0, 8, 16].map(at => ((color >>> at) & 255).toString(16).padStart(2, '0').toUpperCase()).join('')

/** The colours of a Palette record. */
export const readPalette = (stream: BinaryReader, start: number) =>
  stream.array(start + 2, Math.min(stream.u16(start), 56), 'u32').map(toRgb)

/** A colour by its place in the palette. The first eight are fixed, and behind the palette stand those of the system. */
export const legacyColor = (index: number, palette: readonly string[]): ColorRef => {
  const rgb = (index >= 8 && index < 64 ? palette[index - 8] : undefined) ?? INDEXED_PALETTE[index]
  return { indexed: index, ...(rgb && { rgb }) }
}

type ColorSource = Pick<LegacyFormatTables, 'palette' | 'theme'>

/** A colour as newer programs store it beside the old one. */
export const legacyExtColor = (color: LegacyExtColor, { palette, theme }: ColorSource): ColorRef => {
  const { xclrType, nTintShade, xclrValue } = color
  const tint = nTintShade ? nTintShade / (nTintShade > 0 ? 32767 : 32768) : undefined
  if (xclrType === 0) return { auto: true }
  if (xclrType === 1) return legacyColor(xclrValue, palette)
  if (xclrType === 2) return { rgb: toRgb(xclrValue) }
  return xclrType === 3 ? themeColor(xclrValue, tint, theme) : {}
}

/** A font by its number, perhaps in a colour that a cell format adds. There is no number 4. */
export const legacyFontStyle = (
  tables: LegacyFormatTables,
  index: number,
  added?: LegacyExtColor,
): FontRecord | undefined => {
  const font = tables.fonts[index > 4 ? index - 1 : index]
  if (!font) return undefined
  // Before version 5, flags told what is bold and what is underlined.
  const { name, sz, fl, bold = (fl & 1) > 0, italic, strike, underline = fl & 4, vertAlign, icv } = font
  const color = added ? legacyExtColor(added, tables) : legacyColor(icv ?? automaticColor, tables.palette)
  return {
    ...(name && { name }),
    ...(sz && { sz }),
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(strike && { strike }),
    ...(underline && { underline: true }),
    ...(vertAlign && { vertAlign: vertAlign === 1 ? 'superscript' : 'subscript' }),
    ...(color && !color.auto && { color }),
  }
}

type CellXf = NonNullable<LegacyXfRecord['data']>

const legacyFillStyle = ({ patternType = 'none', ...data }: CellXf, source: ColorSource): FillRecord => {
  const colorOf = (added: LegacyExtColor | undefined, index = 0) =>
    added ? legacyExtColor(added, source) : legacyColor(index, source.palette)
  return {
    patternType,
    fgColor: colorOf(data.xfextFore, data.icvFore),
    bgColor: colorOf(data.xfextBack, data.icvBack),
    ...(data.gradientFill && { gradient: data.gradientFill.map(color => legacyExtColor(color, source)) }),
  }
}

const legacyBorderStyle = (data: CellXf, source: ColorSource): BorderRecord | undefined => {
  const side = (line = 0, index = 0, added?: LegacyExtColor): BorderSide | undefined =>
    line
      ? {
          style: BORDER_STYLE_NAMES[line] ?? 'thin',
          color: added ? legacyExtColor(added, source) : legacyColor(index, source.palette),
        }
      : undefined
  const sides = {
    top: side(data.dgTop, data.icvTop, data.xfextTop),
    right: side(data.dgRight, data.icvRight, data.xfextRight),
    bottom: side(data.dgBottom, data.icvBottom, data.xfextBottom),
    left: side(data.dgLeft, data.icvLeft, data.xfextLeft),
  }
  return Object.values(sides).some(line => line) ? sides : undefined
}

const legacyAlignmentStyle = (data: CellXf): AlignmentRecord | undefined => {
  const horizontal = HORIZONTAL_ALIGNMENT_NAMES[data.alc ?? 0]
  // Texts stand at the bottom unless somebody chose another place.
  const vertical = data.alcV === 2 ? undefined : VERTICAL_ALIGNMENT_NAMES[data.alcV ?? 2]
  const alignment: AlignmentRecord = {
    ...(horizontal && { horizontal }),
    ...(vertical && { vertical }),
    ...(data.fWrap && { wrapText: true }),
    ...(data.fShrinkToFit && { shrinkToFit: true }),
    ...(data.trot && { textRotation: data.trot }),
    ...(data.cIndent && { indent: data.cIndent }),
  }
  return Object.keys(alignment).length ? alignment : undefined
}

/**
 * The style of a cell format. A format holds its whole look, so nothing comes from its parent: where it says "none",
 * there is none.
 */
export const legacyCellStyle = (xf: LegacyXfRecord, tables: LegacyFormatTables): CellStyle => {
  const { numFmtId, data = {} } = xf
  const font = legacyFontStyle(tables, xf.ifnt, xf.xfextFont)
  const border = legacyBorderStyle(data, tables)
  const alignment = legacyAlignmentStyle(data)
  return {
    numFmtId,
    ...(font && { font }),
    fill: legacyFillStyle(data, tables),
    ...(border && { border }),
    ...(alignment && { alignment }),
  }
}
