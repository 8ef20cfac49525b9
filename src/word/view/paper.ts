// Finds where a page that has outgrown its paper goes on on the next sheet, and cuts copies of it there.

import { findLines, findTextBelow, type TextPlace } from './text-lines'

export interface Paper {
  width: number
  height: number
  /** Margins that stay free of text. */
  top: number
  bottom: number
  /** How much larger it is than the page on screen at its real size; by default 1. */
  scale?: number
}

/** What one sheet of paper takes of a page. Lengths are those of the page at its real size, from its upper edge. */
export interface Sheet {
  top: number
  bottom: number
  /** The child numbers that lead from the page down to what begins the sheet; the first sheet begins the page. */
  start?: number[]
  /** Where the text of that element is cut, when the sheet begins within it. */
  text?: TextPlace
  /** Column widths of the table that is cut there, which would get others in pieces. */
  columns?: number[]
}

/** Something that stays on one sheet, with all that is anchored to it. */
interface Block {
  top: number
  bottom: number
  start: number[]
  table?: HTMLTableElement
  /** A line of an element's text, from this height in the window on. */
  line?: { element: Element; top: number }
  /** Stays on the sheet of the one after it. */
  isKept: boolean
}

/** How much larger a page shows than it is. */
const scaleOf = (page: HTMLElement) => {
  const view = page.ownerDocument.defaultView as Window & typeof globalThis
  return new view.DOMMatrix(view.getComputedStyle(page).transform).a || 1
}

/** Measures elements of a page, or places in the window, at the page's real size, whatever zoom it shows. */
const createRuler = (page: HTMLElement) => {
  const scale = scaleOf(page)
  const start = page.getBoundingClientRect().top
  return (measured: Element | { top: number; bottom: number }) => {
    const { top, bottom } = 'nodeType' in measured ? measured.getBoundingClientRect() : measured
    return { top: (top - start) / scale, bottom: (bottom - start) / scale }
  }
}

type Ruler = ReturnType<typeof createRuler>

const isBlock = (element: Element) => /^(?:block|flow-root|list-item|table)$/.test(getComputedStyle(element).display)

/** Whether an element holds nothing but blocks, so that it may be cut between them. */
const holdsBlocks = (element: Element) =>
  element.childElementCount > 0 &&
  [...element.childNodes].every(node => (node.nodeType === 1 ? isBlock(node as Element) : !node.nodeValue?.trim()))

const collectBlocks = (page: HTMLElement, texts: Element[], measure: Ruler, tall: number) => {
  const blocks: Block[] = []
  /** Where the objects begin that are anchored to the next block. */
  let anchored: number[] | undefined
  /** How far down the objects reach that text flows around. */
  let floating = 0

  const add = (element: Element, path: number[], table?: HTMLTableElement) => {
    const { top, bottom } = measure(element)
    const last = blocks[blocks.length - 1]
    if (last && floating > top + 1) last.isKept = true
    const isKept = /^avoid/.test(getComputedStyle(element).breakAfter)
    blocks.push({ top, bottom, isKept, start: anchored ?? path, ...(table && !anchored && { table }) })
    anchored = undefined
  }

  const addRows = (table: HTMLTableElement, path: number[]) => {
    // Title and head stay with the first row, and the foot with the last one.
    add(table, path)
    const { bottom } = blocks[blocks.length - 1]
    let covered = 1
    for (const [part, group] of [...table.tBodies].entries()) {
      for (const [index, row] of [...group.children].entries()) {
        if (covered <= 0) add(row, [...path, part, index], table)
        else Object.assign(blocks[blocks.length - 1], { bottom: measure(row).bottom })
        covered = Math.max(covered, ...[...(row as HTMLTableRowElement).cells].map(({ rowSpan }) => rowSpan)) - 1
      }
    }
    Object.assign(blocks[blocks.length - 1], { bottom })
  }

  const addLines = (element: Element, path: number[]) => {
    const [first, ...lines] = findLines(element)
    add(element, path)
    if (!first || !lines.length) return
    Object.assign(blocks[blocks.length - 1], { bottom: measure(first).bottom })
    const height = Number.parseFloat(getComputedStyle(element).lineHeight) || 0
    for (const line of lines) {
      const { top, bottom } = measure(line)
      // Lines may be higher than their letters, which stand in the middle.
      const room = Math.max(0, height - bottom + top) / 2
      blocks.push({
        top: top - room,
        bottom: bottom + room,
        isKept: false,
        start: path,
        line: { element, top: line.top },
      })
    }
  }

  const isTall = (element: Element) => {
    const { top, bottom } = measure(element)
    return bottom - top > tall
  }
  const collect = (container: Element, path: number[]) => {
    for (const [index, element] of [...container.children].entries()) {
      const way = [...path, index]
      const { position, float } = getComputedStyle(element)
      if (position === 'absolute' || float !== 'none') {
        anchored ??= way
        if (float !== 'none') floating = Math.max(floating, measure(element).bottom)
      } else if (element.localName === 'table') addRows(element as HTMLTableElement, way)
      else if (!isTall(element)) add(element, way)
      else if (holdsBlocks(element)) collect(element, way)
      else addLines(element, way)
    }
  }
  for (const text of texts) {
    const path = text === page ? [] : [[...page.children].indexOf(text)]
    // Columns are balanced as a whole.
    if (getComputedStyle(text).columnCount !== 'auto') add(text, path)
    else collect(text, path)
  }
  return blocks
}

/** Letters on paper can be a little wider than on screen, where a column may be just as wide as its text. */
const spareRoom = 1

/** Tables with more are left to the web view, which gives each piece the widths that its own cells need. */
const mostColumns = 1000

/** The widths of a table's columns, as its cells show them; a row need not have a cell for each column. */
const measureColumns = (table: HTMLTableElement, scale: number) => {
  const { borderCollapse, borderSpacing, direction } = getComputedStyle(table)
  const gap = borderCollapse === 'collapse' ? 0 : Number.parseFloat(borderSpacing)
  /** Where each column begins, and the last one ends, counted from left to right or from right to left. */
  const edges: number[] = []
  /** How many rows the cells of those above still reach down, for each column. */
  const taken: number[] = []
  for (const { cells } of table.rows) {
    let column = 0
    for (const cell of cells) {
      while (taken[column] > 0) column++
      const { left, right, width } = cell.getBoundingClientRect()
      const start = (direction === 'rtl' ? -right : left) / scale
      edges[column] ??= start
      for (let end = column + cell.colSpan; column < end; column++) taken[column] = cell.rowSpan
      edges[column] ??= start + width / scale + gap
      if (column > mostColumns) return undefined
    }
    for (const index of taken.keys()) taken[index]--
  }
  // The last one ends where the table does, though a title may reach over more columns than there are.
  const end = edges[edges.length - 1]
  edges.length = edges.findIndex(edge => edge > end - 1) + 1
  // Columns that no cell tells apart share their room.
  for (let index = 1; index < edges.length; index++) {
    edges[index] ??= (edges[index - 1] + edges.slice(index).find(edge => edge !== undefined)!) / 2
  }
  return edges.slice(1).map((edge, index) => edge - edges[index] - gap + spareRoom)
}

/** The sheets of paper that a page takes; `texts` are the parts of it that may be cut, or the page itself. */
export const findSheets = (page: HTMLElement, texts: Element[], paper: Paper): Sheet[] => {
  const measure = createRuler(page)
  const end = measure(page).bottom
  const sheets: Sheet[] = [{ top: 0, bottom: end }]
  if (end <= paper.height + 1) return sheets

  const blocks = collectBlocks(page, texts, measure, (paper.height - paper.top - paper.bottom) / 3)
  let first = 0
  for (;;) {
    const sheet = sheets[sheets.length - 1]
    const margin = sheet.start ? paper.top : 0
    // What follows the text has to find room on the last sheet too.
    if (end - sheet.top + margin <= paper.height + 1) return sheets
    const edge = sheet.top + paper.height - paper.bottom - margin
    let next = 0
    let leftApart = 0
    for (let index = first + 1; index < blocks.length; index++) {
      const { bottom, isKept } = blocks[index - 1]
      // A block that is higher than the paper still takes a sheet.
      if (leftApart && bottom > edge + 1) break
      leftApart = index
      if (!isKept) next = index
    }
    next ||= leftApart
    if (!next) return sheets
    const { top, start, table, line } = blocks[next]
    sheet.bottom = top
    sheets.push({
      top,
      bottom: end,
      start,
      ...(table && { columns: table === blocks[first].table ? sheet.columns : measureColumns(table, scaleOf(page)) }),
      ...(line && { text: findTextBelow(line.element, line.top) }),
    })
    first = next
  }
}

const setColumns = (table: HTMLElement, columns: number[]) => {
  const group = table.ownerDocument.createElement('colgroup')
  for (const width of columns) group.appendChild(table.ownerDocument.createElement('col')).style.width = `${width}px`
  for (const old of table.querySelectorAll(':scope > colgroup')) old.remove()
  table.prepend(group)
  for (const cell of table.querySelectorAll<HTMLTableCellElement>(':scope > * > tr > [colspan]')) {
    cell.colSpan = Math.min(cell.colSpan, columns.length)
  }
  Object.assign(table.style, { tableLayout: 'fixed', width: `${columns.reduce((sum, width) => sum + width, 0)}px` })
}

/** In tables, only what holds rows counts: their columns come and go. */
const childAt = (element: Element, index: number) =>
  (element.localName === 'table' ? (element as HTMLTableElement).tBodies : element.children)[index]

/** Takes out of a copy of a page what stands on a sheet and all after it. */
export const takeFrom = (page: HTMLElement, { start = [], text, columns }: Sheet) => {
  const range = page.ownerDocument.createRange()
  const way: Element[] = []
  for (const index of start) way.push(childAt(way[way.length - 1] ?? page, index))
  const first = way[way.length - 1]
  if (text)
    range.setStart(
      text.path.reduce<Node>((node, index) => node.childNodes[index], first),
      text.offset,
    )
  else range.setStartBefore(first)
  range.setEndAfter(page.lastChild!)
  const rest = range.extractContents()

  let element = rest.firstElementChild as HTMLElement | null
  for (const whole of way) {
    if (!element) break
    const isCut = whole !== first || text !== undefined
    // Where something goes on there is no gap.
    element.style.marginTop = '0'
    if (isCut) (whole as HTMLElement).style.marginBottom = '0'
    if (text && whole === first) element.style.textIndent = '0'
    const inner = element.firstElementChild as HTMLElement | null
    if (whole.localName === 'table' && columns && isCut) {
      for (const part of [whole as HTMLElement, element]) setColumns(part, columns)
    }
    element = inner
  }
  return rest
}
