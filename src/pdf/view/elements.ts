// The elements of the PDF view. Their classes are what the host page, the styles and embedding pages know it by.

type Attributes = Record<string, string>

/** An element of a class, with attributes and children. */
export const createElement = <Name extends keyof HTMLElementTagNameMap>(
  page: Document,
  name: Name,
  className = '',
  attributes: Attributes = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Name] => {
  const element = page.createElement(name)
  if (className) element.className = className
  for (const [attribute, value] of Object.entries(attributes)) element.setAttribute(attribute, value)
  element.append(...children)
  return element
}

export interface PdfElements {
  /** The root. */
  shell: HTMLElement
  content: HTMLElement
  /** Scrolls the pages. */
  wrapper: HTMLDivElement
  /** Holds the pages, which the kit puts there. */
  pages: HTMLDivElement
  /** Says that the document loads, or why it can't be shown. */
  stateBox: HTMLElement
}

export const createPdfElements = (page: Document): PdfElements => {
  const pages = createElement(page, 'div', 'pdfViewer')
  const wrapper = createElement(page, 'div', 'pdf-wrapper', { 'data-viewer-scroll-container': 'true' }, pages)
  const stateBox = createElement(page, 'div', 'pdf-state', { role: 'status' })
  const viewport = createElement(page, 'div', 'pdf-viewport', {}, wrapper, stateBox)
  const content = createElement(page, 'div', 'pdf-content', {}, viewport)
  const marks = { 'data-viewer-search-provider': 'pdf', 'data-viewer-zoom-provider': 'pdf' }
  const shell = createElement(page, 'div', 'pdf-shell', marks, content)
  return { shell, content, wrapper, pages, stateBox }
}
