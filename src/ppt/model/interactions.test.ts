/*
 * Puts interaction, media and animation records into the client data of shapes and checks what the
 * shapes, links and slides make of them. The helper page builds the drawing and matching shape
 * objects, tied together by record offset. Binding and link resolution change the objects handed
 * to them, so the tests look at those afterwards, whereas parseLegacyAnimations returns its list.
 * Whatever can't be carried out has to show up as a diagnostic.
 */
import { expect, test } from 'vitest'
import type { Diagnostic } from '../../codecs/binary/errors'
import { walkRecords } from '../../codecs/office-art/records'
import { atom, container, drawing, shape, u8, u16, u32 } from '../test-presentation'
import { parseLegacyAnimations } from './animation'
import { RT } from './constants'
import { bindShapeInteractions, resolveSlideLinks } from './interactions'
import { recordsOf } from './test-text'
import type { PptHyperlink, PptShape } from './types'

/** Shapes whose client data are the given records, and what their page would know of them. */
const page = (...contents: Uint8Array[][]) => {
  const bytes = drawing(
    ...contents.map((records, index) => shape({ id: index + 1, children: container(RT.OfficeArtClientData, records) })),
  )
  const records = recordsOf(bytes)
  // The first shape container is not one of the given shapes and is left out. The others are
  // numbered from 1 in the order of their contents.
  const shapes = [...walkRecords(records)]
    .filter(({ type }) => type === RT.OfficeArtSpContainer)
    .slice(1)
    .map(({ offset }, index) => ({ id: index + 1, source: { offset }, fill: { kind: 'none' } }) as PptShape)
  return { bytes, records, shapes, diagnostics: [] as Diagnostic[] }
}

/**
 * Sixteen bytes: the link's number follows the first four, and action, jump and type stand at
 * bytes 8, 10 and 12.
 */
const click = (action: number, { link = 0, jump = 0, type = 0, instance = 0 } = {}) => [
  container(0x0ff2, atom(0x0ff3, [u32(0, link), u8(action, 0, jump, 0, type, 0, 0, 0)]), { instance }),
]

test('a click on a shape goes where its action says', () => {
  const { bytes, records, shapes, diagnostics } = page(
    click(3, { jump: 1 }),
    click(3, { jump: 5 }),
    click(3, { jump: 6 }),
    click(4, { type: 1 }),
    click(4, { type: 8, link: 9 }),
    click(4, { type: 8, link: 10 }),
    click(3, { jump: 7 }),
    click(1),
    click(6),
    click(0),
    click(3, { jump: 1, instance: 1 }),
  )
  // Only link 9 has a target, so the click on link 10 ends in a warning.
  const targets = new Map([[9, 'https://example.org/']])
  bindShapeInteractions(records, bytes, shapes, { media: [], sounds: [] }, targets, diagnostics, 256)
  // The last shape would go to the next slide, but its container has instance 1 and is not taken
  // for a click. Like actions 6 and 0, it stays without a link and without a warning.
  expect(shapes.map(({ hyperlink }) => hyperlink)).toEqual([
    '#slidor-next',
    '#slidor-back',
    '#slidor-end',
    '#slidor-previous',
    'https://example.org/',
    ...Array(6).fill(undefined),
  ])
  expect(diagnostics.map(({ code, shapeId, details }) => [code, shapeId, details?.action])).toEqual([
    ['INTERACTION_UNSUPPORTED', 6, 4],
    ['INTERACTION_UNSUPPORTED', 7, 3],
    ['INTERACTION_UNSUPPORTED', 8, 1],
  ])
})

test('a shape shows the film or plays the sound that it refers to', () => {
  const reference = (id: number) => [atom(RT.ExternalObjectRefAtom, u32(id))]
  const { bytes, records, shapes, diagnostics } = page(reference(1), reference(2), reference(3))
  // The picture that the shape already has becomes the poster of its film.
  shapes[0].image = { assetId: 'image-1' } as PptShape['image']
  const common = { sourceRecordType: 0, rewind: false, narration: false, sourceOffset: 0 }
  // The film has no stored data, which is worth a warning, but stays bound to its shape. The sound
  // is found through soundId 5. Number 3, which the third shape names, is not in this list.
  const media = [
    { ...common, id: 1, kind: 'video' as const, loop: true },
    { ...common, id: 2, kind: 'audio' as const, loop: false, soundId: 5 },
  ]
  const sounds = [{ id: 5, name: '', byteLength: 1, sourceOffset: 0, assetId: 'sound-5-0' }]
  bindShapeInteractions(records, bytes, shapes, { media, sounds }, new Map(), diagnostics, 256)
  expect(shapes.map(shape => shape.media)).toEqual([
    { mediaId: 1, kind: 'video', loop: true, posterAssetId: 'image-1' },
    { mediaId: 2, kind: 'audio', loop: false, assetId: 'sound-5-0' },
    undefined,
  ])
  expect(diagnostics.map(({ code, shapeId }) => [code, shapeId])).toEqual([['MEDIA_SOURCE_UNAVAILABLE', 1]])
})

// The first number is a slide's identifier: 257 is the second slide, at place 1 counted from 0. If
// it is 0, the second number counts slides from 1, so 3 leads to place 2. An unknown identifier
// such as 300 does not fall back on that number. A number alone may be either.
test.each([
  ['257,3,Title\nof two lines', 1],
  [' 257 ', 1],
  ['0,3,', 2],
  ['3', 2],
  ['300,3,Title', undefined],
  ['0,4,Title', undefined],
  ['Title', undefined],
])('a link to %j leads to the slide at place %j', (location, place) => {
  const link: PptHyperlink = { id: 4, target: '', location, blocked: true, sourceOffset: 50 }
  // Has the same location but a target outside the presentation, so it must not become a link to a
  // slide.
  const outward: PptHyperlink = { ...link, id: 5, target: 'C:\\x', sourceOffset: 60 }
  const warning: Diagnostic = { code: 'INTERNAL_LINK_UNRESOLVED', severity: 'warning', message: '', offset: 50 }
  const targets = new Map<number, string>()
  // The link, the map of targets and the warning are all changed in place. The warning belongs to
  // the link whose record starts at the same offset, here 50.
  resolveSlideLinks([link, outward], [{ id: 256 }, { id: 257 }, { id: 258 }], targets, [warning])
  if (place === undefined) {
    expect([link.blocked, link.href, warning.code, targets.size]).toEqual([
      true,
      undefined,
      'INTERNAL_LINK_UNRESOLVED',
      0,
    ])
    return
  }
  expect(link).toMatchObject({ blocked: false, href: `#slidor-slide=${place}` })
  expect([...targets]).toEqual([[4, `#slidor-slide=${place}`]])
  expect(warning).toMatchObject({
    code: 'INTERNAL_LINK_RESOLVED',
    severity: 'info',
    details: { slideIndex: place, slideId: 256 + place },
  })
})

interface Build {
  flags?: number
  delay?: number
  order?: number
  build?: number
  effect?: number
  direction?: number
  subEffect?: number
  version?: number
}

/**
 * The defaults make a valid build, so each test names only what differs. The shift writes a
 * negative delay as its unsigned 32-bit pattern.
 */
const animation = ({ flags = 0, delay = 0, order = 1, build = 1, effect = 0, direction = 0, ...more }: Build) => [
  container(
    0x1014,
    atom(
      0x0ff1,
      [u32(0, flags, 77, delay >>> 0), u16(order, 0), u8(build, effect, direction, 0, more.subEffect ?? 0, 0, 0, 0)],
      { version: more.version ?? 1 },
    ),
  ),
]

test('shapes enter in their order, by themselves or on a click', () => {
  // The shape with order 1 comes first, and the two with order 5 follow as the shapes do. Flag 4
  // starts a build by itself after the previous one, and its delay of -50 becomes 0. The build on
  // a click drops its delay of 900.
  const { bytes, records, shapes, diagnostics } = page(
    animation({ order: 5, effect: 12, direction: 3, flags: 1 << 2, delay: -50 }),
    animation({ order: 1, effect: 0, direction: 2 }),
    animation({ order: 5, effect: 12, direction: 17, delay: 900 }),
    [],
  )
  // The second shape is a group of the first.
  const [first, second, ...others] = shapes
  // The first shape is now reached only through its group, so its animation is found only if
  // children are searched too.
  second.children = [first]
  expect(parseLegacyAnimations(records, bytes, [second, ...others], diagnostics, 256)).toEqual([
    { targetShapeId: 2, phase: 'entrance', kind: 'appear', trigger: 'click', delayMs: 0, durationMs: 0 },
    {
      ...{ targetShapeId: 1, phase: 'entrance', kind: 'fly', direction: 'down' },
      ...{ trigger: 'afterPrevious', delayMs: 0, durationMs: 500 },
    },
    {
      ...{ targetShapeId: 3, phase: 'entrance', kind: 'zoom', fromScale: 0.5, toScale: 1 },
      ...{ trigger: 'click', delayMs: 0, durationMs: 500 },
    },
  ])
  // Fly and zoom get 500 ms by default and one warning each; appearing takes no time and needs
  // none.
  expect(diagnostics.map(({ code }) => code)).toEqual(['ANIMATION_DURATION_DEFAULT', 'ANIMATION_DURATION_DEFAULT'])
})

// The same wrong flags are reported for build 1 but not for build 0, which has nothing to play. An
// order of 0xffff is -1 when read as signed.
test.each([
  [{ version: 0 }, 'ANIMATION_ATOM_INVALID'],
  [{ flags: 2 << 4 }, 'ANIMATION_FLAG_INVALID'],
  [{ flags: 2 << 4, build: 0 }, undefined],
  [{ order: -1 & 0xffff }, 'ANIMATION_BUILD_UNSUPPORTED'],
  [{ subEffect: 1 }, 'ANIMATION_BUILD_UNSUPPORTED'],
  [{ effect: 12, direction: 4 }, 'ANIMATION_EFFECT_UNSUPPORTED'],
  [{ effect: 0 }, 'ANIMATION_TEXT_ONLY_UNSUPPORTED'],
])('leaves out the build %j', (build, code) => {
  const { bytes, records, shapes, diagnostics } = page(animation(build))
  const [box] = shapes
  if (code === 'ANIMATION_TEXT_ONLY_UNSUPPORTED') {
    // This build is turned down because of its shape, which has both text and a fill of its own.
    Object.assign(box, { text: {}, fill: { kind: 'solid' } })
  }
  expect(parseLegacyAnimations(records, bytes, shapes, diagnostics, 256)).toEqual([])
  expect(diagnostics.map(diagnostic => diagnostic.code)).toEqual(code ? [code] : [])
})

test('a slide with animation of a later kind is not played in the old one', () => {
  const { bytes, records, shapes, diagnostics } = page(animation({}))
  expect(parseLegacyAnimations(records, bytes, shapes, diagnostics, 256, true)).toEqual([])
  // One warning for the whole slide, under its identifier, in place of one for each shape.
  expect(diagnostics).toEqual([expect.objectContaining({ code: 'ANIMATION_MODERN_TIMING_UNSUPPORTED', slideId: 256 })])
})
