// Tells from its elements when a page of a PDF can be read.

const pageSelector = '.pdfViewer .page'

export const findPdfPage = (root: ParentNode, page: number) =>
  root.querySelector<HTMLElement>(`${pageSelector}[data-page-number="${page}"]`)

export const countPdfPages = (root: ParentNode) => root.querySelectorAll(pageSelector).length

/** Whether a page is drawn and its text, or its form, stands over it; or says that it can't be. */
export const isPdfPageRendered = (root: ParentNode, page: number) => {
  const element = findPdfPage(root, page)
  if (element?.hasAttribute('data-pdf-unreadable')) return true
  const canvas = element?.querySelector('canvas')
  return Boolean(
    element &&
      canvas &&
      canvas.width > 0 &&
      canvas.height > 0 &&
      (element.hasAttribute('data-pdf-textless') ||
        element.querySelector('.textLayer:not([hidden]), .xfaLayer:not([hidden])')) &&
      !element.classList.contains('loadingIcon'),
  )
}

/** Resolves once the page that is asked for at that time can be read; rejects with an "AbortError" on abort. */
export const waitForPdfPageReady = (root: Element, getPage: () => number, signal: AbortSignal) =>
  new Promise<void>((resolve, reject) => {
    const isReady = () => isPdfPageRendered(root, getPage())
    const abort = () => {
      observer.disconnect()
      reject(new DOMException('Preview closed', 'AbortError'))
    }
    const observer = new MutationObserver(() => {
      if (!isReady()) return
      observer.disconnect()
      signal.removeEventListener('abort', abort)
      resolve()
    })
    if (signal.aborted) return abort()
    if (isReady()) return resolve()
    signal.addEventListener('abort', abort, { once: true })
    const attributeFilter = ['class', 'hidden', 'width', 'height', 'data-pdf-unreadable', 'data-pdf-textless']
    observer.observe(root, { childList: true, subtree: true, attributes: true, attributeFilter })
  })
