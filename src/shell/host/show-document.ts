import type { ViewerOptions } from '../../viewer'
import { mountViewer, type ViewerProps } from '..'
import { type DocumentRequest, rendererOptions, renderers } from './document-request'
import { hasLostDocxContent, hasVisibleDocxContent } from './docx-content'
import { connectPdfHost } from './pdf-host'
import { hostStyle } from './style'

const docxType = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

/** The page's only report to the host app. An error is final. */
const report = (title: 'office-ready' | 'office-error') => {
  if (document.title !== 'office-error') document.title = title
}

/** Renderers' elements that scroll by themselves. */
const scrollers = '.pdf-wrapper, .excel-grid, .docx-fit-viewer, .zelvo-zoom-viewer'

/** Lets the keys scroll the document at once, unless the reader is somewhere else already. */
const focusDocument = (root: ParentNode) => {
  // Looking for what scrolls would lay out pages that are far away.
  const content = root.querySelector<HTMLElement>('.paxel-web-content')
  const scroller = content?.querySelector<HTMLElement>(scrollers) ?? content
  if (!scroller || (document.activeElement ?? document.body) !== document.body) return
  if (!scroller.hasAttribute('tabindex')) scroller.tabIndex = 0
  scroller.style.outline = 'none'
  scroller.focus({ preventScroll: true })
}

/** Shows the document that the host app hands over; the page title tells how it went, unless this rejects. */
export const showDocument = async (request: DocumentRequest) => {
  const { name } = request
  const file = await request.file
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
    locale: new URLSearchParams(location.search).get('locale') === 'zh-CN' ? 'zh-CN' : 'en-US',
    ...rendererOptions,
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
  if (options.theme === 'light') document.documentElement.style.background = 'white'
  const onStateChange: ViewerProps['onStateChange'] = (_state, event) => {
    if (event?.type === 'load-complete') focusDocument(getRoot())
  }
  const handle = mountViewer(viewer, { file, options, onEvent: pdf?.onEvent, onStateChange }, { onError: fail })
  pdf?.start(handle)

  const style = document.createElement('style')
  style.textContent = hostStyle
  getRoot().appendChild(style)
}
