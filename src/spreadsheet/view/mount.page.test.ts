/*
 * Runs the mounted view in a real page and checks it from outside, through its cells, canvas
 * pixels, focus and registered providers. Workbooks are built in memory, shown in a shadow root of
 * 800 by 500 pixels and unmounted after the test. Cells arrive some time after an action, so their
 * checks mostly retry with waitFor, while a bare expect right after an action demands that its
 * effect is there at once. The pixel sums share one geometry at zoom 1: row headings 68 wide,
 * column headings 34 high, and rows 20 high unless the file says otherwise.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  findSearchProvider,
  findViewStateProvider,
  findZoomProvider,
  type RenderContext,
  type RenderedView,
  type ThumbnailAdapter,
} from '../../viewer'
import { createWorkbookFile } from '../test-workbook'
import { columnLetters } from '../worker/cell-address'
import { mountSpreadsheetView } from './mount'

/**
 * Holds the views that opened. One that fails to open never gets here, because show throws before
 * the push, so mounting has to clean up after itself then.
 */
const mounted: RenderedView[] = []
afterEach(async () => {
  // Taking the views out of the list while walking through it leaves it empty for the next test.
  // They are unmounted before their elements leave the page.
  for (const view of mounted.splice(0)) await view.unmount?.()
  document.body.replaceChildren()
})

/** That of the view which opened last. */
let thumbnail: ThumbnailAdapter | null = null

/** Shows a file in a shadow root, as the viewer does. */
const show = async (file: ArrayBuffer, type = 'xlsx', options: RenderContext['options'] = {}, signal?: AbortSignal) => {
  // The host needs a fixed size: how far a sheet scrolls, which rows are drawn and the zoom that
  // fits a sheet all follow from it.
  const host = document.body.appendChild(document.createElement('div'))
  host.style.cssText = 'width:800px;height:500px'
  const target = document.createElement('div')
  target.style.height = '100%'
  host.attachShadow({ mode: 'open' }).appendChild(target)
  const context = {
    options: { locale: 'en', ...options },
    filename: `a.${type}`,
    signal,
    // The adapter arrives before mounting first waits for the file. A test can therefore call show
    // without awaiting it and use thumbnail on its next line. A failed or unmounted view sets it
    // back to null.
    registerThumbnailAdapter(adapter: ThumbnailAdapter | null) {
      thumbnail = adapter
    },
  }
  // The context has only some of its members, hence the cast. Without sourceFile the given bytes
  // are read, and a missing onProgressiveRender is skipped.
  const view = await mountSpreadsheetView(file, target, type, context as unknown as RenderContext)
  mounted.push(view)
  const root = view.$el as HTMLElement
  const find = (selector: string) => [...root.querySelectorAll<HTMLElement>(selector)]
  return { root, target, find }
}

/**
 * Rows count from 1 and the texts fill the columns from A, so row 7 with two texts gives A7 and
 * B7. Six texts are the limit, as the letters end at F. Texts go into the XML as they are, so a
 * caller has to escape its own markup.
 */
const textRow = (row: number, ...texts: string[]) =>
  `<row r="${row}">${texts.map((text, column) => `<c r="${'ABCDEF'[column]}${row}" t="inlineStr"><is><t>${text}</t></is></c>`).join('')}</row>`

const longSheet = Array.from({ length: 3000 }, (_, row) =>
  textRow(row + 1, `first ${row + 1}`, `second ${row + 1}`),
).join('')
/**
 * Sheet ids in these tests follow this order: 0 is the hidden sheet, 1 is Long and 2 is Other. The
 * merged cell covers the first 40 rows of Long, which is 800 pixels and so more than the view is
 * high.
 */
const book = createWorkbookFile({
  sheets: [
    { name: 'Hidden', hidden: true, cells: textRow(1, 'secret') },
    { name: 'Long', cells: longSheet, tail: '<mergeCells><mergeCell ref="A1:B40"/></mergeCells>' },
    { name: 'Other', cells: textRow(7, 'here too', '<b>no markup</b>'.replace(/</g, '&lt;')) },
  ],
})

const texts = (find: (selector: string) => HTMLElement[]) => find('.excel-cell').map(cell => cell.textContent)

// Going from sheet to sheet keeps the place in each. At 20 pixels a row, 9000 pixels put row 451
// at the top, so row 452 is in view both before the switch and after the return.
test('the first visible sheet shows, and a tab leads to another', async () => {
  const { find } = await show(book)
  expect(find('.sheet-tab').map(tab => [tab.textContent, tab.classList.contains('active')])).toEqual([
    ['Long', true],
    ['Other', false],
  ])
  await vi.waitFor(() => expect(texts(find)).toContain('first 1'))
  expect(find('.summary')[0].textContent).toContain('3,000 rows, 2 columns')
  const grid = find('.excel-grid')[0]
  grid.scrollTop = 9000
  await vi.waitFor(() => expect(texts(find)).toContain('first 452'))
  find('.sheet-tab')[1].click()
  // The list is compared whole, so no cell of the sheet that was left may remain. The second text
  // also shows that markup from a file stays text.
  await vi.waitFor(() => expect(texts(find)).toEqual(['here too', '<b>no markup</b>']))
  find('.sheet-tab')[0].click()
  await vi.waitFor(() => expect(texts(find)).toContain('first 452'))
  grid.scrollTop = 0
  await vi.waitFor(() => expect(texts(find)).toContain('first 1'))
  // Both clicks come without a pause, before the other sheet has to have any rows. The place must
  // then be the latest one, 0, and not the 9000 from the switch before.
  find('.sheet-tab')[1].click()
  find('.sheet-tab')[0].click()
  expect(grid.scrollTop).toBe(0)
})

test('the tab of the shown sheet comes into view, and the page around stays where it is', async () => {
  // Makes the page taller than its window. Otherwise it could not scroll at all, and the check of
  // scrollY at the end would prove nothing.
  document.body.appendChild(document.createElement('div')).style.height = '3000px'
  const sheets = Array.from({ length: 16 }, (_, index) => ({ name: `Sheet ${index}`, cells: textRow(1, `${index}`) }))
  const { find } = await show(createWorkbookFile({ sheets }))
  const [strip, tab] = [find('.btn-group')[0], find('.sheet-tab')[8]]
  // Without its animation, so that nobody has to wait for the end.
  vi.spyOn(strip, 'scrollTo').mockImplementation((place: unknown) => {
    strip.scrollLeft = (place as ScrollToOptions).left!
  })
  const middleOf = (element: Element) => {
    const { left, right } = element.getBoundingClientRect()
    return (left + right) / 2
  }
  // The second round clicks the tab of a sheet that is already shown, after the strip was pushed
  // back to its start. It has to come into view all the same.
  for (let times = 0; times < 2; times++) {
    strip.scrollLeft = 0
    tab.click()
    // A precision of -1 allows the two middles to be just under 5 pixels apart.
    await vi.waitFor(() => expect(middleOf(tab)).toBeCloseTo(middleOf(strip), -1))
  }
  expect(scrollY).toBe(0)
})

test('a picture of the view waits for the sheet that was chosen', async () => {
  const { find } = await show(book)
  find('.sheet-tab')[1].click()
  // This signal is aborted before the call, so the wait must end with the signal's own reason,
  // even though the sheet may still be loading. The next call has no signal and has to wait for
  // the rows.
  const aborted = thumbnail!.beforeCapture!({ signal: AbortSignal.abort('no more') })
  await expect(aborted).rejects.toBe('no more')
  await thumbnail!.beforeCapture!({})
  // Nothing retries here: once beforeCapture has resolved, the cells of the chosen sheet must
  // already be in the page.
  expect(texts(find)).toContain('here too')
})

test('rows come while the reader scrolls, and a merged cell stays whole', async () => {
  const { find } = await show(book)
  const grid = find('.excel-grid')[0]
  await vi.waitFor(() => expect(texts(find)).toContain('first 1'))
  // Row 31 is now at the top, so row 1 itself has left the view. The merged cell reaches down to
  // 800 pixels and is still visible, so its text must stay. Only at the end of the sheet may it
  // go.
  grid.scrollTop = 600
  await vi.waitFor(() => expect(texts(find)).toContain('second 45'))
  expect(texts(find)).toContain('first 1')
  grid.scrollTop = grid.scrollHeight
  await vi.waitFor(() => expect(texts(find)).toContain('second 3000'))
  expect(texts(find)).not.toContain('first 1')
})

test('texts keep to the room that they had in the font of the file', async () => {
  const context = document.createElement('canvas').getContext('2d')!
  // The file's 30 points are 40 pixels, as a point is 96/72 of a pixel. The room is 94 percent of
  // what the text measures, so the text fits only if it is drawn a little smaller. Dividing by 7
  // turns pixels into the file's column width.
  context.font = '40px Arial'
  const room = context.measureText('Almost as wide').width * 0.94
  const cell = (column: string, style: number, text: string) =>
    `<c r="${column}1" s="${style}" t="inlineStr"><is><t>${text}</t></is></c>`
  const { find } = await show(
    createWorkbookFile({
      sheets: [
        {
          name: 'A',
          head: `<cols><col min="1" max="1" width="${room / 7}"/><col min="2" max="2" width="40"/></cols>`,
          cells: `<row r="1">${cell('A', 1, 'Almost as wide')}${cell('B', 2, '0123456789')}</row>`,
        },
      ],
      styles: `<fonts><font/>${['Arial', 'Calibri'].map(name => `<font><sz val="30"/><name val="${name}"/></font>`).join('')}</fonts>
        <cellXfs><xf/><xf fontId="1" applyFont="1"/><xf fontId="2" applyFont="1"/></cellXfs>`,
    }),
  )
  await vi.waitFor(() => expect(texts(find)).toHaveLength(2))
  // A range around the contents measures the text itself, where the element would give the width
  // of its box.
  const widths = find('.excel-cell').map(element => {
    const range = document.createRange()
    range.selectNodeContents(element)
    return range.getBoundingClientRect().width
  })
  expect(texts(find)).toEqual(['Almost as wide', '0123456789'])
  expect(find('.cut')).toEqual([])
  // The second column is 280 pixels wide, so its room sets no limit to the digits. Their limit is
  // 40 × 0.507 × 10 = 202.8 pixels and 2 percent more, about 206.9. Ten digits of 0.556 em, as in
  // Arial, would take 222.4 at full size.
  expect(widths[0]).toBeLessThan(room)
  // As wide as Calibri's digits, be it there or not.
  expect(widths[1]).toBeLessThan(40 * 0.507 * 10 * 1.02)
})

// The asterisk in the number format fills the cell with the space that follows it, which pushes
// the sign to the left edge and the number to the right one. The text in the row below runs past
// its own cell, right under the medium line.
test('a currency sign stands at the edge of its cell, and a long text leaves the line above it whole', async () => {
  const { find } = await show(
    createWorkbookFile({
      styles: `<numFmts><numFmt numFmtId="170" formatCode="_($* 0.00_)"/></numFmts><fonts><font/></fonts>
        <borders><border/><border><bottom style="medium"/></border></borders>
        <cellXfs><xf/><xf numFmtId="170" borderId="1"/></cellXfs>`,
      sheets: [
        {
          name: 'A',
          cells: `<row r="1"><c r="A1" s="1"><v>5</v></c></row>${textRow(2, 'A text that goes on into the next cell')}`,
        },
      ],
    }),
  )
  await vi.waitFor(() => expect(texts(find)).toEqual([' $5.00 ', 'A text that goes on into the next cell']))
  const { left, right } = find('.excel-cell')[0].getBoundingClientRect()
  const sign = find('.lead')[0].getBoundingClientRect()
  expect(sign.left - left).toBeLessThan(4)
  expect(sign.right).toBeLessThan((left + right) / 2)
  const canvas = find('canvas')[0] as HTMLCanvasElement
  const edge = find('.excel-cell')[1].getBoundingClientRect().top - canvas.getBoundingClientRect().top
  // Reads a strip one pixel wide, starting just above the edge between the two rows and 22 pixels
  // into column A. Each pixel has four bytes, so entries 0 and 4 are the red parts of the first
  // two, and 0 in both means that the dark line covers them.
  const line = canvas.getContext('2d')!.getImageData(90 * devicePixelRatio, (edge - 1) * devicePixelRatio, 1, 2)
  expect([line.data[0], line.data[4]]).toEqual([0, 0])
  // And nothing lies over it.
  expect(getComputedStyle(find('.excel-cell')[1]).backgroundImage).toBe('none')
})

// B1 holds a value, so the long text has no empty neighbour to run into and must be cut off at its
// cell.
test('a text of several fonts stays in its cell, and the sheet’s outer lines show', async () => {
  const long = '<si><r><t>A text that is much </t></r><r><rPr><b/></rPr><t>too long</t></r></si>'
  const { find } = await show(
    createWorkbookFile({
      strings: long,
      styles: `<fonts><font/></fonts><borders><border/><border><left style="thin"/><top style="thin"/></border></borders>
        <cellXfs><xf/><xf borderId="1"/></cellXfs>`,
      sheets: [{ name: 'A', cells: '<row r="1"><c r="A1" s="1" t="s"><v>0</v></c><c r="B1"><v>1</v></c></row>' }],
    }),
  )
  await vi.waitFor(() => expect(find('.excel-cell')).toHaveLength(2))
  expect(getComputedStyle(find('.excel-cell')[0]).overflow).toBe('hidden')
  const canvas = find('canvas')[0] as HTMLCanvasElement
  const colorAt = (x: number, y: number) =>
    [...canvas.getContext('2d')!.getImageData(x * devicePixelRatio, y * devicePixelRatio, 1, 1).data].slice(0, 3)
  // Both points lie on the outermost edges of A1: x 68 is where the row headings end, halfway down
  // the first row, and y 34 is where the column headings end. Lines drawn there could easily be
  // covered by the headings.
  expect([colorAt(68, 44), colorAt(90, 34)]).toEqual([
    [0, 0, 0],
    [0, 0, 0],
  ])
})

test('a title that is centred across cells and longer than the sheet ends with it', async () => {
  // Together 294 pixels, which is 255.78 at a zoom of 0.87, so 256 is expected. Rounding each
  // column by itself would give 44 + 44 + 44 + 53 + 72 = 257, so these widths tell the two ways
  // apart.
  const widths = [50, 50, 50, 61, 83]
  const columns = widths.map((width, at) => `<col min="${at + 1}" max="${at + 1}" width="${width / 7}"/>`).join('')
  const title = 'A title that is far too long '.repeat(9)
  // B1 and C1 are empty but have the same alignment, so the title is centred across all three. The
  // letters in row 2 fill columns A to E and so set where the sheet ends.
  const { root, find } = await show(
    createWorkbookFile({
      styles: '<cellXfs><xf/><xf><alignment horizontal="centerContinuous"/></xf></cellXfs>',
      sheets: [
        {
          name: 'A',
          head: `<cols>${columns}</cols>`,
          cells: `<row r="1"><c r="A1" s="1" t="inlineStr"><is><t>${title}</t></is></c><c r="B1" s="1"/><c r="C1" s="1"/></row>${textRow(2, ...'abcde')}`,
        },
      ],
    }),
    'xlsx',
    { spreadsheet: { fillViewport: false } },
  )
  await findZoomProvider(root)!.setZoom(0.87)
  await vi.waitFor(() => expect(find('.cut')[0].offsetWidth).toBe(Math.round(294 * 0.87)))
})

test('upright lines begin at the bottom of their cell', async () => {
  const { find } = await show(
    createWorkbookFile({
      sheets: [
        {
          name: 'A',
          cells: '<row r="1" ht="150"><c r="A1" s="1" t="inlineStr"><is><t>a long line\nshort</t></is></c></row>',
        },
      ],
      styles:
        '<cellXfs><xf/><xf applyAlignment="1"><alignment horizontal="center" textRotation="90" wrapText="1"/></xf></cellXfs>',
    }),
  )
  await vi.waitFor(() => expect(texts(find)).toHaveLength(1))
  const [cell] = find('.excel-cell')
  const text = cell.querySelector('.wrapped')!.firstChild!
  // Gives the lower end of a part of the text. Turned by 90 degrees, a line reads upwards, so its
  // first letter is at the bottom.
  const bottomOf = (start: number, end: number) => {
    const range = document.createRange()
    range.setStart(text, start)
    range.setEnd(text, end)
    return Math.round(range.getBoundingClientRect().bottom)
  }
  const bottom = Math.round(cell.getBoundingClientRect().bottom) - 2
  // Characters 0 to 11 are the long line and 12 to 17 the short one, with the line break between
  // them. Both must start at the same height, 2 pixels above the cell's lower edge, however long
  // they are.
  expect([bottomOf(0, 11), bottomOf(12, 17)]).toEqual([bottom, bottom])
})

test('a screen of thousands of cells fills up to its last one', async () => {
  const line = (row: number) => Array.from({ length: 60 }, (_, column) => `${row}/${column}`).join(',')
  const table = new TextEncoder().encode(Array.from({ length: 200 }, (_, row) => line(row)).join('\n'))
  const { root, find } = await show(table.buffer, 'csv')
  // Rows are 5 pixels high at this zoom, so row index 80 starts 400 pixels below the first and is
  // still in view. From 0/0 to 80/40 that makes 81 × 41 = 3321 cells, hence the longer wait.
  await findZoomProvider(root)!.setZoom(0.25)
  await vi.waitFor(() => expect(texts(find)).toEqual(expect.arrayContaining(['0/0', '0/40', '80/0', '80/40'])), 10_000)
})

test('sheets open as wide as the view, those that are too wide so that they can be read', async () => {
  // The single value in row 2 stands in the last column and makes the sheet that wide. The name in
  // row 1 lets open tell which sheet has arrived.
  const sheet = (name: string, columns: number) => ({
    name,
    head: `<cols><col min="1" max="${columns}" width="10"/></cols>`,
    cells: `${textRow(1, name)}<row r="2"><c r="${columnLetters(columns - 1)}2"><v>1</v></c></row>`,
  })
  const sheets = [sheet('Wide', 20), sheet('Narrow', 2), sheet('Endless', 200)]
  const { root, find } = await show(createWorkbookFile({ sheets }))
  const zoom = findZoomProvider(root)!
  const open = async (tab: number) => {
    find('.sheet-tab')[tab].click()
    await vi.waitFor(() => expect(texts(find)).toContain(sheets[tab].name))
    return zoom.getState().scale
  }
  // The wide sheet takes 68 + 20 × 70 = 1468 pixels, and 800 / 1468 is 0.544, rounded down to 0.54
  // so that it doesn't stick out. The endless one would need about 0.05, too small to read, and
  // opens at 1. The narrow one isn't enlarged.
  const fitting = Math.floor((800 / (68 + 20 * 70)) * 100) / 100
  expect([zoom.getState().scale, await open(1), await open(2), await open(0)]).toEqual([fitting, 1, 1, fitting])
  // A zoom that the reader chose holds for the sheets opened after it, in place of the fitting
  // one.
  await zoom.setZoom(0.8)
  expect([await open(1), await open(0)]).toEqual([0.8, 0.8])
})

test('whoever was at the edge of a sheet is there again once the phone was turned and turned back', async () => {
  const head = '<cols><col min="1" max="6" width="40"/></cols>'
  const sheets = [{ name: 'Wide', head, cells: textRow(1, ...'abcdef') }]
  const { root, target, find } = await show(createWorkbookFile({ sheets }))
  // Without a zoom of its own the sheet would be fitted to the view, and there would be nothing to
  // scroll sideways.
  await findZoomProvider(root)!.setZoom(1)
  const [grid] = find('.excel-grid')
  const scrolledTo = () => findViewStateProvider(root)!.getState().scroll!.left
  // Far more than there is: the browser stops at the end. With 68 + 6 × 280 = 1748 pixels of
  // sheet, that is about 948 in a view of 800, and about 448 once it is 1300 wide.
  grid.scrollLeft = 10_000
  await vi.waitFor(() => expect(scrolledTo()).toBe(grid.scrollLeft))
  const edge = grid.scrollLeft
  target.style.width = '1300px'
  // Some web views tell that they can't scroll as far any more before they tell of the size.
  expect(grid.scrollLeft).toBeLessThan(edge)
  grid.dispatchEvent(new Event('scroll'))
  expect(scrolledTo()).toBeLessThan(edge)
  // Gives the view time to take in its new size before it changes back. Otherwise both changes
  // could pass as none.
  await new Promise(resolve => setTimeout(resolve, 100))
  target.style.width = ''
  await vi.waitFor(() => expect(scrolledTo()).toBe(edge))
})

test('a search leads through all sheets and marks what it found', async () => {
  const { root, find } = await show(book)
  const search = findSearchProvider(root)!
  const state = await search.search('HERE', {})
  // The search ignores case, and leads from the shown sheet to another one.
  expect(state).toMatchObject({ total: 1, current: { text: 'here', anchor: { label: 'Other!A7' } } })
  await vi.waitFor(() =>
    expect(find('[data-spreadsheet-search="active"]').map(cell => cell.textContent)).toEqual(['here too']),
  )
  await search.search('first 299', {})
  // The hits are row 299 and rows 2990 to 2999, 11 in all. One step back from the first wraps
  // around to the last, index 10. Its row 2999 has the index 2998 in the page.
  expect(await search.previous!()).toMatchObject({ total: 11, currentIndex: 10 })
  await vi.waitFor(() => expect(find('[data-spreadsheet-search="active"]')[0]?.dataset.spreadsheetRow).toBe('2998'))
  expect(await search.clear!()).toMatchObject({ total: 0, currentIndex: -1 })
  await vi.waitFor(() => expect(find('[data-spreadsheet-search]')).toEqual([]))
})

test('sheet, place and zoom are restored; a range that isn’t there is refused', async () => {
  const first = await show(book)
  await findZoomProvider(first.root)!.setZoom(1.5)
  const grid = first.find('.excel-grid')[0]
  grid.scrollTop = 9000
  await vi.waitFor(() => expect(texts(first.find)).toContain('first 305'))
  const kept = findViewStateProvider(first.root)!.getState()

  const second = await show(book)
  const provider = findViewStateProvider(second.root)!
  // The second view leaves the sheet first, so that applying the state has to bring back the sheet
  // as well as its place and zoom.
  second.find('.sheet-tab')[1].click()
  expect(await provider.applyState!(kept)).toMatchObject({
    scale: 1.5,
    scroll: { top: 9000 },
    spreadsheet: { sheetId: 1, status: 'idle' },
  })
  // Rows and columns count from 0 and the end belongs to the range, so this is A7:B7.
  const range = { sheetId: 2, startRow: 6, startCol: 0, endRow: 6, endCol: 1 }
  expect(await provider.applyState!({ spreadsheet: { range } })).toMatchObject({
    spreadsheet: { status: 'applied', range },
  })
  // Row index 7 is just past the last row of this sheet, 1048576 is just past the last index that
  // a workbook's sheet can have, and sheet 0 is hidden.
  for (const wrong of [{ endRow: 7 }, { endRow: 1048576 }, { sheetId: 0 }]) {
    const answer = await provider.applyState!({ spreadsheet: { range: { ...range, ...wrong } } })
    expect(answer).toMatchObject({ spreadsheet: { status: 'rejected' } })
  }
})

test('a place far down a large sheet is found, though the file doesn’t say how long it is', async () => {
  const filling = 'x'.repeat(60)
  const cells = Array.from({ length: 20_000 }, (_, row) => textRow(row + 1, `row ${row + 1}`, filling)).join('')
  const { root, find } = await show(createWorkbookFile({ sheets: [{ name: 'A', cells }] }))
  // The place is 380,000 pixels down, where row 19001 is at the top and row 19005 a little below
  // it. The filling makes the rows before it long to read.
  await findViewStateProvider(root)!.applyState!({ scroll: { top: 19_000 * 20 } })
  await vi.waitFor(() => expect(texts(find)).toContain('row 19005'))
})

test('a tap and the arrow keys select cells, and focus nothing that could be typed into', async () => {
  const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const { root, find } = await show(book)
  const grid = find('.excel-grid')[0]
  const { left, top } = grid.getBoundingClientRect()
  find('.sheet-tab')[1].click()
  await vi.waitFor(() => expect(texts(find)).toContain('here too'))
  grid.focus()
  // The point is 12 pixels into column A and 5 pixels into the seventh row, so the tap selects A7.
  // Shift and the arrow then extend the selection to B7.
  grid.dispatchEvent(
    new PointerEvent('click', { clientX: left + 80, clientY: top + 34 + 6 * 20 + 5, pointerType: 'touch' }),
  )
  const press = (key: string, change: KeyboardEventInit = {}) =>
    grid.dispatchEvent(new KeyboardEvent('keydown', { key, ...change }))
  press('ArrowRight', { shiftKey: true })
  const canvas = (find('canvas')[0] as HTMLCanvasElement).getContext('2d')!
  const edge = [90, 34 + 6 * 20, 30, 1].map(length => length * devicePixelRatio) as [number, number, number, number]
  // Counts the different colours along the upper edge of A7, with the four bytes of a pixel read
  // as one number. An unbroken line gives 1, and the mark of a copied range gives more.
  const edgeColors = () => new Set(new Uint32Array(canvas.getImageData(...edge).data.buffer)).size
  await vi.waitFor(() => expect(edgeColors()).toBe(1))
  press('c', { ctrlKey: true })
  await vi.waitFor(() => expect(copied).toHaveBeenCalledWith('here too\t<b>no markup</b>'))
  // What was copied is marked.
  await vi.waitFor(() => expect(edgeColors()).toBeGreaterThan(1))
  // Control and End lead to the last cell, B7, and drop the range, so the next copy holds one text
  // without a tab.
  press('End', { ctrlKey: true })
  press('c', { ctrlKey: true })
  await vi.waitFor(() => expect(copied).toHaveBeenLastCalledWith('<b>no markup</b>'))
  // Where pages may not write to the clipboard, the copy takes another way.
  copied.mockRejectedValueOnce(new Error('not allowed'))
  const command = vi.spyOn(document, 'execCommand').mockReturnValue(true)
  press('c', { ctrlKey: true })
  await vi.waitFor(() => expect(command).toHaveBeenCalledWith('copy'))
  // The other way of copying must not keep the focus either. With no field to type into, a tap
  // brings up no keyboard on a phone.
  expect((root.getRootNode() as ShadowRoot).activeElement).toBe(grid)
  expect(find('input, textarea, [contenteditable]')).toEqual([])
})

test('Page Down turns a page from where the reader is', async () => {
  const { find } = await show(book)
  const grid = find('.excel-grid')[0]
  grid.scrollTop = 9000
  const turnPage = () => grid.dispatchEvent(new KeyboardEvent('keydown', { key: 'PageDown' }))
  await vi.waitFor(() => expect(texts(find)).toContain('first 452'))
  turnPage()
  // Read right after the key, so the page must turn at once. Nothing was selected before, so the
  // first turn has to start from the scrolled place and not from the top of the sheet.
  const page = grid.scrollTop - 9000
  expect(page).toBeGreaterThan(300)
  turnPage()
  expect(grid.scrollTop).toBe(9000 + 2 * page)
})

test('a double click opens a picture, and Escape leads back', async () => {
  const marker = (name: string, at: number) => `<${name}><col>${at}</col><row>${at}</row></${name}>`
  const { root, find } = await show(
    createWorkbookFile({
      sheets: [{ name: 'A', cells: textRow(1, 'x'), links: { d: ['drawing', '../drawings/drawing1.xml'] } }],
      parts: {
        'xl/drawings/drawing1.xml': `<wsDr><twoCellAnchor>${marker('from', 1)}${marker('to', 3)}<blip r:embed="p"/></twoCellAnchor></wsDr>`,
        'xl/drawings/_rels/drawing1.xml.rels':
          '<Relationships><Relationship Id="p" Type="image" Target="../media/a.svg"/></Relationships>',
        'xl/media/a.svg': '<svg xmlns="http://www.w3.org/2000/svg"/>',
      },
    }),
  )
  await vi.waitFor(() => expect(find('.excel-image')).toHaveLength(1))
  const [grid, picture, lightbox] = ['.excel-grid', '.excel-image', '.excel-image-lightbox'].map(name => find(name)[0])
  grid!.focus()
  const { left, top } = picture!.getBoundingClientRect()
  const click = (x: number) =>
    grid!.dispatchEvent(
      new MouseEvent('dblclick', { clientX: left + x, clientY: top + 5, bubbles: true, composed: true }),
    )
  // Five pixels left of the picture is still the grid, and a double click there must open nothing.
  click(-5)
  expect(lightbox!.dataset.open).toBe('false')
  click(5)
  expect([lightbox!.dataset.open, lightbox!.dataset.imageId]).toEqual(['true', 'p'])
  expect((root.getRootNode() as ShadowRoot).activeElement).toBe(lightbox!.querySelector('button'))
  // Sent to the document, where the lightbox listens, and not to the button. The grid had the
  // focus before the picture opened, so it gets it back.
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  expect(lightbox!.dataset.open).toBe('false')
  expect((root.getRootNode() as ShadowRoot).activeElement).toBe(grid)
})

test.each([
  ['with a worker whose script is missing', 'auto' as const],
  ['in the page', false],
])('a workbook opens %s', async (_how, worker) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // With a threshold of 0 even this small workbook is large enough for a worker in the automatic
  // mode, which then has to do without the missing script.
  const spreadsheet = { worker, workerUrl: '/nowhere.js', workerAutoThreshold: 0 }
  const { find } = await show(book, 'xlsx', { spreadsheet })
  await vi.waitFor(() => expect(texts(find)).toContain('first 1'))
})

test('a file that can’t be read fails with words for the reader, and leaves nothing running', async () => {
  const terminated = vi.spyOn(Worker.prototype, 'terminate')
  const told = 'This workbook is damaged and can’t be read.'
  // The expectation is attached before anything is awaited, so the rejection never goes unhandled.
  // Meanwhile the next line can ask the same view for a picture, which has to fail with the same
  // words.
  const opened = expect(show(book.slice(0, 500))).rejects.toMatchObject({ paxelErrorMessage: told })
  await Promise.all([opened, expect(thumbnail!.beforeCapture!({})).rejects.toThrow(told)])
  // A worker that is demanded has no replacement, unlike in the automatic mode, so opening fails
  // here.
  await expect(show(book, 'xlsx', { spreadsheet: { worker: true, workerUrl: '/nowhere.js' } })).rejects.toThrow()
  expect(terminated).toHaveBeenCalledOnce()
})

test('who waits for the picture of a workbook hears why its load was aborted', async () => {
  const abort = new AbortController()
  const opened = expect(show(book, 'xlsx', {}, abort.signal)).rejects.toThrow()
  // The wait for the picture ends with the reason given to abort. The opening itself only has to
  // fail, with whatever error.
  const waited = expect(thumbnail!.beforeCapture!({})).rejects.toThrow('Closed')
  abort.abort(new Error('Closed'))
  await Promise.all([opened, waited])
})
