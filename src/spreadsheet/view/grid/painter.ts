// Draws one frame of the grid: lines, fills and borders, the selection, and the headers over them.
import type { GridBorder, GridCellLook } from './config'
import type { Box, Frame } from './frame'
import type { DrawnCell } from './strips'

/** Grid columns and rows, ends included. */
export interface SelectedArea {
  /**
   * Columns count from 1 and rows from 0, so the first cell is column 1, row 0. Take 1 off a
   * column before asking a frame for its start.
   */
  xArr: [number, number]
  yArr: [number, number]
  /** Its cells are in the clipboard, which its outline shows. */
  isCopied?: boolean
}

/** Puts lengths and places on whole pixels of the screen, where lines are sharp and may overlap. */
const createPixels = (context: CanvasRenderingContext2D) => {
  // The transform is read once, so the result holds only until the context is scaled or shifted
  // again; drawCells asks for it after its own shift.
  const { a: ratio, e: left, f: top } = context.getTransform()
  return {
    thickness: (width: number) => Math.max(1, Math.round(width * ratio)) / ratio,
    // The shift counts in the rounding and is then taken off again. With a ratio of 2 and a shift
    // of -5 pixels, place 10.3 falls on pixel 15.6, goes to 16 and comes back as 10.5.
    x: (place: number) => (Math.round(place * ratio + left) - left) / ratio,
    y: (place: number) => (Math.round(place * ratio + top) - top) / ratio,
  }
}

type Pixels = ReturnType<typeof createPixels>

/** Lines lie on the last pixel of a cell, thick ones on both sides of the edge. */
const before = (width: number) => Math.ceil(width / 2)

const drawLine = (
  context: CanvasRenderingContext2D,
  pixels: Pixels,
  { width: exactWidth, style, color }: GridBorder,
  isVertical: boolean,
  edge: number,
  from: number,
  to: number,
) => {
  const width = pixels.thickness(exactWidth)
  // Before the first row and column there is nothing to be seen.
  const start = (isVertical ? pixels.x : pixels.y)(Math.max(0, edge - before(width)))
  context.fillStyle = color
  const bar = (offset: number, thickness: number, begin: number, end: number) =>
    isVertical
      ? context.fillRect(start + offset, begin, thickness, end - begin)
      : context.fillRect(begin, start + offset, end - begin, thickness)
  if (style === 'double') {
    const thin = pixels.thickness(width / 3)
    bar(0, thin, from, to)
    bar(width - thin, thin, from, to)
  } else if (style === 'solid') bar(0, width, from, to)
  else {
    context.strokeStyle = color
    context.lineWidth = width
    // Any style but double, solid and dotted ends up dashed: a width of 2 gives dashes of 7 and
    // gaps of 4.
    context.setLineDash(style === 'dotted' ? [Math.max(1, width), Math.max(1, width)] : [width * 3 + 1, width * 2])
    const middle = start + width / 2
    context.beginPath()
    context.moveTo(isVertical ? middle : from, isVertical ? from : middle)
    context.lineTo(isVertical ? middle : to, isVertical ? to : middle)
    context.stroke()
    // The outline of a selection sets dashes only for a copied area, so a pattern left here would
    // show in the plain outline too.
    context.setLineDash([])
  }
}

const drawBorders = (context: CanvasRenderingContext2D, pixels: Pixels, look: GridCellLook, box: Box) => {
  // Both edges are rounded as places, not as a place and a size, so cells that share an edge put
  // their lines on the same pixels.
  const [left, right] = [box.left, box.left + box.width].map(pixels.x) as [number, number]
  const [top, bottom] = [box.top, box.top + box.height].map(pixels.y) as [number, number]
  if (look.borderTop) drawLine(context, pixels, look.borderTop, false, top, left - 1, right)
  if (look.borderBottom) drawLine(context, pixels, look.borderBottom, false, bottom, left - 1, right)
  if (look.borderLeft) drawLine(context, pixels, look.borderLeft, true, left, top - 1, bottom)
  if (look.borderRight) drawLine(context, pixels, look.borderRight, true, right, top - 1, bottom)
}

const drawGridLines = (context: CanvasRenderingContext2D, frame: Frame, width: number, height: number) => {
  const { rows, columns, x, y } = frame
  const right = Math.min(width, columns.total - x)
  const bottom = Math.min(height, rows.total - y)
  context.fillStyle = frame.config.BORDER_COLOR
  for (let row = frame.firstRow; row <= frame.lastRow; row++) {
    // The start of the next row is the end of this one, so the line takes the row's last pixel: a
    // row from 0 to 24 has it at 23.
    context.fillRect(0, Math.round(rows.start(row + 1) - y) - 1, right, 1)
  }
  for (let column = frame.firstColumn; column <= frame.lastColumn; column++) {
    context.fillRect(Math.round(columns.start(column + 1) - x) - 1, 0, 1, bottom)
  }
}

const drawCells = (context: CanvasRenderingContext2D, { config, x, y }: Frame, cells: readonly DrawnCell[]) => {
  // Boxes are measured from the start of the content. The shift is undone at the end, because
  // drawSelection takes off the scroll position itself.
  context.translate(-x, -y)
  for (const { box, look, isWhole } of cells) {
    const { left, top, width, height } = box
    if (look.backgroundColor) {
      context.fillStyle = look.backgroundColor
      // Starts on the grid lines above and to the left of the cell and ends on its own, so none
      // shows between filled neighbours.
      context.fillRect(left - 1, top - 1, width + 1, height + 1)
    } else if (isWhole) {
      context.fillStyle = config.BODY_BG_COLOR
      // Wipes the grid lines inside the box but stops 1 short, which keeps those at its end: for a
      // box from 0 to 100, the line at 99 stays.
      context.fillRect(left, top, width - 1, height - 1)
    }
  }
  // After all fills, which reach over the edges that cells share.
  const pixels = createPixels(context)
  for (const { box, look } of cells) drawBorders(context, pixels, look, box)
  context.translate(x, y)
}

const drawSelection = (context: CanvasRenderingContext2D, frame: Frame, { xArr, yArr, isCopied }: SelectedArea) => {
  const { config, rows, columns, x, y } = frame
  const left = columns.start(xArr[0] - 1) - x
  const top = rows.start(yArr[0]) - y
  // With columns counted from 1, the number of the last one is the index of the column after it,
  // so columns 2 to 3 reach from start(1) to start(3).
  const width = columns.start(xArr[1]) - x - left
  const height = rows.start(yArr[1] + 1) - y - top
  context.fillStyle = config.SELECT_AREA_COLOR
  context.fillRect(left, top, width, height)
  context.strokeStyle = config.SELECT_BORDER_COLOR
  context.lineWidth = 2
  if (isCopied) context.setLineDash([6, 4])
  // The outline spreads 1 to each side of its path, so it covers left - 1 to left + width: from
  // the grid line before the area to the one that ends it.
  context.strokeRect(left, top, width - 1, height - 1)
  context.setLineDash([])
}

const drawHeaders = (context: CanvasRenderingContext2D, frame: Frame, selected: SelectedArea | undefined) => {
  const { config, rows, columns, titles, indexWidth, width, height, x, y } = frame
  const headerHeight = config.HEADER_HEIGHT
  const fontSize = Number.parseFloat(/([\d.]+)px/.exec(config.HEADER_FONT)?.[1] ?? '12')
  context.fillStyle = config.HEADER_BG_COLOR
  context.fillRect(0, 0, width, headerHeight)
  context.fillRect(0, 0, indexWidth, height)
  context.font = config.HEADER_FONT
  context.textAlign = 'center'
  context.textBaseline = 'middle'

  const drawHeader = (
    text: string,
    left: number,
    top: number,
    boxWidth: number,
    boxHeight: number,
    isSelected: boolean,
  ) => {
    if (isSelected) {
      context.fillStyle = config.SELECT_ROW_COL_BG_COLOR
      context.fillRect(left, top, boxWidth, boxHeight)
    }
    context.fillStyle = config.BORDER_COLOR
    context.fillRect(Math.round(left + boxWidth) - 1, top, 1, boxHeight)
    context.fillRect(left, Math.round(top + boxHeight) - 1, boxWidth, 1)
    // A header without text has its fill and lines by now, so rows too low for a number still look
    // like rows.
    if (!text) return
    context.fillStyle = config.HEADER_TEXT_COLOR
    context.fillText(text, left + boxWidth / 2, top + boxHeight / 2, boxWidth)
  }

  context.save()
  context.beginPath()
  context.rect(indexWidth, 0, width - indexWidth, headerHeight)
  context.clip()
  for (let column = frame.firstColumn; column <= frame.lastColumn; column++) {
    const size = columns.size(column)
    const isSelected = selected !== undefined && column + 1 >= selected.xArr[0] && column + 1 <= selected.xArr[1]
    if (size)
      drawHeader(titles[column] ?? '', indexWidth + columns.start(column) - x, 0, size, headerHeight, isSelected)
  }
  context.restore()

  context.save()
  context.beginPath()
  context.rect(0, headerHeight, indexWidth, height - headerHeight)
  context.clip()
  let lastText = Number.NEGATIVE_INFINITY
  for (let row = frame.firstRow; row <= frame.lastRow; row++) {
    const size = rows.size(row)
    if (!size) continue
    const top = headerHeight + rows.start(row) - y
    // Texts have to be a font size apart, from middle to middle. With a size of 12 and rows 5
    // high, the middles lie at 2.5, 7.5, 12.5 and 17.5, so only every third row gets its text.
    const hasRoom = top + size / 2 - lastText >= fontSize
    const isSelected = selected !== undefined && row >= selected.yArr[0] && row <= selected.yArr[1]
    const text = hasRoom ? config.BODY_CELL_FORMATTER_METHOD({ rowIndex: row, colIndex: 0 }) : ''
    if (text) lastText = top + size / 2
    drawHeader(text, 0, top, indexWidth, size, isSelected)
  }
  context.restore()

  context.fillStyle = config.HEADER_BG_COLOR
  context.fillRect(0, 0, indexWidth, headerHeight)
  context.fillStyle = config.BORDER_COLOR
  context.fillRect(indexWidth - 1, 0, 1, headerHeight)
  context.fillRect(0, headerHeight - 1, indexWidth, 1)
}

export const paintFrame = (
  context: CanvasRenderingContext2D,
  frame: Frame,
  cells: readonly DrawnCell[],
  selected: SelectedArea | undefined,
) => {
  const { config, indexWidth, width, height } = frame
  context.fillStyle = config.BODY_BG_COLOR
  context.fillRect(0, 0, width, height)
  // The clip keeps cells out of the headers, and the shift puts 0, 0 at the top left of the body.
  // Both must be gone before the headers are drawn, which are placed from the corner of the whole
  // frame.
  context.save()
  context.beginPath()
  context.rect(indexWidth, config.HEADER_HEIGHT, width - indexWidth, height - config.HEADER_HEIGHT)
  context.clip()
  context.translate(indexWidth, config.HEADER_HEIGHT)
  if (config.ENABLE_GRID_LINES) drawGridLines(context, frame, width - indexWidth, height - config.HEADER_HEIGHT)
  drawCells(context, frame, cells)
  if (selected) drawSelection(context, frame, selected)
  context.restore()
  drawHeaders(context, frame, selected)
}
