/*
 * Small decks are put together from XML fragments, drawn by the viewer in a real page through
 * `draw`, and then measured by way of elements that `textIn` finds by their text. The fragments
 * use the units of the format: 9525 to a pixel for lengths, hundredths of a point for type, so
 * that 1500 means 20 pixels. Boxes given to `shape` are in pixels already, and `boxOf` answers in
 * the same measure, which lets a test compare the two directly. Many expected numbers also contain
 * the inner margin of a text box, 9.6 pixels at the side and 4.8 at the top.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { relationship, shape, type TestDeck, transform } from '../test-deck'
import { open } from './test-view'

// What slides look like in a page: positions, computed styles and what lies above what.

afterEach(() => document.body.replaceChildren())

/** Shows a deck at its own size and answers its slides. */
const draw = async (deck: TestDeck) => {
  const { target } = await open(deck, { width: 1100 })
  return [...target.querySelectorAll<HTMLElement>('.slide')]
}

/**
 * The whole text has to match, and the first match in document order wins. Without a match the
 * answer is undefined despite the type, so measuring it throws and the test fails there.
 */
const textIn = (root: ParentNode, text: string) =>
  [...root.querySelectorAll<HTMLElement>('.text-block')].find(({ textContent }) => textContent === text)!

/** The box of an element in pixels of its slide, rounded. */
const boxOf = (element: Element) => {
  // Measured from the slide's own corner, so neither scrolling nor the slide's place in the column
  // changes the result.
  const slide = element.closest('.slide')!.getBoundingClientRect()
  const { left, top, width, height } = element.getBoundingClientRect()
  return [left - slide.left, top - slide.top, width, height].map(Math.round)
}

/**
 * `properties` and `run` are whole elements, `a:pPr` and `a:rPr`, because the format wants them in
 * front of the run and of its text.
 */
const paragraph = (text: string, properties = '', run = '') =>
  `<a:p>${properties}<a:r>${run}<a:t>${text}</a:t></a:r></a:p>`
const solid = (hex: string) => `<a:solidFill><a:srgbClr val="${hex}"/></a:solidFill>`

test('text takes its looks from layout, master and theme, the nearest first', async () => {
  // `run` has to close the opening tag itself: `b="1">` becomes `<a:defRPr b="1"></a:defRPr>`,
  // which leaves room for child elements behind the attributes.
  const level = (attributes: string, run: string) => `<a:lvl1pPr ${attributes}><a:defRPr ${run}</a:defRPr></a:lvl1pPr>`
  const [slide] = await draw({
    slides: [
      shape({ placeholder: 'type="title"', text: 'Title' }) +
        shape({
          id: 3,
          placeholder: 'idx="1"',
          paragraphs: paragraph('Own', '', `<a:rPr sz="1000" b="0">${solid('FF0000')}</a:rPr>`),
        }) +
        shape({ id: 4, placeholder: 'idx="1"', text: 'Body' }),
    ],
    layout: {
      shapes:
        shape({ placeholder: 'type="title"', box: [50, 40, 800, 100], text: 'Click to edit' }) +
        shape({
          placeholder: 'idx="1"',
          box: [50, 200, 800, 300],
          body: `<a:bodyPr/><a:lstStyle>${level('', 'b="1">')}</a:lstStyle>`,
          text: 'Click to edit',
        }),
    },
    master: {
      textStyles: `<p:titleStyle>${level('algn="ctr"', `sz="4400">${solid('4472C4')}<a:latin typeface="+mj-lt"/>`)}</p:titleStyle><p:bodyStyle>${level('', 'sz="3000"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill>')}</p:bodyStyle>`,
    },
  })
  // The text of a layout's placeholder is a prompt for authors and must not reach the slide.
  expect(slide.textContent).not.toContain('Click to edit')
  const look = (text: string) => {
    const { fontSize, color, fontWeight, fontFamily, textAlign } = getComputedStyle(textIn(slide, text))
    return [Math.round(Number.parseFloat(fontSize)), color, fontWeight, fontFamily.split(',')[0], textAlign]
  }
  // 44 points are 58.7 pixels, rounded to 59. Size, colour and centring come from the master's
  // title style, and `+mj-lt` leads to the theme's font for headings.
  expect(look('Title')).toEqual([59, 'rgb(68, 114, 196)', '400', 'Head', 'center'])
  // 30 points from the master are 40 pixels, while the bold comes from the layout's list style:
  // two sources add up in one paragraph.
  expect(look('Body')).toEqual([40, 'rgb(17, 17, 17)', '700', 'Body', 'start'])
  // The run's own 10 points are 13.3 pixels, and its `b="0"` has to win over the layout's bold, so
  // an explicit zero counts as an answer.
  expect(look('Own')).toEqual([13, 'rgb(255, 0, 0)', '400', 'Body', 'start'])
  // The slide gives its title no box, so this one is the layout's.
  expect(boxOf(textIn(slide, 'Title').closest('.block')!)).toEqual([50, 40, 800, 100])
})

test('lists count on from their start, and text stands at its margin', async () => {
  // The indent takes back the whole margin of 48 pixels: the number stands at the edge of the
  // box's text and the words stand 48 pixels further in.
  const item = (text: string, more = '') =>
    paragraph(
      text,
      `<a:pPr marL="457200" indent="-457200" ${more}><a:buAutoNum type="arabicPeriod" startAt="3"/></a:pPr>`,
    )
  const list = (id: number, x: number) =>
    shape({ id, box: [x, 0, 400, 300], paragraphs: item('a') + item('inner', 'lvl="1"') + item('b') + item('c') })
  const vertical = shape({ box: [0, 0, 100, 300], body: '<a:bodyPr vert="eaVert"/>', paragraphs: item('down') })
  const [slide, turned] = await draw({ slides: [list(2, 0) + list(3, 500), vertical] })
  const marks = [...slide.querySelectorAll('.numeric-bullet-style')].map(({ textContent }) => textContent)
  // In both shapes `inner` counts on its own level from 3 and doesn't disturb the outer 3, 4, 5.
  // The second shape begins at 3 again, so no count is carried from one shape to the next.
  expect(marks).toEqual(['3. ', '3. ', '4. ', '5. ', '3. ', '3. ', '4. ', '5. '])
  // 48 pixels of margin behind the 9.6 of the box.
  expect(boxOf(textIn(slide, 'b'))[0]).toBe(58)
  // Vertical text begins at the top, so the margin of 48 pixels now adds to the 4.8 above: 52.8.
  expect(boxOf(textIn(turned, 'down'))[1]).toBe(53)
})

test('lists begin anew below another item and behind other text', async () => {
  const item = (text: string, level: number, mark = '<a:buAutoNum type="arabicPeriod"/>') =>
    paragraph(text, `<a:pPr lvl="${level}">${mark}</a:pPr>`)
  const plain = '<a:buNone/>'
  // The first row tries nesting, the second what interrupts a list: text on an outer level, text
  // on a deeper level and an empty paragraph.
  const paragraphs = [
    [item('a', 0), item('b', 1), item('c', 1), item('d', 0), item('e', 1)],
    [item('text', 0, plain), item('f', 1), item('text', 2, plain), item('g', 1), item('', 0, plain), item('h', 1)],
  ]
  const [slide] = await draw({ slides: [shape({ box: [0, 0, 400, 400], paragraphs: paragraphs.flat().join('') })] })
  const marks = [...slide.querySelectorAll('.numeric-bullet-style')].map(({ textContent }) => textContent!.trim())
  // `e` begins at 1 because `d` stands above it on the outer level, and `f` because of the text
  // before it. Deeper text lets `g` go on with 2, and an empty paragraph lets `h` go on with 3.
  // Paragraphs without a bullet add no mark to the list.
  expect(marks).toEqual(['1.', '1.', '2.', '2.', '1.', '1.', '2.', '3.'])
})

test('lines stand where spacing, direction and baseline put them', async () => {
  const spaced = '<a:pPr><a:lnSpc><a:spcPts val="3000"/></a:lnSpc><a:spcBef><a:spcPts val="1500"/></a:spcBef></a:pPr>'
  const paragraphs =
    paragraph('first', spaced) +
    paragraph('second', spaced, '<a:rPr baseline="30000"/>') +
    paragraph('right', '<a:pPr algn="r" rtl="1"/>')
  const box: [number, number, number, number] = [0, 0, 400, 400]
  const [slide, turned] = await draw({
    slides: [shape({ box, paragraphs }), shape({ box, paragraphs, body: '<a:bodyPr vert="eaVert"/>' })],
  })
  const [first, second] = [...slide.querySelectorAll('.slide-prgrph')].map(boxOf)
  // The 20 pixels before a paragraph don't count at the top of the box, so the first line starts
  // at 4.8. It is 40 high, and the second follows after 20 more, at 64.8.
  expect([first[1], first[3], second[1]]).toEqual([5, 40, 65])
  // Vertical lines follow each other from right to left, so the first paragraph is the right one.
  // Both begin at the same height.
  const [right, left] = [...turned.querySelectorAll('.slide-prgrph')].map(boxOf)
  expect([right[0] - left[0], left[1]]).toEqual([46, right[1]])
  // A baseline of 30000 is 30 percent, here of 24 pixels.
  expect(getComputedStyle(textIn(slide, 'second')).verticalAlign).toBe('7.2px')
  // `algn="r"` means the right-hand side even in a paragraph that runs from right to left.
  expect(boxOf(textIn(slide, 'right'))[0]).toBeGreaterThan(300)
})

test('lines are as high as their text, or as it would be, and nothing shows of what isn’t there', async () => {
  const run = (text: string, size: number) => `<a:r><a:rPr sz="${size}" u="sng"/><a:t>${text}</a:t></a:r>`
  // In turn: plain text, a paragraph with nothing but its end mark, an empty run, a break that is
  // larger than the text around it, and an empty run behind a break.
  const lines = [
    run('a', 1500),
    '<a:endParaRPr sz="3000" u="sng"/>',
    run('', 3000),
    `${run('a', 1500)}<a:br><a:rPr sz="6000"/></a:br>${run('b', 1500)}`,
    `${run('a', 1500)}<a:br/>${run('', 3000)}`,
  ]
  const paragraphs = lines.map(line => `<a:p>${line}</a:p>`).join('')
  const [slide] = await draw({ slides: [shape({ box: [0, 0, 400, 400], paragraphs })] })
  // A line is 1.2 times its type: 20 pixels give 24, and 40 give 48 even without a letter. In the
  // fourth paragraph the large break adds nothing to two lines of 24; in the fifth the empty last
  // line counts with its own size, 24 + 48.
  expect([...slide.querySelectorAll('.slide-prgrph')].map(row => boxOf(row)[3])).toEqual([24, 48, 48, 48, 72])
  // An empty line is held open by a no-break space, which must not show the underline that its run
  // asks for.
  expect(getComputedStyle(textIn(slide, '\u00a0')).textDecorationLine).toBe('none')
})

test('tabs lead to the stop that their paragraph sets', async () => {
  const stop = '<a:pPr marL="342900" indent="-342900"><a:tabLst><a:tab pos="2857500"/></a:tabLst></a:pPr>'
  // The value has a run of its own, so that its left edge can be measured apart from the tab in
  // front of it.
  const row = (term: string, value: string) =>
    `<a:p>${stop}<a:r><a:t>${term}\t</a:t></a:r><a:r><a:t>${value}</a:t></a:r></a:p>`
  const [slide] = await draw({
    slides: [shape({ box: [0, 0, 600, 200], paragraphs: row('Words', 'one') + row('Many more words', 'two') })],
  })
  // 300 pixels behind the 9.6 of the box.
  expect(['one', 'two'].map(text => boxOf(textIn(slide, text))[0])).toEqual([310, 310])
})

test('text that is centred as a block keeps its common edge', async () => {
  const [slide] = await draw({
    slides: [
      shape({
        box: [0, 0, 600, 200],
        body: '<a:bodyPr anchor="b" anchorCtr="1"/>',
        paragraphs: paragraph('a') + paragraph('A longer line'),
      }),
    ],
  })
  const [short, long] = ['a', 'A longer line'].map(text => boxOf(textIn(slide, text)))
  // The block is centred as one, so the short line starts where the long one does instead of being
  // centred by itself.
  expect(short[0]).toBe(long[0])
  // A precision of -1 allows a difference of less than 5 pixels, as the middle depends on the
  // width of the letters.
  expect(long[0] + long[2] / 2).toBeCloseTo(300, -1)
  expect(long[1]).toBeGreaterThan(150)
})

test('centred text keeps the middle of its shape', async () => {
  const spaced = '<a:pPr><a:spcAft><a:spcPts val="3000"/></a:spcAft></a:pPr>'
  // Margins of 96 pixels above and below leave 108 of the first box's 300, and are more than the
  // second box, with no height, can hold.
  const body = '<a:bodyPr anchor="ctr" tIns="914400" bIns="914400"/>'
  const [slide] = await draw({
    slides: [
      shape({ box: [0, 0, 300, 300], body, paragraphs: paragraph('spaced', spaced) }) +
        shape({ id: 3, box: [400, 150, 300, 0], body, text: 'flat' }),
    ],
  })
  const middles = ['spaced', 'flat'].map(text => {
    const [, top, , height] = boxOf(textIn(slide, text).closest('.slide-prgrph')!)
    // Rounded to even numbers, so a middle from 149 up to just under 151 counts as 150.
    return Math.round((top + height / 2) / 2) * 2
  })
  // The 40 pixels after the only paragraph must not push it up, and the flat shape lies at 150
  // itself.
  expect(middles).toEqual([150, 150])
})

test('text that is turned back in a turned shape stays inside its outline', async () => {
  // Angles count in 60000ths of a degree, so this is half a turn. Given to the shape and again to
  // its text, it leaves the letters upright while the outline points the other way.
  const turned = 'rot="10800000"'
  const arrow = shape({ box: [100, 100, 300, 100], geometry: '<a:prstGeom prst="homePlate"/>', text: 'in' })
    .replace('<a:xfrm', `<a:xfrm ${turned}`)
    .replace('</p:sp>', `${transform([100, 100, 300, 100], turned, 'p:txXfrm')}</p:sp>`)
  const [slide] = await draw({ slides: [arrow] })
  // The head, which points to the left, takes 25 pixels of the text's room.
  expect(boxOf(textIn(slide, 'in'))[0]).toBe(135)
})

test('a shape mixes a second fill with its own, not with what lies behind it', async () => {
  const overlay = `<a:effectLst><a:fillOverlay blend="mult">${solid('0000FF')}</a:fillOverlay></a:effectLst>`
  const [slide] = await draw({ slides: [shape({ box: [0, 0, 99, 99], properties: solid('FF0000') + overlay })] })
  const paths = [...slide.querySelectorAll('path')].map(path => [path.getAttribute('fill'), path.style.mixBlendMode])
  // The second fill is a path of its own over the first, and only that one is blended.
  expect(paths).toEqual([
    ['#ff0000', ''],
    ['#0000ff', 'multiply'],
  ])
  // Without isolation the blending would reach through to whatever the slide shows behind the
  // shape.
  expect(getComputedStyle(slide.querySelector('svg')!).isolation).toBe('isolate')
})

test('what comes later in the file lies above, whatever it is', async () => {
  const box = (id: number, x: number, hex: string) => shape({ id, box: [x, 100, 100, 100], properties: solid(hex) })
  // The line is almost 27 pixels thick around a height of 150, so it covers the points at 150 but
  // not the one at 110.
  const line = `<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="9" name=""/></p:nvCxnSpPr><p:spPr>${transform([0, 150, 350, 0])}<a:prstGeom prst="line"/><a:ln w="254000">${solid('000000')}</a:ln></p:spPr></p:cxnSp>`
  const [slide] = await draw({ slides: [box(2, 50, 'FF0000') + line + box(3, 200, '0000FF')] })
  // `elementFromPoint` counts from the corner of the window, so the slide's place is added and
  // read anew for each question.
  const shapeAt = (x: number, y: number) => {
    const { left, top } = slide.getBoundingClientRect()
    return document
      .elementFromPoint(left + x, top + y)!
      .closest('[data-office-shape]')
      ?.getAttribute('data-office-shape')
  }
  // The points lie on the first box alone, on the line over the first box, on the second box over
  // the line, and on the line's free end.
  const seen = () => [shapeAt(60, 110), shapeAt(60, 150), shapeAt(210, 150), shapeAt(320, 150)]
  await vi.waitFor(() => expect(seen()).toEqual(['2', '9', '3', '9']))
})

test('master and layout lend their shapes, not their placeholders', async () => {
  const logo = (text: string) => shape({ box: [0, 0, 300, 50], text })
  const footer = shape({ placeholder: 'type="ftr"', box: [0, 600, 300, 50], text: 'Prompt' })
  const slides = await draw({
    slides: [logo('Own'), logo('Own')],
    slideParts: { 1: { attributes: 'showMasterSp="0"' } },
    master: { shapes: logo('Master') + footer },
    layout: { shapes: logo('Layout') },
  })
  const texts = slides.map(slide => [...slide.querySelectorAll('.text-block')].map(({ textContent }) => textContent))
  // The order is from back to front. The footer's `Prompt` is missing because the master's
  // placeholders only serve as models.
  expect(texts).toEqual([
    ['Master', 'Layout', 'Own'],
    ['Layout', 'Own'],
  ])
})

test('groups scale and mirror what they hold, but not its letters', async () => {
  const child = shape({ box: [100, 100, 100, 50], text: 'In', properties: solid('FF0000') })
  // The group is 400 by 200 pixels at 100, 0 and calls its inside 200 by 100 pixels at 100, 100.
  // What it holds is therefore doubled and moved up by 100.
  const group = (attributes: string) =>
    `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="8" name=""/></p:nvGrpSpPr><p:grpSpPr><a:xfrm ${attributes}><a:off x="952500" y="0"/><a:ext cx="3810000" cy="1905000"/><a:chOff x="952500" y="952500"/><a:chExt cx="1905000" cy="952500"/></a:xfrm></p:grpSpPr>${child}</p:grpSp>`
  // Sets both the outer and the inner size to zero, which would make the scale a division of zero
  // by zero.
  const sizeless = group('').replace(/cx="\d+" cy="\d+"(.*?)cx="\d+" cy="\d+"/, 'cx="0" cy="0"$1cx="0" cy="0"')
  const [plain, flipped, unscaled] = await draw({ slides: [group(''), group('flipH="1"'), sizeless] })
  // Without a usable scale the child keeps its size and is only moved.
  expect(boxOf(textIn(unscaled, 'In').closest('.block')!)).toEqual([100, 0, 100, 50])
  expect(boxOf(textIn(plain, 'In').closest('.block')!)).toEqual([100, 0, 200, 100])
  const mirrored = textIn(flipped, 'In')
  // The group reaches from 100 to 500, so a child at its left half lands at 300 when mirrored. Its
  // text still begins at the left, 9.6 pixels into the box.
  expect(boxOf(mirrored.closest('.block')!)).toEqual([300, 0, 200, 100])
  expect(boxOf(mirrored)[0]).toBe(310)
})

test('shapes that are hidden, or that the animation takes away, are not there', async () => {
  const set = (id: number, value: string) =>
    `<p:par><p:set><p:cBhvr><p:cTn fill="hold"/><p:tgtEl><p:spTgt spid="${id}"/></p:tgtEl><p:attrNameLst><p:attrName>style.visibility</p:attrName></p:attrNameLst></p:cBhvr><p:to><p:strVal val="${value}"/></p:to></p:set></p:par>`
  const sequence = (steps: string, more = '') =>
    `<p:timing><p:tnLst><p:par><p:cTn nodeType="tmRoot"><p:seq><p:cTn nodeType="mainSeq" ${more}><p:childTnLst>${steps}</p:childTnLst></p:cTn></p:seq></p:cTn></p:par></p:tnLst></p:timing>`
  const shapes =
    shape({ id: 5, box: [0, 0, 200, 50], text: 'five' }) +
    shape({ id: 6, box: [0, 100, 200, 50], text: 'six' }) +
    shape({ id: 7, box: [0, 200, 200, 50], text: 'seven' }).replace('id="7"', 'id="7" hidden="1"')
  // The last step for a shape decides: 5 is shown and then hidden, 6 is hidden and then shown.
  const steps = set(5, 'visible') + set(5, 'hidden') + set(6, 'hidden') + set(6, 'visible')
  const slides = await draw({
    slides: [shapes, shapes],
    slideParts: { 0: { after: sequence(steps) }, 1: { after: sequence(steps, 'repeatCount="2000"') } },
  })
  // On the second slide the sequence repeats, so its last step takes nothing away and 5 stays.
  // Shape 7 is marked hidden and is missing from both.
  expect(slides.map(({ textContent }) => textContent)).toEqual(['six', 'fivesix'])
})

const tableFrame = (rows: string, flags = '', columns = 3) =>
  `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="4" name=""/></p:nvGraphicFramePr>${transform([50, 50, 300, 100], '', 'p:xfrm')}<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"><a:tbl><a:tblPr ${flags}><a:tableStyleId>{5c22544a-7ee6-4342-b048-85bdc9fd1c3a} </a:tableStyleId></a:tblPr><a:tblGrid>${'<a:gridCol w="952500"/>'.repeat(columns)}</a:tblGrid>${rows}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
const cell = (text: string, attributes = '', properties = '') =>
  `<a:tc ${attributes}><a:txBody><a:bodyPr/>${paragraph(text)}</a:txBody><a:tcPr>${properties}</a:tcPr></a:tc>`
const row = (...cells: string[]) => `<a:tr h="381000">${cells.join('')}</a:tr>`

test('a table’s style reaches the right rows, and merged cells are one', async () => {
  // A merged cell is written out in the file at every place that it covers, with `hMerge` or
  // `vMerge` on the places that only continue it.
  const rows = [
    row(cell('h1'), cell('h2'), cell('h3')),
    row(cell('big', 'gridSpan="2" rowSpan="2"'), cell('', 'hMerge="1" rowSpan="2"'), cell('a')),
    row(cell('', 'vMerge="1"'), cell('', 'vMerge="1" hMerge="1"'), cell('b', '', solid('00FF00'))),
    row(cell('c'), cell('d'), cell('clear', '', '<a:noFill/>')),
  ]
  const [slide] = await draw({ slides: [tableFrame(rows.join(''), 'firstRow="1" bandRow="1"')] })
  const find = (text: string) => textIn(slide, text).closest('td')!
  const look = (text: string) => [
    getComputedStyle(find(text)).backgroundColor,
    getComputedStyle(textIn(slide, text)).fontWeight,
  ]
  // Covered places get no cell in the page: `big` takes two columns and two rows, which leaves two
  // cells in the second row and one in the third.
  expect([...slide.querySelectorAll('tr')].map(({ cells }) => cells.length)).toEqual([3, 2, 1, 3])
  // In tens of pixels, so that borders don't matter: below one row of 40, two columns of 100 wide
  // and two rows of 40 high.
  expect(boxOf(find('big')).map(length => Math.round(length / 10))).toEqual([5, 9, 20, 8])
  expect(look('h1')).toEqual(['rgb(68, 114, 196)', '700'])
  expect(getComputedStyle(textIn(slide, 'h1')).color).toBe('rgb(255, 255, 255)')
  // A cell's own fill wins over the table's style, and so does an explicit lack of fill below.
  expect(look('b')[0]).toBe('rgb(0, 255, 0)')
  expect(look('clear')[0]).toBe('rgba(0, 0, 0, 0)')
  const [odd, even] = [look('a'), look('d')]
  expect(odd[1]).toBe('400')
  // The header's fill has to differ from both others. Those two may be equal or not, so the set
  // has two members or three.
  expect(new Set([look('h1')[0], odd[0], even[0]]).size).toBe(odd[0] === even[0] ? 2 : 3)
})

test('cells can be read upwards', async () => {
  const upwards = cell('up', '').replace('<a:tcPr>', '<a:tcPr vert="vert270">')
  const [slide] = await draw({ slides: [tableFrame(row(upwards, cell('a'), cell('b')).replace('381000', '1905000'))] })
  const range = document.createRange()
  // Single letters have no element, so a range is laid around one to find its place.
  const letterTop = (at: number) => {
    range.setStart(textIn(slide, 'up').firstChild!, at)
    range.setEnd(textIn(slide, 'up').firstChild!, at + 1)
    return range.getBoundingClientRect().top
  }
  // Read upwards, the second letter stands above the first.
  expect(letterTop(1)).toBeLessThan(letterTop(0))
  // It begins at the lower end of the cell, which is 200 pixels high.
  const [, top, , height] = boxOf(textIn(slide, 'up'))
  expect(top + height).toBeGreaterThan(230)
})

test('text that is too long for its columns grows downwards', async () => {
  const body = '<a:bodyPr numCol="2"/>'
  const [slide] = await draw({
    slides: [shape({ box: [0, 0, 300, 100], body, paragraphs: paragraph('A line of text').repeat(9) })],
  })
  // Nine lines don't fit into two columns of this height, and a browser would open further columns
  // to the right of the box. No line may begin beyond its text, which ends at 290.4.
  for (const line of slide.querySelectorAll('.slide-prgrph')) expect(boxOf(line)[0]).toBeLessThan(290)
})

/**
 * `atob` answers one character for each byte, so the character codes are the bytes.
 */
const png = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
  letter => letter.charCodeAt(0),
)

test('large bullets don’t move lines apart', async () => {
  const marks = ['<a:buNone/>', '<a:buChar char="•"/>', '<a:buBlip><a:blip r:embed="pic"/></a:buBlip>']
  const paragraphs = marks.map(mark => paragraph('a', `<a:pPr><a:buSzPct val="250000"/>${mark}</a:pPr>`)).join('')
  const box: [number, number, number, number] = [0, 0, 400, 400]
  const picture = { relationships: relationship('pic', 'image', '../media/a.png') }
  const [slide, turned] = await draw({
    slides: [shape({ box, paragraphs }), shape({ box, paragraphs, body: '<a:bodyPr vert="eaVert"/>' })],
    slideParts: { 0: picture, 1: picture },
    parts: { 'ppt/media/a.png': png },
  })
  // 1.2 times 24 pixels is 28.8, whether there is no bullet, a letter or a picture at 250 percent.
  expect([...slide.querySelectorAll('.slide-prgrph')].map(row => boxOf(row)[3])).toEqual([29, 29, 29])
  // 250 percent of 24 pixels: the picture does get its full size, though the line doesn't grow
  // with it.
  expect(boxOf(slide.querySelector('img')!)[3]).toBe(60)
  const [mark, row] = [turned.querySelector('img')!, turned.querySelector('.slide-prgrph:last-child')!].map(boxOf)
  // In vertical text the row's thickness runs sideways, so the middles are compared from left to
  // right.
  expect(Math.abs(mark[0] + mark[2] / 2 - row[0] - row[2] / 2)).toBeLessThan(2)
})

test('pictures are cropped, stretched and recoloured, and one that is missing leaves the slide whole', async () => {
  // Negative edges let the picture reach half the shape's width beyond both sides. For 80 pixels
  // that gives a start at -40 and a width of 160.
  const wide =
    '<a:blipFill><a:blip r:embed="pic"/><a:stretch><a:fillRect l="-50000" r="-50000"/></a:stretch></a:blipFill>'
  const shadow =
    '<a:effectLst><a:outerShdw dist="95250" rotWithShape="0"><a:srgbClr val="000000"/></a:outerShdw></a:effectLst>'
  const picture = (id: string, fill: string) =>
    `<p:pic><p:nvPicPr><p:cNvPr id="9" name="" descr="A &quot;dot&quot;"/></p:nvPicPr><p:blipFill><a:blip r:embed="${id}"><a:alphaModFix amt="50000"/></a:blip>${fill}</p:blipFill><p:spPr>${transform([100, 100, 200, 100], 'rot="5400000"')}${shadow}</p:spPr></p:pic>`
  const [slide] = await draw({
    slides: [
      picture('pic', '<a:srcRect l="25000" r="25000"/>') +
        picture('lost', '') +
        shape({ id: 3, box: [400, 0, 80, 40], properties: wide }) +
        shape({ box: [0, 0, 99, 50], text: 'Here' }),
    ],
    slideParts: {
      0: {
        relationships: relationship('pic', 'image', '../media/a.png') + relationship('lost', 'image', '../media/b.png'),
      },
    },
    parts: { 'ppt/media/a.png': png },
  })
  const [image, ...others] = slide.querySelectorAll('img')
  // The picture whose file isn't in the deck leaves no `img`. The shape's filling is an `image`
  // inside a drawing and isn't counted here.
  expect(others).toHaveLength(0)
  // Cropping a quarter at both sides makes the whole picture 400 wide behind a frame of 200. A
  // quarter turn around the frame's middle, 200, 150, makes that 100 wide and 400 high.
  expect(boxOf(image)).toEqual([150, -50, 100, 400])
  // A shadow to the right of the slide falls upwards in a frame that lies on its side.
  expect(getComputedStyle(image.closest('.block')!).filter).toBe('drop-shadow(rgb(0, 0, 0) 0px -10px 0px)')
  const filling = slide.querySelector('image')!
  expect(['x', 'width'].map(name => filling.getAttribute(name))).toEqual(['-40', '160'])
  expect([image.alt, getComputedStyle(image).opacity]).toEqual(['A "dot"', '0.5'])
  expect(textIn(slide, 'Here')).toBeDefined()
})

test('text that its author’s program has shrunk is shrunk until it fits here', async () => {
  // Nine lines of 28.8 pixels are 259 high, more than the box of 200 can hold.
  const lines = paragraph('A line of text').repeat(9)
  const box = (id: number, fit: string) =>
    shape({ id, box: [id * 200, 0, 180, 200], body: `<a:bodyPr>${fit}</a:bodyPr>`, paragraphs: lines })
  const [slide] = await draw({ slides: [box(0, '<a:normAutofit/>') + box(1, '')] })
  const sizes = [...slide.querySelectorAll('.content')].map(content =>
    Number.parseFloat(getComputedStyle(content.querySelector('.text-block')!).fontSize),
  )
  // Shrinking stops at 70 percent, 16.8 pixels. The second box has the same text but doesn't ask
  // to be fitted, so it keeps its 24.
  expect(sizes[0]).toBeGreaterThanOrEqual(24 * 0.7)
  expect(sizes[0]).toBeLessThan(24)
  expect(sizes[1]).toBe(24)
  // Index 8 is the last line of the first box. The box begins at the slide's top, so its height
  // can be compared with the line's lower edge.
  const [box200, last] = [slide.querySelector('.content')!, slide.querySelectorAll('.content .slide-prgrph')[8]]
  expect(boxOf(last)[1] + boxOf(last)[3]).toBeLessThanOrEqual(boxOf(box200)[3] + 10)
})

test('text that can’t fit at any size gets the smallest one at once, however long the page takes to lay it out', async () => {
  // The getter sits on the prototype, so this counts reads on any HTML element, and it has to be
  // in place before the deck is drawn.
  const measured = vi.spyOn(HTMLElement.prototype, 'offsetTop', 'get')
  const body = '<a:bodyPr><a:normAutofit/></a:bodyPr>'
  const [slide] = await draw({
    slides: [shape({ box: [0, 0, 180, 200], body, paragraphs: paragraph('A line of text').repeat(99) })],
  })
  // Even at this size 99 lines are about 2000 pixels high, so sizes in between needn't be tried.
  expect(Number.parseFloat(getComputedStyle(textIn(slide, 'A line of text')).fontSize)).toBeCloseTo(24 * 0.7)
  expect(measured).toHaveBeenCalledTimes(2) // The first and the last line, before it shrinks.
  measured.mockRestore()
})
