// What a Word document really is, told from its first bytes: file names lie often.

import { beginsWith } from '../codecs/binary/binary'
import { decodeEntities } from '../codecs/text/xml'
import { decodeText, detectTextEncoding } from '../viewer'
import { readXmlEncoding } from './xml-encoding'

type WordInputKind = 'openxml' | 'binary' | 'wordml' | 'html' | 'text'

const wordMlNamespace = 'http://schemas.microsoft.com/office/word/2003/wordml'
const compoundFileSignature = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1]
const windowSize = 65_536

export const isPackage = (bytes: Uint8Array) => beginsWith(bytes, [0x50, 0x4b])

/** The window without a UTF-8 character that its end cuts in two, which would pass for another encoding. */
const withoutCutCharacter = (bytes: Uint8Array) => {
  for (let back = 1; back <= 3 && back <= bytes.length; back++) {
    const byte = bytes[bytes.length - back]
    if (byte < 0x80) break
    if (byte < 0xc0) continue
    const length = byte >= 0xf0 ? 4 : byte >= 0xe0 ? 3 : 2
    return length > back ? bytes.subarray(0, -back) : bytes
  }
  return bytes
}

/** The text after byte-order mark, white space, processing instructions and comments; null when one has no end. */
export const skipXmlProlog = (text: string): string | null => {
  let position = text.startsWith('\ufeff') ? 1 : 0
  for (;;) {
    while (/\s/.test(text[position] ?? '')) position++
    const [opening, closing] = text.startsWith('<?', position) ? ['<?', '?>'] : ['<!--', '-->']
    if (!text.startsWith(opening, position)) return text.slice(position)
    const end = text.indexOf(closing, position + 2)
    if (end < 0) return null
    position = end + closing.length
  }
}

const nameStart =
  'A-Z_a-z\\u00C0-\\u00D6\\u00D8-\\u00F6\\u00F8-\\u02FF\\u0370-\\u037D\\u037F-\\u1FFF\\u200C\\u200D\\u2070-\\u218F\\u2C00-\\u2FEF\\u3001-\\uD7FF\\uF900-\\uFDCF\\uFDF0-\\uFFFD\\u{10000}-\\u{EFFFF}'
const ncName = `[${nameStart}][${nameStart}\\-.\\d\\u00B7\\u0300-\\u036F\\u203F\\u2040]*`
const rootStart = new RegExp(`^<(?:(${ncName}):)?wordDocument(?=[\\t\\n\\r />])`, 'u')
const attribute = new RegExp(`[\\t\\n\\r ]+((?:${ncName}:)?${ncName})\\s*=\\s*(?:"([^<"]*)"|'([^<']*)')`, 'uy')
const rootEnd = /[\t\n\r ]*\/?>/y

/** Whether a text begins with the root tag of a Word 2003 XML document. */
export const isWordMlRoot = (text: string) => {
  const root = rootStart.exec(text)
  if (!root) return false
  const values = new Map<string, string>()
  attribute.lastIndex = root[0].length
  let position = attribute.lastIndex
  for (let found = attribute.exec(text); found; found = attribute.exec(text)) {
    const name = found[1]
    if (values.has(name)) return false
    values.set(name, found[2] ?? found[3] ?? '')
    position = attribute.lastIndex
  }
  rootEnd.lastIndex = position
  if (!rootEnd.test(text)) return false
  return decodeEntities(values.get(root[1] ? `xmlns:${root[1]}` : 'xmlns') ?? '') === wordMlNamespace
}

/** Whether the first bytes of a file are those of a Word 2003 XML document, in the encoding that it declares. */
export const looksLikeWordMl = (bytes: Uint8Array) => {
  try {
    const { signature, declared } = readXmlEncoding(bytes)
    const rest = skipXmlProlog(new TextDecoder(signature ?? declared ?? 'utf-8').decode(bytes))
    return rest !== null && isWordMlRoot(rest)
  } catch {
    return false // The web view can't read the encoding that the file names.
  }
}

/** Whether a text begins as a web page does that was saved as one file with its pictures. */
export const isWebArchive = (text: string) =>
  /^(?:[\w-]+:[^\n]*\n(?:[ \t]+\S[^\n]*\n)*)*?content-type:\s*multipart\//i.test(text)

/** Servers that write documents as web pages often leave out how these begin. */
const htmlStart =
  /^<(?:!doctype\s+html|html\b|head\b|body\b|(?:meta|title|style|table|div|center|font|p|h[1-6])(?=[\s>]))/i

const isHtml = (text: string) => htmlStart.test(text) || isWebArchive(text)

const isPlainText = (rest: string, text: string) => {
  if (/^[<{]/.test(rest) || /[\0-\x08\x0b\x0e-\x1f\x7f]/.test(text)) return false
  const replaced = text.split('\ufffd').length - 1
  return replaced <= Math.max(1, text.length / 100)
}

/** Never throws: what can't be read as anything else is a binary document, whose reader then says what is wrong. */
export const detectWordInput = (buffer: ArrayBuffer): WordInputKind => {
  const whole = new Uint8Array(buffer)
  if (isPackage(whole)) return 'openxml'
  if (!whole.length || beginsWith(whole, compoundFileSignature)) return 'binary'
  const isCut = whole.length > windowSize
  const bytes = isCut ? withoutCutCharacter(whole.subarray(0, windowSize)) : whole
  if (detectTextEncoding(bytes).encoding.startsWith('utf-16') && whole.length % 2) return 'binary'
  if (looksLikeWordMl(bytes)) return 'wordml'
  try {
    const { text } = decodeText(bytes)
    const rest = skipXmlProlog(text)
    if (rest === null) return 'binary'
    if (isHtml(rest)) return 'html'
    return isPlainText(rest, text) ? 'text' : 'binary'
  } catch {
    return 'binary'
  }
}
