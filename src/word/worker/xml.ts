// A small XML parser for the parts of office packages: elements and text, without entities or types of a document's own.

import { lookup } from '../lookup'

export interface XmlElement {
  /** With the prefix that `prefixes` gives to its namespace, whatever the document calls it. */
  name: string
  attributes: Record<string, string>
  children: (XmlElement | string)[]
}

const transitional = 'http://schemas.openxmlformats.org/'
const strict = 'http://purl.oclc.org/ooxml/'

/** Our prefix for each namespace, strict and transitional alike. Others keep the prefix that the document gives. */
const prefixes = new Map<string, string>([
  ['urn:schemas-microsoft-com:vml', 'v'],
  ['urn:schemas-microsoft-com:office:office', 'o'],
  ['urn:schemas-microsoft-com:office:word', 'w10'],
  ['http://schemas.microsoft.com/office/word/2010/wordml', 'w14'],
  ['http://schemas.microsoft.com/office/word/2010/wordprocessingShape', 'wps'],
  ['http://schemas.microsoft.com/office/word/2010/wordprocessingGroup', 'wpg'],
  ['http://schemas.microsoft.com/office/word/2010/wordprocessingCanvas', 'wpc'],
  ['http://schemas.microsoft.com/office/drawing/2008/diagram', 'dsp'],
  [`${transitional}markup-compatibility/2006`, 'mc'],
  [`${transitional}package/2006/relationships`, ''],
  ...Object.entries({
    w: ['wordprocessingml/2006/main', 'wordprocessingml/main'],
    r: ['officeDocument/2006/relationships', 'officeDocument/relationships'],
    m: ['officeDocument/2006/math', 'officeDocument/math'],
    a: ['drawingml/2006/main', 'drawingml/main'],
    c: ['drawingml/2006/chart', 'drawingml/chart'],
    dgm: ['drawingml/2006/diagram', 'drawingml/diagram'],
    pic: ['drawingml/2006/picture', 'drawingml/picture'],
    wp: ['drawingml/2006/wordprocessingDrawing', 'drawingml/wordprocessingDrawing'],
  }).flatMap(([prefix, [older, newer]]): [string, string][] => [
    [transitional + older, prefix],
    [strict + newer, prefix],
  ]),
])

const entities = lookup<string>({ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" })

const reference = (whole: string, name: string) => {
  if (name[0] !== '#') return entities[name] ?? ''
  const code = name[1] === 'x' ? Number.parseInt(name.slice(2), 16) : Number(name.slice(1))
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
}

const decode = (text: string) => (text.includes('&') ? text.replace(/&([#\w.-]+);/g, reference) : text)

/** A start tag as read: its attributes are shared by all elements that are written alike. */
interface Tag {
  name: string
  written: string
  attributes: Record<string, string>
  isEmpty: boolean
}

/** What holds below an element: our prefixes for the declared ones, and the tags met so far. */
interface Scope {
  declared: Map<string, string>
  tags: Map<string, Tag>
}

const nameIn = ({ declared }: Scope, written: string) => {
  const colon = written.indexOf(':')
  const own = written.slice(0, Math.max(colon, 0))
  const prefix = declared.get(own) ?? own
  return prefix ? `${prefix}:${written.slice(colon + 1)}` : written.slice(colon + 1)
}

const damaged = () => new Error('The XML of a part is damaged.')

const attributePattern = /\s+([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/gy

/** Attributes of what stands between "<" and ">"; undefined when that ">" belongs to a value. */
const readAttributes = (inside: string) => {
  const name = /^[^\s/]+/.exec(inside)?.[0]
  if (!name) throw damaged()
  const attributes: [string, string][] = []
  attributePattern.lastIndex = name.length
  let end = name.length
  for (let found = attributePattern.exec(inside); found; found = attributePattern.exec(inside)) {
    attributes.push([found[1]!, decode(found[2] ?? found[3] ?? '')])
    end = attributePattern.lastIndex
  }
  const rest = inside.slice(end).trim()
  return rest === '' || rest === '/' ? { written: name, attributes, isEmpty: rest === '/' } : undefined
}

const readTag = (outer: Scope, text: string, start: number) => {
  let end = text.indexOf('>', start)
  const known = outer.tags.get(text.slice(start, end))
  if (known) return { tag: known, scope: outer, end }
  let read: ReturnType<typeof readAttributes>
  for (; end >= 0; end = text.indexOf('>', end + 1)) if ((read = readAttributes(text.slice(start, end)))) break
  if (!read) throw damaged()
  const isDeclaration = ([name]: [string, string]) => name === 'xmlns' || name.startsWith('xmlns:')
  const declarations = read.attributes.filter(isDeclaration)
  const scope = declarations.length ? { declared: new Map(outer.declared), tags: new Map<string, Tag>() } : outer
  for (const [name, uri] of declarations) scope.declared.set(name.slice(6), prefixes.get(uri) ?? name.slice(6))
  const attributes: Record<string, string> = {}
  for (const [name, value] of read.attributes) {
    attributes[name.includes(':') ? nameIn(scope, name) : name] = value
  }
  const { written, isEmpty } = read
  const tag: Tag = { name: nameIn(scope, written), written, attributes, isEmpty }
  if (scope === outer) scope.tags.set(text.slice(start, end), tag)
  return { tag, scope, end }
}

/** Where what begins with "<!" or "<?" ends. */
const skipOther = (text: string, start: number) => {
  const closing = text.startsWith('<!--', start) ? '-->' : text[start + 1] === '?' ? '?>' : '>'
  let end = text.indexOf(closing, start + 2)
  // A document type may hold declarations of its own, which nothing here reads.
  const inner = closing === '>' ? text.indexOf('[', start) : -1
  if (inner >= 0 && inner < end) end = text.indexOf('>', text.indexOf(']', inner))
  if (end < 0) throw damaged()
  return end + closing.length
}

/** Parses a whole part and gives its root. Throws when the text ends early or its tags don't match. */
export const parseXml = (text: string): XmlElement => {
  const top: XmlElement = { name: '', attributes: {}, children: [] }
  const open: { parent: XmlElement; scope: Scope; written: string }[] = []
  let parent = top
  let scope: Scope = { declared: new Map(), tags: new Map() }
  let position = 0

  for (let start = text.indexOf('<'); start >= 0; start = text.indexOf('<', position)) {
    const next = text[start + 1]
    if (start > position && open.length) {
      const between = text.slice(position, start)
      // White space counts only where it is all that an element holds.
      if (between.trim() || (next === '/' && !parent.children.length)) parent.children.push(decode(between))
    }
    if (next === '/') {
      const closed = open.pop()
      if (!closed || !text.startsWith(closed.written, start + 2)) throw damaged()
      position = start + 2 + closed.written.length
      while (text[position] !== '>') if (!/\s/.test(text[position++] ?? '')) throw damaged()
      position++
      ;({ parent, scope } = closed)
    } else if (text.startsWith('<![CDATA[', start)) {
      const end = text.indexOf(']]>', start)
      if (end < 0) throw damaged()
      parent.children.push(text.slice(start + 9, end))
      position = end + 3
    } else if (next === '!' || next === '?') {
      position = skipOther(text, start)
    } else {
      const { tag, scope: inner, end } = readTag(scope, text, start + 1)
      const element: XmlElement = { name: tag.name, attributes: tag.attributes, children: [] }
      parent.children.push(element)
      position = end + 1
      if (!tag.isEmpty) {
        open.push({ parent, scope, written: tag.written })
        parent = element
        scope = inner
      }
    }
  }
  const root = top.children.find((child): child is XmlElement => typeof child !== 'string')
  if (open.length || !root) throw damaged()
  return root
}

export const elementsOf = (element: XmlElement | undefined, name?: string) =>
  (element?.children ?? []).filter(
    (child): child is XmlElement => typeof child !== 'string' && (name === undefined || child.name === name),
  )

export const childOf = (element: XmlElement | undefined, ...path: string[]) => {
  let found = element
  for (const name of path) {
    found = found?.children.find((child): child is XmlElement => typeof child !== 'string' && child.name === name)
  }
  return found
}

/** The `w:val` of a child; undefined without the child or the attribute. */
export const childValue = (element: XmlElement | undefined, name: string) => childOf(element, name)?.attributes['w:val']

/** What a child that switches something on or off says; undefined without the child. */
export const switchOf = (element: XmlElement | undefined, name: string) => {
  const child = childOf(element, name)
  return child && isOn(child.attributes['w:val'])
}

export const isOn = (value: string | undefined) => value === undefined || !/^(?:0|false|off|none)$/i.test(value)

export const textOf = (element: XmlElement): string =>
  element.children.map(child => (typeof child === 'string' ? child : textOf(child))).join('')

/** The first element of that name below another one, in document order. */
export const findElement = (element: XmlElement | undefined, name: string): XmlElement | undefined => {
  for (const child of elementsOf(element)) {
    const found = child.name === name ? child : findElement(child, name)
    if (found) return found
  }
  return undefined
}
