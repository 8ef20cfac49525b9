// The parts of a presentation package and how they point to each other.

import type { OfficePackage, Relationships } from '../../codecs/packages/office-package'
import { partKey } from '../../codecs/packages/part-names'
import { childOf, elementsOf, type XmlElement } from './xml'

/** A part with what it refers to. Without `root` it is missing or can't be read. */
export interface SourcePart {
  path: string
  root?: XmlElement
  relationships: Relationships
}

export const readSourcePart = (archive: OfficePackage, path: string): SourcePart => ({
  path,
  root: archive.xml(path),
  relationships: archive.relationships(path),
})

/** The target of the last relationship of a type. */
export const targetOfType = (relationships: Relationships, type: string) => {
  let target: string | undefined
  for (const entry of relationships.values()) if (entry.type === type && !entry.isExternal) target = entry.target
  return target
}

const slideContentType = 'application/vnd.openxmlformats-officedocument.presentationml.slide+xml'

/**
 * The paths of all slides, in the order in which they are shown: as the presentation lists them, then those that only the
 * package knows of. Either list does when the other is damaged.
 */
export const readSlideList = (archive: OfficePackage) => {
  const path = 'ppt/presentation.xml'
  const relationships = archive.relationships(path)
  const listed = elementsOf(childOf(archive.xml(path), 'p:sldIdLst'), 'p:sldId')
    .map(({ attributes }) => relationships.get(attributes['r:id'])?.target)
    .filter((target): target is string => target !== undefined && archive.has(target))
  const slides = new Map<string, string>()
  for (const name of [...listed, ...archive.partsOfType(slideContentType)]) {
    if (!slides.has(partKey(name))) slides.set(partKey(name), name)
  }
  return [...slides.values()]
}
