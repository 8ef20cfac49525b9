// XML 1.0 with namespaces, as plain records that keep elements and texts in their order.

export interface XmlElement {
  /** With the prefix that the reader's `PrefixOf` gives to its namespace. */
  name: string
  /** Shared by elements that are written alike. */
  attributes: Readonly<Record<string, string>>
  /** Without the white space that only lays out the file. */
  children: (XmlElement | string)[]
}

/**
 * By which prefix a reader knows a namespace, whatever a document calls it; "" for none. The namespace is "" where the
 * document declares none for its own prefix.
 */
type PrefixOf = (namespace: string, written: string) => string

/** What walks down a tree may call itself this often. No sound document comes near. */
const maxDepth = 1000

const references = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
])

const decodeReference = (whole: string, name: string) => {
  if (name[0] !== '#') return references.get(name) ?? whole
  const code = /^#x/i.test(name) ? Number.parseInt(name.slice(2), 16) : Number(name.slice(1))
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
}

/** Replaces character references and the five predefined entities. Those that a document declares stay as written. */
export const decodeEntities = (text: string) =>
  text.includes('&') ? text.replace(/&(#\d+|#x[\da-f]+|\w+);/gi, decodeReference) : text

const damaged = () => new Error('The XML is not well formed.')

interface Tag {
  written: string
  name: string
  attributes: Record<string, string>
  isEmpty: boolean
}

/** What holds below an element that declares namespaces, with the tags met there so far. */
interface Scope {
  outer?: Scope
  namespaces: Map<string, string>
  tags: Map<string, Tag>
}

const createScope = (outer?: Scope): Scope => ({ outer, namespaces: new Map(), tags: new Map() })

const translate = (written: string, scope: Scope, prefixOf: PrefixOf) => {
  const colon = written.indexOf(':')
  const own = written.slice(0, Math.max(colon, 0))
  let declaring: Scope | undefined = scope
  while (declaring && !declaring.namespaces.has(own)) declaring = declaring.outer
  const prefix = prefixOf(declaring?.namespaces.get(own) ?? '', own)
  return (prefix && `${prefix}:`) + written.slice(colon + 1)
}

const hasOwn = Object.prototype.hasOwnProperty

const namePattern = /[^\s/>=<]+/y
const attributePattern = /\s+([^\s=/<>]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/y
const endPattern = /\s*(\/?)>/y

const matchAt = (pattern: RegExp, text: string, at: number) => {
  pattern.lastIndex = at
  return pattern.exec(text)
}

/** Reads the start tag whose name begins at `start`. `end` is the place behind it, `scope` what holds inside. */
const readTag = (text: string, start: number, outer: Scope, prefixOf: PrefixOf) => {
  const close = text.indexOf('>', start)
  const known = outer.tags.get(text.slice(start, close))
  if (known) return { tag: known, scope: outer, end: close + 1 }

  const written = matchAt(namePattern, text, start)?.[0]
  if (close < 0 || !written) throw damaged()
  const own: [string, string][] = []
  let scope = outer
  let at = start + written.length
  for (let found = matchAt(attributePattern, text, at); found; found = matchAt(attributePattern, text, at)) {
    at = attributePattern.lastIndex
    const name = found[1]
    const value = decodeEntities(found[2] ?? found[3] ?? '')
    if (name === 'xmlns' || name.startsWith('xmlns:')) {
      if (scope === outer) scope = createScope(outer)
      scope.namespaces.set(name.slice(6), value)
    } else own.push([name, value])
  }
  const ending = matchAt(endPattern, text, at)
  if (!ending) throw damaged()
  const end = endPattern.lastIndex

  const attributes: Record<string, string> = {}
  for (const [name, value] of own) {
    let translated = name.includes(':') ? translate(name, scope, prefixOf) : name
    // One that lost its prefix would be taken for the element's own.
    if (!translated.includes(':')) translated = name
    if (hasOwn.call(attributes, translated)) throw damaged()
    attributes[translated] = value
  }
  const tag: Tag = { written, name: translate(written, scope, prefixOf), attributes, isEmpty: ending[1] === '/' }
  // A ">" may stand in a value; only what ends at the first one is found again by its text.
  if (scope === outer && end === close + 1) scope.tags.set(text.slice(start, close), tag)
  return { tag, scope, end }
}

/** The place behind a comment, an instruction or a document type, with the declarations that it may hold. */
const skipOther = (text: string, start: number) => {
  const closing = text.startsWith('<!--', start) ? '-->' : text[start + 1] === '?' ? '?>' : '>'
  let end = text.indexOf(closing, start + (closing === '-->' ? 4 : 2))
  if (closing === '>' && end >= 0 && text.slice(start, end).includes('[')) {
    const inner = text.indexOf(']', start)
    end = inner < 0 ? -1 : text.indexOf('>', inner)
  }
  if (end < 0) throw damaged()
  return end + closing.length
}

interface ReadingOptions {
  /** White space between elements is text like any other. */
  keepsSpace?: boolean
  /** Called with every element as it ends. What is taken stays out of the tree, so that a long text needs little room. */
  take?(element: XmlElement, parent: XmlElement): boolean
}

/**
 * Parses a whole document and gives its root. Throws when it isn't well formed or nests more than a thousand elements;
 * its document type is passed over.
 */
export const parseXml = (
  text: string,
  prefixOf: PrefixOf = (_, written) => written,
  { keepsSpace = false, take }: ReadingOptions = {},
): XmlElement => {
  const top: XmlElement = { name: '', attributes: {}, children: [] }
  const open: { parent: XmlElement; scope: Scope; written: string }[] = []
  let parent = top
  let scope = createScope()
  let position = 0

  for (let start = text.indexOf('<'); start >= 0; start = text.indexOf('<', position)) {
    const next = text[start + 1]
    if (start > position && open.length) {
      const between = text.slice(position, start)
      // White space counts only where it is all that an element holds.
      if (keepsSpace || between.trim() || (next === '/' && !parent.children.length)) {
        parent.children.push(decodeEntities(between))
      }
    }
    if (next === '/') {
      const closed = open.pop()
      if (!closed || !text.startsWith(closed.written, start + 2)) throw damaged()
      position = start + 2 + closed.written.length
      while (text[position] !== '>') if (!/\s/.test(text[position++] ?? '')) throw damaged()
      position++
      const ended = parent
      ;({ parent, scope } = closed)
      if (take?.(ended, parent)) parent.children.pop()
    } else if (open.length && text.startsWith('<![CDATA[', start)) {
      const end = text.indexOf(']]>', start)
      if (end < 0) throw damaged()
      parent.children.push(text.slice(start + 9, end))
      position = end + 3
    } else if (next === '!' || next === '?') {
      position = skipOther(text, start)
    } else {
      const { tag, scope: inner, end } = readTag(text, start + 1, scope, prefixOf)
      const element: XmlElement = { name: tag.name, attributes: tag.attributes, children: [] }
      parent.children.push(element)
      position = end
      if (tag.isEmpty) {
        if (take?.(element, parent)) parent.children.pop()
        continue
      }
      if (open.push({ parent, scope, written: tag.written }) > maxDepth) throw damaged()
      parent = element
      scope = inner
    }
  }
  const [root] = top.children
  if (open.length || top.children.length !== 1 || typeof root !== 'object') throw damaged()
  return root
}

/** The elements directly below another one: all, or those of a name. */
export const elementsOf = (element: XmlElement | undefined, name?: string) =>
  (element?.children ?? []).filter(
    (child): child is XmlElement => typeof child !== 'string' && (name === undefined || child.name === name),
  )

/** The first element at the end of a path of names; undefined where a step is missing. */
export const childOf = (element: XmlElement | undefined, ...path: string[]) => {
  let found = element
  for (const name of path) {
    found = found?.children.find((child): child is XmlElement => typeof child !== 'string' && child.name === name)
  }
  return found
}

/** All text below an element. */
export const textOf = (element: XmlElement | undefined): string =>
  element ? element.children.map(child => (typeof child === 'string' ? child : textOf(child))).join('') : ''

/** The first element of that name below another one, in document order. */
export const findElement = (element: XmlElement | undefined, name: string): XmlElement | undefined => {
  for (const child of element?.children ?? []) {
    if (typeof child === 'string') continue
    const found = child.name === name ? child : findElement(child, name)
    if (found) return found
  }
  return undefined
}

/** Every element of that name below another one, in document order. */
export const findElements = (element: XmlElement | undefined, name: string, found: XmlElement[] = []) => {
  for (const child of element?.children ?? []) {
    if (typeof child === 'string') continue
    if (child.name === name) found.push(child)
    findElements(child, name, found)
  }
  return found
}
