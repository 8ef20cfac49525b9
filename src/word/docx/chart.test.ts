/*
 * Runs small pieces of chart XML through parsing, reading and drawing, and checks the numbers and
 * texts in the resulting SVG. `draw` flattens the tree in drawing order, so the tests find parts
 * by their place: the first rectangle is the background, then come the bars series by series, and
 * the boxes of the legend stand last.
 */
import { expect, test } from 'vitest'
import type { PageElement, PageNode } from '../model'
import { readChart } from './chart'
import { drawChart } from './chart-drawing'
import { parseXml } from './xml'

const cache = (values: (string | number)[]) =>
  `<c:numCache>${values.map((value, index) => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`).join('')}</c:numCache>`

const series = (name: string, values: number[]) =>
  `<c:ser><c:tx>${cache([name])}</c:tx><c:cat>${cache(['north', 'south'])}</c:cat><c:val>${cache(values)}</c:val></c:ser>`

const draw = (plot: string, title = '') => {
  const xml = `<c:chartSpace xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart"><c:chart>${title}<c:plotArea>${plot}</c:plotArea><c:legend/></c:chart></c:chartSpace>`
  const all = (node: PageNode): PageElement[] =>
    typeof node === 'string' ? [] : [node, ...(node.children ?? []).flatMap(all)]
  const parts = all(
    drawChart(
      readChart(parseXml(xml), () => undefined),
      400,
      300,
      () => '#000000',
    ),
  )
  // Holds for every chart that is drawn here. Attributes are already strings at this point, so a
  // failed calculation shows up as text.
  expect(JSON.stringify(parts)).not.toMatch(/NaN|Infinity|undefined/)
  return {
    texts: parts.filter(({ tag }) => tag === 'text').map(({ children }) => children![0]),
    bars: parts.filter(({ tag }) => tag === 'rect').map(({ attributes }) => attributes!),
    paths: parts.filter(({ tag }) => tag === 'path').map(({ attributes }) => attributes!.d!),
  }
}

test('bars are as long as their values, and stacks as their sums', () => {
  const grouped = draw(`<c:barChart>${series('a', [1, 4])}${series('b', [-2, 0])}</c:barChart>`)
  expect(grouped.texts).toEqual(expect.arrayContaining(['north', 'south', 'a', 'b', '-2', '4']))
  // In the order of the series these are the bars for 1, 4, -2 and 0. The third is twice as high
  // as the first, since a height has no sign.
  const heights = grouped.bars.slice(1, 5).map(({ height }) => Number(height))
  expect(heights[1] / heights[0]).toBeCloseTo(4, 1)
  expect(heights[2] / heights[0]).toBeCloseTo(2, 1)
  const stacked = draw(
    `<c:barChart><c:grouping val="stacked"/>${series('a', [1, 2])}${series('b', [3, 2])}</c:barChart>`,
  )
  // After the background come both bars of the first series, then those of the second. The lower
  // edge of `high` has to meet the upper edge of `low` in the same category.
  const [, low, , high] = stacked.bars
  expect(Number(high!.y) + Number(high!.height)).toBeCloseTo(Number(low!.y), 1)
})

test('bars stand as far apart as their chart says', () => {
  const { bars } = draw(
    `<c:barChart>${series('a', [1])}${series('b', [1])}<c:gapWidth val="100"/><c:overlap val="-50"/></c:barChart>`,
  )
  const [first, second] = bars.slice(1).map(({ x, width }) => ({ x: Number(x), width: Number(width) }))
  // An overlap of -50 percent leaves half a width between the bars, so the second begins 1 + 0.5
  // widths after the first.
  expect((second!.x - first!.x) / first!.width).toBeCloseTo(1.5, 1)
})

test('a title without words is that of the only series, or says what it is', () => {
  const plot = (...names: string[]) => `<c:barChart>${names.map(name => series(name, [1])).join('')}</c:barChart>`
  expect(draw(plot('sales'), '<c:title/>').texts[0]).toBe('sales')
  expect(draw(plot('a', 'b'), '<c:title/>').texts[0]).toBe('Chart Title')
  expect(draw(plot('a', 'b')).texts).not.toContain('Chart Title')
})

// A slice of 0 still counts as a path, and so does a line without values, whose path is empty.
// Points are circles and count none.
test.each([
  ['lines', `<c:lineChart>${series('a', [1, 2])}</c:lineChart>`, 1],
  ['areas', `<c:areaChart>${series('a', [5, 5])}</c:areaChart>`, 1],
  ['slices', `<c:pieChart>${series('a', [1, 0])}</c:pieChart>`, 2],
  ['points without positions', `<c:scatterChart>${series('a', [1, 2])}</c:scatterChart>`, 0],
  ['no values', `<c:lineChart>${series('a', [])}</c:lineChart>`, 1],
  ['nothing that can be drawn', '<c:surfaceChart/>', 0],
])('a chart of %s is drawn', (_what, plot, paths) => {
  expect(draw(plot).paths).toHaveLength(paths)
})
