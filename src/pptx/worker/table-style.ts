// Which parts of a table's style reach a cell: the whole table, its bands, its edge rows and columns, its corners.

import type { Deck } from './scene'
import { childOf, elementsOf, parseXml, textOf, type XmlElement } from './xml'

/**
 * Finds the style of a table and works out which of its parts apply to a given cell. A style
 * stored in the deck is preferred; for the ids listed here one can be built instead, the same each
 * time but for its accent color. The parts of a cell come out strongest first, each with the sides
 * where the cell touches the part's edge, so a caller can take the first part that answers its
 * question.
 */
const accents: Readonly<Record<string, string>> = {
  '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}': 'accent1',
  '{21E4AEA4-8DFA-4A89-87EB-49C32662AFE0}': 'accent2',
  '{F5AB1C69-6EDB-4FF4-983F-18BD219EF322}': 'accent3',
  '{00A15C55-8517-42AA-B614-E9B94910E393}': 'accent4',
  '{7DF18680-E054-41AD-8BC1-D1AEF772440D}': 'accent5',
  '{93296810-A885-4BE3-A3E7-6D5BEEA58F35}': 'accent6',
}

/**
 * Widths are in EMU, 12,700 to a point, so 38,100 makes a line of 3 points.
 */
const line = (side: string, width: number) =>
  `<a:${side}><a:ln w="${width}"><a:solidFill><a:schemeClr val="lt1"/></a:solidFill></a:ln></a:${side}>`

/** The style that tables have unless their author chose another; files name it without bringing it along. */
const mediumStyle2TableStyle = (id: string): XmlElement | undefined => {
  // Case and outer spaces of the id don't matter here. An id that isn't listed gives undefined,
  // and the table then goes without a style.
  const accent = accents[id.trim().toUpperCase()]
  if (!accent) return undefined
  // Without a tint the accent stands at full strength; 20000 means a tint of 20 percent.
  const fill = (tint = '') =>
    `<a:fill><a:solidFill><a:schemeClr val="${accent}">${tint && `<a:tint val="${tint}"/>`}</a:schemeClr></a:solidFill></a:fill>`
  // The bands pass neither text nor borders, so for those a reader of the parts falls through to
  // wholeTbl.
  const part = (name: string, text: string, borders: string, tint?: string) =>
    `<a:${name}>${text}<a:tcStyle><a:tcBdr>${borders}</a:tcBdr>${fill(tint)}</a:tcStyle></a:${name}>`
  const dark =
    '<a:tcTxStyle><a:fontRef idx="minor"><a:prstClr val="black"/></a:fontRef><a:schemeClr val="dk1"/></a:tcTxStyle>'
  const light = '<a:tcTxStyle b="on"><a:schemeClr val="lt1"/></a:tcTxStyle>'
  const grid = ['left', 'right', 'top', 'bottom', 'insideH', 'insideV'].map(side => line(side, 12_700)).join('')
  return parseXml(
    `<a:tblStyle xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" styleId="${id.trim()}">${[
      part('wholeTbl', dark, grid, '20000'),
      part('band1H', '', '', '40000'),
      part('band1V', '', '', '40000'),
      part('firstCol', light, ''),
      part('lastCol', light, ''),
      part('firstRow', light, line('bottom', 38_100)),
      part('lastRow', light, line('top', 38_100)),
    ].join('')}</a:tblStyle>`,
  )
}

/** The style that a table names, or the presentation's usual one. */
export const findTableStyle = (table: XmlElement, { tableStyles }: Deck): XmlElement | undefined => {
  // An empty id counts as none, so the deck's default applies to it too.
  const id = textOf(childOf(table, 'a:tblPr', 'a:tableStyleId')) || tableStyles?.attributes.def
  if (!id) return undefined
  // Ids must match exactly here. If several stored styles share one, the last is taken.
  const stored = elementsOf(tableStyles, 'a:tblStyle').filter(({ attributes }) => attributes.styleId === id)
  return stored.pop() ?? mediumStyle2TableStyle(id)
}

export interface CellPosition {
  row: number
  column: number
  lastRow: number
  lastColumn: number
}

/** A part of a style that reaches a cell, and the sides on which the cell lies at the part's edge. */
export interface StylePart {
  element: XmlElement
  /**
   * A side that isn't in the set lies inside the part, where its insideH or insideV line applies.
   */
  edges: ReadonlySet<Side>
}

export type Side = 'left' | 'right' | 'top' | 'bottom'

/** The parts that reach a cell, the strongest first. Only flags that are written "1" count. */
export const stylePartsOf = (
  style: XmlElement | undefined,
  flags: XmlElement['attributes'],
  { row, column, lastRow, lastColumn }: CellPosition,
): StylePart[] => {
  const isOn = (flag: string) => flags[flag] === '1'
  const isHeader = row === 0 && isOn('firstRow')
  // In a table of one row, row 0 is also the last, so a cell can be header and total at once; the
  // order of the candidates then decides.
  const isTotal = row === lastRow && isOn('lastRow')
  const isFirst = column === 0 && isOn('firstCol')
  const isLast = column === lastColumn && isOn('lastCol')
  const top: Side[] = row === 0 ? ['top'] : []
  const bottom: Side[] = row === lastRow ? ['bottom'] : []
  const left: Side[] = column === 0 ? ['left'] : []
  const right: Side[] = column === lastColumn ? ['right'] : []
  // A row part is one row high, so each of its cells touches its top and bottom, but only the end
  // cells touch left or right. In columns 0 to 3, the header cell of column 1 gets top and bottom
  // alone.
  const inRow: Side[] = ['top', 'bottom', ...left, ...right]
  const inColumn: Side[] = ['left', 'right', ...top, ...bottom]

  const corner =
    (isLast && ((isTotal && 'swCell') || (isHeader && 'nwCell'))) ||
    (isFirst && ((isTotal && 'seCell') || (isHeader && 'neCell')))
  const band = column > 0 && column < lastColumn && column % 2 === 1 && isOn('bandCol') && !isHeader && !isTotal
  const candidates: [name: string | false, edges: Side[]][] = [
    [corner, ['top', 'bottom', 'left', 'right']],
    [isLast && 'lastCol', inColumn],
    [isFirst && 'firstCol', inColumn],
    [isTotal && 'lastRow', inRow],
    [isHeader && 'firstRow', inRow],
    [band && (childOf(style, 'a:band2V') ? 'band2V' : 'band1V'), inColumn],
    [row > 0 && isOn('bandRow') && (row % 2 ? 'band1H' : 'band2H'), inRow],
    ['wholeTbl', [...top, ...bottom, ...left, ...right]],
  ]
  // Names that came out false and parts that the style lacks drop out, while the order stays.
  // Without a style the list is empty.
  return candidates.flatMap(([name, edges]) => {
    const element = name ? childOf(style, `a:${name}`) : undefined
    return element ? [{ element, edges: new Set(edges) }] : []
  })
}
