// Direct formatting of a Word 97–2003 document (MS-DOC): pages of 512 bytes that tell for stretches of the stream how
// the text in them looks.

import { BinaryReader } from '../../codecs/binary/binary'
import { once, readGrpprl, type SinglePropertyModifier } from './modifiers'
import type { Piece } from './piece-table'

/** Text that shares a list of modifiers. Equal lists are one and the same. */
export interface CharacterRun {
  cpStart: number
  cpEnd: number
  properties: SinglePropertyModifier[]
}

export interface ParagraphRun extends CharacterRun {
  styleId: number
  /** Whether a paragraph ends with it, and not only the piece of the text that holds this part of one. */
  isEnd: boolean
}

/** A stretch of the stream, and where its modifiers stand; 0 when it has none. */
interface StoredRun {
  start: number
  end: number
  at: number
}

interface PageLayout {
  /** What a page holds for each run; its first byte tells where the modifiers stand. */
  entrySize: number
  mostRuns: number
}

const characterPages: PageLayout = { entrySize: 1, mostRuns: 100 }
const paragraphPages: PageLayout = { entrySize: 13, mostRuns: 29 }

const pageSize = 512
const pageNumberMask = 0x3fffff

const readPage = (stream: BinaryReader, start: number, { entrySize, mostRuns }: PageLayout): StoredRun[] => {
  const count = stream.u8(start + pageSize - 1)
  if (count > mostRuns) return []
  const entries = start + (count + 1) * 4
  return Array.from({ length: count }, (_, index) => {
    const offset = stream.u8(entries + index * entrySize) * 2
    return {
      start: stream.u32(start + index * 4),
      end: stream.u32(start + index * 4 + 4),
      at: offset && start + offset,
    }
  })
}

/** The runs of all pages that a bin table names, in the order of the stream. None reaches into the next one. */
const readStoredRuns = (stream: BinaryReader, binTable: Uint8Array, layout: PageLayout) => {
  const bins = new BinaryReader(binTable)
  const count = Math.max(0, Math.floor((bins.length - 4) / 8))
  const pages = new Set<number>()
  for (let index = 0; index < count; index++) pages.add(bins.u32((count + 1 + index) * 4) & pageNumberMask)
  const runs = [...pages].flatMap(page => readPage(stream, page * pageSize, layout))
  runs.sort((one, other) => one.start - other.start)
  let end = 0
  return runs.filter(run => {
    run.start = Math.max(run.start, end)
    if (run.start >= run.end) return false
    end = run.end
    return true
  })
}

/** The position of the first item that ends after a place. The items are sorted and share nothing. */
export const firstAfter = <Item>(items: readonly Item[], place: number, endOf: (item: Item) => number) => {
  let [low, high] = [0, items.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (endOf(items[middle]) > place) high = middle
    else low = middle + 1
  }
  return low
}

/** Calls `place` for what each piece of the text holds of each run: a part of one, or many. */
const placeRuns = (
  runs: StoredRun[],
  pieces: Piece[],
  place: (run: StoredRun, cpStart: number, cpEnd: number, piece: Piece) => void,
) => {
  for (const piece of pieces) {
    const { cpStart, cpEnd, byteStart, byteEnd, width } = piece
    const cpAt = (offset: number) =>
      offset >= byteEnd ? cpEnd : cpStart + Math.floor(Math.max(0, offset - byteStart) / width)
    const first = firstAfter(runs, byteStart, run => run.end)
    for (let index = first; index < runs.length && runs[index].start < byteEnd; index++) {
      const run = runs[index]
      const [from, to] = [cpAt(run.start), cpAt(run.end)]
      if (to > from) place(run, from, to, piece)
    }
  }
}

/** Reads lists of modifiers, each different one once. Most pages name the same ones over and over. */
const createListReader = (stream: BinaryReader, finish = (modifiers: SinglePropertyModifier[]) => modifiers) => {
  const byPlace = new Map<number, SinglePropertyModifier[]>()
  const byContent = new Map<string, SinglePropertyModifier[]>()
  return (start: number, length: number) => {
    let modifiers = byPlace.get(start)
    if (!modifiers) {
      const content = stream.ascii(start, length)
      modifiers = byContent.get(content) ?? finish(readGrpprl(stream.slice(start, length)))
      byContent.set(content, modifiers)
      byPlace.set(start, modifiers)
    }
    return modifiers
  }
}

/** Adds to the list of a run what its piece changes of it. */
const createChanger = (isCharacters: boolean) =>
  once((changes: SinglePropertyModifier[], properties) => {
    const own = changes.filter(({ kind }) => (kind === 'char') === isCharacters)
    return own.length ? [...properties, ...own] : properties
  })

/** How the characters look, in the order of the text. */
export const readCharacterRuns = (bytes: Uint8Array, binTable: Uint8Array, pieces: Piece[]): CharacterRun[] => {
  const stream = new BinaryReader(bytes)
  const readList = createListReader(stream)
  const change = createChanger(true)
  const runs: CharacterRun[] = []
  placeRuns(readStoredRuns(stream, binTable, characterPages), pieces, ({ at }, cpStart, cpEnd, { changes }) =>
    runs.push({ cpStart, cpEnd, properties: change(changes, readList(at + 1, at && stream.u8(at))) }),
  )
  return runs
}

/** Puts the lists that were too long for their page in the place of what points at them. */
const withOutsourced = (modifiers: SinglePropertyModifier[], data: BinaryReader) =>
  modifiers.flatMap(modifier => {
    if (modifier.name !== 'listOffset') return [modifier]
    const offset = modifier.value as number
    return readGrpprl(data.slice(offset + 2, data.u16(offset)))
  })

/** How the paragraphs look, in the order of the text. */
export const readParagraphRuns = (
  bytes: Uint8Array,
  binTable: Uint8Array,
  pieces: Piece[],
  dataStream: Uint8Array,
): ParagraphRun[] => {
  const stream = new BinaryReader(bytes)
  const data = new BinaryReader(dataStream)
  const readList = createListReader(stream, modifiers => withOutsourced(modifiers, data))
  const change = createChanger(false)
  const runs: ParagraphRun[] = []
  placeRuns(readStoredRuns(stream, binTable, paragraphPages), pieces, ({ at, end }, cpStart, cpEnd, piece) => {
    // An odd length is written as half of the next even one, an even length as its half after a zero.
    const half = stream.u8(at)
    const start = half ? at + 1 : at + 2
    const size = at && (half ? half * 2 - 1 : stream.u8(at + 1) * 2)
    const newStyle = piece.changes.find(({ name }) => name === 'styleId')?.value as number | undefined
    runs.push({
      cpStart,
      cpEnd,
      isEnd: end <= piece.byteEnd,
      styleId: newStyle ?? (size && stream.u16(start)),
      properties: change(piece.changes, readList(start + 2, Math.max(0, size - 2))),
    })
  })
  return runs
}
