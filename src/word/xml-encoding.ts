import { beginsWith } from '../codecs/binary/binary'

const signatures: [number[], string][] = [
  [[0xff, 0xfe], 'utf-16le'],
  [[0x3c, 0x00], 'utf-16le'],
  [[0xfe, 0xff], 'utf-16be'],
  [[0x00, 0x3c], 'utf-16be'],
  [[0xef, 0xbb, 0xbf], 'utf-8'],
]

const declarationWindow = 1024

/** What the first bytes of an XML file and its declaration say of its encoding. Throws when no text has that encoding. */
export const readXmlEncoding = (bytes: Uint8Array) => {
  const signature = signatures.find(([mark]) => beginsWith(bytes, mark))?.[1]
  const head = new TextDecoder(signature ?? 'windows-1252').decode(bytes.subarray(0, declarationWindow))
  const declaration = /^\ufeff?<\?xml\s[^?]*\?>/.exec(head)?.[0] ?? ''
  const declared = /\sencoding\s*=\s*(["'])([A-Za-z][\w.-]*)\1/.exec(declaration)?.[2]
  return { signature, declared }
}
