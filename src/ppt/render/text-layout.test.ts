/*
 * Checks layoutText by giving it small frames and comparing the lines, places and heights that
 * come back. The fixed letter and line size of the measurer lets each expected number be worked
 * out by hand. Most cases go through two helpers that lay out a frame and reduce the result to its
 * texts or its horizontal places; the others read heights, baselines, scale and overflow from the
 * layout itself. Frames are built anew for the cases, so the tests need no order.
 */
import { expect, test } from 'vitest'
import type { PptTextFrame } from '../model/types'
import { frame, measurer } from './test-text'
import { layoutText, type TextLayoutOptions } from './text-layout'

// Letters are 10 pixels wide, lines 20 high.
const layout = (text: PptTextFrame, width: number, options: Partial<TextLayoutOptions> = {}) =>
  layoutText(text, { width, height: 100, measurer, ...options })
const linesOf = (text: PptTextFrame, width: number) =>
  layout(text, width).lines.map(({ fragments }) => fragments.map(fragment => fragment.text).join(''))
/**
 * Lists each fragment's left edge, spaces and a leading bullet included, so "a b" gives three
 * numbers. Rounding to a tenth hides floating point remainders.
 */
const placesOf = (text: PptTextFrame, width: number, options?: Partial<TextLayoutOptions>) =>
  layout(text, width, options).lines.map(({ fragments }) => fragments.map(({ x }) => Math.round(x * 10) / 10))

test.each([
  ['between words', 'one two three', 80, ['one two', 'three']],
  ['never within a word', 'extraordinary it', 50, ['extraordinary', 'it']],
  ['after a hyphen and a slash', 'well-known/old', 60, ['well-', 'known/', 'old']],
  ['not at a space that holds words together', 'a b\u00a0c', 40, ['a', 'b\u00a0c']],
  ['where the text says so', 'a\n\nb\n', 80, ['a', '', 'b', '']],
  ['before no closing and after no opening mark', '你好。「你」', 20, ['你', '好。', '「你」']],
])('lines end %s', (_, text, width, lines) => {
  expect(linesOf(frame(text), width)).toEqual(lines)
})

test('a paragraph may break its words, and let a full stop hang over', () => {
  // 5 sets East Asian rules and hanging punctuation but not whole words, and mask 7 says that the
  // paragraph decides all three bits itself.
  const paragraph = { wrapFlags: 5, wrapFlagsMask: 7 }
  expect(linesOf(frame('abcdef', { paragraph }), 40)).toEqual(['abcd', 'ef'])
  const hanging = layout(frame('你好。', { paragraph }), 20)
  expect(hanging.lines).toHaveLength(1)
  // The two letters fill the 20 pixels. A hanging mark counts only with its start, so the line
  // ends at 20 and not at 30.
  expect(hanging.overflowX).toBe(false)
})

test('text that stays inside its frame cuts wide words and takes tabs to the next line', () => {
  const linesInside = (text: string, width: number) =>
    layout(frame(text), width, { staysInside: true }).lines.map(({ fragments }) => fragments.map(f => f.text).join(''))
  // The 13 letters are cut into 5, 5 and 3. The cut word starts a line of its own, and "ary it"
  // would need 60 of the 50 pixels.
  expect(linesInside('an extraordinary it', 50)).toEqual(['an', 'extra', 'ordin', 'ary', 'it'])
  // The text ends at 70 and the next stop of the grid is at 96, beyond the edge at 90, so the tab
  // moves down.
  expect(linesInside('one two\tsix', 90)).toEqual(['one two', 'six'])
  expect(linesInside('one two\t', 90)).toEqual(['one two', ''])
  // Only the first line has room.
  const hanging = frame('-1', { paragraph: { marginLeft: 40, indent: -40 } })
  expect(layout(hanging, 30, { staysInside: true }).lines).toHaveLength(1)
})

test('tabs lead to their stops, by side and by decimal mark', () => {
  const stops = (alignment: 'right' | 'decimal' | 'center', language?: number) => ({
    paragraph: { tabStops: [{ position: 200, alignment }] },
    run: { fontSize: 20, ...(language && { language }) },
  })
  // "bcd" is 30 wide: ending at the stop it begins at 200 - 30 = 170, centred on it at 200 - 15 =
  // 185.
  expect(placesOf(frame('a\tbcd', stops('right')), 400)).toEqual([[0, 170]])
  expect(placesOf(frame('a\tbcd', stops('center')), 400)).toEqual([[0, 185]])
  // The digits before the mark are 10 and 20 wide, which puts the numbers at 190 and 180 and both
  // marks at 200.
  expect(placesOf(frame('\t1.5\r\t12.25', stops('decimal')), 400)).toEqual([[190], [180]])
  // In German the comma stands at the stop. Words end before it.
  expect(placesOf(frame('\t1,5', stops('decimal', 1031)), 400)[0][0]).toBe(190)
  // After the last stop, and without one, the grid counts.
  expect(placesOf(frame('\ta\tb'), 400)).toEqual([[48, 96]])
  // A first line that hangs out has a stop where the others begin, as in a list of terms.
  expect(placesOf(frame('a\tb c', { paragraph: { marginLeft: 120, indent: -120 } }), 140)).toEqual([[0, 120], [120]])
})

// "a b" leaves 30 of 60 pixels free: all of it shifts right-aligned text, half of it centred text,
// and its one space takes it all when justified. Distributed text shares 20 free pixels among the
// two gaps between three fragments, so they move by 0, 10 and 20.
test.each([
  ['left', 'a b cdefgh', 60, [[0, 10, 20], [0]]],
  ['right', 'a b cdefgh', 60, [[30, 40, 50], [0]]],
  ['center', 'a b cdef', 60, [[15, 25, 35], [10]]],
  // The last line of a paragraph stays as it is, unless it is to fill its frame too.
  ['justify', 'a b cdef', 60, [[0, 10, 50], [0]]],
  [
    'distributed',
    'a b\rabc',
    50,
    [
      [0, 20, 40],
      [0, 20, 40],
    ],
  ],
] as const)('%s lines', (alignment, text, width, places) => {
  expect(placesOf(frame(text, { paragraph: { alignment } }), width)).toEqual(places)
})

test('a bullet stands before its text, on an empty line too, and moves with it', () => {
  // The bullet stands at 40 - 30 = 10, the text at 40.
  const paragraph = { marginLeft: 40, indent: -30, bullet: { text: '•', sizePercent: 0.5 } }
  expect(placesOf(frame('ab cd ef', { paragraph }), 90)).toEqual([[10, 40, 60, 70], [40]])
  expect(placesOf(frame('', { paragraph }), 90)).toEqual([[10]])
  // The text ends at 60 of 90, so bullet and text both move by 30.
  expect(placesOf(frame('ab', { paragraph: { ...paragraph, alignment: 'right' } }), 90)).toEqual([[40, 70]])
  // Three times the letters' size, the bullet is still left out when the line's height and
  // baseline are measured.
  const large = { ...paragraph, bullet: { text: '•', sizePercent: 3 } }
  expect(layout(frame('ab', { paragraph: large }), 90).lines[0]).toMatchObject({ height: 20, baseline: 16 })
  // A number that needs more room than the indent pushes the first line on.
  const wide = { ...paragraph, bullet: { text: '1000.' } }
  // The number reaches from 10 to 60, so "ab" starts there and "cd" no longer fits; the second
  // line returns to the margin at 40.
  expect(placesOf(frame('ab cd', { paragraph: wide }), 90, { staysInside: true })).toEqual([[10, 60], [40]])
})

test('lines stand where spacing, anchor and raised letters put them', () => {
  const paragraph = { lineHeight: 2, spaceBefore: 10, spaceAfterPercent: 0.5 }
  const { lines, requiredHeight } = layout(frame('a\rb', { paragraph, verticalAlignment: 'bottom' }), 100, {
    height: 200,
  })
  // Each paragraph takes 10 before, 40 for its line and half of that after: 70, twice.
  expect(requiredHeight).toBe(140)
  // Anchoring at the bottom adds 200 - 140 = 60 to each place. The doubled line puts half of its
  // extra 20 above the letters, so the baseline lies 10 + 16 below the line's top.
  expect(lines.map(({ y, height, baseline }) => [y, height, baseline])).toEqual([
    [70, 40, 96],
    [140, 40, 166],
  ])
  // Half its size above the line, a letter pushes the line down.
  expect(layout(frame('a', { run: { baseline: 50 } }), 100).lines[0].baseline).toBe(26)
})

test('text grows its frame or shrinks to fit it', () => {
  const long = frame('a\rb\rc\rd\re\rf\rg\rh\ri\rj')
  expect(layout(long, 100)).toMatchObject({ height: 100, overflowY: true, scale: 1 })
  expect(layout(long, 100, { autofit: 'resize' })).toMatchObject({ height: 200, overflowY: false, scale: 1 })
  const shrunk = layout(long, 100, { autofit: 'shrink' })
  expect(shrunk.overflowY).toBe(false)
  // Ten lines need 200 pixels and have 100. The search halves the range from 0.2 to 1 ten times,
  // which leaves it within a thousandth of the limit.
  expect(shrunk.scale).toBeCloseTo(0.5, 2)
  // One unbreakable word is still 200 wide at the smallest scale, so that layout is returned
  // although it overflows.
  expect(layout(frame('x'.repeat(100)), 100, { autofit: 'shrink' })).toMatchObject({ scale: 0.2, overflowX: true })
})
