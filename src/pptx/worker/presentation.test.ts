/*
 * Runs `answerRequest` directly, without a worker, on small decks that are built in memory, and
 * checks the replies it posts. `ask` gathers the replies to one file, `ofType` picks those of one
 * type, and the tests then compare their order, their markup and CSS, or the code of an error.
 * Most details are looked for as pieces of text in the markup, so a change in how styles are
 * written can fail a test though the slide looks the same.
 */
import { strToU8, zipSync } from 'fflate'
import { afterEach, expect, test, vi } from 'vitest'
import type { PptxReply } from '../protocol'
import { makeDeck, relationship, shape, type TestDeck, transform } from '../test-deck'
import { answerRequest } from './presentation'
import type { ChartEntry } from './scene'

/** Everything that the worker answers to a file. */
const ask = (data: ArrayBuffer, options = {}) => {
  // The list is returned right after the call, so it is complete only because `answerRequest`
  // posts all its replies before it returns. Answers given later would be missing here.
  const replies: PptxReply[] = []
  const request = {
    type: 'processPPTX',
    data,
    options: { themeProcess: true, mediaProcess: true, ...options },
  } as const
  answerRequest(request, reply => void replies.push(reply))
  return replies
}
/**
 * The type guard narrows the replies, so that tests can read fields such as `text` or `charts`
 * without casts.
 */
const ofType = <Type extends PptxReply['type']>(replies: PptxReply[], type: Type) =>
  replies.filter((reply): reply is Extract<PptxReply, { type: Type }> => reply.type === type)
const textsOf = (deck: TestDeck) => ofType(ask(makeDeck(deck)), 'slide').map(({ text }) => text)

// The tests of refused files silence `console.error`; without this it would stay silent for the
// tests after them.
afterEach(() => void vi.restoreAllMocks())

test('slides are sent one by one, with what they need before them', () => {
  const replies = ask(makeDeck({ slides: [shape({ box: [0, 0, 100, 50], text: 'One' }), '', ''] }))
  // The styles come once, after the first INFO and before the slide that needs them. The two empty
  // slides bring no new ones.
  expect(replies.map(({ type }) => type)).toEqual([
    'slideSize',
    ...['INFO', 'globalCSS', 'slide', 'progress-update'],
    ...['INFO', 'slide', 'progress-update'],
    ...['INFO', 'slide', 'progress-update'],
    'ExecutionTime',
  ])
  expect(replies[0]).toMatchObject({ data: { width: 960, height: 720 } })
  expect(ofType(replies, 'slide')[0]).toMatchObject({ slide_num: 1, file_name: 'slide1', text: 'One' })
  // These are compared to the last digit, so the order of the arithmetic counts: 100 / 3 gives
  // 33.333333333333336, but 1 / 3 * 100 ends in one digit less.
  expect(ofType(replies, 'progress-update').map(({ data }) => data)).toEqual([
    33.333333333333336, 66.66666666666667, 100,
  ])
})

test('slides come in the order of the presentation, those that it does not list last', () => {
  const named = (text: string) => shape({ box: [0, 0, 100, 50], text })
  // Only "b" has a relationship below. The entry "gone" leads nowhere and must be skipped without
  // disturbing the rest.
  const children = '<p:sldIdLst><p:sldId id="256" r:id="b"/><p:sldId id="257" r:id="gone"/></p:sldIdLst>'
  const parts = {
    'ppt/_rels/presentation.xml.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${relationship('b', 'slide', 'slides/slide2.xml')}</Relationships>`,
  }
  const deck = { slides: ['a', 'b', 'c'].map(named), presentation: { children } }
  expect(textsOf({ ...deck, parts })).toEqual(['b', 'a', 'c'])
  // What the presentation lists is there, also when the package's list of parts is damaged.
  expect(textsOf({ ...deck, parts: { ...parts, '[Content_Types].xml': '<Types><Over' } })).toEqual(['b'])
})

test('the presentation’s own text style is for text that the master says nothing about', () => {
  const level = (attributes: string) => `<a:lvl1pPr><a:defRPr ${attributes}/></a:lvl1pPr>`
  // The master's body style sets only a size and the presentation's default only italics, so
  // italics in the output show that the default was used.
  const isItalic = (placeholder?: string) => {
    const replies = ask(
      makeDeck({
        slides: [shape({ box: [0, 0, 100, 50], text: 'a', placeholder })],
        master: { textStyles: `<p:bodyStyle>${level('sz="2000"')}</p:bodyStyle>` },
        presentation: { children: `<p:defaultTextStyle>${level('i="1"')}</p:defaultTextStyle>` },
      }),
    )
    // All replies are searched, so it doesn't matter whether the style ends up in the slide's
    // markup or in the global CSS.
    return JSON.stringify(replies).includes('font-style:italic')
  }
  // Text outside a placeholder and titles have no style in this master and fall back to the
  // default. Body text has one, and although that says nothing of italics, the default no longer
  // applies.
  expect([isItalic(), isItalic('type="body"'), isItalic('type="title"')]).toEqual([true, false, true])
})

test('cells are written in the font that their table’s style picks', () => {
  const cell = '<a:tc><a:txBody><a:p><a:r><a:t>a</a:t></a:r></a:p></a:txBody></a:tc>'
  const table = `<a:tbl><a:tblPr><a:tableStyleId>{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}</a:tableStyleId></a:tblPr><a:tblGrid><a:gridCol w="952500"/></a:tblGrid><a:tr h="1">${cell}</a:tr></a:tbl>`
  const frame = `<p:graphicFrame>${transform([0, 0, 9, 9], '', 'p:xfrm')}<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table">${table}</a:graphicData></a:graphic></p:graphicFrame>`
  // The default names another font, so the test fails if it wins over the one of the table's
  // style.
  const children =
    '<p:defaultTextStyle><a:lvl1pPr><a:defRPr><a:latin typeface="Other"/></a:defRPr></a:lvl1pPr></p:defaultTextStyle>'
  const [css] = ofType(ask(makeDeck({ slides: [frame], presentation: { children } })), 'globalCSS')
  expect(css.data).toMatch(/font-family:"Body"/)
})

test('of a table larger than any slide the first rows are shown', () => {
  // 300 rows of 100 cells make 30,000 cells.
  const row = `<a:tr h="1">${'<a:tc><a:txBody><a:p><a:r><a:t>a</a:t></a:r></a:p></a:txBody></a:tc>'.repeat(100)}</a:tr>`
  const table = `<p:graphicFrame><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"><a:tbl>${row.repeat(300)}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  const [slide] = ofType(ask(makeDeck({ slides: [table] })), 'slide')
  // 100 rows are kept, which is 10,000 cells, and the last row ends with a cell that holds just an
  // ellipsis.
  expect(slide.data.match(/<tr/g)).toHaveLength(101)
  expect(slide.data).toContain('<td>…</td></tr></tbody>')
})

test('a shape whose style the theme lacks has its colour at least', () => {
  // The index is also the last digit of the colour, so the colours found tell which shapes were
  // filled. Index 0 stands for no fill and must leave no colour behind.
  const style = (index: number) =>
    `<p:style><a:fillRef idx="${index}"><a:srgbClr val="12345${index}"/></a:fillRef></p:style>`
  const slides = [0, 1, 2].map(index => shape({ box: [0, 0, 9, 9], style: style(index) })).join('')
  const [slide] = ofType(ask(makeDeck({ slides: [slides] })), 'slide')
  expect(slide.data.match(/#12345\d/g)).toEqual(['#123451', '#123452'])
})

test('lines that were moved closer to fit keep the rest of their own spacing', () => {
  const body = '<a:bodyPr><a:normAutofit lnSpcReduction="20000"/></a:bodyPr>'
  // Both values are in thousandths of a percent. The reduction is subtracted, 150 - 20 = 130;
  // taking 20 % off the spacing instead would give 120 % and a line height of 1.44.
  const spacing = '<a:pPr><a:lnSpc><a:spcPct val="150000"/></a:lnSpc></a:pPr>'
  const paragraphs = `<a:p>${spacing}<a:r><a:t>a</a:t></a:r></a:p>`
  const [css] = ofType(ask(makeDeck({ slides: [shape({ box: [0, 0, 9, 9], body, paragraphs })] })), 'globalCSS')
  // 130 % of a single line, which is 1.2 times as high as its letters.
  expect(css.data).toContain('line-height:1.56;')
})

test('signs of symbol fonts are characters that phones have, in texts and as bullets', () => {
  const run = (text: string, font: string) => `<a:r><a:rPr>${font}</a:rPr><a:t>${text}</a:t></a:r>`
  // Some programs write the character of a bullet twice.
  const bullet = '<a:pPr><a:buFont typeface="Monotype Sorts"/><a:buChar char="\uf06c\uf06c"/></a:pPr>'
  // The third run has the plain letter U+00E0, which is the second run's sign without the offset
  // F000, and must give the same arrow. The word in the last run has the same font and letter but
  // stays text.
  const runs =
    run('\uf0b3', '<a:latin typeface="Symbol"/>') +
    run('\uf0e0', '<a:sym typeface="Wingdings"/>') +
    run('à', '<a:sym typeface="Wingdings"/>') +
    run('voilà', '<a:sym typeface="Wingdings"/>')
  const slide = shape({ box: [0, 0, 100, 50], paragraphs: `<a:p>${bullet}${runs}</a:p>` })
  const [{ data }] = ofType(ask(makeDeck({ slides: [slide] })), 'slide')
  // Without its tags the slide is just its characters, the bullet first and only once.
  expect(data.replace(/<[^>]+>/g, '')).toBe('●≥→→voilà')
})

test('a chart is read once for all slides that show it in the same colours', () => {
  const frame = `<p:graphicFrame><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/chart"><c:chart xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" r:id="c"/></a:graphicData></a:graphic></p:graphicFrame>`
  const chart = `<c:chartSpace xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"><c:chart><c:plotArea><c:barChart><c:ser><c:spPr><a:solidFill><a:schemeClr val="tx1"/></a:solidFill></c:spPr></c:ser></c:barChart></c:plotArea></c:chart></c:chartSpace>`
  const relationships = relationship('c', 'chart', '../charts/chart1.xml')
  // The third slide maps tx1 to lt1, and the bars are filled with tx1, so the same chart part has
  // other colours there.
  const inverted = '<p:clrMapOvr><a:overrideClrMapping tx1="lt1"/></p:clrMapOvr>'
  const deck = makeDeck({
    slides: [frame, frame, frame],
    slideParts: { 0: { relationships }, 1: { relationships }, 2: { relationships, after: inverted } },
    parts: { 'ppt/charts/chart1.xml': chart },
  })
  // The charts of all slides come together with the last reply.
  const [{ charts }] = ofType(ask(deck), 'ExecutionTime')
  const [first, second, other] = (charts.MsgQueue as ChartEntry[]).map(({ data }) => data.chartModel)
  // `toBe` asks for the very same object: a second reading with equal content would fail.
  expect(second).toBe(first)
  expect(other).not.toEqual(first)
})

test('links inside the presentation look like links', () => {
  // The run itself sets neither colour nor underline, so both can only come from its being a link.
  const link = '<a:rPr><a:hlinkClick r:id="next" action="ppaction://hlinksldjump"/></a:rPr>'
  const slide = shape({ box: [0, 0, 100, 50], paragraphs: `<a:p><a:r>${link}<a:t>Next</a:t></a:r></a:p>` })
  const relationships = relationship('next', 'slide', 'slide2.xml')
  const replies = ask(makeDeck({ slides: [slide, ''], slideParts: { 0: { relationships } } }))
  expect(ofType(replies, 'globalCSS')[0].data).toMatch(/color:#0563c1;.*text-decoration:underline;/)
})

test('a slide that can’t be built leaves the others alone', () => {
  // Two kinds of damage: the first slide has a table frame without a table, the third is XML that
  // breaks off.
  const broken =
    '<p:graphicFrame><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"/></a:graphic></p:graphicFrame>'
  const replies = ask(makeDeck({ slides: [broken, '', ''], parts: { 'ppt/slides/slide3.xml': '<p:sld>' } }))
  const data = { code: 'PPTX_SLIDE_RENDER_FAILED' }
  expect(ofType(replies, 'slide-error')).toMatchObject([
    { slide_num: 1, data },
    { slide_num: 3, data },
  ])
  expect(ofType(replies, 'slide')).toMatchObject([{ slide_num: 2 }])
  // The run ends as usual, not with an ERROR, even though two of three slides failed.
  expect(replies[replies.length - 1].type).toBe('ExecutionTime')
})

/**
 * The copy made by `slice` has a buffer of exactly its own bytes, whereas the original array may
 * be a view of a larger one.
 */
const zip = (parts: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(parts).map(([path, text]) => [path, strToU8(text)]))).slice().buffer

// Only the fields given in a row are compared, so just the first one checks stage and detail. The
// deck cut short loses its end, where a ZIP archive keeps its directory.
test.each([
  ['an empty file', new ArrayBuffer(9), { code: 'PPTX_FILE_EMPTY', stage: 'read-zip', detail: 'byteLength=9' }],
  ['a web page', strToU8('<!doctype html><title>Sign in</title>').slice().buffer, { code: 'PPTX_INVALID_ZIP' }],
  ['a deck cut short', makeDeck({ slides: [''] }).slice(0, 2000), { code: 'PPTX_INVALID_ZIP' }],
  ['an archive of something else', zip({ 'a.txt': 'a' }), { code: 'PPTX_MISSING_CONTENT_TYPES' }],
  ['a document of another kind', zip({ '[Content_Types].xml': '<Types/>' }), { code: 'PPTX_MISSING_PRESENTATION' }],
  ['a deck without slides', makeDeck({ slides: [] }), { code: 'PPTX_NO_SLIDES' }],
  [
    'a deck that lacks its slide',
    makeDeck({ slides: [''], parts: { 'ppt/slides/slide1.xml': undefined } }),
    { code: 'PPTX_MISSING_SLIDE' },
  ],
] as const)('%s is refused', (_what, data, error) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const replies = ask(data)
  // Other replies may come before the refusal, but none after it.
  expect(replies[replies.length - 1]).toMatchObject({ type: 'ERROR', data: error })
})

test('other messages get no answer', () => {
  const post = vi.fn()
  // The cast lets a message through that the types forbid. Unknown types and messages without data
  // must both be ignored without throwing.
  answerRequest({ type: 'hello' } as never, post)
  answerRequest(undefined, post)
  expect(post).not.toHaveBeenCalled()
})
