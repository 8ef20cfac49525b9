import { readXmlEncoding } from '../xml-encoding'

const decode = (bytes: Uint8Array) => {
  const { signature, declared } = readXmlEncoding(bytes)
  const agrees =
    !declared ||
    (/^utf-16$/i.test(declared) ? signature?.startsWith('utf-16') : new TextDecoder(declared).encoding === signature)
  if (signature && !agrees) throw new Error('Encoding declaration conflicts with the byte signature.')
  return new TextDecoder(signature ?? declared ?? 'utf-8', { fatal: true }).decode(bytes)
}

/** The text of a Word 2003 XML document in the encoding that it declares. Throws when its bytes don't agree with it. */
export const decodeWordMlBytes = (bytes: Uint8Array) => {
  try {
    return decode(bytes)
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error)
    throw new Error(`Invalid or unsupported Word 2003 XML encoding: ${reason}`)
  }
}
