// The ZIP package of an OOXML workbook. Only its directory is read at once; parts are unpacked when they are asked for.
import { Inflate } from 'fflate'
import { partKey, relationshipsOf, resolvePartName } from '../../codecs/packages/part-names'
import { openZip } from '../../codecs/packages/zip'
import { convertMetafileToSvg } from '../../codecs/pictures/metafiles/vector'
import { tiffToPng } from '../../codecs/pictures/tiff'
import { dataUrlFromBytes } from '../../codecs/text/base64'
import { elementsOf, parseXml, type XmlElement } from './xml'

export interface Relationship {
  id: string
  type: string
  /** Path of the part in the package. */
  target: string
}

/** What a part that is read whole may unpack to; only worksheets are larger, and they are read in pieces. */
const maxPartSize = 512 * 1024 * 1024

const contentTypesByExtension: Record<string, string> = {
  bmp: 'image/bmp',
  gif: 'image/gif',
  jpeg: 'image/jpeg',
  jpg: 'image/jpeg',
  png: 'image/png',
  svg: 'image/svg+xml',
  tif: 'image/tiff',
  tiff: 'image/tiff',
  webp: 'image/webp',
  emf: 'image/x-emf',
  wmf: 'image/x-wmf',
}

const extensionOf = (path: string) => path.slice(path.lastIndexOf('.') + 1).toLowerCase()

interface PackagePicture {
  /** A data URI. */
  src: string
  contentType: string
}

const isTiff = ([first, second, third, fourth]: Uint8Array) =>
  (first === 0x49 && second === 0x49 && third === 0x2a && !fourth) ||
  (first === 0x4d && second === 0x4d && !third && fourth === 0x2a)

const maxTiffSize = 32 * 1024 * 1024
const maxTiffPixels = 24_000_000

/** A picture in a form that web views show; one that can't be converted stays as it is. */
const toShownPicture = (bytes: Uint8Array, contentType: string): PackagePicture => {
  try {
    if ((/tiff?/i.test(contentType) || isTiff(bytes)) && bytes.length <= maxTiffSize) {
      const image = tiffToPng(bytes, { maxDecodedBytes: maxTiffPixels * 4 })
      return { src: dataUrlFromBytes(image.bytes, image.mimeType), contentType: image.mimeType }
    }
    if (/[ew]mf/i.test(contentType)) {
      const drawing = convertMetafileToSvg(/wmf/i.test(contentType) ? 'image/wmf' : 'image/emf', bytes, {
        tolerant: true,
      })
      if (drawing) return { src: drawing.dataUrl, contentType: drawing.mime }
    }
  } catch (error) {
    console.warn('[paxel] A picture of the workbook could not be converted.', error)
  }
  return { src: dataUrlFromBytes(bytes, contentType), contentType }
}

/** Opens a package; paths compare without regard to case. Throws when its directory is missing. */
export const openPackage = (input: ArrayBuffer | Uint8Array) => {
  const archive = openZip(input)
  const readText = (path: string) => archive.text(path, maxPartSize)
  const readPartXml = (path: string): XmlElement | undefined => {
    const text = readText(path)
    return text ? parseXml(text) : undefined
  }
  const readPartRelationships = (path: string): Relationship[] => {
    const root = readPartXml(relationshipsOf(path))
    return elementsOf(root).flatMap(({ name, attributes }) => {
      const id = attributes.Id
      const target = attributes.Target
      if (name !== 'Relationship' || !id || !target || attributes.TargetMode === 'External') return []
      return [{ id, type: attributes.Type ?? '', target: resolvePartName(path, target) }]
    })
  }

  let contentTypes: Map<string, string> | undefined
  const readContentTypes = () => {
    const types = new Map<string, string>()
    for (const { attributes } of elementsOf(readPartXml('[Content_Types].xml'))) {
      const key = attributes.PartName ?? `*.${attributes.Extension ?? ''}`
      const type = attributes.ContentType
      if (key && type) types.set(partKey(key), type)
    }
    return types
  }
  const contentTypeOf = (path: string) => {
    contentTypes ??= readContentTypes()
    const extension = extensionOf(path)
    return contentTypes.get(partKey(path)) ?? contentTypes.get(`*.${extension}`) ?? contentTypesByExtension[extension]
  }

  const pictures = new Map<string, PackagePicture | undefined>()
  const encodePicture = (path: string) => {
    const bytes = archive.bytes(path, maxPartSize)
    const contentType = contentTypeOf(path)
    return bytes && contentType?.startsWith('image/') ? toShownPicture(bytes, contentType) : undefined
  }

  return {
    has: archive.has,
    sizeOf: archive.sizeOf,
    readText,
    readPartXml,
    readPartRelationships,
    /** A picture part as data URI, made once however many cells and anchors show it. */
    readPicture(path: string) {
      if (!pictures.has(path)) pictures.set(path, encodePicture(path))
      return pictures.get(path)
    },
    /** Unpacks a part piece by piece: each call of the answer hands some bytes on, and says whether that was all. */
    streamPart(path: string, onBytes: (bytes: Uint8Array) => void) {
      const part = archive.packed(path)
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
