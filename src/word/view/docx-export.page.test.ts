/*
 * Renders small DOCX documents in a real page, takes the export adapter that the view registers,
 * and measures the markup it gives back for a file or for print. `open` and `copyOf` are the two
 * steps of every test: the first fills `target` and `view`, the second puts the adapter's markup
 * next to them in the same page, so that both can be measured. Sizes are CSS pixels, and OOXML
 * lengths in twips come to 15 per pixel.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ExportAdapter, RenderContext, RenderedView, ViewerOptions } from '../../viewer'
import { docxOf, paragraph } from '../test-docx'
import { renderDocxDocument } from './docx-view'

let target: HTMLElement
let view: RenderedView | undefined
beforeEach(() => {
  target = document.createElement('div')
  target.style.cssText = 'width:422px;height:600px'
  document.body.replaceChildren(target)
})
afterEach(async () => {
  await view?.unmount?.()
  view = undefined
})

/**
 * The adapter is the first argument of the first registration. `slice` gives the bytes a buffer of
 * their own, since the `buffer` of a view on a larger one would hand over all of it.
 */
const open = async (document: Uint8Array, options: ViewerOptions = {}) => {
  const registerExportAdapter = vi.fn<RenderContext['registerExportAdapter']>()
  const context = { options, registerExportAdapter, registerThumbnailAdapter() {} } as unknown as RenderContext
  view = await renderDocxDocument(document.slice().buffer as ArrayBuffer, target, context)
  return registerExportAdapter.mock.calls[0]![0]!
}

/**
 * `beforeSnapshot` has to finish before the markup is asked for. The copy is attached to the page
 * because elements outside it have no layout to measure.
 */
const copyOf = async (adapter: ExportAdapter, mode: 'export' | 'print') => {
  await adapter.beforeSnapshot!()
  const copy = document.createElement('div')
  copy.className = 'viewer-export-content'
  copy.innerHTML = await adapter.toHtml!({ mode, title: '', createUrl: URL.createObjectURL })
  document.body.append(copy)
  return copy
}

const png = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
  character => character.charCodeAt(0),
)
/**
 * Drawing lengths are EMU, 9525 to a pixel, so 952500 by 476250 is 100 by 50 pixels. `logo` must
 * be a key of `files`.
 */
const picture =
  '<w:p><w:r><w:drawing><wp:inline><wp:extent cx="952500" cy="476250"/><a:graphic><a:graphicData><pic:pic>' +
  '<pic:blipFill><a:blip r:embed="logo"/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>'
const files: NonNullable<Parameters<typeof docxOf>[1]>['files'] = { logo: ['image', 'media/logo.png', png] }

test('a file shows the pages at their own sizes', async () => {
  const adapter = await open(docxOf(picture + paragraph('b', '<w:pageBreakBefore/>'), { files }))
  const copy = await copyOf(adapter, 'export')
  // The break before `b` makes two pages. Both keep the 794 pixels of the default paper, although
  // the view is only 422 wide.
  expect([...copy.querySelectorAll<HTMLElement>('.docx')].map(page => page.offsetWidth)).toEqual([794, 794])
  expect(copy.querySelector('img')!.offsetWidth).toBe(100)
  expect(getComputedStyle(copy.querySelector('.docx p')!).whiteSpace).toBe('pre-wrap')
  // `textContent` includes the text of style elements, so this sees whether the sheet that fits
  // pages to the view came along.
  expect(copy.textContent).not.toContain('.docx-fit-viewer')
})

const numbered = (count: number, prefix: string) => Array.from({ length: count }, (_, index) => `${prefix}${index}`)
const row = (text: string) => `<w:tr><w:tc>${paragraph(text)}</w:tc><w:tc>${paragraph('a')}</w:tc></w:tr>`
/**
 * Two columns of 3000 twips, 200 pixels each; the text to look for is in the first cell of its
 * row.
 */
const table = (rows: string[]) =>
  `<w:tbl><w:tblGrid><w:gridCol w:w="3000"/><w:gridCol w:w="3000"/></w:tblGrid>${rows.map(row).join('')}</w:tbl>`
const last = '<w:sectPr><w:footerReference r:id="footer"/></w:sectPr>'

/** A page of 794 by 1123 pixels that grows over several sheets, with texts in paragraphs and in a table. */
const longPage = () =>
  docxOf(
    numbered(60, 'p')
      .map(text => paragraph(text))
      .join('') +
      paragraph('heading', '<w:keepNext/>') +
      table(numbered(90, 'r')) +
      paragraph('end') +
      last,
    { parts: { footer: paragraph('foot') } },
  )

test('long pages go on on the next sheet, and covers lie on the same words there', async () => {
  const adapter = await open(longPage())
  const areas = (await adapter.getPrintMaskPages!()) as HTMLElement[]
  const copy = await copyOf(adapter, 'print')
  // `printStyle` describes the sheets of the last measuring, so it is asked only after `toHtml`.
  const style = document.createElement('style')
  // Paper is no medium that a test can choose.
  style.textContent = (await (adapter.printStyle as () => Promise<string>)()).replace('@media print', '@media screen')
  copy.append(style)

  const sheets = [...copy.querySelectorAll<HTMLElement>('.word-sheet')]
  expect(sheets.length).toBeGreaterThan(2)
  expect(new Set(sheets.map(({ offsetWidth, offsetHeight }) => `${offsetWidth} ${offsetHeight}`))).toEqual(
    new Set(['794 1123']),
  )

  /** Where a text stands in what covers its sheet, as shares of it. */
  const placeIn = (root: Element, covers: HTMLElement[], text: string) => {
    const word = [...root.querySelectorAll('article p, footer p')].find(({ textContent }) => textContent === text)!
    const { top, left } = word.getBoundingClientRect()
    for (const [index, cover] of covers.entries()) {
      const box = cover.getBoundingClientRect()
      // Where a cover sits in a `.word-sheet-cover`, that element decides which texts it covers,
      // while the shares are taken from the cover's own box.
      const clip = (cover.closest('.word-sheet-cover') ?? cover).getBoundingClientRect()
      // Half a pixel of tolerance gives a text that starts right at a border to the lower sheet.
      if (top < clip.top - 0.5 || top >= clip.bottom - 0.5) continue
      // Covers in the copy carry their number; those of the view are numbered by their order.
      const number = Number(cover.dataset.viewerPrintPageIndex ?? index)
      return [number, (top - box.top) / box.height, (left - box.left) / box.width]
    }
    return undefined
  }
  const covers = [...copy.querySelectorAll<HTMLElement>('[data-viewer-print-page-index]')]
  const wrapper = target.querySelector('.docx-wrapper')!
  for (const text of ['p0', 'p30', 'p59', 'heading', 'r0', 'r24', 'r50', 'r89', 'end', 'foot']) {
    // The view is scaled and the copy is not, so only shares of a cover can be compared.
    const seen = placeIn(wrapper, areas, text)!
    const printed = placeIn(copy, covers, text)!
    expect(printed[0], text).toBe(seen[0])
    // A thousandth is about a pixel.
    expect(Math.abs(printed[1]! - seen[1]!), text).toBeLessThan(0.002)
    expect(Math.abs(printed[2]! - seen[2]!), text).toBeLessThan(0.002)
  }
  // A heading stays with what it announces, and the foot stands at the end of the paper.
  expect(placeIn(copy, covers, 'heading')![0]).toBe(placeIn(copy, covers, 'r0')![0])
  // A precision of -1 allows 5 pixels either way.
  const foot = sheets[sheets.length - 1]!.querySelector('footer')!
  expect(foot.offsetTop + foot.offsetHeight).toBeCloseTo(1123, -1)
})

test('paper is as large as each page asks for, and light', async () => {
  // A `w:sectPr` inside a paragraph ends its section there: the picture gets 12240 by 15840 twips,
  // 816 by 1056 pixels, and `b` the same paper turned.
  const portrait = '<w:p><w:pPr><w:sectPr><w:pgSz w:w="12240" w:h="15840"/></w:sectPr></w:pPr></w:p>'
  const landscape = '<w:sectPr><w:pgSz w:w="15840" w:h="12240"/></w:sectPr>'
  const adapter = await open(docxOf(picture + portrait + paragraph('b') + landscape, { files }), { theme: 'dark' })
  const copy = await copyOf(adapter, 'print')
  const pages = [...copy.querySelectorAll<HTMLElement>('.word-sheet')]
  expect(pages.map(page => page.style.page)).toEqual(['word-paper-816-1056', 'word-paper-1056-816'])
  expect(await (adapter.printStyle as () => Promise<string>)()).toContain('@page word-paper-1056-816{size:1056px 816px')
  // The view was opened dark, so the copy comes from a second, light conversion, while the view's
  // own page keeps its dark colour.
  expect(getComputedStyle(pages[0]!).backgroundColor).toBe('rgb(255, 255, 255)')
  expect(getComputedStyle(target.querySelector('.docx')!).backgroundColor).toBe('rgb(30, 30, 30)')
  // The second conversion is gone; the pictures of the first still are there.
  expect(copy.querySelector('img')!.src).toBe(target.querySelector('img')!.src)
})
