// The parts of a presentation package and how they point to each other.

import { relationshipsOf, resolvePartName } from '../../codecs/packages/part-names'
import type { ZipArchive } from '../../codecs/packages/zip'
import { childOf, elementsOf, parseXml, type XmlElement } from './xml'

export interface RelationshipEntry {
  /** The last segments of the type's address, such as "slideLayout"; other makers' types stay whole. */
  type: string
  /** The part's path in the package, or the target as written when it is an address or a fragment. */
  target: string
  external: boolean
}

export type Relationships = ReadonlyMap<string, RelationshipEntry>

/** A part with what it refers to. Without `root` it is missing or can't be read. */
export interface SourcePart {
  path: string
  root?: XmlElement
  relationships: Relationships
}

/** The path that a relationship of a part points to. Addresses and fragments stay as they are. */
export const resolveRelationshipTarget = (sourcePath: string, target: string) => {
  if (!target || /^(?:[a-z][a-z\d+.-]*:|#)/i.test(target)) return target
  return resolvePartName(sourcePath, target)
}

/** No part that a presentation needs as XML is larger unpacked. */
const largestXml = 64 * 1024 * 1024

/** A part's root element; undefined when it is missing or unreadable, which is never an error of the presentation. */
export const readXmlPart = (archive: ZipArchive, path: string): XmlElement | undefined => {
  try {
    const text = archive.text(path, largestXml)
    return text === undefined ? undefined : parseXml(text)
  } catch {
    return undefined
  }
}

const typePrefix =
  /^http:\/\/(?:schemas\.openxmlformats\.org\/officeDocument\/2006|purl\.oclc\.org\/ooxml\/officeDocument|schemas\.microsoft\.com\/office\/2007)\/relationships\//

const readRelationships = (archive: ZipArchive, path: string): Relationships => {
  const relationships = new Map<string, RelationshipEntry>()
  for (const { attributes } of elementsOf(readXmlPart(archive, relationshipsOf(path)), 'Relationship')) {
    if (!attributes.Id) continue
    relationships.set(attributes.Id, {
      type: (attributes.Type ?? '').replace(typePrefix, ''),
      target: resolveRelationshipTarget(path, attributes.Target ?? ''),
      external: attributes.TargetMode === 'External',
    })
  }
  return relationships
}

export const readSourcePart = (archive: ZipArchive, path: string): SourcePart => ({
  path,
  root: readXmlPart(archive, path),
  relationships: readRelationships(archive, path),
})

/** The target of the last relationship of a type. */
export const targetOfType = (relationships: Relationships, type: string) => {
  let target: string | undefined
  for (const entry of relationships.values()) if (entry.type === type && !entry.external) target = entry.target
  return target
}

const slideContentType = 'application/vnd.openxmlformats-officedocument.presentationml.slide+xml'

/** The given slides in the order of the presentation's own list; those that it doesn't name come last. */
const resolveSlideOrder = (archive: ZipArchive, slides: string[]) => {
  const path = 'ppt/presentation.xml'
  const relationships = readRelationships(archive, path)
  const listed = elementsOf(childOf(readXmlPart(archive, path), 'p:sldIdLst'), 'p:sldId')
    .map(({ attributes }) => relationships.get(attributes['r:id'])?.target)
    .filter((target): target is string => target !== undefined && slides.includes(target))
  return [...new Set([...listed, ...slides])]
}

/** The paths of all slides, in the order in which they are shown. */
export const readSlideList = (archive: ZipArchive) => {
  const slides = elementsOf(readXmlPart(archive, '[Content_Types].xml'), 'Override')
    .filter(({ attributes }) => attributes.ContentType === slideContentType)
    .map(({ attributes }) => (attributes.PartName ?? '').replace(/^\/+/, ''))
  return resolveSlideOrder(archive, slides)
}
