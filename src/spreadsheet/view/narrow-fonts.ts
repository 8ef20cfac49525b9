// Columns are as wide as their texts were in the file's font. Where a device lacks a narrow one, what stands in for it
// would leave the cells.
import { measureText } from './text-measure'

/** How wide a digit is in narrow fonts that workbooks often use, as a share of the font's size. */
const digitWidths: Readonly<Record<string, number>> = {
  calibri: 0.507,
  'calibri light': 0.507,
  'aptos narrow': 0.5,
  'arial narrow': 0.456,
}

/** The part of its size in which a font is to be drawn, so that its texts take no more room than in the file's font. */
export const standInScale = (page: Document, font: string) => {
  const [, family = ''] = /px\s+"?([^",]+)/.exec(font) ?? []
  const width = digitWidths[family.trim().toLowerCase()]
  if (!width) return 1
  const scale = (width * 100) / measureText(page, '0', font.replace(/[\d.]+px/, '100px'))
  // A little more or less is the font itself.
  return scale < 0.95 ? scale : 1
}
