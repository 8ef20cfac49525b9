// OpenDocument texts and presentations as plain reading text, and what is said of RTF.

import { openZip } from '../../codecs/packages/zip'
import { translate } from '../../locales'
import { attachErrorMessage, type FileRenderHandler, type ViewerOptions } from '../../viewer'
import { openDocumentStyle } from './open-document-style'

/** What stands between words without being text, and paragraphs in notes and boxes, which are shown by themselves. */
const separators = new Set(['text:s', 'text:tab', 'text:line-break', 'text:p', 'text:h'])

const textOf = (element: Node): string =>
  [...element.childNodes]
    .map(node =>
      node.nodeType === Node.ELEMENT_NODE ? (separators.has(node.nodeName) ? ' ' : textOf(node)) : node.nodeValue,
    )
    .join('')

const textsIn = (root: Document | Element, names: string[]) =>
  [...root.getElementsByTagName('*')]
    .filter(({ nodeName }) => names.includes(nodeName))
    .map(element => textOf(element).replace(/\s+/g, ' ').trim())
    .filter(Boolean)

/** No text that a page can show is larger unpacked. */
const largestContent = 64 * 1024 * 1024

const unpack = (buffer: ArrayBuffer, options: ViewerOptions) => {
  try {
    return openZip(buffer).text('content.xml', largestContent)
  } catch (error) {
    throw attachErrorMessage(error, translate(options, 'word.error.odfXmlParseFailed'))
  }
}

const readContent = (buffer: ArrayBuffer, options: ViewerOptions) => {
  const content = unpack(buffer, options)
  if (!content) throw new Error(translate(options, 'word.error.missingOdfContent'))
  const parsed = new DOMParser().parseFromString(content, 'application/xml')
  if (parsed.querySelector('parsererror')) throw new Error(translate(options, 'word.error.odfXmlParseFailed'))
  // Deleted text is kept apart from the text that it was taken out of.
  for (const changes of [...parsed.getElementsByTagName('text:tracked-changes')]) changes.remove()
  return parsed
}

/** The texts of each page: one page for a text document, one for each slide of a presentation. */
export const readOdfBlocks = (buffer: ArrayBuffer, kind: string, options: ViewerOptions) => {
  const content = readContent(buffer, options)
  if (kind !== 'odp') return [textsIn(content, ['text:h', 'text:p'])]
  return [...content.getElementsByTagName('draw:page')].map(slide => textsIn(slide, ['text:p']))
}

const buildOpenDocumentView = (pages: string[][], page: Document) => {
  const element = (tag: string, className: string, children: (Node | string)[]) => {
    const made = page.createElement(tag)
    if (className) made.className = className
    for (const child of children) made.append(child)
    return made
  }
  const cards = pages.map(blocks =>
    element(
      'article',
      'odf-page',
      blocks.map(block => element('p', '', [block])),
    ),
  )
  return element('div', 'odf-viewer', [element('section', 'odf-shell', cards)])
}

const refuseRtf = (): never => {
  throw new Error(
    'RTF support is opt-in. Run "paxel-cli add rtf --write", then "paxel-cli install --yes", to open this document.',
  )
}

/** Shows the text of an OpenDocument package; RTF is refused. */
export const renderOpenDocument: FileRenderHandler = async (buffer, target, type, context) => {
  const kind = (type || 'odt').toLowerCase()
  if (kind === 'rtf') return refuseRtf()
  const page = target.ownerDocument
  const pages = readOdfBlocks(buffer, kind, context.options)
  const style = page.createElement('style')
  style.textContent = openDocumentStyle
  target.replaceChildren(style, buildOpenDocumentView(pages, page))
  context.registerThumbnailAdapter({ getTarget: () => target.querySelector('.odf-page') ?? target })
  return {
    $el: target,
    unmount() {
      context.registerThumbnailAdapter(null)
      target.replaceChildren()
    },
  }
}
