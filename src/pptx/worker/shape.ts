// Draws shapes and connectors: a frame that holds the outline as SVG and the text above it.

import { presetShapes } from '../../codecs/drawing/preset-shapes'
import {
  customGeometry,
  fillVeils,
  type Geometry,
  type Outline,
  presetGeometry,
  threeDecimals,
} from '../../codecs/drawing/shape-geometry'
import { escapeHtml } from '../../codecs/text/escape'
import { type FillOverlay, frameShadowCss, readFillOverlay } from './effects'
import { type Fill, fillCss, readFill, readFillReference, svgPaint } from './fill'
import { type Line, readLine } from './line'
import { drawLineEnds } from './line-ends'
import { identityOf } from './non-visual'
import { findPlaceholder, type Placeholder } from './placeholders'
import { type Frame, frameCss, readFrame, transformCss } from './placement'
import type { Scene } from './scene'
import { renderShapeText } from './shape-text'
import { childOf, firstOf, isElement, type XmlElement } from './xml'

/** What a shape says itself, then what it stands in for. */
interface Sources {
  shape: XmlElement
  placeholder?: Placeholder
  /** The `p:spPr` elements that count, the shape's own first. */
  properties: XmlElement[]
}

const readSources = (shape: XmlElement, { context }: Scene): Sources => {
  const placeholder = findPlaceholder(shape, context)
  const properties = [shape, ...(placeholder?.models ?? [])].map(source => childOf(source, 'p:spPr')).filter(isElement)
  return { shape, placeholder, properties }
}

const readGeometry = (properties: XmlElement[], { width, height }: Frame): Geometry => {
  const element = firstOf(properties, source => childOf(source, 'a:custGeom') ?? childOf(source, 'a:prstGeom'))
  return element?.name === 'a:custGeom'
    ? customGeometry(element, width, height)
    : presetGeometry(presetShapes, element?.attributes.prst ?? 'rect', width, height, element)
}

const strokeAttributes = (line: Line, paint: string) =>
  [
    `stroke='${paint}' stroke-width='${threeDecimals(line.width)}' stroke-linejoin='${line.join}'`,
    line.cap === 'butt' ? '' : ` stroke-linecap='${line.cap}'`,
    line.dashes.length
      ? ` stroke-dasharray='${line.dashes.map(dash => threeDecimals(dash * line.width)).join(' ')}'`
      : '',
  ].join('')

/** `overlay` are the attributes of a second path over the filled one. */
const drawOutline = ({ d, fill, stroked }: Outline, paint: string, stroke: string, overlay: string) => {
  const filled = fill === 'none' ? 'none' : paint
  const over = filled === 'none' ? undefined : fillVeils[fill]
  const veil = [
    overlay && filled !== 'none' ? `<path d='${d}' ${overlay}/>` : '',
    over ? `<path d='${d}' fill='${over.fill}' fill-opacity='${over['fill-opacity']}'/>` : '',
  ].join('')
  if (filled === 'none' && !(stroked && stroke)) return ''
  return veil
    ? `<path d='${d}' fill='${filled}'/>${veil}${stroked && stroke ? `<path d='${d}' fill='none' ${stroke}/>` : ''}`
    : `<path d='${d}' fill='${filled}'${stroked ? ` ${stroke}` : ''}/>`
}

interface Look {
  fill?: Fill
  overlay?: FillOverlay
  line?: Line
  /** CSS of the drawing's own element. */
  style: string
}

const drawOutlines = ({ outlines }: Geometry, frame: Frame, look: Look, scene: Scene) => {
  const { fill, overlay, line } = look
  const { width, height } = frame
  const id = `pptx-paint-${scene.context.deck.nextId()}`
  const inside = svgPaint(fill, id, width, height)
  const over = svgPaint(overlay?.fill, `${id}-over`, width, height)
  const along = svgPaint(line?.fill, `${id}-line`, width, height)
  const ends = line ? drawLineEnds(line, id) : undefined
  const definitions = inside.definitions + over.definitions + along.definitions + (ends?.definitions ?? '')
  const stroke = line ? strokeAttributes(line, along.paint) + ends!.attributes : ''
  const mixed = overlay ? `fill='${over.paint}' style='mix-blend-mode:${overlay.blend};'` : ''
  // Lines lie over what is filled, whatever their order in the definition.
  const ordered = [...outlines].sort((one, other) => Number(one.fill === 'none') - Number(other.fill === 'none'))
  const paths = ordered
    .map(outline =>
      drawOutline(ends ? { ...outline, d: ends.shorten(outline.d) } : outline, inside.paint, stroke, mixed),
    )
    .join('')
  if (!paths) return ''
  // Only the shape's own fills mix, not what lies behind it.
  const style = look.style + (overlay ? 'isolation:isolate;' : '')
  const size = `width='${threeDecimals(Math.max(1, width))}' height='${threeDecimals(Math.max(1, height))}'`
  return `<svg class='drawing' ${size}${style && ` style='${style}'`}>${definitions && `<defs>${definitions}</defs>`}${paths}</svg>`
}

/** The outline that the properties describe, filled and stroked, as a drawing of the frame's size. */
export const drawShape = (properties: XmlElement[], frame: Frame, look: Look, scene: Scene) =>
  drawOutlines(readGeometry(properties, frame), frame, look, scene)

const isPlainBox = (properties: XmlElement[]) => {
  const geometry = firstOf(properties, source => childOf(source, 'a:custGeom') ?? childOf(source, 'a:prstGeom'))
  return !geometry || (geometry.name === 'a:prstGeom' && geometry.attributes.prst === 'rect')
}

const nameAttribute = (shape: XmlElement) => {
  const { id } = identityOf(shape)
  return id ? ` data-office-shape='${escapeHtml(id)}'` : ''
}

/** The shape's own fill, else the one that its style picks, else what it stands in for has one. */
const readShapeFill = ([own, ...models]: XmlElement[], style: XmlElement | undefined, scene: Scene) => {
  const fill = readFill(own, scene) ?? readFillReference(childOf(style, 'a:fillRef'), scene)
  return fill ?? (style ? undefined : firstOf(models, source => readFill(source, scene)))
}

/** A slide's text that neither its shape nor its layout gives a place can still be read, on the whole of the slide. */
const renderUnplacedText = (sources: Sources, scene: Scene) => {
  const frame: Frame = { x: 0, y: 0, ...scene.context.deck.size, rotation: 0, flipH: false, flipV: false }
  const text = renderShapeText(sources, frame, presetGeometry(presetShapes, 'rect', frame.width, frame.height), scene)
  return text && `<div class='block' style='${frameCss(frame)}'>${text}</div>`
}

/** One shape, line or connector with its text. `textTransform` places the text where the shape's own frame doesn't. */
export const renderShape = (shape: XmlElement, scene: Scene, textTransform = childOf(shape, 'p:txXfrm')): string => {
  const sources = readSources(shape, scene)
  const { properties } = sources
  const frame = firstOf(properties, source => readFrame(childOf(source, 'a:xfrm'), scene.group))
  if (!frame) return scene.layer === 'slide' ? renderUnplacedText(sources, scene) : ''
  const style = childOf(shape, 'p:style')
  const fill = readShapeFill(properties, style, scene)
  const ownLine = style ? childOf(properties[0], 'a:ln') : firstOf(properties, source => childOf(source, 'a:ln'))
  const line = readLine(ownLine, scene, childOf(style, 'a:lnRef'))
  const shadow = frameShadowCss(shape, frame, scene)
  const overlay = readFillOverlay(shape, scene)
  const geometry = readGeometry(properties, frame)

  let background = ''
  let drawing = ''
  if (isPlainBox(properties) && !line && !shadow && !overlay && fill?.kind !== 'picture') background = fillCss(fill)
  else {
    const flips = transformCss({ ...frame, rotation: 0 })
    drawing = drawOutlines(geometry, frame, { fill, overlay, line, style: flips + shadow }, scene)
  }
  const text = renderShapeText(sources, frame, geometry, scene, textTransform)
  if (!background && !drawing && !text) return ''
  const place = frameCss(frame) + transformCss(frame, false)
  return `<div class='block'${nameAttribute(shape)} style='${place}${background}'>${drawing}${text}</div>`
}
