// Web pages and plain text that bear a Word document's name.

import { translate } from '../../locales'
import { decodeText, type RenderContext, type RenderedView } from '../../viewer'
import { element } from '../markup'
import { readOnPage } from './batches'
import { piecesOfText } from './html-pieces'
import { holdIn, readHtml, type ScopedMarkup } from './scoped-html'
import { wordBinaryBaseCss } from './sheet-style'
import { mountWordDocument } from './sheet-view'

let viewCount = 0

const plainTextStyle = 'white-space:pre-wrap;overflow-wrap:anywhere;font:inherit'

const readText = (text: string, scope: string): ScopedMarkup => ({
  css: '',
  needsWhitePaper: false,
  portions: holdIn(scope, element('pre', ` style="${plainTextStyle}"`, piecesOfText(text))),
})

/** Shows HTML or plain text as pages. */
export const renderWordText = async (
  buffer: ArrayBuffer,
  target: HTMLElement,
  kind: 'html' | 'text',
  context: RenderContext,
): Promise<RenderedView> => {
  const bytes = new Uint8Array(buffer)
  const scope = `data-word-text="word-text-${++viewCount}"`
  const { css, needsWhitePaper, isUnfilled, portions } =
    kind === 'text'
      ? readText(decodeText(bytes).text, scope)
      : await readHtml(bytes, scope, target.ownerDocument, context.options.docx, context.signal)
  // The page of a web app, which its server sends for every address that it doesn't know.
  if (isUnfilled) throw new Error(translate(context.options, 'word.error.invalidDocx'))
  return mountWordDocument(
    {
      css: `${wordBinaryBaseCss}\n${css}`,
      needsWhitePaper,
      read: (take, signal) => readOnPage({ readHere: async () => portions, signal, take }),
    },
    target,
    context,
  )
}
