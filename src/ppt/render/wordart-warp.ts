// The envelopes of WordArt: where each preset takes a point of the text, which runs from 0 to 1 across (u) and down (v).

import { finite } from './safe'

export interface Point {
  x: number
  y: number
}

/** The text-effect shapes of MS-ODRAW. */
export const SUPPORTED_WORDART_PRESETS: ReadonlySet<number> = new Set([
  ...Array.from({ length: 8 }, (_, index) => 24 + index),
  ...Array.from({ length: 40 }, (_, index) => 136 + index),
])

/** Everything that an envelope may bend by; all but the last two lie between 0 and 1. */
interface Bend {
  u: number
  /** How strongly the shape bends, from its first adjust value. */
  amount: number
  /** 0 at both ends and 1 in the middle, as a curve and as two lines. */
  bell: number
  peak: number
  /** Where a wave begins, in radians. */
  phase: number
}

/** The upper and the lower edge of the text at one place across. */
type Edges = (bend: Bend) => readonly [top: number, bottom: number]

/** The lower edge is the upper one mirrored. */
const mirrored =
  (top: (bend: Bend) => number): Edges =>
  bend => [top(bend), 1 - top(bend)]

/** Text of one height whose line is bent. */
const bent =
  (top: (bend: Bend) => number): Edges =>
  bend => [top(bend), 1 - bend.amount + top(bend)]

const wave = (count: number, direction: number) =>
  bent(({ u, amount, phase }) => (amount * (1 + direction * Math.sin(2 * Math.PI * count * u + phase))) / 2)

const plain: Edges = () => [0, 1]
const octagon = mirrored(({ u, amount }) => amount * Math.abs(2 * u - 1))
const curveUp: Edges = ({ amount, bell }) => [amount * (1 - bell), 1 - amount * bell]
const curveDown = bent(({ amount, bell }) => amount * bell)
const slantUp: Edges = ({ u, amount }) => [amount * (1 - u), 1 - amount * u]
const slantDown: Edges = ({ u, amount }) => [amount * u, 1 - amount * (1 - u)]

const edges: Readonly<Record<number, Edges>> = {
  24: plain,
  25: octagon,
  26: mirrored(({ u, amount }) => amount * Math.max(0, Math.abs(2 * u - 1) - 0.5) * 2),
  27: curveUp,
  28: wave(1, 1),
  30: curveUp,
  136: plain,
  137: octagon,
  138: ({ peak }) => [1 - peak, 1],
  139: ({ peak }) => [0, peak],
  140: bent(({ amount, peak }) => amount * peak),
  141: ({ amount, peak }) => [amount * (1 - peak), 1 - amount * peak],
  152: curveUp,
  153: curveDown,
  154: slantUp,
  155: slantDown,
  156: wave(1, 1),
  157: wave(1, -1),
  158: wave(2, 1),
  159: wave(2, -1),
  160: mirrored(({ amount, bell }) => amount * (1 - bell)),
  161: mirrored(({ amount, bell }) => amount * bell),
  162: ({ amount, bell }) => [0, 1 - amount + amount * bell],
  163: ({ amount, bell }) => [0, 1 - amount * bell],
  164: ({ amount, bell }) => [amount * (1 - bell), 1],
  165: ({ amount, bell }) => [amount * bell, 1],
  166: mirrored(({ u, amount }) => (amount * (1 + Math.sin(2 * Math.PI * u))) / 2),
  167: mirrored(({ u, amount }) => (amount * (1 + Math.cos(4 * Math.PI * u))) / 2),
  168: mirrored(({ u, amount }) => amount * u),
  169: mirrored(({ u, amount }) => amount * (1 - u)),
  172: slantUp,
  173: slantDown,
  174: curveUp,
  175: curveDown,
}

const circles = new Set([29, 31, 142, 143, 146, 147, 150, 151])
const archesUp = new Set([144, 148])
const archesDown = new Set([145, 149])
const ringInside = 142
const [fadeUp, fadeDown] = [170, 171]

/** Text around the middle of its box, from the left on; arches take its whole height. */
const onCircle = (preset: number, u: number, v: number, amount: number): Point => {
  const isDown = archesDown.has(preset)
  // Letters with their heads towards the middle are read the other way round.
  const isInward = isDown || preset === ringInside
  const way = u * (circles.has(preset) ? 2 * Math.PI : Math.PI)
  const angle = Math.PI + (isInward ? -way : way)
  const radius = 0.5 - (0.16 + 0.5 * amount) * (isInward ? 1 - v : v)
  const [x, y] = [0.5 + Math.cos(angle) * radius, 0.5 + Math.sin(angle) * radius]
  if (circles.has(preset)) return { x, y }
  return { x, y: (isDown ? y - 0.5 : y) * 2 }
}

/** The place in a box of 1 by 1. `adjustments` are in 1/21600. */
export const warpPoint = (preset: number, u: number, v: number, adjustments: readonly number[] = []): Point => {
  const amount = Math.min(0.48, Math.abs(finite(adjustments[0], 5400)) / 21_600)
  if (circles.has(preset) || archesUp.has(preset) || archesDown.has(preset)) return onCircle(preset, u, v, amount)
  if (preset === fadeUp || preset === fadeDown) {
    const inset = amount * (preset === fadeUp ? 1 - v : v)
    return { x: inset + u * (1 - 2 * inset), y: v }
  }
  const phase = (finite(adjustments[1]) / 21_600) * 2 * Math.PI
  const bend = { u, amount, bell: 4 * u * (1 - u), peak: 1 - Math.abs(2 * u - 1), phase }
  const [top, bottom] = (edges[preset] ?? plain)(bend)
  return { x: u, y: top + (bottom - top) * v }
}
