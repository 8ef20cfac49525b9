// What the page does before the viewer's own scripts are read: it asks for the document and for all that will show it.
import { pdfRendererPackage } from '../../pdf/package'
import { spreadsheetRendererPackage } from '../../spreadsheet/package'
import { defaultAssetPaths, extensionOf, type RendererPackage, type ViewerOptions } from '../../viewer'
import { wordRendererPackage } from '../../word/package'
import { presentationRendererPackage } from './presentation-package'

export const renderers: RendererPackage[] = [
  wordRendererPackage,
  spreadsheetRendererPackage,
  presentationRendererPackage,
  pdfRendererPackage,
]

/** Workers and policies of the renderers. */
export const rendererOptions: ViewerOptions = {
  docx: {
    workerUrl: '/office/vendor/docx/docx.worker.js',
    workerJsZipUrl: '/office/vendor/docx/jszip.min.js',
    externalLinkPolicy: 'block',
    externalResourcePolicy: 'block',
  },
  // The worker takes small workbooks too, so that no file ever blocks the page.
  spreadsheet: { workerUrl: '/office/vendor/xlsx/sheet.worker.js', workerAutoThreshold: 0 },
  presentation: {
    workerUrl: '/office/vendor/pptx/pptx.worker.js',
    pptWorkerUrl: `/office/${defaultAssetPaths.pptWorker}`,
    pptCache: false,
  },
  pdf: { toolbar: false, zoomToolbar: false, navigation: false, thumbnails: false },
}

export interface DocumentRequest {
  name: string
  file: Promise<File>
}

/** "#", "?" and "%" mean something in addresses, which file names are read as; the name is shown nowhere. */
const safeName = (name: string) => name.replace(/[#?%]/g, '_')

const preloadRenderer = (name: string) => {
  const type = extensionOf(name)
  const renderer = renderers.find(({ definitions }) => definitions.some(row => row.extensions.includes(type)))
  renderer?.preload?.(type, rendererOptions)
}

const fetchDocument = async (name: string) => {
  const response = await fetch('/document/content')
  if (!response.ok) throw new Error('Document unavailable')
  const blob = await response.blob()
  const isNamelessPdf = blob.type === 'application/pdf' && !extensionOf(name)
  return new File([blob], isNamelessPdf ? `${name}.pdf` : name, { type: blob.type })
}

export const requestDocument = (): DocumentRequest => {
  const name = safeName(new URLSearchParams(location.search).get('name') ?? 'null')
  preloadRenderer(name)
  const file = fetchDocument(name)
  file.catch(() => {}) // Whoever opens the document meets the failure, maybe later.
  return { name, file }
}
