// How a presentation leaves the viewer: on paper, as markup, and as a picture of itself. Its pages hold pictures only near
// the visible part, so every copy draws the slides anew, from the file.

import { PptError } from '../../codecs/binary/errors'
import { encodeCanvas, encodePagePicture } from '../../codecs/pictures/page-picture'
import { type ExportAdapter, printPageCss, type ThumbnailAdapter, waitForPaint } from '../../viewer'
import type { PptRuntime } from './runtime'

const pictureScale = 1.5
/** After so many slides the page may paint. */
const slidesAtOnce = 4

export interface SlidePictureSource {
  bytes: ArrayBuffer
  /** Of every slide. */
  size: { width: number; height: number }
  view: Window
  /** Makes a runtime for one copy. */
  createRuntime(): Promise<PptRuntime>
  /** Throws when the presentation is not shown any more. */
  checkWanted(): void
}

/** Draws slides one after the other, by default all, and gives the picture that `encode` makes of each. */
const drawSlides = async <Picture>(
  { bytes, view, createRuntime, checkWanted }: SlidePictureSource,
  encode: (canvas: HTMLCanvasElement) => Promise<Picture>,
  indexes?: number[],
) => {
  checkWanted()
  const runtime = await createRuntime()
  try {
    const slides = await runtime.open(bytes)
    const pictures: Picture[] = []
    for (const index of indexes ?? Array(slides.slideCount).keys()) {
      if (pictures.length && pictures.length % slidesAtOnce === 0) await waitForPaint(view)
      checkWanted()
      const canvas = view.document.createElement('canvas')
      canvas.getContext('2d', { willReadFrequently: true })
      try {
        await slides.renderSlide(index, canvas, { scale: pictureScale, pixelRatio: 1 })
        checkWanted()
        pictures.push(await encode(canvas))
      } finally {
        await slides.releaseSlide(index)
      }
    }
    return pictures
  } finally {
    await runtime.close()
  }
}

export const createPptExportAdapter = (source: SlidePictureSource, pages: Element[]): ExportAdapter => ({
  includeDocumentStyles: false,
  printStyle: printPageCss({ selector: '.ppt-binary-page', ...source.size }),
  beforeSnapshot: () => waitForPaint(source.view),
  getPrintMaskPages: () => pages,
  async toHtml({ mode, createUrl }) {
    const pictures = await drawSlides(source, async canvas => {
      const picture = await encodePagePicture(canvas, mode)
      if (!picture) throw new PptError('CANVAS_UNAVAILABLE', 'The browser could not make a picture of a slide')
      return picture
    })
    const style = `max-width:${source.size.width}px;margin:0 auto 18px`
    const slides = pictures.map(
      (picture, index) =>
        `<section class="ppt-binary-page" data-viewer-print-page-index="${index}" style="${style}"><img src="${createUrl(picture)}" alt="Slide ${index + 1}" style="display:block;width:100%"></section>`,
    )
    return `<div class="ppt-binary-shell"><div class="ppt-binary-slides">${slides.join('')}</div></div>`
  },
})

/** The first slide; null where there is none, or the browser can't make a picture of it. */
export const createPptThumbnailAdapter = (source: SlidePictureSource, pages: Element[]): ThumbnailAdapter => ({
  captureSource: 'rendered',
  capture: async () => (pages.length ? (await drawSlides(source, encodeCanvas, [0]))[0] : null),
  getTarget: () => pages[0] ?? null,
})
