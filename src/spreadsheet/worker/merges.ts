// Merged ranges as files have them are not always sound: ranges repeat, overlap or leave the sheet.
import { type CellRange, formatCellRange } from './cell-address'

const isInside = (range: CellRange, row: number, column: number) =>
  row >= range.s.r && row <= range.e.r && column >= range.s.c && column <= range.e.c

/**
 * The positions of merges that overlap one before them in the list, or repeat it. Goes down the rows with the merges
 * that are open there; as these never overlap, there are few of them.
 */
const findOverlaps = (merges: readonly CellRange[]) => {
  const overlapping = new Set<number>()
  const order = [...merges.keys()].sort((a, b) => merges[a].s.r - merges[b].s.r || a - b)
  let open: number[] = []
  for (const position of order) {
    const { s, e } = merges[position]
    const rivals = open.filter(
      other => merges[other].e.r >= s.r && merges[other].s.c <= e.c && merges[other].e.c >= s.c,
    )
    if (rivals.some(other => other < position)) {
      overlapping.add(position)
      continue
    }
    for (const other of rivals) overlapping.add(other)
    open = open.filter(other => merges[other].e.r >= s.r && !rivals.includes(other))
    open.push(position)
  }
  return overlapping
}

const isSound = ({ s, e }: CellRange) =>
  [s.r, s.c, e.r, e.c].every(Number.isInteger) && s.r >= 0 && s.c >= 0 && e.r >= s.r && e.c >= s.c

/**
 * Leaves the merges that can be drawn: the first of those that overlap, none without a sound range, and each clipped to
 * the sheet's range. `issue` names the first fault, if there was one.
 */
export const repairMerges = (merges: readonly CellRange[], range: CellRange | undefined) => {
  let issue: string | undefined
  const note = (message: string, merge: CellRange) => {
    issue ??= `${message} (${formatCellRange(merge)})`
  }
  const sound = merges.filter(merge => {
    if (!isSound(merge)) note('Merge range is invalid', merge)
    return isSound(merge)
  })
  const overlapping = findOverlaps(sound)
  const repaired = sound.flatMap((merge, position) => {
    if (overlapping.has(position)) {
      note('Merge ranges overlap', merge)
      return []
    }
    if (!range || (isInside(range, merge.s.r, merge.s.c) && isInside(range, merge.e.r, merge.e.c))) return [merge]
    note('Merge range exceeds worksheet range', merge)
    if (!isInside(range, merge.s.r, merge.s.c)) return []
    return [{ s: merge.s, e: { r: Math.min(merge.e.r, range.e.r), c: Math.min(merge.e.c, range.e.c) } }]
  })
  return { merges: repaired, issue }
}
