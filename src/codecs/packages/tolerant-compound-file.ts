// Compound files (MS-CFB) as old programs left them: oddities of the header are warnings, and what can be read is read.

import { type BinaryInput, BinaryReader, beginsWith, trimTrailingNulls } from '../binary/binary'
import { compoundSignature } from './compound-file'

/**
 * Blank slots have no entry, so an id is an index into the directory and not into `entries`. The
 * children, the parent and the path are filled in by a walk through the tree, once all slots are
 * read.
 */
export interface DirectoryEntry {
  /** Its slot in the directory. */
  id: number
  name: string
  /** 1 storage, 2 stream, 5 root storage. */
  objectType: number
  leftSiblingId: number
  rightSiblingId: number
  childId: number
  clsid: Uint8Array
  startSector: number
  streamSize: number
  children: number[]
  parentId?: number
  path: string
}

export interface WordCompoundFile {
  warnings: { message: string }[]
  entries: DirectoryEntry[]
  root: DirectoryEntry
  /** The entry with this path, such as "/WordDocument", in upper or lower case. */
  getEntry(path: string): DirectoryEntry | undefined
  /**
   * A stream's bytes; those of the root are the container of all small streams. Undefined where there is no stream,
   * throws where its sectors are damaged.
   */
  getStream(at: string | DirectoryEntry): Uint8Array | undefined
  listChildren(at: string | DirectoryEntry): DirectoryEntry[]
  /** Searches a storage and all below it for an entry with exactly this name. */
  findByName(name: string, startPath?: string): DirectoryEntry | undefined
}

const MAX_SECTOR_CHAIN = 2 ** 20
const entrySize = 128
/**
 * From byte 76 these numbers of 4 bytes reach to 76 + 436 = 512, the end of the header.
 */
const headerDifatLength = 109

/** Negative numbers end a chain, whatever they mean. */
const words = (bytes: Uint8Array) => {
  const reader = new BinaryReader(bytes)
  const values = new Int32Array(bytes.length >> 2)
  for (let index = 0; index < values.length; index++) values[index] = reader.i32(index * 4)
  return values
}

/**
 * Follows a chain from sector to sector: the table [1, 2, -2] and start 0 give [0, 1, 2]. A
 * negative start gives an empty list, and a sector beyond the table ends the chain after itself.
 */
const walkSectorChain = (start: number, table: Int32Array) => {
  const sectors: number[] = []
  for (let sector = start; sector >= 0; sector = table[sector] ?? -1) {
    // A chain without a loop meets each sector once.
    if (sectors.length > table.length) throw new Error(`Detected sector loop at ${sector}`)
    sectors.push(sector)
    if (sectors.length > MAX_SECTOR_CHAIN) throw new Error('Sector chain exceeds safe limit')
  }
  return sectors
}

/** Opens a compound file. Throws when the bytes are none, or its directory can't be read. */
export const openWordCompoundFile = (input: BinaryInput): WordCompoundFile => {
  const file = new BinaryReader(input)
  if (!beginsWith(file.bytes, compoundSignature)) {
    throw new Error('Not a Compound File Binary document')
  }
  const [sectorShift, miniShift] = [file.u16(30), file.u16(32)]
  if ((sectorShift !== 9 && sectorShift !== 12) || miniShift !== 6) throw new Error('Unsupported sector size')
  const sectorSize = 1 << sectorShift
  const miniSectorSize = 1 << miniShift
  const cutoff = file.u32(56)
  const warnings: { message: string }[] = []
  const warn = (message: string) => warnings.push({ message })
  if (cutoff !== 4096) warn(`Unexpected mini stream cutoff size ${cutoff}`)

  const startOf = (sector: number) => {
    // The header takes the place of one sector, so with 512 bytes to a sector, sector 0 starts at
    // 512 and sector 3 at 2048.
    const start = (sector + 1) * sectorSize
    if (start < 0 || start >= file.length) throw new Error(`Sector ${sector} is out of bounds`)
    return start
  }
  /** Neighbouring sectors are copied together. What the file lacks of its last one reads as zeros. */
  const readSectors = (sectors: number[], size = sectors.length * sectorSize) => {
    // A claimed size can shorten the result but not lengthen it: with size 1000, 3 sectors of 512
    // bytes give 1000 bytes and 1 sector gives 512.
    const stream = new Uint8Array(Math.min(size, sectors.length * sectorSize))
    for (let from = 0; from < sectors.length && from * sectorSize < stream.length; ) {
      let to = from + 1
      while (sectors[to] === sectors[to - 1] + 1) to++
      const start = startOf(sectors[from])
      // The end of the run is checked as well, because `subarray` just stops at the end of the
      // file, and sectors beyond it would pass for zeros.
      startOf(sectors[to - 1])
      const room = stream.length - from * sectorSize
      const length = Math.min((to - from) * sectorSize, room)
      stream.set(file.bytes.subarray(start, start + length), from * sectorSize)
      from = to
    }
    return stream
  }

  const readFat = () => {
    const sectors = [...words(file.slice(76, headerDifatLength * 4))].filter(sector => sector >= 0)
    const declared = file.u32(72)
    const visited = new Set<number>()
    for (let next = file.i32(68); next >= 0 && !visited.has(next); ) {
      visited.add(next)
      const listed = words(readSectors([next]))
      // The last number of a DIFAT sector is the link to the next one; the others, 127 in a sector
      // of 512 bytes, name FAT sectors.
      sectors.push(...listed.subarray(0, -1).filter(sector => sector >= 0))
      next = listed[listed.length - 1]
      if (visited.size > declared + 4) {
        warn('DIFAT chain exceeded declared sector count; stopping early')
        break
      }
    }
    const expected = file.u32(44)
    if (expected && sectors.length < expected) {
      warn(`FAT sector count mismatch: header says ${expected}, found ${sectors.length}`)
    }
    // The order counts: with 512 bytes to a sector, the FAT sector at index 1 holds the links of
    // sectors 128 to 255. A sector listed twice would shift those after it, so the repeat is
    // dropped.
    return words(readSectors([...new Set(sectors)]))
  }
  const fat = readFat()
  const readChain = (start: number, size?: number) => readSectors(walkSectorChain(start, fat), size)

  const isWide = file.u16(26) !== 3
  const directory = new BinaryReader(readChain(file.i32(48)))
  const entries: DirectoryEntry[] = []
  const slots: (DirectoryEntry | undefined)[] = []
  for (let at = 0; at + entrySize <= directory.length; at += entrySize) {
    // The stored length counts the closing zero of 2 bytes: 22 gives 20, and 0 gives 0 instead of
    // -2.
    const nameLength = Math.min(64, Math.max(0, directory.u16(at + 64) - 2))
    const name = trimTrailingNulls(directory.utf16le(at, nameLength))
    const objectType = directory.u8(at + 66)
    const id = slots.length
    // The slot is taken before blank records are skipped, or the ids of later entries would no
    // longer match those in the tree.
    slots.push(undefined)
    if (!name && !objectType) continue
    const entry: DirectoryEntry = {
      id,
      name,
      objectType,
      leftSiblingId: directory.i32(at + 68),
      rightSiblingId: directory.i32(at + 72),
      childId: directory.i32(at + 76),
      clsid: directory.slice(at + 80, 16),
      startSector: directory.i32(at + 116),
      streamSize: isWide ? directory.u64(at + 120) : directory.u32(at + 120),
      children: [],
      path: '',
    }
    slots[id] = entry
    entries.push(entry)
  }
  const root = entries.find(({ objectType }) => objectType === 5)
  if (!root) throw new Error('CFB root storage not found')

  /** The children of an entry in their order. One that the tree names twice stays where it was met first. */
  const assigned = new Set([root])
  const childrenOf = (parent: DirectoryEntry) => {
    const children: DirectoryEntry[] = []
    const waiting: DirectoryEntry[] = []
    let next = slots[parent.childId]
    for (;;) {
      // Goes down to the leftmost sibling; entries then come off the stack, each before its right
      // subtree, so B with A on its left and C on its right gives A, B, C. `assigned` is shared by
      // all calls, which ends loops in damaged trees.
      while (next && !assigned.has(next)) {
        assigned.add(next)
        waiting.push(next)
        next = slots[next.leftSiblingId]
      }
      const entry = waiting.pop()
      if (!entry) return children
      children.push(entry)
      next = slots[entry.rightSiblingId]
    }
  }
  const pathMap = new Map<string, DirectoryEntry>()
  root.path = `/${root.name}`
  for (const open = [root]; open.length; ) {
    const parent = open.pop()!
    // Children of the root get "/WordDocument" and not "/Root Entry/WordDocument".
    const prefix = parent === root ? '' : parent.path
    for (const child of childrenOf(parent)) {
      child.parentId = parent.id
      if (child.name) child.path = `${prefix}/${child.name}`
      parent.children.push(child.id)
      open.push(child)
    }
  }
  for (const entry of entries) {
    // Entries that the tree doesn't reach are filed as if they lay at the top, so `getEntry` can
    // still find them.
    if (!entry.path && entry.name) entry.path = `/${entry.name}`
    if (entry.path) pathMap.set(entry.path.toLowerCase(), entry)
  }

  const miniFat = file.u32(64) ? words(readChain(file.i32(60))) : new Int32Array()
  let miniStream: Uint8Array | undefined
  const readMiniStream = () => {
    // Read at the first need and then kept, so damage here doesn't stop the file from opening or
    // large streams from being read.
    miniStream ??= readChain(root.startSector, root.streamSize)
    return miniStream
  }

  const readSmall = ({ startSector, streamSize }: DirectoryEntry) => {
    const container = readMiniStream()
    const sectors = walkSectorChain(startSector, miniFat)
    const stream = new Uint8Array(Math.min(streamSize, sectors.length * miniSectorSize))
    for (const [index, sector] of sectors.entries()) {
      const end = (sector + 1) * miniSectorSize
      if (end > container.length) throw new Error(`Mini sector ${sector} is out of bounds`)
      const room = stream.length - index * miniSectorSize
      if (room <= 0) break
      // A stream of 100 bytes takes 64 from its first mini sector and 36 from the second; without
      // the cut to `room`, `set` would throw.
      stream.set(container.subarray(end - miniSectorSize, end).subarray(0, room), index * miniSectorSize)
    }
    return stream
  }

  const getEntry = (path: string) => pathMap.get(path.toLowerCase())
  const entryAt = (at: string | DirectoryEntry) => (typeof at === 'string' ? getEntry(at) : at)
  return {
    warnings,
    entries,
    root,
    getEntry,
    getStream(at) {
      const entry = entryAt(at)
      // The root has type 5, so it must be met before the test for streams. The array is the one
      // that small streams are read from, so callers must not write to it.
      if (entry === root) return readMiniStream()
      if (entry?.objectType !== 2) return undefined
      // Without a mini FAT even a short stream is read from ordinary sectors.
      const isSmall = entry.streamSize < cutoff && entry.startSector >= 0 && miniFat.length > 0
      return isSmall ? readSmall(entry) : readChain(entry.startSector, entry.streamSize)
    },
    listChildren: at => (entryAt(at)?.children ?? []).map(id => slots[id]!),
    findByName(name, startPath = '/') {
      // The root is filed under its own name, such as "/Root Entry", so "/" needs a case of its
      // own.
      const start = startPath === '/' ? root : getEntry(startPath)
      for (const waiting = start ? [start] : []; waiting.length; ) {
        const entry = waiting.pop()!
        if (entry.name === name) return entry
        waiting.push(...entry.children.map(id => slots[id]!))
      }
      return undefined
    },
  }
}
