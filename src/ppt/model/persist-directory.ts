// Where the current version of everything stands in the document stream. Each save appends what it changed, a list of it,
// and a step back to the save before (MS-PPT); the newest list that names an object counts.

import { viewOf } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import { childrenOf, type PptRecord, type RecordContext, readRecord } from '../../codecs/office-art/records'
import { RT } from './constants'

export interface PersistDirectory {
  /** Places in the document stream by number. */
  objects: Map<number, number>
  /** Those that the newest save wrote to. What stands at the others may have been deleted since. */
  latest: number[]
  documentId: number
  editCount: number
}

/** One entry of a list of slides, masters or notes pages. */
export interface SlideReference {
  persistId: number
  id: number
  textCount: number
  /** The records of the page's outline text. */
  texts: PptRecord[]
}

const plainToken = 0xe391c05f
const encryptedToken = 0xf3d1c4df
const idLimit = 0x100000

const readLastEdit = (currentUser: Uint8Array, context: RecordContext) => {
  const record = readRecord({ ...context, bytes: currentUser, count: 0 }, 0)
  if (record.type !== RT.CurrentUserAtom || record.length < 20) {
    throw new PptError('CURRENT_USER', 'Invalid Current User stream')
  }
  const view = viewOf(currentUser)
  const token = view.getUint32(record.dataOffset + 4, true)
  if (token === encryptedToken) {
    throw new PptError(
      'ENCRYPTED_PPT',
      'Decrypt this encrypted presentation with its supplied password before reading its persist graph',
    )
  }
  if (token !== plainToken) throw new PptError('CURRENT_USER', 'Unrecognized PowerPoint Current User token')
  return view.getUint32(record.dataOffset + 8, true)
}

/** Adds the objects of one list that no newer list has named. */
const collectObjects = (objects: Map<number, number>, { dataOffset, end }: PptRecord, view: DataView) => {
  let at = dataOffset
  while (at < end) {
    if (at + 4 > end) throw new PptError('PERSIST_DIRECTORY', 'Truncated persist directory entry', at)
    const head = view.getUint32(at, true)
    const first = head & 0xfffff
    const count = head >>> 20
    if (!first || !count || first + count > idLimit || at + 4 + count * 4 > end) {
      throw new PptError('PERSIST_DIRECTORY', 'Invalid persist directory range', at)
    }
    for (let index = 0; index < count; index++) {
      const offset = view.getUint32(at + 4 + index * 4, true)
      if (offset + 8 > view.byteLength) {
        throw new PptError('PERSIST_OFFSET', 'Persist object offset is outside PowerPoint Document', offset)
      }
      if (!objects.has(first + index)) objects.set(first + index, offset)
    }
    at += 4 + count * 4
  }
}

/** Follows the saves from the newest to the oldest. Throws a PptError for whatever is wrong with them. */
export const readPersistDirectory = (
  document: Uint8Array,
  currentUser: Uint8Array,
  context: RecordContext,
): PersistDirectory => {
  const view = viewOf(document)
  const objects = new Map<number, number>()
  const edits = new Set<number>()
  const directories = new Set<number>()
  let latest: number[] = []
  let listedBytes = 0
  let documentId = 0
  for (let offset = readLastEdit(currentUser, context); offset; ) {
    if (edits.has(offset)) throw new PptError('PERSIST_CYCLE', 'Cycle in UserEdit chain', offset)
    const edit = readRecord(context, offset)
    if (edit.type !== RT.UserEditAtom || edit.length < 28) {
      throw new PptError('USER_EDIT', 'Invalid UserEditAtom', offset)
    }
    const field = (at: number) => view.getUint32(edit.dataOffset + at, true)
    if (edit.length >= 32 && field(28)) {
      throw new PptError(
        'ENCRYPTED_PPT',
        'Encrypted persist objects must be decrypted before reading the graph',
        offset,
      )
    }
    if (!edits.size) documentId = field(16)
    edits.add(offset)

    const directory = readRecord(context, field(12))
    listedBytes += directories.has(directory.offset) ? 0 : directory.length
    // Lists stand side by side; ones that overlap are made to keep a reader busy.
    const isList = directory.type === RT.PersistDirectoryAtom || directory.type === RT.PersistDirectoryFullBlock
    if (!isList || listedBytes > document.length) {
      throw new PptError('PERSIST_DIRECTORY', 'UserEdit references an invalid persist directory', directory.offset)
    }
    if (!directories.has(directory.offset)) collectObjects(objects, directory, view)
    directories.add(directory.offset)
    if (edits.size === 1) latest = [...objects.values()]
    offset = field(8)
  }
  if (!objects.has(documentId)) throw new PptError('PERSIST_DOCUMENT', 'Current document persist object is missing')
  return { objects, latest, documentId, editCount: edits.size }
}

export interface PersistedRecords {
  /** Undefined when nothing has that number. */
  find(id: number): PptRecord | undefined
  /** Throws a PptError when nothing has that number. */
  read(id: number): PptRecord
}

/** Reads stored records by their numbers, each once. */
export const createPersistedRecords = (objects: PersistDirectory['objects'], context: RecordContext) => {
  const known = new Map<number, PptRecord>()
  const find = (id: number) => {
    const offset = objects.get(id)
    if (known.has(id) || offset === undefined) return known.get(id)
    const record = readRecord(context, offset)
    known.set(id, record)
    return record
  }
  const read = (id: number) => {
    const record = find(id)
    if (!record) throw new PptError('PERSIST_MISSING', `Persist object ${id} is missing`)
    return record
  }
  return { find, read } satisfies PersistedRecords
}

/** The entries of a list, which may be missing. */
const slideReferences = (list: PptRecord | undefined, document: Uint8Array) => {
  const references: SlideReference[] = []
  const view = viewOf(document)
  for (const record of list?.children ?? []) {
    if (record.type !== RT.SlidePersistAtom) {
      references[references.length - 1]?.texts.push(record)
      continue
    }
    if (record.length < 20) throw new PptError('SLIDE_PERSIST', 'Truncated SlidePersistAtom', record.offset)
    const [persistId, textCount, id] = [0, 8, 12].map(at => view.getUint32(record.dataOffset + at, true))
    references.push({ persistId, id, textCount, texts: [] })
  }
  return references
}

/** The document's lists of slides, masters and notes pages. Throws a PptError when one is too long. */
export const readSlideLists = (document: PptRecord, bytes: Uint8Array, maxSlides: number) => {
  const lists = childrenOf(document, RT.SlideListWithText)
  const [slides, masters, notes] = [0, 1, 2].map(kind => {
    const list = lists.find(({ instance }) => instance === kind)
    return slideReferences(list, bytes)
  })
  if ([slides, masters, notes].some(({ length }) => length > maxSlides)) {
    throw new PptError('LIMIT_SLIDES', 'Presentation exceeds the slide count limit')
  }
  return { slides, masters, notes }
}
