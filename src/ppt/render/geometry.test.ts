/*
 * Checks the outlines of shapes from three sides: paths scaled from a source box to a shape's
 * size, preset and published shapes with their adjust values, and paths flattened to corners.
 * Expected values are mostly exact strings, so number formatting and spacing count as well. One
 * sweep joins the parts by feeding the path data of presets to the flattener.
 */
import { expect, test } from 'vitest'
import { flattenPath } from './flat-path'
import { mapPathToBounds, presetGeometry } from './geometry'
import { publishedOutline, textInsets } from './published-shapes'

const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height })

test.each([
  ['M0 0 L10 10', box(0, 0, 10, 10), 'M 0 0 L 20 40'],
  ['M10,5h5v-5z', box(5, 5, 10, 10), 'M 10 0 h 10 v -20 z'],
  ['M0 0A5 5 30 0 1 10 10', box(0, 0, 10, 10), 'M 0 0 A 10 20 30 0 1 20 40'],
  ['M3 0', box(1, 0, 0, 10), 'M 2 0'],
  ['10 10 L5 5', box(0, 0, 1, 1), '10 10 L5 5'],
  ['M0 0Z5', box(0, 0, 1, 1), 'M0 0Z5'],
])('%s in its box becomes %s', (path, source, mapped) => {
  // In the second case the scales are 2 and 4: the absolute 10 becomes (10 - 5) * 2 = 10, while
  // the relative v-5 is only scaled, to -20. A box without width keeps scale 1, and data that
  // can't be followed come back unchanged.
  expect(mapPathToBounds(path, source, 20, 40)).toBe(mapped)
})

test.each([
  [4, {}, 'path', 'd="M50 0L100 25L50 50L0 25Z"'],
  [20, {}, 'path', 'd="M0 0L100 50"'],
  [2, { 327: 20_000 }, 'rect', 'width="100" height="50" rx="25"'],
  [999, {}, 'rect', 'width="100" height="50"'],
])('shape %i', (preset, properties, tag, attrs) => {
  // The adjust value 20000 is capped at 10800, so the radius is 50 * 10800 / 21600 = 25.
  const geometry = presetGeometry(preset, 100, 50, properties)
  expect(geometry).toMatchObject({ tag, attrs, supported: preset !== 999 })
  expect(geometry.open).toBe(preset === 20 || undefined)
})

test('every shape has sound outlines at any size', () => {
  for (let preset = 0; preset <= 202; preset++) {
    for (const [width, height] of [
      [100, 50],
      [0, 0],
    ]) {
      const { d, attrs } = presetGeometry(preset, width, height)
      const published = publishedOutline(preset, width, height, { 327: 4_294_900_000 }, 'fill="#000"', 'stroke="none"')
      // A shape without a published outline adds a bare "undefined" at the end; the pattern
      // objects to that word only when a quote follows, as inside an attribute.
      expect(attrs + published?.markup, String(preset)).not.toMatch(/NaN|Infinity|undefined[^"]*"/)
      // Rectangles and ellipses carry no path data to flatten.
      if (d) expect(flattenPath(d).length, String(preset)).toBeGreaterThan(0)
    }
  }
})

test('a callout points where its author dragged it, and an ellipse keeps its text inside', () => {
  const tip = publishedOutline(
    61,
    216,
    216,
    { 327: 4_294_967_296 - 10_800, 328: 21_600 },
    'fill="#fff"',
    'stroke="#000"',
  )
  // Negative adjust values are stored as unsigned 32-bit numbers: -10800 / 21600 * 216 = -108.
  expect(tip?.markup).toContain('L-108 216')
  // The arrow of this box is as wide as the box itself.
  const arrow = publishedOutline(79, 216, 216, { 327: 5400, 328: 0, 329: 3600, 330: 2700 }, '', '')
  expect(arrow?.markup).toContain('L0 36L108 0L216 36')
  const { left, top } = textInsets(3, 200, 100, {})
  // The inscribed rectangle of an ellipse leaves (1 - √½) / 2 of each side free: 29.3 of 200 and
  // 14.6 of 100.
  expect([left, top].map(Math.round)).toEqual([29, 15])
  expect(textInsets(1, 200, 100, {})).toEqual({ left: 0, top: 0, right: 0, bottom: 0 })
})

test('paths become corners: curves in 16 pieces, arcs in 16 for half a turn', () => {
  const shape = (path: string) =>
    flattenPath(path).map(({ points, closed }) => [points.length, closed, points[points.length - 1]])
  expect(shape('M0 0 L10 0 10 10 Z m5 5 l1 0')).toEqual([
    [3, true, [10, 10]],
    [2, false, [6, 5]],
  ])
  // One start point, four curves of 16 points and two lines make 67.
  expect(shape('M0 0 C1 0 2 1 2 2 S4 4 5 5 Q6 6 7 7 T9 9 H1 V1')).toEqual([[67, false, [1, 1]]])
  expect(shape('M0 0 A10 10 0 0 1 10 10')).toEqual([[9, false, [10, 10]]])
  const [{ points }] = flattenPath('M0 0 A10 10 0 0 1 20 0')
  // The ninth of 17 points is the middle of the half turn; y grows downwards, so the clockwise arc
  // passes above its ends.
  expect(points[8].map(Math.round)).toEqual([10, -10])
  for (const bad of ['0 0', 'M0', 'M0 0 Z 1 1', 'M0 0 X1']) expect(() => flattenPath(bad)).toThrow('Invalid SVG path')
  // 300 curves of 16 points exceed the default limit of 4096.
  expect(() => flattenPath(`M0 0${'C1 1 1 1 1 1'.repeat(300)}`)).toThrow('Path point limit')
})
