// Makes large workbooks: rows of texts, numbers, dates and money, in the formats that real sheets use.
import { strToU8, Zip, ZipDeflate } from 'fflate'

const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const relationships = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const packageRelationships = 'http://schemas.openxmlformats.org/package/2006/relationships'
const types = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

/** @type {(column: number) => string} */
const columnName = column =>
  (column >= 26 ? columnName(Math.floor(column / 26) - 1) : '') + String.fromCharCode(65 + (column % 26))

/**
 * Cells take their string index modulo this count, so each index has an entry in the shared
 * strings, however many rows there are.
 */
export const stringCount = 20_000

/**
 * Cells refer to `cellXfs` by position, so its order must match the `s` values in `cellOf`: 1 is a
 * date, 2 money, 3 bold text in a border, 4 a percentage. The first two fills are reserved by
 * spreadsheet programs, which is why the coloured one has index 2.
 */
const styles = `<styleSheet xmlns="${main}"><numFmts count="1"><numFmt numFmtId="164" formatCode="#,##0.00&quot; €&quot;"/></numFmts>
<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><color rgb="FFC00000"/><name val="Calibri"/></font></fonts>
<fills count="3"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill><fill><patternFill patternType="solid"><fgColor rgb="FFFFF2CC"/></patternFill></fill></fills>
<borders count="2"><border/><border><left style="thin"/><right style="thin"/><top style="thin"/><bottom style="thin"/></border></borders>
<cellStyleXfs count="1"><xf/></cellStyleXfs>
<cellXfs count="5"><xf numFmtId="0"/><xf numFmtId="14"/><xf numFmtId="164" fillId="2"/><xf numFmtId="0" fontId="1" borderId="1"/><xf numFmtId="10"/></cellXfs></styleSheet>`

/**
 * What a whole-number column holds; no two rows hold the same.
 * @param {number} row
 * @param {number} column
 */
export const numberOf = (row, column) => row * 31 + column

/** @param {number} row @param {number} column */
const cellOf = (row, column) => {
  // Rows and columns count from zero here, but references from one: row 0 and column 27 give AB1,
  // as 27 / 26 leaves A in front and the remainder 1 gives B.
  const place = `r="${columnName(column)}${row + 1}"`
  switch (column % 5) {
    case 0:
      // With `t="s"` the value is an index into the shared strings: row 3000 in column 5 gives
      // 21,005 % 20,000 = 1005.
      return `<c ${place} s="3" t="s"><v>${(row * 7 + column) % stringCount}</v></c>`
    case 1:
      return `<c ${place}><v>${numberOf(row, column)}</v></c>`
    case 2:
      return `<c ${place} s="1"><v>${40000 + (row % 5000)}</v></c>`
    case 3:
      // Working in whole hundredths keeps amounts to two decimals, from 0 to 999.99: row 7 gives
      // 91 / 100 = 0.91.
      return `<c ${place} s="2"><v>${((row * 13) % 100000) / 100}</v></c>`
    default:
      return `<c ${place} s="4"><v>${(row % 1000) / 1000}</v></c>`
  }
}

/**
 * A workbook of one sheet.
 * @param {number} rows
 * @param {number} columns
 */
export const makeWorkbook = (rows, columns) => {
  /** @type {Uint8Array[]} */
  const pieces = []
  const zip = new Zip((error, piece) => {
    if (error) throw error
    pieces.push(piece)
  })
  /** @param {string} name @param {Iterable<string>} texts */
  const add = (name, texts) => {
    const file = new ZipDeflate(name, { level: 1 })
    // The file must join the archive before anything is pushed, since this is what connects its
    // output to the callback above.
    zip.add(file)
    for (const text of texts) file.push(strToU8(text))
    // The loop can't tell which text is the last, so an empty final chunk closes the file.
    file.push(new Uint8Array(), true)
  }
  add('[Content_Types].xml', [
    `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/xl/workbook.xml" ContentType="${types}.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="${types}.worksheet+xml"/><Override PartName="/xl/styles.xml" ContentType="${types}.styles+xml"/><Override PartName="/xl/sharedStrings.xml" ContentType="${types}.sharedStrings+xml"/></Types>`,
  ])
  add('_rels/.rels', [
    `<Relationships xmlns="${packageRelationships}"><Relationship Id="rId1" Type="${relationships}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
  ])
  add('xl/workbook.xml', [
    `<workbook xmlns="${main}" xmlns:r="${relationships}"><sheets><sheet name="Data" sheetId="1" r:id="rId1"/></sheets></workbook>`,
  ])
  add('xl/_rels/workbook.xml.rels', [
    `<Relationships xmlns="${packageRelationships}"><Relationship Id="rId1" Type="${relationships}/worksheet" Target="worksheets/sheet1.xml"/><Relationship Id="rId2" Type="${relationships}/styles" Target="styles.xml"/><Relationship Id="rId3" Type="${relationships}/sharedStrings" Target="sharedStrings.xml"/></Relationships>`,
  ])
  add('xl/styles.xml', [styles])
  add('xl/sharedStrings.xml', [
    `<sst xmlns="${main}" count="${rows}" uniqueCount="${stringCount}">${Array.from({ length: stringCount }, (_, index) => `<si><t>Customer ${index} &amp; partners</t></si>`).join('')}</sst>`,
  ])
  // A generator lets `add` compress the sheet block by block, so that its whole XML never has to
  // exist as one string.
  function* sheet() {
    yield `<worksheet xmlns="${main}"><dimension ref="A1:${columnName(columns - 1)}${rows}"/><sheetData>`
    for (let row = 0; row < rows; row += 1000) {
      let text = ''
      // The last block may be short: 2,500 rows come as 1,000, 1,000 and 500.
      for (let at = row; at < Math.min(rows, row + 1000); at++) {
        text += `<row r="${at + 1}">${Array.from({ length: columns }, (_, column) => cellOf(at, column)).join('')}</row>`
      }
      yield text
    }
    yield '</sheetData></worksheet>'
  }
  add('xl/worksheets/sheet1.xml', sheet())
  // Writes the archive's directory, so it has to follow the last `add`. `ZipDeflate` works
  // synchronously, so `pieces` is complete when this returns.
  zip.end()
  return new Uint8Array(Buffer.concat(pieces))
}
