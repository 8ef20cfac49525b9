import { strToU8, zipSync } from 'fflate'

const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

interface TestSheet {
  name: string
  hidden?: boolean
  /** The `row` elements. */
  cells: string
  /** What stands before and after the rows in the part. */
  head?: string
  tail?: string
  /** Relationships of the part: type (its whole address, or the last word of a usual one) and target by id. */
  links?: Record<string, [type: string, target: string]>
}

interface TestWorkbook {
  sheets: TestSheet[]
  /** The inside of the style sheet. */
  styles?: string
  /** The `si` elements. */
  strings?: string
  /** Further relationships of the workbook, by id. */
  workbookLinks?: Record<string, [type: string, target: string]>
  /** Further parts by path. */
  parts?: Record<string, string | Uint8Array>
}

const relationshipPart = (links: Record<string, [string, string]>) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${Object.entries(links)
    .map(
      ([id, [type, target]]) =>
        `<Relationship Id="${id}" Type="${type.includes('/') ? type : `${office}/${type}`}" Target="${target}"/>`,
    )
    .join('')}</Relationships>`

/** A small .xlsx file for tests, of the markup that a case is about. */
export const createWorkbookFile = ({
  sheets,
  styles = '',
  strings = '',
  workbookLinks,
  parts = {},
}: TestWorkbook): ArrayBuffer => {
  const texts: Record<string, string | Uint8Array> = {
    '_rels/.rels': relationshipPart({ rId1: ['officeDocument', 'xl/workbook.xml'] }),
    'xl/workbook.xml': `<workbook xmlns="${main}" xmlns:r="${office}"><sheets>${sheets
      .map(({ name, hidden }, index) => `<sheet name="${name}" ${hidden ? 'state="hidden"' : ''} r:id="s${index}"/>`)
      .join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relationshipPart({
      styles: ['styles', 'styles.xml'],
      strings: ['sharedStrings', 'sharedStrings.xml'],
      ...workbookLinks,
      ...Object.fromEntries(sheets.map((_, index) => [`s${index}`, ['worksheet', `worksheets/sheet${index + 1}.xml`]])),
    }),
    'xl/styles.xml': `<styleSheet xmlns="${main}">${styles}</styleSheet>`,
    'xl/sharedStrings.xml': `<sst xmlns="${main}">${strings}</sst>`,
    ...parts,
  }
  sheets.forEach(({ head = '', cells, tail = '', links }, index) => {
    texts[`xl/worksheets/sheet${index + 1}.xml`] =
      `<worksheet xmlns="${main}" xmlns:r="${office}">${head}<sheetData>${cells}</sheetData>${tail}</worksheet>`
    if (links) texts[`xl/worksheets/_rels/sheet${index + 1}.xml.rels`] = relationshipPart(links)
  })
  const files = Object.entries(texts).map(([path, part]) => [path, typeof part === 'string' ? strToU8(part) : part])
  return zipSync(Object.fromEntries(files)).buffer as ArrayBuffer
}
