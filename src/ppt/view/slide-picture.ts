// From a slide's markup to pixels: how large a picture of it is, and how it gets onto a canvas.

import { PptError } from '../../codecs/binary/errors'
import type { PptPresentation } from '../model/types'

export type SlideCanvas = HTMLCanvasElement | OffscreenCanvas

export interface DrawOptions {
  /** CSS pixels for each pixel of the slide; by default 1. */
  scale?: number | null
  /** Pixels of the picture for each CSS pixel; by default as the screen has them. */
  pixelRatio?: number | null
}

export interface SlideBitmapInfo {
  slideIndex: number
  /** Of the picture. */
  width: number
  height: number
  /** Of the slide. */
  logicalWidth: number
  logicalHeight: number
  scale: number
  pixelRatio: number
  source: 'svg'
  /** A newer request took the canvas; it shows nothing of this one. */
  cancelled?: true
}

const largestSide = 32_768
const largestArea = 64 * 1024 * 1024
/** In milliseconds. */
const patience = 250

/** Waits for what a web view may never finish while the host hides it; undefined when it takes too long. */
export const waitPatiently = <Result>(ready: Promise<Result> | undefined, limit = patience) =>
  Promise.race([ready, new Promise<undefined>(resolve => setTimeout(resolve, limit))])

/** Text is measured with the page's fonts. */
export const waitForFonts = (page: Document | undefined) => waitPatiently(page?.fonts?.ready)

/** The value or its default, if that is a number to scale by. */
export const positive = (value: number | null | undefined, fallback: number) => {
  const number = value ?? fallback
  if (!Number.isFinite(number) || number <= 0) {
    throw new PptError('RENDER_SCALE', 'Render scale and pixel ratio must be finite and positive')
  }
  return number
}

export const measurePicture = (
  { slides }: PptPresentation,
  index: number,
  options: DrawOptions = {},
  screenRatio = 1,
): SlideBitmapInfo => {
  const slide = slides[index]
  if (!slide) throw new PptError('SLIDE_INDEX', `Slide index ${index} is outside the presentation`)
  const scale = positive(options.scale, 1)
  const pixelRatio = positive(options.pixelRatio, screenRatio)
  const [width, height] = [slide.size.width, slide.size.height].map(side =>
    Math.max(1, Math.ceil(side * scale * pixelRatio)),
  )
  if (!(width <= largestSide && height <= largestSide && width * height <= largestArea)) {
    throw new PptError('RENDER_LIMIT', 'Requested slide bitmap exceeds the 64-megapixel render limit')
  }
  const { width: logicalWidth, height: logicalHeight } = slide.size
  return { slideIndex: index, width, height, logicalWidth, logicalHeight, scale, pixelRatio, source: 'svg' }
}

const loadPicture = async (picture: Blob, page: Document) => {
  const url = URL.createObjectURL(picture)
  const image = page.createElement('img')
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = () => reject(new PptError('SVG_DECODE', 'The browser could not decode the rendered slide'))
      image.src = url
    })
    return image
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** Makes markup a picture that can be drawn at any size; without a page where the platform can. */
export const decodeSlide = async (markup: Blob, page: Document | undefined): Promise<CanvasImageSource> => {
  if (page) return loadPicture(markup, page)
  if (typeof createImageBitmap === 'function') return createImageBitmap(markup)
  throw new PptError('CANVAS_UNAVAILABLE', 'Canvas snapshots require a browser image decoder')
}

/** Some web views call a slide loaded before the pictures in it can be drawn. */
export const waitForInnerPictures = async (slide: CanvasImageSource) => {
  if ('decode' in slide) await waitPatiently(slide.decode().catch(() => {}))
}

export const paint = (canvas: SlideCanvas, image: CanvasImageSource, { width, height }: SlideBitmapInfo) => {
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d') as CanvasRenderingContext2D | null
  if (!context) throw new PptError('CANVAS_UNAVAILABLE', 'A two-dimensional Canvas context is unavailable')
  // Backgrounds may let through what is behind them: paper.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  context.drawImage(image, 0, 0, width, height)
}

/** Gives the picture of a canvas back. */
export const empty = (canvas: SlideCanvas) => {
  canvas.width = canvas.height = 1
}
