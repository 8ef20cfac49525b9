// What the document and its pages say about themselves in records of fixed layout (MS-PPT).

import { viewOf } from '../../codecs/binary/binary'
import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import { childrenOf, type PptRecord } from '../../codecs/office-art/records'
import { RT } from './constants'
import type { PptSize, PptTransition } from './types'

const unitsPerPixel = 6
const maxSlidePixels = 1_000_000
const maxFirstSlideNumber = 9999

/** Reads fields of the first record of a type: undefined where the record is missing or too short for them. */
const fieldsOf = (records: readonly PptRecord[], type: number, bytes: Uint8Array) => {
  const record = records.find(candidate => candidate.type === type)
  const view = viewOf(bytes)
  const has = (end: number) => record !== undefined && record.length >= end
  const at = (offset: number) => (record?.dataOffset ?? 0) + offset
  return {
    record,
    has,
    u8: (offset: number) => view.getUint8(at(offset)),
    u16: (offset: number) => view.getUint16(at(offset), true),
    u32: (offset: number) => view.getUint32(at(offset), true),
    i32: (offset: number) => view.getInt32(at(offset), true),
  }
}

export interface DocumentSettings {
  size: PptSize
  notesSize: PptSize
  /** 0 without a master for notes. */
  notesMasterId: number
  firstSlideNumber: number
  omitTitlePlace: boolean
}

/** Throws a PptError when there are none, or no slide can have the size. */
export const readDocumentSettings = (
  document: PptRecord,
  bytes: Uint8Array,
  diagnostics: Diagnostic[],
): DocumentSettings => {
  if (document.type !== RT.Document) {
    throw new PptError('DOCUMENT', 'Document persist ID does not refer to a DocumentContainer')
  }
  const { record, has, u8, u16, u32, i32 } = fieldsOf(document.children, RT.DocumentAtom, bytes)
  if (!has(40)) throw new PptError('DOCUMENT_ATOM', 'Required DocumentAtom is missing or truncated')
  const [width, height, notesWidth, notesHeight] = [0, 4, 8, 12].map(offset => i32(offset) / unitsPerPixel)
  const firstSlideNumber = u16(32)
  if (firstSlideNumber > maxFirstSlideNumber) {
    diagnostics.push({
      code: 'SLIDE_NUMBER_RANGE',
      severity: 'warning',
      message: 'Document first-slide number exceeds the MS-PPT range',
      offset: record?.offset,
    })
  }
  if (![width, height].every(side => side > 0 && side <= maxSlidePixels)) {
    throw new PptError('SLIDE_SIZE', 'Invalid slide dimensions')
  }
  return {
    size: { width, height },
    notesSize: { width: notesWidth, height: notesHeight },
    notesMasterId: u32(24),
    firstSlideNumber,
    omitTitlePlace: u8(37) !== 0,
  }
}

interface PageSettings {
  masterId: number
  notesId: number
  layoutType?: number
  usesMasterShapes: boolean
  usesMasterColors: boolean
  usesMasterBackground: boolean
}

export const readPageSettings = ({ type, children }: PptRecord, bytes: Uint8Array): PageSettings => {
  const slide = fieldsOf(children, RT.SlideAtom, bytes)
  const notes = fieldsOf(type === RT.Notes ? children : [], RT.NotesAtom, bytes)
  const flags = notes.has(6) ? notes.u16(4) : slide.has(22) ? slide.u16(20) : 7
  return {
    masterId: slide.has(20) ? slide.u32(12) : 0,
    notesId: slide.has(20) ? slide.u32(16) : 0,
    ...(slide.has(4) && { layoutType: slide.u32(0) }),
    usesMasterShapes: (flags & 1) !== 0,
    usesMasterColors: (flags & 2) !== 0,
    usesMasterBackground: (flags & 4) !== 0,
  }
}

/** Background, text, shadow, title, fill, accent, link and followed link; red in the low byte. */
export const defaultColors: readonly number[] = [
  0xffffff, 0x000000, 0x808080, 0x000000, 0xffffff, 0xff0000, 0x0000ff, 0x800080,
]

/** The colour scheme of a page; undefined when it has none. */
export const readColorScheme = (page: PptRecord, bytes: Uint8Array) => {
  const schemes = childrenOf(page, RT.ColorSchemeAtom).filter(({ length }) => length >= 32)
  const scheme = schemes.find(({ instance }) => instance === 1) ?? schemes[0]
  if (!scheme) return undefined
  const { u32 } = fieldsOf([scheme], RT.ColorSchemeAtom, bytes)
  return Array.from({ length: 8 }, (_, index) => u32(index * 4) & 0xffffff)
}

const durations = [750, 500, 250]

/** How a slide follows the one before, and whether the slideshow leaves it out. */
export const readTransition = (
  page: PptRecord,
  bytes: Uint8Array,
): { transition: PptTransition; hidden: boolean } | undefined => {
  const atoms = page.children.filter(({ type, length }) => type === RT.SSSlideInfoAtom && length >= 16)
  const { has, u8, u16, u32 } = fieldsOf(atoms, RT.SSSlideInfoAtom, bytes)
  if (!has(16)) return undefined
  const flags = u16(10)
  const duration = durations[u8(12)]
  return {
    transition: {
      type: u8(9),
      direction: u8(8),
      ...(duration && { duration }),
      ...(flags & 0x400 && { autoAdvanceAfterMs: u32(0) }),
      manualAdvance: (flags & 0x1) !== 0,
      soundId: u32(4),
      soundEnabled: (flags & 0x10) !== 0,
      loopSound: (flags & 0x40) !== 0,
    },
    hidden: (flags & 0x4) !== 0,
  }
}
