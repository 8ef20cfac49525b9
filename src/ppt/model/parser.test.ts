/*
 * Builds small binary presentations in memory and runs the whole parser on them, so that a rule is
 * tested from the container file down to the finished slides. Builders from the test helpers write
 * the records; a test changes just the parts that its rule depends on. Damage is sorted by two
 * helpers: one gives the code of an error that ended the parse, the other the codes of what was
 * merely reported. The tests share no state, so they can run in any order.
 */
import { expect, test } from 'vitest'
import { PptError } from '../../codecs/binary/errors'
import { CompoundFile } from '../../codecs/packages/compound-file'
import { compoundFile } from '../../codecs/packages/test-compound-file'
import {
  atom,
  concat,
  container,
  drawing,
  type PresentationParts,
  placeholder,
  presentation,
  presentationFile,
  propertyTable,
  shape,
  text,
  textBox,
  u8,
  u16,
  u32,
} from '../test-presentation'
import { DEFAULT_LIMITS, RT } from './constants'
import { parsePpt } from './parser'
import type { PptParseOptions } from './types'

/** The code of the error that ends a parse. */
const errorOf = (file: Uint8Array, options?: PptParseOptions) => {
  try {
    parsePpt(file, options)
  } catch (error) {
    // Other errors are thrown on, so that a crash inside the parser fails the test instead of
    // passing for a refusal.
    if (error instanceof PptError) return error.code
    throw error
  }
  // A parse that went through gives undefined, which lets a test pin the highest value that a
  // limit still accepts.
  return undefined
}

/**
 * Throws when the parse fails, so even an empty list shows that the parse reached its end.
 */
const codesOf = (parts: PresentationParts) => parsePpt(presentation(parts)).diagnostics.map(({ code }) => code)

/**
 * Such a box holds no words, just an index into the slide's texts in the slide list: 0 takes the
 * first. The slide needs `texts` as well.
 */
const outline = (index: number) => textBox(atom(RT.OutlineTextRefAtom, u32(index)))

/**
 * Red sits in the lowest byte, so 0x0000ff is read as #ff0000. A colour's place in the list is the
 * index by which shapes refer to it.
 */
const scheme = (...colors: number[]) => atom(RT.ColorSchemeAtom, u32(...colors), { instance: 1 })

test('what is no presentation, or asks for impossible limits, is refused by name', () => {
  const file = presentation()
  // The first two bytes are checked before the container is opened, so four bytes are enough to
  // get this answer.
  expect(errorOf(Uint8Array.from([0x50, 0x4b, 3, 4]))).toBe('UNSUPPORTED_PPTX')
  expect(errorOf(u8(1))).toBe('NOT_CFB')
  // 0 and -1 aren't above zero, 1.5 and 2 ** 53 aren't safe integers, and an explicit undefined
  // replaces the default when the options are merged.
  for (const maxSlides of [0, -1, 1.5, 2 ** 53, undefined]) {
    expect(() => parsePpt(file, { limits: { maxSlides } })).toThrow('Invalid parse limit maxSlides')
  }
  expect(errorOf(presentation({ size: [0, 720] }))).toBe('SLIDE_SIZE')
  expect(errorOf(presentation({ size: [1_000_000, 720] }))).toBeUndefined()
  expect(errorOf(presentation({ size: [1_000_001, 720] }))).toBe('SLIDE_SIZE')
})

test('slides come in the order of their list, with their names, numbers and notes', () => {
  const slide = (words: string) => ({ texts: text(words), children: drawing(shape({ children: outline(0) })) })
  const notes = { children: drawing(shape({ children: textBox(text('Say hello')) })) }
  const file = presentation({
    size: [960, 720],
    firstSlideNumber: 4,
    omitTitlePlace: true,
    slides: [
      { ...slide(' \r'), layout: 0 },
      { ...slide('Second'), notesId: 512 },
    ],
    notes: [notes],
    masters: [{}],
  })
  const { slides, size, metadata, stats, masters } = parsePpt(file)
  expect(size).toEqual({ width: 960, height: 720 })
  // The number is firstSlideNumber plus the index: 4 + 0 and 4 + 1. A text of nothing but white
  // space gives no name.
  expect(slides.map(({ id, name, displayNumber }) => [id, name, displayNumber])).toEqual([
    [256, undefined, 4],
    [257, 'Second', 5],
  ])
  // It takes both layout 0 and omitTitlePlace; the second slide lacks the layout.
  expect(slides.map(({ suppressHeaderFooter }) => suppressHeaderFooter)).toEqual([true, false])
  expect(slides.map(({ shapes }) => shapes[0].text?.sourceText)).toEqual([' \r', 'Second'])
  expect(slides[1].notes?.map(({ sourceText }) => sourceText)).toEqual(['Say hello'])
  expect(masters).toHaveLength(1)
  expect(metadata).toMatchObject({ slideCount: 2, firstSlideNumber: 4 })
  // Six headers of patriarchs and shapes; the master has no drawing.
  expect(stats.shapeCount).toBe(6)
  // The limit is inclusive: 6 shapes pass under 6 and fail under 5.
  expect(errorOf(file, { limits: { maxShapes: 6 } })).toBeUndefined()
  expect(errorOf(file, { limits: { maxShapes: 5 } })).toBe('LIMIT_SHAPES')
  expect(errorOf(file, { limits: { maxSlides: 1 } })).toBe('LIMIT_SLIDES')
  expect(codesOf({ slides: [] })).toEqual(['EMPTY_PRESENTATION'])
  // An empty list alone is merely reported, but here a slide object exists that the list doesn't
  // name, so the list counts as damaged.
  expect(errorOf(presentation({ slides: [], objects: [container(RT.Slide, [])] }))).toBe('SLIDE_LIST')
})

test('each object is taken from the newest save that lists it', () => {
  const document = (width: number, ...slides: number[]) => {
    const sizes = atom(RT.DocumentAtom, [u32(width * 6, 600, 600, 600, 1, 1, 0, 0), u16(1, 0), u8(0, 0, 0, 0)])
    const entries = slides.map(persistId => atom(RT.SlidePersistAtom, u32(persistId, 0, 0, 254 + persistId, 0)))
    return container(RT.Document, [sizes, container(RT.SlideListWithText, entries)])
  }
  const slide = (id: number) => container(RT.Slide, drawing(shape({ id })))
  // A place in each row is a persist ID, counted from 1, and undefined leaves that object to an
  // earlier save. Object 1 comes from the second row, object 2 from the first and object 3 from
  // the third.
  const edits = [
    [document(100, 2, 3), slide(1), slide(2)],
    [document(200, 2, 3), undefined, slide(3)],
    [undefined, undefined, slide(4)],
  ]
  const { size, slides } = parsePpt(presentationFile(edits))
  expect(size.width).toBe(200)
  expect(slides.map(({ shapes }) => shapes[0].id)).toEqual([1, 4])
  // Slides that were deleted stay in the file.
  expect(parsePpt(presentationFile([...edits, [document(300)]]))).toMatchObject({ size: { width: 300 }, slides: [] })
})

test('of a file for PowerPoint 95 and 97 the newer half is read, and the older alone is refused by name', () => {
  const file = new CompoundFile(presentation({ size: [300, 200] }), DEFAULT_LIMITS)
  const inStorage = (name: string) => ({ [`PP97_DUALSTORAGE/${name}`]: file.getStream(name)! })
  // These streams hold one byte each, so the parse of `both` can succeed only if the ones in the
  // storage are preferred.
  const older = { 'PowerPoint Document': u8(1), 'Current User': u8(2), 'PersistentStorage Directory': u8(3) }
  const both = compoundFile({ ...older, ...inStorage('PowerPoint Document'), ...inStorage('Current User') })
  expect(parsePpt(both).size).toEqual({ width: 300, height: 200 })
  // Matched by message, since the code NOT_PPT is also used for missing streams.
  expect(() => parsePpt(compoundFile(older))).toThrow('PowerPoint 95')
})

test('a page takes colours, background and shapes from its master, or keeps its own', () => {
  const background = (color: number) => shape({ flags: 0x400, properties: { 385: color } })
  // The fill names entry 4 of the colour scheme instead of a colour, so its result shows whose
  // scheme the page used.
  const filled = shape({ id: 7, box: [0, 0, 10, 10], properties: { 385: 0x08000004 } })
  const master = {
    children: [scheme(1, 2, 3, 4, 0x0000ff, 6, 7, 8), drawing(background(0x00ff00), filled)],
  }
  const own = [scheme(1, 2, 3, 4, 0xff0000, 6, 7, 8), drawing(background(0x123456), filled)]
  // The first slide follows its master although it has a scheme and a background too. Flags of 0
  // make the second keep its own. The third names a master that isn't listed and has nothing
  // itself, so it falls back to the default colours and has no shapes.
  const { slides, masters } = parsePpt(
    presentation({
      masters: [master],
      slides: [{ children: own }, { children: own, flags: 0 }, { flags: 0, masterId: 99 }],
    }),
  )
  expect(masters[0].shapes.map(({ id }) => id)).toEqual([7])
  expect(slides.map(({ background }) => background)).toMatchObject([
    { color: '#00ff00' },
    { color: '#563412' },
    { color: '#ffffff' },
  ])
  expect(slides.map(({ shapes }) => shapes[0]?.fill)).toMatchObject([
    { color: '#ff0000', colorIndex: 4 },
    { color: '#0000ff', colorIndex: 4 },
    undefined,
  ])
})

test('a title master follows its own master, and a circle of masters is refused', () => {
  // Masters are numbered from here in the order of their list, so `first + 1` is the second one.
  // It is read while the first is still being read.
  const first = 2 ** 31
  const filled = (properties: Record<number, number>, position: number) =>
    drawing(shape({ id: 5, box: [1, 2, 3, 4], properties, children: placeholder(13, position) }))
  const { slides } = parsePpt(
    presentation({
      masters: [
        { masterId: first + 1, children: filled({ 385: 0x0000ff }, 0) },
        { children: filled({ 385: 0x00ff00, 448: 0x0000ff }, 0) },
      ],
      slides: [{ children: drawing(shape({ children: placeholder(13, 0xffffffff) })) }],
    }),
  )
  // The slide's shape has neither box nor colours. Its fill is that of the first master, which
  // overrides green, and its line comes through from the second, as the first sets none.
  expect(slides[0].shapes[0]).toMatchObject({
    bounds: { x: 1, y: 2, width: 3, height: 4 },
    fill: { color: '#ff0000' },
    line: { color: '#ff0000' },
  })
  expect(errorOf(presentation({ masters: [{ masterId: first + 1 }, { masterId: first }] }))).toBe('MASTER_CYCLE')
})

test('damaged notes, pictures and titles cost only themselves, a damaged slide ends the parse', () => {
  const slides = [{ notesId: 512 }]
  const brokenPicture = container(
    RT.PPDrawingGroup,
    container(RT.OfficeArtDggContainer, container(RT.OfficeArtBStoreContainer, atom(RT.OfficeArtFBSE, u8(1, 2)))),
  )
  // The drawing's child claims 2 ** 31 bytes, far more than there are. Notes are read under a
  // guard that turns this into a warning; slides have no such guard, so the same bytes end the
  // parse below.
  const file = presentation({ slides, notesMaster: {}, notes: [{ children: atom(RT.PPDrawing, u32(1, 2 ** 31, 3)) }] })
  const { slides: read, diagnostics } = parsePpt(file)
  expect(read[0].notes).toBeUndefined()
  expect(diagnostics.map(({ code, severity }) => [code, severity])).toEqual([['RECORD_LENGTH', 'warning']])
  expect(codesOf({ document: brokenPicture })).toEqual(['FBSE_HEADER'])
  // Damaged document properties aren't even reported.
  expect(codesOf({ streams: { '\u0005SummaryInformation': u8(1, 2, 3) } })).toEqual([])
  expect(errorOf(presentation({ slides: [{ children: atom(RT.PPDrawing, u32(1, 2 ** 31, 3)) }] }))).toBe(
    'RECORD_LENGTH',
  )
})

test('the title, the subject and the author are read in the encoding that they name', () => {
  const codePage = [u32(2), u16(936, 0)]
  // These bytes need the code page 936 from above, whereas the title is UTF-16 and doesn't depend
  // on it.
  const author = [u32(30, 4), u8(0xd7, 0xf7, 0xd5, 0xdf)]
  const title = [u32(31, 3), u16(0x4f5c, 0x8005, 0, 0)]
  // Size, count, then pairs of property and offset, counted from the start of this section: 8 + 3
  // * 8 = 32 for the code page, 40 for the author, 52 for the title, and 68 at the end. Changing a
  // value's length shifts those after it.
  const properties = [u32(68, 3, 1, 32, 4, 40, 2, 52), codePage, author, title]
  const stream = concat([u16(0xfffe), new Uint8Array(42), u32(48), properties])
  const { metadata } = parsePpt(presentation({ streams: { '\u0005SummaryInformation': stream } }))
  expect(metadata).toMatchObject({ author: '作者', title: '作者' })
})

test('a transition says how and when the next slide comes', () => {
  const info = (speed: number, flags: number) =>
    atom(RT.SSSlideInfoAtom, [u32(3000, 9), u8(2, 13), u16(flags), u8(speed, 0, 0, 0)])
  const { slides } = parsePpt(
    presentation({ slides: [{ children: info(1, 0x0405) }, { children: info(3, 0x0050) }, {}] }),
  )
  // A slide without the record has no `hidden` at all, which differs from false.
  expect(slides.map(({ hidden }) => hidden)).toEqual([true, false, undefined])
  expect(slides[0].transition).toEqual({
    type: 13,
    direction: 2,
    duration: 500,
    autoAdvanceAfterMs: 3000,
    manualAdvance: true,
    soundId: 9,
    soundEnabled: false,
    loopSound: false,
  })
  // Speed 1 gives 500 ms; speed 3 stands for no duration, so the field is left out.
  expect(slides[1].transition).not.toHaveProperty('duration')
  expect(slides[1].transition).toMatchObject({ soundEnabled: true, loopSound: true, manualAdvance: false })
})

test('the result crosses to another thread with the buffers of its pictures', () => {
  const png = u8(0x89, 0x50, 0x4e, 0x47, ...new Array(40).fill(0))
  const stored = atom(0xf01e, [new Uint8Array(17), png], { instance: 0x6e0 })
  const entry = (offset: number) =>
    atom(RT.OfficeArtFBSE, [new Uint8Array(20), u32(stored.length, 1, offset), new Uint8Array(4)], { version: 2 })
  // The third entry points to the same bytes as the first, so it must share its asset. The second
  // has equal bytes at another offset and stays an asset of its own.
  const store = container(RT.OfficeArtBStoreContainer, [entry(0), entry(stored.length), entry(0)])
  // Property 260 counts the entries from 1, so picture 4 has none and becomes unsupported.
  const picture = (id: number) => shape({ id, preset: 75, box: [0, 0, 9, 9], properties: { 260: id } })
  const result = parsePpt(
    presentation({
      document: container(RT.PPDrawingGroup, container(RT.OfficeArtDggContainer, [propertyTable({}), store])),
      pictures: Uint8Array.from([...stored, ...stored]),
      slides: [{ children: drawing(picture(1), picture(2), picture(3), picture(4)) }],
    }),
  )
  const [slide] = result.slides
  expect(slide.shapes.map(({ kind, image }) => [kind, image?.assetId])).toEqual([
    ['image', 'image-1'],
    ['image', 'image-2'],
    ['image', 'image-1'],
    ['unsupported', undefined],
  ])
  const buffers = result.assets.map(({ bytes }) => bytes.buffer)
  // A buffer can't be listed twice in one transfer, so two assets that were views of one stream
  // would make structuredClone throw.
  expect(new Set(buffers).size).toBe(2)
  const moved = structuredClone(result, { transfer: buffers as ArrayBuffer[] })
  expect(moved.assets.map(({ bytes }) => bytes)).toEqual([png, png])
  // The originals are empty after the transfer, which shows that the bytes were moved and not
  // copied.
  expect(result.assets[0].bytes).toHaveLength(0)
})

test('small files can not ask for endless work', () => {
  const limits = { maxRecords: 10_000 }
  const crowd = (make: (id: number) => Uint8Array) => drawing(...Array.from({ length: 500 }, (_, id) => make(id)))
  const long = text('x'.repeat(2000))
  const model = drawing(shape({ id: 9, properties: { 192: new Uint8Array(4000).fill(65) } }))
  // Each of the 500 shapes follows shape 9 of the master and its 4000 bytes of property data:
  // 2,000,000 bytes if every follower went through them.
  const followers = crowd(id => shape({ id, properties: { 769: 9 } }))
  const file = presentation({ masters: [{ children: model }], slides: [{ children: followers }] })
  expect(errorOf(file, { limits })).toBe('LIMIT_RECORDS')

  const page = container(RT.Slide, drawing(shape({ children: textBox(long) })))
  // All 500 entries name persist ID 2, under different slide ids. Page lengths are summed per
  // reading and may not pass four times the stream, which so many readings of this long page
  // would.
  const entries = Array.from({ length: 500 }, (_, id) => atom(RT.SlidePersistAtom, u32(2, 0, 0, id + 1, 0)))
  const sizes = atom(RT.DocumentAtom, [u32(600, 600, 600, 600, 1, 1, 0, 0), u16(1, 0), u8(0, 0, 0, 0)])
  const document = container(RT.Document, [sizes, container(RT.SlideListWithText, entries)])
  expect(errorOf(presentationFile([[document, page]]), { limits })).toBe('LIMIT_RECORDS')
})
