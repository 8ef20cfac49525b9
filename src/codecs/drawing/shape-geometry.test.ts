/*
 * Checks the SVG path data made from preset shapes and from a shape defined in XML, comparing
 * exact strings for simple shapes and general properties for the whole preset table.
 */
import { expect, test } from 'vitest'
import { parseXml } from '../text/xml'
import { presetShapes } from './preset-shapes'
import { customGeometry, presetGeometry } from './shape-geometry'

const paths = ({ outlines }: ReturnType<typeof presetGeometry>) => outlines.map(({ d }) => d)
const preset = (name: string, width: number, height: number, adjusts = '') =>
  paths(
    presetGeometry(
      presetShapes,
      name,
      width,
      height,
      parseXml(`<a:prstGeom><a:avLst>${adjusts}</a:avLst></a:prstGeom>`),
    ),
  )

test('every preset shape has an outline and room for text, in any proportions', () => {
  expect(Object.keys(presetShapes)).toHaveLength(187)
  for (const name of Object.keys(presetShapes)) {
    // With no height the text box fails bottom > top, so the text area falls back to the full box,
    // 100 wide.
    for (const [width, height] of [
      [200, 100],
      [30, 400],
      [100, 0],
    ]) {
      const { outlines, text } = presetGeometry(presetShapes, name, width, height)
      expect(outlines.length, name).toBeGreaterThan(0)
      expect(outlines.map(({ d }) => d).join(), name).not.toMatch(/NaN|Infinity|undefined/)
      expect(text.right - text.left, name).toBeGreaterThanOrEqual(0)
    }
  }
})

// An inherited name such as "constructor" finds a function, not a string, and so becomes the
// rectangle. The second bentConnector3 row holds a formula instead of a plain val, so it is
// ignored and the default bend stays.
test.each([
  ['rect', 100, 50, '', 'M0 0L100 0L100 50L0 50Z'],
  ['unknown', 100, 50, '', 'M0 0L100 0L100 50L0 50Z'],
  ['constructor', 100, 50, '', 'M0 0L100 0L100 50L0 50Z'],
  ['trapezoid', 100, 50, '', 'M0 50L12.5 0L87.5 0L100 50Z'],
  ['bentConnector3', 200, 100, '<a:gd name="adj1" fmla="val 25000"/>', 'M0 0L50 0L50 100L200 100'],
  ['bentConnector3', 200, 100, '<a:gd name="adj1" fmla="*/ w 1 2"/>', 'M0 0L100 0L100 100L200 100'],
  ['ellipse', 200, 100, '', 'M0 50A100 50 0 0 1 100 0A100 50 0 0 1 200 50A100 50 0 0 1 100 100A100 50 0 0 1 0 50Z'],
])('%s of %i by %i', (name, width, height, adjusts, d) => {
  expect(preset(name, width, height, adjusts)).toEqual([d])
})

test('a shape of a file’s own follows its formulas and its own space', () => {
  const points = (...all: string[]) =>
    all.map(point => `<a:pt x="${point.split(' ')[0]}" y="${point.split(' ')[1]}"/>`).join('')
  // The first path scales by 200 / 100 and 50 / 100, so 50 50 becomes 100 25. Its curve has two of
  // three points and is dropped on reading; the line to "100 x" resolves to NaN and is skipped.
  // The second path uses the shape's own space, and the empty one yields no outline.
  const shape = parseXml(`<a:custGeom><a:gdLst><a:gd name="mid" fmla="*/ w 1 2"/></a:gdLst><a:pathLst>
    <a:path w="100" h="100"><a:moveTo>${points('50 50')}</a:moveTo><a:cubicBezTo>${points('1 1', '2 2')}</a:cubicBezTo><a:lnTo>${points('100 x')}</a:lnTo><a:lnTo>${points('100 100')}</a:lnTo></a:path>
    <a:path><a:moveTo>${points('mid 0')}</a:moveTo><a:close/></a:path><a:path/></a:pathLst></a:custGeom>`)
  expect(paths(customGeometry(shape, 200, 50))).toEqual(['M100 25L200 50', 'M100 0Z'])
})

test('arcs keep together when their own space is stretched', () => {
  for (const [width, height] of [
    [432, 432],
    [864, 216],
  ]) {
    const numbers = preset('cloud', width, height)[0]
      .match(/-?[\d.]+/g)!
      .map(Number)
    // The first pair is where the path starts and the last is where its final arc ends, since Z
    // adds no numbers. Each arc begins at the end of the one before, so angle errors would add up
    // to a gap here.
    const [x, y, endX, endY] = [...numbers.slice(0, 2), ...numbers.slice(-2)]
    expect([(endX - x) / width, (endY - y) / height].map(Math.abs).every(gap => gap < 0.005)).toBe(true)
  }
})
