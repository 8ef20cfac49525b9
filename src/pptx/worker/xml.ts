// The XML of presentations. Names come out with fixed prefixes, whatever prefixes and edition of the format a file uses:
// p for PresentationML, a for DrawingML, c for charts, dgm for diagrams, r for relationships, none for the package.

import { toNumber } from '../../codecs/drawing/values'
import { childOf, parseXml as parse, type XmlElement } from '../../codecs/text/xml'

export { toFraction, toNumber } from '../../codecs/drawing/values'
export { childOf, elementsOf, findElements, textOf, type XmlElement } from '../../codecs/text/xml'

const prefixes = new Map([
  ['http://schemas.openxmlformats.org/presentationml/2006/main', 'p'],
  ['http://purl.oclc.org/ooxml/presentationml/main', 'p'],
  ['http://schemas.openxmlformats.org/drawingml/2006/main', 'a'],
  ['http://purl.oclc.org/ooxml/drawingml/main', 'a'],
  ['http://schemas.openxmlformats.org/officeDocument/2006/relationships', 'r'],
  ['http://purl.oclc.org/ooxml/officeDocument/relationships', 'r'],
  ['http://schemas.openxmlformats.org/drawingml/2006/chart', 'c'],
  ['http://purl.oclc.org/ooxml/drawingml/chart', 'c'],
  ['http://schemas.openxmlformats.org/drawingml/2006/diagram', 'dgm'],
  ['http://purl.oclc.org/ooxml/drawingml/diagram', 'dgm'],
  ['http://schemas.openxmlformats.org/markup-compatibility/2006', 'mc'],
  ['http://schemas.openxmlformats.org/package/2006/relationships', ''],
  ['http://schemas.openxmlformats.org/package/2006/content-types', ''],
  // The stored drawing of a diagram holds ordinary shapes under names of its own.
  ['http://schemas.microsoft.com/office/drawing/2008/diagram', 'p'],
])

/** A name that only looks like one of ours must not be taken for it. */
const prefixOf = (namespace: string, written: string) =>
  prefixes.get(namespace) ?? (/^[par]$/.test(written) ? `foreign:${written}` : written)

/** What newer programs say in their own way stands in a file a second time for all others; we are among those. */
const useFallbacks = (element: XmlElement) => {
  element.children = element.children.flatMap(child =>
    typeof child !== 'string' && child.name === 'mc:AlternateContent'
      ? (childOf(child, 'mc:Fallback')?.children ?? [])
      : [child],
  )
  for (const child of element.children) if (typeof child !== 'string') useFallbacks(child)
}

/** The root element of an XML text. Throws on malformed text. */
export const parseXml = (xml: string): XmlElement => {
  const root = parse(xml, prefixOf)
  if (xml.includes('AlternateContent')) useFallbacks(root)
  return root
}

export const isElement = (element: XmlElement | undefined): element is XmlElement => element !== undefined

/** What the first element gives that gives anything. */
export const firstOf = <Value>(elements: readonly XmlElement[], read: (element: XmlElement) => Value | undefined) => {
  for (const element of elements) {
    const value = read(element)
    if (value !== undefined) return value
  }
  return undefined
}

/** An attribute as a number; undefined where it is missing or none. */
export const numberOf = (element: XmlElement | undefined, attribute: string) => toNumber(element?.attributes[attribute])

export const isTrueFlag = (value: string | undefined) => value === '1' || value === 'true'
