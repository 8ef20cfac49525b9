// The styles part of an OOXML workbook: lists of fonts, fills, borders and formats that refer to each other by position.
import { type ColorRef, type ColorTables, INDEXED_PALETTE, readColor } from './colors'
import { booleanAttribute, childOf, elementsOf, findElement, numberAttribute, readVal, type XmlElement } from './xml'

export interface FontRecord {
  name?: string
  /** In points. */
  sz?: number
  bold?: boolean
  italic?: boolean
  strike?: boolean
  underline?: boolean
  vertAlign?: string
  color?: ColorRef
}

export interface FillRecord {
  patternType?: string
  fgColor?: ColorRef
  bgColor?: ColorRef
  /** The colours of a gradient in the order of its stops. */
  gradient?: ColorRef[]
}

export interface BorderSide {
  style?: string
  color?: ColorRef
}

export type BorderRecord = Partial<Record<'top' | 'right' | 'bottom' | 'left', BorderSide>>

export interface AlignmentRecord {
  horizontal?: string
  vertical?: string
  textRotation?: number
  indent?: number
  wrapText?: boolean
  shrinkToFit?: boolean
}

/** One entry of the lists of cell formats. */
export interface XfRecord {
  numFmtId?: number
  fontId?: number
  fillId?: number
  borderId?: number
  xfId?: number
  alignment?: AlignmentRecord
}

/** A partial style that a table lays over its cells. */
export interface DxfRecord {
  font?: FontRecord
  fill?: FillRecord
  border?: BorderRecord
  alignment?: AlignmentRecord
}

interface TableStyleDef {
  name: string
  elements: { type: string; dxfId: number; size: number }[]
}

export interface WorkbookStyles {
  /** Format codes of the workbook's own, by id. */
  NumberFmt: Map<number, string>
  Fonts: FontRecord[]
  Fills: FillRecord[]
  Borders: BorderRecord[]
  CellStyleXf: XfRecord[]
  CellXf: XfRecord[]
  CellStyles: { name: string; xfId?: number; builtinId?: number }[]
  Dxfs: DxfRecord[]
  TableStyles: TableStyleDef[]
}

const maxTableStyles = 1000
const maxStyleElements = 64

const isOn = (element: XmlElement | undefined) => element && !/^(?:0|false|off|none)$/i.test(readVal(element) ?? '1')

/** Leaves out what is undefined, so that one record can be laid over another. */
export const compact = <Value extends object>(record: Value): Value =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Value

export const readFont = (font: XmlElement, colors: ColorTables): FontRecord => {
  const child = (name: string) => childOf(font, name)
  const color = child('color')
  return compact({
    name: readVal(child('name') ?? child('rFont')),
    sz: numberAttribute(child('sz'), 'val'),
    bold: isOn(child('b')),
    italic: isOn(child('i')),
    strike: isOn(child('strike')),
    underline: isOn(child('u')),
    vertAlign: readVal(child('vertAlign')),
    color: color && readColor(color, colors),
  })
}

const readFill = (fill: XmlElement, colors: ColorTables): FillRecord => {
  const pattern = childOf(fill, 'patternFill')
  const gradient = childOf(fill, 'gradientFill')
  const [foreground, background] = [childOf(pattern, 'fgColor'), childOf(pattern, 'bgColor')]
  return compact({
    patternType: pattern?.attributes.patternType,
    fgColor: foreground && readColor(foreground, colors),
    bgColor: background && readColor(background, colors),
    gradient: gradient && elementsOf(gradient, 'stop').map(stop => readColor(childOf(stop, 'color'), colors)),
  })
}

const readBorder = (border: XmlElement, colors: ColorTables): BorderRecord => {
  const side = (...names: string[]): BorderSide | undefined => {
    const element = names.map(name => childOf(border, name)).find(found => found)
    const color = childOf(element, 'color')
    return element && compact({ style: element.attributes.style, color: color && readColor(color, colors) })
  }
  return compact({ top: side('top'), right: side('right', 'end'), bottom: side('bottom'), left: side('left', 'start') })
}

const readAlignment = (alignment: XmlElement): AlignmentRecord =>
  compact({
    horizontal: alignment.attributes.horizontal,
    vertical: alignment.attributes.vertical,
    textRotation: numberAttribute(alignment, 'textRotation'),
    indent: numberAttribute(alignment, 'indent'),
    wrapText: booleanAttribute(alignment, 'wrapText'),
    shrinkToFit: booleanAttribute(alignment, 'shrinkToFit'),
  })

const readXf = (xf: XmlElement): XfRecord => {
  const alignment = childOf(xf, 'alignment')
  return compact({
    numFmtId: numberAttribute(xf, 'numFmtId'),
    fontId: numberAttribute(xf, 'fontId'),
    fillId: numberAttribute(xf, 'fillId'),
    borderId: numberAttribute(xf, 'borderId'),
    xfId: numberAttribute(xf, 'xfId'),
    // One that is chosen, but not there, is the usual one; else the parent style decides.
    alignment: alignment ? readAlignment(alignment) : booleanAttribute(xf, 'applyAlignment') ? {} : undefined,
  })
}

const readDxf = (dxf: XmlElement, colors: ColorTables): DxfRecord => {
  const part = <Value>(name: string, read: (element: XmlElement, colors: ColorTables) => Value) => {
    const element = childOf(dxf, name)
    return element && read(element, colors)
  }
  const fill = part('fill', readFill)
  // A plain fill of a partial style keeps its colour where other fills have their background.
  if (fill?.bgColor && (fill.patternType ?? 'solid') === 'solid') fill.fgColor = fill.bgColor
  return compact({
    font: part('font', readFont),
    fill,
    border: part('border', readBorder),
    alignment: part('alignment', readAlignment),
  })
}

const readTableStyle = (style: XmlElement): TableStyleDef => ({
  name: style.attributes.name ?? '',
  elements: elementsOf(style, 'tableStyleElement')
    .flatMap(element => {
      const dxfId = numberAttribute(element, 'dxfId')
      const type = element.attributes.type
      return type && dxfId !== undefined
        ? [{ type, dxfId, size: Math.max(1, numberAttribute(element, 'size') ?? 1) }]
        : []
    })
    .slice(0, maxStyleElements),
})

/** Entries count by their position. One that its maker's program wrote in a form of its own stands for others beside it. */
const entriesOf = (section: XmlElement | undefined) =>
  elementsOf(section).flatMap(entry =>
    entry.name === 'AlternateContent' ? elementsOf(childOf(entry, 'Fallback')) : [entry],
  )

/** Reads the part's root element; without one every list is empty. */
export const readStyles = (root: XmlElement | undefined, theme: readonly string[]): WorkbookStyles => {
  const list = (name: string) => entriesOf(childOf(root, name))
  const ownPalette = elementsOf(findElement(childOf(root, 'colors'), 'indexedColors'))
  const palette = INDEXED_PALETTE.map((color, index) => ownPalette[index]?.attributes.rgb?.slice(-6) ?? color)
  const colors: ColorTables = { theme, palette }
  return {
    NumberFmt: new Map(
      list('numFmts').map(format => [numberAttribute(format, 'numFmtId') ?? -1, format.attributes.formatCode ?? '']),
    ),
    Fonts: list('fonts').map(font => readFont(font, colors)),
    Fills: list('fills').map(fill => readFill(fill, colors)),
    Borders: list('borders').map(border => readBorder(border, colors)),
    CellStyleXf: list('cellStyleXfs').map(readXf),
    CellXf: list('cellXfs').map(readXf),
    CellStyles: list('cellStyles').map(style =>
      compact({
        name: style.attributes.name ?? '',
        xfId: numberAttribute(style, 'xfId'),
        builtinId: numberAttribute(style, 'builtinId'),
      }),
    ),
    Dxfs: list('dxfs').map(dxf => readDxf(dxf, colors)),
    TableStyles: elementsOf(childOf(root, 'tableStyles'), 'tableStyle').slice(0, maxTableStyles).map(readTableStyle),
  }
}

/** The font that cells have where nobody chose one. */
export const normalFont = ({ CellStyles, CellStyleXf, Fonts }: WorkbookStyles): FontRecord | undefined => {
  const normal =
    CellStyles.find(({ builtinId }) => builtinId === 0) ??
    CellStyles.find(({ name }) => name.toLowerCase() === 'normal')
  return Fonts[CellStyleXf[normal?.xfId ?? 0]?.fontId ?? 0]
}
