import { pdfRendererPackage } from '../../pdf/package'
import { spreadsheetRendererPackage } from '../../spreadsheet/package'
import { defaultAssetPaths, extensionOf, type RendererPackage, type ViewerOptions } from '../../viewer'
import { wordRendererPackage } from '../../word/package'
import { mountViewer, type ViewerProps } from '..'
import { hasLostDocxContent, hasVisibleDocxContent } from './docx-content'
import { provideOfficeFonts } from './office-fonts'
import { connectPdfHost } from './pdf-host'
import { presentationRendererPackage } from './presentation-package'
import { hostStyle } from './style'

const renderers: RendererPackage[] = [
  wordRendererPackage,
  spreadsheetRendererPackage,
  presentationRendererPackage,
  pdfRendererPackage,
]

const docxType = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

/** The page's only report to the host app. An error is final. */
const report = (title: 'office-ready' | 'office-error') => {
  if (document.title !== 'office-error') document.title = title
}

/** "#", "?" and "%" mean something in addresses, which file names are read as; the name is shown nowhere. */
const safeName = (name: string) => name.replace(/[#?%]/g, '_')

/** Workers and policies of the renderers. */
const sections: ViewerOptions = {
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

const preloadRenderer = (name: string) => {
  const type = extensionOf(name)
  const renderer = renderers.find(({ definitions }) => definitions.some(row => row.extensions.includes(type)))
  renderer?.preload?.(type, sections)
}

const fetchDocument = async (name: string) => {
  const response = await fetch('/document/content')
  if (!response.ok) throw new Error('Document unavailable')
  const blob = await response.blob()
  const isNamelessPdf = blob.type === 'application/pdf' && !extensionOf(name)
  return new File([blob], isNamelessPdf ? `${name}.pdf` : name, { type: blob.type })
}

/** Renderers' elements that scroll by themselves. */
const scrollers = '.pdf-wrapper, .excel-grid, .docx-fit-viewer, .zelvo-zoom-viewer'

/** Lets the keys scroll the document at once, unless the reader is somewhere else already. */
const focusDocument = (root: ParentNode) => {
  // Looking for what scrolls would lay out pages that are far away.
  const content = root.querySelector<HTMLElement>('.paxel-web-content')
  const scroller = content?.querySelector<HTMLElement>(scrollers) ?? content
  if (!scroller || (document.activeElement ?? document.body) !== document.body) return
  if (!scroller.hasAttribute('tabindex')) scroller.tabIndex = -1
  scroller.style.outline = 'none'
  scroller.focus({ preventScroll: true })
}

const openDocument = async () => {
  const query = new URLSearchParams(location.search)
  const name = safeName(query.get('name') ?? 'null')
  preloadRenderer(name)
  if (/\.(?:doc|xls|ppt)[xm]?$/i.test(name)) provideOfficeFonts()
  const file = await fetchDocument(name)
  const isDocx = /\.docx$/i.test(name) || file.type === docxType
  const fail = () => report('office-error')
  const pdf = /\.pdf$/i.test(file.name)
    ? await connectPdfHost({ onReady: () => report('office-ready'), onError: fail })
    : undefined

  const viewer = document.getElementById('viewer')
  if (!viewer) throw new Error('The page has no viewer element.')
  const getRoot = () => viewer.shadowRoot ?? viewer

  let contentChecked = false
  const onLoadComplete = () => {
    if (pdf) return // It is ready when the page to read is drawn.
    if (!isDocx || hasVisibleDocxContent(getRoot())) return report('office-ready')
    // The check unpacks the whole document once more, so one serves every reload.
    if (contentChecked) return
    contentChecked = true
    void hasLostDocxContent(file).then(isLost => report(isLost ? 'office-error' : 'office-ready'))
  }

  const options: ViewerOptions = {
    renderers: pdf ? [pdf.renderer] : renderers,
    initialViewState: pdf?.initialViewState,
    rendererMode: 'replace',
    theme: /\.(?:xlsx?|csv)$/i.test(name) ? 'light' : 'system',
    locale: query.get('locale') === 'zh-CN' ? 'zh-CN' : 'en-US',
    ...sections,
    toolbar: !pdf?.hostSearches && {
      search: pdf !== undefined,
      position: 'top',
      zoom: false,
      theme: false,
      permissions: { download: false, print: false, 'export-html': false },
    },
    hooks: { onLoadComplete },
  }
  document.documentElement.lang = options.locale!
  const onStateChange: ViewerProps['onStateChange'] = (_state, event) => {
    if (event?.type === 'load-complete') focusDocument(getRoot())
  }
  const handle = mountViewer(viewer, { file, options, onEvent: pdf?.onEvent, onStateChange }, { onError: fail })
  pdf?.start(handle)

  const style = document.createElement('style')
  style.textContent = hostStyle
  getRoot().appendChild(style)
}

/** Opens the document that the host app hands over. Never rejects: the page title tells how it went. */
export const startViewerPage = async () => {
  try {
    await openDocument()
  } catch (error) {
    console.error(error)
    report('office-error')
  }
}
