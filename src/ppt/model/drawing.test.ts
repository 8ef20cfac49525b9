/*
 * Builds small presentations in memory, runs them through `parsePpt` and compares the shapes, the
 * assets and the diagnostic codes that come out. Most tests go through `read`, which puts shapes
 * on one slide with the colour scheme `colors`, or through `readOne`, which makes a single shape
 * from a table of numbered properties. Where inheritance matters, a master holds the original and
 * the slide's shapes follow it by property 769 or by placeholder. Stored colours have red in the
 * lowest byte, so 0x0000ff is expected as "#ff0000".
 */
import { expect, test } from 'vitest'
import { wmf, wmfRecord } from '../../codecs/pictures/metafiles/test-metafiles'
import {
  atom,
  container,
  drawing,
  group,
  type PresentationParts,
  placeholder,
  presentation,
  propertyArray,
  propertyTable,
  shape,
  text,
  textBox,
  u8,
  u16,
  u32,
  utf16,
} from '../test-presentation'
import { RT } from './constants'
import { parsePpt } from './parser'
import { formatting } from './test-text'
import type { PptFill } from './types'

/**
 * Places 0, 1 and 4 are the ones that tests look for: "#ffffff", "#111111" and "#444444". There
 * are eight, so place 9 is outside the scheme.
 */
const colors = atom(RT.ColorSchemeAtom, u32(0xffffff, 0x111111, 2, 3, 0x444444, 5, 6, 7), { instance: 1 })

/** The shapes of a slide that holds these, and what reading them found fault with. */
const read = (shapes: Uint8Array[], parts: PresentationParts = {}) => {
  // Only the first slide of `parts` is used. Its texts survive, but `flags` and `children` come
  // after the spread and replace what it had.
  const file = presentation({
    ...parts,
    slides: [{ ...parts.slides?.[0], flags: 0, children: [colors, drawing(...shapes)] }],
  })
  const { slides, assets, diagnostics } = parsePpt(file)
  return { shapes: slides[0].shapes, assets, diagnostics, codes: diagnostics.map(({ code }) => code) }
}

/**
 * Left, top, width and height in the pixels that `bounds` has.
 */
const box: [number, number, number, number] = [10, 20, 30, 40]

/** A shape with these properties. */
const readOne = (properties: Record<number, number | Uint8Array>, preset = 1) => {
  const { shapes, codes } = read([shape({ box, preset, properties })])
  return { ...shapes[0], codes }
}

/** A set of flags, and which of them count. */
const flags = (on: number[], used = on) =>
  [...used.map(flag => 2 ** (flag + 16)), ...on.map(flag => 2 ** flag)].reduce((sum, bit) => sum + bit, 0)

/**
 * A 16.16 fixed-point number as an unsigned 32-bit value: 0.5 becomes 32768, and -45 becomes
 * 4292018176.
 */
const wide = (value: number) => (value * 65536) >>> 0

test('groups keep their members and their own coordinates', () => {
  // The header's own box is empty, so the expected size comes from these coordinates: 600 / 6 =
  // 100 and 1200 / 6 = 200.
  const coordinates = atom(RT.OfficeArtFSPGR, u32(0, 0, 600, 1200), { version: 1 })
  const header = shape({ id: 2, flags: 1, box: [0, 0, 0, 0], children: coordinates, properties: { 385: 1 } })
  const member = shape({ id: 3, box: [5, 6, 7, 8], isMember: true })
  const deleted = shape({ id: 4, flags: 8 })
  // `flags([1])` sets bit 1 for the value and bit 17 to make it count: 2 + 131072 = 131074.
  const hidden = shape({ id: 5, box, properties: { 959: flags([1]) } })
  // In the second group the deleted shape stands first, where the header belongs. No group comes
  // of it, and its other member moves up to the slide.
  const { shapes, codes } = read([group(header, member, deleted), group(deleted, hidden)])
  expect(shapes).toMatchObject([
    {
      id: 2,
      kind: 'group',
      bounds: { x: 0, y: 0, width: 100, height: 200 },
      groupBounds: { x: 0, y: 0, width: 100, height: 200 },
      fill: { kind: 'none' },
      children: [{ id: 3, bounds: { x: 5, y: 6, width: 7, height: 8 } }],
    },
    { id: 5, hidden: true },
  ])
  expect(shapes[0]).not.toHaveProperty('line')
  expect(codes).toEqual([])
})

test('an anchor that runs backwards flips the shape', () => {
  const anchored = (anchor: Uint8Array, shapeFlags = 0) => shape({ flags: shapeFlags, children: anchor })
  // The order is top, left, right, bottom, in units of a sixth of a pixel.
  const client = (...sides: number[]) => atom(RT.OfficeArtClientAnchor, u16(...sides))
  const { shapes, codes } = read([
    anchored(client(10, 20, 80, 40)),
    anchored(client(0, 60, 6, 12), 0x40),
    anchored(atom(RT.OfficeArtClientAnchor, u32(60, 0, 6, 0))),
    anchored(atom(RT.OfficeArtClientAnchor, u32(1, 2, 3))),
    shape(),
  ])
  // The second anchor runs from 60 back to 6, which gives x 1 and width 9. That flips it once and
  // flag 0x40 flips it again, so `flipH` ends as false. The third runs backwards from top to
  // bottom and has no flag to undo it. The last two have no usable anchor and get zeros, with one
  // warning between them.
  expect(shapes.map(({ bounds, flipH, flipV }) => [Object.values(bounds), flipH, flipV])).toEqual([
    [[20 / 6, 10 / 6, 10, 5], false, false],
    [[1, 0, 9, 2], false, false],
    [[0, 0, 1, 10], false, true],
    [[0, 0, 0, 0], false, false],
    [[0, 0, 0, 0], false, false],
  ])
  expect(codes).toEqual(['SHAPE_ANCHOR_MISSING'])
})

test('colours come from the slide where the shape names a place in its scheme', () => {
  const fillOf = (color: number) => readOne({ 385: color }).fill
  expect(fillOf(0x08000004)).toEqual({ kind: 'solid', color: '#444444', colorIndex: 4, opacity: 1 })
  // Place 9 isn't in the scheme, so the fallback for fills, white, is used, but the index is still
  // reported.
  expect(fillOf(0x08000009)).toEqual({ kind: 'solid', color: '#ffffff', colorIndex: 9, opacity: 1 })
  expect(fillOf(0x00332211)).toMatchObject({ color: '#112233' })
  // 5 and 8 are the system colours that `colorOf` knows. 0xf0 isn't among them and falls back to
  // white.
  expect([0x10000005, 0x10000008, 0x100000f0].map(value => (fillOf(value) as { color: string }).color)).toEqual([
    '#ffffff',
    '#000000',
    '#ffffff',
  ])
})

test('lines, pictures and text boxes have no fill unless they ask for one, and pictures no line', () => {
  const looks = (preset: number) => {
    const { fill, line } = readOne({}, preset)
    return [fill.kind, Boolean(line)]
  }
  expect([1, 20, 32, 75, 202].map(looks)).toEqual([
    ['solid', true],
    ['none', true],
    ['none', true],
    ['none', false],
    ['none', true],
  ])
  // Explicit flags win over what the preset implies: bit 4 of 447 turns the fill on and bit 3 of
  // 511 the line.
  expect(readOne({ 447: flags([4]), 511: flags([3]) }, 75)).toMatchObject({
    fill: { kind: 'solid' },
    line: { color: '#000000', width: 1, opacity: 1, cap: 'butt' },
  })
  // The width is 28575 / 9525 = 3, and the dash of one width on and one off grows with it to [3,
  // 3].
  expect(readOne({ 459: 28575, 462: 2, 464: 1, 465: 5, 471: 0, 449: wide(0.5) }).line).toEqual({
    color: '#000000',
    width: 3,
    opacity: 0.5,
    dash: [3, 3],
    startArrow: 'triangle',
    endArrow: 'open',
    cap: 'round',
  })
  // A line of width 0 still gets a dash of [1, 1], since lengths of 0 would leave no pattern.
  expect(readOne({ 459: 0, 462: 2 }).line).toMatchObject({ width: 0, dash: [1, 1] })
})

const stopsOf = (fill: PptFill) =>
  fill.kind === 'gradient' && fill.stops.map(({ position, color }) => [position, color])

test('gradients run to a shade of their colour, back again, or through many colours', () => {
  const gradient = (properties: Record<number, number | Uint8Array>) =>
    readOne({ 384: 7, 385: 0x0000ff, 387: 0xff0000, ...properties }).fill
  const [red, blue] = ['#ff0000', '#0000ff']
  expect(gradient({ 395: wide(-45) })).toMatchObject({ gradientType: 'linear', angle: -45, gradientScaled: true })
  expect(stopsOf(gradient({}))).toEqual([
    [0, red],
    [1, blue],
  ])
  // A focus of 50 puts the second colour in the middle and the first at both ends; -50 swaps the
  // two. `>>> 0` is needed because a property holds an unsigned number.
  expect(stopsOf(gradient({ 396: 50 }))).toEqual([
    [0, red],
    [0.5, blue],
    [1, red],
  ])
  expect(stopsOf(gradient({ 396: -50 >>> 0 }))).toEqual([
    [0, blue],
    [0.5, red],
    [1, blue],
  ])
  expect(stopsOf(gradient({ 396: 100 }))).toEqual([
    [0, blue],
    [1, red],
  ])
  // Negative angles count from the other end.
  const turned = (focus: number) => stopsOf(gradient({ 395: wide(-45), 396: focus >>> 0 }))
  // Turning the angle negative swaps 0 with 100 and 50 with -50, so each list has to equal the one
  // for its partner without an angle.
  expect([0, 50, -50, 100].map(turned)).toEqual([100, -50, 50, 0].map(focus => stopsOf(gradient({ 396: focus >>> 0 }))))
  // The value splits into kind 0x10, amount 0x80, change 1 (darker) and index 0xf0. Red becomes
  // 200 * 128 / 255 = 100, green 150 * 128 / 255 = 75 and blue 100 * 128 / 255 = 50, which is
  // "#644b32".
  expect(stopsOf(gradient({ 385: 0x6496c8, 387: 0x108001f0 }))).toEqual([
    [0, '#c89664'],
    [1, '#644b32'],
  ])
  // Change 2 is lighter, and amount 0 goes all the way: 255 - (255 - channel) * 0 / 255 = 255 for
  // each channel.
  expect(stopsOf(gradient({ 385: 0x6496c8, 387: 0x100002f0 }))).toEqual([
    [0, '#c89664'],
    [1, '#ffffff'],
  ])
  const stop = (color: number, position: number) => u32(color, wide(position))
  // The stops are out of order on purpose, as the result has to be sorted by position. The middle
  // one takes its colour from the scheme.
  const rainbow = propertyArray(stop(0x0000ff, 0), stop(0xff0000, 1), stop(0x08000001, 0.5))
  expect(stopsOf(gradient({ 407: rainbow }))).toEqual([
    [0, red],
    [0.5, '#111111'],
    [1, blue],
  ])
  // One stop makes no gradient, so the two plain colours are used.
  expect(stopsOf(gradient({ 407: propertyArray(stop(1, 0)) }))).toEqual([
    [0, red],
    [1, blue],
  ])
})

test('a picture in a property is decoded once for all shapes that inherit it', () => {
  const jpeg = u8(0xff, 0xd8, 0xff, 0xd9)
  // The 17 bytes before the picture are the header that a stored JPEG has in its record.
  const stored = atom(0xf01d, [new Uint8Array(17), jpeg], { instance: 0x46a })
  const master = { children: drawing(shape({ id: 9, box, properties: { 384: 3, 390: stored } })) }
  // Property 769 names the master's shape by its ID. Both followers inherit the same bytes, which
  // must end up as one asset.
  const follower = shape({ properties: { 769: 9 } })
  const { shapes, assets, codes } = read([follower, follower], { masters: [master] })
  expect(shapes.map(({ fill }) => fill)).toMatchObject([{ imageStyle: 'picture' }, { imageStyle: 'picture' }])
  expect(assets.map(({ bytes }) => bytes)).toEqual([jpeg])
  expect(codes).toEqual([])
  // Three bytes are too few for a record header, so the fill falls back to its colour, with one
  // code for the bad data and one for the missing image.
  const broken = readOne({ 384: 3, 390: u8(1, 2, 3), 385: 0x0000ff })
  expect(broken).toMatchObject({ fill: { color: '#ff0000' }, codes: ['INLINE_BLIP_INVALID', 'FILL_IMAGE_MISSING'] })
  expect(readOne({ 260: 3 })).toMatchObject({ kind: 'unsupported', codes: ['SHAPE_IMAGE_MISSING'] })
})

test('shapes that clear a colour of a picture show it without that colour', () => {
  const pixel = atob('iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAAD0lEQVQI12P4z8DAwPAfAAcAAf921adgAAAAAElFTkSuQmCC')
  const png = Uint8Array.from(pixel, character => character.charCodeAt(0))
  const stored = atom(0xf01e, [new Uint8Array(17), png], { instance: 0x6e0 })
  const master = { children: drawing(shape({ id: 9, box, properties: { 260: stored } })) }
  const follower = (color: number) => shape({ properties: { 263: color, 769: 9 } })
  // Two followers clear the same colour and have to share one changed asset. 0xffffffff clears
  // none, so the third keeps the original bytes.
  const { shapes, assets } = read([0x0000ff, 0x0000ff, 0xffffffff].map(follower), { masters: [master] })
  const [first, second, whole] = shapes.map(({ image }) => assets.find(({ id }) => id === image?.assetId))
  expect(first!.bytes.length).toBeGreaterThan(png.length)
  expect(second).toBe(first)
  expect(whole!.bytes).toEqual(png)
})

test('a drawing takes the colours of its slide where its shape says so', () => {
  const line = wmf([wmfRecord(0x0213, 9, 9), wmfRecord(0)])
  // The 34 bytes of a metafile header: length, four bounds, a size of one pixel each way, and the
  // stored length. The first 0xfe says that the data isn't compressed.
  const header = [u32(line.length, 0, 0, 0, 0, 9525, 9525, line.length), u8(0xfe, 0xfe)]
  const stored = atom(0xf01b, [new Uint8Array(16), ...header, line], { instance: 0x216 })
  const master = { children: drawing(shape({ id: 9, box, properties: { 260: stored } })) }
  const black = new Uint8Array(34)
  const follower = (isOn: number) => {
    // The change points to place 4 of the slide's scheme, hence "#444444" when the first number is
    // 1. With 0 the same record has no effect and the line stays black.
    const change = atom(RT.RecolorInfoAtom, [u16(isOn, 1, 0, 0, 0, 0), u16(1, 0, 0, 0), u8(4, 0), black])
    return shape({ properties: { 769: 9 }, children: container(RT.OfficeArtClientData, change) })
  }
  const { shapes, assets } = read([follower(1), follower(0)], { masters: [master] })
  const shown = shapes.map(({ image }) =>
    new TextDecoder().decode(assets.find(({ id }) => id === image?.assetId)?.bytes),
  )
  expect(shown.map(svg => /stroke="(.*?)"/.exec(svg)?.[1])).toEqual(['#444444', '#000000'])
})

test('shadows are read as far as they can be drawn', () => {
  const on = flags([1])
  const offset = 25400 / 9525
  const plain = { type: 0, color: '#808080', opacity: 1, offsetX: offset, offsetY: offset }
  // With nothing but the flag set, the shadow gets its defaults, among them an offset of 25400 /
  // 9525, about 2.67 pixels.
  expect(readOne({ 575: on }).shadow).toMatchObject(plain)
  expect(readOne({ 575: on }).shadow).not.toHaveProperty('secondOffsetX')
  expect(readOne({}).shadow).toBeUndefined()
  // The second offset mirrors the first: 9525 and 19050 are 1 and 2 pixels, so -1 and -2 are
  // expected. The value at 519 doesn't show in it.
  expect(readOne({ 512: 5, 517: 9525, 518: 19050, 519: 1, 575: on }).shadow).toMatchObject({
    type: 5,
    secondOffsetX: -1,
    secondOffsetY: -2,
    highlightColor: '#cbcbcb',
  })
  // `flags([], [4])` makes bit 4 count while it is off, which says outright that the shape has no
  // fill.
  const obscured = { 575: flags([0, 1]), 447: flags([], [4]) }
  expect(readOne(obscured)).toMatchObject({ shadow: { obscured: true }, codes: ['SHAPE_EFFECT_UNSUPPORTED'] })
  // This shadow is left out rather than drawn wrongly, and its properties are listed so that the
  // loss can be seen.
  const rich = readOne({ 512: 2, 521: 7, 575: on })
  expect(rich.shadow).toBeUndefined()
  expect(rich.source.unsupportedProperties).toEqual([512, 521, 575])
})

test('text bent into shape is also there as plain text', () => {
  // Strings end with a null that must not reach the result. The size is in points: 30 * 96 / 72 =
  // 40 pixels.
  const words = { 192: utf16('Sale\0'), 197: utf16('Serif\0'), 195: wide(30), 196: wide(6), 194: 7 }
  const { wordArt, text: frame, path } = readOne({ ...words, 255: flags([5]), 327: 9 }, 136)
  expect(wordArt).toEqual({
    text: 'Sale',
    fontFamily: 'Serif',
    fontSize: 40,
    spacing: 5,
    bold: true,
    italic: false,
    vertical: false,
    alignment: 'center',
    warpPreset: 136,
    adjustments: [9, 0, 0, 0, 0, 0, 0, 0],
  })
  expect(path).toBeUndefined()
  expect(frame?.paragraphs[0]).toMatchObject({
    style: { alignment: 'center' },
    runs: [{ text: 'Sale', style: { fontFamily: 'Serif', fontSize: 40, color: '#000000' } }],
  })
  // Bit 14 counts but is off, so the text isn't bent. The words have to remain as ordinary text.
  const off = readOne({ ...words, 255: flags([], [14]) })
  expect([off.wordArt, off.text?.sourceText]).toEqual([undefined, 'Sale'])
})

test('a shape with depth takes its fill for its sides', () => {
  const depth = flags([3])
  expect(readOne({ 385: 0x0000ff, 703: depth }).extrusion).toEqual({
    depth: 48,
    forward: 0,
    rotationX: 0,
    rotationY: 0,
    skewAngle: -135,
    skewAmount: 50,
    color: '#ff0000',
    ambient: 20000 / 65536,
    diffuse: 1,
    metallic: false,
    parallel: true,
  })
  // Values out of range are held at their limits: the depth of -5 becomes 0 and the turn of 120
  // becomes 90. Bit 2 of 767 is off, so a camera is expected.
  const turned = readOne({ 645: -5 >>> 0, 647: 0x08000001, 703: flags([3, 1]), 704: wide(120), 767: flags([], [2]) })
  expect(turned.extrusion).toMatchObject({
    depth: 0,
    rotationY: 90,
    color: '#111111',
    colorIndex: 1,
    origin: { x: 0.5, y: -0.5 },
  })
  expect(turned.extrusion?.camera?.x).toBeCloseTo(131.234, 3)
  expect(turned.codes).toEqual(['EXTRUSION_SHADING_APPROXIMATED', 'EXTRUSION_CAMERA_UNITS_COMPAT'])
  // With bit 4 of 767 off, the turn of 20 is ignored.
  const free = readOne({ 642: 1, 703: depth, 704: wide(20), 767: flags([], [4]) })
  expect(free.extrusion).toMatchObject({ rotationY: 0 })
  expect(free.codes[0]).toBe('EXTRUSION_PARAMETERS_UNSUPPORTED')
})

/**
 * The index counts from 0, so `reference(1)` means the second text of the slide list.
 */
const reference = (index: number) => atom(RT.OutlineTextRefAtom, u32(index))

test('a text box holds its own text, or one of the slide list', () => {
  const holding = (...records: Uint8Array[]) => shape({ box, children: textBox(...records) })
  const insets = { 129: 95250, 133: 2, 135: 4, 136: 2, 191: flags([1]) }
  const { shapes, codes } = read(
    [
      holding(reference(1)),
      holding(reference(1), text('own')),
      holding(reference(2)),
      shape({ box, properties: insets, children: textBox(reference(1)) }),
      // A container that isn't marked as one.
      shape({ box, children: container(RT.OfficeArtClientTextBox, text('hidden'), { version: 0 }) }),
    ],
    { slides: [{ texts: [text('first'), text('second')] }] },
  )
  // A box's own text wins over its reference. The third box asks for a text that the list of two
  // doesn't have, which is the one warning. The last shows that records in an unmarked container
  // are still found.
  expect(shapes.map(({ text: frame }) => frame?.sourceText)).toEqual(['second', 'own', undefined, 'second', 'hidden'])
  expect(codes).toEqual(['OUTLINE_TEXT_MISSING'])
  // The defaults are a tenth of an inch at the sides and half of that above and below: 96 / 10 =
  // 9.6 and 4.8 pixels.
  expect(shapes[0].text).toMatchObject({
    margins: { left: 9.6, top: 4.8, right: 9.6, bottom: 4.8 },
    verticalAlignment: 'top',
    wrap: true,
    autofit: 'none',
  })
  // Only the left margin was set, to 95250 / 9525 = 10, so the top one keeps its default.
  expect(shapes[3].text).toMatchObject({
    margins: { left: 10, top: 4.8 },
    verticalAlignment: 'middle',
    wrap: false,
    autofit: 'resize',
    direction: 'vertical270',
  })
})

test('each text box puts a text of the slide list under its own ruler', () => {
  // The margin is 120 / 6 = 20 pixels, and the indent is measured from it: (60 - 120) / 6 = -10.
  const ruler = atom(RT.TextRulerAtom, [u32(0x108), u16(120, 60)])
  const { shapes } = read(
    [textBox(reference(0), ruler), textBox(reference(0))].map(children => shape({ children })),
    {
      slides: [{ texts: text('shared', 4, formatting([[7, 0, [0x49, 9, 45]]], [[7, [0x20000, 30]]])) }],
    },
  )
  const [first, second] = shapes.map(({ text: frame }) => frame!.paragraphs[0].style)
  // The bullet is 45 percent of the text's 30 points: 40 pixels * 0.45 = 18.
  expect(first).toMatchObject({ marginLeft: 20, indent: -10, bullet: { size: 18 } })
  expect(second.bullet).toEqual(first.bullet)
  // Both boxes show the same text of the list, so this fails if the ruler of the first changes
  // what the second reads.
  expect(second.marginLeft).not.toBe(20)
})

test('a placeholder follows the one of the master that it fills', () => {
  const filled = (id: number, color: number, type: number, position: number) =>
    shape({ id, box, properties: { 385: color }, children: placeholder(type, position) })
  const master = {
    children: drawing(filled(5, 0x0000ff, 9, 3), filled(6, 0x00ff00, 9, 4), filled(7, 0xff0000, 8, 4)),
  }
  const fills = [
    shape({ children: placeholder(9, 4) }),
    shape({ children: placeholder(9, 0xffffffff) }),
    shape({ children: placeholder(9, 5) }),
    shape({ children: placeholder(9, 4), properties: { 769: 7 } }),
    shape({ children: placeholder(9, 4), properties: { 769: 99 } }),
  ]
  const { shapes } = read(fills, { masters: [master] })
  // In turn: type and position both match; a position of 0xffffffff takes the first shape of the
  // type; position 5 matches nothing; an ID in 769 goes before the placeholder; and an unknown ID
  // doesn't fall back to the placeholder.
  expect(shapes.map(({ fill }) => fill.kind === 'solid' && fill.color)).toEqual([
    '#00ff00',
    '#ff0000',
    '#ffffff',
    '#0000ff',
    '#ffffff',
  ])
})

test('flags of nearer tables count only where they are said to', () => {
  const box9 = shape({ id: 9, box, preset: 202, properties: { 447: flags([4]), 385: 0x0000ff } })
  // Bit 4 is 0 in this table too, but only bit 5 is marked as counting. The fill that the master
  // turned on must therefore stay on.
  const second = propertyTable({ 447: flags([], [5]) }, RT.OfficeArtTertiaryFOPT)
  const follower = shape({ box, preset: 202, properties: { 769: 9 }, children: second })
  const { shapes } = read([follower], { masters: [{ children: drawing(box9) }] })
  expect(shapes[0].fill).toMatchObject({ kind: 'solid', color: '#ff0000' })
})

test('what the presentation keeps for shapes that are still to be made changes none that are there', () => {
  // Each of these would show if it were applied: 133 would stop the wrapping, 385 would make the
  // fill red and 447 would remove it.
  const defaults = propertyTable({ 133: 2, 385: 0x0000ff, 447: flags([], [4]) })
  const document = container(RT.PPDrawingGroup, container(RT.OfficeArtDggContainer, defaults))
  const { shapes } = read([shape({ box, children: textBox(text('long')) })], { document })
  expect(shapes[0]).toMatchObject({ fill: { kind: 'solid', color: '#ffffff' }, text: { wrap: true } })
})

test('a shape on its side has its own width and height', () => {
  const turned = (degrees: number) => readOne({ 4: wide(degrees) }).bounds
  const upright = { x: 10, y: 20, width: 30, height: 40 }
  // Width and height change places around the same centre, (25, 40): 25 - 40 / 2 = 5 and 40 - 30 /
  // 2 = 25.
  const onSide = { x: 5, y: 25, width: 40, height: 30 }
  // The swap starts at 45 degrees and ends just before 135, and again from 225 up to 315. So -90,
  // which is 270, swaps, while -45, which is 315, doesn't.
  expect([0, 44, 45, 90, 134, 135, 180, 270, -90, -45].map(turned)).toEqual([
    upright,
    upright,
    onSide,
    onSide,
    onSide,
    upright,
    upright,
    onSide,
    onSide,
    upright,
  ])
})

test('a flipped shape is turned the other way round', () => {
  const turned = (...shapeFlags: number[]) => {
    const shapes = shapeFlags.map(flip => shape({ box, flags: flip, properties: { 4: wide(30) } }))
    return read(shapes).shapes.map(({ rotation }) => rotation)
  }
  // One flip, in either direction, reverses the sign of the turn, and two cancel out.
  expect(turned(0, 0x40, 0x80, 0xc0)).toEqual([30, -30, -30, 30])
})
