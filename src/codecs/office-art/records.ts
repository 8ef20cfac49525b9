// The records in which old Office files keep their drawings, and old PowerPoint files everything (MS-ODRAW, MS-PPT): an
// eight-byte header, and then data or further records.

import { type Diagnostic, PptError } from '../binary/errors'

/** Where a record stands in its stream. It holds positions, never bytes. */
export interface PptRecord {
  type: number
  version: number
  instance: number
  offset: number
  dataOffset: number
  length: number
  end: number
  /** Empty for records that hold data. */
  children: PptRecord[]
}

export interface RecordLimits {
  maxDepth: number
  maxRecords: number
}

/** What all reads of one budget share. */
export interface RecordContext {
  bytes: Uint8Array
  limits: RecordLimits
  diagnostics: Diagnostic[]
  /** Records read so far. */
  count: number
  /** Bytes left over in a container are an error. */
  strict?: boolean
  /** A damaged record, or an exhausted budget, ends its list in silence instead of throwing. */
  tolerant?: boolean
}

/** Types of the records of drawings. */
export const officeArtTypes = {
  OfficeArtDggContainer: 0xf000,
  OfficeArtBStoreContainer: 0xf001,
  OfficeArtDgContainer: 0xf002,
  OfficeArtSpgrContainer: 0xf003,
  OfficeArtSpContainer: 0xf004,
  OfficeArtFBSE: 0xf007,
  OfficeArtFSPGR: 0xf009,
  OfficeArtFSP: 0xf00a,
  OfficeArtFOPT: 0xf00b,
  OfficeArtClientTextBox: 0xf00d,
  OfficeArtChildAnchor: 0xf00f,
  OfficeArtClientAnchor: 0xf010,
  OfficeArtClientData: 0xf011,
  OfficeArtSecondaryFOPT: 0xf121,
  OfficeArtTertiaryFOPT: 0xf122,
} as const

const containerVersion = 15

/** These hold whole ZIP packages, whatever their version says. */
const packageTypes = new Set([0x040e, 0x0423, 0x0427, 0x0428])

/** The header at an offset, which must have eight bytes left. Nothing of it is checked. */
export const readRecordHeader = (bytes: Uint8Array, offset: number): PptRecord => {
  const kind = bytes[offset] | (bytes[offset + 1] << 8)
  const length =
    (bytes[offset + 4] | (bytes[offset + 5] << 8) | (bytes[offset + 6] << 16) | (bytes[offset + 7] << 24)) >>> 0
  return {
    type: bytes[offset + 2] | (bytes[offset + 3] << 8),
    version: kind & 15,
    instance: kind >> 4,
    offset,
    dataOffset: offset + 8,
    length,
    end: offset + 8 + length,
    children: [],
  }
}

/** Reads a record with all that it holds. It has to end at or before `end`. */
export const readRecord = (
  context: RecordContext,
  offset: number,
  end = context.bytes.length,
  depth = 0,
): PptRecord => {
  const { bytes, limits, diagnostics } = context
  if (depth > limits.maxDepth) {
    throw new PptError('LIMIT_DEPTH', 'Record nesting exceeds the configured limit', offset)
  }
  if (++context.count > limits.maxRecords) {
    throw new PptError('LIMIT_RECORDS', 'Record count exceeds the configured limit', offset)
  }
  if (!Number.isSafeInteger(offset) || offset < 0 || offset + 8 > end || end > bytes.length) {
    throw new PptError('RECORD_HEADER', 'Truncated or invalid record header', offset)
  }
  const record = readRecordHeader(bytes, offset)
  if (record.end > end) {
    throw new PptError('RECORD_LENGTH', `Record payload exceeds its containing stream (${record.length} bytes)`, offset)
  }
  if (packageTypes.has(record.type) && record.version) {
    diagnostics.push({
      code: 'ROUNDTRIP_VERSION',
      severity: 'info',
      message:
        'Treated a round-trip Office XML package as an opaque record despite its producer-specific record version.',
      offset,
    })
  } else if (record.version === containerVersion) {
    record.children = readRecords(context, record.dataOffset, record.end, depth + 1)
  }
  return record
}

/** Reads the records that follow one another from `start` to `end`. */
export const readRecords = (context: RecordContext, start: number, end: number, depth = 0) => {
  const records: PptRecord[] = []
  let at = start
  while (at + 8 <= end) {
    try {
      const record = readRecord(context, at, end, depth)
      records.push(record)
      at = record.end
    } catch (error) {
      if (context.tolerant && error instanceof PptError) return records
      throw error
    }
  }
  if (at < end && !context.tolerant) {
    const message = `${end - at} trailing bytes in record container`
    if (context.strict) throw new PptError('RECORD_TAIL', message, at)
    context.diagnostics.push({ code: 'RECORD_TAIL', severity: 'warning', message, offset: at })
  }
  return records
}

/** Every record of the lists, each before those that it holds. */
export function* walkRecords(records: readonly PptRecord[]): Generator<PptRecord, void> {
  const waiting = [...records].reverse()
  while (waiting.length) {
    const record = waiting.pop()!
    yield record
    for (let index = record.children.length - 1; index >= 0; index--) waiting.push(record.children[index])
  }
}

/** The first record of a type, at any depth. */
export const findRecord = (records: readonly PptRecord[], type: number) => {
  for (const record of walkRecords(records)) if (record.type === type) return record
  return undefined
}

export const childrenOf = (record: PptRecord, type: number) => record.children.filter(child => child.type === type)
