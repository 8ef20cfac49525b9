/*
 * Builds vertex, segment and formula blocks byte by byte and checks the SVG path, the box and the
 * warnings that come of them. The small helpers encode the input, and read sends it through
 * customGeometry and adds the codes of the diagnostics to the result. An outline that can't be
 * drawn leaves nothing but those codes, which the failure tests rely on. The last two tests skip
 * read and call evaluateGuides and adjustedPresetGeometry directly.
 */
import { expect, test } from 'vitest'
import type { Diagnostic } from '../../codecs/binary/errors'
import { propertyArray, u8, u16, u32 } from '../test-presentation'
import { customGeometry } from './geometry'
import { evaluateGuides } from './guides'
import { adjustedPresetGeometry } from './preset-geometry'

/**
 * Takes x and y by turns and writes each with 32 bits, so a vertex has eight bytes and can also
 * hold a reference to a formula, from 0x80000000 on.
 */
const points = (...coordinates: number[]) =>
  propertyArray(
    ...Array.from({ length: coordinates.length / 2 }, (_, index) =>
      u32(coordinates[index * 2], coordinates[index * 2 + 1]),
    ),
  )

/** Segments: kind and count; an escape as its code and count. */
const segment = (kind: number, count = 0) => u16((kind << 13) | count)
/**
 * The top three bits hold kind 5, the next five the code and the low byte the count: escapeTo(7,
 * 1) gives 0xa701.
 */
const escapeTo = (code: number, count = 0) => u16((5 << 13) | (code << 8) | count)
const move = segment(2, 1)
const close = segment(3)
const end = segment(4)

interface Outline {
  vertices: Uint8Array
  segments?: Uint8Array[]
  guides?: Uint8Array
  values?: Record<number, number>
  preset?: number
}

/**
 * Spreading an undefined geometry adds no keys, so a rejected outline comes back as an object with
 * codes alone.
 */
const read = ({ vertices, segments, guides, values = {}, preset }: Outline) => {
  const diagnostics: Diagnostic[] = []
  const complex = new Map([[325, vertices]])
  // An empty list still makes a block: a header that counts no elements, each of two bytes, the
  // size that drawSegments asks for. A missing block is another case, where property 324 decides
  // how the points are joined.
  if (segments) complex.set(326, segments.length ? propertyArray(...segments) : u8(0, 0, 0, 0, 2, 0))
  if (guides) complex.set(342, guides)
  const numbers = new Map(Object.entries(values).map(([id, value]) => [Number(id), value]))
  const geometry = customGeometry({ values: numbers, complex }, diagnostics, 1, 0, { width: 200, height: 100 }, preset)
  return { ...geometry, codes: diagnostics.map(({ code }) => code) }
}

const triangle = points(0, 0, 100, 0, 100, 100)

test('points alone are joined in the way that the shape names', () => {
  expect(read({ vertices: triangle })).toMatchObject({
    path: 'M0 0 L100 0 L100 100 Z',
    pathBounds: { x: 0, y: 0, width: 21600, height: 21600 },
  })
  expect(read({ vertices: triangle, values: { 324: 0 } }).path).toBe('M0 0 L100 0 L100 100')
  const curve = points(0, 0, 1, 2, 3, 4, 5, 6)
  expect(read({ vertices: curve, values: { 324: 2 } }).path).toBe('M0 0 C1 2 3 4 5 6')
  // After the start two points are left, but a curve takes three. Kind 4 asks for a segment array
  // and so adds a warning of its own.
  expect(read({ vertices: triangle, values: { 324: 2 } }).codes).toEqual(['GEOMETRY_INCOMPLETE'])
  expect(read({ vertices: triangle, values: { 324: 4 } }).codes).toEqual(['GEOMETRY_SEGMENTS', 'GEOMETRY_INCOMPLETE'])
})

test('an arc is a line over the sector that it fills', () => {
  // Two corners of the ellipse's box, then the points where the arc starts and ends. The nine
  // vertices are these four for the line, the same four for the sector, and its centre at 50, 50.
  const ends = [0, 0, 100, 100, 50, 0, 100, 50]
  const arc = 'M50 0 A50 50 0 0 1 100 50'
  const { path, pathParts } = read({ vertices: points(...ends, ...ends, 50, 50), preset: 19 })
  expect(path).toBe(`${arc} L50 50 Z ${arc}`)
  expect(pathParts?.map(({ noFill, noLine }) => [noFill, noLine])).toEqual([
    [false, true],
    [true, false],
  ])
})

test('segments make parts, some without fill or line', () => {
  const vertices = points(0, 0, 10, 0, 10, 10, 20, 20, 30, 30)
  // The escape applies to the part being drawn, so only the second loses its fill. No end follows
  // it, because customGeometry finishes the last part itself.
  const segments = [move, segment(0, 2), close, end, move, segment(0, 1), escapeTo(10)]
  expect(read({ vertices, segments })).toMatchObject({
    path: 'M0 0 L10 0 L10 10 Z M20 20 L30 30',
    pathParts: [
      { path: 'M0 0 L10 0 L10 10 Z', noFill: false, noLine: false },
      { path: 'M20 20 L30 30', noFill: true, noLine: false },
    ],
    noFill: false,
    noLine: false,
  })
})

// Arc escapes count points, four for each arc: two corners of the box, the start and the end. SVG
// draws nothing for an arc that ends where it starts, so the whole ellipse comes in two halves.
// Splines are joined halfway between control points: 10, 0 and 10, 10 meet at 10, 5.
test.each([
  ['a quarter of an ellipse', points(0, 0, 50, 100), [move, escapeTo(7, 1)], 'M0 0 A50 100 0 0 1 50 100'],
  ['one that sets out upwards', points(0, 0, 50, 100), [move, escapeTo(8, 1)], 'M0 0 A50 100 0 0 0 50 100'],
  ['a clockwise arc', points(0, 0, 100, 100, 100, 50, 50, 100), [escapeTo(6, 4)], 'M100 50 A50 50 0 0 1 50 100'],
  ['the long way round', points(0, 0, 100, 100, 100, 50, 50, 100), [escapeTo(4, 4)], 'M100 50 A50 50 0 1 0 50 100'],
  [
    'a whole ellipse',
    points(0, 0, 100, 60, 100, 30, 100, 30),
    [escapeTo(5, 4)],
    'M100 30 A50 30 0 0 1 0 30 A50 30 0 0 1 100 30',
  ],
  ['a spline that goes on', points(0, 0, 10, 0, 10, 10, 0, 10), [move, escapeTo(9, 3)], 'M0 0 Q10 0 10 5 Q10 10 0 10'],
  ['a closed spline', points(10, 0, 10, 10, 0, 0), [escapeTo(9, 3)], 'M0 0 Q10 0 10 5 Q10 10 0 0 Z'],
])('%s is drawn', (_, vertices, segments, path) => {
  expect(read({ vertices, segments })).toMatchObject({ path, codes: [] })
})

// The triangle's three points must be used up exactly: a move and three lines need four, while a
// move and one line leave one over.
test.each([
  ['more lines than points', [move, segment(0, 3)], ['GEOMETRY_INCOMPLETE']],
  ['a line from nowhere', [segment(0, 2)], ['GEOMETRY_INCOMPLETE']],
  ['a quadrant from nowhere', [escapeTo(7, 1)], ['GEOMETRY_INCOMPLETE']],
  ['half an arc', [escapeTo(6, 2)], ['GEOMETRY_INCOMPLETE']],
  ['an unknown segment', [segment(6)], ['GEOMETRY_SEGMENT', 'GEOMETRY_INCOMPLETE']],
  ['more points than lines', [move, segment(0, 1)], ['GEOMETRY_INCOMPLETE']],
  ['nothing at all', [], ['GEOMETRY_INCOMPLETE']],
])('a shape keeps its preset outline where the own one has %s', (_, segments, codes) => {
  expect(read({ vertices: triangle, segments })).toEqual({ codes })
})

test('a box without width takes the reach of its lines and curves', () => {
  // A right edge of 0 meets the default left edge, so the x axis is flat while y keeps its 21600.
  const values = { 322: 0 }
  expect(read({ vertices: points(10, 0, 110, 50), values })).toMatchObject({
    pathBounds: { x: 10, y: 0, width: 100, height: 21600 },
    codes: ['GEOMETRY_BOUNDS_RECOVERED'],
  })
  // The control points reach 100, but the curve itself only 75, at its middle.
  const curve = read({ vertices: points(0, 0, 100, 10, 100, 20, 0, 30), values: { ...values, 324: 2 } })
  expect(curve.pathBounds).toMatchObject({ x: 0, width: 75 })
  const segments = [escapeTo(6, 4)]
  // Clockwise from top to bottom passes through the right half alone, so x starts at 50 although
  // the ellipse's box starts at 0.
  const halfCircle = read({ vertices: points(0, 0, 100, 100, 50, 0, 50, 100), segments, values })
  expect(halfCircle.pathBounds?.x).toBeCloseTo(50)
  expect(halfCircle.pathBounds?.width).toBeCloseTo(50)
})

const formula = (operation: number, ...parameters: number[]) => u16(operation, ...parameters)
/**
 * One flag for each parameter: when set, the parameter names a value or an earlier result;
 * otherwise it is the number itself.
 */
const isReference = [0x2000, 0x4000, 0x8000]

test('points can follow formulas', () => {
  // The first gives 100 + 50 - 30 = 120, the second the mean of that result and 20, which is 70.
  const guides = propertyArray(formula(0, 100, 50, 30), formula(2 | isReference[0], 0x400, 20, 0))
  expect(read({ vertices: points(0x80000000, 0, 0x80000001, 7), guides }).path).toBe('M120 0 L70 7 Z')
  expect(read({ vertices: points(0x80000002, 0), guides }).codes).toEqual(['GEOMETRY_GUIDE'])
  // A formula that names itself spoils only the outlines that need one.
  const circular = propertyArray(formula(isReference[0], 0x400, 0, 0))
  expect(read({ vertices: points(0x80000000, 0), guides: circular }).codes).toEqual(['GEOMETRY_GUIDE'])
  expect(read({ vertices: triangle, guides: circular }).codes).toEqual([])
})

test('arcs that were saved as lines are arcs, and their cut formulas whole', () => {
  // The radius: 20000 of 100000, 0 at least and 50000 at most, of the height.
  const [refersTo1, refersTo3, refersToAll] = [isReference[0], isReference[2], isReference[0] | isReference[2]]
  // With 32767 read as 100000 the results are -20000, 80000, 20000, 20000 and 20. The fourth
  // formula names the second, but takes the third, the choice just before it. Uncut, the radius
  // would be about 39.
  const guides = propertyArray(
    formula(refersTo3, 0, 0, 0x147),
    formula(refersTo3, 32767, 0, 0x147),
    formula(6 | isReference[0] | isReference[1], 0x401, 0x147, 32767),
    formula(6 | refersToAll, 0x400, 0, 0x401),
    formula(1 | refersTo1, 0x403, 100, 32767),
  )
  const radius = 0x80000004
  // A move and three lines use four of these six points, which sets off the second pass. There a
  // pair such as radius, radius and 180, 90 makes one arc.
  const vertices = points(0, radius, radius, radius, 180, 90, 80, 0, radius, radius, 270, 90)
  expect(read({ vertices, segments: [move, segment(0, 3)], guides, values: { 327: 20000 } })).toMatchObject({
    path: 'M0 20 L0 20 A20 20 0 0 1 20 0 L80 0 L80 0 A20 20 0 0 1 100 20',
    codes: [],
  })
})

test('formulas know the shape', () => {
  const box = { x: 10, y: 20, width: 200, height: 100 }
  const values = new Map([
    [327, -5 >>> 0],
    [459, 19050],
  ])
  const names = [0x147, 0x140, 0x141, 0x142, 0x143, 0x1fc, 0x4f7, 0x4f8, 0x4fd]
  const guides = propertyArray(...names.map(name => formula(isReference[0], name, 0, 0)))
  // The centre is 10 + 200 / 2 = 110 and 20 + 100 / 2 = 70. At 9525 EMU to a pixel, the 19050 of
  // property 459 are 2 pixels, and the height of 2 pixels is 19050 again.
  expect(evaluateGuides(guides, values, box, { width: 3, height: 2 })).toEqual([-5, 110, 70, 200, 100, 1, 2, 3, 19050])
  // Without the page size 0x4f8 has no value, and one formula without a result voids them all.
  expect(evaluateGuides(guides, values, box)).toBeUndefined()
  expect(evaluateGuides(propertyArray(formula(8, 1, 1, 0), formula(9, 10, 0, 0)), values, box)).toEqual([45 * 65536, 0])
  expect(evaluateGuides(propertyArray(formula(1, 1, 1, 0)), values, box)).toBeUndefined()
  expect(evaluateGuides(propertyArray(...new Array(129).fill(formula(0, 0, 0, 0))), values, box)).toBeUndefined()
})

// Paths lie in a square of 21600 that is stretched to the shape. At 200 by 100 a corner of 1296 by
// 2592 thus comes out round, 12 each way. Adjustments out of range are held at the limit, as
// -30000 is at -21600 for preset 34.
test.each([
  [5, { 328: 1 }, 'M10800 0 L21600 21600 L0 21600 Z'],
  [7, { 327: 20000 }, 'M10800 0 L21600 0 L10800 21600 L0 21600 Z'],
  [7, { 327: -100 >>> 0 }, 'M0 0 L21600 0 L21600 21600 L0 21600 Z'],
  [
    2,
    { 327: 2592 },
    'M1296 0 H20304 A1296 2592 0 0 1 21600 2592 V19008 A1296 2592 0 0 1 20304 21600 H1296 A1296 2592 0 0 1 0 19008 V2592 A1296 2592 0 0 1 1296 0 Z',
  ],
  [8, { 327: 5400 }, 'M0 0 L21600 0 L16200 21600 L5400 21600 Z'],
  [55, { 327: 18000 }, 'M0 0 L18000 0 L21600 10800 L18000 21600 L0 21600 L3600 10800 Z'],
  [23, { 327: 10800 }, 'M10800 0 A10800 10800 0 1 1 10800 21600 A10800 10800 0 1 1 10800 0 Z'],
  [34, { 327: -5000 >>> 0 }, 'M0 0 H-5000 V21600 H21600'],
  [34, { 327: -30000 >>> 0 }, 'M0 0 H-21600 V21600 H21600'],
  [5, {}, undefined],
  [1, { 327: 1 }, undefined],
])('preset %i with the adjustments %o', (preset, adjustments, path) => {
  const values = new Map(Object.entries(adjustments).map(([id, value]) => [Number(id), value]))
  expect(adjustedPresetGeometry(preset, values, { width: 200, height: 100 })?.path).toBe(path)
})
