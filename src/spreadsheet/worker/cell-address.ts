// Places on a sheet, and how people write them.

export const maxRows = 1048576
export const maxColumns = 16384

export interface CellRange {
  s: { r: number; c: number }
  e: { r: number; c: number }
}

/** "A" for 0, "Z" for 25, "AA" for 26. */
export const columnLetters = (column: number): string =>
  (column >= 26 ? columnLetters(Math.floor(column / 26) - 1) : '') + String.fromCharCode(65 + (column % 26))

/** The column that letters name, from 0. */
export const columnIndex = (letters: string) => {
  let column = 0
  for (let at = 0; at < letters.length; at++) column = column * 26 + (letters.charCodeAt(at) & 31)
  return column - 1
}

/** A cell's place, from 0; nothing for what is no address on a sheet. */
export const parseCellAddress = (text: string) => {
  const match = /^\$?([a-z]{1,3})\$?(\d{1,7})$/i.exec(text)
  if (!match) return undefined
  const [row, col] = [Number(match[2]) - 1, columnIndex(match[1])]
  return row >= 0 && row < maxRows && col < maxColumns ? { row, col } : undefined
}

/** A range as it stands, its end possibly before its start; nothing for what is no range. */
export const parseCellRange = (text: string): CellRange | undefined => {
  const [first, last = first, ...more] = text.split(':')
  const start = parseCellAddress(first!)
  const end = parseCellAddress(last!)
  if (!start || !end || more.length) return undefined
  return { s: { r: start.row, c: start.col }, e: { r: end.row, c: end.col } }
}

export const formatCellRange = ({ s, e }: CellRange) =>
  `${columnLetters(s.c)}${s.r + 1}:${columnLetters(e.c)}${e.r + 1}`
