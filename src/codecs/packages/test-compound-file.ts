// Writes small compound files (MS-CFB) for the tests.

const FREE = 0xffffffff
const END = 0xfffffffe
const FAT = 0xfffffffd

const miniSize = 64
const miniCutoff = 4096
const entrySize = 128

/** The pieces one after the other. Works in a page too. */
export const joinBytes = (pieces: Uint8Array[]) => {
  const whole = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0))
  let at = 0
  for (const piece of pieces) {
    whole.set(piece, at)
    at += piece.length
  }
  return whole
}

/**
 * There is no left link, since siblings are written as one chain to the right.
 */
interface Entry {
  name: string
  type: number
  right: number
  child: number
  start: number
  size: number
}

/** Names are ordered by length first, then by their capital letters. */
const byName = (a: string, b: string) => a.length - b.length || (a.toUpperCase() < b.toUpperCase() ? -1 : 1)

/** A compound file of streams by path ("Word Document", "ObjectPool/1/Contents"). Above 6 MB it takes larger sectors. */
export const compoundFile = (streams: Record<string, Uint8Array>) => {
  const total = Object.values(streams).reduce((sum, { length }) => sum + length, 0)
  // The header lists at most 109 FAT sectors, and no DIFAT sectors are written. At 512 bytes these
  // cover 109 × 128 × 512 = 7143424 bytes, so larger contents need sectors of 4096.
  const sectorSize = total > 6e6 ? 4096 : 512
  const sectors: Uint8Array[] = []
  const fat: number[] = []
  const miniFat: number[] = []
  const miniPieces: Uint8Array[] = []

  /** Adds the pieces of a stream, each linked to the next, and gives the first one's number. */
  const addChain = (bytes: Uint8Array, unit: number, pieces: Uint8Array[], table: number[]) => {
    if (!bytes.length) return END
    const start = pieces.length
    for (let at = 0; at < bytes.length; at += unit) {
      const piece = new Uint8Array(unit)
      piece.set(bytes.subarray(at, at + unit))
      pieces.push(piece)
      // The piece is already added, so `pieces.length` is the number of the next one. This holds
      // because a chain is written in one go.
      table.push(at + unit < bytes.length ? pieces.length : END)
    }
    return start
  }
  const addSectors = (bytes: Uint8Array) => addChain(bytes, sectorSize, sectors, fat)

  // The root has to be entry 0. Its start and size are filled in once the mini stream is complete.
  const entries: Entry[] = [{ name: 'Root Entry', type: 5, right: FREE, child: FREE, start: END, size: 0 }]
  const addStorage = (parent: Entry, folder: string) => {
    const names = Object.keys(streams)
      .filter(path => path.startsWith(folder))
      .map(path => path.slice(folder.length).split('/')[0])
    let previous: Entry | undefined
    // Several paths may share a storage, and the set keeps its name once. Sorted names in a chain
    // to the right still form a valid search tree.
    for (const name of [...new Set(names)].sort(byName)) {
      // A name without bytes of its own is a storage. An empty array is truthy, so an empty stream
      // remains a stream.
      const bytes = streams[folder + name]
      const entry: Entry = { name, type: bytes ? 2 : 1, right: FREE, child: FREE, start: 0, size: bytes?.length ?? 0 }
      if (previous) previous.right = entries.length
      else parent.child = entries.length
      // Added before its children, so ids follow the walk: Pool is 1, _1 inside it 2, its Contents
      // 3, and the next sibling of Pool 4.
      entries.push(entry)
      previous = entry
      if (!bytes) addStorage(entry, `${folder}${name}/`)
      else if (bytes.length >= miniCutoff) entry.start = addSectors(bytes)
      else entry.start = addChain(bytes, miniSize, miniPieces, miniFat)
    }
  }
  addStorage(entries[0], '')

  const miniStream = joinBytes(miniPieces)
  // Possible only after the walk, when all small streams have added their pieces.
  Object.assign(entries[0], { start: addSectors(miniStream), size: miniStream.length })
  const miniFatSize = Math.ceil((miniFat.length * 4) / sectorSize) * sectorSize
  // Bytes of 255 make the unused slots FREE. Without small streams the table is empty and its
  // start becomes END.
  const miniFatBytes = new Uint8Array(miniFatSize).fill(255)
  miniFatBytes.set(new Uint8Array(Uint32Array.from(miniFat).buffer))
  const miniFatStart = addSectors(miniFatBytes)

  const directory = new Uint8Array(Math.ceil((entries.length * entrySize) / sectorSize) * sectorSize)
  const fields = new DataView(directory.buffer)
  for (const [index, { name, type, right, child, start, size }] of entries.entries()) {
    const at = index * entrySize
    for (let letter = 0; letter < name.length; letter++)
      fields.setUint16(at + letter * 2, name.charCodeAt(letter), true)
    fields.setUint16(at + 64, name.length * 2 + 2, true)
    directory.set([type, 1], at + 66)
    for (const [offset, value] of Object.entries({ 68: FREE, 72: right, 76: child, 116: start, 120: size })) {
      fields.setUint32(at + Number(offset), value, true)
    }
  }
  const directoryStart = addSectors(directory)

  const perSector = sectorSize / 4
  const fatStart = fat.length
  // Each FAT sector has a slot for itself too, which leaves 127 of 128 for others: 127 sectors
  // need one FAT sector, 128 need two.
  const fatCount = Math.ceil(fatStart / (perSector - 1))
  const table = new Uint32Array(fatCount * perSector).fill(FREE)
  table.set(fat)
  // The FAT sectors follow all others and are marked in their own table. They are not in
  // `sectors`, so they are joined on at the end.
  table.fill(FAT, fatStart, fatStart + fatCount)

  const header = new Uint8Array(sectorSize)
  const view = new DataView(header.buffer)
  header.set([0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1])
  const shorts = { 24: 0x3e, 26: sectorSize === 512 ? 3 : 4, 28: 0xfffe, 30: Math.log2(sectorSize), 32: 6 }
  for (const [offset, value] of Object.entries(shorts)) view.setUint16(Number(offset), value, true)
  // The number of DIFAT sectors at offset 72 stays 0, which fits the END at 68.
  const longs = {
    40: sectorSize === 512 ? 0 : directory.length / sectorSize,
    44: fatCount,
    48: directoryStart,
    56: miniCutoff,
    60: miniFatStart,
    64: miniFatSize / sectorSize,
    68: END,
  }
  for (const [offset, value] of Object.entries(longs)) view.setUint32(Number(offset), value, true)
  // Slots beyond `fatCount` must be FREE, as 0 would name sector 0.
  for (let index = 0; index < 109; index++) {
    view.setUint32(76 + index * 4, index < fatCount ? fatStart + index : FREE, true)
  }
  return joinBytes([header, ...sectors, new Uint8Array(table.buffer)])
}
