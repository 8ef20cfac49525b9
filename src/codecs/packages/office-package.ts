// Office packages (ECMA-376 Part 2): a ZIP archive whose parts name each other through relationships.

import type { BinaryInput } from '../binary/binary'
import { elementsOf, type XmlElement } from '../text/xml'
import { partKey, relationshipsOf, resolvePartName } from './part-names'
import { openZip, type ZipArchive } from './zip'

export interface Relationship {
  /** The last word of its type, such as "image". */
  type: string
  /** The name of a part; or an address or fragment, as written. */
  target: string
  isExternal: boolean
}

/** What a part refers to, by the ids that it uses for that. */
export type Relationships = ReadonlyMap<string, Relationship>

export interface OfficePackage extends ZipArchive {
  /** A part's root element; undefined where there is no such part. Throws when it is damaged. */
  readXml(name: string): XmlElement | undefined
  /** The same for parts that a document can do without: damaged ones count as missing. */
  xml(name: string): XmlElement | undefined
  /** The elements of a name in a part that is no sound XML, as far as they are sound and have no content. */
  salvage(name: string, element: string): XmlElement[]
  /** "" stands for the package itself. */
  relationships(name: string): Relationships
  /** The first part of a type that another one names, and that exists. */
  findRelated(name: string, type: string): string | undefined
  contentTypeOf(name: string): string | undefined
  /** The parts that the package lists by name under a content type. */
  partsOfType(contentType: string): string[]
}

/** No part that is read whole is larger unpacked. */
const largestXml = 128 * 1024 * 1024

const isAddress = /^(?:[a-z][a-z\d+.-]*:|#)/i

const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase()

const readRelationship = (source: string, { attributes }: XmlElement): Relationship => {
  const { Target: target = '', Type: type = '', TargetMode: mode } = attributes
  const isExternal = mode === 'External'
  const isPart = target && !isExternal && !isAddress.test(target)
  return {
    type: type.slice(type.lastIndexOf('/') + 1),
    isExternal,
    target: isPart ? resolvePartName(source, target) : target,
  }
}

/** The tags of empty elements in a part that is no sound XML. */
const readTags = (archive: ZipArchive, name: string, element: string) => {
  try {
    return archive.text(name, largestXml)?.match(new RegExp(`<(?:\\w+:)?${element}\\s[^<>]*/>`, 'g')) ?? []
  } catch {
    return []
  }
}

/**
 * Opens a package without unpacking anything yet. `parseXml` gives elements the names by which its caller knows them.
 * Throws when the archive is damaged.
 */
export const openOfficePackage = (input: BinaryInput, parseXml: (text: string) => XmlElement): OfficePackage => {
  const archive = openZip(input)
  const known = new Map<string, Relationships>()
  let contentTypes:
    | { byName: Map<string, { name: string; type: string }>; byExtension: Map<string, string> }
    | undefined

  const readXml = (name: string) => {
    const text = archive.text(name, largestXml)
    return text ? parseXml(text) : undefined
  }
  const xml = (name: string) => {
    try {
      return readXml(name)
    } catch {
      return undefined // It costs what it holds; whoever can't do without it says so.
    }
  }
  const salvage = (name: string, element: string) =>
    readTags(archive, name, element).flatMap(tag => {
      try {
        return [parseXml(tag)]
      } catch {
        return []
      }
    })
  /** Whatever hangs on these parts would be lost with them, so of a damaged one every sound entry counts. */
  const readEntries = (name: string) => {
    const root = xml(name)
    return root || !archive.has(name) ? elementsOf(root) : salvage(name, 'Relationship')
  }
  const relationships = (name: string) => {
    const found = known.get(name)
    if (found) return found
    const rows = readEntries(relationshipsOf(name)).filter(({ attributes }) => attributes.Id)
    const read = new Map(rows.map(row => [row.attributes.Id!, readRelationship(name, row)]))
    known.set(name, read)
    return read
  }
  const readContentTypes = () => {
    const types: NonNullable<typeof contentTypes> = { byName: new Map(), byExtension: new Map() }
    for (const { attributes } of elementsOf(xml('[Content_Types].xml'))) {
      const { PartName: name, Extension: extension, ContentType: type } = attributes
      if (type && name) types.byName.set(partKey(name), { name: name.replace(/^\/+/, ''), type })
      else if (type && extension) types.byExtension.set(extension.toLowerCase(), type)
    }
    return types
  }
  const getContentTypes = () => (contentTypes ??= readContentTypes())

  return {
    ...archive,
    readXml,
    xml,
    salvage,
    relationships,
    findRelated: (name, type) =>
      [...relationships(name).values()].find(row => row.type === type && !row.isExternal && archive.has(row.target))
        ?.target,
    contentTypeOf(name) {
      const { byName, byExtension } = getContentTypes()
      return byName.get(partKey(name))?.type ?? byExtension.get(extensionOf(name))
    },
    partsOfType: contentType =>
      [...getContentTypes().byName.values()].filter(({ type }) => type === contentType).map(({ name }) => name),
  }
}
