// Compound files (MS-CFB, versions 3 and 4), read strictly: what breaks a rule of the format ends in an error. Its
// tolerant counterpart stands beside it.

import { type BinaryInput, beginsWith, toUint8Array } from '../binary/binary'
import { type Diagnostic, PptError } from '../binary/errors'

interface CompoundLimits {
  maxFileBytes: number
  maxStreamBytes: number
  maxDepth: number
}

interface CompoundEntry {
  id: number
  name: string
  /** 0 unused, 1 storage, 2 stream, 5 root. */
  type: number
  /**
   * Siblings form a binary tree through `left` and `right`; `child` leads to the top of the tree
   * inside a storage. All three are indexes into `entries`, or FREE for none.
   */
  left: number
  right: number
  child: number
  start: number
  size: number
  /** The storage that holds it, and its place below the root; only of entries that the tree reaches. */
  parent?: number
  path: string
}

export const compoundSignature = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1]

/**
 * Marks an unused slot in the sector tables, and in the directory a link that leads nowhere.
 */
const FREE = 0xffffffff
const END = 0xfffffffe
/**
 * Values from here up are markers and no sector numbers, so a chain that meets one other than END
 * is broken.
 */
const DIF = 0xfffffffc

const miniSize = 64
const miniCutoff = 4096
const entrySize = 128
const headerDifatLength = 109

const entryNames = new TextDecoder('utf-16le')

/**
 * Reads little-endian words through a view, because a subarray may begin at an offset that
 * Uint32Array would not accept. One to three bytes left over at the end are dropped.
 */
const words = (bytes: Uint8Array) => {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return Uint32Array.from({ length: bytes.length >> 2 }, (_, index) => view.getUint32(index * 4, true))
}

/**
 * An open compound file. The directory is read at once, streams when they are asked for. Every size is compared with its
 * limit before memory is taken for it. Throws a PptError for what is wrong.
 */
export class CompoundFile {
  readonly bytes: Uint8Array
  readonly limits: CompoundLimits
  readonly version: number
  readonly sectorSize: number
  /** Sectors after the header, a partial last one included. */
  readonly sectorCount: number
  readonly entries: CompoundEntry[] = []
  readonly root: CompoundEntry
  private readonly view: DataView
  private readonly fat: Uint32Array
  private readonly miniFat: Uint32Array
  /**
   * Keys are whole paths in lower case with a leading slash, such as "/pool/_1/contents".
   */
  private readonly paths = new Map<string, CompoundEntry>()
  private readonly cache = new Map<number, Uint8Array>()

  /**
   * The order matters: the FAT is needed to follow the directory's chain, and the directory gives
   * the root, from which the tree is walked. Streams and the root's mini stream are left until
   * someone asks.
   */
  constructor(input: BinaryInput, limits: CompoundLimits, diagnostics: Diagnostic[] = [], strict = false) {
    const bytes = toUint8Array(input)
    this.bytes = bytes
    this.limits = limits
    if (bytes.length > limits.maxFileBytes) throw new PptError('LIMIT_FILE', 'File exceeds the configured byte limit')
    if (bytes.length < 512 || !beginsWith(bytes, compoundSignature)) {
      throw new PptError('NOT_CFB', 'Expected a PowerPoint 97–2003 .ppt compound file')
    }
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    const header = (offset: number) => this.view.getUint32(offset, true)
    const shortAt = (offset: number) => this.view.getUint16(offset, true)

    this.version = shortAt(26)
    const shift = shortAt(30)
    const isKnown = (this.version === 3 && shift === 9) || (this.version === 4 && shift === 12)
    if (!isKnown || shortAt(28) !== 0xfffe || shortAt(32) !== 6) {
      throw new PptError('CFB_HEADER', 'Unsupported or invalid CFB header')
    }
    this.sectorSize = 1 << shift
    // The header fills one sector's worth of bytes and is taken off. 12288 bytes in sectors of 512
    // give 24 - 1 = 23; three bytes more give 24, the last one partial.
    this.sectorCount = Math.ceil(bytes.length / this.sectorSize) - 1
    if (bytes.length < this.sectorSize || header(56) !== miniCutoff) {
      throw new PptError('CFB_HEADER', 'Invalid CFB sector size or mini stream cutoff')
    }

    this.fat = this.readFat(diagnostics, strict)
    this.readDirectory(header(48))
    const root = this.entries[0]
    if (root?.type !== 5) throw new PptError('CFB_ROOT', 'Compound file root entry is missing')
    this.root = root
    this.attachDirectory(root, 0, new Set())

    // The count is checked before it is multiplied into a size to read. With a count of 0 the
    // start at offset 60 is not looked at.
    const miniCount = header(64)
    if (miniCount > this.sectorCount || miniCount * this.sectorSize > limits.maxStreamBytes) {
      throw new PptError('CFB_MINIFAT', 'Invalid MiniFAT count')
    }
    this.miniFat = words(this.readChain(header(60), miniCount * this.sectorSize, this.fat))
    if (bytes.length % this.sectorSize) {
      diagnostics.push({
        code: 'CFB_PARTIAL_TAIL',
        severity: 'warning',
        message: 'The final physical sector is partial; each logical stream remains checked against its declared size.',
      })
    }
  }

  /** The entry at a path below the root, in any letter case; undefined where there is none. */
  getEntry(path: string) {
    return this.paths.get(`/${path.replace(/^\/+/, '')}`.toLowerCase())
  }

  /** A stream's bytes, shared by all who ask and not to be changed; undefined where there is no stream. */
  getStream(path: string): Uint8Array | undefined {
    const entry = this.getEntry(path)
    if (entry?.type !== 2) return undefined
    const known = this.cache.get(entry.id)
    if (known) return known
    // A stream of 4095 bytes lies in mini sectors, one of 4096 in ordinary ones. An empty one
    // takes the second way too, where `readChain` returns before it looks at the start.
    const stream =
      entry.size > 0 && entry.size < miniCutoff
        ? this.readChain(entry.start, entry.size, this.miniFat, this.miniContainer())
        : this.readChain(entry.start, entry.size, this.fat)
    this.cache.set(entry.id, stream)
    return stream
  }

  /**
   * The root's own stream, which holds the mini sectors. It is cached under the root's id, 0,
   * which no stream can have because `attachDirectory` refuses it below the root.
   */
  private miniContainer() {
    const { id, start, size } = this.root
    const container = this.cache.get(id) ?? this.readChain(start, size, this.fat)
    this.cache.set(id, container)
    return container
  }

  private checkSector(id: number) {
    if (id >= this.sectorCount) throw new PptError('CFB_SECTOR', `Sector ${id} is outside the file`)
  }

  /**
   * `length` may be less than a sector, so the partial sector at the end of a file can still be
   * read as far as it goes.
   */
  private sector(id: number, length = this.sectorSize) {
    this.checkSector(id)
    const position = (id + 1) * this.sectorSize
    if (position + length > this.bytes.length) {
      throw new PptError('CFB_TRUNCATED', 'Sector payload is truncated', position)
    }
    return this.bytes.subarray(position, position + length)
  }

  /**
   * Gathers the numbers of the FAT sectors, first from the 109 slots in the header and then from
   * the chain of DIFAT sectors, and joins those sectors into one table. The entry at index n is
   * the sector that follows sector n.
   */
  private readFat(diagnostics: Diagnostic[], strict: boolean) {
    const { view, sectorCount, sectorSize } = this
    const fatCount = view.getUint32(44, true)
    const difatCount = view.getUint32(72, true)
    if (fatCount > sectorCount || difatCount > sectorCount) {
      throw new PptError('CFB_FAT', 'FAT allocation exceeds physical file')
    }
    const sectors: number[] = []
    const collect = (entries: Uint32Array) => {
      for (const sector of entries) {
        if (sector === FREE) continue
        this.checkSector(sector)
        if (sectors.length === fatCount) {
          throw new PptError('CFB_FAT', 'DIFAT lists more FAT sectors than the header declares')
        }
        sectors.push(sector)
      }
    }
    collect(words(this.bytes.subarray(76, 76 + headerDifatLength * 4)))

    let next = view.getUint32(68, true)
    const visited = new Set<number>()
    for (let left = difatCount; left > 0; left--) {
      if (visited.has(next)) throw new PptError('CFB_CYCLE', 'Cycle in DIFAT chain')
      visited.add(next)
      const entries = words(this.sector(next))
      // The last word of a DIFAT sector is the link to the next one. With sectors of 512 bytes
      // that leaves 127 FAT sectors in each.
      collect(entries.subarray(0, -1))
      next = entries[entries.length - 1]
    }
    // With a declared count of 0 the start at offset 68 is not checked at all.
    if (difatCount && next !== END) {
      if (next !== FREE || strict) {
        throw new PptError('CFB_DIFAT', 'DIFAT does not terminate at declared sector count')
      }
      diagnostics.push({
        code: 'CFB_DIFAT_FREE_TERMINATOR',
        severity: 'warning',
        message:
          'The final declared DIFAT sector uses FREESECT instead of the required ENDOFCHAIN; the declared FAT count and all sector bounds are still checked.',
      })
    }
    if (sectors.length < fatCount) throw new PptError('CFB_FAT', 'FAT sector list is truncated')
    if (new Set(sectors).size < sectors.length) throw new PptError('CFB_FAT', 'Duplicate FAT sectors')
    if (fatCount * sectorSize > this.limits.maxStreamBytes) {
      throw new PptError('LIMIT_STREAM', 'FAT exceeds configured stream budget')
    }
    const fat = new Uint32Array((fatCount * sectorSize) / 4)
    // Position in the list decides what a FAT sector describes: with sectors of 512 bytes the
    // first covers sectors 0 to 127, the second 128 to 255. A FAT sector cut off by the end of the
    // file throws here.
    for (const [index, sector] of sectors.entries()) fat.set(words(this.sector(sector)), (index * sectorSize) / 4)
    return fat
  }

  /**
   * The bytes of a chain: of sectors, or of the small pieces in `container`. Without a size it is followed to its end;
   * with one, links beyond it are never looked at.
   */
  private readChain(start: number, size: number | undefined, table: Uint32Array, container?: Uint8Array) {
    if (size === 0) return new Uint8Array()
    const unit = container ? miniSize : this.sectorSize
    const { maxStreamBytes } = this.limits
    // 5000 bytes in sectors of 512 need 10 links. Without a size, END or an error ends the loop.
    const needed = size === undefined ? Number.POSITIVE_INFINITY : Math.ceil(size / unit)
    const links: number[] = []
    const visited = new Set<number>()
    for (let link = start; link !== END && links.length < needed; link = table[link]) {
      // The check against the table's length also keeps `table[link]` from giving undefined.
      if (link >= DIF || link >= table.length) throw new PptError('CFB_CHAIN', 'Broken sector chain')
      if (visited.has(link)) throw new PptError('CFB_CYCLE', 'Cycle in sector chain')
      visited.add(link)
      if (!container) this.checkSector(link)
      else if (link * unit >= container.length) {
        throw new PptError('CFB_MINISTREAM', 'Mini sector outside root stream')
      }
      links.push(link)
      // Stops an unsized chain before it grows without bound. The extra unit is for rounding:
      // under a limit of 1000 bytes, a stream of 1000 needs two sectors, 1024 bytes.
      if (links.length * unit > maxStreamBytes + unit) {
        throw new PptError('LIMIT_STREAM', 'Sector chain exceeds configured budget')
      }
    }
    const length = size ?? links.length * unit
    if (length > maxStreamBytes) throw new PptError('LIMIT_STREAM', 'Stream exceeds configured byte limit')
    if (links.length * unit < length) {
      throw new PptError('CFB_TRUNCATED', 'Sector chain is shorter than the declared stream')
    }
    // Most streams lie in one piece, and need no copy.
    const pieces = container ?? this.bytes.subarray(unit)
    // A chain that is empty from the start makes this NaN. The comparison below then fails, and
    // the empty array at the end is returned.
    const from = links[0] * unit
    if (from + length <= pieces.length && links.every((link, index) => link === links[0] + index)) {
      return pieces.subarray(from, from + length)
    }
    const stream = new Uint8Array(length)
    for (const [index, link] of links.entries()) {
      // The last piece is cut to what remains: of 5000 bytes, nine sectors hold 4608 and the tenth
      // gives 392.
      const count = Math.min(unit, length - index * unit)
      const piece = container ? container.subarray(link * unit, link * unit + count) : this.sector(link, count)
      // `subarray` shortens silently at the end of the container, whereas `sector` throws by
      // itself.
      if (piece.length < count) throw new PptError('CFB_TRUNCATED', 'Truncated mini stream')
      stream.set(piece, index * unit)
    }
    return stream
  }

  /**
   * Turns the directory's chain into `entries`. The chain is followed without a size, so its
   * length alone decides how many entries there are.
   */
  private readDirectory(start: number) {
    const directory = this.readChain(start, undefined, this.fat)
    const view = new DataView(directory.buffer, directory.byteOffset, directory.length)
    for (let at = 0; at + entrySize <= directory.length; at += entrySize) {
      const word = (offset: number) => view.getUint32(at + offset, true)
      const type = directory[at + 66]
      const nameLength = view.getUint16(at + 64, true)
      // The length counts bytes, including the two of the closing zero: "Root Entry" has 22, of
      // which 20 are decoded. Unused entries are not checked.
      if (type && (nameLength < 2 || nameLength > 64 || nameLength % 2)) {
        throw new PptError('CFB_DIRECTORY', 'Invalid directory name length', at)
      }
      // The upper half counts in version 4 alone. It is multiplied, because a shift in JavaScript
      // works on 32 bits.
      const size = word(120) + (this.version === 4 ? word(124) * 2 ** 32 : 0)
      // What unused entries and storages hold there means nothing.
      if ((type === 2 || type === 5) && size > this.limits.maxStreamBytes) {
        throw new PptError('LIMIT_STREAM', 'Directory declares an oversized stream', at)
      }
      // Unused entries are kept as well, so that an entry's id is its index and the links between
      // entries hold.
      this.entries.push({
        id: at / entrySize,
        name: type ? entryNames.decode(directory.subarray(at, at + nameLength - 2)) : '',
        type,
        left: word(68),
        right: word(72),
        child: word(76),
        start: word(116),
        size,
        path: '',
      })
    }
  }

  /**
   * Gives the entries of one storage their parent and path. Siblings wait on a list of their own
   * and recursion goes down into storages alone, so `depth` counts nesting and a long row of
   * siblings doesn't use it up. `assigned` is shared by the whole tree: an entry reached twice,
   * from wherever, is an error.
   */
  private attachDirectory(parent: CompoundEntry, depth: number, assigned: Set<number>) {
    if (depth > this.limits.maxDepth) {
      throw new PptError('CFB_DEPTH', 'Directory nesting exceeds configured limit')
    }
    const waiting = [parent.child]
    while (waiting.length) {
      const id = waiting.pop()!
      if (id === FREE) continue
      const entry = this.entries[id]
      if (!entry || id === 0 || assigned.has(id)) {
        throw new PptError('CFB_DIRECTORY_CYCLE', 'Invalid or cyclic directory tree')
      }
      assigned.add(id)
      if (entry.type !== 1 && entry.type !== 2) throw new PptError('CFB_DIRECTORY', 'Invalid directory object type')
      entry.parent = parent.id
      entry.path = `${parent.path}/${entry.name}`
      const key = entry.path.toLowerCase()
      // Names that differ in case alone collide here, as lookups could not tell them apart.
      if (this.paths.has(key)) throw new PptError('CFB_DIRECTORY', 'Duplicate stream path')
      this.paths.set(key, entry)
      waiting.push(entry.right, entry.left)
      if (entry.type === 1) this.attachDirectory(entry, depth + 1, assigned)
    }
  }
}
