/*
 * Drives search, anchors, text chunks and scrolling on real markup in a page, because the results
 * depend on layout. Each test opens a small scrolling document and calls the features on it, with
 * mocks standing in for the search and location callbacks. Changes to the markup are picked up
 * after a delay, so tests that alter a document wait for the marks to settle before they go on.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { SearchOptions, SearchState } from '../contract'
import { createDocumentFeatures } from './document-features'
import { registerSearchProvider } from './search'

afterEach(() => document.body.replaceChildren())

/** A document of 300 pixels' height that scrolls. */
const open = (markup: string, search: SearchOptions | boolean = {}) => {
  const root = document.body.appendChild(document.createElement('div'))
  // Without overflow-anchor:none the browser could shift the scroll position itself when content
  // above it changes, which would blur the checks of scrollTop. The fixed height and line height
  // give the expected positions below.
  root.style.cssText = 'height:300px;overflow:auto;overflow-anchor:none;font:16px/20px monospace'
  root.innerHTML = markup
  const onSearchChange = vi.fn()
  const onLocationChange = vi.fn()
  const features = createDocumentFeatures({
    root: () => root,
    searchOptions: () => search,
    getAiOptions: () => undefined,
    onSearchChange,
    onLocationChange,
  })
  // An id such as viewer-search-match-1 loses its first 20 characters, which leaves the number. A
  // match that spans several elements has one mark in each, all with the same number.
  const marked = () =>
    [...root.querySelectorAll('mark')].map(mark => `${mark.dataset.searchMatchId!.slice(20)}:${mark.textContent}`)
  return { root, features, marked, onSearchChange, onLocationChange }
}
const summary = ({ total, currentIndex }: SearchState) => [total, currentIndex]

test('a word is found however the markup splits it, and clearing leaves the markup as it was', async () => {
  // The first paragraph holds both matches. A line break or the edge of a paragraph ends a word,
  // and the text of the drawing isn't counted.
  const markup =
    '<p>One wo<b>r</b><i>d</i>, two words.</p><div>wo<br>rd <p>wo</p>rd</div><p><svg><text>word</text></svg></p>'
  const { root, features, marked } = open(markup)
  // An empty text node doesn't show in innerHTML, so it makes the search harder without changing
  // the markup compared at the end.
  root.querySelector('b')!.append('')
  const texts = [...root.querySelectorAll('p, b, i')].map(({ firstChild }) => firstChild)
  const found = await features.searchDocument(' word ')
  expect(found.matches.map(({ text, line }) => [text, line])).toEqual([
    ['word', 1],
    ['word', 1],
  ])
  expect(marked()).toEqual(['1:wo', '1:r', '1:d', '2:word'])
  expect([...root.querySelectorAll('.korvel-search-match--active')].map(mark => mark.textContent).join('')).toBe('word')

  expect(summary(await features.clearDocumentSearch())).toEqual([0, -1])
  // Searching also numbers the anchors, and clearing the search leaves those attributes in place.
  // They have to go before the markup can be compared.
  for (const element of root.querySelectorAll<HTMLElement>('[data-viewer-line]')) {
    element.removeAttribute('data-viewer-line')
    element.removeAttribute('data-viewer-anchor-id')
  }
  expect(root.innerHTML).toBe(markup)
  expect([...root.querySelectorAll('p, b, i')].map(({ firstChild }) => firstChild)).toEqual(texts)
})

test('a thousand matches are marked, and stepping goes round them', async () => {
  // The paragraphs hold 1500 matches, but the count stops at 1000.
  const { root, features, onSearchChange, onLocationChange } = open('<p>again and again</p>'.repeat(750))
  expect(summary(await features.searchDocument('again'))).toEqual([1000, 0])
  expect(root.querySelectorAll('mark')).toHaveLength(1000)
  expect(summary(await features.previousSearchResult())).toEqual([1000, 999])
  const { top } = root.querySelector('.korvel-search-match--active')!.getBoundingClientRect()
  // Adding 10, half a line, gives about the middle of the mark, and 150 is the middle of the 300
  // pixels: the match is centred.
  expect(Math.abs(top + 10 - root.getBoundingClientRect().top - 150)).toBeLessThan(12)
  // Match 1000 is the second one in paragraph 500. The location is taken at 42 percent of the
  // height, 126 pixels down and so above the centred match, which is why a slightly earlier line
  // passes.
  expect(onLocationChange.mock.lastCall![0].line).toBeGreaterThan(495)
  expect(summary(await features.nextSearchResult())).toEqual([1000, 0])
  // One search and two steps make three reports.
  expect(onSearchChange).toHaveBeenCalledTimes(3)
})

test('marks follow a document whose pages come and go, and never take the reader back', async () => {
  const { root, features, marked } = open('<p>word</p>'.repeat(100), { debounce: 10 })
  await features.searchDocument('word')
  // This makes index 1 current. Once the first paragraph is removed the same match has index 0, so
  // the next step below lands on 1 again.
  await features.nextSearchResult()
  root.scrollTop = 900
  // A mark in untouched text must survive the update as the same element, not be drawn anew.
  const kept = root.querySelectorAll('mark')[50]
  root.firstElementChild!.remove()
  root.insertAdjacentHTML('beforeend', '<p>a new word</p><p>w<i>o</i>rd</p>')
  // Of 100 matches one went and two came, which makes 101; the last is split over three marks.
  await vi.waitFor(() => expect(marked().slice(-4)).toEqual(['100:word', '101:w', '101:o', '101:rd']))
  expect([root.scrollTop, root.contains(kept!)]).toEqual([900, true])
  // The match that was current still is, under its new number.
  expect(summary(await features.nextSearchResult())).toEqual([101, 1])

  // The first child is by now the mark around 'w'. Rewriting it breaks the match, and clearing
  // must then keep the new text rather than bring back the old.
  root.lastElementChild!.firstChild!.textContent = 'rewritten '
  await vi.waitFor(() => expect(marked()).toHaveLength(100))
  await features.clearDocumentSearch()
  expect(root.lastElementChild!.textContent).toBe('rewritten ord')
})

test('a match that is only drawn when it is near is shown then, unless the reader went on', async () => {
  const { root, features, marked } = open('<div style="height:900px"><p>word</p></div>'.repeat(3), { debounce: 10 })
  await features.searchDocument('word')
  const draw = async (index: number) => {
    const before = root.querySelectorAll('mark')[index]
    root.children[index].innerHTML = '<p style="padding-top:600px">the word</p>'
    // Waiting for the old mark to go as well as for three marks makes sure that the update has
    // run, since the count alone is the same before and after.
    await vi.waitFor(() => expect([marked().length, root.contains(before)]).toEqual([3, false]))
    const { top } = root.querySelectorAll('mark')[index].getBoundingClientRect()
    return Math.round(top - root.getBoundingClientRect().top)
  }
  await features.nextSearchResult()
  // A mark about 20 pixels high that is centred in 300 begins near 140; the precision of -1 allows
  // a difference of less than 5.
  expect(await draw(1)).toBeCloseTo(140, -1)
  await features.nextSearchResult()
  // Scrolling after the step means that the reader has moved on, so drawing the match must leave
  // the position at 200.
  root.scrollTop = 200
  await draw(2)
  expect(root.scrollTop).toBe(200)
})

test('what the rest of a document brings is counted once it is there', async () => {
  // While aria-busy is set, the document counts as still being drawn.
  const { root, features, onSearchChange } = open('<div aria-busy="true"></div>', { debounce: 10 })
  await features.searchDocument('word')
  const rest = root.querySelector('div')!
  rest.innerHTML = '<p>a word</p>'
  await vi.waitFor(() => expect(root.querySelector('mark')).not.toBeNull())
  // The new match is already marked, but the one report so far is that of the search itself. The
  // total follows when aria-busy goes.
  expect(onSearchChange).toHaveBeenCalledOnce()
  rest.removeAttribute('aria-busy')
  await vi.waitFor(() => expect(onSearchChange.mock.lastCall![0]).toMatchObject({ query: 'word', total: 1 }))
  expect(summary(await features.nextSearchResult())).toEqual([1, 0])
})

test('a document that searches itself is asked, and its late answer does not replace a newer one', async () => {
  const { root, features, marked, onSearchChange } = open('<p>word</p><div data-viewer-search-provider="own"></div>')
  // Keeping the resolvers lets the test answer the second search before the first.
  const answers: ((total: number) => void)[] = []
  const search = vi.fn(
    (query: string) =>
      new Promise<SearchState>(resolve => {
        answers.push(total => resolve({ query, total, currentIndex: 0, current: null, matches: [] }))
      }),
  )
  registerSearchProvider(root.lastElementChild!, { search })
  const first = features.searchDocument('wo')
  const second = features.searchDocument('word')
  // Both resolvers exist by now, because a search calls the provider before it first waits.
  answers[1](2)
  answers[0](1)
  // The overtaken caller still gets its own answer of 1, while the kept state stays at 2.
  expect([(await first).total, (await second).total, features.getSearchState().total]).toEqual([1, 2, 2])
  expect(onSearchChange.mock.calls.map(([state]) => state.query)).toEqual(['word'])
  expect(marked()).toEqual([])
})

test('anchors name pages, paragraphs and rows, and keep their ids when the document grows', async () => {
  // The cell is named three times, for the table, the row and the paragraph, since lines count
  // even inside another anchor. The hidden paragraph has no box and the blank one no text, so
  // neither appears.
  const { root, features } = open(
    '<section data-page="3"><h2>Title</h2><p>First</p><table><tr><td><p>Cell</p></td></tr></table></section>' +
      '<p hidden>Hidden</p><p> </p><p>Last</p>',
  )
  const names = async () => (await features.collectDocumentAnchors()).map(({ id, type, text }) => [id, type, text])
  expect(await names()).toEqual([
    ['viewer-anchor-1', 'block', 'Title'],
    ['viewer-anchor-2', 'line', 'First'],
    ['viewer-anchor-3', 'block', 'Cell'],
    ['viewer-anchor-4', 'line', 'Cell'],
    ['viewer-anchor-5', 'line', 'Cell'],
    ['viewer-anchor-6', 'line', 'Last'],
  ])
  root.insertAdjacentHTML('afterbegin', '<p>New</p>')
  expect((await names()).slice(0, 2)).toEqual([
    ['viewer-anchor-1-2', 'line', 'New'],
    ['viewer-anchor-1', 'block', 'Title'],
  ])
  expect(features.getDocumentTextChunks({ chunkSize: 300 })[1]).toMatchObject({
    id: 'viewer-anchor-1-chunk-1',
    text: 'Title',
    startLine: 2,
    anchor: { page: 3 },
  })
})

test('far pages are not laid out for their anchors', async () => {
  const page = (text: string) =>
    `<section style="height:900px;content-visibility:auto"><p style="margin-top:50px">${text}</p></section>`
  const { features } = open(page('near') + page('between') + page('far'))
  const anchors = await features.collectDocumentAnchors()
  // The far text reports its section's box, at 2 times 900 and 900 high, instead of its own line.
  // Whether the middle section is near enough to be laid out is up to the browser, so its numbers
  // are left open.
  expect(anchors.map(({ text, top, height }) => [text, top, height])).toEqual([
    ['near', 50, 20],
    ['between', expect.any(Number), expect.any(Number)],
    ['far', 1800, 900],
  ])
})

test('a long text is cut into pieces that overlap', async () => {
  const numbers = Array.from({ length: 250 }, (_, index) => String(index).padStart(4, '0'))
  const { features } = open(`<p>${numbers.join('')}</p>`)
  // No new document was announced here, so the anchors must be collected before there is any text
  // to cut.
  await features.collectDocumentAnchors()
  const chunks = features.getDocumentTextChunks({ chunkSize: 300, chunkOverlap: 52 })
  // Pieces of 300 with an overlap of 52 begin 248 characters apart, which is 62 numbers of four
  // digits. The fourth begins at 744 and holds the remaining 256.
  expect(chunks.map(({ text }) => text.slice(0, 4))).toEqual(['0000', '0062', '0124', '0186'])
  expect(chunks[3].text.slice(-4)).toBe('0249')
  expect([features.getDocumentTextChunks(), features.getDocumentTextChunks({ enabled: false })]).toMatchObject([
    [{ startLine: 1 }],
    [],
  ])
})

test('the reader’s place is known and reached wherever the document scrolls', async () => {
  const { root, features } = open('<p>line</p>'.repeat(200))
  const inner = root.appendChild(document.createElement('div'))
  inner.append(...root.querySelectorAll('p'))
  // The document does not scroll itself; what is around it does.
  const around = document.body.appendChild(root.cloneNode() as HTMLElement)
  // The copy took over the style that scrolls, and the root loses it in the next line, so the
  // scroller now lies outside the root.
  around.append(root)
  root.style.cssText = 'height:100%'
  expect(await features.scrollToLine(120)).toBe(true)
  expect(around.scrollTop).toBeGreaterThan(2000)
  // The line is scrolled to the centre, but the place is read a little above it, so the answer is
  // about one line short of 120.
  expect(Math.abs(features.getCurrentDocumentAnchor()!.line - 119)).toBeLessThan(3)
  expect(await features.scrollToLine(500)).toBe(false)
})
