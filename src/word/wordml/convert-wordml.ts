// Word 2003 XML documents, rewritten as the DOCX packages that they became.

import { childOf, elementsOf, findElements, parseXml, textOf, type XmlElement } from '../../codecs/text/xml'
import { lookup } from '../lookup'
import { decodeWordMlBytes } from './encoding'
import { annotationNames, newName, newValue } from './names'
import { createPackage, type DocxPackage, element } from './package-writer'

/** Our prefixes, whatever a document calls these. */
const prefixes = lookup<string>({
  'http://schemas.microsoft.com/office/word/2003/wordml': 'w',
  'http://schemas.microsoft.com/office/word/2003/auxHint': 'wx',
  'http://schemas.microsoft.com/aml/2001/core': 'aml',
  'urn:schemas-microsoft-com:vml': 'v',
})

/**
 * Bound for the depth that convertChildren counts, which starts at 0 for the body. It ends the
 * recursion with a readable error instead of an exhausted stack.
 */
const deepest = 256

/**
 * Gives the root with its names under our prefixes, and the namespaces by prefix, which
 * createPackage later declares on the parts.
 */
const parseSource = (bytes: Uint8Array) => {
  const text = decodeWordMlBytes(bytes)
  // Tested on the decoded text, so the encoding makes no difference, and before the parser sees
  // any of it.
  if (/<!(?:DOCTYPE|ENTITY)\b/i.test(text)) {
    throw new Error('Word 2003 XML must not contain a DTD or entity declarations.')
  }
  const namespaces = new Map<string, string>()
  const prefixOf = (namespace: string, written: string) => {
    // Later code compares plain names such as `w:p`, so a prefix must stand for one namespace. A
    // file that binds `x` to the WordML namespace gets `w` for it; one that binds `w` to something
    // else gets `other-w`.
    const prefix = prefixes[namespace] ?? (/^(?:w|wx|aml|v|r)$/.test(written) ? `other-${written}` : written)
    if (prefix && namespace) namespaces.set(prefix, namespace)
    return prefix
  }
  let root: XmlElement | undefined
  try {
    root = parseXml(text, prefixOf)
  } catch {
    // Told below.
  }
  // A failed parse leaves root undefined and so ends in the same error as a wrong root element.
  if (root?.name !== 'w:wordDocument') throw new Error('Invalid Word 2003 XML document.')
  return { root, namespaces }
}

const isPictureFrame = ({ name }: XmlElement) => name === 'v:imagedata' || name === 'v:fill'

/** Copies nodes into a part, under their new names. */
const createConverter = (target: DocxPackage) => {
  const counts = { header: 0, footer: 0 }
  const noteParts = new Map<string, XmlElement>()

  /** Elements that were written alike share their attributes, in the source and in the copy. */
  const known = new Map<XmlElement['attributes'], XmlElement['attributes']>()
  // The cache goes by the identity of the attributes object, while the result also depends on the
  // element's name. It holds as long as elements that share the object share their name too. Since
  // copies share the result, nobody may change it afterwards.
  const newAttributes = (source: XmlElement) => {
    const made = known.get(source.attributes)
    if (made) return made
    const attributes: Record<string, string> = {}
    for (const [name, value] of Object.entries(source.attributes)) {
      // The old address names a `w:binData` element and means nothing in a package; convertElement
      // puts a relationship id in its place.
      if (isPictureFrame(source) && /^(?:.*:)?(?:src|href)$/.test(name)) continue
      attributes[newName(name)] = name.startsWith('w:') ? newValue(source.name, name, value) : value
    }
    // The whole file kept its white space.
    if (source.name === 'w:t' || source.name === 'w:delText') attributes['xml:space'] = 'preserve'
    known.set(source.attributes, attributes)
    return attributes
  }

  /** Running heads and feet stood within their section; now each is a part. */
  const moveRunning = (source: XmlElement, owner: string, depth: number) => {
    // The children are converted with the new part as their owner, so links and pictures in a
    // header are entered in that header's relationships, while the reference to the header belongs
    // to the part it was found in. Type "odd", or none, becomes "default".
    const kind = source.name === 'w:hdr' ? 'header' : 'footer'
    const part = `${kind}${++counts[kind]}.xml`
    target.addPart(part, element(source.name, {}, convertChildren(source, part, depth + 1)), kind)
    const { 'w:type': type } = source.attributes
    return element(`w:${kind}Reference`, {
      'w:type': type === 'first' || type === 'even' ? type : 'default',
      'r:id': target.addRelationship(owner, kind, part),
    })
  }

  /** Notes stood where the text refers to them; now a part holds all of a kind. */
  const moveNote = (source: XmlElement, depth: number) => {
    // The number is taken and the note is put in its place before its content is converted, so
    // that a further note met inside gets the next number. Ids start at 1, and note and reference
    // carry the same one.
    const notes = noteParts.get(source.name) ?? element(`${source.name}s`)
    noteParts.set(source.name, notes)
    const id = { 'w:id': `${notes.children.length + 1}` }
    const note = element(source.name, id)
    notes.children.push(note)
    note.children.push(...convertChildren(source, partOfNotes(source.name), depth + 1))
    return element(`${source.name}Reference`, id)
  }
  const partOfNotes = (name: string) => `${name.slice(2)}s.xml`

  const linkAttributes = ({ attributes }: XmlElement, owner: string): Record<string, string> => {
    const { 'w:dest': address, 'w:bookmark': bookmark } = attributes
    // An address outside the package needs a relationship; a bookmark within the document is named
    // directly.
    if (address) return { 'r:id': target.addRelationship(owner, 'hyperlink', address, true) }
    return bookmark ? { 'w:anchor': bookmark } : {}
  }

  /** Bookmarks and reviewers' notes stood in elements of one kind. */
  const convertAnnotation = (source: XmlElement, owner: string, depth: number) => {
    const { 'w:type': type = '', 'w:name': bookmark } = source.attributes
    const name = annotationNames[type]
    // Takes the children out of the wrapping content elements. Annotations without a new name
    // aren't converted at all, so their text leaves no notes, parts or relationships behind.
    const content = name ? elementsOf(source).flatMap(inner => convertChildren(inner, owner, depth + 1)) : []
    return name && element(name, bookmark ? { 'w:name': bookmark } : {}, content)
  }

  const convertElement = (source: XmlElement, parent: XmlElement, owner: string, depth: number) => {
    const { name } = source
    if (name === 'w:binData') return undefined
    if (name === 'aml:annotation') return convertAnnotation(source, owner, depth)
    // Parents are checked because these names mean a head or a note just in these places;
    // elsewhere such elements are copied like others.
    if (/^w:(?:hdr|ftr)$/.test(name) && parent.name === 'w:sectPr') return moveRunning(source, owner, depth)
    if (/^w:(?:foot|end)note$/.test(name) && parent.name === 'w:r') return moveNote(source, depth)
    const attributes = name === 'w:hlink' ? linkAttributes(source, owner) : newAttributes(source)
    // Finds a picture only if addPicture has stored it before. When its data was damaged, the
    // frame stays without an id.
    const picture = isPictureFrame(source) ? target.pictureOf(source.attributes.src ?? '') : undefined
    const link = picture && { 'r:id': target.addRelationship(owner, 'image', picture) }
    // The link goes into a fresh object because the attributes may be shared with other copies.
    return element(
      newName(name),
      link ? { ...attributes, ...link } : attributes,
      convertChildren(source, owner, depth + 1),
    )
  }

  const convertChildren = (source: XmlElement, owner: string, depth: number) => {
    // An empty element may stand one level deeper, since nothing below it has to be visited.
    if (source.children.length && depth > deepest) throw new Error('Word 2003 XML nesting is too deep.')
    const converted: XmlElement['children'] = []
    for (const child of source.children) {
      if (typeof child === 'string') converted.push(child)
      // Hints only stand around what they are about.
      else if (child.name.startsWith('wx:')) {
        for (const inner of convertChildren(child, owner, depth + 1)) converted.push(inner)
      } else {
        const copy = convertElement(child, source, owner, depth)
        if (copy) converted.push(copy)
      }
    }
    return converted
  }

  return {
    convertChildren,
    /** Adds what belongs to the document but was found throughout its text. */
    addNotes() {
      // Has to run after the text is converted, because the notes gather on the way. For
      // `w:footnote` the part is footnotes.xml and its type footnotes.
      for (const [name, notes] of noteParts) {
        const part = partOfNotes(name)
        target.addRelationship('document.xml', part.slice(0, -4), part)
        target.addPart(part, notes, part.slice(0, -4))
      }
    },
  }
}

/** A section's properties stood between paragraphs; now they belong to the last paragraph of the section. */
const moveSectionsIntoParagraphs = (blocks: XmlElement['children']) => {
  const moved: XmlElement['children'] = []
  for (const [index, block] of blocks.entries()) {
    // The last section properties of the body stay where they are, as they describe the final
    // section.
    const isInner = typeof block !== 'string' && block.name === 'w:sectPr' && index < blocks.length - 1
    if (!isInner) {
      moved.push(block)
      continue
    }
    let last = moved[moved.length - 1]
    // A section that ends with a table, or starts the body, has no paragraph to hold its
    // properties, so an empty one is added.
    if (typeof last !== 'object' || last.name !== 'w:p') moved.push((last = element('w:p')))
    const properties = childOf(last, 'w:pPr') ?? element('w:pPr')
    // Paragraph properties must come first in their paragraph, so new ones go in front of the
    // runs.
    if (!last.children.includes(properties)) last.children.unshift(properties)
    properties.children.push(block)
  }
  return moved
}

/** Fonts that hold where no style names others. */
const defaultFonts = ({ attributes }: XmlElement) => {
  const fonts = ['w:ascii', 'w:h-ansi', 'w:fareast', 'w:cs'].flatMap(name =>
    attributes[name] === undefined ? [] : [[newName(name), attributes[name]]],
  )
  // Wraps from the inside out: the fonts end up in `w:rPr`, that in `w:rPrDefault`, and that in
  // `w:docDefaults`.
  return ['w:rPr', 'w:rPrDefault', 'w:docDefaults'].reduce(
    (inner, name) => element(name, {}, [inner]),
    element('w:rFonts', Object.fromEntries(fonts)),
  )
}

/**
 * The old element, the name that serves as relationship type, content type and file name, and the
 * root element of the new part.
 */
const supportingParts = [
  ['w:styles', 'styles', 'w:styles'],
  ['w:fonts', 'fontTable', 'w:fonts'],
  ['w:docPr', 'settings', 'w:settings'],
  ['w:lists', 'numbering', 'w:numbering'],
] as const

/** Turns a Word 2003 XML document into a DOCX package. Throws when it is damaged or not allowed. */
export const convertWordMlToDocx = (bytes: Uint8Array) => {
  const { root, namespaces } = parseSource(bytes)
  const body = childOf(root, 'w:body')
  if (!body) throw new Error('Word 2003 XML document has no body.')
  const target = createPackage(namespaces)
  const { convertChildren, addNotes } = createConverter(target)
  // All pictures are stored before the text is converted, since a frame asks for its picture by
  // name at the moment it is copied.
  for (const data of findElements(root, 'w:binData')) target.addPicture(data.attributes['w:name'] ?? '', textOf(data))

  const blocks = moveSectionsIntoParagraphs(convertChildren(body, 'document.xml', 0))
  target.addPart('document.xml', element('w:document', {}, [element('w:body', {}, blocks)]), 'document.main')
  addNotes()

  const fonts = childOf(root, 'w:fonts', 'w:defaultFonts')
  for (const [name, type, newRoot] of supportingParts) {
    const source = childOf(root, name)
    // Default fonts stand among the fonts in the source but among the styles in a package. They
    // are put first there, and left out of the font table below.
    const defaults = fonts && type === 'styles' ? [defaultFonts(fonts)] : []
    if (!source && !defaults.length) continue
    const content = source ? convertChildren(source, `${type}.xml`, 0) : []
    const kept = content.filter(child => typeof child === 'string' || child.name !== 'w:defaultFonts')
    target.addRelationship('document.xml', type, `${type}.xml`)
    target.addPart(`${type}.xml`, element(newRoot, {}, [...defaults, ...kept]), type)
  }
  return target.finish()
}
