// Pictures of a package in a form that every web view shows.

import { convertWordMetafileToSvg } from '../../codecs/pictures/metafiles/vector'
import { tiffToPng } from '../../codecs/pictures/tiff'
import { resolveResourceUrl } from '../../viewer'
import type { Batch, ConversionOptions } from '../model'
import type { Parts } from './parts'

export interface Pictures {
  /** A picture that a part refers to: its number for `img` elements, or an address; undefined when it can't be shown. */
  add(part: string, relationship: string): { id?: number; url?: string } | undefined
  /** The pictures that are new since the last call. */
  takeNew(): Batch['pictures']
}

const signatures: [string, number[]][] = [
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

const typeOf = (bytes: Uint8Array) =>
  signatures.find(([, signature]) => signature.every((byte, index) => bytes[index] === byte))?.[0]

const convert = (bytes: Uint8Array): Blob | undefined => {
  const type = typeOf(bytes)
  if (!type) return undefined
  if (type === 'image/tiff') return new Blob([tiffToPng(bytes).bytes as BlobPart], { type: 'image/png' })
  if (type !== 'image/emf' && type !== 'image/wmf') return new Blob([bytes as BlobPart], { type })
  const svg = convertWordMetafileToSvg(type, bytes)
  return svg ? new Blob([svg.bytes as BlobPart], { type: svg.mime }) : undefined
}

/** Pictures that are damaged leave their place empty; the text around them still shows. */
const convertSafely = (read: () => Uint8Array | undefined) => {
  try {
    const bytes = read()
    return bytes && convert(bytes)
  } catch {
    return undefined
  }
}

export const createPictures = (parts: Parts, { externalResourcePolicy }: ConversionOptions): Pictures => {
  const ids = new Map<string, number | undefined>()
  let fresh: Batch['pictures'] = []

  const idOf = (name: string) => {
    if (ids.has(name)) return ids.get(name)
    const data = convertSafely(() => parts.bytes(name))
    const id = data && ids.size
    ids.set(name, id)
    if (data) fresh.push([id!, data])
    return id
  }

  return {
    add(part, relationship) {
      const found = parts.relationships(part).get(relationship)
      if (!found) return undefined
      if (found.isExternal) {
        const url = resolveResourceUrl(found.target, externalResourcePolicy)
        return url === undefined ? undefined : { url }
      }
      const id = idOf(found.target)
      return id === undefined ? undefined : { id }
    },
    takeNew() {
      const pictures = fresh
      fresh = []
      return pictures
    },
  }
}
