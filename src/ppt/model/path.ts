// Writes SVG path data along a list of points.

import type { PptPathPart } from './types'

export interface Point {
  x: number
  y: number
}

interface Range {
  from: number
  to: number
}

const fullTurn = 2 * Math.PI
const tiny = 1e-9

const positiveAngle = (angle: number) => ((angle % fullTurn) + fullTurn) % fullTurn

const round = (value: number) => Math.round(value * 1e6) / 1e6 || 0

const plain = (value: number) => {
  const text = String(value)
  return text.includes('e') ? value.toFixed(20).replace(/\.?0+$/, '') : text
}

const write = (command: string, ...points: Point[]) =>
  command + points.map(({ x, y }) => `${plain(round(x))} ${plain(round(y))}`).join(' ')

/** Where a cubic curve turns along one axis, as shares of its way. */
const turningPoints = (p0: number, p1: number, p2: number, p3: number) => {
  const a = -p0 + 3 * p1 - 3 * p2 + p3
  const b = 2 * (p0 - 2 * p1 + p2)
  const c = p1 - p0
  if (Math.abs(a) < 1e-12) return Math.abs(b) > 1e-12 ? [-c / b] : []
  const root = Math.sqrt(b * b - 4 * a * c)
  return [(-b + root) / (2 * a), (-b - root) / (2 * a)]
}

/**
 * A path that takes its points one after the other. What can't be drawn makes it invalid, and it stays so. With
 * `isMeasured` it notes how far its lines and curves reach.
 */
export const createPath = (points: readonly Point[], isMeasured: boolean) => {
  const parts: PptPathPart[] = []
  const reach: Record<'x' | 'y', Range> = {
    x: { from: Number.POSITIVE_INFINITY, to: Number.NEGATIVE_INFINITY },
    y: { from: Number.POSITIVE_INFINITY, to: Number.NEGATIVE_INFINITY },
  }
  let commands: string[] = []
  let hidden = { noFill: false, noLine: false }
  let reading = 0
  let valid = true
  let current: Point | undefined
  let start: Point | undefined

  const extend = (axis: 'x' | 'y', value: number) => {
    const range = reach[axis]
    range.from = Math.min(range.from, value)
    range.to = Math.max(range.to, value)
  }
  const reachPoint = ({ x, y }: Point) => {
    extend('x', x)
    extend('y', y)
  }
  /** Draws on to a point. Only what has begun can go on. */
  const goTo = (end: Point, command: string) => {
    valid &&= current !== undefined
    commands.push(command)
    current = end
    reachPoint(end)
  }

  const next = () => {
    const point = points[reading++]
    valid &&= point !== undefined
    return point ?? { x: 0, y: 0 }
  }
  const left = () => Math.max(0, points.length - reading)

  const begin = (point: Point, isConnected: boolean) => {
    if (isConnected && current) return goTo(point, write('L', point))
    start = point
    current = point
    goTo(point, write('M', point))
  }
  const line = () => {
    const end = next()
    goTo(end, write('L', end))
  }
  const curve = () => {
    const [first, second, end] = [next(), next(), next()]
    if (isMeasured && current) {
      for (const axis of ['x', 'y'] as const) {
        const [p0, p1, p2, p3] = [current, first, second, end].map(point => point[axis])
        for (const t of turningPoints(p0, p1, p2, p3)) {
          if (!(t > 0 && t < 1)) continue
          const u = 1 - t
          extend(axis, u * u * u * p0 + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * p3)
        }
      }
    }
    goTo(end, write('C', first, second, end))
  }
  const close = () => {
    valid &&= current !== undefined
    commands.push('Z')
    current = start
  }

  /** An arc of an ellipse, whose radii are above 0, from one angle to another. */
  const sweepArc = (
    { x: cx, y: cy }: Point,
    { x: rx, y: ry }: Point,
    [first, last]: number[],
    isClockwise: boolean,
    isConnected: boolean,
  ) => {
    const pointAt = (angle: number) => ({ x: cx + rx * Math.cos(angle), y: cy + ry * Math.sin(angle) })
    const distance = (angle: number) => positiveAngle(isClockwise ? angle - first : first - angle)
    const swept = distance(last)
    const isWhole = swept < tiny
    const [begins, end] = [pointAt(first), pointAt(last)]
    begin(begins, isConnected)
    for (const angle of [0, Math.PI / 2, Math.PI, Math.PI * 1.5]) {
      if (isMeasured && (isWhole || distance(angle) <= swept + tiny)) reachPoint(pointAt(angle))
    }
    const radii = `A${plain(rx)} ${plain(ry)} 0`
    const sweep = Number(isClockwise)
    if (isWhole) {
      goTo(begins, write(`${radii} 0 ${sweep} `, { x: 2 * cx - begins.x, y: 2 * cy - begins.y }))
      goTo(end, write(`${radii} 0 ${sweep} `, end))
    } else goTo(end, write(`${radii} ${Number(swept > Math.PI)} ${sweep} `, end))
  }
  const arc = (isClockwise: boolean, isConnected: boolean) => {
    const [corner, opposite, from, to] = [next(), next(), next(), next()]
    const centre = { x: (corner.x + opposite.x) / 2, y: (corner.y + opposite.y) / 2 }
    const radii = { x: Math.abs(opposite.x - corner.x) / 2, y: Math.abs(opposite.y - corner.y) / 2 }
    valid &&= radii.x > 0 && radii.y > 0
    if (!valid) return
    const angles = [from, to].map(({ x, y }) => Math.atan2((y - centre.y) / radii.y, (x - centre.x) / radii.x))
    sweepArc(centre, radii, angles, isClockwise, isConnected)
  }
  /**
   * A line, or an arc that goes on from here where a pair of right angles follows: the point holds its radii then, and the
   * angles are the degrees of its beginning and of its way, clockwise.
   */
  const lineOrArc = () => {
    const [radii, angles] = [points[reading], points[reading + 1]]
    const isArc = [0, 90, 180, 270].includes(angles?.x) && [90, 180, 270, 360].includes(angles.y)
    if (!isArc || !current || !(radii.x > 0 && radii.y > 0)) return line()
    reading += 2
    const [first, swept] = [angles.x, angles.y].map(degrees => (degrees * Math.PI) / 180)
    const centre = { x: current.x - radii.x * Math.cos(first), y: current.y - radii.y * Math.sin(first) }
    sweepArc(centre, radii, [first, first + swept], true, true)
  }
  /** Arcs of four points each: two corners of the ellipse's box, then the directions of both ends. */
  const arcs = (count: number, { isClockwise, isConnected }: { isClockwise: boolean; isConnected: boolean }) => {
    valid &&= count % 4 === 0
    for (let done = 0; done < count && valid; done += 4) arc(isClockwise, isConnected)
  }
  /** A quarter of an ellipse, which sets out along an axis. */
  const quadrant = (isHorizontal: boolean) => {
    const end = next()
    const [dx, dy] = current ? [end.x - current.x, end.y - current.y] : [0, 0]
    const sweep = Number(isHorizontal ? dx * dy > 0 : dx * dy < 0)
    const radii = `A${plain(Math.abs(dx))} ${plain(Math.abs(dy))} 0 0 ${sweep} `
    goTo(end, write(dx && dy ? radii : 'L', end))
  }
  /** Quadratic curves through the middles between their control points; a closed one where nothing has begun. */
  const spline = (count: number) => {
    valid &&= count >= 2 && count <= left()
    if (!valid) return
    const controls = Array.from({ length: count }, next)
    const isClosed = !current
    if (isClosed) begin(controls[count - 1], false)
    for (let index = 0; index < count - 1; index++) {
      const [control, following] = [controls[index], controls[index + 1]]
      const isLast = index === count - 2
      const end = isLast ? following : { x: (control.x + following.x) / 2, y: (control.y + following.y) / 2 }
      for (const axis of ['x', 'y'] as const) {
        const [p0, p1, p2] = [current!, control, end].map(point => point[axis])
        const t = (p0 - p1) / (p0 - 2 * p1 + p2 || Number.POSITIVE_INFINITY)
        if (isMeasured && t > 0 && t < 1) extend(axis, (1 - t) ** 2 * p0 + 2 * (1 - t) * t * p1 + t * t * p2)
      }
      goTo(end, write('Q', control, end))
    }
    if (isClosed) close()
  }

  return {
    next,
    left,
    begin,
    line,
    lineOrArc,
    curve,
    close,
    arcs,
    quadrant,
    spline,
    /** Leaves the current part without its fill or its line. */
    hide(what: 'noFill' | 'noLine') {
      hidden[what] = true
    },
    isValid: () => valid,
    extent: () => reach,
    /** Ends the current part, and gives all so far. */
    finish() {
      if (commands.length) parts.push({ path: commands.join(' '), ...hidden })
      commands = []
      hidden = { noFill: false, noLine: false }
      current = undefined
      start = undefined
      return parts
    },
  }
}
