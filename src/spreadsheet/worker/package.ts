// The ZIP package of an OOXML workbook. Only its directory is read at once; parts are unpacked when they are asked for.
import { Inflate, inflateSync } from 'fflate'
import { BinaryReader } from '../../codecs/core/binary'
import { tiffToPng } from '../../codecs/core/tiff'
import { dataUrlFromBytes } from '../../codecs/core/utils'
import { convertMetafileToSvg } from '../../codecs/core/vector'
import { elementsOf, parseXml, type XmlElement } from './xml'

interface Entry {
  method: number
  packedSize: number
  size: number
  headerOffset: number
}

export interface Relationship {
  id: string
  type: string
  /** Path of the part in the package. */
  target: string
}

/** What a part that is read whole may unpack to; only worksheets are larger, and they are read in pieces. */
const maxPartSize = 512 * 1024 * 1024

const findDirectory = (reader: BinaryReader) => {
  const last = reader.length - 22
  for (let at = last; at >= Math.max(0, last - 0xffff); at--) {
    if (reader.u32(at) !== 0x06054b50) continue
    // Archives with very many or very large files keep the true place in a second record.
    const locator = at - 20
    if (reader.u32(at + 16) === 0xffffffff && locator >= 0 && reader.u32(locator) === 0x07064b50) {
      return reader.u64(reader.u64(locator + 8) + 48)
    }
    return reader.u32(at + 16)
  }
  throw new Error('The file is damaged: the end of its ZIP package is missing.')
}

/** Large sizes and offsets stand in an extra field, in this order, each only where its own field is full. */
const readWideFields = (reader: BinaryReader, entry: Entry, from: number, end: number) => {
  for (let at = from; at + 4 <= end; at += 4 + reader.u16(at + 2)) {
    if (reader.u16(at) !== 1) continue
    let field = at + 4
    for (const key of ['size', 'packedSize', 'headerOffset'] as const) {
      if (entry[key] !== 0xffffffff) continue
      entry[key] = reader.u64(field)
      field += 8
    }
  }
}

const partKey = (path: string) => path.replace(/\\/g, '/').replace(/^\/+/, '').toLowerCase()

const readDirectory = (reader: BinaryReader) => {
  const entries = new Map<string, Entry>()
  let at = findDirectory(reader)
  while (reader.u32(at) === 0x02014b50) {
    const nameEnd = at + 46 + reader.u16(at + 28)
    const extraEnd = nameEnd + reader.u16(at + 30)
    const entry: Entry = {
      method: reader.u16(at + 10),
      packedSize: reader.u32(at + 20),
      size: reader.u32(at + 24),
      headerOffset: reader.u32(at + 42),
    }
    readWideFields(reader, entry, nameEnd, extraEnd)
    const key = partKey(new TextDecoder().decode(reader.bytes.subarray(at + 46, nameEnd)))
    if (!entries.has(key)) entries.set(key, entry)
    at = extraEnd + reader.u16(at + 32)
  }
  return entries
}

const decodePart = (bytes: Uint8Array) => {
  const [first, second] = bytes
  const encoding =
    first === 0xff && second === 0xfe ? 'utf-16le' : first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8'
  return new TextDecoder(encoding).decode(bytes).trimStart()
}

/** The path that a relationship target means, seen from the part that names it. */
const resolvePartTarget = (source: string, target: string) => {
  const path = target.startsWith('/') ? target : `${source.slice(0, source.lastIndexOf('/') + 1)}${target}`
  const segments: string[] = []
  for (const segment of path.replace(/\\/g, '/').split('/')) {
    if (segment === '..') segments.pop()
    else if (segment && segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}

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
  const reader = new BinaryReader(input)
  const entries = readDirectory(reader)

  const packedBytes = ({ headerOffset, packedSize }: Entry) => {
    const start = headerOffset + 30 + reader.u16(headerOffset + 26) + reader.u16(headerOffset + 28)
    return reader.bytes.subarray(start, start + packedSize)
  }
  const readBytes = (path: string) => {
    const entry = entries.get(partKey(path))
    if (!entry) return undefined
    const packed = packedBytes(entry)
    if (entry.method === 0) return packed
    if (entry.method !== 8) throw new Error(`The part ${path} is packed in an unknown way.`)
    if (entry.size > maxPartSize) throw new Error(`The part ${path} is too large.`)
    // The size comes from the file; DEFLATE can't give more than this, so no more is set aside for it.
    return inflateSync(packed, { out: new Uint8Array(Math.min(entry.size, packed.length * 1032 + 64)) })
  }
  const readText = (path: string) => {
    const bytes = readBytes(path)
    return bytes && decodePart(bytes)
  }
  const readPartXml = (path: string): XmlElement | undefined => {
    const text = readText(path)
    return text ? parseXml(text) : undefined
  }
  const readPartRelationships = (path: string): Relationship[] => {
    const folder = path.slice(0, path.lastIndexOf('/') + 1)
    const root = readPartXml(`${folder}_rels/${path.slice(folder.length)}.rels`)
    return elementsOf(root).flatMap(({ name, attributes }) => {
      const id = attributes.Id
      const target = attributes.Target
      if (name !== 'Relationship' || !id || !target || attributes.TargetMode === 'External') return []
      return [{ id, type: attributes.Type ?? '', target: resolvePartTarget(path, target) }]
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
    const bytes = readBytes(path)
    const contentType = contentTypeOf(path)
    return bytes && contentType?.startsWith('image/') ? toShownPicture(bytes, contentType) : undefined
  }

  return {
    has: (path: string) => entries.has(partKey(path)),
    sizeOf: (path: string) => entries.get(partKey(path))?.size ?? 0,
    readText,
    readBytes,
    readPartXml,
    readPartRelationships,
    /** A picture part as data URI, made once however many cells and anchors show it. */
    readPicture(path: string) {
      if (!pictures.has(path)) pictures.set(path, encodePicture(path))
      return pictures.get(path)
    },
    /** Unpacks a part piece by piece: each call of the answer hands some bytes on, and says whether that was all. */
    streamPart(path: string, onBytes: (bytes: Uint8Array) => void) {
      const entry = entries.get(partKey(path))
      if (!entry) return undefined
      const packed = packedBytes(entry)
      const inflate = new Inflate(onBytes)
      const step = entry.method === 0 ? 1 << 18 : 1 << 14
      let at = 0
      return () => {
        const piece = packed.subarray(at, (at += step))
        const isLast = at >= packed.length
        if (entry.method === 0) onBytes(piece)
        else if (piece.length || isLast) inflate.push(piece, isLast)
        return isLast
      }
    },
  }
}

export type WorkbookPackage = ReturnType<typeof openPackage>
