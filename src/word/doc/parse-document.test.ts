import { expect, test } from 'vitest'
import { compoundFile } from '../../codecs/packages/test-compound-file'
import type { ParagraphBlock, WordBinaryDocument } from './document'
import { parseWordBinaryDocument } from './parse-document'
import { docOf, sprm, text } from './test-doc'

const bold = sprm(0x0835, 1)
const centered = sprm(0x2403, 1)

type Pieces = NonNullable<Parameters<typeof docOf>[1]>['pieces']

/** Paragraphs with their alignment, and "*" around bold text. */
const looksOf = ({ blocks }: WordBinaryDocument) =>
  (blocks as ParagraphBlock[]).map(({ inlines, paraState }) => {
    const texts = inlines.map(node => (node.type !== 'text' ? '' : node.style.bold ? `*${node.text}*` : node.text))
    return (paraState.alignment ? '> ' : '') + texts.join('')
  })

test.each<[string, [number, number][], string[]]>([
  ['in order', [[0, 14]], ['*one*', '> two', 'three']],
  [
    'with a paragraph moved',
    [
      [0, 4],
      [8, 14],
      [4, 8],
    ],
    ['*one*', 'three', '> two'],
  ],
  [
    'with parts of runs',
    [
      [0, 2],
      [9, 13],
      [3, 8],
    ],
    ['*on*hree', '> two'],
  ],
  [
    'with text used twice',
    [
      [4, 8],
      [4, 8],
    ],
    ['> two', '> two'],
  ],
])('every character of the pieces shows once, with its looks: %s', (_what, pieces, expected) => {
  const stored = [text('one', bold), text('two', [], { looks: centered }), text('three')]
  expect(looksOf(parseWordBinaryDocument(docOf(stored, { pieces })))).toEqual(expected)
})

test('what fast saving changed of a piece comes over the looks that its text had', () => {
  const stored = [text('one', bold), text('two', bold, { looks: centered }), text('three'), text('four')]
  const pieces: Pieces = [
    [0, 4, { short: [0x55, 0] }],
    [4, 8, [sprm(0x0835, 0x81), sprm(0x2403, 0)]],
    [8, 10, [bold, centered]],
    [10, 14],
    [14, 19, [sprm(0x4600, 1, 0)]],
  ]
  const styles = [{ name: 'Normal' }, { name: 'Title', paragraph: centered, characters: bold }]
  expect(looksOf(parseWordBinaryDocument(docOf(stored, { pieces, styles })))).toEqual([
    'one',
    '*two*',
    '*th*ree',
    '> *four*',
  ])
})

test('text boxes follow the main text; notes, headers and comments don’t show', () => {
  const stories = [text('main'), text('note'), text('box'), text(''), text('\x08')]
  const document = parseWordBinaryDocument(docOf(stories, { otherStories: [5, 0, 0, 0, 0, 4, 3] }))
  expect(looksOf(document)).toEqual(['main', 'box'])
  expect(document.warnings).toMatchObject([{ code: 'ZELVO_TEXTBOX_STORY_LINEARIZED', storyCount: 1 }])
})

test('a document whose main text has no length shows all that it holds', () => {
  const document = parseWordBinaryDocument(docOf([text('main')], { otherStories: [5] }))
  expect(looksOf(document)).toEqual(['main'])
})

test('empty lines stay, places of drawings don’t, and a page break beside one does', () => {
  const lines = [text('a'), text(''), text('\x08'), text('\x08\x0c'), text('\x08b')]
  expect(looksOf(parseWordBinaryDocument(docOf(lines)))).toEqual(['a', '', '', 'b'])
})

const encrypted = 0x100
test.each<[string, Uint8Array, string, string | undefined]>([
  ['no compound file', new Uint8Array(600), 'Not a Compound File Binary document', undefined],
  ['another compound file', compoundFile({ Workbook: new Uint8Array(9) }), 'Missing WordDocument stream', undefined],
  [
    'a protected package with a word for old programs',
    compoundFile({ EncryptedPackage: new Uint8Array(9), WordDocument: new Uint8Array([0xdc, 0xa5]) }),
    'Missing WordDocument',
    'encrypted',
  ],
  ['a protected document', docOf([text('a')], { flags: encrypted }), 'Encrypted .doc files', 'encrypted'],
  ['an old document', compoundFile({ WordDocument: new Uint8Array([0xdc, 0xa5]) }), 'Missing table stream', 'tooOld'],
  [
    'no text',
    compoundFile({ WordDocument: new Uint8Array(9), '0Table': new Uint8Array(9) }),
    'FIB does not',
    undefined,
  ],
  ['a text that lies nowhere', docOf([text('a')], { pieces: [[9000, 9002]] }), 'The text lies outside', undefined],
])('%s is refused with its reason', (_what, file, message, reason) => {
  let error: unknown
  try {
    parseWordBinaryDocument(file)
  } catch (thrown) {
    error = thrown
  }
  expect(error).toMatchObject({ message: expect.stringContaining(message) })
  expect((error as { reason?: string }).reason).toBe(reason)
})
