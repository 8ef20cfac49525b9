// Shows markup as white A4 sheets that scale to the view. It comes in portions, so that the page never stands still.

import { isAbortError, type RenderContext, type RenderedView, sanitizeDocPageHtml } from '../../viewer'
import type { MarkupPortion } from '../model'
import { patience } from './batches'
import { createBreakOffNotice } from './break-off'
import { createCopyAdapter } from './copies'
import { createFileLinks } from './file-links'
import { followInnerLinks } from './inner-links'
import { attachPageScaler } from './page-scaler'
import { darkSheetStyle, sheetZoomStyle, stageStyle } from './sheet-style'
import { createSheets } from './sheets'

/** Where copies find the pages. */
const looks = { pages: '.zelvo-page > .zelvo-root', parts: '.zelvo-part', frame: 'zelvo-page' }

const a4 = { width: 794, height: 1123 }

/** A document as markup, and the styles that belong to it. */
export interface WordHtml {
  css: string
  /** Whether its colours were chosen for white paper, which then stays white in a dark theme. */
  needsWhitePaper?: boolean
  /** Hands over every portion in order, each once the one before was taken. Rejects when the document is damaged. */
  read(take: (portion: MarkupPortion) => Promise<void>, signal: AbortSignal): Promise<void>
}

const attachScaler = (target: HTMLElement) =>
  attachPageScaler(target, {
    name: 'doc',
    className: 'zelvo-zoom-viewer',
    css: sheetZoomStyle,
    sideRoom: 48,
    fillsWidth: false,
    measure: page => ({
      width: page.offsetWidth || a4.width,
      height: Math.max(page.scrollHeight, page.offsetHeight, a4.height),
    }),
  })

/** Cleans portions of a document's markup and puts them on sheets. */
const createWriter = (target: HTMLElement, { css, needsWhitePaper }: WordHtml) => {
  const page = target.ownerDocument
  const view = page.defaultView
  if (!view) throw new Error('The DOC target must belong to a browser document')
  const style = page.createElement('style')
  style.dataset.zelvo = ''
  style.textContent = `${stageStyle}\n${needsWhitePaper ? '' : darkSheetStyle}\n${css}`
  const sheets = createSheets(page)
  target.replaceChildren(style, sheets.stage)
  const scaler = attachScaler(target)
  const links = createFileLinks()
  const stopFollowing = followInnerLinks(target)
  let isReadable = false
  return {
    ...sheets,
    async append({ html, files }: MarkupPortion) {
      const content = sanitizeDocPageHtml(html, view)
      links.place(content, files)
      isReadable ||= content.textContent!.trim() !== '' || content.querySelector('img, table') !== null
      const hasRoom = await sheets.append(content)
      scaler.setPages([...sheets.pages])
      return hasRoom
    },
    /** Whether there is something to read yet. */
    isReadable: () => isReadable,
    release() {
      stopFollowing()
      scaler.detach()
      links.release()
      target.replaceChildren()
    },
  }
}

/** Some hundred pages without anything to read: then the reader sees these. */
const mostEmptyPortions = 20

/**
 * Shows a document as sheets, with their zoom, export and print. Resolves once there is something to read; the rest may
 * follow. Rejects, with nothing left behind, when nothing can be read.
 */
export const mountWordDocument = async (
  html: WordHtml,
  target: HTMLElement,
  context: RenderContext,
): Promise<RenderedView> => {
  const writer = createWriter(target, html)
  const abort = new AbortController()
  const stop = () => abort.abort()
  context.signal?.addEventListener('abort', stop)
  if (context.signal?.aborted) stop()
  const release = () => {
    stop()
    context.signal?.removeEventListener('abort', stop)
    writer.release()
  }
  const showBreakOff = () => writer.stage.append(createBreakOffNotice(target, context))

  let isReadable = false
  let isFull = false
  let emptyPortions = 0
  let whole = Promise.resolve()
  try {
    await new Promise<void>((resolve, reject) => {
      const take = async (portion: MarkupPortion) => {
        if (isFull) return
        isFull = !(await writer.append(portion)) || portion.isCut === true
        if (isFull) showBreakOff()
        if (isReadable || (!writer.isReadable() && ++emptyPortions < mostEmptyPortions)) return
        isReadable = true
        context.onProgressiveRender?.()
        setTimeout(resolve, patience)
      }
      whole = html.read(take, abort.signal).then(writer.finish)
      whole.then(resolve, error => {
        if (!isReadable || isAbortError(error)) return reject(error)
        showBreakOff()
        resolve()
      })
    })
  } catch (error) {
    release()
    throw error
  }

  // What is missing at the end of a damaged document is missing in its copies too.
  const end = whole.catch(() => {})
  context.registerExportAdapter({
    ...createCopyAdapter(async () => (await import('./sheet-export')).createSheetCopies(target, looks)),
    beforeSnapshot: () => end,
  })
  context.registerThumbnailAdapter({ getTarget: () => target.querySelector('.zelvo-page') ?? target })
  return {
    $el: target,
    unmount() {
      context.registerExportAdapter(null)
      context.registerThumbnailAdapter(null)
      release()
    },
  }
}
