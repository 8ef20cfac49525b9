// Makes one colour of a PNG file (ISO/IEC 15948) transparent: a chunk says so, and the packed pixels stay as they are.

import { concatBytes, viewOf } from '../binary/binary'
import { pngChunk } from './raster'

/** Chunk types, as the four letters are stored. */
const [PLTE, IDAT, tRNS] = [0x504c5445, 0x49444154, 0x74524e53]
const [TRUE_COLOR, INDEXED] = [2, 3]

// Thousands of shapes may clear a colour of one damaged picture, so that each look at it must be short.
const mostColors = 256
/** Sound files have a few parts before their pixels. */
const mostParts = 100

/** The file with this colour transparent; undefined for one that has transparent parts already, or no plain colours. */
export const clearPngColor = (png: Uint8Array, color: readonly number[]) => {
  const view = viewOf(png)
  const [depth, colorType] = [png[24], png[25]]
  // The colour itself, two bytes for each channel, or the opacity of each colour in the palette.
  let data = colorType === TRUE_COLOR && depth === 8 ? color.flatMap(channel => [0, channel]) : undefined
  for (let at = 8, part = 0; part < mostParts && at + 12 <= png.length; at += 12 + view.getUint32(at), part++) {
    const type = view.getUint32(at + 4)
    if (type === tRNS) return undefined
    if (type === PLTE && colorType === INDEXED) {
      const palette = png.subarray(at + 8, at + 8 + Math.min(view.getUint32(at), 3 * mostColors))
      const isClear = (entry: number) => color.every((channel, index) => palette[entry * 3 + index] === channel)
      data = Array.from({ length: palette.length / 3 }, (_, entry) => (isClear(entry) ? 0 : 255))
    }
    if (type === IDAT) return data && concatBytes(png.subarray(0, at), pngChunk('tRNS', data), png.subarray(at))
  }
  return undefined
}
