// One shape with all that is in it, as a group at its place.

import type { PptShape, PptTextFrame } from '../model/types'
import { effectContext, type SlideRenderContext, takeRoom, warn } from './context'
import { renderShadow } from './effects'
import { headerFooterVisible, resolveTextFields } from './fields'
import { mapPathToBounds, presetGeometry } from './geometry'
import { axisScale, identity, type Linear, multiply, shapeLinear, shapeTransform } from './matrix'
import { paint, stroke } from './paint'
import { missingBox, renderImage, renderMedia } from './pictures'
import { publishedOutline } from './published-shapes'
import { escapeXml, finite, linkUrl, n, transformNumber } from './safe'
import { shownText } from './shown-text'
import { renderText } from './text'
import { renderExtrusion } from './three-d'
import { renderWordArt } from './wordart'

/** What the groups around a shape do to it. */
interface Surroundings {
  /**
   * Product of the group matrices from the slide down to the shape's parent, without translations;
   * it tells how far a length inside is stretched.
   */
  linear: Linear
  /**
   * True when an odd number of the surrounding groups are flipped this way, since two flips cancel
   * out.
   */
  flipH: boolean
  flipV: boolean
}

const onSlide: Surroundings = { linear: identity, flipH: false, flipV: false }

/**
 * Negative sizes and ones that aren't finite become 0, so the drawing code needn't check for them
 * again.
 */
const sizeOf = ({ bounds }: PptShape) => ({
  width: Math.max(0, finite(bounds.width)),
  height: Math.max(0, finite(bounds.height)),
})

const isClosed = (path: string) => /z\s*$/i.test(path)

/** The shape's outline, filled and drawn, at this size. */
const renderGeometry = (shape: PptShape, context: SlideRenderContext, width: number, height: number) => {
  // Paint gets the size being drawn rather than the shape's own, because renderOutline may ask for
  // an outline larger or smaller than the bounds.
  const fill = paint(shape.fill, context, { ...shape, bounds: { ...shape.bounds, width, height } })
  if (shape.path) {
    const parts = shape.pathParts ?? [{ path: shape.path, noFill: false, noLine: false }]
    // The parts share one stroke, which counts as open as soon as one part doesn't end by closing
    // its path.
    const line = stroke(shape.line, context, !parts.every(({ path }) => isClosed(path)))
    // Without a coordinate box of its own, a path is taken to be drawn in the shape's size,
    // starting at 0, 0.
    const box = shape.pathBounds ?? { ...shape.bounds, x: 0, y: 0 }
    return parts
      .map(({ path, noFill, noLine }) => {
        const d = escapeXml(mapPathToBounds(path, box, width, height))
        return `<path d="${d}" ${noFill ? 'fill="none"' : fill} ${noLine ? 'stroke="none"' : line}/>`
      })
      .join('')
  }
  const { preset } = shape
  const { properties } = shape.source
  const { tag, attrs, supported, open } = presetGeometry(preset, width, height, properties)
  const line = stroke(shape.line, context, open)
  const published = publishedOutline(preset, width, height, properties, fill, line)
  const isAdjusted = Object.keys(properties).some(key => Number(key) >= 327 && Number(key) <= 336)
  // An outline that already follows the adjustments is exact, so it must return before the
  // warnings below.
  if (published?.isAdjusted) return published.markup
  if (!supported && !published) {
    const message = `Shape preset ${preset} has no exact geometry and is shown with a bounding rectangle`
    warn(context, 'PRESET_APPROXIMATED', message, { shapeId: shape.id })
  } else if (preset !== 2 && isAdjusted) {
    // Preset 2 is left out above because withCorners gives it property 327 when it has none, which
    // would make plain rounded rectangles warn too.
    const message = `Shape preset ${preset} uses default geometry; source adjustment handles are retained but not evaluated`
    warn(context, 'PRESET_ADJUSTMENT_UNSUPPORTED', message, { shapeId: shape.id })
  }
  return published?.markup ?? `<${tag} ${attrs} ${open ? 'fill="none"' : fill} ${line}/>`
}

/** The outline; lines and tiles keep their proportions in groups that stretch them. */
const renderOutline = (shape: PptShape, context: SlideRenderContext, parent: Linear) => {
  const { width, height } = sizeOf(shape)
  const { fill, line, extrusion } = shape
  const isTiled = fill.kind === 'image' && fill.imageStyle !== 'picture'
  // Without a line or tiles there is nothing whose proportions could suffer, so the outline may
  // simply stretch with its groups.
  const scale = (line || isTiled) && !extrusion ? axisScale(shape, parent) : undefined
  if (!scale || (scale.x === 1 && scale.y === 1)) return renderGeometry(shape, context, width, height)
  const [wide, high] = [width * scale.x, height * scale.y]
  if (!Number.isFinite(wide) || !Number.isFinite(high)) return renderGeometry(shape, context, width, height)
  // In a group that doubles widths, a shape 100 wide is drawn 200 wide inside scale(0.5 1); the
  // group brings it back to 200, while its line keeps its thickness.
  return atPhysicalSize(scale, renderGeometry(shape, context, wide, high))
}

/** Takes back what groups do to sizes, for markup that was laid out as large as it is on the slide. */
const atPhysicalSize = ({ x, y }: { x: number; y: number }, markup: string) =>
  x === 1 && y === 1
    ? markup
    : `<g transform="scale(${transformNumber(1 / x)} ${transformNumber(1 / y)})">${markup}</g>`

interface ShapeText {
  markup: string
  /** The height of a shape that grows with its text. */
  height: number
}

const renderShapeText = (
  shape: PptShape,
  text: PptTextFrame,
  context: SlideRenderContext,
  { linear: parent, flipH, flipV }: Surroundings,
): ShapeText => {
  const { slide, options, date, warnings } = context
  const { id: shapeId, placeholder } = shape
  const { width, height } = sizeOf(shape)
  const scale = axisScale(shape, parent)
  if (!scale || !Number.isFinite(width * scale.x) || !Number.isFinite(height * scale.y)) {
    const message = 'Text has a singular or non-finite ancestor transform and cannot be laid out in a physical frame'
    warn(context, 'TEXT_TRANSFORM_DEGENERATE', message, { shapeId })
    return { markup: '', height }
  }
  // Text is laid out at its size on the slide, so that lines break by the real width and letters
  // aren't stretched by groups; atPhysicalSize undoes the scale at the end.
  const [wide, high] = [width * scale.x, height * scale.y]
  const resolved = resolveTextFields(text, { slide, options, date, warnings, shapeId }, placeholder?.type)
  const frame = shownText(resolved, shape, wide, high)
  let grown = height
  const markup = renderText(frame, wide, high, slide.colorScheme, {
    ...options,
    warnings,
    slideId: slide.id,
    shapeId,
    // Runs while renderText lays out the text, so grown is final only after that call. The
    // layout's height is in slide size: 90 at a vertical scale of 1.5 gives a shape 60 high.
    onLayout: layout => {
      if (frame.autofit === 'resize') grown = layout.height / scale.y
    },
  })
  // Text turns with its shape but is never mirrored, nor stood on its head, whatever flips the shape and its groups.
  const mirrors = { x: shape.flipH !== flipH, y: shape.flipV !== flipV }
  // Mirroring about 0 would push the text out of its box, so it is first moved by the box's size:
  // at a width of 200, x = 30 lands at 170. The grown height counts here, as the shape is drawn
  // with it.
  const origin = `${mirrors.x ? transformNumber(wide) : 0} ${mirrors.y ? transformNumber(grown * scale.y) : 0}`
  const readable =
    mirrors.x || mirrors.y
      ? `<g transform="translate(${origin}) scale(${mirrors.x ? -1 : 1} ${mirrors.y ? -1 : 1})">${markup}</g>`
      : markup
  return { markup: atPhysicalSize(scale, readable), height: grown }
}

const renderGroup = (shape: PptShape, context: SlideRenderContext, depth: number, around: Surroundings) => {
  const { width, height } = sizeOf(shape)
  const inner = shape.groupBounds ?? { x: 0, y: 0, width, height }
  // A group whose inner box has no extent keeps scale 1 instead of dividing by zero.
  const scaleX = inner.width ? width / inner.width : 1
  const scaleY = inner.height ? height / inner.height : 1
  // The order of the factors matters: a child passes through the group's inner scale first, then
  // the group's own matrix, then those around it.
  const inside = {
    linear: multiply(multiply(around.linear, shapeLinear(shape)), [scaleX, 0, 0, scaleY]),
    flipH: shape.flipH !== around.flipH,
    flipV: shape.flipV !== around.flipV,
  }
  const children = (shape.children ?? []).map(child => renderShape(child, context, depth + 1, inside)).join('')
  const scale = `scale(${transformNumber(scaleX)} ${transformNumber(scaleY)})`
  // The translation applies first, taking the inner box to 0, 0. With an inner box at x = 100, 200
  // wide, in a group 400 wide, a child at 150 lands at (150 - 100) * 2 = 100.
  return `<g transform="${scale} translate(${transformNumber(-inner.x)} ${transformNumber(-inner.y)})">${children}</g>`
}

/** Whether a shape is nothing but its picture, rather than one that a picture fills. */
const isPicture = ({ kind, preset }: PptShape) => kind === 'image' && preset === 75

/** What a shape shows beneath its text. */
const renderContent = (shape: PptShape, context: SlideRenderContext, parent: Linear) => {
  if (shape.kind === 'unsupported') {
    const { width, height } = sizeOf(shape)
    return context.options.showUnsupported === false ? '' : missingBox(width, height, '#f8fafc', 'Unsupported element')
  }
  if (isPicture(shape)) {
    // The frame is drawn over the picture, so its fill is removed; otherwise it would cover the
    // picture.
    const frame = shape.line ? renderOutline({ ...shape, fill: { kind: 'none' } }, context, parent) : ''
    return renderImage(shape, context) + frame
  }
  const letters =
    shape.wordArt &&
    renderWordArt(shape, paint(shape.fill, context, shape), stroke(shape.line, context), effectContext(context))
  const outline = letters ?? renderOutline(shape, context, parent)
  return outline + (shape.image ? renderImage(shape, context) : '')
}

/** Whether WordArt takes the place of a shape's text. */
const showsWordArt = (shape: PptShape) =>
  shape.wordArt !== undefined && shape.kind !== 'unsupported' && !isPicture(shape)

const wrapLink = (hyperlink: string | undefined, markup: string) => {
  const link = linkUrl(hyperlink)
  if (!link) return markup
  // Places in the presentation open where the reader is, other links in a new tab that gets no
  // handle on this page and no referrer.
  const leaves = link.startsWith('#') ? '' : ' target="_blank" rel="noopener noreferrer"'
  return `<a href="${escapeXml(link)}"${leaves}>${markup}</a>`
}

const withHeight = (shape: PptShape, height: number) =>
  height === sizeOf(shape).height ? shape : { ...shape, bounds: { ...shape.bounds, height } }

/** How round the corners of a rounded rectangle are that doesn't say so itself, in 1/21600 of its shorter side. */
const usualCorner = 3600

/**
 * Fills in the corner on a copy, leaving the model untouched. With 3600, a shape whose shorter
 * side is 60 gets a radius of 60 * 3600 / 21600 = 10.
 */
const withCorners = (shape: PptShape): PptShape => {
  const { preset, path, source } = shape
  if (preset !== 2 || path || source.properties[327] !== undefined) return shape
  return { ...shape, source: { ...source, properties: { ...source.properties, 327: usualCorner } } }
}

/** Groups nested more deeply than any author would. */
const deepestGroup = 64

/** The markup of a shape and of all within it; empty for one that doesn’t show. */
export const renderShape = (original: PptShape, context: SlideRenderContext, depth = 0, around = onSlide): string => {
  // The depth limit also ends the recursion between renderShape and renderGroup: a group at depth
  // 64 still draws itself, but its children come out empty.
  if (original.hidden || depth > deepestGroup) return ''
  if (!headerFooterVisible(original.placeholder?.type, context.slide) || !takeRoom(context, original)) return ''
  const parent = around.linear
  let shape = withCorners(original)
  let content: string
  if (shape.kind === 'group') content = renderGroup(shape, context, depth, around)
  else {
    // Text comes before the outline, though it is drawn above it, because its layout may change
    // the height that the outline, extrusion, shadow and transform then use.
    const text = shape.text && !showsWordArt(shape) ? renderShapeText(shape, shape.text, context, around) : undefined
    if (text && !shape.wordArt) shape = withHeight(shape, text.height)
    content = renderContent(shape, context, parent) + (text?.markup ?? '') + renderMedia(shape, context)
    if (shape.extrusion) content = renderExtrusion(shape, content, effectContext(context))
  }
  const label = shape.name ? ` aria-label="${escapeXml(shape.name)}"` : ''
  const group = `<g data-ppt-shape="${n(shape.id)}" transform="${shapeTransform(shape)}"${label}>${content}</g>`
  // From here the markup is wrapped from the inside out: shadow, then link, then animation, so
  // that the animated element moves the shape together with its shadow and link.
  const shadowed = shape.shadow ? renderShadow(shape, group, effectContext(context), parent) : group
  const linked = wrapLink(shape.hyperlink, shadowed)
  if (!context.animationTargets.has(shape.id)) return linked
  // The parent's matrix is written out as numbers separated by spaces, so whoever reads the markup
  // can tell how the groups stretch or turn this shape.
  return `<g data-ppt-animation="${n(shape.id)}" data-ppt-parent="${parent.map(transformNumber).join(' ')}">${linked}</g>`
}
