// Reads XML into plain records. Names come out with fixed prefixes, whatever prefixes and edition of the format a file
// uses: p for PresentationML, a for DrawingML, c for charts, dgm for diagrams, r for relationships, none for the package.

export interface XmlElement {
  name: string
  attributes: Readonly<Record<string, string>>
  children: XmlElement[]
  /** The element's own text, white space included. */
  text: string
}

const prefixes: Readonly<Record<string, string>> = {
  'http://schemas.openxmlformats.org/presentationml/2006/main': 'p:',
  'http://purl.oclc.org/ooxml/presentationml/main': 'p:',
  'http://schemas.openxmlformats.org/drawingml/2006/main': 'a:',
  'http://purl.oclc.org/ooxml/drawingml/main': 'a:',
  'http://schemas.openxmlformats.org/officeDocument/2006/relationships': 'r:',
  'http://purl.oclc.org/ooxml/officeDocument/relationships': 'r:',
  'http://schemas.openxmlformats.org/drawingml/2006/chart': 'c:',
  'http://purl.oclc.org/ooxml/drawingml/chart': 'c:',
  'http://schemas.openxmlformats.org/drawingml/2006/diagram': 'dgm:',
  'http://purl.oclc.org/ooxml/drawingml/diagram': 'dgm:',
  'http://schemas.openxmlformats.org/markup-compatibility/2006': 'mc:',
  'http://schemas.openxmlformats.org/package/2006/relationships': '',
  'http://schemas.openxmlformats.org/package/2006/content-types': '',
  // The stored drawing of a diagram holds ordinary shapes under names of its own.
  'http://schemas.microsoft.com/office/drawing/2008/diagram': 'p:',
}

const references: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

const decodeReferences = (text: string) =>
  text.includes('&')
    ? text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w+));/gi, (whole, hex, decimal, name) => {
        if (name) return references[name] ?? whole
        const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
        return code <= 0x10ffff ? String.fromCodePoint(code) : '\ufffd'
      })
    : text

/** The namespaces in force at an element, with the names already translated under them. */
interface Scope {
  namespaces: ReadonlyMap<string, string>
  elements: Map<string, string>
  attributes: Map<string, string>
}

const createScope = (namespaces: ReadonlyMap<string, string>): Scope => ({
  namespaces,
  elements: new Map(),
  attributes: new Map(),
})

const translateName = (name: string, { namespaces }: Scope, isAttribute: boolean) => {
  const colon = name.indexOf(':')
  if (isAttribute && colon < 0) return name
  const prefix = colon < 0 ? '' : name.slice(0, colon)
  const known = prefixes[namespaces.get(prefix) ?? '']
  if (known !== undefined && !(isAttribute && known === '')) return known + name.slice(colon + 1)
  // A name that only looks like one of ours must not be taken for it.
  return known !== undefined || /^[par]$/.test(prefix) ? `foreign:${name}` : name
}

const remember = (names: Map<string, string>, name: string, scope: Scope, isAttribute: boolean) => {
  let translated = names.get(name)
  if (translated === undefined) names.set(name, (translated = translateName(name, scope, isAttribute)))
  return translated
}

const noAttributes: XmlElement['attributes'] = Object.freeze(Object.create(null))

const attributesOf = (raw: [string, string][], scope: Scope) => {
  if (!raw.length) return noAttributes
  const attributes: Record<string, string> = Object.create(null)
  for (const [rawName, value] of raw) {
    const name = remember(scope.attributes, rawName, scope, true)
    if (name in attributes) throw new Error(`Two attributes are named ${name}`)
    attributes[name] = value
  }
  return attributes
}

const markup: readonly (readonly [opening: string, closing: string])[] = [
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<?', '?>'],
]

/** Where a document type declaration ends, its own declarations included. */
const endOfDoctype = (xml: string, start: number) => {
  const close = xml.indexOf('>', start)
  const subset = xml.indexOf('[', start)
  return subset < 0 || subset > close ? close : xml.indexOf('>', xml.indexOf(']', subset))
}

/** What newer programs say in their own way stands here a second time for all others; we are among those. */
const useFallback = ({ children }: XmlElement) => {
  const alternatives = children.pop()
  children.push(...(find(alternatives, 'mc:Fallback')?.children ?? []))
}

/** The root element of an XML text. Entities that a file declares stay unread. Throws on malformed text. */
export const parseXml = (xml: string): XmlElement => {
  const root: XmlElement = { name: '', attributes: noAttributes, children: [], text: '' }
  const open: { element: XmlElement; rawName: string; scope: Scope }[] = [
    { element: root, rawName: '', scope: createScope(new Map()) },
  ]
  const tag = /<([^\s/>=<]+)/y
  const attribute = /\s+([^\s=/<>]+)(?:\s*=\s*(?:"([^"<]*)"|'([^'<]*)'))?/y
  const tagEnd = /\s*(\/?)>/y
  const matchAt = (pattern: RegExp, at: number) => {
    pattern.lastIndex = at
    return pattern.exec(xml)
  }

  let at = 0
  while (at < xml.length) {
    const current = open[open.length - 1]
    const start = xml.indexOf('<', at)
    if (start !== at) current.element.text += decodeReferences(xml.slice(at, start < 0 ? xml.length : start))
    if (start < 0) break
    const second = xml[start + 1]
    if (second === '/') {
      const end = xml.indexOf('>', start)
      if (end < 0 || xml.slice(start + 2, end).trimEnd() !== current.rawName) throw new Error('Malformed XML')
      open.pop()
      if (current.element.name === 'mc:AlternateContent') useFallback(open[open.length - 1].element)
      at = end + 1
      continue
    }
    if (second === '!' || second === '?') {
      const section = markup.find(([opening]) => xml.startsWith(opening, start))
      const end = section ? xml.indexOf(section[1], start + section[0].length) : endOfDoctype(xml, start)
      if (end < 0) throw new Error('Malformed XML')
      if (section?.[1] === ']]>') current.element.text += xml.slice(start + 9, end)
      at = end + (section?.[1].length ?? 1)
      continue
    }
    const opening = matchAt(tag, start)
    if (!opening) throw new Error('Malformed XML')
    const rawName = opening[1]
    const raw: [string, string][] = []
    let namespaces: Map<string, string> | undefined
    let position = tag.lastIndex
    for (let found = matchAt(attribute, position); found; found = matchAt(attribute, position)) {
      position = attribute.lastIndex
      const value = decodeReferences(found[2] ?? found[3] ?? '')
      if (found[1] === 'xmlns' || found[1].startsWith('xmlns:')) {
        namespaces ??= new Map(current.scope.namespaces)
        namespaces.set(found[1].slice(6), value)
      } else raw.push([found[1], value])
    }
    const ending = matchAt(tagEnd, position)
    if (!ending) throw new Error('Malformed XML')
    const scope = namespaces ? createScope(namespaces) : current.scope
    const name = remember(scope.elements, rawName, scope, false)
    const element: XmlElement = { name, attributes: attributesOf(raw, scope), children: [], text: '' }
    current.element.children.push(element)
    if (!ending[1]) open.push({ element, rawName, scope })
    at = tagEnd.lastIndex
  }
  if (open.length !== 1 || root.children.length !== 1) throw new Error('Malformed XML')
  return root.children[0]
}

/** The first element at the end of a path of names; undefined where a step is missing. */
export const find = (element: XmlElement | undefined, ...path: string[]): XmlElement | undefined => {
  let current = element
  for (const name of path) {
    if (!current) return undefined
    current = current.children.find(child => child.name === name)
  }
  return current
}

export const isElement = (element: XmlElement | undefined): element is XmlElement => element !== undefined

/** The children of one name, in document order. */
export const findAll = (element: XmlElement | undefined, name: string): XmlElement[] =>
  element ? element.children.filter(child => child.name === name) : []

/** Every element of one name below this one, in document order. */
export const findDeep = (element: XmlElement, name: string, found: XmlElement[] = []): XmlElement[] => {
  for (const child of element.children) {
    if (child.name === name) found.push(child)
    findDeep(child, name, found)
  }
  return found
}

/** The leading number of a text; undefined where there is none. */
export const toNumber = (value: string | undefined): number | undefined => {
  const number = Number.parseFloat(value ?? '')
  return Number.isFinite(number) ? number : undefined
}

/** An attribute as a number; undefined where it is missing or none. */
export const numberOf = (element: XmlElement | undefined, attribute: string) => toNumber(element?.attributes[attribute])

export const isTrueFlag = (value: string | undefined) => value === '1' || value === 'true'

/** A share as the format writes it: in thousandths of a percent, or with a percent sign. */
export const toFraction = (value: string | undefined): number | undefined => {
  const number = toNumber(value)
  if (number === undefined) return undefined
  return value!.trimEnd().endsWith('%') ? number / 100 : number / 100_000
}
