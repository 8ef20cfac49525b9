/*
 * Checks `compositeTextFrames` on a small diagram put together from strings: one drawn shape, the
 * data model and the layout definition. The helpers' defaults yield a moved text frame, and the
 * cases vary a piece of them to see the frame change or vanish. `frameOf` reduces the result for
 * shape "p1" to four numbers.
 */
import { expect, test } from 'vitest'
import { compositeTextFrames } from './diagram-text'
import { childOf, elementsOf, parseXml } from './xml'

const diagram = 'xmlns:dgm="http://schemas.openxmlformats.org/drawingml/2006/diagram"'
const drawing = 'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"'
/**
 * `transform` replaces just the opening tag, so it has to open an `a:xfrm`. The source prefix is
 * `d`, yet shapes are looked up as `p:sp`: the lookup relies on the namespace, not the prefix.
 */
const shapes = (transform = '<a:xfrm>') =>
  elementsOf(
    parseXml(
      `<d:spTree xmlns:d="http://schemas.microsoft.com/office/drawing/2008/diagram" ${drawing}><d:sp modelId="p1"><d:spPr>${transform}<a:off x="100" y="200"/><a:ext cx="1000000" cy="500000"/></a:xfrm></d:spPr></d:sp></d:spTree>`,
    ),
    'p:sp',
  )

/**
 * Left and width refer to the whole's width, top and height to its height.
 */
const constraint = (name: string, side: string, fact: number) =>
  `<dgm:constr type="${side}" for="ch" forName="${name}" refType="${'wl'.includes(side) ? 'w' : 'h'}" fact="${fact}"/>`
const sides = (name: string, facts: number[]) =>
  ['l', 't', 'w', 'h'].map((side, index) => constraint(name, side, facts[index])).join('')
/**
 * The shape fills the upper left quarter of the whole; the text covers the lower half of that
 * shape.
 */
const usual = sides('box', [0, 0, 0.5, 0.5]) + sides('text', [0, 0.25, 0.5, 0.25])

const layout = (constraints: string, algorithm = 'composite') =>
  parseXml(
    `<dgm:layoutDef ${diagram}><dgm:layoutNode><dgm:alg type="${algorithm}"/>${constraints}<dgm:layoutNode name="box"/><dgm:layoutNode name="text" moveWith="box"><dgm:alg type="tx"/><dgm:shape type="rect" hideGeom="1"/></dgm:layoutNode></dgm:layoutNode></dgm:layoutDef>`,
  )
const list = (constraints: string) => `<dgm:constrLst>${constraints}</dgm:constrLst>`

const point = (id: string, type: string, name = '') =>
  `<dgm:pt modelId="${id}" type="${type}"><dgm:prSet presName="${name}"/></dgm:pt>`
/**
 * Connections without a type make n1 and n2 top-level texts, so the count is 2. Both p1 and p2
 * present n1, which ties the text part to the drawn shape.
 */
const data = (more = '') =>
  parseXml(
    `<dgm:dataModel ${diagram}><dgm:ptLst>${point('doc', 'doc')}${point('n1', 'node')}${point('n2', 'node')}${point('p1', 'pres', 'box')}${point('p2', 'pres', 'text')}${more}</dgm:ptLst><dgm:cxnLst><dgm:cxn srcId="doc" destId="n1"/><dgm:cxn srcId="doc" destId="n2"/><dgm:cxn type="presOf" srcId="n1" destId="p1"/><dgm:cxn type="presOf" srcId="n1" destId="p2"/></dgm:cxnLst></dgm:dataModel>`,
  )

const frameOf = (...[drawn, model, definition]: Parameters<typeof compositeTextFrames>) => {
  const frame = compositeTextFrames(drawn, model, definition).get('p1')
  return (
    frame &&
    [childOf(frame, 'a:off')!.attributes, childOf(frame, 'a:ext')!.attributes].flatMap(Object.values).map(Number)
  )
}

test('a text goes where the layout puts it over its shape', () => {
  // The whole is 1,000,000 / 0.5 = 2,000,000 wide and 500,000 / 0.5 = 1,000,000 high. The text
  // thus starts at 200 + 0.25 × 1,000,000 = 250,200 and is 250,000 high.
  expect(frameOf(shapes(), data(), layout(list(usual)))).toEqual([100, 250_200, 1_000_000, 250_000])
})

test('the layout chooses by the number of texts', () => {
  // The else branch lets the text fill the shape, so the result shows which branch was taken.
  const choose = (test: string) =>
    `<dgm:choose><dgm:if ${test}>${list(usual)}</dgm:if><dgm:else>${list(sides('box', [0, 0, 1, 1]) + sides('text', [0, 0, 1, 1]))}</dgm:else></dgm:choose>`
  const count = 'func="cnt" axis="ch" ptType="node" op="gte"'
  expect(frameOf(shapes(), data(), layout(choose(`${count} val="2"`)))).toEqual([100, 250_200, 1_000_000, 250_000])
  expect(frameOf(shapes(), data(), layout(choose(`${count} val="3"`)))).toEqual([100, 200, 1_000_000, 500_000])
  // A condition other than a count of texts drops the whole choice, the else branch included, and
  // leaves no constraints to measure with.
  expect(frameOf(shapes(), data(), layout(choose('func="maxDepth" axis="ch" op="gte" val="2"')))).toBeUndefined()
})

// Each row breaks one condition. The repeated side has the same value as the first and still
// counts as unknown; 10,000 extra points come on top of the usual five and so pass the limit.
test.each([
  ['another kind of layout', shapes(), data(), layout(list(usual), 'lin')],
  ['two roots', shapes(), data(point('doc2', 'doc')), layout(list(usual))],
  ['a turned shape', shapes('<a:xfrm rot="5400000">'), data(), layout(list(usual))],
  ['a side that is set twice', shapes(), data(), layout(list(usual + constraint('box', 'w', 0.5)))],
  ['too many points', shapes(), data('<dgm:pt/>'.repeat(10_000)), layout(list(usual))],
  ['nothing but a drawing', shapes(), undefined, undefined],
])('%s leaves texts where they are', (_what, drawn, model, definition) => {
  expect(frameOf(drawn, model, definition)).toBeUndefined()
})
