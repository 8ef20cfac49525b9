// Web pages and plain text that bear a Word document's name.

import { decodeText, type RenderContext, type RenderedView } from '../../viewer'
import { element } from '../markup'
import { readOnPage } from './batches'
import { piecesOfText } from './html-pieces'
import { followInnerLinks } from './inner-links'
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
  const { css, needsWhitePaper, portions } =
    kind === 'text'
      ? readText(decodeText(bytes).text, scope)
      : await readHtml(bytes, scope, target.ownerDocument, context.options.docx, context.signal)
  const view = await mountWordDocument(
    {
      css: `${wordBinaryBaseCss}\n${css}`,
      needsWhitePaper,
      read: (take, signal) => readOnPage({ readHere: async () => portions, signal, take }),
    },
    target,
    context,
  )
  const stopFollowing = followInnerLinks(target)
  return {
    $el: view.$el,
    unmount() {
      stopFollowing()
      return view.unmount?.()
    },
  }
}
