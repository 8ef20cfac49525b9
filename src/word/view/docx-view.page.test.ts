/*
 * Shows Word documents in a real page and checks what readers get: zoom, colours, table cells,
 * tabs, links, errors and clean-up. Tests that render DOCX do so through `show`, which fills
 * `target` and keeps the result in `view` for `afterEach` to unmount; a render that fails leaves
 * `view` undefined. Pages stand scaled down in a view of 422 pixels, so places on the screen are
 * divided by the zoom where page pixels matter. The options test calls the option functions alone
 * and renders nothing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { findZoomProvider, type RenderContext, type RenderedView, type ViewerOptions } from '../../viewer'
import { docxOf, paragraph } from '../test-docx'
import { createDocxOptions, renderDocxDocument, renderWordMlDocument, shouldUseDocxWorker } from './docx-view'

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
 * `more` comes last, so a test can put in its own signal or callbacks.
 */
const contextOf = (options: ViewerOptions = {}, more: Partial<RenderContext> = {}) =>
  ({ options, registerExportAdapter: vi.fn(), registerThumbnailAdapter: vi.fn(), ...more }) as unknown as RenderContext

const show = async (document: Uint8Array, context = contextOf()) => {
  // `slice` copies just the bytes of `document`. The buffer of a `subarray`, as the test of a cut
  // package uses, would still hold the whole file.
  view = await renderDocxDocument(document.slice().buffer as ArrayBuffer, target, context)
  return context
}

const png = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
  character => character.charCodeAt(0),
)
const picture =
  '<w:p><w:r><w:drawing><wp:inline><wp:extent cx="952500" cy="476250"/><a:graphic><a:graphicData><pic:pic>' +
  '<pic:blipFill><a:blip r:embed="logo"/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>'
const files: NonNullable<Parameters<typeof docxOf>[1]>['files'] = { logo: ['image', 'media/logo.png', png] }

test('pages fit the view, and readers zoom them within limits', async () => {
  await show(docxOf(paragraph('a')))
  const zoom = findZoomProvider(target)!
  expect(target.dataset.viewerZoomProvider).toBe('docx')
  expect(zoom.getState()).toMatchObject({ label: '50%', canReset: false, minScale: 0.24, maxScale: 3 })
  // Of 422 pixels, 28 are room at the sides: 394 / 794 is 0.496, shown as 50%.
  expect(zoom.getState().scale).toBeCloseTo(394 / 794, 3)
  // One step adds 0.15 to the scale, here up to about 0.646.
  await zoom.zoomIn()
  expect(zoom.getState().scale).toBeCloseTo(394 / 794 + 0.15, 3)
  // 9 is beyond `maxScale` and ends at 3.
  await zoom.setZoom(9)
  expect(zoom.getState()).toMatchObject({ scale: 3, canZoomIn: false, canReset: true })
  const frame = target.querySelector<HTMLElement>('.docx-flow-frame')!
  // The section is positioned absolutely and takes no room itself, so its frame must be given the
  // scaled height, rounded up to whole pixels.
  expect(frame.offsetHeight).toBe(Math.ceil(frame.querySelector('section')!.offsetHeight * 3))
  await zoom.resetZoom()
  expect(zoom.getState().canReset).toBe(false)
})

test('a long page is fitted by its paper, not by its text', async () => {
  await show(docxOf(paragraph('a').repeat(300)))
  const request = { resize: 'always', padding: 0, source: 'api', reason: 'api', container: target } as const
  const fitted = await findZoomProvider(target)!.fit!({
    ...request,
    mode: 'height',
    viewportWidth: 422,
    viewportHeight: 600,
  })
  // 600 / 1123 is 0.534. The 300 paragraphs make the page much taller than its paper, and would
  // give a far smaller scale if their height counted.
  expect(fitted.scale).toBeCloseTo(600 / 1123, 2)
})

test('light text of the dark theme stands on a dark page, whatever the embedding page adds', async () => {
  await show(docxOf(paragraph('a')), contextOf({ theme: 'dark' }))
  const { backgroundColor, color } = getComputedStyle(target.querySelector('section')!)
  // Text and page colour are checked together, since light text on a page left white could not be
  // read.
  expect([backgroundColor, color]).toEqual(['rgb(30, 30, 30)', 'rgb(227, 227, 227)'])
})

test('cells share their lines, which take no room from the text', async () => {
  const borders = '<w:tcBorders><w:left w:val="single" w:sz="24"/><w:right w:val="single" w:sz="24"/></w:tcBorders>'
  const cell = `<w:tc><w:tcPr>${borders}</w:tcPr>${paragraph('a')}</w:tc>`
  const columns = '<w:tblGrid><w:gridCol w:w="1500"/><w:gridCol w:w="1500"/></w:tblGrid>'
  const margins = '<w:tblCellMar><w:left w:w="150"/><w:right w:w="150"/></w:tblCellMar>'
  const look = `<w:tblPr><w:tblLayout w:type="fixed"/>${margins}</w:tblPr>`
  await show(docxOf(`<w:tbl>${look}${columns}<w:tr>${cell}${cell}</w:tr></w:tbl>`))
  // A column of 1500 twips is 100 pixels, less 10 of margin on either side: 80. The lines of 24
  // eighths of a point are 4 pixels wide and must not come off that.
  expect([...target.querySelectorAll<HTMLElement>('td p')].map(text => text.offsetWidth)).toEqual([80, 80])
})

test('nothing stays behind', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const context = await show(docxOf(picture, { files }))
  const { src } = target.querySelector('img')!
  expect(src).toMatch(/^blob:/)
  // Unmounted here, so `view` is cleared to keep `afterEach` from doing it again.
  await view!.unmount!()
  view = undefined
  expect(revoke).toHaveBeenCalledWith(src)
  expect(target.childNodes).toHaveLength(0)
  // The target outlives the view, so classes and data attributes have to go as well as the
  // content.
  expect([target.className, Object.keys(target.dataset)]).toEqual(['', []])
  expect(context.registerExportAdapter).toHaveBeenLastCalledWith(null)
})

/** Where a text of the first paragraph stands, from its start. */
const placeOf = (text: string) => {
  // `text` has to be a whole text node of that paragraph, as the range is put around the node
  // found.
  const line = target.querySelector<HTMLElement>('article p')!
  const scale = findZoomProvider(target)!.getState().scale!
  const walker = document.createTreeWalker(line, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) if (walker.currentNode.nodeValue === text) break
  const range = document.createRange()
  range.selectNode(walker.currentNode)
  const { left, right } = range.getBoundingClientRect()
  const start = line.getBoundingClientRect().left
  // Rectangles on the screen are scaled. Divided by the zoom they become page pixels, which can be
  // compared with tab stops: 4500 twips are 300.
  return { left: (left - start) / scale, right: (right - start) / scale }
}

test.each(['left', 'center'])('tabs reach their stops in text that is aligned %s', async align => {
  const tabs = '<w:tabs><w:tab w:val="center" w:pos="4500"/><w:tab w:val="right" w:pos="9000" w:leader="dot"/></w:tabs>'
  const text = '<w:t>left</w:t><w:tab/><w:t>middle</w:t><w:tab/><w:t>right</w:t>'
  // 12000 twips less two margins of 1500 leave 600 pixels for text, so the right stop at 9000 lies
  // on the right margin.
  const paper = '<w:sectPr><w:pgSz w:w="12000"/><w:pgMar w:left="1500" w:right="1500"/></w:sectPr>'
  await show(docxOf(`<w:p><w:pPr>${tabs}<w:jc w:val="${align}"/></w:pPr><w:r>${text}</w:r></w:p>${paper}`))
  const middle = placeOf('middle')
  // A centred stop holds the middle of its text, a right one its end. A precision of 0 allows half
  // a pixel.
  expect((middle.left + middle.right) / 2).toBeCloseTo(300, 0)
  expect(placeOf('right').right).toBeCloseTo(600, 0)
  // Gaps and dots are only looks; the text keeps plain tab characters.
  expect(target.querySelector('article p')!.textContent).toBe('left\tmiddle\tright')
})

test('tabs reach their stops also when the font of their text comes late', async () => {
  // The font set reports that it is loading, and its `ready` promise stays open until `arrive` is
  // called.
  const status = vi.spyOn(document.fonts, 'status', 'get').mockReturnValue('loading')
  let arrive = () => {}
  const late = new Promise<FontFaceSet>(resolve => {
    arrive = () => resolve(document.fonts)
  })
  vi.spyOn(document.fonts, 'ready', 'get').mockReturnValue(late)
  const tabs = '<w:tabs><w:tab w:val="right" w:pos="6000"/></w:tabs>'
  await show(docxOf(`<w:p><w:pPr>${tabs}</w:pPr><w:r><w:t>left</w:t><w:tab/><w:t>right</w:t></w:r></w:p>`))
  // Wider letters change the text after its tabs were placed, as another font would. Unless they
  // are placed again, `right` no longer ends at its stop of 6000 twips, 400 pixels.
  target.querySelector<HTMLElement>('article p')!.style.letterSpacing = '5px'
  // The status changes before the promise resolves, so whoever waits for `ready` finds the fonts
  // loaded.
  status.mockReturnValue('loaded')
  arrive()
  await vi.waitFor(() => expect(placeOf('right').right).toBeCloseTo(400, 0))
  // The replaced getters are on the page's own font set and would stay so for the tests that
  // follow.
  vi.restoreAllMocks()
})

test('an underlined tab is a line to fill in', async () => {
  const tab = (underline: string) => `<w:r><w:rPr><w:u w:val="${underline}"/></w:rPr><w:tab/></w:r>`
  const tabs = '<w:tabs><w:tab w:pos="3000"/></w:tabs>'
  await show(docxOf(`<w:p><w:pPr>${tabs}</w:pPr>${tab('single')}${tab('none')}</w:p>`))
  // The line to fill in is the bottom border of the tab's box, not an underline of text.
  const lines = [...target.querySelectorAll('.docx-tab')].map(place => getComputedStyle(place).borderBottomStyle)
  expect(lines).toEqual(['solid', 'none'])
})

// Each count moves the point where the entry wraps, so its last tab starts at a different place in
// the line.
test.each([8, 9, 10, 11, 12, 13, 14, 15, 16])('a long entry of %i words ends in its page number', async count => {
  const tabs =
    '<w:tabs><w:tab w:val="right" w:pos="6000" w:leader="dot"/></w:tabs><w:ind w:left="1500" w:hanging="1500"/>'
  const text = `<w:t>A-1.</w:t><w:tab/><w:t>${'parental '.repeat(count)}</w:t><w:tab/><w:t>27</w:t>`
  // 9000 twips less two margins of 1500 leave 400 pixels, and the stop at 6000 is at 400 too.
  const paper = '<w:sectPr><w:pgSz w:w="9000"/><w:pgMar w:left="1500" w:right="1500"/></w:sectPr>'
  await show(docxOf(`<w:p><w:pPr>${tabs}</w:pPr><w:r>${text}</w:r></w:p>${paper}`))
  // The paragraph's lines begin at its indent of 100 pixels.
  expect(placeOf('27').right).toBeCloseTo(300, 0)
})

test('links within the document scroll to their target, in a shadow root too', async () => {
  const root = target.attachShadow({ mode: 'open' })
  const inner = document.createElement('div')
  inner.style.height = '600px'
  root.append(inner)
  // `show` renders into `target`, so it is pointed at the element within the shadow root;
  // `beforeEach` makes a new one for the next test.
  target = inner
  const link = '<w:p><w:hyperlink w:anchor="end"><w:r><w:t>go</w:t></w:r></w:hyperlink></w:p>'
  const last = '<w:p><w:bookmarkStart w:id="1" w:name="end"/><w:r><w:t>end</w:t></w:r></w:p>'
  await show(docxOf(link + paragraph('a').repeat(200) + last))
  inner.querySelector('a')!.click()
  const end = inner.querySelector('article:last-of-type p:last-child')!
  await vi.waitFor(() => expect(end.getBoundingClientRect().bottom).toBeLessThan(600))
  // It is the view itself that has scrolled, and the page's own address stays as it was.
  expect(inner.scrollTop).toBeGreaterThan(1000)
  expect(location.hash).toBe('')
})

test('what is no package is refused in the reader’s words, and nothing of it shows', async () => {
  const message = /not a valid DOCX/
  // The bytes `0x50 0x4b` begin a ZIP file, as a real package does, but nothing usable follows.
  await expect(show(new Uint8Array([0x50, 0x4b, 1]))).rejects.toThrow(message)
  // This one has a proper start but lacks the directory that a ZIP file keeps at its end.
  const cut = docxOf(paragraph('a')).subarray(0, 300)
  await expect(show(cut)).rejects.toHaveProperty('paxelErrorMessage', expect.stringMatching(message))
  expect(target.childNodes).toHaveLength(0)
})

test('Word 2003 XML that is damaged is refused in the reader’s words', async () => {
  // The root element is never closed, so this is not well-formed XML.
  const cut = new TextEncoder().encode(
    '<w:wordDocument xmlns:w="http://schemas.microsoft.com/office/word/2003/wordml">',
  )
  const shown = renderWordMlDocument(cut.buffer, target, contextOf())
  await expect(shown).rejects.toHaveProperty('paxelErrorMessage', expect.stringMatching(/damaged/))
})

test('a closed document stops being read', async () => {
  const abort = new AbortController()
  // The first progressive callback aborts the rendering; the 5000 paragraphs are there so that
  // work is still left at that moment.
  const shown = show(
    docxOf(paragraph('a').repeat(5000)),
    contextOf({}, { signal: abort.signal, onProgressiveRender: () => abort.abort() }),
  )
  await expect(shown).rejects.toHaveProperty('name', 'AbortError')
  expect(target.childNodes).toHaveLength(0)
})

test('the options of an embedding page reach the converter', () => {
  // `theme` is left out, rather than set to undefined, when a case gives none.
  const options = (docx: ViewerOptions['docx'], theme?: ViewerOptions['theme']) =>
    createDocxOptions(target, contextOf({ docx, ...(theme && { theme }) }), () => {})
  expect(options({})).toMatchObject({
    useWorker: false,
    reviewMode: 'all',
    ignoreLastRenderedPageBreak: true,
    externalLinkPolicy: 'block',
  })
  expect(options({ worker: true }).workerUrl).toMatch(/vendor\/docx\/docx\.worker\.js\?paxel-docx=0\.3\.39$/)
  expect(options({ visualPagination: true })).toMatchObject({
    ignoreLastRenderedPageBreak: false,
  })
  expect(options({ progressive: false })).toMatchObject({ renderPageBatchSize: Number.MAX_SAFE_INTEGER })
  // A batch size that is given wins over `progressive: false`, which alone puts all pages in one
  // batch.
  expect(options({ progressive: false, renderPageBatchSize: 2 })).toMatchObject({ renderPageBatchSize: 2 })
  expect(options({}, 'dark').darkMode).toBe(true)
  // An explicit `darkMode` wins over the theme in the same way.
  expect(options({ darkMode: false }, 'dark').darkMode).toBe(false)
  // A worker address alone turns the worker on, and `worker: false` keeps it off in spite of one.
  expect(shouldUseDocxWorker(target, { workerUrl: '/w.js' })).toBe(true)
  expect(shouldUseDocxWorker(target, { worker: false, workerUrl: '/w.js' })).toBe(false)
})

test('a web page in the text of a document shows there in its own looks, and loads nothing', async () => {
  const page = '<html><style>.a { color: rgb(1, 2, 3) }</style><p class=a>held</p><img src=https://a.example/1></html>'
  const files: NonNullable<Parameters<typeof docxOf>[1]>['files'] = {
    page: ['aFChunk', 'page.htm', new TextEncoder().encode(page)],
  }
  await show(docxOf(`${paragraph('before')}<w:altChunk r:id="page"/>${paragraph('after')}`, { files }))
  // The web page's style text must not show up among the words, though its rule still has to
  // colour them.
  expect(target.querySelector('article')!.textContent).toBe('beforeheldafter')
  expect(getComputedStyle(target.querySelector('.a')!).color).toBe('rgb(1, 2, 3)')
  // Its colours can't be read on a dark page.
  expect(getComputedStyle(target.querySelector('[data-docx-web-page]')!).backgroundColor).toBe('rgb(255, 255, 255)')
  // Not even the address may stay in the markup, since an image element with it would start a
  // request.
  expect(target.innerHTML).not.toContain('a.example')
  // It is the document's own text, and no message of a server in its place.
  expect(target.querySelector('[data-word-text]')).toBeNull()
})
