// The XML of workbooks. Elements go by their local names; attributes that name relationships begin with "r:".

import { parseXml as parse, type XmlElement } from '../../codecs/text/xml'

export { childOf, elementsOf, findElement, findElements, textOf, type XmlElement } from '../../codecs/text/xml'

const relationships = [
  'http://schemas.openxmlformats.org/officeDocument/2006/relationships',
  'http://purl.oclc.org/ooxml/officeDocument/relationships',
]

/** Parses a document or throws. */
export const parseXml = (xml: string) => parse(xml, namespace => (relationships.includes(namespace) ? 'r' : ''))

/** The attribute `val`, in which DrawingML and SpreadsheetML keep most values. */
export const readVal = (element: XmlElement | undefined) => element?.attributes.val

export const numberAttribute = (element: XmlElement | undefined, name: string) => {
  const text = element?.attributes[name]
  const value = text?.trim() ? Number(text) : Number.NaN
  return Number.isFinite(value) ? value : undefined
}

/** An XML boolean; undefined where the attribute is missing. */
export const booleanAttribute = (element: XmlElement | undefined, name: string) => {
  const text = element?.attributes[name]
  return text === undefined ? undefined : text === '1' || text.toLowerCase() === 'true' || text === 'on'
}

/** The relationship that an element names. */
export const relationshipId = ({ attributes }: XmlElement, name = 'id'): string | undefined => attributes[`r:${name}`]
