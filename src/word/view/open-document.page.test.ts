/*
 * Checks `renderOpenDocument` from packed bytes to the elements on the page. A helper zips a small
 * XML body, renders it into a detached element, waits until nothing is marked busy, and answers
 * the paragraph texts grouped by page. The tests compare these groups, or the error with which
 * rendering rejects.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import type { RenderContext } from '../../viewer'
import { renderOpenDocument } from './open-document'

const context = {
  options: { locale: 'en-US' },
  registerExportAdapter: vi.fn(),
  registerThumbnailAdapter: vi.fn(),
} as unknown as RenderContext

/**
 * An undefined `body` packs an archive without `content.xml`, which is how the missing-content
 * case comes about.
 */
const show = async (type: string, body: string | undefined) => {
  const namespaces = 'xmlns:office="o" xmlns:text="t" xmlns:draw="d"'
  const content = strToU8(`<office:document ${namespaces}>${body}</office:document>`)
  const bytes = zipSync(body === undefined ? { mimetype: strToU8('') } : { 'content.xml': content })
  const target = document.createElement('div')
  // `slice` copies the bytes into a buffer of exactly their length, whatever buffer the archive
  // was written to.
  await renderOpenDocument(bytes.slice().buffer as ArrayBuffer, target, type, context)
  // The beginning shows before the rest has come.
  await vi.waitFor(() => expect(target.querySelectorAll('[aria-busy]').length).toBe(0), 10_000)
  return [...target.querySelectorAll('.odf-page')].map(page => [...page.querySelectorAll('p')].map(p => p.textContent))
}

// The one inner list stands for one page. Deleted text and the blank paragraph leave no entry, and
// the text of the frame follows the paragraph that holds it.
test('a text shows headings and paragraphs in order, each once and its words apart', async () => {
  const body =
    '<text:tracked-changes><text:p>gone</text:p></text:tracked-changes><text:h>A</text:h>' +
    '<text:p>one<text:tab/>two<text:line-break/>three <text:s/> four<draw:frame><text:p>box</text:p></draw:frame></text:p>' +
    '<text:p> </text:p><text:h>B</text:h>'
  expect(await show('ODT', body)).toEqual([['A', 'one two three four', 'box', 'B']])
})

// The second slide is empty and still has to yield a page, hence the empty list.
test('a presentation shows a card for each slide', async () => {
  expect(await show('odp', '<draw:page><text:p>a</text:p></draw:page><draw:page/>')).toEqual([['a'], []])
})

test.each([
  ['rtf', '', /^RTF support is opt-in\./],
  ['odt', undefined, /missing content\.xml/],
  ['odt', '<text:p>', /parse ODF XML/],
])('%s that can’t be shown says why', async (type, body, message) => {
  await expect(show(type, body)).rejects.toThrow(message)
})
