/** Rows or columns one after another: where each begins, and which one lies at a position. */
export interface Axis {
  count: number
  total: number
  start(index: number): number
  size(index: number): number
  /** The one at a position, the nearest where there is none. Hidden ones are passed over. */
  at(position: number): number
}

/**
 * Adds the sizes up once, so that a million rows cost a few milliseconds and every later question next to nothing. Sizes
 * may be fractions; starts are whole pixels, and no rounding adds up.
 */
export const createAxis = (count: number, sizeOf: (index: number) => number): Axis => {
  const starts = new Float64Array(count + 1)
  for (let index = 0; index < count; index++) starts[index + 1] = starts[index] + sizeOf(index)
  const total = starts[count]
  const limit = (index: number) => Math.min(Math.max(index, 0), count)
  return {
    count,
    total: Math.round(total),
    start: index => Math.round(starts[limit(index)]),
    size: index => Math.round(starts[limit(index + 1)]) - Math.round(starts[limit(index)]),
    at(position) {
      const wanted = Math.min(Math.max(position, 0), total - 0.5)
      let low = 0
      let high = count - 1
      while (low < high) {
        const middle = (low + high + 1) >> 1
        if (starts[middle] <= wanted) low = middle
        else high = middle - 1
      }
      return Math.max(0, low)
    },
  }
}
