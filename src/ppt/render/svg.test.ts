/*
 * Holds the rendered SVG, read as text, to its promises about sound markup, drawing order,
 * transforms, pictures, media, links and warnings. Small factories build shapes, `draw` or
 * `drawShapes` renders the first slide, and the tests compare attributes, shape ids, texts or
 * warning codes taken from the parsed result. Unless a test passes other options, text comes out
 * as SVG text measured with the test font, whose letters are half as wide as high. At the usual
 * size of 20 a letter is thus 10 pixels wide, and the expected places can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { findElements, parseXml, textOf } from '../../codecs/text/xml'
import type { PptAsset, PptPresentation, PptShape, PptSlide, PptTextFrame } from '../model/types'
import { colouredShape, makeModel } from '../test-model'
import { renderSlide, type SlideRenderOptions } from './svg'
import { frame, measurer } from './test-text'

/**
 * `more` is spread last, so it can replace the fill, the kind or anything else that the plain
 * shape sets.
 */
const shape = (id: number, more: Partial<PptShape> = {}, box = { x: 0, y: 0, width: 200, height: 100 }): PptShape => ({
  ...colouredShape(id, '#123456', box),
  ...more,
})

/** The first slide, parsed, with the codes of its warnings. A slide that is no sound XML throws. */
const draw = (model: PptPresentation, options: SlideRenderOptions = {}) => {
  // The options come last, so that a test can override the text output and the measurer.
  const { html, warnings } = renderSlide(model, 0, { textOutput: 'svg', textMeasurer: measurer, ...options })
  const root = parseXml(html)
  return {
    html,
    root,
    codes: warnings.map(({ code }) => code),
    all: (name: string) => findElements(root, name).map(({ attributes }) => attributes),
    shapes: findElements(root, 'g').flatMap(({ attributes }) => attributes['data-ppt-shape'] ?? []),
    texts: findElements(root, 'text').map(textOf),
  }
}
const drawShapes = (shapes: PptShape[], options?: SlideRenderOptions, assets: PptAsset[] = []) =>
  draw({ ...makeModel({ shapes }), assets }, options)

test('whatever a file says, its slide is sound markup that loads and runs nothing', () => {
  // Closes an attribute and a tag, and holds a NUL, a lone surrogate and a vertical tab, which XML
  // 1.0 can't carry even when escaped. If one got through, `draw` would throw while parsing.
  const nasty = '"><script>\0\ud800</script>&\'\v'
  const text = frame(nasty, { run: { fontFamily: nasty, color: nasty, hyperlink: 'javascript:alert(1)' } })
  // The casts bring in values outside the declared types, as a file can hold any number or word.
  const line = { color: nasty, width: Number.NaN, opacity: 9, cap: nasty as 'round', startArrow: nasty as 'open' }
  const picture = { assetId: 'a', crop: { left: 0, top: 0, right: 0, bottom: 0 }, brightness: 0, contrast: 1 }
  const { html, all } = draw(
    {
      ...makeModel({
        name: nasty,
        shapes: [
          shape(1, { name: nasty, text, line, hyperlink: 'file:///etc/passwd', rotation: Number.POSITIVE_INFINITY }),
          shape(Number.NaN, { kind: 'image', preset: 75, image: picture, path: nasty }),
          shape(2, { path: 'M0 0"/><script/>' }),
        ],
      }),
      assets: [{ id: 'a', mimeType: 'image/png', bytes: new Uint8Array(3), sourceOffset: 0 }],
    },
    { className: nasty, assetUrl: () => 'https://example.com/a.png' },
  )
  // Links with `javascript:` or `file:` make no anchor, and a picture whose `assetUrl` is a web
  // address makes no image, so showing the slide fetches nothing.
  expect([...all('script'), ...all('a'), ...all('image')]).toEqual([])
  expect(html).not.toMatch(/NaN|Infinity|example\.com/)
})

test('only a slide that isn’t there or has no size is refused', () => {
  // The second slide exists but has no width, so index 1 passes the index check and fails at the
  // size check that follows it.
  const model = makeModel({}, { size: { width: 0, height: 5 } })
  // No slide stands at -1 or 2, and 1.5 is turned away because it is no integer.
  for (const index of [-1, 1.5, 2]) {
    expect(() => renderSlide(model, index)).toThrow(`Slide index ${index} is outside the presentation`)
  }
  expect(() => renderSlide(model, 1)).toThrow('Slide size must be finite and positive')
})

test('of a slide that holds more than can be drawn the shapes at the back are left', () => {
  const { shapes, codes } = drawShapes(Array.from({ length: 30_000 }, (_, index) => shape(index + 1)))
  // Shapes run from back to front, so the first one is kept when the limit cuts the list short.
  expect(shapes[0]).toBe('1')
  expect(shapes.length).toBeLessThan(30_000)
  // Many shapes are dropped, but the limit is told once.
  expect(codes).toEqual(['RENDER_LIMIT'])
})

test('no two slides share an id', () => {
  const line = { color: '#000000', width: 1, opacity: 1, endArrow: 'open' as const }
  // Each call draws an equal model anew, so ids have to differ between renders and not just within
  // one SVG. In a page that holds several slides, a reference to a shared id would find the first
  // slide's element.
  const ids = () =>
    draw(makeModel({ shapes: [shape(1, { preset: 20, line, text: frame('a') })] })).html.match(/ id="[^"]+/g) ?? []
  const all = [...ids(), ...ids()]
  // Keeps the test from passing on two empty lists.
  expect(all.length).toBeGreaterThan(3)
  expect(new Set(all).size).toBe(all.length)
})

test('a master lends its shapes and footers, never its titles, and none that the slide has itself', () => {
  const placeholder = (id: number, type: number) => shape(id, { placeholder: { type, position: 0 }, text: frame('*') })
  const page = makeModel({}).slides[0]
  const master = (id: number, masterId: number, shapes: PptShape[]): PptSlide => ({
    ...page,
    id,
    masterId,
    shapes,
    showMasterShapes: true,
  })
  // The two masters name each other, so a walk along `masterId` has to stop at one it has already
  // met.
  const masters = [
    master(1, 2, [
      shape(11),
      placeholder(12, 9),
      placeholder(13, 1),
      shape(14, { kind: 'group', children: [placeholder(15, 8), placeholder(16, 13)] }),
    ]),
    master(2, 1, [shape(21), placeholder(22, 9)]),
  ]
  const headersFooters = {
    showDate: false,
    showFooter: true,
    showSlideNumber: true,
    showHeader: false,
    useCurrentDate: false,
    useUserDate: false,
    format: 0,
  }
  const shown = (slide: Partial<PptSlide>, options?: SlideRenderOptions) =>
    draw({ ...makeModel({ masterId: 1, showMasterShapes: true, headersFooters, ...slide }), masters }, options).shapes
  // The farther master is drawn first and the slide's own shape last. 22 stays out although its
  // placeholder type is that of 12, and group 14 is kept while its member 16 is dropped, so groups
  // are sifted member by member.
  expect(shown({ shapes: [shape(1)] })).toEqual(['21', '11', '12', '14', '15', '1'])
  // The slide's own placeholder of type 9 takes the place of 12.
  expect(shown({ shapes: [placeholder(1, 9)] })).toEqual(['21', '11', '14', '15', '1'])
  // The slide has no shapes of its own here, so an empty list means that no master lent anything.
  expect(shown({ showMasterShapes: false })).toEqual([])
  expect(shown({}, { includeMaster: false })).toEqual([])
})

test('groups stretch shapes, but neither their lines nor their letters', () => {
  const line = { color: '#000000', width: 2, opacity: 1 }
  const member = shape(2, { line, text: frame('ab') }, { x: 10, y: 0, width: 50, height: 100 })
  // The group is 200 wide and its inner space 100, starting at x = 10. Members are therefore moved
  // by -10 and then stretched by 200 / 100 = 2 across, and by 1 down.
  const group = shape(1, { kind: 'group', groupBounds: { x: 10, y: 0, width: 100, height: 100 }, children: [member] })
  const { all } = drawShapes([group])
  const transforms = all('g').flatMap(({ transform }) => transform ?? [])
  expect(transforms).toContain('scale(2 1) translate(-10 0)')
  // The inverse of the stretch, 1 / 2 = 0.5, is set twice in a member that has both an outline and
  // a text to keep in shape.
  expect(transforms.filter(transform => transform === 'scale(0.5 1)')).toHaveLength(2)
  expect(all('rect')).toContainEqual(expect.objectContaining({ width: '100', height: '100', 'stroke-width': '2' }))
})

test('a line ends in the head that it names, or counts', () => {
  const headOf = (endArrow: string) => {
    const line = { color: '#000000', width: 1, opacity: 1, endArrow: endArrow as 'open' }
    // Takes only the drawing inside the first marker, so that two heads can be compared without
    // the ids around them. With no marker the result is undefined.
    return /<marker.*?<g [^>]*>(.*?)<\/g>/.exec(drawShapes([shape(1, { preset: 20, line })]).html)?.[1]
  }
  expect(headOf('oval')).toContain('<ellipse')
  expect(headOf('4')).toBe(headOf('oval'))
  expect(['none', '0'].map(headOf)).toEqual([undefined, undefined])
})

test.each([
  [{ flipH: true }, {}, 'translate(200 0) scale(-1 1)'],
  [{ flipV: true }, {}, 'translate(0 100) scale(1 -1)'],
  [{ flipH: true }, { flipH: true }, undefined],
])('text stays readable in a shape with %j in a group with %j', (own, around, transform) => {
  // Mirroring the text again within the shape's 200 × 100 box undoes the flip: `translate(200 0)
  // scale(-1 1)` takes x to 200 - x. Flips of shape and group along the same axis cancel out, so
  // that case needs no transform.
  const member = shape(2, { ...own, text: frame('ab') })
  const { all } = drawShapes([shape(1, { kind: 'group', ...around, children: [member] })])
  // The pattern is anchored at both ends, so it passes over transforms with further steps and
  // finds just the one that turns text back.
  const given = all('g').flatMap(each =>
    /^translate\S+ \S+ scale\S+ \S+$/.test(each.transform ?? '') ? [each.transform] : [],
  )
  expect(given).toEqual(transform ? [transform] : [])
})

test('a shape that grows with its text is drawn at its new height', () => {
  // Seven lines of 20 pixels need 140, more than the shape's 100.
  const { all } = drawShapes([shape(1, { text: frame('a\rb\rc\rd\re\rf\rg', { autofit: 'resize' }) })])
  expect(all('rect')).toContainEqual(expect.objectContaining({ width: '200', height: '140', fill: '#123456' }))
})

test('text that a page made itself needs only what is drawn of it', () => {
  // Drops `sourceText` and each paragraph's `level`, which the type demands, hence the cast.
  const { sourceText: _, paragraphs, ...text } = frame('ab')
  const own = { ...text, paragraphs: paragraphs.map(({ runs, style }) => ({ runs, style })) } as PptTextFrame
  expect(drawShapes([shape(1, { text: own })]).texts).toEqual(['ab'])
})

test('text reaches out of a frame that is too small for it, on the side that is free', () => {
  const placed = (more: Parameters<typeof frame>[1]) => {
    // 30 letters × 10 pixels make 300 in a shape 200 wide, and the inner `svg` has 5 more on
    // either side, hence 310. Its left edge is 0 - 5 for left-aligned text, (200 - 300) / 2 - 5 =
    // -55 for centred and 200 - 300 - 5 = -105 for right-aligned.
    const [svg] = drawShapes([shape(1, { text: frame('x'.repeat(30), { wrap: false, ...more }) })]).all('svg')
    return [svg.x, svg.width].map(Number)
  }
  expect(placed({})).toEqual([-5, 310])
  expect(placed({ paragraph: { alignment: 'center' } })).toEqual([-55, 310])
  expect(placed({ paragraph: { alignment: 'right' } })).toEqual([-105, 310])
})

test('readers see symbols, numbers and bullets as their author did', () => {
  const list = { scheme: 3, start: 6 }
  // Has both a letter and a number scheme, and the number wins.
  const bullet = { bullet: { text: 'l', fontFamily: 'Wingdings', number: list }, marginLeft: 30, indent: -30 }
  const { texts } = drawShapes([
    shape(1, { text: frame('one\r\rtwo', { paragraph: bullet }) }),
    shape(2, { text: frame('x', { paragraph: { ...bullet, bullet: { text: 'l', fontFamily: 'Wingdings' } } }) }),
    shape(3, { text: frame('\uf061b', { run: { fontFamily: 'Symbol' } }) }),
  ])
  // The empty paragraph between the two uses up no number, so 7 follows 6. Letters of symbol fonts
  // become the Unicode signs they stand for, also when given as private-use codes: U+F061 is the
  // font's `a`, an alpha.
  expect(texts).toEqual(['6.', 'one', '7.', 'two', '●', 'x', 'αβ'])
  const [raised] = drawShapes([
    shape(1, { text: frame('2', { run: { fontSize: 30, baseline: 30, hyperlink: '#slidor-next' } }) }),
  ]).all('text')
  // Raised text is drawn at two thirds of its size, 30 × 2 / 3 = 20, and a link is underlined
  // though its style doesn't ask for it.
  expect(raised).toMatchObject({ 'font-size': '20', 'text-decoration': 'underline' })
})

test('words stand in the order in which they are read', () => {
  const order = (text: string, direction?: 'rtl') => {
    const words = findElements(
      drawShapes([shape(1, { text: frame(text, { wrap: false, paragraph: { ...(direction && { direction }) } }) })])
        .root,
      'text',
    )
    // A right-to-left word is placed by its right edge, which is also the left edge of the next
    // piece. Taking off 1 breaks that tie: a word from 40 to 80 counts as 79 and sorts before the
    // piece that starts at 80.
    const left = ({ attributes }: (typeof words)[number]) => Number(attributes.x) - (attributes.direction ? 1 : 0)
    return words
      .sort((a, b) => left(a) - left(b))
      .map(textOf)
      .filter(word => word.trim())
      .join(' ')
  }
  // Numbers after Hebrew words join their right-to-left run, so the words change places while the
  // digits within each number don't.
  expect(order('ab שלום עולם 12 34 cd')).toBe('ab 34 12 עולם שלום cd')
  // Here the paragraph itself runs from the right, and `ab cd 12` stays together as one
  // left-to-right stretch.
  expect(order('שלום ab cd 12 עולם', 'rtl')).toBe('עולם ab cd 12 שלום')
})

const png = (id: string, more: Partial<PptAsset> = {}): PptAsset => ({
  id,
  mimeType: 'image/png',
  bytes: Uint8Array.of(1, 2, 3),
  sourceOffset: 0,
  ...more,
})
/**
 * The crop is given in shares of the picture's sides, not in pixels.
 */
const picture = (id: number, assetId: string, crop = { left: 0, top: 0, right: 0, bottom: 0 }) =>
  shape(id, { kind: 'image', preset: 75, image: { assetId, crop, brightness: 0, contrast: 1 } })

test('pictures are cropped, held once however often they show, and missed aloud', () => {
  const cropped = picture(1, 'a', { left: 0.25, top: 0, right: 0.25, bottom: 0.5 })
  const { all, codes, texts } = drawShapes([cropped, picture(2, 'a'), picture(3, 'b')], {}, [
    png('a'),
    png('b', { mimeType: 'image/tiff' }),
  ])
  // Half the picture's width and half its height show in 200 × 100, so the whole is 400 × 200 and
  // starts at -0.25 × 400 = -100.
  expect(all('image')).toEqual([
    expect.objectContaining({ 'xlink:href': 'data:image/png;base64,AQID', x: '-100', width: '400', height: '200' }),
  ])
  // The second picture reuses the first, cropped one: 100 to the right undoes its x of -100, and
  // 200 / 400 = 0.5 brings it to its own size.
  expect(all('use')[0].transform).toBe('translate(0 0) scale(0.5 0.5) translate(100 0)')
  expect([codes, texts]).toEqual([['IMAGE_NOT_RENDERABLE'], ['Image unavailable']])
  expect(drawShapes([picture(3, 'b')], { showUnsupported: false }).texts).toEqual([])
  // 0.6 + 0.5 crops away more than the whole width. Nothing is left to show, which is no reason
  // for a warning.
  expect(drawShapes([picture(1, 'a', { left: 0.6, top: 0, right: 0.5, bottom: 0 })], {}, [png('a')])).toMatchObject({
    codes: [],
    texts: [],
  })
})

test('a picture shows the frame that its author drew around it', () => {
  const line = { color: '#ff0000', width: 3, opacity: 1 }
  const { all } = drawShapes([picture(1, 'a'), { ...picture(2, 'a'), line }], {}, [png('a')])
  const frames = all('rect').filter(({ stroke }) => stroke)
  // The frame has no fill, as it would otherwise cover the picture.
  expect(frames).toEqual([expect.objectContaining({ width: '200', fill: 'none', stroke: '#ff0000' })])
})

test('films and sounds play from the file alone, or show their picture', () => {
  const media = { mediaId: 7, kind: 'audio' as const, assetId: 's', posterAssetId: 'a', loop: true }
  const assets = [png('a'), png('s', { mimeType: 'audio/wav' })]
  const { all } = drawShapes([shape(1, { media })], {}, assets)
  expect(all('audio')).toEqual([
    expect.objectContaining({ 'data-ppt-media': '7', loop: 'loop', src: 'data:audio/wav;base64,AQID' }),
  ])
  // Wide enough for the button that plays it.
  expect(all('foreignObject')).toEqual([expect.objectContaining({ width: '300' })])
  const still = drawShapes([shape(1, { media })], { mediaControls: false }, assets)
  expect([still.all('audio').length, still.all('image').length]).toEqual([0, 1])
  // No assets are passed here, so the sound's id leads nowhere.
  expect(drawShapes([shape(1, { media: { ...media, assetId: 'x' } })]).codes).toEqual(['MEDIA_SOURCE_UNAVAILABLE'])
})

test('links and animated shapes can be found by a slideshow', () => {
  const effect = { kind: 'appear', phase: 'entrance', trigger: 'click', delayMs: 0, durationMs: 0 } as const
  const shapes = [shape(1, { hyperlink: '#slidor-next' }), shape(2, { hyperlink: 'https://example.com/?a&b' })]
  const { all } = draw(makeModel({ shapes, timeline: { effects: [{ ...effect, targetShapeId: 2 }] } }))
  // A link within the slideshow stays in its window, while a web link opens a new one that gets no
  // hold on this page.
  expect(all('a')).toEqual([
    { href: '#slidor-next' },
    { href: 'https://example.com/?a&b', target: '_blank', rel: 'noopener noreferrer' },
  ])
  expect(all('g')).toContainEqual({ 'data-ppt-animation': '2', 'data-ppt-parent': '1 0 0 1' })
})

test('a slide is told what is wrong with it and its masters, and not what is wrong with others', () => {
  const diagnostic = (code: string, slideId?: number) => ({
    code,
    severity: 'info' as const,
    message: '',
    ...(slideId && { slideId }),
  })
  // Type 10 is played for directions 0 to 3, so direction 4 brings a warning, and the enabled
  // sound brings another.
  const transition = { type: 10, direction: 4, manualAdvance: true, soundId: 0, soundEnabled: true, loopSound: false }
  const model = makeModel({ masterId: 5, transition, shapes: [shape(1, { preset: 999 })] }, {})
  // 256 and 257 are the ids of the first and second slide. 5 counts as related through the slide's
  // `masterId`.
  model.diagnostics = [diagnostic('ALL'), diagnostic('OTHER', 257), diagnostic('MASTER', 5), diagnostic('OWN', 256)]
  // The model's own notes come first, in their order, then those made while drawing, where the
  // transition is checked before the shapes.
  expect(draw(model).codes).toEqual([
    'ALL',
    'MASTER',
    'OWN',
    'TRANSITION_EFFECT_UNSUPPORTED',
    'TRANSITION_SOUND_MANUAL',
    'PRESET_APPROXIMATED',
  ])
})
