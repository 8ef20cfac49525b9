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
}

/**
 * Draws a page by itself, hands the canvas to `use` and empties it afterwards: a phone has room for few. Undefined where
 * there is no canvas to draw on.
 */
export const withPagePicture = async <Result>(
  { page, scale, rotation, document, fonts, signal }: PictureRequest,
  use: (canvas: HTMLCanvasElement) => Promise<Result> | Result,
): Promise<Result | undefined> => {
  const viewport = page.getViewport({
    scale: cssPixelsPerPoint * scale,
    rotation: displayedRotation(page.rotate, rotation),
  })
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.ceil(viewport.width))
  canvas.height = Math.max(1, Math.ceil(viewport.height))
  const canvasContext = canvas.getContext('2d')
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
    canvas.width = canvas.height = 0
    page.cleanup()
  }
}
