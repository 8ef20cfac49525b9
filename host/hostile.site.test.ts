/*
 * Feeds the built viewer oversized or self-referring files and checks that it gets through them.
 * The table of cases builds its bytes in memory, so there are no sample files. One test body hands
 * each case to the shared host, opens the viewer in a new page, waits until its title settles and
 * then looks for the marker text. Script errors and crashes are gathered along the way.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { makeDeck, shape } from '../src/pptx/test-deck'
import { docxOf, paragraph } from '../src/word/test-docx'
import { samplePdf } from './sample-pdf.mjs'
import { settledTitle, useSite } from './test-site'

// Small files that ask for more than any device has. Every one has to end, and to show what stands beside the excess.
const site = useSite()

const last = 'The end'
/**
 * One paragraph of 2,000 runs, each a letter and a tab. The first case repeats it five times,
 * which makes 10,000 tabs.
 */
const tabs = `<w:p>${'<w:r><w:t>a</w:t><w:tab/></w:r>'.repeat(2000)}</w:p>`
const openDocument = (body: string) =>
  zipSync({ 'content.xml': strToU8(`<office:document-content>${body}</office:document-content>`) })
const group = (inside: string) => `<p:grpSp><p:nvGrpSpPr/><p:grpSpPr/>${inside}</p:grpSp>`
/**
 * Wraps from the inside out: nest(2, group, '') gives group(group('')). At zero levels the inside
 * comes back unchanged.
 */
const nest = (levels: number, wrap: (inside: string) => string, inside: string): string =>
  levels ? nest(levels - 1, wrap, wrap(inside)) : inside

/**
 * Still below 2,147,483,647, so it fits a signed 32-bit integer and can be read as a number.
 */
const far = 2_000_000_000
/**
 * The marker is the sheet's name, so it does not depend on which cells get shown.
 */
const farWorkbook = `<?xml version="1.0"?><Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet" xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet"><Worksheet ss:Name="${last}"><Table><Column ss:Span="${far}"/><Row ss:Index="${far}"><Cell ss:MergeDown="${far}"><Data ss:Type="String">a</Data></Cell></Row></Table></Worksheet></Workbook>`

/** A page, and one after it that has to show. */
const pdf = (page: Parameters<typeof samplePdf>[0][0], options?: Parameters<typeof samplePdf>[1]) =>
  samplePdf([page, { lines: [last] }], options)
/** Drawings of which each draws the next one ten times. */
const chain = (names: string[], draw: (name: string) => string, end: string) =>
  names.map((name, index) => [name, names[index + 1] ? draw(names[index + 1]).repeat(10) : end] as const)
/**
 * Each pattern but the last fills with the next one ten times. Followed out in full, P0 would lead
 * to a billion fills with P9.
 */
const names = 'P0 P1 P2 P3 P4 P5 P6 P7 P8 P9'.split(' ')
const fill = (name: string) => `/Pattern cs /${name} scn 1 1 8 8 re f `

/** Not a measure of speed: only an end that never comes is a fault here. */
const patience = 120_000

// In the docx, pptx and pdf cases the marker stands after the excess, so the viewer has to get
// past it. In the odt, doc and csv cases it comes first.
test.each<[what: string, name: string, bytes: Uint8Array]>([
  ['thousands of tabs', 'a.docx', docxOf(tabs.repeat(5) + paragraph(last))],
  [
    'a row of thousands of cells',
    'a.docx',
    docxOf(`<w:tbl><w:tr>${`<w:tc>${paragraph('a')}</w:tc>`.repeat(20_000)}</w:tr></w:tbl>${paragraph(last)}`),
  ],
  ['a word of millions of letters', 'a.docx', docxOf(paragraph('a'.repeat(3_000_000)) + paragraph(last))],
  ['a letter with thousands of accents', 'a.docx', docxOf(paragraph(`a${'\u0301'.repeat(400_000)}`) + paragraph(last))],
  ['paragraphs without end', 'a.odt', openDocument(`<text:p>${last}</text:p>${'<text:p>a</text:p>'.repeat(300_000)}`)],
  ['elements within elements', 'a.doc', strToU8(`<html><p>${last}</p>${'<div>'.repeat(50_000)}a</html>`)],
  ['places that no grid has', 'a.xls', strToU8(farWorkbook)],
  ['columns without end', 'a.csv', strToU8(`${last}${',a'.repeat(500_000)}`)],
  [
    'groups within groups',
    'a.pptx',
    new Uint8Array(makeDeck({ slides: [nest(400, group, ''), shape({ text: last })] })),
  ],
  [
    'shapes without end',
    'a.pptx',
    new Uint8Array(makeDeck({ slides: [shape({}).repeat(30_000), shape({ text: last })] })),
  ],
  [
    'tiles a millionth of their size apart',
    'a.pdf',
    pdf({ content: fill('T') }, { patterns: { T: ['0 0 5 5 re f', 0.00001] } }),
  ],
  [
    'tiles within tiles',
    'a.pdf',
    pdf(
      { content: fill('P0') },
      {
        patterns: Object.fromEntries(
          chain(names, fill, '0 0 5 5 re f').map(([name, content]) => [name, [content, 10]]),
        ),
      },
    ),
  ],
  [
    'a mesh that lies over itself',
    'a.pdf',
    pdf({ content: '/M sh' }, { meshes: { M: '  aaa~ bbb ~ccc~~ddd'.repeat(80_000) } }),
  ],
  ['a drawing that draws itself', 'a.pdf', pdf({ content: '/X Do' }, { forms: { X: '/X Do /X Do' } })],
  ['a page without size', 'a.pdf', pdf({ width: 0.0001, height: 0.0001 })],
])('%s (%s)', { timeout: patience }, async (_what, name, bytes) => {
  // Read here and not at the top, because useSite fills the object only in its beforeAll.
  const { browser, host } = site
  // The host looks at its options on each request, so this has to come before the page is opened.
  host.options.document = { name, bytes }
  const page = await browser.newPage()
  // Playwright's own limit of 30 seconds would otherwise end the waits long before the test's.
  page.setDefaultTimeout(patience)
  const faults: unknown[] = []
  page.on('pageerror', error => faults.push(error))
  page.on('crash', () => faults.push('The page crashed.'))
  await page.goto(host.viewerAddress())
  // Compared together, so that a failure shows the title and the faults at once.
  expect([await settledTitle(page), faults]).toEqual(['office-ready', []])
  // Attached is enough, as the text may lie out of view. The marker may also occur more than once,
  // which a locator without first() would refuse.
  await page.getByText(last).first().waitFor({ state: 'attached' })
  await page.close()
})
