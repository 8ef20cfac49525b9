/*
 * Builds small binary records of texts, rulers, fonts and master styles, reads them back, and
 * compares the resulting styles and reported faults with expected ones. Single properties go
 * through `styled`, which wraps them in a one-letter text. The inheritance tests first parse
 * master records into a map and then hand that map to readText, so the order of layers shows in
 * the finished paragraphs. Expected lengths are in pixels: 18 points become 24, and 576 of the
 * stored units become 96.
 */
import { expect, test } from 'vitest'
import { atom, text, u8, u16, u32, utf16 } from '../test-presentation'
import { RT } from './constants'
import { faults, formatting, masterStyle, readText, recordsOf, type Stored, textContext } from './test-text'
import { mergeParagraph } from './text-properties'
import { parseFonts, parseMasterTextStyles } from './text-styles'

const join = (...records: Uint8Array[]) => Uint8Array.from(records.flatMap(record => [...record]))

/** The first paragraph of a text with the given properties, and the style of its first run. */
const styled = (paragraph: Stored, character: Stored = [0], ...more: Uint8Array[]) => {
  // Both stretches are 2 long: the letter and the mark that ends its paragraph.
  const { frame, faults } = readText(text('x', 4, formatting([[2, 0, paragraph]], [[2, character]]), ...more))
  const [{ style, runs }] = frame.paragraphs
  return { style, character: runs[0].style, faults }
}

test('reads every property of characters at its place', () => {
  // After the mask come the flags, four font numbers, size, colour and baseline. The fonts precede
  // the size although the size has a lower bit than three of them. The family is 'Serif', font 0,
  // because the third font number is the one for letters that are neither East Asian nor symbols;
  // the general font, number 1, gives way to it.
  const { character, faults } = styled([0], [0xef0217, 0x217, 1, 2, 0, 3, 18, u32(0x03000000), -25 & 0xffff])
  expect(character).toMatchObject({
    bold: true,
    italic: true,
    underline: true,
    shadow: true,
    emboss: true,
    // The letter is neither East Asian nor a symbol.
    fontFamily: 'Serif',
    eastAsianFontFamily: 'Mincho',
    symbolFontFamily: 'Dingbats',
    fontSize: 24,
    colorIndex: 3,
    color: '#332211',
    baseline: -25,
  })
  expect(faults).toEqual([])
})

test('reads every property of paragraphs at its place', () => {
  // Stored distances are divided by 6: the margin 216 gives 36 and the tab stop 300 gives 50.
  // Spacing is a percentage when positive and a distance when negative, so 90 gives 0.9 and -60
  // gives 10. The indent is the first line's position less the margin, 0 - 36, and the bullet's
  // size is 1.5 times the run's 24.
  const { style, faults } = styled([
    0x3ffdff,
    ...[0xf, 0x2013, 3, 150],
    u32(0xfe0000ff),
    ...[4, 90, -60 & 0xffff, 50, 216, 0, 576],
    ...[1, 300, 3],
    ...[2, 2, 1],
  ])
  expect(style).toEqual({
    bulletEnabled: true,
    bullet: {
      text: '–',
      useFont: true,
      useColor: true,
      useSize: true,
      fontId: 3,
      fontFamily: 'Dingbats',
      sizePercent: 1.5,
      size: 36,
      color: '#ff0000',
    },
    alignment: 'distributed',
    lineHeight: 0.9,
    spaceBefore: 10,
    spaceAfterPercent: 0.5,
    marginLeft: 36,
    firstLinePosition: 0,
    indent: -36,
    defaultTabSize: 96,
    tabStops: [{ position: 50, alignment: 'decimal', origin: 'paragraph' }],
    fontAlignment: 2,
    wrapFlags: 2,
    wrapFlagsMask: 7,
    direction: 'rtl',
  })
  expect(faults).toEqual([])
})

// The top byte decides: 0xfe takes the colour from the low bytes, red lowest, and 2 picks from the
// page's scheme.
test.each([
  [0xfe0000ff, { color: '#ff0000' }, []],
  [0xff123456, { color: '#000000' }, []],
  [0x02123456, { color: '#808080', colorIndex: 2 }, []],
  [0x10ffffff, { color: '#ffffff' }, ['TEXT_COLOR_INDEX']],
])('takes the colour %i from the page or from itself', (value, expected, warnings) => {
  const { character, faults } = styled([0], [0x40000, u32(value)])
  const { color, colorIndex } = character
  // toEqual treats an undefined property as absent, so the rows that name no colorIndex also check
  // that none was set.
  expect({ color, colorIndex }).toEqual(expected)
  expect(faults).toEqual(warnings)
})

test('values without a meaning are reported and count as none', () => {
  const { style, character, faults } = styled([0x110800, 9, 1, 0, 7, 4], [0x20000, 4001])
  expect(style).toMatchObject({ alignment: 'left', fontAlignment: 4, tabStops: [{ position: 0, alignment: 'left' }] })
  expect(character.fontSize).toBe(24)
  // A fault is written as its code, an @ and an offset; only the codes matter here, in the order
  // in which the values are read.
  expect(faults.map(fault => fault.split('@')[0])).toEqual([
    'TEXT_ALIGNMENT',
    'TEXT_TAB_ALIGNMENT',
    'TEXT_FONT_ALIGNMENT',
    'TEXT_FONT_SIZE',
  ])
  // More tab stops than the record has room for.
  expect(styled([0x100000, 1000]).faults).toEqual([expect.stringMatching('TEXT_TRUNCATED')])
})

test("a text's ruler wins over its paragraphs", () => {
  // The mask announces a level count of 5, one tab stop (60, right), a margin of 120 and a first
  // line at 60. Divided by 6 that gives 10, 20 and 10, hence an indent of 10 - 20. The paragraph's
  // own 600s lose.
  const ruler = atom(RT.TextRulerAtom, [u32(0x10e), u16(5, 1, 60, 2, 120, 60)])
  const { style } = styled([0x500, 600, 600], [0], ruler)
  expect(style).toMatchObject({ marginLeft: 20, indent: -10, tabStops: [{ position: 10, alignment: 'right' }] })
})

test('a text takes from its master what it lacks: first of its kind, then of the kind behind it, then of all', () => {
  const size = (points: number): Stored => [0x20000, points]
  // A scheme colour has its index in the top byte.
  const color = (index: number): Stored => [0x40000, u32(index * 2 ** 24)]
  const bytes = join(
    masterStyle(4, [
      [0x800, 2],
      [0x60002, 2, 10, u32(0x02000000)],
    ]),
    masterStyle(0, [[0x1000, 80], size(20)]),
    masterStyle(6, [[0x800, 1], [0]]),
    masterStyle(1, [[0], size(30)], [[0], color(3)]),
  )
  const context = textContext(bytes)
  const masterStyles = parseMasterTextStyles(recordsOf(bytes), context)
  expect(faults(context.diagnostics)).toEqual([])
  const shown = (textType: number, level = 0) => {
    const { frame } = readText(text('x', textType, formatting([[2, level, [0]]], [[2, [0]]])), {
      masterStyles,
      // Colours are those of the page, whatever the master's are.
      colors: [0, 0, 0x0000ff, 0xff0000],
    })
    const [{ style, runs }] = frame.paragraphs
    const { italic, fontSize, color } = runs[0].style
    // Turns pixels back into points, to compare with the sizes given above.
    return [style.alignment, style.lineHeight, italic, fontSize! * 0.75, color]
  }
  // Kind 6 adds its centring to what kind 0 has, and that lies over kind 4: line height and size
  // come from 0, italics and colour from 4.
  expect(shown(6)).toEqual(['center', 0.8, true, 20, '#ff0000'])
  expect(shown(0)).toEqual(['right', 0.8, true, 20, '#ff0000'])
  // Kind 2 has no styles and no kind behind it, so everything comes from kind 4.
  expect(shown(2)).toEqual(['right', undefined, true, 10, '#ff0000'])
  // Half a body, further down: each level only tells what differs from the one above it.
  expect(shown(7, 1)).toEqual(['right', undefined, true, 30, '#0000ff'])
  // Level 4 isn't stored; the levels up to it are merged, so size 30 of level 0 and colour 3 of
  // level 1 still apply.
  expect(shown(7, 4)).toEqual(['right', undefined, true, 30, '#0000ff'])
})

test('a damaged master style keeps what it inherited and what precedes the damage', () => {
  const inherited = masterStyle(5, [[0x800, 1], [0]])
  const masterStyles = parseMasterTextStyles(recordsOf(inherited), textContext(inherited))
  const alignments = (bytes: Uint8Array) => {
    const context = textContext(bytes, { masterStyles })
    const levels = parseMasterTextStyles(recordsOf(bytes), context).get(5)
    return [levels?.map(level => level?.paragraph.alignment), faults(context.diagnostics)]
  }
  const levels = (count: number, ...more: Uint8Array[]) =>
    atom(RT.TextMasterStyleAtom, [u16(count), more], { instance: 5 })
  const right = [u32(0x800), u16(2), u32(0)]
  // Six levels are refused before one is read, so the inherited list stays as it was.
  expect(alignments(levels(6))).toEqual([['center'], ['TEXT_MASTER_LEVELS@0']])
  // Records of instance 5 and above store a number before each level. Number 1 is out of range for
  // a count of 1, and it lies at 10, after the 8-byte header and the 2-byte count.
  expect(alignments(levels(1, u16(1), ...right))).toEqual([['center'], ['TEXT_MASTER_LEVEL@10']])
  // Level 1 is read in full and kept. Level 0 then fails at its mask, at 24, and keeps its
  // inherited centring.
  expect(alignments(levels(2, u16(1), ...right, u16(0), u32(0x800000)))).toEqual([
    ['center', 'right'],
    ['TEXT_PF_EXTENSION@24'],
  ])
})

test('a bullet goes by the first run, and has only what it is told to show', () => {
  // The mask leaves out the character, so the bullet falls back to '•'. The run's 24 points are 32
  // pixels, and 50 percent of that is 16.
  const bullet = (flags: number) => styled([0x7f, flags, 3, 50, u32(0x02000000)], [0x20000, 24]).style.bullet
  expect(bullet(0xf)).toMatchObject({ text: '•', fontFamily: 'Dingbats', size: 16, color: '#808080' })
  const { fontFamily, size, color } = bullet(1)!
  expect([fontFamily, size, color]).toEqual([undefined, undefined, undefined])
  expect(bullet(0)).toBeUndefined()
})

test('a deeper level that only changes the size of its bullet keeps the character', () => {
  const bytes = masterStyle(1, [[0x81, 1, 42], [0]], [[0x40, 60], [0]])
  const masterStyles = parseMasterTextStyles(recordsOf(bytes), textContext(bytes))
  // The text sits at level 1, which merges the '*' of level 0 with its own 60 percent.
  const { frame } = readText(text('x', 1, formatting([[2, 1, [0]]], [[2, [0]]])), { masterStyles })
  expect(frame.paragraphs[0].style.bullet).toMatchObject({ text: '*', sizePercent: 0.6 })
})

test('of two forms of a property the nearer one holds', () => {
  const base = { lineHeightPoints: 20, spaceBefore: 3, wrapFlags: 3, bullet: { text: '*', colorIndex: 1, size: 4 } }
  const own = {
    lineHeight: 0.9,
    spaceBeforePercent: 1,
    wrapFlags: 0,
    wrapFlagsMask: 2,
    bullet: { text: '', color: '#123456', sizePercent: 1 },
  }
  // A percentage displaces the absolute form and the other way round. The own mask 2 replaces just
  // that bit, so 3 becomes 1.
  expect(mergeParagraph(base, own)).toEqual({
    lineHeight: 0.9,
    spaceBeforePercent: 1,
    wrapFlags: 1,
    wrapFlagsMask: 7,
    bullet: { text: '*', color: '#123456', sizePercent: 1 },
  })
})

test('each script takes its own font', () => {
  const runs = (characters: string, style: Stored) => {
    const length = characters.length + 1
    const { frame } = readText(text(characters, 4, formatting([[length, 0, [0]]], [[length, style]])))
    return frame.paragraphs[0].runs.map(run => [run.text, run.style.fontFamily])
  }
  // General font 0, East Asian 2, other letters 1, symbols 3.
  const all: Stored = [0xe10000, 0, 2, 1, 3]
  expect(runs('ab漢字、c\u{20000}', all)).toEqual([
    ['ab', 'Sans'],
    ['漢字、', 'Mincho'],
    ['c', 'Sans'],
    ['\u{20000}', 'Mincho'],
  ])
  expect(runs('a\uf0a7', all)).toEqual([
    ['a', 'Sans'],
    ['\uf0a7', 'Dingbats'],
  ])
  // With only the general font set, the text isn't split at all.
  expect(runs('a漢\uf0a7', [0x10000, 1])).toEqual([['a漢\uf0a7', 'Sans']])
})

test('fonts keep their numbers when one of them is damaged', () => {
  const font = (name: string, size = 68) =>
    atom(RT.FontEntityAtom, join(utf16(name.padEnd(32, '\0')), u8(2, 0, 0, 0)).subarray(0, size))
  // The second record is cut to 60 bytes, short of the 68 needed. It is left out but still uses up
  // number 1, so texts that refer to font 2 find the right one.
  const bytes = join(font('Sans'), font('Cut', 60), font(''))
  expect(parseFonts(recordsOf(bytes), bytes)).toEqual([
    { id: 0, name: 'Sans', charset: 2 },
    { id: 2, name: 'Arial', charset: 2 },
  ])
})
