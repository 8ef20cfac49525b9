// The looks of the built-in table styles, made from the theme's colours.
import { mergeStyle } from './cell-style'
import { themeColor } from './colors'
import type { BorderRecord, DxfRecord } from './styles'

export interface TableStyleRule {
  style: DxfRecord
  /** Rows or columns in a stripe. */
  size: number
}

/** Rules by the part of a table that they are for, such as "headerRow". */
export type TableStyleRules = ReadonlyMap<string, TableStyleRule>

/** The numbers of each family and the last of them. */
const families = { light: 21, medium: 28, dark: 11 }

/** The rules of a built-in style, or nothing when the name is none. */
export const builtInTableStyle = (name: string, theme: readonly string[]): TableStyleRules | undefined => {
  const match = /^TableStyle(Light|Medium|Dark)(\d+)$/i.exec(name)
  const family = match?.[1]?.toLowerCase() as keyof typeof families | undefined
  const number = Number(match?.[2])
  if (!family || number < 1 || number > families[family]) return undefined

  // Every seventh style is plain; those between take the six accents in turn.
  const accentIndex = (number - 1) % 7 ? 3 + ((number - 1) % 7) : 1
  const accent = (tint = 0) => themeColor(accentIndex, tint, theme)
  const [paper, ink] = [themeColor(0, 0, theme), themeColor(1, 0, theme)]
  const solid = (color: ReturnType<typeof accent>): DxfRecord => ({ fill: { patternType: 'solid', fgColor: color } })
  const edge = (side: keyof BorderRecord, style: string, color = accent()): DxfRecord => ({
    border: { [side]: { style, color } },
  })
  const bold = (color?: ReturnType<typeof accent>): DxfRecord => ({ font: { bold: true, ...(color && { color }) } })
  const stripes = (tint: number) => ({ firstRowStripe: solid(accent(tint)), firstColumnStripe: solid(accent(tint)) })

  const band = Math.ceil(number / 7)
  const looks: Record<string, DxfRecord> = { firstColumn: bold(), lastColumn: bold() }
  if (family === 'light') {
    Object.assign(looks, stripes(0.9), {
      headerRow: mergeStyle(bold(accent()), edge('bottom', 'medium')),
      totalRow: mergeStyle(bold(accent()), edge('top', 'double')),
    })
  } else if (family === 'medium') {
    Object.assign(looks, stripes([0.8, 0.6, 0.8, 0.7][band - 1]), {
      headerRow: mergeStyle(solid(accent()), bold(paper)),
      totalRow: mergeStyle(bold(accent()), edge('top', 'double')),
    })
    const whole = [undefined, solid(accent(0.8)), edge('bottom', 'thin', accent(0.4)), solid(accent(0.9))][band - 1]
    if (whole) looks.wholeTable = whole
  } else {
    Object.assign(looks, stripes(-0.35), {
      wholeTable: { ...solid(ink), font: { color: paper } },
      headerRow: mergeStyle(solid(accent()), bold(paper)),
      totalRow: mergeStyle(bold(paper), edge('top', 'double')),
    })
  }
  return new Map(Object.entries(looks).map(([type, style]) => [type, { style, size: 1 }]))
}
