// Lengths and angles of the format in pixels and degrees. Nothing is rounded.

import { pixelsPerEmu } from '../../codecs/drawing/shape-geometry'
import { toNumber } from './xml'

export const emuToPx = (value: string | number | undefined, fallback = 0) => {
  const emu = typeof value === 'number' ? value : toNumber(value)
  return emu === undefined ? fallback : emu * pixelsPerEmu
}

/** Hundredths of a point, as font sizes and spacing are written. */
export const pointsToPx = (hundredths: number) => (hundredths / 100) * (96 / 72)

export const angleToDegrees = (value: string | undefined) => (toNumber(value) ?? 0) / 60_000
