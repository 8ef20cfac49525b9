// What fills and outlines shapes: attributes, with the definitions that they point to.

import type { PptFill, PptLine, PptShape } from '../model/types'
import { effectContext, nextId, type SlideRenderContext, sceneColor } from './context'
import { renderGradient } from './effects'
import { pictureElement, pictureUrl } from './pictures'
import { escapeXml, finite, n, rgb, unit } from './safe'

const luminance = [0.2126, 0.7152, 0.0722]

type ImageFill = Extract<PptFill, { kind: 'image' }>

/** Gives the dark dots of a pattern the fill's first colour, the light ones its second. */
const patternFilter = (fill: ImageFill, opacity: number, context: SlideRenderContext) => {
  const front = rgb(sceneColor(context, fill.color, fill.colorIndex, '#ffffff'))
  const back = rgb(sceneColor(context, fill.backColor, fill.backColorIndex, '#ffffff'))
  const row = (dark: number, light: number) => [...luminance.map(share => share * (light - dark)), 0, dark]
  const values = [
    ...front.flatMap((channel, at) => row(channel / 255, back[at] / 255)),
    ...row(opacity, unit(finite(fill.backOpacity, 1))),
  ]
  const id = nextId(context)
  context.defs.push(
    `<filter id="${id}" color-interpolation-filters="sRGB"><feColorMatrix type="matrix" values="${values.map(n).join(' ')}"/></filter>`,
  )
  return id
}

const imageFill = (fill: ImageFill, context: SlideRenderContext) => {
  const url = pictureUrl(context, fill.assetId)
  if (!url) return 'fill="none"'
  const opacity = unit(finite(fill.opacity, 1))
  const asset = context.assets.get(fill.assetId)
  const isTiled = fill.imageStyle === 'pattern' || fill.imageStyle === 'texture'
  const width = isTiled ? Math.max(1, finite(fill.tileWidth, asset?.width ?? 8)) : 1
  const height = isTiled ? Math.max(1, finite(fill.tileHeight, asset?.height ?? 8)) : 1
  const picture = pictureElement(context, fill.assetId, url, [0, 0, width, height])
  const isPattern = fill.imageStyle === 'pattern'
  const content = isPattern ? `<g filter="url(#${patternFilter(fill, opacity, context)})">${picture}</g>` : picture
  const id = nextId(context)
  const tiling = isTiled
    ? 'patternUnits="userSpaceOnUse"'
    : 'patternUnits="objectBoundingBox" viewBox="0 0 1 1" preserveAspectRatio="none"'
  context.defs.push(`<pattern id="${id}" ${tiling} width="${n(width)}" height="${n(height)}">${content}</pattern>`)
  return `fill="url(#${id})" fill-opacity="${isPattern ? 1 : n(opacity)}"`
}

/** The attributes of a fill. `shape` has the size at which it is drawn; without one, the fill is that of the slide. */
export const paint = (fill: PptFill, context: SlideRenderContext, shape?: PptShape) => {
  if (fill.kind === 'none') return 'fill="none"'
  if (fill.kind === 'gradient') return renderGradient(fill, effectContext(context), shape)
  if (fill.kind === 'image') return imageFill(fill, context)
  const { color, colorIndex, opacity } = fill
  return `fill="${sceneColor(context, color, colorIndex, '#ffffff')}" fill-opacity="${n(unit(finite(opacity, 1)))}"`
}

const triangle = '<path d="M0 0L10 5L0 10Z"/>'

/** What stands at the end of a line, pointing right in a box of 10 by 10. */
const arrowHeads: Readonly<Record<string, (color: string) => string>> = {
  triangle: () => triangle,
  stealth: () => '<path d="M0 0L10 5L0 10L3 5Z"/>',
  diamond: () => '<path d="M0 5L5 0L10 5L5 10Z"/>',
  oval: () => '<ellipse cx="5" cy="5" rx="5" ry="5"/>',
  open: color => `<path d="M0 0L10 5L0 10" fill="none" stroke="${color}" stroke-width="1.5"/>`,
}

/** The same by their numbers in the file format; callers of the renderer may give either. */
const arrowNames = ['none', 'triangle', 'stealth', 'diamond', 'oval', 'open']

/** Two points in pixels. Heads grow with their line only beyond this width. */
const thinLine = 8 / 3

/** Heads are three lines wide. */
const headSize = (lineWidth: number) => (3 * Math.max(thinLine, lineWidth)) / lineWidth

const markers = (context: SlideRenderContext, kind: string | undefined, line: PptLine, side: 'start' | 'end') => {
  const name = arrowNames[Number(kind)] ?? kind
  if (!name || name === 'none') return []
  const id = nextId(context)
  const color = sceneColor(context, line.color, line.colorIndex)
  const head = arrowHeads[name]?.(color) ?? triangle
  const size = n(headSize(line.width))
  context.defs.push(
    `<marker id="${id}" markerWidth="${size}" markerHeight="${size}" refX="9" refY="5" viewBox="0 0 10 10" markerUnits="strokeWidth" orient="auto-start-reverse"><g fill="${color}">${head}</g></marker>`,
  )
  return [`marker-${side}="url(#${id})"`]
}

/** The attributes of an outline. Only one with ends has arrow heads. */
export const stroke = (line: PptLine | undefined, context: SlideRenderContext, hasEnds = true) => {
  const width = finite(line?.width)
  if (!line || width <= 0) return 'stroke="none"'
  return [
    `stroke="${sceneColor(context, line.color, line.colorIndex)}" stroke-width="${n(width)}"`,
    `stroke-opacity="${n(unit(finite(line.opacity, 1)))}" stroke-linejoin="round"`,
    ...(line.cap ? [`stroke-linecap="${escapeXml(line.cap)}"`] : []),
    ...(line.dash?.length ? [`stroke-dasharray="${line.dash.map(length => n(Math.max(0, length))).join(' ')}"`] : []),
    ...(hasEnds ? markers(context, line.startArrow, line, 'start') : []),
    ...(hasEnds ? markers(context, line.endArrow, line, 'end') : []),
  ].join(' ')
}
