// The charts of whole workbooks, for pages that write sheets as HTML.
import { type BinaryInput, toUint8Array } from '../../codecs/binary/binary'
import { findDrawnParts } from '../worker/drawings'
import { isZipPackage, SpreadsheetError } from '../worker/input'
import { tryReading } from '../worker/ooxml-sheet'
import { openWorkbookParts } from '../worker/ooxml-workbook'
import type { WorkbookPackage } from '../worker/workbook-package'
import { unwrapWorkbook } from '../worker/xls/container'
import { openXlsWorkbook } from '../worker/xls/workbook'
import { type DrawingChart, readChartPart, type SheetChartModel } from './chart-model'
import { readLegacyCharts } from './legacy-charts'

/** Reads each chart part once, however many places show it. One that is missing or damaged gives no model. */
const createModelReader = (archive: WorkbookPackage) => {
  const models = new Map<string, Promise<SheetChartModel | undefined>>()
  const read = (path: string) =>
    tryReading('chart', undefined, () => readChartPart(archive.readText(path) ?? '', path, archive.relationships(path)))
  return (path: string) => {
    const model = models.get(path) ?? read(path)
    models.set(path, model)
    return model
  }
}

type Charts = Map<string, DrawingChart[]>

const readPackageCharts = async (bytes: Uint8Array): Promise<Charts | undefined> => {
  const parts = openWorkbookParts(bytes)
  if (!parts) return undefined
  const { archive, listed } = parts
  const readModel = createModelReader(archive)
  const charts: Charts = new Map()
  for (const { name, path } of listed) {
    const found: DrawingChart[] = []
    for (const { type, target } of archive.relationships(path).values()) {
      if (type !== 'drawing') continue
      const drawn = await tryReading('drawing', undefined, () => findDrawnParts(archive, target))
      for (const chart of drawn?.charts ?? []) {
        found.push({ id: chart.id, anchor: chart.anchor, model: await readModel(chart.path) })
      }
    }
    charts.set(name, found)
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
 * Reads the charts of an XLSX or XLS workbook. Answers them by the names of its sheets, in the form that `sheet_to_html`
 * takes under "!charts". Rejects for other files.
 */
export const readCharts = async (file: BinaryInput): Promise<ReadonlyMap<string, DrawingChart[]>> => {
  const bytes = toUint8Array(file)
  const charts = await (isZipPackage(bytes) ? readPackageCharts(bytes) : readOldCharts(bytes))
  if (charts) return charts
  throw new SpreadsheetError('not-a-spreadsheet', 'Charts can be read from XLSX and XLS workbooks only.')
}
