import type { PageFonts } from './fonts/page-fonts'
import { cssPixelsPerPoint, type PDFPageProxy } from './kit/kit'
import { displayedRotation } from './place/geometry'

/** The size of a page on screen at scale 1, as turned by the document and by the reader. */
export const measurePdfPage = (page: PDFPageProxy, rotation: number) => {
  const { width, height } = page.getViewport({
    scale: cssPixelsPerPoint,
    rotation: displayedRotation(page.rotate, rotation),
  })
  return { width, height }
}

interface PictureRequest {
  page: PDFPageProxy
  /** 1: as large as on screen at scale 1. */
  scale: number
  rotation: number
  document: Document
  fonts: PageFonts
  signal?: AbortSignal
  /** Used for one picture after the other: making room for each takes longer than drawing it. The caller empties it. */
  canvas?: HTMLCanvasElement
}

/**
 * Draws a page by itself, hands the canvas to `use` and empties it afterwards: a phone has room for few. Undefined where
 * there is no canvas to draw on.
 */
export const withPagePicture = async <Result>(
  request: PictureRequest,
  use: (canvas: HTMLCanvasElement) => Promise<Result> | Result,
): Promise<Result | undefined> => {
  const { page, scale, rotation, document, fonts, signal, canvas = document.createElement('canvas') } = request
  const viewport = page.getViewport({
    scale: cssPixelsPerPoint * scale,
    rotation: displayedRotation(page.rotate, rotation),
  })
  const [width, height] = [Math.max(1, Math.ceil(viewport.width)), Math.max(1, Math.ceil(viewport.height))]
  // A canvas that gets its size again gets new room too.
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  const canvasContext = canvas.getContext('2d', { alpha: false, willReadFrequently: true })
  if (!canvasContext) return undefined
  let task: ReturnType<PDFPageProxy['render']> | undefined
  const draw = () => {
    task = page.render({ canvas, canvasContext, viewport })
    return task.promise
  }
  const cancel = () => task?.cancel()
  signal?.addEventListener('abort', cancel)
  try {
    await draw()
    if ((await fonts.complete(page)) && !signal?.aborted) await draw()
    return await use(canvas)
  } finally {
    signal?.removeEventListener('abort', cancel)
    if (!request.canvas) canvas.width = canvas.height = 0
    page.cleanup()
  }
}
