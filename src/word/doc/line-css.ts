// Lines around paragraphs and cells, and what fills them, as CSS.

import { colorRefToHex, icoColors } from './colors'
import type { Border, Shading, Side } from './operands'

const lineStyles: Record<number, string> = { 3: 'double', 6: 'dotted', 7: 'dashed', 8: 'dashed', 9: 'dashed' }

/** From this type on, widths are points; before, eighths of them. */
const firstPicture = 64

const colorOf = (ref: number | undefined, index: number | undefined) =>
  ref === undefined ? icoColors[index ?? 0] : colorRefToHex(ref)

const BLACK = '#000000'

/** The room between a line and what it stands beside, in twips; none without a line. */
export const roomBeside = (border: Border | undefined) =>
  border?.borderType && !border.nil ? (border.space ?? 0) * 20 : 0

const borderCss = (border: Border | undefined, black: string) => {
  if (!border?.borderType || border.nil) return undefined
  const { borderType, lineWidth = 0, colorRef, color } = border
  const points = Math.max(2, lineWidth) / (borderType >= firstPicture ? 1 : 8)
  const ink = colorOf(colorRef, color) ?? BLACK
  const style = lineStyles[borderType] ?? 'solid'
  // Two lines and the gap between them take a pixel each.
  const pixels = Math.max(style === 'double' ? 3 : 1, Math.round((points * 96) / 72))
  return `${pixels}px ${style} ${ink === BLACK ? black : ink}`
}

const properties: Record<Side, string> = {
  top: 'border-top',
  right: 'border-inline-end',
  bottom: 'border-bottom',
  left: 'border-inline-start',
}

/** How much of a fill its own colour takes, in percent, by the number of its pattern. */
const shares = [0, 100, 5, 10, 20, 25, 30, 40, 50, 60, 70, 75, 80, 90]
/** The same for finer steps, whose numbers begin at 35. */
const finerShares = [
  2.5, 7.5, 12.5, 15, 17.5, 22.5, 27.5, 32.5, 35, 37.5, 42.5, 45, 47.5, 52.5, 55, 57.5, 62.5, 65, 67.5, 72.5, 77.5,
  82.5, 85, 87.5, 92.5, 95, 97.5,
]

/** Directions of the lines in a fill, by the number of its pattern. */
const hatches: Record<number, string> = {
  14: '0deg',
  15: '90deg',
  16: '45deg',
  17: '-45deg',
  20: '0deg',
  21: '90deg',
  22: '45deg',
  23: '-45deg',
}

const channels = (color: string) => [1, 3, 5].map(start => Number.parseInt(color.slice(start, start + 2), 16))

/** A mixture with `share` percent of the first colour. */
const mix = (color: string, other: string, share: number) => {
  const others = channels(other)
  const mixed = channels(color).map((value, index) => Math.round((value * share + others[index] * (100 - share)) / 100))
  return `#${mixed.map(value => value.toString(16).padStart(2, '0')).join('')}`
}

/** Text without a colour of its own is white on a dark fill. */
export const fillCss = (paper: string | undefined): Record<string, string | undefined> => {
  const [red, green, blue] = channels(paper ?? '#ffffff')
  const isDark = red * 0.3 + green * 0.59 + blue * 0.11 < 70
  return { 'background-color': paper, color: isDark ? '#ffffff' : undefined }
}

/** White is written so that a dark theme can tell it apart. */
const paperCss = (paper: string | undefined) => (paper === '#ffffff' ? { background: '#fff' } : fillCss(paper))

export const shadingCss = (shading: Shading | undefined): Record<string, string | undefined> => {
  if (!shading || shading.nil) return {}
  const { pattern } = shading
  const back = colorOf(shading.backgroundColorRef, shading.backgroundColorIndex)
  if (!pattern) return paperCss(back)
  const ink = colorOf(shading.foregroundColorRef, shading.foregroundColorIndex) ?? BLACK
  const paper = back ?? '#ffffff'
  const hatch = hatches[pattern]
  if (!hatch) return paperCss(mix(ink, paper, shares[pattern] ?? finerShares[pattern - 35] ?? 0))
  const isStraight = hatch === '0deg' || hatch === '90deg'
  const lines = `${ink} 0 1px,transparent 1px ${isStraight ? 4 : 5}px`
  return { ...paperCss(paper), 'background-image': `repeating-linear-gradient(${hatch},${lines})` }
}

/** The lines around something and its fill. */
export const boxCss = (borders: Partial<Record<Side, Border>>, shading: Shading | undefined) => {
  const fill = shadingCss(shading)
  // Black lines are as dark as the text, so that they show in a dark theme too. On a dark fill text is white.
  const black = fill.color ? BLACK : 'currentColor'
  const lines = Object.entries(properties).map(([side, property]) => [
    property,
    borderCss(borders[side as Side], black),
  ])
  return { ...Object.fromEntries(lines), ...fill } as Record<string, string | undefined>
}
