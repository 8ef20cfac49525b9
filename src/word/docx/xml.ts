// The XML of Word documents: names come out with our prefixes, and values that switch something on or off.

import { childOf, parseXml as parse, type XmlElement } from '../../codecs/text/xml'

export { childOf, elementsOf, findElement, textOf, type XmlElement } from '../../codecs/text/xml'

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

/** Parses a whole part and gives its root. Throws when it is damaged. */
export const parseXml = (text: string) => parse(text, (namespace, written) => prefixes.get(namespace) ?? written)

const isSpace = (sign: string | undefined) => sign !== undefined && ' \t\n\r'.includes(sign)

/** Without the white space of XML at its ends; other spaces, such as those that keep words together, are text. */
export const trimSpace = (text: string) => {
  let start = 0
  let end = text.length
  while (isSpace(text[start])) start++
  while (end > start && isSpace(text[end - 1])) end--
  return text.slice(start, end)
}

/** The `w:val` of a child; undefined without the child or the attribute. */
export const childValue = (element: XmlElement | undefined, name: string) => childOf(element, name)?.attributes['w:val']

/** What a child that switches something on or off says; undefined without the child. */
export const switchOf = (element: XmlElement | undefined, name: string) => {
  const child = childOf(element, name)
  return child && isOn(child.attributes['w:val'])
}

export const isOn = (value: string | undefined) => value === undefined || !/^(?:0|false|off|none)$/i.test(value)
