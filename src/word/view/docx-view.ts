// Shows OOXML documents: chooses how they are converted, and offers zoom, export and print of the pages.

import { type MessageKey, translate } from '../../locales'
import { attachErrorMessage, isAbortError, normalizeTheme, type RenderContext, type RenderedView } from '../../viewer'
import { isPackage } from '../input-kind'
import { createBreakOffNotice } from './break-off'
import { createCopyAdapter } from './copies'
import { attachDocxFitting } from './docx-fitting'
import { followInnerLinks } from './inner-links'
import { chooseWordWorker } from './word-worker'

export { shouldUseDocxWorker } from './word-worker'

/**
 * The type comes from `typeof import`, which is erased, so naming it here doesn't load the
 * converter.
 */
type Converter = typeof import('./docx-converter')

/**
 * The promise is kept rather than the module, so calls that overlap while the import is still
 * running share it.
 */
let loading: Promise<Converter> | undefined

/** Loads the converter once for the life of the page. */
export const loadDocxConverter = () => (loading ??= import('./docx-converter'))

/**
 * An explicit boolean wins over the theme. The theme `system` asks the window that the target
 * belongs to; without a window or `matchMedia` the answer is light.
 */
export const resolveDocxDarkMode = (target: HTMLElement, { options }: Pick<RenderContext, 'options'>) => {
  if (typeof options.docx?.darkMode === 'boolean') return options.docx.darkMode
  const theme = normalizeTheme(options.theme)
  const view = target.ownerDocument.defaultView
  return theme === 'system' ? (view?.matchMedia?.('(prefers-color-scheme: dark)').matches ?? false) : theme === 'dark'
}

/**
 * Either phase counts as a start, so `onStart` can be called more than once for one document and
 * has to bear that.
 */
const startPhases = ['render', 'done']

export const createDocxOptions = (
  target: HTMLElement,
  context: Pick<RenderContext, 'options'>,
  onStart: () => void,
  onFailure: () => void = () => {},
) => {
  const section = context.options.docx ?? {}
  const worker = chooseWordWorker(target, section)
  // An explicit size wins, even when `progressive` is false. Without one, `progressive: false`
  // gives a batch larger than any page count. Otherwise the value stays undefined and its key is
  // left out below, as is that of the timeout: these options are later spread over the converter's
  // defaults, where an undefined value would replace the default.
  const batchSize =
    (section.renderPageBatchSize as number | undefined) ??
    (section.progressive === false ? Number.MAX_SAFE_INTEGER : undefined)
  const timeout = section.workerTimeout
  return {
    ...worker,
    reviewMode: section.reviewMode ?? ('all' as const),
    breakPages: true,
    ignoreLastRenderedPageBreak: section.ignoreLastRenderedPageBreak ?? section.visualPagination !== true,
    externalLinkPolicy: section.externalLinkPolicy ?? ('block' as const),
    externalResourcePolicy: section.externalResourcePolicy ?? ('block' as const),
    darkMode: resolveDocxDarkMode(target, context),
    progress({ phase }: { phase: string }) {
      if (startPhases.includes(phase)) onStart()
      if (phase === 'failed') onFailure()
    },
    ...(batchSize !== undefined && { renderPageBatchSize: batchSize }),
    ...(timeout !== undefined && { workerTimeout: timeout }),
  }
}

/** Shows as pages what the converter reads. Of a document that it can't read, `failure` tells the reader. */
const renderWithConverter = async (
  buffer: ArrayBuffer,
  target: HTMLElement,
  context: RenderContext,
  failure: MessageKey,
): Promise<RenderedView> => {
  target.replaceChildren()

  // Filled by `start` and emptied by `release`: `splice(0)` takes the entries out, so a second
  // release has none to run again.
  const releases: (() => void)[] = []
  let hasStarted = false
  const start = () => {
    if (hasStarted) return
    hasStarted = true
    // The first pages already stand at their size while the rest arrives.
    releases.push(attachDocxFitting(target, context), followInnerLinks(target))
    context.onProgressiveRender?.()
  }
  /** A document whose first pages show already says where it breaks off. */
  const showBreakOff = () => target.querySelector('.docx-wrapper')?.append(createBreakOffNotice(target, context))
  const options = createDocxOptions(target, context, start, showBreakOff)
  const converter = await loadDocxConverter()
  // Serves a failed conversion as well as unmounting. Fitting and link handling end first, while
  // the elements they work on still stand.
  const release = () => {
    for (const end of releases.splice(0)) end()
    converter.disposeRenderedDocument(target)
    delete target.dataset.docxWorker
    delete target.dataset.docxDarkMode
    target.replaceChildren()
  }
  // Listened to only while the conversion runs; a later abort of the signal leaves the shown pages
  // alone.
  const abort = () => converter.disposeRenderedDocument(target)
  target.dataset.docxWorker = options.useWorker ? 'self' : 'false'
  target.dataset.docxDarkMode = String(options.darkMode)
  context.signal?.addEventListener('abort', abort)
  try {
    await converter.renderAsync(buffer, target, undefined, { ...converter.defaultOptions, ...options })
    // Does nothing if a phase was already reported. Otherwise fitting and links begin here, once
    // the conversion is through.
    start()
  } catch (error) {
    release()
    // An abort passes unchanged, so that callers can still recognise it. Other errors keep their
    // identity and gain a message for the reader.
    throw isAbortError(error) ? error : attachErrorMessage(error, translate(context.options, failure))
  } finally {
    context.signal?.removeEventListener('abort', abort)
  }

  context.registerExportAdapter({
    ...createCopyAdapter(async () => (await import('./docx-export')).createDocxCopies(buffer, target, options)),
    // A copy is made from the elements in the target, so pages that were put off have to be
    // completed before it is taken.
    beforeSnapshot: () => converter.completeRenderedDocument(target),
  })
  context.registerThumbnailAdapter({ getTarget: () => target.querySelector('.docx') ?? target })
  return {
    $el: target,
    unmount() {
      context.registerExportAdapter(null)
      context.registerThumbnailAdapter(null)
      release()
    },
  }
}

/** Shows a Word 2003 XML document, which is no package, as pages. */
export const renderWordMlDocument = (buffer: ArrayBuffer, target: HTMLElement, context: RenderContext) =>
  renderWithConverter(buffer, target, context, 'word.error.damaged')

/** Shows a DOCX package as pages. */
export const renderDocxDocument = async (buffer: ArrayBuffer, target: HTMLElement, context: RenderContext) => {
  const failure = 'word.error.invalidDocx'
  // The length is checked first, so a buffer of 3 bytes is refused without a look at its content.
  // Either way the target keeps what it showed, because nothing has been replaced yet.
  if (buffer.byteLength < 4 || !isPackage(new Uint8Array(buffer))) {
    throw new Error(translate(context.options, failure))
  }
  return renderWithConverter(buffer, target, context, failure)
}
