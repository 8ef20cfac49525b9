/*
 * Checks the pixel sizes that measurePicture works out for a square slide, with a screen ratio of
 * 3 where a case names none.
 */
import { expect, test } from 'vitest'
import { makeModel } from '../test-model'
import { type DrawOptions, measurePicture } from './slide-picture'

const measure = (options: DrawOptions, side = 960) =>
  measurePicture(makeModel({ size: { width: side, height: side } }), 0, options, 3)

test('a picture has up to 64 megapixels and 32,768 on a side', () => {
  expect(measure({ scale: null })).toMatchObject({ width: 2880, scale: 1, pixelRatio: 3 })
  expect(measure({ scale: 0.75, pixelRatio: 1 }, 337)).toMatchObject({ width: 253, logicalWidth: 337 })
  expect(measure({ pixelRatio: 1 }, 8192)).toMatchObject({ width: 8192, height: 8192 })
  // The first scale makes a side of 8,193 pixels, one more than the 8,192 whose square is exactly
  // the limit, so the area alone is too large.
  for (const scale of [8193 / 8192, 5, Number.MAX_VALUE]) {
    expect(() => measure({ scale, pixelRatio: 1 }, 8192)).toThrowError(/64-megapixel/)
  }
  for (const scale of [0, -1, Number.NaN, Number.POSITIVE_INFINITY]) {
    expect(() => measure({ scale })).toThrowError(/finite and positive/)
  }
})
