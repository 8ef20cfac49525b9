// The cells in view, in strips: pieces of a row that are worked out and filled once and then only move. A frame that
// scrolls by three rows makes three new rows of strips, however many cells are in view.
import type { CellContent, GridCellLook, GridSpan } from './config'
import { type Box, boxOf, type Frame } from './frame'

/** Columns in a strip. */
const stripLength = 16

/** More strips than a row ever has. */
const maxStrips = 2048

/** Rows come into the page in groups, so that most frames only move what is there. */
const groupLength = 8

/**
 * Milliseconds of a frame in which strips are worked out, while the grid scrolls and while it stands still; the web view
 * takes about as long again to show them. What is left comes with the next frames, so that no screen of thousands of
 * cells holds up a finger.
 */
const buildTime = { scrolling: 8, still: 32 }

/** Beyond this distance from the layer's origin places are no longer exact. */
const maxDistance = 1_000_000

export interface DrawnCell {
  box: Box
  look: GridCellLook
  /** No grid lines run through it: a merged block, or what a long text reaches over. */
  isWhole: boolean
}

interface Strip {
  row: number
  /** Where its first cell lies, and how far its last one reaches. */
  box: Box
  /** Cells with a background or lines. */
  drawn: DrawnCell[]
  /** The merged blocks that pass through the strip. */
  spans: GridSpan[]
  element?: HTMLElement
  /** It has to be worked out anew, and shows until then what it did. */
  isStale?: boolean
}

interface MergedBlock {
  drawn: DrawnCell
  element?: HTMLElement
  isStale?: boolean
}

const isSameBox = (one: Box, other: Box) =>
  one.left === other.left && one.top === other.top && one.width === other.width && one.height === other.height

const single = (row: number, col: number): GridSpan => ({ row, col, rowspan: 1, colspan: 1 })

export const createStrips = (viewport: HTMLElement) => {
  const page = viewport.ownerDocument
  const clip = page.createElement('div')
  clip.style.cssText = 'position:absolute;overflow:hidden;pointer-events:none'
  const layer = page.createElement('div')
  layer.style.cssText = 'position:absolute;left:0;top:0;width:0;height:0;will-change:transform'
  clip.appendChild(layer)
  viewport.appendChild(clip)

  const strips = new Map<number, Strip>()
  const blocks = new Map<GridSpan, MergedBlock>()
  let origin = { x: 0, y: 0 }
  /** What was at the top left of the last drawing. */
  let place = origin

  /** An element of its own for painting, so that what is in it isn't painted again while the grid scrolls. */
  const createPiece = ({ left, top, width, height }: Box) => {
    const piece = page.createElement('div')
    piece.className = 'excel-strip'
    piece.style.cssText = `left:${left - origin.x}px;top:${top - origin.y}px;width:${width}px;height:${height}px;line-height:${height}px`
    return piece
  }
  const addCell = (piece: HTMLElement, content: CellContent, left: number, width: number) => {
    const cell = page.createElement('div')
    cell.style.cssText = `width:${width}px;margin-left:${left}px`
    content.fill(cell)
    piece.appendChild(cell)
  }

  const stripBox = (frame: Frame, row: number, firstColumn: number) =>
    boxOf(frame, { row, col: firstColumn + 1, rowspan: 1, colspan: stripLength })
  const buildStrip = (frame: Frame, row: number, firstColumn: number): Strip => {
    const { config, columns } = frame
    const box = stripBox(frame, row, firstColumn)
    const drawn: DrawnCell[] = []
    const spans: GridSpan[] = []
    const end = Math.min(firstColumn + stripLength, columns.count)
    const contents: { content: CellContent; left: number; right: number }[] = []
    for (let column = firstColumn; column < end; column++) {
      if (!columns.size(column)) continue
      const cell = { rowIndex: row, colIndex: column + 1 }
      const span = config.SPAN_METHOD(cell)
      if (span) {
        if (!spans.includes(span)) spans.push(span)
        continue
      }
      const look = config.BODY_CELL_STYLE_METHOD(cell)
      if (look) drawn.push({ box: boxOf(frame, single(row, column + 1)), look, isWhole: false })
      const content = config.BODY_CELL_RENDER_METHOD(cell)
      if (!content) continue
      const { left: spillLeft = 0, right: spillRight = 0 } = content.spill ?? {}
      const [left, right] = [columns.start(column) - spillLeft, columns.start(column + 1) + spillRight]
      contents.push({ content, left, right })
      if (content.hidesLines) drawn.push({ box: { ...box, left, width: right - left }, look: {}, isWhole: true })
    }
    if (!contents.length) return { row, box, drawn, spans }
    // The piece shows nothing outside its box, so that reaches as far as its texts.
    const left = Math.min(box.left, contents[0].left)
    const right = Math.max(box.left + box.width, contents[contents.length - 1].right)
    const element = createPiece({ ...box, left, width: right - left })
    let filledTo = left
    for (const cell of contents) {
      addCell(element, cell.content, cell.left - filledTo, cell.right - cell.left)
      filledTo = cell.right
    }
    return { row, box, drawn, spans, element }
  }
  const buildBlock = (frame: Frame, span: GridSpan): MergedBlock => {
    const box = boxOf(frame, span)
    const cell = { rowIndex: span.row, colIndex: span.col }
    const look = frame.config.BODY_CELL_STYLE_METHOD(cell) ?? {}
    const content = frame.config.BODY_CELL_RENDER_METHOD(cell)
    const element = content && createPiece(box)
    if (element) addCell(element, content, 0, box.width)
    return { drawn: { box, look, isWhole: true }, element }
  }

  const clear = () => {
    strips.clear()
    blocks.clear()
    layer.replaceChildren()
  }
  /** Lets go of what is no longer in view. */
  const keepOnly = <Key, Part extends { element?: HTMLElement }>(parts: Map<Key, Part>, seen: ReadonlySet<Key>) => {
    for (const [key, { element }] of parts) {
      if (seen.has(key)) continue
      element?.remove()
      parts.delete(key)
    }
  }

  return {
    clear,
    /** Has these rows worked out anew with the next drawings; until then the page keeps what it shows. */
    invalidate(firstRow = 0, endRow = Number.POSITIVE_INFINITY) {
      for (const strip of strips.values()) strip.isStale ||= strip.row >= firstRow && strip.row < endRow
      // The text of a merged block comes from its first row, which may lie far above the view.
      for (const [{ row, rowspan }, block] of blocks) block.isStale ||= row < endRow && row + rowspan > firstRow
    },
    /**
     * Brings the elements of the visible cells up to date, as far as a frame's time allows. Answers all cells that the
     * canvas has to draw, and whether some are still missing.
     */
    update(frame: Frame): { drawn: DrawnCell[]; isComplete: boolean } {
      const { config, rows, x, y, width, height, indexWidth } = frame
      const isScrolling = x !== place.x || y !== place.y
      const deadline = performance.now() + (isScrolling ? buildTime.scrolling : buildTime.still)
      place = { x, y }
      clip.style.left = `${indexWidth}px`
      clip.style.top = `${config.HEADER_HEIGHT}px`
      clip.style.width = `${Math.max(0, width - indexWidth)}px`
      clip.style.height = `${Math.max(0, height - config.HEADER_HEIGHT)}px`
      const isFar = Math.abs(x - origin.x) > maxDistance || Math.abs(y - origin.y) > maxDistance
      if (isFar) {
        origin = { x: Math.round(x), y: Math.round(y) }
        clear()
      }
      const firstRow = frame.firstRow - (frame.firstRow % groupLength)
      const endRow = Math.min(rows.count, frame.lastRow - (frame.lastRow % groupLength) + groupLength)
      // One strip more on the left: a text that begins there may reach into the view.
      const firstColumn = Math.max(0, (Math.floor(frame.firstColumn / stripLength) - 1) * stripLength)
      const seenStrips = new Set<number>()
      const seenSpans = new Set<GridSpan>()
      const seenBlocks = new Set<GridSpan>()
      const added = page.createDocumentFragment()
      const drawn: DrawnCell[] = []
      const drawnBlocks: DrawnCell[] = []
      let isComplete = true
      /** The part that is to be seen now: as it was, built, or nothing while there is no time for it. */
      const bring = <Key, Part extends { element?: HTMLElement; isStale?: boolean }>(
        parts: Map<Key, Part>,
        key: Key,
        build: () => Part,
        isInPlace: (part: Part) => boolean,
      ) => {
        const known = parts.get(key)
        if (known && !known.isStale) return known
        if (performance.now() > deadline) {
          isComplete = false
          return known && isInPlace(known) ? known : undefined
        }
        known?.element?.remove()
        const part = build()
        parts.set(key, part)
        if (part.element) added.appendChild(part.element)
        return part
      }
      const bringBlock = (span: GridSpan) => {
        if (seenSpans.has(span)) return
        seenSpans.add(span)
        const block = bring(
          blocks,
          span,
          () => buildBlock(frame, span),
          ({ drawn: { box } }) => isSameBox(box, boxOf(frame, span)),
        )
        if (!block) return
        seenBlocks.add(span)
        drawnBlocks.push(block.drawn)
      }
      for (let row = firstRow; row < endRow; row++) {
        if (!rows.size(row)) continue
        for (let column = firstColumn; column <= frame.lastColumn; column += stripLength) {
          const key = row * maxStrips + column / stripLength
          const strip = bring(
            strips,
            key,
            () => buildStrip(frame, row, column),
            ({ box }) => isSameBox(box, stripBox(frame, row, column)),
          )
          if (!strip) continue
          seenStrips.add(key)
          for (const cell of strip.drawn) drawn.push(cell)
          // Headings are often merged: they come with their rows.
          strip.spans.forEach(bringBlock)
        }
      }
      keepOnly(strips, seenStrips)
      keepOnly(blocks, seenBlocks)
      layer.appendChild(added)
      layer.style.transform = `translate(${origin.x - x}px, ${origin.y - y}px)`
      return { drawn: drawn.concat(drawnBlocks), isComplete }
    },
  }
}
