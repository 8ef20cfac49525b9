/*
 * Checks the chart model by writing small chart parts as XML text, parsing them and comparing the
 * plain records that come out. The helpers nest into each other: points go into number caches,
 * those into series, and `build` wraps the result in a chart space. The tests cover how series are
 * aligned, how labels on several levels are joined, and which values are dropped or replaced by
 * defaults.
 */
import { expect, test } from 'vitest'
import { buildChartModel } from './chart-model'
import { parseXml } from './xml'

const namespaces =
  'xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"'
const resolvers = { color: () => '#112233', font: (typeface: string) => typeface }
/**
 * `chart` goes in beside the plot area, where a title belongs.
 */
const build = (plotArea: string, chart = '') =>
  buildChartModel(
    parseXml(
      `<c:chartSpace ${namespaces}><c:chart>${chart}<c:plotArea>${plotArea}</c:plotArea></c:chart></c:chartSpace>`,
    ),
    resolvers,
  )
const points = (values: Record<number, string | number>) =>
  Object.entries(values)
    .map(([index, value]) => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`)
    .join('')
const value = (name: string, text: string | number) => `<c:${name} val="${text}"/>`
const numbers = (name: string, values: Record<number, string | number>) =>
  `<c:${name}><c:numRef><c:numCache>${points(values)}</c:numCache></c:numRef></c:${name}>`

test('series line up by the index of their points', () => {
  const labels = '<c:cat><c:strRef><c:strCache><c:pt idx="0"><c:v>Q1</c:v></c:pt></c:strCache></c:strRef></c:cat>'
  // The points have the indexes 0 and 2 in one series and 5 in the other, so both get rows for 0,
  // 2 and 5, with null in the gaps. The text `x` is no number and gives null as well. Labels are
  // keyed by row, not by index: row 1 has none and shows its index, 2.
  const { groups } = build(
    `<c:barChart>${value('barDir', 'bar')}<c:ser>${labels}${numbers('val', { 0: 1, 2: 'x' })}</c:ser><c:ser><c:tx><c:v>B</c:v></c:tx>${numbers('val', { 5: 3 })}</c:ser></c:barChart><c:bar3DChart/>`,
  )
  // `c:bar3DChart` is not a supported kind and adds no group.
  expect(groups).toHaveLength(1)
  expect(groups[0]).toMatchObject({
    chartType: 'barChart',
    barDirection: 'bar',
    series: [
      {
        key: '0',
        values: [
          { x: '0', y: 1 },
          { x: '2', y: null },
          { x: '5', y: null },
        ],
      },
      {
        key: 'B',
        values: [
          { x: '0', y: null },
          { x: '2', y: null },
          { x: '5', y: 3 },
        ],
        xlabels: { 0: 'Q1', 1: '2', 2: '5' },
      },
    ],
  })
})

test('labels on several levels are joined, outer ones reaching up to the next', () => {
  const inner = points({ 0: 'Q1', 1: 'Q2', 2: 'Q3', 3: 'Q4' })
  const levels = `<c:lvl>${inner}</c:lvl><c:lvl>${points({ 0: 2023, 2: 2024 })}</c:lvl>`
  // The outer level has points at 0 and 2 only, so 2023 also covers Q2 and 2024 also covers Q4.
  const { groups } = build(
    `<c:lineChart><c:ser><c:cat><c:multiLvlStrRef><c:multiLvlStrCache>${levels}</c:multiLvlStrCache></c:multiLvlStrRef></c:cat></c:ser></c:lineChart>`,
  )
  expect(Object.values(groups[0].series[0].xlabels)).toEqual(['2023 / Q1', '2023 / Q2', '2024 / Q3', '2024 / Q4'])
})

test('values that make no sense are left out', () => {
  // The id `007` becomes `7`, the crossing id `x` is no number, and a logarithm base of 1 lies
  // below the least allowed, 2. The second axis has no id and is dropped whole.
  const axis = `<c:valAx>${value('axId', '007')}${value('crossAx', 'x')}<c:scaling>${value('min', '-1.5')}${value('logBase', 1)}</c:scaling></c:valAx><c:valAx/>`
  const { groups, axes, title } = build(
    `<c:doughnutChart>${value('holeSize', 95)}${value('firstSliceAng', 361)}${value('overlap', '+5')}${value('gapWidth', 150)}</c:doughnutChart>${axis}`,
    '<c:title><c:tx><c:rich><a:p><a:r><a:t>One</a:t></a:r></a:p><a:p><a:r><a:t>Two</a:t></a:r></a:p></c:rich></c:tx></c:title>',
  )
  // A hole of 95 exceeds 90 and falls back to 50, and an angle of 361 exceeds 360 and falls back
  // to 0. The plus sign makes `+5` unreadable, so there is no overlap.
  expect(groups[0].options).toEqual({
    holeSize: 50,
    firstSliceAngle: 0,
    gapWidth: 150,
    legend: { show: false, position: 'r' },
    series: [],
  })
  expect(axes).toEqual([{ id: '7', kind: 'value', deleted: false, reversed: false, min: -1.5, majorGridlines: false }])
  expect(title).toBe('One\nTwo')
  // A part that is missing gives an empty model instead of an error.
  expect(buildChartModel(undefined, resolvers).groups).toEqual([])
})
