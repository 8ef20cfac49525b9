// Columns as wide as what they hold, for pages that write sheets. The viewer only samples its sheets, which may be large.
import { type CellRange, parseCellRange } from '../worker/cell-address'
import { type CellStyle, mergeStyle } from '../worker/cell-style'
import { cellDisplayText } from '../worker/cell-text'
import { columnWidthPx, defaultDigitWidth } from '../worker/column-widths'
import type { ColumnRecord, Sheet } from '../worker/sheet'
import { estimateTextWidth, fontPoints, fontToCss, pointsToPixels } from '../worker/text-width'

export interface TextMeasuring {
  /** The width of a line in pixels. Without it a canvas measures; where there is none, widths are estimated. */
  measureText?(line: string, font: string, style: CellStyle): number
  canvas?: HTMLCanvasElement | OffscreenCanvas
}

export interface ColumnFitOptions extends TextMeasuring {
  /** The cells that count; all when left out. */
  range?: string | CellRange
  /** Width of a digit in pixels. */
  MDW?: number
  /** Smallest width, in characters. */
  min?: number
  minPx?: number
  maxPx?: number
  /** False treats merged cells as if they stood in their first column alone. */
  includeMerged?: boolean
  /** Leave hidden rows and columns out. */
  skipHidden?: boolean
  /** Pixels that each cell needs beside its text. */
  padding?: number
}

interface FittedColumn extends ColumnRecord {
  MDW?: number
  bestFit?: boolean
  customWidth?: boolean
}

// --- Widths in the unit of files, by the formulas of ECMA-376 ---

const widestColumn = 255

const charactersToWidth = (characters: number, digitWidth: number) =>
  Math.trunc(((characters * digitWidth + 5) / digitWidth) * 256) / 256
const pixelsToCharacters = (pixels: number, digitWidth: number) =>
  Math.trunc(((pixels - 5) / digitWidth) * 100 + 0.5) / 100

export const widthToPixels = (width: number, digitWidth = defaultDigitWidth) =>
  columnWidthPx({ width }, digitWidth) ?? 0
export const pixelsToWidth = (pixels: number, digitWidth = defaultDigitWidth) =>
  charactersToWidth(pixelsToCharacters(pixels, digitWidth), digitWidth)

// --- Measuring ---

const createLineMeasurer = ({ measureText, canvas }: TextMeasuring) => {
  if (measureText) return (line: string, style: CellStyle) => Number(measureText(line, fontToCss(style.font), style))
  const measuring = canvas ?? (typeof OffscreenCanvas === 'undefined' ? undefined : new OffscreenCanvas(1, 1))
  const context = measuring?.getContext('2d') as CanvasRenderingContext2D | null | undefined
  return (line: string, { font }: CellStyle) => {
    if (!context) return estimateTextWidth(line, fontPoints(font))
    context.font = fontToCss(font)
    return context.measureText(line).width
  }
}

const widest = (lines: readonly string[], measure: (line: string) => number) =>
  lines.map(measure).reduce((most, width) => (Number.isFinite(width) ? Math.max(most, width) : most), 0)

const lineBreak = /\r\n|\r|\n/

/** The width of the widest line of a text in pixels. */
export const measureTextWidth = (text = '', style: CellStyle = {}, options: TextMeasuring = {}) => {
  const measure = createLineMeasurer(options)
  return widest(text.split(lineBreak), line => measure(line, style))
}

/** Measures the room that cells need; wrapped text needs that of its widest word. */
export const createCellMeasurer = (options: TextMeasuring & Pick<ColumnFitOptions, 'MDW' | 'padding'> = {}) => {
  const { MDW = defaultDigitWidth, padding = 5 } = options
  const measure = createLineMeasurer(options)
  return (text: string, style: CellStyle) => {
    const { wrapText, indent = 0, textRotation = 0 } = style.alignment ?? {}
    const pieces = text.split(wrapText ? /[\r\n\t \u00a0\-/]+/ : lineBreak)
    const width = widest(pieces, piece => measure(piece, style)) + Math.max(0, indent) * 3 * MDW
    const height = pointsToPixels(fontPoints(style.font))
    const turn = Math.abs(textRotation === 255 ? 90 : textRotation > 90 ? 90 - textRotation : textRotation)
    if (turn >= 90) return Math.max(MDW + 5, height + 2) + padding
    const angle = (turn * Math.PI) / 180
    return width * Math.cos(angle) + height * Math.sin(angle) + padding
  }
}

// --- Fitting ---

const firstCell: CellRange = { s: { r: 0, c: 0 }, e: { r: 0, c: 0 } }

/** The columns of a range with widths that show every cell whole. None gets narrower than it is. */
export const fitColumns = (sheet: Omit<Sheet, 'charts'>, options: ColumnFitOptions = {}): FittedColumn[] => {
  const {
    includeMerged = true,
    skipHidden = false,
    MDW = sheet.layout?.maximumDigitWidth ?? defaultDigitWidth,
  } = options
  const given = typeof options.range === 'string' ? parseCellRange(options.range) : options.range
  const { s, e } = given ?? sheet.range ?? firstCell
  const least = options.minPx ?? (options.min ? widthToPixels(charactersToWidth(options.min, MDW), MDW) : 0)
  const most = options.maxPx ?? widthToPixels(widestColumn, MDW)
  const measure = createCellMeasurer({ ...options, MDW })
  const isLeftOut = (column: number) => skipHidden && sheet.columns[column]?.hidden

  const widths: number[] = []
  for (let column = s.c; column <= e.c; column++) {
    if (!isLeftOut(column)) widths[column] = columnWidthPx({ ...sheet.columns[column], hidden: false }, MDW) ?? least
  }
  const widen = (column: number, width: number) => {
    widths[column] = Math.max(widths[column] ?? least, Math.min(width, most))
  }
  for (const [row, { cells, style: rowStyle }] of sheet.rows.read(s.r, e.r + 1)) {
    if (skipHidden && sheet.rows.heightOf(row) === 0) continue
    const merges = includeMerged ? sheet.merges.filter(merge => merge.s.r <= row && merge.e.r >= row) : []
    for (let column = s.c; column <= e.c; column++) {
      const [cell, text] = [cells[column], cellDisplayText(cells[column])]
      const merge = merges.find(range => range.s.c <= column && range.e.c >= column)
      if (!text || isLeftOut(column) || (merge && (merge.s.r !== row || merge.s.c !== column))) continue
      const layers = [sheet.columns[column]?.s, rowStyle, cell?.s]
      const style = layers.reduce<CellStyle>((below, layer) => mergeStyle(below, layer), {})
      if (style.alignment?.shrinkToFit && widths[column]) continue
      const count = merge ? merge.e.c - column + 1 : 1
      let missing = measure(text, style)
      for (let at = column; at < column + count; at++) missing -= widths[at] || least
      if (missing <= 0) continue
      for (let at = column; at < column + count; at++) widen(at, (widths[at] || least) + missing / count)
    }
  }

  const columns: FittedColumn[] = []
  for (let column = s.c; column <= e.c; column++) {
    columns[column] = { ...sheet.columns[column] }
    // Neither content nor a width of its own: it stays as wide as columns usually are.
    if (!widths[column]) continue
    const wpx = Math.ceil(Math.min(Math.max(widths[column], least), most))
    const width = Math.min(Math.max(pixelsToWidth(wpx, MDW), 0), widestColumn)
    const wch = pixelsToCharacters(wpx, MDW)
    Object.assign(columns[column], { wpx, wch, width, MDW, bestFit: true, customWidth: true })
  }
  return columns
}
