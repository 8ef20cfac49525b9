/*
 * Turns the bytes of an XML document into text. A byte signature is looked for first, then a
 * declared encoding in the first 1024 bytes, and the two must agree before the whole is decoded
 * strictly. Failures of either step leave as one worded error.
 */
import { beginsWith } from '../../codecs/binary/binary'

const signatures: [number[], string][] = [
  [[0xff, 0xfe], 'utf-16le'],
  [[0x3c, 0x00], 'utf-16le'],
  [[0xfe, 0xff], 'utf-16be'],
  [[0x00, 0x3c], 'utf-16be'],
  [[0xef, 0xbb, 0xbf], 'utf-8'],
]

const declaredEncoding = (head: string) => {
  const declaration = /^<\?xml\s[^?]*\?>/.exec(head)?.[0] ?? ''
  return /\sencoding\s*=\s*(["'])([A-Za-z][\w.-]*)\1/.exec(declaration)?.[2]
}

const decode = (bytes: Uint8Array) => {
  const signature = signatures.find(([mark]) => beginsWith(bytes, mark))?.[1]
  const declared = declaredEncoding(new TextDecoder(signature ?? 'windows-1252').decode(bytes.subarray(0, 1024)))
  // TextDecoder resolves the bare label utf-16 to utf-16le, so that label is compared by hand;
  // otherwise a big-endian file declaring it would be refused.
  const agrees =
    !declared ||
    (/^utf-16$/i.test(declared) ? signature?.startsWith('utf-16') : new TextDecoder(declared).encoding === signature)
  if (signature && !agrees) throw new Error('Encoding declaration conflicts with the byte signature.')
  return new TextDecoder(signature ?? declared ?? 'utf-8', { fatal: true }).decode(bytes)
}

/** The text of a Word 2003 XML document in the encoding that it declares. Throws when its bytes don't agree with it. */
export const decodeWordMlBytes = (buffer: ArrayBuffer) => {
  try {
    return decode(new Uint8Array(buffer))
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error)
    throw new Error(`Invalid or unsupported Word 2003 XML encoding: ${reason}`)
  }
}
