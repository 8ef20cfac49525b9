/*
 * Checks rendered markup from end to end: docOf packs paragraphs and options into a binary
 * document, parseWordBinaryDocument reads it back, and renderWordBinaryHtml writes the markup to
 * compare. A failure can therefore come from the writer, the parser or the builder of the test
 * documents. Modifiers are raw opcodes with operand bytes, low byte first, and the expected points
 * and pixels follow from these numbers. Many expectations pass through stylesIn, so that unrelated
 * rules may change without breaking them.
 */
import { expect, test } from 'vitest'
import type { ReviewOptions } from '../model'
import { parseWordBinaryDocument } from './parse-document'
import { docOf, sprm, type TestParagraph, text } from './test-doc'
import { renderWordBinaryHtml } from './write-document'

type Document = Parameters<typeof docOf>

const markupOf = (document: Document, options?: Partial<ReviewOptions>) =>
  renderWordBinaryHtml(parseWordBinaryDocument(docOf(...document)), options)

/** The markup with only those styles that a test is about. */
const stylesIn = (markup: string, ...properties: string[]) =>
  markup
    .replace(/&#39;/g, "'")
    .replace(/ class="[^"]*"/g, '')
    .replace(/ style="([^"]*)"/g, (_, css: string) => {
      // The apostrophe entity had to be decoded before this split, because its semicolon would cut
      // a quoted font name in two. An attribute with no rule left disappears, but its element
      // stays as a bare tag.
      const kept = css.split(';').filter(rule => properties.includes(rule.split(':')[0]))
      return kept.length ? ` {${kept.join(';')}}` : ''
    })

/**
 * On the text itself, the operand 0x80 keeps what this style says and 0x81 turns it round.
 */
const boldStyle = { styles: [{ name: 'Normal', characters: sprm(0x0835, 1) }] }

// Sizes are stored in half points: an operand of 40 gives 20pt, and text without one counts as 20,
// so 10pt. Superscript divides by 3 instead of 2, which makes 24 into 8pt.
test.each<[string, Document, string, string[]?]>([
  ['text unlike its bold style is plain', [[text('a', sprm(0x0835, 0x81))], boldStyle], '<p>a</p>'],
  [
    'text like its bold style is bold',
    [[text('a', sprm(0x0835, 0x80))], boldStyle],
    '<p><span {font-weight:700}>a</span></p>',
  ],
  [
    'paragraphs take nothing from a style of text',
    [
      [text('a', [], { style: 1 })],
      {
        styles: [
          { name: 'Mark', kind: 2, characters: sprm(0x0835, 1) },
          { name: 'List', basedOn: 0 },
        ],
      },
    ],
    '<p>a</p>',
  ],
  [
    'sizes for right-to-left text leave other text alone',
    [[text('a', [sprm(0x4a43, 20, 0), sprm(0x4a61, 80, 0)])]],
    '<p {font-size:10pt}>a</p>',
  ],
  [
    'right-to-left text takes them',
    [[text('a', [sprm(0x085a, 1), sprm(0x4a61, 80, 0)])]],
    '<p {font-size:40pt}><span>a</span></p>',
  ],
  [
    'text without a size doesn’t take that of its neighbour',
    [[{ runs: [['a', sprm(0x4a43, 40, 0)], ['b']] }]],
    '<p><span {font-size:20pt}>a</span>b</p>',
  ],
  [
    'exponents are small, and the text after them is not',
    [[{ runs: [['m'], ['2', [sprm(0x2a48, 1), sprm(0x4a43, 24, 0)]], [' x']] }]],
    '<p>m<span {font-size:8pt;vertical-align:super}>2</span> x</p>',
  ],
  [
    'symbols stand for themselves',
    [[text('(C', sprm(0x6a09, 1, 0, 0xb0, 0xf0))], { fonts: ['Arial', 'Symbol'] }],
    '<p>°C</p>',
  ],
  ['control characters don’t show', [[text('\x02a\x0eb\x1ec\x1fd\x0be')]], '<p>ab-cd<br>e</p>'],
  [
    'underlined tabs have a line of their own, on the fill of their text',
    [[text('a\t\tb', sprm(0x2a3e, 1))]],
    '<p><span>a<span>\t\t</span>b</span></p>',
  ],
  [
    'hidden text doesn’t show, its fields end',
    [[{ runs: [['a\x13X', sprm(0x083c, 1)], ['Y\x14b\x15c']] }]],
    '<p>bc</p>',
  ],
  ['fields show their results', [[text('\x13HYPERLINK "https://a.example/"\x14a\x15 \x13PAGE\x15b')]], '<p>a b</p>'],
  ['the line after a last break shows', [[text('a\x0b')]], '<p>a<br><br></p>'],
  ['empty lines are as high as their mark', [[text('', sprm(0x4a43, 40, 0))]], '<p {font-size:20pt}><br></p>'],
  [
    'markup in text is text',
    [[text('<img src=x onerror="a">&')]],
    '<p>&lt;img src=x onerror=&quot;a&quot;&gt;&amp;</p>',
  ],
])('%s', (_what, document, expected) => {
  expect(stylesIn(markupOf(document), 'font-weight', 'font-size', 'vertical-align')).toBe(expected)
})

test('links lead outside only where the app allows it, and never run anything', () => {
  // \x13 begins a field, \x14 parts its code from its result and \x15 ends it, so only the a is
  // text to show.
  const link = (target: string) => text(`\x13HYPERLINK ${target}\x14a\x15`)
  const document: Document = [[link('"https://a.example/?a&b"'), link('\\\\l "here"'), link('"javascript:x()"')]]
  expect(markupOf(document)).not.toContain('href')
  // With the policy set to allow, one of the three targets gets an address; without options none
  // does.
  const links = markupOf(document, { externalLinkPolicy: 'allow' }).match(/href="[^"]*"/g)
  expect(links).toEqual(['href="https://a.example/?a&amp;b"'])
})

test.each<[ReviewOptions['reviewMode'], string]>([
  ['all', '<p>a<del>b</del></p><p><ins>c</ins>d</p>'],
  ['final', '<p>acd</p>'],
  ['original', '<p>ab</p><p>d</p>'],
])('changes show as the "%s" version has them', (reviewMode, expected) => {
  const [deleted, inserted] = [sprm(0x0800, 1), sprm(0x0801, 1)]
  // docOf adds the paragraph mark to the last run, so deleting b deletes the first mark too, and
  // the final version joins both paragraphs into acd. The second mark belongs to the unchanged d,
  // so the original keeps two paragraphs.
  const document: Document = [[{ runs: [['a'], ['b', deleted]] }, { runs: [['c', inserted], ['d']] }]]
  const markup = stylesIn(markupOf(document, { reviewMode })).replace(/ data-zelvo-change="\w+"/g, '')
  expect(markup).toBe(expected)
})

test('scripts of a text take their own fonts', () => {
  const fonts = ['Arial', '宋体']
  const looks = [sprm(0x4a4f, 0, 0), sprm(0x4a50, 1, 0), sprm(0x4a51, 0, 0)]
  const markupWith = (...hint: Uint8Array[]) =>
    stylesIn(markupOf([[text('a “中文” é', [...looks, ...hint])], { fonts }]), 'font-family')
  const song = "'宋体','SimSun','Songti SC','Noto Serif CJK SC',serif"
  // Curly quotes count as other text here and share the paragraph's font, so they need no span.
  // With 0x286f set they join the East Asian run, while é stays outside it.
  expect(markupWith()).toContain(`>a “<span {font-family:${song}}>中文</span>” é</p>`)
  expect(markupWith(sprm(0x286f, 1))).toContain(`>a <span {font-family:${song}}>“中文”</span> é</p>`)
})

// The first two bytes are a signed distance, and the third tells whether it counts in 240ths of a
// line. 0x68, 1 is 360, and 360 / 240 gives 1.5. 0x10, 0xff is -240, where the minus sign means
// exactly, and 240 twips / 15 give 16px.
test.each<[string, number[], string]>([
  ['1.5 lines', [0x68, 1, 1, 0], 'line-height:1.5'],
  ['single', [240, 0, 1, 0], 'line-height:normal'],
  ['exactly 12 points', [0x10, 0xff, 0, 0], 'line-height:16px'],
  ['at least 12 points', [240, 0, 0, 0], 'line-height:16px'],
])('lines are spaced %s', (what, operand, css) => {
  const markup = markupOf([[text('a', [], { looks: sprm(0x6412, ...operand) })]])
  expect(markup).toContain(css)
  // Exact and least heights produce the same CSS value, so only this class tells them apart.
  expect(markup.includes('zelvo-line-at-least')).toBe(what.startsWith('at least'))
})

// 0x2461 counts sides in reading direction, so 0 is the right edge here; 0x2403 names the side of
// the page itself.
test.each([
  ['begins at the right', 0x2461, 0, 'right'],
  ['may end at the left', 0x2461, 2, 'left'],
  ['may name a side of the page', 0x2403, 2, 'right'],
])('text from right to left %s', (_what, modifier, side, aligned) => {
  const looks = [sprm(0x2441, 1), sprm(modifier, side)]
  expect(markupOf([[text('א', [], { looks })]])).toContain(`text-align:${aligned}`)
})

test.each([
  ['newer documents where its lines begin', [0x845e, 0x845d], 'right'],
  ['older ones at the left', [0x840f, 0x840e], 'left'],
])('text from right to left is indented in %s', (_what, [left, right], side) => {
  const looks = [sprm(0x2441, 1), sprm(left, 0x68, 1), sprm(right, 0, 0)]
  // 0x68, 1 is 360 twips, or 24px. The other indent is zero and writes no margin, hence a single
  // match.
  expect(markupOf([[text('א', [], { looks })]]).match(/margin-(?:left|right):[^;]*/g)).toEqual([`margin-${side}:24px`])
})

test('colours are exact where the document names them', () => {
  const near = sprm(0x2a42, 7)
  const line = {
    runs: [
      ['a', near],
      ['b', [near, sprm(0x6870, 0xf0, 0x80, 0, 0)]],
    ],
  } satisfies TestParagraph
  expect(markupOf([[line]]).match(/(?<=[";])color:#\w+/g)).toEqual(['color:#ffff00', 'color:#f08000'])
})

test('neighbours with the same lines around them stand in one box', () => {
  const line = [4, 1, 0, 0]
  const box = [0x6424, 0x6425, 0x6426, 0x6427].map(side => sprm(side, ...line))
  const markup = markupOf([['a', 'b', 'c'].map(letter => text(letter, [], { looks: box }))])
  // Splitting after three paragraphs leaves an empty fourth piece, which accounts for the last
  // empty string.
  const lines = markup.split('</p>').map(paragraph => (paragraph.match(/border-(?:top|bottom)(?=:)/g) ?? []).join())
  expect(lines).toEqual(['border-top', '', 'border-bottom', ''])
})

test('text without a colour of its own is white on a dark fill', () => {
  const fill = sprm(0xca71, 10, 0, 0, 0, 255, 128, 0, 0, 0, 0, 0)
  expect(stylesIn(markupOf([[text('a', fill)]]), 'color', 'background-color')).toBe(
    '<p><span {background-color:#800000;color:#ffffff}>a</span></p>',
  )
})

test('sections begin on the page of the last one where the document says so', () => {
  const section = (content: string) => text(content, [], { end: '\f' })
  const lines = [section('a'), text('b'), section(''), section('c'), text('d')]
  // The three kinds belong to the sections after the first, second and third form feed. Zero keeps
  // b and c on the page; the 2 before d puts a page break after c, seen below as the bare span.
  const markup = stylesIn(markupOf([lines, { sectionStarts: [0, 0, 2] }]))
  expect(markup).toBe('<p>a</p><p>b</p><p>c<span></span></p><p>d</p>')
})

test('items of a list keep no distance from one another', () => {
  // 120 twips after a paragraph are 8px, and 0x246d drops them between neighbours of one style. So
  // a loses its distance to b, but b keeps it before c.
  const paragraph = [sprm(0xa414, 120, 0), sprm(0x246d, 1)]
  const styles = [{ name: 'Normal' }, { name: 'List', paragraph }]
  const lines = [text('a', [], { style: 1 }), text('b', [], { style: 1 }), text('c')]
  expect(stylesIn(markupOf([lines, { styles }]), 'padding-bottom')).toBe(
    '<p>a</p><p {padding-bottom:8px}>b</p><p>c</p>',
  )
})

test('text that reaches far into the margins stays on the sheet', () => {
  // 0xf000 is -4096 twips, which onSheet raises to -400; that is -26.67px, of which the pattern
  // reads the whole digits.
  const outwards = [0x840f, 0x840e].map(side => sprm(side, 0, 0xf0))
  expect(markupOf([[text('a', [], { looks: outwards })]]).match(/(?<=margin-\w+:)-\d+/g)).toEqual(['-26', '-26'])
})

test('lines beside text leave it where it is', () => {
  // The indent of 360 twips is 24px. Padding takes 4px of it, so the margin shrinks to 20px and
  // the text begins where it would without the line.
  const looks = [sprm(0x6425, 4, 1, 0, 3), sprm(0x840f, 0x68, 1)]
  expect(stylesIn(markupOf([[text('a', [], { looks })]]), 'margin-left', 'padding-left')).toBe(
    '<p {margin-left:20px;padding-left:4px}>a</p>',
  )
})

const WEB_SPACING = 0
const ADDED_SPACING = 4
test.each([
  ['are those of web pages', WEB_SPACING, 'margin-top:var(--zelvo-before,18.666666666666668px);margin-bottom:8px'],
  ['add up in older documents', ADDED_SPACING, 'padding-bottom:8px;margin-top:4px'],
])('distances between paragraphs %s', (_what, option, css) => {
  const looks = [sprm(0xa413, 60, 0), sprm(0x245b, 1), sprm(0xa414, 120, 0)]
  // Only byte 512 differs between the cases. With 0, the automatic 280 twips replace the stored
  // 60; with 4, the stored 60 and 120 twips apply as 4px and 8px. padding-bottom then precedes
  // margin-top because spacingCss has already set that key for the room beside borders.
  const properties = new Uint8Array(600).fill(option, 512, 513)
  expect(markupOf([[text('a', [], { looks })], { properties }])).toContain(css)
})
