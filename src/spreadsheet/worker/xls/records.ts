// The records of an old workbook's stream (MS-XLS): type and length in 16 bits each, and a body. What is too long for one
// record goes on in Continue records.
import type { BinaryReader } from '../../../codecs/binary/binary'

export const recordTypes = {
  Formula: 0x06,
  EOF: 0x0a,
  Date1904: 0x22,
  FilePass: 0x2f,
  Font: 0x31,
  Continue: 0x3c,
  Obj: 0x5d,
  ColInfo: 0x7d,
  ImData: 0x7f,
  BoundSheet: 0x85,
  Palette: 0x92,
  MulRk: 0xbd,
  MulBlank: 0xbe,
  RString: 0xd6,
  XF: 0xe0,
  MergeCells: 0xe5,
  MsoDrawingGroup: 0xeb,
  MsoDrawing: 0xec,
  SST: 0xfc,
  LabelSst: 0xfd,
  TxO: 0x1b6,
  Dimensions: 0x200,
  Blank: 0x201,
  Number: 0x203,
  Label: 0x204,
  BoolErr: 0x205,
  Formula3: 0x206,
  String: 0x207,
  Row: 0x208,
  DefaultRowHeight: 0x225,
  Array: 0x221,
  Table: 0x236,
  Window2: 0x23e,
  RK: 0x27e,
  Formula4: 0x406,
  Format: 0x41e,
  ShrFmla: 0x4bc,
  BOF: 0x809,
  XFCRC: 0x87c,
  XFExt: 0x87d,
  ContinueFrt12: 0x87f,
  Theme: 0x896,
  SIIndex: 0x1065,
} as const

/** One record of a stream: where its body begins and ends. Moving on changes it, so that millions cost nothing. */
export interface RecordCursor {
  readonly stream: BinaryReader
  type: number
  start: number
  end: number
}

/** A cursor before the record at an offset. */
export const createCursor = (stream: BinaryReader, offset: number): RecordCursor => ({
  stream,
  type: -1,
  start: offset,
  end: offset,
})

/** Moves to the next record; false at the end of the stream. A body that is cut ends with the stream. */
export const toNextRecord = (cursor: RecordCursor) => {
  const { bytes } = cursor.stream
  const at = cursor.end
  if (at + 4 > bytes.length) return false
  cursor.type = bytes[at] | (bytes[at + 1] << 8)
  cursor.start = at + 4
  cursor.end = Math.min(cursor.start + (bytes[at + 2] | (bytes[at + 3] << 8)), bytes.length)
  return true
}

/** Moves into the Continue record that follows; false where there is none. */
export const toContinue = (cursor: RecordCursor) =>
  cursor.stream.u16(cursor.end) === recordTypes.Continue && toNextRecord(cursor)

/** Bytes that stand in several records as one. */
export const joinBytes = (pieces: readonly Uint8Array[]) => {
  const joined = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0))
  let at = 0
  for (const piece of pieces) {
    joined.set(piece, at)
    at += piece.length
  }
  return joined
}
