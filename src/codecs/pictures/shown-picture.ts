// "This picture, as a web view shows it": one answer for all documents.

import { beginsWith } from '../binary/binary'
import { dibToBmp } from './bmp'
import { resetJpegOrientation } from './jpeg-orientation'
import { convertMetafileToSvg, type VectorOptions } from './metafiles/vector'
import { pictToSvg } from './pict/pict'
import { tiffToPng } from './tiff'

export interface ShownPicture {
  bytes: Uint8Array
  mimeType: string
}

export interface ShownPictureOptions {
  /** What the SVG of a metafile may measure. */
  maxSvgBytes?: number
  /** What the pixels of a TIFF may take. */
  maxDecodedBytes?: number
}

const signatures: [mimeType: string, signature: number[]][] = [
  ['image/png', [0x89, 0x50, 0x4e, 0x47]],
  ['image/jpeg', [0xff, 0xd8]],
  ['image/gif', [0x47, 0x49, 0x46]],
  ['image/bmp', [0x42, 0x4d]],
  ['image/webp', [0x52, 0x49, 0x46, 0x46]],
  ['image/tiff', [0x49, 0x49, 0x2a, 0]],
  ['image/tiff', [0x4d, 0x4d, 0, 0x2a]],
  ['image/emf', [1, 0, 0, 0]],
  ['image/wmf', [0xd7, 0xcd, 0xc6, 0x9a]],
  ['image/wmf', [1, 0, 9, 0]],
  ['image/svg+xml', [0x3c]],
  ['image/svg+xml', [0xef, 0xbb, 0xbf, 0x3c]],
]

/** The version that QuickDraw pictures name after their size, in files below 512 other bytes. */
const pictVersion = [0x00, 0x11, 0x02, 0xff]
const pictVersionAt = [10, 522]

/** What the first bytes of a picture say it is; undefined when they say nothing. */
export const pictureTypeOf = (bytes: Uint8Array) =>
  signatures.find(([, signature]) => beginsWith(bytes, signature))?.[0] ??
  (pictVersionAt.some(at => beginsWith(bytes.subarray(at), pictVersion)) ? 'image/pict' : undefined)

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
  const mimeType = pictureTypeOf(bytes) ?? givenType.toLowerCase()
  const kind = metafile.exec(mimeType)?.[1]
  if (kind) {
    const options: VectorOptions = { tolerant: true, ...(maxSvgBytes && { maxOutputBytes: maxSvgBytes }) }
    const drawing = convertMetafileToSvg(`image/${kind}`, bytes, options)
    return drawing ? { bytes: drawing.bytes, mimeType: drawing.mime } : undefined
  }
  if (pict.test(mimeType)) return { bytes: pictToSvg(bytes).bytes, mimeType: 'image/svg+xml' }
  switch (mimeType) {
    case 'image/tiff':
      return tiffToPng(bytes, { maxDecodedBytes })
    case 'image/jpeg':
      return { bytes: resetJpegOrientation(bytes).bytes, mimeType }
    case 'image/dib':
      return { bytes: dibToBmp(bytes), mimeType: 'image/bmp' }
    case 'image/png':
    case 'image/gif':
    case 'image/bmp':
    case 'image/webp':
    case 'image/svg+xml':
      return { bytes, mimeType }
    default:
      return undefined
  }
}
