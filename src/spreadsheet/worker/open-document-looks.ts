// The looks of OpenDocument spreadsheets (ISO/IEC 26300). Their values come from the general reader, which drops fonts,
// fills, lines and sizes; those are found here.
import { openZip } from '../../codecs/packages/zip'
import { decodeEntities } from '../../codecs/text/xml'
import { maxColumns, maxRows } from './cell-address'
import type { CellStyle } from './cell-style'
import type { ColorRef } from './colors'
import { type ColumnRecord, createMemoryRows, maxEmptyCells, type Sheet } from './sheet'
import { type BorderSide, compact } from './styles'
import { childOf, elementsOf, parseXml, type XmlElement } from './xml'

const maxContent = 512 * 1024 * 1024

/** Rows and columns that are repeated more often fill the sheet up to its end. */
const manyRepeats = 1000

/**
 * Bounds the chain of parents, so that styles which name each other as parent come to an end.
 */
const maxParents = 20

const pointsPerUnit: Record<string, number> = { pt: 1, in: 72, cm: 72 / 2.54, mm: 72 / 25.4, pc: 12, px: 0.75 }

/**
 * Takes a plain number with a known unit: 2.54cm gives 72 points. Percentages, negative lengths
 * and other units give undefined.
 */
const toPoints = (length = '') => {
  const [, value, unit] = /^([\d.]+)(pt|in|cm|mm|pc|px)$/.exec(length) ?? []
  return value ? Number(value) * pointsPerUnit[unit] : undefined
}
/**
 * Counts 96 pixels to 72 points, so 36pt becomes 48 pixels. An unknown length stays undefined and
 * doesn't turn into 0.
 */
const toPixels = (length: string | undefined) => {
  const points = toPoints(length)
  return points === undefined ? undefined : Math.round((points * 96) / 72)
}

/**
 * Six hex digits are needed: #ff8000 becomes FF8000, while a word such as transparent gives no
 * color.
 */
const toColor = (color = ''): ColorRef | undefined =>
  /^#[\da-f]{6}$/i.test(color) ? { rgb: color.slice(1).toUpperCase() } : undefined

const isOn = (line: string | undefined) => line !== undefined && line !== 'none'

// --- Styles ---

const propertyKinds = ['text', 'paragraph', 'table-column', 'table-row', 'table-cell']

type Properties = Readonly<Record<string, string>>

/**
 * Expects width, line and color in this order. 0.5pt solid gives thin, 1.5pt solid medium and 3pt
 * solid thick. Double, dashed and dotted lines keep their kind and lose their width. No width, a
 * width of 0 or a line of none means no border.
 */
const toBorderSide = (border = 'none'): BorderSide | undefined => {
  const [width, line, color] = border.split(' ')
  const points = toPoints(width)
  if (!points || !isOn(line)) return undefined
  const weight = points > 2.2 ? 'thick' : points > 1.2 ? 'medium' : 'thin'
  return compact({ style: /^(?:double|dashed|dotted)$/.test(line) ? line : weight, color: toColor(color) })
}

/**
 * Values not listed here are passed on as they are, unlike the vertical ones, where an unlisted
 * value is dropped.
 */
const horizontalPlaces: Record<string, string> = { start: 'left', end: 'right' }
const verticalPlaces: Record<string, string> = { top: 'top', middle: 'center', bottom: 'bottom' }

/** Files count the angle against the clock. Cells do so up to 90 only, and from 91 on they count downwards. */
const toRotation = (angle: number) => (angle > 180 ? 90 + 360 - angle : Math.min(angle, 90))

/**
 * Builds the record from properties with inheritance already applied. Whatever is off or unknown
 * becomes undefined rather than false. For rotation, 45 stays 45, 270 becomes 180, and 0 is left
 * out.
 */
const toCellStyle = (look: Properties, fontFamily: string | undefined): CellStyle => {
  // The property of one side goes before the common one, so a side set to none stays bare within a
  // full border.
  const side = (name: string) => toBorderSide(look[`fo:border-${name}`] ?? look['fo:border'])
  const border = compact({ top: side('top'), right: side('right'), bottom: side('bottom'), left: side('left') })
  const background = toColor(look['fo:background-color'])
  // When the alignment comes from the type of the value, the stated text-align doesn't apply.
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
  // Keys are the family and the name, since styles of different families may share a name. A later
  // part replaces an equal key of an earlier one.
  const styles = new Map<string, XmlElement>()
  const fonts = new Map<string, string>()
  for (const part of parts) {
    for (const { attributes } of elementsOf(childOf(part, 'font-face-decls'))) {
      // Removes the quotes around a family name that has spaces, as in 'Liberation Sans'.
      fonts.set(attributes['style:name'], (attributes['svg:font-family'] ?? '').replace(/^'(.*)'$/, '$1'))
    }
    for (const style of ['styles', 'automatic-styles'].flatMap(list => elementsOf(childOf(part, list)))) {
      // The default style of a family has no name.
      styles.set(`${style.attributes['style:family']} ${style.attributes['style:name'] ?? ''}`, style)
    }
  }
  const properties = new Map<string, Properties>()
  // Collects the parent's properties first and lays the style's own over them. A cell style whose
  // parent is Default gets the unnamed default style, then Default, then its own. A name that
  // isn't known still gets the family's default; the empty name ends the chain.
  const readProperties = (family: string, name: string, depth: number): Properties => {
    const style = styles.get(`${family} ${name}`)
    const parent = style?.attributes['style:parent-style-name']
    const inherited = name && depth < maxParents ? readProperties(family, parent ?? '', depth + 1) : {}
    const own = propertyKinds.flatMap(kind => elementsOf(style, `${kind}-properties`))
    return Object.assign({ ...inherited }, ...own.map(({ attributes }) => attributes))
  }
  // The merged result is kept by family and name, so the chain is walked once for each style asked
  // for.
  const propertiesOf = (family: string, name = '') => {
    const key = `${family} ${name}`
    const found = properties.get(key) ?? readProperties(family, name, 0)
    properties.set(key, found)
    return found
  }
  const cells = new Map<string, CellStyle>()
  return {
    propertiesOf,
    /** Cells of one style share its record. */
    cellStyle(name: string) {
      const known = cells.get(name)
      if (known) return known
      const look = propertiesOf('table-cell', name)
      const style = toCellStyle(look, fonts.get(look['style:font-name']))
      cells.set(name, style)
      return style
    },
  }
}

type Styles = ReturnType<typeof createStyles>

// --- Sheets ---

const tablePattern =
  /<(\/?)table:(table|table-column|table-row|table-cell|covered-table-cell)(?=[\s/>])((?:[^>"']|"[^"]*"|'[^']*')*)>/g

const attributePatterns = {
  name: /\stable:name\s*=\s*["']([^"']*)/,
  style: /\stable:style-name\s*=\s*["']([^"']*)/,
  cellStyle: /\stable:default-cell-style-name\s*=\s*["']([^"']*)/,
  visibility: /\stable:visibility\s*=\s*["']([^"']*)/,
  repeats: /\stable:number-(?:rows|columns)-repeated\s*=\s*["'](\d+)/,
}
const attributeOf = (tag: string, name: keyof typeof attributePatterns) => attributePatterns[name].exec(tag)?.[1]
/**
 * A missing count and a count of 0 both mean once.
 */
const repeatsOf = (tag: string) => Math.max(1, Number(attributeOf(tag, 'repeats') ?? 1))
const isHidden = (tag: string) => /^(?:collapse|filter)$/.test(attributeOf(tag, 'visibility') ?? '')

/** Takes the tags of a table one by one and gives the sheet their looks. */
const createTableReader = (sheet: Sheet, styles: Styles, emptyCells: { left: number }) => {
  // Both lists have one place for each column. The records are for the sheet and have a style only
  // if it shows on empty cells; the other list has the full style, which cells without their own
  // fall back to.
  const columns: ColumnRecord[] = []
  const columnStyles: CellStyle[] = []
  // The map is a copy, but its records are those of the sheet: existing cells get their style in
  // place.
  const rows = new Map(sheet.rows.read(0, sheet.rows.rowCount))
  const heights: number[] = []
  let nextRow = 0
  /** What follows only fills the sheet up to its last row. */
  let isOver = false
  let cells: { repeats: number; style: CellStyle | undefined }[] = []

  // Walks the runs of the row along its cells. A run with fill or border also makes records for
  // empty cells, unless it has 1000 repeats or more. With 3 cells present, a filled run of 5 from
  // the first column adds 2 empty ones, while a plain run ends at the third.
  const fillRow = (row: number) => {
    const record = rows.get(row) ?? { cells: [] }
    let column = 0
    for (const { repeats, style } of cells) {
      const showsEmpty = style && (style.fill || style.border) && repeats < manyRepeats
      const end = Math.min(column + repeats, showsEmpty ? maxColumns : record.cells.length)
      for (let at = column; at < end; at++) {
        const known = record.cells[at]
        // A cell that names no style takes the default of its column.
        if (known) known.s = style ?? columnStyles[at]
        else if (showsEmpty && emptyCells.left-- > 0) record.cells[at] = { t: 'z', s: style }
      }
      // Counts the whole run even when the loop was cut short, otherwise the styles that follow
      // would land too far left.
      column += repeats
    }
    // Rows that still have no cells aren't stored, which keeps long stretches of empty rows out of
    // memory.
    if (record.cells.length) rows.set(row, record)
  }
  return {
    addColumns(tag: string) {
      const style = styles.cellStyle(attributeOf(tag, 'cellStyle') ?? 'Default')
      const column: ColumnRecord = {
        wpx: toPixels(styles.propertiesOf('table-column', attributeOf(tag, 'style'))['style:column-width']),
        hidden: isHidden(tag),
        s: style.fill || style.border ? style : undefined,
      }
      // Stops at maxColumns, however large the repeat count. Repeated columns share one record.
      for (let left = repeatsOf(tag); left && columns.length < maxColumns; left--) {
        columns.push(column)
        columnStyles.push(style)
      }
    },
    addCells(tag: string) {
      const name = attributeOf(tag, 'style')
      // Undefined is kept apart from a named style, so that fillRow can turn to the column's
      // default.
      cells.push({ repeats: repeatsOf(tag), style: name === undefined ? undefined : styles.cellStyle(name) })
    },
    /** Ends the row that began with the tag. */
    addRows(tag: string) {
      // The cells gathered since the last row are applied to each repeat of this one, then
      // cleared.
      const repeats = repeatsOf(tag)
      const own = toPixels(styles.propertiesOf('table-row', attributeOf(tag, 'style'))['style:row-height'])
      // A hidden row has height 0, and NaN stands for a row without a stated height.
      const height = isHidden(tag) ? 0 : (own ?? Number.NaN)
      const isFiller = repeats >= manyRepeats
      // A run of 1000 rows or more is cut at the last row that has values. With 20 such rows, a
      // run of a million that begins at row 5 stops at 20. Shorter runs may go beyond the values,
      // up to maxRows.
      const end = isOver ? 0 : Math.min(nextRow + repeats, isFiller ? sheet.rows.rowCount : maxRows)
      for (let row = nextRow; row < end; row++) {
        heights[row] = height
        fillRow(row)
      }
      nextRow += repeats
      // A long run that ends before the last row with values is only a gap, so the rows after it
      // still count.
      isOver ||= isFiller && nextRow >= sheet.rows.rowCount
      cells = []
    },
    end() {
      // Columns and rows reach the sheet only here, so a table has to be ended for its heights and
      // added cells to show.
      sheet.columns = columns
      sheet.rows = createMemoryRows(
        rows,
        Float32Array.from(heights, height => height ?? Number.NaN),
      )
    },
  }
}

/** A damaged part costs only what it says. */
const parseSound = (read: () => string | undefined) => {
  try {
    return parseXml(read() ?? '')
  } catch {
    return undefined
  }
}

/** Gives the sheets of an OpenDocument package their looks. Other files stay as they are. Throws for a damaged one. */
export const addOpenDocumentLooks = (data: ArrayBuffer, sheets: readonly Sheet[]) => {
  const archive = openZip(data)
  const content = archive.text('content.xml', maxContent)
  const body = content?.indexOf('<office:body') ?? -1
  if (!content || body < 0) return
  // The styles of content.xml come last and win over equal names in styles.xml. Its text before
  // the body is an open document, so the end tag is added to make it parse.
  const styles = createStyles([
    parseSound(() => archive.text('styles.xml', maxContent)),
    parseSound(() => `${content.slice(0, body)}</office:document-content>`),
  ])
  // One allowance for the whole package: empty cells made for one sheet leave fewer for the next.
  const emptyCells = { left: maxEmptyCells }
  let table: ReturnType<typeof createTableReader> | undefined
  let rowTag = ''
  // The body is scanned tag by tag, without building a tree of it, which would take far more
  // memory than the few attributes needed here.
  for (const [, isEnd, name, tag] of content.slice(body).matchAll(tablePattern)) {
    if (name === 'table') {
      // A start tag as well as an end tag closes the table before it, so no looks are lost when an
      // end tag is absent.
      table?.end()
      const sheet = isEnd
        ? undefined
        : sheets.find(each => each.name === decodeEntities(attributeOf(tag, 'name') ?? ''))
      // With no sheet of that name the table is undefined, and its tags are passed over until the
      // next table begins.
      table = sheet && createTableReader(sheet, styles, emptyCells)
    } else if (name === 'table-row') {
      // End tags have no attributes, so the row is closed with the start tag kept from before. A
      // row that closes itself is added at once.
      if (isEnd) table?.addRows(rowTag)
      else if (tag.endsWith('/')) table?.addRows(tag)
      rowTag = tag
    } else if (isEnd) continue
    else if (name === 'table-column') table?.addColumns(tag)
    else table?.addCells(tag)
  }
}
