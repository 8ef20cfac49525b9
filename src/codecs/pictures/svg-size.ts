// Drawings of few letters over which web views crash or work without end. Even as a picture, one takes the page with it.

import { isEndlesslyNested } from '../text/css-nesting'
import { escapeHtml } from '../text/escape'
import { limitMarks } from '../text/marks'
import { decodeEntities, parseXml, textOf, type XmlElement } from '../text/xml'

/** Elements in one another. */
const deepest = 200

/** Those that are drawn, each as often as others refer to it. */
const mostElements = 1_000_000

/** What declared texts may add, in letters. */
const mostDeclared = 10_000_000

/** A document type as programs write it: it declares short texts and the names of namespaces. */
const plainType =
  /<!DOCTYPE[^"'<>[\]]*(?:"[^"<>[\]]*"\s*|'[^'<>[\]]*'\s*)*(?:\[(?:\s|<!--[^<>]*-->|<!ENTITY\s[^"'<>%]*(?:"(?:[^"<>&]|&#[1-9]\d\d+;)*"|'(?:[^'<>&]|&#[1-9]\d\d+;)*')\s*>|<!(?:ATTLIST|ELEMENT)(?:[^"'<>]|"http[^"<>]*"|'http[^'<>]*')*>)*\]\s*)?>/
const declaredText = /<!ENTITY\s+(\S+)\s+("[^"]*"|'[^']*')/g

/** Any other one, and a style sheet that stands in its own address. */
const hiddenPart = /<!DOCTYPE|<\?xml-stylesheet(?![^?&,]*\?>)/

const innerPart = /^data:(?:image\/svg\+xml|(text\/css))[^,]*?(;base64)?,([\s\S]*)$/i

const refuse = (): never => {
  throw new Error('No web view survives this drawing.')
}

/** The drawing with its declared texts in their places. */
const writeOut = (svg: string) => {
  if (hiddenPart.test(svg.replace(plainType, ''))) refuse()
  const texts = new Map<string, string>()
  for (const [, name, text] of plainType.exec(svg)?.[0].matchAll(declaredText) ?? []) {
    if (!texts.has(name)) texts.set(name, escapeHtml(decodeEntities(text.slice(1, -1))))
  }
  if (!texts.size) return svg
  let added = 0
  return svg.replace(/&([^\s&;]+);/g, (reference, name) => {
    const text = texts.get(name) ?? reference
    added += text.length
    return added > mostDeclared ? refuse() : text
  })
}

/** For letters that are written as codes; others that a pattern finds go. */
const letterOf = (_: string, code?: string) => (code ? String.fromCharCode(Number.parseInt(code, 16)) : '')

/** The size of a drawing that stands in its own address. */
const sizeInside = (address: string): number => {
  if (!/^\s*d/i.test(address)) return 0
  const [, isSheet, base64, data] = innerPart.exec(address.replace(/^\s+|[\t\n\r]/g, '')) ?? []
  if (data === undefined) return 0
  const written = data.replace(/%([\da-f]{2})/gi, letterOf)
  const text = base64 ? atob(written) : written
  return isSheet ? sizeInStyle(text) : sizeOfDrawing(text)
}

/** The same for every address in a style sheet or a value. */
const sizeInStyle = (css: string) => {
  if (isEndlesslyNested(css)) refuse()
  if (!/[:\\]/.test(css)) return 0
  const parts = css.replace(/\\(?:([\da-f]{1,6})\s?|\r?\n)|[\t\r\n]/gi, letterOf).split(/data:/i)
  return parts.slice(1).reduce((size, part, index) => {
    const end = /["']$/.exec(parts[index])?.[0] ?? ')'
    return size + sizeInside(`data:${part.split(end, 1)[0]}`)
  }, 0)
}

/** What else is drawn with an element: a part that it repeats, and those that fill, cut or mark it. */
const referencesOf = ({ name, attributes }: XmlElement) => {
  const found: { id: string; times: number }[] = []
  if (/(?:^|:)(?:use|pattern|feImage)$/.test(name)) {
    found.push({ id: (attributes.href ?? attributes['xlink:href'] ?? '').trim(), times: 1 })
  }
  for (const [attribute, value] of Object.entries(attributes)) {
    if (!value.includes('#')) continue
    for (const [, marker, id] of `${attribute}:${value}`.matchAll(/(marker[\w-]*:\s*)?url\(["'\s]*(#[^"'\s)]+)/gi)) {
      // One stands at every point of a line.
      const points = marker && (attributes.d ?? attributes.points)?.split(/[\s,a-z-]+/i)
      found.push({ id, times: points ? points.length / 2 : 1 })
    }
  }
  return found
}

/** How many elements a web view draws. Throws where it would crash. */
const sizeOfDrawing = (svg: string) => {
  const named = new Map<string, XmlElement>()
  /** Without what is in it, or drawn with it. */
  const own = new Map<XmlElement, number>()
  const sizes = new Map<XmlElement, number>()

  const look = (element: XmlElement, depth: number) => {
    const { name, attributes, children } = element
    if (depth > deepest) refuse()
    if (attributes.id) named.set(`#${attributes.id}`, element)
    // Counted with the element, for others may repeat it.
    let size = 1
    for (const value of Object.values(attributes)) size += sizeInside(value) + sizeInStyle(value)
    if (/(?:^|:)style$/.test(name)) size += sizeInStyle(textOf(element))
    own.set(element, size)
    for (const child of children) {
      if (typeof child !== 'string') look(child, depth + 1)
      else if (limitMarks(child) !== child) refuse()
    }
  }
  const sizeOf = (element: XmlElement | undefined): number => {
    if (!element) return 0
    const known = sizes.get(element)
    if (known !== undefined) return known
    sizes.set(element, 0) // What refers to itself is not drawn.
    let size = own.get(element)!
    for (const child of element.children) if (typeof child !== 'string') size += sizeOf(child)
    for (const { id, times } of referencesOf(element)) size += sizeOf(named.get(id)) * times
    sizes.set(element, size)
    return size
  }
  const root = parseXml(writeOut(svg))
  look(root, 0)
  return sizeOf(root)
}

/** Whether a web view can draw an SVG picture. One that isn't well formed it can't. */
export const isBearableSvg = (bytes: Uint8Array) => {
  const encoding = bytes[0] === 0xff ? 'utf-16le' : bytes[0] === 0xfe ? 'utf-16be' : 'utf-8'
  try {
    return sizeOfDrawing(new TextDecoder(encoding).decode(bytes)) <= mostElements
  } catch {
    return false
  }
}
