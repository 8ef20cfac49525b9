// Bitmaps of a metafile, embedded in its SVG.

import { PptError } from '../../binary/errors'
import {
  IDENTITY_MATRIX,
  type Matrix,
  type MetafileContext,
  mapPoint,
  mapVector,
  type Rectangle,
} from './vector-context'
import { addNode, numberCss, preciseNumber, requireOutput } from './vector-svg'

export interface RasterImage {
  /** A whole image file. */
  bytes: Uint8Array
  mime: 'image/bmp' | 'image/png' | 'image/jpeg'
  width: number
  height: number
}

const inverse = ({ m11, m12, m21, m22, dx, dy }: Matrix): Matrix => {
  const determinant = m11 * m22 - m12 * m21
  if (![m11, m12, m21, m22, dx, dy, determinant].every(Number.isFinite) || !determinant) {
    throw new PptError('METAFILE_BITMAP_TRANSFORM', 'Invalid or singular source bitmap transform')
  }
  return {
    m11: m22 / determinant,
    m12: -m12 / determinant,
    m21: -m21 / determinant,
    m22: m11 / determinant,
    dx: (m21 * dy - m22 * dx) / determinant,
    dy: (m12 * dx - m11 * dy) / determinant,
  }
}

/** How a picture mixes with what lies under it. */
export type BlendMode = 'multiply' | 'screen'

interface Drawing {
  transform?: Matrix
  opacity?: number
  blend?: BlendMode
}

/**
 * Draws the part of an image that `source` cuts out, after `transform`, over a logical rectangle. Sides of either
 * rectangle that run backwards mirror the image.
 */
export const addRasterImage = (
  context: MetafileContext,
  destination: Rectangle,
  image: RasterImage,
  source: Rectangle,
  { transform = IDENTITY_MATRIX, opacity = 1, blend }: Drawing = {},
) => {
  const sourceWidth = source.right - source.left
  const sourceHeight = source.bottom - source.top
  const width = destination.right - destination.left
  const height = destination.bottom - destination.top
  if (!sourceWidth || !sourceHeight || !width || !height || !opacity) return

  // Pixels of the image in the unit square that stands for the source rectangle.
  const pixel = inverse(transform)
  const sampling = [
    pixel.m11 / sourceWidth,
    pixel.m12 / sourceHeight,
    pixel.m21 / sourceWidth,
    pixel.m22 / sourceHeight,
    (pixel.dx - source.left) / sourceWidth,
    (pixel.dy - source.top) / sourceHeight,
  ]
  const origin = mapPoint(context, { x: destination.left, y: destination.top })
  const along = mapVector(context, { x: width, y: 0 })
  const down = mapVector(context, { x: 0, y: height })
  const placing = [along.x, along.y, down.x, down.y, origin.x, origin.y]

  const estimate = Math.ceil(image.bytes.length / 3) * 4 + 700
  requireOutput(context, estimate, 'Metafile bitmap exceeds the remaining SVG output budget')
  addNode(
    context,
    `<g transform="matrix(${placing.map(numberCss).join(' ')})"${opacity < 1 ? ` opacity="${opacity}"` : ''}` +
      `${blend ? ` style="mix-blend-mode:${blend}"` : ''}>` +
      '<svg x="0" y="0" width="1" height="1" viewBox="0 0 1 1" preserveAspectRatio="none" overflow="hidden">' +
      `<image x="0" y="0" width="${image.width}" height="${image.height}"` +
      ` transform="matrix(${sampling.map(preciseNumber).join(' ')})"` +
      ` xlink:href="data:${image.mime};base64,`,
    image.bytes,
    '" preserveAspectRatio="none"/></svg></g>',
  )
}
