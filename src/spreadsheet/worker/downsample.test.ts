/*
 * Checks the thinning of long series on a wave of 10,000 points with one spike: the answers are
 * ascending positions that stay within the target and keep ends, peak and gaps.
 */
import { expect, test } from 'vitest'
import { downsampleWithGaps } from './downsample'

const wave = Array.from({ length: 10_000 }, (_, index) => Math.sin(index / 50) + (index === 7777 ? 5 : 0))

test('a long series keeps its ends, its peak and every gap', () => {
  const kept = downsampleWithGaps(wave, 4096)
  expect(kept.length).toBeLessThanOrEqual(4096)
  expect([kept[0], kept[kept.length - 1], kept.includes(7777)]).toEqual([0, 9999, true])
  const broken = wave.map((value, index) => (index >= 5000 && index < 5100 ? Number.NaN : value))
  const withGap = downsampleWithGaps(broken, 200)
  expect(withGap.length).toBeLessThanOrEqual(200)
  expect(withGap.filter(index => Number.isNaN(broken[index]))).toHaveLength(1)
  expect([...withGap].sort((a, b) => a - b)).toEqual(withGap)
})

test('small targets and short series', () => {
  expect(downsampleWithGaps([1, 2, 3], 4096)).toEqual([0, 1, 2])
  expect(downsampleWithGaps(wave, 3)).toEqual([0, 9999])
  expect(downsampleWithGaps([1, Number.NaN, 2, 3], 2)).toEqual([0, 1])
  // Position 1 is blank but spanned, so the line crosses it and the last position is kept; without
  // the span the gap takes that place.
  expect(downsampleWithGaps([1, Number.NaN, 2, 3], 2, [1])).toEqual([0, 3])
})
