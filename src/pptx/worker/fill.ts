// Paints: what fills backgrounds, shapes, table cells and letters. `readFill` tells what an element asks for; the other
// functions write it as CSS or for an SVG path.

import { resolveColor } from '../../codecs/drawing/color'
import { threeDecimals } from '../../codecs/drawing/shape-geometry'
import { dataUrlFromBytes } from '../../codecs/text/base64'
import { patternPicture } from './pattern-fills'
import { type PictureEffects, pictureEffectsCss, readPictureEffects } from './picture-effects'
import type { Scene } from './scene'
import { angleToDegrees } from './units'
import { childOf, elementsOf, firstOf, numberOf, toFraction, type XmlElement } from './xml'

interface GradientStop {
  color: string
  /** Percent. */
  offset: number
}

export type Fill =
  | { kind: 'none' }
  | { kind: 'solid'; color: string }
  /** `center`, in percent, makes it run outwards from there; `angle` is clockwise from left to right. */
  | { kind: 'gradient'; stops: GradientStop[]; angle: number; center?: [x: number, y: number] }
  /** `area` is the picture's rectangle in percent of what is filled; `tile` the size in pixels of a repeated one. */
  | { kind: 'picture'; url: string; effects?: PictureEffects; area: Area; tile?: [width: number, height: number] }

export interface Area {
  left: number
  top: number
  width: number
  height: number
}

const wholeArea: Area = { left: 0, top: 0, width: 100, height: 100 }

/** What an element such as `a:srcRect` leaves between its four distances, in shares of the whole. */
const readInnerArea = (element: XmlElement | undefined): Area => {
  const [left, top, right, bottom] = ['l', 't', 'r', 'b'].map(side => toFraction(element?.attributes[side]) ?? 0)
  const [width, height] = [1 - left - right, 1 - top - bottom]
  return width > 0 && height > 0 ? { left, top, width, height } : { left: 0, top: 0, width: 1, height: 1 }
}

/**
 * The rectangle, in percent of the frame, that the whole picture covers when its part inside `a:srcRect` fills the part of
 * the frame inside `a:fillRect`.
 */
export const pictureArea = (blipFill: XmlElement | undefined): Area => {
  const shown = readInnerArea(childOf(blipFill, 'a:srcRect'))
  const filled = readInnerArea(childOf(blipFill, 'a:stretch', 'a:fillRect'))
  const [width, height] = [filled.width / shown.width, filled.height / shown.height]
  return {
    left: (filled.left - shown.left * width) * 100,
    top: (filled.top - shown.top * height) * 100,
    width: width * 100,
    height: height * 100,
  }
}

/** Nobody can tell more colours apart, and each costs the web view an element. */
const mostStops = 100

const readGradient = (element: XmlElement, { context }: Scene, placeholder?: string): Fill | undefined => {
  const written = elementsOf(childOf(element, 'a:gsLst'), 'a:gs')
  const step = Math.ceil(written.length / mostStops)
  const stops = written
    .filter((_, index) => index % step === 0)
    .map((stop, index, all) => ({
      color: resolveColor(stop, context.palette, placeholder),
      offset: (toFraction(stop.attributes.pos) ?? index / Math.max(1, all.length - 1)) * 100,
    }))
    .filter((stop): stop is GradientStop => stop.color !== undefined)
    .sort((one, other) => one.offset - other.offset)
  if (!stops.length) return undefined
  const path = childOf(element, 'a:path')
  if (!path) return { kind: 'gradient', stops, angle: angleToDegrees(childOf(element, 'a:lin')?.attributes.ang) }
  const focus = childOf(path, 'a:fillToRect')?.attributes
  const share = (near: string, far: string) =>
    ((toFraction(focus?.[near]) ?? 0) + 1 - (toFraction(focus?.[far]) ?? 0)) * 50
  return { kind: 'gradient', stops, angle: 0, center: [share('l', 'r'), share('t', 'b')] }
}

/** The address of the picture that a `a:blip` shows: its drawn version where there is one, else its pixels. */
export const findPicture = (blip: XmlElement | undefined, { part, context }: Scene): string | undefined => {
  const drawn = elementsOf(childOf(blip, 'a:extLst'), 'a:ext').flatMap(extension =>
    elementsOf(extension)
      .filter(({ name }) => name.endsWith('svgBlip'))
      .map(({ attributes }) => attributes['r:embed']),
  )
  for (const id of [...drawn, blip?.attributes['r:embed']]) {
    const entry = part.relationships.get(id ?? '')
    if (!entry || entry.isExternal || !['image', ''].includes(entry.type)) continue
    const url = context.deck.pictures.find(entry.target)
    if (url) return url
  }
  return undefined
}

const readPictureFill = (element: XmlElement, scene: Scene, placeholder?: string): Fill | undefined => {
  const blip = childOf(element, 'a:blip')
  const url = findPicture(blip, scene)
  if (!url) return undefined
  const effects = readPictureEffects(blip, scene, placeholder)
  const tile = childOf(element, 'a:tile')
  if (!tile) return { kind: 'picture', url, effects, area: pictureArea(element) }
  const size = scene.context.deck.pictures.sizeOf(url)
  const [scaleX, scaleY] = [toFraction(tile.attributes.sx) ?? 1, toFraction(tile.attributes.sy) ?? 1]
  return {
    kind: 'picture',
    url,
    effects,
    area: wholeArea,
    ...(size && { tile: [size.width * scaleX, size.height * scaleY] }),
  }
}

const readPattern = (element: XmlElement, { context }: Scene, placeholder?: string): Fill => {
  const foreground = resolveColor(childOf(element, 'a:fgClr'), context.palette, placeholder) ?? '#000000'
  const background = resolveColor(childOf(element, 'a:bgClr'), context.palette, placeholder) ?? '#ffffff'
  const svg = patternPicture(element.attributes.prst ?? '', foreground, background)
  const url = dataUrlFromBytes(new TextEncoder().encode(svg), 'image/svg+xml')
  return { kind: 'picture', url, area: wholeArea, tile: [8, 8] }
}

/** The fill that one fill element describes; undefined where it names something that can't be found. */
const readFillElement = (element: XmlElement, scene: Scene, placeholder?: string): Fill | undefined => {
  switch (element.name) {
    case 'a:noFill':
      return { kind: 'none' }
    case 'a:solidFill': {
      const color = resolveColor(element, scene.context.palette, placeholder)
      return color ? { kind: 'solid', color } : undefined
    }
    case 'a:gradFill':
      return readGradient(element, scene, placeholder)
    case 'a:blipFill':
      return readPictureFill(element, scene, placeholder)
    case 'a:pattFill':
      return readPattern(element, scene, placeholder)
    case 'a:grpFill':
      return scene.groupProperties && readFill(scene.groupProperties, { ...scene, groupProperties: undefined })
    default:
      return undefined
  }
}

/** The fill that a properties element holds. */
export const readFill = (properties: XmlElement | undefined, scene: Scene, placeholder?: string): Fill | undefined =>
  firstOf(elementsOf(properties), child => readFillElement(child, scene, placeholder))

/**
 * What a style reference such as `a:fillRef` picks from a list of the theme, with the colour that it brings. Indexes
 * above 1000 mean the list for backgrounds.
 */
export const findThemeStyle = (
  reference: XmlElement | undefined,
  list: 'a:fillStyleLst' | 'a:lnStyleLst' | 'a:effectStyleLst',
  { context }: Scene,
) => {
  const index = numberOf(reference, 'idx') ?? 0
  const scheme = childOf(context.theme?.root, 'a:themeElements', 'a:fmtScheme')
  const styles = elementsOf(childOf(scheme, index > 1000 ? 'a:bgFillStyleLst' : list))
  return { style: styles?.[(index % 1000) - 1], color: resolveColor(reference, context.palette) }
}

/** The fill that a reference to the theme's fills stands for: its colour alone where the theme lacks it. */
export const readFillReference = (reference: XmlElement | undefined, scene: Scene): Fill | undefined => {
  if (!((numberOf(reference, 'idx') ?? 0) % 1000)) return undefined
  const { style, color } = findThemeStyle(reference, 'a:fillStyleLst', scene)
  // A theme's pictures belong to the theme.
  if (style) return readFillElement(style, { ...scene, part: scene.context.theme ?? scene.part }, color)
  return color ? { kind: 'solid', color } : undefined
}

const stopList = (stops: GradientStop[]) =>
  stops.map(({ color, offset }) => `${color} ${threeDecimals(offset)}%`).join(', ')

const backgroundPosition = (start: number, size: number) =>
  size === 100 ? 0 : threeDecimals((start * 100) / (100 - size))

/** The fill as CSS declarations; empty for none. */
export const fillCss = (fill: Fill | undefined): string => {
  switch (fill?.kind) {
    case 'solid':
      return `background:${fill.color};`
    case 'gradient':
      return fill.center
        ? `background:radial-gradient(circle at ${fill.center.map(at => `${threeDecimals(at)}%`).join(' ')}, ${stopList(fill.stops)});`
        : `background:linear-gradient(${threeDecimals(fill.angle + 90)}deg,${stopList(fill.stops)});`
    case 'picture': {
      const { url, area, tile } = fill
      if (tile)
        return `background:url(${url});background-size:${tile.map(side => `${threeDecimals(side)}px`).join(' ')};`
      const size = `${threeDecimals(area.width)}% ${threeDecimals(area.height)}%`
      const position = `${backgroundPosition(area.left, area.width)}% ${backgroundPosition(area.top, area.height)}%`
      return `background:url(${url}) no-repeat;background-position:${position};background-size:${size};`
    }
    default:
      return ''
  }
}

interface SvgPaint {
  /** The value of a `fill` or `stroke` attribute. */
  paint: string
  /** What `paint` refers to, for the drawing's `defs`. */
  definitions: string
}

const svgStops = (stops: GradientStop[]) =>
  stops
    .map(({ color, offset }) => {
      const opacity = color.length === 9 ? Number.parseInt(color.slice(7), 16) / 255 : 1
      return `<stop offset='${threeDecimals(offset / 100)}' stop-color='${color.slice(0, 7)}' stop-opacity='${threeDecimals(opacity)}'/>`
    })
    .join('')

const svgGradient = (
  { stops, angle, center }: Fill & { kind: 'gradient' },
  id: string,
  width: number,
  height: number,
) => {
  if (center) {
    const [x, y] = [(center[0] / 100) * width, (center[1] / 100) * height]
    const radius = Math.hypot(Math.max(x, width - x), Math.max(y, height - y))
    const circle = `cx='${threeDecimals(x)}' cy='${threeDecimals(y)}' r='${threeDecimals(radius)}'`
    return `<radialGradient id='${id}' gradientUnits='userSpaceOnUse' ${circle}>${svgStops(stops)}</radialGradient>`
  }
  const [cos, sin] = [Math.cos((angle / 180) * Math.PI), Math.sin((angle / 180) * Math.PI)]
  // The line ends where its normals touch the corners, as in CSS.
  const reach = (Math.abs(width * cos) + Math.abs(height * sin)) / 2
  const end = (way: number) =>
    `x${way < 0 ? 1 : 2}='${threeDecimals(width / 2 + way * reach * cos)}' y${way < 0 ? 1 : 2}='${threeDecimals(height / 2 + way * reach * sin)}'`
  return `<linearGradient id='${id}' gradientUnits='userSpaceOnUse' ${end(-1)} ${end(1)}>${svgStops(stops)}</linearGradient>`
}

const svgPicture = (fill: Fill & { kind: 'picture' }, id: string, width: number, height: number) => {
  const { url, effects, area, tile } = fill
  const [x, y, w, h] = tile
    ? [0, 0, ...tile]
    : [(area.left / 100) * width, (area.top / 100) * height, (area.width / 100) * width, (area.height / 100) * height]
  const box = (names: string[], values: number[]) =>
    names.map((name, index) => `${name}='${threeDecimals(values[index])}'`).join(' ')
  const look = effects ? pictureEffectsCss(effects) : ''
  const cell = box(['width', 'height'], tile ?? [width, height])
  const place = box(['x', 'y', 'width', 'height'], [x, y, w, h])
  return `<pattern id='${id}' patternUnits='userSpaceOnUse' ${cell}><image href='${url}' ${place} preserveAspectRatio='none'${look && ` style='${look}'`}/></pattern>${effects?.definitions ?? ''}`
}

/** The fill for SVG paths in a box of this size. `id` must be new in the page. */
export const svgPaint = (fill: Fill | undefined, id: string, width: number, height: number): SvgPaint => {
  if (!fill || fill.kind === 'none') return { paint: 'none', definitions: '' }
  if (fill.kind === 'solid') return { paint: fill.color, definitions: '' }
  const definitions =
    fill.kind === 'gradient' ? svgGradient(fill, id, width, height) : svgPicture(fill, id, width, height)
  return { paint: `url(#${id})`, definitions }
}
