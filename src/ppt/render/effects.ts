// Gradients and shadows.

import type { PptBounds, PptFill, PptGradientStop, PptShape } from '../model/types'
import { type EffectContext, warnOfEffect } from './context'
import { mapPathToBounds, presetGeometry } from './geometry'
import { identity, type Linear } from './matrix'
import { escapeXml, finite, hexColor, n, rgb, unit } from './safe'

type Gradient = Extract<PptFill, { kind: 'gradient' }>
type ResolveColor = (value: unknown, index?: number) => string

interface GradientSample {
  color: string
  opacity: number
}

/** What a gradient without stops shows. */
const defaultStops = ({ color = '#ffffff', colorIndex }: Gradient): PptGradientStop[] => [
  { position: 0, color, colorIndex, opacity: 1 },
  { position: 1, color: '#000000', opacity: 1 },
]

/** Gives the colour at any position of a gradient, from 0 to 1. */
export const gradientSampler = (stops: readonly PptGradientStop[], resolve: ResolveColor) => {
  // Colours are resolved once here, so that sampling many positions only has to interpolate. `map`
  // makes a new list, which leaves the caller's stops in their order. The sort is stable: stops at
  // one position stay as they were given.
  const sorted = stops
    .map(({ position, color, colorIndex, opacity }) => ({
      position: unit(finite(position)),
      channels: rgb(resolve(color, colorIndex)),
      opacity: unit(finite(opacity, 1)),
    }))
    .sort((a, b) => a.position - b.position)
  return (position: number): GradientSample => {
    if (!sorted.length) return { color: '#ffffff', opacity: 1 }
    const at = unit(finite(position))
    // The first stop strictly beyond the position, or -1 at or past the last one. Being strict is
    // what makes the later of two stops at one place count.
    const next = sorted.findIndex(stop => stop.position > at)
    const high = sorted[next < 0 ? sorted.length - 1 : next]
    // Before the first stop, and from the last one on, both neighbours are the same stop and its
    // colour holds.
    const low = next < 0 ? high : sorted[Math.max(0, next - 1)]
    const distance = high.position - low.position
    // With stops at 0.2 and 0.6, position 0.3 has a share of 0.1 / 0.4 = 0.25. Neighbours at no
    // distance give 0 instead of a division by zero.
    const share = distance > 0 ? unit((at - low.position) / distance) : 0
    const between = (from: number, to: number) => from + (to - from) * share
    return {
      color: hexColor(low.channels.map((channel, index) => between(channel, high.channels[index]))),
      opacity: between(low.opacity, high.opacity),
    }
  }
}

/**
 * For a single position. It sorts and resolves all stops on each call, so a loop should keep a
 * sampler of its own, as `bandedGradient` does.
 */
export const sampleGradient = (stops: readonly PptGradientStop[], position: number, resolve: ResolveColor) =>
  gradientSampler(stops, resolve)(position)

/** The shape's outline in a box of 1 by 1, without paint. */
const unitOutline = (shape: PptShape | undefined) => {
  // A path of its own goes before the preset. Without bounds for the path, its coordinates are
  // taken to span the shape's size from 0, 0.
  if (shape?.path) {
    const box: PptBounds = shape.pathBounds ?? { ...shape.bounds, x: 0, y: 0 }
    return `<path d="${escapeXml(mapPathToBounds(shape.path, box, 1, 1))}"/>`
  }
  const { tag, attrs } = presetGeometry(shape?.preset, 1, 1, shape?.source.properties)
  return `<${tag} ${attrs}/>`
}

const stopElements = (stops: readonly PptGradientStop[], { resolveColor }: EffectContext) =>
  stops
    .map(
      ({ position, color, colorIndex, opacity }) =>
        `<stop offset="${n(unit(finite(position)))}" stop-color="${resolveColor(color, colorIndex)}" stop-opacity="${n(unit(finite(opacity, 1)))}"/>`,
    )
    .join('')

const linearGradient = (gradient: Gradient, context: EffectContext, shape: PptShape | undefined) => {
  // A gradient that doesn't turn with its shape is turned back in the shape's own frame.
  const isFixed = gradient.rotateWithShape === false
  // A gradient of 90 degrees in a shape turned by 30 is drawn at 60, and the shape's own rotation
  // brings it back to 90 on the slide.
  const angle = ((finite(gradient.angle) - (isFixed ? finite(shape?.rotation) : 0)) * Math.PI) / 180
  // A flip mirrors the shape after its fill, so the direction is mirrored here beforehand to
  // cancel it out.
  const x = Math.cos(angle) * (isFixed && shape?.flipH ? -1 : 1)
  const y = Math.sin(angle) * (isFixed && shape?.flipV ? -1 : 1)
  const { width, height } = shape?.bounds ?? context.bounds
  // At its true angle the line reaches from corner to corner; otherwise the angle is stretched with the box.
  const isTrue = gradient.gradientScaled === false && !shape?.wordArt && width > 0 && height > 0
  // In true units the middle is half the size counted from 0, 0, so the shape must be drawn in a
  // frame that starts at its upper left corner.
  const [middleX, middleY] = isTrue ? [width / 2, height / 2] : [0.5, 0.5]
  // Half of the box's extent along the gradient's direction. A box of 200 by 100 at 45 degrees
  // gives (141.4 + 70.7) / 2, about 106, which puts the end colours exactly at two opposite
  // corners.
  const reach = isTrue ? (Math.abs(width * x) + Math.abs(height * y)) / 2 : 0.5
  const units = isTrue ? ' gradientUnits="userSpaceOnUse"' : ''
  const [dx, dy] = [x * reach, y * reach]
  return `<linearGradient id="${context.id}"${units} x1="${n(middleX - dx)}" y1="${n(middleY - dy)}" x2="${n(middleX + dx)}" y2="${n(middleY + dy)}">${stopElements(gradient.stops, context)}</linearGradient>`
}

const radialGradient = ({ gradientCenter, stops }: Gradient, context: EffectContext) => {
  const x = unit(finite(gradientCenter?.x, 0.5))
  const y = unit(finite(gradientCenter?.y, 0.5))
  // The radius reaches the farthest side of the box: a centre at 0.25, 0.5 gives 0.75. Beyond it,
  // SVG goes on with the last stop's colour.
  return `<radialGradient id="${context.id}" cx="${n(x)}" cy="${n(y)}" r="${n(Math.max(x, 1 - x, y, 1 - y))}">${stopElements(stops, context)}</radialGradient>`
}

/** The outline of each band of a gradient that narrows to a focus, by how near it is, from 0 to 1. */
const bandOutline = (gradient: Gradient, shape: PptShape | undefined) => {
  const focus = gradient.gradientRect ?? { left: 0, top: 0, right: 0, bottom: 0 }
  if (gradient.gradientType === 'shape') {
    const outline = unitOutline(shape)
    // Without a centre, the bands close in on the middle of the focus rectangle.
    const x = unit(finite(gradient.gradientCenter?.x, (focus.left + focus.right) / 2))
    const y = unit(finite(gradient.gradientCenter?.y, (focus.top + focus.bottom) / 2))
    // Moving by the focus times `near` and scaling by `1 - near` keeps the focus in place: 0.3 at
    // half way is 0.15 + 0.3 × 0.5, again 0.3. The scale stops just above 0, because SVG doesn't
    // draw an element that is scaled to nothing.
    return (near: number, fill: string) =>
      `<g transform="translate(${n(x * near)} ${n(y * near)}) scale(${Math.max(0.000001, 1 - near)})" ${fill}>${outline}</g>`
  }
  const [left, top, right, bottom] = [focus.left, focus.top, focus.right, focus.bottom].map(side => unit(finite(side)))
  return (near: number, fill: string) => {
    // Each side moves in a straight line from the edge of the box to that of the focus. With a
    // focus from 0.2 to 0.6, the band at 0.5 runs from 0.1 to 0.8.
    const [x1, x2] = [left * near, 1 + (right - 1) * near]
    const [y1, y2] = [top * near, 1 + (bottom - 1) * near]
    // A focus may have its left side beyond its right one. The smaller edge and the absolute size
    // then still give a valid rectangle, as SVG allows no negative width.
    return `<rect x="${n(Math.min(x1, x2))}" y="${n(Math.min(y1, y2))}" width="${n(Math.abs(x2 - x1))}" height="${n(Math.abs(y2 - y1))}" ${fill}/>`
  }
}

/**
 * One more than the 96 steps between them, so that the first band lies at exactly 0 and the last
 * at exactly 1.
 */
const bandCount = 97

/** Gradients that SVG doesn't know, as bands that are painted from the edge to the focus. */
const bandedGradient = (gradient: Gradient, { id, defs, resolveColor }: EffectContext, shape: PptShape | undefined) => {
  const sample = gradientSampler(gradient.stops, resolveColor)
  const outline = bandOutline(gradient, shape)
  // Later bands are painted over earlier ones, so the order from edge to focus must be kept; the
  // other way round, the outermost band would cover all others.
  const bands = (fill: (sample: GradientSample) => string) =>
    Array.from({ length: bandCount }, (_, index) => {
      const near = index / (bandCount - 1)
      return outline(near, `fill="${fill(sample(near))}"`)
    }).join('')
  const opaque = bands(({ color }) => color)
  const isOpaque = gradient.stops.every(({ opacity }) => finite(opacity, 1) === 1)
  if (!isOpaque) {
    // Opacity goes into a mask, not into the bands. Since they lie on top of each other,
    // translucent bands would add up towards the focus. White in the mask lets everything through
    // and black nothing.
    const grey = bands(({ opacity }) => hexColor(Array(3).fill(opacity * 255)))
    defs.push(
      `<mask id="${id}-alpha" maskUnits="objectBoundingBox" maskContentUnits="objectBoundingBox" x="0" y="0" width="1" height="1" style="mask-type:luminance">${grey}</mask>`,
    )
  }
  const content = isOpaque ? opaque : `<g mask="url(#${id}-alpha)">${opaque}</g>`
  // The pattern is one tile as large as the filled box. Its content is drawn in a square of 1 by 1
  // and stretched to the box without keeping proportions.
  return `<pattern id="${id}" width="1" height="1" viewBox="0 0 1 1" preserveAspectRatio="none">${content}</pattern>`
}

/** The attributes of a gradient fill; without a shape it fills the slide. */
export const renderGradient = (fill: Gradient, context: EffectContext, shape?: PptShape) => {
  // Works on a copy when stops have to be added, so the model's fill stays as it was.
  const gradient = fill.stops?.length ? fill : { ...fill, stops: defaultStops(fill) }
  const { gradientType } = gradient
  // Types that aren't named here are drawn as linear ones.
  const draw =
    gradientType === 'radial'
      ? radialGradient
      : gradientType === 'rectangular' || gradientType === 'shape'
        ? bandedGradient
        : linearGradient
  context.defs.push(draw(gradient, context, shape))
  // This opacity applies to the fill as a whole, on top of that of the stops. The definition takes
  // the context's id, so each gradient needs a context of its own.
  return `fill="url(#${context.id})" fill-opacity="${n(unit(finite(fill.opacity, 1)))}"`
}

/** Brings a distance on the slide into the frame of the shape's group. */
const toGroup = ([a, b, c, d]: Linear, x: number, y: number) => {
  const determinant = a * d - b * c
  // Written as a negation so that a determinant that is not a number is caught too. A group
  // squeezed flat has no inverse, and the distance is then left as it is.
  if (!(Math.abs(determinant) > 1e-12)) return [x, y]
  return [(d * x - c * y) / determinant, (-b * x + a * y) / determinant]
}

/** Puts a shape's shadow beneath its markup. `parent` is the linear part of what its groups do to it. */
export const renderShadow = (
  { id: shapeId, shadow, bounds }: PptShape,
  markup: string,
  context: EffectContext,
  parent: Linear = identity,
) => {
  if (!shadow) return markup
  const { type } = shadow
  const { id, resolveColor } = context
  if (type !== 0 && type !== 1 && type !== 5) {
    const message = `Shadow type ${type} requires a rich/shape/drawing transformation not present in the supported shadow model`
    warnOfEffect(context, shapeId, 'SHADOW_TRANSFORM_UNSUPPORTED', message)
    return markup
  }
  const [offsetX, offsetY] = [finite(shadow.offsetX), finite(shadow.offsetY)]
  const opposite = type === 5 ? -1 : 0
  const [dx, dy] = toGroup(parent, offsetX, offsetY)
  // Type 5 without a second offset takes the opposite of the first: 10, 4 gives -10, -4. For other
  // types the missing offset is 0, so the second layer lies right beneath the shape.
  const [secondX, secondY] = toGroup(
    parent,
    finite(shadow.secondOffsetX, offsetX * opposite),
    finite(shadow.secondOffsetY, offsetY * opposite),
  )
  const blur = Math.max(0, finite(shadow.blur))
  // One copy of the shape's silhouette: moved, blurred if asked, and filled with the colour.
  // `obscured` then cuts out what lies under the shape itself. The names carry a prefix, so that
  // two layers in one filter don't overwrite each other's results.
  const layer = (name: string, x: number, y: number, color: string) =>
    [
      `<feOffset in="SourceAlpha" dx="${n(x)}" dy="${n(y)}" result="${name}-offset"/>`,
      blur && `<feGaussianBlur in="${name}-offset" stdDeviation="${n(blur)}" result="${name}-offset"/>`,
      `<feFlood flood-color="${color}" flood-opacity="${n(unit(finite(shadow.opacity, 1)))}" result="${name}-color"/>`,
      `<feComposite in="${name}-color" in2="${name}-offset" operator="in" result="${name}"/>`,
      shadow.obscured && `<feComposite in="${name}" in2="SourceAlpha" operator="out" result="${name}"/>`,
    ]
      .filter(Boolean)
      .join('')
  const hasHighlight = type !== 0
  // A function, so that the highlight's colour is only resolved for the types that have one.
  const highlight = () =>
    layer('highlight', secondX, secondY, resolveColor(shadow.highlightColor, shadow.highlightColorIndex, '#cbcbcb'))
  const layers =
    (hasHighlight ? highlight() : '') +
    layer('shadow', dx, dy, resolveColor(shadow.color, shadow.colorIndex, '#808080'))
  // From bottom to top: the highlight, the shadow over it, and the shape itself last.
  const merged = [...(hasHighlight ? ['highlight'] : []), 'shadow', 'SourceGraphic']
  const { x, y, width, height } = bounds
  const reach = Math.max(Math.abs(dx) + Math.abs(dy), Math.abs(secondX) + Math.abs(secondY))
  // Generous on purpose, since a filter cuts off what lies outside its area. A box of 200 by 100
  // with an offset of 10, 4 and no blur gets 200 + 14 = 214 on each side. Three times the blur
  // takes in nearly all of its spread.
  const pad = Math.max(width, height, 1) + reach + 3 * blur
  const area = `x="${n(x - pad)}" y="${n(y - pad)}" width="${n(width + 2 * pad)}" height="${n(height + 2 * pad)}"`
  const merge = `<feMerge>${merged.map(name => `<feMergeNode in="${name}"/>`).join('')}</feMerge>`
  // The area is given in the units of the drawing and not as parts of the shape's box, which would
  // fail for a level line with no height.
  context.defs.push(
    `<filter id="${id}" filterUnits="userSpaceOnUse" ${area} color-interpolation-filters="sRGB">${layers}${merge}</filter>`,
  )
  return `<g filter="url(#${id})">${markup}</g>`
}
