// Makes workbooks safe for the library. A few letters can stand for billions of cells: cells and rows are repeated, and places
// named that lie far outside of any grid. The library makes them all, so such words are put right before it reads them.
import { strFromU8, strToU8, zipSync } from 'fflate'
import { openZip } from '../../codecs/packages/zip'
import { limitSpans } from './binary-records'
import { maxColumns, maxRows } from './cell-address'
import { limitRecords } from './dbase'
import { isZipPackage } from './input'

/** Cells that repeated ones may become in one workbook. */
const mostRepeated = 1_000_000

/** What a package may unpack to. */
const mostBytes = 512 * 1024 * 1024

/** A number of five digits or more is the least that can do harm. */
const largeRepeat = /number-(?:rows|columns)-(?:repeated|spanned)\s*=\s*["']\d{5}/
const row = /<table:table-row\b([^>]*)>([\s\S]*?)<\/table:table-row>/g
const filledCell = /<table:table-cell\b(?:[^>]*[^/])?>/g
const repeatedRows = /(number-rows-repeated\s*=\s*["'])(\d+)/
const repeatedColumns = /(number-columns-repeated\s*=\s*["'])(\d+)/

/** OpenDocument: repeats up to the limit; what goes beyond it is left out. */
const limitRepeats = (content: string) => {
  let left = mostRepeated
  return content.replace(row, (whole, attributes: string, cells: string) => {
    let width = 0
    const narrow = cells.replace(filledCell, tag => {
      const wanted = Number(repeatedColumns.exec(tag)?.[2] ?? 1)
      const count = Math.max(1, Math.min(wanted, maxColumns - width, left))
      width += count
      return count === wanted ? tag : tag.replace(repeatedColumns, `$1${count}`)
    })
    // A cell whose first tag is damaged counts as wide as any before it.
    if (cells.split('</table:table-cell>').length - 1 !== (cells.match(filledCell)?.length ?? 0)) width = maxColumns
    const wanted = Number(repeatedRows.exec(attributes)?.[2] ?? 1)
    if (!width || width * wanted < 2) return whole
    const height = Math.max(1, Math.min(wanted, maxRows, Math.floor(left / width)))
    left -= height * width
    return `<table:table-row${attributes.replace(repeatedRows, `$1${height}`)}>${narrow}</table:table-row>`
  })
}

/** All that the library reads, and the values show without the rest. */
const readParts = /^mimetype$|\.(?:xml|rels|bin|iwa|iwpv2|zip)$/

const sheetRecords = /(?:^|\/)worksheets\/[^/]+\.bin$/

/** Without these the library reads no OpenDocument workbook, though all cells may be there. */
const neededParts = {
  'meta-inf/manifest.xml': '<manifest:manifest/>',
  'styles.xml': '<office:document-styles/>',
}

/** The same package unpacked: the library would unpack damaged parts without end. Here they count as empty. */
const limitPackage = (data: ArrayBuffer) => {
  const archive = openZip(data)
  let left = mostBytes
  const unpack = (name: string) => {
    try {
      const bytes = archive.bytes(name, left)!
      left -= bytes.length
      return bytes
    } catch (error) {
      console.warn(`[paxel] A part of the workbook can't be read: ${name}`, error)
      return new Uint8Array()
    }
  }
  const names = [...archive.names()].filter(name => readParts.test(name))
  const parts = Object.fromEntries(names.map(name => [name, unpack(name)]))
  for (const name of names) if (sheetRecords.test(name)) limitSpans(parts[name])
  const content = parts['content.xml'] && strFromU8(parts['content.xml'])
  if (content) {
    for (const [name, markup] of Object.entries(neededParts)) if (!parts[name]?.length) parts[name] = strToU8(markup)
    if (largeRepeat.test(content)) parts['content.xml'] = strToU8(limitRepeats(content))
  }
  return zipSync(parts, { level: 0 }).buffer as ArrayBuffer
}

/** Places and spans of XML workbooks and web tables. One that no grid has counts as not said. */
const place = /\s(?:\w+:)?(Index|Span|MergeAcross|MergeDown|colspan|rowspan)\s*=\s*(["']?)(\d{5,})\2/gi
const alongRows = /^(?:Index|MergeDown|rowspan)$/i

const limitMarkup = (text: string) =>
  text.replace(place, (whole, name: string, _quote, value: string) =>
    Number(value) > (alongRows.test(name) ? maxRows : maxColumns) ? '' : whole,
  )

/** Lines of a symbolic link file (SYLK) that name a place outside of the grid. In texts, semicolons stand twice. */
const farLine = /^[CF];(?:.*[^;];)?(?:[XYRC]\d{8}|W\d+ \d{8}).*$/gm

const limitLines = (data: ArrayBuffer) => {
  const text = strFromU8(new Uint8Array(data), true)
  const near = text.replace(farLine, '')
  return near === text ? data : (strToU8(near, true).buffer as ArrayBuffer)
}

/** The same workbook without what no grid could hold and what nobody can unpack. */
export const prepareForLibrary = (data: ArrayBuffer | string) => {
  if (typeof data === 'string') return limitMarkup(data)
  const bytes = new Uint8Array(data)
  if (isZipPackage(bytes)) return limitPackage(data)
  return bytes[0] === 0x49 && bytes[1] === 0x44 && bytes[2] === 0x3b ? limitLines(data) : limitRecords(data)
}
