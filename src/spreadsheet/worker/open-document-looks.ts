// The looks of OpenDocument spreadsheets (ISO/IEC 26300). Their values come from the general reader, which drops fonts,
// fills, lines and sizes; those are found here.
import { openZip } from '../../codecs/packages/zip'
import type { CellStyle } from './cell-style'
import type { ColorRef } from './colors'
import { type ColumnRecord, createMemoryRows, maxColumns, maxRows, type Sheet } from './sheet'
import { type BorderSide, compact } from './styles'
import { childOf, elementsOf, findElements, parseXml, type XmlElement } from './xml'

/** Larger contents show without their looks, which would take too long. */
const maxContent = 64 * 1024 * 1024

/** Empty cells with a look of their own, in one workbook. */
const maxEmptyCells = 200_000

/** Rows and columns that are repeated more often fill the sheet up to its end. */
const manyRepeats = 1000

const maxParents = 20

const pointsPerUnit: Record<string, number> = { pt: 1, in: 72, cm: 72 / 2.54, mm: 72 / 25.4, pc: 12, px: 0.75 }

const toPoints = (length = '') => {
  const [, value, unit] = /^([\d.]+)(pt|in|cm|mm|pc|px)$/.exec(length) ?? []
  return value ? Number(value) * pointsPerUnit[unit] : undefined
}
const toPixels = (length: string | undefined) => {
  const points = toPoints(length)
  return points === undefined ? undefined : Math.round((points * 96) / 72)
}

const toColor = (color = ''): ColorRef | undefined =>
  /^#[\da-f]{6}$/i.test(color) ? { rgb: color.slice(1).toUpperCase() } : undefined

const isOn = (line: string | undefined) => line !== undefined && line !== 'none'

// --- Styles ---

const propertyKinds = ['text', 'paragraph', 'table-column', 'table-row', 'table-cell']

type Properties = Readonly<Record<string, string>>

const toBorderSide = (border = 'none'): BorderSide | undefined => {
  const [width, line, color] = border.split(' ')
  const points = toPoints(width)
  if (!points || !isOn(line)) return undefined
  const weight = points > 2.2 ? 'thick' : points > 1.2 ? 'medium' : 'thin'
  return compact({ style: /^(?:double|dashed|dotted)$/.test(line) ? line : weight, color: toColor(color) })
}

const horizontalPlaces: Record<string, string> = { start: 'left', end: 'right' }
const verticalPlaces: Record<string, string> = { top: 'top', middle: 'center', bottom: 'bottom' }

/** Files count the angle against the clock. Cells do so up to 90 only, and from 91 on they count downwards. */
const toRotation = (angle: number) => (angle > 180 ? 90 + 360 - angle : Math.min(angle, 90))

const toCellStyle = (look: Properties, fontFamily: string | undefined): CellStyle => {
  const side = (name: string) => toBorderSide(look[`fo:border-${name}`] ?? look['fo:border'])
  const border = compact({ top: side('top'), right: side('right'), bottom: side('bottom'), left: side('left') })
  const background = toColor(look['fo:background-color'])
  const align = look['style:text-align-source'] === 'value-type' ? undefined : look['fo:text-align']
  return {
    font: compact({
      name: fontFamily,
      sz: toPoints(look['fo:font-size']),
      bold: look['fo:font-weight'] === 'bold' || undefined,
      italic: look['fo:font-style'] === 'italic' || undefined,
      underline: isOn(look['style:text-underline-style']) || undefined,
      strike: isOn(look['style:text-line-through-style']) || undefined,
      color: toColor(look['fo:color']),
    }),
    alignment: compact({
      horizontal: align && (horizontalPlaces[align] ?? align),
      vertical: verticalPlaces[look['style:vertical-align']],
      wrapText: look['fo:wrap-option'] === 'wrap' || undefined,
      shrinkToFit: look['style:shrink-to-fit'] === 'true' || undefined,
      textRotation: toRotation(Number(look['style:rotation-angle']) || 0) || undefined,
    }),
    ...(background && { fill: { patternType: 'solid', fgColor: background } }),
    ...(Object.keys(border).length && { border }),
  }
}

/** Answers by the names of styles. `parts` are the roots that have some, the more special ones last. */
const createStyles = (parts: readonly (XmlElement | undefined)[]) => {
  const styles = new Map<string, XmlElement>()
  const fonts = new Map<string, string>()
  for (const part of parts) {
    for (const { attributes } of elementsOf(childOf(part, 'font-face-decls'))) {
      fonts.set(attributes['style:name'], (attributes['svg:font-family'] ?? '').replace(/^'(.*)'$/, '$1'))
    }
    for (const style of ['styles', 'automatic-styles'].flatMap(list => elementsOf(childOf(part, list)))) {
      // The default style of a family has no name.
      styles.set(`${style.attributes['style:family']} ${style.attributes['style:name'] ?? ''}`, style)
    }
  }
  const known = new Map<string, Properties>()
  const readProperties = (family: string, name: string, depth: number): Properties => {
    const style = styles.get(`${family} ${name}`)
    const parent = style?.attributes['style:parent-style-name']
    const inherited = name && depth < maxParents ? readProperties(family, parent ?? '', depth + 1) : {}
    const own = propertyKinds.flatMap(kind => elementsOf(style, `${kind}-properties`))
    return Object.assign({ ...inherited }, ...own.map(({ attributes }) => attributes))
  }
  const propertiesOf = (family: string, name = '') => {
    const key = `${family} ${name}`
    const properties = known.get(key) ?? readProperties(family, name, 0)
    known.set(key, properties)
    return properties
  }
  const cells = new Map<string, CellStyle>()
  return {
    propertiesOf,
    /** Cells of one style share its record. */
    cellStyle(name: string) {
      const look = cells.has(name) ? {} : propertiesOf('table-cell', name)
      const style = cells.get(name) ?? toCellStyle(look, fonts.get(look['style:font-name']))
      cells.set(name, style)
      return style
    },
  }
}

// --- Sheets ---

/** The rows or columns of a table, those in groups too. */
const partsOf = (table: XmlElement, name: string): XmlElement[] =>
  elementsOf(table).flatMap(part => {
    if (part.name === name) return [part]
    return /^table-(?:header-)?(?:row|column)(?:s|-group)$/.test(part.name) ? partsOf(part, name) : []
  })

const repeatsOf = ({ attributes }: XmlElement, kind: 'rows' | 'columns') =>
  Math.max(1, Number(attributes[`table:number-${kind}-repeated`]) || 1)

const isHidden = ({ attributes }: XmlElement) => /^(?:collapse|filter)$/.test(attributes['table:visibility'] ?? '')

const addLooks = (sheet: Sheet, table: XmlElement, styles: ReturnType<typeof createStyles>, mostEmpty: number) => {
  let emptyLeft = mostEmpty
  const columns: ColumnRecord[] = []
  const columnStyles: CellStyle[] = []
  for (const column of partsOf(table, 'table-column')) {
    const style = styles.cellStyle(column.attributes['table:default-cell-style-name'] ?? 'Default')
    const record: ColumnRecord = {
      wpx: toPixels(styles.propertiesOf('table-column', column.attributes['table:style-name'])['style:column-width']),
      hidden: isHidden(column),
      s: style.fill || style.border ? style : undefined,
    }
    for (let left = repeatsOf(column, 'columns'); left && columns.length < maxColumns; left--) {
      columns.push(record)
      columnStyles.push(style)
    }
  }

  const readCells = (row: XmlElement) =>
    elementsOf(row).map(cell => {
      const name = cell.attributes['table:style-name']
      return { repeats: repeatsOf(cell, 'columns'), style: name === undefined ? undefined : styles.cellStyle(name) }
    })
  const rows = new Map(sheet.rows.read(0, sheet.rows.rowCount))
  const addRow = (row: number, cells: ReturnType<typeof readCells>) => {
    const record = rows.get(row) ?? { cells: [] }
    let column = 0
    for (const { repeats, style } of cells) {
      const showsEmpty = style && (style.fill || style.border) && repeats < manyRepeats
      const end = Math.min(column + repeats, showsEmpty ? maxColumns : record.cells.length)
      for (let at = column; at < end; at++) {
        const known = record.cells[at]
        if (known) known.s = style ?? columnStyles[at]
        else if (showsEmpty && emptyLeft-- > 0) record.cells[at] = { t: 'z', s: style }
      }
      column += repeats
    }
    if (record.cells.length) rows.set(row, record)
  }
  const heights: number[] = []
  let row = 0
  for (const element of partsOf(table, 'table-row')) {
    const repeats = repeatsOf(element, 'rows')
    const isFiller = repeats >= manyRepeats
    const end = Math.min(row + repeats, isFiller ? sheet.rows.rowCount : maxRows)
    const own = toPixels(styles.propertiesOf('table-row', element.attributes['table:style-name'])['style:row-height'])
    const height = isHidden(element) ? 0 : (own ?? Number.NaN)
    const cells = readCells(element)
    for (let at = row; at < end; at++) {
      heights[at] = height
      addRow(at, cells)
    }
    row += repeats
    if (isFiller && row >= sheet.rows.rowCount) break
  }
  sheet.columns = columns
  sheet.rows = createMemoryRows(
    rows,
    Float32Array.from(heights, height => height ?? Number.NaN),
  )
  return emptyLeft
}

/** Gives the sheets of an OpenDocument package their looks. Other files stay as they are. Throws for a damaged one. */
export const addOpenDocumentLooks = (data: ArrayBuffer, sheets: readonly Sheet[]) => {
  const archive = openZip(data)
  const size = archive.sizeOf('content.xml')
  if (!size || size > maxContent) return
  const [named, content] = ['styles.xml', 'content.xml'].map(part => {
    const text = archive.text(part, maxContent)
    return text ? parseXml(text) : undefined
  })
  const styles = createStyles([named, content])
  let emptyLeft = maxEmptyCells
  for (const table of findElements(childOf(content, 'body'), 'table')) {
    const sheet = sheets.find(({ name }) => name === table.attributes['table:name'])
    if (sheet) emptyLeft = addLooks(sheet, table, styles, emptyLeft)
  }
}
