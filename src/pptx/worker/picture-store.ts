// Pictures of the package as addresses that markup can use. Each is read and converted once for the whole presentation.

import type { OfficePackage } from '../../codecs/packages/office-package'
import { readPictureSize } from '../../codecs/pictures/picture-size'
import { toShownPicture } from '../../codecs/pictures/shown-picture'
import { dataUrlFromBytes } from '../../codecs/text/base64'

/** A picture that is sent beside the slides; they name it by its id. */
interface PictureEntry {
  id: number
  mimeType: string
  buffer: ArrayBuffer
}

export interface PictureStore {
  /** The address of the picture in a part; undefined when there is none that a web view shows. */
  find(path: string): string | undefined
  /** The size in pixels of a picture that `find` gave, as far as the picture says it. */
  sizeOf(url: string): { width: number; height: number } | undefined
  /** The pictures that no slide has named before. */
  takeNewPictures(): PictureEntry[]
}

const mimeTypes: Readonly<Record<string, string>> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
  emf: 'image/emf',
  wmf: 'image/wmf',
  svg: 'image/svg+xml',
  tif: 'image/tiff',
  tiff: 'image/tiff',
  pct: 'image/pict',
  pict: 'image/pict',
  mp4: 'video/mp4',
  webm: 'video/webm',
  ogg: 'video/ogg',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
}

export const fileExtension = (path: string) => /\.([^./]+)$/.exec(path)?.[1].toLowerCase() ?? ''

/** The type of a part by its extension; empty for those that slides don't show. */
export const mimeTypeOf = (extension: string) => mimeTypes[extension.toLowerCase()] ?? ''

/** No picture, sound or film that a page can show is larger unpacked. */
export const largestMedia = 256 * 1024 * 1024

/** The bytes as a buffer of their own, which can be transferred. */
export const bufferOf = (bytes: Uint8Array) =>
  (bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice()).buffer as ArrayBuffer

/** With `separate`, pictures travel as bytes beside the slides; otherwise each slide carries its own as data URLs. */
export const createPictureStore = (archive: OfficePackage, { separate }: { separate: boolean }): PictureStore => {
  const urls = new Map<string, string | undefined>()
  const sizes = new Map<string, ReturnType<typeof readPictureSize>>()
  let fresh: PictureEntry[] = []

  const load = (path: string) => {
    const mimeType = mimeTypeOf(fileExtension(path))
    const bytes = mimeType.startsWith('image/') ? archive.bytes(path, largestMedia) : undefined
    const picture = bytes && toShownPicture(bytes, mimeType)
    if (!picture) return undefined
    const id = urls.size + 1
    const url = separate ? `pptx-picture:${id}` : dataUrlFromBytes(picture.bytes, picture.mimeType)
    sizes.set(url, readPictureSize(picture.bytes))
    if (separate) fresh.push({ id, mimeType: picture.mimeType, buffer: bufferOf(picture.bytes) })
    return url
  }

  return {
    find(path) {
      if (urls.has(path)) return urls.get(path)
      let url: string | undefined
      try {
        url = load(path)
      } catch (error) {
        console.warn('Unable to decode embedded PPTX picture', error)
      }
      urls.set(path, url)
      return url
    },
    sizeOf: url => sizes.get(url),
    takeNewPictures() {
      const pictures = fresh
      fresh = []
      return pictures
    },
  }
}
