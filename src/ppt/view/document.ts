// A parsed presentation that draws its slides on any canvas.

import { PptError } from '../../codecs/binary/errors'
import type { PptPresentation } from '../model/types'
import { renderSlide } from '../render/svg'
import { createFontParts } from './font-parts'
import { createPictureParts } from './picture-parts'
import {
  type DrawOptions,
  decodeSlide,
  empty,
  measurePicture,
  paint,
  type SlideBitmapInfo,
  type SlideCanvas,
  waitForFonts,
  waitForInnerPictures,
} from './slide-picture'

/** "pending": never drawn. "released": its picture was given back. Stands in `data-render-state` of a canvas. */
type RenderState = 'pending' | 'rendering' | 'rendered' | 'error' | 'released' | 'closed'

export const setRenderState = (canvas: SlideCanvas, state: RenderState) => {
  if ('dataset' in canvas) canvas.dataset.renderState = state
}

export type RuntimeMode = 'worker' | 'direct'

/** No pictures are kept but on the canvases, so most of it is always 0. */
export interface RenderCacheStats {
  enabled: false
  available: false
  disabledReason: string
  entries: number
  bytes: number
  maxBytes: number
  maxEntries: number
  maxEntryBytes: number
  hits: number
  misses: number
  writes: number
  nativeRenders: number
  /** Finished draws, and those that a newer request overtook. */
  svgRenders: number
  cancellations: number
  /** Canvases that were drawn on, and those that hold a picture. */
  attachedCanvases: number
  activeCanvases: number
  wasmMemoryBytes: number
}

export const noStats = (): RenderCacheStats => ({
  enabled: false,
  available: false,
  disabledReason: 'This renderer keeps no persistent raster cache.',
  entries: 0,
  bytes: 0,
  maxBytes: 0,
  maxEntries: 0,
  maxEntryBytes: 0,
  hits: 0,
  misses: 0,
  writes: 0,
  nativeRenders: 0,
  svgRenders: 0,
  cancellations: 0,
  attachedCanvases: 0,
  activeCanvases: 0,
  wasmMemoryBytes: 0,
})

export const closedError = () => new PptError('DOCUMENT_CLOSED', 'The presentation has been closed')

/** Counts the documents of the page. */
let documents = 0

export const createPptDocument = (model: PptPresentation, mode: RuntimeMode, onClose: () => void) => {
  const documentId = `slidor-document-${++documents}`
  const slideCount = model.slides.length
  const { width, height } = model.size
  /** For each canvas, what it was asked to show last. A slide that is drawn again at another size needs no new markup. */
  const requests = new Map<SlideCanvas, { index: number; picture?: Promise<CanvasImageSource> }>()
  const pictures = createPictureParts(model.size, globalThis.document)
  const withFonts = createFontParts(globalThis.document)
  let closed = false
  let svgRenders = 0
  let cancellations = 0

  const makePicture = async (index: number, page: Document | undefined) => {
    await waitForFonts(page)
    if (closed) throw closedError()
    const html = await withFonts(
      textMeasurer =>
        renderSlide(model, index, {
          textLayout: 'measured',
          // HTML within the picture would keep its pixels from being read.
          textOutput: 'svg',
          textMeasurer,
          mediaControls: false,
          assetUrl: pictures.placeholderOf,
        }).html,
    )
    const slide = await decodeSlide(await pictures.assemble(html), page)
    if (html.includes('<image')) await waitForInnerPictures(slide)
    return slide
  }

  const draw = async (index: number, canvas: SlideCanvas, options: DrawOptions = {}): Promise<SlideBitmapInfo> => {
    if (closed) throw closedError()
    const page = 'ownerDocument' in canvas ? canvas.ownerDocument : globalThis.document
    const info = measurePicture(model, index, options, page?.defaultView?.devicePixelRatio)
    const before = requests.get(canvas)
    const request = {
      index,
      picture: (before?.index === index && before.picture) || makePicture(index, page),
    }
    requests.set(canvas, request)
    const isStale = () => requests.get(canvas) !== request
    const giveUp = (): SlideBitmapInfo => {
      cancellations++
      return { ...info, cancelled: true }
    }
    try {
      const image = await request.picture
      if (isStale()) return giveUp()
      paint(canvas, image, info)
    } catch (error) {
      if (isStale()) return giveUp()
      requests.set(canvas, { index }) // The next request tries anew.
      setRenderState(canvas, 'error')
      throw error
    }
    svgRenders++
    if ('style' in canvas) {
      canvas.style.width = `${info.logicalWidth * info.scale}px`
      canvas.style.height = `${info.logicalHeight * info.scale}px`
    }
    setRenderState(canvas, 'rendered')
    return info
  }

  const release = (canvas: SlideCanvas, state: RenderState) => {
    requests.delete(canvas)
    empty(canvas)
    setRenderState(canvas, state)
  }

  return {
    mode,
    /** Unique within the page. */
    documentId,
    slideCount,
    width,
    height,
    model,
    get closed() {
      return closed
    },
    /** Draws a slide. Of several requests for one canvas the newest shows; the others are answered as cancelled. */
    renderSlide: draw,
    /** Gives back the pictures of a slide; whether there was any. */
    async releaseSlide(index: number) {
      const canvases = [...requests].filter(([, request]) => request.index === index)
      for (const [canvas] of canvases) release(canvas, 'released')
      return canvases.length > 0
    },
    async cacheStats(): Promise<RenderCacheStats> {
      const canvases = [...requests.keys()]
      const activeCanvases = canvases.filter(({ width, height }) => width > 1 && height > 1).length
      return { ...noStats(), svgRenders, cancellations, attachedCanvases: canvases.length, activeCanvases }
    },
    /** Frees the parsed file too, whoever still holds the document. */
    async close() {
      if (closed) return
      closed = true
      for (const canvas of [...requests.keys()]) release(canvas, 'closed')
      pictures.clear()
      model.assets = []
      model.slides = []
      model.masters = []
      model.fonts = []
      Reflect.deleteProperty(model, 'extras')
      onClose()
    },
  }
}

export type PptDocument = ReturnType<typeof createPptDocument>
