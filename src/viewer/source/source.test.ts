/*
 * Pins down how sources are named and described, how URL paths are encoded, when a PDF may stream
 * and what can be turned into a file.
 */
import { expect, test } from 'vitest'
import { describeRemoteSource, describeSource, extensionOf, normalizeUrlPath, shouldStreamPdf, toFile } from './source'

const buffer = new ArrayBuffer(3)

// A file outranks a buffer, and an explicit size of 0 is kept over the file's own 2 bytes. A given
// type decides the extension, whatever the name says. A URL ending in a slash has an empty name,
// because the fallback is only for a blank path.
test.each([
  [
    { buffer, filename: 'in/My%20Report.DOCX?x=1' },
    { kind: 'buffer', filename: 'My Report.DOCX', extension: 'docx', size: 3 },
  ],
  [
    { file: new File(['ab'], 'a.pdf'), buffer, size: 0 },
    { kind: 'file', filename: 'a.pdf', extension: 'pdf', size: 0 },
  ],
  [
    { url: 'https://a.example/files/', type: ' .PDF' },
    { kind: 'url', filename: '', extension: 'pdf' },
  ],
  [{ file: new File([], 'Invoice #12 100%.pdf') }, { filename: 'Invoice #12 100%.pdf', extension: 'pdf' }],
  [{ url: '/files/C%23%20notes.docx' }, { filename: 'C# notes.docx', extension: 'docx' }],
  [
    { buffer, type: '.XLSX' },
    { filename: 'preview.xlsx', extension: 'xlsx' },
  ],
  [{}, { kind: 'empty', filename: 'preview.bin', extension: 'bin' }],
])('a source %o is described as %o', (source, expected) => {
  expect(describeSource(source)).toMatchObject(expected)
})

// "a." has a dot but nothing after it, so it gives an empty extension just like "README".
test('an extension is what follows the last dot, before any query', () => {
  expect(['a.tar.GZ', 'https://x.example/a.docx?b=c.pdf', 'README', 'a.', '.env'].map(extensionOf)).toEqual([
    'gz',
    'docx',
    '',
    '',
    'env',
  ])
})

// Segments are decoded before they are encoded, so "%C3%BC" is not escaped twice. "100%" cannot be
// decoded and is encoded as it stands, giving "100%25". "%2F" stays escaped, since a bare slash
// would split the segment.
test.each([
  ['https://x.example/a b/%C3%BC.pdf?q=a b#c d', 'https://x.example/a%20b/%C3%BC.pdf?q=a b#c d'],
  ['//x.example/ä/b', '//x.example/%C3%A4/b'],
  ['files//a+b/100%/%2F', 'files//a+b/100%25/%2F'],
  ['data:text/plain,a b', 'data:text/plain,a b'],
  ['  ', undefined],
])('the path of %o is encoded as %o', (url, expected) => {
  expect(normalizeUrlPath(url)).toBe(expected)
})

test('a PDF streams from the page’s own origin only, unless an option says otherwise', () => {
  const pageHref = 'https://app.example/office/index.html'
  const ask = (url: string, streaming?: unknown, extension = 'pdf') =>
    shouldStreamPdf({ extension, pageHref, streaming, url })
  // Another port is another origin, and the extension is checked before the option, so a docx is
  // refused even with true.
  expect([ask('/a.pdf'), ask('https://app.example:8443/a.pdf'), ask('/a.docx', true, 'docx')]).toEqual([
    true,
    false,
    false,
  ])
  // Only a boolean overrides the origin rule; "sometimes" is ignored and the same origin decides.
  expect([ask('/a.pdf', false), ask('https://other.example/a.pdf', true), ask('/a.pdf', 'sometimes')]).toEqual([
    false,
    true,
    true,
  ])
  // Without a page address the relative URL cannot be resolved, and that error counts as no.
  expect(shouldStreamPdf({ extension: 'pdf', url: '/a.pdf' })).toBe(false)
  expect(describeRemoteSource({ url: '/a b.pdf', pageHref })).toMatchObject({ url: '/a%20b.pdf', streamPdf: true })
})

test('only files, blobs and buffers become files', () => {
  const file = new File(['a'], 'a.txt')
  // A file comes back as the same object, so the name passed along has no effect.
  expect(toFile(file, 'b.txt')).toBe(file)
  expect(toFile(new Blob(['a'], { type: 'text/plain' }), 'x/b.txt')).toMatchObject({
    name: 'b.txt',
    type: 'text/plain',
  })
  // A typed array is a view and not an ArrayBuffer, so it is refused.
  expect(() => toFile(new Uint8Array(2))).toThrow('Unsupported file source input.')
})
