// The ZIP package of an OOXML workbook. Only its directory is read at once; parts are unpacked when they are asked for.
import { Inflate } from 'fflate'
import { openOfficePackage } from '../../codecs/packages/office-package'
import { toShownPicture } from '../../codecs/pictures/shown-picture'
import { dataUrlFromBytes } from '../../codecs/text/base64'
import { parseXml } from './xml'

/** What a part that is read whole may unpack to; only worksheets are larger, and they are read in pieces. */
const maxPartSize = 512 * 1024 * 1024

interface PackagePicture {
  /** A data URI. */
  src: string
  contentType: string
}

const maxTiffPixels = 24_000_000

/** A picture in a form that web views show; one that can't be converted stays as it is. */
const encodePicture = (bytes: Uint8Array, contentType: string): PackagePicture | undefined => {
  try {
    const shown = toShownPicture(bytes, contentType, { maxDecodedBytes: maxTiffPixels * 4 })
    if (shown) return { src: dataUrlFromBytes(shown.bytes, shown.mimeType), contentType: shown.mimeType }
  } catch (error) {
    console.warn('[paxel] A picture of the workbook could not be converted.', error)
  }
  return contentType.startsWith('image/') ? { src: dataUrlFromBytes(bytes, contentType), contentType } : undefined
}

/** Reads each part once, however many places show it. */
export const oncePerPart = <Value>(read: (path: string) => Promise<Value>) => {
  const known = new Map<string, Promise<Value>>()
  return (path: string) => {
    const value = known.get(path) ?? read(path)
    known.set(path, value)
    return value
  }
}

/** Opens a package; paths compare without regard to case. Throws when its directory is missing. */
export const openPackage = (input: ArrayBuffer | Uint8Array) => {
  const parts = openOfficePackage(input, parseXml)
  const pictures = new Map<string, PackagePicture | undefined>()
  const loadPicture = (path: string) => {
    const bytes = parts.bytes(path, maxPartSize)
    return bytes && encodePicture(bytes, parts.contentTypeOf(path) ?? `image/${path.slice(path.lastIndexOf('.') + 1)}`)
  }

  return {
    ...parts,
    readText: (path: string) => parts.text(path, maxPartSize),
    /** A picture part as data URI, made once however many cells and anchors show it. */
    readPicture(path: string) {
      if (!pictures.has(path)) pictures.set(path, loadPicture(path))
      return pictures.get(path)
    },
    /** Unpacks a part piece by piece: each call of the answer hands some bytes on, and says whether that was all. */
    streamPart(path: string, onBytes: (bytes: Uint8Array) => void) {
      const part = parts.packed(path)
      if (!part) return undefined
      const { bytes, isDeflated } = part
      const inflate = new Inflate(onBytes)
      const step = isDeflated ? 1 << 14 : 1 << 18
      let at = 0
      return () => {
        const piece = bytes.subarray(at, (at += step))
        const isLast = at >= bytes.length
        if (!isDeflated) onBytes(piece)
        else if (piece.length || isLast) inflate.push(piece, isLast)
        return isLast
      }
    },
  }
}

export type WorkbookPackage = ReturnType<typeof openPackage>
