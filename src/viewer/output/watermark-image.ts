// The picture of a watermark, which has to lie within the watermark itself: as part of a style, that could load none.

import type { ViewerOptions, WatermarkOptions } from '../contract'
import { drawAsPng, isSmallPicture } from './picture-data'

type Watermark = ViewerOptions['watermark']

const carried = new Map<string, Promise<string>>()

const loadImage = async (image: string, page: Document) => {
  if (/^data:/i.test(image)) return drawAsPng(image, page)
  const response = await fetch(image)
  if (!response.ok) throw new Error(`The watermark’s picture can’t be loaded (${response.status}).`)
  const url = URL.createObjectURL(await response.blob())
  try {
    return await drawAsPng(url, page)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** The watermark with its picture in it: as part of a style, it could load none. */
export const carryWatermarkImage = async (watermark: Watermark, page: Document): Promise<Watermark> => {
  const { image } = (watermark || {}) as WatermarkOptions
  if (typeof image !== 'string' || !image || isSmallPicture(image)) return watermark
  if (!carried.has(image)) carried.set(image, loadImage(image, page))
  try {
    return { ...(watermark as WatermarkOptions), image: await carried.get(image)! }
  } catch (error) {
    carried.delete(image)
    console.warn('Watermark picture:', error)
    return watermark
  }
}
