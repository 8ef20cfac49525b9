// The formatting of characters, paragraphs and table rows as records: what their modifiers add up to. Lengths are twips.

import type { SinglePropertyModifier } from './modifiers'
import type { Border, Shading, Side, TableDefinition } from './operands'

export interface CharacterState {
  bold: boolean
  italic: boolean
  strike: boolean
  hidden: boolean
  smallCaps: boolean
  caps: boolean
  outline: boolean
  shadow: boolean
  emboss: boolean
  imprint: boolean
  underline: number
  positionHalfPoints: number
  /** 1 for exponents and the like, 2 for indices. */
  script?: number
  /** Width of the letters in percent. */
  scale: number
  spacing: number
  /** Right-to-left text takes what ends in "Bi". */
  rtl: boolean
  boldBi?: boolean
  italicBi?: boolean
  doubleStrike?: boolean
  revisionDeleted?: boolean
  revisionInserted?: boolean
  fontSizeHalfPoints?: number
  fontSizeHalfPointsBi?: number
  color?: string
  colorBi?: string
  highlight?: { index: number; color: string | undefined }
  shading?: Shading
  /** Numbers of fonts for Western, East Asian, other and right-to-left text, and their names. */
  fontFamilyId?: number
  fontFamilyEastAsiaId?: number
  fontFamilyOtherId?: number
  fontFamilyBiId?: number
  fontFamily?: string
  fontFamilyEastAsia?: string
  fontFamilyOther?: string
  fontFamilyBi?: string
  /** Whether signs that all fonts have take the East Asian one. */
  isEastAsian?: boolean
  /** The character that a stand-in in the text means. */
  symbol?: { font: number; charCode: number }
  symbolCharacter?: string
  charStyleId?: number
  /** Where the picture stands that a character of the text means, and whether it is an object's. */
  pictureOffset?: number
  data: boolean
  ole2: boolean
  object: boolean
}

export interface ParagraphState {
  styleId: number
  alignment: number
  spacingBefore: number
  spacingAfter: number
  /** Whether the distance is that of web pages, whatever the numbers say. */
  spacingBeforeAuto?: boolean
  spacingAfterAuto?: boolean
  /** Whether it comes on top of the one that the next paragraph keeps. */
  addsSpacing?: boolean
  lineSpacing: number
  lineSpacingRule: 'auto' | 'atLeast' | 'exact'
  /** Whether it keeps no distance from neighbours of the same style. */
  joinsStyle?: boolean
  leftIndent: number
  rightIndent: number
  firstLineIndent: number
  keepLines: boolean
  keepNext: boolean
  pageBreakBefore: boolean
  rtlPara: boolean
  inTable: boolean
  tableRowEnd: boolean
  innerTableCell: boolean
  innerTableRowEnd: boolean
  itap: number
  dtap: number
  borders: Partial<Record<Side | 'between', Border>>
  /** The paragraph above or below stands in the same box. */
  joinsAbove?: boolean
  joinsBelow?: boolean
  shading?: Shading
}

type TableBorders = Partial<Record<Side | 'horizontalInside' | 'verticalInside', Border>>

export interface TableState {
  styleId?: number
  alignment: number
  leftIndent: number
  gapHalf: number
  rowHeight: number
  rtl: boolean
  tableWidth?: { ftsWidth: number; wWidth: number }
  borders: TableBorders
  defTable?: TableDefinition
  /** Changes of the row's cells, in their order. */
  operations: SinglePropertyModifier[]
}

const characterDefaults: CharacterState = {
  bold: false,
  italic: false,
  strike: false,
  hidden: false,
  smallCaps: false,
  caps: false,
  outline: false,
  shadow: false,
  emboss: false,
  imprint: false,
  underline: 0,
  positionHalfPoints: 0,
  scale: 100,
  spacing: 0,
  rtl: false,
  data: false,
  ole2: false,
  object: false,
}

const plainText = { bold: false, italic: false, strike: false, smallCaps: false, caps: false, underline: 0 }

export const foldCharacterProperties = (modifiers: SinglePropertyModifier[] = []): CharacterState => {
  const state = { ...characterDefaults }
  for (const { name, value } of modifiers) {
    Object.assign(state, name === 'plain' ? value && plainText : { [name]: value })
  }
  state.scale ||= 100
  return state
}

const paragraphDefaults: ParagraphState = {
  styleId: 0,
  alignment: 0,
  spacingBefore: 0,
  spacingAfter: 0,
  lineSpacing: 0,
  lineSpacingRule: 'auto',
  leftIndent: 0,
  rightIndent: 0,
  firstLineIndent: 0,
  keepLines: false,
  keepNext: false,
  pageBreakBefore: false,
  rtlPara: false,
  inTable: false,
  tableRowEnd: false,
  innerTableCell: false,
  innerTableRowEnd: false,
  itap: 0,
  dtap: 0,
  borders: {},
}

const lineSpacingOf = ({ lineSpacing, isMultiple }: { lineSpacing: number; isMultiple: boolean }) => ({
  lineSpacing,
  lineSpacingRule: isMultiple ? 'auto' : lineSpacing < 0 ? 'exact' : 'atLeast',
})

/** As a side of the page: text from right to left begins at the right. */
const alignmentOf = (alignment: number | { fromStart: number }, isRtl: boolean) => {
  if (typeof alignment === 'number') return alignment
  const { fromStart } = alignment
  return isRtl && (fromStart === 0 || fromStart === 2) ? 2 - fromStart : fromStart
}

/** At a side of the page, or where lines begin or end. */
type Indent = number | { ofLines: number }

/** As sides of the page. */
const indentsOf = (left: Indent, right: Indent, isRtl: boolean) => {
  const indent = (ofPage: Indent, ofLines: Indent) =>
    typeof ofLines === 'object' ? ofLines.ofLines : typeof ofPage === 'object' ? 0 : ofPage
  return { leftIndent: indent(left, isRtl ? right : left), rightIndent: indent(right, isRtl ? left : right) }
}

export const foldParagraphProperties = (modifiers: SinglePropertyModifier[] = []): ParagraphState => {
  const state = { ...paragraphDefaults, borders: {} }
  for (const { name, value } of modifiers) {
    const side = /^border(?=[A-Z])/.test(name) && name.slice(6).toLowerCase()
    if (side) Object.assign(state.borders, { [side]: value })
    else Object.assign(state, name === 'lineSpacing' ? lineSpacingOf(value as never) : { [name]: value })
  }
  state.alignment = alignmentOf(state.alignment, state.rtlPara)
  return { ...state, ...indentsOf(state.leftIndent, state.rightIndent, state.rtlPara) }
}

const tableDefaults: TableState = {
  alignment: 0,
  leftIndent: 0,
  gapHalf: 0,
  rowHeight: 0,
  rtl: false,
  borders: {},
  operations: [],
}

/** Properties of a whole row; all others change its cells. */
const rowProperties = new Set(
  'styleId alignment leftIndent gapHalf rowHeight cantSplit header rtl positionCode absLeft absTop distanceLeft distanceTop tableWidth autoFit widthBefore widthAfter defTable'.split(
    ' ',
  ),
)

export const foldTableProperties = (modifiers: SinglePropertyModifier[] = []): TableState => {
  const state = { ...tableDefaults, operations: [] as SinglePropertyModifier[] }
  for (const modifier of modifiers) {
    const { name, value } = modifier
    if (name === 'tableBorders') state.borders = (value as TableBorders | undefined) ?? {}
    else if (rowProperties.has(name)) Object.assign(state, { [name]: value })
    else state.operations.push(modifier)
  }
  return state
}

/** Tables within tables; more are only in files that mean harm. */
const deepestTable = 16

/** How many tables a paragraph lies in. */
export const tableDepth = ({ inTable, itap, dtap }: ParagraphState) =>
  inTable ? Math.min(deepestTable, Math.max(1, itap || dtap)) : 0

export const alignmentName = (alignment: number) =>
  ['left', 'center', 'right', 'justify', 'distributed'][alignment] ?? 'left'

export const verticalAlignName = (align: number) => ['top', 'middle', 'bottom'][align] ?? 'top'
