import { expect, test } from 'vitest'
import { atom, container, text, u8, u16, u32, utf16 } from '../test-presentation'
import { DEFAULT_LIMITS, RT } from './constants'
import { formatting, masterStyle, readText, recordsOf, textContext } from './test-text'
import { parseMasterTextStyles } from './text-styles'

const InteractiveInfo = 0x0ff2
const InteractiveInfoAtom = 0x0ff3
const TxInteractiveInfoAtom = 0x0fdf
const SlideNumberMCAtom = 0x0fd8
const RTFDateTimeMCAtom = 0x1015

/** A click that opens link 7, and the characters that it is for. */
const link = (start: number, end: number, instance = 0) => [
  container(InteractiveInfo, atom(InteractiveInfoAtom, [u32(0, 7), u8(4, 0, 0, 0, 8, 0, 0, 0)]), { instance }),
  atom(TxInteractiveInfoAtom, u32(start, end), { instance }),
]
const hyperlinkTargets = new Map([[7, 'https://example.org/']])

const runsOf = (frame: ReturnType<typeof readText>['frame']) =>
  frame.paragraphs.map(({ runs }) => runs.map(run => [run.text, run.sourceStart, run.sourceEnd]))

test.each([
  ['A\rb\vc', [[['A', 0, 1]], [['b\nc', 2, 5]]]],
  ['end\r', [[['end', 0, 3]], [['', 4, 4]]]],
  ['', [[['', 0, 0]]]],
  ['\ufeff\ud800', [[['\ufeff\ud800', 0, 2]]]],
])('cuts %j into paragraphs whose runs know their place', (characters, runs) => {
  // Written by hand: Buffer would replace the lone half of a character.
  const units = [...Array(characters.length).keys()].map(index => characters.charCodeAt(index))
  const { frame, faults } = readText(
    Uint8Array.from([...atom(RT.TextHeaderAtom, u32(1)), ...atom(RT.TextCharsAtom, u16(...units))]),
  )
  expect(runsOf(frame)).toEqual(runs)
  expect(frame).toMatchObject({ textType: 1, sourceText: characters })
  expect(faults).toEqual([])
})

test('reads each text of a list by itself, bytes as characters of the same number', () => {
  const { frames, faults } = readText(
    Uint8Array.from([
      ...atom(RT.SlidePersistAtom, u32(0, 0, 0, 0, 0)),
      ...text('Title', 0),
      ...atom(RT.TextHeaderAtom, u16(1)),
      ...atom(RT.TextBytesAtom, u8(0xe9, 0x93)),
      ...atom(RT.SlidePersistAtom, u32(0, 0, 0, 0, 0)),
      ...atom(RT.TextCharsAtom, u8(65, 0, 66)),
    ]),
  )
  expect(frames.map(({ sourceText, textType }) => [sourceText, textType])).toEqual([
    ['Title', 0],
    ['\xe9\x93', 4],
    ['A', 4],
  ])
  expect(faults).toEqual(['TEXT_TRUNCATED@66', 'TEXT_ODD_UTF16@116'])
})

test('keeps its place where a writer counted paragraphs beyond the bits that they have', () => {
  const characters = formatting(
    [[3, 0, [0]]],
    [
      [1, [0x24000, 0x4000, 18]],
      [2, [0x20000, 12]],
    ],
  )
  const { frame, faults } = readText(text('ab', 4, characters))
  expect(frame.paragraphs[0].runs.map(run => run.style.fontSize)).toEqual([24, 16])
  expect(faults).toEqual([])
})

test('gives characters their formatting, their language and their link, each over its own stretch', () => {
  const { frame, faults } = readText(
    text(
      'abcdef',
      4,
      formatting(
        [[7, 0, [0]]],
        [
          [2, [1, 1]],
          [5, [1, 0]],
        ],
      ),
      atom(RT.TextSpecInfoAtom, [u32(4, 2), u16(0x407), u32(3, 6), u16(0x409, 0x411)]),
      ...link(4, 6),
      // Passing over a text is no click, and nobody clicked before the last stretch.
      ...link(0, 3, 1),
      atom(TxInteractiveInfoAtom, u32(0, 3)),
    ),
    { hyperlinkTargets },
  )
  const [{ runs }] = frame.paragraphs
  expect(runs.map(({ text, style }) => [text, style.bold, style.language, style.hyperlink])).toEqual([
    ['ab', true, 0x407, undefined],
    ['cd', false, 0x407, undefined],
    ['ef', false, 0x409, 'https://example.org/'],
  ])
  expect(faults).toEqual([])
})

test('links in a text may reach its end, and neither pass it nor overlap', () => {
  const linked = (...ranges: [number, number][]) => {
    const { frame, faults } = readText(text('abcdefgh', 4, ...ranges.flatMap(range => link(...range))), {
      hyperlinkTargets,
    })
    const runs = frame.paragraphs[0].runs.filter(({ style }) => style.hyperlink)
    return [runs.map(run => run.text).join('|'), faults.map(fault => fault.split('@')[0]).join()]
  }
  expect(linked([0, 9])).toEqual(['abcdefgh', ''])
  expect(linked([0, 10])).toEqual(['', 'TEXT_HYPERLINK_RANGE'])
  expect(linked([3, 8], [0, 5])).toEqual(['abcde', 'TEXT_HYPERLINK_OVERLAP'])
})

test('finds the characters that fields stand in for', () => {
  const { frame, faults } = readText(
    text(
      '*/*/*',
      4,
      atom(RTFDateTimeMCAtom, [u32(4), utf16('HH:mm'.padEnd(64, '\0'))]),
      atom(RT.DateTimeMCAtom, [u32(2), u8(13, 0, 0, 0)]),
      atom(SlideNumberMCAtom, u32(0)),
      atom(SlideNumberMCAtom, u32(2)),
      atom(SlideNumberMCAtom, u32(6)),
      atom(RT.DateTimeMCAtom, u32(1)),
    ),
  )
  expect(frame.fields).toEqual([
    { position: 0, type: 'slideNumber' },
    { position: 2, type: 'dateTime', format: 13 },
    { position: 4, type: 'dateTime', format: 'HH:mm' },
  ])
  expect(faults.map(fault => fault.split('@')[0])).toEqual([
    'TEXT_DATE_FORMAT',
    'TEXT_FIELD_DUPLICATE',
    'TEXT_FIELD_POSITION',
    'TEXT_TRUNCATED',
  ])
})

test('paragraphs and runs alike share their styles, so that a long text costs little', () => {
  const { frame } = readText(text('a\rb\rc', 4, formatting([[6, 0, [0x800, 1]]], [[6, [1, 1]]])), {
    masterStyles: new Map(),
  })
  expect(new Set(frame.paragraphs.map(({ style }) => style)).size).toBe(1)
  expect(new Set(frame.paragraphs.map(({ runs }) => runs[0].style)).size).toBe(1)
})

test('a text without formatting still has its indent levels', () => {
  const bytes = masterStyle(
    1,
    [
      [0x100, 0],
      [0x20000, 18],
    ],
    [
      [0x100, 60],
      [0x20000, 12],
    ],
  )
  const masterStyles = parseMasterTextStyles(recordsOf(bytes), textContext(bytes))
  const levels = atom(0x0fa2, [u32(2), u16(0), u32(2), u16(1)])
  const { frame } = readText(text('a\rb', 1, levels), { masterStyles })
  expect(frame.paragraphs.map(({ level, style, runs }) => [level, style.marginLeft, runs[0].style.fontSize])).toEqual([
    [0, 0, 24],
    [1, 10, 16],
  ])
})

test.each([
  ['a stretch that passes the end', [[9, 0, [0]]], [[4, [1, 1]]], 'TEXT_RUN_COVERAGE@34', [[undefined, undefined]]],
  [
    'unknown properties of characters',
    [[4, 0, [0x800, 1]]],
    [
      [1, [1, 1]],
      [3, [0x1000000, 1]],
    ],
    'TEXT_CF_EXTENSION@60',
    [
      ['center', true],
      ['center', undefined],
    ],
  ],
  [
    'unknown properties of paragraphs',
    [[4, 0, [0x800000]]],
    [[4, [1, 1]]],
    'TEXT_PF_EXTENSION@40',
    [[undefined, undefined]],
  ],
] as [string, Parameters<typeof formatting>[0], Parameters<typeof formatting>[1], string, unknown[]][])(
  'keeps the formatting that precedes %s',
  (_, paragraphs, characters, fault, shown) => {
    const { frame, faults } = readText(text('abc', 4, formatting(paragraphs, characters)))
    const [{ runs, style }] = frame.paragraphs
    expect(runs.map(run => [style.alignment, run.style.bold])).toEqual(shown)
    expect(faults).toEqual([fault])
  },
)

test.each([
  ['LIMIT_TEXT', { maxTextLength: 6 }, text('a\rb\rc\rd')],
  ['LIMIT_TEXT_PARAGRAPHS', { maxRecords: 3 }, text('a\rb\rc\rd')],
  [
    'LIMIT_TEXT_RUNS',
    { maxRecords: 1 },
    text(
      'ab',
      4,
      formatting(
        [[3, 0, [0]]],
        [
          [1, [1, 1]],
          [2, [0]],
        ],
      ),
    ),
  ],
])('ends the reading with %s', (code, limits, bytes) => {
  expect(() => readText(bytes, { limits: { ...DEFAULT_LIMITS, ...limits } })).toThrow(expect.objectContaining({ code }))
})
