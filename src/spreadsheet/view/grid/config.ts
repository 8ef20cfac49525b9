// What the grid is told: one record of settings, columns, rows, and callbacks that answer for single cells.

export interface GridColumn {
  key: string
  title: string
  /** "index": the column of row numbers. */
  type?: 'index'
  fixed?: 'left'
  width: number
  minWidth?: number
  maxWidth?: number
  hide?: boolean
  align: 'left' | 'center' | 'right'
  verticalAlign: 'top' | 'middle' | 'bottom'
}

export interface GridRows {
  length: number
  /** Height as drawn; nothing for the default, 0 for a hidden row. */
  heightOf(row: number): number | undefined
}

/** A cell as callbacks get it. Column 0 holds the row numbers, so the sheet's first column is 1. */
export interface GridCell {
  rowIndex: number
  colIndex: number
}

export interface GridSpan {
  row: number
  col: number
  rowspan: number
  colspan: number
}

export interface GridBorder {
  width: number
  style: 'solid' | 'dashed' | 'dotted' | 'double'
  color: string
}

export interface GridCellLook {
  backgroundColor?: string
  color?: string
  font?: string
  borderTop?: GridBorder
  borderRight?: GridBorder
  borderBottom?: GridBorder
  borderLeft?: GridBorder
}

/** How an element that lies over a cell gets its content. It is laid over the cell, or this much wider than it. */
export interface CellContent {
  fill(element: HTMLElement): void
  /** Pixels by which the content reaches over the cell's left and right neighbours. */
  spill?: { left: number; right: number }
  /** The lines between the cells that it reaches over don't show. */
  hidesLines?: boolean
}

export interface CopyRequest {
  focusCell: GridCell
  /** First and last selected column and row. */
  xArr: [number, number]
  yArr: [number, number]
}

export interface GridConfig {
  HEADER_HEIGHT: number
  CELL_HEIGHT: number
  HEADER_FONT: string
  BORDER_COLOR: string
  /** Lines between cells that have none of their own. */
  ENABLE_GRID_LINES: boolean
  HEADER_BG_COLOR: string
  BODY_BG_COLOR: string
  HEADER_TEXT_COLOR: string
  SELECT_ROW_COL_BG_COLOR: string
  SELECT_AREA_COLOR: string
  SELECT_BORDER_COLOR: string
  ENABLE_RESIZE_COLUMN: boolean
  RESIZE_COLUMN_MIN_WIDTH: number
  ENABLE_RESIZE_ROW: boolean
  RESIZE_ROW_MIN_HEIGHT: number
  RESIZE_LINE_COLOR: string
  /** Where the contents end; blank rows and columns may follow. */
  LAST_CELL: { row: number; column: number }
  /** The merged block that holds a cell. */
  SPAN_METHOD(cell: GridCell): GridSpan | undefined
  /** Background and lines of a cell; for a merged block, of all of it. */
  BODY_CELL_STYLE_METHOD(cell: GridCell): GridCellLook | undefined
  /** What lies over a cell; nothing for one that shows no text. */
  BODY_CELL_RENDER_METHOD(cell: GridCell): CellContent | undefined
  /** The text of a row number. */
  BODY_CELL_FORMATTER_METHOD(cell: GridCell): string
  /** Copies; answers whether that went well, which the selection's outline then shows. */
  BEFORE_COPY_METHOD?(request: CopyRequest): Promise<boolean>
}

export interface GridEvents {
  scroll: undefined
  /** The grid was drawn, at this place and size. */
  paint: undefined
  columnResize: { key: string; width: number }
  rowResize: { rowIndex: number; height: number }
}
