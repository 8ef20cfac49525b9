// The package around a document: a ZIP archive of parts that name each other through relationships.

import { relationshipsOf, resolvePartName } from '../../codecs/packages/part-names'
import { openZip } from '../../codecs/packages/zip'
import { elementsOf, parseXml, type XmlElement } from './xml'

export interface Relationship {
  /** The last word of its type, such as "image". */
  type: string
  /** Name of a part, or an address when `isExternal`. */
  target: string
  isExternal: boolean
}

export interface Parts {
  /** The document itself. */
  main: string
  has(name: string): boolean
  /** Bytes of a part; undefined where there is none. */
  bytes(name: string): Uint8Array | undefined
  /** The XML of a part; undefined where there is none, or a damaged one. */
  xml(name: string): XmlElement | undefined
  relationships(name: string): Map<string, Relationship>
  /** The XML of the first part that another one names by this type. */
  related(name: string, type: string): { name: string; xml: XmlElement } | undefined
}

/** No part that a phone can show is larger unpacked. */
const largestPart = 128 * 1024 * 1024

const readRelationship = (base: string, { attributes }: XmlElement): [string, Relationship] => {
  const isExternal = attributes.TargetMode === 'External'
  const target = attributes.Target ?? ''
  const type = (attributes.Type ?? '').replace(/^.*\//, '')
  return [attributes.Id ?? '', { type, isExternal, target: isExternal ? target : resolvePartName(base, target) }]
}

/** Opens a package without unpacking anything yet. Throws when it is damaged or holds no document. */
export const openParts = (file: Uint8Array): Parts => {
  const archive = openZip(file)
  const { has } = archive
  const known = new Map<string, Map<string, Relationship>>()

  const xml = (name: string) => {
    try {
      const text = archive.text(name, largestPart)
      return text === undefined ? undefined : parseXml(text)
    } catch {
      return undefined // A damaged part costs what it holds; the document is told apart by whoever needs it.
    }
  }
  const relationships = (name: string) => {
    const list =
      known.get(name) ?? new Map(elementsOf(xml(relationshipsOf(name))).map(row => readRelationship(name, row)))
    known.set(name, list)
    return list
  }
  const findRelated = (name: string, type: string) =>
    [...relationships(name).values()].find(row => row.type === type && !row.isExternal && has(row.target))?.target

  const main = findRelated('', 'officeDocument') ?? (has('word/document.xml') ? 'word/document.xml' : undefined)
  if (!main) throw new Error('The package holds no document.')
  return {
    main,
    has,
    bytes: name => archive.bytes(name, largestPart),
    xml,
    relationships,
    related(name, type) {
      const target = findRelated(name, type)
      const root = target === undefined ? undefined : xml(target)
      return root && { name: target!, xml: root }
    },
  }
}
