// What PowerPoint keeps in the shapes of a drawing beside their looks: actions, animations, references to media.

import { childrenOf, officeArtTypes, type PptRecord, walkRecords } from '../../codecs/office-art/records'
import type { PptShape } from './types'

/**
 * The shapes that have such records, each with them, and the members of a group before the group. `records` are the
 * children of the page's container.
 */
export const clientDataOf = (records: readonly PptRecord[], shapes: readonly PptShape[]) => {
  const dataByOffset = new Map<number, PptRecord[]>()
  for (const record of walkRecords(records)) {
    if (record.type !== officeArtTypes.OfficeArtSpContainer) continue
    const data = childrenOf(record, officeArtTypes.OfficeArtClientData)
    if (data.length) dataByOffset.set(record.offset, data)
  }
  const found: { shape: PptShape; data: PptRecord[] }[] = []
  const visit = (members: readonly PptShape[]) => {
    for (const shape of members) {
      if (shape.children) visit(shape.children)
      const data = dataByOffset.get(shape.source.offset)
      if (data) found.push({ shape, data })
    }
  }
  visit(shapes)
  return found
}
