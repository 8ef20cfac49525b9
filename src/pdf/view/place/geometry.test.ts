/*
 * Pins down by example the limits and rounding of scales and angles, and how a box becomes
 * fractions of its page.
 */
import { expect, test } from 'vitest'
import type { PdfBox } from '../../../viewer'
import { normalizePdfBox, rotatePageRect } from '../controls/box-geometry'
import { clampPdfScale, displayedRotation, normalizePdfRotation } from './geometry'

test('scales stay within the limits, angles are quarter turns', () => {
  expect([0.1, 0.25, 1.234, 3.05].map(clampPdfScale)).toEqual([0.2, 0.25, 1.23, 3])
  // 44 / 90 rounds to no turn, 45 / 90 is exactly half and rounds up to one; -90 wraps round to
  // three turns, and 'x' falls back to 0.
  expect([-90, 44, 45, 135, 360, 450, 'x', undefined].map(normalizePdfRotation)).toEqual([270, 0, 90, 180, 0, 90, 0, 0])
  expect(displayedRotation(270, 180)).toBe(90)
})

const letter = { x: 0, y: 0, width: 612, height: 792 }
/**
 * Turns fractions into percent with two decimals: 72 / 612 becomes 11.76. The numbers come in the
 * order of the object's properties.
 */
const rounded = (rect: object | undefined) =>
  rect && Object.values(rect).map(value => Math.round((value as number) * 10_000) / 100)

test.each<[string, Partial<PdfBox>, number[] | undefined]>([
  ['points from the bottom', { x: 72, y: 720, width: 144, height: 36 }, [11.76, 4.55, 23.53, 4.55]],
  ['percent over the edge', { unit: 'percent', x: 90, y: 10, width: 20, height: 5 }, [90, 10, 10, 5]],
  [
    'pixels of a picture',
    { unit: 'pixel', sourceWidth: 200, sourceHeight: 100, x: 50, y: 50, width: 100, height: 25 },
    [25, 50, 50, 25],
  ],
  ['pixels of an unknown picture', { unit: 'pixel', x: 0, y: 0, width: 10, height: 10 }, undefined],
  ['no width', { x: 0, y: 0, width: 0, height: 10 }, undefined],
  ['a place off the page', { unit: 'percent', x: 120, y: 0, width: 10, height: 10 }, undefined],
])('a box in %s', (_what, box, expected) => {
  expect(rounded(normalizePdfBox(box as PdfBox, letter))).toEqual(expected)
})

test('a box turns with its page', () => {
  const topLeft = { x: 0, y: 0, width: 0.25, height: 0.125 }
  // At 90 degrees width and height swap and the box lands at the top right, so x is 1 - 0.125 =
  // 0.875.
  expect([90, 180, 270].map(angle => Object.values(rotatePageRect(topLeft, angle)))).toEqual([
    [0.875, 0, 0.125, 0.25],
    [0.75, 0.875, 0.25, 0.125],
    [0, 0.75, 0.125, 0.25],
  ])
})
