/*
 * Checks gradients, shadows, WordArt and extrusions by calling the renderers directly and reading
 * numbers back out of the markup. The renderers return the part that goes into the slide and push
 * definitions and warnings into the context they are given. Most checks therefore look at `defs`
 * and at the codes of the warnings. Each drawing gets a fresh context, because what an earlier one
 * left behind would shift the places in those lists.
 */
import { expect, test } from 'vitest'
import type { PptExtrusion, PptFill, PptShadow, PptShape, PptWordArt } from '../model/types'
import { colouredShape } from '../test-model'
import type { EffectContext } from './context'
import { renderGradient, renderShadow, sampleGradient } from './effects'
import { measurer } from './test-text'
import { buildExtrusionMesh, litColor, renderExtrusion } from './three-d'
import { renderWordArt, triangleMatrix } from './wordart'
import { warpPoint } from './wordart-warp'

const makeContext = (): Required<EffectContext> => ({
  id: 'e',
  defs: [],
  // Colours pass through unchanged and the scheme index is ignored, so the markup shows just what
  // a renderer asked for.
  resolveColor: (value, _, fallback = '#000000') => String(value ?? fallback),
  warnings: [],
  slideId: 256,
  textMeasurer: measurer,
  bounds: { width: 960, height: 540 },
})
const codesOf = ({ warnings }: EffectContext) => warnings?.map(({ code }) => code)
/**
 * A white box of 200 by 100 at the origin; the expected coordinates below follow from this size.
 * What is passed in replaces whole properties and isn't merged into them.
 */
const shape = (more: Partial<PptShape> = {}) => ({
  ...colouredShape(1, '#ffffff', { x: 0, y: 0, width: 200, height: 100 }),
  ...more,
})

// --- Gradients ---

const stops = [
  { position: 0, color: '#ff0000', opacity: 1 },
  { position: 1, color: '#0000ff', opacity: 1 },
]
const gradient = (more: Partial<Extract<PptFill, { kind: 'gradient' }>> = {}) =>
  ({ kind: 'gradient', gradientType: 'linear', angle: 0, stops, opacity: 1, ...more }) as const
/**
 * The two ends of the gradient's line, as x1, y1, x2, y2 from the first definition.
 */
const lineOf = (fill: ReturnType<typeof gradient>, own: Partial<PptShape> = {}) => {
  const context = makeContext()
  renderGradient(fill, context, shape(own))
  return ['x1', 'y1', 'x2', 'y2'].map(name => Number(new RegExp(`${name}="([^"]*)"`).exec(context.defs[0])?.[1]))
}

test('a gradient runs across its shape, at a true angle where it isn’t scaled, and may keep its direction on the slide', () => {
  // Scaled gradients are measured in parts of the box: the line crosses it from left to right at
  // half its height.
  expect(lineOf(gradient())).toEqual([0, 0.5, 1, 0.5])
  // Unscaled ones are measured in the shape's own units. The middle is 100, 50 and the line
  // reaches 100 to each side.
  expect(lineOf(gradient({ gradientScaled: false }))).toEqual([0, 50, 200, 50])
  expect(lineOf(gradient({ gradientScaled: false, angle: 90 }))).toEqual([100, 0, 100, 100])
  // The shape's turn of 90 degrees is taken off the gradient's 90, which leaves the level line of
  // the first case. Flipping the shape then swaps the ends of that line.
  const fixed = { angle: 90, rotateWithShape: false }
  expect(lineOf(gradient(fixed), { rotation: 90 })).toEqual([0, 0.5, 1, 0.5])
  expect(lineOf(gradient(fixed), { rotation: 90, flipH: true })).toEqual([1, 0.5, 0, 0.5])
})

test('a gradient without stops runs from its own colour to black', () => {
  const context = makeContext()
  renderGradient(gradient({ stops: [], color: '#00ff00' }), context)
  expect(context.defs[0].match(/stop-color="[^"]*"/g)).toEqual(['stop-color="#00ff00"', 'stop-color="#000000"'])
})

test('a gradient that narrows is painted in bands, and masked where it lets something through', () => {
  const bandsOf = (opacity: number) => {
    const context = makeContext()
    const gradientRect = { left: 0.5, top: 0.5, right: 0.5, bottom: 0.5 }
    renderGradient(
      gradient({ gradientType: 'rectangular', gradientRect, stops: [stops[0], { ...stops[1], opacity }] }),
      context,
    )
    // For each definition, the number of bands and the last of them, which is the one `rect` that
    // no other follows.
    return context.defs.map(definition => [
      definition.match(/<rect/g)?.length,
      /<rect[^>]*>(?!<rect)/.exec(definition)?.[0],
    ])
  }
  // All four sides of the focus lie at 0.5, so the innermost band has shrunk to a point.
  const focus = (fill: string) => `<rect x="0.5" y="0.5" width="0" height="0" fill="${fill}"/>`
  expect(bandsOf(1)).toEqual([[97, focus('#0000ff')]])
  // The mask is pushed before the pattern that refers to it. Its last band is the opacity as a
  // grey: 0.5 × 255 is 127.5, which is rounded to 128, or 80 in hexadecimal.
  expect(bandsOf(0.5)).toEqual([
    [97, focus('#808080')],
    [97, focus('#0000ff')],
  ])
})

test('colours between stops', () => {
  const at = (position: number, own = stops) => sampleGradient(own, position, String).color
  // Positions outside 0 to 1 are held at the ends. A quarter of the way, red is 191.25 and blue
  // 63.75, hence bf and 40.
  expect([-1, 0.25, 2].map(position => at(position))).toEqual(['#ff0000', '#bf0040', '#0000ff'])
  expect(at(0.5, [])).toBe('#ffffff')
  // Where two stops share a place, the colour jumps.
  const jump = [...stops, { position: 0, color: '#00ff00', opacity: 1 }]
  // The added stop comes last in the list but shares position 0 with the red one. Sorting keeps
  // their order, so green, the later, wins at that place.
  expect(at(0, jump)).toBe('#00ff00')
})

// --- Shadows ---

test('a shadow falls in the slide’s direction, whatever stretches or turns the group', () => {
  const shadow: PptShadow = { type: 0, color: '#808080', opacity: 1, offsetX: 10, offsetY: 4, blur: 0, obscured: false }
  // Tells whether the markup was wrapped in a filter, then the offsets in the order in which they
  // are written, then the warnings.
  const drawn = (own: Partial<PptShadow>, parent?: readonly [number, number, number, number]) => {
    const context = makeContext()
    const markup = renderShadow(shape({ shadow: { ...shadow, ...own } }), '<a/>', context, parent)
    return [markup !== '<a/>', ...(context.defs[0]?.match(/d[xy]="[^"]*"/g) ?? []), ...codesOf(context)!]
  }
  expect(drawn({})).toEqual([true, 'dx="10"', 'dy="4"'])
  // The group stretches by 2 across, so an offset of 5 inside it shows as 10 on the slide.
  expect(drawn({}, [2, 0, 0, 1])).toEqual([true, 'dx="5"', 'dy="4"'])
  // In a group with a quarter turn, the slide's 10, 4 is 4, -10 in the group's own frame.
  expect(drawn({}, [0, 1, -1, 0])).toEqual([true, 'dx="4"', 'dy="-10"'])
  // A group squeezed to nothing can't be inverted, and the offset stays as it is.
  expect(drawn({}, [0, 0, 0, 0])).toEqual([true, 'dx="10"', 'dy="4"'])
  // Type 5 adds a second copy on the opposite side, which is written first.
  expect(drawn({ type: 5 })).toEqual([true, 'dx="-10"', 'dy="-4"', 'dx="10"', 'dy="4"'])
  expect(drawn({ type: 2 as 0 })).toEqual([false, 'SHADOW_TRANSFORM_UNSUPPORTED'])
})

// --- WordArt ---

const art = (more: Partial<PptWordArt> = {}): PptShape => ({
  ...shape(),
  wordArt: {
    text: 'ab\ncdef',
    fontFamily: 'Arial',
    fontSize: 36,
    spacing: 1,
    bold: false,
    italic: false,
    vertical: false,
    alignment: 'center',
    warpPreset: 136,
    adjustments: [5400],
    ...more,
  },
})

test.each([
  [136, 0.3, 0.7, 0.3, 0.7],
  [160, 0, 0, 0, 0.25],
  [160, 0.5, 1, 0.5, 1],
  [144, 0.5, 0, 0.5, 0],
  [146, 0, 0, 0, 0.5],
  [145, 0, 1, 0, 0],
  [145, 1, 1, 1, 0],
  [142, 0.25, 1, 0.5, 1],
  [170, 0, 0, 0.25, 0],
])('envelope %i takes %d, %d to %d, %d', (preset, u, v, x, y) => {
  // u runs across the text and v down it, both from 0 to 1, and the answer is in the same measure.
  // Preset 136 leaves its point where it was, and 170 moves the upper left corner in by a quarter.
  const point = warpPoint(preset, u, v, [5400])
  expect(point.x).toBeCloseTo(x)
  expect(point.y).toBeCloseTo(y)
})

test('WordArt fills its shape with its rows, in as many slices as its envelope needs', () => {
  const draw = (own: Partial<PptWordArt>) => {
    const context = makeContext()
    const markup = renderWordArt(art(own), 'fill="#000"', '', context)
    return {
      markup,
      rows: context.defs[0]?.match(/translate\([^)]*\)/g),
      slices: markup?.match(/<use/g)?.length,
      codes: codesOf(context),
    }
  }
  // "ab" is half as wide as "cdef" and centred, so it starts 250 units in; the second row begins
  // 500 down.
  expect(draw({})).toMatchObject({ rows: ['translate(250 0)', 'translate(0 500)'], slices: 1, codes: [] })
  expect(draw({ warpPreset: 152 })).toMatchObject({ slices: 96, codes: ['WORDART_MESH_RASTERIZATION_APPROXIMATED'] })
  // An unknown envelope still draws the text, in one slice, and only adds a warning.
  const unknown = draw({ warpPreset: 200 })
  expect(unknown).toMatchObject({ slices: 1, codes: ['WORDART_WARP_UNSUPPORTED'] })
  expect(unknown.markup).toContain('data-ppt-wordart="200"')
  expect(draw({ text: '\n'.repeat(2000) })).toMatchObject({
    codes: ['WORDART_RENDER_LIMIT', 'WORDART_METRICS_APPROXIMATED'],
  })
  expect(draw({ text: '' }).markup).toBe('')
  // The three source points lie on one line. Such a triangle has no area, so no matrix can map it
  // onto another.
  expect(
    triangleMatrix(
      [
        { x: 0, y: 0 },
        { x: 1, y: 1 },
        { x: 2, y: 2 },
      ],
      [
        { x: 0, y: 0 },
        { x: 1, y: 0 },
        { x: 0, y: 1 },
      ],
    ),
  ).toBeUndefined()
})

test('the tallest letters of WordArt reach from edge to edge, whatever room their font keeps around them', () => {
  const context = makeContext()
  context.textMeasurer = {
    ...measurer,
    // The first row's ink is 800 high and the second's 500. The taller one sets the scale for
    // both: 500 units of row for 800 of ink is 0.625. The font's ascent of 900 and descent of 300
    // must have no influence.
    measure: row => ({ width: 1000, ascent: 900, descent: 300, ink: { ascent: row === 'ab' ? 800 : 500, descent: 0 } }),
  }
  renderWordArt(art(), '', '', context)
  expect(context.defs[0].match(/ scale\([^)]*\)|(?<= y=)"\d+"/g)).toEqual([
    ' scale(1 0.625)',
    '"800"',
    ' scale(1 0.625)',
    '"800"',
  ])
})

// --- Depth ---

const extrusion: PptExtrusion = {
  depth: 20,
  forward: 0,
  rotationX: 0,
  rotationY: 0,
  skewAngle: -135,
  skewAmount: 50,
  color: '#ffffff',
  ambient: 0.3,
  diffuse: 1,
  metallic: false,
  parallel: true,
}

test('a box with depth shows its right and lower sides, in the shade', () => {
  const mesh = buildExtrusionMesh(shape({ extrusion }))
  const sides = mesh!.faces.filter(({ visible }) => visible)
  expect(mesh!.frontMatrix).toEqual([1, 0, 0, 1, 0, 0])
  // Corners are rounded and the faces sorted, so the test doesn't depend on the order in which
  // sides are built. Half of the depth of 20, seen along a diagonal, moves the back by about 7
  // both ways.
  expect(sides.map(({ points }) => points.map(({ x, y }) => [x, y].map(Math.round).join()).join(' ')).sort()).toEqual([
    '207,107 7,107 0,100 200,100',
    '207,7 207,107 200,100 200,0',
  ])
  // Both sides get the ambient light of 0.3 and nothing of the diffuse light.
  expect(sides.map(({ intensity }) => intensity)).toEqual([0.3, 0.3])
  // Short colours are written out, the alpha digits are dropped, and what is no colour becomes
  // grey.
  expect([litColor('#abc', 1), litColor('#ff000080', 0.5), litColor('none', 1)]).toEqual([
    '#aabbcc',
    '#800000',
    '#808080',
  ])
})

test('the sides of a shape follow the outline that it is drawn with', () => {
  // A side is built for each piece of the outline, so a curved or jagged preset must give far more
  // than the few of a box.
  const cornersOf = (preset: number) => buildExtrusionMesh(shape({ preset, extrusion }))!.faces.length
  // A sun and a face.
  expect([183, 96].map(cornersOf).every(corners => corners > 24)).toBe(true)
})

test.each([
  ['a line', { preset: 20 }, {}, ['EXTRUSION_OPEN_CONTOUR']],
  ['no camera', {}, { parallel: false }, ['EXTRUSION_CAMERA_UNSUPPORTED']],
  [
    'a camera inside',
    {},
    { parallel: false, forward: 50, camera: { x: 0, y: 0, z: 50 } },
    ['EXTRUSION_CAMERA_UNSUPPORTED'],
  ],
  ['a path that is none', { path: 'M0' }, {}, ['EXTRUSION_PATH_LIMIT']],
  ['no depth', {}, { depth: 0 }, []],
])('%s leaves a shape flat', (_, own, more, codes) => {
  const context = makeContext()
  // The markup comes back untouched in all these cases. Only a depth of 0 does so without a
  // warning, as there is nothing to draw.
  expect(renderExtrusion(shape({ ...own, extrusion: { ...extrusion, ...more } }), '<a/>', context)).toBe('<a/>')
  expect(codesOf(context)).toEqual(codes)
})
