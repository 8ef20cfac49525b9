// The package around a document: a ZIP archive of parts that name each other through relationships.

import { type UnzipFileInfo, unzipSync } from 'fflate'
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

const decodeXml = (bytes: Uint8Array) => {
  const [first, second] = bytes
  const label =
    first === 0xff && second === 0xfe ? 'utf-16le' : first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8'
  return new TextDecoder(label).decode(bytes)
}

const folderOf = (name: string) => name.slice(0, name.lastIndexOf('/') + 1)

const resolveTarget = (base: string, target: string) => {
  const segments: string[] = []
  for (const segment of (target.startsWith('/') ? target : folderOf(base) + target).split('/')) {
    if (segment === '..') segments.pop()
    else if (segment && segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}

const readRelationship = (base: string, { attributes }: XmlElement): [string, Relationship] => {
  const isExternal = attributes.TargetMode === 'External'
  const target = attributes.Target ?? ''
  const type = (attributes.Type ?? '').replace(/^.*\//, '')
  return [attributes.Id ?? '', { type, isExternal, target: isExternal ? target : resolveTarget(base, target) }]
}

/** Opens a package without unpacking anything yet. Throws when it is damaged or holds no document. */
export const openParts = (archive: Uint8Array): Parts => {
  const entries = new Map<string, UnzipFileInfo>()
  unzipSync(archive, {
    filter(entry) {
      // Names are compared without regard to case, and some writers use the wrong slash.
      entries.set(entry.name.replace(/\\/g, '/').toLowerCase(), entry)
      return false
    },
  })
  const known = new Map<string, Map<string, Relationship>>()

  const bytes = (name: string) => {
    const entry = entries.get(name.toLowerCase())
    if (!entry) return undefined
    if (entry.originalSize > largestPart) throw new Error(`The part ${name} is too large.`)
    return unzipSync(archive, { filter: ({ name }) => name === entry.name })[entry.name]
  }
  const xml = (name: string) => {
    try {
      const data = bytes(name)
      return data && parseXml(decodeXml(data))
    } catch {
      return undefined // A damaged part costs what it holds; the document is told apart by whoever needs it.
    }
  }
  const relationships = (name: string) => {
    const folder = folderOf(name)
    const list =
      known.get(name) ??
      new Map(
        elementsOf(xml(`${folder}_rels/${name.slice(folder.length)}.rels`)).map(row => readRelationship(name, row)),
      )
    known.set(name, list)
    return list
  }
  const has = (name: string) => entries.has(name.toLowerCase())
  const findRelated = (name: string, type: string) =>
    [...relationships(name).values()].find(row => row.type === type && !row.isExternal && has(row.target))?.target

  const main = findRelated('', 'officeDocument') ?? (has('word/document.xml') ? 'word/document.xml' : undefined)
  if (!main) throw new Error('The package holds no document.')
  return {
    main,
    has,
    bytes,
    xml,
    relationships,
    related(name, type) {
      const target = findRelated(name, type)
      const root = target === undefined ? undefined : xml(target)
      return root && { name: target!, xml: root }
    },
  }
}
