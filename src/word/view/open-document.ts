// OpenDocument texts and presentations as plain reading text, and what is said of RTF.

import { type MessageKey, translate } from '../../locales'
import { attachErrorMessage, type FileRenderHandler, isAbortError, type RenderContext } from '../../viewer'
import type { OdfBlocks, OdfFailure } from '../odf/read-blocks'
import { readBatches } from './batches'
import { createBreakOffNotice } from './break-off'
import { createCopyAdapter } from './copies'
import { openDocumentStyle } from './open-document-style'
import { chooseWordWorker } from './word-worker'

/**
 * The keys are the messages of the errors that reading throws; the `catch` below looks them up to
 * find the text for the reader.
 */
const failures: Record<OdfFailure, MessageKey> = {
  missing: 'word.error.missingOdfContent',
  damaged: 'word.error.odfXmlParseFailed',
}

/** How much room the line of a paragraph takes, and how many letters have room on it, before it is laid out. */
const line = { height: 28, gap: 12, letters: 90 }

/**
 * The browser uses this height for parts it hasn't laid out. A text of 200 letters counts as 3
 * lines, so 3 * 28 + 12 = 96 pixels; an empty one takes only the gap of 12.
 */
const estimateHeight = (texts: string[]) =>
  texts.reduce((sum, text) => sum + Math.ceil(text.length / line.letters) * line.height + line.gap, 0)

/** The view of a document, which grows as its texts arrive. */
const buildOpenDocumentView = (page: Document) => {
  const element = (tag: string, className: string, ...children: (Node | string)[]) => {
    const made = page.createElement(tag)
    if (className) made.className = className
    made.append(...children)
    return made
  }
  const shell = element('section', 'odf-shell')
  return {
    view: element('div', 'odf-viewer', shell),
    shell,
    // A part goes into the last child of the shell, so the first batch has to begin a page. Later
    // batches without `beginsPage` continue that page.
    append({ beginsPage, texts }: OdfBlocks) {
      if (beginsPage) shell.append(element('article', 'odf-page'))
      const part = element('div', 'odf-part', ...texts.map(text => element('p', '', text)))
      part.style.setProperty('contain-intrinsic-size', `1px ${estimateHeight(texts)}px`)
      shell.lastChild!.appendChild(part)
    },
  }
}

/**
 * The error's own message is the English advice for whoever set up the viewer; the translated one
 * for the reader is attached to it.
 */
const refuseRtf = ({ options }: RenderContext): never => {
  const advice =
    'RTF support is opt-in. Run "paxel-cli add rtf --write", then "paxel-cli install --yes", to open this document.'
  throw attachErrorMessage(new Error(advice), translate(options, 'word.error.rtf'))
}

/** Shows the text of an OpenDocument package, its beginning as soon as it is read; RTF is refused. */
export const renderOpenDocument: FileRenderHandler = async (buffer, target, type, context) => {
  // An empty type counts as `odt`. RTF is refused before the target is touched, so there is
  // nothing to release.
  const kind = (type || 'odt').toLowerCase()
  if (kind === 'rtf') return refuseRtf(context)
  const page = target.ownerDocument
  const { view, shell, append } = buildOpenDocumentView(page)
  const style = page.createElement('style')
  style.textContent = openDocumentStyle
  view.setAttribute('aria-busy', 'true')
  target.replaceChildren(style, view)

  // A controller of its own lets both the caller's signal and unmounting stop the reading.
  const abort = new AbortController()
  const stop = () => abort.abort()
  const release = () => {
    stop()
    context.signal?.removeEventListener('abort', stop)
    context.registerExportAdapter(null)
    context.registerThumbnailAdapter(null)
    target.replaceChildren()
  }
  context.signal?.addEventListener('abort', stop)
  const showBreakOff = () => shell.append(createBreakOffNotice(target, context))

  // Replaced below by a promise for the end of the reading, which copies wait for.
  let whole = Promise.resolve()
  try {
    // Settles as soon as there is text to read, not at the end. Whatever resolves or rejects it
    // afterwards has no effect.
    await new Promise<void>((resolve, reject) => {
      let isReadable = false
      const reading = readBatches<OdfBlocks>({
        request: { type: 'read-odf', payload: { bytes: buffer, kind } },
        readHere: async () => (await import('../odf/read-blocks')).readOdfBlocks(buffer, kind),
        source: chooseWordWorker(target, context.options.docx),
        signal: abort.signal,
        take(blocks) {
          if (blocks.isCut) return void showBreakOff()
          append(blocks)
          // Batches without texts, such as an empty slide, are shown but don't count as a
          // beginning. A document with no text at all resolves when the reading ends.
          isReadable ||= blocks.texts.length > 0
          if (isReadable) resolve()
        },
      })
      const finish = () => view.removeAttribute('aria-busy')
      // Before any text shows, the error rejects and the view is taken down. After that `reject`
      // does nothing, so the notice tells the reader that the rest is lacking; an abort needs
      // none.
      reading.then(resolve, error => {
        reject(error)
        if (isReadable && !isAbortError(error)) showBreakOff()
      })
      // `finish` handles both outcomes, so `whole` doesn't reject after a failed reading. It is
      // attached after the handler above, so the notice already stands when `whole` settles.
      whole = reading.then(finish, finish)
    })
  } catch (error) {
    release()
    const key = failures[(error as Error).message as OdfFailure]
    // Errors that aren't in the table, aborts among them, go on unchanged.
    throw key ? new Error(translate(context.options, key)) : error
  }
  const looks = { pages: '.odf-page', parts: '.odf-part', frame: 'odf-frame' }
  context.registerExportAdapter({
    ...createCopyAdapter(async () => (await import('./sheet-export')).createSheetCopies(target, looks)),
    // The adapter is offered while texts may still be arriving, so a copy first waits for the
    // rest.
    beforeSnapshot: () => whole,
  })
  context.registerThumbnailAdapter({ getTarget: () => target.querySelector('.odf-page') ?? target })
  return { $el: target, unmount: release }
}
