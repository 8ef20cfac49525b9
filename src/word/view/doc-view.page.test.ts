/*
 * Shows binary Word documents, built in memory from paragraphs, rows and raw modifiers, in a real
 * page and checks the elements, computed styles and positions that come out. Each test hands its
 * bytes to `show`, which renders them into a fresh target and waits for the end, and then reads
 * the DOM. The target and the view are shared: `show` stores the view so that the cleanup can
 * unmount it, and it stays undefined when rendering rejects.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { atom, concat, u16, u32 } from '../../codecs/office-art/test-records'
import type { RenderContext, RenderedView, ViewerOptions } from '../../viewer'
import { docOf, rowOf, sprm, type TestParagraph, text } from '../doc/test-doc'
import { renderDocDocument } from './doc-view'

let target: HTMLElement
let view: RenderedView | undefined
beforeEach(() => {
  target = document.createElement('div')
  target.style.cssText = 'width:900px;height:600px'
  // Computed styles and positions exist only for elements that are attached to the document.
  document.body.replaceChildren(target)
})
afterEach(async () => {
  await view?.unmount?.()
  view = undefined
})

/** Shows a document to its end. */
const show = async (file: Uint8Array, options: ViewerOptions = {}, more: Partial<RenderContext> = {}) => {
  // The mock records the export adapter that the view registers; its `beforeSnapshot` is the way
  // to wait for the last page. `more` is spread last, so a test can replace any part of the
  // context.
  const registerExportAdapter = vi.fn<RenderContext['registerExportAdapter']>()
  const context = { options, registerExportAdapter, registerThumbnailAdapter() {}, ...more } as unknown as RenderContext
  // The copy matters for a file that is a part of a larger array: `subarray(0, 700)` still has the
  // whole document as its buffer, and only `slice` gives a buffer of 700 bytes.
  view = await renderDocDocument(file.slice().buffer as ArrayBuffer, target, context)
  await registerExportAdapter.mock.calls[0]![0]!.beforeSnapshot!()
}

const sheets = () => [...target.querySelectorAll('.zelvo-page')].map(sheet => sheet.textContent)

test('pages break where the author broke them', async () => {
  // Two kinds of break: a \x0c character within the text before "b", and a property of the
  // paragraph before "c".
  await show(docOf([text('a\x0cb'), text('c', [], { looks: sprm(0x2407, 1) })]))
  expect(sheets()).toEqual(['a', 'b', 'c'])
})

test('a table keeps its columns on the sheets that its rows begin', async () => {
  // Three rows of two cells, the first and the third beginning with a break. So the sheets hold
  // "-", then the rows "az" and "bz", then "cz" and the closing "-".
  const rows = ['\x0ca', 'b', '\x0cc'].flatMap(content =>
    rowOf([content, 'z'].map(cell => ({ content: cell, width: 9000 }))),
  )
  await show(docOf([text('-'), ...rows, text('-')]))
  expect(sheets()).toEqual(['-', 'azbz', 'cz-'])
  const tables = [...target.querySelectorAll('table')]
  expect(tables.map(table => table.querySelectorAll('col').length)).toEqual([2, 2])
})

test('what follows a break within a cell stays in its column', async () => {
  const inner = ['a', '\x0cb'].flatMap(content => rowOf([{ content, width: 1000 }], { depth: 2 }))
  const rowWith = (content: string) =>
    rowOf([content, 'c'].map((cell, index) => ({ content: cell, width: 2000 + index * 3000 })))
  // The inner rows go right behind the first paragraph of the outer row, which puts them into its
  // first cell. The break before "b" then splits that cell, and the outer "c" follows on the
  // second sheet.
  const [first, ...rest] = rowWith('-')
  await show(docOf([first!, ...inner, ...rest, ...rowWith('-'), text('-')]))
  expect(sheets()).toEqual(['-a', 'bc-c-'])
  const lefts = [...target.querySelectorAll('.zelvo-table-depth-1 > * > tr > :last-child')].map(
    cell => cell.getBoundingClientRect().left,
  )
  // One distinct value means that the last cells of the outer rows begin at the same place on both
  // sheets.
  expect(new Set(lefts.map(Math.round)).size).toBe(1)
})

test('what comes in many portions stands as if it had come at once', async () => {
  const lines = Array.from({ length: 600 }, (_, index) => `line ${index}`)
  const rows = lines.flatMap(line => rowOf([{ content: line, width: 2000 }]))
  await show(docOf([...lines.map(line => text(line)), ...rows, text('end')]))
  expect([...target.querySelectorAll('p')].map(p => p.textContent)).toEqual([...lines, 'end'])
  // One table and one tbody: rows of later portions must join the table that is already open, as a
  // new one for each portion would raise the count.
  expect(target.querySelectorAll('table, tbody')).toHaveLength(2)
  expect([...target.querySelectorAll('td')].map(cell => cell.textContent)).toEqual(lines)
})

test('a long word stays in its cell', async () => {
  // 63 characters without a space, far more than fit on one line of so narrow a cell.
  const word = { runs: [['NBK101/'.repeat(9), sprm(0x0835, 1)]] } satisfies TestParagraph
  await show(docOf(rowOf([word, text('b')].map(paragraph => ({ content: [paragraph], width: 1500 })))))
  const [cell, span] = ['td', 'td span'].map(name => target.querySelector(name)!.getBoundingClientRect())
  expect(span.right).toBeLessThanOrEqual(cell.right)
})

test('paragraphs spaced like those of web pages keep no distance from the edges of their cell', async () => {
  const styles = [{ name: 'Normal', paragraph: [sprm(0x245b, 1), sprm(0x245c, 1)] }]
  const cell = { content: [text('a'), text('b')], width: 2000 }
  await show(docOf(rowOf([cell]), { styles, properties: new Uint8Array(600) }))
  const [first, last] = [...target.querySelectorAll('td > div')].map(paragraph => getComputedStyle(paragraph))
  expect([first.marginTop, last.marginBottom]).toEqual(['0px', '0px'])
  // 18.67 px are 14 pt: 14 / 72 * 96. The distance remains between the two paragraphs and is
  // dropped only at the edges of the cell.
  expect(Number.parseFloat(first.marginBottom)).toBeCloseTo(18.67, 1)
})

test('text stays readable on its fill in the dark theme, and white fills are as dark as the paper', async () => {
  const [black, navy] = [1, 9].map(color => sprm(0x2a42, color))
  const exact = sprm(0x6870, 0x60, 0x30, 0, 0)
  const line = {
    runs: [
      ['a', black],
      ['b', navy],
      ['c', exact],
    ],
  } satisfies TestParagraph
  // The parameters come in the order blue, green, red, but are written as red, green, blue:
  // `fill(0, 255, 255)` is yellow, as the first expected fill shows.
  const fill = (blue: number, green: number, red: number) => sprm(0xd612, 10, 0, 0, 0, 255, red, green, blue, 0, 0, 0)
  const rowsOn = (looks: Uint8Array) => rowOf([{ content: [line], width: 2000 }], { looks })
  document.body.dataset.viewerTheme = 'dark'
  await show(docOf([...rowsOn(fill(0, 255, 255)), text('-'), ...rowsOn(fill(255, 255, 255))]))
  const colors = [...target.querySelectorAll('span')].map(span => getComputedStyle(span).color)
  expect(colors.slice(0, 3)).toEqual(['rgb(0, 0, 0)', 'rgb(0, 0, 128)', 'rgb(96, 48, 0)'])
  // The same three colours, lightened: the white fill has become transparent, so this text stands
  // on the dark paper, while the yellow one above stays and its text keeps its colours.
  expect(colors.slice(3)).toEqual(['rgb(230, 237, 243)', 'rgb(153, 153, 204)', 'rgb(176, 152, 128)'])
  const fills = [...target.querySelectorAll('td')].map(cell => getComputedStyle(cell).backgroundColor)
  expect(fills).toEqual(['rgb(255, 255, 0)', 'rgba(0, 0, 0, 0)'])
  // The setup replaces only the children of the body, so the theme would carry over into the next
  // test.
  delete document.body.dataset.viewerTheme
})

test.each(['light', 'dark'])('text can be read on a fill within another one in the %s theme', async theme => {
  // One value for all three channels gives a grey: 0 is black, 255 white and 200 light. The
  // modifier decides whether the fill belongs to a cell or to a run.
  const fill = (modifier: number, light: number) => sprm(modifier, 10, 0, 0, 0, 255, light, light, light, 0, 0, 0)
  const runs: TestParagraph['runs'] = [0, 255].map(light => [String(light), fill(0xca71, light)])
  const rows = [0, 200].flatMap(light => [
    ...rowOf([{ content: [{ runs }], width: 2000 }], { looks: fill(0xd612, light) }),
    text('-'),
  ])
  document.body.dataset.viewerTheme = theme
  await show(docOf(rows))
  const looks = [...target.querySelectorAll('td span')].map(span => getComputedStyle(span))
  const onBlack = ['rgb(255, 255, 255)', 'rgb(0, 0, 0)']
  const onWhite = ['rgb(17, 17, 17)', 'rgb(255, 255, 255)']
  // Two runs in each of two cells: the colour of the text follows the fill of its own run,
  // whatever the cell or the theme.
  expect(looks.map(look => [look.color, look.backgroundColor])).toEqual([onBlack, onWhite, onBlack, onWhite])
  delete document.body.dataset.viewerTheme
})

test('text without a colour can be read on every highlighter', async () => {
  await show(docOf([{ runs: [1, 7].map(pen => ['a', sprm(0x2a0c, pen)]) }]))
  const colors = [...target.querySelectorAll('span')].map(span => getComputedStyle(span).color)
  expect(colors).toEqual(['rgb(255, 255, 255)', 'rgb(17, 17, 17)'])
})

test('a link to a place within the document leaves the address of the page alone', async () => {
  // In a Word field \x13 begins the instruction, \x14 ends it and begins the text that is shown,
  // and \x15 closes the field. So "a" becomes the link.
  await show(docOf([text('\x13HYPERLINK "#here"\x14a\x15')]))
  target.querySelector<HTMLElement>('a[href="#here"]')!.click()
  expect(location.hash).toBe('')
})

test('large pictures have addresses of their own until the document is closed', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const picture = atom(0xf01e, [new Uint8Array(17), new Uint8Array([0x89, 0x50, 0x4e, 0x47]), new Uint8Array(70_000)])
  // The first number is the length of the whole record: 4 + 4 + 60 bytes before the picture make
  // 68, and the picture follows.
  const data = concat([u32(68 + picture.length), u16(68, 100), new Uint8Array(60), picture])
  await show(docOf([text('a\x01', [sprm(0x6a03, 0, 0, 0, 0)])], { data }))
  const { src } = target.querySelector('img')!
  expect(src).toMatch(/^blob:/)
  await view!.unmount!()
  // Unmounted already, so the cleanup must not do it a second time.
  view = undefined
  expect(revoke).toHaveBeenCalledWith(src)
  expect([target.childNodes.length, target.className]).toEqual([0, ''])
})

test.each([
  ['a protected document', docOf([text('a')], { flags: 0x100 }), /protected with a password/],
  ['an old one', docOf([text('a')]).subarray(0, 700), /damaged/],
  ['no document', new Uint8Array(), /damaged/],
])('%s is refused in the reader’s words, and nothing stays behind', async (_what, file, message) => {
  // The translated message is a property of its own beside the error's `message`, so the test
  // looks at that one.
  await expect(show(file)).rejects.toHaveProperty('paxelErrorMessage', expect.stringMatching(message))
  expect([target.childNodes.length, target.className]).toEqual([0, ''])
})

test('a closed document stops being read', async () => {
  const abort = new AbortController()
  const long = docOf(Array.from({ length: 5000 }, () => text('a')))
  // Closes the document at the first sign of progress; it is long so that there is more to come by
  // then.
  const more = { signal: abort.signal, onProgressiveRender: () => abort.abort() }
  await expect(show(long, {}, more)).rejects.toHaveProperty('name', 'AbortError')
  expect(target.childNodes).toHaveLength(0)
})
