// "This picture, as a web view shows it": one answer for all documents.

import { dibToBmp } from './bmp'
import { convertMetafileToSvg, type VectorOptions } from './metafiles/vector'
import { pictToSvg } from './pict/pict'
import { tiffToPng } from './tiff'
import { pictureTypeOf, type ShownPicture, toWebPicture } from './web-picture'

interface ShownPictureOptions {
  /** What the SVG of a metafile may measure. */
  maxSvgBytes?: number
  /** What the pixels of a TIFF may take. */
  maxDecodedBytes?: number
}

/** Other names under which the same types are known. */
const metafile = /^image\/(?:x-)?([ew]mf)$/i
const pict = /^image\/(?:x-)?pict$/i

/**
 * A picture in a form that every web view shows, upright as its document places it. Its bytes decide what it is; the
 * given type counts where they say nothing. Undefined when nobody can show it. Throws when it is damaged.
 */
export const toShownPicture = (
  bytes: Uint8Array,
  givenType = '',
  { maxSvgBytes, maxDecodedBytes }: ShownPictureOptions = {},
): ShownPicture | undefined => {
  const mimeType = pictureTypeOf(bytes) ?? givenType.toLowerCase().replace(/\s*;.*/, '')
  const kind = metafile.exec(mimeType)?.[1]
  if (kind) {
    const options: VectorOptions = {
      tolerant: true,
      allowsBlank: true,
      ...(maxSvgBytes && { maxOutputBytes: maxSvgBytes }),
    }
    const drawing = convertMetafileToSvg(`image/${kind}`, bytes, options)
    return drawing ? { bytes: drawing.bytes, mimeType: drawing.mime } : undefined
  }
  if (pict.test(mimeType)) return { bytes: pictToSvg(bytes).bytes, mimeType: 'image/svg+xml' }
  if (mimeType === 'image/tiff') return tiffToPng(bytes, { maxDecodedBytes })
  if (mimeType === 'image/dib') return { bytes: dibToBmp(bytes), mimeType: 'image/bmp' }
  return toWebPicture(bytes, mimeType)
}
