import {
  type FileRenderHandler,
  findDefinitionById,
  type RendererDefinition,
  type RendererPackage,
  resolveAssetBase,
  resolveSpreadsheetWorkerUrl,
  startWorkerEarly,
} from '../viewer'

const ids = ['spreadsheet-openxml', 'spreadsheet-dbf']
const definitions = ids.map(findDefinitionById).filter((row): row is RendererDefinition => row !== undefined)
if (definitions.length !== ids.length) {
  throw new Error('@paxel/renderer-spreadsheet could not locate the shared Spreadsheet format definition.')
}

const loadView = () => import('./view/mount')

const handler: FileRenderHandler = async (bytes, target, type, context) =>
  (await loadView()).mountSpreadsheetView(bytes, target, type, context)

export const spreadsheetRendererPackage: RendererPackage = {
  id: 'paxel-renderer-spreadsheet',
  label: 'Korvel Paxel Spreadsheet renderer',
  // A parser in a worker reads the file itself: no copy of a large one holds up the page.
  definitions: definitions.map(row => ({ ...row, sourceAccess: 'stream-preferred' })),
  handlers: ids.map(rendererId => ({ rendererId, handler })),
  preload(_type, options) {
    loadView().catch(() => {}) // The handler meets the same failure.
    startWorkerEarly(resolveSpreadsheetWorkerUrl(options?.spreadsheet, resolveAssetBase(document)), { type: 'module' })
  },
}
