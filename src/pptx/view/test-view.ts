// Opens presentations in tests that run in a page.

import { expect, vi } from 'vitest'
import type { ExportAdapter, RenderContext, RenderedView, ThumbnailAdapter } from '../../viewer'
import { makeDeck, type TestDeck } from '../test-deck'
import { renderPresentation } from './presentation-view'

/**
 * Resolved against this module's own address, so the worker is found wherever the test page itself
 * is served from.
 */
const workerUrl = new URL('../worker/pptx.worker.ts', import.meta.url).href

export const options = { locale: 'en-US', presentation: { workerUrl, workerType: 'module' as const } }

interface Shown {
  target: HTMLElement
  scroller: HTMLElement
  view: RenderedView
  exported: ExportAdapter | null
  thumbnail: ThumbnailAdapter | null
}

/** Shows a deck in a box of its own that scrolls. */
export const open = async (deck: TestDeck, settings: { width?: number; signal?: AbortSignal } = {}): Promise<Shown> => {
  const scroller = document.createElement('div')
  scroller.style.cssText = `width:${settings.width ?? 500}px;height:600px;overflow:auto`
  const target = document.createElement('div')
  scroller.append(target)
  // The box joins the document before rendering starts, since an element outside it measures 0 in
  // width and height.
  document.body.append(scroller)
  // The cast covers fields that are filled later: `view` once rendering resolves, the adapters
  // when the renderer registers them. Until then they are undefined, not null.
  const shown = { target, scroller } as unknown as Shown
  const context = {
    filename: 'deck.pptx',
    options,
    signal: settings.signal,
    registerExportAdapter: (adapter: ExportAdapter | null) => void (shown.exported = adapter),
    registerThumbnailAdapter: (adapter: ThumbnailAdapter | null) => void (shown.thumbnail = adapter),
  } as unknown as RenderContext
  shown.view = await renderPresentation(makeDeck(deck), target, context)
  // Rendering may resolve while something in the target is still marked busy. A mark that outlasts
  // the wait makes `open` reject.
  await vi.waitFor(() => expect(target.querySelector('[aria-busy]')).toBeNull())
  return shown
}
