// Outlines of shapes: paths that the model made, brought to the shape's size, and preset shapes by their number (MSOSPT
// of MS-ODRAW).

import type { PptBounds } from '../model/types'
import { finite, n } from './safe'

export interface PresetGeometry {
  tag: 'rect' | 'ellipse' | 'path'
  /** The element's attributes, fill and stroke excepted. */
  attrs: string
  /** The path data among them. */
  d?: string
  /** The corner radius of a rectangle. */
  rx?: number
  /** False for the rectangle that stands in for an unknown shape. */
  supported: boolean
  /** A line without an area to fill. */
  open?: boolean
}

const argumentCounts: Readonly<Record<string, number>> = { M: 2, L: 2, H: 1, V: 1, C: 6, S: 4, Q: 4, T: 2, A: 7, Z: 0 }

/** Path data from the box `source` to the size of the shape; data that can't be followed come back as they are. */
export const mapPathToBounds = (path: string, source: PptBounds, width: number, height: number) => {
  const scaleX = source.width ? width / source.width : 1
  const scaleY = source.height ? height / source.height : 1
  const mapped: string[] = []
  let command = ''
  let position = 0
  for (const token of path.match(/[a-z]|[-+]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[-+]?\d+)?/gi) ?? []) {
    if (/^[a-z]$/i.test(token)) {
      command = token
      position = 0
      mapped.push(token)
      continue
    }
    const letter = command.toUpperCase()
    const count = argumentCounts[letter]
    if (!count) return path
    const at = position++ % count
    const value = Number(token)
    const isRelative = command !== letter
    if (letter === 'A' && at < 5) {
      // Radii, turn and two flags come before an arc's end.
      mapped.push(n(at > 1 ? value : value * Math.abs(at ? scaleY : scaleX)))
      continue
    }
    const isY = letter === 'V' || (letter === 'A' ? at === 6 : letter !== 'H' && at % 2 === 1)
    const origin = isRelative ? 0 : isY ? source.y : source.x
    mapped.push(n((value - origin) * (isY ? scaleY : scaleX)))
  }
  return mapped.join(' ')
}

const star = (points: number) =>
  Array.from({ length: points * 2 }, (_, index) => {
    const angle = ((index * 180) / points - 90) * (Math.PI / 180)
    const radius = index % 2 ? 0.21 : 0.5
    return [0.5 + radius * Math.cos(angle), 0.5 + radius * Math.sin(angle)]
  }).flat()

const diamond = [0.5, 0, 1, 0.5, 0.5, 1, 0, 0.5]
const triangle = [0.5, 0, 1, 1, 0, 1]
const parallelogram = [0.2, 0, 1, 0, 0.8, 1, 0, 1]
const callout = [0, 0, 1, 0, 1, 0.75, 0.5, 0.75, 0.25, 1, 0.3, 0.75, 0, 0.75]

/** Corners of closed shapes, x and y in turn, as shares of width and height. */
const polygons: Readonly<Record<number, readonly number[]>> = {
  4: diamond,
  5: triangle,
  6: [0, 0, 1, 1, 0, 1],
  7: parallelogram,
  8: [0, 0, 1, 0, 0.8, 1, 0.2, 1],
  9: [0.25, 0, 0.75, 0, 1, 0.5, 0.75, 1, 0.25, 1, 0, 0.5],
  10: [0.3, 0, 0.7, 0, 1, 0.3, 1, 0.7, 0.7, 1, 0.3, 1, 0, 0.7, 0, 0.3],
  11: [
    0.333, 0, 0.667, 0, 0.667, 0.333, 1, 0.333, 1, 0.667, 0.667, 0.667, 0.667, 1, 0.333, 1, 0.333, 0.667, 0, 0.667, 0,
    0.333, 0.333, 0.333,
  ],
  12: star(5),
  13: [0, 0.25, 0.75, 0.25, 0.75, 0, 1, 0.5, 0.75, 1, 0.75, 0.75, 0, 0.75],
  14: [0, 0.25, 0.4, 0.25, 0.4, 0, 1, 0.5, 0.4, 1, 0.4, 0.75, 0, 0.75, 0.2, 0.5],
  15: [0, 0, 0.7, 0, 1, 0.5, 0.7, 1, 0, 1],
  17: callout,
  55: [0, 0, 0.75, 0, 1, 0.5, 0.75, 1, 0, 1, 0.25, 0.5],
  56: [0.5, 0, 1, 0.382, 0.809, 1, 0.191, 1, 0, 0.382],
  58: star(8),
  59: star(16),
  60: star(32),
  61: callout,
  66: [1, 0.25, 0.35, 0.25, 0.35, 0, 0, 0.5, 0.35, 1, 0.35, 0.75, 1, 0.75],
  67: [0.25, 0, 0.25, 0.65, 0, 0.65, 0.5, 1, 1, 0.65, 0.75, 0.65, 0.75, 0],
  68: [0.25, 1, 0.25, 0.35, 0, 0.35, 0.5, 0, 1, 0.35, 0.75, 0.35, 0.75, 1],
  69: [0, 0.5, 0.25, 0, 0.25, 0.3, 0.75, 0.3, 0.75, 0, 1, 0.5, 0.75, 1, 0.75, 0.7, 0.25, 0.7, 0.25, 1],
  70: [0.5, 0, 1, 0.25, 0.7, 0.25, 0.7, 0.75, 1, 0.75, 0.5, 1, 0, 0.75, 0.3, 0.75, 0.3, 0.25, 0, 0.25],
  73: [0.4, 0, 0.8, 0, 0.6, 0.4, 1, 0.4, 0.2, 1, 0.4, 0.6, 0, 0.6],
  92: star(24),
  110: diamond,
  111: parallelogram,
  117: [0.2, 0, 0.8, 0, 1, 0.5, 0.8, 1, 0.2, 1, 0, 0.5],
  118: [0, 0.2, 1, 0, 1, 1, 0, 1],
  119: [0, 0, 1, 0, 0.8, 1, 0.2, 1],
  121: [0.25, 0, 1, 0, 1, 1, 0, 1, 0, 0.25],
  125: [0, 0, 1, 0, 0, 1, 1, 1],
  127: triangle,
  128: [0, 0, 1, 0, 0.5, 1],
  177: [0, 0, 1, 0, 1, 0.6, 0.5, 1, 0, 0.6],
}

const can = 'M0 .12C0-.04 1-.04 1 .12V.88C1 1.04 0 1.04 0 .88ZM0 .12C0 .28 1 .28 1 .12'
const wave = 'M0 .15Q.25 0 .5 .15T1 .15L1 .85Q.75 1 .5 .85T0 .85Z'

/** Shapes with curves or inner lines, in a box of 1 by 1. */
const closedPaths: Readonly<Record<number, string>> = {
  16: 'M.2 0H1V.8L.8 1H0V.2ZM0 .2H.8V1M.8 .2L1 0',
  22: can,
  23: 'M.5 0A.5 .5 0 1 1 .4999 0ZM.5 .25A.25 .25 0 1 1 .4999 .25Z',
  64: wave,
  65: 'M0 0H1V.8L.8 1H0ZM1 .8H.8V1',
  74: 'M.5 1C.4 .75 0 .5 0 .25C0-.05 .35-.1 .5 .2C.65-.1 1-.05 1 .25C1 .5 .6 .75 .5 1Z',
  112: 'M0 0H1V1H0ZM.15 0V1M.85 0V1',
  113: 'M0 0H1V1H0ZM.15 0V1M0 .15H1',
  114: 'M0 0H1V.85Q.75 .65 .5 .85T0 .85Z',
  122: wave,
  126: 'M.5 0L1 .5L.5 1L0 .5ZM0 .5H1',
  132: can,
  135: 'M0 0H.5A.5 .5 0 0 1 .5 1H0Z',
}

const line = 'M0 0L1 1'
const longBend = 'M0 0H.333V.5H.667V1H1'
const curve = 'M0 0C.5 0 .5 1 1 1'

const openPaths: Readonly<Record<number, string>> = {
  19: 'M0 1A1 1 0 0 1 1 0',
  20: line,
  32: line,
  33: 'M0 0H1V1',
  34: 'M0 0H.5V1H1',
  35: longBend,
  36: longBend,
  37: curve,
  38: curve,
  39: curve,
  40: curve,
  85: 'M.15 0Q0 0 0 .2V.8Q0 1 .15 1',
  86: 'M.85 0Q1 0 1 .2V.8Q1 1 .85 1',
  87: 'M.8 0Q.5 0 .5 .2V.35Q.5 .5 0 .5Q.5 .5 .5 .65V.8Q.5 1 .8 1',
  88: 'M.2 0Q.5 0 .5 .2V.35Q.5 .5 1 .5Q.5 .5 .5 .65V.8Q.5 1 .2 1',
}

const rectangles = new Set([1, 75, 109, 202])
const ellipses = new Set([3, 120])
const pills = new Set([116, 176])
const donut = 23

/** The first adjust value of a shape, in 1/21600 of it. */
const firstAdjust = '327'

const unitBox = { x: 0, y: 0, width: 1, height: 1 }

/** A path in a box of 1 by 1 at its size, letters close to their numbers. */
const sizedPath = (path: string, width: number, height: number) =>
  mapPathToBounds(path, unitBox, width, height)
    .replace(/ ?([A-Z]) ?/g, '$1')
    .replace(/(?!^)M/g, ' M')

const polygonPath = (corners: readonly number[]) =>
  `${corners.map((value, at) => (at % 2 ? ` ${value}` : `${at ? 'L' : 'M'}${value}`)).join('')}Z`

/** The element that draws a preset shape of this size from its top left corner; without a number, a rectangle. */
export const presetGeometry = (
  preset: number | undefined,
  width: number,
  height: number,
  properties: Readonly<Record<string, unknown>> = {},
): PresetGeometry => {
  const type = preset ?? 1
  const size = `width="${n(width)}" height="${n(height)}"`
  const shorter = Math.min(width, height)
  const rounded = (rx: number): PresetGeometry => ({ tag: 'rect', attrs: `${size} rx="${n(rx)}"`, rx, supported: true })
  if (type === 2) {
    const adjust = Math.min(10_800, Math.max(0, finite(properties[firstAdjust], 2592)))
    return rounded((shorter * adjust) / 21_600)
  }
  if (pills.has(type)) return rounded(shorter / 2)
  if (ellipses.has(type)) {
    const [x, y] = [n(width / 2), n(height / 2)]
    return { tag: 'ellipse', attrs: `cx="${x}" cy="${y}" rx="${x}" ry="${y}"`, supported: true }
  }
  const open = openPaths[type]
  const path = open ?? closedPaths[type] ?? (polygons[type] && polygonPath(polygons[type]))
  if (!path) return { tag: 'rect', attrs: size, supported: rectangles.has(type) }
  const d = sizedPath(path, width, height)
  const attrs = `d="${d}"${type === donut ? ' fill-rule="evenodd"' : ''}`
  return { tag: 'path', attrs, d, supported: true, ...(open && { open: true }) }
}
