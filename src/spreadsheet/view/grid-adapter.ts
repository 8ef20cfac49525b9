// Answers the grid's questions about single cells from the state of a sheet.
import { resolveCellBorders } from './cell-borders'
import { bodyFont, type GridCellStyle, linesOnDarkSheet, readableColor, toGridCellStyle } from './cell-look'
import { cellPadding, fillCellText } from './cell-text'
import type { CellContent, GridCell, GridCellLook, GridColumn, GridConfig } from './grid/config'
import { standInScale } from './narrow-fonts'
import { fitNumber } from './number-fit'
import { cellFormat, cellText, isRowLoaded, mergeAt, type VirtualSheetState } from './sheet-state'
import { countFitting, measureText } from './text-measure'
import { isPlainNumber, measureSpill } from './text-spill'
import { scaleFont } from './zoom-scale'

export type SearchMark = 'active' | 'match'

export interface AdapterSettings {
  page: Document
  state: VirtualSheetState
  /** As the grid has them: at the zoom, filler columns included. */
  columns: readonly GridColumn[]
  zoom: number
  darkMode: boolean
  searchCell(row: number, column: number): SearchMark | undefined
}

type Callbacks = Pick<
  GridConfig,
  'SPAN_METHOD' | 'BODY_CELL_STYLE_METHOD' | 'BODY_CELL_RENDER_METHOD' | 'BODY_CELL_FORMATTER_METHOD'
>

type Side = NonNullable<GridColumn['align']>

interface TextFit {
  spill?: { left: number; right: number }
  /** How many characters of a text show that has no room for more. */
  shown?: number
  /** What shows of a number for which there is no room. */
  instead?: string
  /** The part of its size in which a text fits that is a little too wide. */
  scale?: number
}

/**
 * The web view may lack the file's font and have a wider one; so much smaller, a text can still be read well. A number
 * that is cut off says something else, so it may shrink more.
 */
const smallestScale = { number: 0.8, text: 0.88 }

const markColors: Record<SearchMark, string> = { active: '#ffbf47', match: '#fff1a8' }

export const createGridCallbacks = (settings: AdapterSettings): Callbacks => {
  const { page, state, columns, zoom, darkMode, searchCell } = settings
  const placeholder: GridCellLook = { backgroundColor: darkMode ? '#18212f' : '#f4f7f9' }
  const fonts = new Map<string, string>()
  const fontAt = (font = bodyFont) => {
    const scaled = fonts.get(font) ?? scaleFont(font, zoom * standInScale(page, font))
    fonts.set(font, scaled)
    return scaled
  }

  const styleAt = (row: number, colIndex: number): GridCellStyle | undefined =>
    row < 0 ? undefined : toGridCellStyle(cellFormat(state, row, colIndex - 1))
  const textAt = (row: number, colIndex: number) => cellText(state, row, colIndex - 1)
  const acrossAt = (row: number, colIndex: number) =>
    mergeAt(state, row, colIndex) ? 0 : (cellFormat(state, row, colIndex - 1)?.across ?? 0)
  const widthAt = (colIndex: number) => (columns[colIndex]?.hide ? 0 : (columns[colIndex]?.width ?? 0))

  /** Whether a text fits into the cells that are its own, and what it may take from empty neighbours where it doesn't. */
  const fitOwnCells = (row: number, colIndex: number, text: string, style: GridCellStyle, side: Side): TextFit => {
    if (style.textRotation) return {}
    const font = fontAt(style.font)
    const span = mergeAt(state, row, colIndex)
    const lastColumn = colIndex + (span ? span.colspan - 1 : acrossAt(row, colIndex))
    let width = 0
    for (let column = colIndex; column <= lastColumn; column++) width += widthAt(column)
    // No letter is wider than its font is high, so short texts needn't be measured.
    if (text.length * Number.parseFloat(/[\d.]+(?=px)/.exec(font)![0]) + 2 * cellPadding <= width) return {}
    const needed = Math.ceil(measureText(page, text, font)) + 2 * cellPadding
    if (needed <= width) return {}
    const staysInside = span || style.wrapText || style.shrinkToFit || /[\r\n]/.test(text) || isPlainNumber(text)
    const spillFrom = (align: Side) =>
      measureSpill({
        needed,
        width,
        align,
        freeWidth(offset) {
          const neighbour = (offset > 0 ? lastColumn : colIndex) + offset
          const isFree = neighbour > 0 && neighbour < columns.length && !textAt(row, neighbour).trim()
          return isFree && !mergeAt(state, row, neighbour) ? widthAt(neighbour) : undefined
        },
      })
    let spill = staysInside ? undefined : spillFrom(side)
    // A date whose left neighbour is taken goes on to the right rather than lose its year.
    if (!staysInside && width + (spill ? spill.left + spill.right : 0) < needed) spill = spillFrom('left') ?? spill
    const room = width + (spill ? spill.left + spill.right : 0)
    // Numbers don't go on in a second line.
    const isOneLine = style.number || !(style.wrapText || style.richText || /[\r\n]/.test(text))
    const scale = isOneLine ? Math.min(1, room / needed) : 1
    const smallest = style.shrinkToFit ? 0 : smallestScale[style.number ? 'number' : 'text']
    if (scale < 1 && scale >= smallest) return { spill, scale }
    if (scale < 1 && style.number) {
      const fits = (form: string) => measureText(page, form, font) + 2 * cellPadding <= width
      return { instead: fitNumber(text, style.number === 'general', fits) }
    }
    const isCut = needed > room && !style.wrapText
    return { spill, shown: isCut ? countFitting(page, text, font, room - 2 * cellPadding) : undefined }
  }

  const reachesOverPlainCells = (row: number, colIndex: number, { left, right }: { left: number; right: number }) => {
    const isPlain = (direction: 1 | -1, reach: number) => {
      // Zoomed widths are fractions: their sum may miss the reach by a hair, and no column follows the last one.
      for (let column = colIndex + direction, covered = 0; covered < reach && columns[column]; column += direction) {
        if (getLook({ rowIndex: row, colIndex: column })) return false
        covered += widthAt(column)
      }
      return true
    }
    return !getLook({ rowIndex: row, colIndex }) && isPlain(-1, left) && isPlain(1, right)
  }

  const fitText: typeof fitOwnCells = (row, colIndex, text, style, side) => {
    const fit = fitOwnCells(row, colIndex, text, style, side)
    const across = acrossAt(row, colIndex)
    if (!across) return fit
    let { left, right } = fit.spill ?? { left: 0, right: 0 }
    for (let offset = 1; offset <= across; offset++) right += widthAt(colIndex + offset)
    return { ...fit, spill: { left, right } }
  }

  const getLook = ({ rowIndex, colIndex }: GridCell): GridCellLook | undefined => {
    if (!isRowLoaded(state, rowIndex)) return placeholder
    const mark = searchCell(rowIndex, colIndex - 1)
    const span = mergeAt(state, rowIndex, colIndex) ?? { row: rowIndex, col: colIndex, rowspan: 1, colspan: 1 }
    const backgroundColor = mark ? markColors[mark] : styleAt(rowIndex, colIndex)?.backgroundColor
    const lines = resolveCellBorders(span, styleAt, zoom)
    const borders = lines && darkMode && !backgroundColor ? linesOnDarkSheet(lines) : lines
    return backgroundColor || borders ? { backgroundColor, ...borders } : undefined
  }

  const getContent = ({ rowIndex, colIndex }: GridCell): CellContent | undefined => {
    const text = textAt(rowIndex, colIndex)
    const mark = searchCell(rowIndex, colIndex - 1)
    if (!text.trim() && !mark) return undefined
    const own = styleAt(rowIndex, colIndex)
    // A cell with a format of its own takes nothing from its column.
    const column = own ? undefined : columns[colIndex]
    const style = own ?? {}
    const horizontalAlign = style.lead === undefined ? (style.horizontalAlign ?? column?.align ?? 'left') : 'right'
    const { spill, shown, instead, scale = 1 } = fitText(rowIndex, colIndex, text, style, horizontalAlign)
    return {
      spill,
      hidesLines: spill && reachesOverPlainCells(rowIndex, colIndex, spill),
      fill(element) {
        const font = scaleFont(fontAt(style.font), scale)
        fillCellText(element, instead ?? text, {
          ...style,
          wrapText: style.wrapText && !style.number,
          // The style sheet has what most cells want.
          font: font === bodyFont ? undefined : font,
          color: mark ? '#202124' : readableColor(style, darkMode),
          horizontalAlign,
          verticalAlign: style.verticalAlign ?? column?.verticalAlign ?? (style.textRotation ? 'bottom' : 'middle'),
          zoom,
          shown,
          lead: instead || spill ? undefined : style.lead,
        })
        if (instead) {
          element.title = text
          element.classList.add('replaced')
        }
        if (!mark) return
        element.dataset.spreadsheetSearch = mark
        element.dataset.spreadsheetRow = String(rowIndex)
        element.dataset.spreadsheetCol = String(colIndex - 1)
      },
    }
  }

  return {
    SPAN_METHOD: ({ rowIndex, colIndex }) => mergeAt(state, rowIndex, colIndex),
    BODY_CELL_STYLE_METHOD: getLook,
    BODY_CELL_RENDER_METHOD: getContent,
    BODY_CELL_FORMATTER_METHOD({ rowIndex }) {
      const number = rowIndex + 1 - state.indexOffset
      return number > 0 ? String(number) : ''
    },
  }
}
