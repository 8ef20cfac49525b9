// Pictures, shapes, groups and diagrams of DrawingML.

import { lookup } from '../lookup'
import type { PageElement, PageNode } from '../model'
import { type Anchor, anchorCss } from './anchoring'
import { convertContent } from './blocks'
import { readChart } from './chart'
import { drawChart } from './chart-drawing'
import { cssColor, readDrawingColor } from './colors'
import { fromEmu, integer, px } from './measures'
import { chosenAlternative } from './runs'
import { type Box, drawShape, type ShapeLook, turnCss } from './shape'
import type { Story } from './story'
import { childOf, elementsOf, findElement, textOf, type XmlElement } from './xml'

type Tag = 'div' | 'span'

/**
 * A missing element or length counts as 0. Code that has to tell the two apart calls fromEmu
 * itself.
 */
const emuOf = (element: XmlElement | undefined, name: string) => fromEmu(element?.attributes[name]) ?? 0

const textIn = (element: XmlElement | undefined) => element && textOf(element).trim()

/** Newer files offer a place as a share of the page first, and then as a length. */
const findPosition = (anchor: XmlElement, name: string) => {
  // A wrapper may hold the position of the other axis, so each is asked for this name and the
  // first that has it is taken. The fallback is read because readPosition understands lengths and
  // alignments, not shares.
  const choices = elementsOf(anchor, 'mc:AlternateContent').map(choice => childOf(choice, 'mc:Fallback', name))
  return readPosition(childOf(anchor, name) ?? choices.find(Boolean))
}

const readPosition = (element: XmlElement | undefined) => ({
  from: element?.attributes.relativeFrom ?? 'column',
  align: textIn(childOf(element, 'wp:align')),
  offset: fromEmu(textIn(childOf(element, 'wp:posOffset'))) ?? 0,
})

const readAnchor = (element: XmlElement, width: number, height: number): Anchor => {
  // The kind of wrapping is told by which child element is present. Tight and through wrapping are
  // treated as square, and no known child means that text takes no notice of the object.
  const wraps = elementsOf(element).map(({ name }) => name)
  const distance = (side: string) => emuOf(element, `dist${side}`)
  return {
    width,
    height,
    horizontal: findPosition(element, 'wp:positionH'),
    vertical: findPosition(element, 'wp:positionV'),
    wrap: wraps.includes('wp:wrapTopAndBottom')
      ? 'topAndBottom'
      : wraps.some(name => /^wp:wrap(?:Square|Tight|Through)$/.test(name))
        ? 'square'
        : 'none',
    isBehind: /^(?:1|true)$/.test(element.attributes.behindDoc ?? ''),
    distance: { top: distance('T'), right: distance('R'), bottom: distance('B'), left: distance('L') },
  }
}

/** A size that follows the paper or the room between its margins. */
const shareOfPaper = (holder: XmlElement, axis: 'H' | 'V', { paper }: Story) => {
  const size = childOf(holder, `wp14:sizeRel${axis}`)
  const share = integer(textIn(childOf(size, axis === 'H' ? 'wp14:pctWidth' : 'wp14:pctHeight'))) ?? 0
  // Without a usable share the caller falls back to the size in `wp:extent`.
  if (share <= 0) return undefined
  const [whole, margins] =
    axis === 'H' ? [paper.width, paper.left + paper.right] : [paper.height, paper.top + paper.bottom]
  // Shares are in thousandths of a percent. On paper 800 wide with margins of 100 on both sides,
  // 50000 gives 400 of the page, or 300 of the room between the margins.
  return ((size?.attributes.relativeFrom === 'page' ? whole : whole - margins) * share) / 100_000
}

/** Converts a `w:drawing`. Anchored objects stand beside the text, others in it. */
export const convertDrawing = (
  drawing: XmlElement,
  story: Story,
): { node: PageNode; isAnchored: boolean } | undefined => {
  const holder = childOf(drawing, 'wp:anchor') ?? childOf(drawing, 'wp:inline')
  const extent = childOf(holder, 'wp:extent')
  const graphic = childOf(holder, 'a:graphic', 'a:graphicData')
  if (!holder || !graphic) return undefined
  const box: Box = {
    left: 0,
    top: 0,
    width: shareOfPaper(holder, 'H', story) ?? emuOf(extent, 'cx'),
    height: shareOfPaper(holder, 'V', story) ?? emuOf(extent, 'cy'),
  }
  // Within text that is already written as spans, an anchored object can't stand beside its
  // paragraph, so it is placed in the line like an inline one.
  const isAnchored = holder.name === 'wp:anchor' && story.paragraphTag === 'p'
  const place = isAnchored
    ? anchorCss(readAnchor(holder, box.width, box.height), story)
    : 'display:inline-block;position:relative;vertical-align:bottom;text-indent:0;'
  // An inline object ends up inside a paragraph, where HTML allows no block elements. Passing
  // "span" on makes tagFor and the text within shapes keep to that, at any depth.
  const inner: Story = isAnchored ? story : { ...story, paragraphTag: 'span' }
  const alt = childOf(holder, 'wp:docPr')?.attributes.descr ?? ''
  // The first object that could be converted stands for the drawing; without one the drawing is
  // left out.
  const node = elementsOf(graphic)
    .map(object => convertObject(object, box, place, alt, inner))
    .find(Boolean)
  return node && { node, isAnchored }
}

const tagFor = ({ paragraphTag }: Story): Tag => (paragraphTag === 'p' ? 'div' : 'span')

const convertObject = (
  object: XmlElement,
  box: Box,
  place: string,
  alt: string,
  story: Story,
): PageElement | undefined => {
  // Leads from an object's name to its converter. Groups come back here for their parts, with a
  // smaller box and a place of their own, so nesting needs no further code.
  switch (object.name) {
    case 'pic:pic':
      return convertPicture(object, box, place, alt, story)
    case 'wps:wsp':
    case 'dsp:sp':
      return convertShape(object, box, place, story)
    case 'wpg:wgp':
    case 'wpg:grpSp':
    case 'dsp:spTree':
    case 'dsp:grpSp':
    case 'wpc:wpc':
      return convertGroup(object, box, place, story)
    case 'c:chart':
      return convertChart(object, box, place, story)
    case 'dgm:relIds':
      return convertDiagram(object, box, place, story)
    case 'mc:AlternateContent': {
      // One box can hold one object, so the first element of the alternative is taken;
      // convertGroup takes all of them.
      const [first] = elementsOf(chosenAlternative(object))
      return first && convertObject(first, box, place, alt, story)
    }
    default:
      return undefined
  }
}

const readTurn = (transform: XmlElement | undefined) => {
  const { rot, flipH, flipV } = transform?.attributes ?? {}
  // Angles are in 60000ths of a degree: 5400000 is a quarter turn.
  return {
    rotation: (integer(rot) ?? 0) / 60_000,
    flipsX: /^(?:1|true)$/.test(flipH ?? ''),
    flipsY: /^(?:1|true)$/.test(flipV ?? ''),
  }
}

const sourceOf = (fill: XmlElement | undefined, { context, part }: Story) => {
  const { 'r:embed': embedded, 'r:link': linked } = childOf(fill, 'a:blip')?.attributes ?? {}
  // Relationship ids count within one part, so the part has to go along with the id. The embedded
  // picture is preferred, and the linked one is tried when that yields nothing.
  return (
    (embedded && context.pictures.add(part, embedded)) || (linked && context.pictures.add(part, linked)) || undefined
  )
}

/** An image element for a picture of the package or, where that is allowed, of the web. */
export const imageElement = (source: { id?: number; url?: string }, alt: string, style: string): PageElement => ({
  tag: 'img',
  attributes: { alt, style, ...(source.url !== undefined && { src: source.url }) },
  ...(source.id !== undefined && { picture: source.id }),
})

const convertPicture = (picture: XmlElement, box: Box, place: string, alt: string, story: Story): PageElement => {
  const fill = childOf(picture, 'pic:blipFill') ?? childOf(picture, 'a:blipFill')
  const properties = childOf(picture, 'pic:spPr')
  const source = sourceOf(fill, story)
  const size = `width:${px(box.width)};height:${px(box.height)};`
  const turn = turnCss(readTurn(childOf(properties, 'a:xfrm')))
  const line = readLine(properties, undefined, story)
  const border = line ? `box-sizing:border-box;border:${px(line.width)} solid ${line.color};` : ''
  // A picture that can't be had leaves an empty box of its size, so the layout around it holds,
  // with the description as its title.
  if (!source) return { tag: tagFor(story), attributes: { style: place + size, title: alt }, children: [] }
  const crop = childOf(fill, 'a:srcRect')?.attributes ?? {}
  // Crops are in 100000ths of the picture's side. Negative ones count as 0, and the upper bound
  // keeps a single side from taking everything.
  const cut = (side: string) => Math.max(0, Math.min(0.99, (integer(crop[side]) ?? 0) / 100_000))
  const [left, top, right, bottom] = [cut('l'), cut('t'), cut('r'), cut('b')]
  // Without a crop, or where opposite sides would leave nothing, the whole picture is shown. This
  // also keeps the divisions below from reaching 0.
  if (!(left + top + right + bottom) || left + right >= 1 || top + bottom >= 1) {
    return imageElement(source, alt, place + size + turn + border)
  }
  // The box shows what is left after cropping, so the full picture must be larger. With a box 300
  // wide and a quarter cut on the left, the picture is 300 / 0.75 = 400 wide and moved by -100,
  // and the frame hides what sticks out.
  const width = box.width / (1 - left - right)
  const height = box.height / (1 - top - bottom)
  const inner = `position:absolute;left:${px(-left * width)};top:${px(-top * height)};width:${px(width)};height:${px(height)};max-width:none;`
  return {
    tag: tagFor(story),
    attributes: { style: `${place + size + turn + border}overflow:hidden;` },
    children: [imageElement(source, alt, inner)],
  }
}

const fillNames = ['a:noFill', 'a:solidFill', 'a:gradFill', 'a:pattFill', 'a:blipFill']

/**
 * The shape's own fill comes before the one its style refers to, where index 0 means none. `style`
 * is the element that holds the style, which is the shape itself.
 */
const readFill = (properties: XmlElement | undefined, style: XmlElement | undefined, { context }: Story) => {
  const { color } = context.theme
  const fill = elementsOf(properties).find(({ name }) => fillNames.includes(name))
  if (!fill) {
    const reference = childOf(style, 'wps:style', 'a:fillRef') ?? childOf(style, 'dsp:style', 'a:fillRef')
    const given = reference && reference.attributes.idx !== '0' && readDrawingColor(reference, color)
    return given ? cssColor(given) : undefined
  }
  if (fill.name === 'a:solidFill') {
    const solid = readDrawingColor(fill, color)
    return solid && cssColor(solid)
  }
  if (fill.name === 'a:pattFill') {
    // A pattern is reduced to its background colour.
    const back = readDrawingColor(childOf(fill, 'a:bgClr'), color)
    return back && cssColor(back)
  }
  // Fills without colour stops, `a:noFill` and `a:blipFill` among them, also get here; they find
  // no stops and so come out as undefined on purpose of the next check.
  const stops = elementsOf(childOf(fill, 'a:gsLst'), 'a:gs').flatMap(stop => {
    const value = readDrawingColor(stop, color)
    return value ? [{ at: (integer(stop.attributes.pos) ?? 0) / 1000, css: cssColor(value) }] : []
  })
  // A CSS gradient needs two stops, so a single one becomes a plain colour.
  if (stops.length < 2) return stops[0]?.css
  // DrawingML counts from left to right, CSS from bottom to top, hence the 90 degrees. An angle of
  // 5400000 is 90 and becomes 180deg, from top to bottom.
  const angle = (integer(childOf(fill, 'a:lin')?.attributes.ang) ?? 0) / 60_000 + 90
  // CSS would push a stop that comes too early up to the one before it, so they are put in order.
  const ordered = stops.sort((one, two) => one.at - two.at).map(({ at, css }) => `${css} ${at}%`)
  return `linear-gradient(${angle}deg,${ordered.join(',')})`
}

const readLine = (
  properties: XmlElement | undefined,
  style: XmlElement | undefined,
  { context }: Story,
): ShapeLook['line'] => {
  const line = childOf(properties, 'a:ln')
  const reference = childOf(style, 'wps:style', 'a:lnRef') ?? childOf(style, 'dsp:style', 'a:lnRef')
  // An explicit "no line" has to be seen before the style is asked, or the style's line would come
  // back.
  if (childOf(line, 'a:noFill')) return undefined
  const own = readDrawingColor(childOf(line, 'a:solidFill'), context.theme.color)
  const given = reference && reference.attributes.idx !== '0' && readDrawingColor(reference, context.theme.color)
  const color = own ?? given
  if (!color) return undefined
  const dash = childOf(line, 'a:prstDash')?.attributes.val
  // A line with a colour but no width is 1 wide.
  const width = fromEmu(line?.attributes.w) ?? 1
  // Names with "dot" in them, such as "sysDot" or "dashDot", get short strokes, other dashes long
  // ones.
  return { color: cssColor(color), width, ...(dash && dash !== 'solid' && { dash: /dot/i.test(dash) ? '2 3' : '6 4' }) }
}

/** The first path of an outline of the shape's own; arcs become lines to their ends' neighbourhood. */
const readPath = (geometry: XmlElement | undefined): Pick<ShapeLook, 'path' | 'pathSize'> => {
  const paths = elementsOf(childOf(geometry, 'a:pathLst'), 'a:path')
  const [first] = paths
  const size = (name: string) => Number(first?.attributes[name]) || 0
  // An outline can't be fitted to the box without its own width and height. Nothing is returned
  // then, and the shape keeps its preset.
  if (!first || !size('w') || !size('h')) return {}
  const letters = lookup<string>({
    'a:moveTo': 'M',
    'a:lnTo': 'L',
    'a:cubicBezTo': 'C',
    'a:quadBezTo': 'Q',
    'a:close': 'Z',
  })
  // A move to 0 0, a line to 100 50 and a close give "M0 0L100 50Z". Steps that have no letter in
  // the table, `a:arcTo` for one, are passed over, and the next step goes on from the last point.
  const path = elementsOf(first)
    .filter(({ name }) => letters[name])
    .map(
      step =>
        letters[step.name] +
        elementsOf(step, 'a:pt')
          .map(({ attributes }) => `${Number(attributes.x) || 0} ${Number(attributes.y) || 0}`)
          .join(' '),
    )
    .join('')
  return path ? { path, pathSize: [size('w'), size('h')] } : {}
}

/**
 * Top has no entry because text starts there anyway.
 */
const verticalAligns = lookup<string>({ ctr: 'center', b: 'flex-end' })

const convertShape = (shape: XmlElement, box: Box, place: string, story: Story): PageElement => {
  const properties = childOf(shape, 'wps:spPr') ?? childOf(shape, 'dsp:spPr')
  // Turn and flips travel with the box, so drawShape gets them together with the size.
  const turned: Box = { ...box, ...readTurn(childOf(properties, 'a:xfrm')) }
  const look: ShapeLook = {
    preset: childOf(properties, 'a:prstGeom')?.attributes.prst ?? 'rect',
    fill: readFill(properties, shape, story),
    line: readLine(properties, shape, story),
    ...readPath(childOf(properties, 'a:custGeom')),
  }
  const body = childOf(shape, 'wps:bodyPr') ?? childOf(shape, 'dsp:txBody', 'a:bodyPr')
  // Text keeps 4.8 above and below and 9.6 at the sides where the file says nothing; an inset
  // given as 0 is kept. The list follows the CSS order of top, right, bottom, left.
  const inset = (name: string, fallback: number) => px(fromEmu(body?.attributes[name]) ?? fallback)
  const padding = [inset('tIns', 4.8), inset('rIns', 9.6), inset('bIns', 4.8), inset('lIns', 9.6)].join(' ')
  const content = textOfShape(shape, story)
  const align = verticalAligns[body?.attributes.anchor ?? '']
  const isVertical = /^(?:vert|eaVert|vert270)$/.test(body?.attributes.vert ?? '')
  const css = `padding:${padding};box-sizing:border-box;${isVertical ? 'writing-mode:vertical-rl;' : ''}`
  // Flex is needed just to move text down, so shapes without text or alignment do without it. The
  // declaration is appended to the place and overrides the `display` in there, which is why an
  // inline place must get the inline kind.
  const display =
    content.length && align
      ? `display:${place.startsWith('display:inline') ? 'inline-flex' : 'flex'};flex-direction:column;justify-content:${align};`
      : ''
  return drawShape(tagFor(story), turned, look, place + display, content, css)
}

const textOfShape = (shape: XmlElement, story: Story): PageNode[] => {
  const boxed = childOf(shape, 'wps:txbx', 'w:txbxContent')
  const reference = childOf(shape, 'wps:style', 'a:fontRef')
  const color = reference && readDrawingColor(reference, story.context.theme.color)?.color
  // The colour from the shape's style is handed down as a starting point for the runs. The box
  // gets a list of fields of its own, so that those inside don't mix with those of the text around
  // it.
  if (boxed) return convertContent(boxed, { run: color ? { color } : {}, paragraph: {} }, { ...story, fields: [] })
  return elementsOf(childOf(shape, 'dsp:txBody'), 'a:p').map(paragraph => convertDiagramText(paragraph, story))
}

/** Text of diagrams is written in DrawingML's own words. */
const convertDiagramText = (paragraph: XmlElement, { context }: Story): PageElement => {
  const runs = elementsOf(paragraph).filter(({ name }) => name === 'a:r' || name === 'a:fld')
  // Size and colour of the first run hold for the whole paragraph. Sizes are in hundredths of a
  // point, and 75 of them make a pixel: 1200 is 12 points, or 16 pixels.
  const size = integer(childOf(runs[0], 'a:rPr')?.attributes.sz) ?? 1200
  const color = readDrawingColor(childOf(runs[0], 'a:rPr', 'a:solidFill'), context.theme.color)
  const css = `display:block;margin:0;text-align:center;font-size:${px(size / 75)};${color ? `color:${cssColor(color)};` : ''}`
  return {
    tag: 'span',
    attributes: { style: css },
    children: [runs.map(run => textOf(childOf(run, 'a:t') ?? run)).join('')],
  }
}

/**
 * Other children, such as the group's own properties, draw nothing.
 */
const groupParts = /^(?:wps:wsp|wpg:grpSp|wpg:wgp|pic:pic|dsp:sp|dsp:grpSp|mc:AlternateContent)$/

/** Objects of a group stand in coordinates of its own, which are stretched over its box. */
const convertGroup = (group: XmlElement, box: Box, place: string, story: Story): PageElement => {
  const transform = childOf(childOf(group, 'wpg:grpSpPr') ?? childOf(group, 'dsp:grpSpPr'), 'a:xfrm')
  const inner = childOf(transform, 'a:chExt')
  const origin = childOf(transform, 'a:chOff')
  // A group 200 wide whose inner extent is 400 has a scale of 0.5, and a part at 150 with an
  // origin of 50 lands at (150 - 50) * 0.5 = 50. Without an inner extent the scale is 1, and the
  // final 1 avoids dividing by 0 when the box has no width either.
  const scaleX = box.width / (emuOf(inner, 'cx') || box.width || 1)
  const scaleY = box.height / (emuOf(inner, 'cy') || box.height || 1)
  // The function has a name so that it can call itself for alternatives, whose elements then join
  // the list as if they stood in the group directly.
  const children = elementsOf(group).flatMap(function convert(object): PageElement[] {
    if (!groupParts.test(object.name)) return []
    if (object.name === 'mc:AlternateContent') return elementsOf(chosenAlternative(object)).flatMap(convert)
    // Parts keep their place in `spPr` or `grpSpPr`, under a prefix that depends on the kind of
    // part.
    const properties = elementsOf(object).find(({ name }) => /:(?:spPr|grpSpPr)$/.test(name))
    const own = childOf(properties, 'a:xfrm')
    const offset = childOf(own, 'a:off')
    const part: Box = {
      left: (emuOf(offset, 'x') - emuOf(origin, 'x')) * scaleX,
      top: (emuOf(offset, 'y') - emuOf(origin, 'y')) * scaleY,
      width: emuOf(childOf(own, 'a:ext'), 'cx') * scaleX,
      height: emuOf(childOf(own, 'a:ext'), 'cy') * scaleY,
    }
    // Places count from the corner of the group. For a nested group the scaled box is the starting
    // point again, so the scales multiply.
    const css = `position:absolute;left:${px(part.left)};top:${px(part.top)};`
    return [convertObject(object, part, css, '', story)].filter((node): node is PageElement => node !== undefined)
  })
  // The group's turn is set on the element around the parts, which therefore turn together.
  const size = `width:${px(box.width)};height:${px(box.height)};${turnCss(readTurn(transform))}`
  return { tag: tagFor(story), attributes: { style: place + size }, children }
}

const convertChart = (reference: XmlElement, box: Box, place: string, story: Story): PageElement | undefined => {
  const { parts, theme } = story.context
  const target = parts.relationships(story.part).get(reference.attributes['r:id'] ?? '')?.target
  const root = target === undefined ? undefined : parts.xml(target)
  // No frame is drawn for a chart that can't be found; convertDrawing then has no node for it.
  if (!root) return undefined
  // The six accent colours are used in turn, so a seventh series starts again with the first. Grey
  // stands in for a colour that the theme lacks.
  const accent = (at: number) => `#${theme.color(`accent${(at % 6) + 1}`) ?? '7F7F7F'}`
  const drawing = drawChart(readChart(root, theme.color), box.width, box.height, accent)
  return {
    tag: tagFor(story),
    attributes: { style: `${place}width:${px(box.width)};height:${px(box.height)};` },
    children: [drawing],
  }
}

/** Diagrams keep a drawing of themselves as they last looked, which their data names. */
const convertDiagram = (diagram: XmlElement, box: Box, place: string, story: Story): PageElement | undefined => {
  const { parts } = story.context
  const named = parts.relationships(story.part)
  const data = named.get(diagram.attributes['r:dm'] ?? '')
  // Two steps lead to the drawing: `r:dm` names the data, and an extension in the data names the
  // drawing. That second id is looked up among the relationships of the part that holds the text,
  // not those of the data.
  const reference = findElement(data && parts.xml(data.target), 'dsp:dataModelExt')?.attributes.relId
  const part = named.get(reference ?? '')?.target
  const tree = part === undefined ? undefined : findElement(parts.xml(part), 'dsp:spTree')
  // From here on the drawing is the current part, so picture ids inside it are looked up in its
  // own relationships. A diagram without a saved drawing gives nothing.
  return tree && convertGroup(tree, box, place, { ...story, part: part! })
}
