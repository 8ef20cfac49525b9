/*
 * Makes the Word cases from one sample, whose body is repeated until it is long, and from a
 * gzipped DOC fixture. The DOC has no bare module and is set beside a long DOCX instead.
 */
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { gunzipSync, strToU8, unzipSync, zipSync } from 'fflate'

const welcome = fileURLToPath(new URL('../../host/welcome.docx', import.meta.url))

/**
 * The sample document with its text repeated until it fills many pages.
 * @param {number} times
 * @param {string} between
 */
const longDocument = (times, between) => {
  const parts = unzipSync(new Uint8Array(readFileSync(welcome)))
  const xml = new TextDecoder().decode(parts['word/document.xml'])
  // The middle group is greedy, so the tail starts at the last sectPr. These closing section
  // properties must stay single and at the end of the body, and only what stands before them is
  // repeated.
  const [, head = '', body = '', tail = ''] = /^([\s\S]*<w:body>)([\s\S]*)(<w:sectPr[\s\S]*)$/.exec(xml) ?? []
  // The main part is replaced and the others, such as styles, go along as they were.
  return zipSync({ ...parts, 'word/document.xml': strToU8(head + (body + between).repeat(times) + tail) })
}

/** The long document with page breaks as Word 97–2003 stores it. */
const oldDocument = () => gunzipSync(readFileSync(new URL('../fixtures/long.doc.gz', import.meta.url)))

const pageBreak = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>'

const bare = 'bench/bare/word.ts'

export const cases = [
  { name: 'Word, one page', document: { name: 'one.docx', file: welcome }, bare },
  { name: 'Word, 300 pages', document: { name: 'long.docx', bytes: longDocument(300, pageBreak) }, bare },
  { name: 'Word, as much without breaks', document: { name: 'flow.docx', bytes: longDocument(300, '') }, bare },
  {
    name: 'Word 97–2003, 300 pages, beside the same as DOCX',
    document: { name: 'long.doc', bytes: oldDocument() },
    other: { name: 'long.docx', bytes: longDocument(300, pageBreak) },
  },
]
