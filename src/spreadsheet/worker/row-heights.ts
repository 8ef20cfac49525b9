// Heights for rows that leave theirs open: they fit their texts, as the file's author saw them.

import type { CellRange } from './cell-address'
import type { CellStyle } from './cell-style'
import { columnWidthPx, sheetDefaults } from './column-widths'
import type { Sheet, SheetRow } from './sheet'
import { createTextMeasurer } from './text-width'

const padding = 4
/** What a row may be high: 409 points. */
const maxHeight = 546
const usualSize = 11
const lineHeight = ({ font }: CellStyle) => Math.ceil((((font?.sz || usualSize) * 96) / 72) * 1.27)

/** Own heights together with those that rows need to show wrapped lines and large letters whole. */
export const fitRowHeights = (
  rows: ReadonlyMap<number, SheetRow>,
  { columns, layout }: Pick<Sheet, 'columns' | 'layout'>,
  merges: readonly CellRange[],
  own = new Float32Array(),
) => {
  const { colWidth, rowHeight } = sheetDefaults(layout)
  const measure = createTextMeasurer()
  const merged = new Set(merges.map(({ s }) => `${s.r}:${s.c}`))
  const fitted = new Map<number, number>()
  let length = own.length

  const countLines = (text: string, { font, alignment }: CellStyle, column: number) => {
    if (!alignment?.wrapText) return 1
    const room = (columnWidthPx(columns[column], layout?.maximumDigitWidth) ?? colWidth) - padding
    if (room <= 0) return 1
    return text.split(/\r\n|\r|\n/).reduce((count, line) => {
      const width = measure(line, { font }, room)
      // Each line loses half a word on average.
      const loss = Math.min(room, width / line.split(/\s+/).length) / 2
      return count + (width <= room ? 1 : Math.ceil(width / (room - loss)))
    }, 0)
  }
  for (const [row, { cells }] of rows) {
    if (own[row] >= 0) continue
    let height = rowHeight
    cells.forEach((cell, column) => {
      const { w: text, s: style } = cell ?? {}
      if (!text || !style || style.alignment?.textRotation || merged.has(`${row}:${column}`)) return
      height = Math.max(height, lineHeight(style) * countLines(text, style, column))
    })
    // Some fonts are a little lower.
    if (height < rowHeight * 1.2) continue
    fitted.set(row, Math.min(height, maxHeight))
    length = Math.max(length, row + 1)
  }
  if (!length) return undefined
  const heights = new Float32Array(length).fill(Number.NaN)
  heights.set(own)
  for (const [row, height] of fitted) heights[row] = height
  return heights
}
