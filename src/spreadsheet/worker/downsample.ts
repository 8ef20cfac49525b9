// Chooses the points of a long series that keep its shape: extremes, breaks and both ends. The answers are positions.

const allPositions = (length: number) => Array.from({ length }, (_, index) => index)

/** The ends, and the smallest and largest value of each of equal stretches between them. */
const downsampleMinMax = (values: readonly number[], target: number): number[] => {
  const count = values.length
  const limit = Math.max(2, Math.floor(target))
  if (count <= limit) return allPositions(count)
  if (limit < 4) return [0, count - 1]
  const buckets = Math.max(1, Math.floor((limit - 2) / 2))
  const width = (count - 2) / buckets
  const kept = new Set([0])
  for (let bucket = 0; bucket < buckets; bucket++) {
    const end = Math.min(count - 1, Math.ceil(1 + (bucket + 1) * width))
    let lowest = -1
    let highest = -1
    for (let at = Math.max(1, Math.floor(1 + bucket * width)); at < end; at++) {
      const value = values[at]
      if (!Number.isFinite(value)) continue
      if (lowest < 0 || value < values[lowest]) lowest = at
      if (highest < 0 || value > values[highest]) highest = at
    }
    if (lowest < 0) continue
    kept.add(Math.min(lowest, highest)).add(Math.max(lowest, highest))
  }
  return [...kept.add(count - 1)]
}

/** The same for a series with missing values: wherever it breaks, one gap stays. Lines cross the blanks in `spanned`. */
export const downsampleWithGaps = (
  values: readonly number[],
  target: number,
  spanned: readonly number[] = [],
): number[] => {
  const count = values.length
  const limit = Number.isFinite(target) ? Math.max(2, Math.floor(target)) : 2
  if (count <= limit) return allPositions(count)
  if (values.every(Number.isFinite)) return downsampleMinMax(values, limit)
  const bridged = new Set(spanned)
  const isBlank = (at: number) => !Number.isFinite(values[at])
  const isGap = (at: number) => isBlank(at) && !bridged.has(at)
  /** The first gap between two positions, else the first blank that is crossed. */
  const findBreak = (from: number, to: number) => {
    let blank = -1
    for (let at = from + 1; at < to; at++) {
      if (isGap(at)) return at
      if (blank < 0 && isBlank(at)) blank = at
    }
    return blank
  }
  if (limit === 2) {
    const gap = findBreak(0, count - 1)
    return gap > 0 && isGap(gap) ? [0, gap] : [0, count - 1]
  }
  const base = downsampleMinMax(values, Math.max(2, Math.floor((limit + 1) / 2)))
  return base.flatMap((position, index) => {
    const previous = base[index - 1]
    if (previous === undefined || isGap(previous) || isGap(position)) return [position]
    const between = findBreak(previous, position)
    return between < 0 ? [position] : [between, position]
  })
}
