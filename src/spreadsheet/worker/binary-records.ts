// The records of which the parts of binary workbooks consist (MS-XLSB).
import { BinaryReader } from '../../codecs/binary/binary'
import { maxColumns, maxRows } from './cell-address'

/** The records of a part in their order. */
export function* recordsOf(part: BinaryReader) {
  let at = 0
  /** Seven bits in each byte; the eighth says whether another one follows. */
  const readNumber = (mostBytes: number) => {
    let value = 0
    for (let index = 0; index < mostBytes; index++) {
      const byte = part.u8(at++)
      value |= (byte & 127) << (7 * index)
      if (byte < 128) break
    }
    return value
  }
  while (at < part.length) {
    const type = readNumber(2)
    const size = readNumber(4)
    yield { type, start: at }
    at += size
  }
}

const spanTypes = { ColInfo: 60, HLink: 494 }

/**
 * Puts right the columns and links of a sheet part that span more than a grid has: the library makes a record for each
 * column and cell.
 */
export const limitSpans = (part: Uint8Array) => {
  const view = new DataView(part.buffer, part.byteOffset, part.length)
  for (const { type, start } of recordsOf(new BinaryReader(part))) {
    if (start + 16 > part.length) return
    const field = (index: number) => view.getUint32(start + index * 4, true)
    if (type === spanTypes.ColInfo && field(1) >= maxColumns) view.setUint32(start + 4, maxColumns - 1, true)
    if (type === spanTypes.HLink && (field(1) - field(0) + 1) * (field(3) - field(2) + 1) > maxRows) {
      view.setUint32(start + 4, field(0), true)
      view.setUint32(start + 12, field(2), true)
    }
  }
}
