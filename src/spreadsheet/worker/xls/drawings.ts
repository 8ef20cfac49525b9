// What floats over the cells of an old workbook: shapes in the records that all old office files share (MS-ODRAW), with
// anchors of its own.
import { BinaryReader } from '../../../codecs/binary/binary'
import { boolValue, readProperties } from '../../../codecs/office-art/properties'
import {
  childrenOf,
  findRecord,
  officeArtTypes,
  type PptRecord,
  readRecordHeader,
  readRecords,
} from '../../../codecs/office-art/records'
import { isStoredPicture, readStoredPicture, readStoreEntry } from '../../../codecs/office-art/stored-picture'
import { toShownPicture } from '../../../codecs/pictures/shown-picture'
import type { ShownPicture } from '../../../codecs/pictures/web-picture'
import { dataUrlFromBytes } from '../../../codecs/text/base64'
import type { AnchorMarker, AnchorPart, DrawingAnchor, DrawingPicture } from '../sheet'
import { joinBytes, type RecordCursor, recordTypes, toContinue } from './records'
import { passTextBox } from './strings'

const recordLimits = { maxDepth: 64, maxRecords: 500_000 }

/** What damaged records hold is left out; the others stay. */
const readArt = (bytes: Uint8Array) =>
  readRecords({ bytes, limits: recordLimits, diagnostics: [], count: 0, tolerant: true }, 0, bytes.length)

// --- Shapes ---

interface OfficeArtShape {
  anchor: DrawingAnchor
  /** Its picture's place in the store, from 1. */
  blipId?: number
  isHidden: boolean
  /** It has an object record of its own in the sheet. */
  hasClientData: boolean
}

const pictureProperty = 260
const [groupFlags, hiddenFlag] = [959, 1]

/** Cells and shares of them, of the corners at the top left and at the bottom right. */
const readClientAnchor = (reader: BinaryReader, start: number): DrawingAnchor => {
  const marker = (at: number): AnchorMarker => ({
    col: reader.u16(at),
    colShare: Math.min(1, reader.u16(at + 2) / 1024),
    row: reader.u16(at + 4),
    rowShare: Math.min(1, reader.u16(at + 6) / 256),
    colOff: 0,
    rowOff: 0,
  })
  return { from: marker(start + 2), to: marker(start + 10) }
}

const readBox = (reader: BinaryReader, record: PptRecord): AnchorPart => {
  const [left, top, right, bottom] = reader.array(record.dataOffset, 4, 'i32') as [number, number, number, number]
  return { left, top, right, bottom }
}

/** A group: the place that it takes, and the coordinates that count inside. */
interface Group {
  anchor: DrawingAnchor
  space: AnchorPart
}

const placeInGroup = ({ anchor, space }: Group, box: AnchorPart): DrawingAnchor => {
  const { left, top, right, bottom } = anchor.part ?? { left: 0, top: 0, right: 1, bottom: 1 }
  const [width, height] = [space.right - space.left, space.bottom - space.top]
  const x = (value: number) => left + ((value - space.left) / (width || 1)) * (right - left)
  const y = (value: number) => top + ((value - space.top) / (height || 1)) * (bottom - top)
  return { ...anchor, part: { left: x(box.left), top: y(box.top), right: x(box.right), bottom: y(box.bottom) } }
}

/** Every shape of a sheet's drawing, in the order of the file. */
const readShapes = (bytes: Uint8Array): OfficeArtShape[] => {
  const reader = new BinaryReader(bytes)
  const shapes: OfficeArtShape[] = []
  const anchorOf = (shape: PptRecord, group: Group | undefined): DrawingAnchor => {
    const [own] = childrenOf(shape, officeArtTypes.OfficeArtClientAnchor)
    if (own) return readClientAnchor(reader, own.dataOffset)
    const [inGroup] = childrenOf(shape, officeArtTypes.OfficeArtChildAnchor)
    return group && inGroup ? placeInGroup(group, readBox(reader, inGroup)) : {}
  }
  const addShape = (record: PptRecord, group: Group | undefined) => {
    const [table] = childrenOf(record, officeArtTypes.OfficeArtFOPT)
    const values = table ? readProperties(table, bytes).values : new Map<number, number>()
    shapes.push({
      anchor: anchorOf(record, group),
      blipId: values.get(pictureProperty),
      isHidden: boolValue(values, groupFlags, hiddenFlag, false),
      hasClientData: childrenOf(record, officeArtTypes.OfficeArtClientData).length > 0,
    })
  }
  const addGroup = (records: readonly PptRecord[], outer: Group | undefined) => {
    let group = outer
    for (const record of records) {
      if (record.type === officeArtTypes.OfficeArtSpgrContainer) addGroup(record.children, group)
      if (record.type !== officeArtTypes.OfficeArtSpContainer) continue
      // The first shape of a group stands for the group itself.
      const [space] = childrenOf(record, officeArtTypes.OfficeArtFSPGR)
      if (space) group = { anchor: anchorOf(record, outer), space: readBox(reader, space) }
      addShape(record, space ? outer : group)
    }
  }
  for (const drawing of readArt(bytes)) addGroup(drawing.children, undefined)
  return shapes
}

// --- Pictures ---

/** What all pictures of a workbook may take together. */
const maxPictureBytes = 256 * 1024 * 1024
const maxDecodedBytes = 96_000_000

type SheetPicture = Pick<DrawingPicture, 'src' | 'contentType'>

/** A picture as the view shows it; one that can't be shown costs a warning. */
const convertPicture = (read: () => ShownPicture | undefined): SheetPicture | undefined => {
  try {
    const shown = read()
    return shown && { src: dataUrlFromBytes(shown.bytes, shown.mimeType), contentType: shown.mimeType }
  } catch (error) {
    console.warn('[paxel] A picture of the workbook could not be read.', error)
    return undefined
  }
}

/** Gives the pictures of a workbook by number, from 1. Each is read when a shape needs it. */
export const createPictureStore = (bytes: Uint8Array) => {
  let entries: PptRecord[] | undefined
  let left = maxPictureBytes
  const known = new Map<number, SheetPicture | undefined>()
  /** An entry of the store holds the record of its picture, or is one itself. */
  const findPicture = (entry: PptRecord) => {
    if (isStoredPicture(entry.type)) return entry
    const embeddedAt = readStoreEntry(bytes, entry)?.embeddedAt
    const record = embeddedAt === undefined ? undefined : readRecordHeader(bytes, embeddedAt)
    return record && { ...record, end: Math.min(record.end, entry.end) }
  }
  const readPicture = (entry: PptRecord) => {
    const record = findPicture(entry)
    if (!record) return undefined
    const stored = readStoredPicture(bytes, record, { limit: left, tolerant: true })
    left -= stored.bytes.length
    return toShownPicture(stored.bytes, stored.mimeType, { maxSvgBytes: left, maxDecodedBytes })
  }
  return (number: number) => {
    entries ??= findRecord(readArt(bytes), officeArtTypes.OfficeArtBStoreContainer)?.children ?? []
    const entry = entries[number - 1]
    if (!entry) return undefined
    const picture = known.has(number) ? known.get(number) : convertPicture(() => readPicture(entry))
    known.set(number, picture)
    return picture
  }
}

export type PictureStore = ReturnType<typeof createPictureStore>

/** Whether an anchor spans anything. Some programs leave pictures behind that have no height. */
const hasExtent = ({ from, to }: DrawingAnchor) => {
  const end = (cell = 0, share = 0) => cell + share
  return (
    end(to?.row, to?.rowShare) > end(from?.row, from?.rowShare) &&
    end(to?.col, to?.colShare) > end(from?.col, from?.colShare)
  )
}

/** The pictures among the shapes of a sheet. */
const readPictures = (shapes: readonly OfficeArtShape[], pictureAt: PictureStore) => {
  const pictures: DrawingPicture[] = []
  for (const { blipId, isHidden, anchor } of shapes) {
    const picture = blipId && !isHidden && hasExtent(anchor) ? pictureAt(blipId) : undefined
    if (picture) pictures.push({ id: `xls-image-${pictures.length + 1}`, ...picture, anchor })
  }
  return pictures
}

/** A bitmap that programs before 1997 put into the sheet itself, behind the record of its object. */
const readImData = (stream: BinaryReader, object: number, start: number, end: number) => {
  const bitmap = 9
  if (stream.u16(start) !== bitmap) return undefined
  const picture = convertPicture(() => toShownPicture(stream.slice(start + 8, end - start - 8), 'image/dib'))
  return picture && { ...picture, anchor: readClientAnchor(stream, object + 8) }
}

// --- A sheet's drawing ---

const { MsoDrawing, Obj, TxO, ImData } = recordTypes
export const drawingTypes = new Set<number>([MsoDrawing, Obj, TxO, ImData])

/** What the sheet says of a shape: 5 is a chart, 8 a picture. */
interface SheetObject {
  type: number
  id: number
  anchor: DrawingAnchor
}

/** Gathers what the records of a sheet, in their order, say about its drawing. */
export const createDrawingCollector = () => {
  const pieces: Uint8Array[] = []
  const pictures: DrawingPicture[] = []
  const objects: SheetObject[] = []
  /** Where the last object's record is. */
  let object = 0
  return {
    /** Takes the record at the cursor, with those that continue it. */
    add(cursor: RecordCursor) {
      const { stream, type, start, end } = cursor
      if (type === TxO) passTextBox(cursor)
      else if (type === Obj) {
        object = start
        objects.push({ type: stream.u16(start + 4), id: stream.u16(start + 6), anchor: {} })
      } else if (type === ImData) {
        const picture = readImData(stream, object, start, end)
        if (picture) pictures.push({ id: `xls-imdata-${pictures.length + 1}`, ...picture })
      } else pieces.push(stream.slice(start, end - start))
      // What the drawing has no room for in its own records goes on behind those of its objects.
      while (toContinue(cursor)) pieces.push(stream.slice(cursor.start, cursor.end - cursor.start))
    },
    /** The objects of the sheet, each with the place of its shape. */
    readObjects() {
      const shapes = readShapes(joinBytes(pieces)).filter(({ hasClientData }) => hasClientData)
      return objects.map((found, index) => ({ ...found, anchor: shapes[index]?.anchor ?? {} }))
    },
    readPictures: (pictureAt: PictureStore) => [...readPictures(readShapes(joinBytes(pieces)), pictureAt), ...pictures],
  }
}
