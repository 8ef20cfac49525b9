// Writes small Word 97–2003 documents (MS-DOC) for the tests. Works in a page too.

import { concat, type Part, u8, u16, u32, utf16 } from '../../codecs/office-art/test-records'
import { compoundFile } from '../../codecs/packages/test-compound-file'

/** A modifier: its opcode and the bytes of its operand. */
export const sprm = (opcode: number, ...operand: number[]) => concat([u16(opcode), u8(...operand)])

export interface TestParagraph {
  /** Texts, each with its modifiers. */
  runs: [text: string, looks?: Part][]
  looks?: Part
  style?: number
  /** By default a paragraph mark. */
  end?: string
}

export const text = (content: string, looks: Part = [], more: Partial<TestParagraph> = {}): TestParagraph => ({
  runs: [[content, looks]],
  ...more,
})

interface TestStyle {
  name: string
  kind?: number
  basedOn?: number
  paragraph?: Part
  characters?: Part
}

/** What fast saving changed of a whole piece: modifiers, or the short number of one and its operand. */
type PieceChanges = Part | { short: [number: number, operand: number] }

interface TestOptions {
  styles?: TestStyle[]
  fonts?: string[]
  /** Which parts of the stored text make the document's, in this order. By default it is one piece. */
  pieces?: [start: number, end: number, changes?: PieceChanges][]
  /** Characters of the stories that follow the main one. */
  otherStories?: number[]
  /** How the sections after page breaks begin: 0 for the same page. All others begin on a new one. */
  sectionStarts?: number[]
  /** The document's properties (DOP). */
  properties?: Uint8Array
  flags?: number
  data?: Uint8Array
  /** Further streams of the file by path. */
  streams?: Record<string, Uint8Array>
}

const textStart = 1024
const pageSize = 512
const runsPerPage = 6

interface Stretch {
  start: number
  end: number
  list: Uint8Array
}

/** Formatting pages, and the table that lists them. */
const writePages = (stretches: Stretch[], firstPage: number, entrySize: number) => {
  const groups = Array.from({ length: Math.ceil(stretches.length / runsPerPage) }, (_, index) =>
    stretches.slice(index * runsPerPage, (index + 1) * runsPerPage),
  )
  const pages = groups.map(group => {
    const page = new Uint8Array(pageSize)
    page.set(u32(...group.map(({ start }) => start), group[group.length - 1].end))
    page[pageSize - 1] = group.length
    let free = pageSize - 2
    for (const [index, { list }] of group.entries()) {
      if (!list.length) continue
      free = (free - list.length) & ~1
      page.set(list, free)
      page[(group.length + 1) * 4 + index * entrySize] = free / 2
    }
    return page
  })
  const starts = [...groups.map(([{ start }]) => start), stretches[stretches.length - 1].end]
  return { pages, binTable: concat([u32(...starts), u32(...groups.map((_, index) => firstPage + index))]) }
}

const writeStyle = ({ name, kind = 1, basedOn = 4095, paragraph = [], characters = [] }: TestStyle) => {
  const lists = kind === 1 ? [concat([u16(0), paragraph]), concat(characters)] : [concat(characters)]
  const upx = lists.map(list => [u16(list.length), list, list.length % 2 ? u8(0) : []])
  const definition = concat([
    u16(0, kind | (basedOn << 4), lists.length, 0, 0),
    u16(name.length),
    utf16(name),
    u16(0),
    upx,
  ])
  return [u16(definition.length), definition, definition.length % 2 ? u8(0) : []]
}

const writeFont = (name: string) => {
  const rest = concat([u8(0x10), new Uint8Array(38), utf16(name), u16(0)])
  return [u8(rest.length), rest]
}

/** The lists of modifiers that pieces name, and the table of the pieces. */
const writePieces = (pieces: NonNullable<TestOptions['pieces']>) => {
  const cps = [0]
  for (const [start, end] of pieces) cps.push(cps[cps.length - 1] + end - start)
  const lists: Part[] = []
  const descriptions = pieces.map(([start, , changes = { short: [0, 0] }]) => {
    const isShort = 'short' in changes
    const number = isShort ? changes.short[0] * 2 + changes.short[1] * 256 : lists.length * 2 + 1
    if (!isShort) lists.push([u8(1), u16(concat(changes).length), changes])
    return [u16(0), u32(textStart + start * 2), u16(number)]
  })
  const table = concat([u32(...cps), descriptions])
  return { clx: concat([lists, u8(2), u32(table.length), table]), length: cps[cps.length - 1] }
}

/** The table of the sections, and their lists of modifiers, which begin at a place of the main stream. */
const writeSections = (stored: string, kinds: number[], place: number) => {
  const ends = [...stored.matchAll(/\f/g)].slice(0, kinds.length).map(({ index }) => index + 1)
  const lists = kinds.map(kind => concat([u16(3), sprm(0x3009, kind)]))
  const descriptions = [-1, ...kinds.map((_, index) => place + index * 5)].map(at => [u16(0), u32(at), u16(0, 0, 0)])
  return { table: concat([u32(0, ...ends, stored.length), descriptions]), lists }
}

export const docOf = (paragraphs: TestParagraph[], options: TestOptions = {}) => {
  const { styles = [{ name: 'Normal' }], fonts = ['Arial'], otherStories = [], flags = 0, data, streams } = options
  const { sectionStarts = [], properties = new Uint8Array() } = options
  const characters: Stretch[] = []
  const blocks: Stretch[] = []
  let stored = ''
  const place = () => textStart + stored.length * 2
  for (const { runs, looks = [], style = 0, end = '\r' } of paragraphs) {
    const start = place()
    for (const [index, [content, own = []]] of runs.entries()) {
      const runStart = place()
      stored += index === runs.length - 1 ? content + end : content
      const list = concat(own)
      characters.push({ start: runStart, end: place(), list: list.length ? concat([u8(list.length), list]) : list })
    }
    const list = concat([u16(style), looks])
    const length = list.length % 2 ? u8((list.length + 1) / 2) : u8(0, list.length / 2)
    blocks.push({ start, end: place(), list: concat([length, list]) })
  }
  const { clx, length } = writePieces(options.pieces ?? [[0, stored.length]])

  const textPages = Math.ceil((stored.length * 2) / pageSize)
  const firstPage = textStart / pageSize + textPages
  const characterPages = writePages(characters, firstPage, 1)
  const paragraphPages = writePages(blocks, firstPage + characterPages.pages.length, 13)

  const pagesEnd = (firstPage + characterPages.pages.length + paragraphPages.pages.length) * pageSize
  const sections = writeSections(stored, sectionStarts, pagesEnd)

  const structures: [index: number, bytes: Uint8Array][] = [
    [1, concat([u16(18, styles.length, 10, 0, 0, 0, 0, 0, 0, 0), styles.map(writeStyle)])],
    [6, sections.table],
    [12, characterPages.binTable],
    [13, paragraphPages.binTable],
    [15, concat([u16(fonts.length, 0), fonts.map(writeFont)])],
    [31, properties],
    [33, clx],
  ]
  const places = new Uint32Array(93 * 2)
  let tableLength = 0
  for (const [index, bytes] of structures) {
    places.set([tableLength, bytes.length], index * 2)
    tableLength += bytes.length
  }
  const mainLength = length - otherStories.reduce((sum, length) => sum + length, 0)
  const lengths = [0, 0, 0, mainLength, ...otherStories]
  const fib = concat([
    u16(0xa5ec, 0xc1, 0, 0, 0, flags | 0x200),
    new Uint8Array(20),
    [u16(14), new Uint8Array(28)],
    [u16(22), u32(...lengths), new Uint8Array((22 - lengths.length) * 4)],
    [u16(93), new Uint8Array(places.buffer)],
  ])
  const body = new Uint8Array(textPages * pageSize)
  body.set(utf16(stored))
  return compoundFile({
    WordDocument: concat([
      fib,
      new Uint8Array(textStart - fib.length),
      body,
      characterPages.pages,
      paragraphPages.pages,
      sections.lists,
    ]),
    '1Table': concat(structures.map(([, bytes]) => bytes)),
    ...(data && { Data: data }),
    ...streams,
  })
}

const IN_TABLE = sprm(0x2416, 1)

interface TestCell {
  width: number
  /** Bits of its description: 1 << 5 goes on with the cell above, 3 << 5 begins such a group. */
  flags?: number
  /** A line of text, or paragraphs of its own. */
  content: string | TestParagraph[]
}

/** The paragraphs of a table row. Widths are twips; `start` is where the first cell begins. */
export const rowOf = (cells: TestCell[], { start = 0, looks = [] as Part, depth = 1 } = {}): TestParagraph[] => {
  const own = [IN_TABLE, sprm(0x6649, depth, 0, 0, 0)]
  const isInner = depth > 1
  const boundaries = [start]
  for (const { width } of cells) boundaries.push(boundaries[boundaries.length - 1] + width)
  const definition = concat([
    u8(cells.length),
    u16(...boundaries),
    cells.map(({ flags = 0 }) => [u16(flags, 0), new Uint8Array(16)]),
  ])
  const cellEnd = isInner ? { end: '\r', looks: [own, sprm(0x244b, 1)] } : { end: '\x07', looks: own }
  const contents = cells.flatMap(({ content }) =>
    typeof content === 'string'
      ? [{ ...text(content), ...cellEnd }]
      : content.map((line, index) => (index < content.length - 1 ? { ...line, looks: own } : { ...line, ...cellEnd })),
  )
  const rowEnd = [
    own,
    isInner ? sprm(0x244c, 1) : sprm(0x2417, 1),
    u16(0xd608, definition.length + 1),
    definition,
    looks,
  ]
  return [...contents, { runs: [['']], looks: rowEnd, end: isInner ? '\r' : '\x07' }]
}
