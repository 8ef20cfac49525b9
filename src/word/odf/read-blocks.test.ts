/*
 * Checks what the ODF reader makes of small bodies of markup. Each test wraps its body in a
 * content.xml, zips it in memory and runs the whole reader, so unpacking and parsing are covered
 * too. The tests then compare the texts alone or, for the limits, the blocks with their page
 * marks.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readOdfBlocks } from './read-blocks'

const read = (body: string, kind = 'odt') => {
  const [root, holder] = ['office:document-content', kind === 'odp' ? 'office:presentation' : 'office:text']
  const content = `<${root}><office:body><${holder}>${body}</${holder}></office:body></${root}>`
  const bytes = zipSync({ 'content.xml': strToU8(content) }, { level: 1 })
  // Spreading runs the generator to its end, so the blocks of all portions are there at once.
  return [...readOdfBlocks(bytes.slice().buffer as ArrayBuffer, kind)]
}
const textsOf = (blocks: ReturnType<typeof read>) => blocks.flatMap(({ texts }) => texts)

test('white space between two pieces of text counts', () => {
  expect(textsOf(read('<text:p><text:span>one</text:span> <text:span>two</text:span></text:p>'))).toEqual(['one two'])
})

test('a comment leaves the sentence whole in which it stands', () => {
  const comment =
    '<office:annotation><dc:creator>Ann</dc:creator><dc:date>2026-01-02</dc:date><text:p>Sure?</text:p></office:annotation>'
  expect(textsOf(read(`<text:p>It is fin${comment}ished.</text:p>`))).toEqual(['It is finished.', 'Sure?'])
})

test('a paragraph that no line ends goes on in the next ones without losing a letter', () => {
  const spaced = 'word '.repeat(10_000).trim()
  const unspaced = 'x'.repeat(50_000)
  // The spaced text of 49,999 letters is cut at spaces into 19,999, 19,999 and 9,999, and each cut
  // drops one space, hence the join with ' '. The other one is cut into 20,000, 20,000 and 10,000
  // with nothing dropped.
  const texts = textsOf(read(`<text:p>${spaced}</text:p><text:p>${unspaced}</text:p>`))
  expect(texts.every(({ length }) => length <= 20_000)).toBe(true)
  expect(texts.filter(text => text.startsWith('w')).join(' ')).toBe(spaced)
  expect(texts.filter(text => text.startsWith('x')).join('')).toBe(unspaced)
})

test.each([
  ['odt', '<text:p>a</text:p>', 200_000, 1],
  ['odp', '<draw:page><text:p>a</text:p></draw:page>', 5_000, 5_000],
])('of an %s that no page can hold the beginning is left', (kind, piece, left, pages) => {
  // Ten pieces too many: the first of them takes the count below zero, and from then on nothing is
  // collected.
  const blocks = read(piece.repeat(left + 10), kind)
  expect(textsOf(blocks).length).toBe(left)
  expect(blocks.filter(({ beginsPage }) => beginsPage).length).toBe(pages)
  expect(blocks[blocks.length - 1].isCut).toBe(true)
})
