// Pictures of a package in a form that every web view shows.

import { pictureTypeOf, toWebPicture } from '../../codecs/pictures/web-picture'
import { resolveResourceUrl } from '../../viewer'
import type { Batch, ConversionOptions } from '../model'
import type { Kits } from './kits'
import { largestPart, type Parts } from './parts'

export interface Pictures {
  /** A picture that a part refers to: its number for `img` elements, or an address; undefined when it can't be shown. */
  add(part: string, relationship: string): { id?: number; url?: string } | undefined
  /** The pictures that are new since the last call. */
  takeNew(): Batch['pictures']
  /** The same for the parts of another package, whose pictures are taken together with these. */
  join(parts: Parts): Pictures
}

/** Pictures that are damaged leave their place empty; the text around them still shows. */
const readPicture = (parts: Parts, name: string, kits: Kits) => {
  try {
    const bytes = parts.bytes(name, largestPart)
    const picture = bytes && (toWebPicture(bytes, pictureTypeOf(bytes)) ?? kits.toShownPicture(bytes))
    return picture && new Blob([picture.bytes as BlobPart], { type: picture.mimeType })
  } catch {
    return undefined
  }
}

export const createPictures = (
  parts: Parts,
  { externalResourcePolicy }: Pick<ConversionOptions, 'externalResourcePolicy'>,
  kits: Kits,
  found = { count: 0, fresh: [] as Batch['pictures'] },
): Pictures => {
  const ids = new Map<string, number | undefined>()

  const idOf = (name: string) => {
    if (ids.has(name)) return ids.get(name)
    const data = readPicture(parts, name, kits)
    const id = data && found.count++
    ids.set(name, id)
    if (data) found.fresh.push([id!, data])
    return id
  }

  return {
    add(part, relationship) {
      const named = parts.relationships(part).get(relationship)
      if (!named) return undefined
      if (named.isExternal) {
        const url = resolveResourceUrl(named.target, externalResourcePolicy)
        return url === undefined ? undefined : { url }
      }
      const id = idOf(named.target)
      return id === undefined ? undefined : { id }
    },
    takeNew: () => found.fresh.splice(0),
    join: others => createPictures(others, { externalResourcePolicy }, kits, found),
  }
}
