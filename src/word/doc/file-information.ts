// The file information block (MS-DOC): what a Word 97–2003 document says of itself, and where its structures lie.

import { BinaryReader } from '../../codecs/binary/binary'

/** The stories follow one another in the text, in this order. */
export const storyKinds = [
  'main',
  'footnote',
  'header',
  'macro',
  'annotation',
  'endnote',
  'textbox',
  'header-textbox',
] as const

export type StoryKind = (typeof storyKinds)[number]

/** Positions of structures in the list of all places. */
const structures = { Stshf: 1, PlcfSed: 6, PlcfBteChpx: 12, PlcfBtePapx: 13, SttbfFfn: 15, Dop: 31, Clx: 33 }

export interface FileInformationBlock {
  /** 0xA5EC in documents that Word 97 or a later one saved. */
  wIdent: number
  nFib: number
  fComplex: boolean
  fEncrypted: boolean
  /** The number of the table stream in use. */
  fWhichTblStm: 0 | 1
  /** Characters of each story, in the order of `storyKinds`. */
  storyLengths: number[]
  /** Where each structure begins in the table stream, and how long it is. */
  places: Record<keyof typeof structures, [fc: number, lcb: number]>
}

const firstArray = 32
const firstStoryLength = 3

/** Never throws: what the stream lacks reads as 0. */
export const readFileInformationBlock = (stream: Uint8Array): FileInformationBlock => {
  const reader = new BinaryReader(stream)
  const flags = reader.u16(10)
  let at = firstArray
  /** The arrays follow one another, each after its length. One that doesn't fit is empty. */
  const nextArray = (width: number) => {
    const size = reader.u16(at) * width
    at += 2 + size
    return new BinaryReader(reader.slice(at - size, size))
  }
  nextArray(2)
  const lengths = nextArray(4)
  const pairs = nextArray(8)
  const placeOf = (index: number) => [pairs.u32(index * 8), pairs.u32(index * 8 + 4)]
  return {
    wIdent: reader.u16(0),
    nFib: reader.u16(2),
    fComplex: (flags & 0x0004) !== 0,
    fEncrypted: (flags & 0x0100) !== 0,
    fWhichTblStm: flags & 0x0200 ? 1 : 0,
    storyLengths: storyKinds.map((_, index) => Math.max(0, lengths.i32((firstStoryLength + index) * 4))),
    places: Object.fromEntries(
      Object.entries(structures).map(([name, index]) => [name, placeOf(index)]),
    ) as FileInformationBlock['places'],
  }
}

/** A structure of the table stream, as far as the stream goes; empty when the document has none. */
export const readStructure = (table: Uint8Array, { places }: FileInformationBlock, name: keyof typeof structures) => {
  const [start, length] = places[name]
  return table.subarray(start, start + length)
}

/** Where the document's properties say how its pages are laid out; those of Word 97 end before. */
const layoutOptions = 512
const ADDS_SPACING = 1 << 2

/** Whether the distances that two paragraphs keep add up. Otherwise the larger one counts, as on web pages. */
export const addsSpacing = (properties: Uint8Array) =>
  properties.length <= layoutOptions || (properties[layoutOptions] & ADDS_SPACING) !== 0
