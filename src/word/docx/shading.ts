// Borders and fills, which paragraphs, runs, tables and pages write alike.

import { mix } from '../ink'
import { lookup } from '../lookup'
import { type Color, inkCss, type PageColors, readColor, type ThemeColors } from './colors'
import { fromEighths, px } from './measures'
import type { Theme } from './theme'
import type { XmlElement } from './xml'

/** "none" takes away what a style has given. */
export type Fill = Color | 'none'

export const readFill = (element: XmlElement | undefined, theme: Theme): Fill | undefined => {
  if (!element) return undefined
  const { 'w:val': pattern = 'clear', 'w:fill': fill, 'w:color': ink, 'w:themeFill': themeFill } = element.attributes
  const back = readColor(fill) ?? (fill === undefined || themeFill ? theme.color(themeFill) : undefined)
  const front = readColor(ink) ?? '000000'
  // Some programs write no colour where there is no fill.
  if (pattern === 'solid') return ink === '' ? 'none' : front
  const percent = /^pct(\d+)$/.exec(pattern)?.[1]
  if (percent) return mix(back ?? 'FFFFFF', front, Number(percent) / 100)
  return back && !(theme.hidesWhite && /^f{6}$/i.test(back)) ? back : 'none'
}

export interface Border {
  /** "none" takes away what a style has given. */
  style: string
  width: number
  color?: Color
  space: number
}

const styles = lookup<string>({
  dashed: 'dashed',
  dashSmallGap: 'dashed',
  dotDash: 'dashed',
  dotDotDash: 'dashed',
  dotted: 'dotted',
  inset: 'inset',
  outset: 'outset',
})

/** Borders of several lines: how wide they are together, by the size that the document gives to one. */
const severalLines: [kinds: RegExp, width: (size: number) => number][] = [
  [/^(?:double|doubleWave)$/, size => size * 3],
  [/^triple$/, size => size * 5],
  // Beside the thick line stands a thin one.
  [/SmallGap$/, size => size + 2],
  [/(?:Medium|Large)Gap$/, size => size * 2],
]

export const readBorder = (element: XmlElement | undefined, theme: ThemeColors): Border | undefined => {
  if (!element) return undefined
  const {
    'w:val': kind = 'nil',
    'w:sz': size,
    'w:space': space,
    'w:color': color,
    'w:themeColor': named,
  } = element.attributes
  if (kind === 'nil' || kind === 'none') return { style: 'none', width: 0, space: 0 }
  const line = fromEighths(size) ?? 0.67
  const widthOf = styles[kind] ? undefined : severalLines.find(([kinds]) => kinds.test(kind))?.[1]
  const style = widthOf ? 'double' : (styles[kind] ?? 'solid')
  const width = widthOf ? Math.max(widthOf(line), 3) : Math.max(line, 0.67)
  const value = readColor(color) ?? theme(named)
  return { style, width, space: (Number(space) || 0) * (4 / 3), ...(value && { color: value }) }
}

export const readBorders = <Side extends string>(
  holder: XmlElement | undefined,
  sides: Record<string, Side>,
  theme: ThemeColors,
) => {
  const borders: Partial<Record<Side, Border>> = {}
  for (const child of holder?.children ?? []) {
    const side = typeof child === 'string' ? undefined : sides[child.name]
    const border = side && readBorder(child as XmlElement, theme)
    if (border) borders[side] = border
  }
  return borders
}

/** The value of a CSS border; lines without a colour of their own take the text's. */
export const borderCss = ({ style, width, color }: Border, page: PageColors) =>
  style === 'none' ? 'none' : `${px(width)} ${style} ${inkCss(color, page)}`
