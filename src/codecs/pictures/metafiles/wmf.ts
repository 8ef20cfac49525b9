// Windows Metafile (16-bit records, with or without the placeable header), drawn through the vector modules.

import { BinaryReader } from '../../binary/binary'
import { PptError } from '../../binary/errors'
import {
  claimPoints,
  countRecord,
  type DrawingObject,
  defaultContext,
  type MetafileContext,
  markUnsupported,
  NO_CLIPS,
  normalizeRect,
  type Point,
  type Rectangle,
  restoreState,
  saveState,
  type VectorLimits,
} from './vector-context'
import { advancesOfCharacters, decodeAnsi, readWmfFont } from './vector-font'
import { deleteObject, ensureObjectSlot, selectObject, setObject } from './vector-objects'
import { countInRecord, groupPoints, readPoints, recordError, runRecord } from './vector-records'
import {
  type ArcKind,
  addArc,
  addCompoundPolygons,
  addEllipse,
  addLine,
  addPolygon,
  addPolyline,
  addRect,
  brushStyleFromCode,
  penStyleFromCode,
} from './vector-shapes'
import { CLIP_EXCLUDE, CLIP_INTERSECT, clipPath, colorRefToCss, finalizeSvg, rectanglePath } from './vector-svg'
import { addText } from './vector-text'
import { createPatternBrush, drawWmfBitmap, fillWmfArea } from './wmf-bitmap'

/**
 * The file holds these bytes lowest first: d7, cd, c6, 9a.
 */
const PLACEABLE_WMF_KEY = 0x9ac6cdd7
const PLACEABLE_HEADER_SIZE = 22
/**
 * Nine 16-bit words, which is also the least length that strict reading accepts in the header's
 * own length field.
 */
const WMF_HEADER_SIZE = 18
const META_EOF = 0x0000

type Interpret = (context: MetafileContext, record: BinaryReader) => void

/**
 * How one record type is handled. Offsets and lengths count from the start of the record, so its
 * size and type take the first 6 bytes and the first parameter stands at 6.
 */
interface RecordRule {
  type: number
  /** The least length in bytes that holds the fixed fields. */
  bytes: number
  /**
   * Called only once the record is known to hold its fixed fields; whatever varies in length the
   * function has to check itself.
   */
  run?: Interpret
  /** For the records that take a slot of the object table. */
  create?: (context: MetafileContext, record: BinaryReader) => DrawingObject
}

/** The records give y before x, but for the points of lines and polygons. */
const pointAt = (record: BinaryReader, offset: number): Point => ({ x: record.i16(offset + 2), y: record.i16(offset) })

/**
 * The corners come in reverse, from bottom to left: the words 50, 100, 10, 20 are a rectangle from
 * x 20, y 10 to x 100, y 50.
 */
const rectangleAt = (record: BinaryReader, offset: number): Rectangle => ({
  left: record.i16(offset + 6),
  top: record.i16(offset + 4),
  right: record.i16(offset + 2),
  bottom: record.i16(offset),
})

const offsetBy = (point: Point, by: Point) => ({ x: point.x + by.x, y: point.y + by.y })

/**
 * The count at 6 is checked against the 4 bytes that each point takes before anything is read: a
 * record that announces 3 points and holds 2 is refused with METAFILE_POINTS.
 */
const pointsOf = (context: MetafileContext, record: BinaryReader) => {
  const count = countInRecord(context, record, 8, record.u16(6), 4, 'WMF point array exceeds its own record')
  return readPoints(context, record, 8, count, true)
}

/**
 * All the sizes come first, then the points of all polygons in one run, so the sizes must be read
 * before the points can be found. For sizes of 4, 0 and 3 the points start at 8 + 3 * 2 = 14 and
 * number 7; the sizes then cut the run into its polygons.
 */
const drawPolyPolygon: Interpret = (context, record) => {
  // Checked before the sizes are read, since a damaged count would reach past the record.
  const groups = countInRecord(context, record, 8, record.u16(6), 2, 'WMF polygon counts exceed their own record')
  const sizes = record.array(8, groups, 'u16')
  const total = sizes.reduce((sum, size) => sum + size, 0)
  const start = 8 + groups * 2
  const count = countInRecord(context, record, start, total, 4, 'WMF polygon points exceed their own record')
  addCompoundPolygons(context, groupPoints(readPoints(context, record, start, count, true), sizes))
}

/**
 * The record gives the end point first, at 6, then the start point at 10 and the rectangle at 14,
 * so they are handed on in the opposite order.
 */
const drawArc =
  (kind: ArcKind): Interpret =>
  (context, record) =>
    addArc(context, rectangleAt(record, 14), pointAt(record, 10), pointAt(record, 6), kind)

const clipBy =
  (mode: number): Interpret =>
  (context, record) =>
    clipPath(context, rectanglePath(context, rectangleAt(record, 6)), mode)

/** Regions are not drawn with; number 0 stands for none. */
const selectClip: Interpret = (context, record) => {
  // A region other than 0 leaves the present clips as they are, and the record is only reported.
  if (record.u16(6)) markUnsupported(context)
  else context.state.clips = NO_CLIPS
}

const scaleExtent =
  (extent: 'windowExt' | 'viewportExt'): Interpret =>
  ({ state }, record) => {
    // For each axis the divisor comes before the factor, and y before x. The values 2, 1, 4, 3
    // turn an extent of 1000 by 1000 into 750 by 500.
    const [yDown, yUp, xDown, xUp] = record.array(6, 4, 'i16')
    const { x, y } = state[extent]
    // If either divisor is 0, both axes stay as they are; a division would leave an infinite
    // extent or none that is a number.
    if (xDown && yDown) state[extent] = { x: (x * xUp) / xDown, y: (y * yUp) / yDown }
  }

/**
 * The text stands before its position, so the position can only be found through the length.
 */
const drawText: Interpret = (context, record) => {
  const length = record.u16(6)
  // Text is padded to a whole 16-bit word: 3 bytes from 8 on end at 11, and the position follows
  // at 12. The padding is skipped here but not decoded, as the slice below takes the bare length.
  const end = 8 + length + (length % 2)
  if (!record.ensure(end, 4)) throw recordError(context, 'METAFILE_TEXT', 'WMF text exceeds its own record')
  const text = decodeAnsi(record.slice(8, length), context.state.font.charset)
  addText(context, { point: pointAt(record, end), text })
}

/**
 * Either of these two options means that a rectangle stands between the options and the text.
 */
const HAS_RECTANGLE = 0x0002 | 0x0004

const drawExtendedText: Interpret = (context, record) => {
  // Read as signed, so that a damaged length shows up as negative and is refused below.
  const length = record.i16(10)
  const options = record.u16(12)
  // The rectangle takes 8 bytes and moves the text from 14 to 22.
  const start = options & HAS_RECTANGLE ? 22 : 14
  const spacing = start + length + (length % 2)
  if (length < 0 || !record.ensure(start, spacing - start)) {
    throw recordError(context, 'METAFILE_TEXT', 'WMF extended text exceeds its own record')
  }
  // Spacing is optional: a record that ends with its text simply has none. When some is there but
  // not a value for each byte, strict reading throws, while tolerant reading draws the text
  // without it.
  const isSpaced = record.length > spacing
  const isComplete = record.ensure(spacing, length * 2)
  if (isSpaced && !isComplete && !context.tolerant) {
    throw recordError(context, 'METAFILE_TEXT', 'WMF character spacing exceeds its own record')
  }
  const { charset } = context.state.font
  const bytes = record.slice(start, length)
  let advances: readonly Point[] | undefined
  if (isSpaced && isComplete) {
    // The spacing values become points, so they are claimed from the context before the arrays are
    // made.
    claimPoints(context, length)
    const widths = record.array(spacing, length, 'i16').map(x => ({ x, y: 0 }))
    // The record has one width for each byte, but a character of an East Asian charset may take
    // two. The charset is needed to join them: for bytes of 2, 1 and 2 the widths 20, 0, 10, 20, 0
    // become 20, 10 and 20.
    advances = advancesOfCharacters(bytes, widths, charset)
  }
  addText(context, {
    point: pointAt(record, 6),
    text: decodeAnsi(bytes, charset),
    advances,
    options,
    rectangle:
      options & HAS_RECTANGLE
        ? { left: record.i16(14), top: record.i16(16), right: record.i16(18), bottom: record.i16(20) }
        : undefined,
  })
}

/**
 * A style or hatch outside the known ranges is reported, but a brush is still made, so that the
 * shapes after it are filled with its colour. The hatch matters for style 2 alone and may hold
 * anything otherwise.
 */
const createBrush: RecordRule['create'] = (context, record) => {
  const style = record.u16(6)
  const hatch = record.u16(12)
  if (style > 2 || (style === 2 && hatch > 5)) markUnsupported(context)
  return { brush: brushStyleFromCode(style, colorRefToCss(record.u32(8)), hatch) }
}

/** Stands in for an object that nothing here draws with, so that the objects after it keep their numbers. */
const createNothing: RecordRule['create'] = context => {
  markUnsupported(context)
  return {}
}

/**
 * The records that are understood. The names serve the reader only, as records are found by type.
 * The bytes cover the fixed fields; points, text and bitmaps after them are checked where they are
 * read. An entry with create fills a slot of the object table, even when it has nothing to draw
 * with.
 */
const WMF_RECORD: Record<string, RecordRule> = {
  META_SAVEDC: { type: 0x001e, bytes: 6, run: saveState },
  META_SETBKMODE: { type: 0x0102, bytes: 8, run: ({ state }, record) => (state.bkMode = record.u16(6)) },
  META_SETPOLYFILLMODE: {
    type: 0x0106,
    bytes: 8,
    run: ({ state }, record) => (state.polygonFillMode = record.u16(6)),
  },
  META_RESTOREDC: { type: 0x0127, bytes: 8, run: (context, record) => restoreState(context, record.i16(6)) },
  META_SELECTCLIPREGION: { type: 0x012c, bytes: 8, run: selectClip },
  META_SELECTOBJECT: { type: 0x012d, bytes: 8, run: (context, record) => selectObject(context, record.u16(6)) },
  // How devices choose fonts that come in fixed sizes only.
  META_SETMAPPERFLAGS: { type: 0x0231, bytes: 6, run: () => {} },
  META_SETTEXTALIGN: { type: 0x012e, bytes: 8, run: ({ state }, record) => (state.textAlign = record.u16(6)) },
  META_DELETEOBJECT: { type: 0x01f0, bytes: 8, run: (context, record) => deleteObject(context, record.u16(6)) },
  META_SETBKCOLOR: {
    type: 0x0201,
    bytes: 10,
    run: ({ state }, record) => (state.bkColor = colorRefToCss(record.u32(6))),
  },
  META_SETTEXTCOLOR: {
    type: 0x0209,
    bytes: 10,
    run: ({ state }, record) => (state.textColor = colorRefToCss(record.u32(6))),
  },
  META_SETWINDOWORG: { type: 0x020b, bytes: 10, run: ({ state }, record) => (state.windowOrg = pointAt(record, 6)) },
  META_SETWINDOWEXT: { type: 0x020c, bytes: 10, run: ({ state }, record) => (state.windowExt = pointAt(record, 6)) },
  META_SETVIEWPORTORG: {
    type: 0x020d,
    bytes: 10,
    run: ({ state }, record) => (state.viewportOrg = pointAt(record, 6)),
  },
  META_SETVIEWPORTEXT: {
    type: 0x020e,
    bytes: 10,
    run: ({ state }, record) => (state.viewportExt = pointAt(record, 6)),
  },
  META_OFFSETWINDOWORG: {
    type: 0x020f,
    bytes: 10,
    // Adds to the present origin instead of replacing it, so the result depends on the records
    // before it.
    run: ({ state }, record) => (state.windowOrg = offsetBy(state.windowOrg, pointAt(record, 6))),
  },
  META_OFFSETVIEWPORTORG: {
    type: 0x0211,
    bytes: 10,
    run: ({ state }, record) => (state.viewportOrg = offsetBy(state.viewportOrg, pointAt(record, 6))),
  },
  META_SCALEWINDOWEXT: { type: 0x0410, bytes: 14, run: scaleExtent('windowExt') },
  META_SCALEVIEWPORTEXT: { type: 0x0412, bytes: 14, run: scaleExtent('viewportExt') },
  META_LINETO: { type: 0x0213, bytes: 10, run: (context, record) => addLine(context, pointAt(record, 6)) },
  META_MOVETO: { type: 0x0214, bytes: 10, run: ({ state }, record) => (state.currentPosition = pointAt(record, 6)) },
  META_POLYGON: { type: 0x0324, bytes: 8, run: (context, record) => addPolygon(context, pointsOf(context, record)) },
  META_POLYLINE: { type: 0x0325, bytes: 8, run: (context, record) => addPolyline(context, pointsOf(context, record)) },
  META_EXCLUDECLIPRECT: { type: 0x0415, bytes: 14, run: clipBy(CLIP_EXCLUDE) },
  META_INTERSECTCLIPRECT: { type: 0x0416, bytes: 14, run: clipBy(CLIP_INTERSECT) },
  META_ELLIPSE: { type: 0x0418, bytes: 14, run: (context, record) => addEllipse(context, rectangleAt(record, 6)) },
  META_RECTANGLE: { type: 0x041b, bytes: 14, run: (context, record) => addRect(context, rectangleAt(record, 6)) },
  META_TEXTOUT: { type: 0x0521, bytes: 12, run: drawText },
  META_POLYPOLYGON: { type: 0x0538, bytes: 8, run: drawPolyPolygon },
  META_ROUNDRECT: {
    type: 0x061c,
    bytes: 18,
    // The size of the corners comes before the rectangle, height first: 4 and 6 are corners 6 wide
    // and 4 high, which means radii of 3 and 2.
    run: (context, record) => addRect(context, rectangleAt(record, 10), pointAt(record, 6)),
  },
  META_ARC: { type: 0x0817, bytes: 22, run: drawArc('arc') },
  META_PIE: { type: 0x081a, bytes: 22, run: drawArc('pie') },
  META_CHORD: { type: 0x0830, bytes: 22, run: drawArc('chord') },
  META_EXTTEXTOUT: { type: 0x0a32, bytes: 14, run: drawExtendedText },

  META_PATBLT: { type: 0x061d, bytes: 18, run: fillWmfArea(10) },
  META_DIBBITBLT: { type: 0x0940, bytes: 22, run: drawWmfBitmap({ operation: 6, source: 10, target: 14, bitmap: 22 }) },
  META_DIBSTRETCHBLT: {
    type: 0x0b41,
    bytes: 26,
    run: drawWmfBitmap({ operation: 6, source: 10, target: 18, bitmap: 26 }),
  },
  META_SETDIBTODEV: {
    type: 0x0d33,
    bytes: 24,
    run: drawWmfBitmap({ colorUsage: 6, source: 12, target: 16, bitmap: 24 }),
  },
  META_STRETCHDIB: {
    type: 0x0f43,
    bytes: 28,
    run: drawWmfBitmap({ operation: 6, colorUsage: 10, source: 12, target: 20, bitmap: 28 }),
  },

  META_CREATEPENINDIRECT: {
    type: 0x02fa,
    bytes: 16,
    // The width is stored as a point, of which x at 8 is used; its y at 10 is skipped, and the
    // colour follows at 12.
    create: (_, record) => ({
      pen: penStyleFromCode(record.u16(6), record.i16(8), colorRefToCss(record.u32(12))),
    }),
  },
  META_CREATEFONTINDIRECT: { type: 0x02fb, bytes: 24, create: (_, record) => ({ font: readWmfFont(record) }) },
  META_CREATEBRUSHINDIRECT: { type: 0x02fc, bytes: 14, create: createBrush },
  META_CREATEPALETTE: { type: 0x00f7, bytes: 6, create: createNothing },
  META_DIBCREATEPATTERNBRUSH: { type: 0x0142, bytes: 10, create: createPatternBrush },
  META_CREATEPATTERNBRUSH: { type: 0x01f9, bytes: 6, create: createNothing },
  META_CREATEREGION: { type: 0x06ff, bytes: 6, create: createNothing },
}

/**
 * Two entries of the same type would not clash: the later one would silently replace the earlier.
 */
const rules = new Map(Object.values(WMF_RECORD).map(rule => [rule.type, rule]))

/**
 * Unknown types are reported and passed over. For the others the order matters: slot, length
 * check, then the rule itself, which may throw.
 */
const interpret = (context: MetafileContext, type: number, record: BinaryReader) => {
  const rule = rules.get(type)
  if (!rule) return markUnsupported(context)
  // The slot is taken first: a damaged object must not shift the numbers of those after it.
  const slot = rule.create ? ensureObjectSlot(context) : -1
  // Guards the fixed offsets that the rules read without checks of their own.
  if (record.length < rule.bytes) {
    const name = `0x${type.toString(16)}`
    throw recordError(context, 'METAFILE_RECORD_LENGTH', `WMF record ${name} has a truncated fixed prefix`)
  }
  rule.run?.(context, record)
  if (rule.create) setObject(context, slot, rule.create(context, record))
}

/** The drawing of a WMF file as SVG, or null when there is none. Throws a PptError for damaged data unless tolerant. */
export const parseWmf = (bytes: Uint8Array, limits: Readonly<VectorLimits>, tolerant: boolean) => {
  const file = new BinaryReader(bytes)
  // Both conditions are needed: with fewer than 22 bytes the key is not even looked at, and the
  // data is read as a plain header.
  const isPlaceable = file.ensure(0, PLACEABLE_HEADER_SIZE) && file.u32(0) === PLACEABLE_WMF_KEY
  const header = isPlaceable ? PLACEABLE_HEADER_SIZE : 0
  // Too little data for a header is no error, even in strict reading, but simply no drawing.
  if (!file.ensure(header, WMF_HEADER_SIZE)) return null
  // The length is counted in 16-bit words and may be more than 9, so the records start where it
  // says and not at a fixed place.
  const headerWords = file.u16(header + 2)
  let cursor = header + headerWords * 2
  if ((headerWords < 9 && !tolerant) || cursor > file.length) {
    if (tolerant) return null
    throw new PptError('METAFILE_HEADER', 'Invalid WMF header length')
  }

  // The box stands after the key and one more word, as left, top, right and bottom. Its corners
  // may be swapped, so they are put in order. Without it a square of 1000 units takes its place.
  const viewBox = isPlaceable
    ? normalizeRect({ left: file.i16(6), top: file.i16(8), right: file.i16(10), bottom: file.i16(12) })
    : { left: 0, top: 0, right: 1000, bottom: 1000 }
  // The word at 10 of the plain header is the number of objects that the file declares.
  const context = defaultContext(viewBox, limits, tolerant, file.u16(header + 10))

  // A file may end without the closing record: the loop also stops when fewer than 6 bytes, the
  // size and type of a record, are left.
  while (file.ensure(cursor, 6)) {
    // The size is in words and includes these first 6 bytes. Doubling it cannot overflow, since
    // numbers here are not limited to 32 bits.
    const size = file.u32(cursor) * 2
    const type = file.u16(cursor + 4)
    // A size below 6 could not hold its own prefix, and with 0 the cursor would never move. As the
    // next record can't be found without a sound size, tolerant reading ends here and keeps what
    // it has drawn.
    if (size < 6 || !file.ensure(cursor, size)) {
      if (tolerant) break
      throw new PptError('METAFILE_RECORD_LENGTH', 'WMF record exceeds its payload', cursor)
    }
    // In tolerant reading the limit ends the drawing before one more record is counted.
    if (tolerant && context.recordCount === limits.maxRecords) break
    countRecord(context)
    if (type === META_EOF) break
    // The record is cut out of the file, so the rules see offsets from its own start and its own
    // length. The cursor goes along to tell where in the file an error arose.
    runRecord(context, type, cursor, () =>
      interpret(context, type, new BinaryReader(bytes.subarray(cursor, cursor + size))),
    )
    // Moves by the stated size, however much of the record was read, so a record that is not
    // understood doesn't disturb the next.
    cursor += size
  }
  // Without a placeable header the size of the picture is unknown: the drawing fills whatever frame it is put in.
  return finalizeSvg(context, 'image/wmf', isPlaceable ? 'xMinYMin meet' : 'none')
}
