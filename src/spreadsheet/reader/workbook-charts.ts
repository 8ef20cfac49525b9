// The charts of whole workbooks, for pages that write sheets as HTML.
import { type BinaryInput, toUint8Array } from '../../codecs/binary/binary'
import { findDrawnParts } from '../worker/drawings'
import { isZipPackage, SpreadsheetError } from '../worker/input'
import { tryReading } from '../worker/ooxml-sheet'
import { openWorkbookParts } from '../worker/ooxml-workbook'
import { oncePerPart } from '../worker/workbook-package'
import { unwrapWorkbook } from '../worker/xls/container'
import { openXlsWorkbook } from '../worker/xls/workbook'
import { createPointBudget, type DrawingChart, readChartPart } from './chart-model'
import { readLegacyCharts } from './legacy-charts'

type Charts = Map<string, DrawingChart[]>

const readPackageCharts = async (bytes: Uint8Array): Promise<Charts | undefined> => {
  const parts = openWorkbookParts(bytes)
  if (!parts) return undefined
  const { archive, listed } = parts
  const budget = createPointBudget()
  /** Nothing for a chart whose part is missing or damaged. */
  const readModel = oncePerPart(path =>
    tryReading('chart', undefined, () =>
      readChartPart(archive.readText(path) ?? '', path, archive.relationships(path), budget),
    ),
  )
  const readDrawnCharts = oncePerPart(async drawing => {
    const found = await tryReading('drawing', undefined, () => findDrawnParts(archive, drawing))
    const charts: DrawingChart[] = []
    for (const { id, anchor, path } of found?.charts ?? []) charts.push({ id, anchor, model: await readModel(path) })
    return charts
  })
  const charts: Charts = new Map()
  for (const { name, path } of listed) {
    const drawing = archive.findRelated(path, 'drawing')
    charts.set(name, drawing ? await readDrawnCharts(drawing) : [])
  }
  return charts
}

const readOldCharts = async (bytes: Uint8Array): Promise<Charts | undefined> => {
  const workbook = openXlsWorkbook(unwrapWorkbook(bytes))
  if (!workbook) return undefined
  const charts: Charts = new Map()
  for (const { name, open, records, offset } of workbook.sheets) {
    charts.set(name, readLegacyCharts(records, offset, await open()))
  }
  return charts
}

/**
 * Reads the charts of an XLSX workbook or one of Excel 97–2003. Answers them by the names of its sheets, in the form that
 * `sheet_to_html` takes under "!charts". Rejects for other files.
 */
export const readCharts = async (file: BinaryInput): Promise<ReadonlyMap<string, DrawingChart[]>> => {
  const bytes = toUint8Array(file)
  const charts = await (isZipPackage(bytes) ? readPackageCharts(bytes) : readOldCharts(bytes))
  if (charts) return charts
  throw new SpreadsheetError('not-a-spreadsheet', 'Charts can be read from XLSX workbooks and those of Excel 97–2003.')
}
