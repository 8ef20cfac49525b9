// What a picture is, and the picture itself where web views can show it.

import { beginsWith } from '../binary/binary'
import { resetJpegOrientation } from './jpeg-orientation'
import { isBearableSvg } from './svg-size'

export interface ShownPicture {
  bytes: Uint8Array
  mimeType: string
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

/** Stands for drawings that no web view would survive. */
const blankDrawing = new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg"/>')

/** A picture of a type that web views know, upright as its document places it; undefined for all others. */
export const toWebPicture = (bytes: Uint8Array, mimeType: string | undefined): ShownPicture | undefined => {
  switch (mimeType) {
    case 'image/jpeg':
      return { bytes: resetJpegOrientation(bytes).bytes, mimeType }
    case 'image/png':
    case 'image/gif':
    case 'image/bmp':
    case 'image/webp':
      return { bytes, mimeType }
    case 'image/svg+xml':
      return { bytes: isBearableSvg(bytes) ? bytes : blankDrawing, mimeType }
    default:
      return undefined
  }
}
