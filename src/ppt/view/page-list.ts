// A presentation as a column of pages, one canvas each. Only pages near the visible part hold a picture.

import { PptError } from '../../codecs/binary/errors'
import { waitForFrame } from '../../viewer'
import { closedError, type PptDocument, setRenderState } from './document'
import { type DrawOptions, positive, type SlideBitmapInfo } from './slide-picture'

export interface PptMountOptions extends DrawOptions {
  /** False adds the pages to the target, which else holds nothing but them. */
  replace?: boolean
  className?: string
  /** False draws every page at once and keeps them all. */
  virtualize?: boolean
  /** How far beyond the visible part pages are drawn, as an observer's margin. */
  rootMargin?: string
  /** Milliseconds after which a page out of range gives its picture back. */
  releaseDelayMs?: number
  /** What scrolls the pages; by default the window. */
  scrollRoot?: Element | null
}

const listStyle =
  'display:grid;justify-items:center;align-content:start;gap:16px;padding:20px;box-sizing:border-box;background:#e5e7eb'

const createPage = (owner: Document, { width, height }: PptDocument, scale: number, index: number) => {
  const canvas = owner.createElement('canvas')
  canvas.width = canvas.height = 1
  canvas.dataset.slideIndex = String(index)
  canvas.setAttribute('role', 'img')
  canvas.setAttribute('aria-label', `Slide ${index + 1}`)
  canvas.style.cssText = 'display:block;width:100%;height:100%'
  setRenderState(canvas, 'pending')
  const page = owner.createElement('div')
  page.style.cssText = `position:relative;flex-shrink:0;width:${width * scale}px;height:${height * scale}px;background:#fff`
  page.append(canvas)
  return { page, canvas }
}

/** Puts the pages of a document into an element. Drawing begins with `start`; `onClose` follows the document's end. */
export const createPageList = (
  document: PptDocument,
  target: Element,
  options: PptMountOptions,
  onClose: () => void,
) => {
  const owner = target.ownerDocument
  const view = owner.defaultView as (Window & typeof globalThis) | null
  const { scrollRoot = null, releaseDelayMs = 1200, rootMargin = '150% 0px' } = options
  const virtualized = options.virtualize !== false && typeof view?.IntersectionObserver === 'function'
  const scale = positive(options.scale, 1)
  const root = owner.createElement('div')
  root.className = options.className ?? 'slidor-pages'
  root.style.cssText = listStyle
  const pages = document.model.slides.map((_, index) => createPage(owner, document, scale, index))
  const canvases = pages.map(({ canvas }) => canvas)
  root.append(...pages.map(({ page }) => page))
  if (options.replace === false) target.append(root)
  else target.replaceChildren(root)

  let closed = false
  let observer: IntersectionObserver | undefined
  const releases = new Map<number, ReturnType<typeof setTimeout>>()
  const keep = (index: number) => {
    clearTimeout(releases.get(index))
    releases.delete(index)
  }

  /** Slides in range that wait for their turn. */
  const waiting = new Set<number>()

  const renderSlide = async (index: number): Promise<SlideBitmapInfo> => {
    if (closed || document.closed) throw closedError()
    const canvas = canvases[index]
    if (!canvas) throw new PptError('SLIDE_INDEX', 'Slide is outside the presentation')
    keep(index)
    waiting.delete(index)
    setRenderState(canvas, 'rendering')
    try {
      return await document.renderSlide(index, canvas, options)
    } catch (error) {
      // A request that was refused from the start leaves the canvas alone; as "rendering" it would never be drawn again.
      setRenderState(canvas, 'error')
      throw error
    }
  }

  // --- Pages in range are drawn one after the other, so that scrolling gets its frames; what is seen comes first. ---

  let drawing = false

  const takeNearest = () => {
    const { top, bottom } = scrollRoot?.getBoundingClientRect() ?? { top: 0, bottom: view!.innerHeight }
    const distance = (index: number) => {
      const page = canvases[index].getBoundingClientRect()
      return Math.abs(page.top + page.bottom - top - bottom)
    }
    const [nearest] = [...waiting].sort((one, other) => distance(one) - distance(other))
    waiting.delete(nearest!)
    return nearest!
  }
  const drawWaiting = async () => {
    if (drawing) return
    drawing = true
    while (waiting.size && !closed) {
      // Its state tells of a failure.
      await renderSlide(takeNearest()).catch(() => {})
      await waitForFrame(view!)
    }
    drawing = false
  }

  const follow = (entries: IntersectionObserverEntry[]) => {
    for (const { target: canvas, isIntersecting } of entries) {
      const { slideIndex, renderState } = (canvas as HTMLCanvasElement).dataset
      const index = Number(slideIndex)
      keep(index)
      if (isIntersecting) {
        if (renderState !== 'rendered' && renderState !== 'rendering') waiting.add(index)
        continue
      }
      waiting.delete(index)
      const release = () => void document.releaseSlide(index)
      releases.set(index, setTimeout(release, Math.max(0, releaseDelayMs)))
    }
    void drawWaiting()
  }

  return {
    document,
    root,
    canvases,
    virtualized,
    /** Draws the first page, and from then on those in range; all of them where nothing tells which these are. */
    async start() {
      if (!virtualized) {
        for (const index of canvases.keys()) await renderSlide(index)
        return
      }
      if (canvases.length) await renderSlide(0)
      if (closed) throw closedError()
      observer = new view!.IntersectionObserver(follow, { root: scrollRoot, rootMargin })
      for (const canvas of canvases) observer.observe(canvas)
    },
    renderSlide,
    cacheStats: () => document.cacheStats(),
    /** Closes the document too. */
    async close() {
      if (closed) return
      closed = true
      observer?.disconnect()
      for (const index of [...releases.keys()]) keep(index)
      await document.close()
      root.remove()
      onClose()
    },
  }
}

export type PptMount = Omit<ReturnType<typeof createPageList>, 'start'>
