// Lengths of Word documents in CSS pixels, 96 to an inch.

import { emuPerPixel } from '../../codecs/drawing/values'
import { lookup } from '../lookup'

export const pixelsPerUnit = lookup<number>({ mm: 96 / 25.4, cm: 96 / 2.54, in: 96, pt: 4 / 3, pc: 16, pi: 16, px: 1 })

/** A length in its unit ("2cm"), or a bare number of which `perPixel` make one pixel. */
const length = (value: string | undefined, perPixel: number) => {
  const [, number, unit] = /^\s*([+-]?[\d.]+(?:e[+-]?\d+)?)\s*([a-z]{2})?\s*$/i.exec(value ?? '') ?? []
  const pixels = Number(number) * (unit ? (pixelsPerUnit[unit.toLowerCase()] ?? Number.NaN) : 1 / perPixel)
  // No page is as large as this; what claims to be would only break the layout.
  return Number.isFinite(pixels) ? Math.max(-50_000, Math.min(50_000, pixels)) : undefined
}

export const fromTwips = (value: string | undefined) => length(value, 15)
export const fromHalfPoints = (value: string | undefined) => length(value, 1.5)
export const fromEighths = (value: string | undefined) => length(value, 6)
export const fromEmu = (value: string | undefined) => length(value, emuPerPixel)

/** Pixels as CSS writes them. */
export const px = (value: number) => `${Math.round(value * 100) / 100}px`

export const integer = (value: string | undefined) => {
  const number = Number.parseInt(value ?? '', 10)
  return Number.isNaN(number) ? undefined : number
}
