// The state of one metafile conversion: its budgets, the drawing attributes with their saved copies, and the mapping
// from logical units, in which records speak, to output units, in which the SVG is written.

import { PptError } from '../../binary/errors'
import { Utf8Writer } from '../../text/utf8-writer'

export interface Point {
  readonly x: number
  readonly y: number
}

export interface Rectangle {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** Maps (x, y) to (x·m11 + y·m21 + dx, x·m12 + y·m22 + dy). */
export interface Matrix {
  readonly m11: number
  readonly m12: number
  readonly m21: number
  readonly m22: number
  readonly dx: number
  readonly dy: number
}

export interface VectorLimits {
  /** UTF-8 bytes of the SVG. */
  maxOutputBytes: number
  maxRecords: number
  /** Points, character advances and glyph indices together. */
  maxPoints: number
  /** Slots of the object table, at most 65,536. */
  maxObjects: number
  maxStateDepth: number
}

export const DEFAULT_VECTOR_LIMITS: Readonly<VectorLimits> = {
  maxOutputBytes: 32 * 1024 * 1024,
  maxRecords: 100_000,
  maxPoints: 500_000,
  maxObjects: 65_536,
  maxStateDepth: 1024,
}

export interface Pen {
  readonly color: string
  /** In logical units, like the lengths of `dasharray`. */
  readonly width: number
  readonly dasharray?: readonly number[]
  readonly none?: boolean
}

export interface Brush {
  readonly color: string
  readonly none?: boolean
  /** 0 to 5: horizontal, vertical, falling, rising, cross, diagonal cross. */
  readonly hatch?: number
}

export interface Font {
  readonly family: string
  /** The kind of letters to show where the family is missing. */
  readonly generic?: string
  readonly size: number
  /** Tenths of a degree, counter-clockwise. */
  readonly escapement?: number
  readonly weight?: number
  readonly italic?: boolean
  readonly underline?: boolean
  readonly strike?: boolean
  readonly charset?: number
}

/** The tags that open the groups in which elements are clipped, the outermost first. */
type ClipGroups = readonly string[]

/** The fields are replaced, never changed inside, so that a shallow copy is a whole one. */
export interface GraphicsState {
  windowOrg: Point
  windowExt: Point
  viewportOrg: Point
  viewportExt: Point
  /** Whether records may change the extents; in an EMF only after it has chosen to scale by them. */
  hasExtents: boolean
  worldTransform: Matrix
  currentPosition: Point
  pen: Pen
  brush: Brush
  font: Font
  textColor: string
  bkColor: string
  /** 2 is opaque. */
  bkMode: number
  textAlign: number
  /** 2 is winding, everything else alternate. */
  polygonFillMode: number
  /** 2 is clockwise. */
  arcDirection: number
  clips: ClipGroups
}

/** What selecting an object sets; nothing for the kinds that are not drawn with. */
export type DrawingObject = Partial<Pick<GraphicsState, 'pen' | 'brush' | 'font'>>

export interface MetafileContext {
  readonly limits: Readonly<VectorLimits>
  /** Go on without what is damaged or does not fit, instead of throwing. */
  readonly tolerant: boolean
  /** In output units, ordered. */
  readonly viewBox: Rectangle
  state: GraphicsState
  readonly stateStack: GraphicsState[]
  readonly objects: (DrawingObject | undefined)[]
  /** 1 for each slot of the object table in use. */
  readonly objectSlots: Uint8Array
  /** The SVG's elements, a line for each; the groups around the last one are still open. */
  readonly nodes: Utf8Writer
  openClips: ClipGroups
  /** What it costs a web view to draw all groups so far. */
  clipCost: number
  /** The SVG's definitions, each followed by a line break. */
  readonly defs: Utf8Writer
  defSequence: number
  readonly patternIds: Map<string, string>
  capturePath: boolean
  pathData: string[]
  pathBytes: number
  /** The last point of the captured path's open figure, as written; empty when the next figure starts afresh. */
  pathEnd: string
  recordCount: number
  pointCount: number
  unresolvedGlyphRuns: number
  readonly unsupportedRecordTypes: Set<number>
  activeRecordType: number
  /** Where the record being interpreted starts in the file. */
  recordOffset: number
}

export const IDENTITY_MATRIX: Matrix = { m11: 1, m12: 0, m21: 0, m22: 1, dx: 0, dy: 0 }
export const DEFAULT_PEN: Pen = { color: '#000000', width: 1 }
const DEFAULT_BRUSH: Brush = { color: '#ffffff', none: true }
const DEFAULT_FONT: Font = { family: 'sans-serif', size: 12 }
export const NO_CLIPS: ClipGroups = []

export const rectWidth = ({ left, right }: Rectangle) => Math.max(1, right - left || 0)
export const rectHeight = ({ top, bottom }: Rectangle) => Math.max(1, bottom - top || 0)

export const normalizeRect = ({ left, top, right, bottom }: Rectangle): Rectangle => ({
  left: Math.min(left, right),
  top: Math.min(top, bottom),
  right: Math.max(left, right),
  bottom: Math.max(top, bottom),
})

/** What the start and end of the SVG document take at most. */
export const FRAME_BYTES = 512

/** A fresh context whose window and viewport are the view box. Throws when the object table is larger than allowed. */
export const defaultContext = (
  viewBox: Rectangle,
  limits: Readonly<VectorLimits>,
  tolerant: boolean,
  objectCount: number,
): MetafileContext => {
  if (objectCount > limits.maxObjects && !tolerant) {
    throw new PptError('METAFILE_OBJECT_LIMIT', 'Metafile object table exceeds the configured handle limit')
  }
  const origin = { x: viewBox.left, y: viewBox.top }
  const extent = { x: rectWidth(viewBox), y: rectHeight(viewBox) }
  return {
    // A tolerant conversion must still be able to finish when the drawing has used up its budget.
    limits: tolerant ? { ...limits, maxOutputBytes: limits.maxOutputBytes - FRAME_BYTES } : limits,
    tolerant,
    viewBox,
    state: {
      windowOrg: origin,
      windowExt: extent,
      viewportOrg: origin,
      viewportExt: extent,
      hasExtents: false,
      worldTransform: IDENTITY_MATRIX,
      currentPosition: { x: 0, y: 0 },
      pen: DEFAULT_PEN,
      brush: DEFAULT_BRUSH,
      font: DEFAULT_FONT,
      textColor: '#000000',
      bkColor: '#ffffff',
      bkMode: 1,
      textAlign: 0,
      polygonFillMode: 1,
      arcDirection: 1,
      clips: NO_CLIPS,
    },
    stateStack: [],
    objects: [],
    // Files that declare too few objects are common enough for a tolerant conversion to look past the number.
    objectSlots: new Uint8Array(tolerant ? limits.maxObjects : objectCount),
    nodes: new Utf8Writer(),
    openClips: NO_CLIPS,
    clipCost: 0,
    defs: new Utf8Writer(),
    defSequence: 0,
    patternIds: new Map(),
    capturePath: false,
    pathData: [],
    pathBytes: 0,
    pathEnd: '',
    recordCount: 0,
    pointCount: 0,
    unresolvedGlyphRuns: 0,
    unsupportedRecordTypes: new Set(),
    activeRecordType: 0,
    recordOffset: 0,
  }
}

export const countRecord = (context: MetafileContext) => {
  if (++context.recordCount > context.limits.maxRecords) {
    throw new PptError('METAFILE_RECORD_LIMIT', 'Metafile exceeds its record budget')
  }
}

/** Takes points from the budget; called before they are read or made. */
export const claimPoints = (context: MetafileContext, count: number) => {
  if (!(Number.isSafeInteger(count) && count >= 0 && count <= context.limits.maxPoints - context.pointCount)) {
    throw new PptError('METAFILE_POINT_LIMIT', 'Metafile exceeds its point budget')
  }
  context.pointCount += count
}

export const markUnsupported = (context: MetafileContext) => {
  context.unsupportedRecordTypes.add(context.activeRecordType)
}

export const saveState = (context: MetafileContext) => {
  if (context.stateStack.length >= context.limits.maxStateDepth) {
    throw new PptError('METAFILE_STATE_LIMIT', 'Metafile graphics-state stack exceeds its depth limit')
  }
  context.stateStack.push({ ...context.state })
}

/** Back to a saved state: −1 is the newest, 1 the oldest. A state that was never saved changes nothing. */
export const restoreState = (context: MetafileContext, saved: number) => {
  const index = saved < 0 ? context.stateStack.length + saved : saved - 1
  if (index < 0 || index >= context.stateStack.length) return
  context.state = context.stateStack[index]
  context.stateStack.length = index
}

/** The transform that applies `left` first, then `right`. */
export const multiplyMatrix = (left: Matrix, right: Matrix): Matrix => ({
  m11: left.m11 * right.m11 + left.m12 * right.m21,
  m12: left.m11 * right.m12 + left.m12 * right.m22,
  m21: left.m21 * right.m11 + left.m22 * right.m21,
  m22: left.m21 * right.m12 + left.m22 * right.m22,
  dx: left.dx * right.m11 + left.dy * right.m21 + right.dx,
  dy: left.dx * right.m12 + left.dy * right.m22 + right.dy,
})

/** Output units for each unit after the world transform. A zero extent counts as the view box's size. */
const scaleOf = ({ state, viewBox }: MetafileContext) => ({
  x: (state.viewportExt.x || rectWidth(viewBox)) / (state.windowExt.x || rectWidth(viewBox)),
  y: (state.viewportExt.y || rectHeight(viewBox)) / (state.windowExt.y || rectHeight(viewBox)),
})

/** A logical vector in output units, without any origin. */
export const mapVector = (context: MetafileContext, { x, y }: Point): Point => {
  const { m11, m12, m21, m22 } = context.state.worldTransform
  const scale = scaleOf(context)
  return { x: (x * m11 + y * m21) * scale.x, y: (x * m12 + y * m22) * scale.y }
}

/** A logical point in output units. */
export const mapPoint = (context: MetafileContext, { x, y }: Point): Point => {
  const { worldTransform, windowOrg, viewportOrg } = context.state
  const { m11, m12, m21, m22, dx, dy } = worldTransform
  const scale = scaleOf(context)
  return {
    x: viewportOrg.x + (x * m11 + y * m21 + dx - windowOrg.x) * scale.x,
    y: viewportOrg.y + (x * m12 + y * m22 + dy - windowOrg.y) * scale.y,
  }
}

/** The ordered output rectangle between two mapped corners; meaningful while `isUpright`. */
export const mapRect = (context: MetafileContext, { left, top, right, bottom }: Rectangle) => {
  const from = mapPoint(context, { x: left, y: top })
  const to = mapPoint(context, { x: right, y: bottom })
  return normalizeRect({ left: from.x, top: from.y, right: to.x, bottom: to.y })
}

/** Whether the world transform neither turns nor shears. */
export const isUpright = ({ state }: MetafileContext) => !state.worldTransform.m12 && !state.worldTransform.m21
