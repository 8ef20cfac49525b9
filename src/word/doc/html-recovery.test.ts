/*
 * Checks that a WordDocument stream holding a web page is shown as paragraphs of plain text. The
 * page is packed into a compound file and goes through the whole parser, so the tests also cover
 * how the recovery is reached and the warning it leaves. Separate cases look at how text is split,
 * which encoding is chosen, which looks are kept and how wide the gaps in the written page are.
 */
import { expect, test } from 'vitest'
import { compoundFile } from '../../codecs/packages/test-compound-file'
import type { ParagraphBlock } from './document'
import { parseWordBinaryDocument } from './parse-document'
import { renderWordBinaryHtml } from './write-document'

const linesOf = (WordDocument: Uint8Array) => {
  const { blocks, warnings } = parseWordBinaryDocument(compoundFile({ WordDocument }))
  // An array matches only at the same length, so this must be the one warning.
  expect(warnings).toMatchObject([{ code: 'ZELVO_HTML_WORDDOCUMENT_RECOVERED' }])
  return (blocks as ParagraphBlock[]).map(({ text }) => text)
}

test.each<[string, string, string[]]>([
  ['paragraphs', '<!DOCTYPE html><body><p>a</p><P>b &amp;lt; c</P>', ['a', 'b &lt; c']],
  ['lines of a block', '<html><div><p>a</p> <div>b</div>c<br>d</div>', ['a\nb\nc\nd']],
  ['cells', '<html><table><tr><td>a</td><td>b</td></tr><tr><td>c</td></tr></table>', ['a b', 'c']],
  ['text alone', '<body>a<!-- <p>b</p> --><script>"<p>c</p>"</script>', ['a']],
  ['tags with signs in them', `<html><p title="1 > 0" data-a='"'>a</p><p>b <`, ['a', 'b <']],
  ['text below a quote without a pair', `<!DOCTYPE HTML PUBLIC -//EN'><div style='color: red'>a</div>`, ['a']],
])('a web page in the place of a document shows its %s', (_what, html, expected) => {
  expect(linesOf(new TextEncoder().encode(html))).toEqual(expected)
})

test.each([
  [
    'UTF-16',
    Uint8Array.from([...'<html><p>é中</p>'].flatMap(letter => [letter.charCodeAt(0) & 255, letter.charCodeAt(0) >> 8])),
  ],
  ['the encoding that it names', concatText('<html><meta charset=gbk><p>', [0xa8, 0xa6, 0xd6, 0xd0], '</p>')],
  ['Chinese without a name', concatText('<html><p>', [0xa8, 0xa6, 0xd6, 0xd0], '</p>')],
])('its text is read in %s', (_what, bytes) => {
  expect(linesOf(bytes)).toEqual(['é中'])
})

/**
 * Raw bytes are joined in apart from the strings, since TextEncoder could only write them as
 * UTF-8.
 */
function concatText(before: string, bytes: number[], after: string) {
  const encoder = new TextEncoder()
  return Uint8Array.from([...encoder.encode(before), ...bytes, ...encoder.encode(after)])
}

test('its paragraphs keep the looks that plain text can have', () => {
  // 12pt are 240 twips. 4pt is raised to the smallest size, 8pt, which makes 16 half-points.
  const html = '<html><p style="text-align: center; font-size: 4pt; text-indent:12pt"><b>a</b></p>'
  const { blocks } = parseWordBinaryDocument(compoundFile({ WordDocument: new TextEncoder().encode(html) }))
  expect(blocks).toMatchObject([
    {
      paraState: { alignment: 1, firstLineIndent: 240 },
      inlines: [{ text: 'a', style: { bold: true, fontSizeHalfPoints: 16 } }],
    },
  ])
})

test('its lines and paragraphs stand as far apart as on web pages', () => {
  const page = new TextEncoder().encode('<html><p>a</p>')
  const markup = renderWordBinaryHtml(parseWordBinaryDocument(compoundFile({ WordDocument: page })))
  // 120 twips are 6pt or 8px, and 384 is 1.6 times the 240 of a single line.
  expect(markup).toContain('margin-bottom:8px;line-height:1.6')
})
