// Workbooks that are OOXML packages, strict ones and templates included.
import { readCellImages } from './cell-images'
import { type CellStyle, resolveCellStyle } from './cell-style'
import { cellDisplayText } from './cell-text'
import { createChartReader, type ReadReference } from './charts'
import { readThemeColors } from './colors'
import { maximumDigitWidth } from './column-widths'
import { createFormulaEvaluator, type FindCell } from './formulas'
import { SpreadsheetError } from './input'
import { createSheetEntry, memoryPartSize, type OoxmlContext, tryReading } from './ooxml-sheet'
import { createSharedStrings } from './shared-strings'
import { maxSheets } from './sheet'
import { normalFont, readStyles } from './styles'
import type { Workbook } from './workbook'
import { openPackage, type WorkbookPackage } from './workbook-package'
import { booleanAttribute, childOf, findElement, findElements, relationshipId, type XmlElement } from './xml'

/** Where nearly all workbooks have their parts: there they are found when the lists that name them are damaged. */
const usualParts = { styles: 'xl/styles.xml', sharedStrings: 'xl/sharedStrings.xml', theme: 'xl/theme/theme1.xml' }
/**
 * Counts from zero, so index 0 is sheet1.xml.
 */
const usualSheet = (index: number) => `xl/worksheets/sheet${index + 1}.xml`

/** No sheets of cells: programs, and dialogues made of controls. */
const otherSheets = /^(?:dialogsheet|xl(?:Intl)?Macrosheet)$/i

interface ListedSheet {
  name: string
  hidden: boolean
  path: string
}

/** The sheets of a workbook and their parts. When a list is damaged, those that it lost are found at their usual places. */
const listSheets = (archive: WorkbookPackage, path: string, workbook: XmlElement | undefined) => {
  // Without a parsed workbook part, the sheet elements are salvaged from it instead.
  const elements = workbook ? findElements(workbook, 'sheet') : archive.salvage(path, 'sheet')
  const sheets = elements.slice(0, maxSheets).flatMap((element, index): ListedSheet[] => {
    const { name, state = '' } = element.attributes
    const { type = '', target = '' } = archive.relationships(path).get(relationshipId(element) ?? '') ?? {}
    // A relationship that is lost or points nowhere is replaced by position: the third listed
    // sheet is then looked for as sheet3.xml.
    const part = archive.has(target) ? target : usualSheet(index)
    // An element without a name, of another kind, or with no part in the package is left out,
    // while the others keep their index for the usual place.
    if (!name || otherSheets.test(type) || !archive.has(part)) return []
    // The pattern matches veryHidden as well as hidden.
    return [{ name, hidden: /hidden/i.test(state), path: part }]
  })
  // Runs only when the workbook part couldn't be parsed, and adds the sheets that salvaging didn't
  // bring. It stops at the first gap: with sheet1, sheet2 and sheet4 present, sheet4 isn't
  // reached.
  for (let index = 0; !workbook && archive.has(usualSheet(index)); index++) {
    const part = usualSheet(index)
    if (!sheets.some(sheet => sheet.path === part))
      sheets.push({ name: `Sheet${index + 1}`, hidden: false, path: part })
  }
  return sheets
}

/** Finds the sheets of a package; nothing where its parts aren't XML. Throws when there is no workbook in it. */
export const openWorkbookParts = (data: ArrayBuffer | Uint8Array) => {
  const archive = openPackage(data)
  const path = archive.findRelated('', 'officeDocument') ?? 'xl/workbook.xml'
  // A workbook part in binary form gives undefined instead of an error, so the caller can tell it
  // from a file that is no workbook.
  if (!archive.has(path) || path.endsWith('.bin')) return undefined
  const workbook = archive.xml(path)
  // Only a root with another name is refused. A part without a readable root passes, since
  // listSheets can still find sheets.
  if (workbook && workbook.name !== 'workbook')
    throw new SpreadsheetError('not-a-spreadsheet', 'The file is no workbook.')
  return { archive, path, workbook, listed: listSheets(archive, path, workbook) }
}

/** Opens a package. Nothing is read of its sheets yet. Throws when there is no workbook in it. */
export const openOoxmlWorkbook = async (data: ArrayBuffer): Promise<Workbook | undefined> => {
  const parts = openWorkbookParts(data)
  if (!parts) return undefined
  const { archive, path, workbook } = parts

  // Follows the workbook's relationships first and takes the usual path only when they name no
  // such part.
  const partOf = (type: keyof typeof usualParts) => archive.findRelated(path, type) ?? usualParts[type]
  const themePart = await tryReading('theme', undefined, () => archive.readXml(partOf('theme')))
  const theme = readThemeColors(findElement(themePart, 'clrScheme'))
  const stylesPart = await tryReading('style', undefined, () => archive.readXml(partOf('styles')))
  const styles = readStyles(stylesPart, theme)
  const cellStyles: (CellStyle | undefined)[] = []
  const date1904 = booleanAttribute(childOf(workbook, 'workbookPr'), 'date1904') ?? false

  // Refers to the sheets declared further down, so it must not be called before they are made.
  // Names match in any case, and an unknown sheet gives 'missing'.
  const findCell: FindCell = (name, row, column) => {
    const found = sheets.find(({ entry }) => entry.name.toLowerCase() === name.toLowerCase())
    return found ? found.cellAt(row, column) : 'missing'
  }

  // Gives the texts row by row: for B2:C3 those of B2, C2, B3 and C3. Cells without a value still
  // take a place, so that the positions of a series keep matching its categories.
  const readReference: ReadReference = async ({ sheetName, s, e }, asShown) => {
    const target = sheets.find(({ entry }) => entry.name === sheetName)
    if (!target) return []
    // Loads cells only. Opening the sheet would read its charts, and a chart that refers to its
    // own sheet would then wait for itself.
    await target.loadCells()
    const { rows } = target.sheet
    // The end of the reference is inclusive, while prepare and read take an exclusive one, hence
    // the 1 added.
    await rows.prepare(e.r + 1)
    const found = rows.read(s.r, e.r + 1)
    const texts: string[] = []
    for (let row = s.r; row <= e.r; row++) {
      for (let column = s.c; column <= e.c; column++) {
        const cell = found.get(row)?.cells[column]
        texts.push(asShown ? cellDisplayText(cell) : String(cell?.v ?? ''))
      }
    }
    return texts
  }

  let strings: ReturnType<typeof createSharedStrings> | undefined
  const context: OoxmlContext = {
    archive,
    theme,
    styles,
    digitWidth: maximumDigitWidth(normalFont(styles)),
    cells: {
      strings: {
        // The shared strings are unpacked at the first cell that asks for one, so a workbook whose
        // cells hold none never pays for them.
        get: index => (strings ??= createSharedStrings(archive.readText(partOf('sharedStrings')))).get(index),
      },
      // Cells of one format share a single style record, so changing it for one cell would change
      // the others.
      styleOf: format => (cellStyles[format] ??= resolveCellStyle(styles, styles.CellXf[format])),
      formatOf: id => styles.NumberFmt.get(id) ?? id,
      date1904,
    },
    images: await tryReading('cell image', undefined, () => readCellImages(archive, path)),
    findCell,
    evaluator: createFormulaEvaluator(findCell, date1904),
    readChart: createChartReader(archive, { readReference, theme, date1904 }),
    async loadCells() {
      // Sheets above the limit are left out, and formulas that look at them get 'missing'. One
      // sheet is loaded after the other.
      for (const { entry, loadCells } of sheets) if (entry.size <= memoryPartSize) await loadCells()
    },
  }

  // Made in one go and without reading, so the functions above find the full list by the time
  // anything is opened.
  const sheets = parts.listed.map(listed => createSheetEntry(listed.name, listed.hidden, listed.path, context))
  return { sheets: sheets.map(({ entry }) => entry) }
}
