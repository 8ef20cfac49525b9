// A worksheet part read as a stream. Its rows stay bytes, cut into windows, until somebody wants to see them: so the
// first rows of a huge sheet are there at once, and the others cost no more than their text.
import { concatBytes } from '../../codecs/binary/binary'

/** Rows in a window, as the view asks for them. */
export const windowSize = 500

const maxPartSize = 2 ** 31
const [lessThan, slash, greaterThan, equals, point] = [0x3c, 0x2f, 0x3e, 0x3d, 0x2e]
const [letterC, letterD, letterH, letterO, letterR, letterT, letterW] = [0x63, 0x64, 0x68, 0x6f, 0x72, 0x74, 0x77]
const none: Uint8Array = new Uint8Array()

/** A list of sizes that grows; not-a-number where none was set. */
const createSizeList = () => {
  let sizes = new Float32Array()
  let length = 0
  return {
    set(index: number, size: number) {
      if (index >= sizes.length) {
        const grown = new Float32Array(Math.max(1024, index * 2)).fill(Number.NaN)
        grown.set(sizes)
        sizes = grown
      }
      sizes[index] = size
      length = Math.max(length, index + 1)
    },
    get: (index: number) => (index < length && sizes[index] >= 0 ? sizes[index] : undefined),
    all: () => (length ? sizes.slice(0, length) : undefined),
  }
}

export const rowHeightToPixels = (points: number) => Math.ceil((points * 96) / 72)

const readNumber = (bytes: Uint8Array, from: number) => {
  let value = 0
  let scale = 0
  for (let at = from; ; at++) {
    const byte = bytes[at]
    if (byte === point && !scale) scale = 1
    else if (byte >= 0x30 && byte <= 0x39) {
      value = value * 10 + byte - 0x30
      scale *= 10
    } else return scale > 1 ? value / scale : value
  }
}

/** Number (from 1) and height of a row, of its start tag; a hidden row has the height 0. */
const readRowTag = (bytes: Uint8Array, from: number, to: number) => {
  let row: number | undefined
  let height: number | undefined
  let hidden = false
  for (let at = bytes.indexOf(equals, from); at > 0 && at < to; at = bytes.indexOf(equals, at + 1)) {
    const last = bytes[at - 1]
    const before = bytes[at - 2]
    if (last === letterR && before <= 0x20) row = readNumber(bytes, at + 2)
    else if (last === letterT && before === letterH && bytes[at - 3] <= 0x20) height = readNumber(bytes, at + 2)
    // "hidden" is the only attribute of a row that ends in "den".
    else if (last === 0x6e && before === 0x65 && bytes[at - 3] === letterD) {
      hidden = bytes[at + 2] === 0x31 || bytes[at + 2] === letterT
    }
  }
  return { row, height: hidden ? 0 : height === undefined ? undefined : rowHeightToPixels(height) }
}

/** The position after a row's end tag, or -1 when the bytes end before it. */
const findRowEnd = (bytes: Uint8Array, from: number, prefixLength: number) => {
  for (let at = bytes.indexOf(letterW, from); at >= 0; at = bytes.indexOf(letterW, at + 1)) {
    if (bytes[at + 1] !== greaterThan || bytes[at - 1] !== letterO || bytes[at - 2] !== letterR) continue
    const start = at - 4 - prefixLength
    if (bytes[start] === lessThan && bytes[start + 1] === slash) return at + 2
  }
  return -1
}

/** The column after a row's last cell with content, found from the row's end; -1 without one, 0 when it has no address. */
const readLastColumn = (bytes: Uint8Array, from: number, to: number, prefixLength: number) => {
  for (let at = bytes.lastIndexOf(lessThan, to - 1); at > from; at = bytes.lastIndexOf(lessThan, at - 1)) {
    const name = at + 1 + prefixLength
    if (bytes[name] !== letterC || bytes[name + 1] > 0x20) continue
    // Formats alone often reach to the sheet's last row or column.
    if (bytes[bytes.indexOf(greaterThan, name) - 1] === slash) continue
    let address = bytes.indexOf(equals, name) + 2
    if (bytes[address - 3] !== letterR) return 0
    let column = 0
    while (bytes[address] > 0x40) column = column * 26 + (bytes[address++] & 31)
    return column
  }
  return -1
}

/**
 * Takes a part in from `readPiece`, which hands its next bytes to the callback and answers true with the last ones.
 * Rows are counted from 0.
 */
export const createWorksheetPart = (connect: (onBytes: (bytes: Uint8Array) => void) => (() => boolean) | undefined) => {
  const windows = new Map<number, Uint8Array[]>()
  const heights = createSizeList()
  const decoder = new TextDecoder()
  /** Gives one character for each byte. */
  const byteDecoder = new TextDecoder('latin1')
  let place: 'head' | 'rows' | 'tail' = 'head'
  let pending: Uint8Array = none
  let head = ''
  let tail = ''
  let prefix = ''
  let size = 0
  let nextRow = 0
  let rowCount = 0
  let columnCount = 0
  let isComplete = false
  /** The window whose markup somebody wanted last: rows of wide sheets are asked for a few at a time. */
  let recent = { window: -1, pieces: 0, markup: '' }

  const addRows = (window: number, bytes: Uint8Array) => {
    const pieces = windows.get(window)
    if (pieces) pieces.push(bytes)
    else windows.set(window, [bytes])
  }

  /** Cuts whole rows off the pending bytes. */
  const takeRows = () => {
    const bytes = pending
    let at = 0
    let cutFrom = 0
    let window = -1
    const cut = (to: number) => {
      if (to > cutFrom && window >= 0) addRows(window, bytes.subarray(cutFrom, to))
      cutFrom = to
    }
    for (;;) {
      const start = bytes.indexOf(lessThan, at)
      const tagEnd = start < 0 ? -1 : bytes.indexOf(greaterThan, start)
      if (tagEnd < 0) break
      if (bytes[start + 1] === slash) {
        cut(at)
        place = 'tail'
        pending = bytes.subarray(tagEnd + 1)
        return
      }
      const isRow = bytes[start + 1 + prefix.length] === letterR
      const isEmpty = !isRow || bytes[tagEnd - 1] === slash
      const end = isEmpty ? tagEnd + 1 : findRowEnd(bytes, tagEnd, prefix.length)
      if (end < 0) break
      if (isRow) {
        const { row, height } = readRowTag(bytes, start, tagEnd)
        const index = row ? row - 1 : nextRow
        nextRow = index + 1
        if (index < 1048576) {
          if (height !== undefined) heights.set(index, height)
          const itsWindow = Math.floor(index / windowSize)
          if (itsWindow !== window) {
            cut(at)
            window = itsWindow
          }
          if (!isEmpty && bytes[tagEnd + 2] !== slash) {
            const column = readLastColumn(bytes, tagEnd, end, prefix.length)
            if (column >= 0) rowCount = Math.max(rowCount, index + 1)
            columnCount = Math.max(columnCount, column)
          }
        }
      }
      at = end
    }
    cut(at)
    pending = bytes.subarray(at)
  }

  /** Looks for the beginning of the rows. */
  const takeHead = (beginning: RegExp) => {
    const start = beginning.exec(byteDecoder.decode(pending))
    if (!start) return
    head = decoder.decode(pending.subarray(0, start.index))
    prefix = start[1]
    place = start[0].endsWith('/>') ? 'tail' : 'rows'
    pending = pending.subarray(start.index + start[0].length)
  }
  const take = (bytes: Uint8Array) => {
    size += bytes.length
    if (size > maxPartSize) throw new Error('The worksheet is too large.')
    pending = pending.length ? concatBytes(pending, bytes) : bytes
    if (place === 'head') takeHead(/<((?:\w+:)?)sheetData(?:\s[^>]*)?>/)
    if (place === 'rows') takeRows()
  }

  const readPiece = connect(take)
  const finish = () => {
    isComplete = true
    // Rows whose beginning is damaged.
    if (place === 'head') takeHead(/(?=<((?:\w+:)?)row\s)/)
    if (place === 'rows') takeRows()
    if (place === 'head') head = decoder.decode(pending)
    else if (place === 'tail') tail = decoder.decode(pending)
    pending = none
  }
  if (!readPiece) finish()

  return {
    heights,
    get head() {
      return head
    },
    /** What follows the rows; empty until the part is complete. */
    get tail() {
      return tail
    },
    get hasHead() {
      return place !== 'head' || isComplete
    },
    /** The prefix of its elements, with the colon. */
    get prefix() {
      return prefix
    },
    get isComplete() {
      return isComplete
    },
    /** How many rows there are, up to the last one with cells, as far as the part is read. */
    get rowCount() {
      return rowCount
    },
    get columnCount() {
      return columnCount
    },
    get size() {
      return size
    },
    /** Reads the next piece. */
    readOn() {
      if (!isComplete && readPiece?.()) finish()
    },
    /** The windows that have rows. */
    windows: () => [...windows.keys()],
    forgetRows() {
      windows.clear()
      recent.markup = ''
    },
    /** The markup of the rows in a window, which may be empty. */
    readWindow(window: number) {
      const pieces = windows.get(window) ?? []
      if (recent.window !== window || recent.pieces !== pieces.length) {
        recent = { window, pieces: pieces.length, markup: pieces.map(bytes => decoder.decode(bytes)).join('') }
      }
      return recent.markup
    },
  }
}

export type WorksheetPart = ReturnType<typeof createWorksheetPart>
