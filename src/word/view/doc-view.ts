// Shows Word 97–2003 documents.

import { type MessageKey, translate } from '../../locales'
import { attachErrorMessage, type RenderContext, type RenderedView } from '../../viewer'
import { type RefusalReason, UnreadableDocumentError } from '../doc/errors'
import { parseWordBinaryDocument } from '../doc/parse-document'
import { renderWordBinaryHtml } from '../doc/write-document'
import { binaryTextStyle, wordBinaryBaseCss } from './sheet-style'
import { mountWordDocument } from './sheet-view'

const refusals: Record<RefusalReason, MessageKey> = {
  encrypted: 'word.error.encrypted',
  tooOld: 'word.error.tooOld',
}

const messageOf = (error: unknown) =>
  error instanceof UnreadableDocumentError ? refusals[error.reason] : 'word.error.damaged'

export const renderDocDocument = async (
  buffer: ArrayBuffer,
  target: HTMLElement,
  context: RenderContext,
): Promise<RenderedView> => {
  try {
    const html = renderWordBinaryHtml(parseWordBinaryDocument(buffer), context.options.docx)
    return mountWordDocument({ html, css: `${wordBinaryBaseCss}${binaryTextStyle}` }, target, context)
  } catch (error) {
    throw attachErrorMessage(error, translate(context.options, messageOf(error)))
  }
}
