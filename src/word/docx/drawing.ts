// Objects of DrawingML in a text: pictures, shapes, charts, and groups and diagrams of these.

import type { PageElement, PageNode } from '../model'
import { type Anchor, anchorCss } from './anchoring'
import { readChart } from './chart'
import { drawChart } from './chart-drawing'
import { fromEmu, integer, px } from './measures'
import { convertPicture } from './picture-element'
import { chosenAlternative } from './reviewing'
import { type Box, turnCss } from './shape'
import { readTurn } from './shape-look'
import { boxTag, type Story } from './story'
import { convertShape } from './text-box'
import { childOf, elementsOf, findElement, textOf, type XmlElement } from './xml'

/**
 * A missing element or attribute counts as 0, so callers need no check of their own; those for
 * whom 0 is no use put `||` behind it.
 */
const emuOf = (element: XmlElement | undefined, name: string) => fromEmu(element?.attributes[name]) ?? 0

const textIn = (element: XmlElement | undefined) => element && textOf(element).trim()

/** Newer files offer a place as a share of the page first, and then as a length. */
const findPosition = (anchor: XmlElement, name: string) => {
  // The two axes can sit in separate alternatives, so the first one whose fallback holds `name` is
  // taken. Only the fallback is read, because `readPosition` knows alignments and lengths but no
  // shares. A direct child goes before both.
  const choices = elementsOf(anchor, 'mc:AlternateContent').map(choice => childOf(choice, 'mc:Fallback', name))
  return readPosition(childOf(anchor, name) ?? choices.find(Boolean))
}

/**
 * An absent position gives offset 0 from the column, with no alignment.
 */
const readPosition = (element: XmlElement | undefined) => ({
  from: element?.attributes.relativeFrom ?? 'column',
  align: textIn(childOf(element, 'wp:align')),
  offset: fromEmu(textIn(childOf(element, 'wp:posOffset'))) ?? 0,
})

const readAnchor = (element: XmlElement, width: number, height: number): Anchor => {
  // Tight and through wrapping are treated like square; an anchor with no wrap element, or with
  // one not named here, gets 'none'.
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
  // Undefined, not 0, lets `convertDrawing` fall back to the fixed extent through `??`.
  if (share <= 0) return undefined
  const [whole, margins] =
    axis === 'H' ? [paper.width, paper.left + paper.right] : [paper.height, paper.top + paper.bottom]
  // Shares are thousandths of a percent: 50000 on paper 600 wide with margins of 50 each gives
  // 250, or 300 when it is relative to the page. Every base other than 'page' is taken as the room
  // between the margins.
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
  // An anchor counts only where the paragraph is a real `p`; elsewhere the object flows in the
  // line like an inline one.
  const isAnchored = holder.name === 'wp:anchor' && story.paragraphTag === 'p'
  // The inline style needs `position:relative`, since the parts of a group are placed absolutely
  // and count from the nearest positioned box.
  const place = isAnchored
    ? anchorCss(readAnchor(holder, box.width, box.height), story)
    : 'display:inline-block;position:relative;vertical-align:bottom;text-indent:0;'
  // The changed tag goes along to all that is converted inside, so a drawing met with this story
  // is inline as well.
  const inner: Story = isAnchored ? story : { ...story, paragraphTag: 'span' }
  const alt = childOf(holder, 'wp:docPr')?.attributes.descr ?? ''
  // The first object that could be converted stands for the whole drawing; if none could, the
  // result is undefined.
  const node = elementsOf(graphic)
    .map(object => convertObject(object, box, place, alt, inner))
    .find(Boolean)
  return node && { node, isAnchored }
}

/**
 * Picks the converter by element name. `place` is CSS that positions the object, and the group and
 * chart converters append the size from `box` to it. Groups call back into this function for their
 * parts, so nesting may go to any depth.
 */
const convertObject = (
  object: XmlElement,
  box: Box,
  place: string,
  alt: string,
  story: Story,
): PageElement | undefined => {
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
      // Only the first element of the alternative is used here, while `convertGroup` takes all of
      // them.
      const [first] = elementsOf(chosenAlternative(object))
      return first && convertObject(first, box, place, alt, story)
    }
    default:
      return undefined
  }
}

/**
 * Keeps out children that hold properties, such as `wpg:grpSpPr`. A name added here also needs a
 * case in `convertObject`, or its part is dropped.
 */
const groupParts = /^(?:wps:wsp|wpg:grpSp|wpg:wgp|pic:pic|dsp:sp|dsp:grpSp|mc:AlternateContent)$/

/** Objects of a group stand in coordinates of its own, which are stretched over its box. */
const convertGroup = (group: XmlElement, box: Box, place: string, story: Story): PageElement => {
  const transform = childOf(childOf(group, 'wpg:grpSpPr') ?? childOf(group, 'dsp:grpSpPr'), 'a:xfrm')
  const inner = childOf(transform, 'a:chExt')
  const origin = childOf(transform, 'a:chOff')
  // With a box 200 wide and an inner extent of 400 the scale is 0.5, so a part at 300 with the
  // origin at 100 lands at 100. A missing or zero extent gives scale 1, and the final 1 prevents
  // division by zero for an empty box.
  const scaleX = box.width / (emuOf(inner, 'cx') || box.width || 1)
  const scaleY = box.height / (emuOf(inner, 'cy') || box.height || 1)
  // The function has a name so that it can call itself: alternatives are unfolded in place, before
  // properties are sought, and their parts are measured like direct children.
  const children = elementsOf(group).flatMap(function convert(object): PageElement[] {
    if (!groupParts.test(object.name)) return []
    if (object.name === 'mc:AlternateContent') return elementsOf(chosenAlternative(object)).flatMap(convert)
    const properties = elementsOf(object).find(({ name }) => /:(?:spPr|grpSpPr)$/.test(name))
    const own = childOf(properties, 'a:xfrm')
    const offset = childOf(own, 'a:off')
    // For a nested group this becomes the box that its own coordinates are stretched over, so
    // scales multiply on the way down.
    const part: Box = {
      left: (emuOf(offset, 'x') - emuOf(origin, 'x')) * scaleX,
      top: (emuOf(offset, 'y') - emuOf(origin, 'y')) * scaleY,
      width: emuOf(childOf(own, 'a:ext'), 'cx') * scaleX,
      height: emuOf(childOf(own, 'a:ext'), 'cy') * scaleY,
    }
    const css = `position:absolute;left:${px(part.left)};top:${px(part.top)};`
    return [convertObject(object, part, css, '', story)].filter((node): node is PageElement => node !== undefined)
  })
  const size = `width:${px(box.width)};height:${px(box.height)};${turnCss(readTurn(transform))}`
  return { tag: boxTag(story), attributes: { style: place + size }, children }
}

const convertChart = (reference: XmlElement, box: Box, place: string, story: Story): PageElement | undefined => {
  const { parts, theme } = story.context
  // Relationship ids hold only within one part, so they are looked up for the part that the story
  // is reading.
  const target = parts.relationships(story.part).get(reference.attributes['r:id'] ?? '')?.target
  const root = target === undefined ? undefined : parts.xml(target)
  if (!root) return undefined
  // Series beyond the sixth begin again: 0 gives accent1, 5 accent6 and 6 accent1. Grey replaces a
  // colour that the theme lacks.
  const accent = (at: number) => `#${theme.color(`accent${(at % 6) + 1}`) ?? '7F7F7F'}`
  const drawing = drawChart(readChart(root, theme.color), box.width, box.height, accent)
  return {
    tag: boxTag(story),
    attributes: { style: `${place}width:${px(box.width)};height:${px(box.height)};` },
    children: [drawing],
  }
}

/** Diagrams keep a drawing of themselves as they last looked, which their data names. */
const convertDiagram = (diagram: XmlElement, box: Box, place: string, story: Story): PageElement | undefined => {
  const { parts } = story.context
  const named = parts.relationships(story.part)
  const data = named.get(diagram.attributes['r:dm'] ?? '')
  // The id found in the data part is resolved among the relationships of the story's part, not of
  // the data part.
  const reference = findElement(data && parts.xml(data.target), 'dsp:dataModelExt')?.attributes.relId
  const part = named.get(reference ?? '')?.target
  const tree = part === undefined ? undefined : findElement(parts.xml(part), 'dsp:spTree')
  // The story moves to the drawing's part, because ids inside the tree, such as those of pictures,
  // belong to that part.
  return tree && convertGroup(tree, box, place, { ...story, part: part! })
}
