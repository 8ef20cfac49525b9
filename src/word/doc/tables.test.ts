/*
 * Builds small documents from paragraph records, runs each through the parser and the HTML writer,
 * and compares the resulting markup. Layout cases shrink the HTML to a bracket outline that keeps
 * only text and spans, while the cases on looks search the raw tags for styles. Nothing is mocked,
 * so a failure may come from any step between bytes and markup.
 */
import { expect, test } from 'vitest'
import { parseWordBinaryDocument } from './parse-document'
import { docOf, rowOf, sprm, type TestParagraph, text } from './test-doc'
import { renderWordBinaryHtml } from './write-document'

const markupOf = (paragraphs: TestParagraph[]) => renderWordBinaryHtml(parseWordBinaryDocument(docOf(paragraphs)))

/** Tables as "[", their rows as "(", and cells as their text with their spans. */
const outline = (markup: string) =>
  markup
    .replace(/<colgroup>.*?<\/colgroup>/g, '')
    .replace(/<td[^>]*?(?: colspan="(\d+)")?(?: rowspan="(\d+)")?(?: style[^>]*)?>/g, (_, across = 1, down = 1) =>
      across + down === 2 ? '|' : `|${across}x${down} `,
    )
    .replace(/<table[^>]*>/g, '[')
    .replace(/<\/table>/g, ']')
    .replace(/<tr[^>]*>/g, '(')
    .replace(/<\/tr>/g, ')')
    .replace(/<br>/g, '_')
    .replace(/<[^>]*>/g, '')

/**
 * In units of 32 these are 1 and 3: merging downwards takes 1 as continued and anything above 1 as
 * a beginning.
 */
const GOES_ON = 1 << 5
const BEGINS = 3 << 5
const cell = (content: string | TestParagraph[], width = 1000, flags = 0) => ({ content, width, flags })

// Spans come from cell edges. With edges at 0, 1000 and 3000, a cell from 0 to 3000 covers two
// columns, hence "2x1".
test.each<[string, TestParagraph[], string]>([
  ['rows', [...rowOf([cell('a'), cell('b')]), ...rowOf([cell('c'), cell('')])], '[(|a|b)(|c|_)]'],
  ['paragraphs in a cell', rowOf([cell([text('a'), text('b')]), cell('c')]), '[(|ab|c)]'],
  [
    'rows with other cells than their neighbours',
    [...rowOf([cell('a', 3000)]), ...rowOf([cell('b', 1000), cell('c', 2000)])],
    '[(|2x1 a)(|b|c)]',
  ],
  [
    'cells that go on below',
    [
      ...rowOf([cell('a', 1000, BEGINS), cell('b')]),
      ...rowOf([cell('', 1000, GOES_ON), cell('c')]),
      ...rowOf([cell('d', 1000, BEGINS), cell('e')]),
    ],
    '[(|1x2 a|b)(|c)(|d|e)]',
  ],
  [
    'a row that begins further right',
    [...rowOf([cell('a'), cell('b')]), ...rowOf([cell('c')], { start: 1000 })],
    '[(|a|b)(||c)]',
  ],
  [
    'a table in a cell',
    [...rowOf([cell('1'), cell('2')], { depth: 2 }), ...rowOf([cell('a'), cell('b')])],
    '[(|[(|1|2)]a|b)]',
  ],
  ['equal tables with text between them', [...rowOf([cell('a')]), text('b'), ...rowOf([cell('c')])], '[(|a)]b[(|c)]'],
])('%s', (_what, paragraphs, expected) => {
  expect(outline(markupOf(paragraphs))).toBe(expected)
})

test('cells whose paragraphs don’t say that they lie in a table still do', () => {
  const row = rowOf([cell([text('a'), text('b')]), cell('c')])
  const bare = row.map((paragraph, index) => (index < row.length - 1 ? { ...paragraph, looks: [] } : paragraph))
  // The row before must look the same: going back over two cell marks reaches only "b", and "a"
  // joins the first cell just because an equal row ends right before it.
  const rows = [...rowOf([cell('x'), cell('y')]), ...bare]
  expect(outline(markupOf([...rows, text('z')]))).toBe('[(|x|y)(|ab|c)]z')
})

test('lines around a dark fill stay black, though its text is white', () => {
  const borders = sprm(0xd605, 24, ...Array.from({ length: 6 }, () => [4, 1, 0, 0]).flat())
  const black = sprm(0xd612, 10, 0, 0, 0, 255, 0, 0, 0, 0, 0, 0)
  const [cellTag] = markupOf(rowOf([cell('a')], { looks: [borders, black] })).match(/<td[^>]*>/)!
  expect(cellTag).toContain('color:#ffffff')
  // With currentColor the lines would turn white like the text, so the colour must be written out.
  expect(cellTag.match(/1px solid #000000/g)).toHaveLength(4)
})

test('the room in cells is that of their row where they have none of their own', () => {
  // Sides are bits, top being 1 and all four 15. 45 twips are 3px; the second change gives only
  // cell 1 a top of 90 twips, 6px, so its bottom stays at 3px.
  const [ofRow, ofSecond] = [sprm(0xd634, 6, 0, 1, 15, 3, 45, 0), sprm(0xd632, 6, 1, 2, 1, 3, 90, 0)]
  const markup = markupOf(rowOf([cell('a'), cell('b')], { looks: [ofRow, ofSecond] }))
  expect(markup.match(/padding-(?:top|bottom):\w+/g)).toEqual([
    'padding-top:3px',
    'padding-bottom:3px',
    'padding-top:6px',
    'padding-bottom:3px',
  ])
})

test('columns are as wide as they were drawn, whatever their cells would like', () => {
  // The first sets both columns to 0x03e8, 1000 twips, hence 50% each. The second asks for 4000
  // for the first cell, which has no effect on cells with boundaries.
  const [drawn, liked] = [sprm(0x7623, 0, 1, 0xe8, 3), sprm(0xd635, 5, 0, 1, 3, 0xa0, 0x0f)]
  const markup = markupOf(rowOf([cell('a', 3000), cell('b', 1000)], { looks: [drawn, liked] }))
  expect(markup.match(/<col [^>]*>/g)).toEqual(Array(2).fill('<col style="width:50%">'))
})

test('fills of fine steps show', () => {
  const fill = sprm(0xd612, 10, 0, 0, 0, 0, 255, 255, 255, 0, 44, 0)
  // 0x9f is 159 of 255, a grey of about three eighths black on white.
  expect(markupOf(rowOf([cell('a')], { looks: fill }))).toContain('background-color:#9f9f9f')
})

test('cells have the lines of their table, their own lines and fills', () => {
  const line = [4, 1, 0, 0]
  const borders = sprm(0xd605, 24, ...Array.from({ length: 6 }, () => line).flat())
  // Covers cell 1 alone and side bit 8, the right. A border set to nil counts as the cell's own,
  // so the table's line doesn't replace it.
  const noLine = sprm(0xd620, 7, 1, 2, 8, 255, 255, 255, 255)
  const fill = sprm(0xd612, 10, 0, 0, 0, 255, 255, 0, 0, 0, 0, 0)
  const markup = markupOf(rowOf([cell('a'), cell('b')], { looks: [borders, noLine, fill] }))
  const [first, second] = markup.match(/<td[^>]*>/g)!
  expect(first).toContain('background-color:#ff0000')
  expect(first.match(/border-[a-z-]+:1px solid currentColor/g)).toHaveLength(4)
  expect(second.match(/border-[a-z-]+:/g)).toEqual(['border-top:', 'border-bottom:', 'border-inline-start:'])
})
