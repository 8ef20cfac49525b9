// Arrow heads and other ends of lines.

import { threeDecimals } from '../../codecs/drawing/shape-geometry'
import { type Line, type LineEnd, mainColor } from './line'

/**
 * The forms in a box of 10 by 10 whose right middle is the line's end. The line itself stops before it, by `cut`, so
 * that a thick one doesn't blunt the tip.
 */
const forms: Readonly<Record<string, { d: string; cut: number; open?: boolean }>> = {
  triangle: { d: 'M0 0L10 5L0 10Z', cut: 8 },
  stealth: { d: 'M0 0L10 5L0 10L4 5Z', cut: 5 },
  arrow: { d: 'M1 1L9 5L1 9', cut: 2, open: true },
  diamond: { d: 'M0 5L5 0L10 5L5 10Z', cut: 0 },
  oval: { d: 'M0 5A5 5 0 0 1 10 5A5 5 0 0 1 0 5Z', cut: 0 },
}

const formOf = ({ type }: LineEnd) => forms[type] ?? forms.triangle

/** Thin lines keep ends that can be seen. */
const unitOf = ({ width }: Line) => Math.max(width, 2)

const marker = (end: LineEnd, id: string, line: Line) => {
  const { d, cut, open } = formOf(end)
  const color = mainColor(line.fill) ?? '#000'
  const look = open
    ? `fill='none' stroke='${color}' stroke-width='${threeDecimals(10 / end.width)}'`
    : `fill='${color}'`
  const unit = unitOf(line)
  const size = `markerWidth='${threeDecimals(end.length * unit)}' markerHeight='${threeDecimals(end.width * unit)}'`
  // Diamonds and ovals sit on the line's end, the others point to it.
  return `<marker id='${id}' viewBox='0 0 10 10' refX='${cut ? 10 - cut : 5}' refY='5' ${size} markerUnits='userSpaceOnUse' preserveAspectRatio='none' orient='auto-start-reverse' overflow='visible'><path d='${d}' ${look}/></marker>`
}

type Point = [x: number, y: number]

/** Moves a path's first point towards the second by a length; what follows stays. */
const shortenStart = (points: Point[], length: number) => {
  const [first, second] = points
  const distance = Math.hypot(second[0] - first[0], second[1] - first[1])
  if (!length || distance <= length) return
  for (const axis of [0, 1]) first[axis] += ((second[axis] - first[axis]) / distance) * length
}

/** Takes the room of its ends from an open path of lines and curves; leaves any other path as it is. */
const shortenPath = (d: string, start: number, end: number) => {
  if (!/^M[^MAZ]+$/.test(d)) return d
  const segments = [...d.matchAll(/([MLQC])([^MLQC]+)/g)].map(([, letter, values]) => {
    const numbers = values.trim().split(/\s+/).map(Number)
    return { letter, points: numbers.flatMap((x, at): Point[] => (at % 2 ? [] : [[x, numbers[at + 1]]])) }
  })
  const points = segments.flatMap(segment => segment.points)
  if (points.length < 2) return d
  shortenStart(points, start)
  shortenStart([...points].reverse(), end)
  return segments.map(({ letter, points }) => letter + points.flat().map(threeDecimals).join(' ')).join('')
}

/** What a line's ends need: markers, the attributes that use them, and room on the path. `id` must be new in the page. */
export const drawLineEnds = (line: Line, id: string) => {
  const { head, tail } = line
  const room = (end: LineEnd | undefined) => (end ? (formOf(end).cut / 10) * end.length * unitOf(line) : 0)
  return {
    definitions: (head ? marker(head, `${id}-start`, line) : '') + (tail ? marker(tail, `${id}-end`, line) : ''),
    attributes: (head ? ` marker-start='url(#${id}-start)'` : '') + (tail ? ` marker-end='url(#${id}-end)'` : ''),
    shorten: (d: string) => (head || tail ? shortenPath(d, room(head), room(tail)) : d),
  }
}
