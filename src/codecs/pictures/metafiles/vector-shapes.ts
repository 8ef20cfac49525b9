// Lines, curves and areas of a metafile. Each shape takes logical points and becomes an SVG element, or a part of the
// path that is being captured.

import {
  type Brush,
  claimPoints,
  isUpright,
  type MetafileContext,
  mapRect,
  mapVector,
  normalizeRect,
  type Pen,
  type Point,
  type Rectangle,
  rectHeight,
  rectWidth,
} from './vector-context'
import { addDefinition, addNode, fillRule, mappedPoint, numberCss, rectanglePath, requireOutput } from './vector-svg'

/** Dash and gap lengths in pen widths, by pen style. */
const DASHES: Record<number, number[]> = { 1: [4, 2], 2: [1, 2], 3: [4, 2, 1, 2], 4: [4, 2, 1, 2, 1, 2] }

/** The least width at which a pen draws: 0 means the thinnest line. */
const drawnWidth = (width: number) => Math.max(1, Math.abs(width))

export const penStyleFromCode = (style: number, width: number, color: string): Pen => {
  const line = style & 15
  const drawn = drawnWidth(width)
  if (line === 5) return { color, width: drawn, none: true }
  return { color, width: drawn, dasharray: DASHES[line]?.map(length => length * drawn) }
}

export const brushStyleFromCode = (style: number, color: string, hatch = 0): Brush => {
  if (style === 1) return { color, none: true }
  return style === 2 && hatch <= 5 ? { color, hatch } : { color }
}

/** How thick a pen draws: in a stretched drawing that depends on where a line leads, and is a mean without `line`. */
const effectivePenWidth = (context: MetafileContext, pen: Pen, line: Point = { x: 0, y: 0 }) => {
  const width = drawnWidth(pen.width)
  const sides = [mapVector(context, { x: width, y: 0 }), mapVector(context, { x: 0, y: width })]
  const length = Math.hypot(line.x, line.y)
  const drawn = length
    ? Math.hypot(...sides.map(({ x, y }) => (x * line.y - y * line.x) / length))
    : sides.reduce((sum, { x, y }) => sum + Math.hypot(x, y) / 2, 0)
  return drawn > 0 && Number.isFinite(drawn) ? Math.max(0.5, drawn) : width
}

const outline = (context: MetafileContext, pen: Pen, line?: Point) => {
  if (pen.none) return 'stroke="none"'
  return `stroke="${pen.color}" stroke-width="${numberCss(effectivePenWidth(context, pen, line))}"`
}

const dashes = (context: MetafileContext, pen: Pen) => {
  if (pen.none || !pen.dasharray) return ''
  const scale = effectivePenWidth(context, pen) / drawnWidth(pen.width)
  return ` stroke-dasharray="${pen.dasharray.map(length => numberCss(length * scale)).join(' ')}"`
}

/** Lines of the 8 by 8 tile of each hatch. */
const HATCHES = [
  'M0 4H8',
  'M4 0V8',
  'M-2 6L2 10M0 0L8 8M6 -2L10 2',
  'M-2 2L2 -2M0 8L8 0M6 10L10 6',
  'M0 4H8M4 0V8',
  'M-2 2L2 -2M0 8L8 0M6 10L10 6M-2 6L2 10M0 0L8 8M6 -2L10 2',
]

/** A fill that repeats a tile. `key` stands for all that the tile shows. */
export const tileFill = (context: MetafileContext, key: string, width: number, height: number, tile: string) => {
  let id = context.patternIds.get(key)
  if (!id) {
    id = `mf-pattern-${++context.defSequence}`
    const size = `width="${width}" height="${height}"`
    addDefinition(context, `<pattern id="${id}" patternUnits="userSpaceOnUse" ${size}>${tile}</pattern>`)
    context.patternIds.set(key, id)
  }
  return `url(#${id})`
}

const hatchFill = (context: MetafileContext, hatch: number, color: string) => {
  const { bkMode, bkColor } = context.state
  const background = bkMode === 2 ? `<rect width="8" height="8" fill="${bkColor}"/>` : ''
  const lines = `<path d="${HATCHES[hatch]}" fill="none" stroke="${color}" stroke-width="1"/>`
  return tileFill(context, [hatch, color, bkMode, bkColor].join(':'), 8, 8, background + lines)
}

const brushFill = (context: MetafileContext) => {
  const { color, none, hatch } = context.state.brush
  if (none) return 'fill="none"'
  return `fill="${hatch === undefined ? color : hatchFill(context, hatch, color)}"`
}

/** The current pen, for open figures; `line` says where a straight one leads. */
export const strokeAttributes = (context: MetafileContext, line?: Point) => {
  const { pen } = context.state
  return `${outline(context, pen, line)} fill="none"${dashes(context, pen)}`
}

/** The current pen and brush, for closed figures. */
export const fillAttributes = (context: MetafileContext) => {
  const { pen } = context.state
  return `${outline(context, pen)}${dashes(context, pen)} ${brushFill(context)} fill-rule="${fillRule(context)}"`
}

/** The current brush alone. */
export const fillOnlyAttributes = (context: MetafileContext) =>
  `stroke="none" ${brushFill(context)} fill-rule="${fillRule(context)}"`

const addPathFragment = (context: MetafileContext, fragment: string, end: string) => {
  const bytes = fragment.length + 1
  requireOutput(context, context.pathBytes + bytes, 'Metafile path exceeds the remaining asset byte budget')
  context.pathBytes += bytes
  context.pathData.push(fragment)
  context.pathEnd = end
}

/** Starts a new, empty path that shapes go into instead of being drawn. */
export const beginPath = (context: MetafileContext) => {
  discardPath(context)
  context.capturePath = true
}

/** Forgets the captured path and draws at once from here on. */
export const discardPath = (context: MetafileContext) => {
  context.pathData = []
  context.pathBytes = 0
  context.pathEnd = ''
  context.capturePath = false
}

export const closeCurrentPathFigure = (context: MetafileContext) => {
  if (context.pathData.length) addPathFragment(context, 'Z', '')
}

/** Draws the captured path, if there is one, and forgets it. */
export const flushPath = (context: MetafileContext, attributes: (context: MetafileContext) => string) => {
  if (!context.pathData.length) return
  const data = context.pathData.join(' ')
  discardPath(context)
  addNode(context, `<path d="${data}" ${attributes(context)}/>`)
}

/** A whole figure, or several, as path data. */
const addClosedPath = (context: MetafileContext, data: string) => {
  if (context.capturePath) addPathFragment(context, data, '')
  else addNode(context, `<path d="${data}" ${fillAttributes(context)}/>`)
}

/**
 * Puts an open figure into the captured path. One that starts where the path's open figure ends goes on with it, so
 * that an area made of lines and curves stays one area.
 */
const captureOpenFigure = (context: MetafileContext, start: string, segments: string, end: string, goesOn: boolean) =>
  addPathFragment(context, goesOn && start === context.pathEnd ? segments : `M ${start} ${segments}`, end)

const addOpenPath = (context: MetafileContext, start: string, segments: string, end: string, goesOn: boolean) => {
  if (context.capturePath) captureOpenFigure(context, start, segments, end, goesOn)
  else addNode(context, `<path d="M ${start} ${segments}" ${strokeAttributes(context)}/>`)
}

/** A line from the current position, which moves to its end. */
export const addLine = (context: MetafileContext, end: Point) => {
  const { x, y } = context.state.currentPosition
  const line = mapVector(context, { x: end.x - x, y: end.y - y })
  const from = mappedPoint(context, { x, y })
  const to = mappedPoint(context, end)
  context.state.currentPosition = end
  if (context.capturePath) {
    captureOpenFigure(context, from, `L ${to}`, to, true)
  } else {
    const [x1, y1] = from.split(',')
    const [x2, y2] = to.split(',')
    addNode(context, `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" ${strokeAttributes(context, line)}/>`)
  }
}

/** An open line through the points; with `fromCurrent` it starts at the current position and takes it along. */
export const addPolyline = (context: MetafileContext, points: readonly Point[], fromCurrent = false) => {
  if (!points.length) return
  const { state } = context
  const mapped = (fromCurrent ? [state.currentPosition, ...points] : points).map(point => mappedPoint(context, point))
  if (fromCurrent) state.currentPosition = points[points.length - 1]
  if (context.capturePath) {
    const segments = mapped.slice(1).map(point => `L ${point}`)
    captureOpenFigure(context, mapped[0], segments.join(' '), mapped[mapped.length - 1], fromCurrent)
  } else {
    addNode(context, `<polyline points="${mapped.join(' ')}" ${strokeAttributes(context)}/>`)
  }
}

export const addPolygon = (context: MetafileContext, points: readonly Point[]) => {
  if (!points.length) return
  const mapped = points.map(point => mappedPoint(context, point))
  if (context.capturePath) addPathFragment(context, `M ${mapped.join(' L ')} Z`, '')
  else addNode(context, `<polygon points="${mapped.join(' ')}" ${fillAttributes(context)}/>`)
}

/** Polygons that are filled together: where they overlap, the fill rule leaves holes. */
export const addCompoundPolygons = (context: MetafileContext, polygons: readonly (readonly Point[])[]) => {
  const figures = polygons
    .filter(points => points.length)
    .map(points => `M${points.map(point => mappedPoint(context, point)).join('L')}Z`)
  if (figures.length) addClosedPath(context, figures.join(' '))
}

/**
 * Cubic curves: a first point, then three points for each curve. With `fromCurrent` the current position is the first
 * point and moves to the last one. Points that make no whole curve are left out.
 */
export const addBezierPath = (context: MetafileContext, points: readonly Point[], fromCurrent = false) => {
  const { state } = context
  const all = fromCurrent ? [state.currentPosition, ...points] : points
  if (all.length < 4) return
  const mapped = all.map(point => mappedPoint(context, point))
  const curves: string[] = []
  for (let index = 1; index + 2 < mapped.length; index += 3) {
    curves.push(`C ${mapped[index]} ${mapped[index + 1]} ${mapped[index + 2]}`)
  }
  if (fromCurrent) state.currentPosition = points[points.length - 1]
  addOpenPath(context, mapped[0], curves.join(' '), mapped[curves.length * 3], fromCurrent)
}

/** How far the control points of a quarter circle lie out, in radii. */
const QUARTER = 0.5522847498307936

const roundRectPath = (context: MetafileContext, { left, top, right, bottom }: Rectangle, rx: number, ry: number) => {
  const at = (x: number, y: number) => mappedPoint(context, { x, y })
  const kx = rx * (1 - QUARTER)
  const ky = ry * (1 - QUARTER)
  return [
    `M${at(left + rx, top)} L${at(right - rx, top)}`,
    `C${at(right - kx, top)} ${at(right, top + ky)} ${at(right, top + ry)} L${at(right, bottom - ry)}`,
    `C${at(right, bottom - ky)} ${at(right - kx, bottom)} ${at(right - rx, bottom)} L${at(left + rx, bottom)}`,
    `C${at(left + kx, bottom)} ${at(left, bottom - ky)} ${at(left, bottom - ry)} L${at(left, top + ry)}`,
    `C${at(left, top + ky)} ${at(left + kx, top)} ${at(left + rx, top)} Z`,
  ].join(' ')
}

/** A rectangle, its corners rounded by a quarter of the ellipse that `corner` measures. */
export const addRect = (context: MetafileContext, rectangle: Rectangle, corner: Point = { x: 0, y: 0 }) => {
  const box = normalizeRect(rectangle)
  if (context.capturePath || !isUpright(context)) {
    const rx = Math.min(box.right - box.left, Math.abs(corner.x)) / 2
    const ry = Math.min(box.bottom - box.top, Math.abs(corner.y)) / 2
    const isRound = rx > 0 && ry > 0
    claimPoints(context, isRound ? 17 : 4)
    addClosedPath(context, isRound ? roundRectPath(context, box, rx, ry) : rectanglePath(context, box))
    return
  }
  const { left, top, right, bottom } = mapRect(context, box)
  const radius = mapVector(context, { x: corner.x / 2, y: corner.y / 2 })
  const isRound = radius.x !== 0 && radius.y !== 0
  const radii = isRound ? ` rx="${numberCss(Math.abs(radius.x))}" ry="${numberCss(Math.abs(radius.y))}"` : ''
  const width = rectWidth({ left, top, right, bottom })
  const height = rectHeight({ left, top, right, bottom })
  addNode(
    context,
    `<rect x="${numberCss(left)}" y="${numberCss(top)}" width="${numberCss(width)}" height="${numberCss(height)}"` +
      `${radii} ${fillAttributes(context)}/>`,
  )
}

interface Arc {
  center: Point
  /** Where the arc starts and ends, in logical units. */
  start: Point
  end: Point
  curves: string
}

/** An arc of the ellipse in a box, from one angle on over a sweep, both in radians and growing clockwise on the page. */
const arcOf = (context: MetafileContext, box: Rectangle, from: number, sweep: number): Arc => {
  const rx = (box.right - box.left) / 2
  const ry = (box.bottom - box.top) / 2
  const center = { x: box.left + rx, y: box.top + ry }
  const at = (angle: number) => ({ x: center.x + rx * Math.cos(angle), y: center.y + ry * Math.sin(angle) })

  const count = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 2)))
  claimPoints(context, count * 3 + 1)
  const step = sweep / count
  const reach = (4 / 3) * Math.tan(step / 4)
  const curves = Array.from({ length: count }, (_, index) => {
    const a = from + step * index
    const b = from + step * (index + 1)
    const [start, end] = [at(a), at(b)]
    const leaving = { x: start.x - reach * rx * Math.sin(a), y: start.y + reach * ry * Math.cos(a) }
    const arriving = { x: end.x + reach * rx * Math.sin(b), y: end.y - reach * ry * Math.cos(b) }
    return `C${[leaving, arriving, end].map(point => mappedPoint(context, point)).join(' ')}`
  })
  return { center, start: at(from), end: at(from + sweep), curves: curves.join(' ') }
}

export const addEllipse = (context: MetafileContext, rectangle: Rectangle) => {
  const box = normalizeRect(rectangle)
  if (context.capturePath || !isUpright(context)) {
    const { start, curves } = arcOf(context, box, 0, Math.PI * 2)
    addClosedPath(context, `M${mappedPoint(context, start)} ${curves} Z`)
    return
  }
  const { left, top, right, bottom } = mapRect(context, box)
  addNode(
    context,
    `<ellipse cx="${numberCss((left + right) / 2)}" cy="${numberCss((top + bottom) / 2)}"` +
      ` rx="${numberCss((right - left) / 2)}" ry="${numberCss((bottom - top) / 2)}" ${fillAttributes(context)}/>`,
  )
}

export type ArcKind = 'arc' | 'arcTo' | 'chord' | 'pie'

/**
 * A part of the ellipse in a box, between the directions in which two points lie from its centre; the whole ellipse
 * when they are the same. "arcTo" is joined to the current position by a line and takes it along.
 */
export const addArc = (context: MetafileContext, rectangle: Rectangle, start: Point, end: Point, kind: ArcKind) => {
  const box = normalizeRect(rectangle)
  const rx = (box.right - box.left) / 2
  const ry = (box.bottom - box.top) / 2
  if (!rx || !ry) return
  const angleOf = ({ x, y }: Point) => Math.atan2((y - box.top - ry) / ry, (x - box.left - rx) / rx)
  const isClockwise = context.state.arcDirection === 2
  const turn = (angleOf(end) - angleOf(start)) * (isClockwise ? 1 : -1)
  const within = ((turn % (Math.PI * 2)) + Math.PI * 2) % (Math.PI * 2)
  const sweep = within < 1e-10 ? Math.PI * 2 : within
  const arc = arcOf(context, box, angleOf(start), isClockwise ? sweep : -sweep)

  if (kind === 'pie' || kind === 'arcTo') claimPoints(context, 1)

  const first = mappedPoint(context, arc.start)
  const last = mappedPoint(context, arc.end)
  if (kind === 'chord') {
    addClosedPath(context, `M${first} ${arc.curves} Z`)
  } else if (kind === 'pie') {
    addClosedPath(context, `M${mappedPoint(context, arc.center)} L${first} ${arc.curves} Z`)
  } else if (kind === 'arc') {
    addOpenPath(context, first, arc.curves, last, false)
  } else {
    const from = mappedPoint(context, context.state.currentPosition)
    context.state.currentPosition = arc.end
    addOpenPath(context, from, `L${first} ${arc.curves}`, last, true)
  }
}
