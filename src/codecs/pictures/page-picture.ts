// Pictures of drawn pages, as small as they get without a loss that anybody sees.

import { PNG_SIGNATURE, pngChunk } from './raster'

const mostColors = 256
const photoQuality = 0.9

/** The rows of a PNG with a byte for each pixel, the number of its colour; undefined when there are too many colours. */
const numberColors = ({ data, width, height }: ImageData) => {
  const pixels = new Uint32Array(data.buffer)
  const rows = new Uint8Array((width + 1) * height) // Each begins with its filter: none.
  const numbers = new Map<number, number>()
  const palette: number[] = []
  let last: number | undefined
  let number = 0
  for (let from = 0, to = 0; from < pixels.length; from++) {
    if (from % width === 0) to++
    if (pixels[from] !== last) {
      last = pixels[from]
      const known = numbers.get(last)
      number = known ?? numbers.size
      if (number === mostColors) return undefined
      if (known === undefined) {
        numbers.set(last, number)
        palette.push(...data.subarray(from * 4, from * 4 + 3))
      }
    }
    rows[to++] = number
  }
  return { rows, palette }
}

/** In one go: handed on in pieces, as from a blob, the same takes five times as long. */
const deflate = async (bytes: BufferSource) => {
  const { readable, writable } = new CompressionStream('deflate')
  const result = new Response(readable).arrayBuffer()
  const writer = writable.getWriter()
  await Promise.all([writer.write(bytes), writer.close()])
  return new Uint8Array(await result)
}

/** Browsers write four bytes for each pixel, and so three times as much for a page of text. */
const encodeFewColors = async (canvas: HTMLCanvasElement) => {
  const { width, height } = canvas
  const image = canvas.getContext('2d')?.getImageData(0, 0, width, height)
  const numbered = image && typeof CompressionStream === 'function' && numberColors(image)
  if (!numbered) return undefined
  const header = new Uint8Array(13)
  new DataView(header.buffer).setUint32(0, width)
  new DataView(header.buffer).setUint32(4, height)
  header.set([8, 3], 8) // 8 bits a pixel, which number a colour.
  const chunks = [
    pngChunk('IHDR', header),
    pngChunk('PLTE', numbered.palette),
    pngChunk('IDAT', await deflate(numbered.rows)),
    pngChunk('IEND', []),
  ]
  return new Blob([new Uint8Array(PNG_SIGNATURE), ...chunks], { type: 'image/png' })
}

/** The picture of a canvas as the browser writes it; null where it can't. */
export const encodeCanvas = (canvas: HTMLCanvasElement, type = 'image/png', quality?: number) =>
  new Promise<Blob | null>(resolve => canvas.toBlob(resolve, type, quality))

/**
 * The picture of a canvas that lets nothing through: a PNG, or a JPEG where photos or a scan make that much smaller. Null
 * where the browser can't make one.
 */
export const encodePagePicture = async (canvas: HTMLCanvasElement, mode: 'export' | 'print') => {
  // Small pictures take twice as long, and paper gains nothing from them.
  if (mode === 'print') return encodeCanvas(canvas)
  const exact = (await encodeFewColors(canvas)) ?? (await encodeCanvas(canvas))
  // Letters and lines never take less as a JPEG.
  if (!exact || exact.size < (canvas.width * canvas.height) / 8) return exact
  const photo = await encodeCanvas(canvas, 'image/jpeg', photoQuality)
  return photo && photo.size < exact.size / 1.5 ? photo : exact
}
