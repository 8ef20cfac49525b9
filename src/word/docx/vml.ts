// Pictures, text boxes and word art of VML, in which older documents draw.

import { emuPerPixel } from '../../codecs/drawing/values'
import { lookup } from '../lookup'
import type { PageElement, PageNode } from '../model'
import { type Anchor, anchorCss } from './anchoring'
import { convertContent } from './blocks'
import { fillInDark, readColor } from './colors'
import { pixelsPerUnit, px } from './measures'
import { imageElement, paperBehind } from './picture-element'
import { type Box, drawShape, lookOnPage, presetOutlines, type ShapeLook } from './shape'
import { boxTag, type Story } from './story'
import { childOf, elementsOf, type XmlElement } from './xml'

/** A length in pixels; `unit` is what a bare number counts. Groups count in large numbers of their own. */
const length = (value: string | undefined, unit = 1) => {
  // An absent or unreadable value gives 0, never NaN. The unit name is compared without regard to
  // case, so `9PT` counts like `9pt`, and one that the table lacks counts as `unit`.
  const [, number, name = ''] = /^\s*(-?[\d.]+)\s*([a-z]*)/i.exec(value ?? '') ?? []
  return (Number(number) || 0) * (pixelsPerUnit[name.toLowerCase()] ?? unit)
}

/**
 * Only the first colon divides name from value, so a value may hold more of them. Names become
 * lower case, values keep theirs, and the later of two equal names wins.
 */
const readStyle = (element: XmlElement) => {
  const style = new Map<string, string>()
  for (const declaration of (element.attributes.style ?? '').split(';')) {
    const colon = declaration.indexOf(':')
    if (colon > 0) style.set(declaration.slice(0, colon).trim().toLowerCase(), declaration.slice(colon + 1).trim())
  }
  return style
}

type Style = ReturnType<typeof readStyle>

/**
 * Parts that aren't numbers become 0, and so does an absent value: it gives `[0]`, not an empty
 * list. Defaults at the callers therefore only fill in a second number that is missing.
 */
const pair = (value: string | undefined) => (value ?? '').split(',').map(part => Number.parseFloat(part) || 0)

/** What places are measured from, where newer drawings call it something else. */
const areas = lookup<string>({
  'left-margin-area': 'leftMargin',
  'right-margin-area': 'rightMargin',
  'top-margin-area': 'topMargin',
  'bottom-margin-area': 'bottomMargin',
  'inner-margin-area': 'insideMargin',
  'outer-margin-area': 'outsideMargin',
})

/**
 * The offset adds `left` or `top` of the box to the margin of the same side, as a shape may state
 * either or both: `left:10px;margin-left:5px` gives 15.
 */
const readAnchor = (shape: XmlElement, style: Style, { left, top, width, height }: Box): Anchor => {
  const wrap = childOf(shape, 'w10:wrap')?.attributes.type
  const align = (name: string) => {
    const value = style.get(`mso-position-${name}`)
    // `absolute` stands for a place given by the offset alone, so it counts as no alignment.
    return value === undefined || value === 'absolute' ? undefined : value
  }
  const from = (name: string, fallback: string) => {
    const written = style.get(`mso-position-${name}-relative`) ?? fallback
    // Names without a row in `areas`, such as `page` or `column`, pass through unchanged.
    return areas[written] ?? written
  }
  return {
    width,
    height,
    horizontal: {
      from: from('horizontal', 'column'),
      align: align('horizontal'),
      offset: left + length(style.get('margin-left')),
    },
    vertical: {
      from: from('vertical', 'paragraph'),
      align: align('vertical'),
      offset: top + length(style.get('margin-top')),
    },
    wrap: wrap === undefined || wrap === 'none' ? 'none' : wrap === 'topAndBottom' ? 'topAndBottom' : 'square',
    isBehind: Number(style.get('z-index')) < 0,
    distance: {
      top: 0,
      right: length(style.get('mso-wrap-distance-right') ?? '9pt'),
      bottom: 0,
      left: length(style.get('mso-wrap-distance-left') ?? '9pt'),
    },
  }
}

/**
 * The pattern must match the whole name: `v:shapetype`, which often stands before the shape that
 * uses it, would otherwise be taken for the shape itself.
 */
const shapeNames = /^v:(?:shape|rect|roundrect|oval|line|polyline|group|image)$/

/** Converts a `w:pict` or `w:object`. Anchored objects stand beside the text, others in it. */
export const convertVml = (holder: XmlElement, story: Story): { node: PageNode; isAnchored: boolean } | undefined => {
  const shape = elementsOf(holder).find(({ name }) => shapeNames.test(name))
  if (!shape) return undefined
  const style = readStyle(shape)
  if (style.get('visibility') === 'hidden') return undefined
  // This comes before the box is read because a ruler needs none: it fills the width of its line
  // whatever size is written.
  if (/^t/.test(shape.attributes['o:hr'] ?? '')) return { node: ruler(shape), isAnchored: false }
  const box = readBox(shape, style)
  const isAnchored = style.get('position') === 'absolute' && story.paragraphTag === 'p'
  // `position:relative` makes this box the origin for the children of a group, which are placed
  // absolutely. `text-indent:0` keeps the indent of the paragraph around it from being inherited.
  const place = isAnchored
    ? anchorCss(readAnchor(shape, style, box), story)
    : 'display:inline-block;position:relative;vertical-align:bottom;text-indent:0;'
  // An object in the line stands inside a paragraph, and HTML allows no paragraph or block within
  // a `p`. Its content therefore gets a copy of the story with `span` as the tag.
  const node = convertShape(shape, box, place, isAnchored ? story : { ...story, paragraphTag: 'span' })
  return { node, isAnchored }
}

/**
 * Bare numbers stay as they are, so the box of a shape inside a group is still in the group's own
 * units until `convertGroup` scales it.
 */
const readBox = (shape: XmlElement, style: Style): Box => {
  const turn = {
    rotation: Number.parseFloat(style.get('rotation') ?? '') || 0,
    flipsX: /x/.test(style.get('flip') ?? ''),
    flipsY: /y/.test(style.get('flip') ?? ''),
  }
  if (shape.name === 'v:line') {
    // A point that is absent or lacks a number counts as 0 there, so a line without `from` begins
    // at 0,0.
    const [[x1 = 0, y1 = 0], [x2 = 0, y2 = 0]] = [shape.attributes.from, shape.attributes.to].map(point =>
      (point ?? '').split(',').map(value => length(value)),
    ) as [number[], number[]]
    // A box can't tell which diagonal the line takes, so `flipsY` says it. From 0,10 to 20,0 the
    // box is 20 by 10 at 0,0; x grows while y shrinks, the two comparisons differ, and the line is
    // flipped to rise to the right.
    return {
      left: Math.min(x1, x2),
      top: Math.min(y1, y2),
      width: Math.abs(x2 - x1),
      height: Math.abs(y2 - y1),
      flipsY: x1 < x2 !== y1 < y2,
    }
  }
  return {
    left: length(style.get('left')),
    top: length(style.get('top')),
    width: length(style.get('width')),
    height: length(style.get('height')),
    ...turn,
  }
}

const ruler = ({ attributes }: XmlElement): PageElement => ({
  tag: 'span',
  attributes: {
    style: `display:inline-block;width:100%;height:0;border-top:1px solid #${readColor(attributes.fillcolor) ?? 'A0A0A0'};`,
  },
})

/** Shapes that documents name by number. */
const numbered = lookup<string>({
  2: 'roundRect',
  3: 'ellipse',
  4: 'diamond',
  5: 'triangle',
  13: 'rightArrow',
  20: 'line',
  32: 'line',
  66: 'leftArrow',
  67: 'downArrow',
  68: 'upArrow',
})
const named = lookup<string>({ 'v:oval': 'ellipse', 'v:roundrect': 'roundRect', 'v:line': 'line' })

/**
 * An absent value isn't off, so shapes have a line and a fill unless they refuse them.
 */
const isOff = (value: string | undefined) => /^(?:f|false|0)$/i.test(value ?? '')

const readLook = (shape: XmlElement, box: Box, { context }: Story): ShapeLook => {
  const { attributes, name } = shape
  // A type such as `#_x0000_t13` gives `13`. Without such an ending the empty text remains, which
  // no row of `numbered` has.
  const type = /_t(\d+)$/.exec(attributes.type ?? '')?.[1] ?? ''
  // Number 75 only frames a picture.
  const isFrame = type === '75'
  // A picture frame gets a line or a fill only where its colour is written; otherwise each picture
  // would get a black border and a white ground.
  const hasLine = !isOff(attributes.stroked) && !(isFrame && attributes.strokecolor === undefined)
  const hasFill = !isOff(attributes.filled) && !(isFrame && attributes.fillcolor === undefined)
  const dash = childOf(shape, 'v:stroke')?.attributes.dashstyle
  // The element's own name goes before the number of its type, and whatever neither table knows is
  // drawn as a rectangle.
  const preset = named[name] ?? numbered[type] ?? 'rect'
  // A stroke weight without a unit counts in EMU, hence the divided unit. The default of .75pt is
  // one CSS pixel.
  return {
    preset,
    outlines: presetOutlines(preset, box, context),
    fill: hasFill ? `#${readColor(attributes.fillcolor) ?? 'FFFFFF'}` : undefined,
    line: hasLine
      ? {
          color: `#${readColor(attributes.strokecolor) ?? '000000'}`,
          width: length(attributes.strokeweight ?? '.75pt', 1 / emuPerPixel),
          ...(dash && dash !== 'solid' && { dash: '4 3' }),
        }
      : undefined,
  }
}

/**
 * The order of the tests decides what is drawn: a group first, then a picture that can be had,
 * then word art with a text, and last a plain shape with or without a text box.
 */
const convertShape = (shape: XmlElement, box: Box, place: string, story: Story): PageElement => {
  if (shape.name === 'v:group') return convertGroup(shape, box, place, story)
  const image = childOf(shape, 'v:imagedata')?.attributes
  const source =
    image && story.context.pictures.add(story.part, image['r:id'] ?? image['o:relid'] ?? image['r:pict'] ?? '')
  const size = `width:${px(box.width)};height:${px(box.height)};`
  if (source) return imageElement(source, shape.attributes.alt ?? '', place + size + paperBehind(place, story))
  const art = childOf(shape, 'v:textpath')
  if (art?.attributes.string) return drawWordArt(shape, art, box, place, story)
  const content = childOf(shape, 'v:textbox', 'w:txbxContent')
  // A picture without a source ends up here as a rectangle with neither fill nor line, so it still
  // takes up its room.
  const look: ShapeLook = image ? { preset: 'rect' } : lookOnPage(readLook(shape, box, story), place, story)
  const surroundings = { run: {}, paragraph: {}, background: fillInDark(look.fill, story.context) }
  // The content starts with an empty field list of its own, so what it adds there doesn't reach
  // the list of the text around it.
  const nodes = content ? convertContent(content, surroundings, { ...story, fields: [] }) : []
  // The padding is 0.05 by 0.1 inches at 96 pixels to the inch; `border-box` keeps it within the
  // given size.
  return drawShape(boxTag(story), box, look, place, nodes, 'padding:4.8px 9.6px;box-sizing:border-box;')
}

/**
 * Maps the group's coordinates to pixels. With `coordsize` 2000,1000, origin 500,0 and a box of
 * 200 by 100, both scales are 0.1, and a child at left 700 with width 400 lands at 20 and is 40
 * wide. Nested groups come back here through `convertShape` with their box already scaled.
 */
const convertGroup = (group: XmlElement, box: Box, place: string, story: Story): PageElement => {
  const [width = 1000, height = 1000] = pair(group.attributes.coordsize ?? '1000,1000')
  const [left = 0, top = 0] = pair(group.attributes.coordorigin)
  // A size of 0, also what unreadable text gives, would divide by zero; 1000 takes its place.
  const scaleX = box.width / (width || 1000)
  const scaleY = box.height / (height || 1000)
  const children = elementsOf(group)
    .filter(({ name }) => shapeNames.test(name))
    .map(shape => {
      const own = readBox(shape, readStyle(shape))
      const part: Box = {
        ...own,
        left: (own.left - left) * scaleX,
        top: (own.top - top) * scaleY,
        width: own.width * scaleX,
        height: own.height * scaleY,
      }
      return convertShape(shape, part, `position:absolute;left:${px(part.left)};top:${px(part.top)};`, story)
    })
  return {
    tag: boxTag(story),
    attributes: { style: `${place}width:${px(box.width)};height:${px(box.height)};` },
    children,
  }
}

/** What a gradient passes through, in its order. */
const readStops = (fill: XmlElement, color: string): [at: number, color: string][] => {
  // A place ending in `f` counts in 65536ths, so `32768f` is 0.5. Stops whose colour can't be read
  // are dropped.
  const written = (fill.attributes.colors ?? '').split(';').flatMap((stop): [number, string][] => {
    const [, at = '', name] = /^\s*([\d.]+f?)\s+(.+)$/.exec(stop) ?? []
    const own = readColor(name)
    return own ? [[Number.parseFloat(at) / (at.endsWith('f') ? 65_536 : 1), own]] : []
  })
  // A gradient needs two stops; with fewer, it runs from the shape's colour to `color2`, or to
  // white.
  if (written.length > 1) return written
  return [
    [0, color],
    [1, readColor(fill.attributes.color2) ?? 'FFFFFF'],
  ]
}

/** The paint of letters, and the definition that it needs. */
const readArtFill = (shape: XmlElement, { context }: Story): { paint: string; definitions: PageElement[] } => {
  const fill = childOf(shape, 'v:fill')
  const own = readColor(shape.attributes.fillcolor)
  if (!fill || !/^gradient/.test(fill.attributes.type ?? '')) return { paint: `#${own ?? 'C0C0C0'}`, definitions: [] }
  const stops = readStops(fill, own ?? 'FFFFFF')
  const angle = ((Number.parseFloat(fill.attributes.angle ?? '') || 0) * Math.PI) / 180
  // Half the gradient's direction, measured from the middle of the letters. Angle 0 gives 0 and
  // -0.5, so it runs from the bottom (y1 = 1) to the top (y2 = 0); 90 runs from right to left.
  const [x, y] = [-Math.sin(angle) / 2, -Math.cos(angle) / 2]
  const position = (value: number) => `${Math.round((0.5 + value) * 1000) / 1000}`
  // Gradients that look alike may share their name.
  const id = `${context.options.prefix}art-${[...stops.flat(), position(x), position(y)].join('-').replace(/\./g, '_')}`
  const definition: PageElement = {
    tag: 'linearGradient',
    attributes: { id, x1: position(-x), y1: position(-y), x2: position(x), y2: position(y) },
    children: stops.map(([at, color]) => ({
      tag: 'stop',
      attributes: { offset: `${at}`, 'stop-color': `#${color}` },
    })),
  }
  return { paint: `url(#${id})`, definitions: [definition] }
}

/** Text stretched over its box, as watermarks are. */
const drawWordArt = (shape: XmlElement, art: XmlElement, box: Box, place: string, story: Story): PageElement => {
  const style = readStyle(art)
  // Quotes and other signs are taken out, as the name goes into a font list; if nothing is left,
  // Arial is used.
  const family = (style.get('font-family') ?? '').replace(/[^\p{L}\p{N} -]/gu, '')
  const opacity = Number.parseFloat(childOf(shape, 'v:fill')?.attributes.opacity ?? '1')
  const { paint, definitions } = readArtFill(shape, story)
  const { line } = readLook(shape, box, story)
  // The letters are as high as the box and squeezed or stretched to its width. In a box of 400 by
  // 100 the font size is 100 pixels and the baseline lies at 80, which leaves a fifth for the
  // parts below it.
  const text: PageElement = {
    tag: 'text',
    attributes: {
      x: '0',
      y: px(box.height * 0.8),
      textLength: px(box.width),
      lengthAdjust: 'spacingAndGlyphs',
      'font-family': story.context.fontStack([family || 'Arial']),
      'font-size': px(box.height),
      'font-weight': /^bold/.test(style.get('font-weight') ?? '') ? '700' : '400',
      'font-style': style.get('font-style') === 'italic' ? 'italic' : 'normal',
      fill: paint,
      'fill-opacity': `${opacity > 0 && opacity <= 1 ? opacity : 1}`,
      ...(line && { stroke: line.color, 'stroke-width': px(line.width) }),
    },
    children: [art.attributes.string!],
  }
  const turn = box.rotation ? `transform:rotate(${box.rotation}deg);` : ''
  // Word art may lie over the text, so it lets the pointer through: what is beneath can still be
  // selected and clicked.
  return {
    tag: boxTag(story),
    attributes: { style: `${place}width:${px(box.width)};height:${px(box.height)};${turn}pointer-events:none;` },
    children: [
      {
        tag: 'svg',
        attributes: { width: '100%', height: '100%', style: 'overflow:visible' },
        children: [...definitions, text],
      },
    ],
  }
}
