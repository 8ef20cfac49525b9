import { PptError } from '../../binary/errors'
import type { PictReader, PictRectangle } from './pict-reader'

/** Ends a row of a region, and the region itself. */
const END = 32767

export const rectangleMarkup = ({ x, y, width, height }: PictRectangle) =>
  `x="${x}" y="${y}" width="${Math.max(0, width)}" height="${Math.max(0, height)}"`

/**
 * A QuickDraw region as `rect` elements. Its rows name the places where inside and outside change from that row on.
 * Throws when the markup grows beyond `maxLength`.
 */
export const readRegion = (reader: PictReader, maxLength: number) => {
  const start = reader.position
  const size = reader.u16()
  if (size < 10 || size % 2) throw new PptError('PICT_REGION', 'Invalid QuickDraw region size', start)
  const bounds = reader.rectangle()
  if (size === 10) return `<rect ${rectangleMarkup(bounds)}/>`

  const fault = (message: string) => new PptError('PICT_REGION', message, reader.position)
  const end = start + size
  const edges = new Set<number>()
  let markup = ''
  let top = bounds.y
  while (reader.position < end) {
    const y = reader.i16()
    if (y === END) {
      if (reader.position !== end) break
      return markup
    }
    if (y < top) throw fault('QuickDraw region rows are unordered')
    if (edges.size % 2) throw fault('QuickDraw region has unpaired scanline edges')
    if (y > top) {
      const sorted = Int16Array.from(edges).sort()
      for (let pair = 0; pair < sorted.length; pair += 2) {
        const [x, right] = [sorted[pair], sorted[pair + 1]]
        markup += `<rect ${rectangleMarkup({ x, y: top, width: right - x, height: y - top })}/>`
      }
      if (markup.length > maxLength) throw new PptError('LIMIT_ASSETS', 'PICT region exceeds the output budget')
      top = y
    }
    for (;;) {
      if (reader.position >= end) throw fault('QuickDraw region row is unterminated')
      const x = reader.i16()
      if (x === END) break
      if (!edges.delete(x)) edges.add(x)
    }
  }
  throw fault('QuickDraw region terminator is invalid')
}
