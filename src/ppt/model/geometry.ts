// Outlines that a shape brings along: points, and how lines and curves join them (MS-ODRAW).

import { viewOf } from '../../codecs/binary/binary'
import type { Diagnostic } from '../../codecs/binary/errors'
import { type OfficeArrayView, type OfficeArtProperties, officeArray } from '../../codecs/office-art/properties'
import { evaluateGuides } from './guides'
import { createPath, type Point } from './path'
import type { PptBounds, PptPathPart, PptSize } from './types'

interface CustomGeometry {
  /** SVG path data, whole and in its parts. */
  path: string
  /**
   * In drawing order, each with its own flags for fill and line.
   */
  pathParts: PptPathPart[]
  /**
   * The coordinate box in which the path's numbers count, not the size on the page.
   */
  pathBounds: PptBounds
  /** Of all parts. */
  noFill: boolean
  noLine: boolean
}

const VERTICES = 325
const SEGMENTS = 326
const GUIDES = 342

/** The shape type of arcs, which bring their points along but not what joins them. */
const ARC = 19
const arcPointCount = 9

/** The points of the outline; undefined when one needs a formula that has no result. */
const readPoints = (vertices: OfficeArrayView, guides: readonly number[] | undefined) => {
  const view = viewOf(vertices.data)
  // Four bytes hold two signed 16-bit coordinates, which leave no room for references to formulas.
  const isShort = vertices.elementSize === 4
  const coordinate = (at: number) => {
    if (isShort) return view.getInt16(at, true)
    const value = view.getUint32(at, true)
    // The 128 values from 0x80000000 on are places in the formula results: 0x80000001 takes the
    // second. All others are signed numbers, so 0xffffffff is -1.
    return value >= 0x80000000 && value <= 0x8000007f ? guides?.[value - 0x80000000] : value | 0
  }
  const points: Point[] = []
  for (let at = 0; at < view.byteLength; at += vertices.elementSize) {
    const [x, y] = [coordinate(at), coordinate(at + vertices.elementSize / 2)]
    if (x === undefined || y === undefined) return undefined
    points.push({ x, y })
  }
  return points
}

/** The outline of a shape with these properties; undefined without one, and with a warning when it is damaged. */
export const customGeometry = (
  { values, complex }: OfficeArtProperties,
  diagnostics: Diagnostic[],
  shapeId: number,
  offset: number,
  bounds?: PptSize,
  preset?: number,
): CustomGeometry | undefined => {
  const warn = (code: string, message: string, details?: Record<string, unknown>) => {
    diagnostics.push({ code, severity: 'warning', message, offset, shapeId, ...(details && { details }) })
  }
  const block = complex.get(VERTICES)
  if (!block) return undefined
  const vertices = officeArray(block)
  if (vertices?.elementSize !== 4 && vertices?.elementSize !== 8) {
    warn('GEOMETRY_VERTICES', 'Invalid OfficeArt vertices array')
    return undefined
  }

  // Missing edges give the box from 0 to 21600. The bitwise or turns the stored unsigned values
  // into signed ones.
  const [left, top, right, bottom] = [320, 321, 322, 323].map(id => (values.get(id) ?? (id < 322 ? 0 : 21600)) | 0)
  const isFlat = { x: right === left, y: bottom === top }
  // A flat axis gets 21600 for now, so that formulas which use the size have something to count
  // with. The extent of the drawn path replaces it further down.
  const box = { x: left, y: top, width: right - left || 21600, height: bottom - top || 21600 }
  const formulas = complex.get(GUIDES)
  // Formulas that fail give undefined here, which does harm only if a vertex refers to one. It is
  // a function because a second pass may need the points again, with the cut constants mended.
  const readAll = (isCut?: boolean) =>
    readPoints(vertices, formulas && evaluateGuides(formulas, values, box, bounds, isCut))
  const points = readAll()
  if (!points) {
    warn('GEOMETRY_GUIDE', 'Custom path references an invalid or unsupported formula guide')
    return undefined
  }
  if (!points.length) return undefined

  const segmentBlock = complex.get(SEGMENTS)
  const segments = segmentBlock && officeArray(segmentBlock)
  // A damaged array ends the attempt, while a missing one leaves the joining to the preset or to
  // property 324.
  if (segmentBlock && !segments) {
    warn('GEOMETRY_SEGMENTS', 'Invalid OfficeArt segment array; custom path is not guessed from vertices alone')
    return undefined
  }
  const isArc = preset === ARC && !segments && points.length === arcPointCount
  // The extent is read only for a box with a flat axis, the same condition that is passed here.
  let path = createPath(isArc ? sectorFirst(points) : points, isFlat.x || isFlat.y)
  let isWhole = segments
    ? drawSegments(path, segments, path.line, warn)
    : isArc
      ? drawArc(path)
      : drawKind(path, values.get(324) ?? 1, warn)
  // Some writers store arcs as lines, which leave points over.
  if (segments && isWhole && path.isValid() && path.left()) {
    // The first path has already used up points, so the second try needs a fresh one. Formulas
    // that fail in this reading leave it no points.
    path = createPath(readAll(true) ?? [], isFlat.x || isFlat.y)
    isWhole = drawSegments(path, segments, path.lineOrArc, warn)
  }
  // Ends the part still open, since the last one may come without an end segment.
  const parts = path.finish()
  // A point left over counts as a failure just like a missing one: both mean that segments and
  // vertices don't belong together.
  if (!isWhole || !path.isValid() || path.left()) {
    warn('GEOMETRY_INCOMPLETE', 'Custom path could not be rendered completely; shape geometry fallback will be used')
    return undefined
  }
  if (isFlat.x || isFlat.y) {
    const { x, y } = path.extent()
    // An outline from x = 10 to 110 gets x 10 and width 100. One without any reach keeps the
    // stand-by 21600, so the size never becomes zero.
    if (isFlat.x && x.to > x.from) Object.assign(box, { x: x.from, width: x.to - x.from })
    if (isFlat.y && y.to > y.from) Object.assign(box, { y: y.from, height: y.to - y.from })
    warn(
      'GEOMETRY_BOUNDS_RECOVERED',
      'Zero-size geometry axes use the saved path extent; the original coordinate-system mapping is not specified',
      isFlat,
    )
  }
  return {
    path: parts.map(part => part.path).join(' '),
    pathParts: parts,
    pathBounds: box,
    noFill: parts.every(part => part.noFill),
    noLine: parts.every(part => part.noLine),
  }
}

type Path = ReturnType<typeof createPath>
type Warn = (code: string, message: string) => void

/** An arc has four points for its line, then five for the sector that its fill covers, which lies beneath. */
const sectorFirst = (points: readonly Point[]) => [...points.slice(4), ...points.slice(0, 4)]

/**
 * Takes all nine points: four for the sector's arc and one for its centre, then four for the line.
 * Each part is hidden in one respect before it is finished; the second is left open for the caller
 * to finish.
 */
const drawArc = (path: Path) => {
  const arc = () => path.arcs(4, { isClockwise: true, isConnected: false })
  arc()
  path.line()
  path.close()
  path.hide('noLine')
  path.finish()
  arc()
  path.hide('noFill')
  return true
}

/** Joins the points in the one way that a shape names for all of them. */
const drawKind = (path: Path, kind: number, warn: Warn) => {
  path.begin(path.next(), false)
  if (kind > 3) {
    warn(
      'GEOMETRY_SEGMENTS',
      'A complex shapePath requires its segment array; geometry is not inferred from vertices alone',
    )
    return false
  }
  const isCurved = kind === 2 || kind === 3
  // Each curve takes two control points and an end. With six points left there are two curves;
  // with two left, none can be drawn whole.
  if (isCurved && path.left() % 3) return false
  while (path.left()) {
    if (isCurved) path.curve()
    else path.line()
  }
  // Kinds 0 and 2 stay open, 1 and 3 return to the start.
  if (kind === 1 || kind === 3) path.close()
  return true
}

/**
 * What a line segment does is left to the caller: a plain line on the first pass, and on the
 * second one that may turn out to be an arc. False means that the segments can't be followed.
 */
const drawSegments = (path: Path, segments: OfficeArrayView, line: () => void, warn: Warn) => {
  if (segments.elementSize !== 2) return false
  const view = viewOf(segments.data)
  const repeat = (count: number, draw: () => void) => {
    // A count can be as high as 8191, so the loop stops as soon as the path has become invalid.
    for (let turn = 0; turn < count && path.isValid(); turn++) draw()
  }
  // For arcs and splines the count is one of points and is handed on whole, while each quadrant
  // takes one turn of the loop.
  const escapes: Record<number, (count: number) => void> = {
    3: count => path.arcs(count, { isClockwise: false, isConnected: true }),
    4: count => path.arcs(count, { isClockwise: false, isConnected: false }),
    5: count => path.arcs(count, { isClockwise: true, isConnected: true }),
    6: count => path.arcs(count, { isClockwise: true, isConnected: false }),
    7: count => repeat(count, () => path.quadrant(true)),
    8: count => repeat(count, () => path.quadrant(false)),
    9: count => path.spline(count),
    10: () => path.hide('noFill'),
    11: () => path.hide('noLine'),
  }
  for (let at = 0; at < view.byteLength && path.isValid(); at += 2) {
    const segment = view.getUint16(at, true)
    const kind = segment >>> 13
    // Plain segments count with all 13 lower bits. Escapes split these into a code of five bits
    // and a count of eight: 0xa701 is kind 5, code 7, count 1.
    const count = segment & 0x1fff
    const code = (segment >>> 8) & 31
    if (kind === 0) repeat(count, line)
    else if (kind === 1) repeat(count, path.curve)
    else if (kind === 2) path.begin(path.next(), false)
    else if (kind === 3) path.close()
    else if (kind === 4) path.finish()
    else if (kind === 5 && escapes[code]) escapes[code](segment & 0xff)
    // Hints for those who edit the shape.
    else if (kind === 5 && code >= 12 && code <= 20) continue
    else {
      warn('GEOMETRY_SEGMENT', `Custom path opcode ${kind}/${code} requires an unsupported geometry escape`)
      return false
    }
  }
  return true
}
