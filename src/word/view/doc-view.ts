// Shows Word 97–2003 documents.

import { type MessageKey, translate } from '../../locales'
import { attachErrorMessage, isAbortError, type RenderContext, type RenderedView } from '../../viewer'
import type { RefusalReason } from '../doc/errors'
import type { MarkupPortion, ReviewOptions } from '../model'
import { readBatches } from './batches'
import { binaryTextStyle, wordBinaryBaseCss } from './sheet-style'
import { mountWordDocument, type WordHtml } from './sheet-view'
import { chooseDocWorker } from './word-worker'

/**
 * The record type asks for a message for each reason, so a new reason doesn't compile until it has
 * one here.
 */
const refusals: Record<RefusalReason, MessageKey> = {
  encrypted: 'word.error.encrypted',
  tooOld: 'word.error.tooOld',
}

/** The document as markup, read in a worker where one can run. */
const renderDocToHtml = (bytes: ArrayBuffer, target: HTMLElement, { options }: RenderContext): WordHtml => {
  // Without options, links and resources from outside are blocked.
  const { reviewMode = 'all', externalLinkPolicy = 'block', externalResourcePolicy = 'block' } = options.docx ?? {}
  const review: ReviewOptions = { reviewMode, externalLinkPolicy, externalResourcePolicy }
  return {
    css: `${wordBinaryBaseCss}${binaryTextStyle}`,
    // Nothing is read until the mounted view calls this. Worker and page get the same bytes and
    // review options, so the choice between them doesn't change what is asked for.
    read: (take, signal) =>
      readBatches<MarkupPortion>({
        request: { type: 'read-doc', payload: { bytes, options: review } },
        // Loaded only when no worker does the reading, so the page is otherwise spared the parser.
        readHere: async () => (await import('../doc/doc-portions')).readDocPortions(bytes, review),
        source: chooseDocWorker(target, options.docx),
        signal,
        take,
      }),
  }
}

export const renderDocDocument = async (
  buffer: ArrayBuffer,
  target: HTMLElement,
  context: RenderContext,
): Promise<RenderedView> => {
  try {
    // The `await` is needed: a promise returned without it would reject past the catch below.
    return await mountWordDocument(renderDocToHtml(buffer, target, context), target, context)
  } catch (error) {
    // Closing a document is no damage, so this error passes unchanged and callers can tell it by
    // its name.
    if (isAbortError(error)) throw error
    const { reason } = error as { reason?: RefusalReason }
    // An error with a reason is a refusal, such as "encrypted"; any without one counts as damage.
    throw attachErrorMessage(error, translate(context.options, reason ? refusals[reason] : 'word.error.damaged'))
  }
}
