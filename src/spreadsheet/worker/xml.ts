// XML to a plain tree, for the small parts of a workbook. It works where there is no DOMParser.

export interface XmlElement {
  /** Without its prefix. */
  name: string
  /** By name as written, prefix included. */
  attributes: ReadonlyMap<string, string>
  children: XmlElement[]
  /** The text that stands directly in it. */
  text: string
}

const namedEntities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

const decodeEntity = (whole: string, name: string) => {
  if (name[0] !== '#') return namedEntities[name] ?? whole
  const code = /^#x/i.test(name) ? Number.parseInt(name.slice(2), 16) : Number.parseInt(name.slice(1), 10)
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
}

/** Replaces character references and the five predefined entities; documents can't define their own. */
export const decodeEntities = (text: string) =>
  text.includes('&') ? text.replace(/&(#\d+|#x[\da-f]+|\w+);/gi, decodeEntity) : text

const localName = (name: string) => name.slice(name.indexOf(':') + 1)

const attributePattern = /\s+([^\s=/>]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/y
const maxDepth = 250

/** Parses a document or throws. Comments, instructions and the document type are passed over. */
export const parseXml = (xml: string): XmlElement => {
  const top: XmlElement = { name: '', attributes: new Map(), children: [], text: '' }
  const open = [top]
  const fail = (what: string): never => {
    throw new Error(`XML is not well formed: ${what}`)
  }
  const skipTo = (end: string, from: number) => {
    const found = xml.indexOf(end, from)
    return found < 0 ? fail(`no ${end}`) : found + end.length
  }

  let at = 0
  while (at < xml.length) {
    const parent = open[open.length - 1]!
    const tag = xml.indexOf('<', at)
    if (tag !== at) parent.text += decodeEntities(xml.slice(at, tag < 0 ? xml.length : tag))
    if (tag < 0) break
    const next = xml[tag + 1]
    if (next === '?') at = skipTo('?>', tag)
    else if (next === '!') {
      if (xml.startsWith('<!--', tag)) at = skipTo('-->', tag + 4)
      else if (xml.startsWith('<![CDATA[', tag)) {
        at = skipTo(']]>', tag)
        parent.text += xml.slice(tag + 9, at - 3)
      } else at = skipTo('>', tag)
    } else if (next === '/') {
      at = skipTo('>', tag)
      const name = localName(xml.slice(tag + 2, at - 1).trim())
      if (open.length === 1 || open.pop()!.name !== name) fail(`unexpected end of ${name}`)
    } else {
      const attributes = new Map<string, string>()
      let end = tag + 1
      while (end < xml.length && !/[\s/>]/.test(xml[end]!)) end++
      const element: XmlElement = { name: localName(xml.slice(tag + 1, end)), attributes, children: [], text: '' }
      attributePattern.lastIndex = end
      for (let match = attributePattern.exec(xml); match; match = attributePattern.exec(xml)) {
        attributes.set(match[1]!, decodeEntities(match[2] ?? match[3]!))
        end = attributePattern.lastIndex
      }
      at = skipTo('>', end)
      if (
        xml
          .slice(end, at - 1)
          .replace('/', '')
          .trim()
      )
        fail(`the tag ${element.name}`)
      parent.children.push(element)
      if (xml[at - 2] === '/') continue
      if (open.push(element) > maxDepth) fail('nested too deeply')
    }
  }
  return open.length === 1 && top.children.length ? top.children[0]! : fail('it ends too early')
}

export const findChild = (element: XmlElement | undefined, name: string) =>
  element?.children.find(child => child.name === name)

export const findChildren = (element: XmlElement | undefined, name: string) =>
  element?.children.filter(child => child.name === name) ?? []

/** The first descendant of a name, in document order. */
export const findDescendant = (element: XmlElement | undefined, name: string): XmlElement | undefined => {
  for (const child of element?.children ?? []) {
    const found = child.name === name ? child : findDescendant(child, name)
    if (found) return found
  }
  return undefined
}

export const findDescendants = (element: XmlElement | undefined, name: string): XmlElement[] =>
  (element?.children ?? []).flatMap(child => [...(child.name === name ? [child] : []), ...findDescendants(child, name)])

/** All text below an element. */
export const textContent = (element: XmlElement | undefined): string =>
  element ? element.text + element.children.map(textContent).join('') : ''

/** The attribute `val`, in which DrawingML and SpreadsheetML keep most values. */
export const readVal = (element: XmlElement | undefined) => element?.attributes.get('val')

export const numberAttribute = (element: XmlElement | undefined, name: string) => {
  const text = element?.attributes.get(name)
  const value = text?.trim() ? Number(text) : Number.NaN
  return Number.isFinite(value) ? value : undefined
}

/** An XML boolean; undefined where the attribute is missing. */
export const booleanAttribute = (element: XmlElement | undefined, name: string) => {
  const text = element?.attributes.get(name)
  return text === undefined ? undefined : text === '1' || text.toLowerCase() === 'true' || text === 'on'
}

/** The relationship that an element names, whatever prefix the document gives to that namespace. */
export const relationshipId = ({ attributes }: XmlElement, name = 'id') =>
  attributes.get(`r:${name}`) ?? [...attributes].find(([key]) => key.endsWith(`:${name}`))?.[1] ?? undefined
