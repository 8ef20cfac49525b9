/*
 * Renders long texts and web pages, prints them through the export adapter that the view
 * registers, and measures the resulting sheets in the live document. Each test opens a view,
 * passes its adapter on for printing, compares sheets with the screen or with one another, and
 * unmounts the view. Printed copies stay in the body until the hook after the test empties it,
 * since heights and offsets need layout.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ExportAdapter, RenderContext } from '../../viewer'
import { renderWordText } from './word-text'

afterEach(() => document.body.replaceChildren())

const open = async (text: string, kind: 'html' | 'text') => {
  const target = document.body.appendChild(document.createElement('div'))
  target.style.cssText = 'width:500px;height:600px'
  const registerExportAdapter = vi.fn<RenderContext['registerExportAdapter']>()
  const context = { options: {}, registerExportAdapter, registerThumbnailAdapter() {} } as unknown as RenderContext
  const view = await renderWordText(new TextEncoder().encode(text).buffer as ArrayBuffer, target, kind, context)
  // Takes the first registered adapter, so rendering has to register one before its promise
  // resolves.
  return { view, target, adapter: registerExportAdapter.mock.calls[0]![0]! }
}

/**
 * Keeps the order snapshot, areas, markup. The copy stands in an element of the class that the
 * paper styles select by; without it the sheets would have no layout to measure.
 */
const print = async (adapter: ExportAdapter) => {
  await adapter.beforeSnapshot!()
  const areas = (await adapter.getPrintMaskPages!()) as HTMLElement[]
  const copy = document.body.appendChild(document.createElement('div'))
  copy.className = 'viewer-export-content'
  copy.innerHTML = await adapter.toHtml!({ mode: 'print', title: '', createUrl: URL.createObjectURL })
  const sheets = [...copy.querySelectorAll<HTMLElement>('.word-sheet')]
  return { areas, copy, sheets }
}

test.each(['text', 'html'] as const)('long %s goes on on the next sheet, line by line', async kind => {
  const lines = Array.from({ length: 150 }, (_, index) => `line ${index} ${'of a text '.repeat(index % 20)}`.trim())
  // As a web page all lines share one paragraph, so sheets have to begin within its text and not
  // between elements.
  const text = kind === 'text' ? lines.join('\n') : `<html><div><p>${lines.join(' ')}</p><p>end</p></div></html>`
  const { view, target, adapter } = await open(text, kind)
  const { areas, copy, sheets } = await print(adapter)
  expect(sheets.length).toBeGreaterThan(1)
  expect(areas).toHaveLength(sheets.length)
  // Without white space, the comparison fails only for letters that a cut loses, doubles or moves.
  const words = (root: Element) => root.textContent!.replace(/\s+/g, '')
  expect(words(copy.querySelector('.word-sheets')!)).toBe(words(target.querySelector('.zelvo-stage')!))
  for (const [index, sheet] of sheets.entries()) {
    const root = sheet.querySelector<HTMLElement>('.zelvo-root')!
    expect(Math.abs(root.scrollHeight - 1123), `sheet ${index}`).toBeLessThan(4)
    // The last sheet takes whatever is left; the others must not be cut far too early.
    if (index < sheets.length - 1) expect(words(sheet).length).toBeGreaterThan(2000)
    // What covers a sheet is as high as the text that it covers.
    const { height } = areas[index]!.style
    // A last sheet may have two covers, but the element within each has the whole sheet's height,
    // so the first one found will do.
    expect(sheet.querySelector<HTMLElement>('[data-viewer-print-page-index]')!.style.height).toBe(height)
  }
  await view.unmount!()
})

test('the columns of a table keep their places on every sheet', async () => {
  const rows = Array.from({ length: 80 }, (_, index) => {
    const text = index ? 'word '.repeat(20) : 'a'
    // Neither row has a cell for each of the three columns: the first shows where the third
    // begins, the second where the second does. The widths come from both together.
    return `<tr><td colspan="2">${index}</td><td>${text}</td></tr><tr><td>b</td><td colspan="2">c</td></tr>`
  })
  const { view, adapter } = await open(`<html><table>${rows.join('')}</table></html>`, 'html')
  const { sheets } = await print(adapter)
  expect(sheets.length).toBeGreaterThan(2)
  const places = sheets.map(sheet =>
    [...sheet.querySelectorAll<HTMLElement>('td:nth-child(2)')].slice(0, 2).map(cell => cell.offsetLeft),
  )
  // A precision of -1 allows differences below 5 pixels, which leaves room for the spare pixel
  // that each column gets on paper.
  for (const place of places)
    for (const [index, left] of place.entries()) expect(left).toBeCloseTo(places[0]![index]!, -1)
  await view.unmount!()
})

test('cells over more columns than there are neither widen a table on paper nor keep the page busy', async () => {
  const rows = `<tr><td>a</td><td>${'word '.repeat(20)}</td></tr>`.repeat(80)
  // The title claims 100 columns, but the rows below end at the same edge after two, so two widths
  // remain and its span becomes 2.
  const table = (title: string) => `<table><tr>${title}</tr>${rows}</table>`
  // The second of these cells brings the count to 2000, past the limit of 1000, so measuring stops
  // there and no widths are set.
  const hostile = '<td colspan="1000">a</td>'.repeat(100)
  const markup = `<html>${table('<td colspan="100">title</td>')}${table(hostile)}</html>`
  const { view, target, adapter } = await open(markup, 'html')
  const { sheets } = await print(adapter)
  const [onScreen, ...onPaper] = [target, ...sheets.slice(0, 2)].map(place => place.querySelector('table')!.offsetWidth)
  for (const width of onPaper) expect(width).toBeCloseTo(onScreen!, -1)
  await view.unmount!()
})

test('the head and the foot of a table find room on paper', async () => {
  const part = (name: string, rows: number) => `<${name}>${'<tr><td>a</td></tr>'.repeat(rows)}</${name}>`
  // Nine head rows stay with the first body row and nine foot rows with the last, so each end of
  // the table needs room for ten rows at once.
  const table = `<table>${part('thead', 9)}${part('tbody', 33)}${part('tfoot', 9)}</table>`
  const { view, adapter } = await open(`<html>${'<p>a</p>'.repeat(24)}${table}<p>a</p></html>`, 'html')
  const { sheets } = await print(adapter)
  const heights = sheets.map(sheet => sheet.querySelector('.zelvo-root')!.scrollHeight)
  // The bound is the 1123 from the first test with its allowance of 4.
  for (const height of heights) expect(height).toBeLessThan(1127)
  await view.unmount!()
})
