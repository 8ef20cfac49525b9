/*
 * Converts small documents, built in memory from WordprocessingML, and checks the tree and CSS
 * that come out. `convert` collects all batches and joins their parts into pages in the order in
 * which they arrive; `find`, `textOf` and `cssOf` then read from that tree. Lengths in the
 * documents are mostly twips, 15 to a pixel, so a spacing of 150 is expected as 10px. Font sizes
 * are half points, and 24 of them make 16px.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { presetShapes } from '../../codecs/drawing/preset-shapes'
import { toShownPicture } from '../../codecs/pictures/shown-picture'
import type { ConversionOptions, PageElement, PageNode } from '../model'
import { docxOf, paragraph } from '../test-docx'
import { convertWordMlToDocx } from '../wordml/convert-wordml'
import { convertDocx } from './convert-docx'

/**
 * Changes are shown and nothing external is let in, so each test passes only the options that it
 * is about.
 */
const defaults: ConversionOptions = {
  prefix: 'x-',
  darkMode: false,
  reviewMode: 'all',
  breakPages: true,
  ignoreLastRenderedPageBreak: true,
  externalLinkPolicy: 'block',
  externalResourcePolicy: 'block',
}

const kits = { presetShapes: () => presetShapes, toShownPicture, convertWordMlToDocx }

/** The converted document as a tree, with the CSS of each class. */
const convert = (document: Uint8Array, options: Partial<ConversionOptions> = {}) => {
  // Spreading runs the conversion to its end, so an error in any later batch also reaches the
  // test.
  const batches = [...convertDocx(document, { ...defaults, ...options }, kits)]
  const css = batches.map(batch => batch.css).join('')
  const pages: PageElement[] = []
  // A part for the document brings new pages, one for a page goes to the end of the last page, and
  // all others continue the last article on it. Taken out of order, they would land on the wrong
  // page.
  for (const { to, nodes } of batches.flatMap(({ parts }) => parts)) {
    const page = pages[pages.length - 1]
    if (to === 'document') pages.push(...(nodes as PageElement[]))
    else if (to === 'page') page!.children!.push(...nodes)
    else {
      const text = page!
        .children!.filter(node => typeof node !== 'string' && node.tag === 'article')
        .pop() as PageElement
      text.children = [...(text.children ?? []), ...nodes]
    }
  }
  // Looks up the declarations of each class and puts the inline style last. The brace belongs to
  // the search, or the class `x-1` would also find `x-10`.
  const cssOf = ({ attributes }: PageElement) =>
    (attributes?.class ?? '')
      .split(' ')
      .map(name => css.split(`.${name}{`)[1]?.split('}')[0] ?? '')
      .join('') + (attributes?.style ?? '')
  return { pages, css, cssOf, pictures: batches.flatMap(({ pictures }) => pictures) }
}

/**
 * Joins text without anything in between, so line breaks and borders of cells don't show in what
 * the tests compare.
 */
const textOf = (node: PageNode): string =>
  typeof node === 'string' ? node : (node.children ?? []).map(textOf).join('')

/**
 * An element comes before what it holds, and matches within matches are listed too. Tests that
 * pick by index rely on this order.
 */
const find = (nodes: PageNode[], tag: string): PageElement[] =>
  nodes.flatMap(node =>
    typeof node === 'string' ? [] : [...(node.tag === tag ? [node] : []), ...find(node.children ?? [], tag)],
  )

const paragraphsOf = (document: Uint8Array, options?: Partial<ConversionOptions>) =>
  find(convert(document, options).pages, 'p').map(textOf)

/**
 * The level counts from 0, and `id` names the numbering instance. An id of 0 takes the paragraph
 * out of any list.
 */
const item = (text: string, level: number, id = 1) =>
  paragraph(text, `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${id}"/></w:numPr>`)

test('lists count, restart below each other and show their levels', () => {
  // `%1` stands for the number of the first level, also in labels of deeper ones. That's why the
  // second level shows the Roman number of its parent, as in `I.a)`.
  const level = (index: number, format: string, text: string) =>
    `<w:lvl w:ilvl="${index}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:suff w:val="space"/><w:lvlText w:val="${text}"/></w:lvl>`
  const numbering =
    `<w:abstractNum w:abstractNumId="0">${level(0, 'upperRoman', '%1.')}${level(1, 'lowerLetter', '%1.%2)')}</w:abstractNum>` +
    '<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>' +
    '<w:num w:numId="2"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="7"/></w:lvlOverride></w:num>'
  // `e` begins at a) again, because `d` came between it and `c`. `f` uses the second instance,
  // which overrides the start with 7.
  const body = [item('a', 0), item('b', 1), item('c', 1), item('d', 0), item('e', 1), item('f', 0, 2), item('g', 0, 0)]
  expect(paragraphsOf(docxOf(body.join(''), { parts: { numbering } }))).toEqual([
    'I. a',
    'I.a) b',
    'I.b) c',
    'II. d',
    'II.a) e',
    'VII. f',
    'g',
  ])
})

test('a label without end leaves room for the text', () => {
  const level = `<w:lvl w:ilvl="0"><w:suff w:val="space"/><w:lvlText w:val="${'x'.repeat(100_000)}"/></w:lvl>`
  const numbering = `<w:abstractNum w:abstractNumId="0">${level}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>`
  const [line] = paragraphsOf(docxOf(item('a', 0), { parts: { numbering } }))
  // The label may be cut, but to no fewer than 31 and no more than 1000 characters, and the text
  // of the paragraph has to follow it.
  expect(line).toMatch(/^x{31,1000} a$/)
})

// Ordinary spaces at the ends of a text without `xml:space` are dropped, while no-break spaces
// stay. So ` b ` gives only its letter.
test.each([
  [
    'a space that keeps words together',
    '<w:r><w:t>\u00a0a\u00a0</w:t></w:r><w:r><w:t> b </w:t></w:r>',
    '\u00a0a\u00a0b',
  ],
  ['a run within a run', '<w:r><w:t>a</w:t><w:r><w:t>b</w:t></w:r><w:t>c</w:t></w:r>', 'abc'],
])('%s is text', (_what, runs, text) => {
  expect(paragraphsOf(docxOf(`<w:p>${runs}</w:p>`))).toEqual([text])
})

test('bullets show without the symbol font, and long labels push their text to the next stop', () => {
  // The label hangs in 360 twips, which are 24px. The bullets fit into that, but `Section 1` and
  // the ideographic label don't.
  const level = (text: string) =>
    `<w:lvl w:ilvl="0"><w:numFmt w:val="bullet"/><w:lvlText w:val="${text}"/><w:pPr><w:ind w:left="360" w:hanging="360"/></w:pPr></w:lvl>`
  const list = (id: number, text: string) =>
    `<w:abstractNum w:abstractNumId="${id}">${level(text)}</w:abstractNum><w:num w:numId="${id}"><w:abstractNumId w:val="${id}"/></w:num>`
  const labels = ['\uf0b7', '\uf0fc', 'Section 1', '一、']
  const numbering = labels.map((text, index) => list(index + 1, text)).join('')
  const { pages } = convert(
    docxOf(labels.map((_, index) => item('a', 0, index + 1)).join(''), { parts: { numbering } }),
  )
  const lines = find(pages, 'p')
  expect(lines.map(textOf)).toEqual(['•\ta', '✓\ta', 'Section 1\ta', '一、\ta'])
  // Only the two labels that are too wide get a stop of their own; the bullets need none.
  expect(lines.map(({ tabs }) => tabs?.stops.map(({ position }) => position))).toEqual([undefined, undefined, [0], [0]])
})

test('a style takes away stops that it doesn’t have, and tabs go to those that are left', () => {
  // Of the three entries only the last is a stop that text can reach: `clear` removes one, and
  // `bar` draws a line. Its 1500 twips are the 100px expected below.
  const tabs = '<w:tab w:val="clear" w:pos="720"/><w:tab w:val="bar" w:pos="900"/><w:tab w:val="right" w:pos="1500"/>'
  const styles = `<w:style w:type="paragraph" w:styleId="a"><w:pPr><w:tabs>${tabs}</w:tabs></w:pPr></w:style>`
  const { pages } = convert(docxOf(paragraph('a\tb', '<w:pStyle w:val="a"/>'), { parts: { styles } }))
  expect(find(pages, 'p')[0].tabs!.stops.map(({ position }) => position)).toEqual([100])
})

test('an empty paragraph is as high as a line, also with a bookmark, but not below a table that ends a cell', () => {
  const empty = '<w:p><w:bookmarkStart w:id="1" w:name="here"/></w:p>'
  const inner = '<w:tbl><w:tr><w:tc><w:p/></w:tc></w:tr></w:tbl>'
  const { pages } = convert(docxOf(`${empty}<w:tbl><w:tr><w:tc>${inner}<w:p/></w:tc></w:tr></w:tbl>`))
  // Just two paragraphs come out, each with one line break that gives it its height. The empty one
  // after the inner table, which Word's format demands at the end of a cell, is left out.
  expect(find(pages, 'p').map(line => find([line], 'br').length)).toEqual([1, 1])
})

/**
 * The parts of a complex field in their order: begin, instruction, separator, stored result and
 * end.
 */
const field = (instruction: string, result: string) =>
  `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>${instruction}</w:instrText></w:r>` +
  `<w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>${result}</w:t></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>`

test('fields show their results, and an open instruction hides nothing after its paragraph', () => {
  // This field never ends. Its instruction stays hidden and leaves an empty paragraph, but the
  // hiding must not go on into the next one.
  const open = '<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>IF</w:instrText></w:r>'
  const body = `<w:p>${field(' DATE ', 'today')}</w:p><w:p>${open}</w:p>${paragraph('after')}`
  expect(paragraphsOf(docxOf(body))).toEqual(['today', '', 'after'])
})

test('formulas without a result show what they spell out', () => {
  const equation = (instruction: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> eq ${instruction}</w:instrText></w:r>` +
    '<w:r><w:fldChar w:fldCharType="end"/></w:r>'
  const { pages } = convert(
    docxOf(`<w:p>${equation('\\o\\ac(○,1)')}${equation('x\\s\\up5(2)=\\f(a\\,b,\\r(3))')}</w:p>`),
  )
  const [circled, formula] = find(pages, 'p')[0].children as PageElement[]
  // Parents come before their children, so the two wrappers show the text of both characters
  // before each character appears alone.
  expect(find([circled], 'span').map(textOf)).toEqual(['○1', '○1', '○', '1'])
  expect([textOf(formula), find([formula], 'sup').map(textOf)]).toEqual(['x2=a,b3', ['2']])
  // The escaped comma belongs to the text of the numerator and doesn't separate arguments. Only
  // the second comma divides the fraction.
  expect(find([formula], 'mfrac')[0].children!.map(textOf)).toEqual(['a,b', '3'])
})

test('links stay within the document, unless others are allowed', () => {
  const body =
    `<w:p><w:hyperlink w:anchor="top"><w:r><w:t>a</w:t></w:r></w:hyperlink>${field('HYPERLINK \\l "top"', 'b')}` +
    `<w:hyperlink r:id="web"><w:r><w:t>c</w:t></w:r></w:hyperlink>${field('HYPERLINK "https://b.example"', 'd')}` +
    `<w:hyperlink r:id="script"><w:r><w:t>e</w:t></w:r></w:hyperlink></w:p>`
  const links = { web: 'https://a.example', script: 'javascript:alert(1)' }
  const hrefs = (options?: Partial<ConversionOptions>) =>
    find(convert(docxOf(body, { links }), options).pages, 'a').map(({ attributes }) => attributes!.href)
  // `a` and `b` lead to the same bookmark and yield a single link, whose target carries the prefix
  // of the options. The text of blocked links stays without an `a` element.
  expect(hrefs()).toEqual(['#x-top'])
  // Allowing external links doesn't extend to every scheme: the `javascript:` target still gets no
  // link.
  expect(hrefs({ externalLinkPolicy: 'allow' })).toEqual(['#x-top', 'https://a.example', 'https://b.example'])
})

test('changes show as marked, accepted or rejected', () => {
  const run = (text: string, tag = 't') => `<w:r><w:${tag}>${text}</w:${tag}></w:r>`
  // The deletion in the properties of the first paragraph is that of its mark, the end of the
  // paragraph itself.
  const body =
    `<w:p><w:pPr><w:rPr><w:del/></w:rPr></w:pPr>${run('one')}<w:del>${run('old', 'delText')}</w:del></w:p>` +
    `<w:p><w:ins>${run('new')}</w:ins>${run('two')}</w:p>`
  const document = docxOf(body)
  expect(paragraphsOf(document)).toEqual(['oneold', 'newtwo'])
  expect(find(convert(document).pages, 'del').map(textOf)).toEqual(['old'])
  // With the deletion accepted, the mark between both paragraphs is gone too, so they become one.
  // Rejecting keeps the mark and drops only what was inserted.
  expect(paragraphsOf(document, { reviewMode: 'final' })).toEqual(['onenewtwo'])
  expect(paragraphsOf(document, { reviewMode: 'original' })).toEqual(['oneold', 'two'])
})

test('pages break where the author says, each with its own head and number', () => {
  // The type says how this section itself begins, not the one after it. The last section is
  // continuous, so `five` stays on the page of `four`.
  const section = (type: string) =>
    `<w:sectPr><w:headerReference w:type="default" r:id="header"/><w:type w:val="${type}"/></w:sectPr>`
  const body =
    '<w:p><w:r><w:t>one</w:t><w:br w:type="page"/><w:t>two</w:t></w:r></w:p>' +
    paragraph('three', '<w:pageBreakBefore/>') +
    paragraph('four', section('nextPage')) +
    paragraph('five') +
    section('continuous')
  // The stored result is 9 on purpose: the pages have to show 1, 2 and 3, which are counted and
  // not copied.
  const header = `<w:p>${field('PAGE', '9')}</w:p>`
  const { pages } = convert(docxOf(body, { parts: { header } }))
  expect(pages.map(page => find([page], 'p').map(textOf))).toEqual([
    ['1', 'one'],
    ['2', 'two'],
    ['3', 'three', 'four', 'five'],
  ])
})

test('the first paragraph of a page keeps no distance from the page before', () => {
  // 150 twips are 10px and 900 are 60px. If the space after the previous paragraph reached across
  // the page break, the larger 60px would stand at the top.
  const spaced = '<w:spacing w:before="150" w:after="900"/>'
  const body =
    paragraph('one') +
    '<w:p><w:pPr><w:spacing w:after="900"/></w:pPr><w:r><w:br w:type="page"/></w:r></w:p>' +
    paragraph('two', spaced) +
    paragraph('three', `<w:pageBreakBefore/>${spaced}`)
  const { pages, cssOf } = convert(docxOf(body))
  expect(find(pages.slice(1), 'p').map(line => /margin:(\S+)/.exec(cssOf(line))?.[1])).toEqual(['10px', '10px'])
})

test('columns of different widths hold what their breaks put into them', () => {
  // In pixels these are 200 with a space of 20, and 400. The last column has no space after it,
  // hence the 0 below.
  const widths = '<w:col w:w="3000" w:space="300"/><w:col w:w="6000"/>'
  const section = `<w:sectPr><w:cols w:num="2" w:equalWidth="0">${widths}</w:cols></w:sectPr>`
  const column = '<w:p><w:r><w:br w:type="column"/><w:t>c</w:t></w:r></w:p>'
  const { pages, cssOf } = convert(docxOf(paragraph('a') + paragraph('b') + column + section))
  const [columns] = find(pages, 'article')[0].children as PageElement[]
  expect(columns.children!.map(textOf)).toEqual(['ab', 'c'])
  expect(
    columns.children!.map(holder =>
      /width:(.*?)px;margin-inline-end:(.*?)px/.exec(cssOf(holder as PageElement))!.slice(1),
    ),
  ).toEqual([
    ['200', '20'],
    ['400', '0'],
  ])
})

test('a long table is written in pieces, which no cell reaches out of', () => {
  const cell = (merge: string) => `<w:tc><w:tcPr>${merge}</w:tcPr><w:p/></w:tc>`
  const row = (index: number) => {
    // The first cells of rows 24 to 29 are merged into one, since the index counts from 0.
    const merge = index === 24 ? '<w:vMerge w:val="restart"/>' : index > 24 && index < 30 ? '<w:vMerge/>' : ''
    return `<w:tr>${cell(merge)}${cell('')}</w:tr>`
  }
  const grid = '<w:tblGrid><w:gridCol w:w="3000"/><w:gridCol w:w="3000"/></w:tblGrid>'
  const table = `<w:tbl>${grid}${Array.from({ length: 60 }, (_, index) => row(index)).join('')}</w:tbl>`
  const pieces = find(convert(docxOf(table)).pages, 'table')
  // A cut after 25 rows would go through the merged cell, so the first piece runs on to row 30.
  // The next takes 25 rows, and 5 of the 60 are left.
  expect(pieces.map(piece => find([piece], 'tr').length)).toEqual([30, 25, 5])
})

test('pages end where the author’s program ended them, if asked to, but never within a table', () => {
  const line = '<w:p><w:r><w:t>a</w:t><w:lastRenderedPageBreak/><w:t>b</w:t></w:r></w:p>'
  const document = docxOf(`${line}<w:tbl><w:tr><w:tc>${line}</w:tc></w:tr></w:tbl>`)
  expect(paragraphsOf(document)).toEqual(['ab', 'ab'])
  // The same stored break splits the paragraph in the text, but is passed over within the table.
  expect(paragraphsOf(document, { ignoreLastRenderedPageBreak: false })).toEqual(['a', 'b', 'ab'])
})

test('a page that grows goes on in sheets, which are laid out when they come near', () => {
  const table = '<w:tbl><w:tr><w:trPr><w:gridBefore w:val="1"/></w:trPr><w:tc><w:p/></w:tc></w:tr></w:tbl>'
  const { pages, cssOf } = convert(docxOf(paragraph('one line of text').repeat(100) + table))
  const sheets = find(pages, 'article')
  expect(pages).toHaveLength(1)
  // Only the sheets after the first wait with their layout, so the start of the page is there at
  // once.
  expect(sheets.map(sheet => cssOf(sheet).includes('content-visibility:auto'))).toEqual([false, true, true])
})

test('tables merge cells and take their style’s parts', () => {
  const cell = (text: string, properties = '') => `<w:tc><w:tcPr>${properties}</w:tcPr>${paragraph(text)}</w:tc>`
  const row = (...cells: string[]) => `<w:tr>${cells.join('')}</w:tr>`
  // The style makes the first row bold on a dark fill but names no text colour. White has to
  // follow from the fill, while the other rows keep black text.
  const styles =
    '<w:style w:type="table" w:styleId="T"><w:tblStylePr w:type="firstRow"><w:rPr><w:b/></w:rPr>' +
    '<w:tcPr><w:shd w:fill="203040"/></w:tcPr></w:tblStylePr></w:style>'
  const table =
    '<w:tbl><w:tblPr><w:tblStyle w:val="T"/></w:tblPr>' +
    row(cell('a', '<w:gridSpan w:val="2"/>'), cell('b', '<w:vMerge w:val="restart"/>')) +
    row(cell('c'), cell('d'), cell('', '<w:vMerge/>')) +
    `${row(cell('e'), cell('f', '<w:hMerge w:val="restart"/>'), cell('', '<w:hMerge/>'))}</w:tbl>`
  const { pages, cssOf } = convert(docxOf(table, { parts: { styles } }))
  const cells = find(pages, 'td')
  // The continuing cells of both kinds of merges yield no `td` of their own. What they cover shows
  // in the spans of the cells where the merges begin.
  expect(cells.map(textOf)).toEqual(['a', 'b', 'c', 'd', 'e', 'f'])
  expect(cells.map(({ attributes }) => [attributes!.colspan, attributes!.rowspan])).toEqual([
    ['2', undefined],
    [undefined, '2'],
    [undefined, undefined],
    [undefined, undefined],
    [undefined, undefined],
    ['2', undefined],
  ])
  expect(cssOf(cells[0])).toContain('background:#203040')
  expect(cssOf(find([cells[0]], 'p')[0])).toMatch(/font-weight:700.*color:#FFFFFF/)
  expect(cssOf(find([cells[2]], 'p')[0])).toMatch(/font-weight:400.*color:#000000/)
})

test('lines and margins of a table hold for its rows, but for their exceptions', () => {
  const line = (side: string, value: string) => `<w:${side} w:val="${value}" w:color="FF0000"/>`
  const borders = (value: string) => `<w:tblBorders>${line('left', value)}${line('insideV', value)}</w:tblBorders>`
  const cells = `<w:tc><w:p/></w:tc><w:tc><w:tcPr><w:tcBorders>${line('left', 'nil')}</w:tcBorders></w:tcPr><w:p/></w:tc>`
  // Exceptions replace the borders of the table for their own row only, so the second row has no
  // lines while the first keeps its own.
  const exceptions = `<w:tblPrEx>${borders('nil')}</w:tblPrEx>`
  const rows = `<w:tr>${cells}</w:tr><w:tr>${exceptions}${cells}</w:tr>`
  const { pages, cssOf } = convert(docxOf(`<w:tbl><w:tblPr>${borders('single')}</w:tblPr>${rows}</w:tbl>`))
  const linesOf = (cell: PageElement) => [...cssOf(cell).matchAll(/border-(\w+):[^;]*solid/g)].map(([, side]) => side)
  // What only one of two neighbours takes away still stands between them.
  expect(find(pages, 'td').map(linesOf)).toEqual([['right', 'left'], [], [], []])
})

// 15,000 twips are 1000px. Where the text is narrower than that, `calc` turns negative and lets
// the table reach out of it evenly or to the left, which `auto` margins wouldn't do. 3000 twips
// are 200px and can be centred as usual.
test.each([
  [15_000, 'center', 'calc((100% - 1000px) / 2)'],
  [15_000, 'right', 'calc(100% - 1000px)'],
  [3000, 'center', 'auto'],
])('a table %i twips wide stands %s', (width, align, margin) => {
  const properties = `<w:tblPr><w:jc w:val="${align}"/></w:tblPr><w:tblGrid><w:gridCol w:w="${width}"/></w:tblGrid>`
  const { pages, cssOf } = convert(docxOf(`<w:tbl>${properties}<w:tr><w:tc><w:p/></w:tc></w:tr></w:tbl>`))
  expect(cssOf(find(pages, 'table')[0])).toContain(margin)
})

test('what stands in the margin leaves the text beside it where it is', () => {
  const frame = (x: number) =>
    paragraph('aside', `<w:framePr w:w="1500" w:hAnchor="page" w:x="${x}" w:vAnchor="text" w:y="1"/>`)
  // The page is 12,000 twips wide, so the text runs from 3000 to 9000.
  const margins = '<w:sectPr><w:pgSz w:w="12000" w:h="15000"/><w:pgMar w:left="3000" w:right="3000"/></w:sectPr>'
  const placeOf = (x: number) => {
    const { pages, cssOf } = convert(docxOf(frame(x) + paragraph('text') + margins))
    return /float:\w+|position:absolute/.exec(cssOf(find(pages, 'p')[0]))![0]
  }
  // The frame is 1500 wide. From 600 it ends at 2100, within the left margin, and from 9000 it
  // begins where the text ends. From 2800 it reaches to 4300, so the text has to flow around it.
  expect([600, 2800, 9000].map(placeOf)).toEqual(['position:absolute', 'float:left', 'position:absolute'])
})

test('a letterhead stands above the text, which flows around what stands lower', () => {
  const logo = (top: number) =>
    `<w:p><w:r><w:pict><v:rect style="position:absolute;margin-top:${top}pt;width:90pt;height:30pt;` +
    'mso-position-vertical-relative:page"><w10:wrap type="square"/></v:rect></w:pict></w:r></w:p>'
  const placeOf = (top: number) =>
    /float:\w+|position:absolute.*top:[\d.-]+/.exec(
      find(convert(docxOf(logo(top) + paragraph('text'))).pages, 'article')[0]
        .children!.map(node => (node as PageElement).attributes?.style)
        .join(''),
    )![0]
  // 30pt are 40px from the top of the page, and the text begins at 96px, so the logo stands 56px
  // above it. At 90pt, or 120px, it begins below the top of the text and has to float.
  expect(placeOf(30)).toMatch(/^position:absolute.*top:-56$/)
  expect(placeOf(90)).toBe('float:left')
})

test('the larger space stands between paragraphs, or both, but none among neighbours of a compact style', () => {
  const styles = '<w:style w:type="paragraph" w:styleId="L"><w:pPr><w:contextualSpacing/></w:pPr></w:style>'
  // These are 10px before and 20px after. The larger leaves 20px between paragraphs, and the
  // setting of the second case adds them up to 30px.
  const spacing = '<w:spacing w:before="150" w:after="300"/>'
  const list = `<w:pStyle w:val="L"/>${spacing}`
  const body = [paragraph('a', spacing), paragraph('b', spacing), paragraph('c', list), paragraph('d', list)].join('')
  const marginsWith = (settings: string) => {
    const { pages, cssOf } = convert(docxOf(body, { parts: { styles, settings } }))
    return find(pages, 'p').map(element => /margin:(\S+) 0 (\S+?);/.exec(cssOf(element))!.slice(1))
  }
  // Each pair is the margin above and below. `c` and `d` share the compact style and have 0
  // between them, but `b` doesn't have it, so `c` keeps its space above.
  expect(marginsWith('')).toEqual([
    ['10px', '20px'],
    ['20px', '20px'],
    ['20px', '0px'],
    ['0px', '20px'],
  ])
  expect(marginsWith('<w:compat><w:doNotUseHTMLParagraphAutoSpacing/></w:compat>')).toEqual([
    ['10px', '30px'],
    ['30px', '30px'],
    ['30px', '0px'],
    ['0px', '20px'],
  ])
})

test('styles build on each other, and emphasis within emphasis is plain', () => {
  const styles =
    '<w:docDefaults><w:rPrDefault><w:rPr><w:sz w:val="24"/></w:rPr></w:rPrDefault></w:docDefaults>' +
    '<w:style w:type="paragraph" w:styleId="A"><w:basedOn w:val="B"/><w:rPr><w:i/></w:rPr></w:style>' +
    '<w:style w:type="paragraph" w:styleId="B"><w:basedOn w:val="A"/><w:rPr><w:color w:val="AA0000"/></w:rPr></w:style>' +
    '<w:style w:type="character" w:styleId="E"><w:rPr><w:i/></w:rPr></w:style>'
  // The second paragraph is italic by its style and again by the style of its run. Such toggles
  // cancel each other out, so its text stands upright.
  const body =
    paragraph('a', '<w:pStyle w:val="A"/>') + paragraph('b', '<w:pStyle w:val="A"/>', '<w:rStyle w:val="E"/>')
  const { pages, cssOf } = convert(docxOf(body, { parts: { styles } }))
  const [outer, inner] = find(pages, 'p').map(cssOf)
  expect(outer).toMatch(/font-size:16px.*font-style:italic.*color:#AA0000/)
  expect(inner).toMatch(/font-style:normal/)
})

// The value is the smallest font size that is kerned, in half points. 2 means from 1pt on, which
// includes this text, and 40 means from 20pt on, which doesn't.
test.each([
  ['', 'none'],
  ['<w:kern w:val="2"/>', 'normal'],
  ['<w:kern w:val="40"/>', 'none'],
])('letters of a run with "%s" have the kerning %s', (properties, kerning) => {
  const { pages, cssOf } = convert(docxOf(paragraph('AV', '', properties)))
  expect(cssOf(find(pages, 'p')[0])).toContain(`font-kerning:${kerning};`)
})

test('a solid fill without a colour is none', () => {
  // A solid pattern covers the paragraph with its own colour instead of the fill. `auto` stands
  // for black there, but an empty value paints nothing.
  const fills = ['', 'auto'].map(color => paragraph('a', `<w:shd w:val="solid" w:color="${color}"/>`))
  const { pages, cssOf } = convert(docxOf(fills.join('')))
  expect(find(pages, 'p').map(element => /background[^;]*/.exec(cssOf(element))?.[0])).toEqual([
    undefined,
    expect.stringContaining('#000000'),
  ])
})

test('text and lines in the dark are light, unless they stand on a light fill', () => {
  const line = '<w:pBdr><w:top w:val="single" w:color="000000"/></w:pBdr>'
  const body =
    paragraph('a', line, '<w:color w:val="000000"/>') +
    paragraph('b', '', '<w:color w:val="000080"/>') +
    paragraph('c', `${line}<w:shd w:fill="FFFFCC"/>`) +
    '<w:p><w:r><w:pict><v:rect style="position:absolute"><v:textbox><w:txbxContent><w:p/></w:txbxContent></v:textbox></v:rect></w:pict></w:r></w:p>' +
    paragraph('white', '<w:shd w:fill="FFFFFF"/>')
  const { pages, cssOf } = convert(docxOf(body), { darkMode: true })
  // The character before `color` must not be a hyphen, which keeps names such as
  // `background-color` from matching.
  const colors = find(pages, 'p').map(element => /[^-]color:#(\w+)/.exec(cssOf(element))![1])
  expect(colors[0]).toBe('E3E3E3')
  // Dark blue has no red at all. On a dark page it has to be lightened so far that even its red
  // channel rises above 100.
  expect(Number.parseInt(colors[1].slice(0, 2), 16)).toBeGreaterThan(100)
  // White on white paper is nothing that has to be seen.
  expect([...colors.slice(2, 4), colors[5]]).toEqual(['000000', '000000', 'E3E3E3'])
  const lines = find(pages, 'p').map(element => /solid #(\w+)/.exec(cssOf(element))?.[1])
  // Both lines are written as black. The first stands on the dark page and turns light, but the
  // one around the light fill keeps its colour.
  expect([lines[0], lines[2]]).toEqual(['E3E3E3', '000000'])
})

test('in the dark, lines around nothing are light, and white boxes without lines are left out', () => {
  const box = (more: string) => `<w:p><w:r><w:pict><v:rect style="width:9pt" ${more}/></w:pict></w:r></w:p>`
  const { pages } = convert(docxOf(box('filled="f"') + box('') + box('stroked="f"')), { darkMode: true })
  const boxes = find(pages, 'p').map(({ children }) => (children![0] as PageElement).attributes!.style)
  // The first box has only a line, the second a black line around its white fill, and the third
  // has no colours left, for which `match` gives null.
  expect(boxes.map(style => style!.match(/#\w+/g))).toEqual([['#E3E3E3'], ['#000000', '#FFFFFF'], null])
})

test('in the dark, pictures stand on white paper, unless the document has a fill there', () => {
  const picture = '<w:r><w:pict><v:shape><v:imagedata r:id="logo"/></v:shape></w:pict></w:r>'
  // The first picture stands on the bare page, the second in a paragraph with a dark blue fill.
  // Only the first may get white paper, and neither does in light mode.
  const body = `<w:p>${picture}</w:p><w:p><w:pPr><w:shd w:val="clear" w:fill="003366"/></w:pPr>${picture}</w:p>`
  const png = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a)
  const document = docxOf(body, { files: { logo: ['image', 'media/logo.png', png] } })
  const papers = (darkMode: boolean) => {
    const { pages, cssOf } = convert(document, { darkMode })
    return find(pages, 'img').map(image => cssOf(image).includes('background:#fff'))
  }
  expect([papers(true), papers(false)]).toEqual([
    [true, false],
    [false, false],
  ])
})

test('footnotes stand on the page that refers to them', () => {
  const footnotes = `<w:footnote w:id="2"><w:p><w:r><w:footnoteRef/></w:r><w:r><w:t> note</w:t></w:r></w:p></w:footnote>`
  const reference = '<w:p><w:r><w:t>text</w:t></w:r><w:r><w:footnoteReference w:id="2"/></w:r></w:p>'
  const { pages } = convert(docxOf(reference + paragraph('next', '<w:pageBreakBefore/>'), { parts: { footnotes } }))
  // The note has the id 2 but shows 1, because notes are numbered in the order of their
  // references. It stays on the first page, although more text follows on the next.
  expect(pages.map(page => find([page], 'p').map(textOf))).toEqual([['text1', '1note'], ['next']])
})

test('embedded fonts are readable again', () => {
  const key = '{00112233-4455-6677-8899-AABBCCDDEEFF}'
  // The bytes of the key in reverse order. Only the first 32 bytes of the font are combined with
  // them by exclusive or, and doing so again restores them.
  const mask = [0xff, 0xee, 0xdd, 0xcc, 0xbb, 0xaa, 0x99, 0x88, 0x77, 0x66, 0x55, 0x44, 0x33, 0x22, 0x11, 0x00]
  const scrambled = Uint8Array.from({ length: 40 }, (_, index) => (index < 32 ? index ^ mask[index % 16] : index))
  const font = `<w:font w:name="Own"><w:embedBold r:id="own" w:fontKey="${key}"/></w:font>`
  const document = docxOf(paragraph('a'), { parts: { fontTable: font } })
  const files = unzipSync(document)
  // The font is referred to from the font table, whose relationships have a file of their own.
  // It's made from those of the document, with one entry turned into the font.
  const relationships = strFromU8(files['word/_rels/document.xml.rels']).replace(
    /Id="fontTable".*?\/>/,
    'Id="own" Type="/font" Target="own.odttf"/>',
  )
  const packed = zipSync({
    ...files,
    'word/_rels/fontTable.xml.rels': strToU8(relationships),
    'word/own.odttf': scrambled,
  })
  // Only the first batch is taken, so the fonts have to come with it and not after the text that
  // uses them.
  const [first] = convertDocx(packed, defaults, kits)
  expect(first!.fonts).toMatchObject([{ family: 'Own', weight: '700', style: 'normal' }])
  expect([...new Uint8Array(first!.fonts[0].data)]).toEqual(Array.from({ length: 40 }, (_, index) => index))
})

test('several fonts written as one name are looked for one by one', () => {
  const { css } = convert(docxOf(paragraph('a', '', '<w:rFonts w:ascii="Arial;Sample"/>')))
  expect(css).toMatch(/font-family:"Arial",.*"Sample".*sans-serif/)
})

test('names in a document can’t write styles of their own', () => {
  const font = '<w:rFonts w:ascii="a&quot;;}*{background:url(//a.example)}"/>'
  const color = '<w:color w:val="red;background:url(//a.example)"/>'
  // These names exist on every JavaScript object. A plain lookup would find inherited functions
  // and write their source into the CSS.
  const inherited = '<w:rFonts w:ascii="constructor"/><w:highlight w:val="toString"/><w:u w:val="valueOf"/>'
  const { css } = convert(
    docxOf(paragraph('a', '', font + color) + paragraph('b', '<w:jc w:val="constructor"/>', inherited)),
  )
  // Braces have to come strictly in pairs. One that escaped from a name would close its rule early
  // or open another within it.
  expect(css.match(/[{}]/g)!.join('')).toMatch(/^(\{\})+$/)
  // A strange font name may stand within quotes, where it's only text, so quoted parts are removed
  // before the search.
  expect(css.replace(/"[^"]*"/g, '')).not.toMatch(/a\.example|native code/)
})

test.each([
  ['no package', new Uint8Array([1, 2, 3, 4])],
  ['a package cut short', docxOf(paragraph('a')).subarray(0, 400)],
  ['tags that don’t match', docxOf('<w:p></w:r>')],
  [
    'more levels than anyone writes',
    docxOf('<w:sdt><w:sdtContent>'.repeat(50_000) + '</w:sdtContent></w:sdt>'.repeat(50_000)),
  ],
])('%s is refused', (_what, document) => {
  expect(() => convert(document)).toThrow()
})

// Unlike the damaged files above, these are well formed and only far too large. They are cut
// instead of refused, and the paragraph behind them has to survive.
test.each([
  ['lines without end', `<w:p><w:r><w:t>a</w:t></w:r><w:r>${'<w:br/>'.repeat(700_000)}</w:r></w:p>`],
  ['a word without end', paragraph('a'.repeat(3_000_000))],
  [
    'runs without end',
    `<w:p>${'<w:r><w:t>a</w:t></w:r><w:r><w:rPr><w:b/></w:rPr><w:t>b</w:t></w:r>'.repeat(150_000)}</w:p>`,
  ],
  ['cells without end', `<w:tbl><w:tr>${`<w:tc>${paragraph('a')}</w:tc>`.repeat(20_000)}</w:tr></w:tbl>`],
])('of %s the beginning is left, and what follows', (_what, block) => {
  const { pages } = convert(docxOf(block + paragraph('after')))
  const texts = find(pages, 'p').map(textOf)
  expect(texts[0]).toMatch(/^a/)
  expect(texts[0].length).toBeLessThan(600_000)
  expect(texts[texts.length - 1]).toBe('after')
})

test('a picture that can’t be unpacked leaves its text readable', () => {
  const picture = '<w:p><w:r><w:pict><v:shape><v:imagedata r:id="logo"/></v:shape></w:pict></w:r></w:p>'
  const document = docxOf(picture + paragraph('still here'), {
    files: { logo: ['image', 'media/logo.png', new Uint8Array(1000)] },
  })
  const name = 'word/media/logo.png'
  // Read as Latin-1, each byte is one character, so the index is also a position in the bytes. The
  // first match is the entry of the file itself, where the packed data follow the name.
  const packed = strFromU8(document, true).indexOf(name) + name.length
  document.fill(0xff, packed, packed + 4)
  expect(paragraphsOf(document)).toContain('still here')
})

const drawn = (geometry: string) =>
  '<w:p><w:r><w:drawing><wp:inline><wp:extent cx="1905000" cy="952500"/><a:graphic><a:graphicData><wps:wsp><wps:spPr>' +
  `${geometry}<a:solidFill><a:srgbClr val="5B9BD5"/></a:solidFill></wps:spPr></wps:wsp>` +
  '</a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>'

test('drawings have the outlines of their presets or their own, each part in its shade', () => {
  const arc =
    '<a:custGeom><a:pathLst><a:path w="2" h="2"><a:moveTo><a:pt x="0" y="1"/></a:moveTo>' +
    '<a:arcTo wR="1" hR="1" stAng="10800000" swAng="10800000"/></a:path></a:pathLst></a:custGeom>'
  const { pages } = convert(docxOf(['<a:prstGeom prst="can"/>', arc].map(drawn).join('')))
  const [can, own] = find(pages, 'svg').map(svg => find([svg], 'path').map(({ attributes }) => attributes!))
  // The body and the lid of the can have the same fill, the lid is lightened by white laid over
  // it, and the last path draws only the outline.
  expect(can!.map(({ fill, 'fill-opacity': opacity }) => [fill, opacity])).toEqual([
    ['#5b9bd5', undefined],
    ['#5b9bd5', undefined],
    ['#fff', '0.4'],
    ['none', undefined],
  ])
  expect(own!.map(({ d }) => d)).toEqual(['M0 50A100 50 0 0 1 200 50'])
})

test('boxes and lines are drawn without the table of shapes', () => {
  const document = docxOf(['rect', 'ellipse', 'line'].map(name => drawn(`<a:prstGeom prst="${name}"/>`)).join(''))
  // The table of shapes is handed over as a function, so that it's only loaded once a shape needs
  // it. These three simple ones must not call it.
  const load = vi.fn(() => presetShapes)
  expect([...convertDocx(document, defaults, { ...kits, presetShapes: load })]).toHaveLength(1)
  expect(load).not.toHaveBeenCalled()
})

test('files in the text of a document stand there in their own styles, and a damaged one costs only itself', () => {
  const png = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a)
  const picture = '<w:p><w:r><w:pict><v:shape><v:imagedata r:id="image"/></v:shape></w:pict></w:r></w:p>'
  const big = (size: number) =>
    `<w:style w:type="paragraph" w:default="1" w:styleId="a"><w:rPr><w:sz w:val="${size}"/></w:rPr></w:style>`
  // The inner document gives its default style the same id as the outer one, but 30pt instead of
  // 10pt. Its text has to come out at 40px, and the text around it at 13.33px.
  const inner = docxOf(paragraph('held') + picture, {
    parts: { styles: big(60) },
    files: { image: ['image', 'media/a.png', png] },
  })
  const files: NonNullable<Parameters<typeof docxOf>[1]>['files'] = {
    package: ['aFChunk', 'a.docx', inner],
    text: ['aFChunk', 'a.txt', strToU8('one\ntwo')],
    damaged: ['aFChunk', 'b.docx', inner.slice(0, 100)],
    image: ['image', 'media/a.png', png],
  }
  const chunks = ['package', 'text', 'damaged'].map(id => `<w:altChunk r:id="${id}"/>`).join('')
  const { pages, cssOf, pictures } = convert(
    docxOf(picture + chunks + paragraph('end'), { parts: { styles: big(20) }, files }),
  )
  const paragraphs = find(pages, 'p')
  expect(paragraphs.map(textOf)).toEqual(['', 'held', '', 'one', 'two', 'end'])
  expect([paragraphs[1]!, paragraphs[5]!].map(cssOf).map(css => /font-size:[^;]*/.exec(css)![0])).toEqual([
    'font-size:40px',
    'font-size:13.33px',
  ])
  // Both documents use the same relationship id and path for their picture. The ids still differ,
  // because an inner document counts on where the outer one is.
  expect([find(pages, 'img').map(image => image.picture), pictures.map(([id]) => id)]).toEqual([
    [0, 1],
    [0, 1],
  ])
})
