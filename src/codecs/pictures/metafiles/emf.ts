// Enhanced Metafile (32-bit records), drawn through the vector modules.

import { BinaryReader } from '../../binary/binary'
import { PptError } from '../../binary/errors'
import {
  addEmfAlphaBlend,
  addEmfBitBlt,
  addEmfStretchBlt,
  addEmfStretchDibits,
  createEmfPatternBrush,
} from './emf-bitmap'
import { pointAt, readXForm, rectangleAt } from './emf-fields'
import { parseEmfText, parseSmallEmfText } from './emf-text'
import {
  countRecord,
  defaultContext,
  IDENTITY_MATRIX,
  type MetafileContext,
  markUnsupported,
  multiplyMatrix,
  NO_CLIPS,
  normalizeRect,
  type Point,
  type Rectangle,
  restoreState,
  saveState,
  type VectorLimits,
} from './vector-context'
import { readEmfFont } from './vector-font'
import { deleteObject, selectObject, setObject } from './vector-objects'
import { countInRecord, groupPoints, readPoints, recordError, runRecord } from './vector-records'
import {
  type ArcKind,
  addArc,
  addBezierPath,
  addCompoundPolygons,
  addEllipse,
  addLine,
  addPolygon,
  addPolyline,
  addRect,
  beginPath,
  brushStyleFromCode,
  closeCurrentPathFigure,
  discardPath,
  fillAttributes,
  fillOnlyAttributes,
  flushPath,
  penStyleFromCode,
  strokeAttributes,
} from './vector-shapes'
import { CLIP_EXCLUDE, CLIP_INTERSECT, clipPath, colorRefToCss, finalizeSvg, rectanglePath } from './vector-svg'
import { addText } from './vector-text'

const EMR_HEADER = 1
const EMR_EOF = 14

/**
 * The reader covers one record from its first byte: the type at 0, the size at 4, the first field
 * at 8. Reads can't run on into the next record.
 */
type Interpret = (context: MetafileContext, record: BinaryReader) => void

interface RecordRule {
  type: number
  /** The least length in bytes that holds the fixed fields. */
  bytes: number
  run: Interpret
}

/** A record of points that one of the drawing operations takes as they are. */
const points =
  (draw: (context: MetafileContext, points: readonly Point[]) => void, isShort: boolean): Interpret =>
  (context, record) => {
    const message = 'EMF point array exceeds its own record'
    // The count may come back smaller than declared: in tolerant mode, a record that names ten
    // points and holds three gives three. A point takes 4 bytes as two 16-bit numbers and 8 as two
    // 32-bit ones.
    const count = countInRecord(context, record, 28, record.u32(24), isShort ? 4 : 8, message)
    draw(context, readPoints(context, record, 28, count, isShort))
  }

/** A record of several lines or polygons: their number, the number of all points, the points of each, the points. */
const groups =
  (draw: (context: MetafileContext, groups: Point[][]) => void, isShort: boolean): Interpret =>
  (context, record) => {
    const message = 'EMF polygon counts or points exceed their own record'
    const groupCount = countInRecord(context, record, 32, record.u32(24), 4, message)
    // The points follow the list of sizes, so with two groups they start at 32 + 8 = 40.
    const start = 32 + groupCount * 4
    const total = countInRecord(context, record, start, record.u32(28), isShort ? 4 : 8, message)
    // Groups may be empty, so a great many can come with few points. Their number needs a limit of
    // its own, checked before the sizes are read.
    if (groupCount > context.limits.maxPoints) {
      throw recordError(context, 'METAFILE_POINT_LIMIT', 'EMF polygon count exceeds the configured limit')
    }
    const sizes = record.array(32, groupCount, 'u32')
    // Sizes of 4 and 3 with 8 declared points are refused. Tolerant mode lets them through, since
    // the total may have been cut down to what the record holds.
    if (sizes.reduce((sum, size) => sum + size, 0) !== total && !context.tolerant) {
      throw recordError(context, 'METAFILE_POINTS', 'EMF polygon counts disagree with the declared point count')
    }
    draw(context, groupPoints(readPoints(context, record, start, total, isShort), sizes))
  }

/**
 * The last argument makes the line go on from the current position instead of starting at its
 * first point.
 */
const addPolylineTo = (context: MetafileContext, list: readonly Point[]) => addPolyline(context, list, true)
const addBezierTo = (context: MetafileContext, list: readonly Point[]) => addBezierPath(context, list, true)
/**
 * Each list becomes a polyline of its own, whereas addCompoundPolygons takes all groups at once,
 * so that inner ones can be holes.
 */
const addPolylines = (context: MetafileContext, lists: Point[][]) => {
  for (const list of lists) addPolyline(context, list)
}

/**
 * The box comes first, then the points that give the start and the end. Which way round the arc
 * goes isn't in the record: it depends on the arcDirection that an earlier record set.
 */
const arc =
  (kind: ArcKind): Interpret =>
  (context, record) =>
    addArc(context, rectangleAt(record, 8), pointAt(record, 24), pointAt(record, 32), kind)

/**
 * The mode is fixed by the type of the record, unlike in selectClipPath, which reads it from a
 * field.
 */
const clipBy =
  (mode: number): Interpret =>
  (context, record) =>
    clipPath(context, rectanglePath(context, rectangleAt(record, 8)), mode)

const selectClipPath: Interpret = (context, record) => {
  // The text of the path is taken before discardPath ends it. The path is used up even if clipping
  // fails, so a later fill record can't draw it.
  const data = context.pathData.join(' ')
  discardPath(context)
  // An empty path and a mode that clipPath turns down are both reported, and the drawing goes on.
  if (!data || !clipPath(context, data, record.u32(8))) markUnsupported(context)
}

const REGION_COPY = 5

/** Regions are not drawn with, but copying one, or none at all, ends the clipping before it. */
const selectClipRegion: Interpret = (context, record) => {
  const regionBytes = record.u32(8)
  const mode = record.u32(12)
  // A copy replaces the old clipping even if it brings a region. That region is not applied, so
  // the next line reports it; only a copy without region bytes is fully handled.
  if (mode === REGION_COPY) context.state.clips = NO_CLIPS
  if (regionBytes || mode !== REGION_COPY) markUnsupported(context)
}

const TEXT = 1
const ISOTROPIC = 7
const ANISOTROPIC = 8

/** Units other than the device's own and those that the extents define are not drawn to scale. */
const setMapMode: Interpret = (context, record) => {
  const { state } = context
  const mode = record.u32(8)
  // setExtent and scaleExtent look at this flag, so extents count only after a record has chosen
  // one of these two modes.
  state.hasExtents = mode === ISOTROPIC || mode === ANISOTROPIC
  // Equal extents give a scale of 1, whatever an earlier mode left in them.
  if (!state.hasExtents) state.windowExt = state.viewportExt
  if (!state.hasExtents && mode !== TEXT) markUnsupported(context)
}

/** Office programs set extents in files that draw in device units, where they mean nothing. */
const setExtent =
  (extent: 'windowExt' | 'viewportExt'): Interpret =>
  ({ state }, record) => {
    if (state.hasExtents) state[extent] = pointAt(record, 8)
  }

const scaleExtent =
  (extent: 'windowExt' | 'viewportExt'): Interpret =>
  ({ state }, record) => {
    const [xUp, xDown, yUp, yDown] = record.array(8, 4, 'i32')
    const { x, y } = state[extent]
    // A zero divisor on either axis leaves both extents as they were. Otherwise a width of 200
    // scaled by 1 and 2 becomes 200 * 1 / 2 = 100.
    if (state.hasExtents && xDown && yDown) state[extent] = { x: (x * xUp) / xDown, y: (y * yUp) / yDown }
  }

const modifyWorldTransform: Interpret = ({ state }, record) => {
  const given = readXForm(record, 8)
  // The six numbers of the matrix fill bytes 8 to 31, so the mode follows at 32. Modes other than
  // 1 to 4 change nothing.
  const mode = record.u32(32)
  if (mode === 1) state.worldTransform = IDENTITY_MATRIX
  // The left matrix applies first. With a world transform that doubles and a given one that moves
  // by 3, an x of 10 becomes (10 + 3) * 2 = 26 here, and 10 * 2 + 3 = 23 in mode 3.
  if (mode === 2) state.worldTransform = multiplyMatrix(given, state.worldTransform)
  if (mode === 3) state.worldTransform = multiplyMatrix(state.worldTransform, given)
  if (mode === 4) state.worldTransform = given
}

const createBrush: Interpret = (context, record) => {
  const style = record.u32(12)
  const hatch = record.u32(20)
  // The hatch number matters only for style 2. A brush that fails this check is still stored, so
  // that later records can select its handle.
  if (style > 2 || (style === 2 && hatch > 5)) markUnsupported(context)
  setObject(context, record.u32(8), { brush: brushStyleFromCode(style, colorRefToCss(record.u32(16)), hatch) })
}

const createExtendedPen: Interpret = (context, record) => {
  const penStyle = record.u32(28)
  const brushStyle = record.u32(36)
  // The low four bits hold the line style, and the higher bits carry other properties, which is
  // why they are masked off for the comparison.
  if (brushStyle > 1 || (penStyle & 15) > 5) markUnsupported(context)
  const width = record.i32(32)
  // Brush style 1 makes a pen that draws nothing. It still takes its handle, since selecting it
  // has to replace the pen before it.
  const pen =
    brushStyle === 1
      ? { color: 'none', width, none: true }
      : penStyleFromCode(penStyle, width, colorRefToCss(record.u32(40)))
  setObject(context, record.u32(8), { pen })
}

/**
 * The keys are only labels: records are matched by the type in each rule, and bytes is checked
 * before run is called, so the functions can read their fixed fields without checks. Anything of
 * variable length behind those fields is for the function to check. The header and the end record
 * do nothing here, because parseEmf handles them itself.
 */
const EMF_RECORD: Record<string, RecordRule> = {
  EMR_HEADER: { type: EMR_HEADER, bytes: 88, run: () => {} },
  EMR_EOF: { type: EMR_EOF, bytes: 20, run: () => {} },

  EMR_SETMAPMODE: { type: 17, bytes: 12, run: setMapMode },
  EMR_SETWINDOWEXTEX: { type: 9, bytes: 16, run: setExtent('windowExt') },
  EMR_SETWINDOWORGEX: { type: 10, bytes: 16, run: ({ state }, record) => (state.windowOrg = pointAt(record, 8)) },
  EMR_SETVIEWPORTEXTEX: { type: 11, bytes: 16, run: setExtent('viewportExt') },
  EMR_SETVIEWPORTORGEX: { type: 12, bytes: 16, run: ({ state }, record) => (state.viewportOrg = pointAt(record, 8)) },
  EMR_SCALEVIEWPORTEXTEX: { type: 31, bytes: 24, run: scaleExtent('viewportExt') },
  EMR_SCALEWINDOWEXTEX: { type: 32, bytes: 24, run: scaleExtent('windowExt') },
  EMR_SETBKMODE: { type: 18, bytes: 12, run: ({ state }, record) => (state.bkMode = record.u32(8)) },
  EMR_SETPOLYFILLMODE: { type: 19, bytes: 12, run: ({ state }, record) => (state.polygonFillMode = record.u32(8)) },
  EMR_SETTEXTALIGN: { type: 22, bytes: 12, run: ({ state }, record) => (state.textAlign = record.u32(8)) },
  EMR_SETTEXTCOLOR: {
    type: 24,
    bytes: 12,
    run: ({ state }, record) => (state.textColor = colorRefToCss(record.u32(8))),
  },
  EMR_SETBKCOLOR: { type: 25, bytes: 12, run: ({ state }, record) => (state.bkColor = colorRefToCss(record.u32(8))) },
  EMR_SETARCDIRECTION: { type: 57, bytes: 12, run: ({ state }, record) => (state.arcDirection = record.u32(8)) },
  EMR_MOVETOEX: { type: 27, bytes: 16, run: ({ state }, record) => (state.currentPosition = pointAt(record, 8)) },
  EMR_SAVEDC: { type: 33, bytes: 8, run: saveState },
  EMR_RESTOREDC: { type: 34, bytes: 12, run: (context, record) => restoreState(context, record.i32(8)) },
  EMR_SETWORLDTRANSFORM: {
    type: 35,
    bytes: 32,
    // Replaces the transform outright, while modifyWorldTransform can combine the new one with it.
    run: ({ state }, record) => (state.worldTransform = readXForm(record, 8)),
  },
  EMR_MODIFYWORLDTRANSFORM: { type: 36, bytes: 36, run: modifyWorldTransform },

  EMR_LINETO: { type: 54, bytes: 16, run: (context, record) => addLine(context, pointAt(record, 8)) },
  EMR_POLYBEZIER: { type: 2, bytes: 28, run: points(addBezierPath, false) },
  EMR_POLYBEZIER16: { type: 85, bytes: 28, run: points(addBezierPath, true) },
  EMR_POLYGON: { type: 3, bytes: 28, run: points(addPolygon, false) },
  EMR_POLYGON16: { type: 86, bytes: 28, run: points(addPolygon, true) },
  EMR_POLYLINE: { type: 4, bytes: 28, run: points(addPolyline, false) },
  EMR_POLYLINE16: { type: 87, bytes: 28, run: points(addPolyline, true) },
  EMR_POLYBEZIERTO: { type: 5, bytes: 28, run: points(addBezierTo, false) },
  EMR_POLYBEZIERTO16: { type: 88, bytes: 28, run: points(addBezierTo, true) },
  EMR_POLYLINETO: { type: 6, bytes: 28, run: points(addPolylineTo, false) },
  EMR_POLYLINETO16: { type: 89, bytes: 28, run: points(addPolylineTo, true) },
  EMR_POLYPOLYLINE: { type: 7, bytes: 32, run: groups(addPolylines, false) },
  EMR_POLYPOLYLINE16: { type: 90, bytes: 32, run: groups(addPolylines, true) },
  EMR_POLYPOLYGON: { type: 8, bytes: 32, run: groups(addCompoundPolygons, false) },
  EMR_POLYPOLYGON16: { type: 91, bytes: 32, run: groups(addCompoundPolygons, true) },
  EMR_RECTANGLE: { type: 43, bytes: 24, run: (context, record) => addRect(context, rectangleAt(record, 8)) },
  EMR_ROUNDRECT: {
    type: 44,
    bytes: 32,
    // The point at 24 is the width and height of the rounded corners, not a position.
    run: (context, record) => addRect(context, rectangleAt(record, 8), pointAt(record, 24)),
  },
  EMR_ELLIPSE: { type: 42, bytes: 24, run: (context, record) => addEllipse(context, rectangleAt(record, 8)) },
  EMR_ARC: { type: 45, bytes: 40, run: arc('arc') },
  EMR_ARCTO: { type: 55, bytes: 40, run: arc('arcTo') },
  EMR_CHORD: { type: 46, bytes: 40, run: arc('chord') },
  EMR_PIE: { type: 47, bytes: 40, run: arc('pie') },

  EMR_CREATEPEN: {
    type: 38,
    bytes: 28,
    // The width is a pair of numbers at 16 and 20, of which only the first is used, so the colour
    // comes at 24.
    run: (context, record) =>
      setObject(context, record.u32(8), {
        pen: penStyleFromCode(record.u32(12), record.i32(16), colorRefToCss(record.u32(24))),
      }),
  },
  EMR_CREATEBRUSHINDIRECT: { type: 39, bytes: 24, run: createBrush },
  EMR_CREATEDIBPATTERNBRUSHPT: { type: 94, bytes: 32, run: createEmfPatternBrush },
  EMR_EXTCREATEPEN: { type: 95, bytes: 52, run: createExtendedPen },
  EMR_EXTCREATEFONTINDIRECTW: {
    type: 82,
    bytes: 104,
    // Fonts share one table with pens and brushes, and selecting or deleting needs only the
    // handle.
    run: (context, record) => setObject(context, record.u32(8), { font: readEmfFont(record) }),
  },
  EMR_SELECTOBJECT: { type: 37, bytes: 12, run: (context, record) => selectObject(context, record.u32(8)) },
  EMR_DELETEOBJECT: { type: 40, bytes: 12, run: (context, record) => deleteObject(context, record.u32(8)) },

  EMR_BEGINPATH: { type: 59, bytes: 8, run: beginPath },
  EMR_ENDPATH: { type: 60, bytes: 8, run: context => (context.capturePath = false) },
  EMR_CLOSEFIGURE: { type: 61, bytes: 8, run: closeCurrentPathFigure },
  EMR_FILLPATH: { type: 62, bytes: 24, run: context => flushPath(context, fillOnlyAttributes) },
  EMR_STROKEANDFILLPATH: { type: 63, bytes: 24, run: context => flushPath(context, fillAttributes) },
  EMR_STROKEPATH: { type: 64, bytes: 24, run: context => flushPath(context, strokeAttributes) },
  EMR_SELECTCLIPPATH: { type: 67, bytes: 12, run: selectClipPath },
  EMR_EXTSELECTCLIPRGN: { type: 75, bytes: 16, run: selectClipRegion },
  EMR_INTERSECTCLIPRECT: { type: 30, bytes: 24, run: clipBy(CLIP_INTERSECT) },
  EMR_EXCLUDECLIPRECT: { type: 29, bytes: 24, run: clipBy(CLIP_EXCLUDE) },

  EMR_EXTTEXTOUTA: {
    type: 83,
    bytes: 60,
    // The font selected at this moment gives the charset for these 8-bit characters, so the record
    // that selects it has to come first.
    run: (context, record) => addText(context, parseEmfText(context, record, false)),
  },
  EMR_EXTTEXTOUTW: {
    type: 84,
    bytes: 60,
    run: (context, record) => addText(context, parseEmfText(context, record, true)),
  },
  EMR_SMALLTEXTOUT: {
    type: 108,
    bytes: 36,
    run: (context, record) => addText(context, parseSmallEmfText(context, record)),
  },
  EMR_STRETCHDIBITS: { type: 81, bytes: 80, run: addEmfStretchDibits },
  EMR_BITBLT: { type: 76, bytes: 100, run: addEmfBitBlt },
  EMR_STRETCHBLT: { type: 77, bytes: 108, run: addEmfStretchBlt },
  EMR_ALPHABLEND: { type: 114, bytes: 108, run: addEmfAlphaBlend },
}

/**
 * Looked up by type for each record. Two rules with one type would leave only the later one in the
 * map.
 */
const rules = new Map(Object.values(EMF_RECORD).map(rule => [rule.type, rule]))

/**
 * The picture's whole area in device units. The header has it in hundredths of a millimetre, beside the bounds of what is
 * drawn, which may be a small part of it. Undefined where it can't hold the drawing.
 */
const readFrame = (file: BinaryReader, bounds: Rectangle): Rectangle | undefined => {
  // Strict reading has made sure of these bytes already, but tolerant reading accepts a shorter
  // header.
  if (!file.ensure(0, 88)) return undefined
  const frame = rectangleAt(file, 24)
  // Device size in units, divided by its size in millimetres and by 100, across and then down. A
  // device of 400 units on 100 mm gives 0.04, so a frame edge at 2500 lies at 100.
  const [perX, perY] = [0, 4].map(at => file.i32(72 + at) / file.i32(80 + at) / 100)
  const area = {
    left: frame.left * perX,
    top: frame.top * perY,
    right: frame.right * perX,
    bottom: frame.bottom * perY,
  }
  // A device size of zero millimetres yields an infinite number or none at all, and the caller
  // then falls back on the bounds.
  if (!Object.values(area).every(Number.isFinite)) return undefined
  // One unit of slack on each side allows for rounding: a drawing from 10 still fits a frame that
  // starts at 11, but not one that starts at 20.
  const holds = area.left <= bounds.left + 1 && area.top <= bounds.top + 1
  return holds && area.right >= bounds.right - 1 && area.bottom >= bounds.bottom - 1 ? area : undefined
}

/** The drawing of an EMF file as SVG, or null when there is none. Throws a PptError for damaged data unless tolerant. */
export const parseEmf = (bytes: Uint8Array, limits: Readonly<VectorLimits>, tolerant: boolean) => {
  const file = new BinaryReader(bytes)
  // Tolerant reading makes do with the start of the header, which has the bounds and the frame. In
  // both modes the first record must be a header, or the data counts as no EMF at all.
  if (!file.ensure(0, tolerant ? 52 : 88) || file.u32(0) !== EMR_HEADER) return null
  // The bounds may come with their edges swapped, hence the normalising. The field at 56 is the
  // number of object handles that the header declares.
  const context = defaultContext(normalizeRect(rectangleAt(file, 8)), limits, tolerant, file.u16(56))
  // The bounds are in device units, which start at 0 wherever the drawing lies.
  context.state.windowOrg = context.state.viewportOrg = { x: 0, y: 0 }

  // Starts at 0, so the header passes through the loop as a record too. Without an end record, the
  // loop stops once fewer than 8 bytes are left.
  for (let cursor = 0; file.ensure(cursor, 8); ) {
    const type = file.u32(cursor)
    const size = file.u32(cursor + 4)
    // A size under 8 can't even hold the type and size. Turning it down also makes sure that the
    // cursor moves forward: a size of 0 would repeat the same record for ever.
    const isWhole = size >= 8 && file.ensure(cursor, size)
    // Tolerant reading ends here and keeps what has been drawn, both at a broken record and at the
    // record limit, before countRecord sees one too many.
    if (tolerant && (!isWhole || context.recordCount === limits.maxRecords)) break
    const rule = rules.get(type)
    // For an unknown type only the 8 bytes of type and size are required.
    const isShort = size < (rule?.bytes ?? 8)
    // Strict reading also refuses sizes that are not a multiple of 4, such as 11, whether or not
    // the type is known.
    if (!tolerant && (!isWhole || size % 4 || isShort)) {
      const message = `EMF record ${type} exceeds its payload or has a truncated fixed prefix`
      throw new PptError('METAFILE_RECORD_LENGTH', message, cursor)
    }
    countRecord(context)
    if (type === EMR_EOF) break
    runRecord(context, type, cursor, () => {
      // Short records get this far only in tolerant mode. They are reported and skipped, as
      // running the rule would read fields that aren't there.
      if (!rule || isShort) markUnsupported(context)
      else rule.run(context, new BinaryReader(bytes.subarray(cursor, cursor + size)))
    })
    // Moves by the declared size and not by what the rule has read, so extra bytes at the end of a
    // record do no harm.
    cursor += size
  }
  // The frame changes only the visible area of the finished SVG. The records were drawn with the
  // bounds as the view box, which also serves when the frame can't be used.
  const viewBox = readFrame(file, context.viewBox) ?? context.viewBox
  return finalizeSvg({ ...context, viewBox }, 'image/emf', 'xMinYMin meet')
}
