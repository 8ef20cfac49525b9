// Shapes of DrawingML with the text in them.

import { customGeometry } from '../../codecs/drawing/shape-geometry'
import { lookup } from '../lookup'
import type { PageElement, PageNode } from '../model'
import { convertContent } from './blocks'
import { type Color, cssColor, fillInDark, readDrawingColor } from './colors'
import { fromEmu, integer, px } from './measures'
import { type Box, drawShape, lookOnPage, presetOutlines, type ShapeLook } from './shape'
import { readFill, readLine, readTurn } from './shape-look'
import { boxTag, type Story } from './story'
import { childOf, elementsOf, textOf, type XmlElement } from './xml'

/**
 * Converts a shape together with its text: outline, fill and line are read, adapted to the page by
 * lookOnPage and passed to drawShape with the content. The look has to be settled before the text,
 * which takes the fill as its background. Text boxes go through convertContent like other text of
 * the document, while the text of diagrams is put into simple centred lines.
 */
const verticalAligns = lookup<string>({ ctr: 'center', b: 'flex-end' })

export const convertShape = (shape: XmlElement, box: Box, place: string, story: Story): PageElement => {
  const properties = childOf(shape, 'wps:spPr') ?? childOf(shape, 'dsp:spPr')
  // Only the drawing gets the turn; the outlines are worked out from the box as it was passed in.
  const turned: Box = { ...box, ...readTurn(childOf(properties, 'a:xfrm')) }
  const own = childOf(properties, 'a:custGeom')
  const known = childOf(properties, 'a:prstGeom')
  const preset = known?.attributes.prst ?? 'rect'
  const written: ShapeLook = {
    preset,
    outlines: own
      ? customGeometry(own, box.width, box.height).outlines
      : presetOutlines(preset, box, story.context, known),
    fill: readFill(properties, shape, story),
    line: readLine(properties, shape, story),
  }
  const look = lookOnPage(written, place, story)
  const body = childOf(shape, 'wps:bodyPr') ?? childOf(shape, 'dsp:txBody', 'a:bodyPr')
  // The fallbacks are 0.05 inch above and below and 0.1 inch at the sides, at 96 px to the inch.
  const inset = (name: string, fallback: number) => px(fromEmu(body?.attributes[name]) ?? fallback)
  const padding = [inset('tIns', 4.8), inset('rIns', 9.6), inset('bIns', 4.8), inset('lIns', 9.6)].join(' ')
  const content = textOfShape(shape, fillInDark(look.fill, story.context), story)
  const align = verticalAligns[body?.attributes.anchor ?? '']
  const isVertical = /^(?:vert|eaVert|vert270)$/.test(body?.attributes.vert ?? '')
  const css = `padding:${padding};box-sizing:border-box;${isVertical ? 'writing-mode:vertical-rl;' : ''}`
  // Text at the top needs no flex box. An inline place needs inline-flex, as this later `display`
  // overrides the one in `place`.
  const display =
    content.length && align
      ? `display:${place.startsWith('display:inline') ? 'inline-flex' : 'flex'};flex-direction:column;justify-content:${align};`
      : ''
  return drawShape(boxTag(story), turned, look, place + display, content, css)
}

const textOfShape = (shape: XmlElement, background: Color | undefined, story: Story): PageNode[] => {
  const boxed = childOf(shape, 'wps:txbx', 'w:txbxContent')
  const reference = childOf(shape, 'wps:style', 'a:fontRef')
  const color = reference && readDrawingColor(reference, story.context.theme.color)?.color
  const surroundings = { run: color ? { color } : {}, paragraph: {}, background }
  // The copy starts with no open fields, so a field that begins or ends in the box leaves the list
  // of the text around it alone.
  if (boxed) return convertContent(boxed, surroundings, { ...story, fields: [] })
  return elementsOf(childOf(shape, 'dsp:txBody'), 'a:p').map(paragraph => convertDiagramText(paragraph, story))
}

/** Text of diagrams is written in DrawingML's own words. */
const convertDiagramText = (paragraph: XmlElement, { context }: Story): PageElement => {
  const runs = elementsOf(paragraph).filter(({ name }) => name === 'a:r' || name === 'a:fld')
  // The size is in hundredths of a point: 1200 is 12 points, and 1200 / 75 gives 16 px. The first
  // run decides size and colour for the whole paragraph, as the runs are joined into one string.
  const size = integer(childOf(runs[0], 'a:rPr')?.attributes.sz) ?? 1200
  const color = readDrawingColor(childOf(runs[0], 'a:rPr', 'a:solidFill'), context.theme.color)
  const css = `display:block;margin:0;text-align:center;font-size:${px(size / 75)};${color ? `color:${cssColor(color)};` : ''}`
  return {
    tag: 'span',
    attributes: { style: css },
    children: [runs.map(run => textOf(childOf(run, 'a:t') ?? run)).join('')],
  }
}
