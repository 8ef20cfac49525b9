/*
 * Runs the converter on small WMF and EMF files built in memory, in strict and in tolerant mode.
 * The strict calls pin down which error code or exception ends a conversion, the tolerant ones
 * that a drawing still comes out or at least nothing is thrown. Four prepared EMF records are
 * shared by the tests, which combine them into files that overstep one limit at a time.
 */
import { expect, test } from 'vitest'
import { drawing, emf, emfEnd, emfRecord, errorCode, wmf, wmfRecord } from './test-metafiles'
import { convertMetafileToSvg, convertWordMetafileToSvg, type VectorOptions } from './vector'

const rectangle = emfRecord(43, 10, 10, 40, 30)
const save = emfRecord(33)
const clip = emfRecord(30, 0, 0, 10, 10)
const line = emfRecord(87, 0, 0, 0, 0, 3, 0, 0, 0)

// Each row starts with a rectangle, so that the tolerant run has something drawn before the limit
// is met. The 257 clips are one more than `clipPath` ever stacks, whatever state depth is allowed.
test.each<[VectorOptions, Uint8Array[], string]>([
  [{ maxRecords: 3 }, [rectangle, rectangle], 'METAFILE_RECORD_LIMIT'],
  [{ maxPoints: 5 }, [rectangle, line, line], 'METAFILE_POINT_LIMIT'],
  [{ maxStateDepth: 2 }, [rectangle, save, save, save], 'METAFILE_STATE_LIMIT'],
  [{}, [rectangle, ...new Array(257).fill(clip)], 'METAFILE_CLIP_LIMIT'],
  [{ maxObjects: 7 }, [rectangle], 'METAFILE_OBJECT_LIMIT'],
  [{ maxOutputBytes: 800 }, new Array(9).fill(rectangle), 'LIMIT_ASSETS'],
])('holds to the limits %j', (limits, records, code) => {
  const file = emf([...records, emfEnd])
  expect(errorCode(() => convertMetafileToSvg('image/emf', file, limits))).toBe(code)
  const drawn = convertMetafileToSvg('image/emf', file, { ...limits, tolerant: true })
  expect(drawing(drawn)).toContain('<rect ')
  // Rows that set no output limit compare with infinity and so pass here.
  expect(drawn?.bytes.length).toBeLessThanOrEqual(limits.maxOutputBytes ?? Number.POSITIVE_INFINITY)
})

test('uses the output budget to the last byte', () => {
  // The clip adds a definition and a group that stays open to the end, so the measured size covers
  // both besides the frame.
  const file = emf([clip, rectangle])
  const size = convertMetafileToSvg('image/emf', file)?.bytes.length ?? 0
  // A definition costs a byte more than it takes: the break after the last one.
  expect(convertMetafileToSvg('image/emf', file, { maxOutputBytes: size + 1 })).not.toBeNull()
  expect(errorCode(() => convertMetafileToSvg('image/emf', file, { maxOutputBytes: size - 1 }))).toBe('LIMIT_ASSETS')
})

test('refuses limits that are no sizes', () => {
  // -1 fails the sign check, 1.5 and NaN the safe integer check, all before any record is parsed.
  for (const maxRecords of [-1, 1.5, Number.NaN]) {
    expect(() => convertMetafileToSvg('image/emf', emf([rectangle]), { maxRecords })).toThrow(RangeError)
  }
})

const samples = {
  'image/wmf': wmf(
    [
      wmfRecord(0x02fb, 10, 0, 0, 0, 400, 0, 0x8600, 0, 0, 0x6941, 0x6c61, 0),
      wmfRecord(0x02fc, 2, 0, 0, 3),
      wmfRecord(0x02fa, 3, 2, 0, 0, 0),
      ...[0, 1, 2].map(index => wmfRecord(0x012d, index)),
      wmfRecord(0x001e),
      wmfRecord(0x0416, 40, 40, 0, 0),
      wmfRecord(0x0538, 2, 3, 3, 0, 0, 9, 0, 9, 9, 3, 3, 6, 3, 6, 6),
      wmfRecord(0x0a32, 1, 2, 4, 6, 0, 0, 9, 9, 0xd0d6, 0x4241, 5, 5, 5, 5),
      wmfRecord(0x0127, -1),
      wmfRecord(0x0817, 0, 9, 9, 0, 20, 20, 0, 0),
      wmfRecord(0x0521, 2, 0x4241, 5, 5),
      wmfRecord(0),
    ],
    { box: [0, 0, 100, 50] },
  ),
  'image/emf': emf([
    emfRecord(17, 8),
    emfRecord(9, 100, 50),
    emfRecord(95, 1, 0, 0, 0, 0, 0x10001, 3, 0, 255, 0, 0),
    emfRecord(37, 1),
    clip,
    emfRecord(59),
    emfRecord(88, 0, 0, 0, 0, 3, 1, 2, 3),
    emfRecord(61),
    emfRecord(60),
    emfRecord(63, 0, 0, 0, 0),
    emfRecord(91, 0, 0, 0, 0, 2, 4, 2, 2, 1, 2, 3, 4),
    emfRecord(84, 0, 0, 0, 0, 1, 0, 0, 5, 6, 2, 68, 0x100, 60, 4, 4, 0x420041),
    emfRecord(
      81,
      0,
      0,
      0,
      0,
      0,
      0,
      0,
      0,
      1,
      1,
      80,
      40,
      120,
      4,
      0,
      0xcc0020,
      9,
      9,
      40,
      1,
      1,
      0x180001,
      0,
      0,
      0,
      0,
      0,
      0,
      7,
    ),
    emfRecord(45, 0, 0, 9, 9, 0, 9, 9, 0),
    emfEnd,
  ]),
}

test.each(Object.entries(samples))('never throws at a damaged %s in a text document', (mime, sample) => {
  // The intact sample must draw in strict mode, or damaging it would prove little.
  expect(convertMetafileToSvg(mime, sample)).not.toBeNull()
  const convert = (bytes: Uint8Array) => {
    const converted = convertWordMetafileToSvg(mime, bytes)
    expect(converted?.bytes.length ?? 0).toBeLessThanOrEqual(6 * 1024 * 1024)
  }
  // Every proper prefix is tried; the empty one gives null at once.
  for (let length = 0; length < sample.length; length++) convert(sample.subarray(0, length))
  // A fixed seed repeats the same damage on every run. The product stays below 2^53, so the
  // remainder is exact.
  let seed = 1
  const random = (below: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % below
  }
  for (let turn = 0; turn < 3000; turn++) {
    // A fresh copy each turn keeps damage from piling up.
    const damaged = Uint8Array.from(sample)
    // When `random(4)` gives 0 the byte becomes 255, otherwise a random value. Positions may
    // coincide, so up to three bytes change.
    for (let change = 0; change < 3; change++) damaged[random(sample.length)] = random(4) ? random(256) : 255
    convert(damaged)
  }
})
