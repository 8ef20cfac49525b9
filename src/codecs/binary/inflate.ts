// DEFLATE (RFC 1951) and its zlib wrapper (RFC 1950), decoded in memory within an output budget.

const DEFAULT_MAX_LENGTH = 128 * 1024 * 1024

/** No DEFLATE data decodes to more than this many times its own length. */
const MAX_EXPANSION = 1032

class InflateError extends Error {
  override readonly name = 'InflateError'
}

const extraBits = (groups: number, groupSize: number, flat: number) =>
  Array.from({ length: groups * groupSize }, (_, symbol) => Math.max(0, Math.floor((symbol - flat) / groupSize)))

const basesFrom = (first: number, extras: number[]) => {
  let base = first
  return Uint16Array.from(extras, extra => {
    const current = base
    base += 1 << extra
    return current
  })
}

// Length symbol 285 breaks the series: it stands for 258 alone.
const LENGTH_EXTRA = Uint8Array.from([...extraBits(7, 4, 4), 0])
const LENGTH_BASE = Uint16Array.from([...basesFrom(3, extraBits(7, 4, 4)), 258])
const DISTANCE_EXTRA = Uint8Array.from(extraBits(15, 2, 2))
const DISTANCE_BASE = basesFrom(1, extraBits(15, 2, 2))
const CODE_LENGTH_ORDER = [16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15]

/** Input bits, least significant first. */
class BitReader {
  readonly bytes: Uint8Array
  byteOffset = 0
  bitBuffer = 0
  bitCount = 0

  constructor(bytes: Uint8Array) {
    this.bytes = bytes
  }

  readBits(count: number) {
    while (this.bitCount < count) {
      if (this.byteOffset >= this.bytes.length) throw new InflateError('Unexpected end of deflate stream')
      this.bitBuffer |= this.bytes[this.byteOffset++] << this.bitCount
      this.bitCount += 8
    }
    const value = this.bitBuffer & ((1 << count) - 1)
    this.bitBuffer >>>= count
    this.bitCount -= count
    return value
  }

  alignToByte() {
    this.bitBuffer = 0
    this.bitCount = 0
  }

  readBytes(count: number) {
    const end = this.byteOffset + count
    if (end > this.bytes.length) throw new InflateError('Unexpected end of deflate stream')
    const bytes = this.bytes.subarray(this.byteOffset, end)
    this.byteOffset = end
    return bytes
  }
}

/** Output that grows by doubling and refuses to pass its maximum. */
class ByteSink {
  readonly maxLength: number
  buffer: Uint8Array
  length = 0

  constructor(capacity: number, maxLength: number) {
    this.maxLength = maxLength
    this.buffer = new Uint8Array(Math.min(Math.max(1, capacity), maxLength))
  }

  reserve(extra: number) {
    const needed = this.length + extra
    if (needed > this.maxLength) throw new InflateError('Inflated data exceeds declared size or configured limit')
    if (needed <= this.buffer.length) return
    const grown = new Uint8Array(Math.min(Math.max(needed, this.buffer.length * 2), this.maxLength))
    grown.set(this.buffer.subarray(0, this.length))
    this.buffer = grown
  }

  pushBytes(bytes: Uint8Array) {
    this.reserve(bytes.length)
    this.buffer.set(bytes, this.length)
    this.length += bytes.length
  }

  toUint8Array() {
    return this.length === this.buffer.length ? this.buffer : this.buffer.slice(0, this.length)
  }
}

/** Codes up to this length are found at once; the table stays small, since a file can ask for one every few bytes. */
const FAST_BITS = 10
const FAST_MASK = (1 << FAST_BITS) - 1
const MAX_BITS = 15

/** An entry is symbol × 16 + code length, and 0 where there is no code. */
interface HuffmanTable {
  /** Entries by the next input bits, for the short codes. */
  fast: Uint16Array
  /** Symbols in the order of their codes. */
  symbols: Uint16Array
  /** By code length: how many codes there are, the first of them, and its place in `symbols`. */
  counts: Uint16Array
  firstCodes: Uint32Array
  firstPlaces: Uint16Array
}

const reverseBits = (code: number, length: number) => {
  let reversed = 0
  for (let bit = 0; bit < length; bit++) reversed |= ((code >> bit) & 1) << (length - 1 - bit)
  return reversed
}

const buildHuffmanTable = (lengths: Uint8Array): HuffmanTable => {
  const counts = new Uint16Array(MAX_BITS + 1)
  for (const length of lengths) counts[length]++
  if (counts[0] === lengths.length) throw new InflateError('Empty Huffman table')
  counts[0] = 0

  const firstCodes = new Uint32Array(MAX_BITS + 1)
  const firstPlaces = new Uint16Array(MAX_BITS + 1)
  for (let length = 1; length <= MAX_BITS; length++) {
    firstCodes[length] = (firstCodes[length - 1] + counts[length - 1]) * 2
    firstPlaces[length] = firstPlaces[length - 1] + counts[length - 1]
  }

  const fast = new Uint16Array(1 << FAST_BITS)
  const symbols = new Uint16Array(lengths.length)
  const places = firstPlaces.slice()
  for (let symbol = 0; symbol < lengths.length; symbol++) {
    const length = lengths[symbol]
    if (!length) continue
    const place = places[length]++
    symbols[place] = symbol
    const code = firstCodes[length] + place - firstPlaces[length]
    // A damaged table can give out more codes than its lengths have room for; those are never met.
    if (length > FAST_BITS || code >= 1 << length) continue
    for (let bits = reverseBits(code, length); bits <= FAST_MASK; bits += 1 << length) {
      const present = fast[bits] & 15
      if (!present || present > length) fast[bits] = (symbol << 4) | length
    }
  }
  return { fast, symbols, counts, firstCodes, firstPlaces }
}

/** The entry of a code that is too long for the fast table. */
const findLongCode = ({ symbols, counts, firstCodes, firstPlaces }: HuffmanTable, bits: number) => {
  let code = reverseBits(bits & FAST_MASK, FAST_BITS)
  for (let length = FAST_BITS + 1; length <= MAX_BITS; length++) {
    code = (code << 1) | ((bits >> (length - 1)) & 1)
    const index = code - firstCodes[length]
    if (index >= 0 && index < counts[length]) return (symbols[firstPlaces[length] + index] << 4) | length
  }
  throw new InflateError('Invalid Huffman code')
}

const decodeSymbol = (reader: BitReader, table: HuffmanTable) => {
  while (reader.bitCount < MAX_BITS && reader.byteOffset < reader.bytes.length) {
    reader.bitBuffer |= reader.bytes[reader.byteOffset++] << reader.bitCount
    reader.bitCount += 8
  }
  const entry = table.fast[reader.bitBuffer & FAST_MASK] || findLongCode(table, reader.bitBuffer)
  reader.readBits(entry & 15)
  return entry >> 4
}

interface BlockTables {
  literalLength: HuffmanTable
  distance: HuffmanTable
}

let fixedTables: BlockTables | undefined
const getFixedTables = () => {
  fixedTables ??= {
    literalLength: buildHuffmanTable(new Uint8Array(288).fill(8).fill(9, 144, 256).fill(7, 256, 280)),
    distance: buildHuffmanTable(new Uint8Array(32).fill(5)),
  }
  return fixedTables
}

const readDynamicTables = (reader: BitReader): BlockTables => {
  const literalCount = reader.readBits(5) + 257
  const distanceCount = reader.readBits(5) + 1
  const codeLengthCount = reader.readBits(4) + 4
  const codeLengths = new Uint8Array(19)
  for (let index = 0; index < codeLengthCount; index++) codeLengths[CODE_LENGTH_ORDER[index]] = reader.readBits(3)
  const codeLengthTable = buildHuffmanTable(codeLengths)

  const total = literalCount + distanceCount
  const lengths = new Uint8Array(total)
  let filled = 0
  while (filled < total) {
    const symbol = decodeSymbol(reader, codeLengthTable)
    if (symbol < 16) {
      lengths[filled++] = symbol
    } else if (symbol === 16) {
      if (!filled) throw new InflateError('Repeat code length without previous value')
      const end = filled + reader.readBits(2) + 3
      lengths.fill(lengths[filled - 1], filled, end)
      filled = end
    } else {
      filled += symbol === 17 ? reader.readBits(3) + 3 : reader.readBits(7) + 11
    }
  }

  const literalLengths = lengths.subarray(0, literalCount)
  const distanceLengths = lengths.subarray(literalCount)
  if (!literalLengths[256]) throw new InflateError('Missing end-of-block code')
  // A block of literals alone may leave out its distance codes.
  if (distanceLengths.every(length => !length)) distanceLengths[0] = 1
  return { literalLength: buildHuffmanTable(literalLengths), distance: buildHuffmanTable(distanceLengths) }
}

/**
 * Decodes symbols up to the end of the block. This is the loop in which all the time goes, so it holds the state of
 * reader and sink in local variables, and reads zeros past the end of the input until the test at its top notices.
 */
const inflateHuffmanBlock = (reader: BitReader, sink: ByteSink, { literalLength, distance }: BlockTables) => {
  const input = reader.bytes
  const inputEnd = input.length
  const fastLiteralLength = literalLength.fast
  const fastDistance = distance.fast
  let { byteOffset, bitBuffer, bitCount } = reader
  let output = sink.buffer
  let written = sink.length

  for (;;) {
    while (bitCount < 20) {
      if (byteOffset < inputEnd) bitBuffer |= input[byteOffset] << bitCount
      byteOffset++
      bitCount += 8
    }
    if (byteOffset > inputEnd + 4) throw new InflateError('Unexpected end of deflate stream')

    const entry = fastLiteralLength[bitBuffer & FAST_MASK] || findLongCode(literalLength, bitBuffer)
    bitBuffer >>>= entry & 15
    bitCount -= entry & 15
    const symbol = entry >> 4

    if (symbol < 256) {
      if (written === output.length) {
        sink.length = written
        sink.reserve(1)
        output = sink.buffer
      }
      output[written++] = symbol
      continue
    }
    if (symbol === 256) break
    if (symbol > 285) throw new InflateError('Invalid length symbol')

    const lengthExtra = LENGTH_EXTRA[symbol - 257]
    const copyLength = LENGTH_BASE[symbol - 257] + (bitBuffer & ((1 << lengthExtra) - 1))
    bitBuffer >>>= lengthExtra
    bitCount -= lengthExtra
    while (bitCount < 15) {
      if (byteOffset < inputEnd) bitBuffer |= input[byteOffset] << bitCount
      byteOffset++
      bitCount += 8
    }

    const distanceEntry = fastDistance[bitBuffer & FAST_MASK] || findLongCode(distance, bitBuffer)
    bitBuffer >>>= distanceEntry & 15
    bitCount -= distanceEntry & 15
    const distanceSymbol = distanceEntry >> 4
    if (distanceSymbol >= 30) throw new InflateError('Invalid distance symbol')
    const distanceExtra = DISTANCE_EXTRA[distanceSymbol]
    while (bitCount < distanceExtra) {
      if (byteOffset < inputEnd) bitBuffer |= input[byteOffset] << bitCount
      byteOffset++
      bitCount += 8
    }
    const back = DISTANCE_BASE[distanceSymbol] + (bitBuffer & ((1 << distanceExtra) - 1))
    bitBuffer >>>= distanceExtra
    bitCount -= distanceExtra

    if (back > written) throw new InflateError('Invalid back-reference distance')
    if (written + copyLength > output.length) {
      sink.length = written
      sink.reserve(copyLength)
      output = sink.buffer
    }
    for (const end = written + copyLength; written < end; written++) output[written] = output[written - back]
  }

  // Whole bytes that were read ahead go back.
  byteOffset -= bitCount >> 3
  bitCount &= 7
  if (byteOffset > inputEnd) throw new InflateError('Unexpected end of deflate stream')
  reader.byteOffset = byteOffset
  reader.bitBuffer = bitBuffer & ((1 << bitCount) - 1)
  reader.bitCount = bitCount
  sink.length = written
}

const inflateDeflate = (deflateBytes: Uint8Array, expectedLength: number | undefined, maxLength: number) => {
  const reader = new BitReader(deflateBytes)
  const capacity = Math.min(expectedLength ?? deflateBytes.length * 4, deflateBytes.length * MAX_EXPANSION)
  const sink = new ByteSink(capacity, maxLength)
  let isLast = false
  while (!isLast) {
    isLast = reader.readBits(1) === 1
    const type = reader.readBits(2)
    if (type === 0) {
      reader.alignToByte()
      const length = reader.readBits(16)
      if ((reader.readBits(16) ^ length) !== 0xffff) throw new InflateError('Invalid stored block length')
      sink.pushBytes(reader.readBytes(length))
    } else if (type === 1) {
      inflateHuffmanBlock(reader, sink, getFixedTables())
    } else if (type === 2) {
      inflateHuffmanBlock(reader, sink, readDynamicTables(reader))
    } else {
      throw new InflateError('Reserved deflate block type')
    }
  }
  return sink.toUint8Array()
}

/** The decoded bytes, or null when the data are damaged or there is no memory for what they decode to. */
const orNull = (inflate: () => Uint8Array) => {
  try {
    return inflate()
  } catch (error) {
    if (error instanceof InflateError || error instanceof RangeError) return null
    throw error
  }
}

export const adler32 = (bytes: Uint8Array) => {
  let a = 1
  let b = 0
  // The sums of 3,800 bytes still fit in 31 bits, so the remainder can wait that long.
  for (let index = 0; index < bytes.length; ) {
    for (const end = Math.min(index + 3800, bytes.length); index < end; index++) {
      a += bytes[index]
      b += a
    }
    a %= 65521
    b %= 65521
  }
  return b * 65536 + a
}

const isSize = (value: number) => Number.isSafeInteger(value) && value >= 0

const inflateZlibWithin = (bytes: Uint8Array, expectedLength: number | undefined, maxLength: number) => {
  if (bytes.length < 6) return null
  const [method, flags] = bytes
  const isPlainDeflate = (method & 15) === 8 && method >> 4 <= 7 && (method * 256 + flags) % 31 === 0 && !(flags & 32)
  if (!isPlainDeflate) return null

  const end = bytes.length - 4
  const inflated = orNull(() => inflateDeflate(bytes.subarray(2, end), expectedLength, maxLength))
  const checksum = new DataView(bytes.buffer, bytes.byteOffset + end, 4).getUint32(0)
  // Some writers leave the checksum at zero.
  return inflated && (checksum === 0 || checksum === adler32(inflated)) ? inflated : null
}

/** Raw DEFLATE data of exactly `expectedLength` decoded bytes; null for anything else. */
export const inflateRaw = (bytes: Uint8Array, expectedLength: number, maxLength = DEFAULT_MAX_LENGTH) => {
  if (!isSize(expectedLength) || !isSize(maxLength) || expectedLength > maxLength) return null
  const inflated = orNull(() => inflateDeflate(bytes, expectedLength, expectedLength))
  return inflated?.length === expectedLength ? inflated : null
}

/**
 * A zlib stream's decoded bytes; null when it is damaged, decodes to more than `maxLength` bytes or to another length
 * than the expected one.
 */
export const inflateZlib = (bytes: Uint8Array, expectedLength?: number, maxLength = DEFAULT_MAX_LENGTH) => {
  if (!isSize(maxLength) || maxLength === 0) return null
  if (expectedLength === undefined) return inflateZlibWithin(bytes, undefined, maxLength)
  if (!isSize(expectedLength) || expectedLength > maxLength) return null
  const inflated = inflateZlibWithin(bytes, expectedLength, expectedLength)
  return inflated?.length === expectedLength ? inflated : null
}

/**
 * Like `inflateZlib`, for streams whose declared length can't be relied on: it only sizes the first buffer, and what
 * comes out may have any length up to 128 MiB.
 */
export const inflateZlibUnbounded = (bytes: Uint8Array, expectedLength?: number) =>
  inflateZlibWithin(bytes, expectedLength || undefined, DEFAULT_MAX_LENGTH)
