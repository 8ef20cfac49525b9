// Pictures of a package in a form that every web view shows.

import { toShownPicture } from '../../codecs/pictures/shown-picture'
import { resolveResourceUrl } from '../../viewer'
import type { Batch, ConversionOptions } from '../model'
import { largestPart, type Parts } from './parts'

export interface Pictures {
  /** A picture that a part refers to: its number for `img` elements, or an address; undefined when it can't be shown. */
  add(part: string, relationship: string): { id?: number; url?: string } | undefined
  /** The pictures that are new since the last call. */
  takeNew(): Batch['pictures']
}

/** Pictures that are damaged leave their place empty; the text around them still shows. */
const readPicture = (parts: Parts, name: string) => {
  try {
    const bytes = parts.bytes(name, largestPart)
    const picture = bytes && toShownPicture(bytes)
    return picture && new Blob([picture.bytes as BlobPart], { type: picture.mimeType })
  } catch {
    return undefined
  }
}

export const createPictures = (parts: Parts, { externalResourcePolicy }: ConversionOptions): Pictures => {
  const ids = new Map<string, number | undefined>()
  let fresh: Batch['pictures'] = []

  const idOf = (name: string) => {
    if (ids.has(name)) return ids.get(name)
    const data = readPicture(parts, name)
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
