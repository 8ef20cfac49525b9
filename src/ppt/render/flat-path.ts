// SVG path data as the corners of polygons.

import type { Linear } from './matrix'

/**
 * A contour begins with its first added point, so a lone move gives one with a single point.
 * Coordinates are absolute, even where the path used relative commands.
 */
export interface PathContour {
  points: PathPoint[]
  /** Ended by a close command. */
  closed: boolean
}

export type PathPoint = readonly [x: number, y: number]

/**
 * Z is missing because the main loop handles it before looking up a count; a letter not listed
 * here makes the path invalid.
 */
const argumentCounts: Readonly<Record<string, number>> = { M: 2, L: 2, H: 1, V: 1, C: 6, S: 4, Q: 4, T: 2, A: 7 }
const mostTokens = 100_000
/** Pieces of a curve, and of half a turn. */
const pieces = 16

/**
 * The letter e is left out of the commands since it belongs to exponents. Signs and second dots
 * also split numbers, so "5-3" gives 5 and -3; commas, spaces and other unmatched characters are
 * dropped.
 */
const tokenize = (path: string) => {
  const tokens: string[] = []
  for (const [token] of path.matchAll(/[a-df-z]|[-+]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[-+]?\d+)?/gi)) {
    if (tokens.length > mostTokens) throw new RangeError('Path token limit')
    tokens.push(token)
  }
  return tokens
}

/**
 * De Casteljau's method: each round moves from every point towards the next by the share t and
 * leaves one point fewer, until one remains. For (0,0), (2,2), (4,0) at t = 0.5 the rounds give
 * (1,1), (3,1) and then (2,1). The list must not be empty, or the recursion would not end.
 */
const between = (t: number, points: readonly PathPoint[]): PathPoint => {
  if (points.length === 1) return points[0]
  const next = points
    .slice(1)
    .map(
      ([x, y], index): PathPoint => [
        points[index][0] + (x - points[index][0]) * t,
        points[index][1] + (y - points[index][1]) * t,
      ],
    )
  return between(t, next)
}

/** Points on a Bézier curve after its start. */
const curvePoints = (controls: readonly PathPoint[]) =>
  Array.from({ length: pieces }, (_, index) => between((index + 1) / pieces, controls))

/** Points on an elliptical arc after its start, by the conversion in the appendix of the SVG standard. */
const arcPoints = (start: PathPoint, values: readonly number[], end: PathPoint): PathPoint[] => {
  const [turn, isLarge, isClockwise] = [(values[2] * Math.PI) / 180, values[3] !== 0, values[4] !== 0]
  let [rx, ry] = [Math.abs(values[0]), Math.abs(values[1])]
  // Without a radius the arc is a straight line, and equal ends would lead to a division by zero
  // below.
  if (!rx || !ry || (start[0] === end[0] && start[1] === end[1])) return [end]
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  const rotate = ([a, b, c, d]: Linear, x: number, y: number): PathPoint => [a * x + c * y, b * x + d * y]
  const [x, y] = rotate([cos, -sin, sin, cos], (start[0] - end[0]) / 2, (start[1] - end[1]) / 2)
  const excess = (x / rx) ** 2 + (y / ry) ** 2
  // Radii too small to span both ends grow by the same factor until they just do.
  if (excess > 1) [rx, ry] = [rx * Math.sqrt(excess), ry * Math.sqrt(excess)]
  const rest = (rx * ry) ** 2 - (rx * y) ** 2 - (ry * x) ** 2
  // After that growth the rest is about zero and rounding can push it below; the lower bound keeps
  // the root from being NaN.
  const share = (isLarge === isClockwise ? -1 : 1) * Math.sqrt(Math.max(0, rest / ((rx * y) ** 2 + (ry * x) ** 2)))
  const [centerX, centerY] = [(share * rx * y) / ry, (-share * ry * x) / rx]
  const from = Math.atan2((y - centerY) / ry, (x - centerX) / rx)
  let swing = Math.atan2((-y - centerY) / ry, (-x - centerX) / rx) - from
  // `atan2` leaves the direction open, so a full turn is added or taken away to give the swing the
  // sign that the flag asks for.
  if (isClockwise && swing < 0) swing += 2 * Math.PI
  if (!isClockwise && swing > 0) swing -= 2 * Math.PI
  // The tiny subtraction keeps rounding from adding a piece: a quarter turn gives 8, half a turn
  // 16.
  const count = Math.max(1, Math.ceil((Math.abs(swing) * pieces) / Math.PI - 1e-9))
  const [middleX, middleY] = [(start[0] + end[0]) / 2, (start[1] + end[1]) / 2]
  return Array.from({ length: count }, (_, index): PathPoint => {
    // The given end is used as it is, so rounding errors don't carry over into the next command.
    if (index === count - 1) return end
    const angle = from + (swing * (index + 1)) / count
    const [dx, dy] = rotate([cos, sin, -sin, cos], centerX + rx * Math.cos(angle), centerY + ry * Math.sin(angle))
    return [middleX + dx, middleY + dy]
  })
}

const mirror = ([x, y]: PathPoint, [centerX, centerY]: PathPoint): PathPoint => [2 * centerX - x, 2 * centerY - y]

/** Throws a `RangeError` for data that are no path, and for more than `maxPoints` points. */
export const flattenPath = (path: string, maxPoints = 4096): PathContour[] => {
  const tokens = tokenize(path)
  const contours: PathContour[] = []
  let contour: PathContour | undefined
  let current: PathPoint = [0, 0]
  let start = current
  let control: PathPoint | undefined
  let command = ''
  let previous = ''
  let count = 0

  const add = (point: PathPoint) => {
    // The limit counts points across all contours. Finite values can still overflow when a
    // relative origin is added, hence the check here.
    if (!point.every(Number.isFinite) || ++count > maxPoints) throw new RangeError('Path point limit')
    if (!contour) contours.push((contour = { points: [], closed: false }))
    contour.points.push(point)
    current = point
  }

  for (let at = 0; at < tokens.length; ) {
    // Without a new letter the last command repeats with the next numbers.
    if (/^[a-z]$/i.test(tokens[at])) command = tokens[at++]
    const letter = command.toUpperCase()
    if (letter === 'Z') {
      if (contour) {
        contour.closed = true
        // A relative command after Z counts from the contour's start: "M0 0 L10 0 10 10 Z m5 5"
        // moves to (5,5), not (15,15).
        current = start
      }
      contour = control = undefined
      // With no command left, numbers straight after Z are rejected.
      command = ''
      previous = letter
      continue
    }
    const length = argumentCounts[letter]
    if (!length || at + length > tokens.length) throw new RangeError('Invalid SVG path')
    // The start index is read before `at` moves on, so the slice covers just this command's
    // arguments. A letter among them becomes NaN and fails the next check.
    const values = tokens.slice(at, (at += length)).map(Number)
    if (!values.every(Number.isFinite)) throw new RangeError('Invalid path coordinate')
    const from = current
    const [originX, originY] = command === letter ? [0, 0] : from
    const point = (index: number): PathPoint => [values[index] + originX, values[index + 1] + originY]
    // S and T mirror the last control point only after a curve of their own family; otherwise the
    // current point serves as control.
    const continues = (kinds: string) => (control && kinds.includes(previous) ? mirror(control, from) : from)
    let nextControl: PathPoint | undefined
    if (letter === 'M') {
      contour = undefined
      start = point(0)
      add(start)
      // Further pairs are lines.
      command = command === 'M' ? 'L' : 'l'
    } else if (letter === 'H') add([values[0] + originX, from[1]])
    else if (letter === 'V') add([from[0], values[0] + originY])
    else if (letter === 'L') add(point(0))
    else if (letter === 'A') for (const each of arcPoints(from, values, point(5))) add(each)
    else {
      const own = letter === 'C' ? [point(0), point(2)] : letter === 'S' ? [continues('CS'), point(0)] : undefined
      const controls = own ?? [letter === 'Q' ? point(0) : continues('QT')]
      for (const each of curvePoints([from, ...controls, point(length - 2)])) add(each)
      nextControl = controls[controls.length - 1]
    }
    // Commands other than curves clear it, so a later S or T has nothing to mirror.
    control = nextControl
    previous = letter
  }
  return contours
}
