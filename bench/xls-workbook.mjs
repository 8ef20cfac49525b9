// Makes large workbooks of the old format: the rows of workbook.mjs in records, in a compound file.
import { numberOf, stringCount } from './workbook.mjs'

/** @param {number[]} values */
const u16 = (...values) => Buffer.from(Uint16Array.from(values).buffer)
/** @param {number[]} values */
const u32 = (...values) => Buffer.from(Uint32Array.from(values).buffer)
/** @param {number} type @param {Buffer[]} parts */
const record = (type, ...parts) => {
  const body = Buffer.concat(parts)
  return Buffer.concat([u16(type, body.length), body])
}
/** @param {string} text */
const name = text => Buffer.concat([Buffer.from([text.length, 0]), Buffer.from(text, 'latin1')])

/** @param {number} kind */
const begin = kind => record(0x809, u16(0x600, kind, 0, 0, 0, 0, 0, 0))
const end = record(0x0a)

/** @param {number} color @param {number} weight */
const font = (color, weight) => record(0x31, u16(220, 0, color, weight, 0, 0, 0), name('Calibri'))
/** @param {number} font @param {number} number @param {number} lines @param {number} fill */
const format = (font, number, lines = 0, fill = 0) =>
  record(0xe0, u16(font, number, 0), u32(0x20, lines, fill), u16(fill ? 0x2080 + 43 : 0x20c0))

const formats = [
  record(0x41e, u16(164, 12), Buffer.from([1]), Buffer.from('#,##0.00" €"', 'utf16le')),
  format(0, 0),
  format(0, 14),
  format(0, 164, 0, 1 << 26),
  format(1, 0, 0x1111),
  format(0, 10),
]

/** The shared strings, in records that are no longer than the format allows. */
const strings = () => {
  /** @type {Buffer[]} */
  const records = []
  /** @type {Buffer[]} */
  let parts = [u32(stringCount, stringCount)]
  let size = 8
  const close = () => records.push(record(records.length ? 0x3c : 0xfc, ...parts))
  for (let index = 0; index < stringCount; index++) {
    const text = Buffer.from(`Customer ${index} & partners`, 'latin1')
    if (size + text.length + 3 > 8224) {
      close()
      parts = []
      size = 0
    }
    parts.push(u16(text.length), Buffer.from([0]), text)
    size += text.length + 3
  }
  close()
  return Buffer.concat(records)
}

/** Writes a cell and answers how long its record is. @param {Buffer} rows @param {number} at @param {number} row @param {number} column */
const writeCell = (rows, at, row, column) => {
  const [style, hundredths, value] = [
    () => [3, false, (row * 7 + column) % stringCount],
    () => [0, false, numberOf(row, column)],
    () => [1, false, 40000 + (row % 5000)],
    () => [2, true, (row * 13) % 100000],
    () => [4, true, Math.floor((row % 1000) / 10)],
  ][column % 5]?.() ?? [0, false, 0]
  const isText = column % 5 === 0
  rows.writeUInt16LE(isText ? 0xfd : 0x27e, at)
  rows.writeUInt16LE(10, at + 2)
  rows.writeUInt16LE(row, at + 4)
  rows.writeUInt16LE(column, at + 6)
  rows.writeUInt16LE(Number(style), at + 8)
  rows.writeUInt32LE(isText ? Number(value) : (Number(value) << 2) | (hundredths ? 3 : 2), at + 10)
  return 14
}

const [free, endOfChain, tableSector, listSector] = [0xffffffff, 0xfffffffe, 0xfffffffd, 0xfffffffc]

/** A compound file with one stream, in small sectors as old programs wrote them. @param {string} stream @param {Buffer} bytes */
const contain = (stream, bytes) => {
  const sectorSize = 512
  const count = Math.ceil(bytes.length / sectorSize)
  // Behind the stream stand the directory, the table of chains, and the list of the table's sectors.
  let [tables, lists] = [0, 0]
  while (tables * 128 < count + 1 + tables + lists) {
    tables++
    lists = Math.max(0, Math.ceil((tables - 109) / 127))
  }
  const [firstTable, firstList] = [count + 1, count + 1 + tables]
  const table = new Uint32Array(tables * 128).fill(free)
  for (let sector = 0; sector < count; sector++) table[sector] = sector + 1
  table[count - 1] = table[count] = endOfChain
  table.fill(tableSector, firstTable, firstList).fill(listSector, firstList, firstList + lists)
  const list = new Uint32Array(109 + lists * 128).fill(free)
  for (let index = 0; index < tables; index++) {
    const inLists = index - 109
    list[inLists < 0 ? index : 109 + inLists + Math.floor(inLists / 127)] = firstTable + index
  }
  for (let index = 1; index <= lists; index++) {
    list[108 + index * 128] = index < lists ? firstList + index : endOfChain
  }

  const header = Buffer.alloc(sectorSize)
  Buffer.from([0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1]).copy(header)
  u16(0x3e, 3, 0xfffe, 9, 6).copy(header, 24)
  u32(0, tables, count, 0, 4096, endOfChain, 0, lists ? firstList : endOfChain, lists).copy(header, 40)
  u32(...list.subarray(0, 109)).copy(header, 76)
  const directory = Buffer.alloc(sectorSize)
  /** @param {number} at @param {string} text @param {number} type @param {number} child @param {number} start @param {number} size */
  const add = (at, text, type, child, start, size) => {
    directory.write(text, at, 'utf16le')
    directory.writeUInt16LE(text.length * 2 + 2, at + 64)
    directory.set([type, 1], at + 66)
    u32(free, free, child).copy(directory, at + 68)
    u32(start, size).copy(directory, at + 116)
  }
  add(0, 'Root Entry', 5, 1, endOfChain, 0)
  add(128, stream, 2, free, 0, bytes.length)
  const padding = Buffer.alloc(count * sectorSize - bytes.length)
  const lastSectors = [table, list.subarray(109)].map(({ buffer, byteOffset, byteLength }) =>
    Buffer.from(buffer, byteOffset, byteLength),
  )
  return new Uint8Array(Buffer.concat([header, bytes, padding, directory, ...lastSectors]))
}

/**
 * A workbook of one sheet.
 * @param {number} rows at most 65,536
 * @param {number} columns
 */
export const makeXlsWorkbook = (rows, columns) => {
  const cells = Buffer.alloc(rows * columns * 14)
  let at = 0
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) at += writeCell(cells, at, row, column)
  }
  /** @param {number} offset */
  const shared = offset =>
    Buffer.concat([
      begin(5),
      font(32767, 400),
      font(10, 700),
      ...formats,
      record(0x85, u32(offset), u16(0), name('Data')),
      strings(),
      end,
    ])
  const dimensions = record(0x200, u32(0, rows), u16(0, columns, 0))
  const widths = record(0x7d, u16(0, columns - 1, 2340, 0, 0))
  return contain('Workbook', Buffer.concat([shared(shared(0).length), begin(0x10), widths, dimensions, cells, end]))
}
