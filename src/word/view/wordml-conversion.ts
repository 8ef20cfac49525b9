// Word 2003 XML documents, rewritten as the DOCX packages that they became.

import { strToU8, zipSync } from 'fflate'
import { lookup } from '../lookup'
import { decodeWordMlBytes } from './wordml-encoding'

/**
 * Names are compared by namespace and never by prefix, because a source may choose its prefixes
 * freely. What is in this namespace moves to the main one below.
 */
const wordMl = 'http://schemas.microsoft.com/office/word/2003/wordml'
const annotations = 'http://schemas.microsoft.com/aml/2001/core'
const hints = 'http://schemas.microsoft.com/office/word/2003/auxHint'
const main = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
const relations = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const packageRelations = 'http://schemas.openxmlformats.org/package/2006/relationships'
const contentTypes = 'http://schemas.openxmlformats.org/package/2006/content-types'
const vml = 'urn:schemas-microsoft-com:vml'
/**
 * The DOM keeps xmlns attributes in this namespace. It serves to write a declaration and to
 * recognise those of the source, which are left behind.
 */
const declarations = 'http://www.w3.org/2000/xmlns/'
const xml = 'http://www.w3.org/XML/1998/namespace'

/** Words that were written apart, as in "line-rule", are one now. */
const joined = (name: string) => name.replace(/([a-z])-([a-z\d])/g, (_, end, start) => end + start.toUpperCase())

/** Elements and attributes that got another name, apart from that. */
const wordMlNameMap = lookup<string>({
  fareast: 'eastAsia',
  'lang-cs': 'lang',
  hanchor: 'hAnchor',
  hspace: 'hSpace',
  vanchor: 'vAnchor',
  vspace: 'vSpace',
  hmerge: 'hMerge',
  vmerge: 'vMerge',
  textFlow: 'textDirection',
  asianLayout: 'eastAsianLayout',
  listPicBullet: 'numPicBullet',
  listPicBulletId: 'numPicBulletId',
  listDef: 'abstractNum',
  listDefId: 'abstractNumId',
  listStyleLink: 'numStyleLink',
  list: 'num',
  ilst: 'abstractNumId',
  listPr: 'numPr',
  ilfo: 'numId',
  nfc: 'numFmt',
  hlink: 'hyperlink',
})

/** Elements whose values are words of the format, and no text of the author's. */
const saysWords =
  /^(?:top|right|bottom|left|between|bar|insideH|insideV|tl2br|tr2bl|bdr|shd|u|em|highlight|br|jc|tab|spacing|framePr|textFlow|tblLayout|suff|type|pgNumType|pgBorders)$/

/** What annotations have become; those of comments and formatting show nothing. */
const annotationNames = lookup<string>({
  'Word.Bookmark.Start': 'w:bookmarkStart',
  'Word.Insertion': 'w:ins',
  'Word.Deletion': 'w:del',
})

/** How lists count, in the order of their old numbers. */
const numberFormats = (
  'decimal upperRoman lowerRoman upperLetter lowerLetter ordinal cardinalText ordinalText hex chicago ' +
  'ideographDigital japaneseCounting aiueo iroha decimalFullWidth decimalHalfWidth japaneseLegal ' +
  'japaneseDigitalTenThousand decimalEnclosedCircle decimalFullWidth2 aiueoFullWidth irohaFullWidth decimalZero bullet ' +
  'ganada chosung decimalEnclosedFullstop decimalEnclosedParen decimalEnclosedCircleChinese ideographEnclosedCircle ' +
  'ideographTraditional ideographZodiac ideographZodiacTraditional taiwaneseCounting ideographLegalTraditional ' +
  'taiwaneseCountingThousand taiwaneseDigital chineseCounting chineseLegalSimplified chineseCountingThousand'
).split(' ')

/**
 * A part's type goes between this and "+xml": "document.main" gives the content type of the main
 * document.
 */
const partType = 'application/vnd.openxmlformats-officedocument.wordprocessingml.'

/**
 * Every picture extension that addPicture accepts needs a row here, since a package must tell the
 * content type of each part.
 */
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
 * Bounds the recursion of convertNode, so that deep nesting ends in a clear error before the stack
 * runs out.
 */
const deepest = 256

/**
 * The map goes first, then the joining of words: "listDef" gives "w:abstractNum", "line-rule"
 * gives "w:lineRule", and "p" stays "w:p".
 */
const newName = (name: string) => `w:${wordMlNameMap[name] ?? joined(name)}`
const isWordMl = (node: Element | Attr, name: string) => node.namespaceURI === wordMl && node.localName === name
const isPictureFrame = ({ namespaceURI, localName }: Element) =>
  namespaceURI === vml && (localName === 'imagedata' || localName === 'fill')

/** Values that are written in another way now. */
const newValue = (source: Element, attribute: Attr) => {
  const { value } = attribute
  if (isWordMl(attribute, 'hint') && value === 'fareast') return 'eastAsia'
  if (isWordMl(source, 'fldChar') && isWordMl(attribute, 'fldCharType') && value === 'start') return 'begin'
  // The old number is an index into the list: "4" gives "lowerLetter" and "23" gives "bullet". A
  // number past its end, or no number at all, counts as "decimal".
  if (isWordMl(source, 'nfc')) return value === '255' ? 'none' : (numberFormats[Number(value)] ?? 'decimal')
  // Values elsewhere may be an author's own, such as a style called "my-style", which must not
  // turn into "myStyle".
  if (source.namespaceURI !== wordMl || !saysWords.test(source.localName)) return value
  // "Fixed" and "Space" had capitals.
  return joined(value).replace(/^[A-Z][a-z]+$/, word => word.toLowerCase())
}

/**
 * Looks at direct children only and takes the first. It accepts undefined so that calls can be
 * nested without a check in between.
 */
const childOf = (element: Element | undefined, name: string) =>
  [...(element?.children ?? [])].find(child => isWordMl(child, name))

const parseSource = (buffer: ArrayBuffer, parser: DOMParser) => {
  const text = decodeWordMlBytes(buffer)
  // This has to come before parsing, because the parser would already expand the entities that a
  // DTD declares.
  if (/<!(?:DOCTYPE|ENTITY)\b/i.test(text)) {
    throw new Error('Word 2003 XML must not contain a DTD or entity declarations.')
  }
  const source = parser.parseFromString(text, 'application/xml')
  const root = source.documentElement
  // DOMParser doesn't throw on malformed XML; it returns a document with a parsererror element in
  // it.
  if (source.querySelector('parsererror') || !isWordMl(root, 'wordDocument')) {
    throw new Error('Invalid Word 2003 XML document.')
  }
  return root
}

/** Bytes of strict Base64, white space apart; undefined for anything else. */
const decodePicture = (text: string) => {
  const packed = text.replace(/\s+/g, '')
  // After this check atob can't throw. "QUI=" passes with its four characters and gives the bytes
  // 65 and 66; "QUI" fails by its length and "A===" by its third padding sign.
  if (!packed || packed.length % 4 || /[^A-Za-z\d+/]/.test(packed.replace(/={1,2}$/, ''))) return undefined
  return Uint8Array.from(atob(packed), character => character.charCodeAt(0))
}

/** The package while it is being written. */
const createPackage = (page: Document, serializer: XMLSerializer) => {
  // Keys are full paths in the archive. The other collections gather what finish writes out last,
  // since relationships may be added until then.
  const files: Record<string, Uint8Array> = {}
  // Keyed by the part that refers to something, such as "document.xml" or "header1.xml", because
  // relationship ids hold only within their own part.
  const relationships = new Map<string, Document>()
  const overrides: [name: string, type: string][] = []
  // From a picture's name in the source to its path below "word/".
  const pictures = new Map<string, string>()

  const createRoot = (namespace: string, name: string) => {
    const document = page.implementation.createDocument(namespace, name, null)
    // Declared once at the root, the prefix serves every r:id further down, and the serializer
    // needn't declare it again on each element.
    if (namespace === main) document.documentElement.setAttributeNS(declarations, 'xmlns:r', relations)
    return document
  }
  const store = (name: string, document: Document) => {
    // The text is serialized at this moment, so a change made to the document afterwards doesn't
    // reach the package.
    files[name] = strToU8(`<?xml version="1.0" encoding="UTF-8"?>${serializer.serializeToString(document)}`)
  }
  const appendRow = (document: Document, namespace: string, name: string, attributes: Record<string, string>) => {
    const row = document.createElementNS(namespace, name)
    for (const [key, value] of Object.entries(attributes)) row.setAttribute(key, value)
    document.documentElement.append(row)
  }
  const addRelationship = (owner: string, type: string, target: string, isExternal = false) => {
    const list = relationships.get(owner) ?? createRoot(packageRelations, 'Relationships')
    relationships.set(owner, list)
    // Rows are only ever added, so the count before adding gives a free id: "rId1" for an empty
    // list, "rId2" after that.
    const id = `rId${list.documentElement.childElementCount + 1}`
    // When this is false, spreading it into the attributes adds nothing.
    const mode = isExternal && { TargetMode: 'External' }
    appendRow(list, packageRelations, 'Relationship', { Id: id, Type: `${relations}/${type}`, Target: target, ...mode })
    return id
  }

  return {
    createRoot,
    addRelationship,
    pictureOf: (name: string) => pictures.get(name),
    addPicture(name: string, text: string) {
      const [, extension] = /\.(png|jpe?g|gif|bmp|tiff?|emf|wmf)$/.exec(name.toLowerCase()) ?? []
      // An unknown extension, a name that is already taken or damaged Base64 leaves the picture
      // out without an error. Of two with one name, the first that can be decoded counts.
      const bytes = extension && !pictures.has(name) ? decodePicture(text) : undefined
      if (!bytes) return
      // The path takes only the extension from the source's name, so whatever else that name holds
      // can't end up in the archive. The path is relative to "word/", as relationship targets of
      // parts there are.
      const path = `media/image${pictures.size + 1}.${extension}`
      pictures.set(name, path)
      files[`word/${path}`] = bytes
    },
    addPart(name: string, document: Document, type: string) {
      store(`word/${name}`, document)
      overrides.push([`/word/${name}`, `${partType + type}+xml`])
    },
    finish() {
      // Each list goes beside its part: links of "header1.xml" are stored in
      // "word/_rels/header1.xml.rels".
      for (const [owner, list] of relationships) store(`word/_rels/${owner}.rels`, list)
      // The package's own relationship is written by hand, because addRelationship serves only
      // parts inside "word/".
      const top = createRoot(packageRelations, 'Relationships')
      const target = { Id: 'rId1', Type: `${relations}/officeDocument`, Target: 'word/document.xml' }
      appendRow(top, packageRelations, 'Relationship', target)
      store('_rels/.rels', top)
      const types = createRoot(contentTypes, 'Types')
      for (const [Extension, ContentType] of defaultTypes)
        appendRow(types, contentTypes, 'Default', { Extension, ContentType })
      for (const [PartName, ContentType] of overrides)
        appendRow(types, contentTypes, 'Override', { PartName, ContentType })
      store('[Content_Types].xml', types)
      // Level 0 stores the files without compressing them, which costs size but saves time.
      return zipSync(files, { level: 0 })
    },
  }
}

type Package = ReturnType<typeof createPackage>

/** Copies nodes into a part, under their new names. */
const createConverter = (target: Package) => {
  // Counted over the whole document and not per section, so that no two sections write to the same
  // part name.
  const counts = { header: 0, footer: 0 }
  // A kind gets its document with its first note; addNotes later turns these into parts, and a
  // kind without notes gets none.
  const noteParts = new Map<string, Document>()

  const copyAttributes = (source: Element, copy: Element) => {
    for (const attribute of source.attributes) {
      const { namespaceURI, localName, name } = attribute
      // These would bind prefixes to the old namespaces. The serializer writes the declarations
      // that the copy needs.
      if (namespaceURI === declarations) continue
      // Such an address names a picture within the source. The copy gets an r:id from
      // convertElement in its place.
      if (isPictureFrame(source) && (localName === 'src' || localName === 'href')) continue
      const value = newValue(source, attribute)
      if (namespaceURI === wordMl) copy.setAttributeNS(main, newName(localName), value)
      else copy.setAttributeNS(namespaceURI, name, value)
    }
    // The whole file kept its white space.
    if (isWordMl(source, 't') || isWordMl(source, 'delText')) copy.setAttributeNS(xml, 'xml:space', 'preserve')
  }

  /** Running heads and feet stood within their section; now each is a part. */
  const moveRunning = (source: Element, parent: Element, owner: string, depth: number) => {
    const kind = source.localName === 'hdr' ? 'header' : 'footer'
    const part = `${kind}${++counts[kind]}.xml`
    const document = target.createRoot(main, `w:${source.localName}`)
    // The new part becomes the owner, so pictures and links in a header are listed in its own
    // relationships. The depth goes on counting from the section.
    convertChildren(source, document.documentElement, part, depth + 1)
    target.addPart(part, document, kind)
    const type = source.getAttributeNS(wordMl, 'type')
    const reference = parent.ownerDocument.createElementNS(main, `w:${kind}Reference`)
    // Anything but "first" and "even", a missing type included, stands for the ordinary pages.
    reference.setAttributeNS(main, 'w:type', type === 'first' || type === 'even' ? type : 'default')
    reference.setAttributeNS(relations, 'r:id', target.addRelationship(owner, kind, part))
    parent.append(reference)
  }

  const appendNumbered = (parent: Element, name: string, id: string) => {
    const element = parent.ownerDocument.createElementNS(main, name)
    element.setAttributeNS(main, 'w:id', id)
    return parent.appendChild(element)
  }

  /** Notes stood where the text refers to them; now a part holds all of a kind. */
  const moveNote = (source: Element, parent: Element, depth: number) => {
    const kind = source.localName
    const notes = noteParts.get(kind) ?? target.createRoot(main, `w:${kind}s`)
    noteParts.set(kind, notes)
    // Ids begin at 1 and tie the reference to its note. The note is appended before its content is
    // converted, so the count has already moved on by then.
    const id = `${notes.documentElement.childElementCount + 1}`
    appendNumbered(parent, `w:${kind}Reference`, id)
    convertChildren(source, appendNumbered(notes.documentElement, `w:${kind}`, id), `${kind}s.xml`, depth + 1)
  }

  const copyLink = (source: Element, link: Element, owner: string) => {
    const address = source.getAttributeNS(wordMl, 'dest')
    const bookmark = source.getAttributeNS(wordMl, 'bookmark')
    // An address wins over a bookmark, which is used only without one. An outer address must be
    // marked as external, or it would be taken for a part of the package.
    if (address) link.setAttributeNS(relations, 'r:id', target.addRelationship(owner, 'hyperlink', address, true))
    else if (bookmark) link.setAttributeNS(main, 'w:anchor', bookmark)
  }

  /** Bookmarks and reviewers' notes stood in elements of one kind. */
  const convertAnnotation = (source: Element, parent: Element, owner: string, depth: number) => {
    const name = annotationNames[source.getAttributeNS(wordMl, 'type') ?? '']
    // An annotation of a type that isn't in the map is dropped together with all that it holds.
    if (!name) return
    const copy = parent.ownerDocument.createElementNS(main, name)
    const bookmark = source.getAttributeNS(wordMl, 'name')
    if (bookmark) copy.setAttributeNS(main, 'w:name', bookmark)
    parent.append(copy)
    // The direct children are mere wrappers, so their contents move into the copy and they
    // themselves don't.
    for (const content of source.children) convertChildren(content, copy, owner, depth + 1)
  }

  const convertElement = (source: Element, parent: Element, owner: string, depth: number) => {
    // The bytes were stored before the conversion began, and their Base64 would otherwise show up
    // as text.
    if (isWordMl(source, 'binData')) return
    if (source.namespaceURI === annotations && source.localName === 'annotation') {
      return convertAnnotation(source, parent, owner, depth)
    }
    // A hint's element dissolves: its children go straight to the parent, which lets sections end
    // up directly in the body.
    if (source.namespaceURI === hints) return convertChildren(source, parent, owner, depth + 1)
    const isRunning = isWordMl(source, 'hdr') || isWordMl(source, 'ftr')
    // The parent is a copy and bears its new name. Heads and feet found elsewhere are copied like
    // any other element.
    if (isRunning && parent.localName === 'sectPr') return moveRunning(source, parent, owner, depth)
    const isNote = isWordMl(source, 'footnote') || isWordMl(source, 'endnote')
    // Only a note within a run is moved to the notes part; one that stands elsewhere, as among
    // settings, is copied in place.
    if (isNote && parent.localName === 'r') return moveNote(source, parent, depth)
    const isOld = source.namespaceURI === wordMl
    const page = parent.ownerDocument
    const copy = isOld
      ? page.createElementNS(main, newName(source.localName))
      : page.createElementNS(source.namespaceURI, source.nodeName)
    if (isWordMl(source, 'hlink')) copyLink(source, copy, owner)
    else copyAttributes(source, copy)
    // A name that was never stored gives undefined, and the frame is then copied without a
    // reference.
    const picture = isPictureFrame(source) ? target.pictureOf(source.getAttribute('src') ?? '') : undefined
    if (picture) copy.setAttributeNS(relations, 'r:id', target.addRelationship(owner, 'image', picture))
    parent.append(copy)
    convertChildren(source, copy, owner, depth + 1)
  }

  const convertNode = (source: Node, parent: Element, owner: string, depth: number) => {
    if (depth > deepest) throw new Error('Word 2003 XML nesting is too deep.')
    if (source.nodeType === Node.ELEMENT_NODE) convertElement(source as Element, parent, owner, depth)
    else if (source.nodeType === Node.TEXT_NODE || source.nodeType === Node.CDATA_SECTION_NODE) {
      // A string is appended as a text node, so CDATA becomes escaped text. Comments and
      // processing instructions match neither case and vanish.
      parent.append(source.nodeValue!)
    }
  }

  const convertChildren = (source: Element, parent: Element, owner: string, depth: number) => {
    for (const child of source.childNodes) convertNode(child, parent, owner, depth)
  }
  return {
    convertChildren,
    /** Adds what belongs to the document but was found throughout its text. */
    addNotes() {
      // Must run after the body is converted, because only then are the notes complete.
      for (const [kind, notes] of noteParts) {
        target.addRelationship('document.xml', `${kind}s`, `${kind}s.xml`)
        target.addPart(`${kind}s.xml`, notes, `${kind}s`)
      }
    },
  }
}

/** A section's properties stood between paragraphs; now they belong to the last paragraph of the section. */
const moveSectionsIntoParagraphs = (body: Element) => {
  const page = body.ownerDocument
  const create = (name: string) => page.createElementNS(main, name)
  // A copy of the list is walked, since sections move away during the loop.
  for (const section of [...body.children]) {
    // The section at the very end of the body stays where it is; there it describes the last
    // section.
    if (section.localName !== 'sectPr' || section === body.lastElementChild) continue
    let paragraph = section.previousElementSibling
    // After a table, or with nothing before it, the section has no paragraph to go to, so an empty
    // one is made for it.
    if (paragraph?.localName !== 'p') {
      paragraph = create('w:p')
      section.before(paragraph)
    }
    let properties = [...paragraph.children].find(({ localName }) => localName === 'pPr')
    if (!properties) {
      properties = create('w:pPr')
      // Paragraph properties have to be the first child of their paragraph, hence prepend.
      paragraph.prepend(properties)
    }
    properties.append(section)
  }
}

const copyDefaultFonts = (defaults: Element, styles: Element) => {
  // Each round steps one level down, so that parent is the w:rFonts element when the loop ends and
  // takes the attributes below.
  let parent = styles
  for (const name of ['w:docDefaults', 'w:rPrDefault', 'w:rPr', 'w:rFonts']) {
    const child = styles.ownerDocument.createElementNS(main, name)
    parent.append(child)
    parent = child
  }
  for (const name of ['ascii', 'h-ansi', 'fareast', 'cs']) {
    const value = defaults.getAttributeNS(wordMl, name)
    if (value !== null) parent.setAttributeNS(main, newName(name), value)
  }
}

/**
 * Each row holds the element's name in the source, then the name that serves as file, relationship
 * and content type, then the new root. "fonts" thus becomes "fontTable.xml" with the root w:fonts.
 */
const supportingParts = [
  ['styles', 'styles', 'w:styles'],
  ['fonts', 'fontTable', 'w:fonts'],
  ['docPr', 'settings', 'w:settings'],
  ['lists', 'numbering', 'w:numbering'],
] as const

/** Turns a Word 2003 XML document into the bytes of a DOCX package. Throws when it is damaged or not allowed. */
export const convertWordMlToDocx = (buffer: ArrayBuffer, element: HTMLElement): ArrayBuffer => {
  // The parser and serializer come from the window that the element lives in; a document without a
  // window falls back to the global ones.
  const view = (element.ownerDocument.defaultView ?? globalThis) as typeof globalThis
  const source = parseSource(buffer, new view.DOMParser())
  const sourceBody = childOf(source, 'body')
  if (!sourceBody) throw new Error('Word 2003 XML document has no body.')
  const target = createPackage(element.ownerDocument, new view.XMLSerializer())
  const { convertChildren, addNotes } = createConverter(target)
  // Pictures may stand anywhere in the source, and all are stored first because convertElement
  // looks up their paths while it copies.
  for (const data of source.getElementsByTagNameNS(wordMl, 'binData')) {
    target.addPicture(data.getAttributeNS(wordMl, 'name') ?? '', data.textContent!)
  }

  const document = target.createRoot(main, 'w:document')
  const body = document.createElementNS(main, 'w:body')
  document.documentElement.append(body)
  convertChildren(sourceBody, body, 'document.xml', 0)
  // Has to happen before addPart, which serializes the body as it stands.
  moveSectionsIntoParagraphs(body)
  target.addPart('document.xml', document, 'document.main')
  addNotes()

  // The source keeps the default fonts with its font list, while a DOCX package expects them among
  // the styles.
  const defaultFonts = childOf(childOf(source, 'fonts'), 'defaultFonts')
  for (const [name, type, root] of supportingParts) {
    const found = childOf(source, name)
    const fonts = name === 'styles' ? defaultFonts : undefined
    // Default fonts alone are reason enough for a styles part, even if the source has no styles.
    if (!found && !fonts) continue
    const part = target.createRoot(main, root)
    // Goes first, because the document defaults must stand before the styles.
    if (fonts) copyDefaultFonts(fonts, part.documentElement)
    if (found) convertChildren(found, part.documentElement, `${type}.xml`, 0)
    // The conversion copied the defaults along with the fonts, but the new font table has no such
    // element.
    if (name === 'fonts') part.getElementsByTagNameNS(main, 'defaultFonts')[0]?.remove()
    target.addRelationship('document.xml', type, `${type}.xml`)
    target.addPart(`${type}.xml`, part, type)
  }
  // The slice has a buffer of exactly its own length, whatever the size of the one that zipSync
  // wrote into.
  return target.finish().slice().buffer as ArrayBuffer
}
