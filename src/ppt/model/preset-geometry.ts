// Outlines of preset shapes whose handles were moved, in a box of 21600 by 21600.

import type { PropertyValues } from '../../codecs/office-art/properties'
import type { PptBounds, PptSize } from './types'

interface AdjustedGeometry {
  /**
   * SVG path data in absolute box coordinates, not pixels.
   */
  path: string
  /**
   * Stays the full 21600 box, even where a connector's handle takes the path outside it.
   */
  pathBounds: PptBounds
  /** The shape's own construction is finer than this. */
  approximate: boolean
}

const size = 21600
const middle = size / 2

/**
 * Adjustments sit in consecutive properties: number 1 is 327 and number 8 is 334.
 */
const firstAdjustment = 327
const adjustmentCount = 8

/** Reads an adjustment by its number from 1, within its range. */
type Adjust = (number: number, initial: number, low?: number, high?: number) => number

const polygon = (...points: [number, number][]) => `M${points.map(([x, y]) => `${x} ${y}`).join(' L')} Z`

/**
 * The radius is measured against the shorter side, then converted for each axis because the square
 * box is stretched to the shape. For 200 by 100 with 2592, rx is 1296 and ry is 2592, and both
 * come to 12 units of the real shape, so the corners stay circular.
 */
const roundRectangle = (adjust: Adjust, { width, height }: PptSize) => {
  const radius = adjust(1, 2592, 0, middle)
  const side = Math.max(0, Math.min(width, height))
  // A width or height of zero takes the plain radius instead of dividing by zero.
  const rx = width ? (radius * side) / width : radius
  const ry = height ? (radius * side) / height : radius
  const arc = `A${rx} ${ry} 0 0 1`
  return [
    `M${rx} 0 H${size - rx} ${arc} ${size} ${ry}`,
    `V${size - ry} ${arc} ${size - rx} ${size}`,
    `H${rx} ${arc} 0 ${size - ry}`,
    `V${ry} ${arc} ${rx} 0 Z`,
  ].join(' ')
}

const donut = (adjust: Adjust) => {
  const width = adjust(1, 5400, 0, middle)
  const radius = middle - width
  // The outer circle is two half arcs, because a single arc that ends where it starts draws
  // nothing.
  const outside = `M${middle} 0 A${middle} ${middle} 0 1 1 ${middle} ${size} A${middle} ${middle} 0 1 1 ${middle} 0 Z`
  // An adjustment of 10800 leaves no hole, so the disc alone is returned without arcs of radius
  // zero.
  if (!radius) return outside
  // The hole runs against the direction of the outer circle (sweep 0 instead of 1), which keeps it
  // empty under the nonzero fill rule.
  const arc = `A${radius} ${radius} 0 1 0 ${middle}`
  return `${outside} M${middle} ${width} ${arc} ${size - width} ${arc} ${width} Z`
}

/** A handle of a connector, which may lie outside its box. */
const bend = (adjust: Adjust, number: number) => adjust(number, middle, -size, size * 2)

const curvedConnector = (adjust: Adjust) => {
  const x = bend(adjust, 1)
  // Both control points share one x, so the curve leaves and arrives horizontally. An x beyond the
  // box makes it swing out past its ends.
  return `M0 0 C${x} 0 ${x} ${size} ${size} ${size}`
}

/**
 * Keyed by preset number. Each function gets the reader of adjustments and the real size, which
 * only the rounded rectangle needs because its corners depend on the proportions.
 */
const outlines = new Map<number, (adjust: Adjust, bounds: PptSize) => string>([
  [2, roundRectangle],
  [5, adjust => polygon([adjust(1, middle), 0], [size, size], [0, size])],
  [
    7,
    adjust => {
      const x = adjust(1, 5400, 0, middle)
      return polygon([x, 0], [size, 0], [size - x, size], [0, size])
    },
  ],
  [
    8,
    adjust => {
      // The limit at the middle keeps the slanted sides from crossing: at 10800 the lower edge
      // shrinks to a point and the outline is a triangle.
      const x = adjust(1, 5400, 0, middle)
      return polygon([0, 0], [size, 0], [size - x, size], [x, size])
    },
  ],
  [
    9,
    adjust => {
      const x = adjust(1, 5400, 0, middle)
      return polygon([x, 0], [size - x, 0], [size, middle], [size - x, size], [x, size], [0, middle])
    },
  ],
  [
    10,
    adjust => {
      // At 0 this is the full square and at 10800 a diamond; more would make the cut corners
      // overlap.
      const x = adjust(1, 6326, 0, middle)
      const r = size - x
      return polygon([x, 0], [r, 0], [size, x], [size, r], [r, size], [x, size], [0, r], [0, x])
    },
  ],
  [
    11,
    adjust => {
      const x = adjust(1, 5400, 0, middle)
      // The far edge of the arm mirrors the near one: 5400 gives arms from 5400 to 16200, half the
      // box thick.
      const r = size - x
      const right: [number, number][] = [
        [x, 0],
        [r, 0],
        [r, x],
        [size, x],
        [size, r],
        [r, r],
      ]
      return polygon(...right, [r, size], [x, size], [x, r], [0, r], [0, x], [x, x])
    },
  ],
  [
    13,
    adjust => {
      // Where the head begins, anywhere along the box. The second value is the gap beside the
      // shaft, held to half so that its edges can't cross; 5400 leaves a shaft 10800 thick.
      const neck = adjust(1, 16200)
      const side = adjust(2, 5400, 0, middle)
      const shaft: [number, number][] = [
        [neck, 0],
        [neck, side],
        [0, side],
        [0, size - side],
        [neck, size - side],
      ]
      return polygon(...shaft, [neck, size], [size, middle])
    },
  ],
  [
    15,
    adjust => {
      const neck = adjust(1, 16200)
      return polygon([0, 0], [neck, 0], [size, middle], [neck, size], [0, size])
    },
  ],
  [23, donut],
  [34, adjust => `M0 0 H${bend(adjust, 1)} V${size} H${size}`],
  [35, adjust => `M0 0 H${bend(adjust, 1)} V${bend(adjust, 2)} H${size} V${size}`],
  [36, adjust => `M0 0 H${bend(adjust, 1)} V${bend(adjust, 2)} H${bend(adjust, 3)} V${size} H${size}`],
  [37, curvedConnector],
  [38, curvedConnector],
  [
    55,
    adjust => {
      // The notch is as deep as the point is long: 16200 puts both at 5400.
      const neck = adjust(1, 16200)
      return polygon([0, 0], [neck, 0], [size, middle], [neck, size], [0, size], [size - neck, middle])
    },
  ],
  [
    66,
    adjust => {
      // Counted from the left edge, where this arrow points, so 5400 is the length of the head
      // itself.
      const neck = adjust(1, 5400)
      const side = adjust(2, 5400, 0, middle)
      const shaft: [number, number][] = [
        [neck, 0],
        [neck, side],
        [size, side],
        [size, size - side],
      ]
      return polygon(...shaft, [neck, size - side], [neck, size], [0, middle])
    },
  ],
  [
    67,
    adjust => {
      // The arrow points down, so this is a height, while the second value is measured across.
      const neck = adjust(1, 16200)
      const side = adjust(2, 5400, 0, middle)
      const shaft: [number, number][] = [
        [side, 0],
        [size - side, 0],
        [size - side, neck],
      ]
      return polygon(...shaft, [size, neck], [middle, size], [0, neck], [side, neck])
    },
  ],
  [
    68,
    adjust => {
      const neck = adjust(1, 5400)
      const side = adjust(2, 5400, 0, middle)
      const shaft: [number, number][] = [
        [side, size],
        [size - side, size],
        [size - side, neck],
      ]
      return polygon(...shaft, [size, neck], [middle, 0], [0, neck], [side, neck])
    },
  ],
  [
    69,
    adjust => {
      const neck = adjust(1, 5400, 0, middle)
      const side = adjust(2, 5400, 0, middle)
      const [right, low] = [size - neck, size - side]
      const top: [number, number][] = [
        [0, middle],
        [neck, 0],
        [neck, side],
        [right, side],
        [right, 0],
        [size, middle],
      ]
      return polygon(...top, [right, size], [right, low], [neck, low], [neck, size])
    },
  ],
  [
    70,
    adjust => {
      // The order is the reverse of preset 69: here the first adjustment is the gap beside the
      // shaft and the second the length of the heads.
      const side = adjust(1, 5400, 0, middle)
      const neck = adjust(2, 5400, 0, middle)
      const [right, low] = [size - side, size - neck]
      const half: [number, number][] = [
        [middle, 0],
        [size, neck],
        [right, neck],
        [right, low],
        [size, low],
      ]
      return polygon(...half, [middle, size], [0, low], [side, low], [side, neck], [0, neck])
    },
  ],
])

/**
 * Presets not listed here are reported as approximate, including new entries of the map.
 */
const exact = new Set([2, 13])

/** The outline that a shape's adjustments give; undefined without any, and for shapes that have no outline here. */
export const adjustedPresetGeometry = (
  preset: number,
  values: PropertyValues,
  bounds: PptSize,
): AdjustedGeometry | undefined => {
  const outline = outlines.get(preset)
  // Being present is enough: a stored adjustment counts even when it equals the initial value.
  const isAdjusted = Array.from({ length: adjustmentCount }, (_, index) => firstAdjustment + index).some(id =>
    values.has(id),
  )
  if (!outline || !isAdjusted) return undefined
  // The conversion to a signed number comes before the limits, so 0xffffffff is read as -1 and
  // raised to a lower limit of 0, not cut to the upper one.
  const adjust: Adjust = (number, initial, low = 0, high = size) =>
    Math.min(Math.max((values.get(firstAdjustment - 1 + number) ?? initial) | 0, low), high)
  return {
    path: outline(adjust, bounds),
    pathBounds: { x: 0, y: 0, width: size, height: size },
    approximate: !exact.has(preset),
  }
}
