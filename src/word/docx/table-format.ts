// How tables, their rows and cells look: read from properties and layered from the styles down.

import { defined, lookup } from '../lookup'
import { fromTwips, integer } from './measures'
import { type Border, type Fill, readBorders, readFill } from './shading'
import type { Theme } from './theme'
import { childOf, childValue, isOn, switchOf, type XmlElement } from './xml'

/**
 * Turns the written properties of tables, rows and cells into plain records and stacks such
 * records on each other. readTableFormat takes a holder (a style, a table, a row or a cell) and
 * keeps what is written there; layerTable then lays one record over another, with the lower one
 * passed first. Widths and the choice of style parts have readers of their own, since table.ts
 * also calls those on single elements.
 */
type EdgeName = 'top' | 'right' | 'bottom' | 'left' | 'insideH' | 'insideV'
export type Edges = Partial<Record<EdgeName, Border>>
export type Margins = Partial<Record<'top' | 'right' | 'bottom' | 'left', number>>

/** A width in pixels, or as a share of what is there. */
export type Width = { unit: 'px' | '%'; value: number }

/** Set members only: what a record leaves out comes from the layer below. */
export interface TableFormat {
  align?: string
  indent?: number
  width?: Width
  isFixed?: boolean
  rightToLeft?: boolean
  spacing?: number
  /** Rows or columns to a stripe. */
  rowBand?: number
  columnBand?: number
  borders?: Edges
  margins?: Margins
  /**
   * Stems from the cell's own properties and stays apart from `borders`, whose lines run around a
   * whole table or part.
   */
  cellBorders?: Edges
  cellMargins?: Margins
  /**
   * Hex digits without the leading "#", or "none"; table.ts adds the "#" itself.
   */
  fill?: Fill
  verticalAlign?: string
  direction?: string
}

const edges = lookup<EdgeName>({
  'w:top': 'top',
  'w:right': 'right',
  'w:end': 'right',
  'w:bottom': 'bottom',
  'w:left': 'left',
  'w:start': 'left',
  'w:insideH': 'insideH',
  'w:insideV': 'insideV',
})

/**
 * Sides that are not written stay out of the record, so that layering keeps the value from below.
 * Start and end count as left and right even in tables that run from right to left.
 */
const readMargins = (holder: XmlElement | undefined): Margins | undefined => {
  if (!holder) return undefined
  const margins: Margins = {}
  for (const child of holder.children) {
    const side = typeof child === 'string' ? undefined : (edges[child.name] as keyof Margins)
    const width = side && fromTwips((child as XmlElement).attributes['w:w'])
    if (side && width !== undefined) margins[side] = Math.max(0, width)
  }
  return margins
}

/**
 * Undefined means that nothing usable is written, as for "auto", and the layer below then decides.
 */
export const readWidth = (element: XmlElement | undefined): Width | undefined => {
  const { 'w:w': written = '', 'w:type': type = 'dxa' } = element?.attributes ?? {}
  if (type === 'auto' || type === 'nil') return undefined
  // A percentage is written either as "50%" or, with the type "pct", in fiftieths: 2500 / 50 = 50.
  const percent = written.endsWith('%') ? Number.parseFloat(written) : type === 'pct' ? (integer(written) ?? 0) / 50 : 0
  if (percent > 0) return { unit: '%', value: Math.min(percent, 400) }
  const value = fromTwips(written) ?? 0
  // A "pct" that came to nothing must not be taken for a length in twips.
  return value > 0 && type !== 'pct' ? { unit: 'px', value } : undefined
}

/** Reads what `w:tblPr` and `w:tcPr` below the holder say, or a row's exceptions from its table. */
export const readTableFormat = (holder: XmlElement | undefined, theme: Theme): TableFormat => {
  // A row carries its exceptions in `w:tblPrEx`, with the same children as `w:tblPr`, so both go
  // through the same code.
  const table = childOf(holder, 'w:tblPr') ?? childOf(holder, 'w:tblPrEx')
  const cell = childOf(holder, 'w:tcPr')
  const borders = childOf(table, 'w:tblBorders')
  const cellBorders = childOf(cell, 'w:tcBorders')
  const layout = childOf(table, 'w:tblLayout')
  // Members without a value have to be left out here: layerTable spreads the upper record over the
  // lower one, and an undefined member would wipe out what stands below. A layout other than
  // "fixed" gives false, not undefined, so it can undo a fixed layout from a style.
  return defined({
    align: childValue(table, 'w:jc'),
    indent: fromTwips(childOf(table, 'w:tblInd')?.attributes['w:w']),
    width: readWidth(childOf(table, 'w:tblW')),
    isFixed: layout && layout.attributes['w:type'] === 'fixed',
    rightToLeft: switchOf(table, 'w:bidiVisual'),
    spacing: fromTwips(childOf(table, 'w:tblCellSpacing')?.attributes['w:w']),
    rowBand: integer(childValue(table, 'w:tblStyleRowBandSize')),
    columnBand: integer(childValue(table, 'w:tblStyleColBandSize')),
    borders: borders && readBorders(borders, edges, theme.color),
    margins: readMargins(childOf(table, 'w:tblCellMar')),
    cellBorders: cellBorders && readBorders(cellBorders, edges, theme.color),
    cellMargins: readMargins(childOf(cell, 'w:tcMar')),
    fill: readFill(childOf(cell, 'w:shd') ?? childOf(table, 'w:shd'), theme),
    verticalAlign: childValue(cell, 'w:vAlign'),
    direction: childValue(cell, 'w:textDirection'),
  }) as TableFormat
}

/** One format over another. */
export const layerTable = (below: TableFormat, above: TableFormat): TableFormat => ({
  ...below,
  ...above,
  borders: { ...below.borders, ...above.borders },
  margins: { ...below.margins, ...above.margins },
  cellBorders: { ...below.cellBorders, ...above.cellBorders },
  cellMargins: { ...below.cellMargins, ...above.cellMargins },
})

/** Which parts of its style a table shows. */
export const readLook = (properties: XmlElement | undefined) => {
  const { attributes = {} } = childOf(properties, 'w:tblLook') ?? {}
  // 04A0 is 0x400 + 0x80 + 0x20: first row and first column are on, bands of columns off, and
  // bands of rows on because 0x200 is not set. A value that is no number counts as 0, which leaves
  // both kinds of bands on.
  const bits = Number.parseInt(attributes['w:val'] ?? '04A0', 16) || 0
  // An attribute with the name of the part outranks its bit in the number.
  const has = (name: string, bit: number) => {
    const value = attributes[`w:${name}`]
    return value === undefined ? (bits & bit) !== 0 : isOn(value)
  }
  return {
    firstRow: has('firstRow', 0x20),
    lastRow: has('lastRow', 0x40),
    firstColumn: has('firstColumn', 0x80),
    lastColumn: has('lastColumn', 0x100),
    rowBands: !has('noHBand', 0x200),
    columnBands: !has('noVBand', 0x400),
  }
}

export type TableLook = ReturnType<typeof readLook>
