/*
 * Checks in a live page what needs a web view: fonts measured on a canvas, the platform's own XML
 * parser, the SVG decoded as an image, and the place of laid-out words on screen. The first test
 * calls the measurers directly, and the others hand a model to renderSlide and examine its html.
 * The XML and picture tests share one text and a model of two shapes, while the two position tests
 * build their own and take their element out of the body again.
 */
import { expect, test } from 'vitest'
import type { PptTextFrame } from '../model/types'
import { colouredShape, makeModel } from '../test-model'
import { createCanvasTextMeasurer, createLineMeasurer } from './measure'
import { renderSlide, type SlideRenderOptions } from './svg'
import { frame } from './test-text'

test('text is measured in its font and style, once', () => {
  const measurer = createCanvasTextMeasurer()!
  // The family holds a quote and a backslash. A canvas ignores a font string that it can't parse
  // and keeps its former font, so without escaping the doubled size below would change nothing.
  const width = (text: string, style = {}) =>
    measurer.measure(text, { fontFamily: 'a"b\\', fontSize: 20, ...style }).width
  expect(width('MMMM')).toBeGreaterThan(width('iiii') * 1.5)
  expect(width('ab', { fontSize: 40 })).toBeCloseTo(width('ab') * 2, 0)
  // Spacing follows the last letter too: 3 letters × 2 pixels = 6.
  expect(width('abc', { letterSpacing: 2 })).toBeCloseTo(width('abc') + 6)
  const empty = measurer.measure('', { fontSize: 20 })
  expect(empty.width).toBe(0)
  expect(empty.ascent).toBeGreaterThan(10)
  // `toBe` compares identity, so an equal request must return the stored object and not a fresh
  // measurement.
  expect(measurer.measure('', { fontSize: 20 })).toBe(empty)
  // Lines keep their distance with any font.
  expect(createLineMeasurer()!.measure('x', { fontSize: 20 }).lineHeight).toBe(24)
})

const text = frame('Plain — "a" <b>\rשלום 你好', {
  run: { underline: true, shadow: true, hyperlink: 'https://example.com/' },
  paragraph: { bullet: { text: '•' }, marginLeft: 20, indent: -20, alignment: 'distributed' },
})
const model = makeModel({
  shapes: [
    { ...colouredShape(1, '#ff0000', { x: 0, y: 0, width: 400, height: 540 }), text },
    {
      ...colouredShape(2, '#0000ff', { x: 400, y: 0, width: 560, height: 540 }),
      text: { ...text, direction: 'vertical' },
    },
  ],
})

test.each<[string, SlideRenderOptions]>([
  ['SVG text', { textOutput: 'svg' }],
  ['measured HTML', { textLayout: 'measured' }],
  ['flowing HTML', { textLayout: 'browser' }],
])('a slide with %s is sound XML that holds its words', (_, options) => {
  const page = new DOMParser().parseFromString(renderSlide(model, 0, options).html, 'image/svg+xml')
  // DOMParser doesn't throw on bad XML but puts a `parsererror` element into the document.
  expect(page.querySelector('parsererror')).toBeNull()
  // Bullets and shadows are not read out.
  for (const hidden of page.querySelectorAll('[aria-hidden]')) hidden.remove()
  const words = page.documentElement.textContent!.replace(/\s/g, '')
  expect(words.match(/Plain—"a"<b>/g)).toHaveLength(2)
  expect(words).toContain('你好')
})

// A canvas that an image has tainted throws at `getImageData`, so reading the pixels is itself
// part of the test.
test('a slide becomes a picture whose pixels may be read', async () => {
  const { html } = renderSlide(model, 0, { textOutput: 'svg' })
  const image = new Image()
  image.src = URL.createObjectURL(new Blob([html], { type: 'image/svg+xml' }))
  await image.decode()
  URL.revokeObjectURL(image.src)
  const context = Object.assign(document.createElement('canvas'), { width: 960, height: 540 }).getContext('2d')!
  context.drawImage(image, 0, 0)
  // At y = 500 the first shape's lines, which start at the top, are far away, and x = 420 is far
  // from the vertical columns, which start at the right.
  const colourAt = (x: number) => [...context.getImageData(x, 500, 1, 1).data]
  expect([colourAt(200), colourAt(420)]).toEqual([
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ])
})

test.each(['measured', 'browser'])('%s text shows where it reaches out of its frame', textLayout => {
  // Three lines of 24 pixels end at the box's bottom, 60 + 20 = 80, so they start at 8, 32 and 56,
  // the first two above the box. The probes at 12, 42 and 68 hit one line each.
  const title = frame('first\rsecond\rthird', { verticalAlignment: 'bottom' })
  const box = { x: 0, y: 60, width: 300, height: 20 }
  const model = makeModel({ shapes: [{ ...colouredShape(1, '#ffffff', box), text: title }] })
  const page = document.createElement('div')
  page.style.cssText = 'position:fixed;left:0;top:0;width:960px'
  page.innerHTML = renderSlide(model, 0, { textLayout }).html
  document.body.append(page)
  // Lines keep the same distance, whoever breaks them.
  expect([12, 42, 68].map(y => document.elementFromPoint(10, y)?.textContent)).toEqual(['first', 'second', 'third'])
  page.remove()
})

test.each<Partial<PptTextFrame>>([
  { verticalAlignment: 'middle' },
  { verticalAlignment: 'bottom', direction: 'vertical' },
])('lines that the web view breaks stand where measured ones do: %j', more => {
  // The word has an empty line on either side. Losing the last one would move it by 12 pixels when
  // centred and by 24 at the bottom, both beyond the 5 allowed.
  const model = makeModel({ shapes: [{ ...colouredShape(1, '#ffffff'), text: frame('\nword\n', more) }] })
  const placeOf = (options: SlideRenderOptions) => {
    const page = document.createElement('div')
    page.innerHTML = renderSlide(model, 0, options).html
    document.body.append(page)
    const word = [...page.querySelectorAll('text, span')].find(({ textContent }) => textContent === 'word')!
    const { x, y } = word.getBoundingClientRect()
    // The place is read first, since a detached element measures as zero.
    page.remove()
    return { x, y }
  }
  const [flowing, measured] = [placeOf({ textLayout: 'browser' }), placeOf({ textOutput: 'svg' })]
  expect(Math.hypot(flowing.x - measured.x, flowing.y - measured.y)).toBeLessThan(5)
})
