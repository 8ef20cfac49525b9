// Answers the grid's questions about single cells from the state of a sheet.
import { resolveCellBorders } from './cell-borders'
import { bodyFont, type GridCellStyle, toGridCellStyle } from './cell-look'
import { fillCellText } from './cell-text'
import type { CellContent, GridCell, GridCellLook, GridColumn, GridConfig, GridSpan } from './grid/config'
import { cellFormat, cellText, isRowLoaded, mergeAt, type VirtualSheetState } from './sheet-state'
import { measureText } from './text-measure'
import { isPlainNumber, measureSpill, spillReach } from './text-spill'
import { scaleBorder, scaleFont, scaleSize } from './zoom-scale'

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
  | 'SPAN_METHOD'
  | 'BODY_CELL_STYLE_METHOD'
  | 'BODY_CELL_RENDER_METHOD'
  | 'BODY_CELL_FORMATTER_METHOD'
  | 'SPILL_SOURCE_METHOD'
>

const markColors: Record<SearchMark, string> = { active: '#ffbf47', match: '#fff1a8' }
const cellPadding = 2

export const createGridCallbacks = (settings: AdapterSettings): Callbacks => {
  const { page, state, columns, zoom, darkMode, searchCell } = settings
  const textColor = darkMode ? '#e5e7eb' : '#202124'
  const padding = scaleSize(cellPadding, zoom)
  const placeholder: GridCellLook = { backgroundColor: darkMode ? '#18212f' : '#f4f7f9' }
  const fonts = new Map<string, string>()
  const fontAt = (font = bodyFont) => {
    const scaled = fonts.get(font) ?? scaleFont(font, zoom)
    fonts.set(font, scaled)
    return scaled
  }

  const styleAt = (row: number, colIndex: number): GridCellStyle | undefined =>
    row < 0 ? undefined : toGridCellStyle(cellFormat(state, row, colIndex - 1))
  const textAt = (row: number, colIndex: number) => cellText(state, row, colIndex - 1)
  const widthAt = (colIndex: number) => (columns[colIndex]?.hide ? 0 : (columns[colIndex]?.width ?? 0))

  const spillOf = (row: number, colIndex: number, text: string, style: GridCellStyle | undefined) => {
    if (style?.wrapText || style?.shrinkToFit || /[\r\n]/.test(text) || isPlainNumber(text)) return undefined
    if (mergeAt(state, row, colIndex)) return undefined
    return measureSpill({
      needed: Math.ceil(measureText(page, text, fontAt(style?.font))) + 2 * padding,
      width: widthAt(colIndex),
      align: style?.horizontalAlign ?? columns[colIndex]?.align ?? 'left',
      freeWidth(offset) {
        const neighbour = colIndex + offset
        const isFree = neighbour > 0 && neighbour < columns.length && !textAt(row, neighbour).trim()
        return isFree && !mergeAt(state, row, neighbour) ? widthAt(neighbour) || undefined : undefined
      },
    })
  }

  const getLook = ({ rowIndex, colIndex }: GridCell): GridCellLook | undefined => {
    if (!isRowLoaded(state, rowIndex)) return placeholder
    const mark = searchCell(rowIndex, colIndex - 1)
    const span: GridSpan = mergeAt(state, rowIndex, colIndex) ?? {
      row: rowIndex,
      col: colIndex,
      rowspan: 1,
      colspan: 1,
    }
    const borders = resolveCellBorders(span, styleAt)
    const backgroundColor = mark ? markColors[mark] : styleAt(rowIndex, colIndex)?.backgroundColor
    return {
      backgroundColor,
      borderTop: scaleBorder(borders.borderTop, zoom),
      borderRight: scaleBorder(borders.borderRight, zoom),
      borderBottom: scaleBorder(borders.borderBottom, zoom),
      borderLeft: scaleBorder(borders.borderLeft, zoom),
    }
  }

  const getContent = ({ rowIndex, colIndex }: GridCell): CellContent | undefined => {
    const text = textAt(rowIndex, colIndex)
    const mark = searchCell(rowIndex, colIndex - 1)
    if (!text.trim() && !mark) return undefined
    const style = styleAt(rowIndex, colIndex) ?? {}
    const column = columns[colIndex]
    return {
      spill: spillOf(rowIndex, colIndex, text, style),
      fill(element) {
        const { dataset } = element
        if (mark) {
          dataset.spreadsheetSearch = mark
          dataset.spreadsheetRow = String(rowIndex)
          dataset.spreadsheetCol = String(colIndex - 1)
        } else {
          delete dataset.spreadsheetSearch
          delete dataset.spreadsheetRow
          delete dataset.spreadsheetCol
        }
        element.style.boxShadow = mark === 'active' ? 'inset 0 0 0 2px #9a5700' : ''
        fillCellText(element, text, {
          ...style,
          font: fontAt(style.font),
          color: mark ? '#202124' : (style.color ?? textColor),
          horizontalAlign: style.horizontalAlign ?? column?.align,
          verticalAlign: style.verticalAlign ?? column?.verticalAlign,
          zoom,
          padding,
        })
      },
    }
  }

  /** The nearest text beside a column, if it reaches over that column's edge. */
  const findSource = (row: number, from: number, direction: 1 | -1): GridCell | undefined => {
    for (let step = 0; step < spillReach; step++) {
      const colIndex = from + direction * step
      if (colIndex < 1 || colIndex > state.totalCols) return undefined
      const text = textAt(row, colIndex)
      if (!text.trim()) continue
      if (!step) return undefined
      const spill = spillOf(row, colIndex, text, styleAt(row, colIndex))
      return spill && (direction < 0 ? spill.right : spill.left) ? { rowIndex: row, colIndex } : undefined
    }
    return undefined
  }

  return {
    SPAN_METHOD: ({ rowIndex, colIndex }) => mergeAt(state, rowIndex, colIndex),
    BODY_CELL_STYLE_METHOD: getLook,
    BODY_CELL_RENDER_METHOD: getContent,
    BODY_CELL_FORMATTER_METHOD({ rowIndex }) {
      const number = rowIndex + 1 - state.indexOffset
      return number > 0 ? String(number) : ''
    },
    SPILL_SOURCE_METHOD: (row, first, last) =>
      [findSource(row, first, -1), findSource(row, last, 1)].filter((cell): cell is GridCell => cell !== undefined),
  }
}
