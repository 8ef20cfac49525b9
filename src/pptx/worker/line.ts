// Outlines of shapes, borders of cells and connector lines.

import { threeDecimals } from '../../codecs/drawing/shape-geometry'
import { type Fill, findThemeStyle, readFill } from './fill'
import type { Scene } from './scene'
import { emuToPx } from './units'
import { childOf, elementsOf, firstOf, isElement, toFraction, type XmlElement } from './xml'

export interface Line {
  /** Pixels. */
  width: number
  fill: Fill
  /** Lengths of dashes and gaps, in widths of the line; empty for a solid one. */
  dashes: number[]
  cap: 'butt' | 'round' | 'square'
  join: 'round' | 'bevel' | 'miter'
  head?: LineEnd
  tail?: LineEnd
}

export interface LineEnd {
  type: string
  /** Widths of the line. */
  width: number
  length: number
}

const dashPatterns: Readonly<Record<string, number[]>> = {
  dot: [1, 3],
  sysDot: [1, 1],
  dash: [4, 3],
  sysDash: [3, 1],
  lgDash: [8, 3],
  dashDot: [4, 3, 1, 3],
  sysDashDot: [3, 1, 1, 1],
  lgDashDot: [8, 3, 1, 3],
  sysDashDotDot: [3, 1, 1, 1, 1, 1],
  lgDashDotDot: [8, 3, 1, 3, 1, 3],
}

const endSizes: Readonly<Record<string, number>> = { sm: 2, med: 3, lg: 5 }

const readLineEnd = (element: XmlElement | undefined): LineEnd | undefined => {
  const { type = 'none', w = 'med', len = 'med' } = element?.attributes ?? {}
  return type === 'none' ? undefined : { type, width: endSizes[w] ?? 3, length: endSizes[len] ?? 3 }
}

const readDashes = (lines: XmlElement[]) => {
  for (const line of lines) {
    const preset = childOf(line, 'a:prstDash')
    if (preset) return dashPatterns[preset.attributes.val ?? ''] ?? []
    const custom = childOf(line, 'a:custDash')
    if (custom) {
      return elementsOf(custom, 'a:ds').flatMap(({ attributes }) => [
        toFraction(attributes.d) ?? 1,
        toFraction(attributes.sp) ?? 1,
      ])
    }
  }
  return []
}

/**
 * The line that an `a:ln` describes, what it leaves out taken from the theme's line that `reference` names. Undefined
 * when there is nothing to draw. A line without colour is drawn only when it has a reference.
 */
export const readLine = (own: XmlElement | undefined, scene: Scene, reference?: XmlElement): Line | undefined => {
  const { style, color } = findThemeStyle(reference, 'a:lnStyleLst', scene)
  const lines = [own, style].filter(isElement)
  const fill = readFill(own, scene) ?? readFill(style, scene, color)
  if (!fill || fill.kind === 'none') return undefined
  const first = (name: string) => firstOf(lines, ({ attributes }): string | undefined => attributes[name])
  const cap = first('cap')
  return {
    width: emuToPx(first('w') ?? 9525),
    fill,
    dashes: readDashes(lines),
    cap: cap === 'rnd' ? 'round' : cap === 'sq' ? 'square' : 'butt',
    join: lines.some(line => childOf(line, 'a:miter'))
      ? 'miter'
      : lines.some(line => childOf(line, 'a:bevel'))
        ? 'bevel'
        : 'round',
    head: readLineEnd(childOf(own, 'a:headEnd')),
    tail: readLineEnd(childOf(own, 'a:tailEnd')),
  }
}

/** The one colour that stands for a fill where nothing else can be drawn: of a gradient, what lies nearest its middle. */
export const mainColor = (fill: Fill) => {
  if (fill.kind !== 'gradient') return fill.kind === 'solid' ? fill.color : undefined
  const [first, ...others] = fill.stops
  const fromMiddle = ({ offset }: typeof first) => Math.abs(offset - 50)
  return others.reduce((best, stop) => (fromMiddle(stop) < fromMiddle(best) ? stop : best), first).color
}

/** A line as the value of a CSS border; empty when there is none to draw. */
export const borderCss = (line: Line | undefined) => {
  const color = line && mainColor(line.fill)
  if (!line || !color) return ''
  const style = !line.dashes.length ? 'solid' : line.dashes[0] <= 1 ? 'dotted' : 'dashed'
  return `${threeDecimals(Math.max(1, line.width))}px ${style} ${color}`
}
