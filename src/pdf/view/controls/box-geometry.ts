// Where a marked box lies on its page, in whatever units it was given.

import type { PdfBox } from '../../../viewer'

/** A rectangle in parts of the page, from its top left. */
export interface PageRect {
  x: number
  y: number
  width: number
  height: number
}

const isPositive = (value: number | undefined): value is number => value !== undefined && value > 0

/** The box on an unturned page; undefined where nothing of it can be shown. `pageBox` is the page in points. */
export const normalizePdfBox = (box: PdfBox, pageBox: PageRect): PageRect | undefined => {
  const { unit = 'pdf-point', sourceWidth, sourceHeight } = box
  const isSized = [box.width, box.height, pageBox.width, pageBox.height].every(isPositive)
  if (!Number.isFinite(box.x) || !Number.isFinite(box.y) || !isSized) return undefined
  let { x, y } = box
  let size: { width: number; height: number } = pageBox
  if (unit === 'percent') size = { width: 100, height: 100 }
  else if (unit === 'pixel') {
    if (!isPositive(sourceWidth) || !isPositive(sourceHeight)) return undefined
    size = { width: sourceWidth, height: sourceHeight }
  } else {
    x -= pageBox.x
    y -= pageBox.y
  }
  const width = box.width / size.width
  const height = box.height / size.height
  const fromBottom = (box.origin ?? (unit === 'pdf-point' ? 'bottom-left' : 'top-left')) === 'bottom-left'
  const left = x / size.width
  const top = fromBottom ? 1 - y / size.height - height : y / size.height
  const within = (value: number) => Math.min(Math.max(value, 0), 1)
  const rect = { x: within(left), y: within(top), width: 0, height: 0 }
  rect.width = within(left + width) - rect.x
  rect.height = within(top + height) - rect.y
  return rect.width > 0 && rect.height > 0 ? rect : undefined
}

/** The same part of a page that is shown turned clockwise by quarter turns. */
export const rotatePageRect = ({ x, y, width, height }: PageRect, rotation: number): PageRect => {
  switch (rotation) {
    case 90:
      return { x: 1 - y - height, y: x, width: height, height: width }
    case 180:
      return { x: 1 - x - width, y: 1 - y - height, width, height }
    case 270:
      return { x: y, y: 1 - x - width, width: height, height: width }
    default:
      return { x, y, width, height }
  }
}
