// Bytes to text by one rule: the caller's label, else a byte-order mark, a UTF-16 guess, strict UTF-8, or GB18030.

type TextEncodingName =
  | 'utf-8'
  | 'utf-16le'
  | 'utf-16be'
  | 'gb18030'
  | 'iso-8859-1'
  | 'iso-8859-2'
  | 'iso-8859-15'
  | 'windows-1250'
  | 'windows-1251'
  | 'windows-1252'

/**
 * Keys are the names handed back, values the accepted spellings, separated by blanks. Spellings
 * must be in lower case and use hyphens, since labels are brought to that form before the
 * comparison.
 */
const labels = {
  'utf-8': 'utf8 utf-8',
  'utf-16le': 'utf16 utf-16 utf16le utf-16le',
  'utf-16be': 'utf16be utf-16be',
  gbk: 'gbk cp936 gb2312',
  gb18030: 'gb18030',
  'iso-8859-1': 'iso-8859-1 iso8859-1 iso88591 latin1 latin-1 l1 cp819 ibm819',
  'iso-8859-2': 'iso-8859-2 iso8859-2 iso88592 latin2 latin-2 l2',
  'iso-8859-15': 'iso-8859-15 iso8859-15 iso885915 latin9 latin-9 l9',
  'windows-1250': 'windows-1250 windows1250 cp1250 x-cp1250',
  'windows-1251': 'windows-1251 windows1251 cp1251 x-cp1251',
  'windows-1252': 'windows-1252 windows1252 cp1252 x-cp1252',
} satisfies Record<TextEncodingName | 'gbk', string>

/** The encoding that a label names; "auto" when it names none that we know. */
export const normalizeEncodingLabel = (label?: string | null): TextEncodingName | 'gbk' | 'auto' => {
  // " UTF_8 " becomes "utf-8" here. An empty label becomes "auto", which is in no list and so
  // falls through to the default below.
  const wanted = (label || 'auto').trim().toLowerCase().replace(/_/g, '-')
  const found = Object.entries(labels).find(([, names]) => names.split(' ').includes(wanted))
  return (found?.[0] as TextEncodingName | 'gbk' | undefined) ?? 'auto'
}

/** GB18030 reads all that GBK and GB2312 write. */
const readable = (encoding: TextEncodingName | 'gbk') => (encoding === 'gbk' ? 'gb18030' : encoding)

const marks: [TextEncodingName, number[]][] = [
  ['utf-8', [0xef, 0xbb, 0xbf]],
  ['utf-16le', [0xff, 0xfe]],
  ['utf-16be', [0xfe, 0xff]],
]

/**
 * Input shorter than the mark fails too, as a missing byte reads as undefined.
 */
const beginsWith = (bytes: Uint8Array, mark: number[]) => mark.every((byte, index) => bytes[index] === byte)

/** Latin text in UTF-16 has a zero in nearly every other byte. */
const sniffUtf16 = (bytes: Uint8Array): TextEncodingName | undefined => {
  // Looks at whole pairs only, dropping an odd last byte, and at no more than the first 4096
  // bytes.
  const length = Math.min(bytes.length & ~1, 4096)
  if (length < 4) return undefined
  const zeros = [0, 0]
  // The lowest bit of the offset picks the counter: 0 for even places, 1 for odd ones.
  for (let index = 0; index < length; index++) if (bytes[index] === 0) zeros[index & 1]++
  const [even, odd] = zeros.map(count => count / (length / 2)) as [number, number]
  // Little-endian puts the high byte second. "name,size" takes 18 bytes with 9 zeros, all at odd
  // places, so odd is 1 and even is 0.
  if (odd >= 0.3 && even <= 0.05) return 'utf-16le'
  if (even >= 0.3 && odd <= 0.05) return 'utf-16be'
  return undefined
}

/**
 * Decodes the whole input, so one bad sequence near the end is enough to refuse it. Empty input
 * passes, which makes it utf-8.
 */
const isValidUtf8 = (bytes: Uint8Array) => {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return true
  } catch {
    return false
  }
}

export interface EncodingDetection {
  encoding: TextEncodingName
  /** How many bytes at the start are a byte-order mark. */
  bomLength: number
}

/**
 * A known label wins even over a mark that contradicts it; an unknown one counts as "auto" and
 * leaves the choice to the bytes.
 */
export const detectTextEncoding = (bytes: Uint8Array, label = 'auto', fallback = 'gb18030'): EncodingDetection => {
  const named = normalizeEncodingLabel(label)
  if (named !== 'auto') {
    const encoding = readable(named)
    // Only the mark of the named encoding is looked up. GB18030 has no entry, so its length stays
    // 0.
    const mark = marks.find(([name]) => name === encoding)?.[1]
    return { encoding, bomLength: mark && beginsWith(bytes, mark) ? mark.length : 0 }
  }
  const marked = marks.find(([, mark]) => beginsWith(bytes, mark))
  if (marked) return { encoding: marked[0], bomLength: marked[1].length }
  // This has to come before the UTF-8 check: Latin text in UTF-16 is often valid UTF-8 as well,
  // with its zero bytes read as U+0000.
  const utf16 = sniffUtf16(bytes)
  if (utf16) return { encoding: utf16, bomLength: 0 }
  if (isValidUtf8(bytes)) return { encoding: 'utf-8', bomLength: 0 }
  // The fallback goes through the same label table, and one that is unknown there ends as gb18030.
  const last = normalizeEncodingLabel(fallback)
  return { encoding: last === 'auto' ? 'gb18030' : readable(last), bomLength: 0 }
}

/** A lenient decoder: malformed bytes become U+FFFD. Throws where the web view lacks the encoding. */
export const createTextDecoder = (encoding: TextEncodingName) => {
  if (typeof TextDecoder === 'undefined') throw new Error('Text decoding requires the browser TextDecoder API.')
  try {
    return new TextDecoder(encoding)
  } catch (error) {
    // Only a missing GB18030 decoder gets the explaining message, with the first error kept as its
    // cause; other failures go on unchanged.
    if (encoding !== 'gb18030') throw error
    const message =
      'This browser does not provide GB18030 text decoding. Use a current browser or select UTF-8 explicitly.'
    throw Object.assign(new Error(message), { cause: error })
  }
}

export const decodeText = (buffer: ArrayBuffer | Uint8Array, label = 'auto', fallback = 'gb18030') => {
  const bytes = buffer instanceof Uint8Array ? buffer : new Uint8Array(buffer)
  const { encoding, bomLength } = detectTextEncoding(bytes, label, fallback)
  // The subarray is a view, so skipping the mark copies no bytes.
  return { text: createTextDecoder(encoding).decode(bytes.subarray(bomLength)), encoding }
}
