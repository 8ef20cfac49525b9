// Tables of dBASE and its relatives. A byte of their head names the code page of their texts, unless it is 0.

const versions = new Set([0x03, 0x30, 0x31, 0x83, 0x8b, 0x8c, 0xf5])
const [simplifiedChinese, unicode] = [936, 65001]

const headLength = 32

const isTable = (bytes: Uint8Array) =>
  bytes.length >= headLength && versions.has(bytes[0]) && bytes[2] <= 12 && bytes[3] <= 31

const isUnicode = (text: Uint8Array) => {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(text)
    return true
  } catch {
    return false
  }
}

/** Whether letters beyond ASCII come in the pairs that Chinese characters take. A field may cut one in two. */
const isChinese = (text: Uint8Array) => {
  let [pairs, others] = [0, 0]
  for (let at = 0; at < text.length; at++) {
    if (text[at] < 0x80) continue
    if (text[at] >= 0xb0 && text[at] < 0xf8 && text[at + 1] > 0xa0) {
      // Pairs from here on are rare characters, or Western letters that meet as in "Größe".
      if (text[at] < 0xd8) pairs++
      at++
    } else others++
  }
  return pairs > others * 8
}

/** The code page of a table that names none, where its texts tell; nothing for other files. */
export const findUnnamedCodePage = (data: ArrayBuffer): number | undefined => {
  const bytes = new Uint8Array(data)
  if (!isTable(bytes) || bytes[29]) return undefined
  const text = bytes.subarray(bytes[8] | (bytes[9] << 8))
  if (isUnicode(text)) return unicode
  return isChinese(text) ? simplifiedChinese : undefined
}

/** The same table with no more records than it holds. A damaged head may claim billions. */
export const limitRecords = (data: ArrayBuffer) => {
  const bytes = new Uint8Array(data)
  if (!isTable(bytes)) return data
  const head = new DataView(data)
  // The last record may be cut; a byte of its own marks the end.
  const end = bytes.length - (bytes[bytes.length - 1] === 0x1a ? 1 : 0)
  const held = Math.max(0, Math.ceil((end - head.getUint16(8, true)) / Math.max(1, head.getUint16(10, true))))
  if (head.getUint32(4, true) <= held) return data
  const limited = data.slice(0)
  new DataView(limited).setUint32(4, held, true)
  return limited
}
