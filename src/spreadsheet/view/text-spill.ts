// A text that is too long for its cell goes on over its empty neighbours.

/** How far a text may reach in each direction. */
const spillReach = 32

interface SpillSettings {
  /** Width that the text needs. */
  needed: number
  width: number
  align: 'left' | 'center' | 'right'
  /** Width of a neighbour, that many columns to the right (or left, below 0); nothing when it isn't free. */
  freeWidth(offset: number): number | undefined
}

const roomBeside = (direction: 1 | -1, needed: number, freeWidth: SpillSettings['freeWidth']) => {
  let room = 0
  for (let step = 1; step <= spillReach && room < needed; step++) {
    const width = freeWidth(direction * step)
    if (width === undefined) break
    room += width
  }
  return Math.min(room, needed)
}

/** Pixels by which a text reaches over its neighbours; nothing when it stays inside its cell. */
export const measureSpill = ({ needed, width, align, freeWidth }: SpillSettings) => {
  const excess = needed - width
  if (!(width > 0) || excess <= 0) return undefined
  const share = align === 'center' ? excess / 2 : excess
  const left = align === 'left' ? 0 : roomBeside(-1, share, freeWidth)
  const right = align === 'right' ? 0 : roomBeside(1, share, freeWidth)
  return left + right > 0 ? { left, right } : undefined
}

/** Numbers are cut off rather than spread, so that no two of them run together. */
export const isPlainNumber = (text: string) => /^[+-]?(?:\d{1,3}(?:,\d{3})+|\d+)?(?:\.\d+)?%?$/.test(text.trim())
