// Writes the DOCX package that a Word 2003 XML document becomes.

import { strToU8, Zip, ZipPassThrough } from 'fflate'
import { concatBytes } from '../../codecs/binary/binary'
import { escapeHtml } from '../../codecs/text/escape'
import type { XmlElement } from '../../codecs/text/xml'

const main = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
const relations = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const packageRelations = 'http://schemas.openxmlformats.org/package/2006/relationships'
const contentTypes = 'http://schemas.openxmlformats.org/package/2006/content-types'

/**
 * A part's type completes this: "header" gives the type ending in "header+xml", and the text
 * itself uses "document.main".
 */
const partType = 'application/vnd.openxmlformats-officedocument.wordprocessingml.'

const defaultTypes: [extension: string, type: string][] = [
  ['rels', 'application/vnd.openxmlformats-package.relationships+xml'],
  ['xml', 'application/xml'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['tif', 'image/tiff'],
  ['tiff', 'image/tiff'],
  ['emf', 'image/x-emf'],
  ['wmf', 'image/x-wmf'],
]

/**
 * The default objects are made anew for each call, so a caller may push children into the element
 * it gets.
 */
export const element = (
  name: string,
  attributes: XmlElement['attributes'] = {},
  children: XmlElement['children'] = [],
): XmlElement => ({ name, attributes, children })

/**
 * Markup is built by recursion, and an element without children closes itself.
 */
const write = (node: XmlElement | string): string => {
  if (typeof node === 'string') return escapeHtml(node)
  let text = `<${node.name}`
  for (const name in node.attributes) text += ` ${name}="${escapeHtml(node.attributes[name])}"`
  if (!node.children.length) return `${text}/>`
  text += '>'
  for (const child of node.children) text += write(child)
  return `${text}</${node.name}>`
}

/** Bytes of strict Base64, white space apart; undefined for anything else. */
const decodePicture = (text: string) => {
  const packed = text.replace(/\s+/g, '')
  // Strictness comes from this check, as atob by itself also takes text without padding.
  // "QUJDREVG" has 8 characters and gives 6 bytes; "QUJ" has 3 and is refused, as is an equals
  // sign anywhere but in the last two places.
  if (!packed || packed.length % 4 || /[^A-Za-z\d+/]/.test(packed.replace(/={1,2}$/, ''))) return undefined
  return Uint8Array.from(atob(packed), character => character.charCodeAt(0))
}

/** Puts files into a ZIP archive as they are: it is taken apart again at once. */
const archiveOf = (files: Record<string, Uint8Array>) => {
  const pieces: Uint8Array[] = []
  const archive = new Zip((_, piece) => pieces.push(piece))
  for (const [name, data] of Object.entries(files)) {
    const entry = new ZipPassThrough(name)
    archive.add(entry)
    // An entry has to be added to the archive before it gets data, and `true` marks its data as
    // complete. Nothing here is asynchronous, so all pieces have arrived when the archive ends.
    entry.push(data, true)
  }
  archive.end()
  return concatBytes(...pieces)
}

/** The package while it is being written. `namespaces` are those of the source, by their prefixes. */
export const createPackage = (namespaces: Map<string, string>) => {
  const files: Record<string, Uint8Array> = {}
  const relationships = new Map<string, XmlElement[]>()
  const overrides: XmlElement[] = []
  // Paths by the names that the source uses, relative to the word folder as relationship targets
  // are.
  const pictures = new Map<string, string>()
  // The order matters: the source's own namespace for `w` comes earlier in the list, and the later
  // entry replaces it. That is what moves every `w:` name into the new format.
  const declarations = Object.fromEntries(
    [...namespaces, ['w', main], ['r', relations]].map(([prefix, namespace]) => [`xmlns:${prefix}`, namespace]),
  )

  const store = (name: string, root: XmlElement) => {
    files[name] = strToU8(`<?xml version="1.0" encoding="UTF-8"?>${write(root)}`)
  }
  const relationship = (id: number, type: string, target: string, mode?: object) =>
    element('Relationship', { Id: `rId${id}`, Type: `${relations}/${type}`, Target: target, ...mode })
  const storeRelationships = (name: string, rows: XmlElement[]) =>
    store(name, element('Relationships', { xmlns: packageRelations }, rows))

  return {
    /** Answers the id of the new relationship. */
    addRelationship(owner: string, type: string, target: string, isExternal = false) {
      const rows = relationships.get(owner) ?? []
      relationships.set(owner, rows)
      // The id is made from the length before the push, and push answers the length after it, so
      // both are the same number. Each owner counts from 1.
      const id = rows.push(relationship(rows.length + 1, type, target, isExternal ? { TargetMode: 'External' } : {}))
      return `rId${id}`
    },
    pictureOf: (name: string) => pictures.get(name),
    addPicture(name: string, text: string) {
      const [, extension] = /\.(png|jpe?g|gif|bmp|tiff?|emf|wmf)$/.exec(name.toLowerCase()) ?? []
      // The first picture of a name that could be read wins. Unknown extensions and damaged data
      // store nothing and use up no number, so the image numbers have no gaps.
      const bytes = extension && !pictures.has(name) ? decodePicture(text) : undefined
      if (!bytes) return
      const path = `media/image${pictures.size + 1}.${extension}`
      pictures.set(name, path)
      files[`word/${path}`] = bytes
    },
    addPart(name: string, { name: root, children }: XmlElement, type: string) {
      // Attributes of the given root are replaced by the namespace declarations, which every part
      // needs for itself.
      store(`word/${name}`, element(root, declarations, children))
      overrides.push(element('Override', { PartName: `/word/${name}`, ContentType: `${partType + type}+xml` }))
    },
    finish() {
      // Comes last, since relationships and types are still being gathered until then. The
      // package's own relationship expects that document.xml was added.
      for (const [owner, rows] of relationships) storeRelationships(`word/_rels/${owner}.rels`, rows)
      storeRelationships('_rels/.rels', [relationship(1, 'officeDocument', 'word/document.xml')])
      const defaults = defaultTypes.map(([Extension, ContentType]) => element('Default', { Extension, ContentType }))
      store('[Content_Types].xml', element('Types', { xmlns: contentTypes }, [...defaults, ...overrides]))
      return archiveOf(files)
    },
  }
}

export type DocxPackage = ReturnType<typeof createPackage>
